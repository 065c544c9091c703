#pragma once
#include <vector>

#include "core/compiler/CompiledCodeBlock.h"
#include "core/compiler/Lowering.h"

namespace ZA::SEC {

// What the generator makes of one run.
struct Routine {
    // Positions in `steps`: these are jumped over when their guard is set in no lane.
    struct Jump {
        int32_t begin, end;
    };

    Cause cause;
    const std::pmr::vector<Primitive>* primitives = nullptr;
    std::vector<int32_t> steps;  // those of them that are needed, in the order to run
    std::vector<Jump> jumps;
    bool hasDoubles = false;
};

// All runs of a cell with only what they need, and the places of its state. It writes the layout into the block.
struct Plan {
    Plan(const Graph& graph, const LivePart& live, int32_t shortestJump, const CancelFlag& cancel,
         CompiledCodeBlock& block);
    Plan(const Plan&) = delete;

    const Graph& graph;
    Routine start, join, rate;
    std::vector<Routine> events;
    Routine sample, watchedSample;      // without steps in an event cell; the second keeps every output
    std::vector<int32_t> wordOffsets;   // in a group
    std::vector<int32_t> arrayOffsets;  // in a voice's arrays; -1: all voices read the table itself

private:
    void LayOutPorts(CompiledCodeBlock& block);
    void LayOutWords(const Routine& routine, CompiledCodeBlock& block);
    void LayOutArrays(CompiledCodeBlock& block);
    void DescribeLivePart(const LivePart& live, CompiledCodeBlock& block) const;
    void DescribeOutputs(const Lowering& lowering, CompiledCodeBlock& block) const;

    std::pmr::monotonic_buffer_resource mMemory;  // of the lists
    std::vector<std::pmr::vector<Primitive>> mLists;
};

}  // namespace ZA::SEC
