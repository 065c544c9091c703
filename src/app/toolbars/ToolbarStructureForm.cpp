/*
 * Fills the structure window's bar and keeps its mark, jump and debug buttons in step with the
 * view. These three act on the window or its view, while the remaining buttons run through the
 * base class's commands. Without a view, clicks are ignored and the state isn't updated.
 */
#include "app/toolbars/ToolbarStructureForm.h"

#include "app/StructureWindow.h"
#include "app/controller/TKalvoro.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/forms/ScrollableForm.h"
#include "views/Command.h"

using namespace ZA::PVX;

void ToolbarStructureForm::BuildGroups() {
    AddGroup({{kBrowser, Command::kShowBrowser}, {kProperties, Command::kShowProperties}});
    AddGroup({{kPanel, Command::kShowPanel}});
    AddGroup({{kMarkSeam}, {kMark, 0, true}, {kJump, 0, true}});
    AddGroup({{kDebugSeam}, {kDebugMode, 0, true}, {kHints, Command::kToggleHints}});
    mpHints = GetControlAs<SwitchControl>(kHints);
}

void ToolbarStructureForm::ShowState(ControlId id, bool isEnabled, bool isOn) {
    SwitchControl* button = GetControlAs<SwitchControl>(id);
    // A button whose group is hidden for lack of room must stay disabled.
    button->SetEnabled(isEnabled && button->IsVisible());
    button->SetValue(isEnabled && isOn);
}

void ToolbarStructureForm::Refresh() {
    ToolbarFormBase::Refresh();
    const StructureWindowView* view = mWindow.GetView();
    if (!mInitialised || !view) return;
    GreyUnavailable();
    const TEnsemble& ensemble = *mpApp->GetEnsemble();
    const bool isMarked = ensemble.mCurrentStructure == view->GetProxy();
    ShowState(kMark, true, isMarked);
    // Jumping is pointless only when both remembered structures are the one shown here; the button
    // lights up whenever this one is marked.
    ShowState(kJump, !(isMarked && ensemble.mSecondStructure == view->GetProxy()), isMarked);
    ShowState(kDebugMode, view->HasDebugMode(), view->IsInDebugMode());
}

bool ToolbarStructureForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged || !mWindow.GetView()) return false;
    switch (controlId) {
        case kMark: mWindow.Mark(); break;
        case kJump: mWindow.JumpToMark(); break;
        case kDebugMode: {
            // This command goes to the view's own form, not to the application as SendCommand
            // would.
            ZA::UIA::CommandEventData command = {Command::kToggleDebugMode};
            mWindow.GetView()->GetScrollableForm().SendEvent(ZA::UIA::kCommand, &command);
            break;
        }
        // Returns directly, as the base class refreshes by itself after a command.
        default: return ToolbarFormBase::OnControlEvent(controlId, event, data);
    }
    Refresh();
    return true;
}
