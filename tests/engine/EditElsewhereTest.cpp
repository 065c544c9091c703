/*
 * Checks for nearly all module types that a sounding module isn't disturbed by edits around it.
 * Two equal SoundingModules are built, only one of them is edited, and both then play the same
 * number of frames. After each step their inner states are compared bit by bit, which finds a
 * restart or a lost event even where it can't be heard. Both have to be played equally often, or
 * they would differ for that reason alone.
 */
#include <gtest/gtest.h>

#include <bit>
#include <set>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "media/samples/TAudioFileMap.h"
#include "media/tables/TRealArray.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/TestTone.h"

namespace {

// One module that has heard some events and holds the last of them, while its audio inputs move on. Another instrument
// is there to be edited.
class SoundingModule {
public:
    SoundingModule(int32_t type, int32_t voices, bool legacy, bool prefersEvents, const ZA::GP::FileName& sound) {
        mDoc.ensemble.mLegacyModeOff = !legacy;
        // Holds back updates while the patch is built. The flag has to be cleared again before
        // UpdateModulesFull, which then takes everything over at once.
        mDoc.host.busy = true;  // one update is enough
        mInstrument = mDoc.Instrument(voices);
        mModule = mDoc.Add(type, mInstrument);
        if (mModule->mpSampleMap) mModule->mpSampleMap->AddSampleFile(sound);
        if (mModule->mpArrayParams) TRealArray::LoadForModule(sound, mModule);
        for (int32_t i = 0; i < mModule->mNumInPorts; ++i) Feed(i, prefersEvents);
        if (mModule->mNumOutPorts) mDoc.Hear(mModule);
        mOther = mDoc.Instrument(2);
        mOscillator = mDoc.Add("Sine", mOther);
        mDoc.Hear(mOscillator, 0, 1);
        mDoc.host.busy = false;
        mDoc.ensemble.UpdateModulesFull();
        mDoc.ensemble.mAudioEngine->ClockStart(true, kGuiContext);
        // Moves the sources one at a time through four places of their range. For a gate from -0.5
        // to 2 that gives 1.75, -0.5, 0.5 and 1, so it goes up, down and up again and is left up.
        for (const float place : {0.9f, 0.0f, 0.4f, 0.6f}) {
            for (const Source& source : mSources) {
                source.constant->SetRangeMin(source.low + place * (source.high - source.low));
                mDoc.Play(100);
            }
        }
    }

    // The steps build on one another and must run in order: 1 to 3 go back and forth in the
    // history that step 0 has added to. Up to step 4 the edits concern the other instrument; step
    // 5 adds listeners right next to the module.
    void Edit(int32_t step) {
        TSModul* added = nullptr;
        switch (step) {
            case 0:
                added = mDoc.Add("Pulse", mOther);
                mDoc.Wire(mOscillator, 0, added, 0);
                break;
            case 1: mDoc.Undo(); break;
            case 2: mDoc.Undo(); break;
            case 3: mDoc.Redo(); break;
            case 4: mDoc.Delete(mOscillator); break;
            case 5:  // next to it, and listening to it
                for (int32_t i = 0; i < mModule->mNumOutPorts; ++i)
                    mDoc.Wire(mModule, i, mDoc.Add(ModuleType::kInvert, mInstrument), 0);
                break;
        }
    }
    // Has to match the cases above, as the test counts up to it.
    static constexpr int32_t kNumEdits = 6;

    // What it has in mind.
    std::vector<uint32_t> Play() {
        mDoc.Play(37);
        std::vector<uint32_t> words;
        if (!mModule->mpMem) return words;
        const ModuleRuntimeRecord& record = *mModule->mpMem;
        for (int32_t k = 0; record.mpState && k < record.mNumStateWords; ++k)
            words.insert(words.end(), record.Word<uint32_t>(k), record.Word<uint32_t>(k) + record.mNumVoices);
        for (int32_t voice = 0; record.mpVoiceStates && voice < record.mNumVoices; ++voice)
            words.push_back(std::bit_cast<uint32_t>(record.mpVoiceStates->GetPlayPosition(voice)));
        return words;
    }
    bool Adapts() const { return mModule->HasAdaptivePorts(); }

private:
    struct Source {
        TSModul* constant;
        float low, high;
    };

