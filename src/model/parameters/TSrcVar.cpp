/*
 * Translates the value of a control between the forms in which it is used: the stored number,
 * mostly 0 to 1, a whole position, a MIDI value, the output in the units of the range, and the
 * number that connections exchange. MappingOf picks the rule by the type of module, and nearly all
 * conversions start from it. ValueToPosition and PositionToValue are the core; outputs, steps,
 * defaults and random values build on them. The parameter also owns its two connection ends and
 * its snapshot storage, which the constructor makes and the destructor deletes.
 */
#include "model/parameters/TSrcVar.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/records/ICtrlData.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"

namespace {

// How a type of module maps values between 0 and 1 onto positions.
enum Mapping {
    kNoPositions,
    kChoice,  // one of n entries, the first one highest; 0 is off
    kSlider,  // 0 to the resolution
    kMeter,   // shows only
    kOnOff,
    kMidiRange,  // 0 to 127, of which a part is mapped to the range
    kMidiValue,
    kSnapshotList,
    kTextList,
    kPlainValue,  // keeps any number
    kReceived,    // keeps any number, sends it in the range
};

// A type not named here has no positions, and conversions then mostly give 0. Instruments, lamps
// and kICSend are among these, so some methods ask for the module type again.
Mapping MappingOf(const TSrcVar& parameter) {
    switch (parameter.module->mType) {
        case ModuleType::kReceive:
        case ModuleType::kList:
        case ModuleType::kSwitch:
        case ModuleType::kSwitch2x2: return kChoice;
        case ModuleType::kFader:
        case ModuleType::kXY:
        case ModuleType::kMultiPicture:
        case ModuleType::kMouseArea: return kSlider;
        case ModuleType::kMeter: return kMeter;
        case ModuleType::kButton: return kOnOff;
        case ModuleType::kController:
        case ModuleType::kSelectedPolyAftertouch: return kMidiRange;
        case ModuleType::kControllerOut: return kMidiValue;
        case ModuleType::kSnapshot: return kSnapshotList;
        case ModuleType::kMultiText: return kTextList;
        case ModuleType::kSnapValue:
        case ModuleType::kSnapValueArray: return kPlainValue;
        case ModuleType::kICReceive: return kReceived;
        default: return kNoPositions;
    }
}

// Toward zero, as conversions do, but for every number.
int32_t ToInt(double x) { return std::isnan(x) ? 0 : static_cast<int32_t>(std::clamp(x, -2147483648.0, 2147483647.0)); }
// With the usual rounding mode halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes 4.
int32_t Round(double x) { return ToInt(std::nearbyint(x)); }

// An empty list has 0 entries, and its value is then 0 instead of a division by zero.
float Fraction(int32_t part, int32_t whole) { return whole ? static_cast<float>(part) / static_cast<float>(whole) : 0; }

// The step is positive, so a range that runs downward needs a negative count. What counts as 0
// depends on the lower bound: from -1, results nearer to 0 than 2e-7 become 0.
float ValueAtStep(const TSrcVar& parameter, int32_t steps) {
    const auto units = static_cast<float>(steps * parameter.step + parameter.rangeMin);
    return std::fabs(units) < std::fabs(parameter.rangeMin) * 2e-7f ? 0 : units;  // rounded steps miss 0 by a hair
}

constexpr float kRounding = 1e-3f;  // 30/95 of 95 steps are 30, not 29.999998
constexpr int32_t kOn = 64;         // a button's upper position

}  // namespace

// ---- Life

TSrcVar::TSrcVar(TSModul* module) : module(module) {
    if (module->mType == ModuleType::kButton) defaultValue = 0;
    if (module->mType == ModuleType::kLevelLamp || module->mType == ModuleType::kLevelMeter)
        levelRecord = new LevelRecord;
    // Panel controls and instruments get both ends; the other types that link get only the side
    // they are named for. Code elsewhere has to expect a null end.
    if (CanSend()) sender = new SenderSrcVarConnection(this);
    if (CanReceive()) receiver = new ReceiverSrcVarConnection(this);
    if (module->HasSnapshotValue()) CreateSnapStorage();
}

