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

// Changes a variable for the length of a block.
template <class T>
class ChangeScope {
public:
    ChangeScope(T& variable, T value) : mVariable(variable), mOld(variable) { variable = value; }
    ~ChangeScope() { mVariable = mOld; }
    ChangeScope(const ChangeScope&) = delete;
    ChangeScope& operator=(const ChangeScope&) = delete;

private:
    T& mVariable;
    T mOld;
};
