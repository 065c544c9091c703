#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"

// A straight ramp to each new value. While kStep is 0 it isn't called: its row in the catalogue says so.
struct AudioSmoother {
    enum Input { kNumInputs };
    enum Word { kOut, kStep, kTarget, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F step = v[kStep], rest(0.0f);
        const auto moves = step < rest || step > rest;
        if (!Any(moves)) return;
        const F next = v[kOut] + step;
        const auto arrives = moves && (next - v[kTarget]) * step > rest;
        v[kOut] = Select(arrives, v[kTarget], Select(moves, next, v[kOut]));
        if (Any(arrives)) v[kStep] = KeepIf(!arrives, step);  // else a new target's step could be lost
    }

    static void SetTarget(EventVoice v, float target) {
        const float milliseconds = v.Module()->mpParamX->rangeMax;
        v[kTarget] = target;
        v[kStep] = (target - v[kOut]) / (milliseconds * v.Rate());
    }
};
