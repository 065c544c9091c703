/*
 * Works the library browser with mouse and keys inside a whole running program, over a temporary
 * folder that serves as the user's library. A test first writes its files, then calls Open, which
 * turns to the page of user ensembles, and from there on finds controls, tree items and list cells
 * by their place on the screen. Results are read from the tree's selection, the list's texts, the
 * program's structure, the sound and the messages. Restart replaces the program while the folder
 * stays, so what a second program shows comes from stored settings.
 */
#include <gmock/gmock.h>

#include <optional>

#include "app/Folders.h"
#include "app/browser/BrowserForm.h"
#include "app/browser/PreviewPlayForm.h"
#include "gp/Settings.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TAudioBuf.h"
#include "model/files/ModuleStream.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/InstrSnapBank.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "tools/TFile.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/lists/FixColumnListControl.h"

namespace {

using testing::ElementsAre;
using Browser = BrowserForm;

// The browser on the page of the user's ensembles, which is a folder of the test's own.
struct BrowserThreads : testing::Test {
    // The written file makes sure that the Ensembles folder exists. Its kind isn't listed, so it
    // adds no row. The page's button is pressed only if it isn't down yet, since a second press
    // leaves the page, as the drive test does on purpose.
    void Open() {
        folder.Write("Ensembles/notes.txt");
        SetUserLibraryFolder(folder.Path());
        ASSERT_TRUE(program->Choose(Command::kToggleBrowser));
        if (!Get<ZA::PVX::SwitchControl>(Browser::kUserEnsembles).GetValue()) Press(Browser::kUserEnsembles);
    }
    ZA::GP::FileName File(const std::string& name) const {
        ZA::GP::FileName file = folder.Path("Ensembles\\" + name);
        file.SetKindFromExtension();
        return file;
    }
    // The layout is saved while the old program still lives. References from Get and pointers to
    // modules are dead after this call and must be fetched again.
    void Restart() {
        program->App().SaveToolWindowLayout();
        program.reset();
        program.emplace(RunningProgram::kWithLastSettings);
    }

    // Looks the control up at each call, so it still works after the browser was closed or the
    // program restarted. It throws because an ASSERT can't leave a function that returns a
    // reference.
    template <class T = ZA::PVX::Control>
    T& Get(int32_t id) {
        T* const control = program->FindControl<T>(FormId::kBrowser, id);
        if (!control) throw std::runtime_error("The browser isn't open.");
        return *control;
    }
    void Press(int32_t id) { program->Click(&Get(id)); }
    BrowserTreeControl& Tree() { return Get<BrowserTreeControl>(Browser::kTree); }
    FixColumnListControl& List() { return Get<FixColumnListControl>(Browser::kList); }
    std::string Selected() { return Tree().GetSelectedItem() ? Tree().GetSelectedItem()->text : ""; }

    // Searches just the direct children, so a test has to select the parent first, usually by
    // clicking its way down.
    TPoint Child(const std::string& text) {  // of the selected item
        for (const auto& item : Tree().GetSelectedItem()->children) {
            if (item->text != text) continue;
            TPoint point = Tree().GetViewRect().GetTopLeft() + Tree().GetItemRect(item.get()).GetTopLeft();
            // The point lies one line step above the item's rectangle, plus 4: with a step of 16
            // that is 12 pixels above its top.
            point += {2, 4 - Tree().GetVerticalLineStep()};
            Tree().PointToScreen(point);
            return point;
        }
        throw std::runtime_error("The tree has no " + text);
    }
    // Counts the scroll position in, so the same row gives another point once the list has
    // scrolled.
    TPoint Cell(int32_t row, int32_t column = 1) {  // row -1 is the header
        TPoint point = List().GetRect().GetTopLeft() + List().GetScrollPosition() + List().GetCellOrigin(row, column);
        List().PointToScreen(point);
        return point + TPoint{10, 5};
    }
    // Asks the list for its texts instead of reading the screen, so rows scrolled out of sight are
    // included.
    std::vector<std::string> Rows(int32_t column = 1) {
        std::vector<std::string> texts;
        for (int32_t row = 0; row < List().GetRowCount(); ++row) texts.push_back(List().GetCellText(row, column));
        return texts;
    }
    // Leaves the menu open, so that a test can go on and click in it.
    std::vector<std::string> OpenFavourites() {
        Press(Browser::kFavourites);
        const auto& menu = Get<ZA::PVX::ButtonMenuControl>(Browser::kFavourites).GetMenu();
        std::vector<std::string> texts;
        for (int32_t i = 0; i < menu.GetItemCount(); ++i) texts.push_back(menu.GetItem(i)->caption);
        return texts;
    }

