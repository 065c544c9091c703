/*
 * Puts stored values back into an instrument through the storages that take part, and leads the
 * instruments inside along by the place each has assigned to the parent's snapshot. A plain recall
 * selects the slot, keeps a backup, recalls values and settings, goes down to the children and
 * last recalls once more what moved meanwhile. A morph instead mixes the sources A and B by
 * mMorphPosition, which StepMorph brings to mMorphTarget. mSnapshotDepth keeps an instrument from
 * being entered again by its own recall, and mReplayDepth keeps controls that are being set from
 * driving the morph.
 */
#include <algorithm>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/ForEachStorage.h"
#include "model/snapshots/InstrSnapBank.h"
#include "model/snapshots/SnapshotSlots.h"
#include "model/snapshots/SoundStep.h"
#include "tools/Scopes.h"

// Bringing snapshots back: at once, gliding between two of them, by chance, or for comparison. The audio thread
// does the same for morphs, MIDI and Snapshot modules, so every way in holds the engine.

namespace {

// A control may have moved others over its connections, or sent events to values, after those were recalled. They are
// recalled once more: first the controls, since they send to the values.
void RecallAgain(const TInstr& instrument, bool ISnapArray::Participation::*part, SnapPlace place, bool values,
                 bool* changed, EventContext ctx) {
    ForEachTakingPart(instrument, part, [&](ISnapArray& storage) {
        if (storage.KeepsAnyValue() == values) storage.RecallAgain(place.bank, place.slot, changed, ctx);
    });
}
void RecallAgain(const TInstr& instrument, bool ISnapArray::Participation::*part, SnapPlace place, bool* changed,
                 EventContext ctx) {
    // The first pass picks the storages for which KeepsAnyValue is false, the controls; the values
    // follow when these have sent.
    for (const bool values : {false, true}) RecallAgain(instrument, part, place, values, changed, ctx);
}

}  // namespace

// A bank that is gone, or a slot that can't be one, is no place.
SnapPlace TInstr::DecodePlace(int32_t code) const {
    // With 256 codes to a bank, code 517 is bank 2, slot 5. Code -1 gives slot -1, which
    // IsUserSlot refuses just as it does the program's own slots.
    const SnapPlace place = SnapPlace::Of(code);
    return place.bank < kNumSnapBanks && mBanks[place.bank] && IsUserSlot(place.slot) ? place : SnapPlace();
}

// Stricter than DecodePlace, which accepts an empty slot of an existing bank; the morph's sources
// are read with that one.
SnapPlace TInstr::FindUsed(int32_t code) const {
    const SnapPlace place = DecodePlace(code);
    return place && mBanks[place.bank]->mUsed[place.slot] ? place : SnapPlace();
}

// parentBank is used as an index unchecked, while a bank without assignments or a parentSlot
// outside the user's slots gives -1, no place.
int32_t TInstr::GetParentRecall(int32_t parentBank, int32_t parentSlot) const {
    return mParentRecalls[parentBank] && IsUserSlot(parentSlot) ? mParentRecalls[parentBank][parentSlot] : -1;
}

SnapPlace TInstr::GetSelectedPlace() const { return FindUsed(SnapPlace{mSelectedBank, mSelectedSnapshot}.GetCode()); }
SnapPlace TInstr::GetPlaceFor(int32_t parentBank, int32_t parentSlot) const {
    return FindUsed(GetParentRecall(parentBank, parentSlot));
}

// ---- Recall

void TInstr::RecallSnapshot(int32_t slot, EventContext ctx) {
    // Declared before the hold and so destroyed after it: the step compares old and new sound when
    // the whole recall is over and this hold on the engine has ended.
    const SoundStep step(*this, "Recall Snapshot", ctx, SoundStep::kRecall);
    const EngineHold hold(*mEnsemble, ctx);
    if (!IsUserSlot(slot)) return;
    // An empty slot changes neither the sound nor the selection; just the list and the panels are
    // refreshed.
    if (!mCurrentBank->mUsed[slot]) {
        mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSnapshotListPart);
        mModule->RefreshPanelViews(kRefreshSelection);
        return;
    }
    bool changed;
    if (mMorphOnNextRecall) {
        changed = MorphToSnapshot(slot, false, ctx);
        mMorphOnNextRecall = 0;
    } else {
        changed = RecallSnapshotValues(slot, false, ctx);
        TakeSide(slot, &changed, ctx);
    }
    if (changed) mEnsemble->RequestModuleUpdate();
}

