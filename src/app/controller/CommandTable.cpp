/*
 * Gathers the entries of all command tables in one list and finds a command by its range, the
 * first match winning.
 */
#include "app/controller/CommandTable.h"

#include <vector>

// Being local to the function, the list is built on first use, whichever source file's static
// table comes first.
static std::vector<CommandEntry>& AllCommandEntries() {
    static std::vector<CommandEntry> entries;
    return entries;
}

CommandTable::CommandTable(std::initializer_list<CommandEntry> entries) {
    AllCommandEntries().insert(AllCommandEntries().end(), entries);
}

const CommandEntry* CommandTable::Find(int32_t command) {
    for (const CommandEntry& entry : AllCommandEntries())
        if (command >= entry.commands.first && command <= entry.commands.last) return &entry;
    return nullptr;
}
