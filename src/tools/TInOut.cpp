/*
 * Moves typed values between memory and a storage, reversing their bytes when the byte order is 1.
 * Reading goes through ReadBytes, which deciphers while the cipher is active, and only then are
 * bytes swapped and texts converted; writing swaps first and then hands the bytes over raw. Arrays
 * share one reading and one writing routine, which get the item size and the matching swap
 * function. Byte order and text conversion are state of the stream, so they must be set before the
 * values that depend on them are read.
 */
#include "tools/TInOut.h"

#include <algorithm>
#include <cstring>

#include "gp/ReadClaimedText.h"
#include "resources/MessageIds.h"
#include "tools/TMessageText.h"

namespace {

template <class T, T (*Reverse)(T)>
void SwapArray(void* values, int64_t count, int32_t flag) {
    // Callers can pass the stream's byte order straight in: any flag but 1 leaves the values
    // alone.
    if (flag != 1) return;
    auto* bytes = static_cast<char*>(values);  // not necessarily aligned
    for (int64_t i = 0; i < count; ++i, bytes += sizeof(T)) {
        T value;
        std::memcpy(&value, bytes, sizeof value);
        value = Reverse(value);
        std::memcpy(bytes, &value, sizeof value);
    }
}

uint16_t Reverse16(uint16_t value) { return __builtin_bswap16(value); }
uint32_t Reverse32(uint32_t value) { return __builtin_bswap32(value); }
uint64_t Reverse64(uint64_t value) { return __builtin_bswap64(value); }

// What the other platform's letters are here.
constexpr unsigned char kLetters[][2] = {{0x80, 0xC4}, {0x8A, 0xE4}, {0x85, 0xD6}, {0x9A, 0xF6},
                                         {0x86, 0xDC}, {0x9F, 0xFC}, {0xA7, 0xDF}};

void ConvertText(TStr& text) {
    text.ReplaceAll("\n", "\r\n");
    // No replacement letter is itself in the left column, so no letter is converted twice and the
    // order of the pairs doesn't matter.
    for (const auto& [from, to] : kLetters) text.ReplaceChar(static_cast<char>(from), static_cast<char>(to));
}

}  // namespace

void SwapInt16Array(void* values, int64_t count, int32_t flag) { SwapArray<uint16_t, Reverse16>(values, count, flag); }
void SwapInt32Array(void* values, int64_t count, int32_t flag) { SwapArray<uint32_t, Reverse32>(values, count, flag); }
void SwapDoubleArray(void* values, int64_t count, int32_t flag) { SwapArray<uint64_t, Reverse64>(values, count, flag); }

void SwapInt24Array(void* values, int64_t count, int32_t flag) {
    if (flag != 1) return;
    auto* bytes = static_cast<char*>(values);
    // The middle byte keeps its place: 12 34 56 becomes 56 34 12.
    for (int64_t i = 0; i < count; ++i, bytes += 3) std::swap(bytes[0], bytes[2]);
}

void TInOut::BeginReadCipher(bool on) {
    // The two starting words stand in the stream unenciphered, so a cipher still active from
    // before must be off while they are read.
    mCipher.SetActive(false);
    if (on) {
        int32_t counter, seed;
        ReadInt32(counter).ReadInt32(seed);
        // The text conversion flag also decides how the seed's bytes are taken, so
        // SetTextConversion has to come before this call.
        mCipher.Begin(counter, seed, mTextConversion != 0);
    }
    mCipher.SetActive(on);
}

TInOut& TInOut::ReadInt16(int16_t& value) {
    ReadValue(value);
    if (mByteOrder == 1) SwapInt16Array(&value, 1, 1);
    return *this;
}

TInOut& TInOut::ReadFloat(float& value) {
    // The bits are read as an integer, so that their order is settled before they are taken for a
    // float.
    int32_t bits;
    ReadInt32(bits);
    std::memcpy(&value, &bits, sizeof value);
    return *this;
}

TInOut& TInOut::ReadDouble(double& value) {
    ReadValue(value);
    if (mByteOrder == 1) SwapDoubleArray(&value, 1, 1);
    return *this;
}

TInOut& TInOut::ReadStr(TStr& text) {
    int32_t length;
    ReadInt32(length);
    std::string chars =
        ZA::GP::ReadClaimedText(length, [this](char* to, int64_t count) { return ReadBytes(to, count); });
    text = TStr(chars.c_str());  // an embedded zero ends the text
    if (mTextConversion) ConvertText(text);
    return *this;
}

