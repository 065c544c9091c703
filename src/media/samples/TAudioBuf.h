#pragma once

#include <cstddef>
#include <cstdint>

class TInOut;

// Samples of one or two channels: 8, 16 or 32-bit integers or floats, one block per channel or interleaved.
// `margin` silent frames may lie before the first and behind the last, for kernels that interpolate past the ends.
class TAudioBuf {
public:
    static constexpr int32_t kHighestRate = 1'000'000;  // a file that says more is damaged

    TAudioBuf() = default;
    TAudioBuf(bool isFloat, bool interleaved, int32_t bitsPerSample, int32_t channelCount, int32_t sampleRate,
              int32_t length, int32_t margin);
    virtual ~TAudioBuf() { FreeData(); }
    TAudioBuf(const TAudioBuf&) = delete;
    TAudioBuf& operator=(const TAudioBuf&) = delete;

    int32_t length = 0;  // in frames, without the margins
    int32_t channelCount = 2;
    int32_t sampleRate = 44100;
    bool interleaved = false;
    int32_t bitsPerSample = 32;
    bool isFloat = true;
    int32_t margin = 0;
    float scale = 1;               // from a stored integer to -1..1
    uint8_t* channelData[2] = {};  // interleaved samples lie in the first

    int32_t BytesPerSample() const { return (bitsPerSample + 7) / 8; }
    bool HasData() const { return channelData[0]; }

    // All give zeroed data, and throw when there is no memory: the old data stay then.
    void SetFormat(bool isFloat, bool interleaved, int32_t bitsPerSample, int32_t channelCount, int32_t sampleRate,
                   int32_t length, int32_t margin);
    void Reallocate();
    void Allocate(int32_t frames);  // a length of 0 changes nothing
    void FreeData();

    // No checks: for kernels.
    uint8_t* SampleAddress(int32_t frame, int32_t channel) const {
        const ptrdiff_t bytes = BytesPerSample();
        const ptrdiff_t position = ptrdiff_t{frame} + margin;
        return interleaved ? channelData[0] + (position * channelCount + channel) * bytes
                           : channelData[channel] + position * bytes;
    }
    // 0 outside the buffer and its margins. 24-bit samples read as 0 and can't be set.
    float GetSample(int32_t frame, int32_t channel) const;
    // Ignored outside the buffer and its margins; channel -1 is every channel.
    void SetSample(int32_t frame, float value, int32_t channel);

    void Clear();
    void ClearMargins();

    // As embedded in documents and in sound files. A damaged form throws std::logic_error and leaves no data.
    void Read(TInOut& in);
    void Write(TInOut& out) const;
    int64_t GetStoredSize() const { return 24 + int64_t{BytesPerSample()} * length * channelCount; }

private:
    uint8_t* NewBlock(int32_t frames) const;
    size_t BlockSize(int32_t frames) const;
    void UpdateScale();
    bool IsInside(int32_t frame) const { return frame >= -margin && frame < length + margin; }
};
