/*
 * Keeps the snapshot values of one parameter: the current ones, the banks of stored ones, and what
 * each voice last heard from its source. When there is just one value it lives in the owner
 * itself, so code goes through Current and GetDefinition and not to the vectors. Recalling,
 * randomizing and morphing put a full set of values together, in mScratch where it must be
 * computed, and hand it to Apply. Reshape changes the number of entries or parameters, carries all
 * values over, and sizes the audio thread's buffers again.
 */
#include "model/snapshots/ISnapArray.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "engine/GateRelease.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

// Those that come new begin with 0, and new elements with their default.
static bool HasVoices(const TSrcVar& owner) { return owner.module->mType == ModuleType::kSnapValue; }

ISnapArray::ISnapArray(TSrcVar* owner, SnapShape shape)
    : owner(owner), entryCount(shape.entries), parameterCount(shape.parameters) {
    const Definition own{owner->defaultValue, owner->rangeMin, owner->rangeMax, 0};
    if (parameterCount > 1) mDefinitions.assign(parameterCount, own);
    if (shape.Count() > 1) mCurrent.assign(shape.Count(), HasVoices(*owner) ? 0 : owner->defaultValue);
    ResizeForAudio();
}

// The audio thread never asks for memory.
void ISnapArray::ResizeForAudio() {
    mScratch.resize(GetShape().Count());
    // For other modules mHeard stays empty: CopyHeard, PutHeard and LetStand then loop over
    // nothing, and Hear, which indexes it, must not be called.
    if (HasVoices(*owner)) mHeard.resize(entryCount);
}

// Whatever a source says first may be what it had said before, but not when it came later or ends a key.
static bool IsNewSource(const TInPort& input, float value, int32_t since) {
    return (input.mpFeeding && input.mpFeeding->mMadeAtReplay > since) || (value == 0 && input.HearsGates(true));
}

// Returns the value to keep when a source merely repeats what the voice had heard before, and
// nothing otherwise. Say a voice last heard 0.5 and 0.8 was recalled since: the first repeat notes
// 0.5 as before and 0.8 as kept, so hearing 0.5 again returns 0.8, while 0.7 returns nothing.
// Voices beyond the entries get nothing.
std::optional<float> ISnapArray::Hear(float value, int32_t voice, bool isRepeating) {
    if (voice >= entryCount) return {};
    const TInPort& input = *owner->module->mppInPort[0];
    const int32_t edit = owner->module->mpEnsemble->mNumReplays;
    Heard& heard = mHeard[voice];
    if (heard.last == kAnything && IsNewSource(input, value, heard.edit)) heard.last = kNothing;
    // What was before and what is kept are noted once for a replay, so several values that arrive
    // during it are all compared with the state ahead of it. The -1 of a value that is no repeat
    // makes the next repeat note them afresh.
    if (!isRepeating || heard.edit != edit || heard.last == kAnything)
        heard = {heard.last, isRepeating ? edit : -1, heard.last, Current()[voice]};
    heard.last = input.IsFed() ? value : kNothing;
    const bool isKnown = isRepeating && (heard.before == value || heard.before == kAnything);
    return isKnown ? std::optional(heard.kept) : std::nullopt;
}

std::vector<float> ISnapArray::CopyHeard() const {
    std::vector<float> heard;
    for (const Heard& voice : mHeard) heard.push_back(voice.last);
    return heard;
}

void ISnapArray::PutHeard(const float* heard) {
    // One less than the present count makes the next repeat look like a new replay, so Hear notes
    // the current value then. The caller must pass as many floats as there are voices, as
    // CopyHeard returns them.
    for (Heard& voice : mHeard) voice = {*heard++, owner->module->mpEnsemble->mNumReplays - 1};
}

