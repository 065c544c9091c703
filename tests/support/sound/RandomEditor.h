#pragma once

#include <random>

#include "support/sound/TestDocument.h"

// Edits a document at random: modules of many kinds, wires, copies, snapshots, voices, deletions. Each edit is one step
// of the history, or none.
class RandomEditor {
public:
    RandomEditor(TestDocument& doc, uint32_t seed) : mDoc(doc), mRandom(seed) {}

    void Edit();
    size_t Pick(size_t n) { return mRandom() % n; }

private:
    void Insert(TSModul* structure);
    void Copy(TSModul* structure, TSModul* target);
    void Adjust(TInstr& instrument);
    void Link(TSModul& from, TSModul& to);
    void Wire(const TSModul* structure);

    TestDocument& mDoc;
    std::mt19937 mRandom;
};
