#pragma once
#include <cstdint>

namespace ZA::PVX {

// A number that remembers its kind. Comparisons read both values with the kind of the left one.
class ControlValue {
public:
    enum Tag : int32_t { kFloat, kInt, kMidiValue, kChannel, kDouble, kText };

    ControlValue() = default;
    static ControlValue FromFloat(float value);
    static ControlValue FromInt(int32_t value, int32_t tag = kInt);  // stored as it is
    static ControlValue FromDouble(double value);
    static ControlValue MinimumOf(int32_t tag);  // what an editor of this kind offers
    static ControlValue MaximumOf(int32_t tag);

    int32_t GetTag() const { return mTag; }
    void SetFloat(float value) { *this = FromFloat(value); }
    void SetInt(int32_t value) { *this = FromInt(value); }
    void SetDouble(double value) { *this = FromDouble(value); }
    void SetMidiValue(int32_t value);  // limited to 0..127
    void SetChannel(int32_t value);    // limited to 0..16
    void Clear() { *this = ControlValue(); }

    float AsFloat() const;
    int32_t AsInt() const;  // nearest, halves to the even neighbour
    double AsDouble() const;

    void AssignConverted(const ControlValue& source);  // keeps its own kind
    bool IsGreater(const ControlValue& other) const;
    bool IsLess(const ControlValue& other) const;

protected:
    int32_t mTag = kFloat;

private:
    union {
        float mFloat = 0;
        int32_t mInt;
        double mDouble;
    };
};

}  // namespace ZA::PVX
