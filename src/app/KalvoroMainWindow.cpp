/*
 * Creates the main window where it was last, or centred if that place is no longer on a screen,
 * and passes drops and timer ticks to the controller. The timer runs from the window's creation to
 * its destruction. Without a controller the events go straight to the base class.
 */
#include "app/KalvoroMainWindow.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "resources/IconIds.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/WindowImpl.h"

using namespace ZA::UIA;

static constexpr int32_t kTimerOrder = -10;

// Not where it was never placed, or only on a larger screen.
static bool IsOnScreen(const WindowStateRecord& placement) {
    const WindowStateRecord place = LimitToScreen(placement);
    if (place.width < placement.width || place.height < placement.height) return false;
    const auto isThere = [&](int32_t quarters) {
        // Two points on the diagonal stand for the whole window: at 0, 0 with 1300 by 900 they are
        // 325, 225 and 975, 675. The window may thus hang over an edge a little.
        const TPoint point = {place.left + place.width * quarters / 4, place.top + place.height * quarters / 4};
        return GetWorkAreaNear(point).Contains(point);
    };
    return isThere(1) && isThere(3);
}

// It has room for the panels of the library's instruments.
static void PlaceAnew(WindowStateRecord& placement) {
    constexpr int32_t kWidth = 1300, kHeight = 900;
    const TRect area = GetWorkArea();
    // Below a width of 1450 the window starts maximised; its size and place are still worked out.
    if (area.GetWidth() < kWidth + 150) placement.state = WindowStateRecord::kMaximized;
    placement.width = std::min(kWidth, area.GetWidth());
    placement.height = std::min(kHeight, area.GetHeight() * 9 / 10);
    // Centred in the work area: one of 1920 by 1040 at 0, 0 leaves the height at 900 and gives
    // left 310 and top 70.
    placement.left = area.left + (area.GetWidth() - placement.width) / 2;
    placement.top = area.top + (area.GetHeight() - placement.height) / 2;
}

void KalvoroMainWindow::Create() {
    WindowStateRecord placement;
    placement.LoadSettings("Main Window");
    if (!IsOnScreen(placement)) PlaceAnew(placement);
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
            // The timer stops first, so that no tick reaches a window being taken down. The
            // controller forgets the window only after the base class has dealt with the event.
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
