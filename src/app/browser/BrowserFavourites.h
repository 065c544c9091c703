#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct BrowserFavorite {
    std::string path;  // of a folder, with its last backslash
    std::string label;
};

// The folders that the user has pinned, as the settings keep them; they are numbered from 1. One whose folder is
// missing stays: its drive may come back. A counter in the settings tells when another run of the program has changed
// them.
class BrowserFavourites {
public:
    void Load();  // when they have changed
    void Add(const BrowserFavorite& favourite);
    void Remove(const std::string& path);

    int32_t GetCount() const { return static_cast<int32_t>(mList.size()); }
    const BrowserFavorite* Get(int32_t number) const;   // null when there is none
    int32_t FindNumber(const std::string& path) const;  // 0 when there is none

private:
    static constexpr int32_t kNotLoaded = -1;

    void Save();

    std::vector<BrowserFavorite> mList;
    int32_t mMagic = kNotLoaded;
};
