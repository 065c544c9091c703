/*
 * Runs the whole program on a screen held in memory and checks what somebody at the window would
 * notice: menu texts, the panel window, questions before work is lost, dropped files, and where
 * windows stand. Before each test the fixture removes the user settings, installs a display and
 * initialises a new MainModule. Input goes in through the display or straight to the controller,
 * and Tick gives the program time to act before the results are read. Answers to dialogs and
 * message boxes have to be ready before the action that asks for them. Calling End and then Start
 * without removing the settings is a restart.
 */
#include <gtest/gtest.h>

#include "app/KalvoroApp.h"
#include "app/MainModule.h"
#include "app/PanelWindow.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TRecordBuffer.h"
#include "model/graph/TSModul.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "platform/SettingsFile.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "uia/Keys.h"
#include "uia/display/memory/MemoryDisplay.h"
#include "views/Command.h"

using namespace ZA::UIA;

namespace {

// The whole program on a screen in memory.
class Program : public testing::Test {
protected:
    // Without the settings file every test begins like a first start. Start alone leaves the file
    // in place, which is what a restart needs.
    void SetUp() override {
        platform::RemoveFile(platform::UserSettingsPath());
        Start();
    }
    void TearDown() override {
        // The module goes first, since its windows live on the display that is removed next.
        End();
        platform::MemoryDisplay::Remove();
    }
    void Start(const std::vector<TRect>& monitors = {{0, 0, 1280, 800}}) {
        TRect screen;
        // The screen is the rectangle around all monitors. {0, 0, 1366, 768} with {1366, 400,
        // 2646, 1424} gives 2646 by 1424, including corners that no monitor shows. The monitors
        // are set before Initialize, which places the windows by them.
        for (const TRect& monitor : monitors) screen.Unite(monitor);
        mDisplay = &platform::MemoryDisplay::Install(screen.right, screen.bottom);
        mDisplay->monitors = monitors;
        mModule = std::make_unique<MainModule>();
        ASSERT_TRUE(mModule->Initialize());
        Tick();
    }
    void End() {
        // Does nothing when no module is left, so TearDown may call it whatever a test has ended
        // itself.
        if (mModule) mModule->Terminate();
        mModule.reset();
    }
    void Tick(int32_t count = 3) {
        while (count-- > 0) mDisplay->Tick();
        mDisplay->Settle();
    }
    // As the message loop does until the user has closed the window, or decided not to.
    bool Close() {
        mDisplay->CloseMainWindow();
        mDisplay->Settle();
        // Only the window is gone after a successful close. The module stays until End, so App can
        // still be asked here.
        return !App().GetMainWindow() || !App().GetMainWindow()->HasWindow();
    }
    TKalvoro& App() { return *static_cast<KalvoroApp*>(GetApplication())->GetController(); }
    // Looked up anew at each call, because NewEnsemble and opening a file may put another document
    // in its place.
    TEnsemble& Document() { return *App().GetEnsemble(); }
    void AddSawtooth() { App().InsertModule(Command::Insert(170), Document().mRoot, TKalvoro::kInStructure); }
    // True only if the controller knows the command and also sets a result other than zero. False
    // therefore doesn't tell an unknown command from a disabled one; tests that care call
    // DoCommand themselves.
    bool Is(int32_t phase, int32_t command) {
        int32_t result = 0;
        return App().DoCommand(command, phase, result) && result;
    }
    // What an item says, once its menu is open.
    std::string Label(int32_t command) {
        HMenu menu = GetApplication()->GetMainMenu().FindSubmenuOf(command);
        // The texts are brought up to date by this event, as when a user opens the menu. Read
        // before it, an item could still show its earlier text.
        HMenu::SendUpdateEvents(menu, App().GetMainWindow());
        std::string text;
        menu.GetItemText(command, text);
        return text;
    }

    platform::MemoryDisplay* mDisplay = nullptr;
    std::unique_ptr<MainModule> mModule;
};

}  // namespace

TEST_F(Program, ShowsToolBarAndPanelAtTheFirstStart) {
    EXPECT_TRUE(App().IsToolboxVisible());
    EXPECT_TRUE(App().mPanelWindow->IsVisible());
    EXPECT_EQ(App().mPanelWindow->GetView()->GetModule(), Document().mRoot);
    EXPECT_TRUE(Document().IsUnmodified());
    TRect first, second;
    App().mPanelWindow->GetRect(first, false);
    App().NewEnsemble();
    App().mPanelWindow->GetRect(second, false);
    // Only the corner is compared, as the size may differ with the panel of the new ensemble.
    EXPECT_EQ(second.GetTopLeft(), first.GetTopLeft());
    EXPECT_EQ(Document().mAudioEngine->mControlRate, 400);
}

