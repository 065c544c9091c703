#pragma once

#include <vector>

#include "model/Forward.h"

// Brings Sends and Receives that come into an instrument together with those it has: each Receive offers the Sends
// that exist, each name names one Send. On the caller's stack, inside its step of the history.
class SendReceiveReconciler {
public:
    explicit SendReceiveReconciler(TSModul* structure) : mpStructure(structure) {}

    void CollectInserted(TSModul* module, int32_t firstChild);  // not into instruments
    void Choose();  // which Sends the new Receives follow. It may ask the user, so the engine must not be held.
    void Reconcile();
    void ConnectExistingSends();  // once the inserted modules have their own feeding connections

private:
    void PruneReceiveEntries();
    void RenameClashingSends();
    void OfferSends();

    TSModul* mpStructure;
    std::vector<TSModul*> mInsertedReceives, mInsertedSends;
    std::vector<TSModul*> mExistingReceives, mExistingSends;
    bool mAdaptToExisting = false;
};
