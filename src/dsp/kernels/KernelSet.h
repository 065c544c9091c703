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
    ModuleKernel wide8 = nullptr;        // up to 8, all at once; see Wide

    bool IsEmpty() const { return !(mono || poly || simd4 || simd8 || simdN || simdNSecond); }
};

// Some processors compute eight voices at once (AVX2). The kernel for them is the same template as for four, with
// Float8 in place of Float4, and stands in its KernelSet as Wide<kernel>. This compiles it for such processors, with
// all that it calls, and nothing else of the program. It depends on inlining, which sanitizers and builds without
// optimisation lack, and clang doesn't trust: there are no such kernels then.
template <ModuleKernel kernel>
[[gnu::flatten, gnu::target("avx2")]] void RunWide(ModuleRuntimeRecord* record) {
    kernel(record);
}
#if defined(__OPTIMIZE__) && !defined(SANITIZED) && !defined(__clang__)
template <ModuleKernel kernel>
constexpr ModuleKernel Wide = RunWide<kernel>;
#else
template <ModuleKernel>
constexpr ModuleKernel Wide = nullptr;
#endif

template <class Sound>
[[gnu::flatten]] void RenderMono(ModuleRuntimeRecord* record) {
    Sound::Render(MonoVoice<Sound>(record));
}
template <class Sound>
[[gnu::flatten]] void RenderPoly(ModuleRuntimeRecord* record) {
    ArrayVoice<Sound, float> v(record);
    for (int32_t i = record->mNumVoices; i > 0; --i, v.Next()) Sound::Render(v);
}
template <class Sound, int groups>  // 0: as many as the record has
[[gnu::flatten]] void RenderGroups(ModuleRuntimeRecord* record) {
    ArrayVoice<Sound, Float4, groups> v(record);
    for (int32_t i = groups ? groups : record->mNumGroups; i > 0; --i, v.Next()) Sound::Render(v);
}
template <class Sound>
void RenderEight(ModuleRuntimeRecord* record) {
    Sound::Render(ArrayVoice<Sound, Float8, 2>(record));
}

template <class Sound>
constexpr KernelSet MonoAndPolyKernels() {
    return {RenderMono<Sound>, RenderPoly<Sound>};
}
template <class Sound>
constexpr KernelSet AllKernels() {
    return {RenderMono<Sound>,      RenderPoly<Sound>,      RenderGroups<Sound, 1>,  RenderGroups<Sound, 2>,
            RenderGroups<Sound, 0>, RenderGroups<Sound, 0>, Wide<RenderEight<Sound>>};
}

// The sounds of a file announce themselves, by a constant object of this class beside them.
//
//     static const KernelRegistration oscillators{{ModuleType::kSawtooth, AllKernels<Sawtooth>()}, ...};
struct TypeKernels {
    int32_t type;
    KernelSet kernels = {};
    // For types whose state isn't words alone: one struct per voice.
    VoiceStates* (*makeStates)(TSModul*, int32_t voices) = nullptr;
    // For types whose sound follows the instance (its ports, quality or curve); an empty set: it is silent.
    KernelSet (*choose)(const TSModul*) = nullptr;
};
struct KernelRegistration {
    KernelRegistration(std::initializer_list<TypeKernels> list);
};

KernelSet GetKernelSet(const TSModul* module);  // empty for a module that computes nothing at audio rate
VoiceStates* MakeVoiceStates(TSModul* module, int32_t voices);  // null for types whose state is words alone
