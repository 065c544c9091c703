/*
 * Reads and writes the headers of AIFF files, and reads AIFF-C files with uncompressed samples.
 * ReadHeader takes the format from COMM before it passes the place of the samples to SetData,
 * which needs the frame size, and gets the loop from INST by way of the markers in MARK. The byte
 * order it leaves on the stream is the one in which the samples are converted later. WriteHeader
 * is called again over its first output once the frame count is known, so its length must not
 * depend on the values.
 */
#include "media/files/TAIFFFile.h"

#include <algorithm>
#include <string>

#include "media/files/ExtendedFloat.h"
#include "media/files/MediaErrors.h"
#include "tools/TMessageText.h"

namespace {

// These numbers are stored in the INST chunk, so their order must stay.
enum PlayMode : int16_t { kPlayOnce, kPlayForward, kPlayBothWays };
constexpr int16_t kLoopStart = 1, kLoopEnd = 2;  // ids of the markers written here

}  // namespace

void TAIFFFile::ReadHeader() {
    TFile& file = GetStream();
    file.SetByteOrder(1);
    const SoundChunks chunks(file, "FORM");
    const auto *common = chunks.Find("COMM"), *data = chunks.Find("SSND");
    if (chunks.IsEmpty() || !common) ThrowCorruptFile(file);
    if (!data) ThrowError("Corrupt - no SSND Chunk found.");
    const bool isLittleEndian = ReadCommon(*common, chunks.GetFormType() == "AIFC");

    int32_t offset;
    file.Seek(data->position);
    file.ReadInt32(offset);
    // The body starts with two 32-bit numbers, the offset and a block size, so with an offset of 0
    // the samples begin 8 bytes in. The sum is 64-bit to hold large offsets.
    const int64_t skipped = 8 + int64_t{static_cast<uint32_t>(offset)};
    if (skipped > data->size) ThrowCorruptFile(file);
    SetData(data->position + skipped, data->size - skipped);

    if (const auto* instrument = chunks.Find("INST")) ReadInstrument(*instrument, chunks.Find("MARK"));
    // Still 0 when no loop end was read: the loop then reaches to the end. A marker that wasn't
    // found has left -1, which ClampLoop replaces.
    if (!loopEnd) loopEnd = frameCount;
    if (const auto* stored = chunks.Find("Anal")) ReadAnalysis(stored->position);
    // Only now, as the numbers in the chunks are big-endian even when the samples aren't.
    if (isLittleEndian) file.SetByteOrder(0);
}

// True when the samples are little-endian.
bool TAIFFFile::ReadCommon(const SoundChunks::Chunk& chunk, bool hasCompressionType) {
    TFile& file = GetStream();
    // Channels, frames, bits and rate take 2 + 4 + 2 + 10 bytes.
    if (chunk.size < 18) ThrowCorruptFile(file);
    int16_t channels, bits;
    int32_t frames;
    uint8_t rate[kExtendedSize];
    std::string compression = "NONE";
    file.Seek(chunk.position);
    // The stored number of frames is read only to get past it; SetData works out frameCount from
    // the size of the data.
    file.ReadInt16(channels).ReadInt32(frames).ReadInt16(bits);
    file.RawRead(rate, sizeof rate);
    if (hasCompressionType) file.RawRead(compression.data(), 4);
    const bool isLittleEndian = compression == "sowt";
    const bool isBigEndian = compression == "NONE" || compression == "twos" || compression == "in24";
    if (!isLittleEndian && !isBigEndian) ThrowUnsupportedFormat(file);
    // Limited before the cast, as a double beyond the range of int32_t has no defined result.
    // SetFileFormat then checks the rate.
    const double hertz = std::clamp(DecodeExtended(rate), 0.0, 1e9);
    SetFileFormat(static_cast<uint16_t>(channels), static_cast<uint16_t>(bits), static_cast<int32_t>(hertz), false);
    return isLittleEndian;
}

