/*
 * Holds the table of module types with their texts, pins and properties, from which the insert
 * menus are built and in which a type is found by its id. Helpers build the arithmetic, bitwise
 * and terminal entries, which share a shape, and the others are written out. MakeModuleTypes runs
 * once, at the first GetModuleTypes, and FindModuleType searches that same table, so a pointer to
 * an entry stays valid for the rest of the run.
 */
#include "core/types/ModuleTypes.h"

namespace ZA::SD::IM {

namespace {

// Leaves out the signal type, so Square Root, Exp and Log have a precision but no choice between
// integers and floats.
constexpr PropertyMask kFloats = MaskOf(kPrecisionProperty);
constexpr PropertyMask kNumbers = MaskOf(kSignalTypeProperty, kPrecisionProperty);
constexpr PropertyMask kTexts = MaskOf(kNameProperty, kInfoProperty);

// GetNode compares a type's group by its text with the menu's last entry. Sharing these constants
// keeps the spelling the same across a group, which a typo would split in two.
constexpr const char *kArithmeticGroup = "Arithmetic", *kBitGroup = "Bit", *kFlowGroup = "Flow";
constexpr const char* kMemoryGroup = "Memory";

// Pins that name no signal here get PinType's default, which Arithmetic leaves as it is and
// Bitwise overrides in its copies.
constexpr PinType kFirst{"A", "The first operand."}, kSecond{"B", "The second operand."};
constexpr PinType kOperand{"In", "The operand."}, kResult{"Out", "The result."};
// The same pin serves Latch, Unit Delay, Read and Write, so a change here shows at all four.
constexpr PinType kClockInput{"Clk", "Acts whenever this input fires. Left free, it is SR.C.", PinType::kFloat};
constexpr PinType kArrayInput{"Array", "The array, from an Array module.", PinType::kAnyArray};
constexpr PinType kIndexInput{"Index", "Which element; the first is 0.", PinType::kInteger};
// Modulo 32 means that 33 places count as 1, and 32 as none.
constexpr PinType kShifted{"In", "The bits to shift."}, kPlaces{"N", "By how many places, modulo 32."};

ModuleType Arithmetic(TypeId id, const char* name, const char* text, const char* info, std::vector<PinType> inputs,
                      PropertyMask properties = kNumbers) {
    // Fills ModuleType by position, so the order here must follow its declaration; a field
    // inserted there would shift the values behind it.
    return {id, name, kArithmeticGroup, text, kNoIcon, info, std::move(inputs), {kResult}, properties};
}

ModuleType Bitwise(TypeId id, const char* name, const char* text, const char* info, std::vector<PinType> inputs) {
    // Names no properties, unlike Arithmetic, whose default is kNumbers: the signals are fixed to
    // integers below.
    ModuleType type{id, name, kBitGroup, text, kNoIcon, info, std::move(inputs), {kResult}};
    // The pins were copied into the type, so kFirst and the other shared constants stay as they
    // are for Arithmetic.
    for (PinType& input : type.inputs) input.signal = PinType::kInteger;
    type.outputs[0].signal = PinType::kInteger;
    return type;
}

ModuleType Terminal(TypeId id, const char* name, Icon icon, PinRole role, PinType::Signal signal, const char* info,
                    PropertyMask properties) {
    // Adding kTexts here gives Array In and Array Out, which pass 0, a name and an info all the
    // same.
    ModuleType type{
        .id = id, .name = name, .icon = icon, .info = info, .properties = kTexts | properties, .role = role};
    (role == kInputPin ? type.outputs : type.inputs).push_back({"", info, signal});
    // Seen from inside, an input of the cell is a source for wires, so a terminal with kInputPin
    // gets an output and one with kOutputPin an input. The conditional yields the vector itself
    // and not a copy, so the pin lands in the type. For In that is one unnamed output with the
    // same info text as the module.
    return type;
}

// The order matters: GetNode starts a new submenu when the group differs from the last entry's, so
// the types of a group have to stand together. If the structure allows them all, the menu without
// terminals reads Const, Arithmetic, Bit, Flow, Memory, Macro, where Const and Macro have no group
// and stand beside the submenus. The quick types and the pickups have kinds other than kShown and
// are left out there.
std::vector<ModuleType> MakeModuleTypes() {
    // An id has to be unique, because FindModuleType returns the first match, and not negative,
    // because a menu entry with a type below 0 counts as a group. The entries that name their
    // fields must keep to the order of declaration, and fields left out take their defaults.
    return {
        {.id = kConst,
         .name = "Const",
         .info = "A constant. It fires once, at the start.",
         .outputs = {{"Out", "The value."}},
         .properties = kNumbers | MaskOf(kValueProperty)},

        Arithmetic(kAdd, "Add", "+", "A plus B.", {kFirst, kSecond}),
        Arithmetic(kSubtract, "Subtract", "-", "A minus B.", {kFirst, kSecond}),
        Arithmetic(kMultiply, "Multiply", "x", "A times B.", {kFirst, kSecond}),
        Arithmetic(kDivide, "Divide", "/", "A divided by B; 0 when B is 0. Integers are cut toward zero.",
                   {kFirst, kSecond}),
        Arithmetic(kModulo, "Modulo", "mod",
                   "What is left of A after taking out B as often as it fits: between 0 and B, and 0 when B is 0. "
                   "Floats can round up to B itself, so wrap indexes as integers.",
                   {kFirst, kSecond}),
        Arithmetic(kNegate, "Negate", "-x", "Flips the sign.", {kOperand}),
        Arithmetic(kAbsolute, "Absolute", "|x|", "Clears the sign.", {kOperand}),
        Arithmetic(kMinimum, "Minimum", "min", "The smaller of A and B.", {kFirst, kSecond}),
        Arithmetic(kMaximum, "Maximum", "max", "The larger of A and B.", {kFirst, kSecond}),
        Arithmetic(kSquareRoot, "Square Root", "sqrt", "The square root; 0 for what is below 0.", {kOperand}, kFloats),
        Arithmetic(kExp, "Exp", "2^x", "2 to the power of In, to seven digits. Whole numbers are exact.", {kOperand},
                   kFloats),
        Arithmetic(kLog, "Log", "log2", "The logarithm to base 2, to seven digits; -126 for 0 and what is below.",
                   {kOperand}, kFloats),

        Bitwise(kAnd, "And", "and", "The bits that are set in both A and B.", {kFirst, kSecond}),
        Bitwise(kOr, "Or", "or", "The bits that are set in A or in B.", {kFirst, kSecond}),
        Bitwise(kXor, "Xor", "xor", "The bits that are set in either A or B, but not in both.", {kFirst, kSecond}),
        Bitwise(kNot, "Not", "not", "Flips every bit.", {kOperand}),
        Bitwise(kShiftLeft, "Shift Left", "<<", "Shifts the bits up. Zeros come in.", {kShifted, kPlaces}),
        Bitwise(kShiftRight, "Shift Right", ">>", "Shifts the bits down. Zeros come in.", {kShifted, kPlaces}),

        {.id = kCompare,
         .name = "Compare",
         .group = kFlowGroup,
         .info = "Compares A with B in the way that its Type says.",
         .inputs = {kFirst, kSecond},
         .outputs = {{"Out", "1 when the comparison holds, else 0.", PinType::kInteger}},
         .properties = kNumbers | MaskOf(kComparisonProperty)},
        {.id = kSelect,
         .name = "Select",
         .group = kFlowGroup,
         .icon = kSelectIcon,
         .info = "Chooses one of two values: A when Ctl is 0, else B.",
         .inputs = {{"A", "The value when Ctl is 0."},
                    {"B", "The value when Ctl is not 0."},
                    {"Ctl", "Which of the two.", PinType::kInteger}},
         .outputs = {{"Out", "The chosen value."}},
         .properties = kNumbers},
        {.id = kRouter,
         .name = "Router",
         .group = kFlowGroup,
         .icon = kRouterIcon,
         .info = "Passes In to one of two outputs. Only that one fires, and only when In does.",
         .inputs = {{"In", "What is passed on."}, {"Ctl", "Which output. It triggers nothing.", PinType::kInteger}},
         .outputs = {{"0", "In, when Ctl is 0."}, {"1", "In, when Ctl is not 0."}},
         .properties = kNumbers},
        {.id = kMerge,
         .name = "Merge",
         .group = kFlowGroup,
         .icon = kMergeIcon,
         .info = "Passes on whichever input fires; B when both do.",
         .inputs = {{"A", "Passed on unless B fires with it."}, {"B", "Passed on whenever it fires."}},
         .outputs = {{"Out", "The input that fired."}},
         .properties = kNumbers},

        {.id = kLatch,
         .name = "Latch",
         .group = kMemoryGroup,
         .icon = kLatchIcon,
         .info = "Takes over In and fires when Clk does.",
         .inputs = {{"In", "The value to take over. It triggers nothing."}, kClockInput},
         .outputs = {{"Out", "In, as it was at the last Clk."}},
         .properties = kNumbers},
        {.id = kUnitDelay,
         .name = "Unit Delay",
         .group = kMemoryGroup,
         .icon = kUnitDelayIcon,
         .info = "On Clk it gives what In was at the Clk before. What isn't finite is stored as 0.",
         .inputs = {{"In", "The value to remember. It triggers nothing."}, kClockInput},
         .outputs = {{"Out", "In, one Clk late."}},
         .properties = kNumbers},
        {.id = kArray,
         .name = "Array",
         .group = kMemoryGroup,
         .icon = kArrayIcon,
         .info = "A table of numbers for Read and Write. When it is written, every voice has a copy of its own.",
         .outputs = {{"Array", "The array, for Read and Write.", PinType::kTable},
                     {"Size", "How many elements it has.", PinType::kInteger}},
         .properties = MaskOf(kTableProperty)},
        {.id = kRead,
         .name = "Read",
         .group = kMemoryGroup,
         .icon = kReadIcon,
         .info = "On Clk it gives an element as it was before this run; 0 for an index outside the array.",
         .inputs = {kArrayInput, kIndexInput, kClockInput},
         .outputs = {{"Out", "The element."}},
         .properties = kNumbers},
        {.id = kWrite,
         .name = "Write",
         .group = kMemoryGroup,
         .icon = kWriteIcon,
         .info = "On Clk it stores In when the run ends; nothing for an index outside the array.",
         .inputs = {kArrayInput, kIndexInput, {"In", "The value to store. It triggers nothing."}, kClockInput},
         .properties = kNumbers},

        {.id = kMacro,
         .name = "Macro",
         .info = "A structure of its own in one box. Double-click to open it.",
         .properties = kTexts | MaskOf(kSolidProperty, kLookProperty, kIconProperty, kPinAlignmentProperty)},

        Terminal(kIn, "In", kInIcon, kInputPin, PinType::kOwn, "An input of the cell or macro.",
                 kNumbers | MaskOf(kSignalModeProperty)),
        Terminal(kOut, "Out", kOutIcon, kOutputPin, PinType::kOwn, "An output of the cell or macro.", kNumbers),
        Terminal(kArrayIn, "Array In", kArrayInIcon, kInputPin, PinType::kAnyArray, "Takes an array into the macro.",
                 0),
        Terminal(kArrayOut, "Array Out", kArrayOutIcon, kOutputPin, PinType::kAnyArray,
                 "Hands an array out of the macro.", 0),

        {.id = kQuickBus,
         .name = "Quick Bus",
         .info = "A wire with a name.",
         .inputs = {{"In", "What the bus carries."}},
         .outputs = {{"Out", "What the bus carries."}},
         .properties = MaskOf(kNameProperty),
         .fixedProperties = kNumbers | MaskOf(kCarriesArrayProperty),
         .kind = kQuickBusKind},
        {.id = kQuickConst,
         .name = "Quick Const",
         .info = "A constant at an input.",
         .outputs = {{"Out", "The value."}},
         .properties = MaskOf(kValueProperty),
         .fixedProperties = kNumbers,
         .kind = kQuickConstKind},
        {.id = kBusPickup,
         .name = "Bus Pickup",
         .info = "The sample-rate bus.",
         .outputs = {{"SR", "The clock and the rate.", PinType::kBus}},
         .kind = kPickupKind},
        {.id = kMemberPickup,
         .name = "Member Pickup",
         .info = "SR.C fires with every sample, SR.R is the sample rate in Hz.",
         .inputs = {{"SR", "The sample-rate bus.", PinType::kBus}},
         .outputs = {{"Out", "The member.", PinType::kFloat}},
         .fixedProperties = MaskOf(kMemberProperty),
         .kind = kPickupKind},
    };
}

}  // namespace

std::span<const ModuleType> GetModuleTypes() {
    // The language has this built once, even when several threads make the first call together.
    // The vector is const and never reallocates, which keeps the spans and the pointers from
    // FindModuleType valid.
    static const std::vector<ModuleType> types = MakeModuleTypes();
    return types;
}

// Searches from the front. An unknown id, such as the -1 of a menu group, gives null, so callers
// have to check before they use the result.
const ModuleType* FindModuleType(int32_t id) {
    for (const ModuleType& type : GetModuleTypes())
        if (type.id == id) return &type;
    return nullptr;
}

}  // namespace ZA::SD::IM
