/*
 * Turns the events at module inputs into outgoing messages. Most handlers scale their value with
 * the module's range and give it to SendMidi, which offers it to the instrument's port, to the
 * connected instruments and to the OSC targets in turn; clock, start, stop and song position go to
 * the port alone. Note-ons and gates are noted in the ensemble's mSentNotes before they go out,
 * and NoteGate and ChannelMessage end a note through that list instead of working out its pitch
 * again. Where a repeat would be heard as a new message, handlers check IsReplay first.
 */
#include "dsp/Floats.h"
#include "dsp/events/EventHandlers.h"
#include "engine/AudioEngine.h"
#include "engine/routines/Routines.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"

// Modules that send MIDI: to the ports of their instrument, to the instruments connected with it, and as OSC messages.

// -1 for all ports.
static bool FindPort(const TInstr& instrument, int32_t& port) {
    // Writes the port even when the answer is false, so use it only after a true result. A port
    // below -1 counts as none.
    port = instrument.GetMidiOutPort();
    return instrument.mMidiOutActive && port >= -1;
}

// Rounds to the nearest step by adding a half before cutting off: 0.5 gives 63.5 + 0.5 = 64. This
// holds for values from 0 up, which SendMidi ensures by clamping first.
static int32_t To127(float value) { return static_cast<int32_t>(value * 127 + 0.5f); }

// Expects a value from 0 to 1 and, for kinds without a number, ignores the number. A kind that is
// not listed sends nothing.
static void SendToPort(TEnsemble& ensemble, int32_t port, int32_t channel, int32_t kind, int32_t number, float value) {
    switch (kind) {
        case kMidiNoteOff: return ensemble.SendMidiNoteOff(port, channel, number, To127(value));
        case kMidiNoteOn:
            // In MIDI a note-on with velocity 0 means note-off. A soft 0.001 would round to 0 and
            // end the note it should start, so everything above 0 becomes at least 1.
            return ensemble.SendMidiNoteOn(port, channel, number, value > 0 ? std::max(To127(value), 1) : 0);
        case kMidiPolyPressure: return ensemble.SendMidiPolyPressure(port, channel, number, To127(value));
        case kMidiController: return ensemble.SendMidiController(port, channel, number, To127(value));
        case kMidiProgramChange: return ensemble.SendMidiProgramChange(port, channel, number);
        case kMidiChannelPressure: return ensemble.SendMidiChannelPressure(port, channel, To127(value));
        case kMidiPitchBend: {
            // Back from 0..1 to -1..1. The 14-bit wheel has its centre at 8192, with 8192 steps
            // below and only 8191 above, hence the two factors: 0 gives 0, 0.5 gives 8192 and 1
            // gives 16383, which still fits into two 7-bit halves.
            const float bend = 2 * value - 1;
            const auto wheel = static_cast<int32_t>(std::lround(8192 + bend * (bend >= 0 ? 8191.0f : 8192.0f)));
            // The low seven bits go first, then the high ones: the centre 8192 is sent as 0 and
            // 64.
            return ensemble.SendMidiPitchBend(port, channel, wheel & 127, wheel >> 7);
        }
    }
}

// Where a message goes, apart from what it says. A negative channel stands for the instrument's
// send channel. Without mToPorts only the port is left out; connected instruments and OSC targets
// still get the message.
struct MidiTarget {
    int32_t mChannel = -1;  // the instrument's
    bool mToPorts = true;
    int32_t mSlot = 0;  // of a note, among those of the module
};

static bool HasOscTargets(const TSrcVar& parameter) { return parameter.oscRecord && parameter.oscRecord->mCount > 0; }

