#pragma once
#include <string>

#include "pvx/base/ControlValue.h"

namespace ZA::PVX {

// Formats of value fields are written like those of printf and have one conversion. They may come from anywhere:
// whatever they say, the value is printed as a number and nothing else is read.

// Makes the first conversion print a value of this kind; further percent signs become plain ones.
std::string MakeValueFormat(const std::string& text, bool isInteger);

std::string FormatNumber(const std::string& format, const ControlValue& value);

std::string GetNoteName(int32_t note);          // "C3" for 60; "???" outside 0..127
int32_t FindNoteName(const std::string& name);  // in any case; -1 when it is none

}  // namespace ZA::PVX
