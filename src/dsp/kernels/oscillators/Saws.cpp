#include "dsp/kernels/oscillators/Sawtooth.h"

static const KernelRegistration kernels{
    {170, AllKernels<Sawtooth>()},
};
static const HandlerRegistration handlers{
    {34, BothHandlers<PitchToFrequency>()},
    {35, BothHandlers<PitchToStep>()},
};
