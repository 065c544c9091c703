/*
 * Holds samples as integers or floats, in one interleaved block or one block per channel, each
 * with margin frames before and behind the sound. GetSample and SetSample convert from and to
 * floats of about -1 to 1. SetFormat sets the fields, then Reallocate derives the scale from them
 * and gets zeroed memory of the right size, so a new format loses the old samples. Read and Write
 * use a stored form with one channel after the other.
 */
#include "media/samples/TAudioBuf.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <new>

#include "gp/Messages.h"
#include "media/files/MediaErrors.h"
#include "tools/TInOut.h"

namespace {

template <class T>
T Load(const uint8_t* address) {
    T value;
    // Copying bytes works at any address, where a cast pointer would need an aligned one.
    std::memcpy(&value, address, sizeof value);
    return value;
}

template <class T>
void Store(uint8_t* address, T value) {
    std::memcpy(address, &value, sizeof value);
}

}  // namespace

TAudioBuf::TAudioBuf(bool isFloatNow, bool interleavedNow, int32_t bits, int32_t channels, int32_t rate, int32_t frames,
                     int32_t marginFrames) {
    SetFormat(isFloatNow, interleavedNow, bits, std::min(channels, 2), rate, frames, marginFrames);
}

void TAudioBuf::SetFormat(bool isFloatNow, bool interleavedNow, int32_t bits, int32_t channels, int32_t rate,
                          int32_t frames, int32_t marginFrames) {
    // Freed first, so that the old and the new samples needn't fit into memory together. If the
    // new memory can't be had, there are none.
    FreeData();
    isFloat = isFloatNow;
    interleaved = interleavedNow;
    bitsPerSample = bits;
    channelCount = channels;
    sampleRate = rate;
    length = frames;
    margin = marginFrames;
    Reallocate();
}

void TAudioBuf::Reallocate() {
    UpdateScale();
    Allocate(length);
}

void TAudioBuf::UpdateScale() {
    // For 16 bits this is 1 / 32767, so the largest integer becomes 1.
    scale = isFloat ? 1.0f : static_cast<float>(1 / (std::exp2(8 * BytesPerSample() - 1) - 1));
}

size_t TAudioBuf::BlockSize(int32_t frames) const {
    const size_t samples = interleaved ? channelCount : 1;
    // 100 frames with margins of 4 in 16 bit stereo take 108 * 2 * 2 = 432 bytes interleaved, or
    // 216 in each of two blocks.
    return (static_cast<size_t>(frames) + 2 * margin) * BytesPerSample() * samples;
}

// Fresh memory of the system is zero already: long samples cost nothing until they are filled.
uint8_t* TAudioBuf::NewBlock(int32_t frames) const {
    // At least one byte, since calloc may return null for none, and that would pass for lack of
    // memory.
    auto* block = static_cast<uint8_t*>(std::calloc(std::max<size_t>(BlockSize(frames), 1), 1));
    if (!block) throw std::bad_alloc();
    return block;
}

void TAudioBuf::Allocate(int32_t frames) {
    // For 0 frames nothing changes: a block that is there stays.
    if (frames == 0) return;
    if (frames < 0) throw std::bad_alloc();
    // Both blocks are there before the old ones go, so a failure here leaves the present samples
    // alone.
    uint8_t* first = NewBlock(frames);
    uint8_t* second = nullptr;
    if (!interleaved && channelCount > 1) {
        try {
            second = NewBlock(frames);
        } catch (...) {
            std::free(first);
            throw;
        }
    }
    FreeData();
    channelData[0] = first;
    channelData[1] = second;
    length = frames;
}

void TAudioBuf::FreeData() {
    for (uint8_t*& block : channelData) {
        std::free(block);
        block = nullptr;
    }
}

float TAudioBuf::GetSample(int32_t frame, int32_t channel) const {
    if (!HasData() || !IsInside(frame)) return 0;
    const uint8_t* address = SampleAddress(frame, channel);
    if (isFloat) return Load<float>(address);
    switch (BytesPerSample()) {
        case 1: return static_cast<float>(Load<int8_t>(address)) * scale;
        case 2: return static_cast<float>(Load<int16_t>(address)) * scale;
        case 4: return static_cast<float>(Load<int32_t>(address)) * scale;
        default: return 0;
    }
}

