/*
 * Converts positions in raw units to the unit shown and keeps the time base consistent. Unit
 * length, tempo, ticks per beat and tick length depend on each other: most setters derive the tick
 * length from the rest, while SetTickLength derives the tempo. Formatting goes through GetDivisor,
 * apart from whole numbers and musical time.
 */
#include "model/parameters/TParamUnitsParams.h"

#include <algorithm>
#include <cmath>

#include "tools/TInOut.h"

namespace {

// Tempo and tick length are both divided by, so neither may reach 0.
constexpr float kShortest = 0.001f;

// Also lifts what is no number.
float AtLeast(float least, float value) { return value > least ? value : least; }

// The limits lie at half the range of an int32_t, so callers can add or subtract 1 without
// overflow. No number becomes 0.
int32_t Truncate(float value) {
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value, -1073741824.0f, 1073741824.0f));
}

}  // namespace

int32_t TParamUnitsParams::Read(TInOut& in) {
    float unitLength, tempo, tickLength;
    int32_t ticksPerBeat;
    in.ReadInt32(mUnitKind).ReadFloat(unitLength).ReadFloat(tempo).ReadFloat(tickLength).ReadInt32(ticksPerBeat);
    in.ReadInt32(mBeatsPerBar).ReadInt32(mReserved).ReadFloat(mFactor1).ReadFloat(mFactor2);
    // An unknown kind becomes a fraction, which needs no time base.
    if (mUnitKind < kInteger || mUnitKind > kNoteName) mUnitKind = kFraction;
    // The limits are applied to the values as read, since a file can hold zeros or negative
    // numbers. Beats per bar are taken unchecked, and FormatMusicalTime copes with less than 1.
    mUnitLength = AtLeast(1, unitLength);
    mTempo = AtLeast(kShortest, tempo);
    mTickLength = AtLeast(kShortest, tickLength);
    mTicksPerBeat = std::max(ticksPerBeat, 1);
    return kRecordSize;
}

void TParamUnitsParams::Write(TInOut& out) const {
    // The order must match Read: nine fields of four bytes make the 36 that Read returns. The
    // total length isn't among them.
    out.WriteInt32(mUnitKind).WriteFloat(mUnitLength).WriteFloat(mTempo).WriteFloat(mTickLength);
    out.WriteInt32(mTicksPerBeat).WriteInt32(mBeatsPerBar).WriteInt32(mReserved).WriteFloat(mFactor1);
    out.WriteFloat(mFactor2);
}

TStr TParamUnitsParams::FormatValue(float value, bool toLast) const {
    switch (mUnitKind) {
        case kInteger: return TStr::ConstructFormatted("%d", Truncate(value));
        case kMilliseconds: return TStr::ConstructFormatted("%.1f ms", ToDisplay(value, toLast));
        case kMusicalTime: return FormatMusicalTime(value);
        case kNoteName: return TStr::ConstructNoteName(Truncate(ToDisplay(value, toLast)));
        default: return TStr::ConstructFormatted("%.4f", ToDisplay(value, toLast));
    }
}

// Bars and beats count from 1, ticks from 0.
TStr TParamUnitsParams::FormatMusicalTime(float value) const {
    // With 24 ticks to a beat, 4 beats to a bar and a tick length of 1, position 130 is 5 beats
    // and 10 ticks, shown as 2:2:10.
    const float exact = value / mTickLength;
    const int32_t ticks = Truncate(exact) - (exact < 0);
    if (mTicksPerBeat < 1) return TStr::ConstructFormatted("%d", ticks);
    const int32_t beats = ticks / mTicksPerBeat, rest = ticks % mTicksPerBeat;
    if (mBeatsPerBar < 1) return TStr::ConstructFormatted("%d:%d", beats + 1, rest);
    return TStr::ConstructFormatted("%d:%d:%d", beats / mBeatsPerBar + 1, beats % mBeatsPerBar + 1, rest);
}

float TParamUnitsParams::GetDivisor(bool toLast) const {
    switch (mUnitKind) {
        // Of 100 cells the last has index 99, so with toLast the divisor is 99 and that cell shows
        // as 1. A total of 1 or less gives 1, which keeps the divisor above 0.
        case kFraction: return mTotalLength > 1 ? mTotalLength - toLast : 1.0f;
        case kMilliseconds: return mUnitLength * 0.001f;
        case kMusicalTime: return mTickLength;
        default: return 1;
    }
}

float TParamUnitsParams::GetBeatsInTotal() const {
    // 96 units at 48 per second last 2 seconds, which is 4 beats at a tempo of 120.
    return mTotalLength > 0 && mUnitLength > 0 ? mTotalLength / mUnitLength * mTempo / 60 : 0;
}

bool TParamUnitsParams::SetUnitKind(int32_t kind) {
    if ((kind == kMilliseconds && !(mUnitLength > 0)) || (kind == kMusicalTime && !(mTickLength > 0))) return false;
    mUnitKind = kind;
    return true;
}

bool TParamUnitsParams::SetUnitLength(float unitsPerSecond) {
    unitsPerSecond = AtLeast(1, unitsPerSecond);
    if (unitsPerSecond == mUnitLength) return false;
    mUnitLength = unitsPerSecond;
    // In other kinds the tick length stays as it was until a setter of tempo or ticks derives it
    // again.
    if (mUnitKind == kMusicalTime) UpdateTickLength();
    return true;
}

bool TParamUnitsParams::SetTempo(float beatsPerMinute) {
    beatsPerMinute = AtLeast(kShortest, beatsPerMinute);
    const bool changed = beatsPerMinute != mTempo;
    mTempo = beatsPerMinute;
    // Done even for an unchanged tempo, as the unit length may have changed since.
    UpdateTickLength();
    return changed;
}

void TParamUnitsParams::SetTickLength(float units) {
    mTickLength = AtLeast(kShortest, units);
    // 48 units per second, a tick of 1 unit and 24 ticks to a beat give 48 * 60 / 24, a tempo of
    // 120.
    if (mTicksPerBeat > 0) mTempo = mUnitLength * 60 / (mTickLength * static_cast<float>(mTicksPerBeat));
}

void TParamUnitsParams::SetTicksPerBeat(int32_t ticks) {
    mTicksPerBeat = std::max(ticks, 1);
    UpdateTickLength();
}

void TParamUnitsParams::SetTempoFromBeats(float beats) {
    // 96 units for 4 beats at 48 units per second make half a second per beat, so 120. The lower
    // limit keeps a count of 0 out of the division.
    if (beats >= 0.00001f) SetTempo(60 / (mTotalLength / beats / mUnitLength));
}

void TParamUnitsParams::UpdateTickLength() {
    if (mTicksPerBeat > 0 && mTempo > 0) mTickLength = 60 / mTempo * mUnitLength / static_cast<float>(mTicksPerBeat);
}
