/*
 * Drives the table module's view through simulated mouse, keyboard and menu commands and compares
 * the table's cells, the view's parameters and the heard output with exact numbers. The fixture
 * builds a table of four cells, attaches it to a module and opens the view; gestures then go
 * through DragWith and commands through Run, both of which act on the same live table. Expected
 * values depend on the fixed pixel layout, and many steps build on the mode, selection or cells
 * left by the step before, so their order matters. Dialog tests queue their input before running
 * the form, because it has to be played while the form is up.
 */
#include <cmath>
#include <filesystem>

#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "media/tables/TableStep.h"
#include "model/records/TArrayViewParams.h"
#include "pvx/controls/SwitchControl.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/TestPanel.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/FileKinds.h"
#include "views/tables/TableProcessingForm.h"
#include "views/tables/TableSizeForm.h"

namespace {

using namespace Command;
using Cells = std::vector<float>;
constexpr int32_t kShiftKey = 16, kCtrlKey = 17;  // as the system numbers them

// Four cells of 40 pixels; a pixel upwards is 1.
struct TableView : PanelTest {
    TSModul* module = doc->Add(ModuleType::kAudioTable, doc->Instrument(1));
    // Bound while the fixture is constructed, so module has to stay declared before it.
    TArrayViewParams& params = *module->mpArrayViewParams;

