/*
 * Shows the loop of the current zone and writes the user's changes back into the sample map.
 * ShowEntry reads the zone into the controls, and OnControlEvent carries their events the other
 * way. Loop points go to the current zone alone through SetLoopPoint, flags to the selected zones
 * through SetFlagOfSelected, both inside Edit. The module type decides, by way of Offers, which
 * loop controls appear.
 */
#include "views/editors/WaveLoopForm.h"

#include <algorithm>

#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "tools/TStr.h"
#include "views/editors/WaveLoopControl.h"
#include "views/editors/Zones.h"

using namespace ZA::PVX;

// Pairs each switch with its flag: ShowEntry reads through this table and SetFlagOfSelected writes
// through it. A new row also needs its id in Listen, or its changes go unheard.
static constexpr struct {
    WaveLoopForm::ControlId id;
    bool TAudioFileMapEntry::*flag;
} kLoopSwitches[] = {
    {WaveLoopForm::kLoopOn, &TAudioFileMapEntry::loopOn},
    {WaveLoopForm::kBackward, &TAudioFileMapEntry::backward},
    {WaveLoopForm::kAlternate, &TAudioFileMapEntry::loopAlternate},
    {WaveLoopForm::kLoopInRelease, &TAudioFileMapEntry::loopInRelease},
    {WaveLoopForm::kPhaseAlign, &TAudioFileMapEntry::phaseAlign},
};

static bool HasSampleData(const TAudioFileMapEntry* zone) {
    return zone && zone->sample->location != TAudioFileBuf::kNoData;
}

void WaveLoopForm::OnLoaded() {
    Listen({kWave, kLoopStart, kLoopEnd, kLoopOn, kBackward, kAlternate, kLoopInRelease, kPhaseAlign});
}

bool WaveLoopForm::Offers(int32_t id) const {
    using namespace ModuleType;
    if (id == kPhaseAlign || id == kPhaseAlignCaption) return !mpModule || IsOneOf({kResynth, kGrainCloud, kBeatLoop});
    // kSampler and kSamplerFM get everything that reaches this line except kLoopInRelease.
    return IsOneOf({kSamplerLoop, kResynth, kPitchFormer}) || (id != kLoopInRelease && IsOneOf({kSampler, kSamplerFM}));
}

void WaveLoopForm::ShowEntry(bool /*scroll*/) {
    const TAudioFileMapEntry* const zone = GetEntry();
    for (const int32_t id : {kLoopStartCaption, kLoopEndCaption, kPhaseAlignCaption}) Get(id).SetVisible(Offers(id));
    for (const int32_t id : {kLoopStart, kLoopEnd}) {
        auto& field = Get<ValueEditControl>(id);
        field.SetVisible(Offers(id));
        field.SetEnabled(Offers(id) && HasSampleData(zone));  // a missing sample keeps its loop
        if (zone)
            field.SetValue(ControlValue::FromInt(id == kLoopStart ? zone->loopStart : zone->loopEnd));
        else
            field.SetText(" - ");
    }
    for (const auto& [id, flag] : kLoopSwitches) {
        auto& button = Get<SwitchControl>(id);
        button.SetVisible(Offers(id));
        button.SetEnabled(Offers(id) && zone);
        // The switch is enabled only with a zone, so this test also keeps the flag from being read
        // through a null pointer.
        button.SetValue(button.IsEnabled() && zone->*flag);
    }
    ShowFormat();
    Get<WaveLoopControl>(kWave).SetMap(mpMap);
}

void WaveLoopForm::ShowFormat() {
    const TAudioFileMapEntry* const zone = GetEntry();
    if (!HasSampleData(zone)) {
        for (const int32_t id : {kSampleRate, kLength}) SetText(id, zone ? "Data Missing" : " - ");
        return;
    }
    // 1000.0 makes the product a double, so long samples don't overflow, and a rate of 0 divides
    // by 1. At 44100 Hz, 66150 frames give 1500 ms, shown as "1.50 s", and 22050 frames give "500
    // ms".
    const double ms = zone->sample->buffer->length * 1000.0 / std::max(zone->GetSampleRate(), 1);
    SetText(kSampleRate, std::to_string(zone->GetSampleRate()));
    SetText(
        kLength,
        (ms >= 1000 ? TStr::ConstructFormatted("%.2f s", ms / 1000) : TStr::ConstructFormatted("%.0f ms", ms)).Text());
}

bool WaveLoopForm::OnControlEvent(int32_t id, int32_t event, void* data) {
    if (!GetEntry()) return false;
    if (id == kWave) {
        // Only the end of a drag closes the edit; the events during it just refresh the fields,
        // and a double click is taken without any effect.
        if (event == WaveLoopControl::kDragEnded) {
            EndEdit("Set Loop");
        } else if (event != WaveLoopControl::kDoubleClicked) {
            ShowEntry(false);
        }
        return true;
    }
    if (event != kChanged) return false;
    if (id == kLoopStart || id == kLoopEnd) {
        const auto& edit = *static_cast<const ValueEventData*>(data);
        Edit(
            "Set Loop", [&] { SetLoopPoint(id, edit.value.AsInt()); }, edit.final);
    } else {
        Edit("Set Loop", [&] { SetFlagOfSelected(id, static_cast<const SwitchEventData*>(data)->value); });
    }
    return true;
}

void WaveLoopForm::SetLoopPoint(int32_t id, int32_t frame) {
    TAudioFileMapEntry& zone = *GetEntry();
    if (frame == (id == kLoopStart ? zone.loopStart : zone.loopEnd)) return;  // a click, where 0 may mean no loop
    if (id == kLoopStart) {
        // An end of 0 stands for the end of the sample, so moving the start of an unset loop also
        // stores a real end.
        const int32_t end = zone.loopEnd ? zone.loopEnd : zone.sample->buffer->length;
        zone.SetLoop(std::min(frame, end - WaveLoopControl::kShortest), end);
    } else {
        // The start stays put: an end dragged before it stops kShortest frames after it.
        zone.SetLoop(zone.loopStart, std::max(frame, zone.loopStart + WaveLoopControl::kShortest));
    }
    Get(kWave).Invalidate();
}

// The voices hear of it once, however many zones there are.
void WaveLoopForm::SetFlagOfSelected(int32_t id, bool on) {
    // The id must be in kLoopSwitches, since the result of the search is used at once.
    const auto flag = std::ranges::find(kLoopSwitches, id, [](const auto& row) -> int32_t { return row.id; })->flag;
    if (on) mpMap->ForgetAnswers();
    for (const auto& zone : mpMap->entries) {
        if (!zone->selected) continue;
        if (id == kPhaseAlign) {
            zone->SetPhaseAlign(on);
            continue;
        }
        // Taken anew for each zone and held to the end of its turn, so it covers the loop end
        // below as well. Phase align has left the turn by then.
        const MediaLock lock(mpMap->GetEnsemble());
        (*zone).*flag = on;
        // A loop switched on with both points at 0 would be empty, so it gets the whole sample:
        // 48000 frames give 0 to 48000.
        if (id == kLoopOn && on && !zone->loopStart && !zone->loopEnd && HasSampleData(zone.get()))
            zone->loopEnd = zone->sample->buffer->length;
    }
    mpMap->NotifyOwnerModule();
}