// The snapshot becomes the source on the side where the morph stands; its values are there already.
void TInstr::TakeSide(int32_t slot, bool* changed, EventContext ctx) {
    // The nearer end wins: a target of 0.7 makes the snapshot source B and puts the morph at 1.
    // The source is set before the morph moves, because MoveMorph selects whatever the source at
    // that end names.
    const bool isB = mMorphTarget > 0.5f;
    mRecallSide = isB ? kAtB : kAtA;
    *changed |= SetMorphSource(!isB, GetCurrentBankNumber(), slot, false, ctx);
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSidePart);
    SetMorph(isB ? 1.0f : 0.0f, true, ctx);
}

bool TInstr::RecallSnapshotValues(int32_t slot, bool byParent, EventContext ctx) {
    const EngineHold hold(*mEnsemble, ctx);
    // A control set by this recall may ask for another one of the same instrument, which is
    // refused here. A child goes along only if it has mRecallByParent.
    if (mSnapshotDepth > 0 || !IsUserSlot(slot) || (byParent && !mRecallByParent)) return false;
    CountScope depth(mSnapshotDepth);
    if (!SelectForRecall(slot)) return false;
    bool changed = false;
    {
        CountScope replay(mEnsemble->mReplayDepth);
        ForEachTakingPart(*this, &ISnapArray::Participation::recall,
                          [&](ISnapArray& storage) { storage.RecallFromCurrentArray(slot, &changed, ctx); });
        mSnapshotModules->AnnounceRecall(slot, ctx);
        mSnapshotModified = 0;
        mEnsemble->mApp->MarkSnapshotWindowDirty(this, kAllParts);
        mModule->RefreshPanelViews(kRefreshSelection);
        RecallSettings(slot, ctx);
    }
    FinishRecall(slot, &changed, ctx);
    // Only the outermost recall settles, and it reaches the children itself. Controls on all
    // levels are recalled again before values on any level, since controls send to values.
    if (byParent) return changed;
    CountScope replay(mEnsemble->mReplayDepth);
    for (const bool values : {false, true}) SettleRecall({GetCurrentBankNumber(), slot}, values, &changed, ctx);
    return changed;
}

// Once everything inside has been recalled too.
void TInstr::SettleRecall(SnapPlace place, bool values, bool* changed, EventContext ctx) {
    RecallAgain(*this, &ISnapArray::Participation::recall, place, values, changed, ctx);
    mSnapshotModified = mBackupTaken = 0;
    mModule->RefreshPanelViews(kRefreshSelection);
    SettleChildren(place, values, changed, ctx);
}

void TInstr::SettleChildren(SnapPlace place, bool values, bool* changed, EventContext ctx) {
    // The place is the parent's; each child looks up its own for it and passes that one on to its
    // children. A child without one is skipped with all inside it.
    for (TInstr* child : mChildInstruments)
        if (const SnapPlace own = child->GetPlaceFor(place.bank, place.slot); own && child->mRecallByParent)
            child->SettleRecall(own, values, changed, ctx);
}

// Takes the backup; false for an empty slot.
bool TInstr::SelectForRecall(int32_t slot) {
    mSelectedBank = GetCurrentBankNumber();
    mSelectedSnapshot = slot;
    if (!mCurrentBank->mUsed[slot]) return false;
    mSnapshotName = mCurrentBank->mNames[slot];
    TakeBackup();  // once, until all is recalled: controls that move others would take it anew
    return true;
}

void TInstr::RecallSettings(int32_t slot, EventContext ctx) {
    const InstrSnapBank& bank = *mCurrentBank;
    SetUnisonVoices(bank.mUnisonVoices[slot], ctx);
    SetMinUnisonVoices(bank.mMinUnisonVoices[slot], ctx);
    SetUnisonSpread(bank.mUnisonSpread[slot], ctx);
    SetTranspose(bank.mNoteShift[slot], ctx);
    SetTuning(bank.mTune[slot], false, ctx);
    if (mEnsemble->mTempoBySnapshot) RecallTempo(slot, ctx);
}

