/*
 * Declares the form that edits an ensemble's recorder settings. It owns its dialog and keeps the
 * chosen modes until they are applied, so it has to live until Run returns.
 */
#pragma once

#include <span>

#include "model/Forward.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Dialog.h"
#include "pvx/forms/Form.h"

class TKalvoro;

// What starts and stops a recording. The ensemble keeps it.
class RecorderSettingsForm : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    // Ids of the controls in the form. Their values say nothing about the mode numbers, which come
    // from the arrays below.
    enum ControlId : int32_t {
        kStartManual = 1,
        kStartByClock = 6,
        kStartByNote = 8,
        kStopByClock = 15,
        kStopManual = 17,
        kStopByNote = 19,
        kStopByLength = 26,
        kStartOffset = 28,
        kLoopLength = 30,
        kSlavePlayer = 33,
        kOk = 38,
        kCancel = 39
    };

    explicit RecorderSettingsForm(TEnsemble& ensemble) : mEnsemble(ensemble) {}
    void Run(TKalvoro& app);  // returns when its dialog has been closed

    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    static constexpr int32_t kBeatsPerBar = 4;
    // The place in the array is the mode: kStartByClock is start mode 1. Reordering the entries
    // would change what the engine is told.
    static constexpr int32_t kStartModes[] = {kStartManual, kStartByClock, kStartByNote};
    static constexpr int32_t kStopModes[] = {kStopManual, kStopByClock, kStopByNote, kStopByLength};

    void ShowMode(std::span<const int32_t> switches, int32_t mode);
    void Apply();

    TEnsemble& mEnsemble;
    int32_t mStartMode = 0, mStopMode = 0;
    ZA::PVX::Dialog mDialog;
};
