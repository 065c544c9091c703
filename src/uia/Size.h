/*
 * Holds a width and a height, equal when both match.
 */
#pragma once
#include <cstdint>

namespace ZA::UIA {

struct Size {
    int32_t width = 0;
    int32_t height = 0;

    bool operator==(const Size&) const = default;
};

}  // namespace ZA::UIA
