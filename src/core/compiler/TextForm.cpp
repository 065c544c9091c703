/*
 * Reads a graph written as text into a flat list of entries, by recursive descent. Read takes one
 * module after another, with or without a name in front. ReadModule adds an entry and reads its
 * inputs, which may be modules themselves, and then its properties. Each step takes what it
 * recognizes from the front of mRest. Names used as inputs are only noted and are connected when
 * the whole text is read, so a module may refer to a later one or to itself. Errors leave as
 * exceptions.
 */
#include "core/compiler/TextForm.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <map>
#include <optional>
#include <stdexcept>

#include "core/compiler/Graph.h"

namespace ZA::SEC {
namespace {

// The order is free, because a name counts only with its bracket behind it. The clock and the rate
// have no name here, as they are written SR.C and SR.R.
constexpr std::pair<std::string_view, Op> kOpNames[] = {{"Const", Op::kConst},
                                                        {"Add", Op::kAdd},
                                                        {"Subtract", Op::kSubtract},
                                                        {"Multiply", Op::kMultiply},
                                                        {"Divide", Op::kDivide},
                                                        {"Modulo", Op::kModulo},
                                                        {"Negate", Op::kNegate},
                                                        {"Absolute", Op::kAbsolute},
                                                        {"Minimum", Op::kMinimum},
                                                        {"Maximum", Op::kMaximum},
                                                        {"Square Root", Op::kSquareRoot},
                                                        {"Exp", Op::kExp},
                                                        {"Log", Op::kLog},
                                                        {"And", Op::kAnd},
                                                        {"Or", Op::kOr},
                                                        {"Xor", Op::kXor},
                                                        {"Not", Op::kNot},
                                                        {"Shift Left", Op::kShiftLeft},
                                                        {"Shift Right", Op::kShiftRight},
                                                        {"Compare", Op::kCompare},
                                                        {"Select", Op::kSelect},
                                                        {"Router", Op::kRouter},
                                                        {"Merge", Op::kMerge},
                                                        {"Latch", Op::kLatch},
                                                        {"Unit Delay", Op::kUnitDelay},
                                                        {"Array", Op::kArray},
                                                        {"Read", Op::kRead},
                                                        {"Write", Op::kWrite},
                                                        {"In", Op::kIn},
                                                        {"Out", Op::kOut}};

// The longer sign must stand before its own beginning: if "<" were tried first, "<=" would leave a
// "=" behind.
constexpr std::pair<std::string_view, Comparison> kComparisonNames[] = {
    {"<=", Comparison::kLessOrEqual},    {"<", Comparison::kLess},    {"=", Comparison::kEqual},
    {">=", Comparison::kGreaterOrEqual}, {">", Comparison::kGreater}, {"!=", Comparison::kNotEqual}};

class TextReader {
public:
    TextReader(std::string_view text, bool isAudio) : mRest(text) { mForm.list.isAudio = isAudio; }

    TextForm Read() {
        while (SkipBlanks(), !mRest.empty()) {
            // A type needs its bracket, so a module may even be named like one: in "Add = Add(a,
            // b)" the first word is a name.
            if (const std::optional<Op> op = TakeType()) {
                ReadModule(*op);
                continue;
            }
            const std::string_view name = TakeName();
            Expect("=");
            const std::optional<Op> op = TakeType();
            if (!op) Fail("a type is missing");
            const int32_t entry = ReadModule(*op);
            if (!mNamed.emplace(name, entry).second) Fail("a name is given twice");
            // A quoted name inside the module wins over the one before the "=".
            if (mForm.names[entry].empty()) mForm.names[entry] = name;
        }
        for (const Reference& reference : mReferences) {
            // Fail quotes from mRest, so this makes it show the unknown name instead of the end of
            // the text.
            mRest = reference.name;
            if (!mNamed.contains(reference.name)) Fail("no such name");
            // Only the entry is filled in. Which output is meant was already set by ReadInput.
            Entry(reference.entry).inputs[reference.input].entry = mNamed[reference.name];
        }
        return std::move(mForm);
    }

private:
    struct Reference {
        std::string_view name;
        int32_t entry, input;
    };

