/*
 * Routes MIDI into, within and out of the ensemble. Incoming messages pass through DispatchMidiIn,
 * which uses the per-channel instrument lists, offers the message to MIDI learn and tracks held
 * keys, so that an instrument gets the release even after it has stopped listening. Learning on
 * the audio thread is only queued, and the idle tick applies it later through ApplyLearn. The Send
 * methods build status and data bytes and meet in SendToMidiPorts. Notes from the computer's
 * keyboard go to the audio engine, with the sounding note remembered for each key.
 */
#include <algorithm>
#include <cstring>

#include "engine/AudioEngine.h"
#include "engine/MidiRecord.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/OwnMidiPort.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "uia/Events.h"
#include "uia/Keys.h"

namespace {

constexpr int32_t kNumChannels = 16;

// The low four bits of MIDI's system status bytes, such as 8 for 0xF8; DispatchMidiIn receives
// them in its channel argument.
enum SystemMessage : int32_t { kSongPosition = 2, kClock = 8, kStart = 10, kContinue = 11, kStop = 12, kReset = 15 };

// An endless encoder sends small steps around 64; a knob jumps only to where it is turned.
bool LooksRelative(int32_t value, int32_t previous) {
    // A repeat counts as a step. Otherwise 63 then 65 is relative, as is 61 then 30, because the
    // earlier value was near 64; 10 then 20 is not.
    if (value == previous) return true;
    if (value < 64 && previous < 64) return previous >= 60;
    if (value > 64 && previous > 64) return previous <= 68;
    return (value >= 62 && value <= 66) || (previous >= 62 && previous <= 66);
}

// Two octaves and a half on the two rows of letters with the digits and signs between them; -1 for other keys.
int32_t NoteOfKey(int32_t key) {
    using namespace ZA::UIA;
    static constexpr int32_t kLower[] = {'Z', 'S', 'X', 'D',       'C', 'V',        'G',           'B',      'H',
                                         'N', 'J', 'M', kKeyComma, 'L', kKeyPeriod, kKeySemicolon, kKeySlash};
    static constexpr int32_t kUpper[] = {'Q',        '2',
                                         'W',        '3',
                                         'E',        'R',
                                         '5',        'T',
                                         '6',        'Y',
                                         '7',        'U',
                                         'I',        '9',
                                         'O',        '0',
                                         'P',        kKeyLeftBracket,
                                         kKeyEquals, kKeyRightBracket};
    if (const auto at = std::find(std::begin(kLower), std::end(kLower), key); at != std::end(kLower))
        return static_cast<int32_t>(at - kLower);
    if (const auto at = std::find(std::begin(kUpper), std::end(kUpper), key); at != std::end(kUpper))
        return static_cast<int32_t>(at - kUpper) + 12;
    return -1;
}

}  // namespace

// ---- In

bool TEnsemble::IsMidiHeard(int32_t port, int32_t channel) const {
    return std::ranges::any_of(mChannelInstr[channel],
                               [=](const TInstr* instrument) { return instrument->ListensToMidiInPort(port); });
}

