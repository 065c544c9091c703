#include "dsp/kernels/KernelSet.h"

// What lamps and meters show of a signal: its power, which falls slowly, and the highest since they last looked.
struct LevelMeter {
    enum Input { kIn, kNumInputs };
    enum Word { kPeak, kLevel, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        const float power = v.Input(kIn) * v.Input(kIn);
        if (power > v[kLevel]) {
            v[kLevel] = power;
            v[kPeak] = Max(power, v[kPeak]);
        }
        v[kLevel] = KeepNormal(v[kLevel] * v.Rate());
    }
};

static const KernelRegistration kernels{{ModuleType::kLevelLamp, {RenderMono<LevelMeter>}},
                                        {ModuleType::kLevelMeter, {RenderMono<LevelMeter>}}};
