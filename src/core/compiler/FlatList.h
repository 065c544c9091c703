#pragma once
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <vector>

namespace ZA::SEC {

// The elementary operations. Up to kOut the numbers are the module types' ids in files. Inputs, in order, stand behind.
enum class Op : uint8_t {
    kConst = 1,
    kAdd,  // A, B; so do all others with two inputs
    kSubtract,
    kMultiply,
    kDivide,
    kModulo,
    kNegate,
    kAbsolute,
    kMinimum,
    kMaximum,
    kSquareRoot,
    kExp,
    kLog,
    kAnd,
    kOr,
    kXor,
    kNot,
    kShiftLeft,  // In, N
    kShiftRight,
    kCompare,
    kSelect,  // A, B, Ctl
    kRouter,  // In, Ctl; two outputs
    kMerge,
    kLatch,      // In, Clk
    kUnitDelay,  // In, Clk
    kArray,      // outputs: Array, Size
    kRead,       // Array, Index, Clk
    kWrite,      // Array, Index, In, Clk
    kIn = 30,    // a port of the cell; the pins of macros dissolve
    kOut,
    kClock = 100,  // SR.C; a list may have any number of these two
    kRate,         // SR.R
    kConvert,      // in no list: the compiler puts it into wires
};

enum class Signal : uint8_t { kFloat, kDouble, kInt };
enum class Comparison : uint8_t { kLess, kLessOrEqual, kEqual, kNotEqual, kGreaterOrEqual, kGreater };

constexpr int32_t kMaxPorts = 40;  // on each side of a cell
constexpr int32_t kMaxInputs = 4;  // of an operation

constexpr size_t SizeOf(Signal signal) { return signal == Signal::kDouble ? 8 : 4; }

// What feeds an input.
struct Source {
    int32_t entry = -1;  // in the list; -1: nothing
    int32_t output = 0;
    int32_t within = 0;  // the innermost solid macro that holds the whole wire; 0: none

    bool IsConnected() const { return entry >= 0; }
    bool operator==(const Source&) const = default;
};

// The elements of an Array. Nobody writes them while they are shared: running code reads them.
struct Table {
    Signal element = Signal::kFloat;
    int32_t count = 0;
    std::shared_ptr<const void> data;

    size_t Bytes() const { return size_t(count) * SizeOf(element); }
    bool operator==(const Table& other) const {
        return element == other.element && count == other.count &&
               (data == other.data || count == 0 || std::memcmp(data.get(), other.data.get(), Bytes()) == 0);
    }
};

struct Constant {
    double value = 0;  // rounded or cut to the entry's signal type
    bool operator==(const Constant& other) const {
        return std::bit_cast<uint64_t>(value) == std::bit_cast<uint64_t>(other.value);
    }
};

// A port keeps its name when it moves to another place. That changes nothing in the sound, so all names are equal.
struct PortName {
    int32_t serial = 0;
    bool operator==(const PortName&) const { return true; }
};

struct FlatEntry {
    Op op = Op::kConst;
    Signal signal = Signal::kFloat;             // what it computes in; ignored where the operation knows one type only
    Comparison comparison = Comparison::kLess;  // kCompare
    bool isEvent = false;                       // kIn of an audio cell
    int32_t index = 0;                          // kIn, kOut: the port; kArray: the table
    PortName port;                              // kIn, kOut
    int32_t serial = 0;                         // orders Writes and settles ties
    int32_t solid = 0;                          // the innermost solid macro around it; 0: none
    Constant constant;                          // kConst
    std::array<Source, kMaxInputs> inputs;

    bool operator==(const FlatEntry&) const = default;
};

// A cell without its macros, pins and buses: all that the compiler sees. Equal lists sound the same.
// The entries stand in any order. Every port has one kIn or kOut, wired or not. Wires convert between signal types by
// themselves; a macro's pin that converts is a kMerge of its type with only A wired.
struct FlatList {
    bool isAudio = true;
    std::vector<FlatEntry> entries;
    std::vector<Table> tables;
    std::vector<int32_t> solidParents = {0};  // per solid macro, the one around it, which has a lower number

    bool operator==(const FlatList&) const = default;
};

// An input that gets its value a run late because it closes a loop.
struct LoopMark {
    enum Bits : int32_t { kDelayed = 1, kInEventPart = 2 };
    int32_t entry;
    int32_t input;
    int32_t bits;

    bool operator==(const LoopMark&) const = default;
};

}  // namespace ZA::SEC
