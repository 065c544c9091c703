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
    int32_t processorRevision = 0;  // model in the upper byte, stepping in the lower
    int32_t numProcessors = 1;
    int32_t language = 0;  // primary language: 7 German, 9 English, 10 Spanish, 12 French, 17 Japanese, else 0
};
SystemRecord GetSystemRecord();
int64_t GetMemorySize();  // of the machine, in bytes

enum SpecialFolder : int32_t { kDocumentsFolder = 5, kProgramFilesFolder = 38 };
std::string GetSpecialFolder(int32_t id);  // as a native path; empty when there is none
std::string GetHomeFolder();               // the same

void EnableDebugText();                  // test programs do
void WriteDebugText(const char* text);   // to standard error, once enabled
[[noreturn]] void EndProcess(int code);  // flushes all C streams, runs no exit handlers

void Beep();

}  // namespace platform
