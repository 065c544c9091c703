/*
 * Turns a flat list into nodes and an order in which to compute them. Nodes keep the numbers of
 * their entries, and what the compiler adds stands behind them, so loop marks and entries can
 * index the nodes directly. The steps build on each other: wires are imported, loops broken,
 * conversions put into wires, the part that runs with the samples is spread along them, and the
 * sort comes last, when no more nodes are added.
 */
#include "core/compiler/Graph.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace ZA::SEC {

// A Read or Write counts its Array input here, although Import keeps no wire for it. Where there
// is a clock, it is the last input, which ClockInputOf relies on.
int32_t InputCountOf(Op op) {
    switch (op) {
        case Op::kConst:
        case Op::kArray:
        case Op::kIn:
        case Op::kClock:
        case Op::kRate: return 0;
        case Op::kNegate:
        case Op::kAbsolute:
        case Op::kSquareRoot:
        case Op::kExp:
        case Op::kLog:
        case Op::kNot:
        case Op::kOut:
        case Op::kConvert: return 1;
        case Op::kSelect:
        case Op::kRead: return 3;
        case Op::kWrite: return 4;
        default: return 2;
    }
}

int32_t OutputCountOf(Op op) {
    if (op == Op::kWrite || op == Op::kOut) return 0;
    return op == Op::kRouter || op == Op::kArray ? 2 : 1;
}

int32_t ClockInputOf(Op op) {
    const bool isMemory = op == Op::kLatch || op == Op::kUnitDelay || op == Op::kRead || op == Op::kWrite;
    return isMemory ? InputCountOf(op) - 1 : -1;
}

Signal SignalOf(Op op, Signal chosen) {
    // These ranges depend on the order of the values in Op.
    if (op >= Op::kAnd && op <= Op::kShiftRight) return Signal::kInt;
    if (op >= Op::kSquareRoot && op <= Op::kLog && chosen == Signal::kInt) return Signal::kFloat;
    return op >= Op::kIn ? Signal::kFloat : chosen;
}

Signal InputSignalOf(Op op, Signal chosen, int32_t input) {
    // Controls and indices are integers whatever type the operation computes in.
    const bool isControl = input == 1 && (op == Op::kRouter || op == Op::kRead || op == Op::kWrite);
    return isControl || (op == Op::kSelect && input == 2) ? Signal::kInt : SignalOf(op, chosen);
}

std::span<const Wire> Node::Triggers() const {
    // Entering wires replace the usual triggers. Otherwise a memory fires with its clock alone,
    // and a Router with In but not with Ctl. The span points into the node, so it must not outlive
    // a change to the vector of nodes.
    if (!entering.empty()) return entering;
    if (const int32_t clock = ClockInputOf(op); clock >= 0) return {&inputs[clock], 1};
    return {inputs.data(), size_t(op == Op::kRouter ? 1 : InputCountOf(op))};
}

Graph::Graph(const FlatList& list, const CancelFlag& cancel)
    : isAudio(list.isAudio), entryCount(int32_t(list.entries.size())) {
    Import(list);
    BreakLoops(*this, list, cancel);
    cancel.Check();
    InsertConversions();
    if (isAudio) SpreadSamplePart();
    // Done after the spreading, which decides on which side the source of the late input is.
    for (LoopMark& mark : marks)
        if (!nodes[nodes[mark.entry].inputs[mark.input].node].inSamplePart) mark.bits |= LoopMark::kInEventPart;
    Sort();
}

// A wire that can't be, such as a table at a plain input, counts as none.
void Graph::Import(const FlatList& list) {
    // This extra node drives the clock inputs that are left open.
    clock = entryCount;
    nodes.resize(entryCount + 1);
    nodes[clock].op = Op::kClock;
    for (int32_t i = 0; i < entryCount; ++i) {
        const FlatEntry& entry = list.entries[i];
        Node& node = nodes[i];
        node.op = entry.op;
        node.signal = SignalOf(entry.op, entry.signal);
        node.comparison = entry.comparison;
        node.isEvent = entry.isEvent || !isAudio;
        node.serial = entry.serial;
        node.constant = entry.constant.value;
        if (entry.op == Op::kIn || entry.op == Op::kOut) {
            if (entry.index < 0 || entry.index >= kMaxPorts) throw std::out_of_range("port");
            node.index = entry.index;
            // A port without a name goes by its place as a negative number: port 0 becomes -1 and
            // port 2 becomes -3.
            node.port = entry.port.serial ? entry.port.serial : -1 - entry.index;
        } else if (entry.op == Op::kArray && list.tables.at(entry.index).count > 0) {
            // Each Array entry gets an array of its own, even when two share a table, so isWritten
            // belongs to one entry. An empty table gets none, and its Size is 0.
            node.index = int32_t(arrays.size());
            arrays.push_back({list.tables[entry.index]});
            node.constant = arrays.back().table.count;
        } else if (entry.op == Op::kArray) {
            node.constant = 0;
        }
    }
    // A second pass, because a wire may come from an entry further down, whose operation and array
    // number must be known by now.
    for (int32_t i = 0; i < entryCount; ++i) {
        Node& node = nodes[i];
        for (int32_t k = 0; k < InputCountOf(node.op); ++k) {
            const Source& source = list.entries[i].inputs[k];
            const bool exists = source.IsConnected() && source.entry < entryCount && source.output >= 0 &&
                                source.output < OutputCountOf(nodes[source.entry].op);
            const bool givesArray = exists && nodes[source.entry].op == Op::kArray && source.output == 0;
            if (k == 0 && (node.op == Op::kRead || node.op == Op::kWrite)) {
                // The array is known by its number instead of a wire, so input 0 stays
                // unconnected.
                if (givesArray) node.index = nodes[source.entry].index;
                if (node.index >= 0 && node.op == Op::kWrite) arrays[node.index].isWritten = true;
            } else if (exists && !givesArray) {
                node.inputs[k] = {source.entry, source.output};
            } else if (k == ClockInputOf(node.op)) {
                // An open clock input follows the clock node; other open inputs stay unconnected.
                node.inputs[k] = {clock, 0};
            }
        }
    }
}

