#include "dsp/kernels/grains/PitchFormer.h"

// The outputs keep their values.
void PitchFormerState::Halt() {
    HoldGrains();
    mCountdown = -1;
}

[[gnu::noinline]] void PitchFormerState::StartNextGrain(EventVoice v) {
    constexpr float kShortest = 5, kLongest = 20000;  // samples
    FreezeAtEmptyLoop(v);
    if (!mDirection) return Halt();
    SelectAndSendLength(v);
    if (!mEntry) return Halt();
    const LoopPath loop = GrainLoop();
    const int32_t start = WithOffset(v, KeepInside(loop, MarkerOf(mPosition)));
    SendPosition(v, start);
    if (!mEntry) return Halt();  // who heard of it may have played a key without a sample

    const float asRecorded = static_cast<float>(mEntry->GetSampleRate()) * v.Rate();
    LetGrainFade();
    StartGrain(v, start, 0, loop);
    mGrain.mInc = asRecorded * PitchToRatio(v.Input(kFormantShift));
    const float period = mHertz >= 0.1f ? LimitTo(1 / (v.Rate() * mHertz), kShortest, kLongest) : kLongest;
    SetPeriod(period);
    StartFade(static_cast<float>(mCountdown), InputOr(v, kSmoothness, 0.8f));

    FreezeAtEmptyLoop(v);  // selecting has brought the zone's own loop back
    if (KeepsLooping()) UpdateLoop(LoopAtInputs(v), false);
    Advance(static_cast<float>(mDirection) * (period * asRecorded) * InputOr(v, kSpeed, 1), LoopAtInputs(v));
}

void PitchFormerState::Gate(EventVoice v, float gate) {
    if (v.IsReplay()) return;
    PitchFormerState& voice = StateOf<PitchFormerState>(v);
    if (!voice.TakeGate(v, gate)) return;
    voice.StartNextGrain(v);
    voice.mCountdown = std::max(voice.mCountdown, 0);
}

static const KernelRegistration pitchFormerKernels{
    {ModuleType::kPitchFormer, {}, BoundVoices<PitchFormerState>::Make, ChooseBySamples<PitchFormer>}};
static const HandlerRegistration pitchFormerHandlers{
    {HandlerId::kPitchFormerGate, BothHandlers<PitchFormerState::Gate>()}};
