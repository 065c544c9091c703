/*
 * Reads a program's keygroups once and imports them in order into a sample map. For each keygroup
 * the samples are resolved through the bank first and the entries made after that.
 */
#include "akai/TAkaiProgram.h"

#include <stdexcept>

#include "akai/AkaiAccess.h"
#include "akai/TAkaiBank.h"
#include "gp/Messages.h"

void TAkaiProgram::EnsureKeyGroups() {
    // An empty list stands for "not read yet". A failure throws before anything is added, so the
    // next call tries again.
    if (!mKeyGroups.empty()) return;
    AkaiProgramHeader header;
    std::vector<AkaiKeyGroupRecord> records;
    if (const AkaiResult result = ALGetProgramWKeyGroups(mBank.GetInfo(), mName, header, records)) {
        DebugTrace("\nALGetProgramWKeyGroups error = %d", result);
        throw std::runtime_error("Couldn't access AKAI Program Data!");
    }
    for (const AkaiKeyGroupRecord& record : records) mKeyGroups.emplace_back(record);
}

bool TAkaiProgram::ImportIntoMap(TAudioFileMap& map, const std::string& folder, const TSampleFilter& filter,
                                 const Progress& progress) {
    EnsureKeyGroups();
    // One Import for all keygroups, so a sample used by several is read once.
    TAkaiKeyGroup::Import import = {map, folder, filter, {}};
    const int32_t count = static_cast<int32_t>(mKeyGroups.size());
    for (int32_t i = 0; i < count; ++i) {
        // Called before each keygroup, so the last call reports count - 1.
        if (progress) progress(i, count);
        mKeyGroups[i].LoadSamples(mBank);
        // Entries appended before the user gave up stay in the map.
        if (!mKeyGroups[i].ImportIntoMap(import)) return false;
    }
    return true;
}
