#pragma once

#include <cstddef>

#include "model/Forward.h"

// Machine code that calls every kernel with its record once per sample, and afterwards widens the outputs of
// one voice that several voices read. Never writable and executable at once.
class AudioLoop {
public:
    AudioLoop() = default;    // an empty chain
    AudioLoop(int32_t count, const ModuleKernel* kernels, ModuleRuntimeRecord* const* records);
    ~AudioLoop();
    AudioLoop(const AudioLoop&) = delete;
    AudioLoop& operator=(const AudioLoop&) = delete;

    void Run() const { mCode(); }    // one sample

private:
    void (*mCode)() = [] {};
    void* mMemory = nullptr;
    size_t mSize = 0;
};
