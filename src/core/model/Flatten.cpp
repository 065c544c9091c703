/*
 * Turns the tree of nested structures into one flat list of entries for the compiler, and carries
 * the compiler's loop marks back onto the inputs of the modules. A first walk gives the computing
 * modules their entries and sets pins and buses that only pass a value on aside. These are then
 * resolved to the entry that feeds them, and last the inputs of the computing modules are filled
 * in. The results stay in mEntry and mPassed of the modules, where FindFlatSource and
 * SetCompileMarks read them, so Flatten has to run before either.
 */
#include "core/model/Flatten.h"

#include <algorithm>
#include <map>
#include <utility>

#include "core/model/Instrument.h"
#include "core/model/Messages.h"

namespace ZA::SD {

// Describe casts a module's type id straight to an op, so both enums must keep the same numbers.
// These four are checked as samples.
static_assert(int(SEC::Op::kConst) == IM::kConst && int(SEC::Op::kWrite) == IM::kWrite &&
              int(SEC::Op::kIn) == IM::kIn && int(SEC::Op::kOut) == IM::kOut);

namespace {

SEC::Signal ToSignal(const SignalType& type) {
    if (type.kind == SignalType::kInteger) return SEC::Signal::kInt;
    return type.precision == SignalType::k64Bit ? SEC::Signal::kDouble : SEC::Signal::kFloat;
}

void CollectModules(Structure& structure, std::vector<Module*>& modules) {
    for (const auto& module : structure.mModules) {
        modules.push_back(module.get());
        if (module->mpInner) CollectModules(*module->mpInner, modules);
    }
}

// Good for one run: Run moves the list out at its end.
class Flattener {
public:
    SEC::FlatList Run(Instrument& instrument) {
        mList.isAudio = instrument.mIsAudio;
        CollectModules(instrument.mRoot, mOrigins);  // only to know their number: growing costs more than all the rest
        mList.entries.reserve(mOrigins.size());
        mComputing.reserve(mOrigins.size());
        // The capacity stays, and from here on the vector holds the module behind each entry.
        mOrigins.clear();
        AddStructure(instrument.mRoot, 0);
        // Needs the finished walk: mChain points into mPassing, which must not grow any more.
        for (size_t i = 0; i < mPassing.size(); ++i) Dissolve(i);
        // Comes last because a wire may start at a module with a later entry, or at a conversion,
        // and conversions are added only while dissolving.
        for (const Placed& placed : mComputing)
            for (int32_t i = 0; i < placed.module->CountOwnInputs(); ++i)
                mList.entries[placed.module->mEntry].inputs[i] = FindSource({placed.module, i}, placed.solid);
        return std::move(mList);
    }

private:
    struct Placed {
        Module* module;
        int32_t solid;       // the innermost solid macro around it
        int32_t inputSolid;  // and around the wire into it
        bool isVisited = false;
    };

    // A solid macro takes its number before anything inside it does, so an inner one has the
    // higher number. The wire into an input pin lies outside the macro and gets outerSolid; the
    // wire into an output pin lies inside.
    void AddStructure(Structure& structure, int32_t outerSolid) {
        int32_t solid = outerSolid;
        if (structure.mpOwner && structure.mpOwner->mSettings.isSolid) {
            solid = int32_t(mList.solidParents.size());
            mList.solidParents.push_back(outerSolid);
        }
        for (Module* pin : structure.GetPins(kInputPin)) AddModule({pin, solid, outerSolid});
        for (Module* pin : structure.GetPins(kOutputPin)) AddModule({pin, solid, solid});
        for (const auto& module : structure.mModules)
            if (!module->IsPin()) AddModule({module.get(), solid, solid});
    }

    // Clears what an earlier run left in the module, then sorts it: a macro is replaced by its
    // contents, a bus pickup gets no entry, a passing module waits for Dissolve, and the rest get
    // an entry at once.
    void AddModule(const Placed& placed) {
        Module& module = *placed.module;
        module.mEntry = -1;
        module.mPassed = {};
        if (module.mpInner) return AddStructure(*module.mpInner, placed.solid);
        if (module.mType.id == IM::kBusPickup) return;
        if (module.PassesOn()) {
            module.mPassed.output = int32_t(mPassing.size());  // its place there, until it is dissolved
            mPassing.push_back(placed);
            return;
        }
        Describe(module, AddEntry(module, placed.solid));
        // A member pickup becomes a clock or rate op, and its wire isn't carried into the list.
        if (module.mType.id != IM::kMemberPickup) mComputing.push_back(placed);
    }

    // A module gets one entry at most, here or as a conversion in PassOn. So the space reserved in
    // Run is enough, and the returned reference stays valid.
    SEC::FlatEntry& AddEntry(Module& module, int32_t solid) {
        module.mEntry = int32_t(mList.entries.size());
        mOrigins.push_back(&module);
        SEC::FlatEntry& entry = mList.entries.emplace_back();
        entry.signal = ToSignal(module.GetOwnSignalType());
        entry.serial = module.mEntry;
        entry.solid = solid;
        return entry;
    }