// Serves the listening instruments first, then any others still holding the key that this message
// ends. ReleaseMidiPort locks again and calls back into this method, so the lock has to nest on
// one thread.
void TEnsemble::DispatchMidiIn(int32_t port, int32_t kind, int32_t channel, int32_t d1, int32_t d2, EventContext ctx) {
    if (kind < 0 || kind > kMidiSystem || channel < 0 || channel >= kNumChannels) return;
    EnsembleLock lock(*this, ctx);
    if (kind == kMidiSystem) {
        if (channel == kReset) return ReleaseMidiPort(port, ctx);
        return HandleSystemMessage(channel, d1, d2, ctx);
    }
    MarkPlayed();
    const bool noteOn = kind == kMidiNoteOn && d2 > 0;
    // In MIDI a note on with velocity 0 is a note off.
    const bool noteOff = kind == kMidiNoteOff || (kind == kMidiNoteOn && !noteOn);
    // Controllers and poly pressure act like a pedal here: 64 and above is down, 63 and below is
    // up.
    const bool endsKey = noteOff || ((kind == kMidiController || kind == kMidiPolyPressure) && d2 <= 63);
    // Note on and note off share one kind in the key, so the off for note 60 finds the entry its
    // on has made.
    const HeldKeys::Key key{port, channel, noteOff || noteOn ? kMidiNoteOff : kind, d1};
    // Read after MarkPlayed, so the comparison at the end sees only marks made while the message
    // was handled.
    const uint32_t marks = mNumMarks;
    for (size_t i = 0; i < mChannelInstr[channel].size(); ++i) {  // what it plays may change the list
        TInstr* instrument = mChannelInstr[channel][i];
        if (!instrument->ListensToMidiInPort(port)) continue;
        if (mMidiLearn) CaptureMidiLearnExternal(instrument, kind, channel, d1, d2);
        if (noteOn && mAudioEngine->mRecStartMode == AudioEngine::kByNote)
            mAudioEngine->RecorderStartNow(ctx == kAudioContext);
        if (noteOff && mAudioEngine->mRecStopMode == AudioEngine::kByNote)
            mAudioEngine->RecorderStopNow(ctx == kAudioContext);
        // An instrument whose voices have a master is not played from here, but learning and the
        // recorder above have already seen the message.
        if (instrument->mVoicesSlave->mpMaster) continue;
        const bool holds = instrument->IsHeld(kind, d1);
        if (holds && endsKey && mAudioEngine) mAudioEngine->TellKeyEnd();
        // Whoever gets the end directly is taken off the held keys first; otherwise the loop below
        // would send it a second time.
        if (endsKey)
            mHeldKeys.Remove(key, instrument);
        else if (holds)
            mHeldKeys.Add(key, instrument);
        instrument->HandleChannelMessage(kind, channel, d1, d2, ctx);
        instrument->HandleMidiMessage(kind, d1, d2, ctx);
    }
    // These took the key down but no longer hear this port or channel, for example after a change
    // of receive channel. Without this their notes would hang.
    while (TInstr* instrument = endsKey ? mHeldKeys.Take(key) : nullptr) {
        instrument->HandleChannelMessage(kind, channel, d1, d2, ctx);
        instrument->HandleMidiMessage(kind, d1, d2, ctx);
    }
    const bool sets = kind == kMidiController || kind == kMidiProgramChange;  // and doesn't just play
    if (sets && mNumMarks != marks) MarkMoved(ctx);
    mMidiInActivity = kToolbarLamp | kHeaderLamp;
    // Stored only after the loop, because learning compares the new message with the one before
    // it.
    mLastInMessage = {d1, d2, channel};
}

void TEnsemble::ReleaseMidiPort(int32_t port, EventContext ctx) {
    const EnsembleLock lock(*this, ctx);
    while (const HeldKeys::Key* held = mHeldKeys.FindFromPort(port)) {
        // Copied because the dispatch removes the held entry. The value 0 ends a note, controller
        // or poly pressure, so the search moves on to the next key.
        const HeldKeys::Key key = *held;
        DispatchMidiIn(key.port, key.kind, key.channel, key.number, 0, ctx);
    }
}

void TEnsemble::HandleSystemMessage(int32_t subtype, int32_t d1, int32_t d2, EventContext ctx) {
    // Clock and transport messages count only while the engine follows an external clock.
    if (!mAudioEngine || !mAudioEngine->mExternalSync) return;
    switch (subtype) {
        // The position is a 14-bit number of steps, low seven bits first, with six clocks to a
        // step: d1 = 4 and d2 = 1 give 132 steps, or 792 clocks.
        case kSongPosition: mAudioEngine->SetSongPosition(static_cast<float>((d2 * 128 + d1) * 6), true, ctx); break;
        case kClock:
            // Nonzero data is a count of missed ticks, low byte first: d1 = 2 and d2 = 1 mean 258.
            if (const int32_t missed = d1 | d2 << 8)  // no clock has data of its own
                mAudioEngine->SkipClockTicks(missed, ctx);
            else if (mApp->IsAudioRunning())
                mAudioEngine->ExternalClockTick(ctx);
            else
                mAudioEngine->ClockTick(true, ctx);
            // Clocks come in a constant stream and change nothing the toolbar must show, so they
            // skip its update.
            return;
        case kStart: mAudioEngine->ClockRestart(ctx); break;
        case kContinue: mAudioEngine->ClockStart(false, ctx); break;
        case kStop: mAudioEngine->ClockStop(ctx); break;
        default: return;
    }
    mApp->UpdateToolbar();
}

// ---- Who hears which channel

// None during a read: see LoadFixups.
void TEnsemble::JoinChannelLists(TInstr* instrument) {
    const EnsembleLock lock(*this, kGuiContext);
    // Leaving first removes the entries of an earlier channel and prevents duplicates when called
    // again.
    LeaveChannelLists(instrument);
    const int32_t heard = instrument->mReceiveChannel;
    // A negative receive channel joins all 16 lists. An instrument is left out of a list that is
    // already full.
    for (int32_t channel = 0; mLoadState != kLoading && channel < kNumChannels; ++channel)
        if ((heard < 0 || heard == channel) && mChannelInstr[channel].size() < kMostPerChannel)
            mChannelInstr[channel].push_back(instrument);
}