void TInstr::RecallTempo(int32_t slot, EventContext ctx) {
    // A bank may have no tempos at all; that gives -1, which the next line refuses along with 0
    // and NaN.
    const float tempo = mCurrentBank->mTempo ? (*mCurrentBank->mTempo)[slot] : -1;
    if (!(tempo > 0)) return;
    if (tempo != mEnsemble->mAudioEngine->mTempo) mEnsemble->MarkChanged();
    mEnsemble->mAudioEngine->SetTempo(tempo, ctx);
    mEnsemble->mApp->UpdateToolbar();
}

void TInstr::FinishRecall(int32_t slot, bool* changed, EventContext ctx) {
    // The slot number itself goes out as the program. Children that are recalled come through here
    // too, each with its own port and channel.
    if (mMidiOutActive && mPanelToMidi && !mEnsemble->mPortProgramChanges)
        mEnsemble->SendMidiProgramChange(GetMidiOutPort(), mSendChannel, slot);
    mEnsemble->mApp->NotifyHostProgramChanged();
    RecallChildSnapshots(GetCurrentBankNumber(), slot, changed, ctx);
}

void TInstr::RecallChildSnapshots(int32_t bank, int32_t slot, bool* changed, EventContext ctx) {
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) {
        TInstr* child = mChildInstruments[i];
        const SnapPlace own = child->GetPlaceFor(bank, slot);
        if (!own) continue;
        // RecallSnapshotValues reads from mCurrentBank, so the child's bank has to be selected
        // first. This makes no command of its own in the history.
        child->SelectSnapBank(child->mBanks[own.bank], false, ctx);
        *changed |= child->RecallSnapshotValues(own.slot, true, ctx);
    }
}

// What only switches jumps to the snapshot, and so do the instruments inside. What glides sets out for it.
bool TInstr::MorphToSnapshot(int32_t slot, bool byParent, EventContext ctx) {
    const EngineHold hold(*mEnsemble, ctx);
    if (!IsUserSlot(slot) || (byParent && !mRecallByParent) || !SelectForRecall(slot)) return false;
    // The snapshot goes to the end away from the morph: with a target of 0 it becomes B and the
    // morph sets out for 1; with 0.7 it becomes A and the morph heads for 0.
    const bool toB = mMorphTarget <= 0.5f;
    (toB ? mSnapshotB : mSnapshotA) = SnapPlace{GetCurrentBankNumber(), slot}.GetCode();
    // Already set here, so RecallSide finds no change of side; the window's side part is marked
    // further down.
    mRecallSide = toB ? kAtB : kAtA;
    bool changed = RecallSide(!toB, ctx);
    MoveMorph(toB ? 1.0f : 0.0f, false, ctx);
    SetChildMorphSources(!toB, GetCurrentBankNumber(), slot, false, &changed, ctx);
    // Only the children's positions jump here; their values come with FinishRecall.
    SetChildMorphs(toB ? 1.0f : 0.0f, true, ctx);
    {
        CountScope replay(mEnsemble->mReplayDepth);
        mSnapshotModules->AnnounceRecall(slot, ctx);
    }
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSourcesPart | kSidePart | kSnapshotListPart);
    mModule->RefreshPanelViews(kRefreshSelection);
    RecallSettings(slot, ctx);
    FinishRecall(slot, &changed, ctx);
    CountScope replay(mEnsemble->mReplayDepth);
    // While the morph still glides, recalling this instrument again would put the end values in at
    // once, so just the children are settled.
    const auto settle = mMorphPosition == mMorphTarget ? &TInstr::SettleRecall : &TInstr::SettleChildren;
    for (const bool values : {false, true}) (this->*settle)({GetCurrentBankNumber(), slot}, values, &changed, ctx);
    return changed;
}

// ---- The two sources of the morph

