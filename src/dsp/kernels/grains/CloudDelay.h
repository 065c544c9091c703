#pragma once

#include <utility>

#include "dsp/FadingStep.h"
#include "dsp/kernels/grains/DelayReadState.h"
#include "dsp/kernels/grains/GrainList.h"

// A grain that may run backwards and slide in pitch. When it is faster than the writer it comes to the newest frame,
// else to the oldest, and can't read on. It fades before that. When the memory is frozen or let go of just there, it
// stays at the end until it has faded: it moves elsewhere in silence only.
struct DelayGrain : DelayReadState {
    static constexpr float kFade = 64;  // samples

    float mShare = 1;
    int32_t mReturn = 0;                    // once let go of: the delay at which it goes on from the next end, or 0
    double mExactStep = 0, mSlideStep = 0;  // a long slide moves by less than a float can tell

    void Slide(double perSample) {
        mExactStep = mHeadStep;
        mSlideStep = perSample;
    }

    template <Interpolation quality>
    Stereo Play(const DelayRing& ring, bool writes) {
        constexpr int32_t kGuard = FramesAhead(quality);
        if (mShare <= 0) [[unlikely]]
            LeaveEnd(ring.Length(), kGuard, writes);
        if (mHeadStep == 0) return {};
        mHeadPos -= writes;
        const float speed = mHeadStep - static_cast<float>(writes);
        const int32_t end = speed < 0 ? kGuard : (mHeadStep < 1) * ring.Length() - kGuard;
        const float left = static_cast<float>(end - mHeadPos) - mHeadFrac;
        if (mShare < 1 || left * speed < kFade * speed * speed) [[unlikely]]
            Fade(end, left / speed, speed > 0);
        const Stereo out = Read<quality>(ring) * mShare;
        Advance(ring.Length());
        return out;
    }

private:
    void Fade(int32_t end, float left, bool isNewest) {
        mShare = LimitTo(Max(left, 0) / kFade, mShare - 1 / kFade, Min(mShare + 1 / kFade, 1));
        if (left > 0) return;
        mHeadPos = end - isNewest;
        mHeadFrac = isNewest;
    }
    void LeaveEnd(int32_t ringLength, int32_t guard, bool writes) {
        const bool isSlow = mHeadStep < 1;
        if (writes && mReturn) {
            mHeadPos = isSlow * ringLength - std::exchange(mReturn, 0);
        } else if (writes || mHeadStep < 0) {
            mHeadStep = 0;
        } else if (isSlow) {
            mHeadPos = guard;  // in a frozen memory it goes round
        }
    }
    void Advance(int32_t ringLength) {
        mExactStep += mSlideStep;
        const auto step = static_cast<float>(mExactStep);
        if (!(mHeadStep > 0 ? step > 0 : step < 0)) {
            mHeadStep = 0;
            return;
        }
        if ((step < 1) != (mHeadStep < 1)) mHeadPos += step < 1 ? ringLength : -ringLength;
        mHeadStep = step;
        Move();
    }
};

// Cloud Delay: the grains of a cloud, taken from what has come in. The memory can be frozen.
struct CloudDelayState {
    using Grains = GrainList<DelayGrain>;
    enum Input {
        kDelay = Grains::kPitchSlide + 1,
        kDelayJitter,
        kLength,
        kLengthJitter,
        kAttack,
        kDecay,
        kDistance,
        kDistanceJitter,
        kPan,
        kPanJitter,
        kAmplitude,
        kIn,
        kNumInputs
    };
    enum Word { kDly = 0, kLeft = 10, kRight, kNumWords };

    DelayRing mRing;
    FadingStep mStep;  // from the frozen sound to what comes in after it
    Grains mGrains;

    void Heal(int32_t frames, bool) { mRing.Heal(frames); }
    void Reinit(EventVoice v);
    int32_t StartGrain(EventVoice v, DelayGrain& grain, GrainEnvelopeState& envelope);
    static void Gate(EventVoice v, float gate) { StateOf<CloudDelayState>(v).mGrains.TakeGate(gate); }
    static void Freeze(EventVoice v, float x);

    // Where the last grain started and where it ends, from 0 at the newest frame to 1 at the oldest.
    float GetPlayPosition(EventVoice) const { return AsPartOfRing(mGrainDelay); }
    void GetPlayPositions(EventVoice, float& end, float& second) const;
    // The memory from its oldest frame to its newest. A column shows the same frames as they pass, so nothing flickers.
    float GetCurveValue(int32_t column, int32_t columns) const;

private:
    float AsPartOfRing(int32_t frames) const;

    int32_t mGuard = 0;  // the shortest delay that the quality allows
    int32_t mGrainDelay = 0, mSignedGrainLen = 0;
};

template <Interpolation quality, bool>
struct CloudDelay {
    using State = CloudDelayState;
    static constexpr int kNumInputs = State::kNumInputs, kNumWords = State::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        State& cloud = StateOf<State>(v);
        DelayRing& ring = cloud.mRing;
        cloud.mGrains.RunEvents(cloud, v);
        const bool writes = !ring.IsFrozen() && !ring.IsEmpty();
        if (writes) {
            float in[] = {v.Input(State::kIn), 0};
            if (cloud.mStep.IsHeard()) [[unlikely]]
                cloud.mStep.AddTo(in, 1000 * AsEventVoice(v).Rate());
            ring.Write(in[0]);
            ring.Advance();
        }
        const Stereo sum = cloud.mGrains.Mix(*v.Record()->mpModule->mpGrainSettings,
                                             [&](DelayGrain& grain) { return grain.Play<quality>(ring, writes); });
        v[State::kLeft] = sum.mLeft;
        v[State::kRight] = sum.mRight;
    }
};
