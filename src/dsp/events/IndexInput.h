#pragma once

#include "dsp/Floats.h"

// The element that an index input means. It counts from 1; -1 when there is no such element.
inline int32_t FindElement(float number, int32_t count, int32_t clippingBehavior) {
    enum { kUnchanged, kClip, kWrap };
    const int32_t index = TruncToInt32(std::round(number)) - 1;
    if (count < 1) return -1;
    if (clippingBehavior == kClip) return std::clamp(index, 0, count - 1);
    if (clippingBehavior == kWrap) return (index % count + count) % count;
    return index >= 0 && index < count ? index : -1;
}
