#pragma once
#include <string>

#include "pvx/base/ControlValue.h"

namespace ZA::PVX::DETAIL {

// What a list cell holds: a number, or a text (kind kText).
class CellValue : public ControlValue {
public:
    CellValue() { mTag = kText; }
    CellValue(const ControlValue& value) : ControlValue(value) {}

    void SetText(const std::string& text);

    float AsFloat() const;  // of a text: the number at its start
    int32_t AsInt() const;
    double AsDouble() const;  // of a text: its whole number
    const std::string& GetText() const;

    void Assign(const CellValue& source);  // keeps its own kind
    // Texts compare without regard to case.
    bool IsGreater(const CellValue& other) const;
    bool IsLess(const CellValue& other) const;

private:
    mutable std::string mText;  // of a number: as it was last shown
};

}  // namespace ZA::PVX::DETAIL
