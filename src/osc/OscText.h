#pragma once
#include <string_view>

// A text with its own fixed room, for the audio thread. What doesn't fit is cut off.
template <size_t capacity>
class OscText {
public:
    static constexpr size_t kCapacity = capacity;

    void Set(std::string_view text) {
        mLength = 0;
        Append(text);
    }
    void Append(std::string_view text) { mLength += text.copy(mCharacters + mLength, capacity - mLength); }
    std::string_view View() const { return {mCharacters, mLength}; }

private:
    char mCharacters[capacity] = {};
    size_t mLength = 0;
};

// The address of an outgoing value: "/" and at most 126 characters of a name.
class OscAddressBuffer : public OscText<127> {
public:
    void SetName(std::string_view name) {
        Set("/");
        Append(name.substr(0, name.find('\0')));
    }
};
