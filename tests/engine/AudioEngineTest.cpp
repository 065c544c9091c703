/*
 * Builds small documents of wired modules, plays them through the audio engine and checks both the
 * samples and the runtime records behind them. Most tests add and wire modules, call
 * UpdateModulesFull and then play, after which the records hold the state of the last sample
 * played. That lets a test compare the end of the sound with the words of the module that made it.
 * The remaining tests change wiring or voice counts between plays and check that lists and kernels
 * follow.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "support/sound/TestDocument.h"

static TSModul* AddConstant(TestDocument& doc, float value, TSModul* structure = nullptr) {
    TSModul* module = doc.Add(ModuleType::kConstant, structure);
    module->SetRangeMin(value);
    return module;
}

static int CountRisingZeroCrossings(const std::vector<float>& samples) {
    int count = 0;
    // A sample of exactly 0 belongs to the upper side, so a cycle that touches zero on its way up
    // is still counted once.
    for (size_t i = 1; i < samples.size(); ++i) count += samples[i - 1] < 0 && samples[i] >= 0;
    return count;
}

TEST(AudioEngine, PlaysASawtoothAtItsPitch) {
    TestDocument doc;
    TSModul* saw = doc.Add("Sawtooth");
    doc.Wire(AddConstant(doc, 69), 0, saw, 0);
    doc.Wire(AddConstant(doc, 0.5f), 0, saw, 1);
    doc.Wire(saw, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();

    // 44100 samples are one second, so the number of crossings is the frequency in Hz; pitch 69 is
    // 440 Hz.
    const std::vector<float> samples = doc.Play(44100);
    EXPECT_NEAR(CountRisingZeroCrossings(samples), 440, 1);
    EXPECT_NEAR(*std::max_element(samples.begin(), samples.end()), 0.5f, 0.06f);
}

// Each sample of a loop through a Unit Delay adds its input once: the loop is exactly one sample long.
TEST(AudioEngine, UnitDelayClosesALoopOfOneSample) {
    TestDocument doc;
    TSModul* sum = doc.Add("+");
    TSModul* delay = doc.Add("T");
    doc.Wire(AddConstant(doc, 1), 0, sum, 0);
    doc.Wire(delay, 0, sum, 1);
    doc.Wire(sum, 0, delay, 0);
    doc.Wire(sum, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();

    // The sum is 1 plus its own previous value: 1, 2, 3 and so on up to 8. A loop one sample
    // longer would give 1, 1, 2, 2.
    const std::vector<float> counted = doc.Play(8);
    for (int i = 0; i < 8; ++i) EXPECT_NEAR(counted[i], i + 1, 1e-4) << i;
}

// Inside an instrument of five voices: each voice its own pitch, their sum on one output.
TEST(AudioEngine, VoicesPlayTheirOwnPitchesAndAreSummed) {
    TestDocument doc;
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    instrument->mpInstr->SetVoices(5);
    TSModul* pitch = doc.Add("NotePitch", instrument);
    TSModul* saw = doc.Add("Sawtooth", instrument);
    TSModul* sum = doc.Add("}", instrument);
    TSModul* terminal = doc.Add(ModuleType::kOut, instrument);
    doc.Wire(pitch, 0, saw, 0);
    doc.Wire(AddConstant(doc, 0.1f, instrument), 0, saw, 1);
    doc.Wire(saw, 0, sum, 0);
    doc.Wire(sum, 0, terminal, 0);
    doc.Wire(instrument, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();
    // Five notes for five voices, each an octave above the one before, so every voice's step must
    // be twice that of its neighbour.
    for (int note : {45, 57, 69, 81, 93}) instrument->mpInstr->NoteOn(note, 1, false, kGuiContext);

    const std::vector<float> sound = doc.Play(4410);
    // The loops below read one word per voice; with fewer voices in the record they would run past
    // its values, so the test stops here.
    ASSERT_EQ(saw->mpMem->mNumVoices, 5);
    ASSERT_EQ(sum->mpMem->mNumVoices, 5);
    const float* step = saw->mpMem->Word(0);
    for (int voice = 1; voice < 5; ++voice) EXPECT_NEAR(step[voice] / step[voice - 1], 2, 1e-3) << voice;
    // Word 2 holds the latest output of each voice. Added up, they must equal the last sample that
    // reached the output.
    float last = 0;
    for (int voice = 0; voice < 5; ++voice) last += saw->mpMem->Word(2)[voice];
    EXPECT_NEAR(sound.back(), last, 1e-6);
}

// A value of one voice reaches every voice of what it feeds, in the same sample.
TEST(AudioEngine, OneVoiceFeedsSeveral) {
    TestDocument doc;
    TSModul* outside = doc.Add("Sawtooth");
    doc.Wire(AddConstant(doc, 69), 0, outside, 0);
    doc.Wire(AddConstant(doc, 1), 0, outside, 1);
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    instrument->mpInstr->SetVoices(6);
    TSModul* in = doc.Add(ModuleType::kIn, instrument);
    TSModul* adder = doc.Add("+", instrument);
    TSModul* sum = doc.Add("}", instrument);
    TSModul* out = doc.Add(ModuleType::kOut, instrument);
    doc.Wire(outside, 0, instrument, 0);
    doc.Wire(in, 0, adder, 0);
    doc.Wire(adder, 0, sum, 0);
    doc.Wire(sum, 0, out, 0);
    doc.Wire(instrument, 0, doc.Add("Audio Out"), 0);
    doc.ensemble.UpdateModulesFull();

    const std::vector<float> sound = doc.Play(100);
    // Without this check a silent engine would pass the next one, as 0 equals 6 * 0.
    EXPECT_NE(sound[99], 0);
    // The same single value arrives in all six voices and the sum adds them up. The sawtooth moves
    // with every sample, so a copy that came a sample late would not match its current word.
    EXPECT_NEAR(sound[99], 6 * *outside->mpMem->Word(2), 1e-5);
}

// A knob runs always and keeps its list; what it listed may be switched off first and deleted then.
TEST(AudioEngine, AKnobForgetsADeletedModule) {
    TestDocument doc;
    TSModul* fader = doc.Add("Fader");
    TSModul* sum = doc.Add("+");
    TSModul* out = doc.Add("Audio Out");
    doc.Wire(fader, 0, sum, 0);
    doc.Wire(sum, 0, out, 0);
    doc.Play(1);
    EXPECT_EQ(fader->mpMem->mpOutputLists[0].connections.size(), 1u);
    // Cutting the wire to the output leaves the adder feeding nothing, though the fader still
    // feeds the adder. Playing once lets the engine take in that change before the adder is
    // deleted.
    doc.Unwire(out, 0);
    doc.Play(1);
    doc.Delete(sum);
    // An entry left in the list would refer to a module that no longer exists.
    EXPECT_EQ(fader->mpMem->mpOutputLists[0].connections.size(), 0u);
}

// Kernels walk the arrays of their record: one for other voices than the record has would leave them.
TEST(AudioEngine, KernelsChangeWithTheVoices) {
    TestDocument doc;
    TSModul* instrument = doc.Add("Instrument");
    TSModul* sum = doc.Add("}", instrument);
    doc.Wire(doc.Add("Sawtooth", instrument), 0, sum, 0);
    doc.Wire(sum, 0, doc.Add("Out", instrument), 0);
    doc.Wire(instrument, 0, doc.Add("Audio Out"), 0);
    // The counts go up and down and pass through 1 twice, so kernels have to change in both
    // directions between one voice and several.
    for (int32_t voices : {1, 8, 3, 1, 16}) {
        instrument->mpInstr->SetVoices(voices);
        doc.ensemble.UpdateModulesFull();
        doc.Play(16);
        // For every record in the chain, the kernel in use must be the one that would be chosen
        // afresh for its module now.
        for (const AudioEngine::Entry& entry : doc.ensemble.mAudioEngine->mChainModules)
            EXPECT_EQ(entry.kernel, ChooseModuleKernel(entry.record->mpModule, false)) << voices;
        // Follows the wire back from the adder's input to the sawtooth, whose record must have
        // taken on the new voice count too.
        EXPECT_EQ(sum->mppInPort[0]->GetFeedingOutput()->mpModule->mpMem->mNumVoices, voices);
    }
}
