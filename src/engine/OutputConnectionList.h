#pragma once

#include <vector>

#include "model/Forward.h"

// One wire as event delivery walks it.
struct OutputConnectionEntry {
    EventHandler mHandler;
    ModuleRuntimeRecord* mpDestRecord;
    TInPort* mpPort;  // names the input when the entry is removed, and its queue while the list is queued
    bool operator==(const OutputConnectionEntry&) const = default;
};

// What is told again starts nothing. But a gate that an edit or a snapshot has closed ends its note.
void TellAgain(const OutputConnectionEntry& to, int32_t voice, float value, EventContext ctx);

// The connections of one event output.
struct OutputConnectionList {
    std::vector<OutputConnectionEntry> connections;
    int32_t fanOutRank = -1;       // among the module's outputs that feed more voices; -1 none
    float* outputCache = nullptr;  // the output's value once per voice of the largest destination
    TOutPort* output = nullptr;    // that it serves
    int32_t outputWord = -1;       // where that output's value lies
    bool queued = false;           // values wait in the destinations' queues

    // Each guards against event loops and skips modules that are switched off.
    void SendToVoice(float value, int32_t voice, EventContext ctx);
    void SendToAllVoices(float value, EventContext ctx);
};

// Everything that one event from outside sets off, from the outermost of these on. It has a generous number of
// deliveries; when they are used up, or a loop nests without end, all of it stops.
class EventCascade {
public:
    EventCascade() {
        if (tDepth++ == 0) tLeft = tBudget;
    }
    ~EventCascade() { --tDepth; }
    EventCascade(const EventCascade&) = delete;
    EventCascade& operator=(const EventCascade&) = delete;

    static bool IsRunning() { return tDepth > 0 || tIsReplay; }
    bool IsStopped() const { return tLeft <= 0; }
    bool Count() const {  // a delivery; false when it is the one too many
        if (--tLeft > 0) return true;
        if (tIsReplay) tBudget = kFewDeliveries;
        return false;
    }
    void Stop() const { tLeft = 0; }

    // While all values are told again, each module sets off a cascade. After one that had to be stopped the others get
    // little, so that a row of modules that multiply events holds up nobody for long.
    struct Replay {
        Replay() { tIsReplay = true; }
        ~Replay() {
            tIsReplay = false;
            tBudget = kMostDeliveries;
        }
    };

private:
    static constexpr int32_t kMostDeliveries = 1 << 24;  // the longest Iteration through 256 modules
    static constexpr int32_t kFewDeliveries = 1 << 16;
    static inline thread_local int32_t tDepth = 0, tLeft = 0, tBudget = kMostDeliveries;
    static inline thread_local bool tIsReplay = false;
};
