#include "app/KalvoroMainWindow.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "resources/IconIds.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/WindowImpl.h"

using namespace ZA::UIA;

static constexpr int32_t kTimerOrder = -10;

// The first time it has room for the panels of the library's instruments.
static void PlaceAtFirstStart(WindowStateRecord& placement) {
    constexpr int32_t kWidth = 1300, kHeight = 900;
    const TRect area = GetWorkArea();
    placement.state = area.GetWidth() < kWidth + 150 ? WindowStateRecord::kMaximized : WindowStateRecord::kNormal;
    placement.width = std::min(kWidth, area.GetWidth());
    placement.height = std::min(kHeight, area.GetHeight() * 9 / 10);
    placement.left = area.left + (area.GetWidth() - placement.width) / 2;
    placement.top = area.top + (area.GetHeight() - placement.height) / 2;
}

void KalvoroMainWindow::Create() {
    WindowStateRecord placement;
    placement.LoadSettings("Main Window");
    if (placement.left == WindowStateRecord::kNotPlaced) PlaceAtFirstStart(placement);
    WindowParams params;
    params.SetTitle("Kalvoro");
    params.ApplyState(placement);
    MDIFrameWindow::Create(params);
    SetIcon(nullptr, IconId::kProgram);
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
