/*
 * Uses a running program as a reader of the documentation would: it opens menus with a right
 * click, picks entries by their visible words, fills in fields and cuts pictures out of the
 * screen. Menu steps are scripted on the display before the click that opens the menu. A menu
 * entry, window or screen part that isn't there ends in a std::runtime_error.
 */
#include "support/program/Guide.h"

#include <gtest/gtest.h>

#include "app/Folders.h"
#include "pvx/controls/Control.h"
#include "support/ProjectFiles.h"
#include "support/program/PngFile.h"
#include "uia/display/MenuTracker.h"
#include "uia/display/VirtualKey.h"

namespace guide {

static std::string GetWords(const platform::SystemMenu::Item& item) {
    // "&Open\tCtrl+O" becomes "Open". Without a tab, find gives npos and substr keeps the whole
    // text.
    std::string words = item.text.substr(0, item.text.find('\t'));
    std::erase(words, '&');
    return words;
}

// Scripts the cursor keys that lead there. False when the menu has no such entry.
static bool WalkTo(platform::MemoryDisplay& display, const platform::SystemMenu* menu,
                   const std::vector<std::string>& words) {
    for (const std::string& word : words) {
        if (!menu) return false;
        const auto found = std::ranges::find(menu->items, word, GetWords);
        if (found == menu->items.end() || found->disabled) return false;
        display.Key(platform::kHome);
        // Separators take no key press: in Cut, separator, Paste, one Down after Home leads to
        // Paste. Disabled entries do count.
        for (auto item = menu->items.begin(); item != found; ++item)
            if (!item->separator) display.Key(platform::kDown);
        // An entry without a submenu leaves menu null, so a further word fails at the top of the
        // loop.
        if ((menu = found->submenu.get())) display.Key(platform::kRight);
    }
    return true;
}

void ChooseByWords(RunningProgram& program, TPoint point, const std::vector<std::string>& words,
                   const std::function<void()>& look) {
    platform::MemoryDisplay& display = program.display;
    bool isFound = false;
    display.Then([&] { isFound = WalkTo(display, platform::MenuTracker::GetOpenMenu(), words); });
    display.Then([&] {
        if (look) look();
        // Enter would choose whatever entry the walk had stopped at, so a failed walk sends F10
        // instead, and the exception follows after the click.
        display.Key(isFound ? platform::kEnter : platform::kF10);
    });
    program.Click(point, platform::kRightPointerButton);
    if (!isFound) throw std::runtime_error("No menu offers " + words.back() + ".");
}

void Enter(RunningProgram& program, int32_t form, int32_t control, const std::string& text) {
    // The double click comes first so that the typed text replaces the old content.
    program.DoubleClick(program.Find(program.FindControl(form, control)));
    program.Type(text);
    program.Key(platform::kEnter);
}

TRect GetScreenRect(const platform::SystemWindow* window) {
    if (!window) throw std::runtime_error("The window isn't on the screen.");
    const TRect& rect = window->GetRect();
    // ClientToScreen counts from the client area's corner. With the frame at {50, 40} and the
    // client area at {54, 64}, it is given {-4, -24}, which is the frame's corner on the screen.
    const TPoint corner = window->ClientToScreen(rect.GetTopLeft() - window->GetClientRect().GetTopLeft());
    return {corner.x, corner.y, corner.x + rect.GetWidth(), corner.y + rect.GetHeight()};
}

void MoveLibrary(const TestFolder& folder) {
    // Write makes the parent folders, so this file brings the library folder into being.
    folder.Write("home/ada/Documents/Kalvoro/.keep");
    SetUserLibraryFolder(folder.Path("home\\ada\\Documents\\Kalvoro\\"));
}

void CopyScreen(RunningProgram& program, const TRect& part, ZA::UIA::Picture& picture) {
    const ZA::UIA::Picture& screen = program.display.GetScreen();
    const TRect whole = {0, 0, screen.width, screen.height};
    // The union stays equal to the screen only when the part lies within it: a part that reaches
    // to x = 1300 on a width of 1280 makes it larger.
    if (part.United(whole) != whole) throw std::runtime_error("It isn't all on the screen.");
    picture.Resize(part.GetWidth(), part.GetHeight());
    picture.Blit(0, 0, picture.width, picture.height, screen, part.left, part.top);
}

void TakePicture(RunningProgram& program, const std::string& name, const TRect& onScreen) {
    ZA::UIA::Picture picture;
    // Copied even when no file is written, so the check for the screen's edges runs every time.
    CopyScreen(program, onScreen, picture);
    if (std::getenv("WRITE_DOCS")) WritePng(SourceFile("docs/" + name + ".png"), picture);
}

}  // namespace guide
