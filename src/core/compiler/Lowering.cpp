/*
 * Turns a graph into lists of primitives, one for each cause: a start, a join, a sample, the rate
 * or an event at a port. Run walks `graph.order` and notes for each output in which lanes it fires
 * and with what value. Readers take that, or the word kept in memory if the output doesn't fire in
 * this run. Event runs leave marks in memory that tell the next sample what has fired. The start
 * has to be lowered first: it finds the outputs that stay constant, and later runs use those
 * constants instead of memory.
 */
#include "core/compiler/Lowering.h"

#include <algorithm>
#include <utility>

#include "core/compiler/Conditions.h"
#include "core/compiler/Formulas.h"

namespace ZA::SEC {

// Every module is computed in every lane, whether it fires there or not; masks decide who sees the result.
class Lowering::Run {
public:
    Run(Lowering& lowering, Cause cause)
        : mLowering(lowering),
          mGraph(lowering.mGraph),
          mCause(cause),
          mList(lowering.mList),
          mConditions(mList),
          mOutputs(2 * mGraph.nodes.size()) {}

    std::pmr::vector<Primitive> Lower(std::pmr::memory_resource& memory) {
        for (int32_t i : mGraph.order) {
            const Node& node = mGraph.nodes[i];
            if (Is(Cause::kJoin) && mLowering.mLive.Holds(i)) {
                KeepValues(i);
            } else if (node.op == Op::kOut) {
                LowerOut(node);
            } else if (Is(Cause::kStart) || node.inSamplePart == Is(Cause::kSample)) {
                LowerNode(i);
            } else if (Is(Cause::kSample)) {
                TakeMarks(i);
            }
            if (Starts()) continue;
            for (int32_t delay = mLowering.mFirstDelayStored[i]; delay >= 0; delay = mLowering.mNextDelayStored[delay])
                StoreDelay(delay);
        }
        // Cleared after the whole walk, so that the next sample sees only what has fired since
        // this one.
        for (int32_t word : mMarksTaken) mList.Access(Code::kStore, Signal::kInt, word, Ints().Number(0));
        return mList.Take(memory);
    }

private:
    using Value = PrimitiveList::Value;
    using When = Conditions::Id;
    static constexpr When kNever = Conditions::kNever, kAlways = Conditions::kAlways;

    struct Output {
        When when = kNever;
        Value computed = -1;  // right where it fires
        Value current = -1;   // right everywhere
    };

    bool Is(Cause::Kind kind) const { return mCause.kind == kind; }
    bool Starts() const { return Is(Cause::kStart) || Is(Cause::kJoin); }
    Formulas<PrimitiveList> In(Signal signal) { return {mList, signal}; }
    Formulas<PrimitiveList> Ints() { return In(Signal::kInt); }
    When WhenFires(Wire wire) const { return wire.IsConnected() ? mOutputs[wire.Slot()].when : kNever; }
    void Guard(When when) { mList.SetGuard(when == kAlways ? -1 : mConditions.MaskOf(when)); }
    // At a start or a join, kept words don't count and read as 0. KeepValues wants the real ones,
    // so it calls `mList.Load` itself.
    Value Load(Signal signal, int32_t word) { return Starts() ? mList.Const(signal, 0) : mList.Load(signal, word); }

    Value Kept(Wire wire) {
        const Signal signal = mGraph.nodes[wire.node].OutputSignal();
        // Fire stores no word for a fixed output, so there is nothing to load.
        const std::optional<Bits> fixed = mLowering.FixedValue(wire);
        return fixed ? mList.Const(signal, *fixed) : Load(signal, KeptWord(wire));
    }

