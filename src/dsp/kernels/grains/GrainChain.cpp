#include "dsp/kernels/grains/GrainChain.h"

#include "media/samples/TAudioFileBuf.h"

// ---- A grain and its loop

bool GrainChain::Grain::Replace(const TAudioFileMapEntry* entry) {
    if (!GrainState::Replace(entry)) return false;
    if (mLoopEnd > mLength) static_cast<LoopPath&>(*this) = {};
    return true;
}

// On the way back from the end its place counts on, and is folded when it reads.
void GrainChain::Grain::ReachEnd() {
    const int32_t from = mMirrors ? mLength : mLoopStart;
    if (!GoesOn() || mFrame < 0) return Hold(mLength - 1);
    MoveTo(from + std::fmod(mPlace - from, GetRound()));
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

// Where the ends of a loop don't meet, a grain reads on behind it, and the next one takes over from there. It goes
// round all the same when it would hear what begins there.
LoopPath TimedGrainChain::GrainLoop(float end) {
    if (!IsLooping()) return {};
    const float beyond = end - static_cast<float>(mLoopEnd);
    const bool readsOn = !EndsMeet() && (beyond <= 0 || end < static_cast<float>(HearLoop().GetNextSound(beyond)));
    return readsOn ? LoopPath() : *this;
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

// A loop of no length holds the voice at its start, whether the zone loops or not, and without a gate.
void TimedGrainChain::FreezeAtEmptyLoop(EventVoice v) {
    if (InputOr(v, kLoopLength, 1) != 0) return;
    mLoops = true;
    SetDirection(1);
}

// The inputs set the loop again, since selecting a sample brings the zone's own back.
void TimedGrainChain::MoveOn(EventVoice v, float frames) {
    FreezeAtEmptyLoop(v);
    if (KeepsLooping()) UpdateLoop(LoopAtInputs(v), false);
    Advance(frames, LoopAtInputs(v));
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
