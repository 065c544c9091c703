#include "app/toolbars/ToolbarPanelForm.h"

#include "views/Command.h"

using namespace ZA::PVX;

void ToolbarPanelForm::BuildGroups() {
    AddGroup({{kPanelsets}});
    AddGroup({{kSnapshots, Command::kShowSnapshots},
              {kBrowser, Command::kShowBrowser},
              {kProperties, Command::kShowProperties}});
    AddGroup({{kStructure}});
    AddGroup({{kClockSeam},
              {kClockStop, Command::kClockStop},
              {kClockStart, Command::kClockStart},
              {kTempoLabel},
              {kTempo, 0, true},
              {kTempoDown, Command::kTempoDown},
              {kTempoUp, Command::kTempoUp},
              {kTempoSpace}});
    AddGroup({{kLearnSeam}, {kMidiLearn, Command::kToggleMidiLearn}, {kHints, Command::kToggleHints}});
    mpClockStop = GetControlAs<SwitchControl>(kClockStop);
    mpClockStart = GetControlAs<SwitchControl>(kClockStart);
    mpTempo = GetControlAs<ValueEditControl>(kTempo);
    mpMidiLearn = GetControlAs<SwitchControl>(kMidiLearn);
    mpHints = GetControlAs<SwitchControl>(kHints);
}

void ToolbarPanelForm::Refresh() {
    ToolbarFormBase::Refresh();
    if (!mInitialised) return;
    GreyUnavailable();
    for (int32_t id : {kPanelsets, kStructure})
        GetControl(id)->SetEnabled(false);  // until panel sets and structures have windows
}
