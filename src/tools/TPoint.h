/*
 * A pair of integer coordinates, compared, added and subtracted axis by axis; the binary operators
 * leave both their operands unchanged.
 */
#pragma once

#include <cstdint>

struct TPoint {
    int32_t x = 0;
    int32_t y = 0;

    bool operator==(const TPoint&) const = default;
    TPoint& operator+=(TPoint other) {
        x += other.x;
        y += other.y;
        return *this;
    }
    friend TPoint operator+(TPoint a, TPoint b) { return a += b; }
    friend TPoint operator-(TPoint a, TPoint b) { return {a.x - b.x, a.y - b.y}; }
};
