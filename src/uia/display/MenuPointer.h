#pragma once
#include <algorithm>
#include <cstdlib>

#include "uia/display/Desktop.h"

namespace platform {

// What the pointer means in a menu: which click counts, and which entries are only crossed.
class MenuPointer {
public:
    static constexpr int32_t kSlip = 6;  // of a hand that clicks

    void Open() { Desktop::Get().GetDisplay().GetPointer(mOpenedAt); }

    // The click that opened the menu is no choice, though an entry may have come to lie there.
    bool IsWhereOpened(int32_t slip = kSlip) const {
        TPoint now;
        Desktop::Get().GetDisplay().GetPointer(now);
        return GetLength(now - mOpenedAt) <= slip;
    }

    // For every place of the pointer. submenu: the open one, while another entry than its own is pointed at; else
    // empty. True on the way there: the entry stays closed, unless the pointer turns away or rests.
    bool Follow(TPoint point, const TRect& submenu) {
        constexpr int32_t kUndecided = 3, kStep = 8;
        constexpr uint32_t kRest = 250;
        const uint32_t now = Desktop::Get().GetDisplay().GetTime();
        if (point != mPoint) mMovedAt = now;
        mPoint = point;
        const TPoint moved = point - mStart;
        const int32_t way = (submenu.left > point.x ? submenu.left : submenu.right) - mStart.x;
        const int32_t arrival = moved.x * way > 0 ? mStart.y + moved.y * way / moved.x : submenu.bottom;
        mIsCrossing = !submenu.IsEmpty() && now - mMovedAt < kRest &&
                      (GetLength(moved) <= kUndecided || (arrival >= submenu.top && arrival < submenu.bottom));
        if (!mIsCrossing || GetLength(moved) > kStep) mStart = point;
        return mIsCrossing;
    }
    bool IsCrossing() const { return mIsCrossing; }
    TPoint GetPoint() const { return mPoint; }

private:
    static int32_t GetLength(TPoint way) { return std::max(std::abs(way.x), std::abs(way.y)); }

    TPoint mOpenedAt, mStart, mPoint;
    uint32_t mMovedAt = 0;
    bool mIsCrossing = false;
};

}  // namespace platform
