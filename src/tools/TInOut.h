#pragma once

#include <cstdint>

#include "gp/IStorage.h"
#include "tools/TEnigma.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"
#include "tools/TStr.h"

// Each does nothing unless the flag is 1.
void SwapInt16Array(void* values, int64_t count, int32_t flag);
void SwapInt24Array(void* values, int64_t count, int32_t flag);
void SwapInt32Array(void* values, int64_t count, int32_t flag);
void SwapDoubleArray(void* values, int64_t count, int32_t flag);

// Reads and writes typed values, one at a time or as arrays, in either byte order. Transfers aren't checked one by
// one: a value that could not be read whole is 0, and the storage's state tells. Single values chain:
//   in.ReadInt32(id).ReadStr(name).ReadRect(bounds);
class TInOut {
public:
    virtual ~TInOut() = default;
    TInOut(const TInOut&) = delete;
    TInOut& operator=(const TInOut&) = delete;

    ZA::GP::IStorage* GetStorage() const { return mStorage; }
    // Bytes as they are, never swapped or deciphered. Both return the number of bytes moved.
    int64_t RawRead(void* bytes, int64_t count) { return mStorage->Read(bytes, count); }
    int64_t RawWrite(const void* bytes, int64_t count) { return mStorage->Write(bytes, count); }

    // 1: big-endian; any other value: little-endian.
    int32_t SetByteOrder(int32_t flag) { return mByteOrder = flag; }
    int32_t GetByteOrder() const { return mByteOrder; }
    // Texts read were written under the other platform's conventions.
    void SetTextConversion(int32_t flag) { mTextConversion = flag; }
    int32_t GetTextConversion() const { return mTextConversion; }
    // Kept for readers; the stream itself doesn't use it.
    void SetPlatformFlag(int32_t flag) { mPlatformFlag = flag; }
    int32_t GetPlatformFlag() const { return mPlatformFlag; }

    void BeginWriteCipher(bool) { mCipher.SetActive(false); }
    void BeginReadCipher(bool on);
    void SetCipherActive(bool on) { mCipher.SetActive(on); }
    bool IsCipherActive() const { return mCipher.IsActive(); }

    int64_t ReadBytes(void* bytes, int64_t count) {
        const int64_t got = RawRead(bytes, count);
        if (mCipher.IsActive()) mCipher.Decipher(bytes, got);
        return got;
    }
    int64_t WriteBytes(const void* bytes, int64_t count) { return RawWrite(bytes, count); }

    TInOut& ReadInt8(int8_t& value) { return ReadValue(value); }
    TInOut& ReadInt16(int16_t& value);
    TInOut& ReadInt32(int32_t& value) {
        ReadValue(value);
        if (mByteOrder == 1) value = static_cast<int32_t>(__builtin_bswap32(value));
        return *this;
    }
    TInOut& ReadFloat(float& value);
    TInOut& ReadDouble(double& value);
    TInOut& ReadPoint(TPoint& value) { return ReadInt32(value.x).ReadInt32(value.y); }
    TInOut& ReadRect(TRect& value) {
        return ReadInt32(value.left).ReadInt32(value.top).ReadInt32(value.right).ReadInt32(value.bottom);
    }
    TInOut& ReadStr(TStr& text);

    TInOut& WriteInt8(int8_t value) { return WriteValue(value); }
    TInOut& WriteInt16(int16_t value);
    TInOut& WriteInt32(int32_t value) { return WriteValue(mByteOrder == 1 ? __builtin_bswap32(value) : value); }
    TInOut& WriteFloat(float value);
    TInOut& WriteDouble(double value);
    TInOut& WriteRect(int32_t left, int32_t top, int32_t right, int32_t bottom) {
        return WriteInt32(left).WriteInt32(top).WriteInt32(right).WriteInt32(bottom);
    }
    TInOut& WriteRect(const TRect& r) { return WriteRect(r.left, r.top, r.right, r.bottom); }
    TInOut& WriteStr(const TStr& text);

    // All return the number of whole values read.
    int64_t ReadInt16Array(int16_t* values, int64_t count);
    int64_t ReadInt24Array(void* values, int64_t count);  // three bytes each
    int64_t ReadInt32Array(int32_t* values, int64_t count);
    int64_t ReadFloatArray(float* values, int64_t count);
    int64_t ReadDoubleArray(double* values, int64_t count);

    // The caller's values stay as they are. All return the number of whole values written.
    int64_t WriteInt16Array(const int16_t* values, int64_t count);
    int64_t WriteInt32Array(const int32_t* values, int64_t count);
    int64_t WriteFloatArray(const float* values, int64_t count);
    int64_t WriteDoubleArray(const double* values, int64_t count);

protected:
    // The storage is the other part of a concrete stream.
    explicit TInOut(ZA::GP::IStorage* storage) : mStorage(storage) {}

private:
    using Swap = void (*)(void*, int64_t, int32_t);

    template <class T>
    TInOut& ReadValue(T& value) {
        if (ReadBytes(&value, sizeof value) != sizeof value) value = T{};
        return *this;
    }
    template <class T>
    TInOut& WriteValue(const T& value) {
        RawWrite(&value, sizeof value);
        return *this;
    }
    int64_t ReadArray(void* values, int64_t count, int64_t size, Swap swap);
    int64_t WriteArray(const void* values, int64_t count, int64_t size, Swap swap);

    ZA::GP::IStorage* mStorage;
    int32_t mByteOrder = 0;
    int32_t mTextConversion = 0;
    int32_t mPlatformFlag = 0;
    TEnigma mCipher;
};

inline int32_t ReadInt(TInOut& in) {
    int32_t value = 0;
    in.ReadInt32(value);
    return value;
}

inline void SkipInts(TInOut& in, int32_t count) {
    while (count-- > 0) ReadInt(in);
}

// Reads the count of a list from a file that may be damaged or hostile. Throws (as ThrowResourceError does) when it
// lies outside the limits, or when so many items, of at least `itemSize` bytes each, can't follow in the storage.
int32_t ReadCount(TInOut& in, int32_t min, int32_t max, int32_t itemSize = 0);
