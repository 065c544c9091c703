/*
 * Keeps one entry per module type, filled by registrations and read when a module needs kernels or
 * voice states. A type registered twice keeps the later entry.
 */
#include "dsp/kernels/KernelSet.h"

#include <array>

#include "model/graph/TSModul.h"

static std::array<TypeKernels, kNumModuleTypes>& Table() {
    // Built at first use, so registrations in other files may run in whatever order.
    static std::array<TypeKernels, kNumModuleTypes> table;
    return table;
}

KernelRegistration::KernelRegistration(std::initializer_list<TypeKernels> list) {
    for (const TypeKernels& entry : list) Table()[entry.type] = entry;
}

KernelSet GetKernelSet(const TSModul* module) {
    const TypeKernels& entry = Table()[module->mType];
    return entry.choose ? entry.choose(module) : entry.kernels;
}

VoiceStates* MakeVoiceStates(TSModul* module, int32_t voices) {
    auto* make = Table()[module->mType].makeStates;
    return make ? make(module, voices) : nullptr;
}