void TEnsemble::LeaveChannelLists(TInstr* instrument) {
    const EnsembleLock lock(*this, kGuiContext);
    for (std::vector<TInstr*>& list : mChannelInstr) std::erase(list, instrument);
}

// ---- Learning: true when a control got the message. A controller must have moved before.

bool TEnsemble::CaptureMidiLearn(TInstr* instrument, int32_t kind, int32_t port, int32_t d1, int32_t value) {
    const MidiMessage& previous = mLastInternalController;
    // The first message of a controller only becomes the previous one; the second can be learned,
    // and LooksRelative then has two values of the same controller to compare. The port is matched
    // against the channel field here.
    if (kind == kMidiController && (d1 != previous.d1 || port != previous.channel)) return false;
    return CaptureLearn({instrument, kind, d1, LooksRelative(value, previous.d2)});
}

bool TEnsemble::CaptureMidiLearnExternal(TInstr* instrument, int32_t kind, int32_t channel, int32_t d1, int32_t d2) {
    const MidiMessage& previous = mLastInMessage;
    if (kind == kMidiController && (d1 != previous.d1 || channel != previous.channel)) return false;
    return CaptureLearn({instrument, kind, d1, LooksRelative(d2, previous.d2)});
}

// Assigning changes listener lists and shows messages: the audio thread leaves that to the idle tick.
bool TEnsemble::CaptureLearn(const LearnRequest& request) {
    // Applied at once unless the audio thread holds the lock. A queued request returns false,
    // since no control has taken the message yet.
    if (mLockState[kAudioContext] != kHolding) return ApplyLearn(request);
    mLearnRequests.Add(request);
    return false;
}

bool TEnsemble::ApplyLearn(const LearnRequest& request) {
    bool learned = false;
    if (request.kind == kMidiController)
        learned = request.instrument->LearnController(request.relative, request.number);
    if (request.kind == kMidiPolyPressure) learned = request.instrument->LearnPolyPressure(request.number);
    if (request.kind == kMidiNoteOn) learned = request.instrument->LearnNote(request.number);
    // If no control takes the message, learning stays on and the next message can try again.
    if (!learned) return false;
    // One success ends learning, so a single gesture assigns one message.
    mMidiLearn = 0;
    MarkChanged();
    return true;
}

// ---- Out

void TEnsemble::SendToMidiPorts(int32_t port, int32_t status, int32_t d1, int32_t d2) {
    MidiRecord record;
    record.status = static_cast<uint8_t>(status);
    // Data bytes must stay below 128, as the high bit marks a status byte: 130 goes out as 2.
    record.data1 = static_cast<uint8_t>(d1 & 0x7F);
    record.data2 = static_cast<uint8_t>(d2 & 0x7F);
    for (int32_t i = 0; i < (port == -1 ? mNumMidiOutPorts : 1); ++i) {
        record.port = port == -1 ? mMidiOutPorts[i] : port;
        mApp->SendMidiToDevice(record);
    }
}

void TEnsemble::SendMidiMessage(int32_t port, int32_t kind, int32_t channel, int32_t d1, int32_t d2) {
    if (port < -1) return;
    mMidiOutActivity = 1;
    // The kind fills the upper four bits and the channel the lower: kind 1 on channel 2 gives
    // 0x92.
    SendToMidiPorts(port, kind * 16 | 0x80 | (channel & 0x0F), d1, d2);
}

// The status goes out as given, without a channel, and unlike SendMidiMessage this does not set
// mMidiOutActivity.
void TEnsemble::SendMidiRealtime(int32_t port, int32_t status) {
    if (port >= -1) SendToMidiPorts(port, status, 0, 0);
}

void TEnsemble::SendMidiSongPosition(int32_t port, float clocks) {
    constexpr int32_t kSongPositionStatus = 0xF2;
    constexpr float kMostSteps = 16383, kClocksPerStep = 6;
    // Rounds down to whole steps and stops at 16383, the most that 14 bits hold; zero or negative
    // clocks give 0. For example, 1200 clocks are 200 steps, sent as 72 and 1.
    const int32_t steps = clocks > 0 ? static_cast<int32_t>(std::min(clocks / kClocksPerStep, kMostSteps)) : 0;
    if (port >= -1) SendToMidiPorts(port, kSongPositionStatus, steps & 0x7F, steps >> 7);
}

