/*
 * Reads a sound file block by block and hands out its frames as two separate arrays of integers,
 * floats or doubles. The constructor opens the file through TAudioFile; the three public readers
 * share the template Read, which fetches bytes with ReadFrames and passes each sample to Convert.
 * mPosition is the next frame to read and moves on by the number asked for, even past the file's
 * end.
 */
#include "media/files/AudioFileStream.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <type_traits>
#include <vector>

#include "media/files/TAudioFile.h"
#include "media/files/TWAVFile.h"

namespace {

constexpr int32_t kBlockFrames = 1024;

// For integers 0.5 becomes 1073741824, and 1.0, which would be one too many, is limited to
// 2147483647. NaN becomes 0, since its conversion to an integer is undefined.
template <class T>
T FromFloat(float value) {
    if constexpr (std::is_integral_v<T>) {
        const double limited = std::isnan(value) ? 0 : std::clamp(std::nearbyint(value * 0x1p31), -0x1p31, 0x1p31 - 1);
        return static_cast<T>(limited);
    } else {
        return value;
    }
}

// Samples as TAudioFile delivers them: signed, in machine order.
template <class T>
T Convert(const uint8_t* sample, int32_t bytes, bool isFloat, bool isUnsigned) {
    int32_t value = 0;
    // Relies on a little-endian machine: the 16-bit sample 0x1234 lands in the upper two bytes and
    // gives 0x12340000, which puts the sign into the top bit for each width.
    std::memcpy(reinterpret_cast<uint8_t*>(&value) + 4 - bytes, sample, bytes);  // fills the upper bits
    if (isFloat) {
        float number;
        std::memcpy(&number, &value, sizeof number);
        return FromFloat<T>(number);
    }
    if constexpr (std::is_integral_v<T>) {
        // TAudioFile has made the bytes of a WAV file signed; adding 128 brings back the stored
        // number, so a byte of 0x80 arrives as 0 and leaves as 128.
        if (bytes == 1) return (value >> 24) + (isUnsigned ? 128 : 0);
        return bytes == 2 ? value >> 16 : value;
    } else {
        return static_cast<T>(value) * static_cast<T>(0x1p-31);
    }
}

}  // namespace

AudioFileStream::AudioFileStream(const ZA::GP::FileName& name) : mFile(TAudioFile::OpenForRead(name, 1)) {
    // Without this TAudioFile would turn 32-bit integers into floats, and Convert would take their
    // bits for integers.
    mFile->keepsIntegers = true;
    mIsUnsigned = dynamic_cast<TWAVFile*>(mFile.get()) != nullptr;
}

AudioFileStream::~AudioFileStream() = default;

int32_t AudioFileStream::GetSampleRate() const { return mFile->sampleRate; }
int32_t AudioFileStream::GetFrameCount() const { return mFile->frameCount; }
int32_t AudioFileStream::GetChannelCount() const { return mFile->channelCount; }
int32_t AudioFileStream::GetBitsPerSample() const { return mFile->bitsPerSample; }

template <class T>
void AudioFileStream::Read(T* left, T* right, int32_t frames) {
    const int32_t bytes = mFile->BytesPerSample(), frameBytes = bytes * mFile->channelCount;
    std::vector<uint8_t> block(size_t{kBlockFrames} * frameBytes);
    while (frames > 0) {
        const int32_t wanted = std::min(frames, kBlockFrames);
        const int32_t got = mFile->ReadFrames(mPosition, wanted, block.data());
        // The block is reused, so after a short read the rest would still hold frames of the round
        // before.
        std::fill(block.begin() + ptrdiff_t{got} * frameBytes, block.end(), uint8_t{0});
        for (int32_t i = 0; i < wanted; ++i) {
            // The right side is the last sample of the frame: at byte 2 of 4 in 16-bit stereo, and
            // at byte 0 in mono, the same one as the left.
            const uint8_t* frame = block.data() + ptrdiff_t{i} * frameBytes;
            *left++ = Convert<T>(frame, bytes, mFile->HasFloats(), mIsUnsigned);
            *right++ = Convert<T>(frame + frameBytes - bytes, bytes, mFile->HasFloats(), mIsUnsigned);
        }
        mPosition += wanted;
        frames -= wanted;
    }
}

void AudioFileStream::ReadInt(int32_t* left, int32_t* right, int32_t frames) { Read(left, right, frames); }
void AudioFileStream::ReadFloat(float* left, float* right, int32_t frames) { Read(left, right, frames); }
void AudioFileStream::ReadDouble(double* left, double* right, int32_t frames) { Read(left, right, frames); }
