#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "dsp/kernels/BoundVoices.h"
#include "dsp/kernels/Interpolation.h"
#include "dsp/kernels/Stereo.h"
#include "media/samples/TAudioFileMap.h"

// The frames of a zone's sample. Without a zone it is one frame of silence, so nothing has to test for one. Three
// frames beyond the length may be read.
struct SampleFrames {
    SampleFrames() = default;
    explicit SampleFrames(const TAudioFileMapEntry* entry);
    bool IsSameSound(const SampleFrames& other) const { return std::ranges::equal(mChannels, other.mChannels); }
    int32_t HoldEnd(int32_t frame) const { return std::min(frame, mLength - 1); }  // what sounds at and behind its end

    const float* mChannels[2] = {SilenceBlock.mValues, SilenceBlock.mValues};
    int32_t mLength = 1;
};

// An endless way through some frames: round and round, or back and forth, where those at both ends sound once.
struct LoopPath {
    int32_t mLoopStart = 0, mLoopEnd = 1;
    bool mMirrors = false;

    bool operator==(const LoopPath&) const = default;
    bool GoesOn() const { return mLoopEnd - mLoopStart > 1; }
    // Frames, until it comes by again.
    int32_t GetRound() const { return mMirrors ? 2 * (mLoopEnd - mLoopStart - 1) : mLoopEnd - mLoopStart; }
    int32_t Fold(int32_t frame) const;  // the frame that sounds at this place of the way
};

// One voice that plays a sample of a module's map: which sample, where in it, how fast and in which direction, and the
// loop. In the modules that play grains it is the place where the next one starts.
struct SampleVoice : SampleFrames, LoopPath {
    enum Word { kLen = 0, kLeft = 16, kRight, kNumWords };
    static constexpr int32_t kNowhere = INT32_MIN;

    int32_t mDirection = 0;  // 1, -1, or 0 while it stands
    int32_t mPosition = 0;
    int32_t mPlainEnd = kNowhere;  // up to here the voice plays and reads on as if there was no loop
    float mPart = 0;               // of the way to the next frame
    float mHertz = 0;              // of the pitch
    float mStepPerHertz = 0;
    Stereo mOut, mClick;  // what came out last, and what is left of it while it fades

    const TAudioFileMapEntry* mEntry = nullptr;
    float mFramesPerMs = 1;
    float mPitch = 0;
    float mBaseStep = 0;  // forwards: frames per output sample and Hz
    bool mLoops = false, mLoopsInRelease = false;
    bool mIsRound = false;       // has come from the loop's other end, and hears nothing outside it any more
    bool mIsOscillator = false;  // plays its loop once per period of the pitch
    float mOldShare = 0;         // while something else takes the place of what sounds
    float mGate = 0;

    void SetPitch(float pitch);
    void SetDirection(int32_t direction);
    // Goes on at the same place in another sample, and shows it on the module's panel. Null stops it.
    void Attach(EventVoice v, const TAudioFileMapEntry* entry);
    void ReportLength(EventVoice v) const;  // in ms, on "Len"; nothing without a sample
    void AttachAndSendLength(EventVoice v, const TAudioFileMapEntry* entry) {
        Attach(v, entry);
        ReportLength(v);
    }
    void Replace(EventVoice v, const TAudioFileMapEntry* entry);  // the same where the voice itself may be heard now
    void ShowInMapEditor(EventVoice v) const;                     // when a sound starts
    void StartAt(float frames);
    void Release();
    void Stop();
    // From the next sample on something else sounds, or nothing. Until it has faded in the voice isn't plain.
    void MarkReplaced() {
        mOldShare = 1;
        mPlainEnd = kNowhere;
    }
    // What isn't a number would never fade.
    void Heal(int32_t, bool) {
        const float sum = mOut.mLeft + mOut.mRight + mClick.mLeft + mClick.mRight;
        if (!std::isfinite(sum)) mOut = mClick = {};
    }
    // A note starts over what came out last, and keeps its attack.
    void KeepClick() {
        mClick = mOut;
        mOldShare = 0;
    }
    // Puts the voice's sound out. After a replacement the last output fades while the new sound fades in.
    template <class Voice>
    void PutOut(Voice v, Stereo sound) {
        if (mOldShare > 0) [[unlikely]]
            sound = FadeIn(sound);
        mClick = {KeepNormal(mClick.mLeft * 0.998f), KeepNormal(mClick.mRight * 0.998f)};
        mOut = sound + mClick;
        v[kLeft] = mOut.mLeft;
        v[kRight] = mOut.mRight;
    }
    template <class Voice>
    void PutOut(Voice v, float sound) {  // of a module with one output
        if (!IsPlain() && mOldShare > 0) [[unlikely]]
            sound = FadeIn({sound, 0}).mLeft;
        mClick.mLeft = KeepNormal(mClick.mLeft * 0.998f);
        v[kLeft] = mOut.mLeft = sound + mClick.mLeft;
    }

