/*
 * Checks the command history: what can be undone and redone, when old commands are let go, how
 * groups and failures are handled and whether the shown state is the saved one. Letter is the
 * command used for it. Doing it appends to text and undoing removes that again, while fate gets
 * the letter on Discard and a ~ on destruction, so "a~" means that a was discarded and then
 * deleted. The fixture starts with a limit of three steps, which some tests change.
 */
#include "model/instruments/CommandManager.h"

#include <gtest/gtest.h>

#include <new>

#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"

namespace {

// Adds its letter to a text, and notes what becomes of it.
class Letter : public BaseCommand {
public:
    Letter(std::string& text, std::string& fate, char letter, bool fails = false)
        : BaseCommand(std::string(1, letter), 0), mText(text), mFate(fate), mLetter(letter), mFails(fails) {}
    ~Letter() override { mFate += '~'; }
    void Do() override {
        // The text is changed before the throw, so after a failure the manager has to undo that
        // step as well.
        mText += mLetter;
        if (mFails) throw std::bad_alloc();
    }
    void Undo() override { mText.pop_back(); }
    void Discard() override { mFate += mLetter; }
    // '-' sorts before 'a' too, so the unstored commands below also count as half the limit.
    int64_t GetSize() const override { return mLetter < 'a' ? CommandManager::kMaxBytes / 2 : 0; }  // of a capital

private:
    std::string& mText;
    std::string& mFate;
    char mLetter;
    bool mFails;
};

struct History : testing::Test {
    TestDocument doc;
    CommandManager& manager = *doc.ensemble.mCommandManager;
    std::string text, fate;

    void Do(char letter, bool fails = false) { manager.Execute(new Letter(text, fate, letter, fails)); }
    void SetUp() override { manager.SetHistoryLimit(3); }
    // text and fate are destroyed before doc, and deleting a command writes to fate, so the
    // commands have to go while both still exist.
    void TearDown() override { manager.ClearHistory(); }
};

}  // namespace

TEST_F(History, KeepsTheNewestStepsAndForgetsTheRest) {
    for (char letter : {'a', 'b', 'c', 'd', 'e'}) Do(letter);
    EXPECT_EQ(fate, "a~b~");
    EXPECT_EQ(manager.GetUndoName(), "e");
    // Two more than there are steps; the extra ones do nothing.
    for (int i = 0; i < 5; ++i) manager.Undo();
    EXPECT_EQ(text, "ab");
    manager.Redo();
    EXPECT_EQ(text, "abc");
    Do('x');  // ends the way forward: e and d are discarded before they go
    EXPECT_EQ(fate, "a~b~ed~~");
    EXPECT_FALSE(manager.CanRedo());
}

TEST_F(History, KeepsSoMuchMemoryAndNoMore) {
    manager.SetHistoryLimit(9);
    for (char letter : {'A', 'b', 'C'}) Do(letter);
    EXPECT_EQ(fate, "");
    // A and C together just fit. D goes over the limit, and letting A go is enough.
    Do('D');
    EXPECT_EQ(fate, "A~");
}

TEST_F(History, AGroupIsOneStepWithTheOuterName) {
    RunGroup(manager, "Outer", [&] {
        Do('a');
        RunGroup(manager, "Inner", [&] { Do('b'); });
        Do('c');
    });
    EXPECT_EQ(manager.GetUndoName(), "Outer");
    manager.Undo();
    EXPECT_EQ(text, "");
    EXPECT_EQ(manager.GetRedoName(), "Outer");
    manager.Redo();
    EXPECT_EQ(text, "abc");
    EXPECT_FALSE(manager.CanRedo());
}

