/*
 * Opens, reads and writes sound files, with the header left to a subclass that Create picks by the
 * file's kind. For reading, ReadHeader sets format and data position, then ReadFrames delivers
 * samples. For writing, a provisional header goes out first, then the samples, and FinishWrite
 * goes back to write the header with the final frame count. FromFile and ToFile convert in place
 * between the file's samples and the buffer's, which are signed, in machine order, and floats
 * where the file has 32-bit integers.
 */
#include "media/files/TAudioFile.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "media/files/MediaErrors.h"
#include "media/files/TAIFFFile.h"
#include "media/files/TWAVFile.h"
#include "tools/TMessageText.h"
#include "tools/TSaveFile.h"

namespace {

// Stays 64 KB below the largest 32-bit size, which leaves room for the header and other chunks.
constexpr int64_t kLargestData = UINT32_MAX - 0x10000;  // bytes that a header can tell

void* const* Channels(const TAudioBuf& buffer) { return reinterpret_cast<void* const*>(buffer.channelData); }

}  // namespace

// ---- Opening

std::unique_ptr<TAudioFile> TAudioFile::Create(const ZA::GP::FileName& name) {
    const std::string& extension = name.GetExtension();
    // Steps over the dot, but stays at the terminator when there is no extension.
    auto* kind = FindFileKindByExtension(extension.c_str() + !extension.empty());
    // An unknown extension falls back to the kind that the name itself carries.
    if (!kind || kind == GetStandardFileKind(ZA::GP::kUnknownKind)) kind = name.GetKind();
    ZA::GP::FileName known = name;
    known.SetKind(kind);
    if (kind == GetStandardFileKind(ZA::GP::kWavKind)) return std::make_unique<TWAVFile>(known);
    if (kind == GetStandardFileKind(ZA::GP::kAiffKind)) return std::make_unique<TAIFFFile>(known);
    ThrowError(name.GetShownPath() + " is no WAV, AIFF or SD2 file!");
}

std::unique_ptr<TAudioFile> TAudioFile::OpenForRead(const ZA::GP::FileName& name, int32_t bufferFrames) {
    auto file = Create(name);
    file->mFile = std::make_unique<TFile>();
    file->mFile->OpenRead(name);
    // Needs the open stream, and must come before the next steps: ClampLoop uses the frame count
    // and Allocate the format.
    file->ReadHeader();
    if (file->frameCount <= 0) ThrowError("The Audio-File doesn't contain any data.");
    file->ClampLoop();
    file->Allocate(bufferFrames);
    return file;
}

void TAudioFile::ClampLoop() {
    // With 1000 frames, a start of 200 and an end of -1 become 200 and 1000.
    if (loopStart < 0 || loopStart > frameCount) loopStart = 0;
    if (loopEnd < loopStart || loopEnd > frameCount) loopEnd = frameCount;
}

void TAudioFile::SetFileFormat(int32_t channels, int32_t bits, int32_t rate, bool hasFloats) {
    if (channels > 2) ThrowError("More than 2 channels are not supported.");
    if (channels < 1) ThrowError("The Audio-File doesn't contain any data.");
    if (bits > 32) ThrowError("The Audio-File has more than 32 Bit resolution.");
    if (bits < 1 || (hasFloats && bits != 32)) ThrowUnsupportedFormat(*mFile);
    if (rate < 1 || rate > kHighestRate) ThrowCorruptFile(*mFile);
    mHasFloats = hasFloats;
    // Above 24 bits the buffer is declared as float even when the file holds integers; FromFile
    // and ToFile bridge the difference.
    SetFormat(bits > 24, true, bits, channels, rate, 0, 0);
}

void TAudioFile::SetData(int64_t offset, int64_t size) {
    const int64_t inFile = std::max<int64_t>(mFile->GetSize() - offset, 0);
    mDataOffset = offset;
    // Must follow SetFileFormat, which sets the frame size. The smaller of stored and present size
    // counts, and an incomplete last frame is dropped: 1001 bytes at 4 per frame make 250.
    frameCount = static_cast<int32_t>(std::min<int64_t>(std::min(size, inFile) / GetFrameSize(), INT32_MAX - 1));
}

int32_t TAudioFile::GetDataSize() const {
    // Sizes from 2 GB up come out negative, but their 32 bits are right for the header: 3000000000
    // becomes -1294967296.
    return static_cast<int32_t>(std::min(int64_t{frameCount} * GetFrameSize(), kLargestData));
}

void TAudioFile::ReadAnalysis(int64_t offset) {
    mFile->Seek(offset);
    try {
        analysis = TAudioAnalysis::Read(*mFile, frameCount, sampleRate);
    } catch (const std::logic_error&) {  // cut short: the sound is good, and who needs the table computes it anew
    }
}

