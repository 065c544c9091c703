#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "gp/FileName.h"
#include "platform/Files.h"

namespace ZA::GP {

// Walks a folder, or a folder and all below it, and returns what matches a kind: the Unknown kind is everything, the
// Directory kind folders only, any other its files. A link to a folder is returned but not entered.
class DirectoryIterator {
public:
    static constexpr int32_t kMaxDepth = 99;

    DirectoryIterator(const FileKind* kind, const FileName& folder, bool recursive);
    bool Next(FileName& name, int32_t* depth = nullptr);  // false when the walk is over; depth 0 is the folder itself
    void Release();

private:
    struct Level {
        std::string folder;                            // ends in a backslash
        std::optional<platform::FolderReader> reader;  // opened when its turn comes
    };
    const FileKind* mpKind;
    std::vector<Level> mLevels;
    bool mRecursive;
};

}  // namespace ZA::GP
