/*
 * Places the boxes of a diagram in columns, counted from the right, so that its wires run from
 * left to right. Wires that close a loop are set aside first, as the longest chain of the others
 * decides the columns. The columns are then filled from the right, since the height of a box
 * follows from the boxes it feeds. At the end single boxes are moved out of the way of wires, and
 * the whole is shifted to the top edge.
 */
#include "Arrange.h"

#include <algorithm>
#include <vector>

#include "tools/TPoint.h"

namespace {

constexpr int32_t kEdge = 16, kBoxGap = 9;

using Box = Diagram::Box;

struct Link {
    Box *from, *to;
    int32_t start, end;
    bool isFeedback = false;
    TPoint Start() const { return {from->left + from->width, from->top + start}; }
    TPoint End() const { return {to->left, to->top + end}; }
};

class Arrangement {
public:
    explicit Arrangement(Diagram& diagram) : mBoxes(diagram.boxes) {
        // The links point into the diagram's own vector, so no box may be added or removed while
        // an Arrangement lives.
        for (const Diagram::Wire& wire : diagram.wires)
            mLinks.push_back({&mBoxes[wire.from], &mBoxes[wire.to], wire.start, wire.end});
    }

    void Run(int32_t gap) {
        FindFeedback();
        ChooseColumns(gap);
        for (const std::vector<Box*>& column : mColumns) PlaceColumn(column);
        // Moving one box changes the costs of the others, so all get three turns.
        for (int round = 0; round < 3; ++round)
            for (Box& box : mBoxes) ClearWires(box);
        const int32_t highest = std::ranges::min(mBoxes, {}, &Box::top).top;
        for (Box& box : mBoxes) box.top += kEdge - highest;
    }

private:
    // Searches depth first along the wires. The list of boxes seen is shared by all branches, so a
    // loop ends the search and no box is explored twice.
    bool Reaches(const Box* from, const Box* to, std::vector<const Box*>& seen) const {
        if (from == to) return true;
        if (std::count(seen.begin(), seen.end(), from)) return false;
        seen.push_back(from);
        return std::any_of(mLinks.begin(), mLinks.end(),
                           [&](const Link& link) { return link.from == from && Reaches(link.to, to, seen); });
    }

    // A loop is closed by the wire into a module that was made earlier.
    void FindFeedback() {
        for (Link& link : mLinks) {
            std::vector<const Box*> seen;
            // Comparing addresses compares places in the vector. A wire from box 5 to box 2 is
            // feedback only if 2 also leads to 5; otherwise it just runs against the order and
            // counts like the others.
            link.isFeedback = link.from > link.to && Reaches(link.to, link.from, seen);
        }
    }

    void ChooseColumns(int32_t gap) {
        // Column 0 is kept for kLastColumn; the others start at 1.
        for (Box& box : mBoxes) box.column = box.side != Diagram::kLastColumn;
        // Each round carries the columns at least one wire further, and a chain without loops has
        // fewer wires than there are boxes. If A feeds B and C, and B feeds C in column 0, B gets
        // 1 and A gets 2.
        for (size_t round = 0; round < mBoxes.size(); ++round)
            for (const Link& link : mLinks)
                if (!link.isFeedback) link.from->column = std::max(link.from->column, link.to->column + 1);
        const bool hasFirst = std::ranges::count(mBoxes, Diagram::kFirstColumn, &Box::side);
        int32_t first = 0;
        // With a kFirstColumn box present, the leftmost kBetween box pushes the first column one
        // further: if it is in 3, first is 4 and kSecondColumn boxes go to 3. Those began at 1, so
        // first - 1 can't be negative.
        for (const Box& box : mBoxes) first = std::max(first, box.column + (box.side == Diagram::kBetween && hasFirst));
        mColumns.resize(first + 1);
        for (Box& box : mBoxes) {
            if (box.side == Diagram::kFirstColumn) box.column = first;
            if (box.side == Diagram::kSecondColumn) box.column = first - 1;
            mColumns[box.column].push_back(&box);
        }
        int32_t right = kEdge;
        for (auto column = mColumns.rbegin(); column != mColumns.rend(); ++column) {
            int32_t width = 0;
            for (const Box* box : *column) width = std::max(width, box->width);
            // Boxes end flush at the right: at 16, widths of 100 and 60 give lefts of 16 and 56.
            for (Box* box : *column) box->left = right + width - box->width;
            right += width + gap;
        }
    }

    // Level with what it feeds in the nearest column.
    int32_t GetWantedTop(const Box& box) const {
        int32_t sum = 0, count = 0, nearest = -1;
        for (const Link& link : mLinks) {
            if (link.from != &box || link.to->column >= box.column || link.to->column < nearest) continue;
            // A nearer column has turned up, so what was summed for a farther one is dropped.
            if (link.to->column > nearest) sum = count = 0;
            nearest = link.to->column;
            sum += link.End().y - link.start;
            ++count;
        }
        return count ? sum / count : box.restingTop;
    }

