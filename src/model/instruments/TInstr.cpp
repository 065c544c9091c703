/*
 * Carries an instrument through its life: voices and notes, tuning, channels, and the controls
 * that are held down. Most voice settings take one path: ChangeVoiceSetting accepts or refuses the
 * value, and after a change CopyVoiceSettings hands it on to the slaves. Notes run from StartVoice
 * and StopVoice to the listeners and then down to the slaves. Presses are pairs of control and key
 * in one list that the whole ensemble shares, so they can outlast a voice; ReleasePressed clears
 * those whose key is gone.
 */
#include "model/instruments/TInstr.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/DocumentHost.h"
#include "model/graph/MidiSources.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/PanelLayout.h"
#include "model/records/PanelStyles.h"
#include "model/snapshots/InstrSnapBank.h"
#include "uia/Picture.h"

namespace {

void SendValues(const PointerArray<TSModul>& modules, EventContext ctx) {
    for (int32_t i = 0; i < modules.Count(); ++i) modules[i]->SendOutputValues(ctx);
}

// Instruments at any depth of macros, but not those inside other instruments.
template <class Operation>
void ForEachChildInstrument(TSModul* structure, const Operation& operation) {
    for (int32_t i = 0; i < structure->mNumChildren; ++i) {
        TSModul* child = structure->mppChild[i];
        if (child->mType == ModuleType::kInstrument)
            operation(child->mpInstr);
        else
            ForEachChildInstrument(child, operation);
    }
}

// Tells which handlers belong to controls that a note presses. StartVoice records a press for
// them, and CallVoiceListeners calls them once for a note instead of once for each unison voice.
bool IsPressedByNotes(MidiListener handler) {
    return handler == SelectedGateSource || handler == TSModul::HandleRemoteValue;
}

// Slaves can be chained, so this climbs until an instrument has no master. Masters must not form a
// ring, or the loop would not end.
const TInstr* TopVoiceMaster(const TInstr* instrument) {
    while (instrument->mVoicesSlave->mpMaster) instrument = instrument->mVoicesSlave->mpMaster;
    return instrument;
}

}  // namespace

TInstr::TInstr(TSModul* module) : mEnsemble(module->mpEnsemble), mModule(module) {
    mVoicesSlave = new InstrVoicesSlave(this);
    mSnapModules = new OrderedModArray;
    mSnapshotModules = new OrderedSnapShotModArray;
    AllocatePanelColors();
    DerivePanelColors();
    // The first bank is made at once, so there is a current bank from the start.
    mBanks[0] = mCurrentBank = new InstrSnapBank(0, module->IsEnsembleRoot());
    mVoiceAllocator.Reset();
    std::fill(std::begin(mLastControllers), std::end(mLastControllers), -1.0f);
    std::fill(std::begin(mLastPolyPressures), std::end(mLastPolyPressures), -1.0f);
    mEnsemble->JoinChannelLists(this);
}

TInstr::~TInstr() {
    // Slaves are detached while mVoicesSlave still exists. The instrument then leaves the
    // ensemble's lists, and its own parts are freed last.
    DetachVoiceSlaves(this, false);
    mEnsemble->LeaveChannelLists(this);
    mEnsemble->RemoveFromAutomationOrder(this);
    mEnsemble->ForgetRequests(this);
    mEnsemble->mSentNotes.Forget(this);
    {
        const EnsembleLock lock(*mEnsemble, kGuiContext);
        mEnsemble->mHeldKeys.Forget(this);
    }
    DocumentHost* app = mEnsemble->mApp;
    TInstr* root = mEnsemble->mRoot ? mEnsemble->mRoot->mpInstr : nullptr;
    // The root's instrument cannot stand in for itself: when it is the one going, the application
    // is left with none.
    if (root == this) root = nullptr;
    if (app->GetCurrentInstrument() == this) app->SetCurrentInstrument(root);
    if (app->GetTargetInstrument() == this) app->SetSnapMasterInstrument(root);
    ReleaseColors();
    for (InstrSnapBank* bank : mBanks) delete bank;
    for (int32_t* recalls : mParentRecalls) delete[] recalls;
    delete mSnapModules;
    delete mSnapshotModules;
    delete mVoicesSlave;
}

