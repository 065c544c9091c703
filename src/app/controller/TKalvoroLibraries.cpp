// The menus of the instrument, macro and core cell libraries.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kLibrariesCommands{
    {Command::kRescanLibraries, Calls<&TKalvoro::RescanLibraries>, NeverEnabled},
};

void TKalvoro::RescanLibraries() {}

bool TKalvoro::BuildLibraryMenu(Library, ZA::UIA::HMenu&, int32_t&) { return false; }

bool TKalvoro::OpenLibraryEntry(int32_t, TSModul*) { return false; }
