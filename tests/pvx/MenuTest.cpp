/*
 * Opens menus from a button and from a right click and checks what clicks, keys and pointer
 * movement do to them. The fixture's button lies in a form at a known place, and the rows of its
 * list are found from the menu's own rectangle once it is open. Values and ids differ: a row is
 * counted with the separators, an id without them. Some tests depend on time, so ticks stand
 * between the moves.
 */
#include "pvx/menus/ButtonMenuControl.h"
#include "support/TestForms.h"
#include "uia/display/VirtualKey.h"

using namespace ZA::PVX;

namespace {

struct MenuTest : FormsTest {
    MenuTest() : button(Add<ButtonMenuControl>(5, {20, 20, 100, 36})) {
        button.SetMenuItems("Off,-,Low,High");
        Open();
    }
    // Shares the content height out evenly among the items and takes the middle of one, counting
    // from 4 pixels below the top of the list. With rows 16 high, row 2 is at 4 + 32 + 8 = 44.
    // There must be an item, or the division is by zero.
    TPoint GetRow(int32_t row) const {  // inside the window
        const int32_t height = button_().GetContentSize().height / button_().GetItemCount();
        return {button_().GetRect().left + 10, button_().GetRect().top + 4 + height * row + height / 2};
    }
    bool IsHighlighted(TPoint row) { return GetPixel(row - TPoint{6, 0}) == 0xffffff; }  // before its text
    PopupMenu& button_() const { return const_cast<ButtonMenuControl&>(button).GetMenu(); }

    ButtonMenuControl& button;
};

}  // namespace

TEST_F(MenuTest, TextsBecomeItems) {
    // Ids count on past a separator, which gets -1. An empty text between two commas is an item,
    // but the end after a last comma is none, so "a,,b," gives three.
    const struct {
        const char* text;
        std::vector<intptr_t> ids;
    } cases[] = {{"Off,-,Low,High", {0, -1, 1, 2}}, {"a,,b,", {0, 1, 2}}, {"", {}}};
    for (const auto& c : cases) {
        button.SetMenuItems(c.text);
        std::vector<intptr_t> ids;
        for (int32_t i = 0; i < button.GetMenu().GetItemCount(); ++i) ids.push_back(button.GetMenu().GetItem(i)->id);
        EXPECT_EQ(ids, c.ids) << c.text;
    }
}

TEST_F(MenuTest, AClickOpensAndTheNextChooses) {
    int32_t value = -1;
    heard.onEvent = [&](int32_t event, void* data) {
        if (event == kChanged) value = static_cast<SwitchEventData*>(data)->value;
    };
    Click({30, 25});
    ASSERT_TRUE(button.GetMenu().IsOpen());
    EXPECT_EQ(heard.Take(), std::vector<int32_t>{kMenuOpens});
    Tick();
    Move(GetRow(2));
    Click(GetRow(1));  // the separator
    EXPECT_TRUE(button.GetMenu().IsOpen());
    Click(GetRow(2));
    EXPECT_FALSE(button.GetMenu().IsOpen());
    // The row, with the separator counted; the id of Low is 1.
    EXPECT_EQ(value, 2);
    EXPECT_EQ(button.GetText(), "Low");
    Click({30, 25});
    EXPECT_TRUE(button.GetMenu().IsOpen());  // and again
}

TEST_F(MenuTest, PressDragReleaseChooses) {
    Press({30, 25});
    Move(GetRow(3));
    Release(GetRow(3));
    EXPECT_EQ(button.GetValue(), 3);
}

TEST_F(MenuTest, EscapeAndClicksElsewhereClose) {
    Click({30, 25});
    Key(0x1b);
    EXPECT_FALSE(button.GetMenu().IsOpen());
    Click({30, 25});
    EXPECT_TRUE(button.GetMenu().IsOpen());
    Click({280, 190});
    EXPECT_FALSE(button.GetMenu().IsOpen());
    EXPECT_EQ(button.GetValue(), 0);
}