    // In a macro, since a structure has no room for the sources of forty inputs.
    void Feed(int32_t index, bool prefersEvents) {
        // Gives one input a source of its own. An adaptive input gets events or audio as the
        // caller prefers, any other gets what it is made for.
        const TInPort& input = *mModule->mppInPort[index];
        const InputPortEntry& entry = *input.GetDescriptorEntry();
        TSModul* macro = mDoc.Add(ModuleType::kMacro, mInstrument);
        TSModul* signal = mDoc.Constant(0, macro);
        if (input.IsAdaptive() ? prefersEvents : input.IsEvent()) {
            // A gate gets a range that crosses zero instead of the port's own, so that it is both
            // opened and closed on the way.
            const bool isGate = entry.mMin < 0 || entry.mCreateControl < kFader;
            mSources.push_back({signal, isGate ? -0.5f : entry.mMin, isGate ? 2.0f : entry.mMax});
        } else {
            // Each audio input gets a different value for its sine, 10 for input 0 and 11 for
            // input 1, so inputs that were mixed up would show.
            signal->SetRangeMin(static_cast<float>(10 + index));
            TSModul* sine = mDoc.Add(ModuleType::kSine, macro);
            mDoc.Wire(signal, 0, sine, 0);
            mDoc.Wire(mDoc.Constant(1, macro), 0, sine, 1);
            signal = sine;
        }
        mDoc.Wire(signal, 0, mDoc.Add(ModuleType::kOut, macro), 0);
        mDoc.Wire(macro, 0, mModule, index);
    }

    HeardDocument mDoc;
    TSModul *mInstrument, *mModule, *mOther, *mOscillator;
    std::vector<Source> mSources;
};

}  // namespace

TEST(EveryType, GoesOnWhileSomethingElseIsEdited) {
    // Grains are thrown by dice that all documents share. Snap Value [] tells all its elements with every update.
    const std::set<int32_t> unlike = {ModuleType::kGrainCloud, ModuleType::kCloudDelay, ModuleType::kSnapValueArray};
    const TestTone tone;
    for (int32_t type = ModuleType::kReceive + 1; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        if (!descriptor || type == ModuleType::kAudioOut || unlike.count(type)) continue;
        // The three bits of way choose the voices, legacy mode and events: way 6 means one voice,
        // legacy, on events.
        for (int32_t way = 0; way < 8; ++way) {
            const int32_t voices = way & 1 ? 5 : 1;
            const bool legacy = way & 2, prefersEvents = way & 4;
            SoundingModule edited(type, voices, legacy, prefersEvents, tone.file);
            SoundingModule left(type, voices, legacy, prefersEvents, tone.file);
            // The ways from 4 on differ from the first four only at adaptive inputs. A module
            // without any would just repeat them.
            if (prefersEvents && !edited.Adapts()) break;
            for (int32_t step = 0; step < SoundingModule::kNumEdits; ++step) {
                edited.Edit(step);
                const std::vector<uint32_t> found = edited.Play(), expected = left.Play();
                const auto at = std::mismatch(found.begin(), found.end(), expected.begin(), expected.end()).first;
                if (at == found.end()) continue;
                // Reports and goes on, so one run shows all types that fail. Dividing by the
                // voices turns the position into a word: with five voices, entry 12 belongs to
                // word 2.
                ADD_FAILURE() << descriptor->mName << ", " << voices << " voices" << (legacy ? ", legacy" : "")
                              << (prefersEvents ? ", on events" : "") << ", edit " << step << ": word "
                              << (at - found.begin()) / voices << " is " << std::bit_cast<float>(*at);
                // Once the two have parted, later steps would differ as well, so the next way is
                // tried.
                break;
            }
        }
    }
}
