#include "app/toolbars/ToolbarPanelForm.h"

using namespace ZA::PVX;

void ToolbarPanelForm::BuildGroups() {
    AddGroup({{4}});  // the column of panel sets
    AddGroup({{3, 1242}, {1, 1239}, {2, 1236}});
    AddGroup({{10}});  // the structure
    AddGroup({{9}, {12, 1086}, {13, 1085}, {14}, {15, 0, true}, {17, 1088}, {16, 1087}, {7}});
    AddGroup({{5}, {8, 1080}, {6, 1234}});
    mpClockStop = GetControlAs<SwitchControl>(12);
    mpClockStart = GetControlAs<SwitchControl>(13);
    mpTempo = GetControlAs<ValueEditControl>(15);
    mpMidiLearn = GetControlAs<SwitchControl>(8);
    mpHints = GetControlAs<SwitchControl>(6);
}

void ToolbarPanelForm::Refresh() {
    ToolbarFormBase::Refresh();
    if (!mInitialised) return;
    GreyUnavailable();
    for (int32_t id : {4, 10}) GetControl(id)->SetEnabled(false);  // until panel sets and structures have windows
}
