// The menus of the instrument, macro and core cell libraries.

#include <utility>

#include "app/Folders.h"
#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "views/FileKinds.h"
#include "views/base/InstrumentMenuNode.h"

// Fills the library menus from folders and turns a chosen menu command back into a file to open. A
// rescan gives each library two trees, one for the factory folder and one for the user's, and
// BuildLibraryMenu and OpenLibraryEntry both work from these trees. Until the first rescan they
// find nothing.
static const CommandTable kLibrariesCommands{
    {Command::kRescanLibraries, Calls<&TKalvoro::RescanLibraries>},
};

void TKalvoro::RescanLibraries() {
    const auto scan = [this](Library library, LibraryKind folder, ProgramFileKind kind, int32_t next, int32_t end) {
        for (const bool ofUser : {false, true})
            mLibraryTrees[library][ofUser] = std::make_unique<InstrumentMenuNode>(
                ofUser ? GetUserFolder(folder) : GetFactoryFolder(folder), GetProgramFileKind(kind), next, end - 1);
    };
    // The command ranges adjoin: each end is the first number of the next library, and scan passes
    // end - 1 as the last one to use. That is why the final range ends at kLastLibraryEntry + 1.
    scan(kMacroLibrary, kMacroFolder, kMacroKind, Command::kFirstLibraryMacro, Command::kFirstLibraryCoreCell);
    scan(kCoreCellLibrary, kCoreCellFolder, kCoreCellKind, Command::kFirstLibraryCoreCell,
         Command::kFirstLibraryInstrument);
    scan(kInstrumentLibrary, kInstrumentFolder, kInstrumentKind, Command::kFirstLibraryInstrument,
         Command::kLastLibraryEntry + 1);
    RefreshBrowser();
}

bool TKalvoro::BuildLibraryMenu(Library library, ZA::UIA::HMenu& menu) {
    bool hasEntries = false;
    for (const std::unique_ptr<InstrumentMenuNode>& tree : mLibraryTrees[library]) {
        if (!tree || tree->IsEmpty()) continue;
        // The exchange returns the old value, so a separator goes in only when an earlier tree has
        // already added entries.
        if (std::exchange(hasEntries, true)) menu.InsertSeparator(-1);
        tree->BuildMenu(menu);
    }
    return hasEntries;
}

bool TKalvoro::OpenLibraryEntry(int32_t command, TSModul* structure, int32_t placement) {
    for (const auto& trees : mLibraryTrees) {
        for (const std::unique_ptr<InstrumentMenuNode>& tree : trees) {
            const ZA::GP::FileName* file = tree ? tree->FindFile(command) : nullptr;
            if (!file) continue;
            OpenIntoStructure(ZA::GP::FileName(*file), structure, placement);
            return true;
        }
    }
    return false;
}