// Lets the current values outlast repeats under the present replay count: with kAnything as what
// was before, Hear returns the kept value whatever the source repeats. Voices whose last is
// kNothing are left as they are.
void ISnapArray::LetStand() {
    const bool isMuted = owner->module->mStateBits & TSModul::kMuted;
    for (int32_t voice = 0; voice < static_cast<int32_t>(mHeard.size()); ++voice) {
        Heard& heard = mHeard[voice];
        if (heard.last == kNothing) continue;
        if (heard.last == kAnything && !isMuted) heard.last = kNothing;
        heard = {heard.last, owner->module->mpEnsemble->mNumReplays, kAnything, Current()[voice]};
    }
}

// What was recalled stays, also under a held key.
std::vector<float> ISnapArray::GetValuesToKeep() const {
    std::vector<float> values = CopyCurrent().values;
    if (!HasVoices(*owner)) return values;
    TInPort& input = *owner->module->mppInPort[0];
    if (!input.IsFed()) return values;
    const auto clip = [this](float x) {
        // A range may have its minimum above its maximum, for which std::clamp is undefined; this
        // order of min and max gives rangeMin then.
        return owner->IsValueClipping() ? std::max(std::min(x, owner->rangeMax), owner->rangeMin) : x;
    };
    GateRelease release;
    const GateRelease::Events& ends = release.HeardBy(input);
    for (size_t voice = 0; !ends.empty() && voice < values.size(); ++voice) {
        // When there are fewer events than voices the last one serves the rest: of two events,
        // voice 0 uses the first and voices 1 to 3 the second.
        const std::optional<float> end = ends[std::min(voice, ends.size() - 1)];
        // A value that still equals what the voice heard is kept as the release would leave it:
        // 0.8 under a held key with an end of 0 is kept as 0. If 0.5 was recalled meanwhile, it
        // differs from the 0.8 heard and stays.
        if (end && values[voice] == clip(mHeard[voice].last)) values[voice] = clip(*end);
    }
    return values;
}

void ISnapArray::UpdateParamFlags() {
    const TSModul& module = *owner->module;
    const bool isValue = KeepsAnyValue();
    const bool glides = isValue || module.mType == ModuleType::kFader || module.mType == ModuleType::kXY ||
                        module.mType == ModuleType::kController || module.mType == ModuleType::kSelectedPolyAftertouch;
    const bool chooses = module.mType == ModuleType::kReceive || module.mType == ModuleType::kButton ||
                         module.mType == ModuleType::kList || module.mType == ModuleType::kSwitch;
    const bool random = owner->snapOption == 0;
    flags = {};
    flags.randomize = random;
    const bool comesUp = module.mMode == TSModul::kTriggerMode || module.mMode == TSModul::kGateMode;
    // Those that leave here have had their flags reset, with only randomize set from snapOption.
    if (!module.HasSnapshotValue() || owner->snapIsolate || comesUp) return;
    flags.store = flags.recall = flags.recallBackup = flags.recallDefault = flags.compare = true;
    flags.randomizeAB = random;
    flags.morph = random && glides;
    // A fader with snapOption 0 is morphed between A and B, and recalled with another option. A
    // switch can't glide and is recalled with either.
    flags.recallAB = chooses || (!random && glides);
}

bool ISnapArray::KeepsAnyValue() const {
    return owner->module->mType == ModuleType::kSnapValue || owner->module->mType == ModuleType::kSnapValueArray;
}

// ---- Banks

std::unique_ptr<SnapSlots> ISnapArray::NewSlots() const {
    // Where any value may be kept, -1 can be a real one, so infinity marks the empty slots there.
    const float emptyMarker = KeepsAnyValue() ? std::numeric_limits<float>::infinity() : -1.0f;
    return std::make_unique<SnapSlots>(GetShape(), emptyMarker);
}

