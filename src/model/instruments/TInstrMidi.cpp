/*
 * Brings MIDI from ports and from other instruments to the voices and modules of an instrument.
 * HandleMidiMessage and HandleInternalMidi sort a message by kind, give notes and pedals to the
 * voice allocator, and pass values to the listener lists and on to the voice slaves.
 * RegisterMidiModule and RemoveMidiListener maintain those lists, changing them under the
 * EnsembleLock. The ensemble's mHeldKeys links the sources: a note or pedal ends only when nothing
 * else holds it, so a release has to be entered there before it is handled.
 */
#include <algorithm>
#include <atomic>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/graph/EventQueue.h"
#include "model/graph/MidiSources.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/OwnMidiPort.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/SoundStep.h"
#include "platform/midi/MidiSystem.h"
#include "resources/MessageIds.h"
#include "tools/Scopes.h"
#include "tools/TMessageText.h"

namespace {

constexpr int32_t kBankSelect = 32;

float Unit(int32_t midiValue) { return static_cast<float>(midiValue) / 127.0f; }
// Cuts off instead of rounding, so 0.5 becomes 63 and not 64.
int32_t SevenBits(float unit) { return static_cast<int32_t>(unit * 127.0f); }

// 0..1 with the centre at 0.5, though there is one step less above it than below.
float PitchBendToUnit(int32_t low, int32_t high) {
    // Low 0 and high 64 make a bend of 0 and so exactly 0.5; both at 127 make 8191 and so 1, both
    // at 0 make -8192 and so 0.
    const int32_t bend = low + 128 * high - 8192;
    return static_cast<float>(bend) / (bend >= 0 ? 8191.0f : 8192.0f) * 0.5f + 0.5f;
}

bool IsWithin(int32_t note, const TInstr& instrument) {
    return note >= instrument.mLowerNoteLimit && note <= instrument.mUpperNoteLimit;
}

// Finds the buttons that stay down only as long as their key or pedal does. These need an entry in
// mHeldKeys, which is why IsHeld asks here as well.
bool IsPressedBy(int32_t number, const TSModul& module) {
    return module.mType == ModuleType::kButton && !module.mpParamX->IsToggle() && module.mpParamX->midiNumber == number;
}

void RemoveFrom(TInstr::ListenerList& list, const TSModul* module) {
    // The note about a full list is cleared only if an entry has really gone; the user is then
    // told again when the list fills up once more.
    if (std::erase_if(list.listeners, [=](const auto& listener) { return listener.module == module; }))
        list.overflowReported = false;
}

void RemoveAll(PointerArray<TSModul>& list, const TSModul* module) {
    // The Append calls in RegisterMidiModule don't look for duplicates, so one Remove may not be
    // enough.
    while (list.Remove(module)) {
    }
}

}  // namespace

// ---- Messages

void TInstr::HandleMidiMessage(int32_t kind, int32_t d1, int32_t d2, EventContext ctx) {
    const SoundStep none(*this, "MIDI", ctx, SoundStep::kNoStep);
    switch (kind) {
        case kMidiNoteOff: NoteOff(d1, -Unit(d2), true, ctx); break;  // in whatever range: it was struck before
        case kMidiNoteOn:
            // In MIDI, a note-on with velocity 0 is a release. It brings no release velocity, so
            // half is assumed; releases from a port carry theirs with a minus sign.
            if (d2 <= 0)
                NoteOff(d1, -0.5f, true, ctx);
            else if (IsWithin(d1, *this))
                NoteOn(d1, Unit(d2), true, ctx);
            break;
        case kMidiPolyPressure: DispatchPolyPressure(d1, Unit(d2), ctx); break;
        case kMidiController:
            HandlePedalsAndPanic(d1, d2, d2 > 63, ctx);
            DispatchController(d1, Unit(d2), ctx);
            break;
        case kMidiProgramChange: {
            const CountScope answered(mEnsemble->mPortProgramChanges);
            DispatchProgramChange(d1, ctx);
            break;
        }
        case kMidiChannelPressure: DispatchChannelPressure(Unit(d1), ctx); break;
        case kMidiPitchBend: DispatchPitchBend(PitchBendToUnit(d1, d2), ctx); break;
        // Unknown kinds leave before the activity is noted, so they don't light the lamp.
        default: return;
    }
    mMidiInActivity = 1;
}

