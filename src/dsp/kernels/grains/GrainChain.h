#pragma once

#include "dsp/kernels/grains/GrainState.h"
#include "dsp/kernels/grains/LoopSound.h"

// What Resynth, Pitch Former and Beat Loop share: one grain follows the other, and fades in while that fades out. The
// SampleVoice doesn't sound; it has the sample and the place for the next grain.
struct GrainChain : SampleVoice {
    enum Input {
        kAmplitude = SamplerInput::kAmplitude,
        kStart = SamplerInput::kStart,
        kSelect = SamplerInput::kSelect,
        kLoopStartInput = SamplerInput::kLoopStart,
        kLoopLength = SamplerInput::kLoopLength,
        kPitch,
        kSpeed,
        kGranularity,
        kOffset,
        kSmoothness,
        kPan,
        kFormantShift
    };

    // Behind its sample's end it goes on in its loop, if that has more than a frame.
    struct Grain : GrainState, LoopPath {
        bool Replace(const TAudioFileMapEntry* entry);

        template <Interpolation quality, bool stereo>
        Stereo Read() const {
            return GrainState::Read<quality, stereo>(*this);
        }
        void Advance() {
            MoveTo(mPlace + mInc);
            if (!IsInside()) [[unlikely]]
                ReachEnd();
        }

    private:
        void ReachEnd();
    };

    Grain mGrain, mFadingGrain;
    float mFadePhase = 0, mFadeStep = 0;  // the share of the newer grain
    GrainState::Selection mSelection;

    void Reinit(EventVoice v);
    float GetPlayPosition(EventVoice) const { return static_cast<float>(std::min(mGrain.mFrame, mGrain.mLength - 1)); }

    template <Interpolation quality, bool stereo>
    Stereo MixGrains() const {
        const Stereo out = mGrain.Read<quality, stereo>();
        if (mFadePhase >= 1) return out;
        Stereo fading = mFadingGrain.Read<quality, stereo>();
        if (mOldPhase < 1) fading = fading * mOldPhase + mOldGrain.Read<quality, stereo>() * (1 - mOldPhase);
        return out * mFadePhase + fading * (1 - mFadePhase);
    }
    void AdvanceGrains() {
        mGrain.Advance();
        if (mFadePhase >= 1) return;
        mFadingGrain.Advance();
        if (mOldPhase >= 1) return;
        mOldGrain.Advance();
        mOldPhase += mOldStep;
    }

protected:
    const TAudioFileMapEntry* Select(EventVoice v);  // by "Sel" or "P", and by the last gate above 0
    void SelectAndSendLength(EventVoice v);          // also takes the pitch
    void StartGrain(EventVoice v, int32_t start, float part, const LoopPath& loop);  // needs a sample
    void LetGrainFade();  // before the next one takes its place
    void HoldGrains();
    void EmptyGrains();                     // what sounds fades
    int32_t MarkerOf(int32_t frame) const;  // the frame itself while the sample has no analysis
    int32_t WithOffset(EventVoice v, int32_t frame) const;
    void StartFade(float samples, float smoothness);

private:
    // When a grain starts before the last one has faded in, both older ones fade out as they sound together.
    Grain mOldGrain;
    float mOldPhase = 1, mOldStep = 0;
};

// Resynth and Pitch Former: the grains follow each other by themselves while the voice moves through the sample.
struct TimedGrainChain : GrainChain {
    enum Word { kPos = 1 };

    int32_t mCountdown = 0;  // samples to the next grain; below 0: there is none
    float mPeriodCarry = 0;

    void Reinit(EventVoice v);
    // Once per sample, after a grain that is due was started.
    void CountDown() {
        mCountdown -= mCountdown >= 0;
        mFadePhase += mFadeStep;
    }

protected:
    LoopPath GrainLoop(float end);  // the way of a grain that has faded there
    // The marker of the voice's place, or one before it from where a grain of so many frames reads nothing beside the
    // loop, also while it fades. A loop too short for markers has one place for all grains: its start.
    int32_t PlaceInLoop(float frames, float fading) const;
    bool IsInLoop() const { return IsLooping() && GoesOn() && mPosition >= mLoopStart && mPosition <= mLoopEnd; }
    LoopSound& HearLoop() {
        mLoopSound.Take(*this, *this, mFramesPerMs);
        return mLoopSound;
    }
    bool EndsMeet() { return mIsOscillator || HearLoop().EndsMeet(); }  // or the loop is a cycle anyway
    void FreezeAtEmptyLoop(EventVoice v);
    void MoveOn(EventVoice v, float frames);  // to the place of the next grain
    bool TakeGate(EventVoice v, float gate);  // true when a note starts
    void SetPeriod(float samples);
    void SendPosition(EventVoice v, int32_t frame) const;

private:
    LoopSound mLoopSound;
};

// Plays the grains of such a State, which starts them.
template <class State, Interpolation quality, bool stereo>
struct TimedGrains {
    static constexpr int kNumInputs = 0, kNumWords = SampleVoice::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        State& voice = StateOf<State>(v);
        if (voice.mCountdown == 0) voice.StartNextGrain(AsEventVoice(v));
        voice.CountDown();
        voice.PutOut(v, voice.template MixGrains<quality, stereo>());
        voice.AdvanceGrains();
    }
};
