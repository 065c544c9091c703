/*
 * Multiplies the position input by the frames per millisecond, holds the result within the sample,
 * and interpolates between the frames around it. The position is computed afresh in every call,
 * and mPosition keeps its whole part for GetPlayPosition.
 */
#pragma once

#include "dsp/kernels/samplers/SampleVoice.h"

// Lookup: a sample as a curve, read where a signal says. Beyond its ends it stays as it is there.
struct LookupState : SampleVoice {
    void Reinit(EventVoice v) { Replace(v, FindSample(v.Module(), 0, 1)); }
    float GetPlayPosition(EventVoice) const { return static_cast<float>(mPosition); }
    void GetPlayPositions(EventVoice, float& first, float& second) const { first = second = VoiceStates::kNoPosition; }
};

template <Interpolation quality, bool stereo>
struct Lookup {
    enum Input { kAmplitude, kPosition, kNumInputs };
    static constexpr int kNumWords = SampleVoice::kNumWords;

    template <class Voice>
    static void Render(Voice v) {
        LookupState& voice = StateOf<LookupState>(v);
        // The last frame is mLength - 1: with 100 frames, anything beyond 99 reads frame 99.
        const float frames = LimitTo(voice.mFramesPerMs * v.Input(kPosition), 0, static_cast<float>(voice.mLength - 1));
        voice.mPosition = voice.HoldEnd(TruncToInt32(frames));
        const float part = frames - static_cast<float>(voice.mPosition);
        const auto read = [&](int c) {
            float around[4];
            // The last index is included and the array has four places, so FramesAhead may be at
            // most 3. Near the end HoldEnd is applied to each index separately.
            for (int32_t k = 0; k <= FramesAhead(quality); ++k)
                around[k] = voice.mChannels[c][voice.HoldEnd(voice.mPosition + k)];
            return Interpolate<quality>(around, part) * v.Input(kAmplitude);
        };
        const float left = read(0);
        // A mono sound never reads channel 1 and sends the left value to both sides.
        voice.PutOut(v, Stereo{left, stereo ? read(1) : left});
    }
};