void TInstr::NotifyClients() { mNotifier.NotifyAllExcept(nullptr); }

void TInstr::SetProtected(bool on) {
    // In a protected ensemble the instrument becomes protected whatever was asked, and the panels
    // are laid out afresh even if nothing changed. Otherwise an unchanged value ends here.
    if (mEnsemble->IsProtected())
        mProtected = 1;
    else if (mProtected == on)
        return;
    else
        mProtected = on;
    LayOutHiddenPanels(*mModule);  // stacks are larger while they are edited
    mModule->RefreshPanelViews(kRefreshSelection);
    mModule->ResetPanelViews();
}

// What one sees there, as a rubber band takes it: of a macro without a frame that is only its controls.
static void SelectOnPanel(const TSModul& holder) {
    for (TSModul* const child : std::span(holder.mppChild, holder.mNumChildren)) {
        // This skips whole branches: what lies below a module without panel data, or inside
        // another instrument, is not looked at.
        if (!child->mpCtrlData || child->mType == ModuleType::kInstrument) continue;
        const bool isFrame = child->IsMacro() || child->IsCoreCell();
        for (const int32_t panel : {1, 2}) {
            const CtrlViewData& record = *child->mpCtrlData->GetViewData(panel);
            // A macro or core cell without a frame stays unselected, but the call below still
            // reaches the controls in it.
            if (record.mpView && !(isFrame && record.GetStyle() == FrameStyle::kNoFrame)) child->Select();
        }
        SelectOnPanel(*child);
    }
}

void TInstr::SelectAllControls() {
    if (mProtected) return;
    mEnsemble->mRoot->DeselectTree();  // with the instrument itself, Delete would take all of it
    SelectOnPanel(*mModule);
}

// ---- Voices

// Of the instrument or its allocator.
template <class Owner>
bool TInstr::ChangeVoiceSetting(int32_t Owner::*setting, int32_t value) {
    const auto in = [setting](auto& instrument) -> auto& {
        if constexpr (std::is_same_v<Owner, VoiceAllocator>)
            return instrument.mVoiceAllocator.*setting;
        else
            return instrument.*setting;
    };
    // The result is true only if the value changed. A slave takes nothing but its master's value:
    // under a master with 8 voices, a slave with 6 accepts 8 and refuses 4. That is why setters
    // change their own instrument first and copy to the slaves afterwards.
    const TInstr* const master = mVoicesSlave->mpMaster;
    if (value == in(*this) || (master && value != in(*master))) return false;
    in(*this) = value;
    return true;
}

bool TInstr::SetVoices(int32_t n) {
    if (n < 0) return false;
    const int32_t old = mVoiceAllocator.mNumVoices;
    {
        EnsembleLock lock(*mEnsemble, kGuiContext);
        if (!ChangeVoiceSetting(&VoiceAllocator::mNumVoices, std::clamp(n, 1, kMaxVoices))) return false;
        // Going from 8 voices to 5, voices 5, 6 and 7 end here if they have a note. This comes
        // before Resize because StopVoice tells the listeners the note that is still stored for
        // the voice.
        for (int32_t v = mVoiceAllocator.mNumVoices; v < old; ++v)
            if (mVoiceAllocator.mNote[v] >= 0) StopVoice(v, 0, kGuiContext);
        mVoiceAllocator.Resize(old);
        mVoiceAllocator.LimitUnison();
    }
    mModule->RefreshFeedingFlagsTree();
    mModule->ApplyVoiceCount();
    NotifyVoiceInfoModules(kGuiContext);
    mVoicesSlave->CopyVoiceSettings(kGuiContext);
    mModule->RefreshPanelViews(kRefreshSelection);
    mEnsemble->MarkChanged();  // an overload takes voices outside the history
    return true;
}

void TInstr::SetUnisonVoices(int32_t n, EventContext ctx) {
    if (n < 0) return;
    // Unison cannot exceed the number of voices, just as the minimum cannot exceed the unison.
    n = std::clamp(n, 1, mVoiceAllocator.mNumVoices);
    if (!ChangeVoiceSetting(&VoiceAllocator::mNumUnison, n)) return;
    mVoiceAllocator.LimitUnison();
    NotifyVoiceInfoModules(ctx);
    mVoicesSlave->CopyVoiceSettings(ctx);
    mModule->RefreshPanelViews(kRefreshSelection);
}

