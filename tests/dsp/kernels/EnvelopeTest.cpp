/*
 * Drives envelope modules with gates and triggers and checks their level at chosen times. Most
 * tests step a SoundBench by hand: After advances it and returns the last sample, so calls in a
 * row add up to one course of time. Times are set on a logarithmic scale on which 20 is 10 ms and
 * 40 is 100 ms. The last test wires envelopes into a whole document, where one has to start
 * another with each note.
 */
#include <algorithm>

#include "SoundBench.h"
#include "model/instruments/MidiKind.h"
#include "support/sound/HeardDocument.h"

static float After(SoundBench& bench, float seconds) {
    float y = 0;
    // The count is cut to whole samples: 0.05 s are 2205 and 0.0001 s are 4.
    for (int i = 0; i < static_cast<int>(seconds * SoundBench::kSampleRate); ++i) y = bench.Step();
    return y;
}

// Attacks of 100 ms to 0.8, decays and releases of 100 ms, a sustain level of half the gate.
TEST(Envelopes, FollowTheGate) {
    // A -1 marks the types without an attack, which stand at the gate's 0.8 at once. Sustained
    // ones come to rest at 0.8 * 0.5 = 0.4.
    const struct {
        int32_t type;
        float half, full, held;  // of the attack, at its end, long after
    } cases[] = {
        {ModuleType::kEnvelopeDR, -1, -1, 0},
        {ModuleType::kEnvelopeDSR, -1, -1, 0.4f},
        {ModuleType::kEnvelopeDBDR, -1, -1, 0},
        {ModuleType::kEnvelopeDBDSR, -1, -1, 0.4f},
        {ModuleType::kEnvelopeAR, 0.4f, 0.8f, 0.8f},
        {ModuleType::kEnvelopeADR, 0.4f, 0.8f, 0},
        {ModuleType::kEnvelopeADSR, 0.4f, 0.8f, 0.4f},
        {ModuleType::kEnvelopeADBDR, 0.4f, 0.8f, 0},
        {ModuleType::kEnvelopeADBDSR, 0.4f, 0.8f, 0.4f},
        {ModuleType::kEnvelopeAHDSR, 0.4f, 0.8f, 0.4f},
        {ModuleType::kEnvelopeAHDBDR, 0.4f, 0.8f, 0},
    };
    for (const auto& c : cases) {
        SoundBench bench(c.type, 1);
        SCOPED_TRACE(bench.Descriptor().mName);
        for (const InputPortEntry& input : bench.Descriptor().mInPorts) {
            const std::string_view label = input.mLabel;
            // Sets whatever inputs the type has. The gate is left out and comes last, when all
            // times and levels are in place.
            if (label != "G") bench.Set(label, label == "S" || label == "B" ? 0.5f : 40);
        }
        bench.Set("G", 0.8f);
        if (c.half < 0) {
            EXPECT_NEAR(After(bench, 0.0001f), 0.8f, 0.01f);  // at once
        } else {
            // The attack is a straight line, so it is at 0.4 after half its time and at 0.8 after
            // all of it.
            EXPECT_NEAR(After(bench, 0.05f), c.half, 0.01f);
            EXPECT_NEAR(After(bench, 0.05f), c.full, 0.01f);
        }
        EXPECT_NEAR(After(bench, 2), c.held, 0.001f);
        bench.Set("G", 0);
        // The release falls exponentially and its time is that in which it falls to 1/e, or 0.368:
        // from 0.4 to about 0.147.
        EXPECT_NEAR(After(bench, 0.1f), c.held * 0.368f, 0.005f);
        EXPECT_NEAR(After(bench, 2), 0, 0.001f);
    }
}

TEST(Envelopes, RampsRunFromLevelToLevel) {
    SoundBench bench(ModuleType::kEnvelope4Ramp, 1);
    for (const char* time : {"T1", "T2", "T3", "TR"}) bench.Set(time, 40);
    bench.Set("L1", 1);
    bench.Set("L2", 0.2f);
    bench.Set("LS", 0.6f);
    bench.Set("G", 0.5f);
    // The first word of the module's record holds the stage as a float: 1 to 3 for the ramps, 4
    // while held, -1 in the release and 0 at rest.
    const auto stage = [&] { return *bench.Record().Word(0); };
    // The gate of 0.5 scales the levels to 0.5, 0.1 and 0.3. The first look is half way up the
    // first ramp, and each later one is 100 ms on, so it meets the middle of the next: (0.5 + 0.1)
    // / 2 = 0.3, then (0.1 + 0.3) / 2 = 0.2, and at last the held 0.3.
    for (const auto& [level, next] : {std::pair{0.25f, 1.0f}, {0.3f, 2.0f}, {0.2f, 3.0f}, {0.3f, 4.0f}}) {
        EXPECT_NEAR(After(bench, next == 1 ? 0.05f : 0.1f), level, 0.01f);
        EXPECT_EQ(stage(), next);
    }
    bench.Set("G", 0);
    EXPECT_EQ(stage(), -1);
    EXPECT_NEAR(After(bench, 0.2f), 0, 1e-6);
    EXPECT_EQ(stage(), 0);
}