    // Members are destroyed in reverse order, so the folder outlives the program that uses it.
    TestFolder folder;
    std::optional<RunningProgram> program{std::in_place};
};

}  // namespace

TEST_F(BrowserThreads, StartsClosedOnTheFactorysInstrumentsAndComesBackAsItWas) {
    EXPECT_FALSE(program->FindForm(FormId::kBrowser));
    program->Choose(Command::kToggleBrowser);
    EXPECT_EQ(Selected(), "Factory Instruments");
    program->Choose(Command::kToggleBrowser);

    folder.Write("Ensembles/Live/Set 1/Song.ens");
    GlobalSettings().WriteString("UserContentDir", folder.Path());
    Open();
    // The double click also selects Live, which makes Set 1 one of the children that Child can
    // find.
    program->DoubleClick(Child("Live"));
    program->Click(Child("Set 1"));
    const TPoint splitter = program->Find(&Get(Browser::kSplitter)), moved = splitter - TPoint{0, 40};
    program->Drag(splitter, moved);
    EXPECT_EQ(program->Find(&Get(Browser::kSplitter)), moved);

    // Three things must survive each change: the selected folder, its rows and the splitter's
    // place after the drag.
    const auto isAsItWas = [&](const char* after) {
        EXPECT_EQ(Selected(), "Set 1") << after;
        EXPECT_THAT(Rows(), ElementsAre("Song.ens")) << after;
        EXPECT_EQ(Get(Browser::kSplitter).GetRect().top, 182) << after;
    };
    // Two toggles close the browser and open it again.
    for (int i = 0; i < 2; ++i) program->Choose(Command::kToggleBrowser);
    isAsItWas("closing");
    // Returns the height from before, so the next call can put it back.
    const auto resize = [&](int32_t height) {
        platform::SystemWindow& window = *program->FindWindow("Browser");
        const TRect place = window.GetNormalRect();
        window.SetNormalRect({place.left, place.top, place.right, place.top + height});
        return place.GetHeight();
    };
    const int32_t height = resize(40);
    resize(height);
    isAsItWas("a moment without room for the list");
    Restart();
    isAsItWas("a restart");
    // Closed before the restart and opened after it: the state has to be kept although no browser
    // is open when the program ends.
    program->Choose(Command::kToggleBrowser);
    Restart();
    program->Choose(Command::kToggleBrowser);
    isAsItWas("a restart while it was closed");
    // The setting is written directly, so the window has to be told of the change.
    GlobalSettings().WriteBool("BrowserSnapOnTop", true);
    program->App().GetToolWindow<Browser>()->OnFloatingChanged();
    program->Tick();
    isAsItWas("floating");
    resize(600);
    program->Choose(Command::kResetToolWindowPositions);
    isAsItWas("the reset of a larger window");
    Press(Browser::kUp);
    EXPECT_EQ(Selected(), "Live");
}

