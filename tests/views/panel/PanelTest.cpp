/*
 * Plays a user's mouse and keys against an open panel and compares what the document, the records
 * and the drawn pixels hold afterwards. Modules are built first and then shown by Open(); from
 * there on positions are read from views or records when they are needed, because layout moves
 * them. Many edits are undone, and a picture, a rectangle or an order taken before is the measure
 * for what must come back. The last tests treat whole instruments: their rows, copies and panel
 * sets.
 */
#include "model/graph/StructureEdits.h"
#include "model/instruments/PanelsetStore.h"
#include "model/records/DocumentViews.h"
#include "model/records/InstrData.h"
#include "model/records/ListCtrlData.h"
#include "model/records/PanelStyles.h"
#include "support/TestPanel.h"
#include "views/panel/InstrView.h"

constexpr int32_t kEnter = 0x0D, kDelete = 0x2E;  // as the system numbers them

// An instrument with one control of a type.
static TSModul* AddControl(TestDocument& doc, int32_t type) {
    TSModul* control = doc.Add(type, doc.Add("Instrument"));
    control->mName = "Cutoff";
    doc.ensemble.UpdateModulesFull();
    return control;
}

TEST_F(PanelTest, AKnobTurnsWithTheMouse) {
    TSModul* knob = AddControl(*doc, ModuleType::kKnob);
    Open();
    const TPoint middle = Find(knob);
    // Takes 24 pixels side by side, 8 above the middle: the counter is the x part of the offset
    // and runs from -12 to 11.
    const auto look = [&] {
        std::vector<uint32_t> pixels;
        for (int32_t y = -12; y < 12; ++y) pixels.push_back(GetPixel(middle + TPoint{y, -8}));
        return pixels;
    };
    const std::vector<uint32_t> atRest = look();
    Drag(middle, middle - TPoint{0, 60});  // one pixel is one position
    EXPECT_EQ(knob->GetValuePosition(), 60);
    EXPECT_NE(look(), atRest);
    // From 60 a way of 500 down would lead to -440; the value stops at 0, and the picture must be
    // that of the start.
    Drag(middle, middle + TPoint{0, 500});
    EXPECT_EQ(knob->GetValuePosition(), 0);
    EXPECT_EQ(look(), atRest);
}

TEST_F(PanelTest, ControlsOfAnOpenPanelAreMovedRenamedAndDeleted) {
    TSModul* fader = AddControl(*doc, ModuleType::kFader);
    // In the test above, without this call, a drag turns the control; here it is meant to move it.
    fader->mpInstr->SetProtected(false);
    TSModul* corner = doc->Add(ModuleType::kButton, fader->mpParent);  // keeps the upper left corner
    corner->mpCtrlData->GetViewData(1)->SetPosition({8, 27}, true);
    fader->mpCtrlData->GetViewData(1)->SetPosition({100, 27}, true);
    Open();
    const auto place = [&] { return fader->mpCtrlData->GetViewData(1)->mRect.GetTopLeft(); };
    const TPoint start = place(), middle = Find(fader);
    // An empty history lets the CanUndo check below prove that the whole drag is a single step:
    // one undo must use it up.
    doc->ensemble.mCommandManager->ClearHistory();

    Drag(middle, middle + TPoint{40, 20});
    EXPECT_EQ(place(), (start + TPoint{40, 20}));
    EXPECT_TRUE(fader->mSelected);
    doc->Undo();
    EXPECT_EQ(place(), start);
    EXPECT_FALSE(doc->ensemble.CanUndo());
    doc->Redo();
    EXPECT_EQ(place(), (start + TPoint{40, 20}));

    // The label is hit 5 pixels under the upper edge: with a height of 100 that is 50 - 5 = 45
    // above the middle. Find is asked again because the redo has moved the fader.
    const TPoint label = Find(fader) - TPoint{0, fader->mpCtrlData->GetViewData(1)->mRect.GetHeight() / 2 - 5};
    Do([&](auto& display) { display.DoubleClick(kWindow + label); });
    Do([](auto& display) {
        display.Type("Drive");
        display.Key(kEnter);
    });
    EXPECT_STREQ(fader->mName.c_str(), "Drive");
    doc->Undo();
    EXPECT_STREQ(fader->mName.c_str(), "Cutoff");

    const int32_t count = fader->mpParent->mNumChildren;
    // Kept apart from the fader, which is out of the tree once it is deleted.
    TSModul* parent = fader->mpParent;
    Click(Find(fader));
    Do([](auto& display) { display.Key(::kDelete); });
    EXPECT_EQ(parent->mNumChildren, count - 1);
    doc->Undo();
    EXPECT_EQ(parent->mNumChildren, count);
}

