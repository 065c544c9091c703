// The preferences and the about box in the running program.

#include <gmock/gmock.h>

#include "app/Folders.h"
#include "app/about/AboutDialog.h"
#include "app/preferences/PrefsManager.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "engine/AudioEngine.h"
#include "gp/Settings.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Files.h"
#include "platform/SettingsFile.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

namespace {

// Escape closes the window, which counts like its own button.
void InPreferences(RunningProgram& program, PrefsManager::ControlId page, const std::function<void()>& steps) {
    // The steps are handed over before the window opens, because they run while Choose is still at
    // work. After Choose has returned, the page and its controls would no longer be there to
    // click.
    program.display.Then([&] {
        program.Click(program.FindControl(FormId::kPreferencesHeader, page));
        steps();
        program.Key(platform::VirtualKey::kEscape);
    });
    ASSERT_TRUE(program.Choose(Command::kShowPreferences));
}

// Sets the value on the control itself instead of typing it. The page with this form has to be
// open, so it is called from within the steps of InPreferences.
void SetPreference(RunningProgram& program, int32_t form, int32_t id, int32_t value) {
    program.FindControl<ZA::PVX::ValueEditControl>(form, id)->SetValue(ZA::PVX::ControlValue::FromInt(value), true);
}

}  // namespace

// Two programs run one after the other. The inner block destroys the first before the second
// starts with kWithLastSettings, so the values checked at the end can have reached it only through
// the stored settings.
TEST(PreferencesThreads, OptionsHoldAtTheNextStart) {
    using Page = PrefOptionsForm;
    constexpr int32_t kOptions = FormId::kPreferencesOptions;
    const auto switches = {Page::kBackups,      Page::kReloadLast,      Page::kRestoreTools, Page::kOnTop,
                           Page::kNoEventLoops, Page::kMuteCompilation, Page::kOldStartStop};
    {
        RunningProgram program;
        program.Choose(Command::kToggleSnapshots);
        program.Click(program.FindControl(FormId::kSnapshots, SnapshotMainForm::kDelete));
        InPreferences(program, PrefsManager::kOptions, [&] {
            // Setting the limit to the value it already has must leave the history alone, so undo
            // is still possible right after it. Only then does 77 go in, which the second program
            // has to find.
            SetPreference(program, kOptions, Page::kUndos, program.Document().GetHistoryLimit());
            EXPECT_TRUE(program.Document().CanUndo());
            SetPreference(program, kOptions, Page::kUndos, 77);
            for (const int32_t id : switches) program.Click(program.FindControl(kOptions, id));
        });
        // The 150 is more than the engine accepts: the second program must report 100.
        InPreferences(program, PrefsManager::kCpuUsage,
                      [&] { SetPreference(program, FormId::kPreferencesCpu, PrefCpuForm::kMaxUsage, 150); });
        const platform::SystemWindow* snapshots = program.FindWindow("Snapshots");
        ASSERT_TRUE(snapshots);
        EXPECT_EQ(program.FindWindow("Snapshots")->GetTopLevel(), snapshots);  // it floats now
    }
    RunningProgram program(RunningProgram::kWithLastSettings);
    EXPECT_EQ(program.Document().GetHistoryLimit(), 77);
    EXPECT_EQ(program.Document().mAudioEngine->mMaxUsage, 100);
    InPreferences(program, PrefsManager::kOptions, [&] {
        // One click has flipped each switch in the first program. Reload last was on and is now
        // off, while the others were off and are now on. The second click flips them all back.
        for (const int32_t id : switches) {
            auto* option = program.FindControl<ZA::PVX::SwitchControl>(kOptions, id);
            EXPECT_EQ(option->GetValue(), id != Page::kReloadLast) << id;
            program.Click(option);
        }
    });
}