void TInstr::SetMinUnisonVoices(int32_t n, EventContext ctx) {
    if (n < 0) return;
    n = std::clamp(n, 1, mVoiceAllocator.mNumUnison);
    if (!ChangeVoiceSetting(&VoiceAllocator::mMinUnison, n)) return;
    NotifyVoiceInfoModules(ctx);
    mVoicesSlave->CopyVoiceSettings(ctx);
}

void TInstr::SetAssignMode(int32_t mode) {
    if (ChangeVoiceSetting(&VoiceAllocator::mAssignMode, mode)) mVoicesSlave->CopyVoiceSettings(kGuiContext);
}

void TInstr::ApplyLoadedVoiceCounts() {
    int32_t voices = mLoadedVoices, unison = mLoadedUnison, least = mLoadedMinUnison;
    // Without a separate count the packed word is used: 0x20408 gives 8 voices, 4 for unison and a
    // minimum of 2. A 0 in either of the last two becomes 1.
    if (voices <= 0) {
        const uint32_t packed = mLoadedPackedVoices;
        voices = packed & 0xFF;
        unison = std::max<int32_t>(packed >> 8 & 0xFF, 1);
        least = std::max<int32_t>(packed >> 16, 1);
    }
    // The order matters, as each setter clamps to the one before. With unison first, 4 would
    // shrink to 1 on an instrument that still has one voice.
    SetVoices(voices);
    SetUnisonVoices(unison, kGuiContext);
    SetMinUnisonVoices(least, kGuiContext);
}

// Panels ask while notes are played.
int32_t TInstr::GetDisplayVoice() const {
    // The cast is needed because atomic_ref is given a plain int32_t; the value is only read.
    return std::atomic_ref(const_cast<int32_t&>(GetMasterVoices().mDisplayVoice));
}
const VoiceAllocator& TInstr::GetMasterVoices() const { return TopVoiceMaster(this)->mVoiceAllocator; }

int32_t TInstr::TransposeNote(int32_t note, bool transpose) const {
    // The result stays in the MIDI range: 120 moved up by 12 gives 127.
    return transpose ? std::clamp(note + mTranspose, 0, 127) : note;
}

// Between an edit and the next compile a module may still have fewer voices than its instrument.
bool TInstr::HasVoice(const TSModul* module, int32_t voice) {
    const ModuleRuntimeRecord* record = module->mpMem;
    // A record with one voice serves any voice number; otherwise the voice has to exist in it.
    // With 4 voices compiled and 8 set, voices 4 to 7 are left out. Without a record the module is
    // not called.
    return record && (record->mNumVoices <= 1 || voice < record->mNumVoices);
}

void TInstr::StartVoice(int32_t voice, float velocity, EventContext ctx) {
    // The key comes from the topmost master, the note from this instrument's own allocator.
    // Presses are recorded before the listeners run, so the key already counts for IsPressed by
    // then.
    const int32_t key = GetMasterVoices().mKey[voice];
    for (const auto& [module, handler] : mNoteOnList.listeners)
        if (IsPressedByNotes(handler)) NotePressed(*module, mVoiceAllocator.mNote[voice], key);
    CallVoiceListeners(mNoteOnList, voice, velocity, ctx);
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->StartVoice(voice, velocity, ctx);
}

void TInstr::StopVoice(int32_t voice, float velocity, EventContext ctx) {
    // Presses are not released here. ReleasePressed does that, going by the key and not by the
    // voice.
    CallVoiceListeners(mNoteOffList, voice, velocity, ctx);
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->StopVoice(voice, velocity, ctx);
}

// A control is pressed once, however many voices play the note.
void TInstr::CallVoiceListeners(const ListenerList& list, int32_t voice, float velocity, EventContext ctx) {
    const int32_t note = mVoiceAllocator.mNote[voice], unison = mVoiceAllocator.mUnison[voice];
    for (const auto& [module, handler] : list.listeners) {
        // With four unison voices on a note, a control is called for index 0 and other modules for
        // 0 to 3.
        if (unison > 0 && IsPressedByNotes(handler)) continue;
        if (HasVoice(module, voice)) handler(module, note, velocity, voice, unison, ctx);
    }
}

