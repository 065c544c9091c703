#pragma once
#include <algorithm>
#include <cstdlib>

#include "uia/display/Desktop.h"

namespace platform {

// What the pointer means in a menu: which click counts, and which entries are only crossed.
class MenuPointer {
public:
    // The release of the click that opened the menu is no choice, though an entry may have come to lie there.
    static bool IsWhereOpened(TPoint released) { return !Desktop::IsDrag(released - Desktop::Get().GetPressPoint()); }

    // For every menu that opens.
    void Open() {
        mArrivedAt = mStartedAt;
        mIsCrossing = false;
    }

    // For every place of the pointer. submenu: the open one, while another entry than its own is pointed at; else
    // empty. True on the way there: the entry stays closed, unless the pointer rests or takes its time. No hand draws
    // a straight line, so whatever it hurries across is only crossed, wherever it goes. Nor does it go to a submenu
    // whose own entry it has hurried across.
    bool Follow(TPoint point, const TRect& submenu) {
        constexpr int32_t kStep = 18;  // an entry's height
        constexpr uint32_t kHurry = 120, kRest = 150;
        const uint32_t now = Desktop::Get().GetDisplay().GetTime();
        if (point != mPoint) mMovedAt = now;
        mPoint = point;
        const TPoint moved = point - mStart;
        const int32_t way = (submenu.left > point.x ? submenu.left : submenu.right) - mStart.x;
        const int32_t arrival = moved.x * way > 0 ? mStart.y + moved.y * way / moved.x : INT32_MAX;
        const bool isOnItsWay = arrival > submenu.top - kStep && arrival < submenu.bottom + kStep;
        if (submenu.IsEmpty() || GetLength(moved) >= kStep) {
            mStart = point;
            mStartedAt = now;
        }
        mIsCrossing = !submenu.IsEmpty() && (mIsCrossing || now - mArrivedAt >= kHurry) &&
                      (now - mStartedAt < kHurry || (isOnItsWay && now - mMovedAt < kRest));
        return mIsCrossing;
    }
    bool IsCrossing() const { return mIsCrossing; }
    TPoint GetPoint() const { return mPoint; }

private:
    static int32_t GetLength(TPoint way) { return std::max(std::abs(way.x), std::abs(way.y)); }

    TPoint mStart, mPoint;
    uint32_t mStartedAt = 0, mMovedAt = 0;
    uint32_t mArrivedAt = 0;  // at the entry whose submenu is open
    bool mIsCrossing = false;
};

}  // namespace platform