void ISnapArray::CreateArray(int32_t bank) { mBanks[bank] = NewSlots(); }
int32_t ISnapArray::GetCurrentArray() const { return owner->module->mpInstr->GetCurrentBankNumber(); }
float* ISnapArray::GetValues(int32_t bank) { return mBanks[bank] ? mBanks[bank]->Singles() : nullptr; }
const float* ISnapArray::GetStored(int32_t bank, int32_t snap) const {
    return mBanks[bank] ? mBanks[bank]->Get(snap) : nullptr;
}

const float* ISnapArray::Current() const { return mCurrent.empty() ? &owner->value : mCurrent.data(); }
float* ISnapArray::Current() { return mCurrent.empty() ? &owner->value : mCurrent.data(); }

SnapValues ISnapArray::CopyCurrent() const {
    return {GetShape(), mCurrent.empty() ? std::vector{owner->GetValueToKeep()} : mCurrent};
}

void ISnapArray::PutCurrent(const SnapValues& values, bool* changed, EventContext ctx) {
    // Values of another shape are ignored here; SwapStored fits them instead.
    if (values.shape == GetShape()) ApplyTo(changed, ctx, values.values.data());
}

SnapValues ISnapArray::CopyStored(int32_t bank, int32_t snap) const {
    const float* stored = GetStored(bank, snap);
    if (!stored) return {};
    return {GetShape(), {stored, stored + GetShape().Count()}};
}

// The value may come from a time when the storage had another shape.
void ISnapArray::SwapStored(int32_t bank, int32_t snap, SnapValues& values) {
    if (!mBanks[bank]) CreateArray(bank);
    // The former contents go back to the caller, so a second call with the same object restores
    // the slot. An empty vector stands for an empty slot in both directions.
    SnapValues old = CopyStored(bank, snap);
    if (values.values.empty()) {
        mBanks[bank]->Set(snap, nullptr);
    } else {
        std::vector<float> fitted;
        for (int32_t e = 0; e < entryCount; ++e)
            for (int32_t p = 0; p < parameterCount; ++p) {
                const bool has = e < values.shape.entries && p < values.shape.parameters;
                // The index uses the width that the values came with: from 3 parameters per entry,
                // entry 1 and parameter 1 are at 1 * 3 + 1 = 4, whatever the width is now.
                fitted.push_back(has ? values.values[e * values.shape.parameters + p] : GetDefault(p));
            }
        mBanks[bank]->Set(snap, fitted.data());
    }
    values = std::move(old);
}

// ---- From slots to the control

void ISnapArray::ApplyTo(bool* changed, EventContext ctx, const float* values) {
    // The flag is set but not cleared, so one flag can gather the result of many storages. It may
    // be null here.
    if (Apply(values, ctx) && changed) *changed = true;
}

void ISnapArray::Recall(int32_t bank, int32_t snap, bool* changed, EventContext ctx) {
    if (const float* stored = GetStored(bank, snap)) ApplyTo(changed, ctx, stored);
}

void ISnapArray::RecallAgain(int32_t bank, int32_t snap, bool* changed, EventContext ctx) {
    // An empty slot does not count as different, so ApplyAgain gets no null. Unlike in ApplyTo,
    // changed must point to a flag.
    if (DiffersFromCurrent(bank, snap) && ApplyAgain(GetStored(bank, snap), ctx)) *changed = true;
}

void ISnapArray::RecallDefault(bool* changed, EventContext ctx) {
    // Values lie entry after entry, so the remainder is the parameter: with 3 parameters, element
    // 7 is parameter 1 of entry 2.
    for (int32_t i = 0; i < GetShape().Count(); ++i) mScratch[i] = GetDefault(i % parameterCount);
    ApplyTo(changed, ctx, mScratch.data());
}

