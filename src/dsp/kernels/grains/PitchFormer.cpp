/*
 * Starts a grain for each period of the wanted pitch. The pitch sets how long the period lasts,
 * the formant shift only how fast the grain reads, and the place in the sample moves on by itself.
 * Without a direction or a sample the grains are held instead.
 */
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
    // At 44100 samples a second, 441 Hz gives 100 samples; a pitch below 0.1 Hz counts as the
    // longest.
    const float period = mHertz >= 0.1f ? LimitTo(1 / (v.Rate() * mHertz), kShortest, kLongest) : kLongest;
    const float smoothness = LimitTo(InputOr(v, kSmoothness, 0.8f), 0, 1);
    const float asRecorded = static_cast<float>(mEntry->GetSampleRate()) * v.Rate();
    const float speed = asRecorded * PitchToRatio(v.Input(kFormantShift));
    const float frames = period * speed;
    const int32_t start = WithOffset(v, PlaceInLoop(frames, frames * smoothness));
    SendPosition(v, start);
    if (!mEntry) return Halt();  // who heard of it may have played a key without a sample

    LetGrainFade();
    // It reads on beyond its period while it fades: 100 frames with smoothness 0.8 need 180.
    StartGrain(v, start, 0, GrainLoop(static_cast<float>(start) + frames * (1 + smoothness)));
    mGrain.mInc = speed;
    SetPeriod(period);
    StartFade(static_cast<float>(mCountdown), smoothness);

    // By asRecorded, not speed, so that the formant shift doesn't change the pace through the
    // sample.
    MoveOn(v, static_cast<float>(mDirection) * (period * asRecorded) * InputOr(v, kSpeed, 1));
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
    {HandlerId::kPitchFormerGate, VoiceHandler<PitchFormerState::Gate>}};
