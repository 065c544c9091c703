#pragma once
#include <cstdint>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

// What stops the build: the place and the reason, as compilers write them.
struct SourceError : std::runtime_error {
    SourceError(const std::string& file, int line, const std::string& reason)
        : std::runtime_error(file + ":" + std::to_string(line) + ": error: " + reason) {}
};

// One line of a resource text: words, numbers and "quoted texts", divided by blanks; # starts a comment,
// a backslash at the end continues the line.
class Line {
public:
    struct Word {
        std::string text;
        bool quoted;
    };

    Line(std::string file, int number, std::vector<Word> words)
        : mFile(std::move(file)), mNumber(number), mWords(std::move(words)) {}

    bool AtEnd() const { return mNext == mWords.size(); }
    bool NextIsText() const { return !AtEnd() && mWords[mNext].quoted; }
    const std::string& Peek() const;
    std::string Name(const char* what);  // the next word, or an error that names what is missing
    std::string Text(const char* what);  // a quoted text, in Windows-1252
    int64_t Number(const char* what);    // decimal or 0x...
    double Real(const char* what);
    std::vector<int64_t> Numbers(const char* what, size_t count);  // "1,2,3,4"
    [[noreturn]] void Fail(const std::string& reason) const { throw SourceError(mFile, mNumber, reason); }
    int GetNumber() const { return mNumber; }

private:
    std::string mFile;
    int mNumber;
    std::vector<Word> mWords;
    size_t mNext = 0;
};

std::vector<Line> ReadLines(const std::filesystem::path& file);
std::string ReadFile(const std::filesystem::path& file);

// UTF-8 to the program's own 8-bit texts; characters without a place there are an error.
std::string ToWindows1252(const std::string& utf8);
// The Unicode character of each of the 256 codes; 0 where there is none.
const uint32_t* Windows1252Characters();
