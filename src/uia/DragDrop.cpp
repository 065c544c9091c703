/*
 * Carries one drag at a time from its start to the drop, in a single state shared by all functions
 * here. BeginDrag fills it; mouse events then come through HandleDragMouseEvent, moves going on to
 * DragOver, where the window under the mouse names a target. A release drops on that target if the
 * press became a drag, tells those who took part, and ends the drag. The state holds plain
 * pointers, so whoever is destroyed meanwhile must be taken out with ForgetDragTarget.
 */
#include "uia/DragDrop.h"

#include <utility>

#include "uia/Application.h"
#include "uia/Cursors.h"
#include "uia/Events.h"
#include "uia/WindowBase.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

namespace {

struct DragState {
    bool active = false;
    DragDescription description;
    DragEventData info{DragDropData::kFileNames, nullptr, 0, 0, 0, nullptr, nullptr};
    WindowBase* feedbackWindow = nullptr;  // whose cursor the drag changed last
};
DragState drag;
CursorHandle defaultAcceptCursor = nullptr;
CursorHandle defaultRefuseCursor = nullptr;
uint32_t registeredTypes = 0;

bool HasWindow(const WindowBase* window) { return window && window->HasWindow(); }

// Relies on the order of the modes: both window tracked ones come last.
bool IsTrackedByWindow() { return drag.active && drag.description.mode >= DragDescription::kWindowTracked; }

void ReleaseMouse() {
    if (IsTrackedByWindow() && HasWindow(drag.description.sourceWindow))
        drag.description.sourceWindow->ReleaseCapture();
}

void FreePayload() {
    // Ownership is cleared before the delete, so a second call finds nothing to free.
    if (std::exchange(drag.description.ownsPayload, false)) delete drag.description.payload;
    drag.description.payload = nullptr;
}

DragNoticeData MakeNotice() { return {drag.info.type, drag.info.payload, 0}; }

void TellLeft(EventTarget* target) {
    DragNoticeData notice = MakeNotice();
    if (target) target->SendEvent(kDragLeft, &notice);
}

}  // namespace

int32_t DragDropData::ReserveType(int32_t bits) {
    registeredTypes |= uint32_t(bits);
    return bits;
}

int32_t DragDropData::RegisterType(const char* /*name*/) {
    // One more than all bits used so far, which are then joined: starting from none, the calls
    // give 1, 2, 4, so such types don't overlap.
    return ReserveType(int32_t((registeredTypes & 0x00ffffff) + 1));
}

bool DragDropData::HasRegisteredTypes() { return registeredTypes != 0; }

void DragDropData::ResetTypes() { registeredTypes = 0; }

void SetDragCursors(CursorHandle accept, CursorHandle refuse) {
    defaultAcceptCursor = accept;
    defaultRefuseCursor = refuse;
}

bool IsDragActive() { return drag.active; }
bool IsDragTracking() { return drag.active && drag.description.mode == DragDescription::kLoopTracked; }
bool IsShellDrop() { return drag.active && drag.description.mode == DragDescription::kShellDrop; }
bool IsPressDragged() { return platform::Desktop::Get().IsPressDragged(); }

void PressFirst(MouseButtonEventData& mouse, bool turnsAtOnce) {
    const bool isDouble = mouse.button == kLeftButton && mouse.action == kDoubleClick;
    if (isDouble && platform::Desktop::Get().PutOffDoubleClick(turnsAtOnce)) mouse.action = kPress;
}

void TellRowsApart(MouseButtonEventData& mouse, intptr_t row) {
    // A release is not passed to PressRow, since only presses are compared by row.
    if (mouse.action != kRelease && platform::Desktop::Get().PressRow(row)) mouse.action = kPress;
}

void BeginDrag(const DragDescription& description) {
    // A new drag may carry the payload of the last one, which must then survive.
    if (drag.description.payload != description.payload) FreePayload();
    drag.description = description;
    drag.active = true;
    DragDescription& own = drag.description;
    if (!own.acceptCursor && own.mode != DragDescription::kShellDrop) {
        own.acceptCursor = defaultAcceptCursor ? defaultAcceptCursor : GetSystemCursor(SystemCursor::kHand);
    }
    if (!own.refuseCursor) {
        own.refuseCursor = defaultAcceptCursor ? defaultRefuseCursor : GetSystemCursor(SystemCursor::kNo);
    }
    drag.info = {own.type, own.payload, 0, own.start.x, own.start.y, nullptr, nullptr, Application::GetModifierKeys()};
    drag.feedbackWindow = nullptr;
    if (own.mode == DragDescription::kShellDrop || !own.sourceWindow) return;
    own.sourceWindow->SetCursor(own.acceptCursor);
    if (IsTrackedByWindow()) own.sourceWindow->SetCapture();
}

