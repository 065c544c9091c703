/*
 * Shows the audio engine's recorder settings in a dialog and passes them back when the user
 * presses OK. Run fills the controls from the engine, and OnControlEvent then keeps one switch on
 * in each group of modes. Until Apply hands the whole set to the decks, the choices exist only in
 * this form, so Cancel leaves the engine unchanged.
 */
#include "app/decks/RecorderSettingsForm.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "resources/FormIds.h"

using ZA::PVX::ControlValue;
using ZA::PVX::SwitchControl;
using ZA::PVX::ValueEditControl;

void RecorderSettingsForm::Run(TKalvoro& app) {
    mDialog.SetResourceManager(app.GetResourceManager());
    mDialog.GetFormManager()->LoadAndAddForm(this, FormId::kRecorderSettings, true);
    for (ZA::PVX::Control* control : GetControls()) control->AddListener(this);

    const AudioEngine& engine = *mEnsemble.mAudioEngine;
    // A mode is the index of its switch in the array, so both arrays must keep the order of the
    // engine's mode numbers.
    ShowMode(kStartModes, mStartMode = engine.mRecStartMode);
    ShowMode(kStopModes, mStopMode = engine.mRecStopMode);
    // The engine counts beats and the field shows bars: 16 beats appear as 4, and Apply turns 4
    // back into 16.
    GetControlAs<ValueEditControl>(kStartOffset)->SetValue(ControlValue::FromInt(engine.mRecStartBeat / kBeatsPerBar));
    GetControlAs<ValueEditControl>(kLoopLength)->SetValue(ControlValue::FromInt(engine.mRecLengthBeats / kBeatsPerBar));
    GetControlAs<SwitchControl>(kSlavePlayer)->SetValue(engine.mPlayerFollowsRecorder);

    ZA::UIA::WindowParams params;
    params.SetTitle("Recorder Settings");
    params.flags |= ZA::UIA::WindowParams::kParent;
    params.options |= ZA::UIA::WindowParams::kSystemMenu;
    params.parent = app.GetMainWindow();
    mDialog.Create(params);
}

void RecorderSettingsForm::ShowMode(std::span<const int32_t> switches, int32_t mode) {
    // Sets the whole group, so the switch that was on before goes off.
    for (int32_t i = 0; i < std::ssize(switches); ++i) GetControlAs<SwitchControl>(switches[i])->SetValue(i == mode);
}

bool RecorderSettingsForm::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (event != ZA::PVX::kChanged) return false;
    const auto choose = [&](std::span<const int32_t> switches, int32_t& mode) {
        // An id outside the group leaves its mode alone, so both groups can be tried in turn.
        // kStopByNote is third in kStopModes and gives mode 2.
        const auto found = std::ranges::find(switches, controlId);
        if (found != switches.end()) ShowMode(switches, mode = static_cast<int32_t>(found - switches.begin()));
    };
    choose(kStartModes, mStartMode);
    choose(kStopModes, mStopMode);
    // Apply reads the controls, so it runs before the dialog closes.
    if (controlId == kOk) Apply();
    if (controlId == kOk || controlId == kCancel) mDialog.CloseOk();
    return true;
}

void RecorderSettingsForm::Apply() {
    const auto getBeats = [this](int32_t id) {
        auto& field = *GetControlAs<ValueEditControl>(id);
        // A number still being typed is not yet the field's value; without this, OK would take the
        // earlier one.
        if (field.IsEditing()) field.CommitEdit();
        return field.GetValue().AsInt() * kBeatsPerBar;
    };
    mEnsemble.mAudioEngine->mpDecks->SetSettings({mStartMode, mStopMode, getBeats(kStartOffset), getBeats(kLoopLength),
                                                  GetControlAs<SwitchControl>(kSlavePlayer)->GetValue() != 0});
}
