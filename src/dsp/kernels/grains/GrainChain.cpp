#include "dsp/kernels/grains/GrainChain.h"

#include <numeric>

#include "media/samples/TAudioFileBuf.h"

// ---- A grain and its loop

bool GrainChain::Grain::Replace(const TAudioFileMapEntry* entry) {
    if (!GrainState::Replace(entry)) return false;
    if (mLoopEnd > mLength) static_cast<LoopPath&>(*this) = {};
    return true;
}

void GrainState::CopyEnd(float (&frames)[2][4], const LoopPath& loop) const {
    for (int32_t k = 0; k < 4; ++k) {
        const int32_t place = mFrame + k;
        const int32_t frame = place < mLength ? place : loop.GoesOn() ? loop.Fold(place) : mLength - 1;
        for (int c = 0; c < 2; ++c) frames[c][k] = mChannels[c][frame];
    }
}

// On the way back from the end its place counts on, and is folded when it reads.
void GrainChain::Grain::ReachEnd() {
    const int32_t from = mMirrors ? mLength : mLoopStart, length = mLoopEnd - mLoopStart;
    if (!GoesOn() || mFrame < 0) return Hold(mLength - 1);
    MoveTo(from + std::fmod(mPlace - from, mMirrors ? 2 * (length - 1) : length));
}

// ---- The chain

void GrainChain::Reinit(EventVoice v) {
    const bool hearsFading = mFadePhase < 1, hearsOld = hearsFading && mOldPhase < 1;
    for (const auto& [grain, isHeard] :
         {std::pair(&mGrain, true), {&mFadingGrain, hearsFading}, {&mOldGrain, hearsOld}})
        if (grain->Replace(grain->mSelection.Find(v)) && isHeard) MarkReplaced();
    AttachAndSendLength(v, mSelection.Find(v));
}

const TAudioFileMapEntry* GrainChain::Select(EventVoice v) {
    mSelection.mKey = InputOr(v, kSelect, v.Input(kPitch));
    if (mGate > 0) mSelection.mVelocity = mGate * 127;
    return mSelection.Find(v);
}

void GrainChain::SelectAndSendLength(EventVoice v) {
    AttachAndSendLength(v, Select(v));
    SetPitch(InputOr(v, kPitch, 60));
}

void GrainChain::StartGrain(EventVoice v, int32_t start, float part, const LoopPath& loop) {
    const float amplitude = InputOr(v, kAmplitude, 1) * DecibelsToGain(mEntry->gain);
    mGrain.Start(mEntry, start, part, Stereo::Pan(v.Input(kPan) + mEntry->pan, amplitude));
    mGrain.mInc = mHertz * mEntry->pitchFactor;
    mGrain.mSelection = mSelection;
    static_cast<LoopPath&>(mGrain) = loop;
    if (loop.GoesOn() && mGrain.mFrame <= loop.mLoopEnd) mGrain.mLength = loop.mLoopEnd;
}

void GrainChain::LetGrainFade() {
    constexpr float kDone = 0.999f;
    if (std::max(mFadePhase, mOldPhase) < kDone) MarkReplaced();  // gates in quick succession: a third one would be cut
    mOldPhase = mFadePhase;
    mOldStep = mFadeStep;
    if (mOldPhase < 1) mOldGrain = mFadingGrain;
    mFadingGrain = mGrain;
}

void GrainChain::HoldGrains() {
    mGrain.mInc = mFadingGrain.mInc = mOldGrain.mInc = 0;
    mFadeStep = mOldStep = 0;
}

void GrainChain::EmptyGrains() {
    mGrain = mFadingGrain = mOldGrain = {};
    MarkReplaced();
}

int32_t GrainChain::MarkerOf(int32_t frame) const {
    if (const TAudioAnalysis* analysis = mEntry->sample->GetAnalysis()) analysis->FindMarker(frame);
    return frame;
}

int32_t GrainChain::WithOffset(EventVoice v, int32_t frame) const {
    const int64_t moved = int64_t{frame} + TruncToInt32(std::floor(v.Input(kOffset) * mFramesPerMs));
    return static_cast<int32_t>(std::clamp<int64_t>(moved, 0, mLength - 1));
}

