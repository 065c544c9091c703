#pragma once
#include <cstdint>

namespace ZA::SD {

// What a pin carries, or what the elements of a table are.
struct SignalType {
    enum Kind : int32_t { kFloat = 1, kInteger = 2, kBus = 4 };
    enum Size : int32_t { kScalar = -1, kAnySize = 0 };
    enum Precision : int32_t { kNoPrecision = 0, kSampleRate = 1, k32Bit = 2, k64Bit = 3 };

    int32_t kind = kFloat;
    int32_t size = kScalar;  // of an array, its elements
    int32_t precision = k32Bit;

    bool IsScalar() const { return kind != kBus && size < 0; }
    bool IsArray() const { return kind != kBus && size >= 0; }
    // Wires convert between all numbers.
    bool Fits(const SignalType& other) const { return IsScalar() == other.IsScalar() && IsArray() == other.IsArray(); }
    bool operator==(const SignalType&) const = default;
};

inline constexpr SignalType kFloatSignal;
inline constexpr SignalType kDoubleSignal{.precision = SignalType::k64Bit};
inline constexpr SignalType kIntegerSignal{.kind = SignalType::kInteger, .precision = SignalType::kNoPrecision};
inline constexpr SignalType kSampleRateBus{.kind = SignalType::kBus, .precision = SignalType::kSampleRate};

}  // namespace ZA::SD
