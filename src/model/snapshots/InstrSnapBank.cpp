/*
 * Keeps names, voice settings, tuning and tempos for the slots of one bank and moves them between
 * memory and a stream. Read accepts several record layouts, told apart by the version number, and
 * Write produces version 4. The stream holds tuning with the surrounding share added, so both need
 * the matching tuningAround. Searching and counting cover the slots below kNumSnapshots, although
 * the arrays have kNumSnapSlots.
 */
#include "model/snapshots/InstrSnapBank.h"

#include <algorithm>

#include "tools/TInOut.h"

InstrSnapBank::InstrSnapBank(int32_t number, bool withTempo)
    : mName(TStr::ConstructFormatted("Bank %d", number + 1)), mNumber(number) {
    mUnisonSpread.fill(0.05f);
    mUnisonVoices.fill(1);
    mMinUnisonVoices.fill(1);
    if (withTempo) {
        mTempo = std::make_unique<Tempos>();
        mTempo->fill(-1);
    }
}

void InstrSnapBank::ReadSettings(TInOut& stream, int32_t slot) {
    stream.ReadFloat(mUnisonSpread[slot]).ReadInt32(mUnisonVoices[slot]).ReadInt32(mMinUnisonVoices[slot]);
    stream.ReadInt32(mNoteShift[slot]).ReadFloat(mTune[slot]);
}

void InstrSnapBank::Read(TInOut& stream, float tuningAround) {
    int32_t version = 0, hasTempo = 0, ignored;
    stream.ReadInt32(version);
    if (version < 2) return;
    stream.ReadStr(mName);
    const int32_t count = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
    if (version >= 4) stream.ReadInt32(hasTempo);
    InstrSnapBank surplus(0, false);  // takes what has no slot here
    for (int32_t i = 0; i < count && stream.GetStorage()->IsGood(); ++i) {
        // Slots that don't fit must still be read, because what follows them comes from the same
        // stream.
        InstrSnapBank& bank = i < kNumSnapSlots ? *this : surplus;
        const int32_t slot = i % kNumSnapSlots;
        if (version == 2) {
            stream.ReadStr(bank.mNames[slot]).ReadInt32(bank.mUsed[slot]).ReadInt32(ignored);
            bank.ReadSettings(stream, slot);
            continue;
        }
        stream.ReadInt32(bank.mUsed[slot]);
        if (!bank.mUsed[slot]) continue;
        stream.ReadStr(bank.mNames[slot]);
        bank.ReadSettings(stream, slot);
        float tempo = -1;
        if (hasTempo) stream.ReadFloat(tempo);
        // The tempo has been read even if this bank keeps none; otherwise the next slot would
        // start at the wrong position.
        if (hasTempo && bank.mTempo) (*bank.mTempo)[slot] = tempo;
    }
    // A stored 5 with 2 around becomes 3 here, and Write makes it 5 again.
    for (float& tune : mTune) tune -= tuningAround;
}

void InstrSnapBank::ReadPackedSnapshot(TInOut& stream, int32_t slot) {
    stream.ReadStr(mNames[slot]);
    // The word 0x42040064 gives a spread of 100 / 2000 = 0.05, 4 voices, a minimum of 2 and used =
    // 1. Note shift, tuning and tempo stay untouched.
    const int32_t packed = ReadInt(stream);
    mUnisonSpread[slot] = static_cast<float>(packed & 0xFFFF) / 2000.0f;
    mUnisonVoices[slot] = packed >> 16 & 0xFF;
    mMinUnisonVoices[slot] = packed >> 24 & 0x3F;
    mUsed[slot] = packed >> 30;
}

void InstrSnapBank::Write(TInOut& stream, float tuningAround) const {
    constexpr int32_t kVersion = 4;
    // With slots 0 and 3 used the count is 4, and slots 1 and 2 take a single zero each. An empty
    // bank gives -1 + 1 = 0.
    const int32_t count = GetLastUsedSnapshot() + 1;
    stream.WriteInt32(kVersion).WriteStr(mName).WriteInt32(count).WriteInt32(mTempo ? 1 : 0);
    for (int32_t i = 0; i < count; ++i) {
        stream.WriteInt32(mUsed[i]);
        if (!mUsed[i]) continue;
        stream.WriteStr(mNames[i]).WriteFloat(mUnisonSpread[i]).WriteInt32(mUnisonVoices[i]);
        stream.WriteInt32(mMinUnisonVoices[i]).WriteInt32(mNoteShift[i]).WriteFloat(mTune[i] + tuningAround);
        if (mTempo) stream.WriteFloat((*mTempo)[i]);
    }
}

int32_t InstrSnapBank::GetLastUsedSnapshot() const {
    int32_t slot = kNumSnapshots - 1;
    while (slot >= 0 && !mUsed[slot]) --slot;
    return slot;
}

int32_t InstrSnapBank::FindFreeSnapshot(int32_t start) const {
    // Results from kNumSnapshots upward mean that nothing is free. start must not be negative, as
    // it is used as an index.
    if (start >= kNumSnapshots) return start + 1;
    while (start < kNumSnapshots && mUsed[start]) ++start;
    return start < kNumSnapshots ? start : kNumSnapshots + 1;
}

int32_t InstrSnapBank::CountUsed() const {
    return static_cast<int32_t>(
        std::count_if(mUsed.begin(), mUsed.begin() + kNumSnapshots, [](int32_t u) { return u; }));
}
