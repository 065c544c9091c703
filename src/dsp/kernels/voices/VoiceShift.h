/*
 * Gives each voice's signal to another voice, or drops it at the edge if wrapping is off. Choose
 * takes ByOne or ByTarget, depending on whether input 1 is wired. The handlers store what these
 * kernels read: one wrap flag for all voices and a shift for each.
 */
#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"

// Moves the signals of voices to other voices.
struct VoiceShift {
    enum Word { kOut, kWrap, kShift };  // the wrap flag is kept by the first voice

    // By one voice, as long as no shift is wired.
    static void ByOne(ModuleRuntimeRecord* record) {
        const float* in = record->mppInputs[0];
        float* out = record->Word(kOut);
        const int32_t last = record->mNumVoices - 1;
        // With four voices, 0 to 2 go to 1 to 3, and voice 3 comes back to 0 if it wraps.
        std::copy_n(in, last, out + 1);
        out[0] = *record->Word<int32_t>(kWrap) ? in[last] : 0;
    }

    static void ByTarget(ModuleRuntimeRecord* record) {
        const float* in = record->mppInputs[0];
        const int32_t* shift = record->Word<int32_t>(kShift);
        const int32_t voices = record->mNumVoices;
        float* out = record->Word(kOut);
        std::fill_n(out, voices, 0.0f);
        for (int32_t i = 0; i < voices; ++i) {
            int32_t target = i + shift[i];
            if (target < 0 || target >= voices) {
                if (!*record->Word<int32_t>(kWrap)) continue;
                // The remainder of a negative number is negative: with four voices, -5 gives -1,
                // then 3.
                target = (target % voices + voices) % voices;
            }
            // Several voices may meet in one target, so they are added, to outputs cleared before.
            out[target] += in[i];
        }
    }

    static KernelSet Choose(const TSModul* module) {
        const ModuleKernel kernel = module->mppInPort[1]->mpSource ? ByTarget : ByOne;
        return {kernel, kernel};
    }

    static void SetWrap(EventVoice v, float on) { *v.Record()->Word<int32_t>(kWrap) = on > 0; }
    static void SetShift(EventVoice v, float voices) {
        // NaN becomes 0. The limit keeps the conversion and the later sum in range.
        const float shift = voices == voices ? std::clamp(std::round(voices), -1024.0f, 1024.0f) : 0;
        v.Get<int32_t>(kShift) = static_cast<int32_t>(shift);
    }
};
