#pragma once

#include <vector>

#include "model/Forward.h"
#include "platform/CodeMemory.h"

// Machine code that calls every kernel with its record once per sample, and afterwards widens the outputs of
// one voice that several voices read. Short arithmetic is written out in place of a call, with the addresses of its
// signals: whoever binds inputs anew builds the loop anew. Never writable and executable at once.
class AudioLoop {
public:
    AudioLoop() = default;  // an empty chain
    struct Call {
        ModuleKernel kernel;
        ModuleRuntimeRecord* record;
    };
    // Takes the memory when that is large enough, else its own; throws when there is none.
    AudioLoop(const std::vector<Call>& calls, platform::CodeMemory& spare);
    static size_t CodeSize(size_t calls, size_t widenedOutputs);

    void Run() const { mCode(); }  // one sample

private:
    void (*mCode)() = [] {};
    platform::CodeMemory mMemory;
};
