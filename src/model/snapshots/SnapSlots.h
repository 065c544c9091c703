#pragma once

#include <vector>

#include "model/Forward.h"

// How many numbers one stored value has: one per parameter and entry, entry by entry.
struct SnapShape {
    int32_t entries = 1;
    int32_t parameters = 1;
    int32_t Count() const { return entries * parameters; }
    bool operator==(const SnapShape&) const = default;
};

// The value of one snapshot outside its storage; without numbers it stands for an empty slot.
struct SnapValues {
    SnapShape shape;
    std::vector<float> values;
    bool operator==(const SnapValues&) const = default;
};

// The 130 slots of one bank. Single numbers lie side by side, an empty slot holds the marker; longer values take
// memory only where there are any.
class SnapSlots {
public:
    SnapSlots(SnapShape shape, float emptyMarker);

    SnapShape GetShape() const { return mShape; }
    const float* Get(int32_t snap) const;  // null: empty
    void Set(int32_t snap, const float* values);
    float* Singles() { return mSingles.empty() ? nullptr : mSingles.data(); }

private:
    SnapShape mShape;
    float mEmptyMarker;
    std::vector<float> mSingles;
    std::vector<std::vector<float>> mLong;
};