// A window with the whole panel grows with it; one that somebody made smaller stays.
TEST_F(Program, PanelWindowFollowsItsPanel) {
    PanelWindow& window = *App().mPanelWindow;
    // Adds an instrument to the panel and answers by how much the window has grown in height; 0
    // means that it kept its size.
    const auto addInstrument = [&] {
        Size before, after;
        window.GetSize(before, true);
        App().InsertModule(Command::Insert(ModuleType::kInstrument), Document().mRoot, TKalvoro::kOnPanel);
        Tick(6);
        window.GetSize(after, true);
        return after.height - before.height;
    };
    EXPECT_GT(addInstrument(), 0);

    Size low;
    window.GetSize(low, true);
    window.SetPosition({8, 5000}, false);
    window.FitSize(low);  // at the lower edge, where it can only grow upwards
    Tick();
    // The whole rectangle is kept, not just the size: a window that grows upwards moves its top
    // edge, and undo has to bring back both.
    TRect before, after;
    window.GetRect(before, false);
    EXPECT_GT(addInstrument(), 0);
    mDisplay->Key('Z', platform::kCtrlDown);
    Tick(6);
    window.GetRect(after, false);
    EXPECT_EQ(after, before);

    // Too small for the whole panel now, so the next instrument must not change its height.
    window.SetSize({300, 200}, true);
    EXPECT_EQ(addInstrument(), 0);
    mDisplay->Key(kKeyEnter, platform::kCtrlDown);  // shows all of it again
    Tick();
    Size size;
    window.GetSize(size, true);
    EXPECT_GT(size.width, 900);
}

// Its title bar has gone into the menu bar then.
TEST_F(Program, PanelWindowHasItsMenuWhenMaximised) {
    PanelWindow& window = *App().mPanelWindow;
    window.Maximize();
    Tick();
    const int32_t before = window.GetView()->GetSize().height;
    mDisplay->Click({800, 14}, platform::kRightPointerButton);
    // The key is queued before Tick runs, so it reaches the menu that the right click opens. The
    // tool bar was visible, so the item hides it and the view gains its height.
    mDisplay->Then([&] { mDisplay->Key('T'); });  // Show Toolbar
    Tick();
    EXPECT_GT(window.GetView()->GetSize().height, before);
}

TEST_F(Program, MenusSayWhatTheyWouldDo) {
    EXPECT_EQ(Label(Command::kUndo), "&Undo\tCtrl+Z");
    EXPECT_FALSE(Is(TKalvoro::kIsEnabled, Command::kUndo));
    AddSawtooth();
    EXPECT_EQ(Label(Command::kUndo), "&Undo Insert Module\tCtrl+Z");
    mDisplay->Key('Z', platform::kCtrlDown);
    Tick();
    EXPECT_EQ(Label(Command::kRedo), "&Redo Insert Module\tCtrl+Y");

    // The same command says what it would do next, so its text changes from Hide to Show once the
    // toolbox is gone.
    EXPECT_EQ(Label(Command::kToggleToolbox), "Hide Toolbox\tCtrl+F1");
    App().ToggleToolbar();
    EXPECT_EQ(Label(Command::kToggleToolbox), "Show Toolbox\tCtrl+F1");
    App().ToggleProtection();
    EXPECT_EQ(Label(Command::kToggleProtection), "Set Unprotected");
    EXPECT_TRUE(Is(TKalvoro::kIsChecked, Command::kToggleProtection));
}

TEST_F(Program, AnswersForItsCommandsOnly) {
    // The 7 shows that DoCommand writes the result even when it declines a command: it has to be 0
    // afterwards. The return value says whether the command is known, the result whether it is
    // enabled.
    int32_t result = 7;
    EXPECT_FALSE(App().DoCommand(Command::kSaveOwnerAs, TKalvoro::kIsEnabled, result));  // the active window's
    EXPECT_EQ(result, 0);
    EXPECT_TRUE(App().DoCommand(Command::kRedo, TKalvoro::kIsEnabled, result));  // known, but grey
    EXPECT_EQ(result, 0);
    EXPECT_TRUE(Is(TKalvoro::kIsChecked, Command::kFirstControlRate + 4));
    App().DoCommand(Command::kFirstControlRate + 2, TKalvoro::kExecute, result);
    EXPECT_TRUE(Is(TKalvoro::kIsChecked, Command::kFirstControlRate + 2));
}

