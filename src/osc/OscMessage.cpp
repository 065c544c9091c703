/*
 * Splits a message into its address, type tags and argument data, then gives out the arguments in
 * order. Decode only sets views into the caller's bytes, so these must outlive the message. Each
 * reader checks the front tag and the data left, then takes both off together, which keeps tags
 * and data in step.
 */
#include "osc/OscMessage.h"

#include <bit>

#include "osc/OscErrors.h"

// Takes a text and its padding off the front. False, and nothing taken, unless both are there.
static bool TakePaddedText(std::string_view& bytes, std::string_view& text) {
    const size_t length = bytes.find('\0');
    if (length == bytes.npos) return false;
    // A length of 3 takes 4 bytes, but a length of 4 takes 8, because at least one zero must
    // follow.
    const size_t size = OscPaddedSize(length);
    if (size > bytes.size() || bytes.substr(0, size).find_first_not_of('\0', length) != bytes.npos) return false;
    text = bytes.substr(0, length);
    bytes.remove_prefix(size);
    return true;
}

void OscMessage::Decode(std::string_view bytes) {
    mBytes = bytes;
    mAddress = mTags = mData = {};
    mArgumentCount = 0;
    // Without well-formed tags the address stays readable, but there are no arguments.
    if (!TakePaddedText(bytes, mAddress) || !bytes.starts_with(',') || !TakePaddedText(bytes, mTags)) return;
    mTags.remove_prefix(1);
    mArgumentCount = static_cast<int32_t>(mTags.size());
    mData = bytes;
}

bool OscMessage::NextIsNumber() const {
    return (NextTag() == 'i' || NextTag() == 'f') && mData.size() >= sizeof(uint32_t);
}

bool OscMessage::NextIsString() const {
    std::string_view data = mData, text;
    return NextTag() == 's' && TakePaddedText(data, text);
}

// The bits of a number of either kind.
int32_t OscMessage::ReadInteger() {
    if (!NextIsNumber()) throw OSC::TParseError();
    const auto word = LoadOscWord<uint32_t>(mData.data());
    mTags.remove_prefix(1);
    mData.remove_prefix(sizeof word);
    return static_cast<int32_t>(word);
}

float OscMessage::ReadNumber() {
    // Asked first, because ReadInteger removes the tag.
    const bool isFloat = NextTag() == 'f';
    const int32_t word = ReadInteger();
    return isFloat ? std::bit_cast<float>(word) : static_cast<float>(word);
}

std::string_view OscMessage::ReadString() {
    std::string_view text;
    if (NextTag() != 's' || !TakePaddedText(mData, text)) throw OSC::TParseError();
    mTags.remove_prefix(1);
    return text;
}
