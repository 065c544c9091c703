/*
 * Collects the rectangles that need drawing and provides the arithmetic for cutting them. Adding
 * merges where the result is an exact rectangle, and falls back to one bounding box when the list
 * grows too long. Subtracting is the counterpart that composing uses to leave out what is already
 * covered.
 */
#include "uia/display/DirtyArea.h"

#include <algorithm>

namespace platform {

TRect Intersection(const TRect& a, const TRect& b) {
    if (!a.Intersects(b)) return {};
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

namespace {

constexpr size_t kMaxRects = 100;  // more cost more to walk than one larger copy

bool Holds(const TRect& outer, const TRect& inner) { return Intersection(outer, inner) == inner; }

// Neighbours that make one rectangle together.
bool FitsTogether(const TRect& a, const TRect& b) {
    // Touching is enough: {0, 0, 10, 5} and {10, 0, 20, 5} make {0, 0, 20, 5}. Other partial
    // overlaps stay two entries.
    const bool sameRows = a.top == b.top && a.bottom == b.bottom && a.left <= b.right && b.left <= a.right;
    const bool sameColumns = a.left == b.left && a.right == b.right && a.top <= b.bottom && b.top <= a.bottom;
    return sameRows || sameColumns;
}

}  // namespace

void DirtyArea::Add(const TRect& rect) {
    if (rect.IsEmpty()) return;
    TRect added = rect;
    for (size_t i = 0; i < mRects.size();) {
        if (Holds(mRects[i], added)) return;
        if (Holds(added, mRects[i]) || FitsTogether(added, mRects[i])) {
            added.Unite(mRects[i]);
            mRects[i] = mRects.back();
            mRects.pop_back();
            // The grown rectangle may now hold or fit one that was passed before, so the search
            // starts again. It ends because each merge shortens the list.
            i = 0;
        } else {
            ++i;
        }
    }
    mRects.push_back(added);
    if (mRects.size() > kMaxRects) mRects = {GetBounds()};
}

TRect DirtyArea::GetBounds() const {
    TRect bounds;
    for (const TRect& rect : mRects) bounds.Unite(rect);
    return bounds;
}

void SubtractRect(std::vector<TRect>& area, const TRect& rect) {
    // Pieces appended below lie outside `rect`, so the loop needs to visit just the original
    // entries.
    const size_t count = area.size();
    for (size_t i = 0; i < count; ++i) {
        const TRect cut = Intersection(area[i], rect);
        if (cut.IsEmpty()) continue;
        const TRect whole = area[i];
        area[i] = {};
        // Above, left, right and below the cut. {2, 2, 4, 4} out of {0, 0, 10, 10} leaves {0, 0,
        // 10, 2}, {0, 2, 2, 4}, {4, 2, 10, 4} and {0, 4, 10, 10}.
        const TRect pieces[] = {{whole.left, whole.top, whole.right, cut.top},
                                {whole.left, cut.top, cut.left, cut.bottom},
                                {cut.right, cut.top, whole.right, cut.bottom},
                                {whole.left, cut.bottom, whole.right, whole.bottom}};
        for (const TRect& piece : pieces) {
            if (!piece.IsEmpty()) area.push_back(piece);
        }
    }
    std::erase_if(area, [](const TRect& r) { return r.IsEmpty(); });
}

}  // namespace platform
