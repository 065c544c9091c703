/*
 * Turns MIDI messages into values of a module's range, keeps them in the module's runtime record
 * and passes them on as events. Per-note sources write only the voice that plays the note, while
 * the others write a whole output at once. State word 0 holds what output 0 last said; some
 * sources keep a memory of their own in the words behind it. CatchUpWithMidi rebuilds this state
 * from what the instrument and its voice allocators remember, without sending. The routines
 * registered at the end send the kept values when the ensemble starts, so both paths must agree on
 * the meaning of each word.
 */
#include "model/graph/MidiSources.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

namespace {

// Stores and sends a value on the output of the same number as its state word: to every voice, or to the one that
// plays the note.
void Send(TSModul* module, int32_t output, float value, EventContext ctx) {
    // Without a runtime record the value is dropped, so callers need not test for one first.
    if (module->mpMem) module->mpMem->SetOutputAndSend(output, value, output, ctx);
}

// With a single voice the voice number plays no part: a note on voice 5 still lands in word 0
// through Send. With several, a number outside 0 to mNumVoices - 1 is dropped before it can index
// the state.
void SendToVoice(TSModul* module, int32_t voice, float value, EventContext ctx) {
    ModuleRuntimeRecord* record = module->mpMem;
    if (!record) return;
    if (record->mNumVoices == 1) return Send(module, 0, value, ctx);
    if (voice < 0 || voice >= record->mNumVoices || !record->mpState) return;
    record->SetVoiceState(voice, 0, value);
    record->mpOutputLists[0].SendToVoice(value, voice, ctx);
}

// Voices of one note spread to both sides: 0, +1, -1, +2, -2, ...
float SpreadSteps(int32_t unison) { return static_cast<float>(unison % 2 ? (unison + 1) / 2 : -(unison / 2)); }

// The spread is added after the mapping, in units of the instrument's unison spread. If tuning is
// 0, the note maps to 60 and the spread is 0.1, unison 1 gives 60.1 and unison 2 gives 59.9.
float GetPitch(const TSModul& module, int32_t note, int32_t unison) {
    const TInstr* instrument = module.mpInstr;
    return instrument->GetTuning() + module.mpParamX->MapMidiValue(note) +
           SpreadSteps(unison) * instrument->GetUnisonSpread();
}

// A release skips the mapping, so a closed gate is exactly 0 even when the range does not start
// there.
float VelocityValue(const TSModul* module, float velocity) {
    return velocity > 0 ? module->mpParamX->MapUnitValue(velocity) : 0;
}

// Both fields take the same value, so a later soft takeover starts with the controller standing
// where the value is. A controller counts as held only if its number is a pedal; modules of other
// types are held in any case.
void TakeControllerValue(TSModul& module, float value) {
    TSrcVar& parameter = *module.mpParamX;
    parameter.value = parameter.lastRemoteValue = value;
    parameter.isHeld = module.mType != ModuleType::kController || module.mpInstr->IsPedal(parameter.midiNumber);
}

}  // namespace

void NotePitchSource(TSModul* module, int32_t note, float, int32_t voice, int32_t unison, EventContext ctx) {
    SendToVoice(module, voice, GetPitch(*module, note, unison), ctx);
}

// Word 1 keeps the unison number of each voice and word 2 holds the width that the step is
// multiplied by. Unison 3 is step +2, so a width of 0.1 sends 0.2. The test for three words keeps
// both reads inside the state.
void SpreadSource(TSModul* module, int32_t, float, int32_t voice, int32_t unison, EventContext ctx) {
    const ModuleRuntimeRecord* record = module->mpMem;
    if (!record || !record->mpState || record->mNumStateWords < 3) return;
    // A record with one voice has one place in word 1, so the voice number of the note must not be
    // used as an index there.
    if (record->mNumVoices == 1)
        *record->Word(1) = static_cast<float>(unison);
    else if (voice >= 0 && voice < record->mNumVoices)
        record->Word(1)[voice] = static_cast<float>(unison);
    SendToVoice(module, voice, *record->Word(2) * SpreadSteps(unison), ctx);
}

