/*
 * Finds the loops among a graph's units and cuts each by leading one output through a new Unit
 * Delay, until none is left. The constructor turns wires into edges between units, once. Split
 * then searches for sets, Choose marks one of them as current, and Delay cuts its best output and
 * rewires the readers in the graph. Search and cut look only at edges whose target carries the
 * current `mSet`, so Choose has to come before the other steps on a set. New delays join the
 * graph's nodes but never become units.
 */
#include <algorithm>
#include <numeric>
#include <tuple>
#include <utility>

#include "core/compiler/Graph.h"

namespace ZA::SEC {
namespace {

// Works on units: a node, or a solid macro with all that is in it. A wire joins the two units that lie directly in the
// innermost solid macro that holds it whole. A set is a number of units that all reach one another.
class LoopBreaker {
public:
    LoopBreaker(Graph& graph, const FlatList& list)
        : mGraph(graph),
          mList(list),
          mNodeCount(int32_t(graph.nodes.size())),
          mUnits(mNodeCount + list.solidParents.size()),
          mFanOut(2 * mNodeCount),
          mWiresInside(2 * mNodeCount),
          mSetOfNode(mNodeCount) {
        CollectMembers();
        CollectEdges();
    }

    void Run(const CancelFlag& cancel) {
        Set all(mUnits.size());
        std::iota(all.begin(), all.end(), 0);
        // No Choose is needed here: `mSet` and the `set` of each unit both start at 0, so all
        // edges count as inside.
        Split(all);
        // The outer ones first: their delays are what enters the inner ones.
        std::ranges::stable_sort(mLoops, std::greater(), [&](const Set& set) { return ScopeOf(set[0]); });
        // What Split adds lies in the scope of the set just cut, the outermost one left, so the
        // order holds without a new sort. Each round delays at least one edge, so this ends.
        while (!mLoops.empty()) {
            cancel.Check();
            const Set set = std::move(mLoops.back());
            mLoops.pop_back();
            Choose(set);
            Delay(set, BestOutput(set));
            Split(set);
        }
    }

private:
    using Set = std::vector<int32_t>;
    struct Edge {
        int32_t to;  // -1 once it is delayed
        Wire source;
        int32_t reader, input;
    };
    struct Unit {
        std::vector<Edge> edges;
        int32_t set = 0;
        int32_t number = 0, lowest = 0;  // of the search for sets; number 0: not met, -1: done
        int32_t wiresIn = 0, wiresOut = 0;
    };

    // The clamp makes a parent's number smaller than its child's, so a climb ends at 0, and
    // CommonScope can tell from the numbers which side has to climb.
    int32_t ParentOf(int32_t solid) const { return std::clamp(mList.solidParents.at(solid), 0, solid - 1); }
    int32_t ScopeOf(int32_t unit) const {
        if (unit >= mNodeCount) return ParentOf(unit - mNodeCount);
        return unit < mGraph.entryCount ? mList.entries[unit].solid : 0;
    }
    int32_t CommonScope(int32_t a, int32_t b) const {
        while (a != b) a > b ? a = ParentOf(a) : b = ParentOf(b);
        return a;
    }
    int32_t UnitIn(int32_t scope, int32_t unit) const {
        while (ScopeOf(unit) != scope) unit = mNodeCount + ScopeOf(unit);
        return unit;
    }
    // Takes a reference because the span of a single node points at the argument itself. Callers
    // must keep that int alive, so they loop over `const int32_t&`.
    std::span<const int32_t> NodesOf(const int32_t& unit) const {
        return unit < mNodeCount ? std::span<const int32_t>(&unit, 1) : mMembers[unit - mNodeCount];
    }
    bool IsInside(const Edge& edge) const { return edge.to >= 0 && mUnits[edge.to].set == mSet; }
    // A Unit Delay already there breaks its loop, so the wire into its In closes none.
    static bool Counts(const Node& node, int32_t input) {
        return node.inputs[input].IsConnected() && (node.op != Op::kUnitDelay || input != 0);
    }