// ---- Samples between the file's form and this buffer's

void TAudioFile::FromFile(uint8_t* samples, int64_t count) const {
    const int32_t order = mFile->GetByteOrder();
    switch (BytesPerSample()) {
        case 1:  // little-endian files count from 0 to 255
            // Flipping the top bit turns the middle value 0x80 into 0 and 0 into -128. The format
            // decides this, not the byte order of the stream.
            if (!IsBigEndian()) std::transform(samples, samples + count, samples, [](uint8_t s) { return s ^ 0x80; });
            break;
        case 2: SwapInt16Array(samples, count, order); break;
        case 3: SwapInt24Array(samples, count, order); break;
        case 4:
            SwapInt32Array(samples, count, order);
            if (mHasFloats || keepsIntegers) break;
            for (int64_t i = 0; i < count; ++i) {
                int32_t integer;
                std::memcpy(&integer, samples + 4 * i, 4);
                // 0x40000000 becomes 0.5. The copies with memcpy spare the byte array any need of
                // alignment.
                const float value = static_cast<float>(integer) * 0x1p-31f;
                std::memcpy(samples + 4 * i, &value, 4);
            }
    }
}

void TAudioFile::ToFile(uint8_t* samples, int64_t count) const {
    if (BytesPerSample() == 4 && !mHasFloats) {
        for (int64_t i = 0; i < count; ++i) {
            float value;
            std::memcpy(&value, samples + 4 * i, 4);
            // 1.0 would give 2147483648, one more than fits, and is limited to 2147483647. NaN
            // becomes 0, as its cast is undefined.
            const double limited = std::isnan(value) ? 0 : std::clamp(value * 0x1p31, -2147483647.0, 2147483647.0);
            const auto integer = static_cast<int32_t>(limited);
            std::memcpy(samples + 4 * i, &integer, 4);
        }
        SwapInt32Array(samples, count, mFile->GetByteOrder());
    } else {
        FromFile(samples, count);  // undoes itself
    }
}

int32_t TAudioFile::ReadFrames(int32_t start, int32_t frames, uint8_t* samples) {
    // A start at or behind the end leaves nothing to read and returns 0.
    frames = std::min(frames, frameCount - start);
    if (frames <= 0) return 0;
    // Reading on in sequence needs no seek. That holds only while nothing else moves the stream
    // between two calls.
    if (mFilePosition != start) mFile->Seek(mDataOffset + int64_t{start} * GetFrameSize());
    const auto got = static_cast<int32_t>(mFile->RawRead(samples, int64_t{frames} * GetFrameSize()) / GetFrameSize());
    FromFile(samples, int64_t{got} * channelCount);
    mFilePosition = start + got;
    return got;
}

int32_t TAudioFile::LoadInto(TAudioBuf& destination) {
    ZA::DSP::SampleFormatConverter convert;
    convert.Select(channelCount, interleaved, BytesPerSample() * 8, destination.channelCount, destination.interleaved,
                   destination.BytesPerSample() * 8);
    int32_t total = 0;
    // Ends when the file gives no more frames or the destination is full, as then 0 frames are
    // asked for. Each round goes through this object's own buffer.
    while (const int32_t got = ReadFrames(total, std::min(length, destination.length - total), channelData[0])) {
        convert(Channels(*this), 0, Channels(destination), total + destination.margin, got);
        total += got;
    }
    return total;
}

// ---- Writing

std::unique_ptr<TAudioFile> TAudioFile::OpenForWrite(const ZA::GP::FileName& name, int32_t bits, int32_t channels,
                                                     int32_t rate) {
    auto file = Create(name);
    file->mFile = std::make_unique<TFile>();
    file->mFile->OpenWrite(file->mName);
    file->SetFileFormat(channels, bits, rate, false);
    // Takes up the header's room, so that samples can follow; the frame count in it isn't final
    // yet.
    file->WriteHeader();
    file->CheckWritten();
    return file;
}

void TAudioFile::Save(const ZA::GP::FileName& name, const TAudioBuf& source, const SampleLoop& loop,
                      const TAudioAnalysis* analysis, int32_t frames) {
    auto file = Create(name);
    auto target = std::make_unique<TSaveFile>(file->mName);
    // The reference stays valid after the move below, which passes on only the ownership. Commit
    // comes last, so an exception on the way leaves the file uncommitted.
    TSaveFile& saved = *target;
    file->mFile = std::move(target);
    // The file gets 16 bits whatever the source has; SaveFrom converts.
    file->SetFileFormat(source.channelCount, 16, source.sampleRate, false);
    // Assigns just the loop fields, which are a base class of the file.
    static_cast<SampleLoop&>(*file) = loop;
    file->mAnalysisToWrite = analysis;
    file->WriteHeader();
    file->Allocate(kBufferFrames);
    file->SaveFrom(source, frames < 0 ? source.length : std::min(frames, source.length));
    file->FinishWrite();
    saved.Commit();
}

