/*
 * Turns the RIFF header of a wave file into the fields of the audio file base class and back.
 * Reading looks the chunks up by name, so it doesn't count on their order; format and data are
 * required, the loop and the stored analysis aren't. Writing puts the data chunk last, so that the
 * samples can follow its size directly.
 */
#include "media/files/TWAVFile.h"

#include <algorithm>

#include "media/files/MediaErrors.h"

namespace {

enum FormatTag : uint16_t { kIntegers = 1, kFloats = 3, kExtensible = 0xFFFE };
enum LoopType : int32_t { kForward = 0, kAlternate = 1, kNoLoop = 255 };

}  // namespace

void TWAVFile::ReadHeader() {
    TFile& file = GetStream();
    file.SetByteOrder(0);
    const SoundChunks chunks(file, "RIFF");
    const auto *format = chunks.Find("fmt "), *data = chunks.Find("data");
    if (!format || !data) ThrowNoValidWaveFile(file);
    ReadFormat(*format);
    SetData(data->position, data->size);
    if (const auto* loop = chunks.Find("smpl")) ReadLoop(*loop);
    if (const auto* stored = chunks.Find("Anal")) ReadAnalysis(stored->position);
}

void TWAVFile::ReadFormat(const SoundChunks::Chunk& chunk) {
    TFile& file = GetStream();
    if (chunk.size < 16) ThrowCorruptFile(file);
    int16_t tag, channels, frameSize, bits;
    int32_t rate, bytesPerSecond;
    file.Seek(chunk.position);
    file.ReadInt16(tag).ReadInt16(channels).ReadInt32(rate).ReadInt32(bytesPerSecond);
    file.ReadInt16(frameSize).ReadInt16(bits);
    // The extensible form has the real tag at offset 24, so 26 bytes must be there. In a shorter
    // chunk the tag stays as it is and is refused below.
    if (static_cast<uint16_t>(tag) == kExtensible && chunk.size >= 26) {
        file.Seek(chunk.position + 24);
        file.ReadInt16(tag);
    }
    if (tag != kIntegers && tag != kFloats) ThrowUnsupportedFormat(file);
    SetFileFormat(static_cast<uint16_t>(channels), static_cast<uint16_t>(bits), rate, tag == kFloats);
}

void TWAVFile::ReadLoop(const SoundChunks::Chunk& chunk) {
    constexpr int64_t kFixedPart = 36, kOneLoop = 24;
    TFile& file = GetStream();
    if (chunk.size < 32) return;
    int32_t count, id, type, start, end;
    file.Seek(chunk.position + 12);
    file.ReadInt32(baseNote);
    file.Seek(chunk.position + 28);
    file.ReadInt32(count);
    baseNote = std::clamp(baseNote, 0, 127);
    // The loop's record begins at 36 and takes 24 bytes. A chunk under 60 still gives its base
    // note but leaves the loop fields alone.
    if (count < 1 || chunk.size < kFixedPart + kOneLoop) return;
    file.Seek(chunk.position + kFixedPart);
    file.ReadInt32(id).ReadInt32(type).ReadInt32(start).ReadInt32(end);
    loopOn = type != kNoLoop;
    loopAlternate = type == kAlternate;
    loopStart = start;
    // The end becomes exclusive: a stored 99 is 100 here, and WriteHeader takes the one off again.
    // INT32_MAX stays, since adding one would overflow.
    loopEnd = end < INT32_MAX ? end + 1 : end;  // stored with its last frame
}

void TWAVFile::WriteHeader() {
    TFile& file = GetStream();
    const int32_t dataSize = GetDataSize();
    const int32_t frameSize = BytesPerSample() * channelCount;
    file.SetByteOrder(0);
    file.RawWrite("RIFF", 4);
    // The 104 are 4 for "WAVE", 24 for the format chunk, 68 for the loop chunk and 8 for the head
    // of the data chunk. An odd data size needs a pad byte, which counts here but not in the data
    // chunk's own size.
    file.WriteInt32(104 + dataSize + (dataSize & 1) + GetAnalysisChunkSize());
    file.RawWrite("WAVEfmt ", 8);
    file.WriteInt32(16).WriteInt16(kIntegers).WriteInt16(static_cast<int16_t>(channelCount)).WriteInt32(sampleRate);
    file.WriteInt32(sampleRate * frameSize).WriteInt16(static_cast<int16_t>(frameSize));
    file.WriteInt16(static_cast<int16_t>(bitsPerSample));

    file.RawWrite("smpl", 4);
    file.WriteInt32(60).WriteInt32(0).WriteInt32(0).WriteInt32(0).WriteInt32(baseNote).WriteInt32(0).WriteInt32(0);
    file.WriteInt32(0).WriteInt32(1).WriteInt32(0);
    file.WriteInt32(0).WriteInt32(!loopOn ? kNoLoop : loopAlternate ? kAlternate : kForward).WriteInt32(loopStart);
    file.WriteInt32(loopEnd < loopStart ? loopStart : loopEnd - 1).WriteInt32(0).WriteInt32(0);

    file.RawWrite("data", 4);
    file.WriteInt32(dataSize);
}
