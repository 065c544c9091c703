#pragma once

#include "dsp/kernels/Float4.h"
#include "engine/ModuleRuntimeRecord.h"

// How a sound sees the voice that it computes: words of its state by name, inputs, and the rate constant.
//
//     struct Sawtooth {
//         enum Input { kLevel, kNumInputs };
//         enum Word { kStep, kPhase, kOut, kTilt, kNumWords };
//         template <class Voice> static void Render (Voice v);
//     };
//
// Voice::Sample is float, or Float4 when four voices are computed at once (Voice::kLanes is 4).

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

// The addresses of all words and inputs, taken once for all voices. They lie beside the voice, which is copied with
// every call.
template <class Sound>
struct VoiceArrays {
    explicit VoiceArrays(const ModuleRuntimeRecord* record) {
        for (int i = 0; i < Sound::kNumWords; ++i) words[i] = static_cast<float**>(record->mpState)[i];
        for (int i = 0; i < Sound::kNumInputs; ++i) inputs[i] = record->mppInputs[i];
    }

    float* words[Sound::kNumWords + 1];
    float* inputs[Sound::kNumInputs + 1];
};

// One of several voices, or four neighbours.
template <class Sound, class T>
class ArrayVoice {
public:
    using Sample = T;
    static constexpr int kLanes = sizeof(T) / sizeof(float);

    ArrayVoice(ModuleRuntimeRecord* record, const VoiceArrays<Sound>& arrays)
        : mRecord(record), mRate(record->mRateConstant), mWords(arrays.words), mInputs(arrays.inputs) {}

    T& operator[](int word) const { return *reinterpret_cast<T*>(mWords[word] + mIndex); }
    int32_t& Int(int word) const { return reinterpret_cast<int32_t&>(mWords[word][mIndex]); }  // of a single voice
    T Input(int input) const { return *reinterpret_cast<const T*>(mInputs[input] + mIndex); }
    float InputOne(int input) const { return *mInputs[input]; }  // an input with one value for all voices
    T Rate() const { return mRate; }
    ModuleRuntimeRecord* Record() const { return mRecord; }
    int32_t Index() const { return mIndex; }  // of the first voice
    void Next() { mIndex += kLanes; }

private:
    ModuleRuntimeRecord* mRecord;
    T mRate;
    float* const* mWords;
    float* const* mInputs;
    int32_t mIndex = 0;
};
template <class Sound>
using PolyVoice = ArrayVoice<Sound, float>;
template <class Sound>
using FourVoices = ArrayVoice<Sound, Float4>;
