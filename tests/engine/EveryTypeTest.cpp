/*
 * Runs through the numbers of the module types, past those without a descriptor, and checks
 * modules that are wired and played in small documents. The first test plays a module with one
 * voice and another of the same type with five, takes what their outputs say at the end of the
 * blocks and compares the two. The second adds modules while legacy mode is switched, and passes
 * if nothing breaks on the way. The third holds a button that is wired to one input after another,
 * and compares the document's mark of modification with the bytes it would save.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>
#include <thread>

#include "engine/AudioEngine.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/instruments/LegacyMode.h"
#include "model/parameters/TSrcVar.h"
#include "support/sound/TestTone.h"
#include "support/sound/WiredModule.h"

namespace {

using Traces = std::map<std::string, std::vector<float>>;  // by the output's place and label

// Takes one value per output and block, at the block's end, so a trace has 100 values from 100 *
// 137 = 13700 samples. What an output says within a block isn't seen. The number in front of the
// label keeps two outputs with the same label apart.
Traces Play(WiredModule& wired) {
    Traces traces;
    wired.doc.ensemble.mAudioEngine->ClockStart(true, kGuiContext);
    for (int32_t block = 0; block < 100; ++block) {
        wired.doc.Play(137);
        for (size_t i = 0; i < wired.listeners.size(); ++i) {
            const std::string label = std::to_string(i) + " " + wired.module->mppOutPort[i]->mLabel.Text();
            traces[label].push_back(wired.listeners[i]->GetOutputValue(wired.voice, 0));
        }
    }
    return traces;
}

// Adds up how far a trace is from less, or from 0 when less is empty: {1, -2} gives 3, and against
// {1, -1} it gives 1. A less that isn't empty must be at least as long as the trace.
float Loudness(const std::vector<float>& trace, const std::vector<float>& less = {}) {
    float sum = 0;
    for (size_t i = 0; i < trace.size(); ++i) sum += std::fabs(trace[i] - (less.empty() ? 0 : less[i]));
    return sum;
}

}  // namespace

TEST(EveryType, SpeaksOnEachOutputAndKeepsItsVoicesApart) {
    // They need more than signals to speak, and have tests of their own.
    const std::set<int32_t> waiting = {ModuleType::kOscReceive,  ModuleType::kMultiPicture, ModuleType::kSnapshot,
                                       ModuleType::kAudioIn,     ModuleType::kMouseArea,    ModuleType::kICReceive,
                                       ModuleType::kPolyDisplay, ModuleType::kMultiDisplay, ModuleType::kSystemInfo,
                                       ModuleType::kGIOPTest,    ModuleType::kOldQuantize,  ModuleType::kToVoice,
                                       ModuleType::kMonoTape,    ModuleType::kStereoTape,   ModuleType::kSyncPulse};
    // Their voices are random, or meant to differ or to mix.
    const std::set<int32_t> unlike = {ModuleType::kNoise,
                                      ModuleType::kRandom,
                                      ModuleType::kSlowRandom,
                                      ModuleType::kRandomizer,
                                      ModuleType::kSelectMax,
                                      ModuleType::kSelectMin,
                                      ModuleType::kVoiceShift,
                                      ModuleType::kAudioVoiceCombiner,
                                      ModuleType::kEventVoiceCombiner,
                                      ModuleType::kFromVoice,
                                      ModuleType::kEventTable,
                                      ModuleType::kAudioTable,
                                      ModuleType::kShaper2,
                                      ModuleType::kGrainDelay,
                                      ModuleType::kGrainCloud,
                                      ModuleType::kCloudDelay};
    // Outputs that are 0 again, or still, whenever a block ends.
    const std::set<std::string> resting = {"Compare/Equal =", "Geiger Clk", "Iteration Gate"};

    const TestTone tone;
    HeardDocument docs[2];
    for (int32_t type = ModuleType::kReceive + 1; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        if (!descriptor || !descriptor->mOutPorts.Count()) continue;
        if ((descriptor->mTraits & (kIsPanelControl | kHearsMidi)) || waiting.count(type)) continue;
        for (const bool prefersEvents : {false, true}) {
            WiredModule one(docs[0], type, 1, prefersEvents, tone.file),
                five(docs[1], type, 5, prefersEvents, tone.file);
            const Traces alone = Play(one);
            for (const auto& [label, trace] : Play(five)) {
                // The label "0 =" leaves " =" here, so the name becomes "Compare/Equal =", as it
                // stands in resting.
                const std::string name = descriptor->mName + label.substr(label.find(' '));
                SCOPED_TRACE(std::to_string(type) + " " + name + (prefersEvents ? " on events" : ""));
                if (resting.count(name)) continue;
                // at() throws if the module with one voice has no output of that number and label.
                EXPECT_GT(Loudness(alone.at(label)), 0);
                EXPECT_GT(Loudness(trace), 0);
                // The difference has to stay below a tenth of the sound: a trace with a loudness
                // of 50 passes with less than 5.
                EXPECT_TRUE(unlike.count(type) || Loudness(trace, alone.at(label)) < 0.1f * Loudness(trace));
            }
            if (!one.module->HasAdaptivePorts()) break;
        }
    }
}

// Its record is there before it runs.
TEST(EveryType, CanBeInsertedInLegacyModeAndSurvivesItsEnd) {
    for (int32_t type = ModuleType::kReceive + 1; type < kNumModuleTypes; ++type) {
        if (!GetModuleDescriptor(type)) continue;
        SCOPED_TRACE(type);
        HeardDocument doc;
        TSModul* instrument = doc.Instrument(4);
        // The module of each round stays, so the last switch meets two that were inserted under
        // different modes.
        for (const bool legacy : {true, false, true}) {
            SetLegacyMode(doc.ensemble, legacy);
            doc.Add(type, instrument);
            doc.Play(64);
        }
    }
}

// What is held isn't saved, so a question before closing would be needless, unless it has moved something else.
TEST(EveryType, AHeldButtonMarksTheDocumentWhereItMovesWhatIsSaved) {
    constexpr int32_t kGate = 2;
    for (int32_t type = ModuleType::kReceive + 1; type < kNumModuleTypes; ++type) {
        if (!GetModuleDescriptor(type)) continue;
        HeardDocument doc;
        TSModul* stack = doc.Add(ModuleType::kStackedMacro, doc.Instrument(1));
        for (int i = 0; i < 2; ++i) doc.Add(ModuleType::kMacro, stack);
        TSModul *const button = doc.Add(ModuleType::kButton, stack), *const module = doc.Add(type, stack);
        button->SetMode(kGate);
        module->mAlwaysActive = 1;
        const auto press = [&](bool down, EventContext ctx) {
            button->mpParamX->SetNormalizedValue(down, TSrcVar::kToAll, ctx);
        };
        for (int32_t input = 0; input < module->mNumInPorts; ++input) {
            // An input that doesn't take the button's wire is passed over.
            if (!doc.Wire(button, 0, module, input)) continue;
            for (const bool byMouse : {true, false}) {
                SCOPED_TRACE(GetModuleDescriptor(type)->mName + (" " + std::to_string(input)) +
                             (byMouse ? " mouse" : ""));
                // Taken anew for each press, so what the last release moved is in it already. The
                // history and the mark are cleared after it, and IsUnmodified then answers for
                // this press alone.
                const std::string saved = doc.Save();
                doc.ensemble.mCommandManager->ClearHistory();
                doc.ensemble.SetModifiedOutsideHistory(false, true);
                // The press with the audio context comes from a thread of its own; join() lets it
                // end before the document is looked at.
                if (byMouse)
                    press(true, kGuiContext);
                else
                    std::thread(press, true, kAudioContext).join();
                const bool marksAlways = type == ModuleType::kSnapValue;  // whatever moves it
                // Unmodified is expected exactly when the press left the saved bytes as they were.
                // A mark without a change fails as well as a change without a mark.
                EXPECT_EQ(doc.ensemble.IsUnmodified(), !marksAlways && doc.Save() == saved);
                press(false, kGuiContext);
            }
            doc.Unwire(module, input);
        }
    }
}