TEST(Envelopes, StartOnceForEachRiseOfTheTrigger) {
    // After half its time, the decay has fallen from 0.5 to 0.5 * e^-0.5, about 0.3, and the
    // attack is half way up, at 0.25.
    const struct {
        int32_t type;
        float soon, later;  // after 5 ms and after 2 s; hold and attack take 10 ms
    } cases[] = {{ModuleType::kEnvelopeH, 0.5f, 0},
                 {ModuleType::kEnvelopeHR, 0.5f, 0},
                 {ModuleType::kEnvelopeD, 0.3f, 0},
                 {ModuleType::kEnvelopeAD, 0.25f, 0}};
    for (const auto& c : cases) {
        SoundBench bench(c.type, 1);
        SCOPED_TRACE(bench.Descriptor().mName);
        for (int i = 0; i < bench.Descriptor().mInPorts.Count(); ++i)
            if (SoundBench::IsEvent(bench.Descriptor().mInPorts[i])) bench.SetInput(i, 20);
        // Comes after the loop, which would otherwise overwrite an A that takes events.
        bench.Set("A", 0.5f);
        bench.Set("Trig", 1);
        EXPECT_NEAR(After(bench, 0.005f), c.soon, 0.01f);
        // The trigger is still at 1 here, and a level that merely stays up must not start the
        // envelope again.
        EXPECT_NEAR(After(bench, 2), c.later, 0.001f);
        bench.Set("Trig", 0);
        // One sample with the trigger at 0, so that the 1 that follows is a rise.
        bench.Step();
        bench.Set("Trig", 1);
        EXPECT_NEAR(After(bench, 0.005f), c.soon, 0.01f);
    }
}

// What has died away is 0, and what a delay adds to it pulls no trigger.
TEST(Envelopes, TriggerAnotherOneWithEveryNote) {
    namespace M = ModuleType;
    for (const int32_t type : {M::kEnvelopeHR, M::kEnvelopeD, M::kEnvelopeAD, M::kEnvelopeDR, M::kEnvelopeADSR,
                               M::kEnvelopeADBDR, M::kEnvelopeADBDSR, M::kEnvelopeAHDSR, M::kPeakDetector}) {
        for (const bool isDelayed : {false, true}) {
            HeardDocument doc;
            TSModul* const instrument = doc.Instrument(1);
            TSModul* const gate = doc.Add(M::kGate, instrument);
            TSModul* const first = doc.Add(type, instrument);
            // The hold envelope needs a rise from 0 to start. If the first one never quite
            // returned to 0, the second would sound for the first note and be silent for those
            // after it.
            TSModul* const second = doc.Add(M::kEnvelopeH, instrument);
            doc.Wire(gate, 0, first, type == M::kPeakDetector ? 1 : 0);
            if (type == M::kEnvelopeHR || type == M::kEnvelopeD || type == M::kEnvelopeAD)
                doc.Wire(doc.Constant(1, instrument), 0, first, 1);
            TSModul* const delay = isDelayed ? doc.Add(M::kSingleDelay, instrument) : first;
            if (isDelayed) doc.Wire(first, 0, delay, 1);
            doc.Wire(delay, 0, second, 0);
            doc.Wire(doc.Constant(1, instrument), 0, second, 1);
            doc.Wire(doc.Constant(20, instrument), 0, second, 2);
            doc.Hear(second);
            doc.ensemble.UpdateModulesFull();
            doc.Play(64);
            for (int note = 0; note < 3; ++note) {
                doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 127, kGuiContext);
                const std::vector<float> heard = doc.Play(4410);
                EXPECT_EQ(*std::max_element(heard.begin(), heard.end()), 1) << type << (isDelayed ? ", delayed" : "");
                doc.ensemble.DispatchMidiIn(0, kMidiNoteOff, 0, 60, 0, kGuiContext);
                // One second for the release to die away before the next note.
                doc.Play(44100);
            }
        }
    }
}
