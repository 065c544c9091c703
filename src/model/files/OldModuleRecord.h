#pragma once

#include <cstdint>

#include "model/Forward.h"

// What module records of earlier versions hold otherwise, or not at all. With a present record these change nothing.

// Earlier records need their panels converted.
constexpr int32_t kOldestModuleRecord = 319;
constexpr int32_t kOldestInputRecord = 309;  // of inputs with one source

// A module's type from the category and code that stood for it; 0 none. May set a bit of the flag word.
int32_t ConvertOldType(int32_t category, int32_t code, uint32_t& flags);

bool StoresParameterX(int32_t type, int32_t version);
bool StoresParameterY(int32_t type, int32_t version);
uint32_t PutOldFlagsInOrder(uint32_t word, int32_t version);  // of a big-endian file
void ReadOldStructurePicture(TInOut& stream, TSModul& module);
void AdaptOldSettings(TSModul& module);