TInOut& TInOut::WriteInt16(int16_t value) {
    if (mByteOrder == 1) SwapInt16Array(&value, 1, 1);
    return WriteValue(value);
}

TInOut& TInOut::WriteFloat(float value) {
    int32_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    return WriteInt32(bits);
}

TInOut& TInOut::WriteDouble(double value) {
    if (mByteOrder == 1) SwapDoubleArray(&value, 1, 1);
    return WriteValue(value);
}

TInOut& TInOut::WriteStr(const TStr& text) {
    WriteInt32(text.GetLength());
    if (!text.IsEmpty()) RawWrite(text.c_str(), text.GetLength());
    return *this;
}

int64_t TInOut::ReadArray(void* values, int64_t count, int64_t size, Swap swap) {
    if (count <= 0) return 0;
    // The division drops a value that arrived in part: 10 bytes of four 32-bit values count as 2.
    // The 2 bytes left over stay in the caller's array, unswapped.
    const int64_t whole = ReadBytes(values, count * size) / size;
    swap(values, whole, mByteOrder);
    return whole;
}

int64_t TInOut::WriteArray(const void* values, int64_t count, int64_t size, Swap swap) {
    if (count <= 0) return 0;
    // Without swapping, the caller's memory can go out in one piece; otherwise it is copied in
    // portions, because the values must stay as they are.
    if (mByteOrder != 1) return RawWrite(values, count * size) / size;
    char piece[48 * 1024];  // a multiple of every size
    const auto* bytes = static_cast<const char*>(values);
    const int64_t atOnce = static_cast<int64_t>(sizeof piece) / size;
    int64_t done = 0;
    while (done < count) {
        // With 8 bytes each, 6144 values fit into a portion, so 10000 doubles go out as 6144 and
        // 3856.
        const int64_t now = std::min(count - done, atOnce);
        std::memcpy(piece, bytes + done * size, now * size);
        swap(piece, now, 1);
        const int64_t written = RawWrite(piece, now * size) / size;
        done += written;
        // A short write ends the loop; going on would leave a gap in the middle of the data.
        if (written < now) break;
    }
    return done;
}

int64_t TInOut::ReadInt16Array(int16_t* values, int64_t count) { return ReadArray(values, count, 2, SwapInt16Array); }
int64_t TInOut::ReadInt24Array(void* values, int64_t count) { return ReadArray(values, count, 3, SwapInt24Array); }
int64_t TInOut::ReadInt32Array(int32_t* values, int64_t count) { return ReadArray(values, count, 4, SwapInt32Array); }
// Floats are swapped as 32-bit words, so no float arithmetic touches a reversed pattern.
int64_t TInOut::ReadFloatArray(float* values, int64_t count) { return ReadArray(values, count, 4, SwapInt32Array); }
int64_t TInOut::ReadDoubleArray(double* values, int64_t count) { return ReadArray(values, count, 8, SwapDoubleArray); }

int64_t TInOut::WriteInt16Array(const int16_t* values, int64_t count) {
    return WriteArray(values, count, 2, SwapInt16Array);
}
int64_t TInOut::WriteInt32Array(const int32_t* values, int64_t count) {
    return WriteArray(values, count, 4, SwapInt32Array);
}
int64_t TInOut::WriteFloatArray(const float* values, int64_t count) {
    return WriteArray(values, count, 4, SwapInt32Array);
}
int64_t TInOut::WriteDoubleArray(const double* values, int64_t count) {
    return WriteArray(values, count, 8, SwapDoubleArray);
}

int32_t ReadCount(TInOut& in, int32_t min, int32_t max, int32_t itemSize) {
    int32_t count;
    in.ReadInt32(count);
    // A count that could not be read is 0, which may lie within the limits, so the storage's state
    // has to be asked too.
    const bool arrived = in.GetStorage()->IsGood();
    // The product is formed in 64 bits: 600,000,000 items of 8 bytes would overflow 32. With an
    // item size of 0 the product is 0, which leaves the limits to do the checking.
    if (!arrived || count < min || count > max || int64_t{count} * itemSize > in.GetStorage()->GetRemaining()) {
        ThrowResourceError(MessageId::kNotAValidFile);
    }
    return count;
}
