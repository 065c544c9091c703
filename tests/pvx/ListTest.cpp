/*
 * Feeds simulated mouse and keyboard input to two kinds of list and compares selection, row order,
 * cell texts and events with what is expected. A fixture for each kind fills a list, opens the
 * window and empties the event log, so a test finds there what its own input caused. Points to
 * click come from the current cell and header rectangles, so they have to be taken after a change
 * of size or column width.
 */
#include "pvx/lists/ListControl.h"
#include "pvx/lists/ListControl2.h"
#include "support/TestForms.h"
#include "uia/display/InputEvent.h"
#include "uia/display/VirtualKey.h"

using namespace ZA::PVX;
using namespace ZA::PVX::DETAIL;

namespace {

using platform::kEnter, platform::kEscape, platform::kDown, platform::kEnd;

// Rows 0 to 4 are delta, Alpha, charlie, Bravo and alpha with the sizes 5 to 1, so sorting upwards
// by size turns the rows round. Alpha and alpha are equal for the sort, yet GetOrder tells them
// apart by their first letter.
struct ListTest : FormsTest {
    ListTest() : list(Add<ListControl2>(1, {0, 0, 300, 200})) {
        list.SetSelectionMode(ListControl2::kSeveralRows);
        list.SetSortable(true);
        list.SetColumn(0, "Name", 80);
        list.SetColumn(1, "Size", 60);
        list.SetColumnEditMode(0, 1);
        list.SetColumnEditMode(1, 2);
        for (const char* name : {"delta", "Alpha", "charlie", "Bravo", "alpha"}) {
            const int32_t row = list.InsertRow();
            list.SetCellText(row, 0, name);
            list.GetRow(row)->SetCellInt(1, 5 - row, kNumberEditor);
        }
        Open();
        heard.Take();
    }
    TPoint GetCell(int32_t row, int32_t column) {
        TRect cell = list.GetCellRect(row, column);
        cell.Offset(list.GetScrollPosition());
        return {cell.left + 12, (cell.top + cell.bottom) / 2};
    }
    // Bit 0 of modifiers presses keys[0] and bit 1 keys[1], since << binds more tightly than &: 2
    // presses only the second key. They are held around the click and go up after it, or the next
    // click would still meet them.
    void ClickCell(int32_t row, int32_t column, uint32_t modifiers = 0) {
        Tick(20);  // no double click
        const int32_t keys[] = {0x10, 0x11};
        Do([&](auto& display) {
            for (int bit = 0; bit < 2; ++bit) {
                if (modifiers & 1u << bit) display.KeyDown(keys[bit]);
            }
            display.Click(kWindow + GetCell(row, column));
            for (int bit = 0; bit < 2; ++bit) {
                if (modifiers & 1u << bit) display.KeyUp(keys[bit]);
            }
        });
    }
    TPoint GetHeader(int32_t x) const {
        const TRect header = list.GetHeaderRect();
        return {x, (header.top + header.bottom) / 2};
    }
    std::string GetSelection() const {
        std::string rows;
        for (int32_t row = 0; row < list.GetRowCount(); ++row) rows += list.IsRowSelected(row) ? 'x' : '.';
        return rows;
    }
    std::string GetOrder() const {
        std::string names;
        for (int32_t row = 0; row < list.GetRowCount(); ++row) names += list.GetCellText(row, 0)[0];
        return names;
    }

    ListControl2& list;
};

}  // namespace

// A plain click selects one row and starts a range, Shift extends the range, Ctrl turns one row
// over. From row 1, Shift on row 3 gives 1 to 3; Ctrl then adds row 0 and takes out row 2. Each
// step builds on the one before, so the order matters.
TEST_F(ListTest, ClicksSelectWithShiftAndCtrl) {
    const uint32_t shift = platform::kShiftDown;
    const uint32_t ctrl = platform::kCtrlDown;
    const struct {
        int32_t row;
        uint32_t modifiers;
        const char* selection;
    } clicks[] = {{1, 0, ".x..."}, {3, shift, ".xxx."}, {0, ctrl, "xxxx."}, {2, ctrl, "xx.x."}, {4, 0, "....x"}};
    for (const auto& click : clicks) {
        ClickCell(click.row, 0, click.modifiers);
        EXPECT_EQ(GetSelection(), click.selection) << click.row;
    }
    EXPECT_EQ(list.GetSingleSelectedRow(), 4);
    Key(0x24);
    Key(kDown);
    EXPECT_EQ(GetSelection(), ".x...");
}

