#pragma once

#include <functional>

#include "akai/TAkaiKeyGroup.h"

// A program of a volume: keygroups, read when they are first needed. What can't be read throws std::runtime_error.
class TAkaiProgram {
public:
    using Progress = std::function<void(int32_t done, int32_t all)>;  // in keygroups

    TAkaiProgram(TAkaiBank& bank, const std::string& name) : mBank(bank), mName(name) {}

    const std::string& GetName() const { return mName; }
    void EnsureKeyGroups();

    // Appends a zone for each that passes the filter, and leaves the map's grid to the caller. The samples are named
    // as if they lay in the folder. Each that can't be read costs a question; false when the user gave up.
    bool ImportIntoMap(TAudioFileMap& map, const std::string& folder, const TSampleFilter& filter,
                       const Progress& progress = {});

private:
    TAkaiBank& mBank;
    std::string mName;
    std::vector<TAkaiKeyGroup> mKeyGroups;
};