void GrainChain::StartFade(float samples, float smoothness) {
    mFadePhase = 0;
    mFadeStep = samples > 0 ? 1 / (LimitTo(smoothness, 0.00001f, 1) * samples) : 1;
}

// ---- Grains that follow each other by themselves

void TimedGrainChain::Reinit(EventVoice v) {
    GrainChain::Reinit(v);
    if (mCountdown < 0 && (mDirection || (mLoops && mLoopsInRelease))) mCountdown = 0;
}

static float Bend(const float* frames, int32_t before, int32_t at, int32_t behind) {
    return std::fabs(frames[before] - 2 * frames[at] + frames[behind]);
}

// Whether the sound goes on at an end of the loop as smoothly as beside it.
bool TimedGrainChain::IsSmoothAt(int32_t end) const {
    constexpr int32_t kAround = 8;
    constexpr float kUnheard = 0.001f;
    int32_t places[2 * kAround];
    for (int32_t i = 0; i < 2 * kAround; ++i) places[i] = Fold(end - kAround + i);
    return std::ranges::all_of(mChannels, [&](const float* frames) {
        float atSeam = 0, beside = 0;
        for (int32_t i = 1; i < 2 * kAround - 1; ++i) {
            const float bend = Bend(frames, places[i - 1], places[i], places[i + 1]);
            float& largest = i == kAround - 1 || i == kAround ? atSeam : beside;
            largest = std::max(largest, bend);
        }
        return atSeam <= 2 * beside + kUnheard;
    });
}

// Where something rougher or much louder than the loop's end begins soon behind it, such as the next hit of a drum.
// That may begin just before it already.
int32_t TimedGrainChain::FindNextSound(int32_t reach) const {
    constexpr float kUnheard = 0.001f;
    const int32_t around = TruncToInt32(40 * mFramesPerMs);
    const int32_t judged = std::clamp(mLoopEnd - mLoopStart, around / 3, around);  // a deep tone shows itself in this
    const int32_t first = std::max(1, mLoopEnd - judged);
    const int32_t justBefore = 1 + std::min(TruncToInt32(2 * mFramesPerMs), (mLoopEnd - mLoopStart) / 2);
    int32_t next = mLoopEnd == mLength ? mLength : kNone;
    for (const float* frames : mChannels) {
        float roughest = kUnheard, loudest = kUnheard;
        for (int32_t i = first; i < mLoopEnd - justBefore; ++i) {
            roughest = std::max(roughest, 2 * Bend(frames, i - 1, i, i + 1));
            loudest = std::max(loudest, 4 * std::fabs(frames[i]));
        }
        for (int32_t i = std::max(mLoopEnd, 1); i < std::min({next, mLoopEnd + reach, mLength - 1}); ++i)
            if (Bend(frames, i - 1, i, i + 1) > roughest || std::fabs(frames[i]) > loudest) next = i;
    }
    return next;
}

void TimedGrainChain::JudgeLoop() {
    const LoopPath& loop = *this;
    if (loop == mJudgedLoop && IsSameSound(mJudgedSound)) return;
    mJudgedLoop = loop;
    mJudgedSound = *this;
    mEndsMeet = GoesOn() && IsSmoothAt(mLoopEnd) && IsSmoothAt(mLoopStart);
    mNextSound = kNone;
    mSearched = 0;
    mPeriod = -1;
}

// Where the ends of a loop don't meet, a grain reads on behind it, and the next one takes over from there. It goes
// round all the same when it would hear what begins there.
LoopPath TimedGrainChain::GrainLoop(float end) {
    if (!IsLooping()) return {};
    const float beyond = end - static_cast<float>(mLoopEnd);
    return !EndsMeet() && (beyond <= 0 || end < static_cast<float>(GetNextSound(beyond))) ? LoopPath() : *this;
}

