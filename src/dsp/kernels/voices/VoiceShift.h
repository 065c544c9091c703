#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"

// Moves the signals of voices to other voices.
struct VoiceShift {
    // The wrap flag and whether all voices move alike are kept by the first voice.
    enum Word { kOut, kWrap, kShift, kTarget, kUniform };
    static constexpr int32_t kNowhere = -1;

    // By one voice, as long as no shift is wired.
    static void ByOne(ModuleRuntimeRecord* record) {
        const float* in = record->mppInputs[0];
        float* out = record->Word(kOut);
        const int32_t last = record->mNumVoices - 1;
        std::copy_n(in, last, out + 1);
        out[0] = *record->Word<int32_t>(kWrap) ? in[last] : 0;
    }

    static void ByTarget(ModuleRuntimeRecord* record) {
        const float* in = record->mppInputs[0];
        const int32_t* target = record->Word<int32_t>(kTarget);
        float* out = record->Word(kOut);
        std::fill_n(out, record->mNumVoices, 0.0f);
        for (int32_t i = 0; i < record->mNumVoices; ++i)
            if (target[i] >= 0 && target[i] < record->mNumVoices) out[target[i]] += in[i];
    }

    static KernelSet Choose(const TSModul* module) {
        const ModuleKernel kernel = module->mppInPort[1]->mpSource ? ByTarget : ByOne;
        return {kernel, kernel};
    }

    static void Aim(ModuleRuntimeRecord* record, int32_t voice) {
        const int32_t voices = record->mNumVoices;
        const int32_t target = voice + record->Word<int32_t>(kShift)[voice];
        int32_t& aimed = record->Word<int32_t>(kTarget)[voice];
        if (*record->Word<int32_t>(kWrap))
            aimed = (target % voices + voices) % voices;
        else
            aimed = target >= 0 && target < voices ? target : kNowhere;
    }

    static void SetWrap(EventVoice v, float on) {
        if (v.Index() > 0) return;
        *v.Record()->Word<int32_t>(kWrap) = on > 0;
        for (int32_t i = 0; i < v.Record()->mNumVoices; ++i) Aim(v.Record(), i);
    }
    static void SetShift(EventVoice v, float voices) {
        const float shift = voices == voices ? std::clamp(std::round(voices), -1024.0f, 1024.0f) : 0;
        v.Get<int32_t>(kShift) = static_cast<int32_t>(shift);
        Aim(v.Record(), v.IsMono() ? 0 : v.Index());
    }
};
