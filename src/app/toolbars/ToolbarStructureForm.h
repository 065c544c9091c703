#pragma once

#include "app/toolbars/ToolbarFormBase.h"

class StructureWindow;

// The tool bar of a structure window: the other windows, the marks, a core cell's debug mode and hints.
class ToolbarStructureForm : public ToolbarFormBase {
public:
    enum ControlId : int32_t {
        kBrowser = 1,
        kProperties = 2,
        kPanel = 7,
        kMarkSeam = 8,
        kMark = 9,
        kJump = 10,
        kDebugSeam = 3,
        kDebugMode = 5,
        kHints = 4,
    };

    ToolbarStructureForm(TKalvoro* app, StructureWindow& window) : ToolbarFormBase(app), mWindow(window) {}

    void Refresh() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

protected:
    void BuildGroups() override;

private:
    void ShowState(ControlId id, bool isEnabled, bool isOn);

    StructureWindow& mWindow;
};