void TInstr::HandlePedalsAndPanic(int32_t cc, int32_t value, bool pressed, EventContext ctx) {
    // A release counts only when no other source still holds the same controller down for this
    // instrument; a press always counts.
    if (pressed || !mEnsemble->mHeldKeys.IsDown(kMidiController, cc, this)) {  // under another foot
        if (cc == mHoldCtrl) pressed ? HoldOn() : HoldOff(ctx);
        if (cc == mSustainCtrl) pressed ? SustainOn() : SustainOff(ctx);
        if (!pressed) ReleasePressed(ctx);
    }
    // The morph and the bank selection follow every value, even if the pedal part above was
    // skipped.
    HandleInstrumentController(cc, value, ctx);
    if (!IsPanic(cc)) return;
    // The voices are stopped before the allocator's notes are forgotten, and with no regard to
    // pedals or held keys.
    for (int32_t v = 0; v < GetVoices(); ++v) StopVoice(v, 0, ctx);
    ForgetAllNotes(ctx);
}

// Only shows the message to the modules that watch whole messages; it plays nothing. Channel
// pressure and pitch bend have no number and report -1, and a program change reports its program
// as the number and -1 as the value.
int32_t TInstr::HandleChannelMessage(int32_t kind, int32_t channel, int32_t d1, int32_t d2, EventContext ctx) {
    float value = Unit(d2);
    int32_t number = d1;
    if (kind < kMidiNoteOff || kind > kMidiPitchBend) return -1;
    if (kind == kMidiProgramChange) value = -1;
    if (kind == kMidiChannelPressure) value = Unit(d1);
    if (kind == kMidiPitchBend) value = PitchBendToUnit(d1, d2);
    if (kind >= kMidiChannelPressure) number = -1;
    SendToChannelMessageModules(kind, channel, number, value, ctx);
    return 0;
}

void TInstr::HandleInternalMidi(int32_t kind, int32_t d1, float value, const TInstr* sender, EventContext ctx) {
    const SoundStep none(*this, "MIDI", ctx, SoundStep::kNoStep);
    // Slightly less than 1/127, so the softest velocity of a keyboard still starts a note, while
    // anything below ends it.
    constexpr float kLeastVelocity = 0.007874f;  // one step of 127
    const bool hasNumber = kind < kMidiChannelPressure;
    if (kind < kMidiNoteOff || kind > kMidiPitchBend || (hasNumber && (d1 < 0 || d1 > 127))) return;
    // Every comparison with NaN is false, which leads to the 0.
    value = value > 0 ? std::min(value, 1.0f) : 0;  // what isn't a number counts as 0
    int32_t& nested = mEnsemble->mNestedDeliveries[ctx];
    // Takes the count back on every way out, the early return included. The count is kept per
    // context, so deliveries in one context don't use up the depth of another.
    const CountScope depth(nested);
    if (nested > kMaxNestedDeliveries) return;  // instruments feed each other in a circle
    EnsembleLock lock(*mEnsemble, ctx);

    if (hasNumber && mEnsemble->IsMidiLearnOn()) mEnsemble->CaptureMidiLearn(this, kind, -1, d1, SevenBits(value));
    SendToChannelMessageModules(kind, -1, d1, value, ctx);
    // A note-on is entered under the kind of the note-off, so that both find the same entry. The
    // sender is part of the key: two instruments that hold the same note count separately.
    const HeldKeys::Key key{kNoMidiPort, 0, kind == kMidiNoteOn ? kMidiNoteOff : kind, d1, sender};
    // This has to come before the switch below, because NoteOff and HandlePedalsAndPanic ask
    // mHeldKeys whether the key is still down. With its own entry left in, a release would have no
    // effect.
    if (kind != kMidiNoteOff && value >= (kind == kMidiNoteOn ? kLeastVelocity : 0.5f) && IsHeld(kind, d1))
        mEnsemble->mHeldKeys.Add(key, this);
    else if (hasNumber)
        mEnsemble->mHeldKeys.Remove(key, this);
    switch (kind) {
        case kMidiNoteOff: NoteOff(d1, 0, false, ctx); break;
        case kMidiNoteOn:
            if (value < kLeastVelocity)
                NoteOff(d1, 0, false, ctx);
            else if (IsWithin(d1, *this))
                NoteOn(d1, value, false, ctx);
            break;
        case kMidiPolyPressure: DispatchPolyPressure(d1, value, ctx); break;
        case kMidiController:
            // The pressed state is taken from the exact value: 0.5 is pressed here, though its 63
            // would count as released in a port's message.
            HandlePedalsAndPanic(d1, SevenBits(value), value >= 0.5f, ctx);
            DispatchController(d1, value, ctx);
            mEnsemble->mLastInternalController = {d1, SevenBits(value), -1};
            break;
        case kMidiProgramChange: DispatchProgramChange(d1, ctx); break;
        case kMidiChannelPressure: DispatchChannelPressure(value, ctx); break;
        case kMidiPitchBend: DispatchPitchBend(value, ctx); break;
    }
}

