#include "dsp/kernels/clocks/ClockOsc.h"
#include "model/graph/TSModul.h"

static KernelSet ChooseIteration(const TSModul* module) {
    return module->IsPerSecondOn() ? MonoAndPolyKernels<Iteration>() : KernelSet{};
}

static const KernelRegistration kernels{
    {241, MonoAndPolyKernels<ClockOsc>()},
    {242, MonoAndPolyKernels<StepSequencer<6>>()},
    {243, MonoAndPolyKernels<StepSequencer<8>>()},
    {244, MonoAndPolyKernels<StepSequencer<12>>()},
    {245, MonoAndPolyKernels<StepSequencer<16>>()},
    {413, {}, nullptr, ChooseIteration},
    {419, MonoAndPolyKernels<Timer>()},
    {447, MonoAndPolyKernels<TriggerToEvent>()},
    {448, MonoAndPolyKernels<PermanentToEvent>()},
    {449, MonoAndPolyKernels<SignalToGate>()},
};

static const HandlerRegistration handlers{
    {41, BothHandlers<ClockOsc::SetFrequency>()}, {42, BothHandlers<ClockOsc::Sync>()},
    {94, BothHandlers<Timer::Trigger>()},         {362, BothHandlers<Iteration::RunAtOnce>()},
    {375, BothHandlers<Iteration::Start>()},
};
static const StartHandlerRegistration iteration{413, BothHandlers<Iteration::SendFirst>()};