// The common way out for channel messages. The number is -1 for kinds that have none. Each of the
// three ways is tried on its own, so an inactive port does not keep a message from the instruments
// or from OSC.
static void SendMidi(EventVoice v, int32_t kind, int32_t number, float value, MidiTarget target = {}) {
    TInstr& instrument = *v.Module()->mpInstr;
    // What is no number fails the comparison with itself and becomes 0, since clamp would let it
    // through.
    value = value == value ? std::clamp(value, 0.0f, 1.0f) : 0;
    // Adds a record only for a note-on above 0, one for each way and receiver. It carries the
    // sender and slot by which End finds it again, and the port and channel really used, so a
    // later change of the instrument's settings does not lose the note.
    const auto remember = [&](SentNotes::Note note) {
        note.sender = v.Module();
        note.slot = target.mSlot;
        note.number = number;
        if (kind == kMidiNoteOn && value > 0) instrument.mEnsemble->mSentNotes.Add(note, v.Context());
    };
    int32_t port;
    if (target.mToPorts && FindPort(instrument, port)) {
        const int32_t channel = target.mChannel >= 0 ? target.mChannel : instrument.GetSendChannel();
        remember({.way = SentNotes::Note::kToPort, .port = port, .channel = channel});
        SendToPort(*instrument.mEnsemble, port, channel, kind, number, value);
        instrument.SetMidiOutActivity();
    }
    TSrcVar* connections = instrument.mModule->mpParamX;
    if (!connections) return;
    // A sender without peers is passed over, so the activity mark below is set only when some
    // instrument was told.
    if (connections->sender && !connections->sender->peers.empty()) {
        for (const SrcVarConnection* peer : connections->sender->peers) {
            TInstr* const receiver = peer->owner->module->mpInstr;
            remember({.way = SentNotes::Note::kToInstrument, .receiver = receiver});
            receiver->HandleInternalMidi(kind, number, value, &instrument, v.Context());
        }
        instrument.SetInternalMidiOutActivity();
    }
    if (!HasOscTargets(*connections)) return;
    remember({.way = SentNotes::Note::kToOsc});
    connections->SendTripleToOscTargets(static_cast<float>(kind), static_cast<float>(number), value, v.Context());
}

// ---- What the module's range makes of a value

static float InRange(EventVoice v, float x) {
    // The result is not clamped: with a range of 20 to 120, 70 gives 0.5 and 170 gives 1.5.
    // Callers or SendMidi must limit it. An empty range gives 0 instead of a division by zero.
    const TSrcVar& range = *v.Module()->mpParamX;
    return range.rangeMin == range.rangeMax ? 0 : (x - range.rangeMin) / (range.rangeMax - range.rangeMin);
}
// Rounding takes away the small errors of the division: in a range of 0 to 127, 60 comes back as
// 60 and not as 59.
static int32_t NumberInRange(EventVoice v, float x) {
    return std::clamp(TruncToInt32(std::round(InRange(v, x) * 127)), 0, 127);
}

// ---- The modules

static void NoteGate(EventVoice v, float gate) {
    // A repeated open gate must leave before End, or the sounding note would be cut and not
    // started again. A repeated closed gate goes on and ends the note.
    if (gate > 0 && v.IsReplay()) return;
    // Ends what this voice still holds before a new note starts, by the remembered number. So the
    // pitch may change while the gate is open, and a second gate without a 0 between leaves no
    // note hanging.
    v.Module()->mpEnsemble->mSentNotes.End(v.Module(), v.Index(), v.Context());
    if (gate > 0) SendMidi(v, kMidiNoteOn, NumberInRange(v, v.Input(0)), gate, {.mSlot = v.Index()});
}

static void PitchBend(EventVoice v, float x) {
    const TSrcVar& range = *v.Module()->mpParamX;
    // Each side is scaled by its own end of the range, so 0 stays the centre even in an uneven
    // range. With -2 to 12, an x of -1 gives a bend of -0.5 and is sent as 0.25; 6 gives 0.5 and
    // is sent as 0.75.
    const float full = x > 0 ? range.rangeMax : -range.rangeMin;
    const float bend = full != 0 ? std::clamp(x / full, -1.0f, 1.0f) : 0;
    SendMidi(v, kMidiPitchBend, -1, (bend + 1) / 2);
}
static void Controller(EventVoice v, float x) {
    const TSrcVar& settings = *v.Module()->mpParamX;
    // The setting closes only the way to the ports.
    SendMidi(v, kMidiController, settings.midiNumber, InRange(v, x), {.mToPorts = !settings.disableMidiOut});
}
static void ChannelPressure(EventVoice v, float x) { SendMidi(v, kMidiChannelPressure, -1, InRange(v, x)); }
// Here the range belongs to the note number, read from the first input, and the pressure is taken
// as it comes. With the fixed number of PressureOfOneNote the range belongs to the pressure.
static void PolyPressure(EventVoice v, float x) { SendMidi(v, kMidiPolyPressure, NumberInRange(v, v.Input(0)), x); }
static void PressureOfOneNote(EventVoice v, float x) {
    SendMidi(v, kMidiPolyPressure, v.Module()->mpParamX->midiNumber, InRange(v, x));
}

