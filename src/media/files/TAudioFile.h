#pragma once

#include <memory>

#include "dsp/convert/SampleFormatConverter.h"
#include "media/files/SampleLoop.h"
#include "media/samples/TAudioAnalysis.h"
#include "media/samples/TAudioBuf.h"
#include "tools/TFile.h"

// An open sound file. Its own TAudioBuf part describes the file's format and passes samples in and out: interleaved,
// signed, in machine order; those of 32 bits as floats, whatever the file has.
//
// Everything that can fail throws std::logic_error with a text for the user.
class TAudioFile : public TAudioBuf, public SampleLoop {
public:
    static constexpr int32_t kBufferFrames = 262144;

    // The format is that of the name's extension, else of its kind: WAV or AIFF.
    static std::unique_ptr<TAudioFile> OpenForRead(const ZA::GP::FileName& name, int32_t bufferFrames = kBufferFrames);
    // For recording: the file grows in its place.
    static std::unique_ptr<TAudioFile> OpenForWrite(const ZA::GP::FileName& name, int32_t bitsPerSample,
                                                    int32_t channelCount, int32_t sampleRate);
    // Writes a whole sample with 16 bits. A file of that name is replaced when the new one is complete.
    static void Save(const ZA::GP::FileName& name, const TAudioBuf& source, const SampleLoop& loop = {},
                     const TAudioAnalysis* analysis = nullptr, int32_t frames = -1);
    // Does nothing when there is a file.
    static void CreateSilentFile(const ZA::GP::FileName& name, int32_t channelCount);

    const ZA::GP::FileName& GetFileName() const { return mName; }
    TFile& GetStream() { return *mFile; }
    int32_t frameCount = 0;                    // of the file
    std::unique_ptr<TAudioAnalysis> analysis;  // the one stored in the file, if any

    // Samples from a frame on, as in this object's buffer, into memory of the caller. Returns the frames read.
    int32_t ReadFrames(int32_t start, int32_t frames, uint8_t* samples);
    bool HasFloats() const { return mHasFloats; }
    bool keepsIntegers = false;  // of 32 bits, instead of making them floats

    // Converts the whole file into the destination, which holds frameCount frames. Returns the frames delivered.
    int32_t LoadInto(TAudioBuf& destination);

    // ---- Recording block by block: fill the block, append its first frames, fill it again. The file is whole after
    // every block, also after one that found no room and has thrown.
    TAudioBuf* StartRecording(int32_t blockFrames);
    void AppendRecording(int32_t frames);

protected:
    explicit TAudioFile(const ZA::GP::FileName& name) : mName(name) {}

    virtual void ReadHeader() = 0;
    // From the start of the file to the first sample, for the present frameCount and format.
    virtual void WriteHeader() = 0;
    virtual bool IsBigEndian() const = 0;

    // Refuses what can't be played; the rest becomes this buffer's format.
    void SetFileFormat(int32_t channels, int32_t bits, int32_t rate, bool hasFloats);
    void SetData(int64_t offset, int64_t size);
    void ReadAnalysis(int64_t offset);
    int32_t GetDataSize() const;  // as the format's 32 unsigned bits; what is longer plays, but isn't counted
    int32_t GetAnalysisChunkSize() const { return mAnalysisToWrite ? 8 + mAnalysisToWrite->GetStoredSize() : 0; }

private:
    static std::unique_ptr<TAudioFile> Create(const ZA::GP::FileName& name);

    int32_t GetFrameSize() const { return BytesPerSample() * channelCount; }
    void ClampLoop();
    int32_t WriteFrames(uint8_t* samples, int32_t frames);
    void FromFile(uint8_t* samples, int64_t count) const;
    void ToFile(uint8_t* samples, int64_t count) const;
    void SaveFrom(const TAudioBuf& source, int32_t frames);
    void FinishWrite();
    void CheckWritten();

    ZA::GP::FileName mName;
    std::unique_ptr<TFile> mFile;
    const TAudioAnalysis* mAnalysisToWrite = nullptr;
    int64_t mDataOffset = 0;
    bool mHasFloats = false;  // 32-bit samples of the file

    std::unique_ptr<TAudioBuf> mBlock;  // that is recorded
    int32_t mFilePosition = -1;         // the frame at which the stream stands
    int32_t mFramesWritten = 0;
};