// When several notes share one voice, only the release of the latest one closes the gate. If voice
// 0 and then voice 1 were struck, letting go of voice 0 changes nothing while voice 1 is still the
// latest.
void GateSource(TSModul* module, int32_t, float velocity, int32_t voice, int32_t, EventContext ctx) {
    const bool isMono = module->mpMem && module->mpMem->mNumVoices == 1;
    if (isMono && velocity <= 0 && voice != module->mpInstr->GetMasterVoices().GetLatest())
        return;  // another note took over
    SendToVoice(module, voice, VelocityValue(module, velocity), ctx);
}

// Opens on the first key and stays silent for those that follow until the newest one is let go.
// Voice 2 opens it (holder 0 to 3), voice 4 takes it over unheard (3 to 5), the release of voice 2
// does not match 5, and the release of voice 4 closes it.
void SingleTriggerGateSource(TSModul* module, int32_t, float velocity, int32_t voice, int32_t, EventContext ctx) {
    if (!module->mpMem || !module->mpMem->mpState) return;
    int32_t& holder = *module->mpMem->Word<int32_t>(1);  // the voice that holds it open, counted from 1
    if (velocity > 0) {
        // The exchange must run for each key, even when nothing is sent, because the newest voice
        // has to become the holder.
        if (std::exchange(holder, voice + 1) == 0) Send(module, 0, VelocityValue(module, velocity), ctx);
    } else if (holder == voice + 1) {
        holder = 0;
        Send(module, 0, 0, ctx);
    }
}

// Answers to one note number and ignores the voice, so the value goes to every voice of the
// output.
void SelectedGateSource(TSModul* module, int32_t note, float velocity, int32_t, int32_t, EventContext ctx) {
    if (note == module->mpParamX->midiNumber) Send(module, 0, VelocityValue(module, velocity), ctx);
}

void OnVelocitySource(TSModul* module, int32_t, float velocity, int32_t voice, int32_t, EventContext ctx) {
    SendToVoice(module, voice, module->mpParamX->MapUnitValue(velocity), ctx);
}

// Release velocities arrive negative, so -0.5 is mapped as 0.5. ValueOfVoice turns the stored one
// round in the same way.
void OffVelocitySource(TSModul* module, int32_t, float velocity, int32_t voice, int32_t, EventContext ctx) {
    SendToVoice(module, voice, module->mpParamX->MapUnitValue(-velocity), ctx);
}

void PolyAftertouchSource(TSModul* module, int32_t, float value, int32_t voice, int32_t, EventContext ctx) {
    SendToVoice(module, voice, module->mpParamX->MapUnitValue(value), ctx);
}

// With soft takeover the controller takes hold only when it passes the present value. From a
// present value of 0.5 and a last position of 0.3, a move to 0.4 is merely remembered, and a
// following move to 0.6 crosses 0.5 and is sent. Without it each new value is taken directly.
void ControllerSource(TSModul* module, int32_t number, float value, int32_t, int32_t, EventContext ctx) {
    TSrcVar& parameter = *module->mpParamX;
    if (number != parameter.midiNumber) return;
    // Read before anything changes, so that the last line can mark the ensemble as changed only if
    // the value to be kept differs.
    const float kept = parameter.GetValueToKeep();
    if (parameter.softTakeover) {
        const float last = parameter.lastRemoteValue, present = parameter.value;
        // The first touch only tells where the controller stands, unless there was no value yet.
        if (last < 0 ? last == TSrcVar::kNoValueYet
                     : (last <= present && value > present) || (last >= present && value < present)) {
            Send(module, 0, parameter.MapMidiValueStepped(value), ctx);
            parameter.value = parameter.PositionToValue(parameter.ValueToPosition(value));
        }
        // Remembered whether or not the value was sent, since the next message needs this position
        // to tell a crossing.
        parameter.lastRemoteValue = value;
    } else {
        // Has to be compared before TakeControllerValue overwrites the old value. A panic number
        // is sent even when its value repeats.
        const bool isReset = IsPanic(number), isNews = value != parameter.value;
        TakeControllerValue(*module, value);
        if (isNews || isReset) Send(module, 0, parameter.MapMidiValueStepped(value), ctx);
    }
    if (parameter.GetValueToKeep() != kept) module->mpEnsemble->MarkChanged();
}