void TInstr::ReleaseKeysFrom(const TInstr* sender, EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    while (const HeldKeys::Key* held = mEnsemble->mHeldKeys.FindFromSender(sender, this)) {
        // The key is copied since the pointer leads into the list that the next line changes. It
        // is removed first so that the loop ends even if HandleInternalMidi returns early. That
        // call locks the ensemble again, so the lock must allow nesting.
        const HeldKeys::Key key = *held;
        mEnsemble->mHeldKeys.Remove(key, this);
        HandleInternalMidi(key.kind, key.number, 0, sender, ctx);
    }
}

void TInstr::NoteOn(int32_t note, float velocity, bool transpose, EventContext ctx) {
    // An instrument with a voice master has no notes of its own, so this and the next five methods
    // do nothing there. Notes from ports are transposed, those from other instruments are not.
    if (!mVoicesSlave->mpMaster) mVoiceAllocator.NoteOn(note, velocity, transpose, ctx);
}
// The note ends when nobody holds its key any more, on any keyboard.
void TInstr::NoteOff(int32_t note, float velocity, bool transpose, EventContext ctx) {
    if (!mVoicesSlave->mpMaster && !mEnsemble->mHeldKeys.IsKeyDown(note, !transpose, this))
        mVoiceAllocator.NoteOff(note, velocity, transpose, ctx);
}
void TInstr::SustainOn() {
    if (!mVoicesSlave->mpMaster) mVoiceAllocator.SustainOn();
}
void TInstr::SustainOff(EventContext ctx) {
    if (!mVoicesSlave->mpMaster) mVoiceAllocator.SustainOff(ctx);
}
void TInstr::HoldOn() {
    if (!mVoicesSlave->mpMaster) mVoiceAllocator.HoldOn();
}
void TInstr::HoldOff(EventContext ctx) {
    if (!mVoicesSlave->mpMaster) mVoiceAllocator.HoldOff(ctx);
}

// ---- To the listeners, then to the voice slaves

void TInstr::DispatchPitchBend(float value, EventContext ctx) {
    mLastPitchBend = value;
    for (const auto& to : mPitchBendList.listeners) PitchBendSource(to.module, value, ctx);
    // Each slave passes the value on to its own slaves in turn, so masters and slaves must never
    // form a circle.
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->DispatchPitchBend(value, ctx);
}

void TInstr::DispatchChannelPressure(float value, EventContext ctx) {
    mLastChannelPressure = value;
    for (const auto& to : mChannelPressureList.listeners) ChannelAftertouchSource(to.module, value, ctx);
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->DispatchChannelPressure(value, ctx);
}

void TInstr::DispatchProgramChange(int32_t program, EventContext ctx) {
    for (const auto& to : mProgramChangeList.listeners) ProgramChangeSource(to.module, program, ctx);
    // The listeners hear the program number before the recall changes the snapshot.
    if (mRecallByMidi) RecallSnapshot(program, ctx);
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->DispatchProgramChange(program, ctx);
}

