/*
 * Feeds a TAudioBuf to two waveform scanners and tells whether the view has to start anew. The
 * scanners keep a bare pointer, which GetSample and Scan read through, so SetBuffer has to come
 * first.
 */
#include "views/editors/SampleWaveformControl.h"

#include "media/samples/TAudioBuf.h"

float KalvoroWaveform::GetSample(uint32_t frame, int32_t channel) {
    return mpBuffer ? mpBuffer->GetSample(static_cast<int32_t>(frame), channel) : 0;
}

// A picture may take in a million frames: floats are read straight from their blocks.
KalvoroWaveform::Column KalvoroWaveform::Scan(uint32_t first, uint32_t end, int32_t channel) {
    // Indexing by frame needs floats that lie side by side within one channel; other layouts take
    // the base class's way.
    if (!mpBuffer || !mpBuffer->isFloat || mpBuffer->interleaved) return Waveform::Scan(first, end, channel);
    const auto samples = [&](int32_t of) { return reinterpret_cast<const float*>(mpBuffer->SampleAddress(0, of)); };
    const float *left = samples(channel == kMix ? 0 : channel), *right = samples(channel == kMix ? 1 : channel);
    // For a single channel both pointers are equal: 0.4 gives (0.4 + 0.4) * 0.5 = 0.4.
    return ScanWith(first, end, [=](uint32_t frame) { return (left[frame] + right[frame]) * 0.5f; });
}

bool SampleWaveformControl::SetBuffer(const TAudioBuf* buffer, bool force) {
    if (buffer && !buffer->HasData()) buffer = nullptr;
    // Set before the early return: another buffer object may have the same samples address and
    // length.
    for (KalvoroWaveform& scanner : mScanners) scanner.mpBuffer = buffer;
    SetSampleRate(buffer ? buffer->sampleRate : 44100);
    const void* const samples = buffer ? buffer->channelData[0] : nullptr;
    const uint32_t length = buffer ? buffer->length : 0;
    const bool stereo = buffer && buffer->channelCount > 1;
    if (!force && samples == mSamples && length == mLength && stereo == IsStereo()) return false;
    mSamples = samples;
    SetLength(length, stereo);
    return true;
}