void TInstr::EndAllNotes(EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    // The voices stop before the allocator is reset, since StopVoice reads their notes from it.
    for (int32_t v = 0; v < GetVoices(); ++v)
        if (mVoiceAllocator.mNote[v] >= 0) StopVoice(v, 0, ctx);
    ForgetAllNotes(ctx);
}

// A slave's notes are its master's.
void TInstr::ForgetAllNotes(EventContext ctx) {
    // Presses in a slave are not forgotten: the master's ReleasePressed comes down to its slaves.
    if (mVoicesSlave->mpMaster) return;
    mVoiceAllocator.Reset();
    mEnsemble->mHeldKeys.Forget(this);
    ReleasePressed(ctx);
}

// ---- What a note presses: it comes up with its key, even when another note has taken the voice or when it listens to
// another key by now; and with the last one, when several hold it. A control waits for the pedals too.

void TInstr::NotePressed(const TSModul& module, int32_t note, int32_t key) {
    for (TSrcVar* parameter : {module.mpParamX, module.mpParamY})
        if (parameter && parameter->midiNumber == note) Press(parameter, key);
}

void TInstr::Press(TSrcVar* parameter, int32_t key) {
    // A toggle is never entered in the list, so no key that comes up will release it.
    if (parameter->IsToggle()) return;
    std::vector<PressedControl>& all = mEnsemble->mPressed;
    // The same key counts once, while different keys each get an entry. A control that two keys
    // hold therefore stays down until both are gone.
    const PressedControl pressed{parameter, key};
    if (std::ranges::find(all, pressed) == all.end()) all.push_back(pressed);
}

// Also by one that it follows, or that those follow in turn. Two may follow each other.
bool TInstr::IsPressed(const TSrcVar* parameter) {
    const std::vector<PressedControl>& all = parameter->module->mpEnsemble->mPressed;
    // The array is both the list of parameters found and the queue of those still to be checked.
    // One that is already in it is not added again, which ends the search when two follow each
    // other. Once 64 are in, no more are added.
    std::array<const TSrcVar*, 64> chain{parameter};
    size_t count = 1;
    for (size_t i = 0; i < count; ++i) {
        if (std::ranges::count(all, chain[i], &PressedControl::parameter)) return true;
        if (!chain[i]->receiver) continue;
        for (const SrcVarConnection* peer : chain[i]->receiver->peers) {
            const bool tellsWhenUp = peer->owner->module->mType == ModuleType::kButton && !peer->owner->IsTrigger();
            const auto end = chain.begin() + count;
            if (tellsWhenUp && count < chain.size() && std::find(chain.begin(), end, peer->owner) == end)
                chain[count++] = peer->owner;
        }
    }
    return false;
}

