#include "dsp/kernels/KernelSet.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

static ModuleKernel PickFromKernelSet(const KernelSet& kernels, int32_t voices, bool simd, bool second) {
    if (voices == 1) return kernels.mono;
    if (!simd) return kernels.poly;
    ModuleKernel kernel = nullptr;
    if (second) {
        kernel = kernels.simdNSecond;
    } else {
        if (voices <= 4)
            kernel = kernels.simd4;
        else if (voices <= 8)
            kernel = kernels.wide8 && HasEightLanes() ? kernels.wide8 : kernels.simd8;
        if (!kernel) kernel = kernels.simdN;
    }
    return kernel ? kernel : kernels.poly;
}

// A module that adapts to its wires computes nothing at audio rate while it carries events. Delays do: they wait.
static bool WorksOnEvents(const TSModul* module) {
    return module->HasAdaptivePorts() && module->mAdaptState != TSModul::kAudio &&
           module->mType != ModuleType::kSingleDelay;
}

// The record decides how many voices there are: the kernel walks its arrays. A module that is off gets its record anew
// before it runs.
ModuleKernel ChooseModuleKernel(TSModul* module, bool second) {
    if (!module->mpMem || WorksOnEvents(module)) return nullptr;
    const int32_t voices = module->mStateBits & TSModul::kOff ? module->NumVoices() : module->mpMem->mNumVoices;
    if (module->mpDefinition && module->mpDefinition->HasOwnKernelChoice())
        return module->mpDefinition->ChooseKernel(module, voices);
    return PickFromKernelSet(GetKernelSet(module), voices, module->mpEnsemble->mApp->IsOptimizationOn(), second);
}
