#include "dsp/kernels/KernelSet.h"
#include "model/graph/TSModul.h"

// One sample of delay, in two halves: the output is there before anybody reads it, the input is taken after what feeds
// it has been computed. So loops that run through it close.
struct UnitDelay {
    enum Input { kIn, kNumInputs };
    enum Word { kStored, kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        // A touch of direct current keeps loops of single voices out of the slow smallest numbers.
        if constexpr (Voice::kLanes == 1)
            v[kOut] = v[kStored] + 1e-12f;
        else
            v[kOut] = v[kStored];
    }
};

struct UnitDelayStore : UnitDelay {
    template <class Voice>
    static void Render(Voice v) {
        v[kStored] = v.Input(kIn);
    }
};

static const KernelRegistration kernels{{ModuleType::kUnitDelay, AllKernels<UnitDelay>()}};

ModuleKernel UnitDelayStoreKernel(const TSModul* module) {
    return module->NumVoices() == 1 ? RenderMono<UnitDelayStore> : RenderPoly<UnitDelayStore>;
}
