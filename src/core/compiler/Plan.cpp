/*
 * Turns the lowered list of each cause into a routine that holds just the needed primitives, and
 * lays out the memory they work on. The constructor drives it: arrays and ports get their offsets,
 * each cause is lowered, and Needs marks backwards from the effects what matters. Every routine
 * then has its jumps found and its words placed, and a word keeps the offset that the first
 * routine using it gave it. The marks only grow, so the order in which routines are made decides
 * how much each holds. The descriptions for the block come last because they read the finished
 * word offsets.
 */
#include "core/compiler/Plan.h"

#include <algorithm>
#include <utility>

#include "core/compiler/CellState.h"
#include "platform/LargePages.h"

namespace ZA::SEC {
namespace {

// 16 stays 16, 17 becomes 32, and 0 stays 0.
constexpr size_t RoundedTo16(size_t bytes) { return (bytes + 15) & ~size_t{15}; }

// As if every event reached every module.
size_t GuessListBytes(const Graph& graph) {
    // The four other runs are start, join, rate and sample. With 9 nodes, one of them an event
    // input, the guess is (1 + 4) * 10 * 6 = 300 primitives. It need not hold: it sizes the first
    // buffer, and the memory resource asks for more when that is full.
    constexpr size_t kPrimitivesPerNode = 6, kOtherRuns = 4;
    const size_t events =
        std::ranges::count_if(graph.nodes, [](const Node& n) { return n.op == Op::kIn && n.isEvent; });
    return (events + kOtherRuns) * (graph.nodes.size() + 1) * kPrimitivesPerNode * sizeof(Primitive);
}

// Marks backwards what is needed; a needed load needs the stores of its word in all lists.
class Needs {
public:
    Needs(const std::vector<std::pmr::vector<Primitive>>& lists, size_t words, int32_t shortestJump)
        : mLists(lists), mShortestJump(shortestJump), mFirstStore(words, -1) {
        for (int32_t list = 0; list < int32_t(lists.size()); ++list) {
            mNeeded.emplace_back(lists[list].size());
            mGuarded.emplace_back(lists[list].size());
            for (int32_t i = 0; i < int32_t(lists[list].size()); ++i) {
                const Primitive& primitive = lists[list][i];
                // This counts needed and unneeded primitives alike, so it is an upper bound for
                // the row that FindJumps can gather under this guard.
                if (primitive.guard >= 0) ++mGuarded[list][primitive.guard];
                // Stores wait in a chain per word, the latest first, until something needs the
                // word. Other effects are needed from the outset.
                if (primitive.code == Code::kStore)
                    mStores.push_back(
                        {{list, i}, std::exchange(mFirstStore[primitive.index], int32_t(mStores.size()))});
                else if (HasEffect(primitive.code))
                    Need({list, i});
            }
        }
    }

    void NeedWord(int32_t word) {
        // Taking the chain off its word first makes a second request for the same word do nothing.
        for (int32_t s = std::exchange(mFirstStore[word], -1); s >= 0; s = mStores[s].next) Need(mStores[s].place);
    }

    // Runs until nothing new is marked. Need opens a primitive at most once, so this ends even
    // where the store of a word depends on a load of the same word.
    void Spread() {
        while (!mOpen.empty()) {
            const auto [list, i] = mOpen.back();
            mOpen.pop_back();
            const Primitive& primitive = mLists[list][i];
            Need({list, primitive.a});
            Need({list, primitive.b});
            // A guard matters only for a jump, and a row shorter than mShortestJump gets none.
            // With 4 as the shortest, a mask over 3 primitives stays out unless it is also an
            // operand.
            if (primitive.guard >= 0 && mGuarded[list][primitive.guard] >= mShortestJump) Need({list, primitive.guard});
            if (primitive.code == Code::kLoad) NeedWord(primitive.index);
        }
    }

    std::vector<int32_t> Of(size_t list) const {
        std::vector<int32_t> steps;
        // Ascending positions keep operands in front of the primitives that use them.
        for (int32_t i = 0; i < int32_t(mNeeded[list].size()); ++i)
            if (mNeeded[list][i]) steps.push_back(i);
        return steps;
    }

private:
    struct Place {
        int32_t list, primitive;
    };
    struct Store {
        Place place;
        int32_t next;
    };

    void Need(Place place) {
        // A position of -1 stands for an absent operand and is passed over.
        if (place.primitive >= 0 && !std::exchange(mNeeded[place.list][place.primitive], 1)) mOpen.push_back(place);
    }

