#pragma once

#include "gp/MemoryStorage.h"
#include "tools/TInOut.h"

// Typed values in memory: clipboard, undo and copies. Create it as MemoryStorage says.
class MemoryFile : public ZA::GP::MemoryStorage, public TInOut {
public:
    MemoryFile() : TInOut(this) {}
};
