/*
 * Writes and checks the five bytes at the head of a stream and the tags around its records. Tags
 * go through the raw calls, so the byte order that the header sets doesn't touch them. A reader
 * that has lost its place meets a wrong tag and throws, instead of taking other bytes for
 * settings.
 */
#include "model/files/ModuleStream.h"

#include <algorithm>
#include <cstring>

#include "resources/MessageIds.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

void ThrowNotValid() { ThrowResourceError(MessageId::kNotAValidFile, "Kalvoro"); }

static void ExpectBytes(TInOut& stream, const void* expected, size_t count) {
    char bytes[64];
    if (stream.RawRead(bytes, static_cast<int64_t>(count)) != static_cast<int64_t>(count) ||
        std::memcmp(bytes, expected, count) != 0)
        ThrowNotValid();
}

static constexpr uint8_t kLittleEndian[] = {':', 1, 1, 0, 0}, kBigEndian[] = {':', 2, 2, 0, 0};

void WriteStreamHeader(TInOut& stream) {
    stream.RawWrite(kLittleEndian, sizeof kLittleEndian);
    stream.BeginWriteCipher(false);
}

void ReadFileHeaderOrThrow(TInOut& stream) {
    // Zeros in advance: a file of fewer than five bytes then matches neither header and is
    // refused.
    uint8_t header[5] = {};
    stream.RawRead(header, sizeof header);
    const bool big = std::equal(header, header + 5, kBigEndian);
    if (!big && !std::equal(header, header + 5, kLittleEndian)) ThrowNotValid();
    stream.SetByteOrder(big);
    stream.SetTextConversion(big);
    stream.SetPlatformFlag(!big);
}

// Tags are the same bytes in every byte order.
static size_t MakeTag(char* tag, const char* name) {
    // A tag is nine bytes longer than its name and the callers' buffers hold 64, so a name may
    // have 55 letters at most. "ABC" gives "[", 3 0 0 0, ABC, 1 0 0 0: twelve bytes.
    const size_t length = std::strlen(name);
    tag[0] = '[';
    const uint8_t count[4] = {static_cast<uint8_t>(length)}, one[4] = {1};
    std::memcpy(tag + 1, count, 4);
    std::memcpy(tag + 5, name, length);
    std::memcpy(tag + 5 + length, one, 4);
    return length + 9;
}

void WriteRecordStart(TInOut& stream, const char* name) {
    char tag[64];
    stream.RawWrite(tag, static_cast<int64_t>(MakeTag(tag, name)));
}

void ExpectRecordStart(TInOut& stream, const char* name) {
    char tag[64];
    ExpectBytes(stream, tag, MakeTag(tag, name));
}

void WriteRecordEnd(TInOut& stream) { stream.RawWrite("]", 1); }
void ExpectRecordEnd(TInOut& stream) { ExpectBytes(stream, "]", 1); }
