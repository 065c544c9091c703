#pragma once

#include "dsp/kernels/grains/GrainList.h"
#include "dsp/kernels/grains/GrainState.h"

// A grain that may run backwards and slide in pitch. Where it can't go on it holds its frame.
struct CloudGrain : GrainState {
    double mSlideStep = 0;
    bool mIsBackwards = false;

    void Advance() {
        constexpr int32_t kFirstFrame = 2;  // of a grain that runs backwards
        mInc += mSlideStep;
        if (!mIsBackwards && mInc > 0) [[likely]] {
            GrainState::Advance();
        } else if (mIsBackwards && mInc < 0) {
            const int32_t first = std::min(kFirstFrame, mLength - 1);
            MoveTo(mPlace + mInc);
            if (mFrame <= first) Hold(first);
        } else {
            mInc = 0;
        }
        if (mInc == 0) mSlideStep = 0;
    }
};

// Grain Cloud: many overlapping grains from the samples of a map, each with a place, a pitch, a length and a side of
// its own, which may stray by chance. The SampleVoice only has the sample of the last one, and the outputs.
struct GrainCloudState : SampleVoice {
    using Grains = GrainList<CloudGrain>;
    enum Input {
        kSelect = Grains::kPitchSlide + 1,
        kPosition,
        kPositionJitter,
        kDistance,
        kDistanceJitter,
        kLength,
        kLengthJitter,
        kAttack,
        kDecay,
        kPan,
        kPanJitter,
        kAmplitude
    };

    Grains mGrains;

    void Reinit(EventVoice v);
    int32_t StartGrain(EventVoice v, CloudGrain& grain, GrainEnvelopeState& envelope);
    static void Gate(EventVoice v, float gate);

    // Where the inputs would start a grain, and where it would end.
    float GetPlayPosition(EventVoice v) const;
    void GetPlayPositions(EventVoice v, float& end, float& second) const;

private:
    void SelectSampleAndPitch(EventVoice v);
    void PlaceGrain(EventVoice v, CloudGrain& grain, float& length);

    GrainState::Selection mSelection;
    float mGrainRate = 0;
    bool mNotifyEditor = false;
};
static_assert(sizeof(GrainCloudState) < 32 * 1024);

template <Interpolation quality, bool stereo>
struct GrainCloud {
    static constexpr int kNumInputs = 0, kNumWords = SampleVoice::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        GrainCloudState& cloud = StateOf<GrainCloudState>(v);
        cloud.mGrains.RunEvents(cloud, v);
        cloud.PutOut(v, cloud.mGrains.Mix(*v.Record()->mpModule->mpGrainSettings, [](CloudGrain& grain) {
            const Stereo out = grain.Read<quality, stereo>();
            grain.Advance();
            return out;
        }));
    }
};
