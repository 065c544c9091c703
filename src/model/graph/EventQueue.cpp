/*
 * Stores one waiting value per voice and enters the port in the ensemble's pending list, at most
 * once, unless its module is still to be initialised.
 */
#include "model/graph/EventQueue.h"

#include <algorithm>
#include <bit>

#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void EventQueue::Post(TInPort* port, int32_t voice, float value) {
    if (voice < 0 || voice >= static_cast<int32_t>(entries.size())) return;
    Entry& entry = entries[voice];
    // Compared by bits, so 0 and -0 differ, and an unchanged NaN counts as known.
    if (entry.isKnown && std::bit_cast<uint32_t>(entry.value) == std::bit_cast<uint32_t>(value)) return;
    // A module that is still to be initialised is replayed whole.
    if (!port->mpModule->mInitPending) {
        auto& pending = port->mpModule->mpEnsemble->mPendingPorts;
        if (std::find(pending.begin(), pending.end(), port) == pending.end()) pending.push_back(port);
    }
    entry = {value, true, false};
}

void EventQueue::Resize(int32_t voices) { entries.resize(std::max(voices, 1)); }
