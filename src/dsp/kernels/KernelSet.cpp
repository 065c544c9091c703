#include "dsp/kernels/KernelSet.h"

#include <array>

static std::array<KernelSet, kNumModuleTypes>& Table() {
    static std::array<KernelSet, kNumModuleTypes> table;
    return table;
}

KernelRegistration::KernelRegistration(std::initializer_list<TypeKernels> list) {
    for (const TypeKernels& entry : list) Table()[entry.type] = entry.kernels;
}

const KernelSet& GetKernelSet(int32_t type) { return Table()[type]; }
