#pragma once
#include <cstdint>
#include <string>

namespace platform {

struct SystemRecord {
    int32_t platform = 2;
    int32_t majorVersion = 5;
    int32_t minorVersion = 1;
    int32_t architecture = 0;  // x86
    int32_t processorLevel = 0;
    int32_t processorRevision = 0;  // model in bits 8-15, stepping below
    int32_t numProcessors = 1;
    int32_t language = 0;  // primary language: 7 German, 9 English, 10 Spanish, 12 French, 17 Japanese, else 0
};
SystemRecord GetSystemRecord();

enum SpecialFolder : int32_t { kDocumentsFolder = 5, kProgramFilesFolder = 38 };
std::string GetSpecialFolder(int32_t id);  // empty when there is none

void WriteDebugText(const char* text);  // to standard error, in test builds only
[[noreturn]] void EndProcess(int code);  // flushes all C streams, runs no exit handlers
void Beep();

}  // namespace platform
