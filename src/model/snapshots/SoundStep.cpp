/*
 * Turns the replacement of an instrument's sound into one step of the undo history. A SoundStep
 * lives around the change: its constructor copies the old sound into a SoundCommand, the caller
 * then changes the instrument, and its destructor registers the command if something worth keeping
 * was replaced. Undo and redo are the same swap, since Do writes the present sound into the
 * command before it puts the held one back. mSoundSteps on the ensemble counts the user's open
 * steps, so that only the outermost can hold a command.
 */
#include "model/snapshots/SoundStep.h"

#include <algorithm>
#include <vector>

#include "engine/EngineHold.h"
#include "engine/OutputConnectionList.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/DocumentPlaces.h"
#include "model/snapshots/ForEachStorage.h"
#include "model/snapshots/InstrSnapCommands.h"
#include "tools/Scopes.h"

namespace {

// Of an instrument: all but its controls.
struct SoundSettings {
    explicit SoundSettings(const TInstr& instrument)
        : bank(instrument.GetCurrentBankNumber()),
          atHand(SnapsAtHand::Of(instrument)),
          present(SnapSlotRecord::OfCurrentSettings(instrument, {})),
          compared(ComparedSounds::Of(instrument)),
          glidesTo(atHand.morph) {
        // glidesTo has just been initialised from the morph value in atHand, which is why atHand
        // is declared before it. From here on atHand.morph is where the morph stands, and the two
        // differ while it glides.
        atHand.morph = instrument.mMorphPosition;
    }
    void PutInto(TInstr& instrument) const;
    void GoOn(TInstr& instrument) const;  // with a morph that was gliding
    bool operator==(const SoundSettings&) const = default;

    int32_t bank;
    SnapsAtHand atHand;
    SnapSlotRecord present;
    ComparedSounds compared;
    float glidesTo;
};

// The bank comes first, and stays as it is if the held one no longer exists. MoveMorph rewrites
// the selected snapshot from the morph's sources, so atHand has to come after it.
void SoundSettings::PutInto(TInstr& instrument) const {
    if (InstrSnapBank* const shown = instrument.mBanks[bank]) instrument.SelectSnapBank(shown, false, kGuiContext);
    present.SetIn(instrument);
    compared.PutInto(instrument);
    instrument.MoveMorph(atHand.morph, true, kGuiContext);  // also ends one that glides
    atHand.PutInto(instrument);
}

// Starts the glide anew from the held position, so the rest of the way takes the full mMorphTime
// again.
void SoundSettings::GoOn(TInstr& instrument) const {
    if (glidesTo != atHand.morph) instrument.MoveMorph(glidesTo, false, kGuiContext);
}

// Whether the user works on it, with another one on the other side of Compare.
bool IsInWork(const TInstr& instrument) { return instrument.mBackupTaken || instrument.mCompareOn; }

// Whether recalling the selected snapshot brings it back.
bool IsStored(const TInstr& instrument) {
    const int32_t bank = instrument.mSelectedBank, slot = instrument.mSelectedSnapshot;
    return !IsInWork(instrument) && instrument.mBanks[bank] && instrument.mBanks[bank]->mUsed[slot] &&
           !instrument.DiffersFromSnapshot(bank, slot);
}

}  // namespace

// Holds the sound of an instrument, and of those that follow its snapshots, as it is on its other side.
class SoundCommand : public InstrSnapCommand {
public:
    SoundCommand(TInstr& instrument, const char* name) : InstrSnapCommand(&instrument, name) { Collect(instrument); }
    void Do() override;
    void Undo() override { Do(); }
    bool HasReplaced(bool alsoStored);

private:
    struct Value {
        TSrcVar* parameter;
        SnapValues values;
        std::vector<float> said;
        ISnapArray& Storage() const { return *parameter->snapStorage; }
        bool HasChanged() const { return Storage().CopyCurrent() != values; }
    };
    struct Sound {
        TInstr* instrument;
        bool wasInWork, isStored;
        SoundSettings settings;
        std::vector<Value> values;
    };
    void Collect(TInstr& instrument);

    std::vector<Sound> mSounds;
};