// Whoever still knows the parameter forgets it.
TSrcVar::~TSrcVar() {
    if (TEnsCom* links = module->mpEnsemble->mEnsCom) links->ForgetParameter(this);
    for (SrcVarConnection* end : {static_cast<SrcVarConnection*>(sender), static_cast<SrcVarConnection*>(receiver)}) {
        if (!end) continue;
        // Edits the lists of the peers directly, without commands, because a command would keep a
        // pointer to an end that is deleted below. This must come before the deletes.
        for (SrcVarConnection* peer : end->peers)
            peer->peers.erase(std::remove(peer->peers.begin(), peer->peers.end(), end), peer->peers.end());
    }
    delete snapStorage;
    delete oscRecord;
    delete receiver;
    delete sender;
    delete levelRecord;
}

bool TSrcVar::CanSend() const {
    return module->IsPanelControl() || module->mType == ModuleType::kInstrument || module->mType == ModuleType::kICSend;
}

bool TSrcVar::CanReceive() const {
    return module->IsPanelControl() || module->mType == ModuleType::kInstrument ||
           module->mType == ModuleType::kICReceive;
}

int32_t TSrcVar::GetEntryCount() const {
    switch (module->mType) {
        case ModuleType::kReceive:
        case ModuleType::kList:
        case ModuleType::kMultiText: return module->mpCtrlData ? module->mpCtrlData->GetEntryCount() : 0;
        case ModuleType::kSwitch: return module->mNumInPorts;
        case ModuleType::kSwitch2x2: return 2;
        case ModuleType::kSnapshot: return module->mpInstr->CountUsedSnapshots(module->mpInstr->GetCurrentBankNumber());
        default: return 0;
    }
}

// Tells whether a choice can rest on position 0, which is off: when switching off is enabled, or
// when there is one entry to turn on and off. A list module with one entry doesn't count.
bool TSrcVar::HasSingleEntry() const {
    if (MappingOf(*this) != kChoice) return false;
    return switchOffEnabled || (module->mType != ModuleType::kList && GetEntryCount() == 1);
}

// ---- Positions

// The highest position; -1 without positions.
int32_t TSrcVar::TopPosition() const {
    switch (MappingOf(*this)) {
        case kChoice:
        case kSnapshotList:
        case kTextList: return GetEntryCount();
        case kSlider: return resolution;
        case kOnOff:
        // A MIDI range has its top at 127 and not at the resolution, which serves there as the
        // upper end of the mapped part.
        case kMidiRange: return 127;
        default: return -1;
    }
}

// Answers whether the position was legal before the clamp: with 3 entries, 5 becomes 3 and the
// answer is false. Without a top the position stays as it is, and only a plain value says false.
bool TSrcVar::ClampPosition(int32_t& position) const {
    const int32_t top = TopPosition();
    if (top < 0) return MappingOf(*this) != kPlainValue;
    const int32_t legal = std::clamp(position, 0, top);
    return std::exchange(position, legal) == legal;
}

int32_t TSrcVar::ValueToPosition(float normalized) const {
    switch (MappingOf(*this)) {
        case kChoice:
        // Rounds to the nearest position: with 4 entries, 0.7 gives 2.8 + 0.5, cut to 3.
        // PositionToValue turns 3 back into 0.75, so a value that went both ways sits exactly on
        // an entry.
        case kSnapshotList: return ToInt(static_cast<float>(TopPosition()) * normalized + 0.5f);
        case kSlider:
        case kMeter: return ToInt(static_cast<float>(resolution) * normalized + 0.5f);
        case kOnOff: return normalized >= 0.5f ? kOn : 0;
        case kMidiRange:
        case kMidiValue: return ValueToMidi(normalized);
        default: return 0;
    }
}

