/*
 * Pins down the positions that layout gives to controls, macros and instruments. The first test
 * feeds chosen text widths through a substitute view object and reads how far a control is
 * shifted. The others place records by hand, run LayoutPanels on the parent and compare the
 * resulting corners or grid cells.
 */
#include <gtest/gtest.h>

#include "model/records/DocumentViews.h"
#include "model/records/ICtrlData.h"
#include "model/records/InstrData.h"
#include "support/sound/TestDocument.h"

// The texts of all controls are as wide as the test says.
struct WideTexts : DocumentViews {
    // Registration is global, so the destructor must clear it or later tests would be left with a
    // dangling pointer.
    WideTexts() { SetDocumentViews(this); }
    ~WideTexts() override { SetDocumentViews(nullptr); }
    TextWidths GetTextWidths(const CtrlView*) override { return widths; }
    TextWidths widths;
};

TEST(OldLayout, ControlsStoodBesideTheirTexts) {
    constexpr int32_t kFader = 0x10000, kHorizontal = 0x40, kNoLabel = 0x80, kNoValue = 0x100, kFramed = 8;
    const struct {
        // The three widths are inputs; inset is the expected horizontal shift, negative to the
        // left: -4 turns x = 100 into 96.
        int32_t type, flags, label, value, control, inset;
    } cases[] = {
        {ModuleType::kFader, 0, 49, 0, 0, -4},
        {ModuleType::kFader, 2 | kNoLabel | kNoValue, 0, 0, 0, 4},
        {ModuleType::kFader, kFader | kHorizontal, 30, 0, 0, 18},
        {ModuleType::kFader, kFader, 40, 0, 20, -4},
        {ModuleType::kFader, kFader | kNoValue, 20, 24, 0, 12},
        {ModuleType::kButton, 2 | kNoValue, 34, 0, 0, 4},
        {ModuleType::kSwitch, kFramed, 32, 0, 0, -8},
        {ModuleType::kSwitch, 0, 10, 56, 0, -8},
        {ModuleType::kLamp, 0, 26, 0, 0, 0},
        {ModuleType::kMeter, kNoValue, 29, 0, 0, -4},
        {ModuleType::kMeter, kNoValue | kNoLabel, 0, 0, 0, 12},
        {ModuleType::kPicture, 0, 0, 0, 0, 4},
    };
    // Declared before the document, so it is registered before any module exists and is destroyed
    // only after the document has gone.
    WideTexts texts;
    TestDocument doc;
    for (const auto& c : cases) {
        // A new module for each case keeps flags from carrying over; the assignment below replaces
        // its default flags entirely.
        TSModul* module = doc.Add(c.type);
        module->mpCtrlData->GetViewData(1)->mFlags = c.flags;
        texts.widths = {c.label, c.value, c.control};
        TPoint position{100, 100};
        module->ControlInset(position, 1);
        EXPECT_EQ(position.x - 100, c.inset) << "type " << c.type << ", flags " << c.flags;
    }
}

// Controls move to the inner corner of their macro, and the macro to where they were.
TEST(OldLayout, FramesCloseRoundTheirControls) {
    TestDocument doc;
    TSModul* macro = doc.Add(ModuleType::kMacro);
    TSModul* lamps[] = {doc.Add(ModuleType::kLamp, macro), doc.Add(ModuleType::kLamp, macro)};
    // The lamps stand (60, 40) apart and must stay so: (8, 16) and (68, 56) below differ by the
    // same amount.
    const TPoint places[] = {{140, 90}, {200, 130}};
    const auto record = [](TSModul* module) { return module->mpCtrlData->GetViewData(1); };
    for (int32_t i = 0; i < 2; ++i) {
        lamps[i]->SetPanelVisible(1, true);
        record(lamps[i])->mFlags |= 0x80;  // without a label: 8 pixels
        record(lamps[i])->mRect = {places[i].x, places[i].y, places[i].x + 20, places[i].y + 20};
    }
    record(macro)->mFlags &= ~0x70000;
    macro->LayoutPanels(false, false);
    EXPECT_EQ(record(lamps[0])->mRect.GetTopLeft(), (TPoint{8, 16}));
    EXPECT_EQ(record(lamps[1])->mRect.GetTopLeft(), (TPoint{68, 56}));
    // Macro corner plus first lamp corner is (148, 90): the lamp's old place, moved right by the 8
    // pixels it has without a label.
    EXPECT_EQ(record(macro)->mRect.GetTopLeft(), (TPoint{140, 74}));
}

TEST(OldLayout, InstrumentsKeepTheirRowsAndColumns) {
    const struct {
        // The second and third places straddle a row boundary: y = 140 falls in row 1, y = 139
        // still in row 0. Columns follow x in the same way, with 20, 300 and 500 giving 0, 1 and
        // 2.
        TPoint place, inGrid;
    } cases[] = {{{300, 100}, {1, 0}}, {{0, 140}, {0, 1}}, {{20, 139}, {0, 0}}, {{500, 60}, {2, 0}}};
    TestDocument doc;
    std::vector<InstrData*> records;
    for (const auto& c : cases) {
        TSModul* const instrument = doc.Add(ModuleType::kInstrument);
        instrument->SetPanelVisible(1, true);
        records.push_back(static_cast<InstrData*>(instrument->mpCtrlData));
        // Only the corner matters here, so the rectangle has no size.
        records.back()->GetViewData(2)->SetRect({c.place.x, c.place.y, 0, 0}, false);
    }
    doc.Root()->LayoutPanels(true, false);
    // Rows are compared relative to the first instrument, which is expected in the top row;
    // columns are compared as they are.
    const int32_t firstRow = records[0]->mRow;  // below the ensemble's own panel
    for (size_t i = 0; i < records.size(); ++i)
        EXPECT_EQ((TPoint{records[i]->mColumn, records[i]->mRow - firstRow}), cases[i].inGrid) << i;
}
