#pragma once

#include "app/HelperWindowForm.h"
#include "app/toolbars/ToolbarFormBase.h"

// The program's tool bar, docked in the main window: commands, processor load, sample rate, levels and MIDI lamps.
class ToolboxForm : public ToolbarFormBase, public HelperWindowFormBaseImpl {
public:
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
    static constexpr int32_t kLampTicks = 5;

    void ShowSampleRates();
    void RefreshLamps();

    ZA::PVX::SwitchControl* mpMidiInLamp = nullptr;
    ZA::PVX::SwitchControl* mpMidiOutLamp = nullptr;
    int32_t mMidiInTicks = 0, mMidiOutTicks = 0;
};
