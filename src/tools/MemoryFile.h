#pragma once

#include "gp/MemoryStorage.h"
#include "tools/TInOut.h"

// Typed values in memory: clipboard, undo and copies. Create it as MemoryStorage says.
class MemoryFile : public ZA::GP::MemoryStorage, public TInOut {
public:
    ZA::GP::IStorage* GetStorage() override { return this; }
    int64_t RawRead(void* bytes, int64_t count) override { return MemoryStorage::Read(bytes, count); }
    int64_t RawWrite(const void* bytes, int64_t count) override { return MemoryStorage::Write(bytes, count); }
};