int32_t TimedGrainChain::PlaceInLoop(float frames, float fading) const {
    const TAudioAnalysis* analysis = mEntry->sample->GetAnalysis();
    if (!analysis || !IsInLoop()) return MarkerOf(mPosition);
    const auto [first, last] = analysis->GetMarkersIn(mLoopStart, mLoopEnd);
    if (last <= first) return mLoopStart;
    const auto toFrames = [this](float x) { return TruncToInt32(LimitTo(x, 0, static_cast<float>(mLength))); };
    const int32_t end = std::min(last, MarkerOf(mLoopEnd - toFrames(fading)));
    const int32_t latest = end - std::max(toFrames(frames), analysis->GetHopFrames());
    return MarkerOf(std::clamp(mPosition, first, std::max(first, latest)));
}

int32_t TimedGrainChain::GetNextSound(float reach) {
    JudgeLoop();
    const int32_t searched = TruncToInt32(LimitTo(reach, 40 * mFramesPerMs, 40000));
    if (mNextSound == kNone && mSearched < searched) {
        mSearched = searched;
        mNextSound = FindNextSound(searched);
    }
    return mNextSound < mLoopEnd + searched ? mNextSound : kNone;
}

// Where no grain can read on, most of the loop does for one: in the rest the next one takes over.
int32_t TimedGrainChain::GetPeriod(float heard) {
    JudgeLoop();
    if (mPeriod < 0) mPeriod = FindPeriod();
    return mPeriod == 0 && GetNextSound(heard) != kNone ? (mLoopEnd - mLoopStart) * 3 / 4 : mPeriod;
}

// After a period the sound is most like that at the start, and much like it for how much it moves. The output waits for
// this, perhaps in many voices at once: the further from the start, the more frames one of them stands for, and those
// that count most come first, so that most places are soon ruled out.
int32_t TimedGrainChain::FindPeriod() const {
    constexpr int32_t kShortest = 5;
    const int32_t length = std::min(mLoopEnd - mLoopStart, TruncToInt32(80 * mFramesPerMs)), compared = length / 3;
    const float* start = mChannels[0] + mLoopStart;
    const auto square = [](float x) { return x * x; };
    const auto width = [](int32_t i) { return 1 + i / 16; };
    const float mean = std::accumulate(start, start + compared, 0.0f) / static_cast<float>(std::max(compared, 1));
    float least = 0;
    for (int32_t i = compared - 1; i >= 0; i -= width(i)) least += 0.1f * width(i) * square(start[i] - mean);
    int32_t period = 0;
    for (int32_t candidate = std::max(compared, kShortest); candidate + compared <= length; ++candidate) {
        float difference = 0;
        for (int32_t i = compared - 1; i >= 0 && difference < least; i -= width(i))
            difference += width(i) * square(start[candidate + i] - start[i]);
        if (difference < least) {
            least = difference;
            period = candidate;
        }
    }
    return period;
}

// A loop of no length holds the voice at its start, whether the zone loops or not, and without a gate.
void TimedGrainChain::FreezeAtEmptyLoop(EventVoice v) {
    if (InputOr(v, kLoopLength, 1) != 0) return;
    mLoops = true;
    SetDirection(1);
}

// The start and the direction are those of the new note's sample.
bool TimedGrainChain::TakeGate(EventVoice v, float gate) {
    mGate = gate;
    if (!(gate > 0)) {
        Release();
        return false;
    }
    Attach(v, Select(v));
    if (!mEntry) return true;
    UpdateLoop(LoopAtInputs(v), false);
    StartAt(v.Input(kStart) * mFramesPerMs);
    ShowInMapEditor(v);
    return true;
}

// What a period has beyond whole samples goes to the next one.
void TimedGrainChain::SetPeriod(float samples) {
    mPeriodCarry += LimitTo(samples, 0, 0x1p30f);
    mCountdown = std::max(TruncToInt32(mPeriodCarry), 1);
    mPeriodCarry = LimitTo(mPeriodCarry - static_cast<float>(mCountdown), 0, 1);
}

void TimedGrainChain::SendPosition(EventVoice v, int32_t frame) const {
    v.Send(kPos, static_cast<float>(frame) / mFramesPerMs, kPos);
}