// Tells which keys are worth an entry in mHeldKeys: notes and pedals always, other controllers and
// key pressures only if a momentary button here or in some slave is assigned to them.
bool TInstr::IsHeld(int32_t kind, int32_t number) const {
    if (kind <= kMidiNoteOn || (kind == kMidiController && IsPedal(number))) return true;
    if (kind != kMidiController && kind != kMidiPolyPressure) return false;
    const bool isPressure = kind == kMidiPolyPressure;
    // Buttons compare with the transposed note, just as in DispatchPolyPressure.
    const int32_t heard = isPressure ? TransposeNote(number, true) : number;
    return std::ranges::any_of((isPressure ? mPolyPressureList : mControllerList).listeners,
                               [=](const auto& listener) { return IsPressedBy(heard, *listener.module); }) ||
           std::ranges::any_of(mVoicesSlave->mSlaves, [=](const TInstr* slave) { return slave->IsHeld(kind, number); });
}

void TInstr::DispatchController(int32_t cc, float value, EventContext ctx) {
    // Written atomically because other threads may read it meanwhile; the mask keeps the index
    // within 0..127.
    std::atomic_ref<float>{mLastControllers[cc & 127]} = value;
    for (const auto& to : mControllerList.listeners) {
        // The button goes down before its handler sees the value.
        if (value >= 0.5f && IsPressedBy(cc, *to.module)) Press(to.module->mpParamX, kFirstController - cc);
        to.handler(to.module, cc, value, 0, 0, ctx);
    }
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->DispatchController(cc, value, ctx);
}

void TInstr::DispatchPolyPressure(int32_t note, float value, EventContext ctx) {
    if (value < 0.5f) ReleasePressed(ctx);
    const int32_t played = TransposeNote(note, true);
    VoiceAllocator& voices = mVoiceAllocator;
    // A voice can also keep its note as kNeverPlayed minus the number; it still receives the
    // pressure.
    const auto plays = [&](int32_t v) {
        return voices.mNote[v] == played || voices.mNote[v] == VoiceAllocator::kNeverPlayed - played;
    };
    mLastPolyPressures[played & 127] = value;
    // If several voices play the note, mLatestPressed ends up at the one with the highest index.
    for (int32_t v = 0; v < voices.mNumVoices; ++v)
        if (plays(v)) voices.mPressure[voices.mLatestPressed = v] = value;
    for (const auto& [module, handler] : mPolyPressureList.listeners) {
        // Only PolyAftertouchSource works per voice and is called for each one that plays the
        // note. Any other handler is called once, with voice 0.
        if (handler != PolyAftertouchSource) {
            // The button is matched by the transposed note but pressed under the number as
            // received, which is also the one that HandleInternalMidi enters in mHeldKeys.
            if (value >= 0.5f && IsPressedBy(played, *module)) Press(module->mpParamX, kFirstPressure - note);
            handler(module, played, value, 0, 0, ctx);
            continue;
        }
        for (int32_t v = 0; v < voices.mNumVoices && HasVoice(module, v); ++v)
            if (plays(v)) handler(module, played, value, v, voices.mUnison[v], ctx);
    }
    // Slaves get the untransposed note, since each of them transposes it itself.
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->DispatchPolyPressure(note, value, ctx);
}

void TInstr::HandleInstrumentController(int32_t cc, int32_t value, EventContext ctx) {
    if (cc == mMorphCtrl) SetMorph(static_cast<float>(value) * 0.007874f, false, ctx);
    // Selecting the current bank again, or one that doesn't exist, does nothing.
    if (cc == kBankSelect && value >= 0 && value < kNumSnapBanks && mBanks[value] && value != GetCurrentBankNumber())
        SelectSnapBank(mBanks[value], false, ctx);
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->HandleInstrumentController(cc, value, ctx);
}

void TInstr::SendToChannelMessageModules(int32_t kind, int32_t channel, int32_t d1, float value, EventContext ctx) {
    for (const auto& to : mChannelMessageList.listeners) ChanMessageSource(to.module, kind, channel, d1, value, ctx);
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->SendToChannelMessageModules(kind, channel, d1, value, ctx);
}

