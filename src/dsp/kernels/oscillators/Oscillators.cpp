/*
 * Connects the oscillators to the rest of the program through static registration objects, so
 * nothing here is called by name from outside. One table gives each module type its kernels, one
 * binds handler ids to functions that turn an event's value into voice words, and one adds reset
 * and followRate routines. The kernels rely on words that the handlers have prepared, such as the
 * gains that ParPwm::SetWidth stores.
 */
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
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"

// The mode picks the kernel: 0 restarts on sync without regard to where in the sample the crossing
// lay, 1 adds that part of the step, and every other value takes the 48-bit phase. The bits are
// masked first, so that other options don't disturb the choice.
static KernelSet ChooseRampOsc(const TSModul* module) {
    switch (module->mOptionBits & TSModul::kModeMask) {
        case 0: return MonoAndPolyKernels<RampOsc<false>>();
        case 1: return MonoAndPolyKernels<RampOsc<true>>();
        default: return MonoAndPolyKernels<RampOscHiRes>();
    }
}

// Kernels that compute in plain float, such as Impulse, Geiger and the RampOsc family, must stay
// with MonoAndPolyKernels, since they can't work on several lanes at once. kRampOsc has an empty
// set and a function in its place, because its kernel depends on the options of the single module.
static const KernelRegistration kernels{
    {ModuleType::kSawFM, AllKernels<SawFM>()},
    {ModuleType::kSawSync, AllKernels<SawSync>()},
    {ModuleType::kSawPulse, AllKernels<SawPulse>()},
    {ModuleType::kBiSaw, AllKernels<BiSaw>()},
    {ModuleType::kTriangle, AllKernels<Triangle>()},
    {ModuleType::kTriFM, AllKernels<TriFM>()},
    {ModuleType::kTriSync, AllKernels<TriSync>()},
    {ModuleType::kTriParSymm, AllKernels<TriParSymm>()},
    {ModuleType::kParabol, AllKernels<Parabol>()},
    {ModuleType::kParFM, AllKernels<ParFM>()},
    {ModuleType::kParSync, AllKernels<ParSync>()},
    {ModuleType::kParPwm, AllKernels<ParPwm>()},
    {ModuleType::kSine, AllKernels<Sine>()},
    {ModuleType::kSineFM, AllKernels<SineFM>()},
    {ModuleType::kSineSync, AllKernels<SineSync>()},
    {ModuleType::kMultiSine, AllKernels<MultiSine>()},
    {ModuleType::kPulse, AllKernels<Pulse>()},
    {ModuleType::kPulseFM, AllKernels<PulseFM>()},
    {ModuleType::kPulseSync, AllKernels<PulseSync>()},
    {ModuleType::kPulse1Ramp, AllKernels<Pulse1Ramp>()},
    {ModuleType::kPulse2Ramp, AllKernels<Pulse2Ramp>()},
    {ModuleType::kBiPulse, AllKernels<BiPulse>()},
    {ModuleType::kImpulse, MonoAndPolyKernels<Impulse>()},
    {ModuleType::kImpulseFM, MonoAndPolyKernels<ImpulseFM>()},
    {ModuleType::kImpulseSync, MonoAndPolyKernels<ImpulseSync>()},
    {ModuleType::kStepWave4, MonoAndPolyKernels<StepWave<4>>()},
    {ModuleType::kRampWave4, MonoAndPolyKernels<RampWave<4>>()},
    {ModuleType::kStepWave5, MonoAndPolyKernels<StepWave<5>>()},
    {ModuleType::kRampWave5, MonoAndPolyKernels<RampWave<5>>()},
    {ModuleType::kStepWave6, MonoAndPolyKernels<StepWave<6>>()},
    {ModuleType::kRampWave6, MonoAndPolyKernels<RampWave<6>>()},
    {ModuleType::kStepWave8, MonoAndPolyKernels<StepWave<8>>()},
    {ModuleType::kRampWave8, MonoAndPolyKernels<RampWave<8>>()},
    {ModuleType::kNoise, AllKernels<Noise>()},
    {ModuleType::kRandom, AllKernels<Random>()},
    {ModuleType::kGeiger, MonoAndPolyKernels<Geiger>()},
    {ModuleType::kRampOsc, {}, nullptr, ChooseRampOsc},
};

// The ids count corners from 1, SetCorner counts from 0. The first and the last corner have a
// handler for each number of corners, while ids without such a number are bound with 8:
// kCorner4Of4 is corner 3 of 4, but kCorner4 is corner 3 of 8. Sine has a pitch handler of its
// own, because its period is 256 long and not 2.
static const HandlerRegistration handlers{
    {HandlerId::kTriParSymmWidth, VoiceHandler<TriParSymm::SetWidth>},
    {HandlerId::kParPwmWidth, VoiceHandler<ParPwm::SetWidth>},
    {HandlerId::kCorner1Of4, VoiceHandler<SetCorner<0, 4>>},
    {HandlerId::kCorner1Of5, VoiceHandler<SetCorner<0, 5>>},
    {HandlerId::kCorner1Of6, VoiceHandler<SetCorner<0, 6>>},
    {HandlerId::kCorner1Of8, VoiceHandler<SetCorner<0, 8>>},
    {HandlerId::kCorner2, VoiceHandler<SetCorner<1, 8>>},
    {HandlerId::kCorner3, VoiceHandler<SetCorner<2, 8>>},
    {HandlerId::kCorner4Of4, VoiceHandler<SetCorner<3, 4>>},
    {HandlerId::kCorner4, VoiceHandler<SetCorner<3, 8>>},
    {HandlerId::kCorner5Of5, VoiceHandler<SetCorner<4, 5>>},
    {HandlerId::kCorner5, VoiceHandler<SetCorner<4, 8>>},
    {HandlerId::kCorner6Of6, VoiceHandler<SetCorner<5, 6>>},
    {HandlerId::kCorner6, VoiceHandler<SetCorner<5, 8>>},
    {HandlerId::kCorner7, VoiceHandler<SetCorner<6, 8>>},
    {HandlerId::kCorner8Of8, VoiceHandler<SetCorner<7, 8>>},
    {HandlerId::kTriParSymmPitch, VoiceHandler<TriParSymm::SetPitch>},
    {HandlerId::kPitchAsHalfWaveStep, VoiceHandler<PitchToHalfWaveStep>},
    {HandlerId::kSinePitch, VoiceHandler<Sine::SetPitch>},
    {HandlerId::kGeigerPitch, VoiceHandler<Geiger::SetPitch>},
    {HandlerId::kGeigerRandomness, VoiceHandler<Geiger::SetRandomness>},
};

// The seed must not be zero: the draws only shift and xor the register, so from zero it would stay
// zero and the noise would stick at one value. As the seed is fixed, each reset starts the same
// sequence again. mpMem must exist by then.
static void SeedNoise(TSModul& module) { module.mpMem->mTypeData = 0xAFAA5505; }

// The lambda drops the rate it is given, as SetupRampOscTable takes no argument. RampOscHiRes
// writes no output while the module has no mpRampTable.
static const RoutineRegistration routines{
    {.type = ModuleType::kNoise, .reset = SeedNoise},
    {.type = ModuleType::kRandom, .reset = SeedNoise},
    {.type = ModuleType::kGeiger, .reset = SeedNoise},
    {.type = ModuleType::kRampOsc, .followRate = [](TSModul& module, float) { module.SetupRampOscTable(); }},
};
