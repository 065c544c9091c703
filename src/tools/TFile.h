#pragma once

#include "gp/FileStorage.h"
#include "tools/TInOut.h"

// Typed values in a file. Documents are saved through TSaveFile.
class TFile : public ZA::GP::FileStorage, public TInOut {
public:
    TFile() : TInOut(this) {}

    // Both throw std::logic_error with the path in its text when the file can't be opened.
    void OpenRead(const ZA::GP::FileName& name);
    void OpenWrite(const ZA::GP::FileName& name);

private:
    void OpenOrThrow(const ZA::GP::FileName& name, Mode mode, const char* purpose);
};