float TSrcVar::PositionToValue(int32_t position) const {
    ClampPosition(position);
    switch (MappingOf(*this)) {
        case kChoice:
        case kSnapshotList:
        case kSlider:
        case kMidiRange: return Fraction(position, TopPosition());
        // On is stored as 0.5, the lowest value that ValueToPosition takes for on.
        case kOnOff: return position >= kOn ? 0.5f : 0.0f;
        default: return 0;
    }
}

int32_t TSrcVar::ValueToMidi(float normalized) const {
    switch (MappingOf(*this)) {
        // Spreads the positions evenly, off included: 3 entries give 0, 32, 64 and 96.
        case kChoice: return ValueToPosition(normalized) * 128 / (GetEntryCount() + 1);
        case kSlider:
        case kMidiRange:
        case kMidiValue: return ToInt(normalized * 127.0f + 0.5f);
        case kOnOff: return ValueToPosition(normalized);
        // The division comes first, so the distance is a whole number: 3 snapshots lie 31 apart,
        // at 0, 31, 62 and 93.
        case kSnapshotList: return 127 / (GetEntryCount() + 1) * ValueToPosition(normalized);
        default: return 0;
    }
}

float TSrcVar::GetOutputValue(float normalized) const {
    int32_t position = ValueToPosition(normalized);
    // Keeps the index of an entry or snapshot within the list when the stored value lies outside 0
    // to 1.
    ClampPosition(position);  // whatever a file says
    switch (MappingOf(*this)) {
        case kChoice:
            if (module->mType != ModuleType::kList) return static_cast<float>(position);
            // Positions count from the bottom and entries from the top: of 4 entries, position 4
            // is entry 0 and position 1 is entry 3.
            return position == 0 ? 0 : module->mpCtrlData->GetEntryValue(GetEntryCount() - position);
        case kSlider: return NormalizedToRange(normalized);
        case kOnOff: return normalized >= 0.5f ? rangeMax : rangeMin;
        case kMidiRange: return MapMidiValueStepped(normalized);
        case kSnapshotList: {
            const TInstr& instrument = *module->mpInstr;
            const int32_t count = GetEntryCount();
            // Position 0 means that no snapshot is chosen, which goes out as -1.
            return position == 0 ? -1.0f
                                 : static_cast<float>(instrument.SnapshotAtListPosition(
                                       instrument.GetCurrentBankNumber(), count - position));
        }
        case kPlainValue: return normalized;
        case kReceived: return MapLinear(normalized);
        default: return 0;
    }
}

// Values with positions are equal when they land on the same one, even if the numbers differ.
// Types that keep any number compare it exactly, and a text list always counts as changed.
bool TSrcVar::IsSamePosition(float normalized) const {
    switch (MappingOf(*this)) {
        case kPlainValue:
        case kReceived: return normalized == value;
        case kNoPositions: return module->mType == ModuleType::kICSend || module->mType == ModuleType::kLamp;
        case kTextList: return false;
        default: return ValueToPosition(normalized) == ValueToPosition(value);
    }
}

bool TSrcVar::IsAtPosition(int32_t position) const {
    switch (MappingOf(*this)) {
        case kOnOff:
            // A toggle flips each time it gets position 64, whatever its value, so it is never
            // there already. Lower positions ask nothing of it.
            if (IsToggle()) return position < kOn;
            return module->mMode == TSModul::kGateMode && position == ValueToPosition(value);
        case kChoice:
        case kSlider:
        case kMidiRange:
        case kSnapshotList: return position == ValueToPosition(value);
        default: return false;
    }
}

// ---- What connections, OSC and hosts exchange: 0..1 over the entries, without off

float TSrcVar::GetConnectionValue(float normalized) const {
    // With 4 entries the stored values 0.25, 0.5, 0.75 and 1 become 0, 1/3, 2/3 and 1, so the
    // lowest entry is 0 for the other side. Where off can be reached the value passes unchanged,
    // as off would otherwise be lost.
    const int32_t n = GetEntryCount();
    if (MappingOf(*this) != kChoice || HasSingleEntry() || n <= 1) return normalized;
    return std::clamp((normalized * static_cast<float>(n) - 1) / static_cast<float>(n - 1), 0.0f, 1.0f);
}

