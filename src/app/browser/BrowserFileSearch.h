#pragma once

#include <vector>

#include "gp/DirectoryIterator.h"

// The entries of one folder that are of a wanted kind; folders are of the Directory kind. Names that begin with a dot
// are left out, and a folder that can't be read has no entries.
class BrowserFileSearch {
public:
    BrowserFileSearch(const ZA::GP::FileName& folder, std::vector<ZA::GP::FileKind*> wantedKinds);
    bool Next(ZA::GP::FileName& entry);

    static std::string GetEntryName(const ZA::GP::FileName& entry);  // of a file with its extension

private:
    ZA::GP::DirectoryIterator mWalk;
    std::vector<ZA::GP::FileKind*> mWantedKinds;
};
