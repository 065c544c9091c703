#pragma once

#include <cstdint>

// Counts how deep an operation is nested in itself.
class CountScope {
public:
    explicit CountScope(int32_t& count) : mCount(count) { ++mCount; }
    ~CountScope() { --mCount; }
    CountScope(const CountScope&) = delete;
    CountScope& operator=(const CountScope&) = delete;

private:
    int32_t& mCount;
};