    void CollectMembers() {
        mMembers.resize(mList.solidParents.size());
        for (int32_t i = 0; i < mGraph.entryCount; ++i)
            for (int32_t solid = ScopeOf(i); solid != 0; solid = ParentOf(solid)) mMembers.at(solid).push_back(i);
    }

    void CollectEdges() {
        for (int32_t i = 0; i < mGraph.entryCount; ++i) {
            for (int32_t k = 0; k < kMaxInputs; ++k) {
                const Wire wire = mGraph.nodes[i].inputs[k];
                if (wire.IsConnected()) ++mFanOut[wire.Slot()];
                if (!Counts(mGraph.nodes[i], k)) continue;
                // A wire can run through a scope further out than its two ends. With both ends in
                // solid macro 3 under scope 0 and `within` at 0, both climb to the unit of macro
                // 3, and the edge leads from that unit to itself: a loop of one.
                const int32_t within = std::max(mList.entries[i].inputs[k].within, 0);
                const int32_t scope = CommonScope(within, CommonScope(ScopeOf(i), ScopeOf(wire.node)));
                mUnits[UnitIn(scope, wire.node)].edges.push_back({UnitIn(scope, i), wire, i, k});
            }
        }
    }

    void Choose(const Set& set) {
        ++mSet;
        for (const int32_t& u : set) {
            Unit& unit = mUnits[u];
            unit.set = mSet;
            unit.number = unit.wiresIn = unit.wiresOut = 0;
            for (int32_t node : NodesOf(u)) mSetOfNode[node] = mSet;
        }
    }

    // Adds the loops among the chosen units to mLoops. A unit from which none met earlier is reached closes a set.
    void Split(const Set& set) {
        // This is Tarjan's search for strongly connected components. `mPath` replaces recursion,
        // so a long chain of nodes can't exhaust the stack; `mOpen` holds the units met but not
        // yet closed.
        int32_t count = 0;
        const auto meet = [&](int32_t u) {
            mUnits[u].number = mUnits[u].lowest = ++count;
            mPath.emplace_back(u, 0);
            mOpen.push_back(u);
        };
        for (int32_t first : set) {
            if (mUnits[first].number == 0) meet(first);
            while (!mPath.empty()) {
                const int32_t u = mPath.back().first;
                Unit& unit = mUnits[u];
                if (const size_t next = mPath.back().second++; next < unit.edges.size()) {
                    if (!IsInside(unit.edges[next])) continue;
                    const int32_t number = mUnits[unit.edges[next].to].number;
                    if (number == 0) meet(unit.edges[next].to);
                    if (number > 0) unit.lowest = std::min(unit.lowest, number);
                    continue;
                }
                mPath.pop_back();
                if (unit.lowest == unit.number) {
                    Close(u);
                } else {
                    // The path can't be empty here: its first unit has the smallest open number,
                    // so that one always closes a set.
                    int32_t& lowest = mUnits[mPath.back().first].lowest;
                    lowest = std::min(lowest, unit.lowest);
                }
            }
        }
    }

    void Close(int32_t first) {
        const auto begin = std::find(mOpen.rbegin(), mOpen.rend(), first).base() - 1;
        for (auto u = begin; u != mOpen.end(); ++u) mUnits[*u].number = -1;
        if (mOpen.back() != first || std::ranges::count(mUnits[first].edges, first, &Edge::to) > 0)
            mLoops.emplace_back(begin, mOpen.end());
        mOpen.erase(begin, mOpen.end());
    }

    template <class Visit>
    void ForEachEdge(const Set& set, Visit visit) {
        for (int32_t u : set)
            for (Edge& edge : mUnits[u].edges)
                if (IsInside(edge)) visit(u, edge);
    }

