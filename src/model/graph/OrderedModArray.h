#pragma once

#include "model/Forward.h"
#include "model/graph/PointerArray.h"

// Modules that take part in one mechanism, in the order in which they joined; changed through undoable commands.
class OrderedModArray : public PointerArray<TSModul> {};

// An instrument's Snapshot modules.
class OrderedSnapShotModArray : public OrderedModArray {
public:
    // What happened to the instrument's snapshots goes out of every module.
    void AnnounceRecall(int32_t snap, EventContext ctx);
    void AnnounceStore(int32_t snap, EventContext ctx);
    void AnnounceRandomize(EventContext ctx);
    void AnnounceRandomMerge(EventContext ctx);
    void AnnounceRandomAmount(int32_t percent, EventContext ctx);
    void AnnounceMorphTime(EventContext ctx);
    void AnnounceMorphPosition(EventContext ctx);
    void AnnounceSwitchPosition(bool isA, EventContext ctx);
    void AnnounceMorphSource(int32_t snap, bool isA, EventContext ctx);
    void RefreshSnapshotListValue(EventContext ctx);
};

// Fills the instruments' arrays of modules with snapshot values anew.
void RebuildSnapModArray(TSModul* module);
