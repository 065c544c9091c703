/*
 * Turns a text into modules and wires of a structure, with small helpers that also work one module
 * at a time. BuildFromText parses the text into a flat list, adds a module or a pickup per entry
 * and then wires them. The result is indexed like the entries, which is what lets an input name
 * its source by number.
 */
#include "core/model/BuildStructure.h"

#include "core/compiler/TextForm.h"

namespace ZA::SD {

// A module that the structure refuses is destroyed here, so a failed call leaves no loose module
// behind.
SDI::Module AddModule(const SDI::Structure& structure, int32_t type, const std::string& name) {
    SDI::Module module = structure.CreateModule(IM::FindModuleType(type)->role, type);
    if (!name.empty()) module.GetProperties().FindNameProperty().SetString(name);
    if (!module.Attach()) module.Destroy();
    return module;
}

bool Connect(const SDI::Module& from, int32_t output, const SDI::Module& to, int32_t input) {
    return to.GetStructure().Connect(to.GetInputPin(input), from.GetOutputPin(output));
}

// The value property takes a fraction; the others are set as integers, so 2.7 becomes 2.
void SetNumber(const SDI::Module& module, PropertyId id, double value) {
    const SDI::Property property = module.GetProperties().Find(id);
    id == kValueProperty ? property.SetFloat(value) : property.SetInt(int32_t(value));
}

static SDI::Module AddEntry(const SDI::Structure& structure, const SEC::FlatList& list, const SEC::FlatEntry& entry,
                            const std::string& name) {
    // In the order of SEC::Signal, which indexes it here and for the elements of a table.
    const SignalType types[] = {kFloatSignal, kDoubleSignal, kIntegerSignal};
    // Clock and rate are members of a bus pickup, not modules of a type, and return before the
    // properties are set.
    if (entry.op == SEC::Op::kClock || entry.op == SEC::Op::kRate)
        return structure.CreateBusPickup().CreateMemberPickup(0,
                                                              entry.op == SEC::Op::kRate ? kRateMember : kClockMember);
    const SDI::Module module = entry.op == SEC::Op::kConst ? structure.CreateQuickConst(types[int(entry.signal)])
                                                           : AddModule(structure, int32_t(entry.op), name);
    SetNumber(module, kSignalTypeProperty, entry.signal == SEC::Signal::kInt);
    SetNumber(module, kPrecisionProperty, types[int(entry.signal)].precision);
    SetNumber(module, kSignalModeProperty, entry.isEvent);
    SetNumber(module, kValueProperty, entry.constant.value);
    SetNumber(module, kComparisonProperty, int(entry.comparison));
    if (entry.op == SEC::Op::kArray) {
        const SEC::Table& table = list.tables[entry.index];
        module.GetProperties().Find(kTableProperty).SetArray({table.count, types[int(table.element)]});
    }
    return module;
}

std::vector<SDI::Module> BuildFromText(const SDI::Structure& structure, const std::string& text, bool isAudio) {
    const SEC::TextForm form = SEC::ReadTextForm(text, isAudio);
    const auto& entries = form.list.entries;
    std::vector<SDI::Module> modules(entries.size());
    // Pass -1 adds what isn't a pin, pass 0 the pins with index 0, pass 1 those with index 1.
    for (int32_t port = -1; port < SEC::kMaxPorts; ++port) {  // the pins last, in their order
        for (size_t i = 0; i < entries.size(); ++i) {
            const bool isPin = entries[i].op == SEC::Op::kIn || entries[i].op == SEC::Op::kOut;
            if (port == (isPin ? entries[i].index : -1))
                modules[i] = AddEntry(structure, form.list, entries[i], form.names[i]);
        }
    }
    // Wires wait until all modules exist, as an entry may take its input from a later one.
    for (size_t i = 0; i < entries.size(); ++i)
        for (int32_t k = 0; k < SEC::kMaxInputs; ++k)
            if (const SEC::Source& source = entries[i].inputs[k]; source.IsConnected())
                Connect(modules[source.entry], source.output, modules[i], k);
    return modules;
}

}  // namespace ZA::SD
