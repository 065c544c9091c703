/*
 * Builds menus and works them as a user would, with clicks and keys at fixed points of a simulated
 * display, and checks which command comes out. An open menu runs a loop of its own, so what
 * happens in it is queued with Then beforehand. TrackPopup returns the id of the chosen item or
 * -1. The points rest on the layout: a popup has an edge of 4 and rows of 18, so its second row
 * starts 22 below its top.
 */
#include <gtest/gtest.h>

#include "support/TestWindow.h"
#include "uia/HMenu.h"
#include "uia/Keys.h"
#include "uia/MDIChildWindow.h"
#include "uia/PopupWindow.h"
#include "uia/display/Look.h"
#include "uia/display/VirtualKey.h"

using namespace ZA::UIA;

namespace {

std::string GetText(const HMenu& menu, int32_t position) {
    std::string text;
    menu.GetItemTextAt(position, text);
    return text;
}

TEST(Menu, ShowsShortcutsAndRefusesImpossibleOnes) {
    HPopupMenu menu;
    menu.CreatePopup();
    // 161 is F1 and 172, eleven further, is F12. Code 0 means no shortcut, and the text gets no
    // tab.
    const std::pair<uint32_t, const char*> shown[] = {{kCtrl | 'S', "x\tCtrl+S"},
                                                      {kCtrl | kAlt | kShift | 161u, "x\tCtrl+Alt+Shift+F1"},
                                                      {kAlt | 147u, "x\tAlt+Num3"},
                                                      {156, "x\tNum-"},
                                                      {19, "x\tSpace"},
                                                      {172, "x\tF12"},
                                                      {kKeyLeftBracket, "x\t["},
                                                      {0, "x"}};
    int32_t count = 0;
    for (const auto& [code, text] : shown) {
        // InsertItem returns the new number of items, or 0 when it refuses.
        EXPECT_EQ(menu.InsertItem(-1, "x", 1, 0, code), ++count);
        EXPECT_EQ(GetText(menu, count - 1), text);
    }
    // A modifier alone, or a code that cannot be a shortcut, is refused and adds nothing.
    for (const uint32_t code :
         {uint32_t(kCtrl), 9u, 14u, 18u, 26u, 128u, kKeypad | 145u, kWindowsKey | uint32_t('A')}) {
        EXPECT_EQ(menu.InsertItem(-1, "x", 1, 0, code), 0) << code;
    }
    EXPECT_EQ(menu.GetItemCount(), count);
    menu.InsertItem(0, std::string(1200, 'a').c_str(), 1, 0, 'B');
    // The text is cut to 999 characters before the shortcut, a tab and B, is added.
    EXPECT_EQ(menu.GetHandle()->items[0].text.size(), 999u + 2u);
}

TEST(Menu, FindsItemsInSubmenus) {
    HPopupMenu menu;
    menu.CreatePopup();
    HMenu inner;
    inner.CreatePopup();
    inner.InsertItem(-1, "Deep\tCtrl+D", 42);
    menu.InsertItem(-1, "Flat", 7);
    menu.InsertSeparator(-1);
    menu.InsertSubmenu(-1, "More", inner);
    // The item is found in the submenu too, and an unknown id such as 99 changes nothing.
    menu.CheckItem(42, true);
    menu.CheckItem(99, true);
    EXPECT_TRUE(inner.GetHandle()->items[0].checked);
    MenuItemEventData item{42, &menu};
    // The new text takes the place of what stands before the tab; the shortcut stays.
    SetMenuItemText(item, "New");
    EXPECT_EQ(GetText(inner, 0), "New\tCtrl+D");
    HMenu found;
    int32_t position = -1;
    ASSERT_TRUE(menu.FindItem(42, found, position));
    EXPECT_EQ(found.GetHandle(), inner.GetHandle());
    // Unlike FindItem this looks just at the menu's own items.
    EXPECT_EQ(menu.FindItemPosition(42), -1);
    EXPECT_EQ(menu.GetItemKind(1), HMenu::kSeparator);
}

// The three menus hold the same ids, so a command tells the item but not the menu it came from.
// Recent is the third item, and its second entry, Two, is 201.
struct MenuProgram : TestProgram {
    MenuProgram() {
        HMenuBar bar;
        bar.CreateMenuBar();
        for (const char* name : {"&File", "&Window", "&Help"}) {
            HMenu menu;
            menu.CreatePopup();
            menu.InsertItem(-1, "&Open\tCtrl+O", 100);
            menu.InsertItem(-1, "Close", 101, HMenu::kDisabled);
            HMenu recent;
            recent.CreatePopup();
            recent.InsertItem(-1, "One", 200);
            recent.InsertItem(-1, "Two", 201);
            menu.InsertSubmenu(-1, "Recent", recent);
            bar.InsertSubmenu(-1, name, menu);
        }
        app.SetMainMenu(bar);
        OpenMainWindow();
    }
};

TEST(Menu, BarIsUsedWithTheMouse) {
    MenuProgram program;
    program.display.Then([&] { program.display.Click({40, 60 + 18}); });  // disabled: stays open
    program.display.Then([&] { program.display.Click({40, 40}); });
    program.display.Click({20, 14});
    program.display.Settle();
    EXPECT_EQ(program.app.commands, (std::vector<int32_t>{100}));
    // Press, drag to the item of the submenu, let go.
    program.display.Then([&] { program.display.Move({40, 75}); });
    program.display.Then([&] { program.display.Move({150, 76}); });
    // 94 is 18 below 76, one row on from One, so the button is let go over Two.
    program.display.Then([&] { program.display.Release({150, 94}); });
    program.display.Press({20, 14});
    program.display.Settle();
    EXPECT_EQ(program.app.commands.back(), 201);
}

TEST(Menu, BarIsUsedWithTheKeys) {
    MenuProgram program;
    constexpr int32_t kEnter = 13, kLeft = 37, kUp = 38, kRight = 39, kDown = 40, kF10 = 121;
    program.display.Then([&] {
        // Down twice ends on Recent, Right goes into it, Down moves on to Two and Enter chooses
        // 201.
        for (const int32_t key : {kDown, kDown, kRight, kDown, kEnter}) program.display.Key(key);
    });
    program.display.Key('F', platform::kAltDown);
    program.display.Settle();
    EXPECT_EQ(program.app.commands, (std::vector<int32_t>{201}));
    program.display.Then([&] {
        for (const int32_t key : {kRight, kLeft, kRight, int32_t('O')}) program.display.Key(key);
    });
    program.display.Key(kF10);
    program.display.Settle();
    EXPECT_EQ(program.app.commands.back(), 100);
    program.display.Then([&] {
        for (const int32_t key : {kUp, 27, 27}) program.display.Key(key);
    });
    program.display.Key(kF10);
    program.display.Settle();
    EXPECT_EQ(program.app.commands.size(), 2u);
}

TEST(Menu, NotesAndTheClockChooseNothing) {
    using namespace platform;
    MenuProgram program;
    // The o is already held when the menu opens. Its repeat must not pick Open, nor may Space
    // choose the item that Down went to; either would put another command into the list.
    program.display.LetterDown('o');
    program.display.Then([&] {
        program.display.LetterDown('o', true);
        program.display.Key(kDown);
        program.display.Key(kSpace);
    });
    program.display.Then([&] {
        program.display.LetterDown('r');  // pressed for the menu
        program.display.KeyUp('O');
        // The fresh r has led to Recent, and these keys go on to Two.
        for (const int32_t key : {int32_t{kRight}, int32_t{'T'}, int32_t{kEnter}}) program.display.Key(key);
    });
    program.display.Click({20, 14});
    program.display.Settle();
    EXPECT_EQ(program.app.commands, (std::vector<int32_t>{201}));

    // The menu above left its own events, which would spoil the count. Alt pressed alone must open
    // no menu.
    program.app.events.clear();
    program.display.Key(kAltKey);
    program.display.Settle();
    EXPECT_EQ(std::ranges::count(program.app.events, ZA::UIA::kMenuOpening), 0);
}

TEST(Menu, PopupsAreUpdatedShownAndAnswered) {
    TestProgram program;
    program.OpenMainWindow();
    HPopupMenu menu;
    menu.CreatePopup();
    menu.InsertItem(-1, "One", 1);
    menu.InsertItem(-1, "Two", 2);
    HMenu inner;
    inner.CreatePopup();
    inner.InsertItem(-1, "Three", 3);
    menu.InsertSubmenu(-1, "More", inner);
    struct Target : EventTarget {
        bool HandleEvent(int event, void*) override {
            events.push_back(event);
            return event == kCommand;
        }
        std::vector<int> events;
    } target;
    const TPoint point{300, 300};
    program.display.Then([&] { program.display.Click({320, 300 + 4 + 18 + 5}); });
    // With true the choice is sent to target as a command besides being returned. y is 327, which
    // lies 5 into the second row, so it is Two.
    EXPECT_EQ(menu.TrackPopup(&target, &program.frame, true, &point), 2);
    // Opening is announced first, then the items with an id are updated; the submenu follows in
    // the same way with its single item.
    EXPECT_EQ(target.events, (std::vector<int>{kMenuOpening, kUpdateMenuItem, kUpdateMenuItem, kMenuOpening,
                                               kUpdateMenuItem, kCommand}));
    EXPECT_TRUE(program.app.commands.empty());
    program.display.Then([&] { program.display.Click({900, 700}); });
    EXPECT_EQ(menu.TrackPopup(&target, &program.frame, true, &point), -1);
    program.display.Answer(platform::DialogRequest::kMenu, 3);
    EXPECT_EQ(menu.TrackPopup(&target, &program.frame, false, nullptr), 3);
    // Told to end, the program takes the menu away before it asks anything.
    const auto countAsked = [&] { return std::ranges::count(program.app.events, kQueryQuit); };
    // The refusal keeps the program alive, so that the question can be counted once the menu is
    // gone.
    program.app.mayQuit = false;
    program.display.Then([&] { program.display.TellToEnd(); });
    EXPECT_EQ(menu.TrackPopup(&target, &program.frame, true, &point), -1);
    EXPECT_EQ(countAsked(), 0);
    program.display.Settle();
    EXPECT_EQ(countAsked(), 1);
}

TEST(Menu, ChoosesWhatIsClickedAndKeepsTheClickThatClosesIt) {
    TestProgram program;
    program.OpenMainWindow();
    Recorder<MDIChildWindow> document;
    WindowParams params;
    params.flags |= WindowParams::kSize | WindowParams::kPosition;
    params.rect = {0, 0, 900, 600};
    document.Create(params);
    HPopupMenu menu;
    menu.CreatePopup();
    HMenu inner;
    inner.CreatePopup();
    for (int32_t id = 10; id < 20; ++id) inner.InsertItem(-1, "Inner", id);
    menu.InsertSubmenu(-1, "A submenu", inner);
    menu.InsertItem(-1, "Paste", 1);
    const TPoint point{300, 300}, more{320, 313}, paste{340, 331}, behind{200, 200};
    program.display.Then([&] {
        program.display.Move(more);  // opens the submenu, to which the pointer then seems to go
        program.display.Move(paste);
    });
    program.display.Then([&] {
        // x 306 is just inside the menu, on the row of Paste, so this colour shows which row is
        // lit before the click.
        EXPECT_EQ(program.display.GetPixel(paste - TPoint{34, 0}), platform::look::kCream);  // what a click would hit
        program.display.Click(paste);
    });
    EXPECT_EQ(menu.TrackPopup(&program.app, &program.frame, false, &point), 1);

    // The click that opens it may slip, and the hand may be gone when that is heard.
    const auto choose = [&](TPoint released) {
        // The button goes down where Paste will be. A release 4 away from there still belongs to
        // the opening click, so the menu stays until Escape ends it with -1. A release 12 away
        // chooses, and it does so by its own point, not by where the pointer has gone since.
        program.display.Press(paste, platform::kRightPointerButton);
        program.display.Settle();
        program.display.Then([&, released] {
            program.display.Release(released, platform::kRightPointerButton);
            program.display.Move(behind);
        });
        program.display.Then([&] { program.display.Key(platform::kEscape); });
        return menu.TrackPopup(&program.app, &program.frame, false, &point);
    };
    EXPECT_EQ(choose(paste + TPoint{4, 4}), -1);
    EXPECT_EQ(choose(paste + TPoint{12, 0}), 1);

    program.display.Settle();
    document.buttons.clear();
    program.display.Then([&] { program.display.Click(behind, platform::kRightPointerButton); });
    EXPECT_EQ(menu.TrackPopup(&program.app, &program.frame, false, &point), -1);
    program.display.Settle();
    // The click that closes the menu is used up by that; the same click again reaches the window
    // as a press and a release.
    EXPECT_TRUE(document.buttons.empty());
    program.display.Click(behind, platform::kRightPointerButton);
    program.display.Settle();
    EXPECT_EQ(document.buttons.size(), 2u);
}

TEST(Menu, OfAFieldOpensAtItsChoiceAndOthersAtTheirTop) {
    TestProgram program;
    program.OpenMainWindow();
    HPopupMenu menu;
    menu.CreatePopup();
    for (int32_t id = 1; id <= 100; ++id) menu.InsertItem(-1, "Entry", id, id == 100 ? HMenu::kChecked : 0);
    const TPoint point{300, 300};
    for (const int32_t fieldHeight : {20, 0}) {
        program.display.Then([&] { program.display.Click({320, 400}); });
        // Entry 100 is the checked one. With a field height the list opens around it, so the click
        // at y 400 gives an id above 50; with 0 the list starts at entry 1 and the same click
        // gives a low id.
        EXPECT_EQ(menu.TrackPopup(nullptr, &program.frame, false, &point, fieldHeight) > 50, fieldHeight > 0);
    }
}

TEST(Menu, IsNotCoveredByAToolAcrossTheEdgeOfTheMainWindow) {
    TestProgram program(1600, 900);
    WindowParams params;
    params.flags |= WindowParams::kSize | WindowParams::kPosition;
    params.rect = {0, 0, 1000, 700};
    program.frame.Create(params);
    program.frame.Show(true);
    PopupWindow tool;
    params.flags |= WindowParams::kParent;
    params.parent = &program.frame;
    params.rect = {700, 100, 1100, 500};
    tool.Create(params);
    tool.Show(true);
    program.display.Settle();

    HPopupMenu menu;
    menu.CreatePopup();
    menu.InsertItem(-1, "An entry that reaches beneath the tool", 1);
    // The menu starts at 690, left of the tool, and its long text carries it past 720, so shared
    // lies in both.
    const TPoint point{690, 300}, shared{720, 310};
    const uint32_t ofTool = program.display.GetPixel(shared);
    program.display.Then([&] { program.display.Move(shared); });
    program.display.Then([&] {
        // A changed colour shows the menu on top, and the click then shows that the menu also gets
        // the mouse.
        EXPECT_NE(program.display.GetPixel(shared), ofTool);
        program.display.Click(shared);
    });
    EXPECT_EQ(menu.TrackPopup(&program.app, &program.frame, false, &point), 1);
}

}  // namespace