// Files that are dropped together: one of them may be damaged, and the user may be asked something that ends the
// history.
TEST_F(History, AGroupOfGroupsKeepsWhatHasSucceeded) {
    const MessageBoxes boxes({0});
    // The outer group has no name and takes that of the first group in it. The failing second
    // group is taken back alone, b included, while the first and third stay.
    RunGroup(manager, "", [&] {
        RunGroup(manager, "First", [&] { Do('a'); });
        EXPECT_FALSE(RunGroup(manager, "Second", [&] { Do('b'), Do('c', true); }));
        RunGroup(manager, "Third", [&] { Do('d'); });
    });
    EXPECT_EQ(text, "ad");
    EXPECT_EQ(manager.GetUndoName(), "First");
    manager.Undo();
    EXPECT_EQ(text, "");
    manager.Redo();
    EXPECT_EQ(text, "ad");

    RunGroup(manager, "Group", [&] {
        Do('e');
        // Cuts off what the open group has collected: e stays in the text for good, and the undo
        // below takes back f alone.
        manager.ClearHistory();
        Do('f');
    });
    manager.Undo();
    EXPECT_EQ(text, "ade");
    EXPECT_FALSE(manager.CanUndo());
}

TEST_F(History, AFailureLeavesNothingBehind) {
    MessageBoxes boxes({0, 0});
    Do('a');
    Do('b', true);
    EXPECT_EQ(text, "a");
    EXPECT_EQ(boxes.LastText(), "Could not do : b");
    const bool done = RunGroup(manager, "Group", [&] {
        Do('c');
        Do('d');
        Do('e', true);
    });
    EXPECT_FALSE(done);
    EXPECT_EQ(text, "a");
    manager.Undo();  // the empty step
    manager.Undo();
    EXPECT_EQ(text, "");
}

// Whether the program may close without asking hangs on this.
TEST_F(History, KnowsWhenTheFileHoldsWhatIsShown) {
    EXPECT_TRUE(manager.IsAtSavedState());
    Do('a');
    EXPECT_FALSE(manager.IsAtSavedState());
    manager.MarkSaved();
    manager.Undo();
    EXPECT_FALSE(manager.IsAtSavedState());
    manager.Redo();
    EXPECT_TRUE(manager.IsAtSavedState());
    manager.Undo();
    Do('b');  // the saved step is gone for good
    manager.Undo();
    EXPECT_FALSE(manager.IsAtSavedState());
    // Three steps can be undone: back to what was saved, or not that far.
    for (const char* letters : {"cde", "cdef"}) {
        // With a limit of three, "cde" can be undone back to the saved state, while "cdef" pushes
        // out c and stops one step short. letters[3] is the closing zero or f.
        manager.MarkSaved();
        for (const char* letter = letters; *letter; ++letter) Do(*letter);
        while (manager.CanUndo()) manager.Undo();
        EXPECT_EQ(manager.IsAtSavedState(), !letters[3]) << letters;
    }
    // What no file holds changes nothing about that, before and after saving.
    const auto doUnstored = [&] {
        auto* const command = new Letter(text, fate, '-');
        command->mIsStored = false;
        manager.Execute(command);
    };
    manager.MarkSaved();
    doUnstored();
    EXPECT_TRUE(manager.IsAtSavedState());
    Do('g');
    doUnstored();
    EXPECT_FALSE(manager.IsAtSavedState());
    manager.MarkSaved();
    manager.Undo();
    EXPECT_TRUE(manager.IsAtSavedState());
    manager.Undo();
    EXPECT_FALSE(manager.IsAtSavedState());
}

TEST_F(History, ANewLimitKeepsTheLatestSteps) {
    for (char letter : {'a', 'b', 'c'}) Do(letter);
    manager.Undo();
    manager.SetHistoryLimit(1);
    EXPECT_EQ(manager.GetUndoName(), "b");
    // Under a limit of 1 the redone c pushes out b, which is why one undo later nothing is left to
    // undo.
    manager.Redo();
    EXPECT_EQ(text, "abc");
    manager.SetHistoryLimit(2);
    manager.Undo();
    EXPECT_FALSE(manager.CanUndo());
    EXPECT_EQ(manager.GetRedoName(), "c");
    manager.SetHistoryLimit(0);
    EXPECT_FALSE(manager.CanRedo());
    EXPECT_EQ(fate, "a~b~c~");
}

TEST_F(History, WithoutAHistoryEditsStillHappen) {
    manager.SetHistoryLimit(0);
    RunGroup(manager, "Group", [&] { Do('a'); });
    Do('b');
    // With no room in the history the commands are done and let go at once, the one in the group
    // too.
    EXPECT_EQ(text, "ab");
    EXPECT_EQ(fate, "a~b~");
    EXPECT_FALSE(manager.CanUndo());
}
