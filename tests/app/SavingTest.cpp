/*
 * Drives the whole program through a scripted display to find out which file a save writes to and
 * what ends up in it. The answer to a dialog is registered before the command that raises it, so
 * those two steps can't be swapped. Results are judged on three sides: the windows and dialogs
 * shown, the model behind the document, and the bytes on disk. The last test is a table: fields
 * that can be edited are crossed with ways to save, and then checked for undo, redo and a key held
 * down.
 */
#include <gmock/gmock.h>

#include "app/Folders.h"
#include "app/PanelWindow.h"
#include "app/panelsets/PanelSetsList.h"
#include "app/panelsets/PanelsetForm.h"
#include "app/properties/PropertiesProgram.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "app/toolbars/ToolbarPanelForm.h"
#include "app/toolbars/ToolboxForm.h"
#include "engine/AudioEngine.h"
#include "media/files/TAudioFile.h"
#include "model/graph/TSModul.h"
#include "model/instruments/PanelsetStore.h"
#include "model/records/ListCtrlData.h"
#include "resources/FormIds.h"
#include "support/sound/MediaPatch.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/editors/ListMappingForm.h"
#include "views/editors/MapEditorListControl.h"

using platform::DialogRequest;

namespace {

constexpr int32_t kInfoField = 2, kLabelField = 3, kEntryList = 31;

class SavingThreads : public testing::Test {
protected:
    // Leaves the document named and stored in the program's own test folder, which gives later
    // plain saves a file to go to.
    void SaveAs(const std::string& name) {
        program.display.Answer(DialogRequest::kSaveFile, 0, program.folder.Path(name));
        program.Choose(Command::kSaveAs);
    }

    PropertiesProgram program;
};

}  // namespace

TEST_F(SavingThreads, AFactoryEnsembleIsNeverWrittenOver) {
    const TestFolder library;
    EXPECT_EQ(program.Root()->mInfo.Text(), "") << "What describes the template doesn't describe the user's document.";
    // Saved first so that a real ensemble file exists to be copied into the library.
    SaveAs("Bass.ens");
    std::filesystem::create_directory(library.native + "/Ensembles");
    std::filesystem::copy_file(program.folder.native + "/Bass.ens", library.native + "/Ensembles/Bass.ens");
    // A second path to the same library. Comparing path texts alone would miss that a file opened
    // through the link is a factory one.
    std::filesystem::create_directory_symlink(library.native, library.native + "-link");
    const std::string before = library.Read("Ensembles/Bass.ens");
    SetSystemLibraryFolder(library.Path());
    for (const std::string& way : {library.Path(), platform::FromNative(library.native + "-link/")}) {
        ASSERT_TRUE(program.App().OpenDocument(way + "Ensembles\\Bass.ens"));
        EXPECT_TRUE(program.FindWindow("Bass.ens"));
        // Serves as the edit that gives the save something to write.
        program.Choose(Command::kToggleAutomaticLayout);
        program.display.Answer(DialogRequest::kSaveFile, 0, program.folder.Path("Mine.ens"));
        program.Key('S', platform::kCtrlDown);
        // The suggested name keeps the part of the path below the library, Ensembles\Bass.ens, but
        // moves it into the program's folder.
        EXPECT_EQ(program.display.asked.back().text, program.folder.Path("Ensembles\\Bass.ens"));
        EXPECT_TRUE(program.FindWindow("Mine.ens"));
    }
    // Removes the link itself, not the library it points to.
    std::filesystem::remove(library.native + "-link");
    // Compared after both rounds, so neither the plain path nor the link may have led to a write.
    EXPECT_EQ(library.Read("Ensembles/Bass.ens"), before);

    // The user folder is set through a free function, not on the program, so it is put back at the
    // end of the test.
    const ZA::GP::FileName usersBefore = GetUserLibraryFolder();
    SetUserLibraryFolder(library.Path("Ensembles\\"));  // inside the factory's: what lies there is the user's
    program.App().OpenDocument(library.Path("Ensembles\\Bass.ens"));
    program.Choose(Command::kToggleAutomaticLayout);
    // No answer is registered here: the save has to go straight to the opened file.
    program.Choose(Command::kSave);
    EXPECT_TRUE(program.FindWindow("Bass.ens") && program.Document().IsUnmodified());
    SetUserLibraryFolder(usersBefore);
}

