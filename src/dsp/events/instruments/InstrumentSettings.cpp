/*
 * Passes events on to the settings of an instrument: tuning, transposition, note limits, channels,
 * level and random seed. Handlers round and limit the value where the setting is a whole number,
 * then hand it to the module's own instrument or, for the master settings, to the ensemble's root
 * instrument. All of them are registered through MonoInputHandler, so an event acts once and not
 * once for each voice. The routines at the end read the settings back and send them to the
 * outputs.
 */
#include "dsp/Floats.h"
#include "dsp/events/EventHandlers.h"
#include "engine/AudioEngine.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

// Events that set the tuning, channels and limits of an instrument. The modules that show such a setting send it again
// when it has changed, so none sends here.

static int32_t Whole(float x) { return TruncToInt32(std::round(x)); }
static TInstr& InstrumentOf(EventVoice v) { return *v.Module()->mpInstr; }
static TInstr& RootInstrumentOf(EventVoice v) { return *v.Module()->mpEnsemble->mRoot->mpInstr; }

static void MasterTune(EventVoice v, float x) { RootInstrumentOf(v).SetTuning(x, false, v.Context()); }
static void MasterLevel(EventVoice v, float decibels) { RootInstrumentOf(v).SetMasterLevel(decibels, v.Context()); }

static void Tune(EventVoice v, float x) { InstrumentOf(v).SetTuning(x, false, v.Context()); }
static void UnisonSpread(EventVoice v, float x) { InstrumentOf(v).SetUnisonSpread(x, v.Context()); }
// Rounded to a whole number but not limited here, unlike the notes and channels below.
static void Transpose(EventVoice v, float x) { InstrumentOf(v).SetTranspose(Whole(x), v.Context()); }
static void UpperNote(EventVoice v, float x) {
    // Rounded first and then limited, so 126.6 and 300 both give 127.
    InstrumentOf(v).SetUpperNoteLimit(std::clamp(Whole(x), 0, 127), v.Context());
}
static void LowerNote(EventVoice v, float x) {
    InstrumentOf(v).SetLowerNoteLimit(std::clamp(Whole(x), 0, 127), v.Context());
}
static void ReceiveChannel(EventVoice v, float x) {
    // Accepts 0 as well, while the channel for sending starts at 1.
    InstrumentOf(v).SetReceiveChannel(std::clamp(Whole(x), 0, 16), v.Context());
}
static void SendChannel(EventVoice v, float x) {
    InstrumentOf(v).SetSendChannel(std::clamp(Whole(x), 1, 16), v.Context());
}

// Equal numbers give equal random sequences.
static void RandomSeed(EventVoice v, float x) {
    enum { kLastSeed };
    // A replay of the same number leaves mRandomSeed as it stands. Outside a replay the same
    // number does set it again.
    const bool isRepeat = v.IsReplay() && v[kLastSeed] == x;
    // Stored only after the comparison above; the other way round every replay would look like a
    // repeat.
    v[kLastSeed] = x;
    if (isRepeat) return;
    constexpr uint32_t kStart = 0xAFAA5505;
    // Multiplying by an odd number modulo 2^32 keeps different whole numbers apart, and the
    // unsigned cast lets negative ones wrap. 0 gives kStart itself, 1 gives 0x319D2CB4.
    const uint32_t seed = kStart ^ (static_cast<uint32_t>(Whole(x)) * 0x9E3779B1u);
    // The seed is never set to 0; kStart takes its place.
    InstrumentOf(v).mRandomSeed = seed ? seed : kStart;
}

static const HandlerRegistration handlers{
    {HandlerId::kMasterTune, MonoInputHandler<MasterTune>},
    {HandlerId::kTune, MonoInputHandler<Tune>},
    {HandlerId::kUnisonSpread, MonoInputHandler<UnisonSpread>},
    {HandlerId::kTranspose, MonoInputHandler<Transpose>},
    {HandlerId::kUpperNote, MonoInputHandler<UpperNote>},
    {HandlerId::kLowerNote, MonoInputHandler<LowerNote>},
    {HandlerId::kRandomSeed, MonoInputHandler<RandomSeed>},
    {HandlerId::kReceiveChannel, MonoInputHandler<ReceiveChannel>},
    {HandlerId::kSendChannel, MonoInputHandler<SendChannel>},
    {HandlerId::kMasterLevel, MonoInputHandler<MasterLevel>},
};

// ---- What these modules tell of the settings

static void SendVoiceInfo(TSModul& module, EventContext ctx) {
    ModuleRuntimeRecord& record = *module.mpMem;
    const TInstr& instrument = *module.mpInstr;
    // With 0 voices nothing goes out on output 0, but the three values of the instrument below are
    // still sent.
    const int32_t voices = record.mpState ? record.mNumVoices : 0;  // it may not run yet
    // Each voice hears its own number, counted from 1: four voices get 1, 2, 3 and 4.
    for (int32_t voice = 0; voices > 1 && voice < voices; ++voice)
        EventVoice(&record, voice, ctx).Send(0, static_cast<float>(voice + 1), 0);
    if (voices == 1) record.SetOutputAndSend(0, 1, 0, ctx);
    // These are single values for all voices, so they go through the record. With several voices,
    // EventVoice::Send would store and send them for one voice only.
    record.SetOutputAndSend(1, static_cast<float>(instrument.GetVoices()), 1, ctx);
    record.SetOutputAndSend(2, static_cast<float>(instrument.mVoiceAllocator.mMinUnison), 2, ctx);
    record.SetOutputAndSend(3, static_cast<float>(instrument.mVoiceAllocator.mNumUnison), 3, ctx);
}

static void SendTuning(TSModul& module, EventContext ctx) {
    SendOutput(module, 0, module.mpInstr->GetTuning(), ctx);
    SendOutput(module, 1, module.mpInstr->GetUnisonSpread(), ctx);
    SendOutput(module, 2, static_cast<float>(module.mpInstr->mTranspose), ctx);
}

static void SendChannels(TSModul& module, EventContext ctx) {
    // Stored channels are one lower than the numbers sent: a stored 0 goes out as 1.
    SendOutput(module, 0, static_cast<float>(module.mpInstr->mReceiveChannel + 1), ctx);
    SendOutput(module, 1, static_cast<float>(module.mpInstr->mSendChannel + 1), ctx);
}

static void SendNoteRange(TSModul& module, EventContext ctx) {
    SendOutput(module, 0, static_cast<float>(module.mpInstr->mUpperNoteLimit), ctx);
    SendOutput(module, 1, static_cast<float>(module.mpInstr->mLowerNoteLimit), ctx);
}

static void SendMaster(TSModul& module, EventContext ctx) {
    SendOutput(module, 0, module.mpEnsemble->mRoot->mpInstr->GetTuning(), ctx);
    // The level is read from the audio engine, although MasterLevel sets it through the root
    // instrument; the tuning is read from that instrument.
    SendOutput(module, 1, module.mpEnsemble->mAudioEngine->mMasterLevel, ctx);
}

static const RoutineRegistration settingsRoutines{
    {.type = ModuleType::kVoiceInfo, .sendValues = SendVoiceInfo},
    {.type = ModuleType::kTuning, .sendValues = SendTuning},
    {.type = ModuleType::kMidiChannel, .sendValues = SendChannels},
    {.type = ModuleType::kNoteRange, .sendValues = SendNoteRange},
    {.type = ModuleType::kMaster, .sendValues = SendMaster},
};
