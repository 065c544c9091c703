#pragma once
#include <atomic>
#include <span>
#include <vector>

#include "core/compiler/FlatList.h"

namespace ZA::SEC {

// Lets another thread end a compilation.
struct CancelFlag {
    struct Cancelled {};
    void Check() const {
        if (raised.load(std::memory_order_relaxed)) throw Cancelled();
    }
    std::atomic<bool> raised = false;
};

int32_t InputCountOf(Op op);
int32_t OutputCountOf(Op op);
int32_t ClockInputOf(Op op);  // -1: it is no memory
Signal SignalOf(Op op, Signal chosen);
Signal InputSignalOf(Op op, Signal chosen, int32_t input);

struct Wire {
    int32_t node = -1;
    int32_t output = 0;

    bool IsConnected() const { return node >= 0; }
    size_t Slot() const { return 2 * size_t(node) + output; }  // for tables over all outputs
    bool operator==(const Wire&) const = default;
};

struct Node {
    Op op = Op::kConst;
    Signal signal = Signal::kFloat;
    Comparison comparison = Comparison::kLess;
    bool isEvent = false;
    bool inSamplePart = false;
    int32_t index = -1;  // kIn, kOut: the port; kArray, kRead, kWrite: the array, -1 for none
    int32_t port = 0;    // its name
    int32_t serial = 0;
    double constant = 0;
    std::array<Wire, kMaxInputs> inputs;  // an Array input is left free: `index` says it
    std::vector<Wire> entering;           // the delay of a loop has these in place of a Clk

    Signal OutputSignal() const { return op == Op::kCompare || op == Op::kArray ? Signal::kInt : signal; }
    std::span<const Wire> Triggers() const;  // it is computed when one of them fires
};

// A flat list made ready to run: no loops, conversions in the wires, every Clk wired. Its first nodes are the entries.
struct Graph {
    struct Array {
        Table table;
        bool isWritten = false;
    };

    Graph(const FlatList& list, const CancelFlag& cancel);

    bool isAudio;
    int32_t entryCount;
    int32_t clock = -1;  // the node behind every free Clk
    std::vector<Node> nodes;
    std::vector<Array> arrays;
    std::vector<LoopMark> marks;

    // Every node comes after what feeds it, but for the In of a Unit Delay. At the end stand the Outs by port, then the
    // Writes by serial.
    std::vector<int32_t> order;

private:
    void Import(const FlatList& list);
    void InsertConversions();
    void SpreadSamplePart();
    void Sort();
};

// Puts a Unit Delay into every loop and lists the inputs that it feeds.
void BreakLoops(Graph& graph, const FlatList& list, const CancelFlag& cancel);

}  // namespace ZA::SEC