void TInstr::ReleasePressed(EventContext ctx) {
    const VoiceAllocator& voices = GetMasterVoices();
    const auto isUp = [this](int32_t kind, int32_t number) {  // a slave hears its masters, and connections of its own
        // Climbs from this instrument through its masters; the key is up only if it is down for
        // none of them.
        const TInstr* hears = this;
        while (hears && !mEnsemble->mHeldKeys.IsDown(kind, number, hears)) hears = hears->mVoicesSlave->mpMaster;
        return !hears;
    };
    const auto isOver = [&](const PressedControl& pressed) {
        // The list belongs to the ensemble, so entries of other instruments are left alone. Slaves
        // get their own turn at the end.
        if (pressed.parameter->module->mpInstr != this) return false;
        // The range of the key tells who pressed, so the order of these tests matters: up to
        // kFirstPressure it is a key pressure, then up to kFirstController a controller, then a
        // holder for the other negative values, and from 0 on a note's key. Controller 64 is
        // kFirstController - 64, which the subtraction turns back into 64.
        if (pressed.key <= kFirstPressure) return isUp(kMidiPolyPressure, kFirstPressure - pressed.key);
        if (pressed.key <= kFirstController) return isUp(kMidiController, kFirstController - pressed.key);
        if (pressed.key < 0) return false;  // who holds it lets go of it itself
        const bool isGate = pressed.parameter->module->mType == ModuleType::kSelectedGate;
        return !(isGate ? voices.IsKeyDown(pressed.key) : voices.IsKeyHeard(pressed.key));
    };
    std::vector<PressedControl>& all = mEnsemble->mPressed;
    // The search starts over after each entry, because erasing invalidates the iterator and a
    // release may change the list too. The parameter is fetched before its entry goes.
    for (auto it = all.end(); (it = std::ranges::find_if(all, isOver)) != all.end();) {
        TSrcVar& parameter = *it->parameter;
        all.erase(it);
        // Another key, or a control that it follows, still holds it, so just this entry goes.
        if (IsPressed(&parameter)) continue;
        TSModul* module = parameter.module;
        if (module->mType != ModuleType::kSelectedGate)
            ReleaseControl(parameter, ctx);
        else if (HasVoice(module, 0) && !(module->mStateBits & TSModul::kOff))
            SelectedGateSource(module, parameter.midiNumber, 0, 0, 0, ctx);
    }
    for (TInstr* slave : mVoicesSlave->mSlaves) slave->ReleasePressed(ctx);
}

bool TInstr::Hold(TSrcVar* parameter, Holder holder, bool down, EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    if (down)
        Press(parameter, holder);
    else
        std::erase(mEnsemble->mPressed, PressedControl{parameter, holder});
    // Tells whether the control is down after the change, be it through this holder or another.
    return IsPressed(parameter);
}

void TInstr::LetGo(TSrcVar* parameter, Holder holder, EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    // The release is sent only if this holder had the control and nothing else keeps it down, so a
    // second call does nothing. Hold takes the lock again inside this one, so EnsembleLock has to
    // allow nesting.
    const bool wasHeld = std::ranges::count(mEnsemble->mPressed, PressedControl{parameter, holder});
    if (wasHeld && !Hold(parameter, holder, false, ctx)) ReleaseControl(*parameter, ctx);
}

void TInstr::ComeBackPressed(const TSModul* module) {
    const EnsembleLock lock(*mEnsemble, kGuiContext);
    TSrcVar* const parameter = module->mType == ModuleType::kButton ? module->mpParamX : nullptr;
    if (!parameter || !IsPressed(parameter)) return;
    parameter->value = 0.5f;  // as a key presses it
    parameter->isHeld = true;
}

void TInstr::LeavePressed(const TSModul* module) {
    const EnsembleLock lock(*mEnsemble, kGuiContext);
    for (TSrcVar* parameter : {module->mpParamX, module->mpParamY}) {
        if (!parameter) continue;
        // Mouse and network let go here, but entries made by keys stay, and ComeBackPressed can
        // still find the control held by them.
        for (const Holder holder : {kMouse, kNetwork})
            std::erase(mEnsemble->mPressed, PressedControl{parameter, holder});
        parameter->value = parameter->GetValueToKeep();
    }
}

void TInstr::SetLockVoices(int32_t on) {
    if (!ChangeVoiceSetting(&TInstr::mLockVoices, on)) return;
    mVoicesSlave->CopyVoiceSettings(kGuiContext);
    mModule->RefreshPanelViews(kRefreshSelection);
}

// ---- Notes and tuning

void TInstr::SetNoteLimit(int32_t TInstr::*limit, int32_t note, EventContext ctx) {
    if (!ChangeVoiceSetting(limit, note)) return;
    mEnsemble->MarkChanged();
    NotifyNoteRangeModules(ctx);
    mVoicesSlave->CopyVoiceSettings(ctx);
}

void TInstr::SetLowerNoteLimit(int32_t note, EventContext ctx) { SetNoteLimit(&TInstr::mLowerNoteLimit, note, ctx); }
void TInstr::SetUpperNoteLimit(int32_t note, EventContext ctx) { SetNoteLimit(&TInstr::mUpperNoteLimit, note, ctx); }

void TInstr::SetTranspose(int32_t semitones, EventContext ctx) {
    if (semitones == mTranspose) return;
    mTranspose = semitones;
    mEnsemble->MarkChanged();
    NotifyTuningModules(ctx);
}

