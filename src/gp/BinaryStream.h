#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <memory>
#include <string>

#include "gp/IStorage.h"

namespace ZA::GP {

// Typed values over any storage. A value that could not be read whole is 0; the storage's state tells.
class BinaryStream {
public:
    // 1: little-endian; any other value: big-endian.
    explicit BinaryStream(IStorage* storage, int32_t byteOrder = 1) : mByteOrder(byteOrder), mStorage(storage) {}
    virtual ~BinaryStream() = default;

    IStorage* GetStorage() const { return mStorage; }
    int32_t GetState() const { return mStorage->GetState(); }
    int32_t GetByteOrder() const { return mByteOrder; }
    void SetByteOrder(int32_t byteOrder) { mByteOrder = byteOrder; }

    int64_t ReadBytes(void* buffer, int64_t count) { return mStorage->Read(buffer, count); }
    int64_t WriteBytes(const void* buffer, int64_t count) { return mStorage->Write(buffer, count); }

    void WriteInt8(int32_t value) { WriteValue(static_cast<uint8_t>(value)); }
    void WriteBool(bool value) { WriteValue(static_cast<uint8_t>(value)); }
    void WriteInt16(int32_t value) { WriteValue(static_cast<uint16_t>(value)); }
    void WriteInt32(int32_t value) { WriteValue(value); }
    void WriteFloat(float value) { WriteValue(value); }
    void WriteDouble(double value) { WriteValue(value); }
    void WriteString(const std::string& text);

    int8_t ReadInt8() { return ReadValue<int8_t>(); }
    uint8_t ReadUInt8() { return ReadValue<uint8_t>(); }
    bool ReadBool() { return ReadUInt8() != 0; }
    uint16_t ReadUInt16() { return ReadValue<uint16_t>(); }
    int32_t ReadInt32() { return ReadValue<int32_t>(); }
    uint32_t ReadUInt32() { return ReadValue<uint32_t>(); }
    float ReadFloat() { return ReadValue<float>(); }
    double ReadDouble() { return ReadValue<double>(); }
    // Throws std::length_error when the stored length is negative.
    std::string ReadString();
    // One byte of length, then the text.
    std::string ReadShortString();

private:
    template <class T>
    T ReadValue() {
        std::byte bytes[sizeof(T)];
        if (mStorage->Read(bytes, sizeof bytes) != sizeof bytes) return T{};
        if (mByteOrder != 1) std::reverse(bytes, bytes + sizeof bytes);
        T value;
        std::memcpy(&value, bytes, sizeof bytes);
        return value;
    }
    template <class T>
    void WriteValue(T value) {
        std::byte bytes[sizeof(T)];
        std::memcpy(bytes, &value, sizeof bytes);
        if (mByteOrder != 1) std::reverse(bytes, bytes + sizeof bytes);
        mStorage->Write(bytes, sizeof bytes);
    }

    int32_t mByteOrder;
    IStorage* mStorage;
};

}  // namespace ZA::GP
