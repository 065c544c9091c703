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

// Of an instrument: all but its controls, with the two sides of Compare.
struct SoundSettings {
    explicit SoundSettings(const TInstr& instrument);
    void PutInto(TInstr& instrument) const;
    bool operator==(const SoundSettings&) const = default;

    int32_t bank, backupTaken, compareOn;
    SnapsAtHand atHand;
    SnapSlotRecord present, backup, compared;
};

SoundSettings::SoundSettings(const TInstr& instrument)
    : bank(instrument.GetCurrentBankNumber()),
      backupTaken(instrument.mBackupTaken),
      compareOn(instrument.mCompareOn),
      atHand(SnapsAtHand::Of(instrument)),
      present(SnapSlotRecord::OfCurrentSettings(instrument, {})),
      backup(SnapSlotRecord::Of(*instrument.mCurrentBank, kBackupSlot)),
      compared(SnapSlotRecord::Of(*instrument.mCurrentBank, kCompareSlot)) {}

void SoundSettings::PutInto(TInstr& instrument) const {
    if (InstrSnapBank* const shown = instrument.mBanks[bank]) instrument.SelectSnapBank(shown, false, kGuiContext);
    present.SetIn(instrument);
    backup.PutInto(*instrument.mCurrentBank, kBackupSlot);
    compared.PutInto(*instrument.mCurrentBank, kCompareSlot);
    instrument.mBackupTaken = backupTaken;
    instrument.mCompareOn = compareOn;
    instrument.MoveMorph(atHand.morph, true, kGuiContext);  // also ends one that glides
    atHand.PutInto(instrument);
}

// Of a control.
struct SoundValues {
    explicit SoundValues(const ISnapArray& storage)
        : parameter(storage.owner),
          present(storage.CopyCurrent()),
          backup(storage.CopyStored(storage.GetCurrentArray(), kBackupSlot)),
          compared(storage.CopyStored(storage.GetCurrentArray(), kCompareSlot)) {}
    ISnapArray& Storage() const { return *parameter->snapStorage; }
    bool HaveChanged() const { return Storage().CopyCurrent() != present; }

    TSrcVar* parameter;
    SnapValues present, backup, compared;
    bool isStored = false;  // recalling the selected snapshot brings it back
};

bool IsStored(const ISnapArray& storage) {
    if (!storage.flags.compare) return true;  // snapshots leave it alone
    const TInstr& instrument = *storage.owner->module->mpInstr;
    const int32_t bank = instrument.mSelectedBank, slot = instrument.mSelectedSnapshot;
    return storage.GetStored(bank, slot) && !storage.DiffersFromCurrent(bank, slot);
}

bool FollowsParent(const TInstr* instrument) { return instrument->mStoreByParent || instrument->mRecallByParent; }

bool IsStored(const TInstr& instrument) {
    bool isStored = !instrument.mCompareOn;
    ForEachStorage(instrument, [&](const ISnapArray& storage) { isStored = isStored && IsStored(storage); });
    return isStored && std::ranges::all_of(instrument.mChildInstruments, [](const TInstr* child) {
               return !FollowsParent(child) || IsStored(*child);
           });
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
    struct Sound {
        TInstr* instrument;
        SoundSettings settings;
        std::vector<SoundValues> values;
    };
    void Collect(TInstr& instrument);

    std::vector<Sound> mSounds;
};

void SoundCommand::Collect(TInstr& instrument) {
    Sound& sound = mSounds.emplace_back(Sound{&instrument, SoundSettings(instrument), {}});
    ForEachStorage(instrument, [&sound](const ISnapArray& storage) {
        sound.values.emplace_back(storage).isStored = IsStored(storage);
    });
    for (TInstr* child : instrument.mChildInstruments)
        if (FollowsParent(child)) Collect(*child);
}

// What has stayed is left out, so that Undo leaves it where it is turned later.
bool SoundCommand::HasReplaced(bool alsoStored) {
    bool hasReplaced = false;
    std::erase_if(mSounds, [&](Sound& sound) {
        const TInstr& instrument = *sound.instrument;
        const bool glides = instrument.mMorphPosition != instrument.mMorphTarget;
        const SoundSettings settings(instrument);
        bool hasChanged = glides || settings != sound.settings;
        hasReplaced |= (alsoStored && settings.present != sound.settings.present) ||
                       (sound.settings.compareOn && !settings.compareOn);
        std::erase_if(sound.values, [&](const SoundValues& values) {
            const bool areNew = values.HaveChanged();
            hasChanged |= areNew;
            hasReplaced |= (areNew || glides) && (alsoStored || !values.isStored);
            return !areNew && values.parameter->snapIsolate;
        });
        return !hasChanged;
    });
    return hasReplaced;
}

// As with a recall, controls may move each other: what differs then is set again.
void SoundCommand::Do() {
    const std::vector<Sound> sounds = mSounds;
    for (Sound& sound : mSounds) {
        sound.settings = SoundSettings(*sound.instrument);
        for (SoundValues& values : sound.values) values = SoundValues(values.Storage());
    }
    const CountScope replay(mInstrument->mEnsemble->mReplayDepth);
    bool changed = false;
    for (int32_t round = 0; round < 2; ++round)
        for (const Sound& sound : sounds)
            for (const SoundValues& values : sound.values)
                if (values.HaveChanged()) values.Storage().PutCurrent(values.present, &changed, kGuiContext);
    for (const Sound& sound : sounds) {
        sound.settings.PutInto(*sound.instrument);
        for (SoundValues values : sound.values) {
            ISnapArray& storage = values.Storage();
            if (!storage.HasCurrentArray()) continue;
            storage.SwapStored(storage.GetCurrentArray(), kBackupSlot, values.backup);
            storage.SwapStored(storage.GetCurrentArray(), kCompareSlot, values.compared);
        }
    }
    if (changed) mInstrument->mEnsemble->RequestModuleUpdate();
    NotifyAll();
}

SoundStep::SoundStep(TInstr& instrument, const char* name, EventContext ctx, Kind kind)
    : mEnsemble(*instrument.mEnsemble), mKind(kind), mIsUsers(ctx == kGuiContext && !EventCascade::IsRunning()) {
    if (!mIsUsers || mEnsemble.mSoundSteps++ || kind == kNoStep) return;
    const CommandManager& history = *mEnsemble.mCommandManager;
    if (history.IsRunning() || mEnsemble.mLoadState == TEnsemble::kLoading) return;
    {
        const EngineHold hold(mEnsemble);
        if (kind == kRecall && IsStored(instrument)) return;
        mCommand = std::make_unique<SoundCommand>(instrument, name);
    }
    mPlacesBefore = history.NotePlaces();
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