TEST_F(BrowserThreads, ListsDocumentsOnlyAndKeepsTheirOrder) {
    for (const char* name : {"b.ens", "A.wav", "c.mid", ".hidden.ens", ".git/x.ens", "d.ens/x.ens"})
        folder.Write(std::string("Ensembles/") + name);
    // The link points to itself, so following it fails. The list has to leave it out and still
    // show the rest.
    std::filesystem::create_symlink("circle.ens", folder.native + "/Ensembles/circle.ens");
    Open();
    EXPECT_THAT(Rows(), ElementsAre("A.wav", "b.ens", "c.mid"));
    // The one child is d.ens, a folder despite its ending. The folder .git isn't shown.
    EXPECT_EQ(Tree().GetSelectedItem()->children.size(), 1u);
    // A click on the header turns the order round. Going into a folder and back must not reset it.
    program->Click(Cell(-1));
    program->Click(Child("d.ens"));
    Press(Browser::kBack);
    EXPECT_THAT(Rows(), ElementsAre("c.mid", "b.ens", "A.wav"));
}

TEST_F(BrowserThreads, GoesBackForwardAndUp) {
    folder.Write("Ensembles/a/b/c/x.ens");
    Open();
    // Each double click selects the folder it opens, so the next name is among its children.
    for (const char* name : {"a", "b", "c"}) program->DoubleClick(Child(name));
    for (int i = 0; i < 3; ++i) Press(Browser::kUp);  // closes the folders on its way
    ASSERT_EQ(Selected(), "User Ensembles");
    // The history is now User Ensembles, a, b, c, b, a, User Ensembles. Three steps back from its
    // end reach a, b and then c, which holds x.ens, and one step forward gives b.
    for (int i = 0; i < 3; ++i) Press(Browser::kBack);
    EXPECT_THAT(Rows(), ElementsAre("x.ens"));
    Press(Browser::kForward);
    EXPECT_EQ(Selected(), "b");

    // The selected folder b vanishes, so the selection has to fall back to its nearest remaining
    // parent.
    std::filesystem::remove_all(folder.native + "/Ensembles/a/b");
    program->Choose(Command::kRescanLibraries);
    EXPECT_EQ(Selected(), "a");
    // The first step leads from a to the top of the page. The second goes beyond it, to the folder
    // that holds Ensembles, in the tree that starts with the disks.
    for (int i = 0; i < 2; ++i) Press(Browser::kUp);
    ASSERT_NE(Selected(), "");
    EXPECT_EQ(Tree().GetFilePath(Tree().GetSelectedItem()), folder.Path());
    EXPECT_EQ(Tree().GetRoot()->children[0]->text, "/");
}

TEST_F(BrowserThreads, ADriveThatGoesTakesOnlyItsItem) {
    Open();
    // Leaves the user's page for the tree that holds the disks.
    Press(Browser::kUserEnsembles);
    const size_t drives = Tree().GetRoot()->children.size();
    // The root must be selected for Child to find the new entry under it.
    Tree().SelectItem(Tree().GetRoot());
    Tree().AddEntry(Tree().GetRoot(), "!stick", {"Z:", BrowserTreeItemData::kRemovableDrive}, true);
    program->Click(Child("!stick"));
    ASSERT_EQ(Selected(), "!stick");
    // The removal is announced by hand, since no real drive is there to go.
    OnVolumesChanged(ZA::GP::VolumeManagerListener::kRemoved, {"Z:", 0, 'Z'});
    program->Tick();
    EXPECT_EQ(Tree().GetRoot()->children.size(), drives);
    // The history still knows the removed stick, but going back must end on an item that exists.
    Press(Browser::kBack);
    EXPECT_EQ(Selected(), "/");
}

