#pragma once

#include <initializer_list>

#include "dsp/kernels/Voice.h"

// The kernels of one module type for each voice model. Any may be missing.
struct KernelSet {
    ModuleKernel mono = nullptr;
    ModuleKernel poly = nullptr;
    ModuleKernel simd4 = nullptr;  // up to 4 voices
    ModuleKernel simd8 = nullptr;  // up to 8
    ModuleKernel simdN = nullptr;
    ModuleKernel simdNSecond = nullptr;  // when modules are measured one by one

    bool IsEmpty() const { return !(mono || poly || simd4 || simd8 || simdN || simdNSecond); }
};

template <class Sound>
[[gnu::flatten]] void RenderMono(ModuleRuntimeRecord* record) {
    Sound::Render(MonoVoice<Sound>(record));
}
template <class Sound>
[[gnu::flatten]] void RenderPoly(ModuleRuntimeRecord* record) {
    const VoiceArrays<Sound> arrays(record);
    PolyVoice<Sound> v(record, arrays);
    for (int32_t i = record->mNumVoices; i > 0; --i, v.Next()) Sound::Render(v);
}
template <class Sound, int groups>  // 0: as many as the record has
[[gnu::flatten]] void RenderGroups(ModuleRuntimeRecord* record) {
    const VoiceArrays<Sound> arrays(record);
    FourVoices<Sound> v(record, arrays);
    for (int32_t i = groups ? groups : record->mNumGroups; i > 0; --i, v.Next()) Sound::Render(v);
}

template <class Sound>
constexpr KernelSet MonoAndPolyKernels() {
    return {RenderMono<Sound>, RenderPoly<Sound>};
}
template <class Sound>
constexpr KernelSet AllKernels() {
    return {RenderMono<Sound>,      RenderPoly<Sound>,      RenderGroups<Sound, 1>,
            RenderGroups<Sound, 2>, RenderGroups<Sound, 0>, RenderGroups<Sound, 0>};
}

// The sounds of a file announce themselves, by a constant object of this class beside them.
//
//     static const KernelRegistration oscillators{{ModuleType::kSawtooth, AllKernels<Sawtooth>()}, ...};
struct TypeKernels {
    int32_t type;
    KernelSet kernels = {};
    // For types whose state holds addresses: one struct per voice.
    VoiceStates* (*makeStates)(TSModul*, int32_t voices) = nullptr;
    // For types whose sound follows the instance (its ports, quality or curve); an empty set: it is silent.
    KernelSet (*choose)(const TSModul*) = nullptr;
};
struct KernelRegistration {
    KernelRegistration(std::initializer_list<TypeKernels> list);
};

KernelSet GetKernelSet(const TSModul* module);  // empty for a module that computes nothing at audio rate
VoiceStates* MakeVoiceStates(TSModul* module, int32_t voices);  // null for types whose state is words alone