// The press leaves them selected for a drag.
TEST_F(ListTest, AClickOnOneOfSeveralRowsSelectsItAlone) {
    for (const int32_t row : {1, 2, 3}) list.SelectRow(row, true, false);
    Press(GetCell(2, 0));
    Move(GetCell(4, 0));
    Release(GetCell(4, 0));
    EXPECT_EQ(GetSelection(), ".xxx.") << "no click, though these rows can't be dragged";
    list.SetRowsDraggable(true);
    Press(GetCell(2, 0));
    // Three pixels are too few for a drag, so the press is still a click when the button comes up
    // on the row. Only then is the selection reduced, without opening an editor.
    Move(GetCell(2, 0) + TPoint{3, 3});
    EXPECT_EQ(GetSelection(), ".xxx.");
    heard.Take();
    Release(GetCell(2, 0));
    EXPECT_EQ(GetSelection(), "..x..");
    EXPECT_EQ(std::ranges::count(heard.events, kRowSelected), 1);
    EXPECT_FALSE(list.IsEditingCell());
}

// The row that was clicked first may be gone.
TEST_F(ListTest, RangesStartAtRowsThatExist) {
    ClickCell(4, 0);
    // Rows 3 and 4 go, and with them the row where the range began, so the Shift click selects row
    // 1 alone.
    list.SetRowCount(3, true);
    ClickCell(1, 0, platform::kShiftDown);
    EXPECT_EQ(GetSelection(), ".x.");
    list.ToggleRowRange(-5, 90, false);
    EXPECT_EQ(GetSelection(), "x.x");
}

TEST_F(ListTest, HeadersSort) {
    const TPoint name = GetHeader(20);
    Click(name);
    EXPECT_EQ(GetOrder(), "AaBcd");  // equal ones keep their order
    Tick(20);
    Click(name);
    // Not the upward order read backwards, which would be "dcBaA": equal names keep their order in
    // both directions.
    EXPECT_EQ(GetOrder(), "dcBAa");
    list.SetSortColumn(1, 1);
    EXPECT_EQ(list.GetCellText(0, 1), "1");
    EXPECT_EQ(list.GetSortOrder(0), -1);
    list.SetSortKey(77, 0);  // a column that isn't there
    EXPECT_EQ(list.GetRowCount(), 5);
}

TEST_F(ListTest, KeysGoOnFromWhatIsSelectedAfterItWasSortedOrSelectedElsewhere) {
    const struct {
        bool isSecondSelected;
        int32_t key;
        uint32_t modifiers;
        const char* selection;
    } cases[] = {{false, kDown, 0, "...x."},
                 {false, kDown, platform::kShiftDown, "..xx."},
                 {false, kEnter, 0, "..x.."},
                 {true, kEnter, 0, "..x.x"}};
    // By size downwards the rows are d, A, c, B, a; by name upwards A, a, B, c, d. Bravo thus
    // moves from row 3 to row 2 and delta from 0 to 4. Down has to reach row 3, next to where
    // Bravo is now, not row 4, next to where it was clicked. Enter edits only if a single row is
    // selected.
    for (const auto& [isSecondSelected, key, modifiers, selection] : cases) {
        list.SetSortColumn(1, -1);
        ClickCell(3, 0);  // Bravo
        if (isSecondSelected) ClickCell(0, 0, platform::kCtrlDown);
        list.SetSortColumn(0, 1);
        Key(key, modifiers);
        EXPECT_EQ(GetSelection(), selection);
        EXPECT_EQ(list.IsEditingCell(), key == kEnter && !isSecondSelected);
        if (list.IsEditingCell()) Key(kEscape);
    }
    for (int32_t row = 0; row < 5; ++row) list.SetRowSelectedFlag(row, row == 1);
    Key(kDown);
    EXPECT_EQ(GetSelection(), "..x..");
}

