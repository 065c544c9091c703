/*
 * Edits core structures and turns them into text, so that two states can be compared, for example
 * before an edit and after its undo. The description walks down into macros, and so does the
 * random edit, which draws all its choices from a seed that the caller keeps. Edits go through the
 * structure's own selecting, connecting and deleting. An instrument can be had on its own, with
 * its studio and undo history.
 */
#include "support/sound/CoreStructures.h"

#include <map>
#include <sstream>

#include "core/model/Instrument.h"
#include "model/graph/K5XData.h"

namespace TestCore {

using namespace ZA::SD;

// Deleting works on the selection, so whatever was selected in this structure before is no longer
// selected.
void Delete(const SDI::Module& module) {
    const SDI::Structure structure = module.GetStructure();
    structure.SelectOnlyModule(module);
    structure.DeleteSelected();
}

static void DescribeModule(std::ostream& out, const SDI::Module& module) {
    out << module.GetName() << " " << module.GetShortText() << " at " << module.GetPosition().x << ","
        << module.GetPosition().y;
    for (const SDI::Property& property : module.GetProperties().GetProperties()) {
        out << " " << property.GetName() << "=";
        // A table enters with its size in bytes, not with its cells.
        if (property.GetValueType() == kStringValue)
            out << property.GetString();
        else if (property.GetValueType() == kTableValue)
            out << property.GetArray().GetByteSize();
        else
            out << property.GetFloat();
    }
    // Describe and this function call each other, one level for each macro inside another.
    if (module.IsMacro()) out << " {\n" << Describe(module.GetInnerStructure()) << "}";
    out << "\n";
}

std::string Describe(const SDI::Structure& structure) {
    std::ostringstream out;
    // Input pins come first, then output pins, then the rest in stored order. The place in this
    // list is the module's number in the wire lines, since names need not be unique.
    std::vector<SDI::Module> modules = structure.GetModules(kInputPin);
    for (const SDI::Module& pin : structure.GetModules(kOutputPin)) modules.push_back(pin);
    for (const auto& module : structure.Get()->mModules)
        if (!module->IsPin()) modules.emplace_back(module.get());
    std::map<SDI::Module, size_t> places;
    // All modules are numbered before the first line is written, because a wire may come from a
    // module further down. Input 1 fed by output 0 of the third module reads "1 from 2.0".
    for (const SDI::Module& module : modules) places.emplace(module, places.size());
    for (const SDI::Module& module : modules) {
        DescribeModule(out, module);
        for (int32_t i = 0; i < module.GetInputCount(); ++i) {
            if (const SDI::Connection wire = module.GetInputPin(i).GetConnection())
                out << "  " << i << " from " << places.at(wire.GetSourcePin().GetModule()) << "."
                    << wire.GetSourcePin().GetIndex() << " offset " << wire.GetTerminalOffset() << "\n";
        }
    }
    out << "board " << structure.GetBoardRect().value_or(TRect()).right << "\n";
    return out.str();
}

// Each member is made from the one before it, so their order in the struct matters.
LoneCell::LoneCell(bool isAudio)
    : studio(K5XData::ConfigureCodeTarget()),
      instrument(studio.CreateInstrument(isAudio)),
      root(instrument.GetRootStructure()),
      history(instrument.GetUndoBuffer()) {
    instrument.Get()->CompleteSetup();
}

void LoneCell::Compile() {
    // Units are delivered only after the compiler has finished, or those still being compiled
    // would be left out.
    studio.WaitUntilCompilerIdle();
    studio.DeliverCompiledUnits();
}

void EditAtRandom(const SDI::Structure& structure, uint32_t& seed) {
    // Steps the seed and drops its low 8 bits, which repeat after short periods in such a
    // generator. Seed 0 becomes 1013904223, shifted 3960563, so pick(16) gives 3. A count of 0
    // gives 0 and leaves the seed alone.
    const auto pick = [&](size_t count) {
        return count ? int32_t(((seed = seed * 1664525 + 1013904223) >> 8) % count) : 0;
    };
    // An empty list gives an empty handle, so the edits below may be tried with no module,
    // property or wire at all.
    const auto any = [&](const auto& list) {
        return list.empty() ? std::decay_t<decltype(list[0])>() : list[pick(list.size())];
    };
    std::vector<SDI::Module> modules;
    for (PinRole role : {kOrdinary, kInputPin, kOutputPin})
        for (const SDI::Module& module : structure.GetModules(role)) modules.push_back(module);
    const SDI::Module a = any(modules), b = any(modules);
    // Three times in four a macro passes the edit on to its inside, where the same may happen
    // again.
    if (a.IsMacro() && pick(4)) return EditAtRandom(a.GetInnerStructure(), seed);
    const SDI::InputPin input = a.GetInputPin(pick(a.GetInputCount()));
    const SDI::OutputPin output = b.GetOutputPin(pick(b.GetOutputCount()));
    switch (pick(16)) {
        case 0:
        case 1: AddModule(structure, 1 + pick(IM::kArrayOut)); break;
        case 2: AddModule(structure, IM::kMacro); break;
        case 3:
        case 4: AddModule(structure, IM::kIn + pick(2), "p" + std::to_string(pick(100))); break;
        case 5:
            // Deletes one module or two, together with a wire that need not touch either.
            structure.SelectOnlyModule(a);
            if (pick(2)) b.SetSelected(true);
            any(structure.GetConnections()).SetSelected(true);
            structure.DeleteSelected();
            break;
        case 6: structure.Connect(input, structure.CreateQuickConst(input.GetSignalType()).GetOutputPin(0)); break;
        case 7: {
            // Puts a bus between output and input, then shifts the end of the wire into it by 0 to
            // 29.
            const SDI::Module bus = structure.CreateQuickBus("Bus", output.GetSignalType());
            structure.Connect(bus.GetInputPin(0), output);
            structure.Connect(input, bus.GetOutputPin(0));
            bus.GetInputPin(0).GetConnection().SetTerminalOffset(pick(30));
            break;
        }
        case 8:
            structure.Connect(input,
                              structure.CreateBusPickup().CreateMemberPickup(0, BusMember(pick(2))).GetOutputPin(0));
            break;
        case 9: structure.MovePinAfter(a, pick(2) ? b : SDI::Module()); break;
        case 10:
            a.SetPosition({pick(500), pick(500)});
            structure.SetBoardRect({0, 0, 200 + pick(100), 150});
            break;
        case 11:
        case 12: {
            const SDI::Property property = any(a.GetProperties().GetProperties());
            // SetInt is tried only if the property doesn't take the text.
            property.SetString("n" + std::to_string(pick(100))) || property.SetInt(pick(4));
            break;
        }
        // The remaining 3 of 16 draws. Both ends may be on the same module, so loops are tried as
        // well.
        default: structure.Connect(input, output);
    }
}

}  // namespace TestCore
