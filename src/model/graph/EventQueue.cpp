#include "model/graph/EventQueue.h"

#include <algorithm>

#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void EventQueue::Post(TInPort* port, int32_t voice, float value) {
    if (voice < 0 || voice >= static_cast<int32_t>(entries.size())) return;
    // A module that is still to be initialised is replayed whole.
    if (!port->mpModule->mInitPending) {
        auto& pending = port->mpModule->mpEnsemble->mPendingPorts;
        if (std::find(pending.begin(), pending.end(), port) == pending.end()) pending.push_back(port);
    }
    entries[voice] = {value, true};
}

void EventQueue::Resize(int32_t voices) { entries.resize(std::max(voices, 1)); }
