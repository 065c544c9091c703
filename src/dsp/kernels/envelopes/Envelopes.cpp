#include "dsp/kernels/envelopes/GateEnvelope.h"
#include "dsp/kernels/envelopes/RampEnvelope.h"
#include "dsp/kernels/envelopes/TriggerEnvelope.h"

// The hold time lies in another place in each type.
static void SetHold(EventVoice v, float time) {
    constexpr int32_t kAHDSR = 275, kAHDBDR = 276;
    const int32_t samples = TimeToSamples(time, v.Rate());
    if (v.Type() == kAHDSR) {
        v.Get<int32_t>(AhdsrEnvelope::kLength) = v.Get<int32_t>(AhdsrEnvelope::kCount) = samples;
    } else if (v.Type() == kAHDBDR) {
        v.Get<int32_t>(kHoldLength) = v.Get<int32_t>(kHoldCount) = samples;
    } else {
        v.Get<int32_t>(HoldEnvelope::kLength) = samples;
        v[HoldEnvelope::kLengthAsFloat] = static_cast<float>(samples);
    }
    v.RefreshViews();
}

template <EnvelopeShape shape>
static constexpr KernelSet Simple() {
    return AllKernels<SimpleEnvelope<shape>>();
}
template <bool attack, bool hold, bool sustain>
static constexpr KernelSet Breakpoint() {
    return MonoAndPolyKernels<BreakpointEnvelope<attack, hold, sustain>>();
}

static const KernelRegistration kernels{
    {262, {HoldEnvelope::Mono, HoldEnvelope::Poly}},
    {263, AllKernels<HoldReleaseEnvelope>()},
    {264, AllKernels<DecayEnvelope>()},
    {265, Simple<EnvelopeShape::kDR>()},
    {266, Simple<EnvelopeShape::kDSR>()},
    {267, Breakpoint<false, false, false>()},
    {268, Breakpoint<false, false, true>()},
    {269, AllKernels<AttackDecayEnvelope>()},
    {270, Simple<EnvelopeShape::kAR>()},
    {271, Simple<EnvelopeShape::kADR>()},
    {272, Simple<EnvelopeShape::kADSR>()},
    {273, Breakpoint<true, false, false>()},
    {274, Breakpoint<true, false, true>()},
    {275, MonoAndPolyKernels<AhdsrEnvelope>()},
    {276, Breakpoint<true, true, false>()},
    {277, MonoAndPolyKernels<RampEnvelope<3>>()},
    {278, MonoAndPolyKernels<RampEnvelope<4>>()},
    {279, MonoAndPolyKernels<RampEnvelope<5>>()},
};

static const HandlerRegistration handlers{
    {63, BothHandlers<AhdsrEnvelope::SetGate>()},
    {64, BothHandlers<SetBreakpointGate>()},
    {65, BothHandlers<SetRampGate>()},
    {66, BothHandlers<SetHold>()},
    {67, BothHandlers<SetAttack>()},
    {68, BothHandlers<SetDecay>()},
    {69, BothHandlers<SetDecay1>()},
    {70, BothHandlers<SetRelease>()},
    {71, BothHandlers<SetSustain>()},
    {72, BothHandlers<SetBreak>()},
    {73, BothHandlers<SetRampTime<6>>()},
    {74, BothHandlers<SetRampTime<8>>()},
    {75, BothHandlers<SetRampTime<10>>()},
    {76, BothHandlers<SetRampTime<12>>()},
    {77, BothHandlers<SetRampTime<14>>()},
    {78, BothHandlers<SetRampTime<5>>()},
    {79, BothHandlers<SetRampLevel<0>>()},
    {80, BothHandlers<SetRampLevel<1>>()},
    {81, BothHandlers<SetRampLevel<2>>()},
    {82, BothHandlers<SetRampLevel<3>>()},
    {83, BothHandlers<SetRampLevel<4>>()},
    {226, BothHandlers<SetSimpleGate>()},
    {227, BothHandlers<SetAttack>()},
    {228, BothHandlers<SetSimpleDecay>()},
    {229, BothHandlers<SetSimpleRelease>()},
    {230, BothHandlers<SetSimpleSustain>()},
};
