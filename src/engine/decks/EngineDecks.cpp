/*
 * Runs the recorder, the player and the previews around the engine's blocks. BeginBlock comes
 * first, as it sets the frame count and channel pointers that the rest use, and it puts the player
 * in place of the inputs. While the block runs, Start and Pause log their sample positions in
 * mSwitched. EndBlock mixes in the preview, then Record writes the logged spans of the outputs.
 */
#include "engine/decks/EngineDecks.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"

namespace {

constexpr double kTicksPerBeat = 24;
constexpr int32_t kUsualBlock = 8192;  // longer ones cost an allocation, once
enum StartMode : int32_t { kStartByClock = 1 };
enum StopMode : int32_t { kStopByLength = 3 };

void Clear(std::vector<float> (&channels)[2], int32_t frames) {
    for (auto& channel : channels) channel.assign(frames, 0);
}

}  // namespace

EngineDecks::EngineDecks(AudioEngine* engine) : mEngine(engine) {
    for (auto* channels : {&mPlayed, &mHeard, &mPreviewed}) {
        for (auto& channel : *channels) channel.reserve(kUsualBlock);
    }
    mSwitched.reserve(kUsualBlock);
}

// ---- Recorder

void EngineDecks::Arm(const ZA::GP::FileName& target) {
    recorder.stream.StartRecording(target, 16, 2, mEngine->mpEnsemble->mSampleRate, true);
}

void EngineDecks::Finish() {
    {
        const EnsembleLock wholeBlock(*mEngine->mpEnsemble, kGuiContext);
        mIsRecording = mStartsWithClock = mStopsWithClock = false;
    }
    // Outside the lock, so the time this takes doesn't lengthen the hold on the ensemble.
    recorder.stream.StopRecording(true);
    if (mEngine->mPlayerFollowsRecorder) player.Stop();
}

// The player's first sample is the recorder's.
void EngineDecks::Start(bool inBlock) {
    if (mIsRecording) return;
    mIsRecording = true;
    // Outside a block nothing is logged: BeginBlock finds mIsRecording set and opens the span at 0
    // itself.
    if (inBlock) Switch();
    if (!mEngine->mPlayerFollowsRecorder || player.IsPlaying() || recorder.IsActive()) return;
    player.Start();
    if (inBlock && player.IsActive()) FeedInputs(mEngine->mSampleIndex);
}

void EngineDecks::Pause(bool inBlock) {
    if (!mIsRecording) return;
    mIsRecording = false;
    if (inBlock) Switch();
}

void EngineDecks::SetSettings(const Settings& settings) {
    const std::tuple chosen(settings.startMode, settings.stopMode, settings.startBeat, settings.lengthBeats,
                            static_cast<uint8_t>(settings.playerFollows));
    // A tuple of references, so assigning to it writes the five engine fields. Equal settings
    // return before that and don't mark the ensemble as changed.
    auto present = std::tie(mEngine->mRecStartMode, mEngine->mRecStopMode, mEngine->mRecStartBeat,
                            mEngine->mRecLengthBeats, mEngine->mPlayerFollowsRecorder);
    {
        const EngineHold hold(*mEngine->mpEnsemble);
        if (present == chosen) return;
        present = chosen;
    }
    mEngine->mpEnsemble->MarkChanged();
}

// Two at one sample are none.
void EngineDecks::Switch() {
    // Entries at even places open a span and those at odd places close it. With {0, 100}, another
    // switch at 100 leaves {0}, and the recording goes on unbroken.
    const int32_t now = mEngine->mSampleIndex;
    if (!mSwitched.empty() && mSwitched.back() == now)
        mSwitched.pop_back();
    else
        mSwitched.push_back(now);
}

void EngineDecks::Run(bool inBlock) {
    if (!IsArmed() || mIsRecording) return;
    mEngine->mRecStartTick = mEngine->GetClock();
    // Start tick and beat now mean this moment, so FollowClock counts the length from here.
    mEngine->mRecStartBeat = 0;
    mStartsWithClock = false;
    mStopsWithClock = true;
    Start(inBlock);
}

