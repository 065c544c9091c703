#pragma once

#include "gp/MemoryStorage.h"

namespace ZA::GP {

// Reads a resource that is built into the program.
class ResourceStorage : public MemoryStorage {
public:
    bool Open(int32_t id, const char* type);
};

}  // namespace ZA::GP