TEST_F(SavingThreads, AnotherDocumentOfNearlyThatNameIsNotWrittenOver) {
    SaveAs("Song.ens");
    const std::string folder = program.folder.native + "/";
    // On disk the file is Song.ens. Opening has to find it despite the capitals, and the save
    // after it has to recognise it as the file that was opened.
    ASSERT_TRUE(program.App().OpenDocument(program.folder.Path("SONG.ens")));
    program.Choose(Command::kToggleAutomaticLayout);
    program.Choose(Command::kSave);
    EXPECT_TRUE(program.Document().IsUnmodified()) << "It has been opened under another spelling.";

    // The name now differs from the opened one in its capitals alone, but nobody opened this file
    // under it. It counts as another document, so the save must ask for a name and leave these
    // bytes as they are.
    std::filesystem::rename(folder + "Song.ens", folder + "song.ens");
    const std::string before = program.folder.Read("song.ens");
    program.Choose(Command::kToggleAutomaticLayout);
    program.display.Answer(DialogRequest::kSaveFile, 0, program.folder.Path("Mine.ens"));
    program.Choose(Command::kSave);
    EXPECT_EQ(program.folder.Read("song.ens"), before);
    EXPECT_TRUE(program.FindWindow("Mine.ens"));
}

TEST_F(SavingThreads, OpeningStartsWhereTheUserWasLast) {
    std::filesystem::create_directory(program.folder.native + "/Songs");
    SaveAs("Songs\\Song.ens");
    // The folder is gone by the time the dialog opens, yet the dialog is still asked to start
    // there.
    std::filesystem::remove_all(program.folder.native + "/Songs");
    program.Choose(Command::kOpen);
    EXPECT_EQ(program.display.asked.back().text, program.folder.Path("Songs\\")) << "or as near as it gets";
}

