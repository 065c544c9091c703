/*
 * Drives whole programs through menu commands, keys and clicks, and checks where tool windows lie,
 * which of them are in front and how their places survive saving, resetting and opening. Two tests
 * add a ListeningToolWindow, which keeps its place in a plain field and notes what it is told, so
 * they need no real window for it; the others look up the program's windows by title. Stacking
 * order is read from the children of the window that holds the panel, topmost first, and written
 * as a short string of titles.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "gp/Settings.h"
#include "model/graph/TSModul.h"
#include "model/instruments/WindowLayouts.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

namespace {

// Stands in for the recorder.
struct ListeningToolWindow : ToolWindow {
    static constexpr Kind kKind = kRecorder;

    bool IsOpen() const override { return place.state != WindowStateRecord::kHidden; }
    void StoreLayout(WindowLayoutSet& layouts) const override { layouts.mRecorder = place; }
    void ApplyLayout(const WindowLayoutSet& layouts) override { place = layouts.mRecorder; }
    void OnProgramTick() override { ++ticks; }
    void OnEnsembleClearing() override { heard.push_back("clearing"); }
    void OnEnsembleOpened() override { heard.push_back("opened"); }

    // Open from the start, as IsOpen goes by the state; 11 is the mark by which the layout test
    // knows this place again.
    WindowStateRecord place{.state = WindowStateRecord::kNormal, .left = 11, .top = 22};
    int32_t ticks = 0;
    std::vector<std::string> heard;
};

// The application owns the window, so it is looked up again after being moved in, and the
// reference holds no longer than the program.
ListeningToolWindow& AddListeningToolWindow(RunningProgram& program) {
    program.App().AddToolWindow(std::make_unique<ListeningToolWindow>());
    return *program.App().GetToolWindow<ListeningToolWindow>();
}

}  // namespace

TEST(ToolWindowThreads, HearOfTicksAndNewEnsembles) {
    RunningProgram program;
    const ListeningToolWindow& window = AddListeningToolWindow(program);
    ASSERT_TRUE(program.Choose(Command::kNew));
    // The match is exact: one call each, clearing first.
    EXPECT_THAT(window.heard, testing::ElementsAre("clearing", "opened"));
    EXPECT_GT(window.ticks, 0);
    EXPECT_THAT(program.GetMenuItem(Command::kToggleRecorder).text, testing::StartsWith("Hide Recorderbox"));
}

TEST(ToolWindowThreads, KeepTheirPlacesInTheSettingsOrInTheEnsemble) {
    const TestFolder folder;
    RunningProgram program;
    ListeningToolWindow& window = AddListeningToolWindow(program);
    program.App().SaveToolWindowLayout();
    // Wiped, so that the 11 expected below can only come from the saved layout.
    window.place = {};
    program.App().LoadToolWindowLayout();
    EXPECT_EQ(window.place.left, 11);
    ASSERT_TRUE(program.Choose(Command::kResetToolWindowPositions));
    EXPECT_EQ(window.place.left, 700);

    GlobalSettings().WriteBool("RestoreToolsFromEns", true);
    // 33 has been saved nowhere yet, so it can only come back from the ensemble file. The answer
    // to the file dialog is given before the command that asks for it.
    window.place.left = 33;
    program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("Lead.ens"));
    ASSERT_TRUE(program.Choose(Command::kSaveAs));
    window.place = {};
    ASSERT_TRUE(program.App().OpenDocument(folder.Path("Lead.ens")));
    EXPECT_EQ(window.place.left, 33);
    GlobalSettings().WriteBool("RestoreToolsFromEns", false);
}

TEST(ToolWindowThreads, LieSideBySideAtFirst) {
    for (const auto& [width, height] : {std::pair{1280, 800}, {1024, 768}}) {
        RunningProgram program;
        program.display.monitors = {{0, 0, width, height}};
        program.display.ResizeMainWindow(width, height);
        std::vector<TRect> places;
        for (const auto& [command, title] : {std::pair{Command::kToggleMapEditor, "Sample Map Editor"},
                                             {Command::kToggleProperties, "Properties"},
                                             {Command::kToggleSnapshots, "Snapshots"},
                                             {Command::kToggleBrowser, "Browser"}}) {
            ASSERT_TRUE(program.Choose(command));
            const platform::SystemWindow* const window = program.FindWindow(title);
            TRect place = window->GetRect();
            // A child's rectangle is relative to its parent; it is shifted to the screen's
            // coordinates to be compared with the others.
            if (window->GetParent()) place.Offset(window->GetParent()->ClientToScreen({0, 0}));
            EXPECT_TRUE(place.left >= 0 && place.right <= width && place.bottom <= height) << title;
            // On the 1024 pixel screen the second window, Properties, may overlap the first, the
            // map editor: places then holds one entry. From the third on, none may overlap an
            // earlier one.
            for (const TRect& other : places)
                EXPECT_TRUE(!place.Intersects(other) || (width < 1280 && places.size() == 1)) << title;
            places.push_back(place);
        }
    }
}

TEST(ToolWindowThreads, KeepTheirSizeInFrontOfMaximisedDocuments) {
    RunningProgram program;
    const platform::SystemWindow& documents = *program.FindWindow("Panel")->GetParent();
    // Takes two letters of each title, with a mark for maximised: "Sn En! Pa! " is Snapshots in
    // front of two maximised documents, the structure and the panel.
    const auto shown = [&] {  // from the top
        std::string titles;
        for (const platform::SystemWindow* window : documents.GetChildren())
            if (window->IsVisible())
                titles += window->GetTitle().substr(0, 2) +
                          (window->GetState() == platform::WindowState::kMaximized ? "! " : " ");
        return titles;
    };
    const auto pressInMenuBar = [&](int32_t button) {  // from the right
        // Buttons are counted in steps of 20 pixels: button 0 is hit at x = 1270, button 1 at
        // 1250.
        program.Click({1280 - 10 - 20 * button, 10});
    };
    program.FindWindow("Panel")->SetState(platform::WindowState::kMaximized);
    program.Root()->OpenStructureWindow(nullptr);
    program.Choose(Command::kToggleSnapshots);
    program.Choose(Command::kToggleBrowser);
    EXPECT_EQ(shown(), "Br Sn En! Pa! ");
    program.Choose(Command::kToggleBrowser);
    EXPECT_EQ(shown(), "Sn En! Pa! ");
    pressInMenuBar(0);
    EXPECT_EQ(shown(), "Sn Pa! ") << "the buttons there are those of the maximised one";
    // Ctrl+Tab sends the front window to the back, here Snapshots behind the panel.
    program.Key(platform::kTab, platform::kCtrlDown);
    EXPECT_EQ(shown(), "Pa! Sn ");
    program.Choose(Command::kToggleSnapshots);
    program.Root()->OpenStructureWindow(nullptr);
    EXPECT_EQ(shown(), "En! Sn Pa! ");
    // This button restores, and both documents lose the maximised state together.
    pressInMenuBar(1);
    EXPECT_EQ(shown(), "En Sn Pa ");

    // A maximised tool window keeps that to itself: when the structure goes to the back, the panel
    // stays at its normal size.
    program.FindWindow("Snapshots")->SetState(platform::WindowState::kMaximized);
    program.Key(platform::kTab, platform::kCtrlDown);
    EXPECT_EQ(shown(), "Sn! Pa En ");
}

TEST(ToolWindowThreads, OpenBelowTheMenusAndLieAsTheyWereLeft) {
    const TestFolder folder;
    RunningProgram program;
    platform::SystemWindow* const main = program.FindWindow("Kalvoro");
    main->SetNormalRect({120, 90, 1100, 800});
    const auto panel = [&] { return program.FindWindow("Panel"); };
    for (const auto& [command, title] : {std::pair{Command::kToggleProperties, "Properties"},
                                         {Command::kTogglePlayer, "Player"},
                                         {Command::kToggleRecorder, "Recorder"}}) {
        ASSERT_TRUE(program.Choose(command));
        EXPECT_GE(program.FindWindow(title)->GetNormalRect().top, panel()->GetParent()->ClientToScreen({0, 0}).y);
        // The same command again closes the window, so that P stands for the panel alone in the
        // strings below.
        ASSERT_TRUE(program.Choose(command));
    }

    const auto shown = [&] {  // from the top
        std::string titles;
        for (const platform::SystemWindow* window : panel()->GetParent()->GetChildren())
            if (window->IsVisible()) titles += window->GetTitle().substr(0, 1);
        return titles;
    };
    ASSERT_TRUE(program.Choose(Command::kToggleSnapshots));
    ASSERT_TRUE(program.Choose(Command::kToggleBrowser));
    ASSERT_EQ(shown(), "BSP");
    program.App().SaveToolWindowLayout();
    program.App().LoadToolWindowLayout();  // as the next start does
    EXPECT_EQ(shown(), "BSP");
    ASSERT_TRUE(program.Choose(Command::kNew));
    EXPECT_EQ(shown(), "BSP");
    ASSERT_TRUE(program.Choose(Command::kShowPanel));
    ASSERT_TRUE(program.Choose(Command::kNew));
    EXPECT_EQ(shown().front(), 'P');
    // The panel is in front at first. The browser command brings the browser over it, BPS; given
    // again it closes it, PS; Snapshots, covered by the panel, comes up, SP.
    for (const auto& [command, afterwards] : {std::pair{Command::kToggleBrowser, "BPS"},
                                              {Command::kToggleBrowser, "PS"},
                                              {Command::kToggleSnapshots, "SP"}}) {
        ASSERT_TRUE(program.Choose(command));
        EXPECT_EQ(shown(), afterwards) << "the command brings a covered window up, and closes one in sight";
    }

    program.App().ShowBrowser();
    program.Tick();
    program.FindWindow("Browser")->SetState(platform::WindowState::kMaximized);
    ASSERT_EQ(shown().front(), 'B');
    ASSERT_TRUE(program.Choose(Command::kNew));
    EXPECT_EQ(shown().front(), 'P') << "it would hide the panel";

    using enum platform::WindowState;
    // The state is changed after saving, so the one found after opening must come from the file:
    // Large.ens is saved maximised, the panel is made normal, and opening maximises it again.
    for (const auto& [name, saved, later] :
         {std::tuple{"Large.ens", kMaximized, kNormal}, {"Small.ens", kNormal, kMaximized}}) {
        panel()->SetState(saved);
        program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path(name));
        ASSERT_TRUE(program.Choose(Command::kSaveAs));
        panel()->SetState(later);
        ASSERT_TRUE(program.App().OpenDocument(folder.Path(name)));
        EXPECT_EQ(panel()->GetState(), saved) << "whatever the browser does";
    }
}
