/*
 * Mixes one sample of a map into a pair of outputs, resampled for its tuning and the engine's
 * rate. Start sets the entry and rewinds; Play then goes on from the fractional position its last
 * call left. At the end of the sample the voice drops its entry and falls silent.
 */
#include "engine/decks/SamplePreviewVoice.h"

#include <algorithm>
#include <cmath>

#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMapEntry.h"

namespace {

// Cubic, through the frames around the position. Beyond its ends a sample stays as it is there.
float Interpolate(const float* samples, int32_t length, int32_t frame, float fraction) {
    float around[4];
    for (int32_t i = 0; i < 4; ++i) around[i] = samples[std::clamp(frame - 1 + i, 0, length - 1)];
    // The curve meets y[0] at fraction 0 and y[1] at fraction 1, so neighbouring stretches join.
    const float* const y = around + 1;
    const float c1 = (y[1] - y[-1]) / 2;
    const float c3 = (3 * (y[0] - y[1]) - y[-1] + y[2]) / 2;
    const float c2 = y[-1] - y[0] - c3 + c1;
    return y[0] + ((c3 * fraction + c2) * fraction + c1) * fraction;
}

}  // namespace

void SamplePreviewVoice::Start(const TAudioFileMapEntry* entry) {
    mEntry = entry;
    mPosition = 0;
}

float SamplePreviewVoice::GetPosition() const {
    return mEntry ? static_cast<float>(mPosition / mEntry->GetSampleRate()) : 0;
}

int32_t SamplePreviewVoice::Play(float* left, float* right, int32_t frames, int32_t engineRate) {
    if (!mEntry) return 0;
    const TAudioBuf& buffer = *mEntry->sample->buffer;
    const float semitones = static_cast<float>(mEntry->transpose) + mEntry->tune;
    // At equal rates a transpose of 12 gives a step of 2, an octave up.
    const double step = std::exp2(semitones / 12) * buffer.sampleRate / engineRate;
    float* const outputs[] = {left, right};
    for (int32_t i = 0; i < frames; ++i, mPosition += step) {
        // Checked before reading, so an empty buffer yields 0 frames.
        if (mPosition >= buffer.length) {
            Stop();
            return i;
        }
        const auto frame = static_cast<int32_t>(mPosition);
        // A mono buffer feeds both outputs from channel 0; a null output is skipped.
        for (int c = 0; c < 2; ++c) {
            const auto* samples =
                reinterpret_cast<const float*>(buffer.SampleAddress(0, std::min<int32_t>(c, buffer.channelCount - 1)));
            if (outputs[c])
                outputs[c][i] += Interpolate(samples, buffer.length, frame, static_cast<float>(mPosition - frame));
        }
    }
    return frames;
}