void EndDrag() {
    if (!drag.active) return;
    // The order matters. The mouse is released while the drag is still active, because
    // ReleaseMouse checks that. The target is taken out before it is told, so it hears of leaving
    // once. The payload goes last, since the notice still points to it.
    ReleaseMouse();
    drag.active = false;
    TellLeft(std::exchange(drag.info.target, nullptr));
    SetDragFeedbackCursor(drag.description.sourceWindow, nullptr);
    FreePayload();
}

bool HandleDragMouseEvent(WindowBase* window, int event, void* data) {
    if (!window || !drag.active || drag.description.mode == DragDescription::kShellDrop) return false;
    if (IsTrackedByWindow() && window != drag.description.sourceWindow) return false;
    if (event == kMouseMove) {
        const auto& mouse = *static_cast<MouseEventData*>(data);
        drag.info.modifiers = mouse.modifiers;
        return DragOver(window, {mouse.x, mouse.y});
    }
    if (event != kMouseButton) return false;
    if (static_cast<MouseButtonEventData*>(data)->action == kRelease) {
        // A press that never became a drag drops nothing, but its end is announced all the same.
        // EndDrag comes last because the notices need the payload and the source.
        if (IsPressDragged()) DropOnTarget(window);
        NotifyDragFinished(window);
        EndDrag();
    }
    return true;
}

bool DragOver(WindowBase* window, TPoint point) {
    if (!HasWindow(window)) return false;
    if (!IsShellDrop() && Application::GetMouseButtons() == 0) {
        EndDrag();  // the button went up where nobody saw it
        return true;
    }
    EventTarget* const previous = drag.info.target;
    drag.info.x = point.x;
    drag.info.y = point.y;
    // The target has to claim the drag anew on each move by setting itself in the event. When the
    // mouse goes from one target to another, the first is told that it was left; if nobody claims
    // it, the refusing cursor shows.
    drag.info.target = nullptr;
    drag.info.cursor = nullptr;
    const bool result = window->SendEvent(kDragOver, &drag.info);
    if (previous != drag.info.target) TellLeft(previous);
    const CursorHandle accepted = drag.info.cursor ? drag.info.cursor : drag.description.acceptCursor;
    SetDragFeedbackCursor(window, drag.info.target ? accepted : drag.description.refuseCursor);
    return result;
}

bool DropOnTarget(WindowBase* window) {
    if (!HasWindow(window) || !drag.info.target) return false;
    // The source hears first and may put another payload or flag into the notice; the drop gets
    // those. FreePayload still deletes the one from the description.
    if (drag.description.sourceTarget) {
        DragNoticeData notice = MakeNotice();
        drag.description.sourceTarget->SendEvent(kDropPending, &notice);
        drag.info.payload = notice.payload;
        drag.info.flag = notice.flag;
    }
    SetDragFeedbackCursor(window, GetSystemCursor(SystemCursor::kWait));
    ReleaseMouse();
    // A copy, taken after the source was told, so a target forgotten during that call shows up as
    // null below.
    DragEventData data = drag.info;
    data.cursor = nullptr;
    drag.info.target = nullptr;      // what is dropped leaves nobody
    if (!data.target) return false;  // gone while the source was told
    data.target->SendEvent(kDrop, &data);
    return true;
}

bool NotifyDragFinished(WindowBase* window) {
    if (!HasWindow(window)) return false;
    DragNoticeData notice = MakeNotice();
    window->SendEvent(kDragFinished, &notice);
    // The window, the source window and the source target may be the same object; the comparisons
    // keep it from being told twice.
    if (WindowBase* const source = drag.description.sourceWindow; source && source != window) {
        source->SendEvent(kDragFinished, &notice);
    }
    EventTarget* const target = drag.description.sourceTarget;
    if (target && target != window && target != drag.description.sourceWindow)
        target->SendEvent(kDragFinished, &notice);
    return true;
}

void SetDragFeedbackCursor(WindowBase* window, CursorHandle cursor) {
    WindowBase* const previous = drag.feedbackWindow;
    // The source window is not remembered here, as EndDrag restores its cursor by name. Any other
    // window is, so that its cursor comes back once the drag moves on.
    if (window != drag.description.sourceWindow) drag.feedbackWindow = window;
    if (previous != window && HasWindow(previous)) previous->RestoreCursor();
    if (!window) return;
    if (cursor) {
        window->SetCursor(cursor);
    } else {
        window->RestoreCursor();
    }
}

// Clears every pointer to the object but leaves the drag running; the code above checks for null
// before using them.
void ForgetDragTarget(const EventTarget* target) {
    DragDescription& description = drag.description;
    if (description.sourceTarget == target) description.sourceTarget = nullptr;
    if (drag.info.target == target) drag.info.target = nullptr;
    if (description.sourceWindow == target) description.sourceWindow = nullptr;
    if (drag.feedbackWindow == target) drag.feedbackWindow = nullptr;
}

}  // namespace ZA::UIA