void TInstr::SetUnisonSpread(float semitones, EventContext ctx) {
    if (semitones == mUnisonSpread) return;
    mUnisonSpread = semitones;
    mEnsemble->MarkChanged();
    NotifyTuningModules(ctx);
}

void TInstr::SetTuning(float tuning, bool recompute, EventContext ctx) {
    const float old = mTuning;
    // When recomputing, the argument is ignored and the instrument's own tuning kept.
    if (!recompute && std::exchange(mOwnTuning, tuning) != tuning) mEnsemble->MarkChanged();
    const TSModul* parent = mModule->mpParent;
    // Stored before the children run, since they add their own to it: 0.25 under a parent at 0.5
    // gives 0.75. The children in turn pass theirs on to the instruments inside them.
    mTuning = mOwnTuning + (parent ? parent->mpInstr->mTuning : 0.0f);
    ForEachChildInstrument(mModule, [ctx](TInstr* child) { child->SetTuning(0, true, ctx); });
    if (mTuning == old) return;
    NotifyTuningModules(ctx);
    if (!parent) NotifyMasterModules(ctx);
}

float TInstr::GetMasterLevel() const { return mEnsemble->mAudioEngine->mMasterLevel; }

void TInstr::SetMasterLevel(float decibels, EventContext ctx) {
    // Setting the same level again leaves the document unchanged, but the Master modules are still
    // told.
    if (decibels != GetMasterLevel()) mEnsemble->MarkChanged();
    {
        const EnsembleLock lock(*mEnsemble, ctx);  // every block reads it
        mEnsemble->mAudioEngine->mMasterLevel = decibels;
    }
    NotifyMasterModules(ctx);
}

// What the wire of a Master has set ends with it, unless another Master says something.
void TInstr::FollowMasters(EventContext ctx) {
    for (int32_t i = 0; i < 2; ++i) {
        std::vector<float> said;
        // Input 0 is the tuning, input 1 the level. Something happens only if fewer inputs are
        // wired than last time and none of the others says the present value. With -6 and -3 wired
        // and -3 in force, losing the -3 sets -6, while losing the -6 changes nothing. With none
        // left the value becomes 0.
        for (const TSModul* master : mMasterModules) {
            const SourceValues source = master->mppInPort[i]->ReadSource();
            if (!source.values.empty()) said.push_back(source.values[0]);
        }
        const bool hasOneGone = std::exchange(mNumWiredMasters[i], std::ssize(said)) > std::ssize(said);
        if (!hasOneGone || std::ranges::count(said, i ? GetMasterLevel() : mOwnTuning)) continue;
        const float value = said.empty() ? 0 : said.back();
        i ? SetMasterLevel(value, ctx) : SetTuning(value, false, ctx);
    }
}

void TInstr::NotifyTuningModules(EventContext ctx) { SendValues(mTuningModules, ctx); }
void TInstr::NotifyMidiChannelModules(EventContext ctx) { SendValues(mMidiChannelModules, ctx); }
void TInstr::NotifyNoteRangeModules(EventContext ctx) { SendValues(mNoteRangeModules, ctx); }
void TInstr::NotifyVoiceInfoModules(EventContext ctx) { SendValues(mVoiceInfoModules, ctx); }

void TInstr::NotifyMasterModules(EventContext ctx) {
    if (TSModul* root = mEnsemble->mRoot; root && root->mpInstr) SendValues(root->mpInstr->mMasterModules, ctx);
}

// ---- Channels

void TInstr::SetReceiveChannel(int32_t channel, EventContext ctx) {
    const TInstr* master = mVoicesSlave->mpMaster;
    // Channels come in as 0 for none or 1 to 16 and are stored one lower, so none is -1. A slave
    // accepts its master's channel alone, hence the + 1.
    if (master && channel != master->mReceiveChannel + 1) return;
    channel = std::clamp(channel - 1, -1, 15);
    if (channel != mReceiveChannel) {
        {
            // The channel and the lists change under one lock, so that nobody who holds it sees
            // one without the other.
            EnsembleLock lock(*mEnsemble, ctx);
            mReceiveChannel = channel;
            mEnsemble->JoinChannelLists(this);
        }
        mEnsemble->MarkChanged();
        mEnsemble->mApp->UpdateToolbar();
        NotifyMidiChannelModules(ctx);
        mVoicesSlave->CopyVoiceSettings(ctx);
    }
    mModule->RefreshPanelViews(kRefreshSelection);
}

