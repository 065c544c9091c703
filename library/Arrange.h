#pragma once

#include <cstdint>
#include <vector>

// Boxes and wires, to be placed so that the sound runs from left to right: each box in the column before its first
// user, level with the port that it feeds.
struct Diagram {
    enum Side { kBetween, kFirstColumn, kSecondColumn, kLastColumn };
    struct Box {
        int32_t width, height;
        Side side = kBetween;
        int32_t restingTop = 0;  // where it wants to stand when it feeds nothing
        int32_t left = 0, top = 0;
        int32_t column = 0;  // counted from the right
    };
    struct Wire {
        int32_t from, to;    // boxes. Of a loop's wires, the one into an earlier box runs backwards.
        int32_t start, end;  // below the tops of the two
    };

    void Arrange(int32_t gap);  // between columns

    std::vector<Box> boxes;
    std::vector<Wire> wires;
};
