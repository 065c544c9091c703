#pragma once

#include <algorithm>
#include <cstdint>

// Signals may be anything. Far away is near enough for a line to be drawn at once; what is no number lies far off too.
inline int32_t LimitPixel(double position) {
    return position > INT16_MIN ? static_cast<int32_t>(std::min<double>(position, INT16_MAX)) : INT16_MIN;
}

// Opaque, channel by channel: 0 gives the first colour, 1 the second.
inline uint32_t MixColours(uint32_t from, uint32_t to, float amount) {
    uint32_t mixed = 0xFF000000;
    for (int32_t shift = 0; shift < 24; shift += 8) {
        const float a = static_cast<float>(from >> shift & 0xFF), b = static_cast<float>(to >> shift & 0xFF);
        mixed |= static_cast<uint32_t>(a + (b - a) * amount) << shift;
    }
    return mixed;
}

inline uint32_t DarkenColour(uint32_t colour, float factor) { return MixColours(0, colour, factor); }
