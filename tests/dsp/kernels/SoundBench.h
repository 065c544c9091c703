#pragma once

#include <gtest/gtest.h>

#include <string_view>
#include <vector>

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "support/sound/TestDocument.h"

// One module on the bench: its state, its inputs by label, and its sound in any of the forms.
class SoundBench {
public:
    static constexpr float kSampleRate = 44100;

    // The rate constant of the type times the sample rate: how far a phase moves in one period, for instance.
    SoundBench(int32_t type, float rate, int32_t voices = 1)
        : mDescriptor(*GetModuleDescriptor(type)), mInputs(mDescriptor.mNumInputPointers + 1) {
        mModule.SetType(type);
        mRecord.mpModule = &mModule;
        const int32_t lanes = (voices + 3) / 4 * 4;
        mRecord.mNumVoices = voices;
        mRecord.mNumGroups = voices == 1 ? 0 : lanes / 4;
        mRecord.mNumInputs = mDescriptor.mNumInputPointers;
        mRecord.mNumStateWords = mDescriptor.mNumStateWords;
        mRecord.mRateConstant = rate / kSampleRate;
        mRecord.mTypeData = 0x1234567;
        for (auto& input : mInputs) {
            input.assign(lanes / 4, {});
            mInputPointers.push_back(&input[0].v[0]);
        }
        mWords.assign(size_t(mDescriptor.mNumStateWords + 4) * lanes / 4, {});
        for (int32_t k = 0; k < mDescriptor.mNumStateWords; ++k) mWordPointers.push_back(&mWords[0].v[0] + k * lanes);
        mRecord.mppInputs = mInputPointers.data();
        mRecord.mpState = voices == 1 ? static_cast<void*>(mWords.data()) : mWordPointers.data();
        mRecord.mpVoiceStates = MakeVoiceStates(&mModule, lanes);
    }
    ~SoundBench() { delete mRecord.mpVoiceStates; }

    // An audio input gets the value, an event input the event, each in every voice.
    void Set(std::string_view label, float value) {
        for (int32_t i = 0; i < mDescriptor.mInPorts.Count(); ++i)
            if (label == mDescriptor.mInPorts[i].mLabel) return SetInput(i, value);
        ADD_FAILURE() << mDescriptor.mName << " has no input " << label;
    }
    void SetInput(int32_t index, float value) {
        const InputPortEntry& input = mDescriptor.mInPorts[index];
        if (IsEvent(input)) {
            const EventHandlerPair* pair = GetEventHandlerPair(input.mId);
            ASSERT_TRUE(pair) << mDescriptor.mName << ": no handler " << input.mId;
            for (int32_t i = 0; i < mRecord.mNumVoices; ++i)
                (mRecord.mNumVoices == 1 ? pair->mono : pair->poly)(&mRecord, i, value, kAudioContext);
        } else {
            for (Lanes& lanes : mInputs[input.mId]) std::fill_n(lanes.v, 4, value);
        }
    }

    void Run(ModuleKernel kernel) { kernel(&mRecord); }
    float Step() {
        Run(GetKernelSet(&mModule).mono);
        return Out();
    }
    float Out(int32_t output = 0, int32_t voice = 0) const {
        return mRecord.Word(mDescriptor.mOutPorts[output].mId)[voice];
    }
    float Out(std::string_view label) const {
        for (int32_t i = 0; i < mDescriptor.mOutPorts.Count(); ++i)
            if (label == mDescriptor.mOutPorts[i].mLabel) return Out(i);
        ADD_FAILURE() << mDescriptor.mName << " has no output " << label;
        return 0;
    }
    ModuleRuntimeRecord& Record() { return mRecord; }
    TSModul& Module() { return mModule; }
    const ModuleDescriptor& Descriptor() const { return mDescriptor; }
    static bool IsEvent(const InputPortEntry& input) { return input.mKind == kMonoEvent || input.mKind == kPolyEvent; }

private:
    static TestDocument& Document() {
        static TestDocument document;
        return document;
    }
    struct alignas(16) Lanes {
        float v[4];
    };

    const ModuleDescriptor& mDescriptor;
    std::vector<std::vector<Lanes>> mInputs;
    std::vector<float*> mInputPointers, mWordPointers;
    std::vector<Lanes> mWords;
    ModuleRuntimeRecord mRecord = {};
    TSModul mModule{&Document().ensemble, Document().Root()};
};
