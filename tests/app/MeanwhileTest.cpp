// Two things at once: while the user drags, holds or types something, something else happens.
#include <gtest/gtest.h>

#include "app/PanelWindow.h"
#include "app/StructureWindow.h"
#include "app/browser/BrowserForm.h"
#include "app/properties/PropertiesProgram.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "core/bridge/K5XUndoManager.h"
#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "gp/Settings.h"
#include "media/files/TAudioFile.h"
#include "media/tables/TRealArray.h"
#include "model/graph/K5XData.h"
#include "model/graph/StructureEdits.h"
#include "model/instruments/OscLinkCommands.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/BoxLayout.h"
#include "model/records/InstrData.h"
#include "model/records/ModViewData.h"
#include "model/records/TArrayViewParams.h"
#include "model/snapshots/InstrSnapBank.h"
#include "resources/FormIds.h"
#include "sde/Init_SDE.h"
#include "sde/KXStructView.h"
#include "sde/ModuleControl_SDE.h"
#include "support/TestMidi.h"
#include "support/sound/CoreStructures.h"
#include "support/sound/DocumentBytes.h"
#include "support/sound/MediaPatch.h"
#include "support/sound/OscPeer.h"
#include "uia/Application.h"
#include "uia/DragDrop.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/controls/CtrlView.h"
#include "views/editors/ListMappingForm.h"
#include "views/lists/FixColumnListControl.h"
#include "views/lists/SnapshotsListControl.h"
#include "views/structure/ModView.h"

namespace {

using namespace ZA;

// The constructor builds one document that has something for each gesture, and saves it. Each case
// then opens it afresh with OpenAgain, lets a gesture's prepare set the scene and tell where the
// hand goes, and carries the gesture out. Cross lets an event happen in the middle of it;
// ExpectTheSameAfterATap puts a click before it.
struct MeanwhileThreads : testing::Test, TestMidi, PropertiesProgram {
    static constexpr const char* kTyped = "typed";

    struct Way {
        TPoint from, to;  // the same: there something is typed
    };
    struct Gesture {
        const char* name;
        // Called after the document was opened, because it looks up modules and windows that exist
        // only from then on. It may open windows or lock the panel, but must leave no step in the
        // history: Cross undoes everything and expects the state that prepare left.
        std::function<Way()> prepare;
        bool isStep = true;  // of the history
    };

    MeanwhileThreads() {
        button = Insert(ModuleType::kButton);
        button->SetMode(kGate);
        Hear(button);
        fader = Insert(ModuleType::kFader);
        Insert(ModuleType::kSamplerLoop);
        table = Insert(ModuleType::kAudioTable);
        (new TRealArray(&Document()))->AttachTo(table);
        // In this mode a drag on the table changes its values.
        table->mpArrayViewParams->SetMouseMode(TArrayViewParams::kDraw);
        cell = Insert(ModuleType::kAudioCoreCell);
        TestCore::Gesture(*cell->mpK5XData->mpUndoManager, [this] {
            // The sum is the box that FindCoreBox picks out; its pins are also the two ends of the
            // wire that is drawn.
            TestCore::BuildFromText(cell->mpK5XData->mInstrument.GetRootStructure(), "Out (Add (1, 2))  Out (3)");
        });

        // Port 0 lets the system choose a free one, so the test doesn't depend on a fixed port. It
        // has to be set before the start.
        osc.mLocalPort = 0;
        osc.start();
        osc.SetEnabled(true);
        // Both listen to the same address, so one message reaches the button and the fader.
        for (TSModul* module : {button, fader}) History().Execute(new ConnectOscSourceCommand(module, "/control"));
        TInstr& snapshots = *instrument->mpInstr;
        snapshots.SetVoices(2);
        // Together with the two voices this gives the program something to take away when the
        // processor is too slow.
        instrument->SetAutoVoiceReduction(true);
        snapshots.mRecallByMidi = true;
        snapshots.CreateNewSnapBank(kGuiContext);
        snapshots.AppendSnapshot(0, "one", kGuiContext);
        // Set after the snapshot was stored, so that recalling it has a value to change back.
        fader->mpParamX->SetNormalizedValue(0.5f, TSrcVar::kToAll, kGuiContext);

        GlobalSettings().WriteBool("BrowserSnapOnTop", true);
        // Saving the files inserts a macro into the document, which is therefore part of the saved
        // ensemble as well.
        SaveFiles();
        SaveAndOpen(file);
    }

