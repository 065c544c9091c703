/*
 * Holds one bank's values in one of two layouts, fixed by the constructor: a filled mSingles tells
 * the methods that a value is a single number, otherwise mLong has a vector per slot.
 */
#include "model/snapshots/SnapSlots.h"

SnapSlots::SnapSlots(SnapShape shape, float emptyMarker) : mShape(shape), mEmptyMarker(emptyMarker) {
    if (shape.Count() == 1)
        mSingles.assign(kNumSnapSlots, emptyMarker);
    else
        mLong.resize(kNumSnapSlots);
}

const float* SnapSlots::Get(int32_t snap) const {
    if (!mSingles.empty()) return mSingles[snap] == mEmptyMarker ? nullptr : &mSingles[snap];
    return mLong[snap].empty() ? nullptr : mLong[snap].data();
}

// Null empties the slot; otherwise mShape.Count() numbers are read from the pointer.
void SnapSlots::Set(int32_t snap, const float* values) {
    if (!mSingles.empty())
        mSingles[snap] = values ? *values : mEmptyMarker;
    else if (values)
        mLong[snap].assign(values, values + mShape.Count());
    else
        mLong[snap].clear();
}
