#include "dsp/kernels/grains/Resynth.h"

#include <utility>

#include "media/samples/TAudioFileBuf.h"

bool ResynthState::Move(EventVoice v) {
    FreezeAtEmptyLoop(v);
    if (KeepsLooping()) UpdateLoop(LoopAtInputs(v), false);
    Advance(std::exchange(mJump, 0), LoopAtInputs(v));
    return mDirection != 0;
}

[[gnu::noinline]] void ResynthState::StartNextGrain(EventVoice v) {
    constexpr float kShortest = 5, kLongest = 20000;  // frames
    if (!mEntry) return;
    if (!Move(v)) return EmptyGrains();
    SendPosition(v, mPosition);
    SelectAndSendLength(v);
    if (!mEntry) return;
    if (mIsOscillator && KeepsLooping()) UpdateLoop(LoopAtInputs(v), false);  // the loop sets the speed

    const LoopPath loop = GrainLoop();
    int32_t start = mPosition;
    float length = InputOr(v, kGranularity, 5) * mFramesPerMs;
    const TAudioAnalysis* analysis = mEntry->phaseAlign ? mEntry->sample->GetAnalysis() : nullptr;
    if (analysis) analysis->SnapGrain(start, length);
    start = KeepInside(loop, start);
    length = LimitTo(length, kShortest, kLongest);
    LetGrainFade();
    StartGrain(v, WithOffset(v, start), analysis ? 0 : mPart, loop);

    const float ratio = PitchToRatio(mPitch - (static_cast<float>(mEntry->rootKey) - mEntry->tune));
    SetPeriod(length / (ratio * static_cast<float>(mEntry->GetSampleRate()) * v.Rate()));
    const float period = static_cast<float>(mCountdown);
    const float played = analysis ? length : period * mHertz * mBaseStep;
    mJump = static_cast<float>(mDirection) * played * (IsWired(v, kSpeed) ? v.Input(kSpeed) / ratio : 1);
    StartFade(period, InputOr(v, kSmoothness, 0.1f));
}

// The note's first grain fades in over one that starts at the same place.
void ResynthState::Gate(EventVoice v, float gate) {
    if (v.IsReplay()) return;
    ResynthState& voice = StateOf<ResynthState>(v);
    const bool starts = voice.TakeGate(v, gate);
    if (!voice.mEntry) return voice.EmptyGrains();  // no further one would follow the last, which may loop
    if (!starts) return;
    voice.KeepClick();
    voice.mJump = 0;
    voice.ReportLength(v);
    voice.SetPitch(InputOr(v, kPitch, 60));
    voice.StartGrain(v, voice.mPosition, voice.mPart, voice.GrainLoop());
    voice.mFadePhase = 1;
    voice.mCountdown = 0;
    voice.mPeriodCarry = 0;
}

static const KernelRegistration resynthKernels{
    {ModuleType::kResynth, {}, BoundVoices<ResynthState>::Make, ChooseBySamples<Resynth>}};
static const HandlerRegistration resynthHandlers{{HandlerId::kResynthGate, BothHandlers<ResynthState::Gate>()}};
