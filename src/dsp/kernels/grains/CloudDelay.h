#pragma once

#include "dsp/FadingStep.h"
#include "dsp/kernels/grains/DelayReadState.h"
#include "dsp/kernels/grains/GrainList.h"

// A grain that may run backwards and slide in pitch. Where it can't go on it falls silent, and before that it fades.
struct DelayGrain : DelayReadState {
    static constexpr float kFade = 64;  // samples

    float mShare = 1;
    double mExactStep = 0, mSlideStep = 0;  // a long slide moves by less than a float can tell

    void Slide(double perSample) {
        mExactStep = mHeadStep;
        mSlideStep = perSample;
    }
    void Advance(int32_t ringLength, int32_t guard) {
        mExactStep += mSlideStep;
        const auto step = static_cast<float>(mExactStep);
        if (!(mHeadStep > 0 ? step > 0 : step < 0)) {
            mHeadStep = 0;
            return;
        }
        if ((step < 1) != (mHeadStep < 1)) mHeadPos += step < 1 ? ringLength : -ringLength;
        mHeadStep = step;
        Move();
        if (step < 1 ? mHeadPos < guard : mHeadPos > 0) mHeadStep = 0;
        if (mHeadPos >= ringLength + guard) mHeadPos -= ringLength;  // in a frozen memory a slow one goes round
    }
    // It comes to the newest frame when it is faster than the writer, else to the oldest. Where it can read on after
    // all, since it has gone round or the memory isn't frozen any more, it fades in.
    float GetShare(int32_t ringLength, int32_t guard, bool writes) {
        const float speed = mHeadStep - static_cast<float>(writes);
        const int32_t newest = (mHeadStep < 1) * ringLength;
        const int32_t end = newest - (speed >= 0 ? guard : ringLength - guard);
        const float left = (static_cast<float>(end - mHeadPos) - mHeadFrac) / speed;
        return mShare = Min(left < kFade ? Max(left / kFade, 0) : 1, mShare + 1 / kFade);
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
    bool mFreeze = false;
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
    static constexpr int32_t kGuard = FramesAhead(quality);

    template <class Voice>
    static void Render(Voice v) {
        State& cloud = StateOf<State>(v);
        DelayRing& ring = cloud.mRing;
        cloud.mGrains.RunEvents(cloud, v);
        const bool writes = !cloud.mFreeze && !ring.IsEmpty();
        if (writes) {
            float in[] = {v.Input(State::kIn), 0};
            if (cloud.mStep.IsHeard()) [[unlikely]]
                cloud.mStep.AddTo(in, 1000 * AsEventVoice(v).Rate());
            ring.Write(in[0]);
            ring.Advance();
        }
        const Stereo sum = cloud.mGrains.Mix(*v.Record()->mpModule->mpGrainSettings, [&](DelayGrain& grain) {
            if (grain.mHeadStep == 0) return Stereo{};
            grain.mHeadPos -= writes;
            const Stereo out = grain.Read<quality>(ring) * grain.GetShare(ring.Length(), kGuard, writes);
            grain.Advance(ring.Length(), kGuard);
            return out;
        });
        v[State::kLeft] = sum.mLeft;
        v[State::kRight] = sum.mRight;
    }
};