TEST(PreferencesThreads, FoldersAreTypedOrChosen) {
    using Page = PrefDirectoriesForm;
    const TestFolder folder;
    // The names cover three cases for the editor field: "editor" is a file, "Mine" a folder, and
    // "missing" is never written.
    folder.Write("Mine/Letter");
    folder.Write("Mine/Instruments/Own.ism");
    folder.Write("Songs/New.ens");
    folder.Write("editor");
    {
        RunningProgram program;
        // Both kinds start with the same last folder, Songs. Choosing a new user folder later must
        // replace it for ensembles but not for imports, and the two checks after Save As tell
        // these apart.
        for (const int32_t kind : {kEnsembleFolder, kImportFolder})
            program.App().RememberLastFolder(folder.Path("Songs\\New.ens"), kind);
        const auto countInstruments = [&] {
            ZA::UIA::HPopupMenu menu;
            menu.CreatePopup();
            program.App().BuildLibraryMenu(DocumentHost::kInstrumentLibrary, menu);
            return menu.GetItemCount();
        };
        const int32_t before = countInstruments();
        InPreferences(program, PrefsManager::kDirectories, [&] {
            const auto type = [&](int32_t id, const std::string& text) {
                auto* field = program.FindControl<ZA::PVX::TextEditControl>(FormId::kPreferencesDirectories, id);
                // Emptying the field first keeps the typed text from being added to the old path.
                // Enter ends the input, and the text returned is what the field shows after
                // accepting or refusing it.
                field->SetText("");
                program.Click(field);
                program.Type(text);
                program.Key(platform::VirtualKey::kEnter);
                return field->GetText();
            };
            type(Page::kUser, folder.native + "/Mine");
            for (const char* name : {"/editor", "/missing", "/Mine"})
                EXPECT_EQ(type(Page::kEditor, folder.native + name), folder.native + "/editor");
            type(Page::kAudio, folder.native + "/Mine");
            // The answer for the folder dialog is laid ready before the click that opens it.
            program.display.Answer(platform::DialogRequest::kFolder, 0, folder.Path());
            program.Click(program.FindControl(FormId::kPreferencesDirectories, Page::kChooseTables));
        });
        EXPECT_GT(countInstruments(), before) << "the menu has those of the new folder";
        program.Choose(Command::kSaveAs);
        EXPECT_THAT(program.display.asked.back().text, testing::StartsWith(folder.Path("Mine\\Ensembles\\")));
        EXPECT_EQ(GetLastFolder(kImportFolder).GetPath(), folder.Path("Songs\\")) << "chosen by itself";
        program.App().RememberLastFolder(folder.Path("Kick.wav"), DocumentHost::kSampleFolder);
    }
    RunningProgram program(RunningProgram::kWithLastSettings);
    EXPECT_EQ(program.App().GetAudioFilesFolder(), folder.Path("Mine\\"));  // wherever samples were opened since
    // Nobody entered this folder: it follows from the user folder Mine, which was typed in the
    // first program.
    EXPECT_EQ(GetUserFolder(kMacroFolder).GetPath(), folder.Path("Mine\\Macros\\"));
    EXPECT_EQ(GetLastFolder(kTableFolder).GetPath(), folder.Path());
    EXPECT_EQ(GetEditorPath().GetPath(), folder.Path("editor"));
    // Clears the path again, which would otherwise still name a file in this test's folder.
    SetEditorPath({});
}

// The smallest and the largest integer stand in for damaged settings. The keyboard number must end
// up as 0 or 17, and the window numbers must not keep the program from starting.
TEST(PreferencesThreads, ImpossibleNumbersInTheSettingsAreLimited) {
    for (const int32_t number : {INT32_MIN, INT32_MAX}) {
        // Each round begins without the file of the round before. The store is then created,
        // filled and destroyed before the program starts, so the program reads the three numbers
        // as settings from an earlier run.
        platform::RemoveFile(platform::UserSettingsPath());
        CreateSettingsStore("Kalvoro");
        for (const char* name : {"QWERTYMidi", "Main Window Top", "Main Window Height"})
            GlobalSettings().WriteInt(name, number);
        DestroySettingsStore();
        RunningProgram program(RunningProgram::kWithLastSettings);
        ASSERT_EQ(program.Document().GetQwertyMidi(), number < 0 ? 0 : 17);
        program.display.KeyDown('Q');
        // With 0 the key makes no sound, and with 17 it can be heard.
        EXPECT_EQ(program.Listen() > 0.001, number > 0);
    }
}

TEST(PreferencesThreads, TheAboutBoxOpensItsLinkAndCloses) {
    constexpr int32_t kLink = 19099;
    RunningProgram program;
    bool isClosed = false;
    program.display.Then([&] {
        program.Click(program.FindControl(FormId::kAboutProgram, kLink));
        program.Click(program.FindControl(FormId::kAboutHeader, AboutDialog::kClose));
        // Set after both clicks, so it proves that the steps ran to their end before Choose
        // returned.
        isClosed = true;
    });
    ASSERT_TRUE(program.Choose(Command::kShowAbout));
    EXPECT_TRUE(isClosed);
    EXPECT_EQ(program.display.opened.size(), 1u);
    EXPECT_FALSE(program.FindWindow("About"));
}