bool TInstr::SetSnapshotA(int32_t bank, int32_t slot, bool recall, EventContext ctx) {
    return SetMorphSource(true, bank, slot, recall, ctx);
}
bool TInstr::SetSnapshotB(int32_t bank, int32_t slot, bool recall, EventContext ctx) {
    return SetMorphSource(false, bank, slot, recall, ctx);
}

bool TInstr::SetMorphSource(bool isA, int32_t bank, int32_t slot, bool recall, EventContext ctx) {
    const SoundStep step(*this, isA ? "Select A" : "Select B", ctx, recall ? SoundStep::kRecall : SoundStep::kNoStep);
    const EngineHold hold(*mEnsemble, ctx);
    // A place that holds nothing becomes -1, no source. The bank is not looked at when the slot is
    // already out of range.
    if (!IsUserSlot(slot) || !mBanks[bank] || !mBanks[bank]->mUsed[slot]) slot = -1;
    const int32_t source = SnapPlace{bank, slot}.GetCode();
    if (std::exchange(isA ? mSnapshotA : mSnapshotB, source) != source) mEnsemble->MarkChanged();
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSourcesPart);
    bool changed = false;
    if (recall) {
        // StepMorph applies the new source at the present position. What switches instead of
        // gliding is recalled only if this source's side is the one in use.
        StepMorph(false, ctx);
        if (mRecallSide == (isA ? kAtA : kAtB)) changed = RecallSnapshotAB(false, isA, ctx);
    }
    SetChildMorphSources(isA, bank, slot, recall, &changed, ctx);
    mSnapshotModules->AnnounceMorphSource(slot, isA, ctx);
    return changed;
}

void TInstr::SetChildMorphSources(bool isA, int32_t bank, int32_t slot, bool recall, bool* changed, EventContext ctx) {
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) {
        TInstr* child = mChildInstruments[i];
        if (!child->mStoreByParent && !child->mRecallByParent) continue;
        SnapPlace own = child->GetPlaceFor(bank, slot);
        // A parent place the child has no assignment for makes its selected snapshot the source,
        // without a recall; if none is selected either, its source stays as it is. With slot -1,
        // no source, the child's source is cleared as well.
        const bool stays = slot >= 0 && !own;  // it has no sound of its own there
        if (stays) own = child->GetSelectedPlace();
        if (stays && !own) continue;
        *changed |=
            child->SetMorphSource(isA, own ? own.bank : child->GetCurrentBankNumber(), own.slot, recall && !stays, ctx);
    }
}

bool TInstr::RecallSnapshotAB(bool byParent, bool useA, EventContext ctx) {
    const SoundStep step(*this, "Recall Morph Source", ctx, SoundStep::kRecall);
    const EngineHold hold(*mEnsemble, ctx);
    if (mEnsemble->mReplayDepth > 0 || mSnapshotDepth > 0 || (byParent && !mRecallByParent)) return false;
    CountScope depth(mSnapshotDepth);
    bool changed = RecallSide(useA, ctx);
    // RecallSide has closed its replay scope by now; with it open each child would return at once.
    RecallChildrenAB(useA, &changed, ctx);
    return changed;
}

bool TInstr::RecallSide(bool useA, EventContext ctx) {
    CountScope replay(mEnsemble->mReplayDepth);
    const SnapPlace source = DecodePlace(useA ? mSnapshotA : mSnapshotB);
    const int32_t side = useA ? kAtA : kAtB;
    if (std::exchange(mRecallSide, side) != side) {
        mEnsemble->MarkChanged();
        mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSidePart);
    }
    bool changed = false;
    ForEachTakingPart(*this, &ISnapArray::Participation::recallAB, [&](ISnapArray& storage) {
        // Inside the loop, so that no backup is taken if nothing takes part.
        StoreBackupSnapshot();
        if (source)
            storage.Recall(source.bank, source.slot, &changed, ctx);
        else
            storage.RecallDefault(&changed, ctx);
    });
    if (source) RecallAgain(*this, &ISnapArray::Participation::recallAB, source, &changed, ctx);
    mSnapshotModules->AnnounceSwitchPosition(useA, ctx);
    return changed;
}

void TInstr::RecallChildrenAB(bool useA, bool* changed, EventContext ctx) {
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i)
        *changed |= mChildInstruments[i]->RecallSnapshotAB(true, useA, ctx);
}