void TAudioFile::SaveFrom(const TAudioBuf& source, int32_t frames) {
    ZA::DSP::SampleFormatConverter convert;
    convert.Select(source.channelCount, source.interleaved, source.BytesPerSample() * 8, channelCount, interleaved,
                   BytesPerSample() * 8);
    while (mFramesWritten < frames) {
        // mFramesWritten is also the place in the source and is moved on by WriteFrames, so this
        // loop has no counter of its own.
        const int32_t now = std::min(length, frames - mFramesWritten);
        convert(Channels(source), source.margin + mFramesWritten, Channels(*this), 0, now);
        if (WriteFrames(channelData[0], now) != now) ThrowNotEnoughSpace(*mFile);
    }
}

// The caller's samples are in the file's form afterwards and must be filled anew before the next
// call. A frame written in part doesn't count.
int32_t TAudioFile::WriteFrames(uint8_t* samples, int32_t frames) {
    ToFile(samples, int64_t{frames} * channelCount);
    const int64_t bytes = mFile->RawWrite(samples, int64_t{frames} * GetFrameSize());
    const auto written = static_cast<int32_t>(bytes / GetFrameSize());
    mFramesWritten += written;
    return written;
}

void TAudioFile::FinishWrite() {
    frameCount = mFramesWritten;
    // Chunks start at even positions. The fill byte isn't part of the data size.
    if (GetDataSize() % 2) mFile->WriteInt8(0);
    if (mAnalysisToWrite) {
        mFile->RawWrite("Anal", 4);
        mFile->WriteInt32(mAnalysisToWrite->GetStoredSize());
        mAnalysisToWrite->Write(*mFile);
    }
    // The second header covers the first one exactly, and the stream then stands behind it, no
    // longer at the end.
    mFile->Seek(0);
    WriteHeader();
    CheckWritten();
}

void TAudioFile::CheckWritten() {
    if (!mFile->Flush()) ThrowNotEnoughSpace(*mFile);
}

void TAudioFile::CreateSilentFile(const ZA::GP::FileName& name, int32_t channels) {
    constexpr int32_t kFrames = 1024;
    if (name.Exists()) return;
    Save(name, TAudioBuf(true, false, 32, channels, 44100, kFrames, 0), {.loopEnd = kFrames - 1});
}

// Call it right after OpenForWrite, while the stream stands behind the header: that place becomes
// the start of the data. The returned block has the file's format, stays owned by this object and
// is replaced by the next call.
TAudioBuf* TAudioFile::StartRecording(int32_t blockFrames) {
    mBlock = std::make_unique<TAudioBuf>(isFloat, true, bitsPerSample, channelCount, sampleRate, blockFrames, 0);
    mFramesWritten = 0;
    mDataOffset = mFile->Tell();
    return mBlock.get();
}

void TAudioFile::AppendRecording(int32_t frames) {
    const auto endOf = [this](int64_t frame) { return mDataOffset + frame * GetFrameSize(); };
    const int64_t wanted = int64_t{mFramesWritten} + frames;
    // Tested before anything is written, so the file keeps its last complete state. In 16-bit
    // stereo at 44100 Hz the limit comes after about 6.8 hours; in 8-bit mono the frame count
    // reaches its own first.
    if (wanted >= INT32_MAX || endOf(wanted) > kLargestData)
        ThrowError("The recording into " + mName.GetShownPath() +
                   " has ended: a sound file can't be larger than 4 GB.");
    // The last FinishWrite left the stream behind the header. New samples overwrite a fill byte or
    // analysis that it put at the end.
    mFile->Seek(endOf(mFramesWritten));
    WriteFrames(mBlock->channelData[0], frames);
    // The header is brought up to date after each block, so the file is complete between two
    // calls.
    if (mFile->Flush()) return FinishWrite();
    // A stream that has failed writes nothing more. The header needs no new room.
    if (!mFile->Open(mName, ZA::GP::IStorage::kReadWrite))
        ThrowError("Can not open file '" + mName.GetShownPath() + "' for writing!");
    // Counts the whole frames that reached the file, at most those wanted, so that the header
    // matches what can be read.
    frameCount =
        static_cast<int32_t>(std::clamp<int64_t>((mFile->GetSize() - mDataOffset) / GetFrameSize(), 0, wanted));
    WriteHeader();
    mFile->Flush();
    // Thrown even though the header was written, since part of the block is lost and the caller
    // must learn of it.
    ThrowNotEnoughSpace(*mFile);
}
