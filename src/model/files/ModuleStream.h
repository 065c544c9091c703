#pragma once

#include <cstdint>

class TInOut;

// Ensembles, module files and the clipboard hold the same stream: five bytes that tell its byte order, then records.
// Each record begins and ends with a tag, so that a damaged one is noticed.
constexpr int32_t kCurrentFileVersion = 426;

void WriteStreamHeader(TInOut& stream);
void ReadFileHeaderOrThrow(TInOut& stream);  // and sets the stream's byte order

// The tag of a record: "[", the length and the letters of its name, 1.
void WriteRecordStart(TInOut& stream, const char* name);
void ExpectRecordStart(TInOut& stream, const char* name);
void WriteRecordEnd(TInOut& stream);
void ExpectRecordEnd(TInOut& stream);

// The records' version word.
constexpr int32_t kCurrentVersionWord = kCurrentFileVersion << 8;

[[noreturn]] void ThrowNotValid();
