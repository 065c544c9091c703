#pragma once
#include <algorithm>

#include "tools/TRect.h"
#include "uia/Picture.h"

namespace ZA::PVX {

inline TRect GetIntersection(const TRect& a, const TRect& b) {
    if (!a.Intersects(b)) return {};
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

// Clips to the rectangle within the clip that is already set.
inline void NarrowClip(ZA::UIA::Picture& picture, const TRect& rect) {
    picture.SetClipRect(picture.clipOn ? GetIntersection(rect, picture.clipRect) : rect);
}

}  // namespace ZA::PVX
