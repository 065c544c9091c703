/*
 * Checks the dialogs by working them as a user would, with keys, text and clicks sent to an
 * in-memory display. A call such as AskMessage or AskFile returns once it is answered, so a test
 * first queues its input as steps with Then and makes the call afterwards. The steps run in the
 * order of queueing while a dialog waits, and a dialog that comes up over another takes the next
 * step. Where the dialog itself is beside the point, Answer supplies the reply and the display
 * keeps the request in asked.
 */
#include "uia/display/dialogs/Dialogs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <thread>

#include "gp/Init_GP.h"
#include "platform/Files.h"
#include "platform/Text.h"
#include "support/TestFolder.h"
#include "support/TestWindow.h"
#include "uia/Dialog.h"
#include "uia/FileDialog.h"
#include "uia/HMenu.h"
#include "uia/display/Look.h"
#include "uia/display/VirtualKey.h"

using namespace platform;

namespace {

// An answer's number depends on the set of buttons as well as on the button. In set 3 the first
// button gives 2, the second gives 3 and Escape gives 1, whichever is preselected.
TEST(Dialogs, MessagesAreAnsweredByKeyAndMouse) {
    TestProgram program;
    program.OpenMainWindow();
    const auto ask = [&](int32_t set, int32_t preselected, std::vector<int32_t> keys) {
        program.display.Then([&program, keys] {
            for (const int32_t key : keys) program.display.Key(key);
        });
        return AskMessage({"Title", "Text", set, preselected});
    };
    EXPECT_EQ(ask(0, 0, {kEnter}), 0);
    EXPECT_EQ(ask(3, 0, {kEnter}), 2);
    EXPECT_EQ(ask(3, 1, {kEnter}), 3);
    EXPECT_EQ(ask(3, 0, {kEscape}), 1);
    EXPECT_EQ(ask(2, 0, {kEscape, kEnter}), 2);  // a question without a way out
    // Here Escape needs no Enter after it: with 3 preselected the question closes with 3. In the
    // case above, where 2 is preselected, Escape must not pick 3.
    EXPECT_EQ(ask(2, 1, {kEscape}), 3);
    // Two Tabs carry the focus from the preselected first button to the third, which answers 6.
    EXPECT_EQ(ask(5, 0, {kTab, kTab, kEnter}), 6);
    // The prepared reply takes the place of keys, so no step is queued for this question.
    program.display.Answer(DialogRequest::kMessage, 3);
    EXPECT_EQ(AskMessage({"Title", "Text", 2, 0}), 3);
    EXPECT_EQ(program.display.asked.back().text, "Text");
}

TEST(Dialogs, AreNotAnsweredByWhatWasPressedBefore) {
    TestProgram program;
    program.OpenMainWindow();
    TPoint cancel;
    const auto ask = [&](std::function<void()> answer) {
        program.display.Then(std::move(answer));
        return AskMessage({"Title", "Text", 3, 0});
    };
    const auto pressEnter = [&] {
        // Noted while the dialog is open, since it is the active window only then. The later
        // clicks use this place both before a dialog has opened and inside one, which works
        // because the same question opens at the same place.
        cancel = Desktop::Get().GetActive()->GetRect().GetBottomRight() - TPoint{40, 30};
        program.display.Key(kEnter);
    };
    EXPECT_EQ(ask(pressEnter), 2);
    // This click is still waiting when the next question opens right under it. If it reached the
    // dialog the answer would be 1, so the 2 from Enter shows that it was dropped.
    program.display.Click(cancel);
    EXPECT_EQ(ask(pressEnter), 2);
    // The same the other way round: a waiting Enter would answer 2, but the click inside the
    // dialog has to win with 1.
    program.display.Key(kEnter);
    EXPECT_EQ(ask([&] { program.display.Click(cancel); }), 1);
    // The second click of two is still held, on something that can be dragged.
    program.display.Click(cancel);
    program.display.Press(cancel);
    program.display.Settle();
    Desktop::Get().PutOffDoubleClick(false);
    // The main window holds the mouse when the question opens, as it would in the middle of a
    // drag.
    Desktop::Get().SetCapture(Desktop::Get().GetMainWindow());
    // Queued before the step that ask adds, so the button comes up over the Cancel place first and
    // Enter follows. The release alone must not count as a click there, or the answer would be 1.
    program.display.Then([&] { program.display.Release(cancel); });
    EXPECT_EQ(ask([&] { program.display.Key(kEnter); }), 2);
}

// A program with its main window open and a folder of known content. "Kick.wav" and "Kettle.aif"
// share a first letter, "notes.txt" fits neither filter, and "Loops" is a folder with one file,
// which gives the tests something to complete, to leave out and to enter.
struct Chooser : TestProgram {
    explicit Chooser(int32_t width = 1280, int32_t height = 800) : TestProgram(width, height) {
        OpenMainWindow();
        for (const char* name : {"Kick.wav", "Kettle.aif", "notes.txt"}) folder.Write(name, "x");
        folder.Write("Loops/Break.wav", "x");
        question.folder = folder.Path("");
        question.filters = {{"Audio Files", {"wav", "aif"}}, {"WAV Files", {"wav"}}};
    }
    void Then(const std::string& typed, std::vector<int32_t> keys) {
        // Typed text and keys are captured by value because the step runs later, when Then has
        // returned and its arguments are gone.
        display.Then([this, typed, keys] {
            display.Type(typed);
            for (const int32_t key : keys) display.Key(key);
        });
    }
    TestFolder folder;
    FileQuestion question;
};

TEST(Dialogs, GiveWayWhenTheProgramIsToldToEnd) {
    Chooser test;
    test.app.mayQuit = false;
    test.Then("nothing", {kEnter});  // a message comes up over the dialog
    // Runs while the message lies over the file dialog, so two nested waits have to end for
    // AskFile to return false.
    test.display.Then([&test] { test.display.TellToEnd(); });
    EXPECT_FALSE(AskFile(nullptr, test.question));
    test.display.Settle();
    // The program refuses to quit, and although two dialogs were in the way it is asked exactly
    // once.
    EXPECT_EQ(std::ranges::count(test.app.events, ZA::UIA::kQueryQuit), 1);
}

TEST(Dialogs, OpeningCompletesNamesAndEntersFolders) {
    Chooser test;
    test.Then("ki", {kEnter});
    ASSERT_TRUE(AskFile(nullptr, test.question));
    EXPECT_EQ(test.question.path, test.folder.Path("Kick.wav"));
    test.Then("loops", {kEnter});
    // The step before entered "Loops" without closing the dialog, so "br" is completed among that
    // folder's files.
    test.Then("br", {kEnter});
    ASSERT_TRUE(AskFile(nullptr, test.question));
    EXPECT_EQ(test.question.path, test.folder.Path("Loops\\Break.wav"));
    // What isn't there is told, and the dialog stays.
    test.Then("nothing", {kEnter});
    // This Enter closes the message about the missing file. The Escape after it goes to the file
    // dialog, which is still open.
    test.Then("", {kEnter});
    test.Then("", {kEscape});
    EXPECT_FALSE(AskFile(nullptr, test.question));
}

TEST(Dialogs, SavingAddsTheExtensionAndAsksBeforeReplacing) {
    Chooser test;
    test.question.save = true;
    test.question.name = "take1";
    // The filter counts from 0, so 1 is "WAV Files", and its extension is what "take1" receives.
    test.question.filter = 1;
    test.Then("", {kEnter});
    ASSERT_TRUE(AskFile(nullptr, test.question));
    EXPECT_EQ(test.question.path, test.folder.Path("take1.wav"));
    EXPECT_EQ(test.question.filter, 1);

    test.question.name = "Kick";
    test.Then("", {kEnter});
    test.Then("", {kEnter});  // "No" is preselected
    // The refusal led back to the dialog, where a new name is typed. The final dot is dropped and
    // the extension added, so "kick." means the same existing file and the question comes up
    // again.
    test.Then("kick.", {kEnter});
    // Left moves from the preselected "No" to "Yes".
    test.Then("", {kLeft, kEnter});
    ASSERT_TRUE(AskFile(nullptr, test.question));
    // The path has the spelling of the file on the disk, not the small k that was typed.
    EXPECT_EQ(test.question.path, test.folder.Path("Kick.wav"));
    EXPECT_TRUE(test.display.asked.back().text.starts_with("\"Kick.wav\"")) << test.display.asked.back().text;
}

TEST(Dialogs, SavingTakesWhatWasTyped) {
    Chooser test;
    test.question.save = true;
    test.display.LetterDown('s');  // a note
    test.display.Settle();
    for (const std::string name : {"Ki", "Loop"}) {  // they begin a file and a folder
        // The key of the note is still down from before the dialog opened. Its further presses
        // must not put an s into the name, which would then not be "Ki.wav".
        test.display.Then([&test] { test.display.LetterDown('s', true); });
        test.Then(name, {kEnter});
        ASSERT_TRUE(AskFile(nullptr, test.question));
        EXPECT_EQ(test.question.path, test.folder.Path(name + ".wav"));
    }
    // Without End the text stays "Loop" and is saved as a file, as in the loop above. End takes
    // the offered rest, and Enter then goes into "Loops".
    test.Then("Loop", {kEnd, kEnter});  // the offer is accepted
    test.Then("New", {kEnter});
    ASSERT_TRUE(AskFile(nullptr, test.question));
    EXPECT_EQ(test.question.path, test.folder.Path("Loops\\New.wav"));
}

TEST(Dialogs, SavingKeepsTheNameWhileFoldersAreLookedAt) {
    Chooser test;
    test.question.save = true;
    test.question.name = "Mine";
    test.display.Then([&] { test.display.Key(kTab, kShiftDown); });  // to the files
    test.Then("", {kHome, kTab, kEnter});                            // a folder is selected, then back to the name
    ASSERT_TRUE(AskFile(nullptr, test.question));
    // A selected folder neither replaces the name nor is entered by the Enter in the name field.
    // When opening, the same keys do enter it.
    EXPECT_EQ(test.question.path, test.folder.Path("Mine.wav"));
}

TEST(Dialogs, AnyLetterIsGoodForANameAndOnlyKnownExtensionsAreOnes) {
    // In "Song v1.2" the ".2" is no known extension, so ".wav" is added. "Kick.AIF" keeps its own
    // although the filter asks for wav, and the lone dot of "notes." gives way to ".wav".
    const std::pair<const char*, const char*> cases[] = {{"Song v1.2", "Song v1.2.wav"},
                                                         {"What now?", "What now?.wav"},
                                                         {"2*3 \\ 4", "2*3 \\ 4.wav"},
                                                         {"Kick.AIF", "Kick.AIF"},
                                                         {"notes.", "notes.wav"}};
    Chooser test;
    for (const auto& [typed, name] : cases) {
        // Set again in each round, because the second half of a round turns the question into one
        // for opening.
        test.question.save = true;
        test.question.filter = 1;
        test.Then(typed, {kEnter});
        ASSERT_TRUE(AskFile(nullptr, test.question)) << typed;
        // Compared as a native path, where signs such as the question mark and the backslash must
        // have remained part of one file name.
        EXPECT_EQ(ToNative(test.question.path), test.folder.native + '/' + name);
        // The file has to exist before the same name can be opened in the second half.
        test.folder.Write(name);
        test.question.save = false;
        test.Then(name, {kEnter});
        ASSERT_TRUE(AskFile(nullptr, test.question)) << typed;
        EXPECT_EQ(ToNative(test.question.path), test.folder.native + '/' + name);
    }
}

TEST(Dialogs, TakeWhatTheyShow) {
    // Places of two buttons, counted from the corner of the dialog's client area. The corner is
    // added in the step itself, when the dialog is there to be asked for it.
    constexpr TPoint kUp = {180, 24}, kChoose = {540, 438};
    Chooser test;
    const auto click = [&](TPoint point) {
        test.display.Then(
            [&test, point] { test.display.Click(point + Desktop::Get().GetActive()->GetClientRect().GetTopLeft()); });
    };
    std::string folder = test.folder.Path("Loops\\Gone\\Deep\\");  // "Loops" is the nearest that exists
    // From "Loops", where the dialog starts, this goes up to the test folder, and the next click
    // takes the folder that is then shown.
    click(kUp);
    click(kChoose);
    ASSERT_TRUE(AskFolder(nullptr, "Where?", folder));
    EXPECT_EQ(folder, test.folder.Path(""));

    // A file is selected, then a folder: that one is opened.
    test.display.Then([&] { test.display.Key(kTab, kShiftDown); });
    test.Then("", {kEnd});
    // End had selected a file and Home now selects "Loops" in its place. If the earlier file were
    // still remembered, Enter would return it and "Break" would not be looked for.
    test.Then("", {kHome, kTab, kEnter});
    test.Then("Break", {kEnter});
    ASSERT_TRUE(AskFile(nullptr, test.question));
    EXPECT_EQ(test.question.path, test.folder.Path("Loops\\Break.wav"));
}

TEST(Dialogs, QuickClicksOnNeighboursOpenNothing) {
    // Heights inside two neighbouring rows. They are only 6 pixels apart, near enough for two
    // quick clicks to be taken for a double click unless the row is compared too.
    constexpr int32_t kKettle = 98, kKick = 104;
    Chooser test;
    const auto click = [&](int32_t first, int32_t second) {
        test.display.Then([&test, first, second] {
            const TPoint dialog = Desktop::Get().GetActive()->GetClientRect().GetTopLeft();
            for (const int32_t y : {first, second}) test.display.Click(dialog + TPoint{200, y});
        });
    };
    click(kKettle, kKick);
    test.Then("", {kEscape});
    EXPECT_FALSE(AskFile(nullptr, test.question));
    // Two clicks on one row are a double click, which opens the file without a key.
    click(kKick, kKick);
    EXPECT_TRUE(AskFile(nullptr, test.question));
}

TEST(Dialogs, FitASmallScreen) {
    Chooser test(640, 400);  // 1280 x 800 at twice the size
    test.display.Then([&test] {
        const TRect screen = test.display.GetWorkArea(), dialog = Desktop::Get().GetActive()->GetRect();
        // The union equals the screen just when no edge of the dialog lies outside it.
        EXPECT_EQ(screen.United(dialog), screen);
        test.display.Key(kEscape);
    });
    EXPECT_FALSE(AskFile(nullptr, test.question));
}

// With two of them the pointer may rest on the other one.
TEST(Dialogs, AndMenusOpenOnTheMonitorOfTheirWindow) {
    Chooser test(2560, 800);
    const TRect left = {0, 0, 1280, 800}, right = {1280, 0, 2560, 800};
    test.display.monitors = {left, right};
    test.frame.SetRect(left, false);
    // The pointer rests on the right monitor while the main window fills the left one, so a place
    // chosen by the pointer would fail the check.
    test.display.Move({2000, 400});
    test.display.Settle();
    const auto check = [&](const char* what) {
        test.display.Then([&test, left, what] {
            const TRect opened = Desktop::Get().GetTopLevels().front()->GetRect();
            EXPECT_EQ(left.United(opened), left) << what;
            test.display.Key(kEscape);
        });
    };
    check("a dialog");
    EXPECT_FALSE(AskFile(nullptr, test.question));
    ZA::UIA::HPopupMenu menu;
    menu.CreatePopup();
    menu.InsertItem(-1, "Cut", 1);
    check("a menu");
    // Only 10 pixels remain to the border of the left monitor, so a wider menu must be shifted to
    // the left to stay on it.
    const TPoint atTheEdge = {1270, 100};
    menu.TrackPopup(&test.frame, &test.frame, false, &atTheEdge);
}

TEST(Dialogs, DrawTheLettersThatTheTypefaceHas) {
    const auto draw = [](const char* utf8) {
        ZA::UIA::Picture picture;
        picture.Resize(40, look::kLineHeight);
        picture.Clear(0xff000000);
        look::DrawText(picture, 0, 0, FromUtf8(utf8), look::kCream);
        // The pixels are copied because the picture ends with this function. Comparing them tells
        // whether two characters are drawn alike.
        return std::vector(picture.pixels, picture.pixels + picture.width * picture.height);
    };
    EXPECT_EQ(draw("\u0410"), draw("A"));  // the Cyrillic one looks the same
    // A character that the typeface lacks is drawn as a question mark.
    EXPECT_EQ(draw("\u4e2d"), draw("?"));
}

TEST(Dialogs, FoldersAndColours) {
    Chooser test;
    std::string folder = test.folder.Path("");
    test.Then("L", {kTab, kEnter});
    test.display.Then([] {});
    ASSERT_TRUE(AskFolder(nullptr, "Where?", folder));
    EXPECT_EQ(folder, test.folder.Path("Loops\\"));
    uint32_t colour = 0xff102030;
    uint32_t custom[16] = {};
    test.Then("", {kTab});
    test.Then("#ff8000", {kEnter});
    ASSERT_TRUE(AskColour(nullptr, colour, custom));
    // The six digits replace the lower 24 bits, and the alpha of 0xff stands in front of them.
    EXPECT_EQ(colour, 0xffff8000u);
    test.Then("", {kEscape});
    EXPECT_FALSE(AskColour(nullptr, colour, custom));
}

TEST(Dialogs, FileDialogOffersKindsAndGroups) {
    InitGeneralLibrary();
    {
        // The inner scope ends the program and the dialog before the library, whose file kinds the
        // dialog uses, is shut down.
        TestProgram program;
        program.OpenMainWindow();
        ZA::UIA::FileDialog dialog;
        dialog.AddFilter(GetStandardFileKindGroup(ZA::GP::kAudioGroup));
        dialog.AddFilter(GetStandardFileKindGroup(ZA::GP::kAllFilesGroup));
        program.display.Answer(DialogRequest::kOpenFile, 0, "C:\\Audio\\Kick.wav");
        ASSERT_TRUE(dialog.Run(ZA::UIA::FileDialog::kOpen, &program.frame));
        const std::vector<std::string> offered = program.display.asked.back().choices;
        EXPECT_EQ(offered.back(), "All Files (*.*)");
        // One choice stands for the audio group as a whole, one for each of its members, and one
        // for all files, hence 2 more than there are members.
        EXPECT_EQ(offered.size(), 2 + GetStandardFileKindGroup(ZA::GP::kAudioGroup)->mMembers.size());
        EXPECT_EQ(dialog.result.GetPath(), "C:\\Audio\\Kick.wav");

        program.display.Answer(DialogRequest::kSaveFile, 1, "C:\\Audio\\take1.aif");
        ASSERT_TRUE(dialog.Run(ZA::UIA::FileDialog::kSave, &program.frame));
        EXPECT_EQ(dialog.result.GetKind(), GetStandardFileKind(ZA::GP::kAiffKind));
        // No further answer was prepared, which counts as a cancelled dialog.
        EXPECT_FALSE(dialog.Run(ZA::UIA::FileDialog::kSave, &program.frame));
        EXPECT_EQ(program.display.asked.back().number, 1);  // the kind that was chosen last
        // 9 is neither opening nor saving, and is refused.
        EXPECT_FALSE(dialog.Run(9, &program.frame));
    }
    ShutdownGeneralLibrary();
}

TEST(DialogsThreads, OtherThreadsAreAnsweredToo) {
    TestProgram program;
    program.OpenMainWindow();
    InstallMessageBoxes();
    program.display.Answer(DialogRequest::kMessage, 2);
    // No answer is negative, so -1 means that the other thread is still waiting.
    std::atomic<int32_t> answer = -1;
    std::thread other([&] { answer = ShowMessageBox({"Title", "From afar", 2, 0}); });
    while (answer < 0) program.display.Settle();
    // Joined only after the loop has seen the answer. Joining earlier would block the thread that
    // has to handle the question, and both would wait for each other.
    other.join();
    RemoveMessageBoxes();
    EXPECT_EQ(answer, 2);
    EXPECT_EQ(program.display.asked.back().text, "From afar");
}

// A dialog of the program's own.
struct FormDialog : ZA::UIA::Dialog {
    bool HandleEvent(int event, void* data) override {
        // Noted before the base class handles the event, so the destruction is recorded as well.
        events.push_back(event);
        return Dialog::HandleEvent(event, data);
    }
    void SetAnswers(int32_t answers) { mCloseAnswers = answers; }
    std::vector<int> events;
};

TEST(Dialogs, ProgramDialogsAreModal) {
    using namespace ZA::UIA;
    TestProgram program;
    program.OpenMainWindow();
    WindowParams params;
    params.flags |= WindowParams::kSize | WindowParams::kTitle;
    params.rect = {0, 0, 300, 200};
    params.options = WindowParams::kSystemMenu;
    FormDialog dialog;
    EXPECT_FALSE(dialog.Open(params, 3));
    EXPECT_FALSE(dialog.Open(params, Dialog::kModeless));

    Size size;
    program.display.Then([&] {
        // Steps run while Open below is still waiting, which is the time to look at the dialog's
        // own window.
        dialog.GetSize(size, true);
        EXPECT_FALSE(dialog.Open(params, Dialog::kModal));  // it is open
        dialog.SetAnswers(1);
        // With the answers set to 1, neither Escape nor the click on the main window may close the
        // dialog. The next step finds it still visible.
        program.display.Key(kEscape);
        program.display.Click({5, 5});  // the main window can't be used
    });
    program.display.Then([&] {
        EXPECT_TRUE(dialog.IsVisible());
        TRect rect;
        dialog.GetRect(rect, false);
        // The close box in the upper right corner of the title, which ends the wait in Open.
        program.display.Click({rect.right - 10, rect.top + 10});
    });
    EXPECT_TRUE(dialog.Open(params, Dialog::kDefault));
    EXPECT_EQ(size, (Size{300, 200}));
    EXPECT_EQ(dialog.events.front(), kWindowCreated);
    EXPECT_EQ(dialog.events.back(), kWindowDestroyed);
    EXPECT_FALSE(dialog.HasWindow());

    // The same object can be opened again once its window is gone.
    program.display.Then([&] { dialog.CloseOk(); });
    EXPECT_TRUE(dialog.Open(params, Dialog::kModal));
}

}  // namespace
