#include "app/KalvoroMainWindow.h"

#include "app/TKalvoro.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"

using namespace ZA::UIA;

static constexpr int32_t kProgramIcon = 7000;
static constexpr int32_t kTimerOrder = -10;

void KalvoroMainWindow::Create() {
    WindowStateRecord placement;
    placement.LoadSettings("Main Window");
    WindowParams params;
    params.SetTitle("Kalvoro");
    params.ApplyState(placement);
    MDIFrameWindow::Create(params);
    SetIcon(nullptr, kProgramIcon);
    AcceptDrops(DragDropData::kFileNames);
    if (placement.state == WindowStateRecord::kMaximized) Maximize();
}

bool KalvoroMainWindow::HandleEvent(int event, void* data) {
    if (!mpController) return MDIFrameWindow::HandleEvent(event, data);
    if (mpController->HandleMainWindowDrop(event, data)) return true;
    switch (event) {
        case kWindowCreated: mpTimer = StartTimer(0, kTimerOrder); break;
        case kWindowDestroyed: {
            StopTimer(mpTimer);
            mpTimer = nullptr;
            const bool handled = MDIFrameWindow::HandleEvent(event, data);
            mpController->SetMainWindow(nullptr);
            return handled;
        }
        case kTimer: mpController->OnMainWindowTimer(); break;
    }
    return MDIFrameWindow::HandleEvent(event, data);
}
