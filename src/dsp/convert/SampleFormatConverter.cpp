/*
 * Converts runs of sample frames between bit depths and between mono, interleaved and planar
 * stereo. A selection turns bit counts and layouts into the address of one instantiated template,
 * so no format is decided per sample. Such a routine passes its samples through Convert, or
 * through Mean where two channels become one, and copies memory where nothing changes. A
 * combination that isn't offered gets a function that does nothing instead of a null pointer.
 */
#include "dsp/convert/SampleFormatConverter.h"

#include <cstddef>
#include <cstring>
#include <type_traits>

namespace ZA::DSP {

namespace {

// Three bytes without padding, lowest first, so that pointers to it can step through packed
// samples.
struct Int24 {
    uint8_t low, middle, high;
};

// ---- One sample. Floats beyond -1..1 are limited where they become integers.

template <class To>
To ToInteger(float value, float largest) {
    // What is no number fails every comparison and becomes 0. Limiting must come before the cast,
    // which is undefined for what doesn't fit. The cast cuts toward zero: 0.5 * 32767 = 16383.5
    // gives 16383.
    const float limited = value >= -1.0f ? (value <= 1.0f ? value : 1.0f) : value < -1.0f ? -1.0f : 0.0f;
    return static_cast<To>(limited * largest);
}

// This is 0x7FFFFF00, so for 1.0 the upper three bytes are also the largest 24-bit value.
constexpr float kLargest32 = 2147483392.0f;  // the last float below 2^31

template <class To, class From>
To Convert(From value) {
    if constexpr (std::is_same_v<To, From>) {
        return value;
    } else if constexpr (std::is_same_v<To, float>) {
        if constexpr (std::is_same_v<From, Int24>) {
            // The bytes go to the top of 32 bits, so that the sign bit of the high one becomes the
            // sign of the whole. With high = 0x40 and the others 0 this is 2^30, and 2^30 * 2^-31
            // = 0.5.
            const uint32_t bits = value.low << 8 | value.middle << 16 | static_cast<uint32_t>(value.high) << 24;
            return static_cast<float>(static_cast<int32_t>(bits)) * 0x1p-31f;
        } else {
            // Full scale is a power of two here, but 32767 on the way back: 16384 becomes 0.5, and
            // that becomes 16383.
            constexpr float kScale = sizeof(From) == 1 ? 0x1p-7f : sizeof(From) == 2 ? 0x1p-15f : 0x1p-31f;
            return static_cast<float>(value) * kScale;
        }
    } else if constexpr (std::is_same_v<To, Int24>) {
        const auto bits = static_cast<uint32_t>(ToInteger<int32_t>(value, kLargest32));
        return {static_cast<uint8_t>(bits >> 8), static_cast<uint8_t>(bits >> 16), static_cast<uint8_t>(bits >> 24)};
    } else if constexpr (std::is_same_v<To, int32_t>) {
        return ToInteger<int32_t>(value, kLargest32);
    } else if constexpr (std::is_same_v<From, float>) {
        return ToInteger<int16_t>(value, 32767.0f);
    } else if constexpr (std::is_same_v<From, Int24>) {
        // The low byte is dropped, which rounds down, and the cast brings the sign back: 0x8000
        // becomes -32768.
        return static_cast<int16_t>(value.middle | value.high << 8);
    } else {
        return static_cast<int16_t>(value * 256);
    }
}

template <class To, class From>
To Mean(From left, From right) {
    if constexpr (std::is_same_v<To, float>) {
        return (Convert<float>(left) + Convert<float>(right)) * 0.5f;
    } else if constexpr (std::is_same_v<To, Int24>) {
        // The mean is taken before limiting, so 1.5 and -0.5 give 0.5. Limited one by one they
        // would give 0.25.
        return Convert<Int24>((left + right) * 0.5f);
    } else if constexpr (std::is_same_v<From, Int24>) {
        // Each half is cut by itself, so 3 and 5 give 1 + 2 = 3, where the branch below would give
        // 4.
        return static_cast<int16_t>(Convert<int16_t>(left) / 2 + Convert<int16_t>(right) / 2);
    } else {
        // Small integers are added as int, so 32767 + 32767 doesn't overflow before it is halved.
        return static_cast<To>((Convert<To>(left) + Convert<To>(right)) / 2);
    }
}

// ---- Runs of frames

enum Layout { kMono, kInterleaved, kPlanar };

template <class From, Layout kFrom, class To, Layout kTo>
void Run(const void* const* source, int32_t sourceFrame, void* const* destination, int32_t destinationFrame,
         int32_t frames) {
    // Positions count frames, and these steps turn them into samples: frame 10 of interleaved
    // stereo begins at sample 20. Interleaved and mono sound uses the first pointer alone.
    constexpr ptrdiff_t kIn = kFrom == kInterleaved ? 2 : 1, kOut = kTo == kInterleaved ? 2 : 1;
    const From* left = static_cast<const From*>(source[0]) + sourceFrame * kIn;
    // Mono is read as both channels, so it goes to left and right alike at full level.
    const From* right = kFrom == kMono     ? left
                        : kFrom == kPlanar ? static_cast<const From*>(source[1]) + sourceFrame
                                           : left + 1;
    To* leftOut = static_cast<To*>(destination[0]) + destinationFrame * kOut;
    To* rightOut = kTo == kMono     ? nullptr
                   : kTo == kPlanar ? static_cast<To*>(destination[1]) + destinationFrame
                                    : leftOut + 1;
    if constexpr (std::is_same_v<From, To> && kFrom == kTo) {
        // Source and destination must not overlap here. Nor may the count be negative: as a size
        // it would be huge, while the loop below would just not run.
        std::memcpy(leftOut, left, sizeof(To) * kOut * frames);
        if constexpr (kTo == kPlanar) std::memcpy(rightOut, right, sizeof(To) * frames);
    } else {
        for (ptrdiff_t i = 0; i < frames; ++i) {
            if constexpr (kTo != kMono) {
                leftOut[i * kOut] = Convert<To>(left[i * kIn]);
                rightOut[i * kOut] = Convert<To>(right[i * kIn]);
            } else if constexpr (kFrom == kMono) {
                leftOut[i] = Convert<To>(left[i]);
            } else {
                leftOut[i] = Mean<To>(left[i * kIn], right[i * kIn]);
            }
        }
    }
}

// Leaves the destination as it was, so whoever needs silence there must write it.
void DoNothing(const void* const*, int32_t, void* const*, int32_t, int32_t) {}

// ---- Choice

using Routine = SampleFormatConverter::Routine;

Layout LayoutOf(int32_t channels, bool interleaved) {
    // One channel is mono whatever the flag says, and any other count is treated as two.
    return channels == 1 ? kMono : interleaved ? kInterleaved : kPlanar;
}

template <class From, class To>
Routine AnyLayout(Layout from, Layout to) {
    // Rows are the source and columns the destination, both in the order of Layout: planar to mono
    // is [2][0]. A change to that enum must be made here and in From24 too.
    static constexpr Routine kRoutines[3][3] = {
        {Run<From, kMono, To, kMono>, Run<From, kMono, To, kInterleaved>, Run<From, kMono, To, kPlanar>},
        {Run<From, kInterleaved, To, kMono>, Run<From, kInterleaved, To, kInterleaved>,
         Run<From, kInterleaved, To, kPlanar>},
        {Run<From, kPlanar, To, kMono>, Run<From, kPlanar, To, kInterleaved>, Run<From, kPlanar, To, kPlanar>}};
    return kRoutines[from][to];
}

Routine From24(int32_t bits, Layout from, Layout to) {
    // With an interleaved destination, 32 bits pass both conditions by and end at DoNothing.
    if (bits == 32 && to != kInterleaved) return AnyLayout<Int24, float>(from, to);
    if (bits == 24 && from == to) {
        static constexpr Routine kCopies[] = {Run<Int24, kMono, Int24, kMono>,
                                              Run<Int24, kInterleaved, Int24, kInterleaved>,
                                              Run<Int24, kPlanar, Int24, kPlanar>};
        return kCopies[to];
    }
    return bits == 16 ? AnyLayout<Int24, int16_t>(from, to) : DoNothing;
}

Routine FromFloat(int32_t bits, Layout from, Layout to) {
    if (bits == 32) return AnyLayout<float, float>(from, to);
    if (bits == 16) return AnyLayout<float, int16_t>(from, to);
    // The table for this pair has all nine layouts, but only mono to mono, mono to planar and
    // planar to mono are let through.
    const bool has24 = (from == kMono && to != kInterleaved) || (from == kPlanar && to == kMono);
    return bits == 24 && has24 ? AnyLayout<float, Int24>(from, to) : DoNothing;
}

Routine Choose(int32_t fromBits, Layout from, int32_t toBits, Layout to) {
    switch (fromBits) {
        case 8:
            return toBits == 32   ? AnyLayout<int8_t, float>(from, to)
                   : toBits == 16 ? AnyLayout<int8_t, int16_t>(from, to)
                   : toBits == 8  ? AnyLayout<int8_t, int8_t>(from, to)
                                  : DoNothing;
        case 16:
            return toBits == 32   ? AnyLayout<int16_t, float>(from, to)
                   : toBits == 16 ? AnyLayout<int16_t, int16_t>(from, to)
                                  : DoNothing;
        case 24: return From24(toBits, from, to);
        // 32 bits mean float here, as there is no flag to tell them from integers.
        case 32: return FromFloat(toBits, from, to);
        default: return DoNothing;
    }
}

}  // namespace

SampleFormatConverter::SampleFormatConverter() : mRoutine(DoNothing) {}

// False until something is selected, and again after a selection that isn't offered.
bool SampleFormatConverter::HasRoutine() const { return mRoutine != DoNothing; }

void SampleFormatConverter::Select(int32_t sourceChannels, bool sourceInterleaved, int32_t sourceBits,
                                   int32_t destinationChannels, bool destinationInterleaved, int32_t destinationBits) {
    mRoutine = Choose(sourceBits, LayoutOf(sourceChannels, sourceInterleaved), destinationBits,
                      LayoutOf(destinationChannels, destinationInterleaved));
}

void SampleFormatConverter::SelectWithFloatFlags(int32_t sourceChannels, bool sourceInterleaved, bool sourceIsFloat,
                                                 int32_t sourceBits, int32_t destinationChannels,
                                                 bool destinationInterleaved, bool destinationIsFloat,
                                                 int32_t destinationBits) {
    const bool fromInteger = sourceBits == 32 && !sourceIsFloat,
               toInteger = destinationBits == 32 && !destinationIsFloat;
    const bool isMono = sourceChannels == 1 && destinationChannels == 1;
    // Reset first, so that a pair which no branch takes doesn't keep the routine of an earlier
    // selection. 8 bit to 8 bit is such a pair, though Select has a routine for it.
    mRoutine = DoNothing;
    if (fromInteger) {
        if (isMono && destinationBits == 32) mRoutine = Run<int32_t, kMono, float, kMono>;
    } else if (sourceBits == 32 && toInteger) {
        if (isMono) mRoutine = Run<float, kMono, int32_t, kMono>;
    } else if (sourceBits != 8 || (destinationBits != 8 && !toInteger)) {
        Select(sourceChannels, sourceInterleaved, sourceBits, destinationChannels, destinationInterleaved,
               destinationBits);
    }
}

}  // namespace ZA::DSP