float TSrcVar::ConnectionValueToValue(float x) const {
    if (MappingOf(*this) != kChoice) return x;
    const int32_t n = GetEntryCount();
    // A sole entry has no span to spread over, so the middle decides between on and off.
    if (n == 1) return x >= 0.5f ? 1.0f : 0.0f;
    if (HasSingleEntry() || n <= 1) return x;
    // Reverses GetConnectionValue: with 4 entries, 1/3 becomes (1 + 1) / 4, which is 0.5. The
    // result is at least 1/n, so it never means off.
    return (std::clamp(x, 0.0f, 1.0f) * static_cast<float>(n - 1) + 1) / static_cast<float>(n);
}

float TSrcVar::RangeToConnection(float x) const {
    // Works for ranges that run downward too: from 10 to 0, the value 8 gives -2 / -10, so 0.2.
    // Equal bounds give 0 instead of a division by zero.
    const float part = rangeMin == rangeMax ? 0 : (x - rangeMin) / (rangeMax - rangeMin);
    // The comparison with itself fails only for what is no number, which then becomes 0.
    return part == part ? std::clamp(part, 0.0f, 1.0f) : 0;
}

// ---- Range and steps

int32_t TSrcVar::GetStepCount() const { return std::max(ToInt(std::fabs(rangeMax - rangeMin) / step + 0.5), 1); }

float TSrcVar::NormalizedToRange(float normalized) const {
    // Whole steps are cut, not rounded: over 20 steps, 0.33 gives 6.6 and so step 6. The small
    // addition keeps a product just below a whole number from losing a step.
    const int32_t steps = ToInt(static_cast<float>(GetStepCount()) * normalized + kRounding);
    return ValueAtStep(*this, rangeMax < rangeMin ? -steps : steps);
}

float TSrcVar::QuantizeToStep(float fraction) const {
    const double steps = (rangeMax - rangeMin) * fraction / step;
    // The nudge follows the sign, since a downward range gives negative steps: -2.9999 becomes -3
    // and not -2.
    return ValueAtStep(*this, ToInt(steps + std::copysign(kRounding, steps)));
}

void TSrcVar::SetStepSize(float size) {
    const float range = std::fabs(rangeMax - rangeMin);
    if (!(range > 0)) return;  // a step of 0 would stay when the range is widened again
    // A size of 0, below 0 or no number falls back to 127 steps.
    if (!(size > 0)) size = range / 127;
    // Fits a whole number of steps into the range: a size of 3 in a range of 10 gives 3 steps of
    // 3.33. A size beyond the range gives one step.
    step = range / std::max(ToInt(range / std::min(size, range) + 0.5f), 1);
}

void TSrcVar::SetStepCount(int32_t count) {
    const float range = std::fabs(rangeMax - rangeMin);
    if (range > 0) step = range / static_cast<float>(std::max(count, 1));
}

void TSrcVar::SetRangeMin(float x) { SetRangeBound(rangeMin, rangeMax, x); }
void TSrcVar::SetRangeMax(float x) { SetRangeBound(rangeMax, rangeMin, x); }

// The bounds never meet. The number of steps stays as long as the range is wide enough for it.
void TSrcVar::SetRangeBound(float& bound, float other, float x) {
    constexpr float kLeastWidth = 0.001f;
    // Must be counted before the bound moves, because it depends on the old width.
    const int32_t steps = GetStepCount();
    // The side on which x lies decides the direction, so a bound may pass the other and turn the
    // range round. With the other at 5, x = 5 becomes 5.001.
    bound = x >= other ? std::max(x, other + kLeastWidth) : std::min(x, other - kLeastWidth);
    const double width = std::fabs(rangeMax - rangeMin);
    // From 0 to 10 in steps of 1, a new maximum of 20 keeps 10 steps, now of 2. A maximum of 0.5
    // is narrower than a step and leaves a single one of 0.5.
    step = width >= step ? width / steps : width;
}

