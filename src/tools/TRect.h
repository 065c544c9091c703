/*
 * Integer rectangles stored as four edges, with sizes worked out on demand. Left 10 and right 15
 * cover the columns 10 to 14. A rectangle is empty as soon as one direction has no extent,
 * whatever its other coordinates say, and Intersects and Unite ask for that first.
 */
#pragma once

#include <algorithm>
#include <cstdint>

#include "tools/TPoint.h"

// The right column and the bottom row lie outside the rectangle.
struct TRect {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    bool operator==(const TRect&) const = default;

    void Set(int32_t l, int32_t t, int32_t r, int32_t b) { *this = {l, t, r, b}; }
    void Clear() { *this = {}; }
    int32_t GetWidth() const { return Extent(left, right); }
    int32_t GetHeight() const { return Extent(top, bottom); }
    void SetWidth(int32_t width) { right = left + width; }
    void SetHeight(int32_t height) { bottom = top + height; }
    TPoint GetTopLeft() const { return {left, top}; }
    TPoint GetBottomRight() const { return {right, bottom}; }

    bool IsEmpty() const { return right <= left || bottom <= top; }
    // An empty rectangle needs no test of its own: no point is both at or after left and before a
    // right that isn't greater.
    bool Contains(TPoint p) const { return left <= p.x && p.x < right && top <= p.y && p.y < bottom; }
    bool Intersects(const TRect& other) const {
        // Strict comparisons, so neighbours that merely touch don't intersect: right 10 and left
        // 10 share no column.
        return !IsEmpty() && !other.IsEmpty() && left < other.right && other.left < right && top < other.bottom &&
               other.top < bottom;
    }

    // Grows to the smallest rectangle that holds both; an empty one adds nothing.
    void Unite(const TRect& other) {
        if (other.IsEmpty()) return;
        // Otherwise a cleared rectangle would pull the result to the origin: with {10, 10, 20, 20}
        // it would give {0, 0, 20, 20}.
        if (IsEmpty()) {
            *this = other;
            return;
        }
        *this = {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                 std::max(bottom, other.bottom)};
    }
    TRect United(TRect other) const {
        TRect result = *this;
        result.Unite(other);
        return result;
    }

    void Offset(TPoint by) {
        OffsetHorizontal(by.x);
        OffsetVertical(by.y);
    }
    void OffsetHorizontal(int32_t dx) {
        left += dx;
        right += dx;
    }
    void OffsetVertical(int32_t dy) {
        top += dy;
        bottom += dy;
    }

private:
    // Coordinates from files may lie further apart than an int32 can tell.
    static int32_t Extent(int32_t from, int32_t to) {
        // Subtracts in 64 bits: from -2000000000 to 2000000000 is 4000000000, cut to INT32_MAX.
        // Reversed edges give 0.
        return static_cast<int32_t>(std::clamp<int64_t>(int64_t{to} - from, 0, INT32_MAX));
    }
};