void EngineDecks::RunWithClock() {
    if (!IsArmed()) return;
    mEngine->mRecStartTick = mEngine->mStartClock;
    mStartsWithClock = mStopsWithClock = true;
}

void EngineDecks::FollowClock() {
    if (!(mStartsWithClock || mStopsWithClock) || !IsArmed()) return;
    // From tick 96 with a start beat of 4 and a length of 8, the start is 96 + 4 * 24 = 192 and
    // the end 192 + 8 * 24 = 384.
    const double start = mEngine->mRecStartTick + mEngine->mRecStartBeat * kTicksPerBeat;
    const double end = start + mEngine->mRecLengthBeats * kTicksPerBeat;
    // While this start is pending, the stop isn't looked at. Each flag falls when it has acted, so
    // it acts once per run.
    if (mStartsWithClock && mEngine->mRecStartMode == kStartByClock) {
        if (!mEngine->HasReached(start)) return;
        mStartsWithClock = false;
        Start(true);
    } else if (mStopsWithClock && mEngine->mRecStopMode == kStopByLength && mEngine->HasReached(end)) {
        mStopsWithClock = false;
        Pause(true);
    }
}

// ---- Blocks

void EngineDecks::BeginBlock(float* const* inputs, float* const* outputs, int32_t numInputs, int32_t numOutputs,
                             int32_t frames) {
    mFrames = frames;
    mSwitched.clear();
    if (mIsRecording) mSwitched.push_back(0);
    std::fill(mInputs, mInputs + kNumChannels, nullptr);
    std::fill(mOutputs, mOutputs + kNumChannels, nullptr);
    std::copy_n(inputs, std::min(numInputs, kNumChannels), mInputs);
    std::copy_n(outputs, std::min(numOutputs, kNumChannels), mOutputs);
    // An armed recorder without either main output gets silent buffers of its own to record from.
    if (IsArmed() && !mOutputs[0] && !mOutputs[1]) {
        Clear(mHeard, frames);
        for (int c = 0; c < 2; ++c) mOutputs[c] = mHeard[c].data();
    }
    mEngine->SetBlockChannels(mInputs, mOutputs, kNumChannels);
    const bool fedInputs = std::exchange(mFeedsInputs, false);
    if (player.IsHeard())
        FeedInputs(0);
    else if (fedInputs && mEngine->mpAudioInRecord)
        for (int c = 0; c < 2; ++c) *mEngine->mpAudioInRecord->Word(c) = 0;  // or its last sample would stay
}

void EngineDecks::FeedInputs(int32_t from) {
    mFeedsInputs = true;
    Clear(mPlayed, mFrames);
    // The samples before the starting point stay zero in mPlayed, which replaces the first two
    // inputs for the whole block.
    player.PlaySoftly(mPlayed[0].data() + from, mPlayed[1].data() + from, mFrames - from,
                      mEngine->mpEnsemble->mSampleRate);
    for (int c = 0; c < 2; ++c) mInputs[c] = mPlayed[c].data();
    mEngine->SetBlockChannels(mInputs, mOutputs, kNumChannels);
}

void EngineDecks::MixPlayback() {
    if (recorder.IsHeard()) recorder.PlaySoftly(mOutputs[0], mOutputs[1], mFrames, mEngine->mpEnsemble->mSampleRate);
}

void EngineDecks::EndBlock() {
    // The preview is in the outputs before Record reads them, so a running recording contains it.
    if (PlayPreview()) mEngine->MeasureOutputs();
    Record();
}

// What is loud takes room from a preview that begins while it fades. Over silence a preview has its full attack.
float EngineDecks::MeasureEnsemble() const {
    float level = 0;
    for (const float* output : {mOutputs[0], mOutputs[1]})
        for (int32_t i = 0; output && i < mFrames; ++i) level = std::max(level, std::fabs(output[i]));
    return std::min(level, 1.0f);
}

