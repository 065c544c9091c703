/*
 * Adds texts to the numbers of ControlValue: the methods that read or compare look at mTag and
 * leave other kinds to the base class. A text is parsed again at each numeric read, and GetText
 * writes a number's text into mText.
 */
#include "pvx/base/CellValue.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "pvx/base/Text.h"

namespace ZA::PVX::DETAIL {

namespace {

int32_t ParseInt(const std::string& text) {
    // A text without a leading number gives 0, and "3000000000" is limited to INT32_MAX.
    return static_cast<int32_t>(std::clamp<long long>(std::strtoll(text.c_str(), nullptr, 10), INT32_MIN, INT32_MAX));
}

}  // namespace

void CellValue::SetText(const std::string& text) {
    mTag = kText;
    mText = text;
}

float CellValue::AsFloat() const {
    return mTag == kText ? std::strtof(mText.c_str(), nullptr) : ControlValue::AsFloat();
}

int32_t CellValue::AsInt() const { return mTag == kText ? ParseInt(mText) : ControlValue::AsInt(); }

double CellValue::AsDouble() const { return mTag == kText ? ParseInt(mText) : ControlValue::AsDouble(); }

// The reference is to mText, so a later call or assignment can change what it shows. A text
// matches no case and is returned as it is.
const std::string& CellValue::GetText() const {
    char text[32];
    switch (mTag) {
        case kFloat:
        case kDouble:
            // Six significant digits: 1234567 becomes "1.23457e+06".
            std::snprintf(text, sizeof text, "%g", ControlValue::AsDouble());
            mText = text;
            break;
        case kInt:
        case kMidiValue:
        case kChannel: mText = std::to_string(ControlValue::AsInt()); break;
    }
    return mText;
}

void CellValue::Assign(const CellValue& source) {
    if (mTag == kText) {
        mText = source.GetText();
    } else if (source.GetTag() == kText) {
        // Parsed with its fraction, so "12.7" put into a kInt cell gives 13.
        AssignConverted(FromDouble(std::strtod(source.mText.c_str(), nullptr)));
    } else {
        AssignConverted(source);
    }
}

bool CellValue::IsGreater(const CellValue& other) const {
    return mTag == kText ? CompareIgnoringCase(mText, other.GetText()) > 0 : ControlValue::IsGreater(other);
}

bool CellValue::IsLess(const CellValue& other) const {
    return mTag == kText ? CompareIgnoringCase(mText, other.GetText()) < 0 : ControlValue::IsLess(other);
}

}  // namespace ZA::PVX::DETAIL