void PitchBendSource(TSModul* module, float value, EventContext ctx) {
    Send(module, 0, module->mpParamX->MapBipolar(value), ctx);
}

// Rounds to the nearest of 128 steps before mapping: 0.5 * 127 + 0.5 is 64. CatchUpWithMidi uses
// the same formula, so a caught-up value equals a sent one.
void ChannelAftertouchSource(TSModul* module, float value, EventContext ctx) {
    Send(module, 0, module->mpParamX->MapMidiValue(static_cast<int32_t>(value * 127 + 0.5f)), ctx);
}

void ProgramChangeSource(TSModul* module, int32_t program, EventContext ctx) {
    TSrcVar& parameter = *module->mpParamX;
    const bool isNews = parameter.value != static_cast<float>(program);
    const float value = parameter.MapMidiValue(program);
    // A repeated program is left out only if the output already shows its value. The kept number
    // alone is not enough, because it can be there before the output has said anything.
    if (!isNews && module->GetOutputValue(0, 0) == value) return;  // after opening it says nothing yet
    Send(module, 0, value, ctx);
    parameter.value = static_cast<float>(program);
    if (isNews) module->mpEnsemble->MarkChanged();
}

// Sends one message as four events: kind, channel counted from 1, number and value. The value goes
// last, so whatever reacts to it finds the other three outputs already set. A part that the kind
// lacks is sent as -1, and an unknown kind sends nothing.
void ChanMessageSource(TSModul* module, int32_t kind, int32_t channel, int32_t number, float value, EventContext ctx) {
    if (kind < 0 || kind > kMidiPitchBend) return;
    const bool hasNumber = kind < kMidiChannelPressure;
    Send(module, 0, static_cast<float>(kind), ctx);
    Send(module, 1, static_cast<float>(channel + 1), ctx);
    Send(module, 2, hasNumber ? static_cast<float>(number) : -1.0f, ctx);
    Send(module, 3, kind == kMidiProgramChange ? -1.0f : module->mpParamX->MapLinear(value), ctx);
}

// Output 0 tells whether the clock runs and output 1 marks a start. Continue raises only output 0,
// and any event other than start or continue counts as a stop.
void StartStopSource(TSModul* module, int32_t event, EventContext ctx) {
    enum Event { kStop, kStart, kContinue };
    // The running level is the rangeMin of the parameter; SendClockState has to use the same one.
    Send(module, 0, event == kStart || event == kContinue ? module->mpParamX->rangeMin : 0, ctx);
    if (event == kStart) Send(module, 1, 1, ctx);
    if (event == kStart || event == kContinue || !module->mpMem) return;
    // The state word and the output cache hold the same value, so both are cleared together.
    if (module->mpMem->mpState && module->mpMem->mNumStateWords > 1) *module->mpMem->Word(1) = 0;
    module->mpMem->SetOutputCache(1, 0);  // back to 0 without an event
}

// ---- What the sources tell again when their ensemble starts

// What each voice of a note or gate source holds goes to the same voice of its destinations.
static void SendStoredVoices(TSModul& module, EventContext ctx) {
    // The record must exist here. Without state a single voice sends 0, while several voices send
    // nothing.
    ModuleRuntimeRecord& record = *module.mpMem;
    if (!record.mNumEventOutputs) return;
    OutputConnectionList& list = record.mpOutputLists[0];
    if (record.mNumVoices == 1) {
        list.SendToAllVoices(record.mpState ? *record.Word(0) : 0, ctx);
        return;
    }
    for (int32_t voice = 0; record.mpState && voice < record.mNumVoices; ++voice)
        list.SendToVoice(record.Word(0)[voice], voice, ctx);
}

// Takes the value from the parameter and not from the state, so a value that CatchUpWithMidi put
// only into the parameter is heard too.
static void SendLastValue(TSModul& module, EventContext ctx) {
    SendOutput(module, 0, module.mpParamX->GetCurrentOutputValue(), ctx);
}

