/*
 * Declares a toolbar form that is a helper window as well: one base brings the groups of controls,
 * the other the window. No window exists until OpenWindow makes one, and the lamp pointers are
 * null until BuildGroups has looked them up.
 */
#pragma once

#include "app/HelperWindowForm.h"
#include "app/toolbars/ToolbarFormBase.h"

// The program's tool bar, docked in the main window: commands, processor load, sample rate, levels and MIDI lamps.
class ToolboxForm : public ToolbarFormBase, public HelperWindowFormBaseImpl {
public:
    // BuildGroups and OnControlEvent find the loaded form's controls by these ids, so the values
    // must match those in its resource.
    enum ControlId : int32_t {
        kAbout = 33,
        kAboutSeam = 13,
        kSave = 28,
        kOpen = 29,
        kUndo = 30,
        kFileSeam = 50,
        kAudio = 20,
        kLoadLabel = 46,
        kLoad = 37,
        kLoadSeam = 52,
        kSampleRateLabel = 47,
        kSampleRateMenu = 72,
        kSampleRates = 5,
        kSampleRateSeam = 51,
        kInLabel = 63,
        kInSpace = 11,
        kInLeft = 1,
        kInRight = 2,
        kInSeam = 53,
        kOutLabel = 64,
        kOutSpace = 12,
        kOutLeft = 3,
        kOutRight = 4,
        kOutSeam = 56,
        kMidiLabel = 48,
        kMidiIn = 34,
        kMidiInLabel = 49,
        kMidiOut = 39,
        kMidiOutLabel = 55,
        kMidiSpace = 54,
        kTitle = 32,
    };

    explicit ToolboxForm(TKalvoro* app) : ToolbarFormBase(app) {}
    ~ToolboxForm() override;

    bool OpenWindow(const WindowStateRecord& placement) override;  // only its state counts
    void CloseWindow() override;

    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void Initialize() override;

protected:
    void BuildGroups() override;

private:
    // Counted in timer events, not in milliseconds.
    static constexpr int32_t kLampTicks = 5;

    void ShowSampleRates();
    void RefreshLamps();

    ZA::PVX::SwitchControl* mpMidiInLamp = nullptr;
    ZA::PVX::SwitchControl* mpMidiOutLamp = nullptr;
    // Between two timer events these are 0 to 4, since RefreshLamps sets 5 and takes one off at
    // once.
    int32_t mMidiInTicks = 0, mMidiOutTicks = 0;
};