// ---- Morph

void TInstr::SetMorph(float position, bool onlyPosition, EventContext ctx) {
    const SoundStep step(*this, "Morph", ctx, onlyPosition ? SoundStep::kNoStep : SoundStep::kRecall);
    const EngineHold hold(*mEnsemble, ctx);
    // Written this way the test also refuses NaN.
    if (!(position >= 0 && position <= 1)) return;
    MoveMorph(position, onlyPosition, ctx);
    SetChildMorphs(position, onlyPosition, ctx);
}

void TInstr::MoveMorph(float position, bool onlyPosition, EventContext ctx) {
    if (position != mMorphTarget) mEnsemble->MarkChanged();
    TEnsCom& links = *mEnsemble->mEnsCom;
    // At a control rate of 400 per second, half a second makes 200 steps, and from 0.2 to 1 each
    // step is 0.004. Less than one step, or audio that doesn't run to carry the steps out, makes
    // the morph jump.
    const float steps = static_cast<float>(mEnsemble->mAudioEngine->mControlRate) * mMorphTime;
    const bool glides = !onlyPosition && steps >= 1 && mEnsemble->mApp->IsAudioRunning();
    if (glides) StoreBackupSnapshot();  // the audio thread shall not have to
    if (glides && links.AddMorphInstrument(mModule)) {
        mMorphStep = (position - mMorphPosition) / steps;
        mMorphTarget = position;
    } else {
        // The morph jumps, also when the list took no further instrument; a glide under way ends.
        links.RemoveMorphInstrument(mModule);
        mMorphPosition = mMorphTarget = position;
        if (!onlyPosition) StepMorph(false, ctx);
    }
    // The selection follows the target and not the position, so it changes as the glide sets out.
    // Exactly 0.5 counts as A.
    if (const SnapPlace source = DecodePlace(position > 0.5f ? mSnapshotB : mSnapshotA)) {
        mSelectedBank = source.bank;
        mSelectedSnapshot = source.slot;
    }
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSnapshotListPart | kMorphPart);
    mModule->RefreshPanelViews(kRefreshSelection);
    mSnapshotModules->RefreshSnapshotListValue(ctx);
}

void TInstr::SetChildMorphs(float position, bool onlyPosition, EventContext ctx) {
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) {
        TInstr* child = mChildInstruments[i];
        if (child->mStoreByParent || child->mRecallByParent) child->SetMorph(position, onlyPosition, ctx);
    }
}

void TInstr::StepMorph(bool advance, EventContext ctx) {
    const EngineHold hold(*mEnsemble, ctx);
    if (advance) {
        if (mMorphStep == 0) return;
        const float next = mMorphPosition + mMorphStep;
        // The test depends on the direction, and the last step lands exactly on the target: 0.9
        // plus 0.3 gives 1, not 1.2.
        const bool arrived = mMorphStep > 0 ? next >= mMorphTarget : next <= mMorphTarget;
        mMorphPosition = arrived ? mMorphTarget : next;
        if (arrived) mMorphStep = 0;  // TEnsemble::StepMorphs takes it out of its list
    }
    // The position moves on even when the controls may not be set now; the next step that may set
    // them goes by the newest position.
    if (mEnsemble->mReplayDepth > 0 || mSnapshotDepth > 0) return;
    CountScope depth(mSnapshotDepth);
    const SnapPlace a = DecodePlace(mSnapshotA), b = DecodePlace(mSnapshotB);
    // A missing source is replaced by the defaults at its end; without both, the defaults are
    // recalled whatever the position.
    ForEachTakingPart(*this, &ISnapArray::Participation::morph, [&](ISnapArray& storage) {
        StoreBackupSnapshot();
        if (a && b)
            storage.Morph(a.bank, a.slot, b.bank, b.slot, ctx);
        else if (a)
            storage.MorphTowardDefault(a.bank, a.slot, ctx);
        else if (b)
            storage.MorphFromDefault(b.bank, b.slot, ctx);
        else
            storage.RecallDefault(nullptr, ctx);
    });
    bool changed = false;  // what glides leads no wire elsewhere
    // Only at an end does one snapshot alone say what the values are. Comparing exactly works
    // because an arriving morph is given the target itself, not a sum of steps.
    if (const SnapPlace end = mMorphPosition == 0 ? a : mMorphPosition == 1 ? b : SnapPlace())
        RecallAgain(*this, &ISnapArray::Participation::morph, end, &changed, ctx);
    mSnapshotModules->AnnounceMorphPosition(ctx);
}

