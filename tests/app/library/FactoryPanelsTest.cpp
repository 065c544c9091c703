#include <gtest/gtest.h>

#include <functional>

#include "app/Folders.h"

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "platform/Files.h"
#include "support/program/RunningProgram.h"
#include "views/Command.h"
#include "views/FileKinds.h"

// What the panels of the library show while they are played.
struct FactoryPanelsThreads : testing::Test {
    std::vector<uint32_t> Look(const char* module, TPoint offset = {}) {
        return program.Look(program.Find(program.FindModule(module)) + offset);
    }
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
    const auto lamp = Look("Key"), wave = Look("Wave"), meter = Look("Left", kLow);
    program.display.KeyDown('Q');
    EXPECT_TRUE(Await([&] { return Look("Key") != lamp && Look("Wave") != wave && Look("Left", kLow) != meter; }));
    program.display.KeyUp('Q');
    EXPECT_TRUE(Await([&] { return Look("Key") == lamp && Look("Left", kLow) == meter; }));
}

TEST_F(FactoryPanelsThreads, TheLampsOfTheDrumsRunWithTheClockOnly) {
    program.display.Answer(platform::DialogRequest::kOpenFile, 0,
                           platform::ToNative(GetFactoryFolder(kEnsembleFolder).GetFolder() + "Drums.ens"));
    program.Choose(Command::kOpen);
    const auto dark = Look("Step 2");
    const auto isLit = [&] { return Look("Step 2") != dark; };
    program.Choose(Command::kClockStart);
    EXPECT_TRUE(Await(isLit));
    program.Choose(Command::kClockStop);
    EXPECT_TRUE(Await([&] { return !isLit(); }));
}

TEST_F(FactoryPanelsThreads, TheFirstStartOfTheClockRecordsTheFirstBar) {
    program.display.Answer(platform::DialogRequest::kOpenFile, 0,
                           platform::ToNative(GetFactoryFolder(kEnsembleFolder).GetFolder() + "Looper.ens"));
    program.Choose(Command::kOpen);
    for (float position : {1.0f, 0.0f})
        program.FindModule("Record")->mpParamX->SetValue(kGuiContext, position, TSrcVar::kToAll);
    program.Choose(Command::kClockStart);
    program.Record(4096);
    EXPECT_GT(program.FindModule("Tape")->GetRecordPosition(), 0);
}

TEST_F(FactoryPanelsThreads, TheInstrumentIsSnapshotMasterAndStaysItWhenAnotherIsInserted) {
    const TInstr* lead = program.FindModule("Poly Lead")->mpInstr;
    EXPECT_EQ(program.App().GetTargetInstrument(), lead);
    ZA::GP::FileName bass(GetFactoryFolder(kInstrumentFolder).GetFolder() + "Ladder Bass.ism");
    bass.SetKind(GetProgramFileKind(kInstrumentKind));
    ASSERT_TRUE(program.App().OpenIntoStructure(bass, program.Root(), 1)) << program.LastMessage();
    EXPECT_EQ(program.App().GetTargetInstrument(), lead);
}
