#pragma once

#include "dsp/kernels/grains/GrainChain.h"

// Beat Loop: a drum loop at the tempo of a clock. Each 16th note is a grain that keeps its own speed and pitch; it
// starts half a 16th early, so that it has faded in when its beat comes.
struct BeatLoopState : GrainChain, SongPlace {
    enum Word { kL16 = 1, kP16, kCt16 };
    static constexpr int32_t kTicksPer16th = 6, kLead = kTicksPer16th / 2;
    static constexpr int32_t kLongAgo = 1 << 20;

    int64_t mSinceTick = kLongAgo;  // samples
    int32_t mTickInterval = 0;      // while the clock goes on; 0: no tick has come

    void Reinit(EventVoice v);
    void WatchClock() {
        ++mSinceTick;
        mFadePhase += mFadeStep;
        if (mFadePhase < 1) return;
        mFadeStep = 0;
        if (mSinceTick > 2 * mTickInterval && mIsSounding) Silence();
    }

    static void Clock(EventVoice v, float value);
    static void ClockAt(EventVoice v, float tick);
    static void Reset(EventVoice v, float velocity);
    static void Gate(EventVoice v, float gate);

private:
    void TakeLength(EventVoice v);
    void ApplyLoop(EventVoice v);
    void StartSixteenth(EventVoice v, bool isAhead);  // or just when its beat comes
    int32_t FindStart(EventVoice v, const LoopPath& loop, bool isAhead) const;
    void Tick(EventVoice v);
    void MoveOn(EventVoice v);
    bool MeasureTick(EventVoice v, bool isAhead);
    void NoteReached();
    void Silence();
    void EndFade() {
        mFadePhase = 1;
        mFadeStep = 0;
    }

    int32_t mLength16 = 16;
    float mSamplesPer16th = 100;  // frames of the sample
    int32_t mReached = kNowhere;  // the 16th that had faded in before a reset or a jump: to go there changes nothing
    bool mShowEntryPending = false;
    bool mIsSounding = false;
    bool mWasOutOfTime = false;  // the last tick: the clock has paused or begun anew; two in a row are another tempo
};

template <Interpolation quality, bool stereo>
struct BeatLoop {
    static constexpr int kNumInputs = 0, kNumWords = SampleVoice::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        BeatLoopState& voice = StateOf<BeatLoopState>(v);
        voice.WatchClock();
        voice.AdvanceGrains();
        voice.PutOut(v, voice.MixGrains<quality, stereo>());
    }
};