bool TInstr::SetMorphTime(float seconds, EventContext ctx) {
    if (seconds == mMorphTime) return false;
    // A glide under way keeps its mMorphStep; the new time counts from the next MoveMorph on.
    mMorphTime = seconds;
    mEnsemble->MarkChanged();
    mEnsemble->mApp->MarkSnapshotWindowDirty(this, kMorphTimePart);
    mSnapshotModules->AnnounceMorphTime(ctx);
    return true;
}

// ---- By chance

bool TInstr::Randomize(bool byParent, EventContext ctx) {
    // Children run through this function too and open steps of their own, but the one the user
    // opened first already holds the sounds of those that follow.
    const SoundStep step(*this, "Randomize", ctx, SoundStep::kNewSound);
    const EngineHold hold(*mEnsemble, ctx);
    if (byParent && !mRecallByParent) return false;
    bool changed = false;
    ForEachTakingPart(*this, &ISnapArray::Participation::randomize, [&](ISnapArray& storage) {
        StoreBackupSnapshot();
        storage.Randomize(&changed, ctx);
    });
    mSnapshotModules->AnnounceRandomize(ctx);
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) changed |= mChildInstruments[i]->Randomize(true, ctx);
    return changed;
}

bool TInstr::RandomizeAB(bool byParent, EventContext ctx) {
    const SoundStep step(*this, "Random Merge", ctx, SoundStep::kNewSound);
    const EngineHold hold(*mEnsemble, ctx);
    if (byParent && !mRecallByParent) return false;
    const SnapPlace a = DecodePlace(mSnapshotA), b = DecodePlace(mSnapshotB), only = a ? a : b;
    bool changed = false;
    ForEachTakingPart(*this, &ISnapArray::Participation::randomizeAB, [&](ISnapArray& storage) {
        StoreBackupSnapshot();
        if (a && b)
            storage.RandomizeBetween(a.bank, a.slot, b.bank, b.slot, &changed, ctx);
        else if (only)
            storage.RandomizeTowardDefault(only.bank, only.slot, &changed, ctx);
        else
            storage.RecallDefault(&changed, ctx);
    });
    mSnapshotModules->AnnounceRandomMerge(ctx);
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) changed |= mChildInstruments[i]->RandomizeAB(true, ctx);
    return changed;
}

void TInstr::SetRandomAmount(int32_t percent, bool byParent, EventContext ctx) {
    const EngineHold hold(*mEnsemble, ctx);
    if (byParent && !mRecallByParent) return;
    // Out of range is brought to the nearest end: 250 becomes 100 and is kept as 1. Children are
    // told even when this amount stays the same, since theirs may differ.
    percent = std::clamp(percent, 0, 100);
    const float amount = static_cast<float>(percent) / 100;
    if (amount != mRandomAmount) {
        mRandomAmount = amount;
        mEnsemble->MarkChanged();
        mEnsemble->mApp->MarkSnapshotWindowDirty(this, kRandomAmountPart);
    }
    mSnapshotModules->AnnounceRandomAmount(percent, ctx);
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) mChildInstruments[i]->SetRandomAmount(percent, true, ctx);
}

// ---- Defaults

bool TInstr::RecallDefaults(bool byParent) {
    const SoundStep step(*this, "Recall Defaults", kGuiContext, SoundStep::kNewSound);
    const EngineHold hold(*mEnsemble);
    if (mSnapshotDepth > 0 || (byParent && !mRecallByParent)) return false;
    CountScope depth(mSnapshotDepth);
    TakeBackup();
    bool changed = false;
    {
        CountScope replay(mEnsemble->mReplayDepth);
        ForEachTakingPart(*this, &ISnapArray::Participation::recallDefault,
                          [&](ISnapArray& storage) { storage.RecallDefault(&changed, kGuiContext); });
        mEnsemble->mApp->MarkSnapshotWindowDirty(this, kSnapshotListPart);
        mModule->RefreshPanelViews(kRefreshSelection);
        mBackupTaken = 0;
        // These three have fixed defaults; the numbers of unison voices stay as they are.
        SetUnisonSpread(0.05f, kGuiContext);
        SetTranspose(0, kGuiContext);
        SetTuning(0, false, kGuiContext);
    }
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) changed |= mChildInstruments[i]->RecallDefaults(true);
    return changed;
}

