/*
 * Walks a graph's nodes in their stored order and passes values along through a table of outputs
 * that lives on between runs. A node computes only when one of its triggers fired in the same run,
 * while the inputs that did not fire still give their last value. What delays and array writes
 * take in is stored after the walk, so every reader in a run sees the old contents. Constants are
 * filled in by the start run alone, so that run has to come before the others.
 */
#pragma once
#include <algorithm>
#include <vector>

#include "core/compiler/Formulas.h"
#include "core/compiler/Lowering.h"

namespace ZA::SEC {

// One voice of a cell, by the rules and nothing else: what the generated code is held against.
class Interpreter {
public:
    struct Output {
        Bits value = 0;
        bool fired = false;
        // Set by an event run of an audio graph; the next sample run turns it into fired and
        // clears it, so one event is seen by one sample.
        bool firedSinceSample = false;
    };

    // The graph is held by reference and must outlive this object. Two output slots are kept for
    // each node, and arrays stay in the graph's order because nodes find them by index.
    explicit Interpreter(const Graph& graph)
        : mGraph(graph), mOutputs(2 * graph.nodes.size()), mDelays(graph.nodes.size()) {
        for (const auto& [table, isWritten] : graph.arrays) {
            const size_t size = SizeOf(table.element);
            std::vector<Bits>& elements = mArrays.emplace_back(table.count);
            for (int32_t i = 0; i < table.count; ++i)
                std::memcpy(&elements[i], static_cast<const uint8_t*>(table.data.get()) + i * size, size);
        }
    }

    // Answers what the Outs give: all of them for a sample, those that fired in an event cell.
    std::vector<std::pair<int32_t, float>> Run(Cause cause, const std::vector<float>& inputs, float rate) {
        const bool starts = cause.kind == Cause::kStart, isSample = cause.kind == Cause::kSample;
        for (Output& output : mOutputs) {
            output.fired = isSample && output.firedSinceSample;
            if (isSample) output.firedSinceSample = false;
        }
        mMarks = mGraph.isAudio && !starts && !isSample;
        std::vector<std::pair<int32_t, float>> sent;
        std::vector<int32_t> storing;
        for (int32_t i : mGraph.order) {
            const Node& node = mGraph.nodes[i];
            if (node.op == Op::kOut) {
                if (isSample || (!mGraph.isAudio && Fired(node.inputs[0])))
                    sent.emplace_back(node.index, AsFloat(Value(node.inputs[0])));
            } else if (!starts && node.inSamplePart != isSample) {
                continue;
            } else if (node.op == Op::kIn) {
                if (starts || isSample || cause.port == node.index) Fire({i, 0}, BitsOf(inputs[node.index]));
            } else if (node.op == Op::kRate) {
                if (starts || cause.kind == Cause::kRate) Fire({i, 0}, BitsOf(rate));
            } else if (node.op == Op::kClock) {
                Fire({i, 0}, 0);
            } else if (node.op == Op::kConst || node.op == Op::kArray) {
                if (starts) Fire({i, node.op == Op::kArray}, In(node.OutputSignal()).Number(node.constant));
            } else if (std::ranges::any_of(node.Triggers(), [&](Wire wire) { return Fired(wire); })) {
                Compute(i);
                // Storing at once would let a node later in the order read this run's value
                // instead of the previous one.
                if (!starts && (node.op == Op::kUnitDelay || node.op == Op::kWrite)) storing.push_back(i);
            }
        }
        for (int32_t i : storing) Store(i);
        return sent;
    }

    Bits Value(Wire wire) const { return wire.IsConnected() ? mOutputs[wire.Slot()].value : 0; }

private:
    Formulas<Computer> In(Signal signal) { return {mComputer, signal}; }
    bool Fired(Wire wire) const { return wire.IsConnected() && mOutputs[wire.Slot()].fired; }
    void Fire(Wire wire, Bits value) { mOutputs[wire.Slot()] = {value, true, mMarks}; }
    // Null when the node has no array or the index is past its end; a read then gives 0 and a
    // write does nothing.
    Bits* Element(const Node& node) {
        const Bits index = Value(node.inputs[1]);
        return node.index >= 0 && index < mArrays[node.index].size() ? &mArrays[node.index][index] : nullptr;
    }

    void Compute(int32_t i) {
        const Node& node = mGraph.nodes[i];
        const Bits a = Value(node.inputs[0]), b = Value(node.inputs[1]);
        switch (node.op) {
            case Op::kWrite: return;
            // Only the chosen port fires: with b = 0 port 0 takes a, otherwise port 1 does, and
            // the other keeps its old value.
            case Op::kRouter: return Fire({i, b != 0}, a);
            // When both inputs fire in one run, the second wins.
            case Op::kMerge: return Fire({i, 0}, Fired(node.inputs[1]) ? b : a);
            case Op::kLatch: return Fire({i, 0}, a);
            case Op::kUnitDelay: return Fire({i, 0}, mDelays[i]);
            case Op::kConvert:
                return Fire({i, 0}, In(node.signal).From(mGraph.nodes[node.inputs[0].node].OutputSignal(), a));
            case Op::kRead: {
                const Bits* element = Element(node);
                return Fire({i, 0},
                            element ? In(node.signal).From(mGraph.arrays[node.index].table.element, *element) : 0);
            }
            default: return Fire({i, 0}, In(node.signal).Apply(node.op, node.comparison, a, b, Value(node.inputs[2])));
        }
    }

    void Store(int32_t i) {
        const Node& node = mGraph.nodes[i];
        if (node.op == Op::kUnitDelay)
            mDelays[i] = In(node.signal).Finite(Value(node.inputs[0]));
        else if (Bits* element = Element(node))
            *element = In(mGraph.arrays[node.index].table.element).Element(node.signal, Value(node.inputs[2]));
    }

    const Graph& mGraph;
    Computer mComputer;
    std::vector<Output> mOutputs;
    std::vector<Bits> mDelays;
    std::vector<std::vector<Bits>> mArrays;
    bool mMarks = false;  // what fires in this run counts in the next sample
};

}  // namespace ZA::SEC
