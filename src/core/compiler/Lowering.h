#pragma once
#include <optional>
#include <vector>

#include "core/compiler/LivePart.h"
#include "core/compiler/PrimitiveList.h"

namespace ZA::SEC {

struct Cause {
    // In a join, the dead ends of new code start, while its live part has the memories of a cell that runs.
    enum Kind { kStart, kJoin, kSample, kRate, kEvent } kind;
    int32_t port = -1;  // of an event
};

// The words that a graph could need. Those that nobody reads never get a place.
constexpr int32_t kWordsPerNode = 5;
constexpr int32_t KeptWord(Wire output) { return kWordsPerNode * output.node + output.output; }
constexpr int32_t MarkWord(Wire output) { return KeptWord(output) + 2; }  // it fired since the last sample
constexpr int32_t DelayWord(int32_t node) { return kWordsPerNode * node + 4; }

// Turns a graph into one straight list of primitives for each cause. A list stores every output that may fire in it,
// stores no word twice, and loads a word before it stores it.
class Lowering {
public:
    Lowering(const Graph& graph, const LivePart& live);

    std::pmr::vector<Primitive> Lower(Cause cause, std::pmr::memory_resource& memory);  // the start first

    // The value of an output that is constant from the start on. It has no word.
    std::optional<Bits> FixedValue(Wire output) const { return mFacts[output.Slot()].fixed; }

private:
    class Run;
    struct Facts {
        bool firesAfterStart = false;
        bool triggersSamplePart = false;
        std::optional<Bits> fixed;
    };

    const Graph& mGraph;
    const LivePart& mLive;
    PrimitiveList mList;                                       // serves one run after the other
    std::vector<Facts> mFacts;                                 // per output
    std::vector<int32_t> mFirstDelayStored, mNextDelayStored;  // per node: the Unit Delays that can store after it
};

}  // namespace ZA::SEC