    void Describe(const Module& module, SEC::FlatEntry& entry) {
        const Settings& settings = module.mSettings;
        entry.op = SEC::Op(module.mType.id);
        switch (module.mType.id) {
            case IM::kConst:
            case IM::kQuickConst:
                entry.op = SEC::Op::kConst;
                entry.constant.value = settings.isInteger ? settings.GetIntegerValue() : settings.value;
                break;
            case IM::kCompare: entry.comparison = SEC::Comparison(settings.comparison); break;
            case IM::kArray:
                // The entry takes the type of the table's elements in place of the module's own
                // signal.
                entry.signal = ToSignal(settings.table.GetElementType());
                entry.index = int32_t(mList.tables.size());
                mList.tables.push_back({entry.signal, settings.table.GetCount(), settings.table.Share()});
                break;
            case IM::kIn:
            case IM::kOut:
                entry.index = module.mStructure.IndexOfPin(module);
                entry.port.serial = module.mSerial;
                entry.isEvent = mList.isAudio && module.IsEventPort();
                break;
            case IM::kMemberPickup:
                entry.op = settings.member == kClockMember ? SEC::Op::kClock : SEC::Op::kRate;
                break;
            default: break;
        }
    }

    // Solid macros further out have lower numbers.
    static SEC::Source FindSource(const End& input, int32_t solid) {
        const End& output = InputAt(input).source;
        SEC::Source source = output ? FindFlatSource(output) : SEC::Source();
        if (!source.IsConnected()) return {};
        // Keeps the outermost solid macro that the wire lies in. If a pin in macro 3 is fed from
        // macro 1, its own source says 1, and a reader in 3 gets min(1, 3) = 1.
        source.within = output.module->PassesOn() ? std::min(source.within, solid) : solid;
        return source;
    }

    // Settles what comes out of a pin or bus, and first what comes out of those before it. A ring of them has nothing.
    void Dissolve(size_t index) {
        mChain.clear();
        // Walks upstream until a module computes, is resolved or was visited. A visited one
        // without a source still has its place in mPassed.output, so the step to it is valid and
        // ends the loop.
        while (!std::exchange(mPassing[index].isVisited, true)) {
            mChain.push_back(&mPassing[index]);
            const Module* before = mPassing[index].module->mInputs[0].source.module;
            if (!before || !before->PassesOn() || before->mPassed.IsConnected()) break;
            index = before->mPassed.output;
        }
        // Backwards, so that the module nearest the source is settled before those that read it.
        // In a ring the first one handled finds nothing, and so do the others.
        for (auto link = mChain.rbegin(); link != mChain.rend(); ++link) PassOn(**link);
    }

    // Takes over the source of the module's input. A pin whose type differs from what arrives gets
    // an entry of its own that converts, and readers then see that entry instead. Buses and arrays
    // are passed on unconverted.
    void PassOn(const Placed& placed) {
        Module& module = *placed.module;
        const SEC::Source source = FindSource({&module}, placed.inputSolid);
        if (!source.IsConnected()) return;
        module.mPassed = source;
        const SignalType type = module.GetSignalType(kInputPin, 0);
        if (!module.IsPin() || type.IsArray()) return;
        if (type == mOrigins[source.entry]->GetSignalType(kOutputPin, source.output)) return;
        SEC::FlatEntry& conversion = AddEntry(module, placed.solid);
        conversion.op = SEC::Op::kMerge;
        conversion.inputs[0] = source;
        module.mPassed = {module.mEntry, 0, placed.solid};
    }

    SEC::FlatList mList;
    std::vector<Module*> mOrigins;  // per entry
    std::vector<Placed> mComputing, mPassing;
    std::vector<const Placed*> mChain;
};

using MarksByInput = std::map<std::pair<const Module*, int32_t>, int32_t>;

// From an input back to where its value is computed.
void MarkWire(End input, int32_t bits, MarksByInput& marks) {
    for (;;) {
        int32_t& mark = marks[{input.module, input.index}];
        // Ends the walk in a ring, and where an earlier walk has set the same bits further up.
        // With 1 set, a walk with 2 goes on and leaves 3.
        if ((mark & bits) == bits) return;
        mark |= bits;
        Module* source = InputAt(input).source.module;
        // A passing module with an entry is a conversion: the value is computed there, so the wire
        // ends.
        if (!source || !source->PassesOn() || source->mEntry >= 0) return;
        input = {source};
    }
}

}  // namespace

SEC::FlatList Flatten(Instrument& instrument) { return Flattener().Run(instrument); }

// The module must not be null, and the answer is that of the last Flatten.
SEC::Source FindFlatSource(const End& output) {
    return output.module->PassesOn() ? output.module->mPassed : SEC::Source{output.module->mEntry, output.index};
}

void SetCompileMarks(Instrument& instrument, const std::vector<SEC::LoopMark>& loopMarks) {
    std::vector<Module*> modules;
    CollectModules(instrument.mRoot, modules);
    // Large enough for any mEntry, as there are never more entries than modules. The modules must
    // be the same as when Flatten ran.
    std::vector<Module*> origins(modules.size());
    for (Module* module : modules)
        if (module->mEntry >= 0) origins[module->mEntry] = module;
    MarksByInput marks;
    for (const SEC::LoopMark& mark : loopMarks) MarkWire({origins[mark.entry], mark.input}, mark.bits, marks);

    for (Module* module : modules) {
        bool changed = false;
        for (int32_t i = 0; i < module->CountOwnInputs(); ++i) {
            const auto found = marks.find({module, i});
            const int32_t bits = found == marks.end() ? 0 : found->second;
            // Inputs without a new mark get 0, which clears those of the previous compilation.
            changed |= std::exchange(module->mInputs[i].compileMarks, bits) != bits;
        }
        if (!changed) continue;
        if (module->IsHidden())
            module->mStructure.Publish(SDI::kQuickBusChanged);
        else
            module->GetBox(kInputPin)->Publish(SDI::kCompileMarksChanged);
    }
}

}  // namespace ZA::SD
