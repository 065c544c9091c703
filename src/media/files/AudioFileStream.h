#pragma once

#include <cstdint>
#include <memory>

#include "gp/FileName.h"

class TAudioFile;

// The frames of a sound file as plain numbers, for the import of table data. Floats lie between -1 and 1. Integers are
// those of the file: 0 to 255 in an 8-bit WAV file, 24-bit samples and floats fill all 32 bits.
class AudioFileStream {
public:
    // Throws std::logic_error with a text for the user.
    explicit AudioFileStream(const ZA::GP::FileName& name);
    ~AudioFileStream();

    int32_t GetSampleRate() const;
    int32_t GetFrameCount() const;
    int32_t GetChannelCount() const;
    int32_t GetBitsPerSample() const;

    void SeekFrame(int32_t frame) { mPosition = frame; }
    // Both sides of a mono file are the same; they may be one array. Frames that the file doesn't have are 0.
    void ReadInt(int32_t* left, int32_t* right, int32_t frames);
    void ReadFloat(float* left, float* right, int32_t frames);
    void ReadDouble(double* left, double* right, int32_t frames);

private:
    template <class T>
    void Read(T* left, T* right, int32_t frames);

    std::unique_ptr<TAudioFile> mFile;
    bool mIsUnsigned;
    int32_t mPosition = 0;
};
