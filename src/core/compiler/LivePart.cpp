/*
 * Collects the nodes and arrays that a graph's Outs depend on and numbers them in the order in
 * which they are reached, not by their places in the graph. From the connected Outs, Add gives a
 * node its place and AddFeeders follows the inputs; a Read also brings in the Writes of its array
 * by way of `graph.order`, which must be ready by then. FitArrays uses the result to share out
 * memory among the written arrays.
 */
#include "core/compiler/LivePart.h"

#include <algorithm>
#include <utility>

namespace ZA::SEC {

LivePart::LivePart(const Graph& graph) : mPlaces(graph.nodes.size(), -1), mArrayPlaces(graph.arrays.size(), -1) {
    std::vector<int32_t> outs;
    for (int32_t i = 0; i < graph.entryCount; ++i)
        if (graph.nodes[i].op == Op::kOut && graph.nodes[i].inputs[0].IsConnected()) outs.push_back(i);
    std::ranges::sort(outs, {}, [&](int32_t i) { return graph.nodes[i].port; });
    for (int32_t out : outs) Add(out);
    AddFeeders(graph);
    // What enters a loop feeds it too, but for a dead end in a solid macro: those come last.
    for (size_t k = 0; k < nodesInGraph.size(); ++k) {
        for (const Wire& wire : graph.nodes[nodesInGraph[k]].entering) Add(wire.node);
        AddFeeders(graph);
    }

    // A second pass, because Find needs the places of all sources, and only now are they known.
    for (int32_t i : nodesInGraph) {
        const SEC::Node& node = graph.nodes[i];
        Node& made = nodes.emplace_back();
        made.op = node.op;
        made.signal = node.signal;
        made.comparison = node.comparison;
        made.isEvent = node.isEvent;
        if (node.op == Op::kIn || node.op == Op::kOut) made.index = node.port;
        if (node.op == Op::kRead || node.op == Op::kWrite) made.index = node.index < 0 ? -1 : mArrayPlaces[node.index];
        made.constant.value = node.constant;
        std::ranges::transform(node.inputs, made.inputs.begin(), [this](const Wire& wire) { return Find(wire); });
        for (const Wire& wire : node.entering) made.entering.push_back(Find(wire));
        // They come in an order that depends on the graph's own numbers. Sorting by the new places
        // lets equal parts compare as equal.
        std::ranges::sort(made.entering, {}, &Wire::Slot);
    }
    for (int32_t array : arraysInGraph) tables.push_back(graph.arrays[array].table);
}

void LivePart::Add(int32_t node) {
    if (node < 0 || mPlaces[node] >= 0) return;
    mPlaces[node] = int32_t(nodesInGraph.size());
    nodesInGraph.push_back(node);
}

void LivePart::AddFeeders(const Graph& graph) {
    // `mFed` stays where it got to, so a later call goes on with the nodes added since.
    for (; mFed < nodesInGraph.size(); ++mFed) {
        const SEC::Node& node = graph.nodes[nodesInGraph[mFed]];
        for (const Wire& wire : node.inputs) Add(wire.node);
        if (node.op == Op::kRead && node.index >= 0 && mArrayPlaces[node.index] < 0) AddArray(graph, node.index);
    }
}

// The order of its Writes says which of them wins.
void LivePart::AddArray(const Graph& graph, int32_t array) {
    mArrayPlaces[array] = int32_t(arraysInGraph.size());
    arraysInGraph.push_back(array);
    for (int32_t i : graph.order)
        if (graph.nodes[i].op == Op::kWrite && graph.nodes[i].index == array) Add(i);
}

bool FitArrays(Graph& graph) {
    size_t room = 64 << 20, wanted = 0;
    for (const Graph::Array& array : graph.arrays) wanted += array.isWritten ? array.table.Bytes() : 0;
    if (wanted <= room) return true;
    const std::vector<int32_t> heard = LivePart(graph).arraysInGraph;
    std::vector<uint8_t> isHeard(graph.arrays.size());
    for (const int32_t array : heard) isHeard[array] = true;
    bool fits = true;
    for (const bool comesFirst : {true, false}) {
        for (size_t i = 0; i < graph.arrays.size(); ++i) {
            auto& [table, isWritten] = graph.arrays[i];
            if (!isWritten || isHeard[i] != comesFirst) continue;
            // An array that is too large doesn't stop smaller ones after it. With 40, 30 and 20
            // MB, all heard, the first leaves 24, the second is refused, the third fits, and the
            // result is false.
            isWritten = table.Bytes() <= room;
            if (isWritten) room -= table.Bytes();
            fits &= isWritten || !isHeard[i];
        }
    }
    // With -1 as its array, such a Write lowers to nothing.
    for (Node& node : graph.nodes)
        if (node.op == Op::kWrite && node.index >= 0 && !graph.arrays[node.index].isWritten) node.index = -1;
    return fits;
}

}  // namespace ZA::SEC
