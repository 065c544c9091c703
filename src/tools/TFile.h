#pragma once

#include "gp/FileStorage.h"
#include "tools/TInOut.h"

// Typed values in a file. Documents are saved through TSaveFile.
class TFile : public ZA::GP::FileStorage, public TInOut {
public:
    // Both throw std::logic_error with the path in its text when the file can't be opened.
    void OpenRead(const ZA::GP::FileName& name);
    void OpenWrite(const ZA::GP::FileName& name);

    ZA::GP::IStorage* GetStorage() override { return this; }
    int64_t RawRead(void* bytes, int64_t count) override { return FileStorage::Read(bytes, count); }
    int64_t RawWrite(const void* bytes, int64_t count) override { return FileStorage::Write(bytes, count); }

private:
    void OpenOrThrow(const ZA::GP::FileName& name, Mode mode, const char* purpose);
};
