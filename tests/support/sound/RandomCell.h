/*
 * Draws random but repeatable lists of operations: List first appends all entries and then wires
 * their inputs, so that a wire can also come from a later entry. Every choice goes through Below
 * on one generator, so a list depends on the seed and on all draws before it. One draw more or
 * less changes everything after it.
 */
#pragma once
#include <limits>
#include <random>

#include "core/compiler/Graph.h"

// Makes flat lists of all operations and signal types, wired by chance.
class RandomCell {
public:
    explicit RandomCell(uint32_t seed) : mRandom(seed) {}

    // The limit must be above zero: zero would divide by zero, and a negative one turns into a
    // huge unsigned number.
    int32_t Below(int32_t limit) { return int32_t(mRandom() % uint32_t(limit)); }
    bool Chance(int32_t percent) { return Below(100) < percent; }
    float Value() {
        constexpr float kInfinity = std::numeric_limits<float>::infinity();
        // Doubling 3e38f overflows, 1e-40f is subnormal, -2147483648 is the lowest int32_t and
        // 3e9f lies beyond its range.
        constexpr float kOdd[] = {-0.0f, kInfinity, -kInfinity,     std::numeric_limits<float>::quiet_NaN(),
                                  3e38f, 1e-40f,    -2147483648.0f, 3e9f};
        if (Chance(4)) return kOdd[Below(int32_t(std::size(kOdd)))];
        // Over all calls 4% are odd values, 24% zero, 36% whole numbers from -3 to 7, and 36%
        // multiples of 1/137 up to about 7.3 either way.
        return Chance(25) ? 0 : Chance(50) ? float(Below(11) - 3) : float(Below(2001) - 1000) / 137;
    }

    // Most wires come from the modules just before; the given share comes from anywhere, and makes loops.
    ZA::SEC::FlatList List(int32_t modules, bool isAudio, int32_t percentFromAnywhere, bool withDoubles) {
        using namespace ZA::SEC;
        FlatList list;
        list.isAudio = isAudio;
        // A parent is drawn from the solids already in the list, so it precedes its child and the
        // new ones form no ring.
        for (int32_t solid = Chance(20) ? 3 : 0; solid > 0; --solid)
            list.solidParents.push_back(Below(int32_t(list.solidParents.size())));
        const auto signal = [&] {
            return withDoubles && Chance(25) ? Signal::kDouble : Chance(25) ? Signal::kInt : Signal::kFloat;
        };
        const auto add = [&](Op op, int32_t index = 0) {
            FlatEntry& entry = list.entries.emplace_back();
            entry.op = op;
            entry.index = index;
            entry.signal = signal();
            entry.comparison = Comparison(Below(6));
            entry.isEvent = Chance(60);
            entry.serial = Below(1000);
            entry.solid = op < Op::kIn ? Below(int32_t(list.solidParents.size())) : 0;
            entry.constant.value = Value();
        };
        const int32_t arrays = 2;
        for (int32_t i = 0; i < arrays; ++i) {
            // The arrays come first, so that entry number and table number agree; the wires of
            // kRead and kWrite rely on that.
            add(Op::kArray, i);
            list.tables.push_back(RandomTable(signal()));
        }
        add(Op::kClock);
        add(Op::kRate);
        for (int32_t port = 0, count = 1 + Below(4); port < count; ++port) add(Op::kIn, port);
        for (int32_t i = 0; i < modules; ++i) {
            const auto op = Chance(15) ? (Chance(60) ? Op::kRouter : Op::kMerge) : Op(1 + Below(int32_t(Op::kWrite)));
            // Another array would have no table, so a delay takes its place.
            add(op == Op::kArray ? Op::kUnitDelay : op);
        }
        for (int32_t port = 0, count = 1 + Below(5); port < count; ++port) add(Op::kOut, port);

        const auto count = int32_t(list.entries.size());
        for (int32_t i = 0; i < count; ++i) {
            FlatEntry& entry = list.entries[i];
            for (int32_t k = 0; k < InputCountOf(entry.op); ++k) {
                if (Chance(k == ClockInputOf(entry.op) ? 30 : 4)) continue;
                const bool anywhere = Chance(entry.op == Op::kUnitDelay && k == 0 ? 60 : percentFromAnywhere);
                // For i = 10 a near wire comes from entries 6 to 9, a wider one from 0 to 9: both
                // are earlier, so neither closes a loop.
                const int32_t from = anywhere ? Below(count) : i - 1 - Below(Chance(60) ? std::min(i, 4) : i);
                // An operation without outputs counts as having one, since Below can't take zero.
                entry.inputs[k] = {from, Below(std::max(OutputCountOf(list.entries[from].op), 1)), entry.solid};
                if (k == 0 && (entry.op == Op::kRead || entry.op == Op::kWrite))
                    entry.inputs[k] = {Below(arrays), 0, 0};
            }
        }
        return list;
    }

private:
    ZA::SEC::Table RandomTable(ZA::SEC::Signal element) {
        using ZA::SEC::Signal;
        ZA::SEC::Table table{element, 1 + Below(7), nullptr};
        // The argument only carries the element type. Whole numbers divide without a remainder, so
        // they run from -33 to 33.
        const auto fill = [&]<class T>(T) {
            const std::shared_ptr<T[]> elements(new T[table.count]);
            for (int32_t i = 0; i < table.count; ++i) elements[i] = T(Below(200) - 100) / T(3);
            table.data = elements;
        };
        element == Signal::kInt ? fill(int32_t{}) : element == Signal::kFloat ? fill(float{}) : fill(double{});
        return table;
    }

    std::mt19937 mRandom;
};
