/*
 * Reads a folder and its subfolders into a tree, gives each file in it a menu command, builds
 * nested menus from the tree and finds the file for a chosen command. The command counter is
 * passed by reference through the recursion, so no number is given twice.
 */
#include "views/base/InstrumentMenuNode.h"

#include <algorithm>

#include "gp/DirectoryIterator.h"
#include "gp/FileKind.h"
#include "uia/HMenu.h"
#include "uia/display/MenuText.h"

using ZA::GP::DirectoryIterator;
using ZA::GP::FileName;

InstrumentMenuNode::InstrumentMenuNode(const FileName& folder, ZA::GP::FileKind* kind, int32_t& nextCommand,
                                       int32_t lastCommand, int32_t depth)
    : mFile(folder) {
    // The first folder has depth 0, so up to four levels of folders below it are read.
    constexpr int32_t kDeepest = 4;
    FileName found;
    // The limit is tested before the next file is fetched, and lastCommand itself can still be
    // given out. Numbers must start above 0, because 0 marks a folder.
    for (DirectoryIterator files(kind, folder, false); nextCommand <= lastCommand && files.Next(found);) {
        found.mpKind = kind;
        mChildren.push_back({found, nextCommand++});
    }
    DirectoryIterator folders(GetStandardFileKind(ZA::GP::kDirectoryKind), folder, false);
    while (depth < kDeepest && nextCommand <= lastCommand && folders.Next(found)) {
        InstrumentMenuNode child(found, kind, nextCommand, lastCommand, depth + 1);
        // A child that is empty has used up no commands, so dropping it leaves no gap.
        if (!child.IsEmpty()) mChildren.push_back(std::move(child));
    }
    // False sorts before true, which puts folders first, then names decide. Commands were given
    // before sorting, so they needn't rise from entry to entry.
    std::ranges::stable_sort(
        mChildren, {}, [](const InstrumentMenuNode& node) { return std::pair(node.mCommand != 0, node.GetName()); });
}

std::string InstrumentMenuNode::GetName() const {
    if (mCommand) return mFile.GetBaseName();
    std::string name;
    mFile.NextPathElement(-1, name, true);
    return name;
}

void InstrumentMenuNode::BuildMenu(ZA::UIA::HMenu& menu) const {
    for (const InstrumentMenuNode& child : mChildren) {
        const std::string text = platform::EscapeMenuText(child.GetName());
        if (child.mCommand) {
            menu.InsertItem(-1, text.c_str(), child.mCommand);
            continue;
        }
        ZA::UIA::HMenu submenu;
        submenu.CreatePopup();
        child.BuildMenu(submenu);
        menu.InsertSubmenu(-1, text.c_str(), submenu);
    }
}

// Searches depth first. The command must not be 0, as that would match a folder.
const FileName* InstrumentMenuNode::FindFile(int32_t command) const {
    for (const InstrumentMenuNode& child : mChildren)
        if (const FileName* file = child.mCommand == command ? &child.mFile : child.FindFile(command)) return file;
    return nullptr;
}