// Goes through every child, whether it follows its parent or not, and opens no SoundStep.
void TInstr::SetDefaultsFromCurrent() {
    mEnsemble->MarkChanged();
    const EngineHold hold(*mEnsemble);
    for (int32_t i = 0; i < mSnapModules->Count(); ++i) (*mSnapModules)[i]->TakeValuesAsDefault();
    for (int32_t i = 0; i < mChildInstruments.Count(); ++i) mChildInstruments[i]->SetDefaultsFromCurrent();
}

// ---- Compare

bool TInstr::SetCompare(bool on) {
    const EngineHold hold(*mEnsemble);
    // The edited sound has to be stored before the backup is recalled over it. Switching Compare
    // off brings it back from the same slot.
    if (on) StoreSnapshotAt(kCompareSlot);
    mCompareOn = 0;
    // Held at 1 while the slot is recalled, so that moving controls don't take a new backup over
    // the old one.
    const ChangeScope taken(mBackupTaken, 1);
    const bool changed = RecallReservedSlot(on ? kBackupSlot : kCompareSlot);
    mCompareOn = on;
    if (const SnapPlace selected = GetSelectedPlace())
        mSnapshotModified = DiffersFromSnapshot(selected.bank, selected.slot);
    mModule->RefreshPanelViews(kRefreshSelection);
    return changed;
}

bool TInstr::RecallReservedSlot(int32_t slot) {
    const EngineHold hold(*mEnsemble);
    // SelectSnapBank carries the reserved slots along, so they are looked up in the current bank.
    // Children are not recalled from here.
    if (!mCurrentBank->mUsed[slot]) return false;
    CountScope replay(mEnsemble->mReplayDepth);
    bool changed = false;
    ForEachTakingPart(*this, &ISnapArray::Participation::recallBackup,
                      [&](ISnapArray& storage) { storage.RecallFromCurrentArray(slot, &changed, kGuiContext); });
    RecallAgain(*this, &ISnapArray::Participation::recallBackup, {GetCurrentBankNumber(), slot}, &changed, kGuiContext);
    SetUnisonVoices(mCurrentBank->mUnisonVoices[slot], kGuiContext);
    SetMinUnisonVoices(mCurrentBank->mMinUnisonVoices[slot], kGuiContext);
    mUnisonSpread = mCurrentBank->mUnisonSpread[slot];
    RecallTempo(slot, kGuiContext);
    return changed;
}

// False for an empty slot means there is nothing to compare, not that the sound is stored there.
bool TInstr::DiffersFromSnapshot(int32_t bank, int32_t slot) const {
    if (!mBanks[bank] || !mBanks[bank]->mUsed[slot]) return false;
    bool differs = false;
    ForEachTakingPart(*this, &ISnapArray::Participation::compare,
                      [&](const ISnapArray& storage) { differs = differs || storage.DiffersFromCurrent(bank, slot); });
    return differs;
}

// Whether recalling it would bring another sound, here or further inside.
bool TInstr::DiffersInside(SnapPlace place) const {
    if (DiffersFromSnapshot(place.bank, place.slot)) return true;
    return std::any_of(mChildInstruments.begin(), mChildInstruments.end(), [place](const TInstr* child) {
        const SnapPlace own = child->GetPlaceFor(place.bank, place.slot);
        // A child stored with its parent is judged by its values, and one without a place counts
        // as different. A child that is only recalled is judged by which snapshot it has selected,
        // so edits to it do not count.
        if (child->mStoreByParent) return !own || child->DiffersInside(own);
        return child->mRecallByParent && own != child->GetSelectedPlace();
    });
}