void ISnapArray::Randomize(bool* changed, EventContext ctx) {
    TInstr& instrument = *owner->module->mpInstr;
    if (!KeepsAnyValue()) {
        const float value = owner->RandomizeValue();
        ApplyTo(changed, ctx, &value);
        return;
    }
    for (int32_t i = 0; i < GetShape().Count(); ++i) {
        const Definition range = GetDefinition(i % parameterCount);
        const float low = std::min(range.min, range.max), high = std::max(range.min, range.max);
        const float value = std::max(Current()[i], low);
        const float deviation = 2 * NextRandomUnit(instrument) - 1;
        // The deviation is scaled by the room on its own side. In a range of 0 to 10 with a value
        // of 4 and an amount of 0.5, a deviation of 0.5 gives 4 + 0.5 * 0.5 * 6 = 5.5, and -0.5
        // gives 3.
        mScratch[i] = value + instrument.mRandomAmount * deviation * (deviation > 0 ? high - value : value - low);
    }
    ApplyTo(changed, ctx, mScratch.data());
}

void ISnapArray::RandomizeBetween(int32_t bankA, int32_t snapA, int32_t bankB, int32_t snapB, bool* changed,
                                  EventContext ctx) {
    const float* a = GetStored(bankA, snapA);
    const float* b = GetStored(bankB, snapB);
    // With either side empty the current values stay.
    if (!a || !b) return;
    for (int32_t i = 0; i < GetShape().Count(); ++i) mScratch[i] = owner->RandomValue(a[i], b[i]);
    ApplyTo(changed, ctx, mScratch.data());
}

void ISnapArray::RandomizeTowardDefault(int32_t bank, int32_t snap, bool* changed, EventContext ctx) {
    const float* stored = GetStored(bank, snap);
    if (!stored) return;
    for (int32_t i = 0; i < GetShape().Count(); ++i)
        mScratch[i] = owner->RandomValue(stored[i], GetDefault(i % parameterCount));
    ApplyTo(changed, ctx, mScratch.data());
}

void ISnapArray::Morph(int32_t bankA, int32_t snapA, int32_t bankB, int32_t snapB, EventContext ctx) {
    const float* a = GetStored(bankA, snapA);
    const float* b = GetStored(bankB, snapB);
    const float position = owner->module->mpInstr->mMorphPosition;
    // At the ends nothing is computed: the other side may lack the value, or be too far away to subtract it.
    if (position == 0 || position == 1) {
        if (const float* end = position == 0 ? a : b) ApplyTo(nullptr, ctx, end);
        return;
    }
    if (!a || !b) return;
    for (int32_t i = 0; i < GetShape().Count(); ++i) mScratch[i] = a[i] + (b[i] - a[i]) * position;
    ApplyTo(nullptr, ctx, mScratch.data());
}

void ISnapArray::MorphDefault(int32_t bank, int32_t snap, bool from, EventContext ctx) {
    const float* stored = GetStored(bank, snap);
    if (!stored) return;
    const float morph = owner->module->mpInstr->mMorphPosition;
    // The position counts from the stored value to the default, so it is turned round when the
    // default is the start: a morph of 0.25 from the default is 0.75 of the way to it.
    const float position = from ? 1 - morph : morph;
    // The default is taken as it is, without subtracting. An empty slot has already returned, so
    // it changes nothing even at this end.
    if (position == 1) return RecallDefault(nullptr, ctx);
    for (int32_t i = 0; i < GetShape().Count(); ++i)
        mScratch[i] = stored[i] + (GetDefault(i % parameterCount) - stored[i]) * position;
    ApplyTo(nullptr, ctx, mScratch.data());
}

bool ISnapArray::DiffersFromCurrent(int32_t bank, int32_t snap) const {
    const float* stored = GetStored(bank, snap);
    if (!stored) return false;
    // Controls are compared by position, so two values that fall on the same position count as
    // equal. The other kinds are compared exactly, element by element.
    if (!KeepsAnyValue()) return owner->ValueToPosition(*stored) != owner->ValueToPosition(owner->value);
    return !std::equal(stored, stored + GetShape().Count(), Current());
}

// ---- What a parameter is

