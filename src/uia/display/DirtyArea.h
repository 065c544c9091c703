#pragma once
#include <utility>
#include <vector>

#include "tools/TRect.h"

namespace platform {

// What has to be drawn again: a short list of rectangles without overlaps worth mentioning.
class DirtyArea {
public:
    void Add(const TRect& rect);
    void Clear() { mRects.clear(); }
    bool IsEmpty() const { return mRects.empty(); }
    TRect GetBounds() const;
    std::vector<TRect> Take() { return std::exchange(mRects, {}); }

private:
    std::vector<TRect> mRects;
};

TRect Intersection(const TRect& a, const TRect& b);

// Takes a rectangle away from every one of the list.
void SubtractRect(std::vector<TRect>& area, const TRect& rect);

}  // namespace platform
