#pragma once

#include <string_view>
#include <vector>

#include "core/types/ArrayValue.h"

// Lines of numbers between blanks, tabs, commas and semicolons. A line that starts with "#" or ";" is a comment. The
// comma is a decimal sign only in a text that can't be read otherwise.
class TextTableReader {
public:
    static constexpr size_t kMaxNumbers = 1 << 20;

    bool Analyse(std::string_view text);
    bool HasWholeNumbers() const { return mAreWhole; }  // and none is written with a decimal sign
    bool Import(ZA::SD::ArrayValue& table, const ZA::SD::SignalType& type) const;  // false: too many

private:
    bool Parse(std::string_view text, char decimalSign);
    bool ReadLine(std::string_view line);
    bool ReadNumber(std::string_view& text);

    char mDecimalSign = '.';
    bool mAreWhole = true;
    std::vector<double> mNumbers;  // one more than the most stands for all further ones
};
