#include "dsp/kernels/grains/Resynth.h"

#include <utility>

#include "media/samples/TAudioFileBuf.h"

bool ResynthState::Move(EventVoice v) {
    FreezeAtEmptyLoop(v);
    if (KeepsLooping()) UpdateLoop(LoopAtInputs(v), false);
    Advance(std::exchange(mJump, 0), LoopAtInputs(v));
    return mDirection != 0;
}

// It starts and ends at markers, so that the next one takes over in phase, also where the loop comes round.
void ResynthState::AlignGrain(const LoopPath& loop, int32_t& start, float& length, float& smoothness) {
    const TAudioAnalysis& analysis = *mEntry->sample->GetAnalysis();
    const auto [first, last] = analysis.GetMarkersIn(mLoopStart, mLoopEnd);
    const int32_t loopLength = mLoopEnd - mLoopStart;
    int32_t round = 0;  // in a loop that is too short for markers this is in phase
    if (last <= first && IsLooping())
        round = !loop.GoesOn() ? GetPeriod() : mMirrors ? 2 * (loopLength - 1) : loopLength;
    if (round > 0 && IsInLoop()) {
        start = mLoopStart;
        if (loop.GoesOn()) {
            length = std::ceil(length / static_cast<float>(round)) * static_cast<float>(round);
        } else {
            length = static_cast<float>(round);
            smoothness = std::min(smoothness, static_cast<float>(loopLength - round) / length);
        }
    } else if (mMirrors || !EndsMeet() || !IsInLoop()) {
        if (!EndsMeet() && IsInLoop() && first < last)
            length = std::min(length, static_cast<float>(last - first) / (1 + smoothness));
        const float longest = std::max(length, static_cast<float>(analysis.GetLongestStep()));
        start = PlaceInLoop(length, smoothness * longest);  // it fades during the next one
        analysis.SnapGrain(start, length);
        const bool comesToLoop = start < mLoopStart && mPosition + TruncToInt32(length) >= mLoopStart;
        if (comesToLoop && round > 0) length = static_cast<float>(mLoopStart - start);
    } else if (start = MarkerOf(std::clamp(start, first, last)); start < last) {
        length = std::min(length, static_cast<float>(last - start));
        analysis.SnapGrain(start, length);
    } else {  // it reads on, up to a marker of the next round
        const int32_t end = std::max(mPosition + TruncToInt32(length), mLoopEnd), frame = Fold(end);
        length = static_cast<float>(MarkerOf(std::max(frame, first)) + end - frame - start);
    }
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
    float length = LimitTo(InputOr(v, kGranularity, 5) * mFramesPerMs, kShortest, kLongest);
    float smoothness = LimitTo(InputOr(v, kSmoothness, 0.1f), 0, 1);
    const bool isAligned = mEntry->phaseAlign && mEntry->sample->GetAnalysis();
    if (isAligned) AlignGrain(loop, start, length, smoothness);
    LetGrainFade();
    StartGrain(v, WithOffset(v, KeepInside(loop, start)), isAligned ? 0 : mPart, loop);

    const float ratio = PitchToRatio(mPitch - (static_cast<float>(mEntry->rootKey) - mEntry->tune));
    SetPeriod(length / (ratio * static_cast<float>(mEntry->GetSampleRate()) * v.Rate()));
    const float period = static_cast<float>(mCountdown);
    const float played = isAligned ? length : period * mHertz * mBaseStep;
    mJump = static_cast<float>(mDirection) * played * (IsWired(v, kSpeed) ? v.Input(kSpeed) / ratio : 1);
    StartFade(period, smoothness);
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
