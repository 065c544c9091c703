#pragma once

#include <cstddef>

// The memory of run-time records, their input pointers and their state. Kept apart from the much larger modules, what a
// block touches lies close together, and a long chain stays in the processor's cache.
void* NewEngineBlock(size_t bytes);  // filled with zeros, aligned for eight voices at once
void FreeEngineBlock(void* block);   // may be null