TEST_F(PanelTest, TheOutermostControlFollowsThePointerAndComesBackUnderWhatLiesOverIt) {
    doc->ensemble.SetAutomaticLayout(0);
    TSModul* lower = AddControl(*doc, ModuleType::kButton);
    TSModul *upper = doc->Add(ModuleType::kButton, lower->mpParent), *instrument = lower->mpParent;
    instrument->mpInstr->SetProtected(false);
    // The two buttons overlap, but a grip {6, 14} into the lower one, at {14, 41}, lies left of
    // the upper one's edge at 24 and so hits the lower one alone.
    lower->mpCtrlData->GetViewData(1)->SetPosition({8, 27}, true);
    upper->mpCtrlData->GetViewData(1)->SetPosition({24, 39}, true);
    TSModul* const macro = doc->Add(ModuleType::kMacro, instrument);  // it lies under all buttons
    macro->mpCtrlData->GetViewData(1)->SetPosition({120, 39}, true);
    instrument->mpCtrlData->GetViewData(1)->SetPosition({200, 100}, true);
    Open();
    // A drag or a click leaves its control selected, which would show in the picture, so the
    // selection is dropped before the pixels are taken.
    const auto look = [&] {
        doc->Root()->DeselectTree();
        Tick(2);
        return Look(instrument);
    };
    const std::vector<uint32_t> before = look();
    // The first way leads out beyond the upper left control, the second to {48, 47}, which makes
    // the other button at {24, 39} the outermost. Both give the instrument a reason to move its
    // edge, yet the button must stay under the pointer.
    for (const TPoint way : {TPoint{-80, -40}, TPoint{40, 20}}) {
        const TPoint corner = GetOrigin(GetRecord(lower).mpView), grip = corner + TPoint{6, 14};
        Drag(grip, grip + way);
        EXPECT_EQ(GetOrigin(GetRecord(lower).mpView), corner + way);
        doc->Undo();
        EXPECT_EQ(GetOrigin(GetRecord(lower).mpView), corner);
        EXPECT_TRUE(look() == before) << way.x;
    }
    for (const TSModul* button : {lower, upper}) {
        Click(GetOrigin(GetRecord(button).mpView) + TPoint{6, 14});
        Do([](auto& display) { display.Key(::kDelete); });
        EXPECT_EQ(instrument->mNumChildren, 2);
        doc->Undo();
        EXPECT_TRUE(look() == before) << "after deleting " << button->mId;
    }
}

TEST_F(PanelTest, InstrumentsComeBackBetweenThoseThatLieAroundThem) {
    doc->ensemble.SetAutomaticLayout(0);
    TSModul *first = doc->Add("Instrument"), *inner = doc->Add(ModuleType::kInstrument, first);
    TSModul* const clicked = doc->Add("Instrument");
    doc->Add("Instrument");
    Open();
    GetRecord(clicked).SetPosition({400, 200}, true);
    Click({480, 205});  // now over the last one
    // Lists the instrument views in the order in which the panel keeps them; the clicked one has
    // come to the end, over the others.
    const auto getOrder = [&] {
        std::vector<int32_t> order;
        for (ZA::PVX::Control* control : panel->GetControls())
            if (const auto* view = dynamic_cast<InstrView*>(control)) order.push_back(view->GetModule()->mId);
        return order;
    };
    const std::vector<int32_t> before = getOrder();
    EXPECT_EQ(before.size(), 5u);
    EXPECT_EQ(before.back(), clicked->mId);
    // Deleting first takes inner along, so one undo has to put two views back into their places.
    for (TSModul* instrument : {inner, first, clicked}) {
        doc->Delete(instrument);
        doc->Undo();
        EXPECT_EQ(getOrder(), before) << instrument->mId;
    }
}

