#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// A text in the program's 8-bit code page (Windows-1252). Searching and comparing stop at the first zero byte;
// copying keeps every byte.
class TStr {
public:
    TStr() = default;
    TStr(const char* text) : mText(text ? text : "") {}
    TStr(std::string text) : mText(std::move(text)) {}
    TStr(std::string_view text) : mText(text) {}

    static TStr ConstructFormatted(const char* format, ...) __attribute__((format(printf, 1, 2)));
    // Note 60 is C3.
    static TStr ConstructNoteName(int32_t note);

    void Assign(const char* text) { *this = TStr(text); }
    // A null pointer leaves the text as it was.
    void AssignChars(const char* chars, int32_t count);
    void Append(const TStr& other) { mText += other.mText; }
    void Clear() { mText.clear(); }
    void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));

    const char* c_str() const { return mText.c_str(); }
    const std::string& Text() const { return mText; }
    int32_t GetLength() const { return static_cast<int32_t>(mText.size()); }
    bool IsEmpty() const { return mText.empty(); }
    bool Equals(const TStr& other) const { return Visible() == other.Visible(); }
    bool Differs(const TStr& other) const { return !Equals(other); }

    // Positions count from 0; -1 when there is none.
    int32_t Find(const TStr& needle) const;
    int32_t FindChar(char character, bool first = true) const;
    TStr Substring(int32_t start, int32_t count = INT32_MAX) const;

    void ReplaceChar(char from, char to);
    void RemoveChar(char character);
    // From left to right; text that a replacement brings in is not searched again.
    void ReplaceAll(const TStr& search, const TStr& replacement);
    void ToLower();
    void Pad(int32_t width, char fill, bool left);

    // Shows a value in a few characters, the digits chosen by its size. Style 3 and 4: that many digits at most and
    // up to 9999; any other: five digits and up to 99999. Beyond the limits ">>" or "<<". With `fixed` the number of
    // decimals doesn't depend on trailing zeros.
    void FormatValue(float value, int32_t style, bool fixed = false);

    TStr& operator+=(const TStr& other) {
        Append(other);
        return *this;
    }
    friend TStr operator+(TStr a, const TStr& b) { return a += b; }
    friend bool operator==(const TStr& a, const TStr& b) { return a.Equals(b); }

private:
    std::string_view Visible() const { return mText.c_str(); }

    std::string mText;
};