void Graph::InsertConversions() {
    // Taken before nodes are added: the new ones already have the right type, and the table below
    // has no room for them.
    const size_t count = nodes.size();
    std::vector<std::array<int32_t, 3>> converted(2 * count, {-1, -1, -1});  // per output and signal type
    for (size_t i = 0; i < count; ++i) {
        for (int32_t k = 0; k < kMaxInputs; ++k) {
            // A copy, since adding a node may move all the others.
            const Wire wire = nodes[i].inputs[k];
            // A clock input matters for when it fires, not for its value, so it takes a wire of
            // any type.
            if (!wire.IsConnected() || k == ClockInputOf(nodes[i].op)) continue;
            const Signal wanted = InputSignalOf(nodes[i].op, nodes[i].signal, k);
            if (nodes[wire.node].OutputSignal() == wanted) continue;
            // Readers that want the same type of the same output share one conversion: an integer
            // that feeds two float inputs is converted once.
            int32_t& conversion = converted[wire.Slot()][size_t(wanted)];
            if (conversion < 0) {
                conversion = int32_t(nodes.size());
                Node& node = nodes.emplace_back();
                node.op = Op::kConvert;
                node.signal = wanted;
                node.inputs[0] = wire;
            }
            nodes[i].inputs[k] = {conversion, 0};
        }
    }
}

void Graph::SpreadSamplePart() {
    struct Reader {
        int32_t node, next;
    };
    std::vector<Reader> readers;
    // The readers of a node form a linked list within one vector: firstReader holds the head, next
    // leads on, and -1 ends it.
    std::vector<int32_t> firstReader(nodes.size(), -1), reached;
    for (int32_t i = 0; i < int32_t(nodes.size()); ++i) {
        Node& node = nodes[i];
        const auto link = [&](const Wire& wire) {
            if (!wire.IsConnected()) return;
            readers.push_back({i, firstReader[wire.node]});
            firstReader[wire.node] = int32_t(readers.size()) - 1;
        };
        std::ranges::for_each(node.inputs, link);
        std::ranges::for_each(node.entering, link);
        // The spreading starts from the clocks and the audio inputs; whatever reads them, directly
        // or through others, joins them.
        node.inSamplePart = node.op == Op::kClock || (node.op == Op::kIn && !node.isEvent);
        if (node.inSamplePart) reached.push_back(i);
    }
    while (!reached.empty()) {
        const int32_t source = reached.back();
        reached.pop_back();
        for (int32_t r = firstReader[source]; r >= 0; r = readers[r].next)
            if (!std::exchange(nodes[readers[r].node].inSamplePart, true)) reached.push_back(readers[r].node);
    }
}

// Depth first, so that a value is used soon after it is made.
void Graph::Sort() {
    std::vector<int32_t> sinks;
    for (int32_t i = 0; i < entryCount; ++i)
        if (OutputCountOf(nodes[i].op) == 0) sinks.push_back(i);
    // Outs come first, by port, then Writes by serial; equal keys keep the order of the list.
    std::ranges::stable_sort(sinks, {}, [&](int32_t i) {
        const bool writes = nodes[i].op == Op::kWrite;
        return std::pair(writes, writes ? nodes[i].serial : nodes[i].index);
    });

    std::vector<uint8_t> seen(nodes.size());
    // A stack of its own instead of recursion, so a long chain of nodes can't exhaust the thread's
    // stack.
    std::vector<std::pair<int32_t, size_t>> path;  // a node, and how many of its wires have been followed
    std::vector<int32_t> roots;
    const auto enter = [&](int32_t i) {
        if (i >= 0 && !std::exchange(seen[i], 1)) path.emplace_back(i, 0);
    };
    const auto visit = [&](int32_t first) {
        roots.assign(1, first);
        // The roots grow during this loop, so it goes by index.
        for (size_t r = 0; r < roots.size(); ++r) {
            for (enter(roots[r]); !path.empty();) {
                const int32_t i = path.back().first;
                const Node& node = nodes[i];
                const bool delays = node.op == Op::kUnitDelay;
                // A delay gives out what it stored before, so it needs its triggers first but not
                // In. This lets a loop through a delay be sorted.
                const std::span<const Wire> wires = delays ? node.Triggers() : node.inputs;
                if (const size_t next = path.back().second++; next < wires.size()) {
                    enter(wires[next].node);
                    continue;
                }
                path.pop_back();
                // A node is added after all the wires followed from it, so its sources stand
                // before it. For an Add of an In and a delay, the order is In, the delay's clock,
                // the delay, the Add, and then what feeds the delay.
                if (OutputCountOf(node.op) > 0) order.push_back(i);
                if (delays) roots.push_back(node.inputs[0].node);
            }
        }
    };
    std::ranges::for_each(sinks, visit);
    for (int32_t i = 0; i < int32_t(nodes.size()); ++i) visit(i);  // what only Debug Mode shows
    // Sinks were left out above and come last, when the values they take are there. Reads thus
    // stand before all Writes.
    order.insert(order.end(), sinks.begin(), sinks.end());
}

}  // namespace ZA::SEC