    // The table gets its size and limits before it is attached, and the window opens last, when
    // the control's size is set. At a height of 101 pixels, the values 0 to 100 have one pixel
    // each.
    TableView() {
        auto* table = new TRealArray(&doc->ensemble);
        table->Resize(4, 1);
        table->maxValue = 100;
        table->stepSize = 1;
        table->AttachTo(module);
        GetRecord(module).SetCtrlSize(160, 101);
        GetRecord(module).SetLabelHidden(true);
        doc->Hear(module);
        doc->ensemble.UpdateModulesFull();
        Open();
    }
    // Writing through this reference changes the cells directly, with no undo step. Tests use it
    // to set a known start between gestures.
    Cells& Data() { return module->mpTable->data; }
    // The drawing starts 2 pixels from the left, and value 0 lies at y = 114, so value 100 is at y
    // = 14. A negative value gives a point below the drawing: -10 is y = 124, where the horizontal
    // scroll bar is hit.
    TPoint At(int32_t x, int32_t value) { return GetOrigin(GetRecord(module).mpView) + TPoint{2 + x, 114 - value}; }
    void DragWith(std::vector<int32_t> keys, TPoint from, TPoint to) {
        Tick(20);  // no double click
        Do([&](auto& display) {
            for (int32_t key : keys) display.KeyDown(key);
            display.Drag(kWindow + from, kWindow + to);
            for (int32_t key : keys) display.KeyUp(key);
        });
    }
    // The command is executed even if it is reported as disabled. The result is the state from
    // before execution, so a command that uses up its own precondition still returns true.
    bool Run(int32_t command, const TSModul* other = nullptr) {
        CtrlView* view = GetRecord(other ? other : module).mpView;
        int32_t enabled = 0, unused = 0;
        view->DoCommand(command, KalvoroCmdHandler::kIsEnabled, enabled);
        view->DoCommand(command, KalvoroCmdHandler::kExecute, unused);
        Tick();
        return enabled;
    }
    // Pixel 45 is in cell 1 and pixel 170 is past the right edge at 160, so cells 1 to 3 are
    // selected. The view stays in select mode afterwards.
    void SelectTheLastThree() {
        Run(kTableSelectMode);
        DragWith({}, At(45, 50), At(170, 50));
    }
};

TEST_F(TableView, WhatIsDrawnIsHeardAndCanBeTakenBack) {
    DragWith({}, At(5, 10), At(125, 40));
    EXPECT_EQ(Data(), Cells(4, 0));  // it starts in control mode
    Run(kTableDrawMode);
    const std::vector<uint32_t> empty = Look(module);
    // With Shift the stroke is a straight line from the first cell to the last: 10 to 40 over
    // three steps gives 10, 20, 30, 40. An end at pixel 400 counts as the last cell.
    DragWith({kShiftKey}, At(5, 10), At(400, 40));
    EXPECT_EQ(Data(), (Cells{10, 20, 30, 40}));
    EXPECT_EQ(doc->Heard(), 10);
    EXPECT_TRUE(Look(module) != empty);
    // With Ctrl the height of the press, 70, is kept although the pointer falls to 0. Pixel -5 is
    // one cell left of cell 0 and so reaches cell 3; cell 2 is not touched.
    DragWith({kCtrlKey}, At(45, 70), At(-5, 0));  // round the left edge
    EXPECT_EQ(Data(), (Cells{70, 70, 30, 70}));
    EXPECT_TRUE(Run(kTableUndo));
    EXPECT_EQ(Data(), (Cells{10, 20, 30, 40}));
    Do([&](auto& display) {  // a stroke may follow a tap at once
        display.Click(kWindow + At(5, 10));
        display.Drag(kWindow + At(5, 10), kWindow + At(125, 70));
    });
    // A single straight line would give 10, 30, 50, 70. These values fit a freehand stroke through
    // its halfway point (65, 40): cell 1 gets 40, and cell 2 lies midway between 40 and 70.
    EXPECT_EQ(Data(), (Cells{10, 40, 55, 70}));
}

TEST_F(TableView, ModulesReadAndShowASharedTableInTheirOwnWay) {
    constexpr int32_t kReadX = 0, kShownColumns = 7, kWidth = 1;
    TRealArray& table = *module->mpTable;
    TSModul* const other = doc->Add(ModuleType::kAudioTable, module->mpParent);
    table.AttachTo(other);
    doc->Hear(other, 0, 1);
    // The arguments are source, output, target and input: the first module's width output sets how
    // many columns the other one shows.
    doc->Wire(module, kWidth, other, kShownColumns);
    other->mpArrayViewParams->mRangeX.mRange = 2;
    {
        // The block ends the step's lifetime before the undo below asks for it.
        const TableStep step(table, "Size");
        table.ResizeKeep(8, 1);
    }
    EXPECT_EQ(other->mpArrayViewParams->mRangeX.mRange, 8);
    doc->Undo();
    // The undo restores the range of 2 set by hand, not the table's width of 4.
    EXPECT_EQ(other->mpArrayViewParams->mRangeX.mRange, 2);

    Data() = {1, 2, 3, 4};
    table.unitsX.SetUnitKind(TParamUnitsParams::kFraction);
    other->mpArrayParams->clip = true;
    TSModul* const end = doc->Constant(1, module->mpParent);
    for (TSModul* reader : {module, other}) doc->Wire(end, 0, reader, kReadX);
    // Cells, units and the clip flag were written directly, so the clients are told before the
    // outputs are read. As a fraction, position 1 is one whole table width: it wraps to the first
    // cell, 1, or with clip stays on the last, 4.
    table.NotifyClients();
    EXPECT_EQ(doc->Heard(0), 1) << "round the table";
    EXPECT_EQ(doc->Heard(1), 4);
}

TEST_F(TableView, AColourFieldIsPaintedWithAValuePickedFromIt) {
    module->mpTable->ResizeKeep(4, 2);
    Data()[0] = 7;
    Run(kTableGraph2DColour);
    Run(kTableDrawMode);
    // Height 90 is in the upper row, which is row 0, and the press is on the cell holding 7. The
    // drag ends on a cell holding 0, yet 7 stays picked and nothing is painted. The next stroke,
    // at height 10, fills columns 1 to 3 of row 1.
    DragWith({kCtrlKey}, At(5, 90), At(45, 90));
    DragWith({}, At(45, 10), At(125, 10));
    EXPECT_EQ(Data(), (Cells{7, 0, 0, 0, 0, 7, 7, 7}));
}

TEST_F(TableView, TheSelectionIsChangedByGesturesAndCommands) {
    const Cells start = {1, 2, 4, 8};
    EXPECT_FALSE(Run(kTableMirrorX));
    module->mpTable->fileName = ZA::GP::FileName("C:\\own.ztf");
    SelectTheLastThree();
    // The first entry fixes the tuple type for the braced ones after it. Shift moves the selected
    // cells round within the selection, by one cell for 40 pixels. Ctrl adds the distance upwards:
    // 9 pixels turn 2, 4, 8 into 11, 13, 17, while 8 still count as a click. Both keys scale, 50
    // pixels giving a factor of 1.5.
    for (const auto& [keys, moved, result] : {std::tuple{std::vector{kShiftKey}, TPoint{40, 0}, Cells{1, 8, 2, 4}},
                                              {{kCtrlKey}, {0, -9}, {1, 11, 13, 17}},
                                              {{kCtrlKey}, {0, -8}, start},  // a click that slips
                                              {{kShiftKey, kCtrlKey}, {0, -50}, {1, 3, 6, 12}}}) {
        Data() = start;
        DragWith(keys, At(60, 30), At(60, 30) + moved);
        EXPECT_EQ(Data(), result);
        EXPECT_EQ(params.mMouseMode, TArrayViewParams::kSelect);
        EXPECT_TRUE(module->mSelected) << "or the keys do nothing";
    }
    // Each command is undone before the next, which needs the four cells and the selection back.
    // The cells taken by the cut, 2, 4, 8, are what the paste further down puts into the other
    // table.
    for (const auto& [command, result] : {std::pair{kTableMirrorX, Cells{1, 8, 4, 2}},
                                          {kTableCut, {1, 0, 0, 0}},
                                          {kTableInsertRows, {0, 0, 0, 0, 1, 2, 4, 8}},
                                          {kTableTrimSelection, {2, 4, 8}}}) {
        Data() = start;
        EXPECT_TRUE(Run(command));
        EXPECT_EQ(Data(), result) << command;
        Run(kTableUndo);
        EXPECT_EQ(Data(), start) << command;
    }
    TSModul* other = doc->Add(ModuleType::kEventTable, module->mpParent);
    EXPECT_TRUE(Run(kTablePaste, other));
    EXPECT_EQ(other->mpTable->fileName.GetPath(), "") << "saving it would replace the other's file";
    EXPECT_EQ(other->mpTable->data, (Cells{2, 4, 8}));
}

TEST_F(TableView, AFileIsLoadedIntoTheSelectionAndAFailedLoadKeepsTheUndo) {
    RegisterStandardFileKinds();
    RegisterProgramFileKinds();
    const TestFolder folder;
    folder.Write("numbers.txt", "5 6 7 8 9");
    folder.Write("broken.ztf", "no table");
    const auto load = [&](const char* name) {
        doc->host.chosenFile = ZA::GP::FileName(folder.Path(name));
        doc->host.chosenFile.SetKindFromExtension();
        Run(kTableLoad);
    };
    const MessageBoxes boxes;
    // Without a selection the file replaces the whole table, which grows to five cells. The two
    // loads after it fail and must leave no undo step, or the single undo below would not reach
    // the zeros.
    load("numbers.txt");
    load("cancelled");
    load("broken.ztf");
    EXPECT_EQ(Data(), (Cells{5, 6, 7, 8, 9}));
    EXPECT_EQ(module->mpTable->fileName.GetFileName(), "numbers.txt");
    EXPECT_EQ(doc->Heard(), 5);
    Run(kTableUndo);
    EXPECT_EQ(Data(), Cells(4, 0));
    SelectTheLastThree();
    load("numbers.txt");
    load("cancelled");
    load("broken.ztf");
    // With a selection the table keeps its size: cells 1 to 3 take 5, 6, 7, and the remaining 8
    // and 9 are dropped.
    EXPECT_EQ(Data(), (Cells{0, 5, 6, 7}));
    Run(kTableUndo);
    EXPECT_EQ(Data(), Cells(4, 0));
    UnregisterProgramFileKinds();
    UnregisterFileKinds();
}

TEST_F(TableView, IsSavedOverItsOwnFileOnly) {
    RegisterStandardFileKinds();
    RegisterProgramFileKinds();
    const TestFolder folder;
    const auto save = [&](int32_t command, const char* name) {
        doc->host.chosenFile = ZA::GP::FileName(folder.Path(name));
        doc->host.chosenFile.SetKindFromExtension();
        Run(command);
    };
    save(kTableSaveAs, "Wave.ztf");
    const std::string saved = folder.Read("Wave.ztf");
    std::filesystem::rename(folder.native + "/Wave.ztf", folder.native + "/wave.ztf");  // other tables may have it now
    Data()[0] = 7;
    module->mpTable->changed = true;
    Tick();
    // The table remembers Wave.ztf, but the name on disk now differs in case, so a plain save goes
    // to the newly chosen file instead. Only sizes are compared for that one, since one cell has
    // changed.
    save(kTableSave, "Mine.ztf");
    EXPECT_EQ(folder.Read("wave.ztf"), saved);
    EXPECT_EQ(folder.Read("Mine.ztf").size(), saved.size());
    UnregisterProgramFileKinds();
    UnregisterFileKinds();
}

TEST_F(TableView, BarsAndKeysScrollAndZoom) {
    module->mpTable->ResizeKeep(1000, 3);
    const auto shown = [&] {
        // mPos is the centre of the visible range, so half the range is taken off to get the first
        // column.
        return std::pair(params.mRangeX.mPos - params.mRangeX.mRange / 2, params.mRangeX.mRange);
    };
    DragWith({}, At(158, -10), At(78, -10));  // the end of the thumb
    EXPECT_EQ(shown(), std::pair(0.0f, 500.0f));
    DragWith({}, At(40, -10), At(400, -10));
    EXPECT_EQ(shown(), std::pair(500.0f, 500.0f));
    Do([](auto& display) { display.Key(platform::kLeft); });
    Do([](auto& display) { display.Key(platform::kLeft, platform::kShiftDown); });
    // The range has halved, and its centre has gone from 750 to 625.
    EXPECT_EQ(shown(), std::pair(500.0f, 250.0f));
    Do([](auto& display) { display.Key(platform::kPageUp); });
    EXPECT_EQ(params.mRangeY.mPos, 2);
    Do([](auto& display) { display.Key(platform::kTab); });
    Run(kTableSelectAll);
    // Selecting all takes just the visible cells: 250 columns from 500, and one row from row 2.
    EXPECT_EQ(std::pair(params.mSelX, params.mSelY), std::pair(TableSpan{500, 250}, TableSpan{2, 1}));
    Run(kTableShowAll);
    EXPECT_EQ(shown(), std::pair(0.0f, 1000.0f));
    for (const bool isFitted : {true, false}) {
        doc->ensemble.SetModifiedOutsideHistory(false, true);
        Tick(20);
        Do([&](auto& display) { display.DoubleClick(kWindow + At(80, -10)); });
        EXPECT_EQ(params.mRangeX.mAutoFit != 0, isFitted);
        EXPECT_TRUE(doc->ensemble.mModifiedOutsideHistory);
    }
}

TEST_F(TableView, AnEventChoosesTheRowThatIsShown) {
    constexpr int32_t kYOrigin = 8;
    module->mpTable->ResizeKeep(4, 3);
    doc->Wire(doc->Constant(1, module->mpParent), 0, module, kYOrigin);
    Play();
    Run(kTableDrawMode);
    // The constant 1 makes row 1 the visible one. The one-pixel stroke stays in column 0 and so
    // writes Cell(0, 1).
    DragWith({}, At(5, 10), At(6, 10));
    EXPECT_EQ(module->mpTable->Cell(0, 1), 10);
}

TEST_F(TableView, AnyCellsAxesAndGridsAreDrawnAtOnce) {
    Data() = {NAN, INFINITY, -3e38f, 1};
    params.SetShowPosLine(true);
    // Nothing is compared here; each combination has to be drawn and dragged over without a crash
    // or a hang. Zero gives empty ranges and grid steps, and 3e38 is near the limit of a float, so
    // the distance to a cell of -3e38 overflows.
    for (const float number : {0.0f, 1e-30f, 3e38f, -3e38f}) {
        module->mpTable->maxValue = number;
        params.mRangeX = params.mRangeY = params.mRangeValue = {0, number, 1, number};
        params.mGridX = params.mGridY = params.mGridValue = {.mEnabled = 1, .mBasis = number, .mOrigin = -number};
        for (int32_t type = 0; type < 6; ++type) {
            params.SetGraphType(type);
            params.SetMouseMode(1 + type % 2);
            DragWith({}, At(5, 10), At(600, -300));
        }
    }
}

template <class Form>
void Press(Form& form, std::initializer_list<std::pair<int32_t, float>> fields, int32_t button) {
    // Form is a template parameter, so the template keyword is needed for the member call to
    // parse.
    for (const auto& [id, value] : fields)
        form.template GetControlAs<ZA::PVX::ValueEditControl>(id)->SetValue(ZA::PVX::ControlValue::FromFloat(value),
                                                                            true);
    form.GetControl(button)->Notify(ZA::PVX::kChanged, nullptr);
}

TEST_F(TableView, DialogsProcessAndResizeIt) {
    Data() = {1, 2, 4, 8};
    SelectTheLastThree();
    using Processing = TableProcessingForm;
    Processing processing(*module);
    // Traced over the selected 2, 4, 8: adding 1 gives 3, 5, 9; the factor 2, taken over by the
    // linked start factor, gives 6, 10, 18; rotating by 4 in a width of 3 is a shift of 1 and
    // gives 18, 6, 10. Cell 0 stays 1.
    program->display.Then([&] {
        Press(processing, {{Processing::kAddValue, 1}}, Processing::kAdd);
        Press(processing, {{Processing::kEndFactor, 2}}, Processing::kScale);  // the two are linked
        Press(processing, {{Processing::kRotateX, 4}}, Processing::kRotate);
        Press(processing, {{Processing::kDrawValue, 2.5f}}, Processing::kClose);
    });
    processing.Run();
    EXPECT_EQ(Data(), (Cells{1, 18, 6, 10}));
    EXPECT_EQ(params.m2DDrawValue, 3);

    TableSizeForm size(*module);
    program->display.Then([&] {
        const MessageBoxes boxes;
        // A million columns by a million rows is refused, and the form stays open for the second
        // try.
        Press(size, {{TableSizeForm::kColumns, 1e6}, {TableSizeForm::kRows, 1e6}}, TableSizeForm::kApply);
        EXPECT_EQ(Data().size(), 4u);
        Press(size, {{TableSizeForm::kColumns, 2}, {TableSizeForm::kRows, 2}}, TableSizeForm::kApply);
    });
    size.Run();
    // Resizing keeps cells by column and row instead of refilling: the old columns 2 and 3 are
    // lost, and the new second row is zero.
    EXPECT_EQ(Data(), (Cells{1, 18, 0, 0}));
    Run(kTableUndo);
    EXPECT_EQ(Data(), (Cells{1, 18, 6, 10}));
}

TEST_F(TableView, ADialogIsCancelledWhileAFieldHasTheKeyboard) {
    TableSizeForm size(*module);
    const auto* field = size.GetControl(TableSizeForm::kColumns);
    program->display.Then([&] {
        TPoint point = field->GetRect().GetTopLeft() + TPoint{4, 4};
        field->PointToScreen(point);
        program->display.DoubleClick(point);
        program->display.Type("2");
        program->display.Key(platform::kEnter);
        program->display.Settle();
        // Enter finishes the entry but neither closes the form nor moves the focus, so Escape
        // arrives while the field still has the keyboard. The typed 2 must not reach the table.
        EXPECT_TRUE(field->HasKeyboardFocus());
        program->display.Key(platform::kEscape);
    });
    size.Run();
    EXPECT_FALSE(field->HasKeyboardFocus());
    EXPECT_EQ(Data().size(), 4u);
}

}  // namespace