    // The value at an input, right in the lanes of `when`.
    Value Read(const Node& node, int32_t input, When when) {
        const Wire wire = node.inputs[input];
        if (!wire.IsConnected()) return mList.Const(InputSignalOf(node.op, node.signal, input), 0);
        const Output& source = mOutputs[wire.Slot()];
        if (source.when == kNever) return Kept(wire);
        // `computed` is enough if the source fires wherever the reader looks. If the reader needs
        // lanes 0 and 1 but the source fires only in 0, lane 1 needs the older value, which only
        // `current` has.
        return mConditions.Implies(when, source.when) ? source.computed : source.current;
    }

    Value Blend(Signal signal, When when, Value fired, int32_t word) {
        // The result must be right outside `when` too, so it can't be made under the guard.
        mList.SetGuard(-1);
        return when == kAlways ? fired : In(signal).Blend(mConditions.MaskOf(when), fired, Load(signal, word));
    }

    void Fire(Wire wire, When when, Value computed) {
        if (when == kNever) return;
        const Node& node = mGraph.nodes[wire.node];
        Facts& facts = mLowering.mFacts[wire.Slot()];
        if (facts.fixed) computed = mList.Const(node.OutputSignal(), *facts.fixed);  // a join says it once more
        const Value current = facts.fixed ? computed : Blend(node.OutputSignal(), when, computed, KeptWord(wire));
        mOutputs[wire.Slot()] = {when, computed, current};
        // Only the start may fix a value, and only if nothing can fire the output later. No word
        // is stored for it then, so a cause lowered before the start would load a word that the
        // start doesn't write.
        if (Is(Cause::kStart) && !facts.firesAfterStart && mList.IsConst(current)) facts.fixed = mList[current].bits;
        if (facts.fixed) return;
        mList.Access(Code::kStore, node.OutputSignal(), KeptWord(wire), current);
        if (facts.triggersSamplePart && !node.inSamplePart && !Is(Cause::kStart)) {
            // Several events may fire before the next sample, so the mask is added to those
            // already there: lanes 0 and 2 from one event and lane 1 from another make a mark of
            // three lanes.
            const Value mark = Ints().Do(Code::kOr, mConditions.MaskOf(when), Load(Signal::kInt, MarkWord(wire)));
            mList.Access(Code::kStore, Signal::kInt, MarkWord(wire), mark);
        }
    }

    // At a join the live part goes on with the values in memory. They are said to fire in all
    // lanes, so that nodes computed anew are triggered by them.
    void KeepValues(int32_t i) {
        for (Wire wire : {Wire{i, 0}, Wire{i, 1}}) {
            const Signal signal = mGraph.nodes[i].OutputSignal();
            const std::optional<Bits> fixed = mLowering.FixedValue(wire);
            const Value value = fixed ? mList.Const(signal, *fixed) : mList.Load(signal, KeptWord(wire));
            mOutputs[wire.Slot()] = {kAlways, value, value};
        }
    }

    // In a sample, an output of the event part fires where it has fired since the last one.
    void TakeMarks(int32_t i) {
        for (Wire wire : {Wire{i, 0}, Wire{i, 1}}) {
            const Facts& facts = mLowering.mFacts[wire.Slot()];
            // Outputs passed over here stay at `kNever`, and Read fetches their kept value when it
            // is wanted.
            if (!facts.triggersSamplePart || !facts.firesAfterStart) continue;
            const Value value = Kept(wire);
            mOutputs[wire.Slot()] = {mConditions.Flag(Load(Signal::kInt, MarkWord(wire))), value, value};
            mMarksTaken.push_back(MarkWord(wire));
        }
    }

    When WhenTriggered(const Node& node) {
        const std::span<const Wire> triggers = node.Triggers();
        if (std::ranges::any_of(triggers, [&](Wire wire) { return WhenFires(wire) == kAlways; })) return kAlways;
        When when = kNever;
        for (Wire wire : triggers) when = mConditions.Either(when, WhenFires(wire));
        return when;
    }

