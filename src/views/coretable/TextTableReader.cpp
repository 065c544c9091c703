/*
 * Reads the numbers of a text in two steps: Analyse parses all of it into mNumbers, then Import
 * copies them into a table of the chosen type. HasWholeNumbers and Import rely on an Analyse that
 * succeeded. Parsing goes from lines to numbers, and each step takes what it has read off the
 * front of its view.
 */
#include "views/coretable/TextTableReader.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

#include "media/tables/TRealArray.h"
#include "views/coretable/TableElements.h"

// Takes up to `most` of these characters off the front, and answers whether there were any.
static bool SkipAnyOf(std::string_view& text, std::string_view characters, size_t most = std::string_view::npos) {
    const size_t count = std::min({text.find_first_not_of(characters), text.size(), most});
    text.remove_prefix(count);
    return count > 0;
}

bool TextTableReader::Analyse(std::string_view text) {
    if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
    // In "1,5 2" the comma separates, which gives 1, 5 and 2. ",5 1,5" fails that way, so the
    // second run reads 0.5 and 1.5.
    return Parse(text, '.') || Parse(text, ',');
}

bool TextTableReader::Parse(std::string_view text, char decimalSign) {
    // Starts afresh, as a failed first run leaves its numbers behind.
    mDecimalSign = decimalSign;
    mAreWhole = true;
    mNumbers.clear();
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
        if (!ReadLine(line)) return false;
        text.remove_prefix(line.size());
        SkipAnyOf(text, "\r\n");
    }
    return true;
}

bool TextTableReader::ReadLine(std::string_view line) {
    SkipAnyOf(line, " \t");
    if (line.starts_with('#') || line.starts_with(';')) return true;
    while (!line.empty()) {
        if (!ReadNumber(line)) return false;
        // A number has to end at a separator or at the end of the line, so "12abc" and "1-2" are
        // refused.
        if (!SkipAnyOf(line, mDecimalSign == ',' ? " \t;" : " \t;,") && !line.empty()) return false;
    }
    return true;
}

bool TextTableReader::ReadNumber(std::string_view& text) {
    constexpr std::string_view kDigits = "0123456789";
    const char* const start = text.data();
    const auto skipInteger = [&] {
        SkipAnyOf(text, "+-", 1);
        return SkipAnyOf(text, kDigits);
    };
    const bool hasIntegerPart = !text.starts_with(mDecimalSign);
    if (hasIntegerPart && !skipInteger()) return false;
    if (SkipAnyOf(text, {&mDecimalSign, 1}, 1)) {
        mAreWhole = false;
        // "5." and ".5" pass, a lone "." doesn't.
        if (!SkipAnyOf(text, kDigits) && !hasIntegerPart) return false;
    }
    if (SkipAnyOf(text, "eE", 1) && !skipInteger()) return false;

    std::string number(start, text.data());
    std::ranges::replace(number, ',', '.');
    const double value = std::strtod(number.c_str(), nullptr);
    // Finds the numbers that have no decimal sign and still aren't whole, such as 15e-1.
    mAreWhole &= value == std::nearbyint(value);
    if (mNumbers.size() <= kMaxNumbers) mNumbers.push_back(value);
    return true;
}

bool TextTableReader::Import(ZA::SD::ArrayValue& table, const ZA::SD::SignalType& type) const {
    if (mNumbers.size() > kMaxNumbers) return false;
    table.Resize(static_cast<int32_t>(mNumbers.size()), type);
    // SetTableElement cuts toward zero, so integers are rounded first: 2.7 becomes 3.
    for (int32_t i = 0; i < table.GetCount(); ++i)
        SetTableElement(table, i, type == ZA::SD::kIntegerSignal ? std::nearbyint(mNumbers[i]) : mNumbers[i]);
    return true;
}
