/*
 * Lays out a packet from front to back in a fixed buffer. BeginMessage reserves the tags before
 * the arguments, so each write appends its data and fills in the next tag. In a bundle, EndElement
 * fills in the size that was left open.
 */
#include "osc/OscWriter.h"

#include <bit>

char* OscWriter::Append(size_t size) {
    // Once full it stays full, so a smaller piece can't slip in after a missing one.
    mFull = mFull || size > mBuffer.size() - mLength;
    if (mFull) return nullptr;
    char* start = mBuffer.data() + mLength;
    std::fill_n(start, size, 0);
    mLength += size;
    return start;
}

void OscWriter::AppendText(std::string_view text) {
    if (char* room = Append(OscPaddedSize(text.size()))) text.copy(room, text.size());
}

void OscWriter::BeginBundle(OscTimeTag time) {
    mIsBundle = true;
    AppendText(kOscBundleHeader);
    if (char* room = Append(sizeof time)) StoreOscWord(room, ClampTimeTag(time));
}

void OscWriter::BeginMessage(std::string_view address, size_t argumentCount) {
    if (mIsBundle) mpSizeSlot = Append(sizeof(uint32_t));
    AppendText(address);
    // The comma counts too: three arguments make 4 characters, which take 8 bytes.
    mpNextTag = Append(OscPaddedSize(argumentCount + 1));
    if (!mFull) *mpNextTag++ = ',';
}

void OscWriter::WriteFloat(float value) {
    char* room = Append(sizeof value);
    if (mFull) return;
    *mpNextTag++ = 'f';
    StoreOscWord(room, std::bit_cast<uint32_t>(value));
}

void OscWriter::WriteString(std::string_view text) {
    AppendText(text);
    if (!mFull) *mpNextTag++ = 's';
}

void OscWriter::EndElement() {
    if (!mpSizeSlot) return;
    const char* element = mpSizeSlot + sizeof(uint32_t);
    // The size leaves out its own four bytes.
    StoreOscWord(mpSizeSlot, static_cast<uint32_t>(mBuffer.data() + mLength - element));
    mpSizeSlot = nullptr;
}
