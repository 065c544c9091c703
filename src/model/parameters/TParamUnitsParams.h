#pragma once

#include <cstdint>

#include "tools/TStr.h"

class TInOut;

// How the positions of a table or waveform are shown: "2:1:4", "12.5 ms", "C3". Raw units are cells or frames.
class TParamUnitsParams {
public:
    enum UnitKind : int32_t { kInteger, kFraction, kMilliseconds, kMusicalTime, kNoteName };
    static constexpr int32_t kRecordSize = 36;

    int32_t Read(TInOut& in);  // returns the record's size
    void Write(TInOut& out) const;

    // Fractions count from the first raw unit to the end, or to the last one.
    TStr FormatValue(float value, bool toLast) const;
    float GetDivisor(bool toLast) const;  // raw units in a shown one
    float ToDisplay(float value, bool toLast) const { return value / GetDivisor(toLast); }
    float FromDisplay(float value, bool toLast) const { return value * GetDivisor(toLast); }
    float GetTotalInUnits(bool toLast) const {
        return mUnitKind == kFraction ? 1.0f : mTotalLength / GetDivisor(toLast);
    }
    float GetBeatsInTotal() const;

    // Refuses a kind whose time base isn't known.
    bool SetUnitKind(int32_t kind);
    // These two answer whether anything changed.
    bool SetUnitLength(float unitsPerSecond);
    bool SetTempo(float beatsPerMinute);
    void SetTickLength(float units);
    void SetTicksPerBeat(int32_t ticks);
    void SetTempoFromBeats(float beats);  // the total lasts that many
    void SetTotalLength(float units) { mTotalLength = units; }

    int32_t GetUnitKind() const { return mUnitKind; }
    float GetUnitLength() const { return mUnitLength; }
    float GetTempo() const { return mTempo; }
    float GetTickLength() const { return mTickLength; }
    int32_t GetTicksPerBeat() const { return mTicksPerBeat; }
    bool operator==(const TParamUnitsParams&) const = default;

private:
    void UpdateTickLength();
    TStr FormatMusicalTime(float value) const;

    int32_t mUnitKind = kInteger;
    float mUnitLength = 48;  // raw units per second
    float mTempo = 120;
    float mTickLength = 1;  // in raw units
    int32_t mTicksPerBeat = 24;
    int32_t mBeatsPerBar = 4;
    float mFactor1 = 1;  // kept for the owner, like the next two
    float mFactor2 = 1;
    int32_t mReserved = 0;
    float mTotalLength = 1;  // in raw units; not stored
};
