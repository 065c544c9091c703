/*
 * Picks the monitor work area that lies nearest to a point, to the pointer or to a window's title
 * bar.
 */
#include "uia/display/Display.h"

#include <algorithm>

namespace platform {

TRect Display::GetWorkAreaNear(TPoint point) {
    const auto getDistance = [point](const TRect& area) {
        // Zero inside. The right edge is exclusive: with right = 1920, x = 1920 is 1 away. 64 bits
        // keep the squares from overflowing.
        const int64_t x = std::max({area.left - point.x, point.x - area.right + 1, 0});
        const int64_t y = std::max({area.top - point.y, point.y - area.bottom + 1, 0});
        return x * x + y * y;
    };
    const std::vector<TRect> areas = GetWorkAreas();
    // Needs at least one work area.
    return *std::ranges::min_element(areas, {}, getDistance);
}

TRect Display::GetWorkArea() {
    TPoint pointer;
    GetPointer(pointer);
    return GetWorkAreaNear(pointer);
}

TRect Display::GetWorkAreaUnder(const TRect& window) {
    return GetWorkAreaNear({window.left + window.GetWidth() / 2, window.top});
}

}  // namespace platform
