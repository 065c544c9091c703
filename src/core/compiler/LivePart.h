#pragma once
#include <vector>

#include "core/compiler/Graph.h"

namespace ZA::SEC {

// What is heard of a cell: all that reaches an output, be it by way of an array. Its nodes stand in an order that
// depends on nothing else. So of two cells with equal live parts, each can go on with the memories of the other.
struct LivePart {
    struct Node {
        Op op;
        Signal signal;
        Comparison comparison;
        bool isEvent;
        int32_t index = 0;  // kIn, kOut: the port's name; kRead, kWrite: the array; -1 for none
        Constant constant;
        std::array<Wire, kMaxInputs> inputs;
        std::vector<Wire> entering;

        bool operator==(const Node&) const = default;
    };

    LivePart() = default;
    explicit LivePart(const Graph& graph);
    bool Holds(int32_t node) const { return mPlaces[node] >= 0; }
    bool operator==(const LivePart& other) const { return nodes == other.nodes && tables == other.tables; }

    std::vector<Node> nodes;
    std::vector<Table> tables;
    std::vector<int32_t> nodesInGraph, arraysInGraph;

private:
    Wire Find(Wire wire) const { return {wire.IsConnected() ? mPlaces[wire.node] : -1, wire.output}; }
    void Add(int32_t node);
    void AddFeeders(const Graph& graph);
    void AddArray(const Graph& graph, int32_t array);

    std::vector<int32_t> mPlaces, mArrayPlaces;  // here, of every node and array of the graph
    size_t mFed = 0;                             // so many nodes have their feeders
};

// The arrays that are written may take 64 MB for each voice. Those that are heard come first; what finds no room isn't
// written, so it stays as it is at the start. False when that is heard.
bool FitArrays(Graph& graph);

}  // namespace ZA::SEC
