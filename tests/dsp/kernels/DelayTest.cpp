/*
 * Plays tones, gates and single events through the delay modules and measures how late they come
 * out. The first tests compare a delayed signal with the same signal undelayed, sample by sample
 * or by its first rise. The later ones change something while sound or events are still inside:
 * the room for events, the kind of signal, the number of voices. What has gone in must still come
 * out in time, and nothing of a voice that was removed may return.
 */
#include <gtest/gtest.h>

#include "model/instruments/VoiceCommands.h"
#include "model/parameters/TSrcVar.h"
#include "support/MessageBoxes.h"
#include "support/sound/MediaPatch.h"

static TSModul* AddConstant(TestDocument& doc, float value) {
    TSModul* module = doc.Add(ModuleType::kConstant);
    module->SetRangeMin(value);
    return module;
}

// A sawtooth through a module whose first input is a time in milliseconds. The signal goes into its last input.
static std::vector<float> PlayThrough(const char* name, float milliseconds, uint8_t quality) {
    TestDocument doc;
    TSModul* saw = doc.Add("Sawtooth");
    TSModul* out = doc.Add("Audio Out");
    doc.Wire(AddConstant(doc, 50), 0, saw, 0);
    doc.Wire(AddConstant(doc, 1), 0, saw, 1);
    // Without a name the sawtooth goes straight to the output and gives the dry signal to compare
    // with.
    if (name) {
        TSModul* delay = doc.Add(name);
        delay->mOptionBits = quality;
        doc.Wire(AddConstant(doc, milliseconds), 0, delay, 0);
        doc.Wire(saw, 0, delay, delay->mNumInPorts - 1);
        doc.Wire(delay, 0, out, 0);
    } else {
        doc.Wire(saw, 0, out, 0);
    }
    doc.ensemble.UpdateModulesFull();
    return doc.Play(2000);
}

TEST(Delays, AreAsLateAsTheirTime) {
    const std::vector<float> dry = PlayThrough(nullptr, 0, 0);
    for (uint8_t quality : {0, 1, 2}) {
        const std::vector<float> single = PlayThrough("Single Delay", 10, quality);
        const std::vector<float> diffuser = PlayThrough("Diffuser Delay", 10, quality);  // one sample more
        // 10 ms are 441 samples at 44100 Hz. Starting at 1000 skips the time in which the delays
        // still fill.
        for (int i = 1000; i < 2000; ++i) {
            ASSERT_NEAR(single[i], dry[i - 441], 0.01f) << i;
            ASSERT_NEAR(diffuser[i], dry[i - 442], 0.01f) << i;
        }
    }
}

TEST(Delays, DelayEventsToo) {
    const auto play = [](bool delayed) {
        TestDocument doc;
        TSModul* clock = doc.Add("Clock Osc");
        TSModul* out = doc.Add("Audio Out");
        doc.Wire(AddConstant(doc, 40), 0, clock, 0);
        doc.Wire(AddConstant(doc, 1), 0, clock, 3);
        TSModul* delay = delayed ? doc.Add("Single Delay") : nullptr;
        if (delayed) {
            doc.Wire(AddConstant(doc, 10), 0, delay, 0);
            doc.Wire(clock, 0, delay, 1);
        }
        doc.Wire(delayed ? delay : clock, 0, out, 0);
        doc.ensemble.UpdateModulesFull();
        return doc.Play(4410);
    };
    const std::vector<float> dry = play(false), late = play(true);
    const auto rise = [](const std::vector<float>& wave) {
        // Starts at 1, so that the sample before the first one looked at exists and a beginning at
        // 0 is not taken for a rise.
        return std::find_if(wave.begin() + 1, wave.end(), [](float x) { return x > 0; }) - wave.begin();
    };
    // Makes sure that the dry clock starts low. If it were high from the start, the difference
    // below would say nothing.
    EXPECT_GT(rise(dry), 100);
    EXPECT_NEAR(rise(late) - rise(dry), 442, 2);
    // Events must come out as exact ones, not smoothed values near 1.
    EXPECT_EQ(std::count(late.begin(), late.end(), 1.0f) > 1000, true);
}

TEST(Delays, KeepTheLatestEventInFullAndInNewMemory) {
    MediaPatch patch(ModuleType::kSingleDelay);
    patch.Set({{"Dly", 10}, {"In", 0}});
    patch.Play(1000);
    patch.module->SetEventDelayLength(3);
    // No sample is played between these, so all three wait at once and fill the room for 3 events.
    // The last one has to be what remains.
    for (const float value : {0.1f, 0.2f, 0.3f}) patch.Set("In", value);
    EXPECT_EQ(patch.Play(1000).back(), 0.3f);
    patch.Set("In", 0.4f);
    // 0.4 is still waiting when the memory is replaced and must be carried over.
    patch.module->SetEventDelayLength(10);
    EXPECT_EQ(patch.Play(1000).back(), 0.4f);
}

