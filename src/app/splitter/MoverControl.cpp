/*
 * Turns the mouse events of a grip into reports for its listeners. The focus is the state of the
 * drag: a left press takes it, moves are reported only while it is held, and a release or its
 * withdrawal ends the drag.
 */
#include "app/splitter/MoverControl.h"

#include "pvx/base/ControlEvents.h"
#include "uia/Cursors.h"

using namespace ZA::UIA;

bool MoverControl::HandleEvent(int event, void* data) {
    switch (event) {
        case kMouseButton: {
            const auto& button = *static_cast<const MouseButtonEventData*>(data);
            if (button.button != kLeftButton) return false;
            if (button.action == kRelease) {
                if (HasFocus()) ReleaseFocus();
                return false;
            }
            SetFocus();
            Report(event, button);
            return true;
        }
        case kMouseMove:
            SetCursor(GetSystemCursor(SystemCursor::kSizeNS));
            if (HasFocus()) Report(event, *static_cast<const MouseEventData*>(data));
            return true;
        case kMouseLeave: ResetCursor(); return true;
        case ZA::PVX::kFocusWithdrawn: ReleaseFocus(); return true;
        default: return false;
    }
}

// The mouse data comes by value, so converting it leaves the caller's event alone. The record
// points to this local copy and is valid only during Notify.
void MoverControl::Report(int event, MouseEventData mouse) {
    TPoint point = {mouse.x, mouse.y};
    PointToWindow(point);
    mouse.x = point.x;
    mouse.y = point.y;
    ZA::PVX::ControlEventData record = {event, &mouse};
    Notify(ZA::PVX::kPointReported, &record);
}
