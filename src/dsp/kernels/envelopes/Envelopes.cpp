/*
 * Connects envelopes to their module types: kernels compute them, handlers take gates, times and
 * levels, and routines look after trigger flags. Gate envelopes change stage through events, while
 * the triggered ones watch an input signal themselves. Handlers write state words by fixed
 * position, so the word order in the envelope headers must agree with the handlers registered
 * here.
 */
#include "dsp/kernels/envelopes/GateEnvelope.h"
#include "dsp/kernels/envelopes/RampEnvelope.h"
#include "dsp/kernels/envelopes/TriggerEnvelope.h"
#include "engine/routines/Routines.h"

// The hold time lies in another place in each type.
static void SetHold(EventVoice v, float time) {
    // A time of 20 is 10 ms, about 480 samples at 48 kHz.
    const int32_t samples = TimeToSamples(time, v.Rate());
    if (v.Type() == ModuleType::kEnvelopeAHDSR) {
        // Setting the count too makes a hold that is under way start again with the new length. In
        // other stages this does nothing, as the end of the attack loads the count anew.
        v.Get<int32_t>(AhdsrEnvelope::kLength) = v.Get<int32_t>(AhdsrEnvelope::kCount) = samples;
    } else if (v.Type() == ModuleType::kEnvelopeAHDBDR) {
        // These are words 14 and 15. Word 10, the length in AHDSR, is the break level here.
        v.Get<int32_t>(kHoldLength) = v.Get<int32_t>(kHoldCount) = samples;
    } else {
        // H and HR both keep the length in words 4 and 5, so one branch serves them. The count
        // stays as it is: a running hold ends as planned, and the next trigger takes the new
        // length.
        v.Get<int32_t>(HoldEnvelope::kLength) = samples;
        // HR counts in floats, so that it can select between values for several voices at once.
        v[HoldEnvelope::kLengthAsFloat] = static_cast<float>(samples);
    }
    v.RefreshViews();
}

template <EnvelopeShape shape>
static constexpr KernelSet Simple() {
    return AllKernels<SimpleEnvelope<shape>>();
}
// Breakpoint envelopes switch on the stage of a single voice, so they get no kernels for several
// voices at once.
template <bool attack, bool hold, bool sustain>
static constexpr KernelSet Breakpoint() {
    return MonoAndPolyKernels<BreakpointEnvelope<attack, hold, sustain>>();
}

// H brings its own two functions, since it sends events instead of writing its output for each
// sample. The ramp types count the release as a ramp: 4Ramp has three ramps to levels and one back
// to 0.
static const KernelRegistration kernels{
    {ModuleType::kEnvelopeH, {HoldEnvelope::Mono, HoldEnvelope::Poly}},
    {ModuleType::kEnvelopeHR, AllKernels<HoldReleaseEnvelope>()},
    {ModuleType::kEnvelopeD, AllKernels<DecayEnvelope>()},
    {ModuleType::kEnvelopeDR, Simple<EnvelopeShape::kDR>()},
    {ModuleType::kEnvelopeDSR, Simple<EnvelopeShape::kDSR>()},
    {ModuleType::kEnvelopeDBDR, Breakpoint<false, false, false>()},
    {ModuleType::kEnvelopeDBDSR, Breakpoint<false, false, true>()},
    {ModuleType::kEnvelopeAD, AllKernels<AttackDecayEnvelope>()},
    {ModuleType::kEnvelopeAR, Simple<EnvelopeShape::kAR>()},
    {ModuleType::kEnvelopeADR, Simple<EnvelopeShape::kADR>()},
    {ModuleType::kEnvelopeADSR, Simple<EnvelopeShape::kADSR>()},
    {ModuleType::kEnvelopeADBDR, Breakpoint<true, false, false>()},
    {ModuleType::kEnvelopeADBDSR, Breakpoint<true, false, true>()},
    {ModuleType::kEnvelopeAHDSR, MonoAndPolyKernels<AhdsrEnvelope>()},
    {ModuleType::kEnvelopeAHDBDR, Breakpoint<true, true, false>()},
    {ModuleType::kEnvelope4Ramp, MonoAndPolyKernels<RampEnvelope<3>>()},
    {ModuleType::kEnvelope5Ramp, MonoAndPolyKernels<RampEnvelope<4>>()},
    {ModuleType::kEnvelope6Ramp, MonoAndPolyKernels<RampEnvelope<5>>()},
};

