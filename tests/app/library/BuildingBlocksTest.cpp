/*
 * Plays the library's instruments, macros and core cells in a test document and compares the sound
 * with numbers known in advance. Most tests insert a file or build a small core structure, wire
 * constants to its inputs, choose with Hear what is listened to and take samples from Play or
 * Heard. When a core structure has changed, AwaitCode has to come before listening. StringCell
 * adds a cell whose input constants it keeps, so that its tests play the string by changing them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <filesystem>
#include <utility>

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
    // Waits for the compiler first and runs the idle work after it, so that the idle work meets
    // finished code.
    void AwaitCode() {
        doc.ensemble.mCoreStudio->WaitUntilCompilerIdle();
        doc.ensemble.OnIdle();
    }

    // Members are built in this order and destroyed in reverse, so the boxes are there for the
    // whole life of the document.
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

class StringCell : public BuildingBlocks {
protected:
    // The order is that of the cell's input ports and of the values in the constructor, because
    // Set uses these numbers as indexes into mInputs.
    enum Input { kPitch, kRing, kDamp, kBright, kStiff, kBuzz, kGate, kPluck, kBow, kPlace, kNoise, kHard };

    StringCell() {
        TSModul* instrument = doc.Instrument(1);
        TSModul* cell = instrument->InsertFromFile(File(kCoreCellFolder, "String.kcc"), 1);
        AwaitCode();
        for (int32_t input = 0; float value : std::array<float, 12>{60, 80, 50, 0.5f, 0, 0, 0, 1, 0, 0.5f, 0, 0}) {
            mInputs.push_back(doc.Constant(value, instrument));
            doc.Wire(mInputs.back(), 0, cell, input++);
        }
        doc.Hear(cell);
        doc.Play(64);
    }
    // Applies the pairs from left to right, and an input may occur twice: {kGate, 0}, {kGate, 1}
    // closes the gate and opens it again. Inputs that are not named keep what earlier calls gave
    // them.
    void Set(std::initializer_list<std::pair<Input, float>> values) {
        for (const auto& [input, value] : values) mInputs[input]->SetRangeMin(value);
    }
    // What the next samples hold of a frequency: its amplitude and phase.
    std::complex<double> Measure(double hertz, int32_t frames) {
        std::complex<double> sum;
        for (double i = 0; float sample : doc.Play(frames)) {
            // A Hann window with a mean of 1 fades both ends, so that other partials leak in less.
            // The increment happens here, and the next line uses the same i, from 1 to frames.
            const double window = 1 - std::cos(2 * M_PI * ++i / frames);
            sum += sample * window * std::polar(1.0, -2 * M_PI * hertz * i / 44100);
        }
        // A sine of amplitude A sums up to A * frames / 2, so this factor gives back A. The phase
        // counts from the start of each call.
        return sum * (2.0 / frames);
    }
    // The maximum is chosen by magnitude but returned with its sign, hence the outer fabs.
    float Peak(int32_t frames) { return std::fabs(std::ranges::max(doc.Play(frames), {}, fabsf)); }

    std::vector<TSModul*> mInputs;
};

TEST_F(StringCell, StaysInTuneWhateverItIsMadeOf) {
    constexpr int32_t kFrames = 4410;
    const struct {
        float pitch, bright, stiff;
    } kCases[] = {{40, 0.5f, 0}, {60, 0.1f, 0}, {61, 1, 1}, {83, 0.4f, 0.5f}, {96, 1, 0}};
    for (const auto& [pitch, bright, stiff] : kCases) {
        Set({{kPitch, pitch}, {kBright, bright}, {kStiff, stiff}, {kGate, 0}, {kGate, 1}});
        // Pitch 69 is 440 Hz, so 60 gives 261.6 Hz. turn is the phase gained at that frequency in
        // one window of 0.1 s, here about 164 radians.
        const double hertz = 440 * std::exp2((pitch - 69) / 12), turn = 2 * M_PI * hertz * kFrames / 44100;
        doc.Play(1000);
        const std::complex<double> first = Measure(hertz, kFrames), second = Measure(hertz, kFrames);
        EXPECT_GT(std::abs(first), 0.1) << pitch;
        // Second over first is the phase gained in one window, and dividing by the expected turn
        // leaves just the error, which relative to turn is the detuning. At pitch 60 the allowed 4
        // cents are about 0.38 radians. The two windows must follow each other without a gap.
        EXPECT_NEAR(1200 * std::log2(1 + std::arg(second / first / std::polar(1.0, turn)) / turn), 0, 4) << pitch;
    }
}

TEST_F(StringCell, TheBowHoldsANoteAndTheWildestOneEnds) {
    Set({{kPluck, 0}, {kBow, 1}, {kRing, 56}, {kGate, 1}});
    doc.Play(44100);
    EXPECT_NEAR(Peak(1000), 0.4, 0.2);
    for (float stiff : {0.0f, 0.2f, 1.0f}) {
        for (float pitch : {0.0f, 60.0f, 127.0f}) {
            Set({{kPitch, pitch}, {kPluck, 1}, {kNoise, 0.5f}, {kHard, 1}, {kRing, 86}, {kDamp, 86}, {kBright, 1.4f}});
            Set({{kStiff, stiff}, {kBuzz, 1}, {kGate, 1}, {kGate, 0}});
            // Compares the first second with the fifth: the string may ring long but must lose
            // level. With damp lowered to 40 it then has one second to fall below 1e-4.
            const float first = Peak(44100);
            doc.Play(3 * 44100);
            EXPECT_LT(Peak(44100), first) << stiff << " " << pitch;
            Set({{kDamp, 40}});
            doc.Play(44100);
            EXPECT_LT(Peak(4410), 1e-4f) << stiff << " " << pitch;
        }
    }
}

TEST_F(StringCell, TakesOverFromAnotherNoteWithoutAClick) {
    Set({{kPitch, 45}, {kGate, 1}});
    for (float pitch : {52.0f, 40.0f, 47.0f}) {
        // Keeps the last sample of the old note, so the step across the change is measured as
        // well.
        float last = doc.Play(3000).back(), steepest = 0;
        Set({{kPitch, pitch}, {kGate, 0}, {kGate, 1}});
        for (float sample : doc.Play(2000))
            steepest = std::max(steepest, std::fabs(sample - std::exchange(last, sample)));
        EXPECT_LT(steepest, 0.02f) << pitch;
    }
}

TEST_F(BuildingBlocks, InterpolatedReadTakesAnArrayFromOutsideAndGoesRoundWhenItKnowsTheSize) {
    using namespace ZA::SD;
    TSModul* cell = doc.Add(ModuleType::kAudioCoreCell, doc.Instrument(1));
    const ZA::SDI::Structure root = cell->mpK5XData->mInstrument.GetRootStructure();
    TFile file;
    file.OpenRead(File(kCoreMacroFolder, "Expert\\Interpolated Read.kcm"));
    ZA::SDI::Module macro, array, place;
    const auto edit = [&](const auto& change) {
        TestCore::Gesture(*cell->mpK5XData->mpUndoManager, change);
        AwaitCode();
    };
    edit([&] {
        macro = CoreFileContext().ReadModule(*file.GetStorage(), root);
        ASSERT_TRUE(macro.Attach());
        array = AddModule(root, IM::kArray), place = AddModule(root, IM::kConst);
        ArrayValue table = array.GetProperties().Find(kTableProperty).GetArray();
        const float value = 8;
        // Elements 0 and 2 hold 8, element 1 stays 0. Place 1.25 lies a quarter of the way from
        // element 1 to element 2, so 0.25 * 8 = 2 is heard.
        for (const int32_t index : {0, 2}) table.WriteElement(index, &value, sizeof value);
        array.GetProperties().Find(kTableProperty).SetArray(table);
        SetNumber(place, kValueProperty, 1.25);
        Connect(array, 0, macro, 0);
        Connect(place, 0, macro, 1);
        Connect(macro, 0, AddModule(root, IM::kOut), 0);
    });
    doc.Hear(cell);
    EXPECT_EQ(doc.Heard(), 2);
    edit([&] { SetNumber(place, kValueProperty, 1023.25); });  // between the last and the first
    EXPECT_EQ(doc.Heard(), 0);
    // Output 1 of the array tells the macro the size. Place 1023.25 read 0 without it; now it goes
    // round from element 1023 to element 0 and gives 0.25 * 8 = 2 again.
    edit([&] { Connect(array, 1, macro, 2); });
    EXPECT_EQ(doc.Heard(), 2);
}

TEST_F(BuildingBlocks, CoreMacrosCompute) {
    // 57 is an octave below 69 and so 220 Hz, -20 dB is 10 ^ (-20 / 20) = 0.1, and the sine takes
    // its phase in cycles: an eighth of one gives the root of 0.5.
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