ISnapArray::Definition ISnapArray::GetDefinition(int32_t parameter) const {
    if (!mDefinitions.empty()) return mDefinitions[parameter];
    return {owner->defaultValue, owner->rangeMin, owner->rangeMax, mClipping};
}

void ISnapArray::SetDefinition(int32_t parameter, const Definition& definition) {
    // With one parameter there is no vector, and the new definition changes the default and range
    // of the owner itself.
    if (!mDefinitions.empty()) {
        mDefinitions[parameter] = definition;
        return;
    }
    owner->defaultValue = definition.defaultValue;
    owner->rangeMin = definition.min;
    owner->rangeMax = definition.max;
    mClipping = definition.clipping;
}

// ---- Another shape

ISnapArray::Contents ISnapArray::CopyContents() const {
    Contents contents{GetShape(), {}, {Current(), Current() + GetShape().Count()}, owner->value, {}};
    for (int32_t p = 0; p < parameterCount; ++p) contents.definitions.push_back(GetDefinition(p));
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank)
        if (mBanks[bank]) contents.banks[bank] = std::make_unique<SnapSlots>(*mBanks[bank]);
    return contents;
}

// For each new parameter, columns names the old one it continues, or -1 when it is new: {0, -1, 1}
// puts one between two. Entries are added or dropped at the end. What the old contents lack comes
// from fill, which must have the new shape, or else from added and the defaults.
void ISnapArray::Reshape(SnapShape shape, const std::vector<int32_t>& columns, const Contents* fill,
                         const Definition& added) {
    const Contents old = CopyContents();
    entryCount = shape.entries;
    parameterCount = shape.parameters;
    // The size must be right before the loop, because SetDefinition writes to the owner when the
    // vector is empty. The values follow later, as new ones take the new defaults.
    mDefinitions.assign(parameterCount > 1 ? parameterCount : 0, {});
    for (int32_t p = 0; p < parameterCount; ++p)
        SetDefinition(p, columns[p] >= 0 ? old.definitions[columns[p]] : fill ? fill->definitions[p] : added);

    const auto convert = [&](const float* values, const float* rest) {
        std::vector<float> result(shape.Count());
        for (int32_t e = 0; e < shape.entries; ++e)
            for (int32_t p = 0; p < shape.parameters; ++p) {
                const int32_t i = e * shape.parameters + p;
                const bool has = e < old.shape.entries && columns[p] >= 0;
                // With columns {0, -1, 1}, entry 1 and parameter 2 go to 1 * 3 + 2 = 5 and come
                // from 1 * 2 + 1 = 3.
                result[i] = has ? values[e * old.shape.parameters + columns[p]] : rest ? rest[i] : GetDefault(p);
            }
        return result;
    };
    std::vector<float> current = convert(old.current.data(), fill ? fill->current.data() : nullptr);
    if (!fill && HasVoices(*owner) && shape.entries > old.shape.entries)
        std::fill(current.begin() + old.shape.entries, current.end(), 0.0f);
    // A single value has to move into the owner, since mCurrent becomes empty below and Current
    // then points there.
    if (shape.Count() == 1)
        owner->value = current[0];
    else if (fill)
        owner->value = fill->single;
    mCurrent = shape.Count() > 1 ? std::move(current) : std::vector<float>();
    ResizeForAudio();

    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank) {
        if (!old.banks[bank]) continue;
        // Slots are made for one shape, so the bank is replaced and its filled slots are converted
        // one by one.
        mBanks[bank] = NewSlots();
        for (int32_t snap = 0; snap < kNumSnapSlots; ++snap) {
            const float* stored = old.banks[bank]->Get(snap);
            // A slot that was empty stays empty, even if fill has values for it.
            if (!stored) continue;
            const float* rest = fill && fill->banks[bank] ? fill->banks[bank]->Get(snap) : nullptr;
            mBanks[bank]->Set(snap, convert(stored, rest).data());
        }
    }
}