TEST_F(PanelTest, AnInstrumentFitsAtOnceAroundWhatAppearsAboveTheOthers) {
    doc->ensemble.SetAutomaticLayout(0);
    const TSModul *macro = AddControl(*doc, ModuleType::kMacro), *instrument = macro->mpParent;
    CtrlViewData& button = GetRecord(doc->Add(ModuleType::kButton, macro->mpParent));
    button.SetVisible(false);
    Open();
    // Brings the corner to {4, 4} wherever it was, from {8, 27} by {-4, -23}. The rectangle is
    // changed directly, so the record learns of the button only when it is made visible.
    button.mRect.Offset(TPoint{4, 4} - button.mRect.GetTopLeft());  // as in a macro, where it was copied
    button.SetVisible(true);
    // Taken once the button has appeared: if the layout run below still changed it, the instrument
    // would have been fitted too late.
    const TRect before = GetRecord(instrument).mpView->GetRect();
    GetDocumentViews().HoldLayout();
    GetDocumentViews().ReleaseLayout();
    EXPECT_EQ(GetRecord(instrument).mpView->GetRect(), before);
}

TEST_F(PanelTest, EveryStyleOfAListChoosesAnEntryAndIsSelected) {
    enum Style { kButtons = 0, kList = 0x20000, kSpin = 0x40000 };
    TSModul* list = AddControl(*doc, ModuleType::kList);
    static_cast<ListCtrlData*>(list->mpCtrlData)->SetEntryCount(3);
    CtrlViewData* record = list->mpCtrlData->GetViewData(1);
    record->SetLabelHidden(true);
    Open();
    // Each row holds a style, x, y and the position expected. A negative x counts from the right
    // edge, so -4 at a width of 60 means 56. With buttons and in the list, entries further down
    // have lower positions: y 4 gives 3, y 40 gives 1.
    for (const auto& [style, x, y, position] : {std::tuple{kButtons, -4, 40, 1},
                                                {kButtons, -4, 4, 3},
                                                {kList, 10, 15, 2},
                                                {kList, 10, 26, 1},
                                                {kSpin, -5, 8, 1},
                                                {kSpin, -20, 8, 2}}) {
        record->SetStyle(style);
        Tick();
        // The start differs from the expected position, so the click has to change something: a
        // spin field goes from 2 to 1 or from 1 to 2, the other styles start at 0.
        list->SetControlPosition(style == kSpin && position == 1 ? 2 : style == kSpin ? 1 : 0, true, false);
        doc->Root()->DeselectTree();
        const TRect rect = record->mRect;
        Click(GetOrigin(record->mpView) + TPoint{x < 0 ? rect.GetWidth() + x : x, y});
        EXPECT_EQ(list->GetValuePosition(), position) << style << " at " << x << ", " << y;
        EXPECT_TRUE(list->mSelected) << style;
        Tick(20);  // no double click
    }
}

TEST_F(PanelTest, BothPressesOfADoubleClickCountWhereAClickChooses) {
    TSModul* list = AddControl(*doc, ModuleType::kList);
    CtrlViewData* record = list->mpCtrlData->GetViewData(1);
    record->SetLabelHidden(true);
    Open();
    // A single button goes from 0 to 1 and back to 0, a spin field from 1 over 2 to 3. If the
    // second press were lost, 1 and 2 would remain.
    for (const auto& [style, entries, x, before, after] :
         {std::tuple{SwitchStyle::kButtons, 1, 4, 0, 0}, {SwitchStyle::kSpin, 5, 20, 1, 3}}) {
        static_cast<ListCtrlData*>(list->mpCtrlData)->SetEntryCount(entries);
        record->SetStyle(style);
        Tick();
        list->SetControlPosition(before, true, false);
        const TPoint point = GetOrigin(record->mpView) + TPoint{record->mRect.GetWidth() - x, 8};
        Do([&](auto& display) { display.DoubleClick(kWindow + point); });
        EXPECT_EQ(list->GetValuePosition(), after) << style;
        Tick(20);
    }
}

