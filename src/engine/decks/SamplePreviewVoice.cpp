#include "engine/decks/SamplePreviewVoice.h"

#include <algorithm>
#include <cmath>

#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMapEntry.h"

namespace {

// Cubic, through the frames around the position; the buffer has a margin at both ends.
float Interpolate(const float* y, float fraction) {
    const float c1 = (y[1] - y[-1]) / 2;
    const float c3 = (3 * (y[0] - y[1]) - y[-1] + y[2]) / 2;
    const float c2 = y[-1] - y[0] - c3 + c1;
    return y[0] + ((c3 * fraction + c2) * fraction + c1) * fraction;
}

}  // namespace

void SamplePreviewVoice::Start(const TAudioFileMapEntry* entry) {
    std::copy(mLast, mLast + 2, mFade);
    mEntry = entry;
    mPosition = 0;
}

float SamplePreviewVoice::GetPosition() const {
    return mEntry ? static_cast<float>(mPosition / mEntry->GetSampleRate()) : 0;
}

bool SamplePreviewVoice::IsHeard() const {
    constexpr float kInaudible = 1e-5f;
    return mEntry || std::abs(mFade[0]) + std::abs(mFade[1]) >= kInaudible;
}

int32_t SamplePreviewVoice::Play(float* left, float* right, int32_t frames, int32_t engineRate) {
    constexpr float kDecay = 0.998f;
    const TAudioBuf* buffer = mEntry ? mEntry->sample->buffer.get() : nullptr;
    const float* channels[2] = {};
    double step = 0;
    if (buffer) {
        channels[0] = reinterpret_cast<const float*>(buffer->SampleAddress(0, 0));
        channels[1] = reinterpret_cast<const float*>(buffer->SampleAddress(0, buffer->channelCount - 1));
        const float semitones = static_cast<float>(mEntry->transpose) + mEntry->tune;
        step = std::exp2(semitones / 12) * buffer->sampleRate / engineRate;
    }
    float* const outputs[] = {left, right};
    for (int32_t i = 0; i < frames; ++i) {
        if (buffer && mPosition >= buffer->length) {
            Stop();
            buffer = nullptr;
        }
        if (!IsHeard()) return i;
        const auto frame = static_cast<int32_t>(mPosition);
        for (int c = 0; c < 2; ++c) {
            mFade[c] *= kDecay;
            const float sample = buffer ? Interpolate(channels[c] + frame, static_cast<float>(mPosition - frame)) : 0;
            mLast[c] = sample + mFade[c];
            if (outputs[c]) outputs[c][i] += mLast[c];
        }
        mPosition += step;
    }
    return frames;
}
