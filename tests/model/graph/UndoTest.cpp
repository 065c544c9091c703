/*
 * Runs random edits, undos and redos for six seeds and compares the document's description with
 * the one noted when that point of the history was reached by editing. position is the index in
 * states of what is shown now, so it moves down with an undo and up with a redo or a recorded
 * edit.
 */
#include <gtest/gtest.h>

#include "support/MessageBoxes.h"
#include "support/sound/RandomEditor.h"

// Whatever is edited, undone and redone, the document is what it was at that point of its history.
TEST(Undo, AnySequenceGivesBackEqualDocuments) {
    for (uint32_t seed = 1; seed <= 6; ++seed) {
        TestDocument doc;
        MessageBoxes boxes;
        doc.ensemble.SetHistoryLimit(60);
        RandomEditor editor(doc, seed);
        std::vector<std::string> states{doc.Describe()};  // states[i]: after i steps that can still be undone
        size_t position = 0;
        for (int i = 0; i < 600; ++i) {
            const size_t choice = editor.Pick(40);
            if (choice == 0 || choice == 1) {
                for (size_t n = editor.Pick(12); n > 0 && doc.ensemble.CanUndo(); --n) {
                    const std::string step = doc.ensemble.mCommandManager->GetUndoName();
                    doc.Undo();
                    ASSERT_GT(position, 0u);
                    ASSERT_EQ(doc.Describe(), states[--position])
                        << "undo of " << step << ", seed " << seed << ", edit " << i;
                }
            } else if (choice == 2) {
                for (size_t n = editor.Pick(12); n > 0 && doc.ensemble.CanRedo(); --n) {
                    doc.Redo();
                    ASSERT_LT(position + 1, states.size());
                    ASSERT_EQ(doc.Describe(), states[++position]) << "redo, seed " << seed << ", edit " << i;
                }
            } else {
                const auto& history = doc.ensemble.mCommandManager->mUndoList;
                const BaseCommand* last = history.empty() ? nullptr : history.back();
                editor.Edit();
                // The newest command is compared and not the length of the list, which stays the
                // same once the limit of 60 drops an old step for each new one.
                if (history.empty() || history.back() == last) continue;  // nothing was recorded
                // Cuts off the states that could have been redone: at position 2 of five states, 0
                // to 2 stay and the new one becomes states[3].
                states.resize(++position);
                states.push_back(doc.Describe());
            }
        }
        while (doc.ensemble.CanUndo()) {
            doc.Undo();
            ASSERT_GT(position, 0u);
            ASSERT_EQ(doc.Describe(), states[--position]) << "undo to the start, seed " << seed;
        }
    }
}
