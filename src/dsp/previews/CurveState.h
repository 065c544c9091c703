/*
 * Lets a drawing routine read the state of one voice, which is chosen once on construction, so
 * that the whole picture comes from the same voice.
 */
#pragma once

#include "engine/ModuleRuntimeRecord.h"
#include "model/instruments/TInstr.h"

// The state words of the voice that panels display.
class CurveState {
public:
    explicit CurveState(const ModuleRuntimeRecord* record) : mRecord(record) {
        if (record->mNumVoices == 1) return;
        const int32_t voice = record->mpInstrument->GetDisplayVoice();
        // The instrument may name a voice that this record doesn't have; then the first one is
        // shown.
        mVoice = voice >= 0 && voice < record->mNumVoices ? voice : 0;
    }
    float operator[](int word) const { return mRecord->Word<>(word)[mVoice]; }
    int32_t Int(int word) const { return mRecord->Word<int32_t>(word)[mVoice]; }
    int32_t GetVoice() const { return mVoice; }
    float Rate() const { return mRecord->mRateConstant; }

private:
    const ModuleRuntimeRecord* mRecord;
    int32_t mVoice = 0;
};