static void ProgramChange(EventVoice v, float x) {
    enum { kLastProgram };
    const int32_t program = NumberInRange(v, x);
    // Kept one higher, so that a word of 0 matches no program: program 0 is stored as 1. Only a
    // replay is compared; a normal event sends the same program again.
    const auto stored = static_cast<float>(program + 1);
    if (v.IsReplay() && v[kLastProgram] == stored) return;
    v[kLastProgram] = stored;
    SendMidi(v, kMidiProgramChange, program, 0);
}

// ---- Clock and song position

enum { kRunning, kHasStarted };

// Goes straight to the port, past SendMidi: no channel, no connected instruments and no OSC.
static void SendRealtime(EventVoice v, int32_t status) {
    int32_t port;
    if (FindPort(*v.Module()->mpInstr, port)) v.Module()->mpEnsemble->SendMidiRealtime(port, status);
}
// The first open gate sends Start, later ones Continue, until ResetSong clears kHasStarted. A
// closing gate sends Stop only while running, so a stray 0 says nothing.
static void StartStop(EventVoice v, float gate) {
    if (v.IsReplay()) return;
    if (gate > 0) {
        SendRealtime(v, v[kHasStarted] != 0 ? AudioEngine::kClockContinue : AudioEngine::kClockStart);
        v[kRunning] = v[kHasStarted] = 1;
    } else if (v[kRunning] != 0) {
        SendRealtime(v, AudioEngine::kClockStop);
        v[kRunning] = 0;
    }
}
// While running, the receivers are started from the beginning at once. When stopped nothing is
// sent, but the next open gate will be a Start and no longer a Continue.
static void ResetSong(EventVoice v, float x) {
    if (!(x > 0) || v.IsReplay()) return;
    if (v[kRunning] != 0)
        SendRealtime(v, AudioEngine::kClockStart);
    else
        v[kHasStarted] = 0;
}
// A replay must not tick, as each tick moves the receivers on.
static void Clock(EventVoice v, float x) {
    if (x > 0 && !v.IsReplay()) SendRealtime(v, AudioEngine::kClockTick);
}
static void SongPosition(EventVoice v, float x) {
    int32_t port;
    if (x > 0 && !v.IsReplay() && FindPort(*v.Module()->mpInstr, port))
        v.Module()->mpEnsemble->SendMidiSongPosition(port, v.InputOne(0));
}

// ---- Any message

static void ChannelMessage(EventVoice v, float status) {
    enum { kChannel, kNumber, kValue };
    // -1 lies below the accepted kinds, so a status that is no number is dropped by the next line.
    const int32_t kind = status == status ? TruncToInt32(std::round(status)) : -1;
    if (kind < kMidiNoteOff || kind > kMidiPitchBend || v.IsReplay()) return;
    const bool hasNumber = kind < kMidiChannelPressure;
    const int32_t number = hasNumber ? std::clamp(TruncToInt32(std::round(v.InputOne(kNumber))), 0, 127) : -1;
    // The input counts channels from 1 to 16, the messages from 0 to 15. Anything outside, such as
    // 0 or 17, falls back to the instrument's channel.
    int32_t channel = TruncToInt32(std::round(v.InputOne(kChannel))) - 1;
    if (v.Module()->mpParamX->alwaysUseInstrumentSendChannel || channel < 0 || channel > 15) channel = -1;
    // Limited here already, because the test for a note's end below needs the value as it will be
    // sent.
    const float x = InRange(v, v.InputOne(kValue)), value = x == x ? std::clamp(x, 0.0f, 1.0f) : 0;
    // One slot for each pair of channel and number, so equal notes on two channels are ended
    // apart: note 60 has slot 60 on the instrument's channel and 188 on the first.
    const int32_t slot = number + 128 * (channel + 1);
    const bool endsNote = kind == kMidiNoteOff || (kind == kMidiNoteOn && !(value > 0));
    // A remembered note is ended on the ways it went. If End finds none, the message is sent as it
    // is, so a note-off without a note-on still gets out.
    if (endsNote && v.Module()->mpEnsemble->mSentNotes.End(v.Module(), slot, v.Context(), value)) return;
    SendMidi(v, kind, number, value, {.mChannel = channel, .mSlot = slot});
}