    const std::vector<std::pmr::vector<Primitive>>& mLists;
    const int32_t mShortestJump;
    std::vector<std::vector<uint8_t>> mNeeded;
    std::vector<std::vector<int32_t>> mGuarded;  // how many primitives have this one as their guard
    std::vector<int32_t> mFirstStore;
    std::vector<Store> mStores;
    std::vector<Place> mOpen;
};

// Gathers primitives of one guard into rows. Those without a guard between them move in front of the row or, when they
// need it or have an effect, behind it.
void FindJumps(Routine& routine, int32_t shortest) {
    enum Side : uint8_t { kBefore, kInside, kBehind };
    const std::pmr::vector<Primitive>& list = *routine.primitives;
    std::vector<int32_t>& steps = routine.steps;
    std::vector<Side> sides(list.size(), kBefore);
    const auto sideOf = [&](int32_t value) { return value < 0 ? kBefore : sides[value]; };
    // Say A, B and C share a guard, L is a load that B uses, and S stores A. The steps A L B S C
    // become L A B C S. If the row starts at 0 and the shortest is at most 3, the jump is {1, 4}.
    for (size_t first = 0; first < steps.size();) {
        const int32_t guard = list[steps[first]].guard;
        if (guard < 0) {
            ++first;
            continue;
        }
        size_t end = first, seen = first;
        int32_t length = 0;
        for (; seen < steps.size(); ++seen) {
            const Primitive& primitive = list[steps[seen]];
            // The later side of the two operands counts, since a primitive cannot run before
            // either of them.
            const Side needs = std::max(sideOf(primitive.a), sideOf(primitive.b));
            if (primitive.guard < 0) {
                sides[steps[seen]] = needs != kBefore || HasEffect(primitive.code) ? kBehind : kBefore;
            } else if (primitive.guard == guard && needs != kBehind) {
                sides[steps[seen]] = kInside;
                ++length;
                // Steps seen after the last one inside are left out of the sort, as they already
                // stand behind the row.
                end = seen + 1;
            } else {
                // Another guard, or an operand that went behind, ends the row. The next search
                // begins at this step.
                break;
            }
        }
        if (length >= shortest) {
            const auto from = steps.begin() + first, to = steps.begin() + end;
            // The sort has to be stable: within a side the steps keep their order, so operands
            // still come first.
            std::ranges::stable_sort(from, to, {}, sideOf);
            const auto begin = int32_t(std::ranges::find(from, to, kInside, sideOf) - steps.begin());
            routine.jumps.push_back({begin, begin + length});
        }
        // The next row must find these at kBefore, or it would take values of this row for its own
        // and push their users behind.
        for (; first < seen; ++first) sides[steps[first]] = kBefore;
    }
}

}  // namespace

Plan::Plan(const Graph& graph, const LivePart& live, int32_t shortestJump, const CancelFlag& cancel,
           CompiledCodeBlock& block)
    : graph(graph),
      wordOffsets(kWordsPerNode * graph.nodes.size(), -1),
      mMemory(GuessListBytes(graph), platform::GetLargePageMemory()) {
    // Ports come before the causes, because the loop below reads the flags they set, and before
    // any words, because LayOutWords goes on from the offset they leave.
    LayOutArrays(block);
    LayOutPorts(block);
    std::vector<Cause> causes = {{Cause::kStart}, {Cause::kJoin}, {Cause::kRate}};
    for (int32_t port = 0; port < int32_t(block.mInputs.size()); ++port)
        if (block.mInputs[port].flag >= 0) causes.push_back({Cause::kEvent, port});
    if (graph.isAudio) causes.push_back({Cause::kSample});

    Lowering lowering(graph, live);
    for (Cause cause : causes) {
        cancel.Check();
        mLists.push_back(lowering.Lower(cause, mMemory));
    }

    // From here on mLists must not grow, since each routine keeps a pointer to its list in there.
    Needs needs(mLists, wordOffsets.size(), shortestJump);
    const auto routineOf = [&](size_t list) {
        Routine routine{causes[list], &mLists[list], needs.Of(list), {}};
        routine.hasDoubles = std::ranges::any_of(routine.steps, [&](int32_t step) {
            return mLists[list][step].signal == Signal::kDouble || mLists[list][step].Result() == Signal::kDouble;
        });
        FindJumps(routine, shortestJump);
        LayOutWords(routine, block);
        return routine;
    };
    // So far only the effects and what they depend on are marked. The sample routine has to be
    // taken now, or it would also carry the stores of all kept outputs.
    needs.Spread();
    if (graph.isAudio) sample = routineOf(causes.size() - 1);  // first, so that its words lie close together

    // The other runs are rare enough to keep every output at all times, for Debug Mode and for code that follows.
    for (int32_t i = 0; i < int32_t(graph.nodes.size()); ++i)
        for (int32_t output : {0, 1}) needs.NeedWord(KeptWord({i, output}));
    needs.Spread();
    start = routineOf(0);
    join = routineOf(1);
    rate = routineOf(2);
    // From 3 on come the events and, in an audio graph, the sample list once more, now with the
    // larger set of marks.
    for (size_t list = 3; list < causes.size(); ++list)
        (causes[list].kind == Cause::kEvent ? events.emplace_back() : watchedSample) = routineOf(list);
    DescribeLivePart(live, block);
    DescribeOutputs(lowering, block);
}

// Addresses come first, then padding, then the flags. With pointers of 8 bytes, two inputs and one
// audio output take 0, 8 and 16, and the end at 24 is rounded up to 32, where the words begin.
void Plan::LayOutPorts(CompiledCodeBlock& block) {
    int32_t size = 0;
    const auto take = [&](int32_t bytes) { return std::exchange(size, size + bytes); };
    for (const Node& node : graph.nodes) {
        if (node.op == Op::kIn) {
            block.mInputs.resize(std::max<size_t>(block.mInputs.size(), node.index + 1));
            block.mInputs[node.index].address = take(sizeof(float*));
        } else if (node.op == Op::kOut && graph.isAudio) {
            // An index that no node has keeps -1.
            block.mOutputAddresses.resize(std::max<size_t>(block.mOutputAddresses.size(), node.index + 1), -1);
            block.mOutputAddresses[node.index] = take(sizeof(float*));
        }
    }
    block.mWordsOffset = size = int32_t(RoundedTo16(size));
    for (const Node& node : graph.nodes)
        if (node.op == Op::kIn && node.isEvent)
            block.mInputs[node.index].flag = take(CellState::kLanes * sizeof(int32_t));
    // This is not final yet: LayOutWords moves it on with each word, so that the arrays begin
    // where the last word ends.
    block.mArraysOffset = size;
}

void Plan::LayOutWords(const Routine& routine, CompiledCodeBlock& block) {
    for (int32_t step : routine.steps) {
        const Primitive& primitive = (*routine.primitives)[step];
        if ((primitive.code != Code::kLoad && primitive.code != Code::kStore) || wordOffsets[primitive.index] >= 0)
            continue;
        wordOffsets[primitive.index] = block.mArraysOffset;
        // Each lane has its own copy of the word, side by side.
        block.mArraysOffset += CellState::kLanes * int32_t(SizeOf(primitive.signal));
    }
}

void Plan::LayOutArrays(CompiledCodeBlock& block) {
    size_t size = 0;
    for (const auto& [table, isWritten] : graph.arrays) {
        arrayOffsets.push_back(isWritten ? int32_t(size) : -1);
        if (isWritten) {
            // The size before push_back is the index that this table is about to get.
            block.mWrittenArrays.push_back({int32_t(block.mTables.size()), int32_t(size)});
            // Five elements of 4 bytes take 20 bytes, 24 with the spare one, and 32 after
            // rounding.
            size += RoundedTo16(table.Bytes() + SizeOf(table.element));  // with the spare element
        }
        block.mTables.push_back(table);
    }
    block.mLaneArraysSize = int32_t(size);
}

void Plan::DescribeLivePart(const LivePart& live, CompiledCodeBlock& block) const {
    for (int32_t i : live.nodesInGraph) {
        const Node& node = graph.nodes[i];
        // Each node adds five entries in a fixed order, so position alone tells which word is
        // meant. A word without a place still gets its entry, with offset -1.
        const auto add = [&](int32_t word, Signal signal) {
            block.mLiveWords.push_back({wordOffsets[word], int32_t(SizeOf(signal))});
        };
        for (int32_t output : {0, 1}) {
            add(KeptWord({i, output}), node.OutputSignal());
            add(MarkWord({i, output}), Signal::kInt);
        }
        add(DelayWord(i), node.signal);
        if (node.op == Op::kOut) block.mLiveOutputs.push_back(node.index);
    }
    for (int32_t array : live.arraysInGraph)
        block.mLiveArrays.push_back({arrayOffsets[array], int32_t(graph.arrays[array].table.Bytes())});
    block.mLivePart = live;
}

void Plan::DescribeOutputs(const Lowering& lowering, CompiledCodeBlock& block) const {
    using Shown = CompiledCodeBlock::Shown;
    block.mShown.resize(graph.entryCount);
    for (int32_t i = 0; i < graph.entryCount; ++i) {
        const Node& node = graph.nodes[i];
        const Signal signal = node.OutputSignal();
        for (int32_t output = 0; output < OutputCountOf(node.op); ++output) {
            // What an array shows is its output 1.
            const Wire wire{i, node.op == Op::kArray ? 1 : output};
            // Without a word the output shows its fixed value, or 0 when the lowering knows none.
            const int32_t offset = wordOffsets[KeptWord(wire)];
            const double fixed = NumberOf(signal, lowering.FixedValue(wire).value_or(0));
            block.mShown[i][output] = {offset >= 0 ? Shown::kWord : Shown::kFixed, signal, offset, fixed};
        }
        if (node.op == Op::kIn && node.isEvent) block.mInputs[node.index].lastValue = wordOffsets[KeptWord({i, 0})];
    }
}

}  // namespace ZA::SEC
