#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>

// What reading and writing packets share. Numbers travel with their highest byte first.

// Seconds of network time in the high word, their fraction in the low one.
using OscTimeTag = uint64_t;
constexpr OscTimeTag kOscAtOnce = 1, kOscLatest = UINT64_MAX - 1;
constexpr double kOscTagsPerSecond = 4294967296.0;

constexpr char kOscBundleHeader[8] = "#bundle";

constexpr OscTimeTag ClampTimeTag(OscTimeTag tag) { return std::clamp(tag, kOscAtOnce, kOscLatest); }
constexpr double TimeTagToSeconds(OscTimeTag tag) { return static_cast<double>(tag) / kOscTagsPerSecond; }
constexpr OscTimeTag SecondsToTimeTag(double seconds) {
    if (!(seconds > 0)) return kOscAtOnce;
    if (seconds >= kOscTagsPerSecond) return kOscLatest;
    return ClampTimeTag(static_cast<OscTimeTag>(seconds * kOscTagsPerSecond));
}

// The room that a text takes: it ends with one to four zeros.
constexpr size_t OscPaddedSize(size_t length) { return length + 4 - length % 4; }

template <class Word>
Word LoadOscWord(const char* bytes) {
    Word word = 0;
    for (size_t i = 0; i < sizeof word; ++i) word = word << 8 | static_cast<uint8_t>(bytes[i]);
    return word;
}

template <class Word>
void StoreOscWord(char* bytes, Word word) {
    for (size_t i = sizeof word; i-- > 0; word >>= 8) bytes[i] = static_cast<char>(word);
}
