#include <gtest/gtest.h>

#include <random>

#include "model/graph/ModulCommands.h"
#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"

namespace {

// Edits a document at random. Each edit is one step of the history, or none.
class RandomEditor {
public:
    RandomEditor(TestDocument& doc, uint32_t seed) : mDoc(doc), mRandom(seed) {}

    void Edit() {
        std::vector<TSModul*> all;
        Collect(mDoc.Root(), all);
        TSModul* module = all[Pick(all.size())];
        TSModul* structure = module;
        while (!structure->IsStructureHolder()) structure = structure->mpParent;
        switch (Pick(10)) {
            case 0: case 1: case 2: Insert(structure); break;
            case 3:
                if (module != mDoc.Root() && Pick(3) == 0) mDoc.Delete(module);
                break;
            case 4:
                if (module->mNumInPorts) mDoc.Unwire(module, static_cast<int32_t>(Pick(module->mNumInPorts)));
                break;
            default: Wire(structure);
        }
    }
    size_t Pick(size_t n) { return mRandom() % n; }

private:
    static void Collect(TSModul* module, std::vector<TSModul*>& all) {
        all.push_back(module);
        for (int32_t i = 0; i < module->mNumChildren; ++i) Collect(module->mppChild[i], all);
    }

    void Insert(TSModul* structure) {
        static constexpr int32_t kTypes[] = {4, 4, 7, 9, 5, 5, 6, 6, 20, 22, 24, 30, 35, 50, 100, 110, 111, 154, 155, 156, 170, 175, 183,
                                             260, 271, 303, 417, 464};
        const int32_t type = kTypes[Pick(std::size(kTypes))];
        if (structure == mDoc.Root() && (type == TSModul::kIn || type == TSModul::kOut)) return;
        mDoc.Add(type, structure);
    }

    void Wire(const TSModul* structure) {
        if (structure->mNumChildren < 2) return;
        TSModul* from = structure->mppChild[Pick(structure->mNumChildren)];
        TSModul* to = structure->mppChild[Pick(structure->mNumChildren)];
        if (from->mNumOutPorts && to->mNumInPorts)
            mDoc.Wire(from, static_cast<int32_t>(Pick(from->mNumOutPorts)), to, static_cast<int32_t>(Pick(to->mNumInPorts)));
    }

    TestDocument& mDoc;
    std::mt19937 mRandom;
};

}  // namespace

// Whatever is edited, undone and redone, the document is what it was at that point of its history.
TEST(Undo, AnySequenceGivesBackEqualDocuments) {
    for (uint32_t seed = 1; seed <= 12; ++seed) {
        TestDocument doc;
        MessageBoxes boxes;
        doc.ensemble.SetHistoryLimit(60);
        RandomEditor editor(doc, seed);
        std::vector<std::string> states{doc.Describe()};    // states[i]: after i steps that can still be undone
        size_t position = 0;
        for (int i = 0; i < 1500; ++i) {
            const size_t choice = editor.Pick(40);
            if (choice == 0 || choice == 1) {
                for (size_t n = editor.Pick(12); n > 0 && doc.ensemble.CanUndo(); --n) {
                    doc.Undo();
                    ASSERT_GT(position, 0u);
                    ASSERT_EQ(doc.Describe(), states[--position]) << "undo, seed " << seed << ", edit " << i;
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
                if (history.empty() || history.back() == last) continue;    // nothing was recorded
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
