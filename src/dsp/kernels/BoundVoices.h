#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/tables/DspTables.h"
#include "media/samples/MediaLock.h"
#include "model/graph/TSModul.h"

// The voices of a module that plays from samples, delay memory or a tape. Each is a State that keeps addresses, and
// takes them anew in
//
//     void Reinit (EventVoice);
//
// which runs under the document's lock whenever they may have changed. Until then a State plays silence. It may also
// have Heal, GetPlayPosition and GetPlayPositions.
template <class State>
class BoundVoices : public VoiceStatesOf<State> {
public:
    static VoiceStates* Make(TSModul* module, int32_t voices) { return new BoundVoices(module, voices); }

    // For the type's routines: what State::ReportLength sends, at the start.
    static void SendLengths(TSModul& module, EventContext ctx) {
        const MediaLock lock(module.mpEnsemble);
        ModuleRuntimeRecord* record = module.mpMem;
        for (int32_t i = 0; record->mpVoiceStates && i < record->mNumVoices; ++i)
            record->Voice<State>(i).ReportLength(EventVoice(record, i, ctx));
    }

    void Reset() override {
        VoiceStatesOf<State>::Reset();
        Refresh(kGuiContext);
    }
    void Refresh(EventContext ctx) override {
        const int32_t running = CountRunning();
        for (int32_t i = 0; i < running; ++i) this->mVoices[i].Reinit(VoiceAt(i, ctx));
        if (running) std::fill(this->mVoices.get() + running, this->mVoices.get() + this->mCount, State());
    }
    void Heal(int32_t frames, bool isSick) override {
        if constexpr (requires { &State::Heal; })
            for (int32_t i = 0; i < this->mCount; ++i) this->mVoices[i].Heal(frames, isSick);
    }
    float GetPlayPosition(int32_t voice) const override {
        if constexpr (requires { &State::GetPlayPosition; })
            return this->mVoices[voice].GetPlayPosition(VoiceAt(voice, kGuiContext));
        return -1;
    }
    void GetPlayPositions(int32_t voice, float& first, float& second) const override {
        if constexpr (requires { &State::GetPlayPositions; })
            this->mVoices[voice].GetPlayPositions(VoiceAt(voice, kGuiContext), first, second);
        else
            VoiceStates::GetPlayPositions(voice, first, second);
    }

private:
    BoundVoices(TSModul* module, int32_t voices) : VoiceStatesOf<State>(voices), mModule(module) {}

    int32_t CountRunning() const {
        return mModule->mpMem && mModule->mpMem->mpVoiceStates == this ? mModule->mpMem->mNumVoices : 0;
    }
    EventVoice VoiceAt(int32_t voice, EventContext ctx) const { return {mModule->mpMem, voice, ctx}; }

    TSModul* mModule;
};

// The struct of the voice that is computed, or that an event is for.
template <class State, class Voice>
State& StateOf(const Voice& v) {
    return v.Record()->template Voice<State>(v.Index());
}

// What a sound does seldom, such as starting a grain, it does like a handler.
template <class Voice>
EventVoice AsEventVoice(const Voice& v) {
    return {v.Record(), v.Index(), kAudioContext};
}

inline bool IsWired(EventVoice v, int input) { return v.Record()->mppInputs[input] != SilenceBlock.mValues; }
inline float InputOr(EventVoice v, int input, float unwired) { return IsWired(v, input) ? v.Input(input) : unwired; }
