#pragma once

#include <cstdint>
#include <string>

// What a host is told about one automation parameter.
struct AutomationInfo {
    int32_t maxNameLength = 0;  // 0: no name wanted
    std::string name;
    bool enabled = false;
    float min = 0, max = 1, value = 0;
};
