/*
 * Opens the factory ensembles and measures what they play: silence at rest, levels within limits,
 * and no clicks when notes, knobs or sounds change. It also checks that their structures are small
 * enough to read. The tests of FactoryLibrary run once for each path listed at the end, while the
 * plain tests borrow its Open and Loudest for one ensemble. Highs reduces the played samples to
 * the range where clicks show, and CollectKnobs finds what can be turned.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

#include "app/Folders.h"
#include "engine/AudioEngine.h"
#include "gp/FileName.h"
#include "model/files/EnsembleFile.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/BoxLayout.h"
#include "model/snapshots/InstrSnapBank.h"
#include "support/sound/TestDocument.h"
#include "views/FileKinds.h"

namespace {

struct FactoryLibrary : testing::TestWithParam<const char*> {
    // The default argument is evaluated only when no path is given, so a plain TEST, which has no
    // parameter, has to name its ensemble.
    static void Open(TestDocument& doc, const std::string& path = GetParam()) {
        LoadLibraryFolders();
        doc.ensemble.Clear();
        ReadEnsembleFile(doc.ensemble, ZA::GP::FileName(GetSystemLibraryFolder().GetFolder() + path));
        doc.ensemble.UpdateModulesFull();
    }
    static float Loudest(const std::vector<float>& samples) {
        float peak = 0;
        for (float sample : samples) {
            // std::max would pass over a NaN here, so a sample that is not finite makes the whole
            // result infinite, which fails an upper limit.
            if (!std::isfinite(sample)) return INFINITY;
            peak = std::max(peak, std::fabs(sample));
        }
        return peak;
    }
    static void ExpectWheelsAtRest(const TSModul& module) {
        EXPECT_TRUE(module.mType != ModuleType::kController || module.mpParamX->value == 0);
        for (int32_t i = 0; i < module.mNumChildren; ++i) ExpectWheelsAtRest(*module.mppChild[i]);
    }
};

}  // namespace

// What a musician hears first: every sound of every ensemble answers to the keys or the clock, at a level like the
// others.
TEST_P(FactoryLibrary, EverySnapshotSounds) {
    TestDocument doc;
    Open(doc);
    EXPECT_LT(Loudest(doc.Play(4410)), 1e-6f);

    ExpectWheelsAtRest(*doc.Root());

    TInstr& instrument = *doc.Root()->mpInstr->mChildInstruments[0];
    ASSERT_GE(instrument.CountUsedSnapshots(0), 4);
    doc.ensemble.mAudioEngine->ClockStart(true, kGuiContext);
    for (int32_t slot = 0; slot < instrument.CountUsedSnapshots(0); ++slot) {
        instrument.RecallSnapshot(slot, kGuiContext);
        doc.Play(2000);  // the volume glides
        ExpectWheelsAtRest(*doc.Root());
        for (int32_t note : {48, 60, 64, 67}) instrument.NoteOn(note, 0.9f, false, kGuiContext);
        const float peak = Loudest(doc.Play(20000));
        EXPECT_GT(peak, 0.1f) << instrument.GetSnapshotName(slot).c_str();
        EXPECT_LT(peak, 0.5f) << instrument.GetSnapshotName(slot).c_str();
        for (int32_t note : {48, 60, 64, 67}) instrument.NoteOff(note, 0, false, kGuiContext);
        doc.Play(5000);
    }
}

// What lies far above most sounds: a step in them sticks out there, a quarter as high as it is.
struct Highs {
    float GetPeak(const std::vector<float>& samples) {
        constexpr double kCutoff = 8000, kRate = 44100;
        // Each of the eight stages keeps exp(-1.14) = 0.32 of its low state per sample and passes
        // on the difference, scaled by 1.32 / 0.64 = 2.06. A step of 1 comes out as 0.04, -0.16
        // and then 0.24, its peak, before it dies away.
        const double kept = std::exp(-2 * std::numbers::pi * kCutoff / kRate);
        double peak = 0;
        for (double sample : samples) {
            for (double& low : mLows) {
                low = low * kept + sample * (1 - kept);
                sample = (sample - low) * (1 + kept) / (2 * kept);  // the highest keep their level
            }
            peak = std::max(peak, std::fabs(sample));
        }
        return static_cast<float>(peak);
    }

private:
    // Kept between calls, so a jump from one played block to the next shows too. A new document
    // needs a new Highs.
    double mLows[8] = {};
};

// What may be heard there for a moment when a knob jumps from end to end. A filter lets in what it has held back, and a
// string that is tuned anew is plucked by that. Grains begin at random, some of them just then.
static float GetLoudestChange(const TStr& knob) {
    constexpr std::pair<const char*, float> kLoud[] = {
        {"Cutoff", 0.0125f}, {"Sweep", 0.005f}, {"Octave", 0.005f}, {"Time", 0.005f}};
    const auto* found = std::ranges::find_if(kLoud, [&](const auto& loud) { return knob == loud.first; });
    return found == std::end(kLoud) ? 0.0013f : found->second;
}

static void CollectKnobs(TSModul& module, std::vector<TSModul*>& knobs) {
    if (module.mType == ModuleType::kFader || module.mType == ModuleType::kList) knobs.push_back(&module);
    for (int32_t i = 0; i < module.mNumChildren; ++i) CollectKnobs(*module.mppChild[i], knobs);
}

TEST_P(FactoryLibrary, EightKeysAtFullForceAndVolumeAreNotCutOff) {
    TestDocument doc;
    Open(doc);
    TInstr& instrument = *doc.Root()->mpInstr->mChildInstruments[0];
    std::vector<TSModul*> knobs;
    CollectKnobs(*instrument.mModule, knobs);
    const auto volume = std::ranges::find_if(knobs, [](TSModul* knob) { return knob->mName == "Volume"; });
    for (int32_t slot = 0; slot < instrument.CountUsedSnapshots(0); ++slot) {
        // The sound is recalled first, since it may bring its own volume, and the knob goes to 1
        // after that.
        instrument.RecallSnapshot(slot, kGuiContext);
        (*volume)->mpParamX->SetValue(kGuiContext, 1, TSrcVar::kToAll);
        doc.Play(4410);
        for (int32_t note = 36; note < 44; ++note) instrument.NoteOn(note, 1, false, kGuiContext);
        EXPECT_LT(Loudest(doc.Play(20000)), 1) << instrument.GetSnapshotName(slot).c_str();
        for (int32_t note = 36; note < 44; ++note) instrument.NoteOff(note, 0, false, kGuiContext);
    }
}

TEST_P(FactoryLibrary, KnobsTurnAndSoundsChangeWhileNotesRing) {
    TestDocument doc;
    Open(doc);
    TInstr& instrument = *doc.Root()->mpInstr->mChildInstruments[0];
    Highs highs;
    const auto play = [&](int32_t frames) { return highs.GetPeak(doc.Play(frames)); };
    // Ends the old notes, starts new ones, lets 6000 samples of attack pass and returns the level
    // of the highs in the next 1000: what is usual while the notes ring.
    const auto strike = [&] {
        for (int32_t note : {36, 52}) instrument.NoteOff(note, 0, false, kGuiContext);  // 36 is a drum
        play(10);
        for (int32_t note : {36, 52}) instrument.NoteOn(note, 0.5f, false, kGuiContext);
        play(6000);
        return play(1000);
    };
    // The peak in the 2000 samples after a change may reach four times the steady level before or
    // after it, whichever is higher, plus the allowance for that name. With 0.001 on both sides
    // and the default allowance the limit is 0.0053. usual is a reference, so the level measured
    // last is the starting point for the next change.
    const auto expectNoClick = [&](const TStr& what, float& usual) {
        const float before = usual, change = play(2000);
        usual = play(1000);
        EXPECT_LT(change, 4 * std::max(before, usual) + GetLoudestChange(what)) << what.c_str();
    };
    std::vector<TSModul*> knobs;
    CollectKnobs(*instrument.mModule, knobs);
    play(4410);
    for (TSModul* knob : knobs) {
        TSrcVar& value = *knob->mpParamX;
        float usual = strike();
        // The list is built before the first SetValue, so its last entry is still the original
        // value and the knob ends where it began.
        for (const float turned : {0.0f, 1.0f, 0.0f, 1.0f, 0.0f, value.value}) {
            value.SetValue(kGuiContext, turned, TSrcVar::kToAll);
            expectNoClick(knob->mName, usual);
        }
    }
    for (int32_t slot = instrument.CountUsedSnapshots(0) - 1; slot >= 0; --slot) {
        float usual = strike();
        instrument.RecallSnapshot(slot, kGuiContext);
        expectNoClick(instrument.GetSnapshotName(slot), usual);
    }
}

// Each of the later notes takes a voice that still rings.
TEST_P(FactoryLibrary, SoftNotesFollowLoudOnesWithoutAClick) {
    TestDocument doc;
    Open(doc);
    TInstr& instrument = *doc.Root()->mpInstr->mChildInstruments[0];
    Highs highs;
    doc.Play(4410);
    // Twelve keys a whole tone apart, none released: 40 to 62 when loud, then 41 to 63 when soft,
    // so no key is struck twice.
    const auto strike = [&](int32_t lowest, float velocity) {
        float peak = 0;
        for (int32_t i = 0; i < 12; ++i) {
            instrument.NoteOn(lowest + 2 * i, velocity, false, kGuiContext);
            peak = std::max(peak, highs.GetPeak(doc.Play(3000)));
        }
        return peak;
    };
    const float loud = strike(40, 0.9f);
    // The floor serves sounds with few highs: if the loud notes reach 0.002, the limit is 0.0013
    // and not 0.001.
    EXPECT_LT(strike(41, 0.1f), std::max(0.5f * loud, 0.0013f));
}

TEST(FactoryStrings, GentleStrokesBeginGently) {
    TestDocument doc;
    FactoryLibrary::Open(doc, "Ensembles\\Strings.ens");
    doc.Play(4410);
    const auto strike = [&](int32_t note, float velocity) {
        doc.Root()->mpInstr->mChildInstruments[0]->NoteOn(note, velocity, false, kGuiContext);
        return FactoryLibrary::Loudest(doc.Play(200));
    };
    const float gentle = strike(60, 0.1f), hard = strike(64, 0.9f);
    EXPECT_LT(gentle, 0.25f * hard);
}

TEST(FactoryBass, OnlyLaterNotesGlide) {
    TestDocument doc;
    FactoryLibrary::Open(doc, "Ensembles\\Bass.ens");
    doc.Play(4410);
    // Reads the pitch 441 samples after the key. The first note has to be at 36 by then. The
    // second comes while key 36 is still held and is on its way to 48, about 5 of the 12 semitones
    // up.
    const auto pitchAfter = [&](int32_t key) {
        doc.Root()->mpInstr->mChildInstruments[0]->NoteOn(key, 1, false, kGuiContext);
        doc.Play(441);
        return doc.Root()->FindByType(ModuleType::kAudioToEvent)->GetOutputValue(0, 0);
    };
    EXPECT_EQ(pitchAfter(36), 36);
    EXPECT_NEAR(pitchAfter(48), 41, 1.5);
}

TEST(FactoryDrums, EveryKickBeginsAlike) {
    TestDocument doc;
    FactoryLibrary::Open(doc, "Ensembles\\Drums.ens");
    TInstr& instrument = *doc.Root()->mpInstr->mChildInstruments[0];
    std::vector<float> first;
    // Uneven pauses let whatever runs on between the kicks stand somewhere else at each of them.
    for (const int32_t pause : {50000, 50100, 50333, 50777}) {
        doc.Play(pause);
        instrument.NoteOn(36, 1, false, kGuiContext);
        const std::vector<float> kick = doc.Play(200);
        instrument.NoteOff(36, 0, false, kGuiContext);
        if (first.empty()) first = kick;
        for (size_t i = 0; i < kick.size(); ++i) ASSERT_NEAR(kick[i], first[i], 0.01f) << "sample " << i;
    }
    // Silence would be alike as well, so the first kick has to be heard.
    EXPECT_GT(FactoryLibrary::Loudest(first), 0.1f);
}

// The first structures that a newcomer opens.
static void ExpectReadable(const TSModul& holder) {
    SCOPED_TRACE(holder.mName.Text());
    EXPECT_LE(holder.mNumChildren, 30);
    // insert reports false for a label that is already there, so two ports on the same side with
    // equal labels fail, empty ones included.
    std::set<std::string> inputs, outputs;
    for (int32_t i = 0; i < holder.mNumInPorts; ++i)
        EXPECT_TRUE(inputs.insert(holder.mppInPort[i]->mLabel.Text()).second);
    for (int32_t i = 0; i < holder.mNumOutPorts; ++i)
        EXPECT_TRUE(outputs.insert(holder.mppOutPort[i]->mLabel.Text()).second);
    for (int32_t i = 0; i < holder.mNumChildren; ++i) {
        const TSModul& child = *holder.mppChild[i];
        const TRect box = GetBoxRect(child);
        EXPECT_TRUE(box.right < 1240 && box.bottom < 660)
            << child.mName.Text() << " at " << box.right << ", " << box.bottom;
        for (const TRect& other : GetSiblingBoxRects(child)) EXPECT_FALSE(box.Intersects(other)) << child.mName.Text();
        if (child.IsStructureHolder()) ExpectReadable(child);
    }
}

TEST_P(FactoryLibrary, StructuresAreSmallAndTidy) {
    TestDocument doc;
    Open(doc);
    ExpectReadable(*doc.Root());
}

INSTANTIATE_TEST_SUITE_P(All, FactoryLibrary,
                         testing::Values("New.ens", "Ensembles\\Bass.ens", "Ensembles\\Pad.ens", "Ensembles\\Bells.ens",
                                         "Ensembles\\Drums.ens", "Ensembles\\Strings.ens", "Ensembles\\Grains.ens",
                                         "Ensembles\\Looper.ens"),
                         [](const auto& info) {
                             const std::string path = info.param;
                             // Test names take no backslash or dot. With the backslash at 9 and
                             // the dot at 14, Bass is substr(10, 4). For New.ens the first find
                             // gives npos, and the unsigned sums wrap: the start becomes 0 and the
                             // length 3.
                             return path.substr(path.find('\\') + 1, path.find('.') - path.find('\\') - 1);
                         });