bool EngineDecks::PlayPreview() {
    constexpr float kFadeStep = 1.0f / 512;
    const bool playsFile = filePreview.IsPlaying(), plays = playsFile || samplePreview.IsPlaying();
    // Goes on after the preview has ended until both fades are through. The exact comparisons work
    // because the clamps below land on 1 and 0.
    if (!plays && !mPreviewSounds && mEnsembleShare == 1 && mCutOffShare == 0) return false;
    bool begins = playsFile ? filePreview.IsAtStart() : samplePreview.IsAtStart();
    Clear(mPreviewed, mFrames);
    float *left = mPreviewed[0].data(), *right = mPreviewed[1].data();
    const int32_t rate = mEngine->mpEnsemble->mSampleRate;
    const int32_t frames =
        playsFile ? filePreview.Play(left, right, mFrames, rate) : samplePreview.Play(left, right, mFrames, rate);
    // The gain moves in a line from the last block's value and arrives at the last frame. A
    // preview that begins starts at its own gain.
    const float gain = previewGain, before = begins ? gain : mGainBefore;
    const float gainStep = (gain - before) / static_cast<float>(mFrames);
    mGainBefore = gain;
    if (begins) mEnsembleLevel = MeasureEnsemble();
    for (int32_t i = 0; i < mFrames; ++i) {
        const bool sounds = i < frames;
        // A preview that ends, or is replaced while it sounds, leaves its last frame in mCutOff,
        // which fades out over 512 frames.
        if (std::exchange(mPreviewSounds, sounds) && (!sounds || begins)) {
            std::copy(mLastPreviewed, mLastPreviewed + 2, mCutOff);
            mCutOffShare = 1;
        }
        begins = false;
        mCutOffShare = std::max(mCutOffShare - kFadeStep, 0.0f);
        mEnsembleShare = std::clamp(mEnsembleShare + (sounds ? -kFadeStep : kFadeStep), 0.0f, 1.0f);
        // Over an ensemble at level 0.8 a new preview starts at about 0.2 and reaches 1 as the
        // ensemble's share falls to 0. At level 0 it has full room at once.
        const float room = (1 - mCutOffShare) * (1 - mEnsembleShare * mEnsembleLevel);
        for (int c = 0; c < 2; ++c) {
            const float sample = mPreviewed[c][i] * room * (before + gainStep * static_cast<float>(i + 1));
            // Includes what is left of the cut-off, so another cut during the fade starts from
            // what was really heard.
            mLastPreviewed[c] = sample + mCutOff[c] * mCutOffShare;
            if (mOutputs[c]) mOutputs[c][i] = mOutputs[c][i] * mEnsembleShare + mLastPreviewed[c];
        }
    }
    return true;
}

// What leaves by one of the two outputs is recorded on both sides.
void EngineDecks::Record() {
    if (mSwitched.size() % 2) mSwitched.push_back(mFrames);  // it goes on
    const ModuleRuntimeRecord* const out = mEngine->mpAudioOutRecord;
    const auto isUsed = [&](int c) { return mOutputs[c] && out && out->mppInputs[c] != Silence(); };
    // Takes the other side when its own channel is missing, or when just the other one is wired.
    // So left is null only if both are missing, and otherwise right is valid too.
    const auto samplesFor = [&](int c) { return mOutputs[!mOutputs[c] || (isUsed(!c) && !isUsed(c)) ? !c : c]; };
    float *const left = samplesFor(0), *const right = samplesFor(1);
    if (!left) return;
    // In a block of 512, {0, 100, 300} has become {0, 100, 300, 512}: 100 frames from 0, then 212
    // from 300.
    for (size_t i = 0; i < mSwitched.size(); i += 2)
        recorder.stream.WriteClipped(mSwitched[i + 1] - mSwitched[i], left, right, mSwitched[i]);
}