    // What the browser lists.
    void SaveFiles() {
        std::filesystem::create_directories(folder.native + "/Ensembles");
        const auto save = [this](TSModul* module, const char* name) {
            // The program's own paths are written with backslashes, those handed to
            // std::filesystem with slashes.
            GP::FileName file = folder.Path(std::string("Ensembles\\") + name);
            file.SetKindFromExtension();
            module->SaveToFile(file);
        };
        save(instrument, "Busy.ism");
        save(Insert(ModuleType::kMacro), "Busy.mdl");
        TAudioFile::Save(folder.Path("Ensembles\\Busy.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, 4410)));
        const std::string macro = SDE::GetMacroFolders().library.GetFolder() + "Standard\\Noise.kcm";
        std::filesystem::copy(platform::ToNative(macro), folder.native + "/Ensembles/Busy.kcm");
        for (const char* name : {"Busy.ism", "Busy.mdl", "Busy.wav", "Busy.kcm"})
            files[name] = folder.Read(std::string("Ensembles/") + name);
    }

    // Opening replaces the modules, so the pointers from the constructor or the last case are
    // looked up again here. The maximized panel and the empty tool layout give the gestures the
    // same places each time, and the audio must run for sounds and morphs to go on.
    void OpenAgain() {
        MarkSaved();
        App().OpenDocument(file);
        App().ApplyToolLayouts({});
        App().ShowEnsemblePanel();
        App().mPanelWindow->Maximize();
        if (!App().IsAudioRunning()) Choose(Command::kToggleAudio);
        for (int32_t i = 0; i < Root()->mNumChildren; ++i)
            if (Root()->mppChild[i]->mType == ModuleType::kInstrument) instrument = Root()->mppChild[i];
        button = instrument->FindByType(ModuleType::kButton);
        fader = instrument->FindByType(ModuleType::kFader);
        table = instrument->FindByType(ModuleType::kAudioTable);
        cell = instrument->FindByType(ModuleType::kAudioCoreCell);
        Tick();
    }

    // ---- Where the hand goes

    static Way By(TPoint from, TPoint way) { return {from, from + way}; }
    // PointToScreen converts its argument in place; point is a copy, so the caller's stays as it
    // was.
    static TPoint OnScreen(const PVX::Control& control, TPoint point) {
        control.PointToScreen(point);
        return point;
    }
    void Lock(bool isLocked) {
        instrument->mpInstr->SetProtected(isLocked);
        Tick();
    }
    // Takes the first structure window for the one just opened, so a case should open only one.
    void ShowStructure(TSModul* structure) {
        structure->OpenStructureWindow(nullptr);
        App().mStructureWindows.at(0)->Maximize();
        Tick();
    }
    const SDE::ModuleControl_SDE& FindCoreBox() {
        ShowStructure(cell);
        const auto& board = dynamic_cast<KXStructView&>(*App().mStructureWindows[0]->GetView());
        return *board.FindWidget(board.GetStructure().GetModules(SD::kOrdinary).at(0));
    }
    // The target is worked out by the caller before the browser is shown, so showing it mustn't
    // move that place. The name must be in the list, as the search for the row ends only there.
    Way FromBrowser(const std::string& name, TPoint to) {
        App().ShowBrowser();
        auto& page = *FindControl<PVX::SwitchControl>(FormId::kBrowser, BrowserForm::kUserEnsembles);
        // Clicked only if another page is shown, since the page's button is a switch.
        if (!page.GetValue()) Click(&page);
        const auto& list = *FindControl<FixColumnListControl>(FormId::kBrowser, BrowserForm::kList);
        int32_t row = 0;
        while (list.GetCellText(row, 1) != name) ++row;
        return {OnScreen(list, list.GetRect().GetTopLeft() + list.GetCellOrigin(row, 1) + TPoint{10, 5}), to};
    }

    // ---- What is under way

    std::vector<Gesture> ListPanelGestures() {
        return {
            {"a gate is held",
             [this] {
                 // The way of 2 keeps from and to apart: were they equal, Cross would take this
                 // for typing and double-click. Locked, the panel plays the button instead of
                 // moving it.
                 return Lock(true), By(Find(button) + TPoint{0, 6}, {0, 2});
             },
             false},
            {"a fader is dragged",
             [this] {
                 return Lock(true), By(Find(fader), {0, -30});
             },
             false},
            {"a table is drawn in",
             [this] {
                 return Lock(true), By(Find(table), {30, 30});
             }},
            {"a control is moved",
             [this] {
                 // The same module as in the fader's drag, but on an unlocked panel the control
                 // itself is moved, which is a step of the history.
                 return Lock(false), By(Find(fader), {40, 40});
             }},
            {"an instrument is moved",
             [this] {
                 const auto& view = *instrument->mpCtrlData->GetViewData(1)->mpView;
                 return By(OnScreen(view, view.GetRect().GetTopLeft() + TPoint{100, 8}), {60, 500});
             },
             false},
            {"a name is typed on the panel",
             [this] {
                 // An empty way makes from and to equal, which marks the gesture as typing.
                 return Lock(false), By(Find(fader) - TPoint{0, 62}, {});
             }},
            {"a snapshot is named",
             [this] {
                 App().ShowSnapshots();
                 // While it is changed, a click does only that.
                 instrument->mpInstr->RecallSnapshotValues(0, false, kGuiContext);
                 Tick();
                 const auto& list = *FindControl<SnapshotsListControl>(FormId::kSnapshots, SnapshotMainForm::kList);
                 // The cell's rectangle counts from the list's corner, so that corner is added
                 // before the point goes to the screen.
                 const TPoint cell = list.GetCellRect(0, 1).GetTopLeft() + TPoint{8, 4};
                 return By(OnScreen(list, list.GetRect().GetTopLeft() + cell), {});
             }},
        };
    }

    std::vector<Gesture> ListStructureGestures() {
        return {
            {"a box is moved",
             [this] {
                 ShowStructure(instrument);
                 const ModView& box = *fader->mpStructView->mpBox;
                 // Near the upper edge in the middle, where the box can be grabbed without hitting
                 // a port at its sides.
                 const TPoint top = {box.GetRect().GetWidth() / 2, 5};
                 return By(OnScreen(box, box.GetRect().GetTopLeft() + top), {40, 40});
             }},
            {"a box is moved in a core cell",
             [this] {
                 return By(Find(&FindCoreBox()) + TPoint{0, 12}, {40, 20});
             }},
            {"a wire is drawn in a core cell",
             [this] {
                 const SDE::ModuleControl_SDE& box = FindCoreBox();
                 const SDI::Module sum = box.GetModule();
                 // From the sum's output back to its own first input. The 4 pixels shift both ends
                 // from the anchors towards the inside of the box.
                 return Way{OnScreen(box, box.GetAnchor({{}, sum.GetOutputPin(0)}) - TPoint{4, 0}),
                            OnScreen(box, box.GetAnchor({sum.GetInputPin(0), {}}) + TPoint{4, 0})};
             }},
            {"core modules are picked",
             [this] {
                 // Starts below the box, on free ground, so the drag draws a frame instead of
                 // moving the box.
                 return By(Find(&FindCoreBox()) + TPoint{0, 60}, {60, -60});
             }},
        };
    }

    std::vector<Gesture> ListBrowserGestures() {
        constexpr TPoint kFree = {700, 250};  // on the instrument's panel, and in every structure
        return {
            {"an instrument is dragged onto the panel", [=, this] { return FromBrowser("Busy.ism", kFree); }},
            {"a macro is dragged onto the panel", [=, this] { return Lock(false), FromBrowser("Busy.mdl", kFree); }},
            {"a macro is dragged into a structure",
             [=, this] { return ShowStructure(instrument), FromBrowser("Busy.mdl", kFree); }},
            {"a core macro is dragged into a core cell",
             [=, this] { return ShowStructure(cell), FromBrowser("Busy.kcm", kFree); }},
            {"a sound is dragged onto a sampler",
             [this] { return FromBrowser("Busy.wav", Find(instrument->FindByType(ModuleType::kSamplerLoop))); }},
            {"a sound is dragged into a map",
             [this] {
                 App().ShowMapEditor(instrument->FindByType(ModuleType::kSamplerLoop));
                 return FromBrowser("Busy.wav", Find(FindControl(FormId::kMapList, ListMappingForm::kList)));
             }},
        };
    }

    std::string GetBytesNow() {
        const EngineHold hold(Document());  // a morph may be running
        return GetDocumentBytes(Document());
    }
    void Cross(const std::vector<Gesture>& gestures);
    void ExpectTheSameAfterATap(const std::vector<Gesture>& gestures);

    static constexpr int32_t kGate = 2;
    const std::string file = folder.Path("Busy.ens");
    std::map<std::string, std::string> files;  // what the browser lists, by name
    TSModul *button = nullptr, *fader = nullptr, *table = nullptr, *cell = nullptr;
    OscPeer peer;
    // Bound once and used after each opening, so it relies on the document keeping the same
    // manager.
    TOSCPortManager& osc = *Document().mOscManager;
};

// Tries each gesture with each event. However the gesture ends, nothing may stay captured or
// sounding, the modified mark must fit the bytes, and where only the history changes things,
// undoing and redoing everything must lead to exactly the bytes before and after.
void MeanwhileThreads::Cross(const std::vector<Gesture>& gestures) {
    // Listen lets the message take effect before the next is sent. The event sends 0.3 and then 0,
    // which also lets the button go, as the silence expected at the end requires.
    const auto hear = [this](float value) { peer.Send(osc, OscBytes("/control", {value})), Listen(); };
    const struct {
        const char* name;
        std::function<void(TPoint)> happen;
        bool changesValues = false;  // which the history doesn't have
    } events[] = {
        {"nothing", [](TPoint) {}},
        {"the right button is clicked too", [this](TPoint point) { Click(point, platform::kRightPointerButton); }},
        {"another program takes the keyboard", [this](TPoint) { display.LeaveProgram(); }},
        {"Ctrl+D is pressed", [this](TPoint) { Key('D', platform::kCtrlDown); }},
        {"Redo takes it all away", [this](TPoint) { Key('Y', platform::kCtrlDown); }},
        {"the window is closed",
         [this](TPoint) {
             constexpr int32_t kF4 = 115;
             Key(kF4, platform::kCtrlDown);
         }},
        {"the window is resized",
         [this](TPoint) {
             // First 900 by 562, then 1280 by 800; the ticks between let the windows follow each
             // size.
             for (const int32_t width : {900, 1280}) display.ResizeMainWindow(width, width * 5 / 8), Tick(2);
         }},
        {"a module stores a snapshot",
         [this](TPoint) {
             // Only leaves a request, as a module would; it is carried out in the ticks that
             // follow.
             Document().mStoreRequests.Add({instrument->mpInstr, 0, 1});
         },
         true},
        {"MIDI recalls one",
         [this](TPoint) {
             // 0xC0 is a program change on the first MIDI channel, here to program 0. It recalls
             // the snapshot because mRecallByMidi was set.
             Arrive(0, {0xC0, 0}), Listen();
         },
         true},
        {"a morph runs", [this](TPoint) { instrument->mpInstr->MorphToSnapshot(0, false, kGuiContext); }, true},
        {"the control hears OSC", [=](TPoint) { hear(0.3f), hear(0); }, true},
        {"the processor is too slow",
         [this](TPoint) {
             std::atomic<int32_t>& most = Document().mAudioEngine->mMaxUsage;
             // Any load is above -1, so the engine finds itself overloaded for a second of sound.
             // The usual limit has to come back, or the following cases would run overloaded too.
             const int32_t usual = most.exchange(-1);
             Record(44100);
             most = usual;
         },
         true},
        {"the files are damaged",
         [this](TPoint) {
             // The browser has already listed the files and the drag has begun, so the damage
             // shows only when the file is dropped and read.
             for (const auto& [name, bytes] : files) folder.Write("Ensembles/" + name, "?");
         }},
    };
    CancelNextDialog();
    for (const Gesture& gesture : gestures) {
        for (const auto& event : events) {
            SCOPED_TRACE(std::string(gesture.name) + ", and " + event.name);
            // Undoes the damage that an earlier event may have done.
            for (const auto& [name, bytes] : files) folder.Write("Ensembles/" + name, bytes);
            OpenAgain();
            // Deleting the instrument and undoing it leaves one step to redo, which the Redo event
            // needs: it removes the instrument while the gesture is under way. The pointers from
            // OpenAgain are used afterwards, so undo has to bring back the same modules.
            Root()->DeselectTree();
            instrument->Select();
            DeleteSelection(*Root());
            Choose(Command::kUndo);
            const auto [from, to] = gesture.prepare();
            const bool isTyped = from == to;
            // After prepare, so that the mark and the bytes tell only what the gesture and the
            // event did.
            MarkSaved();
            const std::string before = GetBytesNow();
            if (isTyped) {
                DoubleClick(from);
                TypeOver(kTyped);
            } else {
                display.Press(from);
                // By way of the middle, with a tick before each move, so the drag is seen under
                // way and not as one jump: a fader's way of -30 goes to -15 and then to -30.
                for (const TPoint& point : {TPoint{(from.x + to.x) / 2, (from.y + to.y) / 2}, to}) {
                    Tick();
                    display.Move(point);
                }
                Tick();
            }
            // Slightly beside the start, so a click there still falls on what was grabbed.
            event.happen(from + TPoint{3, 3});
            Tick(2);
            // Enter or the release comes even if the event has already ended the gesture, just as
            // a real hand would still let go.
            if (isTyped)
                Key(platform::kEnter);
            else
                display.Release(to);
            // Gives releases, morphs and late redrawing time to finish before anything is
            // compared.
            display.Tick(600);

            EXPECT_FALSE(platform::Desktop::Get().GetCapture() || platform::Desktop::Get().GetGrab());
            EXPECT_FALSE(UIA::GetApplication()->keyboardCapture || UIA::IsDragActive());
            EXPECT_LT(Listen(), 0.001);
            for (int32_t i = 0; i < Root()->mNumChildren; ++i) {
                // Children whose data isn't an InstrData give null here and are passed over.
                const auto* const place = dynamic_cast<InstrData*>(Root()->mppChild[i]->mpCtrlData);
                EXPECT_TRUE(!place || place->mRow >= 0) << "It stands in no row.";
            }
            const std::string after = GetBytesNow();
            // What was typed must have been kept whatever happened, and mustn't turn up in the
            // other gestures.
            EXPECT_EQ(after.find(kTyped) != std::string::npos, isTyped);
            // A changed document must be marked as such; the mark without a change is allowed.
            EXPECT_TRUE(after == before || !Document().IsUnmodified());
            // Values that change outside the history can't be undone, so the bytes before wouldn't
            // come back.
            if (!gesture.isStep || event.changesValues) continue;
            int32_t steps = 0;
            // The history began empty with the opening, so undoing all of it leads back to the
            // start. The count lets Redo go exactly as far, which leaves the event's own steps
            // included.
            for (; History().CanUndo(); ++steps) Choose(Command::kUndo);
            EXPECT_TRUE(GetBytesNow() == before);
            while (steps-- > 0) Choose(Command::kRedo);
            EXPECT_TRUE(GetBytesNow() == after);
        }
    }
}

// Carries out each drag twice on a freshly opened document, the second time right after a click on
// the same spot, and compares the saved bytes. No tick lies between click and drag, so the drag's
// press could be mistaken for the second half of a double click.
void MeanwhileThreads::ExpectTheSameAfterATap(const std::vector<Gesture>& gestures) {
    for (const Gesture& gesture : gestures) {
        std::string after[2];
        for (const bool taps : {false, true}) {
            OpenAgain();
            const auto [from, to] = gesture.prepare();
            // Typing has no drag; both texts stay empty and count as equal.
            if (from == to) break;
            if (taps) display.Click(from);
            Drag(from, to);
            after[taps] = GetBytesNow();
        }
        EXPECT_TRUE(after[0] == after[1]) << gesture.name;
    }
}

}  // namespace

// The drags from the browser are left out here; they are only crossed with the events.
TEST_F(MeanwhileThreads, ADragMayFollowATapAtOnce) {
    ExpectTheSameAfterATap(ListPanelGestures());
    ExpectTheSameAfterATap(ListStructureGestures());
}
// GoogleTest builds a new fixture for each of these tests, so the three lists don't share a
// program.
TEST_F(MeanwhileThreads, WhatIsUnderWayOnAPanelEndsWholeWhateverHappens) { Cross(ListPanelGestures()); }
TEST_F(MeanwhileThreads, WhatIsUnderWayInAStructureEndsWholeWhateverHappens) { Cross(ListStructureGestures()); }
TEST_F(MeanwhileThreads, WhatComesFromTheBrowserArrivesWholeWhateverHappens) { Cross(ListBrowserGestures()); }