    void LowerSource(int32_t i) {
        const Node& node = mGraph.nodes[i];
        const bool starts = Starts();
        if (node.op == Op::kClock) {
            Fire({i, 0}, kAlways, In(node.signal).Number(0));
        } else if (node.op == Op::kIn && (starts || Is(Cause::kSample))) {
            // A start or a sample reads the port itself. In other runs an In fires only if the
            // event is at its own port.
            Fire({i, 0}, kAlways, mList.Access(Code::kInput, node.signal, node.index));
        } else if (node.op == Op::kIn && node.index == mCause.port) {
            Fire({i, 0}, kAlways, mList.Access(Code::kEventValue, node.signal, 0));
        } else if (node.op == Op::kRate && (starts || Is(Cause::kRate))) {
            Fire({i, 0}, kAlways, mList.Access(Code::kSampleRate, node.signal, 0));
        } else if (starts) {  // a Const, or the size of an Array
            Fire({i, OutputCountOf(node.op) - 1}, kAlways, In(node.OutputSignal()).Number(node.constant));
        }
    }

    void LowerNode(int32_t i) {
        const Node& node = mGraph.nodes[i];
        if (InputCountOf(node.op) == 0) return LowerSource(i);
        const When when = WhenTriggered(node);
        if (when == kNever) return;
        Guard(when);
        if (node.op == Op::kRouter) {
            const Value value = Read(node, 0, when);
            const std::array<When, 2> ways = mConditions.Split(when, Ints().IsZero(Read(node, 1, when)));
            Fire({i, 0}, ways[0], value);
            Fire({i, 1}, ways[1], value);
        } else if (node.op == Op::kWrite) {
            LowerWrite(node, when);
        } else {
            Fire({i, 0}, when, Compute(i, when));
        }
        // Fire leaves the guard in place when the output is fixed or never fires, so it is lifted
        // here.
        mList.SetGuard(-1);
    }

    Value Compute(int32_t i, When when) {
        const Node& node = mGraph.nodes[i];
        switch (node.op) {
            case Op::kLatch: return Read(node, 0, when);
            case Op::kUnitDelay: return Load(node.signal, DelayWord(i));
            case Op::kConvert:
                return In(node.signal).From(mGraph.nodes[node.inputs[0].node].OutputSignal(), Read(node, 0, when));
            case Op::kRead: return ReadElement(node, when);
            case Op::kMerge: {
                // Where both fire, the second input wins. If `a` lies within `b`, the first would
                // never show and isn't read; if `b` never fires, the first is enough. Otherwise
                // the two are blended.
                const When a = WhenFires(node.inputs[0]), b = WhenFires(node.inputs[1]);
                if (mConditions.Implies(a, b)) return Read(node, 1, b);
                if (b == kNever) return Read(node, 0, a);
                return In(node.signal).Blend(mConditions.MaskOf(b), Read(node, 1, b), Read(node, 0, a));
            }
            default: {
                std::array<Value, 3> values{};
                for (int32_t k = 0; k < InputCountOf(node.op); ++k) values[k] = Read(node, k, when);
                return In(node.signal).Apply(node.op, node.comparison, values[0], values[1], values[2]);
            }
        }
    }

    Value ReadElement(const Node& node, When when) {
        if (node.index < 0) return In(node.signal).Number(0);
        const Table& table = mGraph.arrays[node.index].table;
        const Value where = Read(node, 1, when);
        const Value element = mList.Access(Code::kReadElement, table.element, node.index, where);
        // An index outside the table gives 0: with a count of 8, that is anything but 0 to 7.
        const Value found =
            In(table.element).Blend(Ints().IsIndex(where, table.count), element, In(table.element).Number(0));
        return In(node.signal).From(table.element, found);
    }