// Asks the engine whether the clock runs instead of trusting a stored value. Output 1 is left
// alone, as no start has happened.
static void SendClockState(TSModul& module, EventContext ctx) {
    SendOutput(module, 0, module.mpEnsemble->mAudioEngine->mClockRunning ? module.mpParamX->rangeMin : 0, ctx);
}

// Repeats the four outputs in the order in which ChanMessageSource sends them, with 0 for each if
// there is no state.
static void SendLastMessage(TSModul& module, EventContext ctx) {
    for (int32_t word = 0; word < 4; ++word)
        SendOutput(module, word, module.mpMem->mpState ? *module.mpMem->Word(word) : 0, ctx);
}

// ---- What a module that begins to listen has missed

// By the note that the voice plays, or has played last.
static float ValueOfVoice(const TSModul& module, int32_t voice) {
    // Note, unison place and pressure come from the instrument's own allocator; turn and
    // velocities come from the master's.
    const TInstr& instrument = *module.mpInstr;
    const TSrcVar& range = *module.mpParamX;
    const VoiceAllocator &own = instrument.mVoiceAllocator, &master = instrument.GetMasterVoices();
    if (own.mNote[voice] == VoiceAllocator::kNeverPlayed) return 0;
    const bool isHeld = own.mNote[voice] >= 0;
    // A note that has ended is kept as a negative number, and subtracting it from kNeverPlayed
    // gives the note back. Pitch therefore still follows the last note after its release.
    const int32_t note = isHeld ? own.mNote[voice] : VoiceAllocator::kNeverPlayed - own.mNote[voice];
    switch (module.mType) {
        case ModuleType::kNotePitch: return GetPitch(module, note, own.mUnison[voice]);
        case ModuleType::kGate: {
            // Word 1 holds the note count from when the gate began to listen. At a count of 7, a
            // held voice with turn 7 stays closed and one with turn 8 is open.
            const bool isHeard = isHeld && master.mTurn[voice] > *module.mpMem->Word<int32_t>(1);
            return isHeard ? range.MapUnitValue(master.mVelocity[voice]) : 0;
        }
        case ModuleType::kOnVelocity: return range.MapUnitValue(master.mVelocity[voice]);
        case ModuleType::kOffVelocity: return range.MapUnitValue(-master.mOffVelocity[voice]);
        // Negative pressure means that none has been heard for this voice, which gives 0 and not
        // the mapped low end.
        default: return own.mPressure[voice] < 0 ? 0 : range.MapUnitValue(own.mPressure[voice]);
    }
}

static void FillVoices(TSModul& module) {
    ModuleRuntimeRecord& record = *module.mpMem;
    const VoiceAllocator &own = module.mpInstr->mVoiceAllocator, &master = module.mpInstr->GetMasterVoices();
    // The voice that speaks for a module with only one: the last released for off velocity, the
    // last pressed for aftertouch, otherwise the latest struck.
    const int32_t latest = module.mType == ModuleType::kOffVelocity      ? master.mLatestEnded
                           : module.mType == ModuleType::kPolyAftertouch ? own.mLatestPressed
                                                                         : master.GetLatest();
    for (int32_t i = 0; i < record.mNumVoices; ++i) {
        const int32_t voice = record.mNumVoices == 1 ? latest : i;
        record.Word(0)[i] = ValueOfVoice(module, voice);
        std::atomic<int64_t>& time = module.mppOutPort[0]->mSpokenAt[i];
        // The time only moves forward: an output that spoke at 100 keeps 100 for a note begun at
        // 80.
        time = std::max(time.load(), master.mBegunAt[voice]);
    }
    // For a gate, CatchUpWithMidi reads this count: at zero it takes the note count anew,
    // otherwise it keeps the one in word 1.
    record.mSettledVoices = 0;
}