// Takes a number in units of the output and returns it on the scale of connections, so a caller
// who stores it must pass it through ConnectionValueToValue. For a choice with 4 entries, 2 is
// position 2, stored as 0.5 and returned as 1/3.
float TSrcVar::QuantizeValue(float units) const {
    switch (MappingOf(*this)) {
        case kChoice: {
            const int32_t n = GetEntryCount();
            if (module->mType == ModuleType::kList) {
                // Only an exact match counts, and the first of several equal entries wins. Without
                // a match the present value is kept.
                for (int32_t i = 0; i < n; ++i)
                    if (module->mpCtrlData->GetEntryValue(i) == units)
                        return GetConnectionValue(PositionToValue(n - i));
                return GetConnectionValue(value);
            }
            const int32_t position = std::min(n, ToInt(units + 0.5f));
            // A number of 0 or less selects position 0 where off is possible, otherwise position
            // 1.
            return GetConnectionValue(PositionToValue(position > 0 ? position : !HasSingleEntry()));
        }
        case kSlider: {
            const int32_t steps = GetStepCount();
            const double sign = rangeMin > rangeMax ? -1 : 1;
            // With fewer steps than positions, several positions show the same number. Moving by
            // whole steps from the present value keeps the exact position when the number hasn't
            // changed.
            if (steps < resolution) {
                const int32_t offset = Round(sign * (units - GetCurrentOutputValue()) / step);
                return offset == 0 ? value : PositionToValue(StepPosition(offset));
            }
            const double fraction = sign * (units - rangeMin) / step / steps;
            return PositionToValue(ValueToPosition(static_cast<float>(std::clamp(fraction, 0.0, 1.0))));
        }
        case kOnOff: {
            const float middle = rangeMin + (rangeMax - rangeMin) * 0.5f;
            // In a downward range the on side lies below the middle, so the comparison turns
            // round.
            return PositionToValue((rangeMax > rangeMin ? units >= middle : units <= middle) ? kOn : 0);
        }
        case kPlainValue:
        case kReceived: return units;
        default: return 0;
    }
}

float TSrcVar::GetDefaultValue() const {
    const Mapping mapping = MappingOf(*this);
    if (mapping == kPlainValue || mapping == kReceived) return defaultValue;
    return NormalizedToRange(PositionToValue(ValueToPosition(defaultValue)));
}

// QuantizeValue answers on the scale of connections, where a choice has no off; the default is
// stored on the same scale as the value.
void TSrcVar::SetDefault(float units) { defaultValue = ConnectionValueToValue(QuantizeValue(units)); }
int32_t TSrcVar::GetDefaultPosition() const { return ValueToPosition(defaultValue); }
void TSrcVar::SetDefaultPosition(int32_t position) { defaultValue = PositionToValue(position); }

// ---- Moving by steps

int32_t TSrcVar::OffsetPosition(int32_t offset) {
    const int32_t position = ValueToPosition(value);
    switch (MappingOf(*this)) {
        // Moving down ends at position 1, or at 0 if off can be reached, and moving up ends at the
        // last entry.
        case kChoice: return position + offset <= 0 ? !HasSingleEntry() : std::min(GetEntryCount(), position + offset);
        case kSlider: return StepPosition(offset);
        case kOnOff: return offset > 0 ? kOn : offset < 0 ? 0 : position;
        case kSnapshotList: return std::clamp(position + offset, 0, GetEntryCount());
        default: break;
    }
    // An instrument has no positions: a step recalls a snapshot at once, and the 0 returned
    // carries no position.
    if (module->mType == ModuleType::kInstrument && offset != 0) RecallNeighbour(offset);
    return 0;
}

