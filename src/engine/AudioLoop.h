#pragma once

#include <vector>

#include "model/Forward.h"
#include "platform/CodeMemory.h"

// Machine code that calls every kernel with its record once per sample, and afterwards widens the outputs of
// one voice that several voices read. Never writable and executable at once.
class AudioLoop {
public:
    AudioLoop() = default;  // an empty chain
    struct Call {
        ModuleKernel kernel;
        ModuleRuntimeRecord* record;
    };
    explicit AudioLoop(const std::vector<Call>& calls);  // throws when there is no memory for code

    void Run() const { mCode(); }  // one sample

private:
    void (*mCode)() = [] {};
    platform::CodeMemory mMemory;
};
