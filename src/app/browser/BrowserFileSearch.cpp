/*
 * Walks through one folder and lets through the entries whose kind is wanted, comparing kinds by
 * pointer.
 */
#include "app/browser/BrowserFileSearch.h"

#include <algorithm>

using ZA::GP::FileName;

BrowserFileSearch::BrowserFileSearch(const FileName& folder, std::vector<ZA::GP::FileKind*> wantedKinds)
    : mWalk(GetStandardFileKind(ZA::GP::kUnknownKind), folder, false), mWantedKinds(std::move(wantedKinds)) {}

// A folder's name is taken from its path, as GetFileName serves for files only.
std::string BrowserFileSearch::GetEntryName(const FileName& entry) {
    if (entry.GetType() == FileName::kFile) return entry.GetFileName();
    std::string name;
    entry.NextPathElement(-1, name, true);
    return name;
}

bool BrowserFileSearch::Next(FileName& entry) {
    while (mWalk.Next(entry)) {
        const ZA::GP::FileKind* const kind =
            entry.GetType() == FileName::kFile ? entry.GetKind() : GetStandardFileKind(ZA::GP::kDirectoryKind);
        // A file may have no kind, and is then passed over even if the list of wanted kinds holds
        // a null.
        if (kind && std::ranges::count(mWantedKinds, kind) && !GetEntryName(entry).starts_with('.')) return true;
    }
    return false;
}