    // The loop of the sample; a start and length in milliseconds, where given, take the place of its own.
    struct LoopInput {
        const float* mStart = nullptr;
        const float* mLength = nullptr;
        int32_t mUnusedFrames = 0;  // at the end of a sample without a loop
    };
    static LoopInput LoopAtInputs(EventVoice v);  // "LS" and "LL"
    void UpdateLoop(const LoopInput& input, bool wrap);
    bool KeepsLooping() const { return mGate != 0 || mLoopsInRelease; }
    bool IsLooping() const { return mLoops && KeepsLooping(); }
    // A sound that is played backward begins in the silence behind its sample; all others hold their last frame there.
    bool BeginsInSilence() const { return mDirection < 0 && !mLoops; }

    // Whether it plays away from the ends of its loop and of its sound, as nearly always, or at all.
    bool IsPlain() const { return mPosition < mPlainEnd; }
    bool Plays() const { return IsPlain() || mDirection != 0; }
    template <Interpolation quality>
    float Read(int channel) const {
        if (IsPlain()) [[likely]]
            return Interpolate<quality>(mChannels[channel] + mPosition, mPart);
        const SeamFrames frames = CopySeam(channel);
        return Interpolate<quality>(frames.data(), mPart);
    }
    // Moves on by so many frames, round the loop or to its end.
    void Advance(float frames, const LoopInput& input);
    // The same for nearly every sample: false, and nothing done, unless it goes forwards and stays away from the ends.
    bool AdvanceInsideLoop(float frames) {
        const float part = mPart + frames;
        const int32_t whole = TruncateToInt(part);
        if (!(frames > 0) || int64_t{mPosition} + static_cast<uint32_t>(whole) >= mPlainEnd) return false;
        mPosition += whole;
        mPart = part - static_cast<float>(whole);
        return true;
    }

    // The loop's start and end; -1 for what lies outside the sample.
    void GetPlayPositions(EventVoice, float& start, float& end) const;

protected:
    int32_t mFramesAhead = 0;  // are read behind the position, where the voice itself is heard

private:
    Stereo FadeIn(Stereo sound);
    int32_t FirstTurn() const { return mLoopStart - (mFramesAhead > 1); }  // the cubic curve lies one frame later
    bool IsBeforeLoop() const;
    void FindPlainEnd();
    using SeamFrames = std::array<float, 4>;
    SeamFrames CopySeam(int channel) const;
    void ReachEnd(bool forwards, const LoopInput& input);
    void Turn(bool forwards);

    float mSecondsPerSample = 0;
};

// The audio inputs that the samplers have in common.
namespace SamplerInput {
enum { kAmplitude, kFrequency, kStart, kSelect, kLoopStart, kLoopLength };
}

const TAudioFileMapEntry* FindSample(const TSModul* module, float key, float velocity);

// By the module's quality, and by whether anything in its map is stereo.
template <template <Interpolation, bool stereo> class Sound>
KernelSet ChooseBySamples(const TSModul* module) {
    const bool isStereo = module->mpSampleMap && module->mpSampleMap->HasMultiChannelSample();
    return isStereo ? ChooseByInterpolation<Sound, true>(module) : ChooseByInterpolation<Sound, false>(module);
}