TEST_F(PanelTest, InstrumentsStandInRowsThatAreMinimisedTogether) {
    TSModul* instruments[3];
    for (TSModul*& instrument : instruments) {
        instrument = doc->Add("Instrument");
        doc->Add(ModuleType::kFader, instrument);
    }
    TSModul* const field = doc->Add(ModuleType::kXY, instruments[0]);
    const auto data = [&](int32_t i) { return static_cast<InstrData*>(instruments[i]->mpCtrlData); };
    const auto rect = [&](int32_t i) { return data(i)->mRecords[0].mpView->GetRect(); };
    // Instruments 0 and 1 share row 0 in columns 0 and 1; instrument 2 has row 1 to itself.
    data(0)->mColumn = data(0)->mRow = data(1)->mRow = data(2)->mColumn = 0;
    data(1)->mColumn = data(2)->mRow = 1;
    Open();
    EXPECT_EQ(rect(0).top, rect(1).top);
    EXPECT_EQ(rect(1).left, rect(0).right + 4);
    EXPECT_EQ(rect(2).top, rect(0).bottom + 4);
    EXPECT_EQ(rect(2).right, rect(1).right);  // fills its row

    // The set is stored while the row is open. Minimising one instrument minimises its whole row,
    // so the recall has to open both again.
    PanelsetStore& sets = *doc->ensemble.mPanelsetStore;
    const int32_t unfolded = sets.CreatePanelset("Unfolded");
    sets.StorePanelset(unfolded);
    data(0)->SetMinimized(true);
    sets.RecallPanelset(unfolded);
    EXPECT_FALSE(data(0)->IsMinimized());
    EXPECT_FALSE(data(1)->IsMinimized());

    data(0)->SetMinimized(true);
    EXPECT_TRUE(data(1)->IsMinimized());
    EXPECT_FALSE(data(2)->IsMinimized());
    EXPECT_EQ(rect(0).GetHeight(), 23);
    EXPECT_EQ(rect(2).top, rect(0).bottom + 4);

    // By its header the last one goes to the end of the first row.
    const TRect from = rect(2), to = rect(1);
    Drag(from.GetTopLeft() + TPoint{80, 5}, {to.right - 4, to.top + 5});
    EXPECT_EQ(data(2)->mRow, 0);
    EXPECT_EQ(data(2)->mColumn, 2);
    EXPECT_TRUE(data(2)->IsMinimized());

    // A header alone is as wide as its controls need.
    const int32_t before = rect(1).left;
    doc->Delete(field);
    EXPECT_LT(rect(1).left, before);
    doc->Undo();
    EXPECT_EQ(rect(1).left, before);

    // One that comes back joins its row as that is now.
    for (const bool minimised : {false, true}) {
        for (int32_t i = 0; i < 3; ++i) {
            SCOPED_TRACE(std::to_string(i) + (minimised ? " minimised" : " opened"));
            const int32_t other = (i + 1) % 3;
            const auto expectRow = [&] {
                for (const int32_t n : {other, (i + 2) % 3}) EXPECT_EQ(data(n)->IsMinimized(), minimised) << n;
            };
            data(i)->SetMinimized(!minimised);
            doc->Delete(instruments[i]);
            data(other)->SetMinimized(minimised);
            doc->Undo();
            expectRow();
            EXPECT_EQ(data(i)->IsMinimized(), minimised);
            doc->Redo();
            expectRow();
            doc->Undo();
        }
    }

    // So does one that was copied before, and it still becomes narrower with its controls.
    instruments[0]->SelectAlone();
    doc->ensemble.ClearClipboard();
    doc->Root()->CopySelectionToStream(*doc->ensemble.GetClipboardFile());
    // The last round has left the row minimised, and so was the instrument when it was copied. The
    // row is opened before pasting, so the copy has to follow the row and not its own stored
    // state.
    data(0)->SetMinimized(false);
    doc->ensemble.PasteFromClipboard(doc->Root(), true);
    TSModul* const copy = doc->Root()->mppChild[doc->Root()->mNumChildren - 1];
    EXPECT_FALSE(static_cast<InstrData*>(copy->mpCtrlData)->IsMinimized());
    const int32_t beside = rect(1).left;
    doc->Delete(copy->mppChild[copy->mNumChildren - 1]);
    EXPECT_LT(rect(1).left, beside);
}

