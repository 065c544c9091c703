/*
 * Fills the panel window's bar with its groups and adds what the base class can't do through menu
 * commands alone. Panel sets and structure window are handled here directly, so their items are
 * listened to without a command; other changes go on to the base class.
 */
#include "app/toolbars/ToolbarPanelForm.h"

#include "app/PanelWindow.h"
#include "app/controller/TKalvoro.h"
#include "views/Command.h"

using namespace ZA::PVX;

void ToolbarPanelForm::BuildGroups() {
    AddGroup({{kPanelsets, 0, true}});
    AddGroup({{kSnapshots, Command::kShowSnapshots},
              {kBrowser, Command::kShowBrowser},
              {kProperties, Command::kShowProperties}});
    AddGroup({{kStructure, 0, true}});
    AddGroup({{kClockSeam},
              {kClockStop, Command::kClockStop},
              {kClockStart, Command::kClockStart},
              {kTempoLabel},
              {kTempo, 0, true},
              {kTempoDown, Command::kTempoDown},
              {kTempoUp, Command::kTempoUp},
              {kTempoSpace}});
    AddGroup({{kLearnSeam}, {kMidiLearn, Command::kToggleMidiLearn}, {kHints, Command::kToggleHints}});
    // Handing these over is what makes the base class's Refresh keep them up to date.
    mpClockStop = GetControlAs<SwitchControl>(kClockStop);
    mpClockStart = GetControlAs<SwitchControl>(kClockStart);
    mpTempo = GetControlAs<ValueEditControl>(kTempo);
    mpMidiLearn = GetControlAs<SwitchControl>(kMidiLearn);
    mpHints = GetControlAs<SwitchControl>(kHints);
}

void ToolbarPanelForm::Refresh() {
    ToolbarFormBase::Refresh();
    // The base class's early return ends only its own part, so the test is needed again.
    if (!mInitialised) return;
    GreyUnavailable();
    // The switch follows the window, so it is also right when the panel sets were toggled
    // elsewhere.
    GetControlAs<SwitchControl>(kPanelsets)->SetValue(mWindow.ArePanelsetsShown());
}

bool ToolbarPanelForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event == kChanged && controlId == kPanelsets)
        mWindow.ShowPanelsets(!mWindow.ArePanelsetsShown());
    else if (event == kChanged && controlId == kStructure)
        mpApp->ShowStructureWindow();
    else
        return ToolbarFormBase::OnControlEvent(controlId, event, data);
    return true;
}
