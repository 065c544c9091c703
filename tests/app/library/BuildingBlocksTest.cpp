#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

#include "app/Folders.h"
#include "core/bridge/K5XUndoManager.h"
#include "core/model/CoreFileContext.h"
#include "model/graph/K5XData.h"
#include "platform/Files.h"
#include "support/MessageBoxes.h"
#include "support/sound/CoreStructures.h"
#include "support/sound/HeardDocument.h"
#include "tools/TFile.h"

// What the library has to build with.
class BuildingBlocks : public testing::Test {
protected:
    BuildingBlocks() { LoadLibraryFolders(); }

    static ZA::GP::FileName File(int32_t kind, const std::string& name) {
        return ZA::GP::FileName(GetFactoryFolder(kind).GetFolder() + name);
    }
    void AwaitCode() {
        doc.ensemble.mCoreStudio->WaitUntilCompilerIdle();
        doc.ensemble.OnIdle();
    }

    MessageBoxes boxes;
    HeardDocument doc;
};

TEST_F(BuildingBlocks, AllCanBeInsertedAndSayWhatTheyAre) {
    TSModul* instrument = doc.Instrument(2);
    for (int32_t kind : {kInstrumentFolder, kMacroFolder, kCoreCellFolder}) {
        const std::string folder = platform::ToNative(GetFactoryFolder(kind).GetFolder());
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
            if (entry.is_directory()) continue;
            TSModul* module = instrument->InsertFromFile(ZA::GP::FileName(platform::FromNative(entry.path())), 1);
            ASSERT_TRUE(module) << entry.path();
            EXPECT_FALSE(module->mInfo.IsEmpty()) << entry.path();
            doc.Undo();
        }
    }
}

TEST_F(BuildingBlocks, TheMixerAddsTwoSources) {
    TSModul* mixer = doc.Root()->InsertFromFile(File(kInstrumentFolder, "Mixer.ism"), 1);
    doc.Wire(doc.Constant(0.25f), 0, mixer, 0);
    doc.Wire(doc.Constant(0.5f), 0, mixer, 6);
    doc.Hear(mixer);
    EXPECT_NEAR(doc.Play(4410).back(), 0.75, 1e-3);
}

TEST_F(BuildingBlocks, TheVoiceInMacrosComputesWhatTheFlatOneDoes) {
    TSModul* instrument = doc.Instrument(1);
    TSModul* cell = instrument->InsertFromFile(File(kCoreCellFolder, "Synth Voice.kcc"), 1);
    AwaitCode();
    for (int32_t input = 0; float value : {50, 400, 1}) doc.Wire(doc.Constant(value, instrument), 0, cell, input++);
    doc.Hear(cell);
    EXPECT_FLOAT_EQ(doc.Play(1000).back(), -0.0477041528f);
}

TEST_F(BuildingBlocks, InterpolatedReadTakesAnArrayFromOutside) {
    using namespace ZA::SD;
    TSModul* cell = doc.Add(ModuleType::kAudioCoreCell, doc.Instrument(1));
    const ZA::SDI::Structure root = cell->mpK5XData->mInstrument.GetRootStructure();
    TFile file;
    file.OpenRead(File(kCoreMacroFolder, "Expert\\Interpolated Read.kcm"));
    TestCore::Gesture(*cell->mpK5XData->mpUndoManager, [&] {
        const ZA::SDI::Module macro = CoreFileContext().ReadModule(*file.GetStorage(), root);
        ASSERT_TRUE(macro.Attach());
        const ZA::SDI::Module array = AddModule(root, IM::kArray), place = AddModule(root, IM::kConst);
        ArrayValue table = array.GetProperties().Find(kTableProperty).GetArray();
        const float value = 8;
        table.WriteElement(2, &value, sizeof value);
        array.GetProperties().Find(kTableProperty).SetArray(table);
        SetNumber(place, kValueProperty, 1.25);
        Connect(array, 0, macro, 0);
        Connect(place, 0, macro, 1);
        Connect(macro, 0, AddModule(root, IM::kOut), 0);
    });
    AwaitCode();
    doc.Hear(cell);
    EXPECT_EQ(doc.Heard(), 2);
}

TEST_F(BuildingBlocks, CoreMacrosCompute) {
    const struct {
        const char* name;
        float in, out;
    } kCases[] = {{"Pitch to Hz", 57, 220}, {"dB to Gain", -20, 0.1f}, {"Sine", 0.125f, std::sqrt(0.5f)}};
    for (const auto& [name, in, out] : kCases) {
        TSModul* cell = doc.Add(ModuleType::kAudioCoreCell, doc.Instrument(1));
        const ZA::SDI::Structure root = cell->mpK5XData->mInstrument.GetRootStructure();
        TFile file;
        file.OpenRead(File(kCoreMacroFolder, "Standard\\" + std::string(name) + ".kcm"));
        TestCore::Gesture(*cell->mpK5XData->mpUndoManager, [&] {
            const ZA::SDI::Module macro = ZA::SD::CoreFileContext().ReadModule(*file.GetStorage(), root);
            ASSERT_TRUE(macro.Attach());
            ZA::SD::Connect(ZA::SD::AddModule(root, ZA::SD::IM::kIn), 0, macro, 0);
            ZA::SD::Connect(macro, 0, ZA::SD::AddModule(root, ZA::SD::IM::kOut), 0);
        });
        AwaitCode();
        doc.Wire(doc.Constant(in, cell->mpParent), 0, cell, 0);
        doc.Hear(cell);
        EXPECT_NEAR(doc.Heard(), out, out * 1e-5) << name;
    }
}