// ---- Who listens

void TInstr::RegisterMidiModule(TSModul* module) {
    // A panel control that finds no room as a remote loses its kRemote bit but is still added to
    // the controls.
    if (module->IsPanelControl()) {
        if (module->mStateBits & TSModul::kRemote && !AddRemoteListener(module))
            module->mStateBits &= ~TSModul::kRemote;
        return AddControl(module);
    }
    constexpr bool kFirst = true;  // pitch and spread come before the gates and velocities of the same note
    switch (module->mType) {
        case ModuleType::kNotePitch: AddListener(mNoteOnList, module, NotePitchSource, kFirst); break;
        case ModuleType::kSpread: AddListener(mNoteOnList, module, SpreadSource, kFirst); break;
        case ModuleType::kOnVelocity: AddListener(mNoteOnList, module, OnVelocitySource); break;
        case ModuleType::kOffVelocity: AddListener(mNoteOffList, module, OffVelocitySource); break;
        case ModuleType::kSelectedGate:  // comes up by ReleasePressed
            AddListener(mNoteOnList, module, SelectedGateSource);
            break;
        case ModuleType::kGate:
        case ModuleType::kSingleTriggerGate:
            // A gate has to hear both the start and the end of a note, so it stands in two lists.
            for (ListenerList* list : {&mNoteOnList, &mNoteOffList})
                AddListener(*list, module, module->mType == ModuleType::kGate ? GateSource : SingleTriggerGateSource);
            break;
        case ModuleType::kController:
            AddListener(mControllerList, module, ControllerSource);
            AddControl(module);
            break;
        case ModuleType::kPolyAftertouch: AddListener(mPolyPressureList, module, PolyAftertouchSource); break;
        case ModuleType::kSelectedPolyAftertouch:
            AddListener(mPolyPressureList, module, ControllerSource);
            AddControl(module);
            break;
        case ModuleType::kPitchBend: AddListener(mPitchBendList, module); break;
        case ModuleType::kChannelAftertouch: AddListener(mChannelPressureList, module); break;
        case ModuleType::kProgramChange: AddListener(mProgramChangeList, module); break;
        case ModuleType::kChannelMessage: AddListener(mChannelMessageList, module); break;
        case ModuleType::kStartStop: mEnsemble->mAudioEngine->AddStartStopModule(module); break;
        case ModuleType::kSnapValue:
        case ModuleType::kSnapValueArray: AddControl(module); break;
        case ModuleType::kVoiceInfo: mVoiceInfoModules.Append(module); break;
        case ModuleType::kTuning: mTuningModules.Append(module); break;
        case ModuleType::kNoteRange: mNoteRangeModules.Append(module); break;
        case ModuleType::kMidiChannel: mMidiChannelModules.Append(module); break;
        // Master modules are kept by the instrument of the ensemble's root, wherever they lie
        // themselves; RemoveMidiListener looks for them there too.
        case ModuleType::kMaster: mEnsemble->mRoot->mpInstr->mMasterModules.Append(module); break;
    }
}

void TInstr::RemoveMidiListener(TSModul* module) {
    // Keeps the lists from being walked in another context while entries are taken out.
    EnsembleLock lock(*mEnsemble, kGuiContext);
    for (TSrcVar* parameter : {module->mpParamX, module->mpParamY})
        if (parameter && parameter->lastRemoteValue >= 0) parameter->lastRemoteValue = TSrcVar::kNoRemoteValue;
    // All lists are searched whatever the module's type, so the removal doesn't depend on how it
    // was registered.
    for (ListenerList* list : {&mNoteOnList, &mNoteOffList, &mPolyPressureList, &mControllerList, &mPitchBendList,
                               &mChannelPressureList, &mProgramChangeList, &mChannelMessageList})
        RemoveFrom(*list, module);
    mControls.Remove(module);
    for (PointerArray<TSModul>* list : {&mTuningModules, &mNoteRangeModules, &mMidiChannelModules, &mVoiceInfoModules})
        RemoveAll(*list, module);
    if (TSModul* top = mEnsemble->mRoot; top && top->mpInstr) RemoveAll(top->mpInstr->mMasterModules, module);
    mEnsemble->mAudioEngine->RemoveStartStopModule(module);
}