TEST_F(MenuTest, KeysDontReachTheControlsBehindAnOpenMenu) {
    struct Knob : Control {
        bool HandleEvent(int event, void* /*data*/) override {
            turned += event == ZA::UIA::kKeyDown;
            return false;
        }
        int32_t turned = 0;
    };
    const auto& knob = Add<Knob>(6, {20, 100, 60, 140});
    Click({30, 25});
    Key(platform::kUp);
    EXPECT_EQ(knob.turned, 0);
    Key(platform::kEscape);
    const int32_t before = knob.turned;
    Key(platform::kUp);
    EXPECT_EQ(knob.turned, before + 1);
}

TEST_F(MenuTest, OpenMenusGoWithTheirWindowOrButton) {
    Click({30, 25});
    window->Destroy();
    EXPECT_FALSE(button.GetMenu().IsOpen());
    Open();
    Click({30, 25});
    // The button goes while its menu is open. From here on `button` refers to nothing, so the test
    // only lets time pass and clicks where it was.
    form.DeleteControl(5);
    Tick(2);
    Click({30, 25});
}

TEST_F(MenuTest, SubmenusOpenUnderThePointerAndKeepOneChoice) {
    auto* sub = new PopupMenu;
    sub->AppendItem("Deep", 77);
    sub->SetItemState(0, kUnmarked);
    button.GetMenu().SetSubmenu(3, sub);
    Click({30, 25});
    Move(GetRow(3));
    ASSERT_TRUE(sub->IsOpen());
    // Looks in the submenus too, and the choice then belongs to the submenu that has the item.
    EXPECT_TRUE(button.GetMenu().SelectById(77));
    EXPECT_EQ(button.GetMenu().FindSelectedMenu(), sub);
    EXPECT_FALSE(button.GetMenu().SelectById(78));
    Move(GetRow(0));
    Tick(4);
    EXPECT_FALSE(sub->IsOpen());
}

// A hand goes there across the entries beside its own: slowly or quickly, and hardly ever straight.
TEST_F(MenuTest, ASubmenuStaysOpenForAPointerThatGoesThere) {
    PopupMenu* const subs[] = {new PopupMenu, new PopupMenu};
    for (int32_t i = 0; i < 6; ++i) subs[0]->AppendItem("Deep", i);
    subs[1]->AppendItem("Other", 9);
    button.GetMenu().SetSubmenu(0, subs[0]);
    button.GetMenu().SetSubmenu(2, subs[1]);
    // Goes through steps + 1 points with a tick at each, so fewer steps make a quicker hand: 4
    // steps over 80 pixels are jumps of 20.
    const auto walk = [&](TPoint from, TPoint to, int32_t steps) {
        for (int32_t i = 0; i <= steps; ++i) {
            Move({from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps});
            Tick(1);
        }
    };
    for (const bool isAtTheRight : {false, true}) {  // there the submenu opens at the left
        if (isAtTheRight) button.SetRect({210, 20, 290, 36});
        const TPoint corner = button.GetRect().GetTopLeft();
        Click(corner);
        TPoint rows[6];
        // The list has four rows, so rows 4 and 5 are points below it, which a way into the longer
        // first submenu may lead to. When the submenu opens at the left, the points lie 50 pixels
        // further right, so that the way there still crosses the list.
        for (int32_t i = 0; i < 6; ++i) rows[i] = GetRow(i) + TPoint{isAtTheRight ? 50 : 0, 0};
        const TRect list = button.GetMenu().GetRect();
        const int32_t there = isAtTheRight ? list.left - 5 : list.right + 5;
        const auto rest = [&](TPoint point) {
            Move(point);
            Tick(5);
        };
        walk(rows[0], rows[2], 2);  // the first is only passed
        walk(rows[2], {there, rows[2].y}, 3);
        EXPECT_TRUE(subs[1]->IsOpen());
        // From quick to slow, and to points a little or far below the entry: the submenu must
        // stay. Going straight down to row 2 instead has to bring the other submenu at the same
        // speeds.
        for (const int32_t steps : {4, 17, 120}) {
            for (const int32_t row : {1, 3, 5}) {
                rest(rows[0]);
                walk(rows[0], {there, rows[row].y}, steps);
                EXPECT_TRUE(subs[0]->IsOpen()) << steps << " steps to " << row;
            }
            rest(rows[0]);
            walk(rows[0], rows[2], steps);
            Tick(3);
            EXPECT_TRUE(subs[1]->IsOpen()) << steps;
        }
        rest(rows[0]);
        walk(rows[0], rows[2], 2);  // it sags
        EXPECT_TRUE(IsHighlighted(rows[2])) << "what a click would hit";
        walk(rows[2], {there, rows[4].y}, 3);
        EXPECT_TRUE(subs[0]->IsOpen());
        Click(rows[3] + TPoint{isAtTheRight ? -45 : 45, 0});  // beside the submenu
        EXPECT_EQ(button.GetText(), "High");
        button.SetSelectedIndex(-1);
    }
}

