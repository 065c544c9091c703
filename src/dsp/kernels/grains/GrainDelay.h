#pragma once

#include "dsp/kernels/grains/DelayReadState.h"

// Grain Delay: a delay that shifts the pitch. A grain reads the memory faster or slower than it is written; before it
// has strayed far, the next one starts at the delay time and fades in.
struct GrainDelayState {
    enum Input { kIn, kPitch, kDelay, kGranularity, kSmoothness, kPan, kAmplitude };
    enum Word { kDly = 0, kLeft = 24, kRight, kNumWords };

    DelayRing mRing;
    DelayReadState mGrain, mFadingGrain;
    float mFade = 0, mFadeStep = 0;  // up to 1 the share of the newer grain
    float mFadeEnd = 0;              // there the next one starts

    void Heal(int32_t frames, bool isSick) {
        mRing.Heal(frames);
        if (isSick) mFade = mFadeStep = mFadeEnd = 0;  // the next grain starts
    }
    void Reinit(EventVoice v) { mRing.Bind(v, DelayReadState::kShortestRing); }

    [[gnu::noinline]] void StartGrain(EventVoice v, int32_t guard) {
        mFade -= mFadeEnd;
        mFadingGrain = mGrain;
        mFadeEnd = 1 / LimitTo(InputOr(v, kSmoothness, 0.2f), 0.001f, 1);
        const float period = LimitTo(InputOr(v, kGranularity, 20) * v.Rate(), 10, 0x1p28f);
        mFadeStep = mFadeEnd / period;
        const float ratio = PitchToRatio(v.Input(kPitch));
        const int32_t last = std::max(mRing.Length() - 1, 0);
        const int32_t longest =
            ratio >= 1 ? last : TruncToInt32(static_cast<float>(guard + last) * ratio - static_cast<float>(guard));
        const int32_t wanted = TruncToInt32(v.Input(kDelay) * v.Rate()), shortest = std::max(guard, 1);
        int32_t delay = wanted < shortest ? shortest : std::min(wanted, longest);
        v.Send(kDly, std::trunc(static_cast<float>(delay) / v.Rate() + 0.5f));
        if (ratio > 1) {  // so far it will catch up until it has faded out
            const double lead = std::ceil((period + period) * ratio - (period + period));
            delay = static_cast<int32_t>(std::min<double>(longest, delay + lead));
        }
        mGrain.Start(mRing, delay, ratio, Stereo::Pan(v.Input(kPan), InputOr(v, kAmplitude, 1)));
    }

    // A grain that meets the writer turns round; a slow one that the oldest frame has reached runs along with it.
    template <Interpolation quality>
    Stereo Play(DelayReadState& grain) const {
        constexpr int32_t kGuard = FramesAhead(quality);
        --grain.mHeadPos;  // the writer has moved
        grain.Move();
        if (grain.mHeadStep > 1 && grain.mHeadPos >= -kGuard) {
            grain.mHeadPos = mRing.Length() - kGuard - 1;
            grain.mHeadStep = -grain.mHeadStep;
        } else if (grain.mHeadStep <= -1 && grain.mHeadPos <= kGuard) {
            grain.mHeadPos = kGuard - mRing.Length();
            grain.mHeadStep = -grain.mHeadStep;
        } else if (grain.mHeadStep < 1 && grain.mHeadPos <= kGuard) {
            grain = {kGuard, 0, 1, grain.mGain};
        }
        return grain.Read<quality>(mRing);
    }
};

template <Interpolation quality, bool>
struct GrainDelay {
    using State = GrainDelayState;
    static constexpr int kNumInputs = 1, kNumWords = State::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        State& voice = StateOf<State>(v);
        voice.mFade += voice.mFadeStep;
        if (voice.mFade >= voice.mFadeEnd) voice.StartGrain(AsEventVoice(v), FramesAhead(quality));
        Stereo out = voice.mGrain.mGain * v.Input(State::kIn);
        if (!voice.mRing.IsEmpty()) {
            voice.mRing.Write(v.Input(State::kIn));
            voice.mRing.Advance();
            out = voice.Play<quality>(voice.mGrain);
            if (voice.mFade <= 1) out = out * voice.mFade + voice.Play<quality>(voice.mFadingGrain) * (1 - voice.mFade);
        }
        v[State::kLeft] = out.mLeft;
        v[State::kRight] = out.mRight;
    }
};
