/*
 * Connects the shaper module types with their kernels, and Saturator2 also with its handlers and
 * reset. The other shapers take their controls as inputs in Render, while Saturator2 keeps derived
 * words that have to be filled outside it.
 */
#include "dsp/kernels/shapers/Shapers.h"

#include "dsp/kernels/shapers/Followers.h"
#include "dsp/kernels/shapers/Saturator2.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"

// Saturator2 computes in plain floats and branches on the sign of its input, so it is registered
// with the mono and poly kernels alone.
static const KernelRegistration kernels{
    {ModuleType::kSaturator, AllKernels<Saturator>()},
    {ModuleType::kSaturator2, MonoAndPolyKernels<Saturator2>()},
    {ModuleType::kClipper, AllKernels<Clipper>()},
    {ModuleType::kModClipper, AllKernels<ModClipper>()},
    {ModuleType::kMirror1, AllKernels<Mirror1>()},
    {ModuleType::kMirror2, AllKernels<Mirror2>()},
    {ModuleType::kChopper, AllKernels<Chopper>()},
    {ModuleType::kShaper1, AllKernels<Shaper1>()},
    {ModuleType::kShaper2, AllKernels<Shaper2>()},
    {ModuleType::kShaper3, AllKernels<Shaper3>()},
    {ModuleType::kParabolShaper, AllKernels<ParabolShaper>()},
    {ModuleType::kCubicShaper, AllKernels<CubicShaper>()},
    {ModuleType::kSlewLimiter, AllKernels<SlewLimiter>()},
    {ModuleType::kPeakDetector, AllKernels<PeakDetector>()},
    {ModuleType::kSampleAndHold, AllKernels<SampleAndHold>()},
    {ModuleType::kFrequencyDivider, AllKernels<FrequencyDivider>()},
};

// Each of these changes one control of a voice and works out anew the words that depend on it.
static const HandlerRegistration handlers{
    {HandlerId::kSaturator2Levels, VoiceHandler<Saturator2::SetLevels>},
    {HandlerId::kSaturator2Hardness, VoiceHandler<Saturator2::SetHardness>},
    {HandlerId::kSaturator2Asymmetry, VoiceHandler<Saturator2::SetAsymmetry>},
    {HandlerId::kSaturator2Offset, VoiceHandler<Saturator2::SetOffset>},
};

static void ResetSaturator2(TSModul& module) {
    // The words belong to the voices, so levels, knees and lifts are written for each one.
    for (int32_t voice = 0; voice < module.mpMem->mNumVoices; ++voice)
        Saturator2::Reset(EventVoice(module.mpMem, voice, kGuiContext));
}

static const RoutineRegistration routines{{.type = ModuleType::kSaturator2, .reset = ResetSaturator2}};
