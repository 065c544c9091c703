#include "dsp/kernels/grains/BeatLoop.h"

#include <utility>

#include "engine/AudioEngine.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void BeatLoopState::Reinit(EventVoice v) {
    GrainChain::Reinit(v);
    TakeLength(v);
}

void BeatLoopState::TakeLength(EventVoice v) {
    mLength16 = mEntry ? mEntry->beatSteps : 16;
    mSamplesPer16th = mEntry ? static_cast<float>(mLength) / static_cast<float>(mLength16) : 100;
    if (mEntry) v.Send(kL16, static_cast<float>(mLength16), kL16);
}

void BeatLoopState::Silence() {
    EmptyGrains();
    mIsSounding = false;
    mReached = kNowhere;
}

// Brings the position into the loop.
void BeatLoopState::ApplyLoop(EventVoice v) {
    const int32_t length =
        IsWired(v, kLoopLength) ? std::clamp(TruncToInt32(v.Input(kLoopLength)), 0, mLength16) : mLength16;
    const int32_t start = std::clamp(TruncToInt32(v.Input(kLoopStartInput)), 0, mLength16 - length);
    mPos16 = length ? mPos16 % length + start / length * length : start;
    if (mPos16 < start) mPos16 += length;
    const int32_t end = start + std::max(length, 1);
    mLoopStart = TruncToInt32(static_cast<float>(start) * mSamplesPer16th);
    mLoopEnd = end < mLength16 ? TruncToInt32(static_cast<float>(end) * mSamplesPer16th) : mLength;
}

// What leads to the loop's first beat is its end, not what lies before it in the sample.
int32_t BeatLoopState::FindStart(EventVoice v, const LoopPath& loop, bool isAhead) const {
    float frames = (static_cast<float>(mPos16) + v.Input(kOffset)) * mSamplesPer16th;
    if (isAhead) frames -= static_cast<float>(kLead * mTickInterval) * (mHertz * mBaseStep);
    const int32_t start = loop.Fold(TruncToInt32(std::floor(frames)));
    if (!mEntry->phaseAlign || !isAhead) return start;                  // the first beat has its whole attack
    const int32_t before = std::min(mFadingGrain.mFrame, mLength - 1);  // it may play another sample
    return loop.Fold(MarkerOf(start) + (before - MarkerOf(before)));    // in the phase of the fading grain
}

void BeatLoopState::StartSixteenth(EventVoice v, bool isAhead) {
    LetGrainFade();
    AttachAndSendLength(v, Select(v));
    TakeLength(v);
    SetPitch(InputOr(v, kPitch, 60));
    ApplyLoop(v);
    if (std::exchange(mShowEntryPending, false)) ShowInMapEditor(v);
    mIsSounding = mEntry;
    const LoopPath loop{mLoopStart, mLoopEnd};
    if (mEntry)
        StartGrain(v, FindStart(v, loop, isAhead), 0, loop);
    else
        EmptyGrains();
    StartFade(static_cast<float>(kLead * mTickInterval), InputOr(v, kSmoothness, 0.1f));
    if (isAhead) return;
    KeepClick();  // the first beat is there at once
    mFadePhase = 1;
}

void BeatLoopState::NoteReached() {
    if (mSteps) mReached = mIsSounding && mSteps % kTicksPer16th == 0 ? mPos16 : kNowhere;
}

// To this tick, which may not be the next one. The position is half a 16th ahead.
void BeatLoopState::MoveOn(EventVoice v) {
    const auto positionAt = [](int32_t tick) { return (tick + kLead) / kTicksPer16th; };
    const int32_t last = mSteps - 1;
    mSteps = std::max(last + CountSteps(v), 0);
    if (mSteps && last >= 0)
        mPos16 += positionAt(mSteps) - positionAt(last);
    else
        mPos16 = TruncToInt32(v.Input(kStart)) + positionAt(mSteps);
}

// Whether a tick has come when it was due. Ahead of its beat a faster tempo counts at once.
bool BeatLoopState::MeasureTick(EventVoice v, bool isAhead) {
    if (!mTickInterval) {  // no other tick has come
        const double ticksPerSample = v.Module()->mpEnsemble->mAudioEngine->mTicksPerSample;
        mTickInterval = static_cast<int32_t>(std::max(mDistance, 1) / std::max(ticksPerSample, 1e-6));
    }
    const int32_t expected = mTickInterval;
    const auto interval = static_cast<int32_t>(std::min<int64_t>(std::exchange(mSinceTick, 0), kLongAgo));
    mWasOutOfTime = !mWasOutOfTime && (interval > 2 * expected || (interval <= expected / 2 && !isAhead));
    if (!mWasOutOfTime) mTickInterval = interval;
    return std::abs(interval - expected) <= expected / 4;
}

void BeatLoopState::Tick(EventVoice v) {
    NoteReached();
    const int32_t next = mSteps, reached = std::exchange(mReached, kNowhere);
    MoveOn(v);
    const int32_t tick = mSteps;
    const bool isAtBeat = tick % kTicksPer16th == 0, isAhead = tick % kTicksPer16th == kLead;
    const bool isOnTime = MeasureTick(v, isAhead);
    const bool isNew = isAhead || tick == 0 || (isAtBeat && tick != next);  // another 16th
    if (isNew) {
        ApplyLoop(v);
        v.Send(kP16, static_cast<float>(mPos16), kP16);  // first: who hears it may change pitch and sample
    }
    if (isAtBeat) v.Send(kCt16, static_cast<float>(tick / kTicksPer16th), kCt16);
    if (isAtBeat && (isNew ? isOnTime && mPos16 == reached && Select(v) == mEntry : mIsSounding))
        EndFade();  // it has begun half a 16th ago
    else if (isAtBeat || isAhead)
        StartSixteenth(v, isAhead);
    mSteps = tick + 1;
}

void BeatLoopState::Clock(EventVoice v, float value) {
    if (value > 0 && !v.IsReplay()) StateOf<BeatLoopState>(v).Tick(v);
}

void BeatLoopState::ClockAt(EventVoice v, float tick) {
    StateOf<BeatLoopState>(v).mSteps = std::max(TruncToInt32(tick), 0);
    Clock(v, tick);
}

void BeatLoopState::Reset(EventVoice v, float velocity) {
    if (!(velocity > 0) || v.IsReplay()) return;
    BeatLoopState& voice = StateOf<BeatLoopState>(v);
    voice.NoteReached();
    voice.BeginAnew();
    voice.mGate = velocity;
    voice.mShowEntryPending = true;
}

void BeatLoopState::Gate(EventVoice v, float gate) {
    BeatLoopState& voice = StateOf<BeatLoopState>(v);
    if (gate > 0)
        voice.BeginAnew();
    else
        voice.Silence();
}

static const KernelRegistration beatLoopKernels{
    {ModuleType::kBeatLoop, {}, BoundVoices<BeatLoopState>::Make, ChooseBySamples<BeatLoop>}};
static const HandlerRegistration beatLoopHandlers{
    {HandlerId::kBeatLoopClock, VoiceHandler<BeatLoopState::Clock>},
    {HandlerId::kBeatLoopReset, VoiceHandler<BeatLoopState::Reset>},
    {HandlerId::kBeatLoopClockAt, VoiceHandler<BeatLoopState::ClockAt>},
    {HandlerId::kBeatLoopGate, VoiceHandler<BeatLoopState::Gate>},
};
