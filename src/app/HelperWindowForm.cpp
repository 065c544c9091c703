/*
 * Shows, hides and places a tool window that may not have been made yet or may be gone again.
 * Closing hides the window, so it can be shown again as it was; its destruction clears mpWindow,
 * which the other methods check before they use it. HelperWindowForm offers each event to this
 * logic first and to Form if it wasn't taken.
 */
#include "app/HelperWindowForm.h"

#include "uia/Events.h"
#include "uia/WindowBase.h"
#include "uia/display/SystemWindow.h"

using namespace ZA::UIA;

void HelperWindowFormBaseImpl::ShowWindow() {
    if (!mpWindow || !mpWindow->HasWindow()) return;
    if (!mpWindow->IsVisible()) mpWindow->Show(true);
    mpWindow->BringToTop();
}

void HelperWindowFormBaseImpl::CloseWindow() {
    if (mpWindow) mpWindow->Show(false);
}

void HelperWindowFormBaseImpl::OnWindowDestroyed() {
    mpWindow->SetAutoDelete(true);
    mpWindow = nullptr;
}

void HelperWindowFormBaseImpl::GetPlacement(WindowStateRecord& record) const {
    if (mpWindow && mpWindow->HasWindow())
        mpWindow->GetState(record);
    else
        record.state = WindowStateRecord::kHidden;
}

bool HelperWindowFormBaseImpl::SetPlacement(const WindowStateRecord& record) {
    // OpenWindow may leave mpWindow null, and then its own answer is all there is to report.
    const bool opened = OpenWindow(record);
    if (!mpWindow) return opened;
    if (!mpWindow->HasWindow()) return false;
    mpWindow->SetState(record);
    return true;
}

bool HelperWindowFormBaseImpl::IsWindowOpen() const { return mpWindow && mpWindow->IsVisible(); }

bool HelperWindowFormBaseImpl::IsWindowInSight() const {
    if (!IsWindowOpen() || mpWindow->IsMinimized()) return false;
    const platform::SystemWindow* const window = mpWindow->GetHwnd();
    // Windows without the document style are not tested for overlap: open and not minimised is
    // enough for them.
    if (!(window->GetStyle() & platform::SystemWindow::kDocument)) return true;
    for (const platform::SystemWindow* other : window->GetParent()->GetChildren()) {  // from the top
        // The siblings that follow lie below this window and can't cover it.
        if (other == window) break;
        if (other->IsVisible() && other->GetRect().Intersects(window->GetRect())) return false;
    }
    return true;
}

bool HelperWindowFormBaseImpl::HandleWindowEvent(int event, void* data) {
    if (event == kQueryClose) {
        // The close is refused even if the window is already hidden, which keeps it from being
        // destroyed.
        static_cast<QueryEventData*>(data)->allowed = 0;
        if (IsWindowOpen()) CloseWindow();
        return true;
    }
    if (event == kWindowDestroyed && mpWindow) OnWindowDestroyed();
    // False even after a destruction, so that Form gets to see that event too.
    return false;
}

bool HelperWindowForm::HandleEvent(int event, void* data) {
    return HandleWindowEvent(event, data) || Form::HandleEvent(event, data);
}

void HelperWindowForm::SetActive(bool active) {
    if (mpWindow && mpWindow->HasWindow())
        mpWindow->Show(active);
    else
        Form::SetActive(active);
}
