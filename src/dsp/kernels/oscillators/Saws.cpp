/*
 * Ties the sawtooth to its module type and two shared pitch handlers to their ids.
 */
#include "dsp/kernels/oscillators/Sawtooth.h"

static const KernelRegistration kernels{
    {ModuleType::kSawtooth, AllKernels<Sawtooth>()},
};
static const HandlerRegistration handlers{
    {HandlerId::kPitchAsFrequency, VoiceHandler<PitchToFrequency>},
    {HandlerId::kPitchAsStep, VoiceHandler<PitchToStep>},
};