// Wherever the button lies, another click on it closes the list and chooses nothing.
TEST_F(MenuTest, AListLeavesItsButtonFreeAndShowsTheChoice) {
    std::string items;
    for (int i = 0; i < 100; ++i) items += std::to_string(i) + ",";
    button.SetMenuItems(items);
    button.SetPressedFrames(true);  // it keeps the mouse while it is down
    // Near the top, near the bottom and nearly as high as the window, so that the list has to find
    // room in different places.
    for (const TRect& rect : {TRect{20, 20, 100, 36}, TRect{20, 180, 100, 196}, TRect{20, 20, 100, 180}}) {
        button.SetRect(rect);
        button.SetSelectedIndex(70);
        const TPoint corner = rect.GetBottomRight() - TPoint{1, 1};
        for (const int32_t held : {0, 30}) {
            Press(corner);
            Tick(held);
            Release(corner + TPoint{0, 5});  // a hand slips
            ASSERT_TRUE(button.GetMenu().IsOpen());
            Click(corner - TPoint{3, 3});
            EXPECT_FALSE(button.GetMenu().IsOpen());
            EXPECT_EQ(button.GetValue(), 70);
            Tick(30);
        }
        Click(corner);
        const TRect list = button.GetMenu().GetRect();
        // The list opens with the chosen entry in its middle, so this click chooses 70 again.
        Click({list.left + 10, (list.top + list.bottom) / 2});
        EXPECT_EQ(button.GetValue(), 70) << rect.top;
        Click(corner);
        Press({list.right - 8, list.bottom - 20});  // beside the scroll bar's thumb
        Release({list.left + 10, list.bottom - 20});
        // The press belonged to the scroll bar, so the release over an entry chooses nothing.
        EXPECT_TRUE(button.GetMenu().IsOpen());
        const TPoint last = {list.left + 10, list.bottom - 12};
        Turn(last, -1000);
        Tick();
        EXPECT_TRUE(IsHighlighted(last));
        Click(last);
        EXPECT_EQ(button.GetValue(), 99) << rect.top;
    }
}

TEST_F(MenuTest, ContextMenusOpenWhereTheyAreClicked) {
    auto& menu = Add<PopupMenu>(9, {0, 100, 300, 200});
    menu.AppendItem("One", 1);
    Do([](auto& display) { display.Click(kWindow + TPoint{50, 150}, platform::kRightPointerButton); });
    ASSERT_TRUE(menu.IsOpen());
    Click({60, 160});
    // The menu reports that it closes before it reports the choice, and afterwards it has its own
    // area as before.
    EXPECT_EQ(heard.Take(), (std::vector<int32_t>{kMenuClosing, kChanged}));
    EXPECT_EQ(menu.GetRect(), (TRect{0, 100, 300, 200}));
}
