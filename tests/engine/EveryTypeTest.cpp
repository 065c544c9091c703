#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <set>
#include <thread>

#include "engine/AudioEngine.h"
#include "media/samples/TAudioFileMap.h"
#include "media/tables/TRealArray.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/instruments/LegacyMode.h"
#include "model/parameters/TSrcVar.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/TestTone.h"

namespace {

using Traces = std::map<std::string, std::vector<float>>;  // by the output's place and label

// One module in an instrument. Each input moves around its usual value, at a speed that differs from voice to voice,
// and each output is wired to a listener of its own.
class WiredModule {
public:
    static constexpr int32_t kVoice = 2;  // the one of several that is listened to; a single voice gets its signals

    WiredModule(int32_t type, int32_t voices, bool prefersEvents, const ZA::GP::FileName& sound) : mVoices(voices) {
        mDoc.host.busy = true;  // one update is enough
        mInstrument = mDoc.Instrument(voices);
        mModule = Add(type);
        if (mModule->mpSampleMap) mModule->mpSampleMap->AddSampleFile(sound);
        if (mModule->mpArrayParams) TRealArray::LoadForModule(sound, mModule);
        mVoiceNumber = voices > 1 ? Add(ModuleType::kVoiceInfo) : mDoc.Constant(kVoice + 1, mInstrument);
        for (int32_t i = 0; i < mModule->mNumInPorts; ++i) Feed(i, prefersEvents);
        TSModul* all = Add(ModuleType::kAdd);
        all->SetGrowMin(mModule->mNumOutPorts);
        all->ApplyGrowMin();
        for (int32_t i = 0; i < mModule->mNumOutPorts; ++i) {
            mListeners.push_back(Add(ModuleType::kInvert));  // takes events by their handler
            mDoc.Wire(mModule, i, mListeners.back(), 0);
            mDoc.Wire(mListeners.back(), 0, all, i);
        }
        mDoc.Hear(all);
        mDoc.host.busy = false;
        mDoc.ensemble.UpdateModulesFull();
    }

    bool Adapts() const { return mModule->HasAdaptivePorts(); }
    Traces Play() {
        Traces traces;
        mDoc.ensemble.mAudioEngine->ClockStart(true, kGuiContext);
        for (int32_t block = 0; block < 100; ++block) {
            mDoc.Play(mModule->Has(kHasDelayBuffer) ? 307 : 61);
            for (size_t i = 0; i < mListeners.size(); ++i) {
                const std::string label = std::to_string(i) + " " + mModule->mppOutPort[i]->mLabel.Text();
                traces[label].push_back(mListeners[i]->GetOutputValue(mVoices > 1 ? kVoice : 0, 0));
            }
        }
        return traces;
    }

private:
    TSModul* Add(int32_t type) { return mDoc.Add(type, mInstrument); }

    // In a macro, since a structure has no room for the sources of forty inputs.
    void Feed(int32_t index, bool prefersEvents) {
        const TInPort& input = *mModule->mppInPort[index];
        const InputPortEntry& entry = *input.GetDescriptorEntry();
        const bool swings = entry.mMin < 0 || entry.mCreateControl < kFader;  // signals and gates cross 0
        const float range = entry.mMax - entry.mMin;
        const bool counts = mModule->mType == ModuleType::kMultiplex16 && index == 0;  // through steps and bars
        const float lowest = counts ? entry.mMax : entry.mMin + range / 64;
        const float middle = swings ? entry.mDefault : std::max(entry.mDefault, lowest);
        const float depth = swings || counts ? 1.5f : range / 80;
        const bool isMono = !(input.mKind & 1) || mModule->IsForcedMono();

        TSModul* macro = Add(ModuleType::kMacro);
        const auto add = [&](int32_t type) { return mDoc.Add(type, macro); };
        TSModul *number = add(ModuleType::kIn), *pitch = add(ModuleType::kAdd), *sine = add(ModuleType::kSine),
                *signal = add(ModuleType::kAdd);
        mDoc.Wire(number, 0, pitch, 0);
        mDoc.Wire(mDoc.Constant(static_cast<float>(10 + index * 7 % 20), macro), 0, pitch, 1);
        mDoc.Wire(pitch, 0, sine, 0);
        mDoc.Wire(mDoc.Constant(depth, macro), 0, sine, 1);
        mDoc.Wire(sine, 0, signal, 0);
        mDoc.Wire(mDoc.Constant(middle, macro), 0, signal, 1);
        if (input.IsAdaptive() ? prefersEvents : input.IsEvent()) {
            TSModul* events = add(ModuleType::kAudioToEvent);
            mDoc.Wire(std::exchange(signal, events), 0, events, 0);
        }
        mDoc.Wire(signal, 0, add(ModuleType::kOut), 0);
        if (isMono)
            macro->SetMono();
        else
            mDoc.Wire(mVoiceNumber, 0, macro, 0);
        EXPECT_TRUE(mDoc.Wire(macro, 0, mModule, index)) << input.mLabel.c_str();
    }

    HeardDocument mDoc;
    int32_t mVoices;
    TSModul *mInstrument, *mModule, *mVoiceNumber;
    std::vector<TSModul*> mListeners;
};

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
                                      ModuleType::kGrainCloud,
                                      ModuleType::kCloudDelay};
    // Outputs that are 0 again, or still, whenever a block ends.
    const std::set<std::string> resting = {"Compare/Equal =", "Geiger Clk", "Iteration Gate"};

    const TestTone tone;
    for (int32_t type = ModuleType::kReceive + 1; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        if (!descriptor || !descriptor->mOutPorts.Count()) continue;
        if ((descriptor->mTraits & (kIsPanelControl | kHearsMidi)) || waiting.count(type)) continue;
        for (const bool prefersEvents : {false, true}) {
            WiredModule one(type, 1, prefersEvents, tone.file), five(type, 5, prefersEvents, tone.file);
            const Traces alone = one.Play();
            for (const auto& [label, trace] : five.Play()) {
                const std::string name = descriptor->mName + label.substr(label.find(' '));
                SCOPED_TRACE(std::to_string(type) + " " + name + (prefersEvents ? " on events" : ""));
                if (resting.count(name)) continue;
                EXPECT_GT(Loudness(alone.at(label)), 0);
                EXPECT_GT(Loudness(trace), 0);
                EXPECT_TRUE(unlike.count(type) || Loudness(trace, alone.at(label)) < 0.1f * Loudness(trace));
            }
            if (!one.Adapts()) break;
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
            if (!doc.Wire(button, 0, module, input)) continue;
            for (const bool byMouse : {true, false}) {
                SCOPED_TRACE(GetModuleDescriptor(type)->mName + (" " + std::to_string(input)) +
                             (byMouse ? " mouse" : ""));
                const std::string saved = doc.Save();
                doc.ensemble.mCommandManager->ClearHistory();
                doc.ensemble.SetModifiedOutsideHistory(false, true);
                if (byMouse)
                    press(true, kGuiContext);
                else
                    std::thread(press, true, kAudioContext).join();
                const bool marksAlways = type == ModuleType::kSnapValue;  // whatever moves it
                EXPECT_EQ(doc.ensemble.IsUnmodified(), !marksAlways && doc.Save() == saved);
                press(false, kGuiContext);
            }
            doc.Unwire(module, input);
        }
    }
}
