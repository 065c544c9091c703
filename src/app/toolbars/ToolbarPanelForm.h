#pragma once

#include "app/toolbars/ToolbarFormBase.h"

class PanelWindow;

// The tool bar of the panel window: the other windows, clock and tempo, MIDI learn and hints.
class ToolbarPanelForm : public ToolbarFormBase {
public:
    enum ControlId : int32_t {
        kPanelsets = 4,
        kSnapshots = 3,
        kBrowser = 1,
        kProperties = 2,
        kStructure = 10,
        kClockSeam = 9,
        kClockStop = 12,
        kClockStart = 13,
        kTempoLabel = 14,
        kTempo = 15,
        kTempoDown = 17,
        kTempoUp = 16,
        kTempoSpace = 7,
        kLearnSeam = 5,
        kMidiLearn = 8,
        kHints = 6,
    };

    ToolbarPanelForm(TKalvoro* app, PanelWindow& window) : ToolbarFormBase(app), mWindow(window) {}

    void Refresh() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

protected:
    void BuildGroups() override;

private:
    PanelWindow& mWindow;
};
