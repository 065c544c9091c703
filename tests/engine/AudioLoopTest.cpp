/*
 * Checks that the loop the engine builds gives the same bits as the kernels called one after the
 * other. Two RandomInstruments start from the same seed, get the same edits and play the same
 * samples, one in each way, and their outputs are compared as memory. This only works while both
 * draw the same random numbers in the same order, so an edit made to one has to be made to the
 * other. PlaySample sets the engine's own loop aside for a block, so that the modules are computed
 * only by the way under test.
 */
#include "engine/AudioLoop.h"

#include <gtest/gtest.h>
#include <xmmintrin.h>

#include <cstring>
#include <random>

#include "dsp/kernels/KernelSet.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/instruments/VoiceCommands.h"
#include "support/sound/HeardDocument.h"

namespace {

// An instrument of any modules and wires, also in circles. It is played by the chain's code, or by calling one kernel
// after the other, none of which computes more than four voices at once.
class RandomInstrument {
public:
    // One to 17 voices, so counts that fill whole groups of four or eight occur as well as counts
    // that leave a remainder. byKernels must not influence what is drawn here, or the two
    // instruments would differ.
    RandomInstrument(uint32_t seed, bool byKernels) : mByKernels(byKernels), mRandom(seed) {
        const int32_t voices = 1 + Pick(17);
        mInstrument = mDoc.Instrument(voices);
        for (const int32_t type : {ModuleType::kNotePitch, ModuleType::kConstant, ModuleType::kSine, ModuleType::kNoise,
                                   ModuleType::kClipper, ModuleType::kSingleDelay, ModuleType::kAudioSmoother})
            Add(type);
        // The indices follow the order of the list above: 0 is the note pitch, 1 the constant, 2
        // the sine and 3 the noise.
        mModules[1]->SetRangeMin(0.7f);
        mDoc.Wire(mModules[0], 0, mModules[2], 0);
        for (const int32_t loud : {2, 3}) mDoc.Wire(mModules[1], 0, mModules[loud], mModules[loud]->mNumInPorts - 1);
        // One key for each voice, three semitones apart: 17 voices get the keys 30 to 78.
        for (int32_t i = 0; i < voices; ++i) mInstrument->mpInstr->NoteOn(30 + 3 * i, 1, false, kGuiContext);
    }

    void Edit() {
        static constexpr int32_t kTypes[] = {
            ModuleType::kAdd,      ModuleType::kSubtract,  ModuleType::kMultiply, ModuleType::kOnePole,
            ModuleType::kSelector, ModuleType::kSaturator, ModuleType::kSawtooth, ModuleType::kAudioVoiceCombiner};
        if (Pick(4) == 0) return Add(kTypes[Pick(std::size(kTypes))]);
        if (Pick(10) == 0) {
            // Both steps together leave the document as it was, so mModules and mSum still fit it.
            mDoc.Undo();
            return mDoc.Redo();
        }
        // The new number of voices is drawn before it is known whether it will be used, so this
        // uses up random numbers even when no command follows.
        if (const int32_t voices = 1 + Pick(17); Pick(10) == 0 && voices != mInstrument->mpInstr->GetVoices()) {
            CommandManager& manager = *mDoc.ensemble.mCommandManager;
            manager.Execute(new SetNumVoicesUndoCmd(mInstrument->mpInstr, mInstrument->mpInstr->GetVoices(), voices));
            return;
        }
        // Both ends are drawn from the same list, so a module can be wired to itself or to one
        // that comes before it. That is where the circles come from.
        TSModul *from = mModules[Pick(mModules.size())], *to = mModules[Pick(mModules.size())];
        if (to->mNumInPorts) mDoc.Wire(from, Pick(from->mNumOutPorts), to, Pick(to->mNumInPorts));
    }