TEST_F(Program, PanelSetsFillTheirMenuOneByOne) {
    // Counts the enabled commands from the first one up to the first that is disabled, at most 8.
    // After three sets are stored, storing offers 4, the three filled places and the next free
    // one, while recalling offers 3.
    const auto count = [&](int32_t first) {
        int32_t enabled = 0;
        while (enabled < 8 && Is(TKalvoro::kIsEnabled, first + enabled)) ++enabled;
        return enabled;
    };
    EXPECT_EQ(count(Command::kFirstStorePanelset), 1);
    EXPECT_EQ(count(Command::kFirstRecallPanelset), 0);
    int32_t unused;
    for (int32_t i = 0; i < 3; ++i) App().DoCommand(Command::kFirstStorePanelset + i, TKalvoro::kExecute, unused);
    EXPECT_EQ(count(Command::kFirstStorePanelset), 4);
    EXPECT_EQ(count(Command::kFirstRecallPanelset), 3);
    EXPECT_EQ(Document().mPanelsetStore->GetPanelset(2)->name, "Panelset-3");
}

TEST_F(Program, TakesTheSampleRateOfTheToolBar) {
    // The index of a rate that differs from the current one: 1 if the document uses the first
    // rate, otherwise 0. The menu answer is one higher than the index.
    const size_t other = App().mSampleRates[0] == Document().mSampleRate;
    mDisplay->Answer(platform::DialogRequest::kMenu, static_cast<int32_t>(other) + 1);
    mDisplay->Click({338, 39});
    Tick();
    EXPECT_EQ(Document().mSampleRate, App().mSampleRates[other]);
}

TEST_F(Program, KeysPlayAndLetGoWhenAnotherProgramTakesOver) {
    Document().SetQwertyMidi(1);
    mDisplay->KeyDown('Z');
    Tick();
    EXPECT_GE(Document().mQwertyNotes[int{'Z'}], 0);
    // The key is never released, so the note can only end because the program is left. An entry of
    // -1 means that the key holds no note.
    mDisplay->LeaveProgram();
    Tick();
    EXPECT_EQ(Document().mQwertyNotes[int{'Z'}], -1);
}

TEST_F(Program, AsksBeforeWorkIsLost) {
    AddSawtooth();
    // The answers are used up in this order, one for each question. The first keeps the window
    // open, and the second lets it close without saving.
    MessageBoxes boxes({1, 3});  // Cancel, No
    EXPECT_FALSE(Close());
    EXPECT_EQ(boxes.LastText(), "Save changes to Untitled Ensemble?");
    EXPECT_TRUE(Close());
    EXPECT_EQ(boxes.shown.size(), 2u);
}

TEST_F(Program, AsksForEveryRecordingThatHasNoFile) {
    const TestFolder folder;
    App().InsertModule(Command::Insert(ModuleType::kMacro), Document().mRoot, TKalvoro::kInStructure);
    TSModul* const macro = Document().mRoot->FindByType(ModuleType::kMacro);
    macro->SetName("Loop 2");
    App().InsertModule(Command::Insert(ModuleType::kMonoTape), macro, TKalvoro::kInStructure);
    App().mDocumentName.SetPath(folder.Path("Looper.ens"));
    // Saved while the tape is still empty, so the document has no changes of its own and the first
    // question is about the recording.
    ASSERT_TRUE(App().SaveEnsemble());
    TRecordBuffer& tape = *Document().mRoot->FindByType(ModuleType::kMonoTape)->mpRecBuffer;
    tape.recordedLength = 100;
    tape.isUnsaved = true;
    // NewEnsemble gets the Cancel. The first Close gets a Yes, but no file name is ready, so it
    // fails and the recording stays unsaved. The second Close gets a Yes with a name, and then No
    // for the ensemble, which has changed by storing that name.
    MessageBoxes boxes({1, 2, 2, 3});  // Cancel, Yes, Yes, No
    EXPECT_EQ(App().NewEnsemble(), 0);
    EXPECT_EQ(boxes.LastText(), "Save the recording in Tapedeck 1-Ch of Loop 2?");
    EXPECT_FALSE(Close()) << "The user has cancelled the choice of a name.";
    EXPECT_TRUE(tape.isUnsaved);
    mDisplay->Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("take.wav"));
    EXPECT_TRUE(Close());
    EXPECT_EQ(boxes.LastText(), "Save changes to Looper?") << "where the recording lies";
    EXPECT_EQ(TAudioFile::OpenForRead(folder.Path("take.wav"))->frameCount, 100);
}

