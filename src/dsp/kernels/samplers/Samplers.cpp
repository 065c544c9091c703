/*
 * Makes the samplers known by module type: the state that each voice has, the kernels that render
 * it, and the event handlers that start and pitch it.
 */
#include "dsp/kernels/samplers/Lookup.h"
#include "dsp/kernels/samplers/Sampler.h"
#include "engine/routines/Routines.h"

// The first two have one output, so the interpolation alone decides. The others also ask whether
// the map holds stereo samples.
static const KernelRegistration samplerKernels{
    {ModuleType::kSampler, {}, BoundVoices<SamplerState>::Make, ChooseByInterpolation<OneChannelSampler, false>},
    {ModuleType::kSamplerFM, {}, BoundVoices<SamplerState>::Make, ChooseByInterpolation<OneChannelSampler, true>},
    {ModuleType::kSamplerLoop, {}, BoundVoices<SamplerState>::Make, ChooseBySamples<SamplerLoop>},
    {ModuleType::kSampleLookup, {}, BoundVoices<LookupState>::Make, ChooseBySamples<Lookup>},
};

static const RoutineRegistration samplerRoutines{
    {.type = ModuleType::kSamplerFM, .sendValues = BoundVoices<SamplerState>::SendLengths},
    {.type = ModuleType::kSamplerLoop, .sendValues = BoundVoices<SamplerState>::SendLengths},
    {.type = ModuleType::kSampleLookup, .sendValues = BoundVoices<LookupState>::SendLengths},
};

// Sampler and Sampler FM share a trigger that ignores a closing gate, while the loop's gate also
// releases.
static const HandlerRegistration samplerHandlers{
    {HandlerId::kSamplerPitch, VoiceHandler<SamplerState::Pitch>},
    {HandlerId::kSamplerTrigger, VoiceHandler<SamplerState::Trigger>},
    {HandlerId::kSamplerFMTrigger, VoiceHandler<SamplerState::Trigger>},
    {HandlerId::kSamplerLoopGate, VoiceHandler<SamplerState::Gate>},
};
