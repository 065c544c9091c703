#pragma once

#include <initializer_list>

#include "engine/ModuleRuntimeRecord.h"

// How an event handler sees the voice that the event is for: the same words and inputs that the sound works on.
class EventVoice {
public:
    EventVoice(ModuleRuntimeRecord* record, int32_t voice, EventContext ctx)
        : mRecord(record), mVoice(voice), mContext(ctx) {}

    float& operator[](int word) const { return Get<float>(word); }
    template <class T>
    T& Get(int word) const {
        return mRecord->Word<T>(word)[IsMono() ? 0 : mVoice];
    }
    float Input(int input) const { return mRecord->mppInputs[input][IsMono() ? 0 : mVoice]; }
    float InputOne(int input) const { return *mRecord->mppInputs[input]; }  // one value for all voices
    float Rate() const { return mRecord->mRateConstant; }

    // Stores the value in the state word and sends it on the event output: the only voice to every voice of the
    // destinations, one of several to the same voice.
    void Send(int word, float value, int output = 0) const;
    // Without storing it.
    void SendOnly(float value, int output = 0) const;

    // On an output that has one value for all voices. It is kept by the first.
    void SendToAll(int word, float value, int output = 0) const {
        mRecord->SetOutputAndSend(word, value, output, mContext);
    }

    SongPlace& Place() const { return *mRecord->GetSongPlace(mVoice); }  // of what has one

    // After a change that the module's panel draws.
    void RefreshViews() const;

    int32_t Type() const;                             // of the module
    bool IsReplay() const;                            // the ensemble only sends its stored values again
    bool IsEdit() const;                              // an update, in which nothing starts by itself
    bool EndsGate(float value, int32_t input) const;  // a gate behind this input has closed

    bool IsMono() const { return mRecord->mNumVoices == 1; }
    ModuleRuntimeRecord* Record() const { return mRecord; }
    TSModul* Module() const { return mRecord->mpModule; }
    int32_t Index() const { return mVoice; }
    EventContext Context() const { return mContext; }

private:
    ModuleRuntimeRecord* mRecord;
    int32_t mVoice;
    EventContext mContext;
};

constexpr int kNumEventHandlers = 830;

// A handler that reaches its state through EventVoice.
template <void (*handle)(EventVoice, float)>
void VoiceHandler(ModuleRuntimeRecord* record, int32_t voice, float value, EventContext ctx) {
    handle(EventVoice(record, voice, ctx), value);
}

// For inputs with one value for all voices: the event comes once for each of them, the first one counts.
template <void (*handle)(EventVoice, float)>
void HandleOnce(EventVoice v, float value) {
    if (v.Index() == 0 || v.IsMono()) handle(v, value);
}
template <void (*handle)(EventVoice, float)>
constexpr EventHandler MonoInputHandler = VoiceHandler<HandleOnce<handle>>;

// Handlers announce themselves beside the sounds whose words they write.
//
//     static const HandlerRegistration handlers{{HandlerId::kPitchAsStep, VoiceHandler<PitchToStep>}};
struct HandlerOfId {
    int32_t id;
    EventHandler handler;
};
struct HandlerRegistration {
    HandlerRegistration(std::initializer_list<HandlerOfId> list);
};

// Types whose handlers follow the instance (its ports, its curve) choose them by module and handler id.
//
//     static const HandlerChoice selector{ModuleType::kSelector, ChooseSelectorHandlers};
struct HandlerChoice {
    HandlerChoice(int32_t type, EventHandler (*choose)(const TSModul* module, int32_t id));
};
EventHandler GetEventHandler(const TSModul& module, int32_t id);  // never null

EventHandler GetEventHandler(int32_t id);  // of all other types; null outside 0..829 and for an id without one
void DoNothing(ModuleRuntimeRecord*, int32_t, float, EventContext);
