/*
 * Walks folders depth first with a stack of levels instead of recursion. Next reads from the
 * innermost level, pushes a level for a subfolder it may enter and pops one that has run out, so
 * the walk goes on in the parent where it stopped. Release drops the levels, after which Next
 * returns false.
 */
#include "gp/DirectoryIterator.h"

namespace ZA::GP {

DirectoryIterator::DirectoryIterator(const FileKind* kind, const FileName& folder, bool recursive)
    : mpKind(kind), mRecursive(recursive) {
    mLevels.push_back({folder.GetFolder(), {}});
}

bool DirectoryIterator::Next(FileName& name, int32_t* depth) {
    const bool wantsAll = mpKind == GetStandardFileKind(kUnknownKind);
    const bool wantsFolders = wantsAll || mpKind == GetStandardFileKind(kDirectoryKind);
    name.Clear();
    while (!mLevels.empty()) {
        Level& level = mLevels.back();
        if (!level.reader) level.reader.emplace(level.folder);
        platform::FolderReader::Entry entry;
        if (!level.reader->Next(entry)) {
            mLevels.pop_back();
            continue;
        }
        const int32_t found = static_cast<int32_t>(mLevels.size()) - 1;
        if (depth) *depth = found;
        if (entry.isFolder) {
            // A copy of its own, since the push_back below may move the levels and leave the level
            // reference dangling.
            const std::string folder = level.folder + entry.name + '\\';
            // A link may lead back to where the walk came from.
            if (mRecursive && found < kMaxDepth && !entry.isLink) mLevels.push_back({folder, {}});
            if (!wantsFolders) continue;
            name.SetFolder(folder);
            return true;
        }
        if (wantsFolders && !wantsAll) continue;
        // SetFolder first makes the cleared name a folder of the Directory kind; SetFileName then
        // turns it into a file and drops that kind.
        name.SetFolder(level.folder);
        name.SetFileName(entry.name);
        name.SetKindFromExtension();
        if (wantsAll || name.mpKind == mpKind) return true;
        name.Clear();
    }
    return false;
}

void DirectoryIterator::Release() { mLevels.clear(); }

}  // namespace ZA::GP