// When the list is full, the user is told once.
void TInstr::AddListener(ListenerList& list, TSModul* module, MidiListener handler, bool first) {
    if (list.IsFull()) {
        if (!std::exchange(list.overflowReported, true))
            TMessageText(MessageId::kTooManyMidiIns).SetArg(1, std::to_string(ListenerList::kMax)).ShowOk();
        return;
    }
    // Taken only after the message above, so that the ensemble isn't locked while the user reads
    // it.
    const EnsembleLock lock(*mEnsemble, kGuiContext);
    list.listeners.insert(first ? list.listeners.begin() : list.listeners.end(), {module, handler});
}

bool TInstr::AddRemoteListener(TSModul* module) {
    const int32_t type = module->GetRemoteType();
    // Tested before AddListener, so that the message can name the module and the caller learns
    // that it must clear kRemote.
    if (type == TSModul::kControllerRemote && mControllerList.IsFull()) {
        TMessageText text(MessageId::kTooManyRemotes);
        text.SetArg(1, std::to_string(ListenerList::kMax))
            .SetArg(2, "MIDI controller messages")
            .SetArg(3, module->mName);
        text.ShowOk();
        return false;
    }
    ListenerList& list = type == TSModul::kControllerRemote ? mControllerList
                         : type == TSModul::kPressureRemote ? mPolyPressureList
                                                            : mNoteOnList;
    AddListener(list, module, TSModul::HandleRemoteValue);
    return true;
}

void TInstr::AddControl(TSModul* module) {
    // A module may arrive here more than once, but RemoveMidiListener takes it out of mControls a
    // single time, so it must not be in there twice.
    if (!mControls.Contains(module)) mControls.Append(module);
}

// ---- Ports and lamps

bool TInstr::ListensToMidiInPort(int32_t port) const {
    // An inactive input refuses everything. Otherwise a negative port, which stands for no
    // particular one, always passes.
    return mMidiInActive && (mAllMidiInPorts || port < 0 || platform::GetMidiPort(port) == std::max(mMidiInPort, 0));
}

// -1 already means all ports, so no port is told apart as -2: with mMidiOutPort at -1 and all
// ports off, the result is -2.
int32_t TInstr::GetMidiOutPort() const { return mAllMidiOutPorts ? -1 : mMidiOutPort < 0 ? -2 : mMidiOutPort; }

void TInstr::GetMidiInPortName(std::string& name) const {
    // The order of the tests matters: an inactive input is shown as such even if all ports are
    // chosen.
    name = !mMidiInActive    ? "inactive"
           : mAllMidiInPorts ? "All"
           : mMidiInPort < 0 ? "None"
                             : mEnsemble->mApp->GetMidiInPortName(mMidiInPort);
}

void TInstr::GetMidiOutPortName(std::string& name) const {
    name = !mMidiOutActive    ? "inactive"
           : mAllMidiOutPorts ? "All"
           : mMidiOutPort < 0 ? "None"
                              : mEnsemble->mApp->GetMidiOutPortName(mMidiOutPort);
}

bool TInstr::HasInternalMidiTargets() const {
    const TSrcVar* parameter = mModule->mpParamX;
    return parameter && parameter->sender && !parameter->sender->peers.empty();
}

// Reading and clearing happen in one atomic step, so activity that arrives in between isn't lost.
// Whoever asks first uses it up, so each lamp should have just one caller. The three below work
// alike.
bool TInstr::TakeMidiInActivity() { return mMidiInActivity.exchange(0); }
bool TInstr::TakeMidiOutActivity() { return mMidiOutActivity.exchange(0); }
bool TInstr::TakeInternalMidiInActivity() { return mIntMidiInActivity.exchange(0); }
bool TInstr::TakeInternalMidiOutActivity() { return mIntMidiOutActivity.exchange(0); }