void TInstr::SetMidiInActive(int32_t on) {
    if (ChangeVoiceSetting(&TInstr::mMidiInActive, on)) mVoicesSlave->CopyVoiceSettings(kGuiContext);
}

void TInstr::SetSendChannel(int32_t channel, EventContext ctx) {
    // There is no "none" for sending: 0 and 1 both give the first channel, stored as 0.
    channel = std::clamp(channel - 1, 0, 15);
    if (channel == mSendChannel) return;
    mSendChannel = channel;
    mEnsemble->MarkChanged();
    NotifyMidiChannelModules(ctx);
}

// The former pedal's release would not be heard any more.
void TInstr::SetSustainController(int32_t cc, EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    // A refused or unchanged controller ends here, and a pedal that is down stays down.
    if (!ChangeVoiceSetting(&TInstr::mSustainCtrl, cc)) return;
    SustainOff(ctx);
    mVoicesSlave->CopyVoiceSettings(ctx);
}

void TInstr::SetHoldController(int32_t cc, EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    if (!ChangeVoiceSetting(&TInstr::mHoldCtrl, cc)) return;
    HoldOff(ctx);
    mVoicesSlave->CopyVoiceSettings(ctx);
}

// ---- Snapshot settings

void TInstr::AddSnapIdRemap(int32_t oldId, int32_t newId) {
    // The new id is what stays unique: after 5 to 9, a pair of 7 and 9 is dropped, while 5 and 12
    // is added.
    const bool known =
        std::any_of(mSnapIdRemap.begin(), mSnapIdRemap.end(), [newId](auto& p) { return p.second == newId; });
    if (!known) mSnapIdRemap.emplace_back(oldId, newId);
}

// Without take the number is shown but not used up, so the next call gives the same one.
int32_t TInstr::NextSnapId(bool take) { return take ? mNextSnapId++ : mNextSnapId; }
int32_t TInstr::LastUsedSnapshot() const { return mCurrentBank->GetLastUsedSnapshot(); }
int32_t TInstr::CountUsedSnapshots(int32_t bank) const { return mBanks[bank] ? mBanks[bank]->CountUsed() : -1; }
void TInstr::SetSnapChanged(int32_t on) { mSnapChanged = on; }
void TInstr::SetRecallByParent(int32_t on) { mRecallByParent = on; }
int32_t TInstr::GetCurrentBankNumber() const { return mCurrentBank->mNumber; }
const TStr& TInstr::GetCurrentBankName() const { return mCurrentBank->mName; }

bool TInstr::HasNoParentRecalls(int32_t bank) const {
    // A missing table and one filled with -1 mean the same.
    const int32_t* codes = mParentRecalls[bank];
    return !codes || std::all_of(codes, codes + kNumSnapshots, [](int32_t code) { return code == -1; });
}

int32_t TInstr::CountParentRecallTables() const {
    return static_cast<int32_t>(
        std::count_if(std::begin(mParentRecalls), std::end(mParentRecalls), [](auto* t) { return t; }));
}

float NextRandomUnit(TInstr& instrument) {
    // A shift register: the xor of bits 0, 5 and 13 enters at bit 31 as the others move down. A
    // seed of 0 would stay 0, so it has to start with another value. The same seed gives the same
    // sequence.
    const uint32_t s = instrument.mRandomSeed;
    instrument.mRandomSeed = s >> 1 | ((s ^ s >> 5 ^ s >> 13) & 1) << 31;
    // The low 16 bits are scaled by about 1/65536: 0x8000 gives about 0.5, and 0xFFFF stays just
    // below 1.
    const float unit = static_cast<float>(instrument.mRandomSeed & 0xFFFF) * 3.0518e-05f * 0.5f;
    return std::clamp(unit, 0.0f, 1.0f);
}
