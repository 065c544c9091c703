#pragma once
#include <algorithm>

#include "tools/TRect.h"

namespace platform {

// Where a menu opens. What was clicked stays free, since another click there closes the menu: it lies below, or above
// where there is more room, and a submenu at the right or left. Where the room ends it gets lower, so it has to scroll.
inline TRect PlaceMenu(int32_t width, int32_t height, const TRect& beside, bool isSubmenu, const TRect& area) {
    constexpr int32_t kLeastHeight = 60;  // a list with less room lies at the side, too
    const int32_t above = beside.top - area.top, below = area.bottom - beside.bottom;
    const int32_t room = beside.GetHeight() ? std::max(above, below) : area.GetHeight();
    int32_t left = beside.left, top = beside.top;
    width = std::min(width, area.GetWidth());
    if (isSubmenu || room < std::min(height, kLeastHeight)) {
        const int32_t before = beside.left - area.left, behind = area.right - beside.right;
        left = width > behind && before > behind ? beside.left - width : beside.right;
        height = std::min(height, area.GetHeight());
    } else {
        height = std::min(height, room);
        top = height > below ? beside.top - height : beside.bottom;
    }
    left = std::max(std::min(left, area.right - width), area.left);
    top = std::max(std::min(top, area.bottom - height), area.top);
    return {left, top, left + width, top + height};
}

}  // namespace platform