void TAIFFFile::ReadInstrument(const SoundChunks::Chunk& chunk, const SoundChunks::Chunk* markers) {
    TFile& file = GetStream();
    // The first loop ends at byte 14. The second one behind it isn't read.
    if (chunk.size < 14) return;
    int8_t note;
    int16_t mode, start, end;
    file.Seek(chunk.position);
    file.ReadInt8(note);
    // Skips detune, the limits of keys and velocities, and the gain.
    file.Seek(chunk.position + 8);
    file.ReadInt16(mode).ReadInt16(start).ReadInt16(end);
    baseNote = note;
    loopOn = mode != kPlayOnce;
    loopAlternate = mode == kPlayBothWays;
    if (!markers) return;
    loopStart = FindMarker(*markers, start);
    loopEnd = FindMarker(*markers, end);
}

// The position of a marker; -1 when there is none.
int32_t TAIFFFile::FindMarker(const SoundChunks::Chunk& markers, int16_t wanted) {
    TFile& file = GetStream();
    int16_t count;
    file.Seek(markers.position);
    file.ReadInt16(count);
    int64_t read = 2;
    // The 7 bytes are id, position and name length; an entry that would reach beyond the chunk
    // ends the search.
    for (int32_t i = 0; i < static_cast<uint16_t>(count) && read + 7 <= markers.size; ++i) {
        int16_t id;
        int32_t position;
        int8_t nameLength;
        file.ReadInt16(id).ReadInt32(position).ReadInt8(nameLength);
        if (id == wanted) return position;
        // A name of 4 letters skips 5 bytes and one of 5 letters also 5, which makes 6 with the
        // length byte. An empty name skips one byte.
        const int64_t name = static_cast<uint8_t>(nameLength) | 1;  // with its length byte an even number
        read += 7 + name;
        file.Seek(name, ZA::GP::IStorage::kFromHere);
    }
    return -1;
}

void TAIFFFile::WriteHeader() {
    TFile& file = GetStream();
    const int32_t dataSize = GetDataSize();
    uint8_t rate[kExtendedSize];
    EncodeExtended(sampleRate, rate);
    file.SetByteOrder(1);
    file.RawWrite("FORM", 4);
    // The 100 bytes are 4 for the form type, 26 each for COMM and MARK, 28 for INST and 16 for
    // SSND without samples. An odd data size adds its fill byte.
    file.WriteInt32(100 + dataSize + (dataSize & 1) + GetAnalysisChunkSize());
    file.RawWrite("AIFFCOMM", 8);
    file.WriteInt32(18).WriteInt16(static_cast<int16_t>(channelCount)).WriteInt32(frameCount);
    file.WriteInt16(static_cast<int16_t>(bitsPerSample));
    file.RawWrite(rate, sizeof rate);

    file.RawWrite("MARK", 4);
    file.WriteInt32(18).WriteInt16(2);
    // The last 16 bits are an empty name: a length of 0 and a fill byte.
    file.WriteInt16(kLoopStart).WriteInt32(loopStart).WriteInt16(0);
    file.WriteInt16(kLoopEnd).WriteInt32(loopEnd).WriteInt16(0);

    file.RawWrite("INST", 4);
    file.WriteInt32(20).WriteInt8(static_cast<int8_t>(baseNote)).WriteInt8(0);
    file.WriteInt8(0).WriteInt8(127).WriteInt8(0).WriteInt8(127).WriteInt16(0);  // all notes and velocities
    file.WriteInt16(!loopOn ? kPlayOnce : loopAlternate ? kPlayBothWays : kPlayForward);
    file.WriteInt16(kLoopStart).WriteInt16(kLoopEnd);
    // The second loop, for the release, gets the same markers; ReadInstrument ignores it.
    file.WriteInt16(kPlayForward).WriteInt16(kLoopStart).WriteInt16(kLoopEnd);

    file.RawWrite("SSND", 4);
    // The size includes the offset and block size, both 0, so the samples follow directly.
    file.WriteInt32(dataSize + 8).WriteInt32(0).WriteInt32(0);
}
