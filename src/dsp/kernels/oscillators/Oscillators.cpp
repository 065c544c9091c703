#include "dsp/kernels/oscillators/BiPulse.h"
#include "dsp/kernels/oscillators/BiSaw.h"
#include "dsp/kernels/oscillators/Impulse.h"
#include "dsp/kernels/oscillators/Noise.h"
#include "dsp/kernels/oscillators/ParPwm.h"
#include "dsp/kernels/oscillators/Pulse.h"
#include "dsp/kernels/oscillators/PulseRamps.h"
#include "dsp/kernels/oscillators/RampOsc.h"
#include "dsp/kernels/oscillators/SawFM.h"
#include "dsp/kernels/oscillators/SawPulse.h"
#include "dsp/kernels/oscillators/Sine.h"
#include "dsp/kernels/oscillators/StepWave.h"
#include "dsp/kernels/oscillators/TriParSymm.h"
#include "dsp/kernels/oscillators/TriSync.h"
#include "dsp/kernels/oscillators/Triangle.h"

static KernelSet ChooseRampOsc(const TSModul* module) {
    switch (module->mOptionBits & TSModul::kModeMask) {
        case 0: return MonoAndPolyKernels<RampOsc<false>>();
        case 1: return MonoAndPolyKernels<RampOsc<true>>();
        default: return MonoAndPolyKernels<RampOscHiRes>();
    }
}

static const KernelRegistration kernels{
    {171, AllKernels<SawFM>()},
    {172, AllKernels<SawSync>()},
    {173, AllKernels<SawPulse>()},
    {174, AllKernels<BiSaw>()},
    {175, AllKernels<Triangle>()},
    {176, AllKernels<TriFM>()},
    {177, AllKernels<TriSync>()},
    {178, AllKernels<TriParSymm>()},
    {179, AllKernels<Parabol>()},
    {180, AllKernels<ParFM>()},
    {181, AllKernels<ParSync>()},
    {182, AllKernels<ParPwm>()},
    {183, AllKernels<Sine>()},
    {184, AllKernels<SineFM>()},
    {185, AllKernels<SineSync>()},
    {186, AllKernels<MultiSine>()},
    {187, AllKernels<Pulse>()},
    {188, AllKernels<PulseFM>()},
    {189, AllKernels<PulseSync>()},
    {190, AllKernels<Pulse1Ramp>()},
    {191, AllKernels<Pulse2Ramp>()},
    {192, AllKernels<BiPulse>()},
    {193, MonoAndPolyKernels<Impulse>()},
    {194, MonoAndPolyKernels<ImpulseFM>()},
    {195, MonoAndPolyKernels<ImpulseSync>()},
    {196, MonoAndPolyKernels<StepWave<4>>()},
    {197, MonoAndPolyKernels<RampWave<4>>()},
    {198, MonoAndPolyKernels<StepWave<5>>()},
    {199, MonoAndPolyKernels<RampWave<5>>()},
    {200, MonoAndPolyKernels<StepWave<6>>()},
    {201, MonoAndPolyKernels<RampWave<6>>()},
    {202, MonoAndPolyKernels<StepWave<8>>()},
    {203, MonoAndPolyKernels<RampWave<8>>()},
    {204, AllKernels<Noise>()},
    {205, AllKernels<Random>()},
    {206, MonoAndPolyKernels<Geiger>()},
    {207, {}, nullptr, ChooseRampOsc},
};

static const HandlerRegistration handlers{
    {18, BothHandlers<TriParSymm::SetWidth>()},   {19, BothHandlers<ParPwm::SetWidth>()},
    {20, BothHandlers<SetCorner<0, 4>>()},        {21, BothHandlers<SetCorner<0, 5>>()},
    {22, BothHandlers<SetCorner<0, 6>>()},        {23, BothHandlers<SetCorner<0, 8>>()},
    {24, BothHandlers<SetCorner<1, 8>>()},        {25, BothHandlers<SetCorner<2, 8>>()},
    {26, BothHandlers<SetCorner<3, 4>>()},        {27, BothHandlers<SetCorner<3, 8>>()},
    {28, BothHandlers<SetCorner<4, 5>>()},        {29, BothHandlers<SetCorner<4, 8>>()},
    {30, BothHandlers<SetCorner<5, 6>>()},        {31, BothHandlers<SetCorner<5, 8>>()},
    {32, BothHandlers<SetCorner<6, 8>>()},        {33, BothHandlers<SetCorner<7, 8>>()},
    {36, BothHandlers<TriParSymm::SetPitch>()},   {37, BothHandlers<PitchToHalfWaveStep>()},
    {38, BothHandlers<Sine::SetPitch>()},         {219, BothHandlers<Geiger::SetPitch>()},
    {220, BothHandlers<Geiger::SetRandomness>()},
};
