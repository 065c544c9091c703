/*
 * Tests the document controller through its own calls, without windows: saving and opening, the
 * questions before work is lost, what a start brings back, the template, and the list of recent
 * files. Each test begins with a new settings file and its own folder, then starts a controller,
 * which opens with an untitled document of two modules. Message boxes take prepared answers in
 * order. As a Sawtooth adds one module, the module count shows which document is open and whether
 * a change survived.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <functional>

#include "app/Folders.h"
#include "app/RecentFileList.h"
#include "app/controller/TKalvoro.h"
#include "gp/Settings.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "platform/SettingsFile.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "views/Command.h"
#include "views/FileKinds.h"

enum Answer : int32_t { kOk = 0, kCancel = 1, kYes = 2, kNo = 3 };

// The document controller without windows and devices.
class Documents : public testing::Test {
protected:
    void SetUp() override {
        // Goes before the store is created, so that nothing stored by an earlier test is read.
        platform::RemoveFile(platform::UserSettingsPath());
        CreateSettingsStore("Product");
        RegisterStandardFileKinds();
        RegisterProgramFileKinds();
        GlobalSettings().WriteString("SystemContentDir", mFolder.Path("Library\\"));
        GlobalSettings().WriteString("UserContentDir", mFolder.Path("User\\"));
        LoadLibraryFolders();
        Start();
    }
    void TearDown() override {
        // The controller goes first, while the settings and file kinds it uses still exist; the
        // rest follows in the reverse order of SetUp().
        mApp.reset();
        UnregisterProgramFileKinds();
        UnregisterFileKinds();
        DestroySettingsStore();
    }
    void Start() {
        // Within a test this plays the next start of the program: the new controller replaces the
        // old one, and the settings stay.
        mApp = std::make_unique<TKalvoro>();
        mApp->CreateEnsemble();
        mApp->OpenStartupEnsemble();
    }
    // Two modules in the document, the second one a Sawtooth.
    int32_t CountModules() const { return mApp->GetEnsemble()->mRoot->mNumChildren; }
    void AddSawtooth() { mApp->InsertModule(Command::Insert(170), mApp->GetEnsemble()->mRoot, 1); }
    bool SaveAs(const char* name) {
        mApp->mDocumentName.SetPath(mFolder.Path(name));
        return mApp->SaveEnsemble();
    }
    static std::string Setting(const char* name) {
        std::string text;
        GlobalSettings().ReadString(name, "", text);
        return text;
    }

    TestFolder mFolder;
    std::unique_ptr<TKalvoro> mApp;
};

TEST_F(Documents, AreSavedAndOpenedAgain) {
    EXPECT_EQ(CountModules(), 2);  // Audio In and Audio Out
    EXPECT_EQ(mApp->GetDocumentTitle(), "Untitled Ensemble");
    AddSawtooth();
    EXPECT_FALSE(mApp->GetEnsemble()->IsUnmodified());
    ASSERT_TRUE(SaveAs("Lead.ens"));
    EXPECT_TRUE(mApp->GetEnsemble()->IsUnmodified());
    EXPECT_EQ(Setting("LastEnsPath"), mFolder.Path("Lead.ens"));

    EXPECT_EQ(mApp->NewEnsemble(), 1);
    EXPECT_EQ(CountModules(), 2);
    EXPECT_EQ(mApp->OpenDocument(mFolder.Path("Lead.ens")), 1);
    EXPECT_EQ(CountModules(), 3);
    EXPECT_EQ(mApp->GetDocumentTitle(), "Lead");
}

TEST_F(Documents, AreNeverLostWithoutAQuestion) {
    ASSERT_TRUE(SaveAs("Bass.ens"));
    AddSawtooth();
    {
        MessageBoxes boxes({kCancel});
        EXPECT_EQ(mApp->NewEnsemble(), 0);
        EXPECT_EQ(boxes.LastText(), "Save changes to Bass?");
        EXPECT_EQ(CountModules(), 3);
    }
    {
        MessageBoxes boxes({kYes});
        EXPECT_EQ(mApp->NewEnsemble(), 1);
    }
    mApp->OpenDocument(mFolder.Path("Bass.ens"));
    EXPECT_EQ(CountModules(), 3);
    AddSawtooth();
    // No discards the second Sawtooth: the open document had 4 modules, the file has 3.
    MessageBoxes boxes({kNo});
    mApp->OpenDocument(mFolder.Path("Bass.ens"));
    EXPECT_EQ(CountModules(), 3);
}

TEST_F(Documents, AreNotSavedOverWhatAnotherProgramHasSavedUnasked) {
    ASSERT_TRUE(SaveAs("Duet.ens"));
    const std::filesystem::path file = mFolder.native + "/Duet.ens";
    const auto setTime = [&](auto time) { std::filesystem::last_write_time(file, time); };
    const auto saved = [&] { return std::filesystem::last_write_time(file); };
    using Value = platform::SettingsFile::Value;
    // Put into the settings file past the store, like the work of another program. The check after
    // the loop shows that saving stores its own path again.
    platform::SettingsFile(platform::UserSettingsPath()).Write("Product", "LastEnsPath", {Value::kText, {'x', 0}});
    // Each case changes the file behind the controller's back, and the field asks says whether the
    // next save must ask. A time that differs by 5 ms counts as a change, but one cut to whole
    // seconds, say from 12.7 to 12, does not. A deleted file leaves nothing to overwrite.
    struct {
        const char* what;
        std::function<void()> change;
        bool asks;
    } const cases[] = {
        {"nothing", [] {}, false},
        {"saved by another", [&] { mFolder.Write("Duet.ens", mFolder.Read("Duet.ens") + " "); }, true},
        {"of the same size", [&] { setTime(saved() + std::chrono::milliseconds(5)); }, true},
        {"an older one", [&] { setTime(saved() - std::chrono::hours(1)); }, true},
        {"a share that rounds", [&] { setTime(std::chrono::floor<std::chrono::seconds>(saved())); }, false},
        {"deleted", [&] { std::filesystem::remove(file); }, false},
    };
    for (const auto& [what, change, asks] : cases) {
        AddSawtooth();
        change();
        const std::string theirs = mFolder.Read("Duet.ens");
        if (asks) {
            // Yes wants the Sawtooth saved, Cancel refuses to overwrite the file. Then the new
            // document must not come either, and the file and the changes stay.
            const MessageBoxes boxes({kYes, kCancel});
            EXPECT_EQ(mApp->NewEnsemble(), 0) << what;
            EXPECT_NE(boxes.LastText().find("Duet.ens has changed"), std::string::npos) << what;
            EXPECT_EQ(mFolder.Read("Duet.ens"), theirs) << what;
            EXPECT_FALSE(mApp->GetEnsemble()->IsUnmodified()) << what;
        }
        const MessageBoxes boxes({kOk});
        EXPECT_TRUE(mApp->SaveEnsemble()) << what;
        // The flag becomes 0 or 1, the exact number of boxes. The save also renews what is
        // remembered of the file, so the next case starts afresh.
        EXPECT_EQ(boxes.shown.size(), size_t{asks}) << what;
        EXPECT_NE(mFolder.Read("Duet.ens"), theirs) << what;
    }
    EXPECT_EQ(Setting("LastEnsPath"), mFolder.Path("Duet.ens"));
    // The same content with a new time. Opening has to note that time, or the save below would
    // ask.
    mFolder.Write("Duet.ens", mFolder.Read("Duet.ens"));
    mApp->OpenDocument(mFolder.Path("Duet.ens"));
    const MessageBoxes boxes;
    EXPECT_TRUE(mApp->SaveEnsemble());
    EXPECT_EQ(boxes.LastText(), "") << "It was read anew.";
}

TEST_F(Documents, StayWhenAnotherCannotBeRead) {
    ASSERT_TRUE(SaveAs("Good.ens"));
    std::string damaged = mFolder.Read("Good.ens");
    mFolder.Write("Bad.ens", "this is no ensemble");
    // Nine tenths of a good file, so reading begins well and fails later.
    mFolder.Write("Damaged.ens", damaged.substr(0, damaged.size() * 9 / 10));
    for (bool isChanged : {false, true}) {
        if (isChanged) AddSawtooth();
        for (const char* name : {"Bad.ens", "Missing.ens", "Damaged.ens"}) {
            // With changes the first box asks about saving and the second reports the failure;
            // without them only the report comes.
            MessageBoxes boxes({isChanged ? kNo : kOk, kOk});  // the changes may go
            EXPECT_EQ(mApp->OpenDocument(mFolder.Path(name)), 0);
            EXPECT_NE(boxes.LastText().find(name), std::string::npos);
            EXPECT_EQ(CountModules(), isChanged ? 3 : 2) << name;
            EXPECT_EQ(mApp->GetEnsemble()->IsUnmodified(), !isChanged) << name;
            EXPECT_EQ(mApp->GetDocumentTitle(), "Good");
        }
    }
}

// What was open comes back after an orderly end, and doesn't after a crash.
TEST_F(Documents, ComeBackAtTheNextStart) {
    ASSERT_TRUE(SaveAs("Pad.ens"));
    // UpdateLastEnsembleValid() has not been called, so this counts as a start after a crash.
    Start();
    EXPECT_EQ(mApp->GetDocumentTitle(), "Untitled Ensemble");
    mApp->OpenDocument(mFolder.Path("Pad.ens"));
    mApp->UpdateLastEnsembleValid();
    Start();
    EXPECT_EQ(mApp->GetDocumentTitle(), "Pad");
}

TEST_F(Documents, AFileNamedAtTheStartIsNeverMissedInSilence) {
    MessageBoxes boxes;
    mApp->SetStartupFile(mFolder.Path("Missing.ens"));
    mApp->OpenStartupEnsemble();
    EXPECT_NE(boxes.LastText().find("Missing.ens"), std::string::npos);
    EXPECT_EQ(CountModules(), 2);
    EXPECT_EQ(mApp->GetDocumentTitle(), "Untitled Ensemble");
}

// The template gives a new document its contents, not its name.
TEST_F(Documents, NewOnesComeFromTheTemplate) {
    AddSawtooth();
    ASSERT_TRUE(SaveAs("Other.ens"));
    mFolder.Write("Library/New.ens", mFolder.Read("Other.ens"));
    for (bool byItsName : {false, true}) {
        mApp->OpenDocument(mFolder.Path("Other.ens"));
        // Opening the template by its name also makes a new document, without taking that name.
        byItsName ? mApp->OpenDocument(mFolder.Path("Library\\New.ens")) : mApp->NewEnsemble();
        EXPECT_EQ(CountModules(), 3);
        EXPECT_EQ(mApp->GetDocumentTitle(), "Untitled Ensemble");
    }
}

TEST_F(Documents, OfTheLibraryAreOfferedAtTheFirstStart) {
    for (const char* name : {"New.ens", "Ensembles/Bass.ens", "Ensembles/Pad.ens"})
        mFolder.Write(std::string("Library/") + name);
    RecentFileList list;
    // Nothing is stored yet, so the library's Ensembles folder fills the list; the template lies
    // outside it.
    list.Load();
    std::string names;
    for (const auto& file : list.mEntries) names += file.GetBaseName() + " ";
    EXPECT_EQ(names, "Bass Pad ");
}

// An instrument that was saved by itself comes back as one step of the history; a macro needs an instrument around it.
TEST_F(Documents, TakeInstrumentsFromFiles) {
    mApp->InsertModule(Command::Insert(ModuleType::kInstrument), mApp->GetEnsemble()->mRoot, 1);
    TSModul* instrument = mApp->GetEnsemble()->mRoot->mppChild[CountModules() - 1];
    mApp->InsertModule(Command::Insert(170), instrument, 1);
    ZA::GP::FileName file(mFolder.Path("Lead.ism"));
    file.SetKind(GetProgramFileKind(kInstrumentKind));
    instrument->SaveToFile(file);
    const int32_t before = CountModules();
    EXPECT_EQ(mApp->OpenDocument(file), 1);
    ASSERT_EQ(CountModules(), before + 1);
    EXPECT_EQ(mApp->GetEnsemble()->mRoot->mppChild[before]->mNumChildren, 1);
    mApp->GetEnsemble()->Undo();
    EXPECT_EQ(CountModules(), before);

    mFolder.Write("Wah.mdl");
    MessageBoxes boxes;
    EXPECT_EQ(mApp->OpenDocument(mFolder.Path("Wah.mdl")), 0);
    EXPECT_NE(boxes.LastText(), "");

    mApp->InsertModule(Command::Insert(ModuleType::kMacro), instrument, 1);
    // Written over Lead.ism, so the name promises an instrument and the contents are a macro.
    instrument->FindByType(ModuleType::kMacro)->SaveToFile(file);
    EXPECT_EQ(mApp->OpenDocument(file), 0) << "a macro under an instrument's name";
    EXPECT_EQ(CountModules(), before);
}

using RecentFiles = Documents;

TEST_F(RecentFiles, OfAllProgramsAreKeptEightInTheOrderOfUse) {
    RecentFileList list, other;
    other.Load();
    // Two lists on the same settings, like two running programs. After H, the second B moves to
    // the front and I, added through other, pushes out A, the oldest; the last B moves to the
    // front again.
    for (char name : std::string("ABCDEFGHBIB")) (name == 'I' ? other : list).Add(std::string("C:\\") + name + ".ens");
    std::string order;
    for (const auto& file : list.mEntries) order += file.GetBaseName();
    EXPECT_EQ(order, "BIHGFEDC");
}

TEST_F(RecentFiles, ReadDifferentlyAndFitOnTheScreen) {
    RecentFileList list;
    const std::string longName(200, 'x');
    for (const std::string path :
         {"ada\\Tour\\Live\\road", "ada\\Tour\\Old\\road", "ada\\Old\\road", "ada\\Songs\\moon"})
        list.Add("C:\\home\\" + path + ".ens");
    // Newest first, with only as many folders as tell the names apart. One road lies in Live, but
    // two lie in a folder Old, so Tour is added to one of them and the other is shown in full.
    EXPECT_EQ(list.GetShownNames(), (std::vector<std::string>{"/.../moon.ens", "/home/ada/Old/road.ens",
                                                              "/.../Tour/Old/road.ens", "/.../Live/road.ens"}));
    list.Add("C:\\home\\" + longName + ".ens");
    EXPECT_LT(list.GetShownNames()[0].size(), 100u);
}
