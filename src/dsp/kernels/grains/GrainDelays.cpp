/*
 * Starts the grains of Cloud Delay in its delay memory, freezes and thaws that memory, and
 * supplies the values its display draws. StartGrain leaves the delay and the signed length of the
 * latest grain behind; thawing uses the delay again, and the display uses both. Both grain delays
 * are registered at the end.
 */
#include "dsp/kernels/grains/CloudDelay.h"
#include "dsp/kernels/grains/GrainDelay.h"
#include "dsp/previews/CurvePreviews.h"

void CloudDelayState::Reinit(EventVoice v) {
    // The interpolation reads this many frames ahead, so no grain may start nearer to the writer.
    mGuard = FramesAhead(static_cast<Interpolation>(v.Module()->mOptionBits & TSModul::kModeMask));
    if (mRing.Bind(v, DelayReadState::kShortestRing)) mGrains.Clear();
}

void CloudDelayState::Freeze(EventVoice v, float x) {
    auto& cloud = StateOf<CloudDelayState>(v);
    if ((x > 0) == cloud.mRing.IsFrozen()) return;
    cloud.mRing.SetFrozen(v, x > 0);
    if (cloud.mRing.IsFrozen() || cloud.mRing.IsEmpty()) return;
    const float newest[] = {cloud.mRing.At(1), 0}, in[] = {v.Input(kIn), 0};
    cloud.mStep.Start(newest, in);
    // At least 1, because 0 is what a new grain starts with.
    cloud.mGrains.ForEachSounding([&](DelayGrain& grain) { grain.mReturn = std::max(cloud.mGrainDelay, 1); });
}

int32_t CloudDelayState::StartGrain(EventVoice v, DelayGrain& grain, GrainEnvelopeState& envelope) {
    mRing.ForgetThawed(v);
    constexpr float kFastest = 0x1p24f;
    const auto samples = [&](int input, float unwired, int jitter) {
        // The rate is samples per millisecond here: at 48, 30 ms are 1440 samples.
        return LimitTo((InputOr(v, input, unwired) + RandomBipolar(v.Input(jitter))) * v.Rate(), 1, Grains::kLongest);
    };
    const float jitter = mGrains.DrawPitchJitter(v);
    const float pitch =
        jitter + (Grains::HasFrequencyFactor(v) ? Grains::FactorInSemitones(v) : v.Input(Grains::kPitch));
    const float direction = Grains::IsBackwards(v) ? -1 : 1;
    const float length = samples(kLength, 30, kLengthJitter);
    mSignedGrainLen = TruncToInt32(direction * length);
    const float milliseconds = v.Input(kDelay) + (IsWired(v, kDelayJitter) ? RandomBipolar(v.Input(kDelayJitter)) : 0);
    // The guard is applied last, so it holds even where the ring is shorter.
    mGrainDelay = std::max(std::min(TruncToInt32(milliseconds * v.Rate()), mRing.Length() - 1), mGuard);

    const float amplitude = InputOr(v, kAmplitude, 1) * mGrains.GetGainCorrection(v);
    const float step = mRing.IsEmpty() ? 0 : direction * PitchToRatio(pitch);
    grain.Start(mRing, mGrainDelay, step, Stereo::Pan(v.Input(kPan) + RandomBipolar(v.Input(kPanJitter)), amplitude));
    // In a frozen ring no new frames come, so a grain at the guard that doesn't run backwards has
    // nothing ahead to read and gets no share.
    grain.mShare = !mRing.IsFrozen() || step < 0 || mGrainDelay > mGuard;
    grain.mReturn = 0;
    // Over the whole grain the slide changes the speed by at most kFastest.
    grain.Slide(LimitTo(Grains::GetSlide(v, step, length), -kFastest / length, kFastest / length));
    envelope.SetLengths(length, InputOr(v, kAttack, 0.2f), InputOr(v, kDecay, 0.2f));
    // Only now, so that the list puts the start off by the lengths just set.
    if (mGrains.IsSuppressed()) return 0;

    v.Send(Grains::kGLn, length / v.Rate(), Grains::kGLn);
    const float distance = samples(kDistance, 20, kDistanceJitter);
    v.Send(kDly, static_cast<float>(mGrainDelay) / v.Rate());
    v.Send(Grains::kGTr, 1, Grains::kGTr);
    return TruncToInt32(distance);
}

float CloudDelayState::AsPartOfRing(int32_t frames) const {
    return mRing.IsEmpty() ? 0 : static_cast<float>(frames) / static_cast<float>(mRing.Length());
}

void CloudDelayState::GetPlayPositions(EventVoice, float& end, float& second) const {
    end = AsPartOfRing(mGrainDelay - mSignedGrainLen);
    second = VoiceStates::kNoPosition;
}

float CloudDelayState::GetCurveValue(int32_t column, int32_t columns) const {
    const DelayRing ring = mRing;
    if (ring.IsEmpty()) return kNoCurvePoint;
    const int64_t length = ring.Length(), step = std::max<int64_t>(length / columns, 1);
    // Column 0 shows the oldest frames. Rounding to multiples of step keeps the same frames picked
    // while the writer moves: with length 1000 and 100 columns, positions 503 and 509 both give
    // frame 510.
    return ring.Frames()[(step + ring.Position() + length * column / columns) % length / step * step];
}

static const KernelRegistration grainDelayKernels{
    {ModuleType::kGrainDelay, {}, BoundVoices<GrainDelayState>::Make, ChooseByInterpolation<GrainDelay, true>},
    {ModuleType::kCloudDelay, {}, BoundVoices<CloudDelayState>::Make, ChooseByInterpolation<CloudDelay, true>},
};
static const HandlerRegistration cloudDelayHandlers{
    {HandlerId::kCloudDelayGate, VoiceHandler<CloudDelayState::Gate>},
    {HandlerId::kCloudDelayFreeze, VoiceHandler<CloudDelayState::Freeze>},
};