// The flag lies in word 3, 6 or 2 depending on the envelope, hence the template argument.
// KeepTrigger marks a rise that no sample has seen yet, and SeeTrigger turns the mark into 0, so
// that the next sample still starts the envelope.
template <class Envelope>
static TypeRoutines Triggered(int32_t type) {
    return {.type = type,
            .joinVoice = TriggerEnvelope::JoinVoice<Envelope::kTriggered>,
            .keepTriggers = TriggerEnvelope::KeepTrigger<Envelope::kTriggered>,
            .seeTriggers = TriggerEnvelope::SeeTrigger<Envelope::kTriggered>};
}

static const RoutineRegistration routines{
    Triggered<HoldEnvelope>(ModuleType::kEnvelopeH),
    Triggered<HoldReleaseEnvelope>(ModuleType::kEnvelopeHR),
    Triggered<DecayEnvelope>(ModuleType::kEnvelopeD),
    Triggered<AttackDecayEnvelope>(ModuleType::kEnvelopeAD),
};

// Ramp times take a word number, 6 for the first rate and then every second word, with 5 for the
// release; ramp levels take an index from 0. Simple envelopes need their own decay, release and
// sustain handlers to keep the factor and offset of their kernel up to date, but the attack step
// is all that an attack changes, so SetAttack serves both.
static const HandlerRegistration handlers{
    {HandlerId::kAhdsrGate, VoiceHandler<AhdsrEnvelope::SetGate>},
    {HandlerId::kBreakpointGate, VoiceHandler<SetBreakpointGate>},
    {HandlerId::kRampGate, VoiceHandler<SetRampGate>},
    {HandlerId::kHoldTime, VoiceHandler<SetHold>},
    {HandlerId::kAttackTime, VoiceHandler<SetAttack>},
    {HandlerId::kDecayTime, VoiceHandler<SetDecay>},
    {HandlerId::kDecay1Time, VoiceHandler<SetDecay1>},
    {HandlerId::kReleaseTime, VoiceHandler<SetRelease>},
    {HandlerId::kSustainLevel, VoiceHandler<SetSustain>},
    {HandlerId::kBreakLevel, VoiceHandler<SetBreak>},
    {HandlerId::kRampTime1, VoiceHandler<SetRampTime<6>>},
    {HandlerId::kRampTime2, VoiceHandler<SetRampTime<8>>},
    {HandlerId::kRampTime3, VoiceHandler<SetRampTime<10>>},
    {HandlerId::kRampTime4, VoiceHandler<SetRampTime<12>>},
    {HandlerId::kRampTime5, VoiceHandler<SetRampTime<14>>},
    {HandlerId::kRampReleaseTime, VoiceHandler<SetRampTime<5>>},
    {HandlerId::kRampLevel1, VoiceHandler<SetRampLevel<0>>},
    {HandlerId::kRampLevel2, VoiceHandler<SetRampLevel<1>>},
    {HandlerId::kRampLevel3, VoiceHandler<SetRampLevel<2>>},
    {HandlerId::kRampLevel4, VoiceHandler<SetRampLevel<3>>},
    {HandlerId::kRampLevel5, VoiceHandler<SetRampLevel<4>>},
    {HandlerId::kSimpleGate, VoiceHandler<SetSimpleGate>},
    {HandlerId::kSimpleAttack, VoiceHandler<SetAttack>},
    {HandlerId::kSimpleDecay, VoiceHandler<SetSimpleDecay>},
    {HandlerId::kSimpleRelease, VoiceHandler<SetSimpleRelease>},
    {HandlerId::kSimpleSustain, VoiceHandler<SetSimpleSustain>},
};
