#pragma once

#include "app/toolbars/ToolbarFormBase.h"

// The tool bar of the panel window: the other windows, clock and tempo, MIDI learn and hints.
class ToolbarPanelForm : public ToolbarFormBase {
public:
    explicit ToolbarPanelForm(TKalvoro* app) : ToolbarFormBase(app) {}

    void Refresh() override;

protected:
    void BuildGroups() override;
};
