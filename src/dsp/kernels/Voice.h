#pragma once

#include "dsp/Floats.h"
#include "engine/ModuleRuntimeRecord.h"

// How a sound sees the voice that it computes: words of its state by name, inputs, and the rate constant.
//
//     struct Sawtooth {
//         enum Input { kLevel, kNumInputs };
//         enum Word { kStep, kPhase, kOut, kTilt, kNumWords };
//         template <class Voice> static void Render (Voice v);
//     };
//
// Voice::Sample is float, or Float4 or Float8 when so many voices (Voice::kLanes) are computed at once.

// The only voice of its module.
template <class Sound>
class MonoVoice {
public:
    using Sample = float;
    static constexpr int kLanes = 1;

    explicit MonoVoice(ModuleRuntimeRecord* record)
        : mRecord(record), mWords(static_cast<float*>(record->mpState)), mInputs(record->mppInputs) {}

    float& operator[](int word) const { return mWords[word]; }
    int32_t& Int(int word) const { return reinterpret_cast<int32_t&>(mWords[word]); }
    float Input(int input) const { return *mInputs[input]; }
    float InputOne(int input) const { return *mInputs[input]; }
    float Rate() const { return mRecord->mRateConstant; }
    ModuleRuntimeRecord* Record() const { return mRecord; }
    int32_t Index() const { return 0; }

private:
    ModuleRuntimeRecord* mRecord;
    float* mWords;
    float** mInputs;
};

// One of several voices, or neighbours that are computed at once. All words of a voice lie equally far apart: no
// address is looked up, and where the number of groups is known, none is computed.
template <class Sound, class T, int groups = 0>
class ArrayVoice {
public:
    using Sample = T;
    static constexpr int kLanes = sizeof(T) / sizeof(float);

    explicit ArrayVoice(ModuleRuntimeRecord* record)
        : mRecord(record),
          mRate(record->mRateConstant),
          mWords(static_cast<float**>(record->mpState)[0]),
          mInputs(record->mppInputs),
          mDistance(4 * record->mNumGroups) {}

    T& operator[](int word) const { return *reinterpret_cast<T*>(Word(word)); }
    int32_t& Int(int word) const { return *reinterpret_cast<int32_t*>(Word(word)); }  // of a single voice
    T Input(int input) const { return *reinterpret_cast<const T*>(mInputs[input] + mIndex); }
    float InputOne(int input) const { return *mInputs[input]; }  // an input with one value for all voices
    T Rate() const { return mRate; }
    ModuleRuntimeRecord* Record() const { return mRecord; }
    int32_t Index() const { return mIndex; }  // of the first voice
    void Next() { mIndex += kLanes; }

private:
    float* Word(int word) const { return mWords + word * (groups ? 4 * groups : mDistance) + mIndex; }

    ModuleRuntimeRecord* mRecord;
    T mRate;
    float* mWords;
    float* const* mInputs;
    ptrdiff_t mDistance;
    int32_t mIndex = 0;
};