TEST_F(Program, OpensEnsemblesThatAreDropped) {
    const TestFolder folder;
    App().mDocumentName.SetPath(folder.Path("Lead.ens"));
    ASSERT_TRUE(App().SaveEnsemble());
    folder.Write("Kick.wav");
    const std::vector<std::string> files = {folder.native + "/Kick.wav", folder.native + "/Lead.ens"};
    for (const TPoint place : {TPoint{400, 400}, TPoint{1270, 780}, TPoint{600, 40}}) {  // panel, ground, tool bar
        // A new ensemble resets the title, so "Lead" from the place before can't pass for success.
        // The sound file alone must leave the ensemble as it is; together with an ensemble file,
        // that one is opened.
        App().NewEnsemble();
        mDisplay->DropFiles(place, {files[0]});
        Tick();
        EXPECT_EQ(App().GetDocumentTitle(), "Untitled Ensemble");
        mDisplay->DropFiles(place, files);
        Tick();
        EXPECT_EQ(App().GetDocumentTitle(), "Lead") << place.x;
    }
}

TEST_F(Program, ComesBackAsItWasLeft) {
    const TestFolder folder;
    AddSawtooth();
    App().mPanelWindow->SetRect({50, 60, 650, 460}, false);
    App().mDocumentName.SetPath(folder.Path("Lead.ens"));
    // Saving gives the next start a file to reopen and leaves nothing to ask about when the window
    // closes.
    ASSERT_TRUE(App().SaveEnsemble());
    App().ToggleToolbar();
    ASSERT_TRUE(Close());
    End();
    Start();
    EXPECT_EQ(App().GetDocumentTitle(), "Lead");
    EXPECT_FALSE(App().IsToolboxVisible());
    TRect place;
    App().mPanelWindow->GetRect(place, false);
    EXPECT_EQ(place, (TRect{50, 60, 650, 460}));
    App().OpenRecentFile(0);
    EXPECT_TRUE(App().mPanelWindow->IsVisible());
}

TEST_F(Program, StandsOnTheMonitorsThatAreThere) {
    const auto moveTo = [&](const TRect& place) {
        // A maximised window is restored first, so that the new rectangle becomes its normal
        // place.
        App().GetMainWindow()->Restore();
        Tick();
        App().GetMainWindow()->SetRect(place, false);
    };
    // Closes the program, starts it on the given monitors and answers where the main window stands
    // then.
    const auto restart = [&](auto... monitors) {
        EXPECT_TRUE(Close());
        End();
        Start({monitors...});
        TRect place;
        App().GetMainWindow()->GetRect(place, false);
        return place;
    };
    const TRect large = {0, 0, 2560, 1440}, small = {0, 0, 1366, 768}, slightlyOff = {400, 100, 1600, 700};
    for (const TRect& place : {TRect{630, 270, 1930, 1170}, TRect{0, 32, 2560, 1440}}) {
        restart(large);
        moveTo(place);
        EXPECT_EQ(restart(large), place);
        // The normal place must survive a session that ends maximised: after the restart, Restore
        // has to bring back the same rectangle.
        App().GetMainWindow()->Maximize();
        restart(large);
        App().GetMainWindow()->Restore();
        Tick();
        EXPECT_EQ(restart(large), place);
        // The union equals the small monitor only if the window lies completely inside it. A place
        // that came from the larger monitor has to be fitted in.
        EXPECT_EQ(small.United(restart(small)), small);
    }
    // It sticks out by 234 on the right, 1600 against 1366, but was put there on this same
    // monitor, so it is kept.
    moveTo(slightlyOff);
    EXPECT_EQ(restart(small), slightlyOff) << "that is how the user wants it";

    const TRect lower = {1366, 400, 2646, 1424};
    const TRect across[] = {{200, 60, 2500, 700}, {900, 500, 1900, 760}, {1300, 420, 2300, 1100}, {-80, 60, 1400, 700}};
    for (const TRect& place : across) {
        restart(small, lower);
        moveTo(place);
        EXPECT_EQ(restart(small, lower), place);
        // With the lower monitor gone, a window may keep its place or be moved completely into the
        // small one; nothing in between is accepted.
        const TRect alone = restart(small);
        EXPECT_TRUE(alone == place || small.United(alone) == small) << place.left;
    }
    restart(small, lower);
    // Only 26 of its 1000 columns begin on the small monitor, and the rest of its top edge lies 50
    // above the lower one. It moves right by 26 and down by 50 and keeps its size of 1000 by 800.
    moveTo({1340, 350, 2340, 1150});  // nobody would see its title bar
    EXPECT_EQ(restart(small, lower), (TRect{1366, 400, 2366, 1200}));
}
