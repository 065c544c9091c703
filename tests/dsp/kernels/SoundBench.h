/*
 * Builds by hand the runtime record that kernels and event handlers work on, so that a test can
 * run one module without an engine. The constructor fills the record with pointers into vectors
 * that the bench owns. The setters write into those vectors or call an event handler, a kernel
 * then works on the state words, and Out reads the outputs back from them. Events that the module
 * sends run through connection lists to a handler that appends them to one string. Inputs read
 * silence until they are set, and the benches share one static document.
 */
#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string_view>
#include <utility>
#include <vector>

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/parameters/TSrcVar.h"
#include "support/sound/TestDocument.h"

// One module on the bench: its state, its inputs by label, and its sound in any of the forms.
class SoundBench {
public:
    static constexpr float kSampleRate = 44100;

    // The rate constant of the type times the sample rate: how far a phase moves in one period, for instance.
    SoundBench(int32_t type, float rate, int32_t voices = 1)
        : mDescriptor(*GetModuleDescriptor(type)),
          mInputs(std::max(mDescriptor.CountInputPointers(), mDescriptor.mInPorts.Count()) + 1) {
        mModule.SetType(type);
        if (mModule.HasParamX()) mModule.mpParamX = new TSrcVar(&mModule);
        mModule.AllocateGrainBuffers();
        mRecord.mpModule = &mModule;
        // Voices are rounded up to whole groups of four: 6 voices get 8 lanes in 2 groups. A
        // single voice gets 4 lanes of memory but 0 groups.
        const int32_t lanes = (voices + 3) / 4 * 4;
        mRecord.mNumVoices = voices;
        mRecord.mNumGroups = voices == 1 ? 0 : lanes / 4;
        mTakesAudio = mModule.HasAdaptivePorts();
        mRecord.mNumInputs = mTakesAudio ? mDescriptor.mInPorts.Count() : mDescriptor.CountInputPointers();
        mRecord.mNumStateWords = mDescriptor.mNumStateWords;
        mRecord.mRateConstant = rate / kSampleRate;
        mRecord.mTypeData = 0x1234567;
        for (auto& input : mInputs) {
            input.assign(lanes / 4, {});
            mInputPointers.push_back(Silence());  // until it is set
        }
        // A word has one float for each lane, so word k begins k * lanes floats in: with 8 lanes,
        // word 3 is at float 24. The vector must keep its size from here on, or the pointers into
        // it would dangle.
        mWords.assign(size_t(mDescriptor.mNumStateWords + 4) * lanes / 4, {});
        for (int32_t k = 0; k < mDescriptor.mNumStateWords; ++k) mWordPointers.push_back(&mWords[0].v[0] + k * lanes);
        mRecord.mppInputs = mInputPointers.data();
        // A single voice finds its words directly at mpState, several voices find a table with a
        // pointer to the lanes of each word.
        mRecord.mpState = voices == 1 ? static_cast<void*>(mWords.data()) : mWordPointers.data();
        mRecord.mpVoiceStates = MakeVoiceStates(&mModule, lanes);
        ListenToEvents();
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
        // An event reaches its handler at once, voice by voice, not at the next Run. An audio
        // value also fills the spare lanes of the last group, so 6 voices write 8 lanes.
        if (IsEvent(input) && !mTakesAudio) {
            const EventHandler handler = GetEventHandler(input.mId);
            ASSERT_TRUE(handler) << mDescriptor.mName << ": no handler " << input.mId;
            for (int32_t i = 0; i < mRecord.mNumVoices; ++i) handler(&mRecord, i, value, kAudioContext);
        } else {
            for (int32_t i = 0; i < std::max(mRecord.mNumGroups * 4, 1); ++i) SetVoice(i, index, value);
        }
    }

    // An audio input of one voice.
    void SetVoice(int32_t voice, int32_t index, float value) {
        const InputPortEntry& input = mDescriptor.mInPorts[index];
        // Adaptive modules and event ports count their slots by port, other audio inputs by mId. A
        // negative slot is ignored.
        const int32_t slot = mTakesAudio || IsEvent(input) ? index : input.mId;
        if (slot < 0) return;
        // The first value replaces the shared silence with the bench's own lanes. Voices that
        // haven't been set read 0 there.
        mInputPointers[slot] = mInputs[slot][0].v;
        mInputPointers[slot][voice] = value;
    }

    // The voices take the module's memory or samples, as they do in a document when these change.
    void RefreshVoices() {
        // The module has the record as its memory just for the length of this call.
        mModule.mpMem = &mRecord;
        mRecord.mpVoiceStates->Refresh(kGuiContext);
        mModule.mpMem = nullptr;
    }

    // Modules that take either get audio unless a test says otherwise.
    void TakeEvents() { mTakesAudio = false; }

    void Run(ModuleKernel kernel) { kernel(&mRecord); }
    float Step() {
        const KernelSet kernels = GetKernelSet(&mModule);
        Run(mRecord.mNumVoices == 1 ? kernels.mono : kernels.poly);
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
    // The events sent since the last call, as "output:value ...".
    std::string TakeEventsSent() { return std::exchange(mSent, {}); }
    TSModul& Module() { return mModule; }
    const ModuleDescriptor& Descriptor() const { return mDescriptor; }
    static bool IsEvent(const InputPortEntry& input) { return input.mKind == kMonoEvent || input.mKind == kPolyEvent; }

private:
    // Gives each output a list with one connection to a listener record of its own. The record
    // carries the output's number in mTypeData and the bench in mpState, so 0.5 from output 2 is
    // noted as "2:0.5 ".
    void ListenToEvents() {
        mListener.mStateBits &= ~TSModul::kOff;
        mLists.resize(std::max(mDescriptor.CountEventOutputLists(), mDescriptor.mOutPorts.Count()));
        // Sized before the loop, since the lists keep the addresses of these records.
        mListeners.resize(mLists.size());
        const auto note = [](ModuleRuntimeRecord* listener, int32_t, float value, EventContext) {
            std::ostringstream text;
            text << listener->mTypeData << ":" << value << " ";
            static_cast<SoundBench*>(listener->mpState)->mSent += text.str();
        };
        for (size_t i = 0; i < mLists.size(); ++i) {
            mListeners[i].mpModule = &mListener;
            mListeners[i].mNumVoices = 1;
            mListeners[i].mTypeData = i;
            mListeners[i].mpState = this;
            mLists[i].connections = {{note, &mListeners[i], nullptr}};
        }
        mRecord.mNumEventOutputs = static_cast<int32_t>(mLists.size());
        mRecord.mpOutputLists = mLists.data();
    }
    static TestDocument& Document() {
        static TestDocument document;
        return document;
    }
    struct alignas(16) Lanes {
        float v[4];
    };

    // Has to stay ahead of mInputs, whose size is computed from it during construction.
    const ModuleDescriptor& mDescriptor;
    std::vector<std::vector<Lanes>> mInputs;
    std::vector<float*> mInputPointers, mWordPointers;
    std::vector<Lanes> mWords;
    ModuleRuntimeRecord mRecord = {};
    bool mTakesAudio = false;
    TSModul mListener{&Document().ensemble, Document().Root()};
    std::vector<OutputConnectionList> mLists;
    std::vector<ModuleRuntimeRecord> mListeners;
    std::string mSent;
    TSModul mModule{&Document().ensemble, Document().Root()};
};
