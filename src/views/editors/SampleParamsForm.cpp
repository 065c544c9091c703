/*
 * Shows three float values of the current zone in edit fields and writes changes back to it.
 * ShowEntry enables fields by module type; OnControlEvent picks the setter by field id and wraps
 * it in Edit, whose refresh leads back to ShowEntry.
 */
#include "views/editors/SampleParamsForm.h"

#include "media/samples/TAudioFileMap.h"
#include "pvx/controls/ValueEditControl.h"
#include "views/editors/Zones.h"

using namespace ZA::PVX;

void SampleParamsForm::ShowEntry(bool /*scroll*/) {
    const TAudioFileMapEntry* const zone = GetEntry();
    const auto show = [&](int32_t id, bool isOffered, float TAudioFileMapEntry::*value) {
        auto& field = Get<ValueEditControl>(id);
        // Without a zone the field is disabled, so the member pointer below isn't applied to null.
        field.SetEnabled(zone && isOffered);
        if (field.IsEnabled())
            field.SetValue(ControlValue::FromFloat(zone->*value));
        else
            field.SetText(" - ");
    };
    const bool hasGrains =
        IsOneOf({ModuleType::kResynth, ModuleType::kPitchFormer, ModuleType::kGrainCloud, ModuleType::kBeatLoop});
    show(kTune, !IsOneOf({ModuleType::kPitchFormer}), &TAudioFileMapEntry::tune);
    show(kGain, hasGrains, &TAudioFileMapEntry::gain);
    show(kPan, hasGrains, &TAudioFileMapEntry::pan);
}

bool SampleParamsForm::OnControlEvent(int32_t id, int32_t event, void* data) {
    TAudioFileMapEntry* const zone = GetEntry();
    if (event != kChanged || !zone) return false;
    const auto& edit = *static_cast<const ValueEventData*>(data);
    const auto set = id == kTune   ? &TAudioFileMapEntry::SetTune
                     : id == kGain ? &TAudioFileMapEntry::SetGain
                                   : &TAudioFileMapEntry::SetPan;
    // A value with final unset changes the zone at once but leaves the step open and the forms
    // unrefreshed.
    Edit(
        "Set Sample", [&] { (zone->*set)(edit.value.AsFloat()); }, edit.final);
    return true;
}
