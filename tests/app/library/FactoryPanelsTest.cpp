/*
 * Runs the program with the factory library and checks what a player sees, hears and can undo. In
 * FactoryPanelsThreads, Look takes a picture at a module's place, and Await records sound and
 * ticks until a condition holds. The answer to the file dialog has to be ready before Open is
 * chosen, so the tests that open an ensemble call display.Answer first. The last test works with a
 * StructureUser instead and compares where controls lie on two panels.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <functional>
#include <numeric>

#include "app/Folders.h"

#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/CtrlViewData.h"
#include "model/records/CtrlViewDataCommands.h"
#include "model/records/ICtrlData.h"
#include "model/records/InstrData.h"
#include "platform/Files.h"
#include "support/TestFolder.h"
#include "support/program/StructureUser.h"
#include "support/sound/DocumentBytes.h"
#include "views/Command.h"
#include "views/FileKinds.h"

// What the panels of the library show while they are played.
struct FactoryPanelsThreads : testing::Test {
    std::vector<uint32_t> Look(const char* module, TPoint offset = {}) {
        return program.Look(program.Find(program.FindModule(module)) + offset);
    }
    // Gives up after 500 rounds of 512 samples and a tick each. The condition is asked before each
    // round and once more at the end, so it must bear repeating. One that already holds costs no
    // sound.
    bool Await(const std::function<bool()>& condition) {
        for (int i = 0; i < 500 && !condition(); ++i) {
            program.Record(512);
            program.Tick();
        }
        return condition();
    }

    RunningProgram program;
};

TEST_F(FactoryPanelsThreads, TheLeadShowsItsKeysWaveAndLevel) {
    const TPoint kLow = {0, 90};
    // Pictures at rest, taken before the key goes down. Later ones are compared with them, and all
    // three have to differ in the same round.
    const auto lamp = Look("Key"), wave = Look("Wave"), meter = Look("Left", kLow);
    program.display.KeyDown('Q');
    EXPECT_TRUE(Await([&] { return Look("Key") != lamp && Look("Wave") != wave && Look("Left", kLow) != meter; }));
    program.display.KeyUp('Q');
    EXPECT_TRUE(Await([&] { return Look("Key") == lamp && Look("Left", kLow) == meter; }));
}

TEST_F(FactoryPanelsThreads, TheLampsOfTheDrumsRunWithTheClockOnly) {
    program.display.Answer(platform::DialogRequest::kOpenFile, 0,
                           GetFactoryFolder(kEnsembleFolder).GetFolder() + "Drums.ens");
    program.Choose(Command::kOpen);
    // Taken after the drums are open and before the clock runs, so it shows the lamp unlit.
    const auto dark = Look("Step 2");
    const auto isLit = [&] { return Look("Step 2") != dark; };
    program.Choose(Command::kClockStart);
    EXPECT_TRUE(Await(isLit));
    program.Choose(Command::kClockStop);
    EXPECT_TRUE(Await([&] { return !isLit(); }));
}

// Wherever they were stopped, and while they run.
TEST_F(FactoryPanelsThreads, TheDrumsPlayTheSameFromEveryStart) {
    program.display.Answer(platform::DialogRequest::kOpenFile, 0,
                           GetFactoryFolder(kEnsembleFolder).GetFolder() + "Drums.ens");
    program.Choose(Command::kOpen);
    constexpr int32_t kStep = 5512;
    std::vector<double> first;
    // Each round starts the clock, records six steps and goes on for a different time before it
    // stops. The first round sets the levels for the others, and 0 ends the last one without a
    // stop.
    for (const int32_t stopsAfter : {500, 3000, 0}) {
        const auto sound = program.Record(6 * kStep, 0, [&] { program.Choose(Command::kClockStart); });
        std::vector<double> levels;
        // One root mean square per step, which tells a loud step from a quiet one but forgives
        // small shifts within it.
        for (int32_t at = 0; at < 6 * kStep; at += kStep)
            levels.push_back(std::sqrt(std::inner_product(&sound[at], &sound[at] + kStep, &sound[at], 0.0) / kStep));
        if (first.empty()) first = levels;
        EXPECT_THAT(levels, testing::Pointwise(testing::DoubleNear(0.03), first));
        if (!stopsAfter) continue;
        program.Record(stopsAfter);
        for (int i = 0; i < 2; ++i) program.Choose(Command::kClockStop);
    }
}

TEST_F(FactoryPanelsThreads, TheFirstStartOfTheClockRecordsTheFirstBar) {
    program.display.Answer(platform::DialogRequest::kOpenFile, 0,
                           GetFactoryFolder(kEnsembleFolder).GetFolder() + "Looper.ens");
    program.Choose(Command::kOpen);
    // Up and down again, like the press of a button, and both before the clock starts.
    for (float position : {1.0f, 0.0f})
        program.FindModule("Record")->mpParamX->SetValue(kGuiContext, position, TSrcVar::kToAll);
    program.Choose(Command::kClockStart);
    program.Record(4096);
    // Held until the end of the test, so the position is read while the document is locked.
    const EnsembleLock lock(program.Document(), kGuiContext);
    EXPECT_GT(program.FindModule("Tape")->GetRecordPosition(), 0);
}

// Panel B was never shown, so its controls have no size yet.
TEST_F(FactoryPanelsThreads, CopyingTheOtherPanelComesBackWithRedo) {
    program.display.Answer(platform::DialogRequest::kOpenFile, 0,
                           GetFactoryFolder(kEnsembleFolder).GetFolder() + "Drums.ens");
    program.Choose(Command::kOpen);
    CopyPanelLayout(*program.FindModule("Sixteen Steps"), 2, 1);
    program.Tick();
    const std::string copied = GetDocumentBytes(program.Document());
    program.Choose(Command::kUndo);
    program.Choose(Command::kRedo);
    // Comparing inside EXPECT_TRUE keeps two whole documents out of the message when this fails.
    EXPECT_TRUE(GetDocumentBytes(program.Document()) == copied);
}

TEST_F(FactoryPanelsThreads, TheInstrumentIsSnapshotMasterAndStaysItWhenAnotherIsInserted) {
    const TInstr* lead = program.FindModule("Poly Lead")->mpInstr;
    EXPECT_EQ(program.App().GetTargetInstrument(), lead);
    ZA::GP::FileName bass(GetFactoryFolder(kInstrumentFolder).GetFolder() + "Ladder Bass.ism");
    bass.SetKind(GetProgramFileKind(kInstrumentKind));
    ASSERT_TRUE(program.App().OpenIntoStructure(bass, program.Root(), 1)) << program.LastMessage();
    EXPECT_EQ(program.App().GetTargetInstrument(), lead);
}

TEST_F(FactoryPanelsThreads, UndoingACopyOfTheSnapshotMasterMakesTheOriginalMasterAgain) {
    TSModul* lead = program.FindModule("Poly Lead");
    const TestFolder folder;
    ZA::GP::FileName file(folder.Path("Lead.ism"));
    file.SetKindFromExtension();
    lead->SaveToFile(file);
    const std::vector<TSModul*> originals = {lead};
    for (const bool fromFile : {false, true}) {
        SCOPED_TRACE(fromFile);
        if (fromFile)
            ASSERT_TRUE(program.Root()->InsertFromFile(file, TSModul::kAtInsertPoint));
        else
            program.Root()->DuplicateSelected(&originals);
        // The copy has to be master as soon as it arrives, by either way. Its pointer is kept for
        // comparison, so redo must bring back the same object.
        const TInstr* copy = program.App().GetTargetInstrument();
        EXPECT_NE(copy, lead->mpInstr);
        // The list ends with an undo, so the second round starts without the copy of the first and
        // with the original as master.
        for (const int32_t command : {Command::kUndo, Command::kRedo, Command::kUndo}) {
            ASSERT_TRUE(program.Choose(command));
            EXPECT_EQ(program.App().GetTargetInstrument(), command == Command::kUndo ? lead->mpInstr : copy);
        }
    }
}

TEST(FactoryMacrosThreads, MacrosAndDisplaysHaveATextAndCoverNoOtherControl) {
    StructureUser user;
    TSModul* const built = user.StartEmptyInstrument();
    user.Choose(Command::kCloseAllStructures);
    // A directory iterator promises no order. The set sorts the paths, so the macros are inserted
    // in the same order on each run.
    std::set<std::filesystem::path> files;
    for (const auto& file :
         std::filesystem::recursive_directory_iterator(platform::ToNative(GetFactoryFolder(kMacroFolder).GetFolder())))
        if (file.is_regular_file()) files.insert(file.path());
    std::vector<TSModul*> inserted;
    for (const int32_t type :
         {ModuleType::kStackedMacro, ModuleType::kButton, ModuleType::kAudioTable, ModuleType::kSampler,
          ModuleType::kList, ModuleType::kXY, ModuleType::kScope, ModuleType::kFader, ModuleType::kMonoTape}) {
        user.App().InsertModule(Command::Insert(type), built, ViewHost::kInStructure);
        inserted.push_back(user.App().GetSelectedModule());
        if (type == ModuleType::kButton) inserted.back()->SetName("Starts the Sequencer");
    }
    for (const std::filesystem::path& file : files) {
        ZA::GP::FileName name(platform::FromNative(file));
        name.SetKind(GetProgramFileKind(kMacroKind));
        ASSERT_TRUE(user.App().OpenIntoStructure(name, built, ViewHost::kInStructure)) << file;
        // Relies on the new module being the last child.
        inserted.push_back(built->mppChild[built->mNumChildren - 1]);
    }
    user.Tick(2);
    // Shows the second panel as well, with ticks before and after, so that the controls get their
    // places on both before these are compared.
    static_cast<InstrViewData*>(built->mpCtrlData->GetViewData(1))->SetShownPanel(2);
    user.Tick(2);
    for (size_t i = 0; i < inserted.size(); ++i) {
        SCOPED_TRACE(inserted[i]->mName.Text());
        EXPECT_NE(inserted[i]->mInfo.Text(), "");
        // j stays below i, so each pair is compared once per panel: the nine types alone make 36
        // pairs.
        for (size_t j = 0; j < i; ++j)
            for (const int32_t panel : {1, 2})
                EXPECT_FALSE(
                    GetPanelRecord(*inserted[i], panel).mRect.Intersects(GetPanelRecord(*inserted[j], panel).mRect))
                    << inserted[j]->mName.Text() << " on panel " << panel;
    }
}