    [[noreturn]] void Fail(const std::string& why) const {
        throw std::logic_error(why + " at \"" + std::string(mRest.substr(0, 30)) + "\"");
    }
    // When only blanks are left nothing is found, and the minimum then removes them all.
    void SkipBlanks() { mRest.remove_prefix(std::min(mRest.find_first_not_of(" \t\r\n"), mRest.size())); }
    // Blanks are skipped even when the text does not match, so callers that try several texts lose
    // nothing by it.
    bool Take(std::string_view text) {
        SkipBlanks();
        if (!mRest.starts_with(text)) return false;
        mRest.remove_prefix(text.size());
        return true;
    }
    void Expect(std::string_view text) {
        if (!Take(text)) Fail(std::string(text) + " is missing");
    }
    std::string_view TakeFirst(size_t count) {
        const std::string_view taken = mRest.substr(0, count);
        mRest.remove_prefix(taken.size());
        return taken;
    }
    std::string_view TakeName() {
        SkipBlanks();
        // A dot ends a name, which leaves the ".1" of an output for ReadInput. The cast to
        // unsigned char is needed as isalnum is undefined for negative values.
        const auto end = std::ranges::find_if(mRest, [](unsigned char c) { return !std::isalnum(c) && c != '_'; });
        if (end == mRest.begin()) Fail("a name is missing");
        return TakeFirst(end - mRest.begin());
    }
    std::optional<double> TakeNumber() {
        SkipBlanks();
        double number = 0;
        // from_chars would also accept "inf" and "nan", so whatever begins with a letter is left
        // to be a name.
        if (mRest.empty() || std::isalpha(static_cast<unsigned char>(mRest[0]))) return {};
        const auto [end, error] = std::from_chars(mRest.data(), mRest.data() + mRest.size(), number);
        if (error != std::errc()) return {};
        TakeFirst(end - mRest.data());
        return number;
    }
    std::optional<Op> TakeType() {  // with its bracket
        const std::string_view before = mRest;
        for (const auto& [name, op] : kOpNames) {
            if (Take(name) && Take("(")) return op;
            // The name may have matched without a bracket, as "Add" does in "Address", so the text
            // is put back before the next try.
            mRest = before;
        }
        return {};
    }

    FlatEntry& Entry(int32_t entry) { return mForm.list.entries[entry]; }
    // Entries and names grow together, so one index serves both. Serials start at 1.
    int32_t AddEntry(Op op) {
        const auto entry = int32_t(mForm.list.entries.size());
        mForm.list.entries.emplace_back().op = op;
        mForm.names.emplace_back();
        Entry(entry).serial = entry + 1;
        return entry;
    }
    // All uses share one entry, which is made at the first of them.
    int32_t Only(Op op, int32_t& entry) { return entry >= 0 ? entry : entry = AddEntry(op); }

    int32_t ReadModule(Op op) {
        // The entry exists before its inputs are read, so an outer module precedes the inner ones.
        // "Add(Multiply(a, 2), 1)" gives Add 0, Multiply 1, the constant 2 at 2 and the constant 1
        // at 3.
        const int32_t entry = AddEntry(op);
        // Ports are numbered by their order in the text, apart for inputs and outputs.
        if (op == Op::kIn) Entry(entry).index = mInputs++;
        if (op == Op::kOut) Entry(entry).index = mOutputs++;
        std::vector<int32_t> constants;  // the inputs that have one
        // A module without inputs needs no semicolon: "In(Event)" goes straight to its properties.
        bool inProperties = InputCountOf(op) == 0;
        for (int32_t input = 0; !Take(")");) {
            if (Take(";")) {
                inProperties = true;
            } else if (Take("\"")) {
                // Without a closing quote this takes the whole rest, and Expect then fails.
                mForm.names[entry] = TakeFirst(mRest.find('"'));
                Expect("\"");
            } else if (inProperties) {
                ReadProperty(entry);
            } else if (input == InputCountOf(op)) {
                Fail("too many inputs");
            } else {
                // Inputs that are not written stay unconnected. To leave out an earlier one, "_"
                // keeps its place: in "Select(_, x)" x goes to the second input.
                if (ReadInput(entry, input)) constants.push_back(input);
                ++input;
            }
            Take(",");
        }
        // The type comes after the inputs, as in "Add(a, 1; Integer)", so the constant 1 can learn
        // its signal only now.
        for (int32_t input : constants)
            Entry(Entry(entry).inputs[input].entry).signal = InputSignalOf(op, Entry(entry).signal, input);
        // The size and the element type are properties too, so the table also has to wait until
        // here.
        if (op == Op::kArray) MakeTable(Entry(entry));
        return entry;
    }