TEST_F(PanelTest, ACopyStandsBehindItsOriginalWhichStaysWhereItIs) {
    TSModul* instruments[3];
    // Columns run against the order of creation: C in 2, B in 1, A in 0. A row that reads ABC is
    // thus ordered by column and not by child index.
    for (int32_t i : {0, 1, 2}) {
        instruments[i] = doc->Add("Instrument");
        auto& data = static_cast<InstrData&>(*instruments[i]->mpCtrlData);
        data.mColumn = 2 - i;
        data.mRow = 0;
        instruments[i]->mName = std::string(1, "CBA"[i]).c_str();
    }
    Open();
    const auto getRow = [&] {  // copies in small letters
        // The left edge is the key, so the map sorts from left to right, and two instruments on
        // the same edge would cost a letter. Adding 32 turns 'A' into 'a'.
        std::map<int32_t, char> row;
        for (int32_t i = 0; i < doc->Root()->mNumChildren; ++i) {
            const TSModul* module = doc->Root()->mppChild[i];
            if (module->mType != ModuleType::kInstrument) continue;
            const bool isCopy = std::ranges::find(instruments, module) == std::end(instruments);
            row[module->mpCtrlData->GetViewData(1)->mpView->GetRect().left] = module->mName.Text()[0] + 32 * isCopy;
        }
        std::string text;
        for (const auto& [left, name] : row) text += name;
        return text;
    };
    const std::vector<TSModul*> outer = {instruments[0], instruments[2]};
    doc->Root()->DuplicateSelected(&outer);
    EXPECT_EQ(getRow(), "AaBCc");
    doc->Undo();
    EXPECT_EQ(getRow(), "ABC");
    doc->Redo();
    EXPECT_EQ(getRow(), "AaBCc");
    doc->Undo();

    instruments[1]->SelectAlone();
    CopySelectionToClipboard(*doc->Root());
    doc->ensemble.PasteFromClipboard(doc->Root(), true);
    EXPECT_EQ(getRow(), "ABbC");
    doc->Undo();
    // With the original gone, its copy has to take the free place between A and C.
    doc->Delete(instruments[1]);
    doc->ensemble.PasteFromClipboard(doc->Root(), true);
    EXPECT_EQ(getRow(), "AbC") << "It was cut.";
}

TEST_F(PanelTest, APanelSetBringsBackWhatWasShown) {
    TSModul *lead = doc->Add("Instrument"), *bass = doc->Add("Instrument");
    Open();
    const auto view = [](TSModul* instrument) { return instrument->mpCtrlData->GetViewData(1)->mpView; };
    PanelsetStore& sets = *doc->ensemble.mPanelsetStore;
    const int32_t both = sets.CreatePanelset("Both");
    sets.StorePanelset(both);
    const TRect place = view(bass)->GetRect();

    // Solo takes away even the root's view, so EndSolo has to bring the views back and give them
    // their old places.
    sets.SoloInstrument(lead);
    EXPECT_TRUE(view(lead));
    EXPECT_FALSE(view(bass));
    EXPECT_FALSE(view(doc->ensemble.mRoot));
    sets.EndSolo(true);
    EXPECT_TRUE(view(doc->ensemble.mRoot));
    ASSERT_TRUE(view(bass));
    EXPECT_EQ(view(bass)->GetRect(), place);

    static_cast<InstrData*>(bass->mpCtrlData)->SetMinimized(true);
    sets.RecallPanelset(both);
    EXPECT_FALSE(static_cast<InstrData*>(bass->mpCtrlData)->IsMinimized());
    EXPECT_EQ(view(bass)->GetRect(), place);
}
