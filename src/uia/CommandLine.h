#pragma once
#include <cstdint>
#include <string>

namespace ZA::UIA {

// Collects what the program was started with.
class CommandLine {
public:
    enum Flag : int32_t { kRegister = 1, kUnregister = 2, kUndecided = 4, kOpenFile = 8, kPrint = 16, kPrintTo = 32 };

    virtual ~CommandLine() = default;

    // False when the token can't be used.
    virtual bool HandleToken(const char* text, bool isOption, bool isLast);

    int32_t flags = kUndecided;
    std::string fileName;  // as the program writes paths: "C:\..."
    std::string printArguments[3];

private:
    int32_t mOption = 0;
};

}  // namespace ZA::UIA