    // The one that is likely to open the most loops at once, and the one that a user would think of as the result.
    Wire BestOutput(const Set& set) {
        ForEachEdge(set, [&](int32_t from, const Edge& edge) {
            ++mUnits[from].wiresOut;
            ++mUnits[edge.to].wiresIn;
            ++mWiresInside[edge.source.Slot()];
        });
        Wire best;
        std::tuple<bool, int64_t, bool, int64_t, int32_t> bestRank;
        ForEachEdge(set, [&](int32_t from, const Edge& edge) {
            const size_t slot = edge.source.Slot();
            // Compared from left to right. An edge from a unit to itself wins, then the larger
            // product of wires in and out: 3 in and 2 out (6) beat 1 in and 4 out (4). Then comes
            // an output that has other readers too, then the smaller serial. In a loop the product
            // is at least 1, so some edge always beats the empty rank.
            const decltype(bestRank) rank(edge.to == from, int64_t{mUnits[from].wiresIn} * mUnits[from].wiresOut,
                                          mFanOut[slot] > mWiresInside[slot],
                                          -int64_t{mGraph.nodes[edge.source.node].serial}, -edge.source.output);
            if (rank > bestRank) std::tie(bestRank, best) = std::pair(rank, edge.source);
        });
        ForEachEdge(set, [&](int32_t, const Edge& edge) { mWiresInside[edge.source.Slot()] = 0; });
        return best;
    }

    void Delay(const Set& set, Wire output) {
        Node delay;
        delay.op = Op::kUnitDelay;
        delay.signal = mGraph.nodes[output.node].OutputSignal();
        delay.inputs[0] = output;
        // Has to be gathered before the rewiring below. Afterwards the new delay's own output
        // would count as entering, and the delay would trigger itself.
        delay.entering = WiresEntering(set);
        const Wire delayed{int32_t(mGraph.nodes.size()), 0};
        mGraph.nodes.push_back(std::move(delay));
        ForEachEdge(set, [&](int32_t, Edge& edge) {
            if (edge.source != output) return;
            edge.to = -1;
            mGraph.nodes[edge.reader].inputs[edge.input] = delayed;
            mGraph.marks.push_back({edge.reader, edge.input, LoopMark::kDelayed});
        });
    }

    std::vector<Wire> WiresEntering(const Set& set) {
        std::vector<Wire> wires;
        mEntersSet.resize(2 * mGraph.nodes.size());
        for (const int32_t& unit : set) {
            for (int32_t i : NodesOf(unit)) {
                for (int32_t k = 0; k < kMaxInputs; ++k) {
                    const Wire wire = mGraph.nodes[i].inputs[k];
                    // Nodes from `mNodeCount` on are delays of loops cut earlier. They count as
                    // coming from outside; `mSetOfNode` has no place for them, so the range is
                    // tested first.
                    if (!Counts(mGraph.nodes[i], k) || (wire.node < mNodeCount && mSetOfNode[wire.node] == mSet))
                        continue;
                    // The table keeps the last set that listed a wire, so each is listed once per
                    // set without any clearing. Set numbers start at 1, so the 0 in new places
                    // matches none.
                    if (std::exchange(mEntersSet[wire.Slot()], mSet) != mSet) wires.push_back(wire);
                }
            }
        }
        // A loop that nothing enters still needs something to fire its delay.
        if (wires.empty()) wires.push_back({mGraph.clock, 0});
        return wires;
    }

    Graph& mGraph;
    const FlatList& mList;
    // Declared before the tables because the constructor sizes them with it.
    const int32_t mNodeCount;  // before the delays; the solid macros' units follow
    std::vector<Unit> mUnits;
    std::vector<std::vector<int32_t>> mMembers;              // per solid macro
    std::vector<int32_t> mFanOut, mWiresInside, mEntersSet;  // per output
    std::vector<int32_t> mSetOfNode;
    int32_t mSet = 0;  // the chosen one
    std::vector<Set> mLoops;
    std::vector<std::pair<int32_t, size_t>> mPath;
    Set mOpen;
};

}  // namespace

void BreakLoops(Graph& graph, const FlatList& list, const CancelFlag& cancel) { LoopBreaker(graph, list).Run(cancel); }

}  // namespace ZA::SEC