TEST_F(BrowserThreads, AFavouriteOutlastsTheAbsenceOfItsFolder) {
    folder.Write("Ensembles/On, off/x.ens");
    folder.Write("Ensembles/Stick/y.ens");
    Open();
    program->Click(Child("Stick"));
    // The second press must not add the folder twice: the list at the end of the test has Stick
    // once.
    for (int i = 0; i < 2; ++i) Press(Browser::kAddFavourite);
    const std::string stick = folder.native + "/Ensembles/Stick", away = folder.native + "/away";
    std::filesystem::rename(stick, away);
    Press(Browser::kBack);
    program->Click(Child("On, off"));
    Press(Browser::kAddFavourite);
    // Stick is missing while its folder is away, but isn't forgotten. The comma in a name becomes
    // a space, which with the space after it makes two.
    EXPECT_THAT(OpenFavourites(), ElementsAre("Disks", "On  off"));
    auto& menu = Get<ZA::PVX::ButtonMenuControl>(Browser::kFavourites).GetMenu();
    // Aims at the last entry, 6 pixels above the menu's lower edge. The rectangle is relative to
    // the browser window, hence the conversion by that window.
    TPoint last = {menu.GetRect().left + 20, menu.GetRect().bottom - 6};
    program->App().GetToolWindow<Browser>()->PointToScreen(last);
    program->Click(last);
    EXPECT_THAT(Rows(), ElementsAre("x.ens"));

    Restart();
    EXPECT_EQ(Selected(), "On  off");
    // With the favourite taken away, the disk is selected in its place.
    Press(Browser::kRemoveFavourite);
    EXPECT_EQ(Selected(), "/");
    // The folder returns between two runs, and its favourite must come back by itself.
    std::filesystem::rename(away, stick);
    Restart();
    EXPECT_THAT(OpenFavourites(), ElementsAre("Disks", "Stick"));
}

TEST_F(BrowserThreads, PlaysASelectedSoundAndPassesADamagedOneQuietly) {
    // Four bytes of a header and nothing else, so the ending promises a sound that can't be read.
    folder.Write("Ensembles/b.wav", "RIFF");
    folder.Write("Ensembles/c.ens");
    // 480000 frames at 8000 a second make exactly one minute, shown as 01:00.0. Each sample is
    // 0.5, so the level to hear is known too.
    constexpr int32_t kFrames = 60 * 8000;
    TAudioBuf samples(true, false, 32, 1, 8000, kFrames, 0);
    for (int i = 0; i < kFrames; ++i) samples.SetSample(i, 0.5f, -1);
    TAudioFile::Save(folder.Path("Ensembles\\a.wav"), samples);
    Open();
    const auto length = [&] {
        return program->FindControl<ZA::PVX::LabelControl>(FormId::kPreviewPlayer, PreviewPlayForm::kLength)->GetText();
    };
    program->Click(Cell(0));
    EXPECT_EQ(length(), "01:00.0");
    program->Click(program->FindControl(FormId::kPreviewPlayer, PreviewPlayForm::kPlay));
    EXPECT_NEAR(program->Listen(), 0.5, 0.01);
    // Selects the good sound again, so that the down key moves on to the damaged b.wav. That must
    // stop the sound and blank the length without a message.
    program->Click(Cell(0));
    program->Key(platform::kDown);
    program->Tick();
    EXPECT_EQ(length(), "--:--.-");
    EXPECT_LT(program->Listen(), 0.001);
    EXPECT_EQ(program->LastMessage(), "");
}

// The second click of two would hit another file.
TEST_F(BrowserThreads, RowsStayUnderThePointer) {
    // Twenty files, sounds and ensembles in turn, so neighbouring rows differ in kind.
    for (int i = 10; i < 30; ++i) folder.Write("Ensembles/" + std::to_string(i) + (i % 2 ? ".wav" : ".ens"), "RIFF");
    Open();
    TPoint end = List().GetRect().GetBottomRight();
    List().PointToScreen(end);
    // Ends on the last row whose point, 5 pixels into the row, is still above the list's lower
    // edge. This may be a row that is cut off.
    int32_t row = 0;
    while (Cell(row + 1).y < end.y) ++row;
    for (; row >= 0; --row) {
        // Taken before the click and compared with the same row's place after it, so a scroll or a
        // shift of the list shows up.
        const TPoint place = Cell(row);
        program->Click(place);
        EXPECT_EQ(Cell(row), place) << row;
    }
}