// Recalls the next used snapshot of the instrument's bank: up the list for a positive offset.
void TSrcVar::RecallNeighbour(int32_t offset) {
    TInstr& instrument = *module->mpInstr;
    // A lower number stands higher in the list, hence the minus. From snapshot 10 an offset of 1
    // tries 9, then 8, until one is used; if the search leaves the bank, nothing is recalled.
    int32_t snap = instrument.GetSelectedSnapshot() - offset;
    while (snap >= 0 && snap < kNumSnapshots && !instrument.mCurrentBank->mUsed[snap]) snap += offset > 0 ? -1 : 1;
    if (snap >= 0 && snap < kNumSnapshots) instrument.RecallSnapshot(snap, kGuiContext);
}

// Several positions may show the same value: the one is taken whose value comes nearest to whole steps.
int32_t TSrcVar::StepPosition(int32_t delta) const {
    const int32_t current = ValueToPosition(value);
    const int32_t steps = GetStepCount();
    // Adds in 64 bits, so a large delta is clamped instead of overflowing.
    const auto moveBy = [&](int64_t way) { return int32_t(std::clamp<int64_t>(current + way, 0, resolution)); };
    if (steps >= resolution) return moveBy(delta);
    const double perStep = static_cast<double>(resolution) / steps;
    // Resolution 127 and 10 steps make 12.7 positions a step. From 0, one step up rounds to 13,
    // and the neighbour on the side that rounding left is 12. Over a range of 0 to 10, 13 shows 1
    // and 12 still shows 0, so 13 is taken.
    const int32_t moved = Round(delta * perStep);
    const int32_t position = moveBy(moved);
    const int32_t neighbour = std::clamp(position + (delta * perStep < moved ? -1 : 1), 0, resolution);
    const double target = NormalizedToRange(value) + step * (rangeMax < rangeMin ? -1.0 : 1.0) * delta;
    const float here = NormalizedToRange(PositionToValue(position)),
                there = NormalizedToRange(PositionToValue(neighbour));
    // If both positions show the same number, the one that lies less far past the start of a step
    // wins.
    const bool nearer = here != there ? std::fabs(there - target) < std::fabs(here - target)
                                      : std::fmod(neighbour, perStep) < std::fmod(position, perStep);
    return nearer ? neighbour : position;
}

void TSrcVar::AdvancePosition() {
    // -1 means that no step is waiting.
    if (stepCursor == -1) return;
    // The cursor of a switch counts from 0 while positions count from 1, hence the addition; with
    // one input it goes back and forth between 0 and 1. The cursor itself changes, so another call
    // moves on again.
    if (module->mType == ModuleType::kSwitch || module->mType == ModuleType::kSwitch2x2)
        stepCursor = module->mNumInPorts == 1 ? !stepCursor : stepCursor + 1;
    const bool toggles = IsToggle() && stepCursor == kOn;
    const float next = toggles ? (value >= 0.5f ? 0.0f : 0.5f) : PositionToValue(stepCursor);
    // Going through a position once more leaves a value that the control can really take.
    value = PositionToValue(ValueToPosition(next));
}

// ---- Random values

float TSrcVar::RandomValue(float low, float high) {
    TInstr& instrument = *module->mpInstr;
    const float amount = instrument.mRandomAmount, u = NextRandomUnit(instrument);
    // Below 0.5 the amount narrows the result around the middle: 0.2 gives 0.4 to 0.6 for draws
    // between 0 and 1.
    float e = (u - 0.5f) * amount + 0.5f;
    if (amount >= 0.5f) {
        // From 0.5 up, results move out to the ends. At 0.5 every draw is used as it is; at 0.75
        // they fall in 0 to 0.25 or 0.75 to 1; at 1 only 0 and 1 are left.
        const float d = (1 - amount) * 2;
        e = u >= 0.5f ? 1 + d * (u - 1) : u * d;
    }
    float result = e * (high - low) + low;
    const int32_t n = GetEntryCount();
    if (MappingOf(*this) == kChoice) result = Fraction(ToInt(static_cast<float>(n) * result + 0.5f), n);
    return MappingOf(*this) == kPlainValue ? result : std::clamp(result, 0.0f, 1.0f);
}