TEST_F(ListTest, ColumnsAreDraggedWider) {
    const int32_t y = GetHeader(0).y;
    const int32_t edge = list.GetCellRect(0, 0).right;
    Move({edge, y});
    Press({edge, y});
    Move({edge + 25, y});
    Release({edge + 25, y});
    EXPECT_EQ(list.GetColumnWidth(0), 105);
    Click(GetCell(2, 1));
    EXPECT_EQ(GetSelection(), "..x..");
}

// The first click selects the row and a further one opens the editor. Enter or a click elsewhere
// keeps what was typed; Escape or the removal of a row drops it.
TEST_F(ListTest, CellsAreEditedInPlace) {
    ClickCell(0, 0);
    EXPECT_FALSE(list.IsEditingCell());
    ClickCell(0, 0);
    ASSERT_TRUE(list.IsEditingCell());
    Key(kEnd);
    Type("s");
    heard.Take();
    Key(kEnter);
    EXPECT_EQ(list.GetCellText(0, 0), "deltas");
    EXPECT_EQ(heard.Take(), (std::vector<int32_t>{kChanged, kKeyboardFocusChanged, kCellEdited}));
    EXPECT_FALSE(list.IsEditingCell());

    ClickCell(0, 1);
    ASSERT_TRUE(list.IsEditingCell());
    Type("42");       // in place of what was there
    ClickCell(2, 0);  // elsewhere
    EXPECT_EQ(list.GetRow(0)->GetCellInt(1), 42);
    EXPECT_EQ(list.GetCellValue(0, 1).GetTag(), ControlValue::kInt);

    ClickCell(2, 0);
    Type("zzz");
    Key(kEscape);
    EXPECT_EQ(list.GetCellText(2, 0), "charlie");
    ClickCell(2, 0);
    Type("zzz");
    // Row 0 isn't the one being edited, but its removal moves charlie from row 2 to row 1, and the
    // edit is given up.
    list.RemoveRow(0);
    EXPECT_FALSE(list.IsEditingCell());
    EXPECT_EQ(list.GetCellText(1, 0), "charlie");
}

TEST_F(ListTest, KeysGoOnAfterAnEdit) {
    ClickCell(0, 0);
    for (const int32_t end : {kEnter, kEscape}) {
        Key(kEnter);
        ASSERT_TRUE(list.IsEditingCell());
        Type("x");
        Key(end);
        Key(kDown);
    }
    EXPECT_EQ(GetSelection(), "..x..");
}

// A menu above the list closes on the press; a button may go up outside.
TEST_F(ListTest, HalfAClickDoesNothing) {
    // Leaves {250, 180} outside the list but inside the window.
    list.SetRect({0, 0, 200, 150});
    list.SetRowsDraggable(true);
    for (const TPoint point : {GetCell(2, 0), GetHeader(20)}) {
        Press({250, 180});
        Release(point);
    }
    EXPECT_EQ(GetSelection(), ".....");
    EXPECT_EQ(GetOrder(), "dAcBa");
    Press(GetCell(1, 0));
    // Ends the press even out here: a later move over row 3 drags nothing.
    Release({250, 180});
    heard.Take();
    Move(GetCell(3, 0));
    EXPECT_EQ(std::ranges::count(heard.events, kListDragStarts), 0);
}

TEST_F(ListTest, DragsOutRowsAndTakesDrops) {
    auto& target = Add<ListControl2>(2, {150, 100, 300, 200});
    list.SetRect({0, 0, 150, 200});
    list.SetRowsDraggable(true);
    target.SetColumn(0, "To", 60);
    target.InsertRow();
    target.SetAcceptsDrops(true);
    heard.answer = true;
    for (const int32_t row : {1, 2}) list.SelectRow(row, true, false);
    heard.Take();
    Press(GetCell(1, 0));
    Move(GetCell(3, 0));
    Move({200, 150});
    Release({200, 150});
    const auto events = heard.Take();
    EXPECT_TRUE(std::count(events.begin(), events.end(), kListDragStarts));
    EXPECT_TRUE(std::count(events.begin(), events.end(), kListDropPending));
    EXPECT_EQ(std::count(events.begin(), events.end(), kListDrop), 1);
    Move(GetCell(0, 0));
    EXPECT_FALSE(ZA::UIA::IsDragActive());
    // The drag leaves both rows selected, where a click would have left row 1 alone.
    EXPECT_EQ(GetSelection(), ".xx..");
}

