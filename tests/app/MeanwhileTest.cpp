// Two things at once: while the user drags, holds or types something, something else happens.
#include <gtest/gtest.h>

#include "app/PanelWindow.h"
#include "app/StructureWindow.h"
#include "app/properties/PropertiesProgram.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "model/instruments/TInstr.h"
#include "model/records/BoxLayout.h"
#include "model/records/InstrData.h"
#include "model/records/ModViewData.h"
#include "model/snapshots/InstrSnapBank.h"
#include "resources/FormIds.h"
#include "support/sound/DocumentBytes.h"
#include "uia/Application.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/controls/CtrlView.h"
#include "views/lists/SnapshotsListControl.h"
#include "views/structure/ModView.h"

namespace {

struct MeanwhileThreads : testing::Test, PropertiesProgram {
    static constexpr const char* kTyped = "typed";

    struct Gesture {
        const char* name;
        std::function<TPoint()> prepare;  // answers with the place to press
        TPoint way;                       // none: there something is typed
    };

    MeanwhileThreads() {
        button = Insert(ModuleType::kButton);
        button->SetMode(kGate);
        Hear(button);
        fader = Insert(ModuleType::kFader);
        TInstr& snapshots = *instrument->mpInstr;
        snapshots.CreateNewSnapBank(kGuiContext);
        snapshots.AppendSnapshot(0, "one", kGuiContext);
        SaveAndOpen(file);
    }

    void MarkSaved() {
        Document().SetModifiedOutsideHistory(false, true);
        History().MarkSaved();
    }

    void OpenAgain() {
        MarkSaved();
        App().OpenDocument(file);
        App().ApplyToolLayouts({});
        App().ShowEnsemblePanel();
        App().mPanelWindow->Maximize();
        for (int32_t i = 0; i < Root()->mNumChildren; ++i)
            if (Root()->mppChild[i]->mType == ModuleType::kInstrument) instrument = Root()->mppChild[i];
        button = instrument->FindByType(ModuleType::kButton);
        fader = instrument->FindByType(ModuleType::kFader);
        Tick();
    }

    static TPoint OnScreen(const ZA::PVX::Control& control, TPoint point) {
        control.PointToScreen(point);
        return point;
    }

    std::vector<Gesture> ListGestures() {
        const auto open = [this](bool isLocked) { instrument->mpInstr->SetProtected(isLocked), Tick(); };
        return {
            {"a gate is held",
             [=, this] {
                 open(true);
                 return Find(button) + TPoint{0, 6};
             },
             {0, 2}},
            {"a fader is dragged",
             [=, this] {
                 open(true);
                 return Find(fader);
             },
             {0, -30}},
            {"a control is moved",
             [=, this] {
                 open(false);
                 return Find(fader);
             },
             {40, 40}},
            {"an instrument is moved",
             [this] {
                 const auto& view = *instrument->mpCtrlData->GetViewData(1)->mpView;
                 return OnScreen(view, view.GetRect().GetTopLeft() + TPoint{100, 8});
             },
             {60, 500}},
            {"a box is moved",
             [this] {
                 instrument->OpenStructureWindow(nullptr);
                 App().mStructureWindows.at(0)->Maximize();
                 Tick();
                 const ModView& box = *fader->mpStructView->mpBox;
                 return OnScreen(box, box.GetRect().GetTopLeft() + TPoint{box.GetRect().GetWidth() / 2, 5});
             },
             {40, 40}},
            {"a name is typed on the panel",
             [=, this] {
                 open(false);
                 return Find(fader) - TPoint{0, 62};
             },
             {}},
            {"a snapshot is named",
             [this] {
                 App().ShowSnapshots();
                 Tick();
                 const auto& list = *FindControl<SnapshotsListControl>(FormId::kSnapshots, SnapshotMainForm::kList);
                 return OnScreen(list,
                                 list.GetRect().GetTopLeft() + list.GetCellRect(0, 1).GetTopLeft() + TPoint{8, 4});
             },
             {}},
        };
    }

    static constexpr int32_t kGate = 2;
    const std::string file = folder.Path("Busy.ens");
    TSModul *button = nullptr, *fader = nullptr;
};

}  // namespace

TEST_F(MeanwhileThreads, WhatIsUnderWayEndsWholeWhateverHappens) {
    const auto storeByModule = [this] { Document().mStoreRequests.Add({instrument->mpInstr, 0, 1}); };
    const std::pair<const char*, std::function<void(TPoint)>> events[] = {
        {"nothing", [](TPoint) {}},
        {"the right button is clicked too", [this](TPoint point) { Click(point, platform::kRightPointerButton); }},
        {"another program takes the keyboard", [this](TPoint) { display.LeaveProgram(); }},
        {"Ctrl+D is pressed", [this](TPoint) { Key('D', platform::kCtrlDown); }},
        {"the window is resized",
         [this](TPoint) {
             for (const int32_t width : {900, 1280}) display.ResizeMainWindow(width, width * 5 / 8), Tick(2);
         }},
        {"a module stores a snapshot", [=](TPoint) { storeByModule(); }},
    };
    CancelNextDialog();
    for (const Gesture& gesture : ListGestures()) {
        for (const auto& [event, happen] : events) {
            SCOPED_TRACE(std::string(gesture.name) + ", and " + event);
            OpenAgain();
            const TPoint from = gesture.prepare(), to = from + gesture.way;
            const bool isTyped = gesture.way == TPoint{};
            MarkSaved();
            const std::string before = GetDocumentBytes(Document());
            if (isTyped) {
                DoubleClick(from);
                TypeOver(kTyped);
            } else {
                display.Press(from);
                Tick();
                display.Move(to);
                Tick();
            }
            happen(from + TPoint{3, 3});
            Tick(2);
            if (isTyped)
                Key(platform::kEnter);
            else
                display.Release(to);
            display.Tick(600);

            EXPECT_FALSE(platform::Desktop::Get().GetCapture() || platform::Desktop::Get().GetGrab());
            EXPECT_FALSE(ZA::UIA::GetApplication()->keyboardCapture);
            EXPECT_LT(Listen(), 0.001);
            EXPECT_GE(static_cast<const InstrData&>(*instrument->mpCtrlData).mRow, 0) << "It stands in no row.";
            const std::string after = GetDocumentBytes(Document());
            EXPECT_EQ(after.find(kTyped) != std::string::npos, isTyped);
            EXPECT_TRUE(after == before || !Document().IsUnmodified());
        }
    }
}