float TSrcVar::RandomizeValue() {
    TInstr& instrument = *module->mpInstr;
    const float amount = instrument.mRandomAmount, d = 2 * NextRandomUnit(instrument) - 1, e = amount * d;
    if (MappingOf(*this) == kChoice) {
        const int32_t n = GetEntryCount();
        if (n == 0) return 0;
        // A sole entry can only flip. At amount 1 any draw above 0 does so, while at 0.5 or less
        // the limit is at least 1 and d doesn't pass it.
        if (n == 1) return d > 2 - 2 * amount ? (value > 0.5f ? 0.0f : 1.0f) : value;
        const float h = value * static_cast<float>(n);
        // Goes part of the way to the last entry or down to the first, never to off: at position 2
        // of 4 and amount 1, the extremes are 4 and 1.
        const float moved = 0.5f + h + e * (d > 0 ? static_cast<float>(n) - h : h - 1);
        return std::clamp(Fraction(ToInt(moved), n), 0.0f, 1.0f);
    }
    // Covers a share of the way to 1 or to 0: from 0.8, e = 0.5 gives 0.9 and e = -0.5 gives 0.4.
    const float result = value + e * (d > 0 ? 1 - value : value);
    return MappingOf(*this) == kPlainValue ? result : std::clamp(result, 0.0f, 1.0f);
}

// ---- MIDI values to the range

float TSrcVar::MapMidiValue(int32_t midiValue) const {
    // The two checks also keep equal limits away from the division. With limits 32 and 96, the
    // MIDI value 64 gives the middle of the range.
    if (midiValue <= positionMin) return rangeMin;
    if (midiValue >= resolution) return rangeMax;
    return rangeMin + (rangeMax - rangeMin) * Fraction(midiValue - positionMin, resolution - positionMin);
}

float TSrcVar::MapMidiValueStepped(float x) const {
    const int32_t midiValue = ValueToMidi(x);
    if (midiValue <= positionMin) return rangeMin;
    if (midiValue >= resolution) return rangeMax;
    const double range = static_cast<double>(rangeMax - rangeMin) * (midiValue - positionMin);
    // Cuts to whole steps: limits 32 and 96, a range of 0 to 10 and a step of 1 turn 70 into 5.9
    // and so into 5.
    return ValueAtStep(*this, ToInt(range / (step * (resolution - positionMin))));
}

float TSrcVar::MapUnitValue(float x) const {
    const float low = static_cast<float>(positionMin) / 127, high = static_cast<float>(resolution) / 127;
    // Written as a negation so that what is no number also gives the lower bound.
    if (!(x > low)) return rangeMin;
    if (x >= high) return rangeMax;
    return rangeMin + (rangeMax - rangeMin) * (x - low) / (high - low);
}

float TSrcVar::MapBipolar(float x) const {
    // Each half has its own scale: 0.5 gives 0, 1 gives rangeMax and 0 gives rangeMin, even if the
    // two aren't equally far from 0.
    const float b = 2 * x - 1;
    return b > 0 ? b * rangeMax : b * -rangeMin;
}

float TSrcVar::MapLinear(float x) const { return rangeMin + (rangeMax - rangeMin) * x; }

// ---- Snapshots

void TSrcVar::CreateSnapStorage() {
    const bool isList = module->mType == ModuleType::kSnapValueArray;
    // A snap value needs an entry for each voice, and at least one before there are voices.
    const int32_t entries = module->mType == ModuleType::kSnapValue ? std::max(module->NumVoices(), 1) : isList ? 2 : 1;
    delete snapStorage;
    snapStorage = CreateSnapArray(this, entries, 1);
    snapStorage->UpdateParamFlags();
    UpdateSnapshotEntry();
}

void TSrcVar::UpdateSnapshotEntry() {
    // Makes sure that the current bank has an array; other banks may go without one.
    if (!snapStorage->HasCurrentArray()) snapStorage->CreateArray(snapStorage->GetCurrentArray());
}

