#pragma once

#include "model/Forward.h"
#include "model/graph/PointerArray.h"

// Modules that take part in one mechanism, in the order in which they joined; changed through undoable commands.
class OrderedModArray : public PointerArray<TSModul> {};

// An instrument's modules with snapshot values.
class OrderedSnapModArray : public OrderedModArray {
public:
    void AddSnapBank(int32_t bank, bool undo);
    void DeleteSnapBankInAll(int32_t bank, bool undo);
    void SelectSnapBankInAll(int32_t bank, bool undo);
    void StoreSnapInAll(int32_t bank, int32_t snap);
    void DeleteSnapInAll(int32_t bank, int32_t snap);
    void CopySnapInAll(int32_t fromBank, int32_t fromSnap, int32_t toBank, int32_t toSnap);
    void StoreInCurrentArrayAll(int32_t snap);
};

// An instrument's Snapshot modules.
class OrderedSnapShotModArray : public OrderedModArray {
public:
    void RefreshSnapshotListValue(EventContext ctx);
    void RefreshSnapshotViews();
};

// The ensemble's sinks, from which the order of processing starts.
class OrderedSinkModArray : public OrderedModArray {};

// Fills the instruments' arrays of modules with snapshot values anew.
void RebuildSnapModArray(TSModul* module, bool undo);
