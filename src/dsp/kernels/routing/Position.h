#pragma once

#include <cmath>

#include "dsp/Floats.h"

// Where a position lies among count signals, numbered from 0.

// Held at both ends. Between 0 and count - 1, for any position.
inline int ClippedIndex(float position, int count) {
    const float held = position >= 0 ? position : 0, last = static_cast<float>(count) - 0.5f;
    return TruncateToInt(held > last ? last : held);
}

// The range repeats in both directions. The fraction is the way to the next signal.
struct WrappedPosition {
    int index;
    float fraction;
};
inline WrappedPosition WrapPosition(float position, int count) {
    const bool fits = std::fabs(position) < 2147483648.0f;
    const float floor = fits ? std::floor(position) : -2147483648.0f;
    const int rest = static_cast<int>(floor) % count;
    const float fraction = fits || !std::isfinite(position) ? position - floor : 0;
    return {rest < 0 ? rest + count : rest, fraction};
}

// The two neighbours of a position, and how far it is from the first to the second.
struct Neighbours {
    int first, second;
    float fraction;
};
inline Neighbours ClippedNeighbours(float position, int count) {
    if (!(position > 0)) return {0, 1, 0};
    if (position >= static_cast<float>(count - 1)) return {count - 2, count - 1, 1};
    const int first = TruncateToInt(position);
    return {first, first + 1, position - static_cast<float>(first)};
}
inline Neighbours WrappedNeighbours(float position, int count) {
    const WrappedPosition at = WrapPosition(position, count);
    return {at.index, at.index == count - 1 ? 0 : at.index + 1, at.fraction};
}

// A quarter of a cosine: 1 at the signal itself, 0 at its neighbour, nearly constant power in between.
inline float SineCrossfadeGain(float distance) {
    const float square = distance * distance;
    return square * (0.26795f * square - 1.26795f) + 1.0f;
}

// The gain of one side of a stereo pan, by the distance from the other end.
inline float SinePanGain(float distance) {
    const float square = distance * distance;
    return square * (0.0239322f * square - 0.452994f) + 1.429062f;
}
