/*
 * Feeds infinity, NaN, huge and denormal numbers into modules of the sound engine and checks that
 * ordinary sound returns once ordinary values do. Three of the tests walk through the module types
 * with FedModule, which builds a small document around one module, drives its inputs from
 * constants and reports whether the output is finite. The others wire particular patches: feedback
 * loops with a gain of 9 that is later turned down, and sample players. What is judged is mainly
 * the state that the bad values leave behind.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/MediaPatch.h"

// One module with a constant at each input, alone or in several voices.
class FedModule {
public:
    // If Add() gives null for the type, nothing is wired and Play() returns true, so such a type
    // passes without being checked.
    FedModule(int32_t type, int32_t voices) {
        TSModul* instrument = mDoc.Add(ModuleType::kInstrument);
        instrument->mpInstr->SetVoices(voices);
        mModule = mDoc.Add(type, instrument);
        if (!mModule) return;
        for (int32_t i = 0; i < mModule->mNumInPorts && i < 40; ++i) {
            TSModul* constant = mDoc.Add(ModuleType::kConstant, instrument);
            // A constant that Wire() refuses is left out, so an index into mConstants counts wired
            // inputs and can differ from the port number. If port 1 were refused, index 1 would
            // mean port 2.
            if (mDoc.Wire(constant, 0, mModule, i)) mConstants.push_back(constant);
        }
        // A module without outputs has nothing to wire to the audio out, so it is made active by
        // hand.
        mModule->mAlwaysActive = mModule->mNumOutPorts == 0;
        // All that it puts out is heard.
        TSModul* out = mDoc.Add(ModuleType::kAudioOut);
        for (int32_t i = 0; i < std::min(mModule->mNumOutPorts, 2); ++i) {
            TSModul* sum = mDoc.Add("}", instrument);
            TSModul* terminal = mDoc.Add(ModuleType::kOut, instrument);
            mDoc.Wire(mModule, i, sum, 0);
            mDoc.Wire(sum, 0, terminal, 0);
            mDoc.Wire(instrument, i, out, i);
        }
    }

    // Sets all constants, or just mConstants[only] while the others keep their last value. False
    // means that something in this one block was not finite; callers that send hostile values
    // ignore the result.
    bool Play(float value, int32_t only = -1) {
        if (!mModule) return true;
        for (size_t i = 0; i < mConstants.size(); ++i)
            if (only < 0 || size_t(only) == i) mConstants[i]->SetRangeMin(value);
        mDoc.ensemble.UpdateModulesFull();
        for (float sample : mDoc.Play(256))
            if (!std::isfinite(sample)) return false;
        // At most two ports are wired to the audio out, so the output values are read as well, for
        // voice 0 only. Without state memory there is nothing to read.
        const ModuleRuntimeRecord* record = mModule->mpMem;
        for (int32_t k = 0; record && record->mpState && k < mModule->mNumOutPorts; ++k)
            if (!std::isfinite(mModule->GetOutputValue(0, k))) return false;
        return true;
    }
    // The same again, long enough for what has gone wrong to fade.
    float Listen(float value) {
        // The step from 0 to value gives inputs that wait for a rising edge something to react to.
        // Together with the loop below, 23 blocks of 256 pass before anything is measured.
        for (const float gate : {0.0f, value, value}) Play(gate);
        for (int i = 0; i < 20; ++i) mDoc.Play(256);
        float sum = 0;
        // One NaN or infinity among the samples makes the whole sum non-finite, so the caller
        // needs to test only the result.
        for (float sample : mDoc.Play(6000)) sum += std::fabs(sample);
        return sum;
    }
    void Restart() {
        MarkTreeForAudioStart(mDoc.Root());
        mDoc.ensemble.UpdateModulesFull();
    }

    int32_t CountInputs() const { return static_cast<int32_t>(mConstants.size()); }

private:
    TestDocument mDoc;
    TSModul* mModule;
    std::vector<TSModul*> mConstants;
};

// Whatever arrives at its inputs, a module stays inside its memory, and sounds again when audio has been off and on.
TEST(HostileSignals, DoNoLastingHarmToAnyModule) {
    using Limits = std::numeric_limits<float>;
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        const bool isStructure =
            type <= ModuleType::kReceive || type == ModuleType::kAudioIn || type == ModuleType::kAudioOut;
        if (!descriptor || isStructure) continue;
        SCOPED_TRACE(std::to_string(type) + " " + descriptor->mName);
        for (int32_t voices : {1, 5}) {
            FedModule module(type, voices);
            // 3e9 lies beyond the largest int32_t, 2147483647, which matters wherever an input is
            // turned into an index. 1e-40 is denormal, below the smallest normal float of about
            // 1.2e-38.
            for (float value : {Limits::infinity(), -Limits::infinity(), Limits::quiet_NaN(), 3e9f, -3e9f, 1e-40f})
                module.Play(value);
            module.Restart();
            EXPECT_TRUE(module.Play(0.3f)) << voices << " voices";
        }
    }
}

// Nobody has to stop the sound for that.
TEST(HostileSignals, AreForgottenWhenTheyHaveGone) {
    using Limits = std::numeric_limits<float>;
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        const bool isStructure =
            type <= ModuleType::kReceive || type == ModuleType::kAudioIn || type == ModuleType::kAudioOut;
        if (!descriptor || isStructure || type == ModuleType::kGeiger) continue;  // its clicks come by chance
        SCOPED_TRACE(std::to_string(type) + " " + descriptor->mName);
        for (int32_t voices : {1, 5}) {
            // The second module never meets a bad value and serves as the yardstick. If it is
            // silent at 0.3 too, silence is not held against the first.
            FedModule module(type, voices), unharmed(type, voices);
            const float expected = unharmed.Listen(0.3f);
            // There is no Restart() here, and the same module takes both values, so the NaN round
            // starts from whatever the infinity left.
            for (float value : {Limits::infinity(), Limits::quiet_NaN()}) {
                module.Play(value);
                const float heard = module.Listen(0.3f);
                EXPECT_TRUE(std::isfinite(heard)) << voices << " voices, after " << value;
                EXPECT_TRUE(heard > 0 || expected == 0)
                    << voices << " voices, after " << value << ": " << heard << " " << expected;
            }
        }
    }
}

TEST(HostileSignals, LeaveAFeedbackThatIsTurnedDown) {
    HeardDocument doc;
    TSModul *delay = doc.Add("Single Delay"), *sum = doc.Add("+"), *feedback = doc.Add("X"), *amount = doc.Constant(9);
    TSModul* signal = doc.Add(ModuleType::kAudioSmoother);
    doc.Wire(doc.Constant(1), 0, signal, 0);
    doc.Wire(signal, 0, sum, 0);
    doc.Wire(sum, 0, delay, 1);
    doc.Wire(doc.Constant(5), 0, delay, 0);
    doc.Wire(delay, 0, feedback, 0);
    doc.Wire(amount, 0, feedback, 1);
    doc.Wire(feedback, 0, sum, 1);
    doc.Hear(delay);
    // With a gain of 9 the sum runs 1, 10, 91 and so on, and would leave the range of a float
    // after some 40 passes.
    doc.Play(44100);
    amount->SetRangeMin(0.96f);  // as long as a large room
    doc.Play(3 * 44100);
    // The loop settles where x = 1 + 0.96 * x, so x = 1 / 0.04 = 25. Starting from 0, it takes
    // about 190 passes to come within 0.01.
    EXPECT_NEAR(doc.Heard(), 25, 0.01);
}

TEST(HostileSignals, LeaveALoopOfEventsThatIsTurnedDown) {
    for (const bool isClocked : {false, true}) {
        HeardDocument doc;
        TSModul *sum = doc.Add("+"), *feedback = doc.Add("X"), *amount = doc.Constant(9), *clock = doc.Add("Clock Osc");
        // Either module takes the looped value at input 1. Input 0 gets the clock for kValue and
        // the constant 10 for the delay.
        TSModul* const step = doc.Add(isClocked ? ModuleType::kValue : ModuleType::kSingleDelay);
        doc.Wire(doc.Constant(100), 0, clock, 0);
        doc.Wire(doc.Constant(1), 0, clock, 3);
        doc.Wire(isClocked ? clock : doc.Constant(10), 0, step, 0);
        doc.Wire(sum, 0, step, 1);
        doc.Wire(step, 0, feedback, 0);
        doc.Wire(amount, 0, feedback, 1);
        doc.Wire(feedback, 0, sum, 0);
        doc.Wire(doc.Constant(1), 0, sum, 1);
        doc.Hear(step);
        doc.Play(44100);
        amount->SetRangeMin(0.5f);
        doc.Play(3 * 44100);
        // Here x = 1 + 0.5 * x gives 2. From 0 the rounds run 1, 1.5, 1.75, and the eighth is
        // within 0.01.
        EXPECT_NEAR(doc.Heard(), 2, 0.01) << (isClocked ? "clocked" : "delayed");
    }
}

// They must not fade out from what is no number.
TEST(HostileSignals, LeaveSamplersWithTheNextNote) {
    for (const int32_t type : {ModuleType::kSampler, ModuleType::kSamplerLoop, ModuleType::kResynth,
                               ModuleType::kPitchFormer, ModuleType::kGrainCloud}) {
        MediaPatch patch(type);
        patch.AddSample(MediaPatch::Tone(441, 44100));
        const char* const gate = type == ModuleType::kSampler ? "Trig" : "G";
        patch.Set("P", 60);
        // NaN has to come first: the notes at amplitude 1 then follow notes that were played with
        // it, and only what sounds after the last one is measured.
        for (const float amplitude : {std::numeric_limits<float>::quiet_NaN(), 1.0f}) {
            patch.Set({{"A", amplitude}, {gate, 1}});
            patch.Play(1500);
            patch.Set(gate, 1);
            patch.Play(1500);
        }
        EXPECT_GT(MediaPatch::Peak(patch.Play(4410)), 0.1f) << type;
    }
}

TEST(HostileSignals, MoveNoPlayerOutOfItsSample) {
    // Relies on the player types having consecutive numbers.
    for (int32_t type = ModuleType::kSampler; type <= ModuleType::kSampleLookup; ++type) {
        MediaPatch patch(type);
        TAudioFileMapEntry* zone = patch.AddSample(MediaPatch::Tone(441, 4410));
        zone->SetLoop(1000, 2000);
        zone->SetLoopOn(true);
        for (int32_t i = 0; i < patch.module->mNumInPorts; ++i) {
            const std::string input = patch.module->mppInPort[i]->mLabel.Text();
            // One patch serves all inputs of a type, so 0.5 comes last and leaves an ordinary
            // value behind before the next input has its turn.
            for (const float value : {std::numeric_limits<float>::quiet_NaN(), 3e9f, -3e9f, 0.5f}) {
                patch.Set(input, value);
                // Names that the module lacks are skipped. The clock is repeated so that a player
                // that moves on by clocks takes several steps with the bad value.
                for (const char* start : {"Trig", "G", "Clk", "Clk", "Clk", "Clk"}) {
                    if (patch.sources.count(start)) patch.Set(start, 1);
                    // The limit lies above 3e9 because an input that scales the sound may pass
                    // such a value on.
                    EXPECT_LE(MediaPatch::Peak(patch.Play(50)), 1e10f) << type << ", " << input << " " << value;
                }
            }
        }
    }
}

TEST(HostileSignals, AreForgottenByTheInputThatBroughtThem) {
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        const bool isStructure =
            type <= ModuleType::kReceive || type == ModuleType::kAudioIn || type == ModuleType::kAudioOut;
        if (!descriptor || isStructure) continue;
        // The count is known only once the constants are wired, so a throwaway module supplies it.
        // No more than the first six wired inputs are tried.
        for (int32_t input = 0; input < std::min(FedModule(type, 1).CountInputs(), 6); ++input) {
            FedModule module(type, 1);
            module.Play(0.3f);
            module.Play(std::numeric_limits<float>::infinity(), input);
            // Each value differs from the one before, and 0 is followed by 0.3, so inputs that act
            // on a change or on a rising edge both get the chance to replace the infinity.
            for (const float value : {0.4f, 0.0f, 0.3f}) module.Play(value, input);
            EXPECT_TRUE(module.Play(0.4f, input)) << type << " " << descriptor->mName << ", input " << input;
        }
    }
}