void TSrcVar::CopySnapshotValues(TSrcVar* other) {
    // Banks that the other parameter lacks leave the own values alone. An array is created only
    // where there is something to copy.
    for (int32_t bank = 0; snapStorage && other->snapStorage && bank < kNumSnapBanks; ++bank) {
        const float* from = other->snapStorage->GetValues(bank);
        if (from && !snapStorage->HasArray(bank)) snapStorage->CreateArray(bank);
        float* to = snapStorage->GetValues(bank);
        if (from && to) std::copy_n(from, kNumSnapSlots, to);
    }
}

// After a module was read on its own.
void TSrcVar::ResetForeignSnapshots() {
    if (!snapStorage || module->mpInstr->KeepsReadSnapshots()) return;
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank) snapStorage->FreeArray(bank);
    // All banks were freed, so the current one has to be made anew.
    UpdateSnapshotEntry();
}

// ---- Connections

void TSrcVar::DisconnectSender(bool undo) {
    if (!sender) return;
    const std::vector<SrcVarConnection*> peers = sender->peers;
    // The peers let go first, and as receivers they release held keys in their commands. The own
    // list is then emptied by a single command.
    for (SrcVarConnection* peer : peers) peer->RemovePeer(sender, undo);
    sender->ResetPeers(undo);
}

void TSrcVar::DisconnectReceiver(bool undo) {
    if (!receiver) return;
    const std::vector<SrcVarConnection*> peers = receiver->peers;
    for (SrcVarConnection* peer : peers) peer->RemovePeer(receiver, undo);
    // Here this end is the receiver, so the release of keys happens in this command, for each
    // former sender.
    receiver->ResetPeers(undo);
}

void TSrcVar::DisconnectAll(bool undo) {
    DisconnectSender(undo);
    DisconnectReceiver(undo);
}

// Adds to the list without clearing it. An entry names the sender first whichever side is listed,
// so it can go straight to DisconnectParams.
void TSrcVar::ListConnections(ConnectionEntryList& list, bool senderSide) const {
    const bool isSecond = this == module->mpParamY;
    auto* self = const_cast<TSrcVar*>(this);
    if (senderSide && sender) {
        const char* label = isSecond                                     ? "Y To"
                            : module->mType == ModuleType::kXY           ? "X To"
                            : module->mType == ModuleType::kMultiPicture ? "Sel To"
                                                                         : "To";
        for (const SrcVarConnection* peer : sender->peers) list.entries.push_back({self, peer->owner, label});
    }
    if (!senderSide && receiver) {
        const char* label = isSecond ? "Y From" : module->mpParamY ? "X From" : "From";
        for (const SrcVarConnection* peer : receiver->peers) list.entries.push_back({peer->owner, self, label});
    }
}

bool TSrcVar::IsSenderInList(const ConnectionEntryList& list) const {
    return std::any_of(list.entries.begin(), list.entries.end(), [this](auto& entry) { return entry.sender == this; });
}

bool TSrcVar::IsReceiverInList(const ConnectionEntryList& list) const {
    return std::any_of(list.entries.begin(), list.entries.end(),
                       [this](auto& entry) { return entry.receiver == this; });
}

void TSrcVar::AssignConnectionIds() {
    // Senders and receivers count separately, so a sender and a receiver may share a number; an id
    // means something only together with its side.
    int32_t* counters = module->mpEnsemble->mParamIdCounter;
    if (sender) sender->id = counters[0]++;
    if (receiver) receiver->id = counters[1]++;
}

void TSrcVar::SetSenderId(int32_t id) {
    if (sender) sender->id = id;
}
void TSrcVar::SetReceiverId(int32_t id) {
    if (receiver) receiver->id = id;
}

CommandManager* TSrcVar::GetCommandManager(bool undo) const {
    // Without undo there is no manager, and RunCommand gets null.
    return undo ? module->mpEnsemble->mCommandManager : nullptr;
}