    void PlaySample() {
        AudioEngine& engine = *mDoc.ensemble.mAudioEngine;
        // The empty loop lets ProcessBlock do its other work for one frame without computing
        // modules. The real one is put back at the end, since later edits and samples need it in
        // the engine.
        std::unique_ptr<AudioLoop> loop = std::exchange(engine.mpAudioLoop, std::make_unique<AudioLoop>());
        engine.ProcessBlock(nullptr, nullptr, 0, 0, 1);  // all but the modules
        const unsigned before = _mm_getcsr();
        // Sets flush-to-zero and denormals-are-zero for both ways alike, as tiny values would
        // otherwise come out differently. The old state is restored below.
        _mm_setcsr(before | 0x8040);
        if (mByKernels) {
            for (const AudioEngine::Entry& entry : engine.mChainModules) {
                // An entry with the eight-wide kernel runs simdN instead. The test for null keeps
                // a module that has no wide8 from matching by accident.
                const KernelSet kernels = GetKernelSet(entry.record->mpModule);
                (kernels.wide8 && entry.kernel == kernels.wide8 ? kernels.simdN : entry.kernel)(entry.record);
                entry.record->CopyAllFanOut();
            }
        } else {
            loop->Run();
        }
        _mm_setcsr(before);
        engine.mpAudioLoop = std::move(loop);
    }

    // An update leaves most inputs alone. Binding them again must change none.
    void ExpectBoundInputs() const {
        for (const TSModul* module : mDoc.ensemble.mReachedModules) {
            for (int32_t i = 0; i < module->mNumInPorts; ++i) {
                TInPort& input = *module->mppInPort[i];
                if (input.IsEvent()) continue;
                // A reference to the slot itself, while before is a copy of the pointer in it, so
                // the comparison shows whether binding has changed the slot.
                const float* const& values = module->mpMem->mppInputs[input.mHandlerId];
                const float* const before = values;
                input.mFlags |= TInPort::kRebind;
                input.BindAudioInput();
                ASSERT_EQ(before, values) << module->mpDescriptor->mName;
            }
        }
    }

    // A module without runtime memory adds nothing, so the length depends on which modules run.
    // That is why the sizes are compared before the contents.
    std::vector<float> GetOutputs() const {
        std::vector<float> all;
        for (const TSModul* module : mModules)
            for (int32_t voice = 0; module->mpMem && voice < module->mpMem->mNumVoices; ++voice)
                for (int32_t i = 0; i < module->mNumOutPorts; ++i) all.push_back(module->GetOutputValue(voice, i));
        return all;
    }

private:
    // The count must not be zero, as it is the divisor. Modules used as a source therefore need at
    // least one output.
    int32_t Pick(size_t count) { return static_cast<int32_t>(mRandom() % count); }
    void Add(int32_t type) {
        mModules.push_back(mDoc.Add(type, mInstrument));
        // The sums form a chain: the new one takes the previous sum and the new module, and is
        // then heard in its place. After three modules the last sum holds (first + second) +
        // third.
        TSModul* const sum = mDoc.Add(ModuleType::kAdd, mInstrument);  // of all, or they wouldn't run
        if (mSum) mDoc.Wire(mSum, 0, sum, 0);
        mDoc.Wire(mModules.back(), 0, sum, 1);
        mDoc.Hear(mSum = sum);
    }

    const bool mByKernels;
    std::mt19937 mRandom;
    HeardDocument mDoc;
    TSModul *mInstrument, *mSum = nullptr;
    std::vector<TSModul*> mModules;
};

}  // namespace

TEST(AudioLoop, ComputesWhatTheKernelsDoToTheLastBit) {
    for (uint32_t seed = 0; seed < 20; ++seed) {
        RandomInstrument code(seed, false), kernels(seed, true);
        for (int edit = 0; edit < 40; ++edit) {
            code.Edit();
            kernels.Edit();
            code.ExpectBoundInputs();
            for (int i = 0; i < 50; ++i) {
                code.PlaySample();
                kernels.PlaySample();
            }
            const std::vector<float> a = code.GetOutputs(), b = kernels.GetOutputs();
            ASSERT_EQ(a.size(), b.size());
            // Compares bits and not values: equal NaNs pass, while 0 and -0 count as different.
            ASSERT_EQ(std::memcmp(a.data(), b.data(), a.size() * sizeof(float)), 0) << "seed " << seed << ", " << edit;
        }
    }
}
