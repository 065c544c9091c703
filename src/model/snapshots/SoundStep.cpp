#include "model/snapshots/SoundStep.h"

#include <utility>
#include <vector>

#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/ForEachStorage.h"
#include "model/snapshots/InstrSnapCommands.h"
#include "tools/Scopes.h"

// Holds the sound of an instrument, and of those inside, as it is on its other side.
class SoundCommand : public InstrSnapCommand {
public:
    SoundCommand(TInstr& instrument, const char* name)
        : InstrSnapCommand(&instrument, name), mSounds(Collect(instrument)) {}
    void Do() override;
    void Undo() override { Do(); }

    // Whether nothing else has happened since the step's end.
    bool CanGoOn(const TInstr& instrument, const char* name) const {
        return mInstrument == &instrument && GetName() == name && mMarks == instrument.mEnsemble->mNumMarks;
    }
    void NoteEnd() { mMarks = mInstrument->mEnsemble->mNumMarks; }
    bool HasChanged() const { return Collect(*mInstrument) != mSounds; }

private:
    struct Sound {
        TInstr* instrument;
        SnapsAtHand atHand;
        SnapSlotRecord settings;
        std::vector<std::pair<TSrcVar*, SnapValues>> values;
        bool operator==(const Sound&) const = default;
    };
    static std::vector<Sound> Collect(TInstr& instrument);

    std::vector<Sound> mSounds;
    uint32_t mMarks = 0;
};

std::vector<SoundCommand::Sound> SoundCommand::Collect(TInstr& instrument) {
    std::vector<Sound> sounds = {
        {&instrument, SnapsAtHand::Of(instrument), SnapSlotRecord::OfCurrentSettings(instrument, {}), {}}};
    ForEachStorage(instrument, [&](const ISnapArray& storage) {
        sounds.front().values.emplace_back(storage.owner, storage.CopyCurrent());
    });
    for (TInstr* child : instrument.mChildInstruments) std::ranges::move(Collect(*child), std::back_inserter(sounds));
    return sounds;
}

// As with a recall, controls may move each other: what differs then is set again.
void SoundCommand::Do() {
    const std::vector<Sound> sounds = std::exchange(mSounds, Collect(*mInstrument));
    const CountScope replay(mInstrument->mEnsemble->mReplayDepth);
    bool changed = false;
    for (int32_t round = 0; round < 2; ++round)
        for (const Sound& sound : sounds)
            for (const auto& [parameter, values] : sound.values)
                if (ISnapArray& storage = *parameter->snapStorage; storage.CopyCurrent() != values)
                    storage.PutCurrent(values, &changed, kGuiContext);
    for (const Sound& sound : sounds) {
        sound.settings.SetIn(*sound.instrument);
        sound.atHand.PutInto(*sound.instrument);
    }
    if (changed) mInstrument->mEnsemble->RequestModuleUpdate();
    NotifyAll();
}

static bool IsMarked(const TInstr& instrument) {
    return instrument.mSnapshotModified ||
           std::ranges::any_of(instrument.mChildInstruments, [](const TInstr* child) { return IsMarked(*child); });
}

SoundStep::SoundStep(TInstr& instrument, const char* name, EventContext ctx, Kind kind)
    : mEnsemble(*instrument.mEnsemble), mContext(ctx) {
    if (ctx != kGuiContext || mEnsemble.mSoundSteps++ || mEnsemble.mLoadState == TEnsemble::kLoading) return;
    const CommandManager& history = *mEnsemble.mCommandManager;
    if (history.IsInStep() || (kind != kNewSound && !IsMarked(instrument))) return;
    if (kind == kMorph && history.CanUndo()) mCommand = dynamic_cast<SoundCommand*>(history.mUndoList.back());
    mIsNew = !mCommand || !mCommand->CanGoOn(instrument, name);
    if (mIsNew) mCommand = new SoundCommand(instrument, name);
}

SoundStep::~SoundStep() {
    if (mContext == kGuiContext) --mEnsemble.mSoundSteps;
    if (!mCommand) return;
    mCommand->NoteEnd();
    if (!mIsNew) return;
    if (mCommand->HasChanged())
        mEnsemble.mCommandManager->Register(mCommand);
    else
        delete mCommand;
}
