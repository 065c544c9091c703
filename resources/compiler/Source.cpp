/*
 * Splits resource texts into Lines and lets callers take them apart word by word. ReadLines deals
 * with quotes, comments and continued lines. The reading methods of Line then take the next word
 * and move on, or throw a SourceError with file and line if it is missing or of the wrong kind, so
 * callers must read in the order of the words. Quoted texts pass through ToWindows1252 on their
 * way out.
 */
#include "Source.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <sstream>
#include <utility>

// Gives an empty string at the end of the line. An empty quoted text looks the same, so AtEnd has
// to tell them apart.
const std::string& Line::Peek() const {
    static const std::string none;
    return AtEnd() ? none : mWords[mNext].text;
}

// Refuses quoted words. Number, Real and Numbers read through here and so refuse them as well.
std::string Line::Name(const char* what) {
    if (AtEnd() || mWords[mNext].quoted) Fail(std::string("expected ") + what);
    return mWords[mNext++].text;
}

std::string Line::Text(const char* what) {
    if (!NextIsText()) Fail(std::string("expected ") + what + " in quotes");
    try {
        // The conversion doesn't know where the text stands, so its error is thrown again with
        // file and line.
        return ToWindows1252(mWords[mNext++].text);
    } catch (const std::invalid_argument& e) {
        Fail(e.what());
    }
}

// The range spans int32_t and uint32_t together, so callers can cast to the one they need. The
// whole word must be used up: 0x1F gives 31, while 12px and -0x10 fail.
static bool ParseNumber(const std::string& word, int64_t& value) {
    const bool hex = word.starts_with("0x");
    const char* end = word.data() + word.size();
    const auto [stop, error] = std::from_chars(word.data() + (hex ? 2 : 0), end, value, hex ? 16 : 10);
    return error == std::errc() && stop == end && value >= INT32_MIN && value <= int64_t(UINT32_MAX);
}

int64_t Line::Number(const char* what) {
    int64_t value = 0;
    const std::string word = Name(what);
    if (!ParseNumber(word, value)) Fail(std::string("expected ") + what + ", not \"" + word + "\"");
    return value;
}

double Line::Real(const char* what) {
    const std::string word = Name(what);
    double value = 0;
    const auto [stop, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    if (error != std::errc() || stop != word.data() + word.size())
        Fail(std::string("expected ") + what + ", not \"" + word + "\"");
    return value;
}

// The list is a single word, so no blanks may stand around the commas.
std::vector<int64_t> Line::Numbers(const char* what, size_t count) {
    std::vector<int64_t> values;
    std::stringstream words(Name(what));
    for (std::string word; std::getline(words, word, ',');) {
        if (!ParseNumber(word, values.emplace_back())) Fail(std::string("expected ") + what + ", not \"" + word + "\"");
    }
    if (values.size() != count)
        Fail(std::string("expected ") + what + " as " + std::to_string(count) + " numbers with commas between them");
    return values;
}

// Binary mode keeps the bytes as they are. The \r of Windows line ends therefore gets through, and
// ReadLines treats it as a blank.
std::string ReadFile(const std::filesystem::path& file) {
    std::ifstream in(file, std::ios::binary);
    if (!in) throw SourceError(file.string(), 1, "can't read this file");
    return {std::istreambuf_iterator<char>(in), {}};
}

std::vector<Line> ReadLines(const std::filesystem::path& file) {
    std::istringstream in(ReadFile(file));
    std::vector<Line> lines;
    std::vector<Line::Word> words;
    int number = 0, first = 0;
    for (std::string text; std::getline(in, text);) {
        ++number;
        // `words` still holds something when the line before was continued. Errors then name the
        // line where the whole began.
        if (words.empty()) first = number;
        bool goesOn = false;
        for (size_t i = 0; i < text.size() && text[i] != '#';) {
            if (text[i] == ' ' || text[i] == '\t' || text[i] == '\r') {
                ++i;
            } else if (text[i] == '\\' && i + 1 == text.size()) {
                // Needs a blank before it: a backslash right after a word becomes part of that
                // word.
                goesOn = true, ++i;
            } else if (text[i] == '"') {
                std::string word;
                for (++i; i < text.size() && text[i] != '"'; ++i) {
                    if (text[i] == '\\' && i + 1 < text.size()) {
                        ++i;
                        word += text[i] == 'n' ? '\n' : text[i];
                    } else {
                        word += text[i];
                    }
                }
                // Steps over the closing quote. A text must end on the line where it began.
                if (i++ >= text.size()) throw SourceError(file.string(), number, "this text has no closing quote");
                words.push_back({word, true});
            } else {
                // A # inside a word belongs to it; only at the start of a word does it begin a
                // comment.
                const size_t end = std::min(text.find_first_of(" \t\r", i), text.size());
                words.push_back({text.substr(i, end - i), false});
                i = end;
            }
        }
        // Empty lines and comments make no Line. The exchange leaves `words` empty for the next
        // one.
        if (!goesOn && !words.empty()) lines.emplace_back(file.string(), first, std::exchange(words, {}));
    }
    // A backslash at the end of the last line has nothing to join, but its words still count.
    if (!words.empty()) lines.emplace_back(file.string(), first, std::move(words));
    return lines;
}

const uint32_t* Windows1252Characters() {
    static const auto table = [] {
        static const uint16_t middle[32] = {0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                            0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0,      0x017D, 0,
                                            0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                            0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};
        std::vector<uint32_t> codes(256);
        // Codes below 32 stay 0, like 127 and the gaps in the middle block. Outside that block,
        // code and Unicode character are the same number.
        for (int i = 32; i < 256; ++i) codes[i] = i >= 128 && i < 160 ? middle[i - 128] : i;
        codes[127] = 0;
        return codes;
    }();
    return table.data();
}

std::string ToWindows1252(const std::string& utf8) {
    std::string text;
    for (size_t i = 0; i < utf8.size();) {
        const uint8_t lead = utf8[i++];
        if (lead < 128) {
            text += char(lead);
            continue;
        }
        // The lead byte tells how many bytes follow, and the mask keeps its payload. The euro sign
        // E2 82 AC has two more bytes: 2, then 0x82, then 0x20AC, which the table holds at 128.
        const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
        uint32_t character = lead & (0x3F >> more);
        for (int k = 0; k < more && i < utf8.size(); ++k) character = character << 6 | (uint8_t(utf8[i++]) & 0x3F);
        const uint32_t* table = Windows1252Characters();
        const uint32_t* found = std::find(table + 128, table + 256, character);
        if (found == table + 256) throw std::invalid_argument("a character of this text has no place in Windows-1252");
        text += char(found - table);
    }
    return text;
}