// Whatever saves, closes or undoes takes what stands in a field as entered.
TEST_F(SavingThreads, WhatIsStillBeingTypedCounts) {
    // One row of the table: open puts the field into editing, read takes the value from the model
    // rather than from the control, and typed is what the value must begin with afterwards.
    struct Field {
        const char* name;
        std::function<void()> open;
        std::function<std::string()> read;
        const char* typed;
    };
    // Shared by reference with the lambdas below. Each round sets it anew, and some of the open
    // functions replace it with a module of their own.
    TSModul* module = nullptr;
    const auto openOnPage = [&](PropertiesSelectForm::ControlId tab, int32_t form, int32_t control) {
        program.Show(module, tab);
        program.DoubleClick(program.Find(program.FindControl(form, control)));
    };
    // Enter closes a name left open by the button before. After Append and Insert, it is the
    // inserted snapshot whose name is still being typed.
    const auto storeSnapshots = [&](std::initializer_list<SnapshotMainForm::ControlId> buttons) {
        program.App().ShowSnapshots();
        for (const SnapshotMainForm::ControlId button : buttons) {
            program.Key(platform::kEnter);
            program.Click(program.FindControl(FormId::kSnapshots, button));
        }
    };
    const auto selectedSnapshot = [&] {
        const TInstr& shown = *program.App().GetToolWindow<SnapshotMainForm>()->GetInstrument();
        return std::string(shown.GetSnapshotName(shown.GetSelectedSnapshot()).Text());
    };
    TAudioFile::Save(program.folder.Path("a.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, 100)));
    // The zones lie on keys 3 and 5. Typing 7 into the first row sorts that zone behind the other
    // in the list, while entries[0] of the map has to remain the edited one.
    const auto openZone = [&] {  // which what is typed makes the second in the list
        if (!program.FindForm(FormId::kMapList)) program.Choose(Command::kToggleMapEditor);
        module = program.Insert(ModuleType::kSamplerLoop);
        for (const int32_t key : {3, 5})
            AddDroppedZone(*module->mpSampleMap, program.folder.Path("a.wav"), {key, key, 0, 127, key});
        program.App().SetMapEditorModule(module);
        program.Tick();
        program.OpenCell(FormId::kMapList, ListMappingForm::kList, 0, MapEditorListControl::kLowKey);
    };
    const auto openPanelSet = [&] {
        program.App().mPanelWindow->ShowPanelsets(true);
        program.Tick(2);
        auto* const sets = program.FindControl<PanelSetsList>(FormId::kPanelSets, PanelsetForm::kSets);
        program.Click(sets->GetRowControl(0, PanelSetsList::kNew));
        program.DoubleClick(program.Find(sets->GetRowControl(0, PanelSetsList::kName)));
    };
    // The typed texts must still be a prefix once a 5 is added: Loud becomes Loud5, and 7 becomes
    // 75. The tempo ends in a point because std::to_string gives 77.000000, and later 77.500000,
    // both of which begin with "77.".
    const Field fields[] = {
        {"snapshot", [&] { storeSnapshots({SnapshotMainForm::kAppend}); }, selectedSnapshot, "Loud"},
        {"snapshot before another",
         [&] {
             storeSnapshots({SnapshotMainForm::kAppend, SnapshotMainForm::kInsert});
         },
         selectedSnapshot, "Loud"},
        {"list entry",
         [&] {
             module = program.Insert(ModuleType::kList);
             dynamic_cast<ListCtrlData&>(*module->mpCtrlData).AppendEntry();
             program.Show(module, PropertiesSelectForm::kFunction);
             program.OpenCell(FormId::kFunctionList, kEntryList, 0, 1);
         },
         [&] { return std::string(module->mpCtrlData->GetEntryName(0).Text()); }, "Loud"},
        {"zone", openZone, [&] { return std::to_string(module->mpSampleMap->entries[0]->lowKey); }, "7"},
        {"panel set", openPanelSet, [&] { return program.Document().mPanelsetStore->CollectPanelsets()[0]->name; },
         "Solo"},
        {"info", [&] { openOnPage(PropertiesSelectForm::kInfo, FormId::kPropertiesInfo, kInfoField); },
         [&] { return std::string(module->mInfo.Text()); }, "Ends"},
        {"label", [&] { openOnPage(PropertiesSelectForm::kFunction, FormId::kPropertiesLabel, kLabelField); },
         [&] { return std::string(module->mName.Text()); }, "Gate 2"},
        {"tempo",
         [&] { program.DoubleClick(program.Find(program.FindControl(FormId::kPanelTools, ToolbarPanelForm::kTempo))); },
         [&] { return std::to_string(program.Document().mAudioEngine->mTempo); }, "77."}};
    for (const Field& field : fields) {
        SCOPED_TRACE(field.name);
        // The first way starts from a document without a name and so goes through the file dialog.
        // The other two save into a file that exists already.
        const std::pair<const char*, std::function<void()>> saves[] = {
            {"keys", [&] { program.Key('S', platform::kCtrlDown); }},
            {"tool bar", [&] { program.Click(program.FindControl(FormId::kToolbar, ToolboxForm::kSave)); }},
            {"closing", [&] {
                 // Closing asks about the changes first. With this answer the file is expected to
                 // be written.
                 program.display.Answer(DialogRequest::kMessage, 2);
                 program.App().ConfirmDiscard();
             }}};
        for (const auto& [way, save] : saves) {
            SCOPED_TRACE(way);
            program.StartAnew();
            module = program.Insert(ModuleType::kMacro);
            const bool asksForName = way == saves[0].first;
            // Has to come before the field is opened, or this save would already enter the text.
            if (!asksForName) SaveAs("x.ens");
            field.open();
            program.TypeOver(field.typed);
            if (asksForName) {
                // A file left by an earlier round could otherwise satisfy the comparison of bytes
                // below.
                std::filesystem::remove(program.folder.native + "/x.ens");
                // Runs when the dialog is up, and types the path into it key by key instead of
                // handing over a finished answer.
                program.display.Then([&] {
                    program.display.Type(program.folder.native + "/x.ens");
                    program.display.Key(platform::kEnter);
                });
            }
            save();
            EXPECT_THAT(field.read(), testing::StartsWith(field.typed));
            EXPECT_TRUE(program.Document().IsUnmodified());
            EXPECT_EQ(program.folder.Read("x.ens"), program.GetBytes());
            if (way != saves[0].first) continue;
            const std::string saved = field.read();  // the edit goes on, and what is typed now can be saved too
            program.Type("5");
            // What is typed after a save stays in the editor. The model changes with the next
            // save, not with the key.
            EXPECT_EQ(field.read(), saved);
            save();
            EXPECT_NE(field.read(), saved);
            EXPECT_THAT(field.read(), testing::StartsWith(field.typed));
            EXPECT_EQ(program.folder.Read("x.ens"), program.GetBytes());
        }
        field.open();
        // Read after opening, since opening may itself add the snapshot or the entry that is
        // edited.
        const std::string before = field.read();
        program.TypeOver("88");
        // Undo first enters 88 as a step and then takes it back. Redo must bring 88 again, which
        // it couldn't if the text had just been dropped.
        program.Key('Z', platform::kCtrlDown);
        EXPECT_EQ(field.read(), before);
        program.Key('Y', platform::kCtrlDown);
        program.Key(platform::kTab);
        EXPECT_THAT(field.read(), testing::StartsWith("88"));

        // The key goes down before the field opens and comes again without having been released.
        // If that second press reached the field, it would hold 2Loud instead of Loud.
        program.display.LetterDown('2');
        field.open();
        program.display.LetterDown('2', true);  // it is still a note
        program.Type(field.typed);
        program.display.KeyUp('2');
        program.Key(platform::kTab);
        EXPECT_THAT(field.read(), testing::StartsWith(field.typed));
    }
}