    // Where it doesn't fire, its index is -1.
    void LowerWrite(const Node& node, When when) {
        if (node.index < 0 || Starts()) return;
        const Signal element = mGraph.arrays[node.index].table.element;
        const Value what = In(element).Element(node.signal, Read(node, 2, when));
        // The index has to be right outside `when` as well, so the guard goes first. Where the
        // mask is -1, its Not is 0 and index 5 stays 5; where the mask is 0, its Not is -1 and the
        // Or gives -1.
        mList.SetGuard(-1);
        const Value where = Ints().Do(Code::kOr, Read(node, 1, when), Ints().Not(mConditions.MaskOf(when)));
        mList.Access(Code::kWriteElement, element, node.index, where, what);
    }

    void StoreDelay(int32_t i) {
        const Node& node = mGraph.nodes[i];
        const When when = WhenFires({i, 0});
        // In a sample, TakeMarks can make a delay of the event part look as if it fired. The
        // second test leaves its memory to the event runs.
        if (when == kNever || node.inSamplePart != Is(Cause::kSample)) return;
        Guard(when);
        // A NaN in the memory of a loop would come round again at the next firing, so the value
        // goes through Finite before it is stored.
        const Value finite = In(node.signal).Finite(Read(node, 0, when));
        mList.Access(Code::kStore, node.signal, DelayWord(i), Blend(node.signal, when, finite, DelayWord(i)));
    }

    // A join sends nothing: connected Outs belong to the live part and go to KeepValues, and free
    // ones don't fire.
    void LowerOut(const Node& node) {
        if (Is(Cause::kSample)) {
            mList.Access(Code::kOutput, Signal::kFloat, node.index, Read(node, 0, kAlways));
        } else if (const When when = WhenFires(node.inputs[0]); !mGraph.isAudio && when != kNever) {
            mList.Access(Code::kSend, Signal::kFloat, node.index, Read(node, 0, when), mConditions.MaskOf(when));
        }
    }

    Lowering& mLowering;
    const Graph& mGraph;
    const Cause mCause;
    PrimitiveList& mList;
    Conditions mConditions;
    std::vector<Output> mOutputs;
    std::vector<int32_t> mMarksTaken;
};

Lowering::Lowering(const Graph& graph, const LivePart& live)
    : mGraph(graph),
      mLive(live),
      mFacts(2 * graph.nodes.size()),
      mFirstDelayStored(graph.nodes.size(), -1),
      mNextDelayStored(graph.nodes.size(), -1) {
    std::vector<int32_t> position(graph.nodes.size());
    for (size_t k = 0; k < graph.order.size(); ++k) position[graph.order[k]] = int32_t(k);
    // Triggers come before the nodes they fire, so one pass in this order settles
    // `firesAfterStart`.
    for (int32_t i : graph.order) {
        const Node& node = graph.nodes[i];
        bool fires = node.op == Op::kIn || node.op == Op::kClock || node.op == Op::kRate;
        for (Wire wire : node.Triggers()) {
            if (!wire.IsConnected()) continue;
            fires |= mFacts[wire.Slot()].firesAfterStart;
            mFacts[wire.Slot()].triggersSamplePart |= node.inSamplePart;
        }
        mFacts[Wire{i, 0}.Slot()].firesAfterStart = mFacts[Wire{i, 1}.Slot()].firesAfterStart = fires;
        if (node.op != Op::kUnitDelay) continue;
        const int32_t source = node.inputs[0].node;
        // The word may be overwritten only once the delay has been read and its In computed, so
        // the store waits for the later of the two. With the delay at position 3 and its source at
        // 9, it hangs on the source. Several delays on one node form a list through
        // `mNextDelayStored`.
        const int32_t last = source >= 0 && position[source] > position[i] ? source : i;
        mNextDelayStored[i] = std::exchange(mFirstDelayStored[last], i);
    }
}

std::pmr::vector<Primitive> Lowering::Lower(Cause cause, std::pmr::memory_resource& memory) {
    // Outputs and conditions are made anew for each cause; what the start fixed in `mFacts` lasts.
    return Run(*this, cause).Lower(memory);
}

}  // namespace ZA::SEC
