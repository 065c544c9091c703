#pragma once

#include <cstdint>
#include <vector>

#include "gp/FileName.h"

namespace ZA::UIA {
class HMenu;
}

// A folder of a library with the files of one kind in it, as the insert menus show them; or one of these files.
class InstrumentMenuNode {
public:
    // The files get the commands from nextCommand on, until these run out. Folders without any are left out.
    InstrumentMenuNode(const ZA::GP::FileName& folder, ZA::GP::FileKind* kind, int32_t& nextCommand,
                       int32_t lastCommand, int32_t depth = 0);

    bool IsEmpty() const { return mChildren.empty(); }
    void BuildMenu(ZA::UIA::HMenu& menu) const;  // appends folders, then files
    const ZA::GP::FileName* FindFile(int32_t command) const;

private:
    InstrumentMenuNode(const ZA::GP::FileName& file, int32_t command) : mFile(file), mCommand(command) {}
    std::string GetName() const;

    ZA::GP::FileName mFile;
    int32_t mCommand = 0;  // a folder has none
    std::vector<InstrumentMenuNode> mChildren;
};