// Fills in state and parameters but sends nothing. Types without a case keep what they have.
void CatchUpWithMidi(TSModul& module) {
    ModuleRuntimeRecord* record = module.mpMem;
    if (!record || !record->mpState || !module.mpParamX) return;
    TInstr& instrument = *module.mpInstr;
    const TSrcVar& range = *module.mpParamX;
    const auto fillAll = [&](float value) { std::fill_n(record->Word(0), record->mNumVoices, value); };
    switch (module.mType) {
        case ModuleType::kGate:  // one that begins to listen opens with the next key
            // Has to happen before FillVoices, which compares the turn of each voice with this
            // word.
            if (!record->mSettledVoices) *record->Word<int32_t>(1) = module.mpEnsemble->mNumNotes;
            [[fallthrough]];
        case ModuleType::kNotePitch:
        case ModuleType::kOnVelocity:
        case ModuleType::kOffVelocity:
        case ModuleType::kPolyAftertouch: FillVoices(module); break;
        case ModuleType::kPitchBend:
            // A negative value means that no bend has been heard, and the state is then left as it
            // is.
            if (instrument.mLastPitchBend >= 0) fillAll(range.MapBipolar(instrument.mLastPitchBend));
            break;
        case ModuleType::kChannelAftertouch:
            if (instrument.mLastChannelPressure >= 0)
                fillAll(range.MapMidiValue(static_cast<int32_t>(instrument.mLastChannelPressure * 127 + 0.5f)));
            break;
        case ModuleType::kController:
        case ModuleType::kSelectedPolyAftertouch: {
            float* last =
                module.mType == ModuleType::kController ? instrument.mLastControllers : instrument.mLastPolyPressures;
            // The mask keeps the index within the 128 entries, so a number of 130 would read entry
            // 2. The read is atomic because the entry may be written by another thread meanwhile.
            const float value = std::atomic_ref(last[range.midiNumber & 127]);
            // With soft takeover the stored position must not replace the value, because the
            // controller has not crossed it yet.
            if (value >= 0 && !range.softTakeover) TakeControllerValue(module, value);
            break;
        }
    }
}

// The place in the spread that its note has given a voice; before the first note each has its own.
static void NumberSpreadVoices(TSModul& module) {
    // Fills the same word that SpreadSource writes. Three voices that have not played get 0, 1 and
    // 2, which stand for the steps 0, +1 and -1.
    const VoiceAllocator& voices = module.mpInstr->mVoiceAllocator;
    for (int32_t v = 0; v < module.mpMem->mNumVoices; ++v) {
        const bool hasPlayed = voices.mNote[v] != VoiceAllocator::kNeverPlayed;
        module.mpMem->Word(1)[v] = static_cast<float>(hasPlayed ? voices.mUnison[v] : v);
    }
}

// Sources that keep a value for each voice repeat it from the state, while controllers repeat it
// from their parameter. Spread sends nothing here and only has its voices numbered at a reset.
static const RoutineRegistration midiSourceRoutines{
    {.type = ModuleType::kNotePitch, .sendValues = SendStoredVoices},
    {.type = ModuleType::kPitchBend, .sendValues = SendStoredVoices},
    {.type = ModuleType::kGate, .sendValues = SendStoredVoices},
    {.type = ModuleType::kSingleTriggerGate, .sendValues = SendStoredVoices},
    {.type = ModuleType::kSelectedGate, .sendValues = SendStoredVoices},
    {.type = ModuleType::kOnVelocity, .sendValues = SendStoredVoices},
    {.type = ModuleType::kOffVelocity, .sendValues = SendStoredVoices},
    {.type = ModuleType::kChannelAftertouch, .sendValues = SendStoredVoices},
    {.type = ModuleType::kPolyAftertouch, .sendValues = SendStoredVoices},
    {.type = ModuleType::kController, .sendValues = SendLastValue},
    {.type = ModuleType::kSelectedPolyAftertouch, .sendValues = SendLastValue},
    {.type = ModuleType::kICReceive, .sendValues = SendLastValue},
    {.type = ModuleType::kStartStop, .sendValues = SendClockState},
    {.type = ModuleType::kChannelMessage, .sendValues = SendLastMessage},
    {.type = ModuleType::kSpread, .reset = NumberSpreadVoices},
};