    // Boxes that want the same place form a stack, which stands where its boxes want to on average.
    void PlaceColumn(std::vector<Box*> boxes) {
        for (Box* box : boxes) box->top = GetWantedTop(*box);
        // Sorts by the middles, doubled to avoid halves; equal ones keep their order.
        std::stable_sort(boxes.begin(), boxes.end(),
                         [](const Box* a, const Box* b) { return 2 * a->top + a->height < 2 * b->top + b->height; });
        struct Stack {
            int32_t count, sum, height;
            int32_t Top() const { return sum / count; }
        };
        std::vector<Stack> stacks;
        for (const Box* box : boxes) {
            Stack stack = {1, box->top, box->height + kBoxGap};
            for (; !stacks.empty() && stacks.back().Top() + stacks.back().height > stack.Top(); stacks.pop_back()) {
                const Stack& above = stacks.back();
                // The sum holds the tops that the boxes wish for the whole stack. Two boxes of
                // height 31 that want 100 and 110 need 40 each: 100 + 110 - 40 = 170, so the stack
                // begins at 85, rounded down to 84, and the second box stands at 124. The taller
                // stack may now reach the one above, hence the loop.
                stack = {above.count + stack.count, above.sum + stack.sum - stack.count * above.height,
                         above.height + stack.height};
            }
            stacks.push_back(stack);
        }
        auto box = boxes.begin();
        for (const Stack& stack : stacks) {
            for (int32_t i = 0, top = stack.Top() & ~3; i < stack.count; ++i, ++box) {
                (*box)->top = top;
                top += (*box)->height + kBoxGap;
            }
        }
    }

    // A forward wire passes only the columns strictly between its ends: from 4 to 2 that is 3. One
    // that runs backwards leaves at the right and enters at the left, so the columns of its ends
    // count too.
    static bool RunsBehind(const Link& link, const Box& box) {
        if (link.from == &box || link.to == &box) return false;
        const bool isForward = link.from->column > link.to->column;
        if (box.column >= (isForward ? link.from : link.to)->column + !isForward ||
            box.column <= (isForward ? link.to : link.from)->column - !isForward)
            return false;
        const TPoint a = link.Start(), b = link.End();
        const auto at = [&](int32_t x) { return a.y + (b.y - a.y) * (x - a.x) / (b.x == a.x ? 1 : b.x - a.x); };
        const int32_t enters = at(box.left), leaves = at(box.left + box.width);
        return std::max(enters, leaves) > box.top - 4 && std::min(enters, leaves) < box.top + box.height + 4;
    }

    static bool Cross(const Link& one, const Link& other) {
        if (one.from->column <= other.to->column || other.from->column <= one.to->column) return false;
        // The sign tells on which side of the line through a and b the point p lies. Two wires
        // cross if each has its ends on both sides of the other; a shared port gives 0 and doesn't
        // count.
        const auto side = [](TPoint a, TPoint b, TPoint p) -> int64_t {
            return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x);
        };
        const TPoint a = one.Start(), b = one.End(), c = other.Start(), d = other.End();
        return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
    }

    // What is hard to read about a box's place, in pixels of slant.
    int32_t GetCost(const Box& box) const {
        constexpr int32_t kBehind = 150, kCrossing = 40;
        int32_t cost = 0;
        for (const Box* other : mColumns[box.column])
            if (other != &box && other->top < box.top + box.height + kBoxGap &&
                box.top < other->top + other->height + kBoxGap)
                return INT32_MAX;
        for (const Link& link : mLinks) {
            cost += kBehind * RunsBehind(link, box);
            if (link.from != &box && link.to != &box) continue;
            // The rise for each column passed: 60 pixels over two columns cost 30. The max keeps
            // wires within a column or backwards from dividing by zero or less.
            cost += std::abs(link.End().y - link.Start().y) / std::max(1, link.from->column - link.to->column);
            for (const Box& other : mBoxes) cost += kBehind * RunsBehind(link, other);
            for (const Link& other : mLinks) cost += kCrossing * Cross(link, other);
        }
        return cost;
    }

    // Moves a box up or down where that takes wires out from behind boxes.
    void ClearWires(Box& box) {
        const int32_t start = box.top;
        int32_t best = start, least = GetCost(box);
        // Steps count from the starting place, not from the best so far. Only a lower cost wins,
        // so among equals the shortest move stays, and up goes before down.
        for (int32_t step : {8, 16, 24, 40, 56, 72, 96, 128, 168}) {
            for (int32_t top : {start - step, start + step}) {
                box.top = top;
                const int32_t cost = GetCost(box);
                if (cost < least) least = cost, best = top;
            }
        }
        box.top = best;
    }

    std::vector<Box>& mBoxes;
    std::vector<Link> mLinks;
    std::vector<std::vector<Box*>> mColumns;
};

}  // namespace

void Diagram::Arrange(int32_t gap) {
    // Run takes the minimum of the boxes' tops, which needs at least one box.
    if (!boxes.empty()) Arrangement(*this).Run(gap);
}
