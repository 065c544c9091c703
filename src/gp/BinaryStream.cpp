#include "gp/BinaryStream.h"

#include <stdexcept>

#include "gp/ReadClaimedText.h"

namespace ZA::GP {

void BinaryStream::WriteString(const std::string& text) {
    WriteInt32(static_cast<int32_t>(text.size()));
    if (!text.empty()) WriteBytes(text.data(), static_cast<int64_t>(text.size()));
}

std::string BinaryStream::ReadString() {
    const int32_t length = ReadInt32();
    if (length < 0) throw std::length_error("Not a valid text length");
    return ReadClaimedText(length, [this](char* to, int64_t count) { return ReadBytes(to, count); });
}

std::string BinaryStream::ReadShortString() {
    return ReadClaimedText(ReadUInt8(), [this](char* to, int64_t count) { return ReadBytes(to, count); });
}

}  // namespace ZA::GP
