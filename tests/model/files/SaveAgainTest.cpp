/*
 * Saves documents, opens them again and compares the result with what was there before, both for
 * ordinary edits and for damaged or hostile contents. Most tests build modules in a HeardDocument,
 * take the bytes from Save, give them to Open and look the modules up again by index. Others write
 * real files while a test host, standing in for the application, changes values in the middle of
 * the save. The last one loads tables while an audio thread reads them.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "gp/FileKind.h"
#include "gp/Settings.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/AudioThread.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/RandomEditor.h"

namespace {

struct SavingAgain : testing::Test {
    // The members are built before this body runs and destroyed after the destructor's body, so
    // the file kinds go while folder and document still exist.
    SavingAgain() { RegisterStandardFileKinds(); }
    ~SavingAgain() override { UnregisterFileKinds(); }

    // Makes a mono sound of 100 frames that all have the same value, so a single sample or table
    // cell tells which file it came from.
    ZA::GP::FileName Sound(const std::string& name, float value) const {
        TAudioBuf samples(true, false, 32, 1, 44100, 100, 0);
        for (int i = 0; i < samples.length; ++i) samples.SetSample(i, value, 0);
        ZA::GP::FileName file(folder.Path(name));
        file.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
        TAudioFile::Save(file, samples, {.loopEnd = samples.length});
        return file;
    }
    // A new document already has a child at 0, so the modules that a test adds to the root count
    // from 1. After Open, modules are looked up here again instead of through pointers from before
    // it.
    TSModul* Child(int32_t index) { return doc.Root()->mppChild[index]; }

    TestFolder folder;
    MessageBoxes boxes;
    HeardDocument doc;
};
using TableThreads = SavingAgain;

}  // namespace

TEST_F(SavingAgain, KeepsWhateverWasEditedInBetween) {
    // The seed makes a failing run repeatable. Each round goes on editing the document that the
    // last one opened, so a small loss can also show up later, after 200, 400 or 600 edits.
    for (uint32_t seed = 1; seed <= 4; ++seed) {
        HeardDocument edited;
        RandomEditor editor(edited, seed);
        for (int round = 0; round < 3; ++round) {
            for (int i = 0; i < 200; ++i) editor.Edit();
            const std::string before = edited.Describe();
            edited.Open(edited.Save());
            ASSERT_EQ(edited.Describe(), before) << "seed " << seed << ", round " << round;
        }
    }
}

TEST_F(SavingAgain, KeepsStoredSamplesAndEditedCells) {
    const ZA::GP::FileName sample = Sound("sample.wav", 0.5f), cells = Sound("cells.wav", 0.5f);
    TSModul* sampler = doc.Add(ModuleType::kSampler);
    sampler->mpSampleMap->AddSampleFile(sample);
    sampler->mOptionBits |= TSModul::kStoreSamples;
    // Both tables come from the same file, but only the second stores its cells. They are expected
    // to share one table after opening, so the first has the edited 7 as well.
    for (const bool stores : {false, true}) {
        TSModul* table = doc.Add(ModuleType::kEventTable);
        TRealArray::LoadForModule(cells, table)->Cell(0, 0) = 7;
        table->mpArrayParams->backupData = stores;
    }
    // From here on the samples can only come from the document. The file of the cells stays, but
    // it holds 0.5, so a 7 cannot have been read from it.
    sample.Delete();
    for (int round = 0; round < 2; ++round) {
        // The result of this save is dropped; the next save must still write everything, so saving
        // may not use up what it stores.
        doc.Save();
        doc.Open(doc.Save());
        EXPECT_NEAR(Child(1)->mpSampleMap->GetEntry(0)->sample->buffer->GetSample(5, 0), 0.5f, 1e-3);
        EXPECT_EQ(Child(2)->mpTable, Child(3)->mpTable);
        EXPECT_EQ(Child(2)->mpTable->Cell(0, 0), 7);
    }
    EXPECT_EQ(boxes.LastText(), "");

    Child(2)->mpTable->Cell(0, 0) = 8;
    // A reload without its file has to fail with a message and leave the cells alone: the 8 set
    // just before is still there.
    cells.Delete();
    EXPECT_FALSE(Child(2)->mpTable->Reload(Child(2)));
    EXPECT_THAT(boxes.LastText(), testing::StartsWith("Cannot open"));
    EXPECT_EQ(Child(2)->mpTable->Cell(0, 0), 8);
}

TEST_F(SavingAgain, KeepsAPortsNameWhereItUsuallyHasANumber) {
    doc.Add("Selector")->mppInPort[1]->SetLabel("In");
    doc.Add("Distributor")->mppOutPort[0]->SetLabel("Out");
    doc.Open(doc.Save());
    // The two labels are joined, so the comparison fails if either is lost.
    EXPECT_EQ(Child(1)->mppInPort[1]->mLabel.Text() + Child(2)->mppOutPort[0]->mLabel.Text(), "InOut");
}

TEST_F(SavingAgain, KeepsWhichPanelsSendMidi) {
    TInstr& instrument = *doc.Instrument(1)->mpInstr;
    instrument.mMidiOutActive = 0;
    // Only the instrument is switched on, and the root must stay off after opening. The second
    // save then shows that switching off is kept too.
    instrument.SetPanelToMidiAll(true);
    doc.Open(doc.Save());
    EXPECT_FALSE(doc.Root()->mpInstr->mPanelToMidi);
    EXPECT_TRUE(Child(1)->mpInstr->mPanelToMidi);
    Child(1)->mpInstr->SetPanelToMidiAll(false);
    doc.Open(doc.Save());
    EXPECT_FALSE(Child(1)->mpInstr->mPanelToMidi);
}

TEST_F(SavingAgain, KeepsMonoOfEveryType) {
    // Every type comes twice, first directly in the instrument and then in a macro: i = 6 is type
    // 3 on its own, i = 7 the same type in a macro.
    for (int32_t i = 0; i < 2 * kNumModuleTypes; ++i) {
        const int32_t type = i / 2;
        const bool isInMacro = i % 2;
        const ModuleDescriptor* const descriptor = GetModuleDescriptor(type);
        if (!descriptor || descriptor->mMonoRule != kMonoBySwitch || type == ModuleType::kInstrument ||
            type == ModuleType::kOldQuantize)  // another type takes its place
            continue;
        SCOPED_TRACE(std::string(descriptor->mName) + (isInMacro ? " in a macro" : ""));
        HeardDocument saved;
        TSModul* const instrument = saved.Instrument(4);
        TSModul* const module = saved.Add(type, isInMacro ? saved.Add(ModuleType::kMacro, instrument) : instrument);
        // The terminals have to be there before the inputs are counted below, since a macro's
        // ports come from them.
        if (module->IsMacro())
            for (const int32_t terminal : {ModuleType::kIn, ModuleType::kOut}) saved.Add(terminal, module);
        // The source is added after the module and beside it, so the module stays child 0 of its
        // parent, which the lookup after opening relies on.
        if (module->mNumInPorts) saved.Wire(saved.Add(ModuleType::kSine, module->mpParent), 0, module, 0);
        const std::string before = saved.Save();
        saved.ensemble.mCommandManager->Execute(new SetMonoCmd(module, !module->IsForcedMono()));
        const std::string bytes = saved.Save();
        saved.Undo();
        // Undo and redo are compared as whole saved documents, so a side effect anywhere in the
        // file shows, not only a wrong switch.
        EXPECT_TRUE(saved.Save() == before) << "undo";
        saved.Redo();
        EXPECT_TRUE(saved.Save() == bytes) << "redo";
        doc.Open(bytes);
        EXPECT_TRUE(doc.Save() == bytes);
        // The instrument is Child(1). Its first child is the module itself or the macro around it,
        // which makes the path one step longer in the second case.
        const TSModul* const opened = (isInMacro ? Child(1)->mppChild[0] : Child(1))->mppChild[0];
        EXPECT_EQ(opened->IsForcedMono(), module->IsForcedMono());
        for (int32_t k = 0; k < module->mNumInPorts; ++k)
            EXPECT_EQ(opened->mppInPort[k]->mKind, module->mppInPort[k]->mKind);
    }
}

TEST_F(SavingAgain, LinksBothEndsOfAConnectionOrNeither) {
    TSModul *from = doc.Add(ModuleType::kFader), *to = doc.Add(ModuleType::kFader);
    ConnectParams(from->mpParamX, to->mpParamX, false);
    // The sender of the second fader now names the receiver of the first, but that receiver knows
    // nothing of it. Opening must drop this half and keep the proper connection in the other
    // direction.
    to->mpParamX->sender->AddPeer(from->mpParamX->receiver, false);  // as only a damaged file has it
    const std::string bytes = doc.Save();
    // Only the bytes are meant to have the half connection, so it is taken out of the living
    // modules before they are replaced.
    to->mpParamX->sender->ResetPeers(false);
    doc.Open(bytes);
    // The connection must still join the same two modules after the counters start again, a copy
    // is added and everything is saved once more.
    doc.ensemble.ResetParameterIdCounters();
    doc.Duplicate(Child(1));
    doc.Open(doc.Save());
    EXPECT_THAT(Child(2)->mpParamX->receiver->peers, testing::ElementsAre(Child(1)->mpParamX->sender));
    EXPECT_THAT(Child(2)->mpParamX->sender->peers, testing::IsEmpty());
}

TEST_F(SavingAgain, CopiesOfVoiceSlavesFollowTheirMasters) {
    const std::vector<TSModul*> both{doc.Instrument(2), doc.Instrument(2)}, slave{both[1]};
    both[1]->mpInstr->mVoicesSlave->SetMaster(both[0]->mpInstr, true);
    // The copies are children 3 and 4. The copied slave must follow the copied master, not the
    // original one at 1.
    doc.Root()->DuplicateSelected(&both);
    EXPECT_EQ(Child(4)->mpInstr->mVoicesSlave->mpMaster, Child(3)->mpInstr);

    doc.ensemble.ClearClipboard();
    // This time the slave is copied without its master. In the same document the pasted one still
    // finds it, which shows in the voices: 6, as the master has since been given, instead of the 2
    // it was made with.
    doc.Root()->CopyListToStream(*doc.ensemble.GetClipboardFile(), slave);
    both[0]->mpInstr->SetVoices(6);
    doc.ensemble.PasteFromClipboard(doc.Root(), true);
    EXPECT_EQ(Child(5)->mpInstr->GetVoices(), 6);
    doc.Open(doc.Save());  // another document has the same numbers
    doc.ensemble.PasteFromClipboard(doc.Root(), true);
    EXPECT_EQ(Child(6)->mpInstr->mVoicesSlave->mpMaster, nullptr);
}

TEST_F(SavingAgain, ACopiedControlHasItsSoundsOnlyInItsOwnInstrument) {
    TSModul *instrument = doc.Instrument(1), *other = doc.Instrument(1);
    TSModul* const fader = doc.Add(ModuleType::kFader, instrument);
    // The fader stands at 1 when both instruments store their snapshot, but it belongs only to the
    // first.
    fader->mpParamX->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
    for (TSModul* module : {instrument, other}) module->mpInstr->StoreSnapshot(0, "", true, 0, kGuiContext);
    doc.ensemble.ClearClipboard();
    instrument->CopyListToStream(*doc.ensemble.GetClipboardFile(), {fader});
    // Pastes the fader, which becomes the last child, sets it to 0 and recalls the snapshot. The
    // result is 1 if the snapshot knows the copy, and stays 0 if it doesn't.
    const auto recall = [this](TSModul* structure) {
        doc.ensemble.PasteFromClipboard(structure, true);
        TSrcVar& copy = *structure->mppChild[structure->mNumChildren - 1]->mpParamX;
        copy.SetNormalizedValue(0, TSrcVar::kToAll, kGuiContext);
        structure->mpInstr->RecallSnapshot(0, kGuiContext);
        return copy.value;
    };
    EXPECT_EQ(recall(instrument), 1);
    EXPECT_EQ(recall(other), 0);
    doc.Open(doc.Save());
    EXPECT_EQ(recall(Child(1)), 0) << "It only has the same number.";
}

TEST_F(SavingAgain, RefusesPortsThatNoKernelFits) {
    // Each row says how much more a module gets than it is made with: {kStereoMixer, 1, 0, 0} is
    // one input too many. The two rows of kSnapValueArray go beyond the limit by a little and by a
    // lot.
    const struct {
        int32_t type, moreInputs, moreOutputs, moreValues;
    } cases[] = {{ModuleType::kCrossfade, 0, 1, 0},
                 {ModuleType::kStereoMixer, 1, 0, 0},
                 {ModuleType::kSelector, 30, 0, 0},
                 {ModuleType::kSnapValueArray, 0, 0, 1},
                 {ModuleType::kSnapValueArray, 0, 0, 100}};
    for (const auto& c : cases) {
        HeardDocument damaged;
        TSModul* module = damaged.Add(c.type);
        damaged.host.busy = true;
        damaged.ensemble.mCommandManager->Execute(
            new PortBlockCreateCommand(module, module->mNumInPorts, c.moreInputs, module->mNumOutPorts, c.moreOutputs));
        for (int i = 0; i < c.moreValues; ++i) InsertSnapValueParam(module->mpParamX, 0, 0, 0, 1, 0, false);
        // The message is compared as well, so an error of another kind doesn't pass for the
        // refusal.
        EXPECT_THAT([&] { doc.Open(damaged.Save()); },
                    testing::ThrowsMessage<std::logic_error>("Not a valid Kalvoro file !"))
            << c.type;
    }
}

TEST_F(SavingAgain, AnImpossibleRangeForTheHostIsGivenAnew) {
    // Anything added to INT32_MAX overflows, and INT32_MIN lies far below zero. Opening replaces
    // both with 0.
    for (const int32_t base : {INT32_MAX, INT32_MIN}) {
        HeardDocument hostile;
        hostile.Instrument(1)->mpInstr->mAutomationBase = base;
        doc.Open(hostile.Save());
        EXPECT_EQ(Child(1)->mpInstr->mAutomationBase, 0);
    }
}

TEST_F(SavingAgain, NothingIsNestedDeeperThanItCanBeOpened) {
    // Goes down one macro at a time until no further one fits. A plain module can still be added
    // at that depth.
    TSModul* deepest = doc.Root();
    doc.host.busy = true;
    while (deepest->HasDepthFor(ModuleType::kMacro)) deepest = doc.Add(ModuleType::kMacro, deepest);
    doc.Add(ModuleType::kSine, deepest);
    doc.ensemble.ClearClipboard();
    // The macro is made in the root, where there is room, so the limit can only be met when it is
    // pasted into the deepest one.
    doc.Root()->CopyListToStream(*doc.ensemble.GetClipboardFile(), {doc.Add(ModuleType::kMacro)});
    EXPECT_THROW(doc.ensemble.PasteFromClipboard(deepest, true), BaseException);
    EXPECT_THAT(boxes.LastText(), testing::HasSubstr("nested"));
    // The refused paste must not leave anything behind that makes the document too deep to open.
    EXPECT_NO_THROW(doc.Open(doc.Save()));
}

TEST_F(SavingAgain, TellsOfABackupThatFails) {
    folder.Write("Lead.wav", "old");
    // This makes a folder with the name that the backup would get, so the backup cannot be
    // written.
    folder.Write("Backup of Lead.wav/in the way");
    ZA::GP::FileName file(folder.Path("Lead.wav"));
    file.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
    CreateSettingsStore("Backups");
    TSModul::SetCreateBackups(true);
    WriteEnsembleFile(doc.ensemble, file);
    DestroySettingsStore();
    EXPECT_THAT(boxes.LastText(), testing::StartsWith("Couldn't create backup-file"));
    // A failed backup is reported, but the document is saved all the same.
    EXPECT_NE(folder.Read("Lead.wav"), "old");
}

TEST_F(SavingAgain, LeavesUnsavedWhatMovesMeanwhile) {
    struct MovingHost : TestHost {
        void SetFileOperation(int32_t operation) override {
            // Acts when the file operation is declared over, after the contents were written.
            // Taking 1 minus the value guarantees a change each time, from 0 to 1 or back.
            if (operation != kNoFileOperation || !isMoving) return;
            fader->mpParamX->SetValue(kAudioContext, 1 - fader->mpParamX->value, TSrcVar::kToAll);
        }
        TSModul* fader = nullptr;
        bool isMoving = true;
    } host;
    host.fader = doc.Add("Fader");
    // The document outlives this local host, so the former one must be put back before the test
    // ends.
    DocumentHost* const quiet = std::exchange(doc.ensemble.mApp, &host);
    ZA::GP::FileName file(folder.Path("Lead.wav"));
    file.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
    WriteEnsembleFile(doc.ensemble, file);
    EXPECT_FALSE(doc.ensemble.IsUnmodified()) << "the fader moved when it was written already";
    // A save that fails must not mark the document as saved either.
    EXPECT_ANY_THROW(WriteEnsembleFile(doc.ensemble, ZA::GP::FileName(folder.Path("no kind"))));
    EXPECT_FALSE(doc.ensemble.IsUnmodified());
    // With nothing moving, the same save leaves the document unmodified, so the earlier results
    // were due to the fader.
    host.isMoving = false;
    WriteEnsembleFile(doc.ensemble, file);
    EXPECT_TRUE(doc.ensemble.IsUnmodified());
    doc.ensemble.mApp = quiet;
}

TEST_F(SavingAgain, AsksForWhatPlayersRecordIntoATableNotForWhatItsClockWrites) {
    TSModul *table = doc.Add(ModuleType::kAudioTable), *clock = doc.Add(ModuleType::kSine),
            *button = doc.Add(ModuleType::kButton);
    doc.Wire(doc.Constant(1), 0, clock, 1);
    doc.Wire(clock, 0, table, 4);
    doc.Wire(doc.Constant(1), 0, table, 5);
    doc.Hear(table);
    TRealArray::LoadForModule(Sound("cells.wav", 0), table);
    button->SetMode(TSModul::kGateMode);
    // Plays a little, notes whether the document counts as changed, and saves it, so each call
    // starts from a saved state and reports only what happened since the last one. Sound is used
    // here just for a file name with its kind; the document is written over it.
    const auto isMarked = [&] {
        doc.Play(64);
        const bool isMarked = !doc.ensemble.IsUnmodified();
        WriteEnsembleFile(doc.ensemble, Sound("Song.wav", 0));
        return isMarked;
    };
    // The document has just been built and is changed anyway, so this call only brings it to a
    // saved state.
    isMarked();
    EXPECT_FALSE(isMarked()) << "nobody has played";
    doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 100, kAudioContext);
    EXPECT_TRUE(isMarked());
    EXPECT_FALSE(isMarked()) << "it is saved";
    doc.Play(64);
    doc.ensemble.DispatchMidiIn(0, kMidiNoteOff, 0, 60, 0, kAudioContext);
    EXPECT_FALSE(doc.ensemble.IsUnmodified()) << "the key was down while it was saved";
    // Clears what the released key may have left, so the button is judged on its own.
    isMarked();
    button->mpParamX->SetValue(kAudioContext, 1, TSrcVar::kToAll);
    EXPECT_FALSE(isMarked()) << "the song presses it";
    // The button is let go first, so the press from the user interface is a real change from 0 to
    // 1. The same value from the audio context did not count.
    button->mpParamX->SetValue(kAudioContext, 0, TSrcVar::kToAll);
    button->mpParamX->SetValue(kGuiContext, 1, TSrcVar::kToAll);
    EXPECT_TRUE(isMarked());
}

TEST_F(SavingAgain, WritesASoundWholeThatMidiRecallsMeanwhile) {
    struct RecallingHost : TestHost {
        TInstr* GetTargetInstrument() const override {  // each instrument that is written asks for it
            // The root asks first and the inner instrument second, so the recall comes when the
            // first fader is written and the last one is not. The check of fileOperation keeps
            // calls outside a save from being counted.
            if (instrument && fileOperation && ++asked == 2) instrument->RecallSnapshot(0, kAudioContext);
            return nullptr;
        }
        TInstr* instrument = nullptr;
        mutable int asked = 0;
    } host;
    // The order matters: the instrument has to lie between the two faders for the recall to fall
    // between them.
    TSModul *const first = doc.Add("Fader"), *const between = doc.Instrument(1), *const last = doc.Add("Fader");
    ASSERT_TRUE(between);
    const auto set = [&](float value) {
        for (TSModul* fader : {first, last}) fader->mpParamX->SetValue(kGuiContext, value, TSrcVar::kToAll);
    };
    set(1);
    doc.Root()->mpInstr->StoreSnapshot(0, "Up", true, 0, kGuiContext);
    set(0);
    DocumentHost* const quiet = std::exchange(doc.ensemble.mApp, &host);
    host.instrument = doc.Root()->mpInstr;
    ZA::GP::FileName file(folder.Path("Lead.wav"));
    file.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
    WriteEnsembleFile(doc.ensemble, file);
    doc.ensemble.mApp = quiet;
    // The document is emptied and read from the file, so the values are those that were written,
    // not those the recall left in memory.
    doc.ensemble.Clear();
    ReadEnsembleFile(doc.ensemble, file);
    std::vector<float> values;
    for (int32_t i = 0; i < doc.Root()->mNumChildren; ++i)
        if (Child(i)->mType == ModuleType::kFader) values.push_back(Child(i)->mpParamX->value);
    // A sound torn in two would give 0 and 1. Both faders must have the 1 of the snapshot.
    EXPECT_THAT(values, testing::ElementsAre(1, 1));
}

TEST_F(TableThreads, AnEventTableIsReadWhileOthersAreLoaded) {
    const ZA::GP::FileName files[] = {Sound("a.wav", 0.25f), Sound("b.wav", 0.5f)};
    TSModul *table = doc.Add(ModuleType::kEventTable), *trigger = doc.Constant(1), *merge = doc.Add(ModuleType::kMerge);
    doc.Wire(trigger, 0, table, 2);
    doc.Wire(table, 0, merge, 0);
    doc.Hear(merge);
    {
        // The audio thread lives only in this block, so it is gone before the result is read
        // below.
        const AudioThread audio(doc, [&] { trigger->SendOutputValues(kAudioContext); });
        // The files alternate, and the last round, i = 39, loads the second one, hence the 0.5
        // that is expected at the end. Waiting for two blocks lets the audio thread read between
        // the changes.
        for (int i = 0; i < 40; ++i) {
            TRealArray::LoadForModule(files[i % 2], table)->Reload(table);
            audio.AwaitBlocks(2);
        }
    }
    EXPECT_NEAR(doc.Heard(), 0.5f, 1e-3);
}
