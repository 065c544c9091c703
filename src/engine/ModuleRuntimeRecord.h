#pragma once

#include <algorithm>
#include <memory>
#include <type_traits>

#include "engine/OutputConnectionList.h"
#include "engine/SongPlace.h"

// State of a module that holds addresses (samplers, grains, delays) or a place in the song: one struct per voice.
struct VoiceStates {
    static constexpr float kNoPosition = -1000000;

    virtual ~VoiceStates() = default;
    virtual void Reset() = 0;                           // every element back to its safe defaults
    virtual void Refresh(EventContext) { Reset(); }     // the samples or the memory of the module are others
    virtual void CopyFrom(const VoiceStates& old) = 0;  // the first min(old, new) voices; nothing from another struct
    virtual void Heal(int32_t /*frames*/, bool /*isSick*/) {}  // see the record's; sick: a word was no number
    virtual float GetPlayPosition(int32_t /*voice*/) const { return -1; }  // in samples; -1: plays none
    virtual void GetPlayPositions(int32_t /*voice*/, float& first, float& second) const {
        first = second = kNoPosition;
    }
    virtual SongPlace* GetSongPlace(int32_t /*voice*/) { return nullptr; }  // of what the song's clock drives
};

template <class S>
struct VoiceStatesOf : VoiceStates {
    explicit VoiceStatesOf(int32_t voices) : mVoices(std::make_unique<S[]>(voices)), mCount(voices) {}
    void Reset() override { std::fill_n(mVoices.get(), mCount, S()); }
    void CopyFrom(const VoiceStates& old) override {
        if (auto* same = dynamic_cast<const VoiceStatesOf*>(&old))
            std::copy_n(same->mVoices.get(), std::min(mCount, same->mCount), mVoices.get());
    }
    SongPlace* GetSongPlace(int32_t voice) override {
        if constexpr (std::is_base_of_v<SongPlace, S>) return &mVoices[voice];
        return nullptr;
    }
    S& operator[](int32_t voice) { return mVoices[voice]; }
    static VoiceStates* Make(TSModul*, int32_t voices) { return new VoiceStatesOf(voices); }

    std::unique_ptr<S[]> mVoices;
    int32_t mCount;
};

// What kernels and event handlers of one module work on. Its state is made of words: one voice keeps them
// side by side, several voices keep one array per word, padded to groups of four, which load at once. These arrays
// follow each other. The record stays in place while its contents are exchanged.
struct ModuleRuntimeRecord {
    int32_t mNumEventOutputs;
    OutputConnectionList* mpOutputLists;
    TSModul* mpModule;
    TInstr* mpInstrument;
    uintptr_t mTypeData;  // by type: the engine, option bits, a random generator's state, a core cell's first voice
    int32_t mNumVoices;
    int32_t mSettledVoices;  // that have heard their inputs and told their outputs, and went on since
    bool mHasNewRate;        // the times and pitches that it has heard are other numbers now
    int32_t mNumInputs;
    int32_t mNumStateWords;
    int32_t mNumGroups;  // of four voices; 0 for one voice
    float mRateConstant;
    float* mpLaneBlock;  // the rate constant once per lane; a core cell's data
    float** mppInputs;   // one value, or one per voice; unwired inputs read silence
    void* mpState;
    int32_t mNumCachedOutputs;
    int32_t mCacheLength;
    int32_t mNumCacheGroups;
    VoiceStates* mpVoiceStates;  // owned; null for types without addresses

    // One voice: the word itself; more: its array.
    template <class T = float>
    T* Word(int k) const {
        void* p =
            mNumVoices == 1 ? static_cast<void*>(static_cast<float*>(mpState) + k) : static_cast<float**>(mpState)[k];
        return static_cast<T*>(p);
    }
    template <class S>
    S& Voice(int32_t voice) const {
        return (*static_cast<VoiceStatesOf<S>*>(mpVoiceStates))[voice];
    }
    SongPlace* GetSongPlace(int32_t voice) const {
        return mpVoiceStates ? mpVoiceStates->GetSongPlace(voice) : nullptr;
    }

    // Sending
    void SetOutputCache(int32_t output, float value);
    void SetOutputAndSend(int32_t stateWord, float value, int32_t output, EventContext ctx);
    void SetVoiceState(int32_t voice, int32_t stateWord, float value);

    // Building, on the GUI thread. Everything starts at 0.
    void InitFromModule(TSModul* module);
    void ApplyDefinitionCounts();
    void AllocateState();  // after the counts: state words, caches, input pointers, rate lanes
    static int32_t CountEventOutputs(const TSModul& module);  // how many lists the module needs now
    void FreeEventOutputLists();
    void CarryOverValues(ModuleRuntimeRecord& successor) const;
    void SetRateConstant(float rate);
    void ResetValues();
    // Clears what isn't a number and would stay in a filter, a phase or a delay for ever. Call it every so many frames.
    void Heal(int32_t frames);
    void Reset();  // frees what AllocateState made and empties the lists
    int32_t CountFanOutOutputs() const;
    int32_t LargestFanOutVoices() const;
    int32_t FanOutRank(const TOutPort* output) const;  // among the outputs that feed more voices; -1 not one of them
    float* FanOutBuffer(int32_t rank) const;
    void CopyAllFanOut();
    bool NeedsLargerOutputLists() const;

    // Core cells
    ZA::SEC::CellState* GetCoreState() const { return reinterpret_cast<ZA::SEC::CellState*>(mpLaneBlock); }
    void AllocateCoreState();  // none while the cell has no code
    void FreeCoreState();
    void PublishCoreOutputs();
    void PublishCoreInputs();
    void PublishCoreEventFlags();
};

float* Silence();  // 0 for every voice: what an input without a wire reads