void TAudioBuf::SetSample(int32_t frame, float value, int32_t channel) {
    if (!HasData() || !IsInside(frame)) return;
    // A negative channel stands for all channels.
    if (channel < 0) {
        for (int32_t c = 0; c < channelCount; ++c) SetSample(frame, value, c);
        return;
    }
    uint8_t* address = SampleAddress(frame, channel);
    if (isFloat) {
        Store(address, value);
        return;
    }
    // In double, as a float would round 2147483647 up to 2147483648, and the cast to int32_t would
    // overflow. At 16 bits 0.5 gives 16383.5, stored as 16383.
    const double largest = std::exp2(8 * BytesPerSample() - 1) - 1;
    const double stored = std::isnan(value) ? 0 : std::clamp(static_cast<double>(value) * largest, -largest, largest);
    switch (BytesPerSample()) {
        case 1: Store(address, static_cast<int8_t>(stored)); break;
        case 2: Store(address, static_cast<int16_t>(stored)); break;
        case 4: Store(address, static_cast<int32_t>(stored)); break;
    }
}

void TAudioBuf::Clear() {
    for (uint8_t* block : channelData) {
        // The size comes from the present fields, so they must still be those the block was made
        // with. The margins are cleared too.
        if (block) std::memset(block, 0, BlockSize(length));
    }
}

void TAudioBuf::ClearMargins() {
    for (int32_t i = 0; i < margin; ++i) {
        SetSample(length + i, 0, -1);
        SetSample(-1 - i, 0, -1);
    }
}

void TAudioBuf::Read(TInOut& in) {
    FreeData();
    int32_t frames, channels, rate, layout, bits, floats;
    in.ReadInt32(frames).ReadInt32(channels).ReadInt32(rate).ReadInt32(layout).ReadInt32(bits).ReadInt32(floats);
    // Leaves out 17 to 24 bits, which take three bytes; Write refuses that width too.
    const bool hasWidth = (bits >= 1 && bits <= 16) || (bits >= 25 && bits <= 32);
    const bool isSound = frames >= 1 && (channels == 1 || channels == 2) && rate > 0 && rate <= kHighestRate &&
                         layout == 0 && hasWidth && (!floats || bits == 32);
    // Compared in 64 bits and before any memory is asked for: a header that promises more than the
    // stream still holds counts as corrupt.
    if (!isSound || int64_t{frames} * channels * ((bits + 7) / 8) > in.GetStorage()->GetRemaining()) {
        length = 0;
        ThrowCorruptFile(in);
    }
    // The margin isn't stored; the buffer keeps the one it has.
    SetFormat(floats, false, bits, channels, rate, frames, margin);
    for (int32_t c = 0; c < channelCount; ++c) {
        uint8_t* samples = SampleAddress(0, c);
        switch (BytesPerSample()) {
            case 1: in.ReadBytes(samples, length); break;
            case 2: in.ReadInt16Array(reinterpret_cast<int16_t*>(samples), length); break;
            default: in.ReadInt32Array(reinterpret_cast<int32_t*>(samples), length); break;
        }
    }
}

void TAudioBuf::Write(TInOut& out) const {
    if (interleaved || BytesPerSample() == 3 || BytesPerSample() > 4)
        FatalError(__FILE_NAME__, __LINE__, "Code missing");
    // The fourth field is the layout, which Read accepts only as 0.
    out.WriteInt32(length).WriteInt32(channelCount).WriteInt32(sampleRate).WriteInt32(0);
    out.WriteInt32(bitsPerSample).WriteInt32(isFloat);
    for (int32_t c = 0; c < channelCount; ++c) {
        const uint8_t* samples = SampleAddress(0, c);
        switch (BytesPerSample()) {
            case 1: out.WriteBytes(samples, length); break;
            case 2: out.WriteInt16Array(reinterpret_cast<const int16_t*>(samples), length); break;
            default: out.WriteInt32Array(reinterpret_cast<const int32_t*>(samples), length); break;
        }
    }
}
