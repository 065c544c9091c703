#pragma once
#include <span>
#include <string_view>

#include "osc/OscWire.h"

// Builds one packet in the caller's buffer: one message, or a bundle of them. Every message gets exactly as many
// arguments as BeginMessage was told, then EndElement.
class OscWriter {
public:
    explicit OscWriter(std::span<char> buffer) : mBuffer(buffer) {}

    void BeginBundle(OscTimeTag time);
    void BeginMessage(std::string_view address, size_t argumentCount);
    void WriteFloat(float value);
    void WriteString(std::string_view text);
    void EndElement();

    bool IsFull() const { return mFull; }  // something didn't fit: the packet is of no use
    int32_t GetLength() const { return static_cast<int32_t>(mLength); }

private:
    char* Append(size_t size);  // that many zeros; null when they don't fit
    void AppendText(std::string_view text);

    std::span<char> mBuffer;
    size_t mLength = 0;
    bool mFull = false;
    bool mIsBundle = false;
    char* mpNextTag = nullptr;
    char* mpSizeSlot = nullptr;  // before the bundle's present element
};
