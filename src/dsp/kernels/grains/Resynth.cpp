#include "dsp/kernels/grains/Resynth.h"

#include <utility>

#include "media/samples/TAudioFileBuf.h"

static constexpr float kShortest = 5, kLongest = 20000;  // frames of a grain

bool ResynthState::ComesToLoop(float frames) const {
    const float next = static_cast<float>(mPosition) + frames;
    return frames > 0 ? next >= static_cast<float>(mLoopStart) : frames < 0 && next <= static_cast<float>(mLoopEnd);
}

// Makes a grain end whole rounds behind a place. It starts so many frames behind it.
static float FillRounds(float length, int32_t behind, int32_t round) {
    const auto first = static_cast<float>(behind), frames = static_cast<float>(round);
    return std::ceil((first + length) / frames) * frames - first;
}

// It starts and ends at markers, so that the next one takes over in phase. In a loop that is too short for them its
// start is in phase, and what lies whole rounds or periods behind that.
void ResynthState::AlignGrain(float pace, int32_t& start, float& length, float& smoothness) {
    const TAudioAnalysis& analysis = *mEntry->sample->GetAnalysis();
    const auto [first, last] = analysis.GetMarkersIn(mLoopStart, mLoopEnd);
    const bool isShort = last <= first;
    const bool goesRound = EndsMeet() || mLoopEnd == mLength;  // nobody knows what would follow a whole sample
    int32_t round = 0;
    if (isShort && IsLooping()) round = goesRound ? GetRound() : HearLoop().GetPeriod(length * (1 + smoothness));

    int32_t reference = kMarkers;
    if (round > 0 && IsInLoop()) {
        start = reference = mLoopStart;
        length = goesRound ? FillRounds(length, 0, round) : static_cast<float>(round);
        if (!goesRound) smoothness = std::min(1.0f, static_cast<float>(mLoopEnd - mLoopStart - round) / length);
    } else if (isShort || !IsInLoop()) {
        analysis.SnapGrain(start, length);
        if (round > 0 && ComesToLoop(pace * length)) length = FillRounds(length, start - mLoopStart, round);
    } else if (mMirrors || !EndsMeet()) {  // it stays inside, also while it fades during the next one
        length = std::min(length, static_cast<float>(last - first) / (1 + smoothness));
        const float longest = std::max(length, static_cast<float>(analysis.GetLongestStep()));
        start = PlaceInLoop(length, smoothness * longest);
        analysis.SnapGrain(start, length);
        if (!EndsMeet())  // it has faded where another sound begins
            smoothness =
                LimitTo(static_cast<float>(HearLoop().GetNextSound(0) - 1 - start) / length - 1, 0, smoothness);
    } else if (start = MarkerOf(std::clamp(start, first, last)); start < last) {
        length = std::min(length, static_cast<float>(last - start));
        analysis.SnapGrain(start, length);
    } else {  // it reads on, up to a marker of the next round
        const int32_t end = std::max(mPosition + TruncToInt32(length), mLoopEnd), frame = Fold(end);
        length = static_cast<float>(MarkerOf(std::max(frame, first)) + end - frame - start);
    }

    // A loop that is moved while it sounds may be out of phase with the last grain.
    if (std::exchange(mPhaseReference, reference) != reference)
        smoothness = std::max(smoothness, std::min(5 * mFramesPerMs / length, 1.0f));
}

// It starts earlier in the loop. Where it is too long even so, the next one takes over in its last quarter.
void ResynthState::KeepBeforeNextSound(int32_t& start, float& length, float& smoothness) {
    const float heard = length * (1 + smoothness);
    const int32_t last = HearLoop().GetNextSound(heard) - 1;
    const auto room = static_cast<float>(last - mLoopStart);
    if (heard > room && mLoopEnd < mLength) {
        length = std::max(0.75f * room, kShortest);
        smoothness = 1.0f / 3;
        start = mLoopStart;
    } else {
        start = std::clamp(last - TruncToInt32(heard), mLoopStart, start);
    }
}

[[gnu::noinline]] void ResynthState::StartNextGrain(EventVoice v) {
    if (!mEntry) return;
    MoveOn(v, std::exchange(mJump, 0));
    if (mDirection == 0) return EmptyGrains();
    SendPosition(v, mPosition);
    SelectAndSendLength(v);
    if (!mEntry) return;
    if (mIsOscillator && KeepsLooping()) UpdateLoop(LoopAtInputs(v), false);  // the loop sets the speed

    int32_t start = mPosition;
    float length = LimitTo(InputOr(v, kGranularity, 5) * mFramesPerMs, kShortest, kLongest);
    float smoothness = LimitTo(InputOr(v, kSmoothness, 0.1f), 0, 1);
    const bool isAligned = mEntry->phaseAlign && mEntry->sample->GetAnalysis();
    const float ratio = PitchToRatio(mPitch - (static_cast<float>(mEntry->rootKey) - mEntry->tune));
    const float pace = static_cast<float>(mDirection) * (IsWired(v, kSpeed) ? v.Input(kSpeed) / ratio : 1);
    if (isAligned)
        AlignGrain(pace, start, length, smoothness);
    else if (IsInLoop() && !EndsMeet())
        KeepBeforeNextSound(start, length, smoothness);
    const float heard = length * (1 + smoothness);  // it fades during the next one
    LetGrainFade();
    start = WithOffset(v, start);
    StartGrain(v, start, isAligned ? 0 : mPart, GrainLoop(static_cast<float>(start) + heard));

    SetPeriod(length / (ratio * static_cast<float>(mEntry->GetSampleRate()) * v.Rate()));
    const float period = static_cast<float>(mCountdown);
    const float played = isAligned ? length : period * mHertz * mBaseStep;
    mJump = played * pace;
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
    voice.mPhaseReference = kMarkers;
    voice.ReportLength(v);
    voice.SetPitch(InputOr(v, kPitch, 60));
    voice.StartGrain(v, voice.mPosition, voice.mPart, voice.GrainLoop(static_cast<float>(voice.mLength)));
    voice.mFadePhase = 1;
    voice.mCountdown = 0;
    voice.mPeriodCarry = 0;
}

static const KernelRegistration resynthKernels{
    {ModuleType::kResynth, {}, BoundVoices<ResynthState>::Make, ChooseBySamples<Resynth>}};
static const HandlerRegistration resynthHandlers{{HandlerId::kResynthGate, VoiceHandler<ResynthState::Gate>}};