namespace {

struct TableTest : FormsTest {
    TableTest() : table(Add<ListControl>(1, {0, 0, 300, 200})) {
        table.columns[0].width = 80;
        table.columns[0].title = "Name";
        table.columns[0].editable = true;
        table.columns[1].width = 60;
        for (const char* name : {"b", "C", "a"}) table.SetCellText(table.AddRow(), 0, name);
        table.SetSelectionMode(ListControl::kSeveralRows);
        Open();
        heard.Take();
    }
    TPoint GetCell(int32_t row, int32_t column) const {
        const TRect cell = table.GetCellRect(row, column);
        return {cell.left + 10, (cell.top + cell.bottom) / 2};
    }
    int32_t CountSelected() const {
        int32_t count = 0;
        for (int32_t row = 0; row < table.GetRowCount(); ++row) count += table.GetRow(row)->isSelected;
        return count;
    }

    ListControl& table;
};

}  // namespace

TEST_F(TableTest, SelectsEditsAndSorts) {
    Click(GetCell(1, 0));
    EXPECT_EQ(heard.Take(), (std::vector<int32_t>{kKeyboardFocusChanged, kListButton, kRowSelected, kListButton}));
    Tick(20);
    Click(GetCell(1, 0));
    Key(kEnd);
    Type("x");
    Key(kEnter);
    EXPECT_EQ(table.GetCellText(1, 0), "Cx");
    Click({20, 8});  // the header, which then sorts downwards
    // Case is ignored: with capitals before small letters, b would be on top.
    EXPECT_EQ(table.GetCellText(0, 0), "Cx");
    EXPECT_EQ(table.GetCellText(2, 0), "a");
}

TEST_F(TableTest, TheRubberBandSelects) {
    // No row lies here, so the press starts a band. Drawn up to row 1 it covers rows 1 and 2;
    // drawn back to row 2 it lets row 1 go, so the selection follows the band and doesn't pile up.
    const TPoint below = {20, GetCell(2, 0).y + 30};
    Press(below);
    Move({30, GetCell(1, 0).y});
    EXPECT_EQ(CountSelected(), 2);
    Move({30, GetCell(2, 0).y});
    EXPECT_EQ(CountSelected(), 1);
    Release({30, GetCell(2, 0).y});
    EXPECT_FALSE(form.GetFocusControl());
}

// A menu above the table closes on the press.
TEST_F(TableTest, OnlyAWholeClickReducesTheSelection) {
    table.SetRect({0, 0, 200, 150});
    for (const int32_t row : {0, 1}) table.SelectRow(row, true, false);
    Press({250, 180});
    Release(GetCell(1, 1));
    EXPECT_EQ(CountSelected(), 2);
    Tick(20);
    Click(GetCell(1, 1));
    EXPECT_EQ(CountSelected(), 1);
}

TEST_F(TableTest, TheDropMarkerGoesWithItsDrag) {
    // One pixel below the top of row 1, where the marker shows while a drag is over that row. The
    // colour is read before the drag to compare with.
    const TPoint marked = {100, table.GetCellRect(1, 0).top + 1};
    const uint32_t plain = GetPixel(marked);
    table.SetAcceptsDrops(true);
    heard.answer = true;
    Press({280, 190});
    ZA::UIA::DragDescription drag;
    drag.sourceWindow = window.get();
    ZA::UIA::BeginDrag(drag);
    Move(GetCell(1, 0));
    Tick();
    ASSERT_NE(GetPixel(marked), plain);
    Key(kEscape);
    Tick(2);
    EXPECT_EQ(GetPixel(marked), plain);
}

TEST_F(TableTest, IsAttachedAgainWithoutASecondEditor) {
    // Controls that the table adds to the form when it is attached must not be there twice
    // afterwards.
    const size_t count = form.GetControls().size();
    form.Uninitialize();
    form.Initialize();
    EXPECT_EQ(form.GetControls().size(), count);
}