// ---- Connections without wires, and OSC

// It ends there, too, when the module or what it tells goes before the gate has closed.
static void RememberGate(EventVoice v, int32_t input, SentNotes::Note::Way way) {
    // The input number serves as the slot, so every input of a module has its own gate. If the
    // input no longer hears gates, an earlier record is taken away, and nothing is ended later for
    // a plain value.
    const SentNotes::Note gate{.sender = v.Module(), .slot = input, .way = way};
    SentNotes& notes = v.Module()->mpEnsemble->mSentNotes;
    v.Module()->mppInPort[input]->mHearsGates ? notes.Add(gate, v.Context()) : notes.Forget(gate, v.Context());
}

static void SendToConnections(EventVoice v, float x) {
    const SrcVarConnection* const sender = v.Module()->mpParamX->sender;
    if (sender && !sender->peers.empty()) RememberGate(v, 0, SentNotes::Note::kToReceives);
    v.Module()->mpParamX->SendToConnections(v.Module()->mpParamX->RangeToConnection(x), v.Context());
}

// A message carries the last values of all inputs.
template <int input>
static void SendOsc(EventVoice v, float x) {
    // Stored before the test for targets, so that a value that comes while there are none is still
    // part of a later message.
    v[input] = x;
    TSModul& module = *v.Module();
    if (!HasOscTargets(*module.mpParamX)) return;
    RememberGate(v, input, SentNotes::Note::kToOsc);
    const OscSendValues told(module);
    module.mpParamX->SendListToOscTargets(told.count, told.values, v.Context());
}

static const RoutineRegistration routines{{.type = ModuleType::kICSend, .tellsGates = true},
                                          {.type = ModuleType::kOscSend, .tellsGates = true}};

// NoteGate and PolyPressure run for each voice, since they read that voice's pitch and, for notes,
// use its index as the slot. The other handlers are registered as mono inputs. SendOsc gets its
// input as a template argument, so each of the ten ids needs its own entry.
static const HandlerRegistration handlers{
    {HandlerId::kControllerOut, MonoInputHandler<Controller>},
    {HandlerId::kSelectedPolyAftertouchOut, MonoInputHandler<PressureOfOneNote>},
    {HandlerId::kNoteOutGate, VoiceHandler<NoteGate>},
    {HandlerId::kPitchBendOut, MonoInputHandler<PitchBend>},
    {HandlerId::kProgramChangeOut, MonoInputHandler<ProgramChange>},
    {HandlerId::kChannelAftertouchOut, MonoInputHandler<ChannelPressure>},
    {HandlerId::kPolyAftertouchOut, VoiceHandler<PolyPressure>},
    {HandlerId::kStartStopOutGate, MonoInputHandler<StartStop>},
    {HandlerId::kStartStopOutReset, MonoInputHandler<ResetSong>},
    {HandlerId::kClockOut, MonoInputHandler<Clock>},
    {HandlerId::kSongPositionOut, MonoInputHandler<SongPosition>},
    {HandlerId::kFirstOscSendIn, MonoInputHandler<SendOsc<0>>},
    {HandlerId::kFirstOscSendIn + 1, MonoInputHandler<SendOsc<1>>},
    {HandlerId::kFirstOscSendIn + 2, MonoInputHandler<SendOsc<2>>},
    {HandlerId::kFirstOscSendIn + 3, MonoInputHandler<SendOsc<3>>},
    {HandlerId::kFirstOscSendIn + 4, MonoInputHandler<SendOsc<4>>},
    {HandlerId::kFirstOscSendIn + 5, MonoInputHandler<SendOsc<5>>},
    {HandlerId::kFirstOscSendIn + 6, MonoInputHandler<SendOsc<6>>},
    {HandlerId::kFirstOscSendIn + 7, MonoInputHandler<SendOsc<7>>},
    {HandlerId::kFirstOscSendIn + 8, MonoInputHandler<SendOsc<8>>},
    {HandlerId::kFirstOscSendIn + 9, MonoInputHandler<SendOsc<9>>},
    {HandlerId::kICSend, MonoInputHandler<SendToConnections>},
    {HandlerId::kChannelMessageOut, MonoInputHandler<ChannelMessage>},
};