    // Answers whether it is a number.
    bool ReadInput(int32_t entry, int32_t input) {
        // The source is built apart and stored at the end, because reading a nested module adds
        // entries to the list meanwhile.
        Source source;
        const std::optional<double> number = TakeNumber();
        if (number) {
            source.entry = AddEntry(Op::kConst);
            Entry(source.entry).constant.value = *number;
        } else if (Take("SR.C")) {
            // This has to be tried before names, since TakeName would stop at the dot and answer
            // "SR".
            source.entry = Only(Op::kClock, mClock);
        } else if (Take("SR.R")) {
            source.entry = Only(Op::kRate, mRate);
        } else if (const std::optional<Op> op = TakeType()) {
            source.entry = ReadModule(*op);
        } else if (const std::string_view name = TakeName(); name != "_") {
            // The entry stays open until Read connects the names.
            mReferences.push_back({name, entry, input});
        }
        // ".0" may be written but changes nothing. After a number neither applies: "3.1" is
        // already read as one number.
        if (!Take(".0") && Take(".1")) source.output = 1;
        Entry(entry).inputs[input] = source;
        return number.has_value();
    }

    void ReadProperty(int32_t index) {
        FlatEntry& entry = Entry(index);
        if (Take("Integer")) {
            entry.signal = Signal::kInt;
        } else if (Take("64 Bit")) {
            // This must come before TakeNumber, which would take the 64 as a value.
            entry.signal = Signal::kDouble;
        } else if (Take("Event")) {
            entry.isEvent = true;
        } else if (const std::optional<double> number = TakeNumber()) {
            // The meaning depends on the module: for an array it becomes the size in MakeTable.
            entry.constant.value = *number;
        } else if (!Take("Audio")) {
            // "Audio" is accepted and changes nothing. What is left must be a comparison.
            const auto found = std::ranges::find_if(kComparisonNames, [&](const auto& row) { return Take(row.first); });
            if (found == std::end(kComparisonNames)) Fail("no such property");
            entry.comparison = found->second;
        }
    }

    void MakeTable(FlatEntry& entry) {
        constexpr double kUsualSize = 1024, kLargestSize = 10'000'000;
        // 0.5 or no number gives 1024 elements, 2.7 is cut to 2, and 20 million becomes 10
        // million.
        const double size = entry.constant.value >= 1 ? std::min(entry.constant.value, kLargestSize) : kUsualSize;
        Table table{entry.signal, int32_t(size), nullptr};
        // The empty brackets at the end fill the new table with zeros.
        table.data = std::shared_ptr<const uint8_t[]>(new uint8_t[table.Bytes()]());
        // The number has served as the size and must not remain as a value. From here on the index
        // leads to the table.
        entry.constant = {};
        entry.index = int32_t(mForm.list.tables.size());
        mForm.list.tables.push_back(table);
    }

    std::string_view mRest;
    TextForm mForm;
    // The keys point into the text itself, so it must stay in place while reading.
    std::map<std::string_view, int32_t> mNamed;
    std::vector<Reference> mReferences;
    int32_t mInputs = 0, mOutputs = 0;
    // -1 until the text first asks for one.
    int32_t mClock = -1, mRate = -1;
};

}  // namespace

TextForm ReadTextForm(std::string_view text, bool isAudio) { return TextReader(text, isAudio).Read(); }

}  // namespace ZA::SEC
