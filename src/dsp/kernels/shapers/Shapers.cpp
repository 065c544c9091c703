#include "dsp/kernels/shapers/Shapers.h"

#include "dsp/kernels/shapers/Followers.h"
#include "dsp/kernels/shapers/Saturator2.h"

static const KernelRegistration kernels{
    {360, AllKernels<Saturator>()},     {361, MonoAndPolyKernels<Saturator2>()},
    {362, AllKernels<Clipper>()},       {363, AllKernels<ModClipper>()},
    {364, AllKernels<Mirror1>()},       {365, AllKernels<Mirror2>()},
    {366, AllKernels<Chopper>()},       {367, AllKernels<Shaper1>()},
    {368, AllKernels<Shaper2>()},       {369, AllKernels<Shaper3>()},
    {370, AllKernels<ParabolShaper>()}, {371, AllKernels<CubicShaper>()},
    {372, AllKernels<SlewLimiter>()},   {373, AllKernels<PeakDetector>()},
    {374, AllKernels<SampleAndHold>()}, {376, AllKernels<FrequencyDivider>()},
};

static const HandlerRegistration handlers{
    {335, BothHandlers<Saturator2::SetLevels>()},
    {336, BothHandlers<Saturator2::SetHardness>()},
    {337, BothHandlers<Saturator2::SetAsymmetry>()},
    {338, BothHandlers<Saturator2::SetOffset>()},
};