TEST(Delays, KeepTheirTimeWhenTheirSignalChangesBetweenEventsAndAudio) {
    MediaPatch patch(ModuleType::kSingleDelay);
    patch.Wire(patch.Constant(10), "Dly");
    for (const bool isAudio : {true, false, true}) {
        patch.Wire(patch.sources["In"] = isAudio ? patch.Sine(69, 0.5f) : patch.Constant(0), "In");
        if (!isAudio) patch.Set("In", 0.5f);
        const MediaPatch::Sound sound = patch.Play(1000);
        const auto begin = std::find_if(sound.begin(), sound.end(), [](float x) { return std::fabs(x) > 0.01f; });
        EXPECT_NEAR(begin - sound.begin(), 441, 2) << isAudio;
        // Playing on without a signal empties the delay. Otherwise the search in the next round
        // would find the remains of this one at once.
        patch.doc.Unwire(patch.module, patch.Input("In"));
        patch.Play(1000);
    }
}

TEST(Delays, KeepWhatTheyHoldWhenVoicesComeAndGo) {
    const auto setVoices = [](MediaPatch& patch, int32_t count) {
        TInstr* const instrument = patch.instrument->mpInstr;
        patch.doc.ensemble.mCommandManager->Execute(
            new SetNumVoicesUndoCmd(instrument, instrument->GetVoices(), count));
    };
    for (const int32_t type : {ModuleType::kSingleDelay, ModuleType::kMultiTapDelay, ModuleType::kDiffuserDelay,
                               ModuleType::kGrainDelay, ModuleType::kCloudDelay}) {
        MediaPatch patch(type, 4);
        patch.Wire(patch.Sine(60, 0.1f), "In");
        patch.Set(type == ModuleType::kMultiTapDelay ? "Dly1" : "Dly", 100);
        patch.Play(50000);  // all memory is written
        // A sample from before the change comes first, so that a jump at the very change counts as
        // a step too.
        MediaPatch::Sound sound = patch.Play(1);
        for (const int32_t voices : {9, 4}) {
            setVoices(patch, voices);
            const MediaPatch::Sound more = patch.Play(2000);
            sound.insert(sound.end(), more.begin(), more.end());
        }
        // Silence would pass the test for steps, so the sound also has to be there. At pitch 60,
        // about 262 Hz, a sine of 0.1 moves by less than 0.004 a sample, or 0.034 for nine voices
        // together, so a step of 0.05 would be a break.
        EXPECT_GT(MediaPatch::Peak(sound), 0.2f) << type;
        EXPECT_LT(MediaPatch::LargestStep(sound), 0.05f) << type;
        // The fourth voice goes while its memory is full. The other three then run empty, so
        // whatever is heard after it returns could come only from its old memory.
        setVoices(patch, 3);
        patch.doc.Unwire(patch.module, patch.Input("In"));
        patch.Play(20000);
        setVoices(patch, 4);
        EXPECT_LT(MediaPatch::Peak(patch.Play(10000)), 0.001f) << type << ": the echo of a voice that had gone";
    }
    MediaPatch gate(ModuleType::kSingleDelay, 4);
    gate.Set({{"Dly", 10}, {"In", 1}});
    EXPECT_EQ(gate.Play(1000).back(), 4);
    // The 0 is still on its way when the fifth voice comes. If it were lost, the gate would hang
    // at its old level.
    gate.Set("In", 0);
    setVoices(gate, 5);
    EXPECT_EQ(gate.Play(1000).back(), 0) << "a key has come up";
    for (const int32_t events : {20, 2, 1}) {
        gate.Set("In", 1);
        EXPECT_EQ(gate.Play(1000).back(), 5);
        // Two events wait while the room is set anew. Even with room for one, the final 0 must
        // survive, not the 0.5.
        gate.Set("In", 0.5f);
        gate.Set("In", 0);
        gate.module->SetEventDelayLength(events);
        EXPECT_EQ(gate.Play(1000).back(), 0) << "room for " << events;
    }
}

TEST(Delays, TapsAreLateFromTheStart) {
    MediaPatch patch(ModuleType::kMultiTapDelay);
    patch.module->SetQualityType(0);
    patch.Set({{"Dly1", 10}, {"In", 0.5f}});
    const std::vector<float> sound = patch.Play(500);
    // Exactly 441 zeros mean that the tap is silent for its 10 ms and then sounds in all of the
    // remaining 59 samples.
    EXPECT_EQ(std::count(sound.begin(), sound.end(), 0.0f), 441);
}

TEST(Delays, RefuseMoreMemoryThanThereIs) {
    MessageBoxes boxes;
    MediaPatch patch(ModuleType::kDiffuserDelay, 1024);
    // 20000 seconds are 882 million samples for each of 1024 voices. The request must show one
    // message and leave the length at 200 ms.
    patch.module->SetDelayLengthMs(20'000'000);
    EXPECT_EQ(boxes.shown.size(), 1u);
    EXPECT_EQ(patch.module->GetDelayLengthMs(), 200);
}