void SoundCommand::Collect(TInstr& instrument) {
    Sound& sound = mSounds.emplace_back(
        Sound{&instrument, IsInWork(instrument), IsStored(instrument), SoundSettings(instrument), {}});
    ForEachStorage(instrument, [&sound](const ISnapArray& storage) {
        sound.values.push_back({storage.owner, storage.CopyCurrent(), storage.CopySaid()});
    });
    // The recursion can make mSounds grow and move its elements, so the reference sound must not
    // be used from here on.
    for (TInstr* child : instrument.mChildInstruments)
        if (child->mStoreByParent || child->mRecallByParent) Collect(*child);
}

// What has stayed is left out, so that Undo leaves it where it is turned later.
bool SoundCommand::HasReplaced(bool alsoStored) {
    bool hasReplaced = false;
    std::erase_if(mSounds, [&](Sound& sound) {
        const TInstr& instrument = *sound.instrument;
        const SoundSettings settings(instrument);
        // A gliding morph counts as new although its controls may not have moved yet. The other
        // side of Compare counts only if it was in use before.
        bool isNew = settings.present != sound.settings.present ||
                     instrument.mMorphPosition != instrument.mMorphTarget ||
                     (sound.wasInWork && settings.compared != sound.settings.compared);
        std::erase_if(sound.values, [&](const Value& value) {
            const bool hasChanged = value.HasChanged();
            isNew |= hasChanged;
            return !hasChanged && value.parameter->snapIsolate;
        });
        // With kRecall alsoStored is false: leaving a sound that a snapshot still holds makes no
        // step, since it can be recalled from there.
        hasReplaced |= isNew && (alsoStored || !sound.isStored);
        return !isNew && settings == sound.settings;
    });
    return hasReplaced;
}

// As with a recall, controls may move each other: what differs then is set again.
void SoundCommand::Do() {
    const std::vector<Sound> sounds = mSounds;
    for (Sound& sound : mSounds) {
        sound.settings = SoundSettings(*sound.instrument);
        for (Value& value : sound.values) {
            value.values = value.Storage().CopyCurrent();
            value.said = value.Storage().CopySaid();
        }
    }
    bool changed = false;
    {
        // While mReplayDepth is above 0, StepMorph and RecallSnapshotAB set no controls, so a
        // control that is set here can't drive others through them.
        const CountScope replay(mInstrument->mEnsemble->mReplayDepth);
        for (int32_t round = 0; round < 2; ++round)
            for (const Sound& sound : sounds)
                for (const Value& value : sound.values) {
                    if (value.HasChanged()) value.Storage().PutCurrent(value.values, &changed, kGuiContext);
                    value.Storage().SayAgain(value.said, kGuiContext);
                }
        for (const Sound& sound : sounds) sound.settings.PutInto(*sound.instrument);
    }
    // Outside the replay scope, because a morph that cannot glide is applied at once through
    // StepMorph, which would set nothing inside it.
    for (const Sound& sound : sounds) sound.settings.GoOn(*sound.instrument);
    if (changed) mInstrument->mEnsemble->RequestModuleUpdate();
    NotifyAll();
}

SoundStep::SoundStep(TInstr& instrument, const char* name, EventContext ctx, Kind kind)
    : mEnsemble(*instrument.mEnsemble), mKind(kind), mIsUsers(ctx == kGuiContext && !EventCascade::IsRunning()) {
    // The order of the tests matters: each of the user's steps is counted, also a kNoStep, and the
    // destructor counts down on mIsUsers alone. RecallSnapshot for example raises the count to 1,
    // so the SetMorphSource inside it finds 1 and holds no command.
    if (!mIsUsers || mEnsemble.mSoundSteps++ || kind == kNoStep) return;
    const CommandManager& history = *mEnsemble.mCommandManager;
    if (history.IsRunning() || mEnsemble.mLoadState == TEnsemble::kLoading) return;
    mPlacesBefore = history.NotePlaces();
    const EngineHold hold(mEnsemble);
    mCommand = std::make_unique<SoundCommand>(instrument, name);
}

SoundStep::~SoundStep() {
    if (mIsUsers) --mEnsemble.mSoundSteps;
    if (!mCommand) return;
    {
        const EngineHold hold(mEnsemble);
        if (!mCommand->HasReplaced(mKind == kNewSound)) return;
    }
    mEnsemble.mCommandManager->Register(mCommand.release(), mPlacesBefore);
}
