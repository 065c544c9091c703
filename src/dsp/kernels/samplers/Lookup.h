#pragma once

#include "dsp/kernels/samplers/SampleVoice.h"

// Lookup: a sample as a curve, read where a signal says.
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
        const float frames = voice.mFramesPerMs * v.Input(kPosition);
        const int32_t whole = TruncToInt32(frames);
        const float part = std::fabs(frames) < 0x1p30f ? frames - static_cast<float>(whole) : 0;
        voice.mPosition = std::clamp(whole, 0, voice.mLength - 1);
        const auto read = [&](int c) {
            return Interpolate<quality>(voice.mChannels[c] + voice.mPosition, part) * v.Input(kAmplitude);
        };
        const float left = read(0);
        const Stereo out = voice.Join({left, stereo ? read(1) : left});
        v[SampleVoice::kLeft] = out.mLeft;
        v[SampleVoice::kRight] = out.mRight;
    }
};
