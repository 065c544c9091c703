// docs/modules.md is written from the catalogue: WRITE_DOCS=1 ./test ModuleList

#include <gtest/gtest.h>

#include <fstream>
#include <set>
#include <sstream>

#include "model/graph/InsertCommand.h"
#include "model/graph/TSModul.h"
#include "platform/Text.h"
#include "support/ProjectFiles.h"
#include "support/sound/TestDocument.h"
#include "uia/HMenu.h"

// Puts a backslash before the signs that would end a table cell or start markup, so "A|B" becomes
// "A\|B". Line breaks turn into spaces, because a table row has to stay on one line. The
// conversion to UTF-8 comes last, for the whole text.
static std::string AsMarkdown(std::string_view text) {
    std::string result;
    for (char letter : text) {
        if (std::string_view("|*_<[").find(letter) != std::string_view::npos) result += '\\';
        result += letter == '\n' || letter == '\r' ? ' ' : letter;
    }
    return platform::ToUtf8(result);
}

template <class Ports>
static void ListPorts(std::ostream& out, const char* side, const Ports& ports) {
    // The loop runs on behind the counted ports into the templates, which get the "..." after
    // their label. A module with no counted port and one template thus still has a row.
    for (int32_t i = 0; i < ports.Count() + ports.mNumTemplates; ++i)
        out << "| " << side << " | " << AsMarkdown(ports[i].mLabel) << (i < ports.Count() ? "" : " ...") << " | "
            << AsMarkdown(ports[i].mHelp) << " |\n";
}

static void ListModule(std::ostream& out, const std::string& name, int32_t type) {
    // The type must have a descriptor: ListMenu looks before it calls, and the direct calls name
    // fixed types.
    const ModuleDescriptor& module = *GetModuleDescriptor(type);
    out << "\n### " << AsMarkdown(name) << "\n\n" << AsMarkdown(module.mInfo) << "\n";
    if (module.mInPorts.mEntries.size() + module.mOutPorts.mEntries.size()) out << "\n| | port | |\n|---|---|---|\n";
    ListPorts(out, "in", module.mInPorts);
    ListPorts(out, "out", module.mOutPorts);
}

// Each module once, under the name by which the menu offers it.
static void ListMenu(std::ostream& out, const ZA::UIA::HMenu& menu, std::set<int32_t>& listed) {
    for (int32_t i = 0; i < menu.GetItemCount(); ++i) {
        std::string text;
        menu.GetItemTextAt(i, text);
        if (menu.GetItemKind(i) == ZA::UIA::HMenu::kSubmenu) {
            // The modules of this submenu stay under the heading of the menu around it. Other
            // submenus get a heading of the same level, however deep they are.
            if (text != "Multistep") out << "\n## " << AsMarkdown(text) << "\n";
            ListMenu(out, menu.GetSubmenu(i), listed);
            continue;
        }
        // A module's command id is kFirstModule plus its type. For other commands the result is a
        // number without a descriptor, or they are no command items.
        const int32_t type = menu.GetItemId(i) - InsertCommand::kFirstModule;
        // Two menu items create a module of another type, whose texts are then used. The set below
        // remembers the number from the menu, so kKnob and kFader are both listed.
        const int32_t made = type == ModuleType::kKnob             ? ModuleType::kFader
                             : type == ModuleType::kNumericReadout ? ModuleType::kMeter
                                                                   : type;
        const bool isModule = menu.GetItemKind(i) == ZA::UIA::HMenu::kCommandItem && GetModuleDescriptor(made);
        // The insertion comes second, so that only numbers of modules enter the set. It reports
        // false for a type that was listed before.
        if (isModule && listed.insert(type).second) ListModule(out, text, made);
    }
}

static std::string ListModules() {
    std::ostringstream out;
    out << "# The modules\n\nUnder the names that the menu Built-In Module uses, written by `WRITE_DOCS=1 ./test "
           "ModuleList`. A port with \"...\"\ncomes as often as it is needed: hold Ctrl while you drop a wire on the "
           "module.\n";
    TestDocument doc;
    ZA::UIA::HPopupMenu menu;
    menu.CreatePopup();
    doc.Root()->BuildInsertMenu(&menu, false);
    // Both menus share this set, so a type that is in both appears only in the first.
    std::set<int32_t> listed;
    ListMenu(out, menu.GetSubmenu(0), listed);
    out << "\n## Core Cell\n";
    ListMenu(out, menu.GetSubmenu(1), listed);
    out << "\n## What holds them\n";
    ListModule(out, "Macro", ModuleType::kMacro);
    ListModule(out, "Instrument", ModuleType::kInstrument);
    out << "\n## In every ensemble\n";
    ListModule(out, "Audio In", ModuleType::kAudioIn);
    ListModule(out, "Audio Out", ModuleType::kAudioOut);
    return out.str();
}

TEST(ModuleList, IsWhatTheCatalogueSays) {
    const std::string list = ListModules(), file = SourceFile("docs/modules.md");
    // The temporary stream closes at the end of this statement, so the text is on disk before it
    // is read again below.
    if (std::getenv("WRITE_DOCS")) std::ofstream(file) << list;
    std::ostringstream stored;
    stored << std::ifstream(file).rdbuf();
    // Comparing inside EXPECT_TRUE keeps a failure from printing both texts in full.
    EXPECT_TRUE(stored.str() == list) << "docs/modules.md is stale: WRITE_DOCS=1 ./test ModuleList";
}