TEST_F(BrowserThreads, InsertsInstrumentsByDoubleClickAndByDrag) {
    folder.Write("Ensembles/notes.txt");
    program->FindModule("Poly Lead")->SaveToFile(File("Lead.ism"));
    Open();
    const int32_t before = program->Root()->mNumChildren;
    program->DoubleClick(Cell(0));
    EXPECT_EQ(program->Root()->mNumChildren, before + 1);
    program->App().ShowBrowser();
    // A press right after a click at the same place could pass for a double click. The count below
    // must stay at one more until the button is released over the structure.
    program->display.Click(Cell(0));  // a drag may follow at once
    program->display.Press(Cell(0));
    for (const int32_t way : {300, 400}) {  // the first move leaves the window at once
        program->Tick();
        program->display.Move(Cell(0) + TPoint{way, 0});
    }
    program->Tick();
    EXPECT_EQ(program->Root()->mNumChildren, before + 1);
    program->display.Release(Cell(0) + TPoint{400, 0});
    program->Tick();
    EXPECT_EQ(program->Root()->mNumChildren, before + 2);
    const std::string lead = folder.native + "/Ensembles/Lead.ism";
    EXPECT_EQ(program->LastMessage(), "");
    folder.Write("Ensembles/torn.ism", "?");
    // The damaged file stands between two good ones: both good ones must arrive, and a message
    // must tell of the other.
    program->display.DropFiles(Cell(0) + TPoint{400, 0}, {lead, folder.native + "/Ensembles/torn.ism", lead});
    program->Tick();
    EXPECT_EQ(program->Root()->mNumChildren, before + 4);
    EXPECT_NE(program->LastMessage(), "");
    // One undo takes back both instruments of the drop, from before + 4 to before + 2.
    program->Choose(Command::kUndo);
    EXPECT_EQ(program->Root()->mNumChildren, before + 2) << "They came together.";
}

TEST_F(BrowserThreads, ShowsAndLoadsSnapshotFiles) {
    TInstr& lead = *program->FindModule("Poly Lead")->mpInstr;
    program->App().SetCurrentInstrument(&lead);
    folder.Write("Ensembles/Foreign.ssf", "foreign");
    {
        // The block ends the file's life before its content is read back below. The stream header
        // has to come before the bank.
        TFile file;
        file.OpenWrite(File("Good.ssf"));
        WriteStreamHeader(file);
        lead.WriteSnapBankFile(file);
    }
    const std::string good = folder.Read("Ensembles/Good.ssf"), first = lead.mCurrentBank->mNames[0].Text();
    // The same file without its last 9 bytes, so it starts well and ends too early.
    folder.Write("Ensembles/Cut.ssf", good.substr(0, good.size() - 9));
    Open();
    // Snapshot files are items of the tree as well. Selecting one lists its snapshots, or the
    // reason why it can't be read.
    program->Click(Child("Foreign.ssf"));
    EXPECT_THAT(Rows(2), ElementsAre("Invalid snapshot file!"));
    Press(Browser::kBack);
    program->Click(Child("Good.ssf"));
    // The first column holds the number, padded to three places, and the second the name.
    EXPECT_EQ(Rows(1).at(0) + Rows(2).at(0), "  1" + first);
    Press(Browser::kBack);

    const int32_t banks = lead.mNumBanks;
    // The rows are Cut, Foreign and Good. The cut file must give a message and leave the banks as
    // they were.
    program->DoubleClick(Cell(0));
    EXPECT_NE(program->LastMessage(), "");
    EXPECT_EQ(lead.mNumBanks, banks);
    // The good file becomes a new bank, named after the file and made the current one.
    program->DoubleClick(Cell(2));
    EXPECT_EQ(lead.mNumBanks, banks + 1);
    EXPECT_EQ(lead.mCurrentBank->mName.Text(), "Good");
    EXPECT_EQ(lead.mCurrentBank->mNames[0].Text(), first);
}
