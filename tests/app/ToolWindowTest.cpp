#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "gp/Settings.h"
#include "model/graph/TSModul.h"
#include "model/instruments/WindowLayouts.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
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

    WindowStateRecord place{.state = WindowStateRecord::kNormal, .left = 11, .top = 22};
    int32_t ticks = 0;
    std::vector<std::string> heard;
};

ListeningToolWindow& AddListeningToolWindow(RunningProgram& program) {
    program.App().AddToolWindow(std::make_unique<ListeningToolWindow>());
    return *program.App().GetToolWindow<ListeningToolWindow>();
}

}  // namespace

TEST(ToolWindowThreads, HearOfTicksAndNewEnsembles) {
    RunningProgram program;
    const ListeningToolWindow& window = AddListeningToolWindow(program);
    ASSERT_TRUE(program.Choose(Command::kNew));
    EXPECT_THAT(window.heard, testing::ElementsAre("clearing", "opened"));
    EXPECT_GT(window.ticks, 0);
    EXPECT_THAT(program.GetMenuItem(Command::kToggleRecorder).text, testing::StartsWith("Hide Recorderbox"));
}

TEST(ToolWindowThreads, KeepTheirPlacesInTheSettingsOrInTheEnsemble) {
    const TestFolder folder;
    RunningProgram program;
    ListeningToolWindow& window = AddListeningToolWindow(program);
    program.App().SaveToolWindowLayout();
    window.place = {};
    program.App().LoadToolWindowLayout();
    EXPECT_EQ(window.place.left, 11);
    ASSERT_TRUE(program.Choose(Command::kResetToolWindowPositions));
    EXPECT_EQ(window.place.left, 700);

    GlobalSettings().WriteBool("RestoreToolsFromEns", true);
    window.place.left = 33;
    program.display.Answer(platform::DialogRequest::kSaveFile, 0, folder.Path("Lead.ens"));
    ASSERT_TRUE(program.Choose(Command::kSaveAs));
    window.place = {};
    ASSERT_TRUE(program.App().OpenDocument(folder.Path("Lead.ens")));
    EXPECT_EQ(window.place.left, 33);
    GlobalSettings().WriteBool("RestoreToolsFromEns", false);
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
