/*
 * Turns a stored record into the fields and flags from which a window is created, ignoring a place
 * or size that was never stored.
 */
#include "uia/WindowParams.h"
#include "uia/WindowImpl.h"

namespace ZA::UIA {

void WindowParams::ApplyState(const WindowStateRecord& stored) {
    const WindowStateRecord state = LimitToScreen(stored);
    constexpr int32_t kNotPlaced = WindowStateRecord::kNotPlaced;
    if (state.left > kNotPlaced && state.top > kNotPlaced) {
        rect.Offset(TPoint{state.left, state.top} - rect.GetTopLeft());
        // Stored places are those of the outer rectangle, so kClientPosition has to go, while
        // stored sizes are the client area's.
        flags = (flags | kPosition | kStoredPlace) & ~uint32_t(kClientPosition);
    }
    if (state.width > 0 && state.height > 0) {
        rect.SetWidth(state.width);
        rect.SetHeight(state.height);
        flags |= kSize | kClientSize;
    }
    if (state.layer == WindowStateRecord::kTopmost) options |= kTopmost;
}

}  // namespace ZA::UIA
