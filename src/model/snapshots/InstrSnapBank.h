#pragma once

#include <array>
#include <memory>

#include "model/Forward.h"
#include "tools/TStr.h"

// What an instrument keeps for each snapshot of one bank beside the values of its controls.
class InstrSnapBank {
public:
    InstrSnapBank(int32_t number, bool withTempo);  // only the ensemble's root instrument keeps tempos

    // Files hold each snapshot's tuning with that of the instruments around.
    void Read(TInOut& stream, float tuningAround);
    void ReadPackedSnapshot(TInOut& stream, int32_t slot);  // a name and one word, as old files hold it
    void Write(TInOut& stream, float tuningAround) const;
    int32_t GetLastUsedSnapshot() const;            // -1 none
    int32_t FindFreeSnapshot(int32_t start) const;  // 129 none
    int32_t CountUsed() const;

    using Tempos = std::array<float, kNumSnapSlots>;

    TStr mName;
    std::array<TStr, kNumSnapSlots> mNames;
    std::array<int32_t, kNumSnapSlots> mUsed{};
    std::array<float, kNumSnapSlots> mUnisonSpread;
    std::array<int32_t, kNumSnapSlots> mUnisonVoices;
    std::array<int32_t, kNumSnapSlots> mMinUnisonVoices;
    std::array<int32_t, kNumSnapSlots> mNoteShift{};
    std::array<float, kNumSnapSlots> mTune{};
    std::unique_ptr<Tempos> mTempo;  // -1: none stored
    int32_t mNumber;

private:
    void ReadSettings(TInOut& stream, int32_t slot);
};