void TEnsemble::SendMidiNoteOff(int32_t port, int32_t channel, int32_t note, int32_t velocity) {
    SendMidiMessage(port, kMidiNoteOff, channel, note, velocity);
}
void TEnsemble::SendMidiNoteOn(int32_t port, int32_t channel, int32_t note, int32_t velocity) {
    SendMidiMessage(port, kMidiNoteOn, channel, note, velocity);
}
void TEnsemble::SendMidiPolyPressure(int32_t port, int32_t channel, int32_t note, int32_t value) {
    SendMidiMessage(port, kMidiPolyPressure, channel, note, value);
}
void TEnsemble::SendMidiController(int32_t port, int32_t channel, int32_t cc, int32_t value) {
    SendMidiMessage(port, kMidiController, channel, cc, value);
}
// Program change and channel pressure have a single data value, so the second byte is 0.
void TEnsemble::SendMidiProgramChange(int32_t port, int32_t channel, int32_t program) {
    SendMidiMessage(port, kMidiProgramChange, channel, program, 0);
}
void TEnsemble::SendMidiChannelPressure(int32_t port, int32_t channel, int32_t value) {
    SendMidiMessage(port, kMidiChannelPressure, channel, value, 0);
}
// The bend is a 14-bit value with its low seven bits first; the centre is lsb 0, msb 64.
void TEnsemble::SendMidiPitchBend(int32_t port, int32_t channel, int32_t lsb, int32_t msb) {
    SendMidiMessage(port, kMidiPitchBend, channel, lsb, msb);
}

// ---- Notes from the computer's keyboard

void TEnsemble::SetQwertyMidi(int32_t mode) {
    // Must come before the mode changes, because the mode selects the channels: the offs would
    // otherwise miss the channels where the notes sound.
    ReleaseQwertyNotes();
    mQwertyMidi = mode;
}

// Returns true when the key was used for a note, so that the caller can tell it from an ordinary
// key.
bool TEnsemble::HandleQwertyKey(const ZA::UIA::KeyEventData& key, bool down) {
    constexpr int32_t kVelocity = 80, kLowest = 48, kNone = -1;
    if (mQwertyMidi == 0) return false;
    // The keys lie like a piano's whatever letters are printed on them.
    const int32_t number = (key.physicalKey == uint32_t(ZA::UIA::kKeyNone) ? key.key : key.physicalKey) & 0xFF;
    int16_t& playing = mQwertyNotes[number];
    if (!down) {
        // A key that started no note is not claimed when it comes up.
        if (playing == kNone) return false;
        DispatchQwertyMidi(playing, 0);  // whatever modifiers are held by now
        playing = kNone;
        return true;
    }
    const bool shift = key.key & ZA::UIA::kShift, ctrl = key.key & ZA::UIA::kCtrl;
    const int32_t offset = NoteOfKey(number);
    // Ctrl alone is left for other uses; only together with shift does it select the low octaves.
    if (offset < 0 || (ctrl && !shift)) return false;
    // Repeated downs of a held key are claimed but start no second note.
    if (playing != kNone) return true;  // held
    // Q has offset 12 and plays 60, with shift 84, with ctrl and shift 36. Over all keys the notes
    // run from 24 to 103, within MIDI's range.
    playing = static_cast<int16_t>(offset + (ctrl ? kLowest - 24 : shift ? kLowest + 24 : kLowest));
    DispatchQwertyMidi(playing, kVelocity);
    return true;
}

void TEnsemble::ReleaseQwertyNotes() {
    for (int16_t& playing : mQwertyNotes) {
        if (playing >= 0) DispatchQwertyMidi(playing, 0);
        playing = -1;
    }
}

// Modes 1 to 16 name one channel, so mode 3 sends status 0x92; higher modes play on all 16.
// Velocity 0 makes the note on act as a note off, which is how keys are released.
void TEnsemble::DispatchQwertyMidi(int32_t note, int32_t velocity) {
    const bool all = mQwertyMidi > kNumChannels;
    const int32_t first = all ? 0 : mQwertyMidi - 1;
    for (int32_t channel = first; channel <= (all ? kNumChannels - 1 : first); ++channel)
        mAudioEngine->PlayMidi({static_cast<uint8_t>(0x90 | channel), static_cast<uint8_t>(note),
                                static_cast<uint8_t>(velocity), kOwnMidiPort},
                               kGuiContext);
}
