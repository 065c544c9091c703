#pragma once
#include <algorithm>
#include <cstdint>

#include "tools/TPoint.h"
#include "tools/TRect.h"
#include "uia/Events.h"

namespace ZA::PVX::DETAIL {

// What all scroll bars do the same way, upright or lying.

inline int32_t& Along(TPoint& point, bool vertical) { return vertical ? point.y : point.x; }
inline int32_t& Start(TRect& rect, bool vertical) { return vertical ? rect.top : rect.left; }
inline int32_t& End(TRect& rect, bool vertical) { return vertical ? rect.bottom : rect.right; }
inline int32_t Length(const TRect& rect, bool vertical) { return vertical ? rect.GetHeight() : rect.GetWidth(); }

// Where the pointer takes hold of a thumb: short ones are easier to hit than they look.
inline TRect GetGrabRect(TRect thumb, bool vertical) {
    constexpr int32_t kMinimumGrab = 16;
    if (Length(thumb, vertical) < kMinimumGrab) {
        const int32_t end = (Start(thumb, vertical) + End(thumb, vertical) + kMinimumGrab) / 2;
        End(thumb, vertical) = end;
        Start(thumb, vertical) = end - kMinimumGrab;
    }
    return thumb;
}

// A thumb that the pointer holds. With Ctrl it zooms, with Shift it moves slowly.
class ScrollDrag {
public:
    void Begin(TPoint point, TPoint scroll, uint32_t modifiers) {
        mAnchor = point;
        mStart = scroll;
        mScales = modifiers & ZA::UIA::kCtrl;
        mIsFine = modifiers & ZA::UIA::kShift;
    }
    void EndScaling() { mScales = false; }
    bool Scales() const { return mScales; }

    // Comes before the questions below. Where Shift changes, the way counts anew.
    void Move(TPoint point, TPoint scroll, uint32_t modifiers, bool vertical) {
        const bool isFine = modifiers & ZA::UIA::kShift;
        if (isFine != mIsFine && !mScales) {
            mStart = scroll;
            mAnchor = point;
        }
        mIsFine = isFine;
        mWay = float(Along(mAnchor, vertical) - Along(point, vertical));
    }
    float GetScaleFraction(const TRect& view, bool vertical) const {
        return mWay / float(std::max(Length(view, vertical), 1)) * (mIsFine ? 0.05f : 1);
    }
    TPoint GetScroll(float shownPart, float fineFactor, bool vertical) const {
        TPoint scroll = mStart;
        const float target = (mIsFine ? fineFactor : 1) * mWay / shownPart + float(Along(scroll, vertical));
        Along(scroll, vertical) = static_cast<int32_t>(std::clamp(target, -2e9f, 2e9f));
        return scroll;
    }

private:
    TPoint mAnchor;
    TPoint mStart;
    float mWay = 0;
    bool mScales = false;
    bool mIsFine = false;
};

}  // namespace ZA::PVX::DETAIL
