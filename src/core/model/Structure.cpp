/*
 * Holds the modules, pins and wires of one level of a cell and makes edits to them, apart from
 * wire selection, as swaps that can run again to take them back. Each swap goes through
 * Instrument::Perform and publishes its messages itself, so undoing tells subscribers as the edit
 * did. A module starts in mDetached, moves to mModules by Attach, and is held by the change that
 * took it out. Wires are stored at their inputs, so work on them starts from GetWiredInputs.
 */
#include "core/model/Structure.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "core/model/Instrument.h"
#include "core/model/Messages.h"
#include "core/model/Studio.h"

namespace ZA::SD {

namespace {

struct PinMessages {
    int32_t added, going, gone, moving, moved;
};

PinMessages MessagesOf(const Module& pin) {
    using namespace SDI;
    if (pin.mType.role == kInputPin) return {kInputAdded, kInputGoing, kInputGone, kInputMoving, kInputMoved};
    return {kOutputAdded, kOutputGoing, kOutputGone, kOutputMoving, kOutputMoved};
}

// An ordinary module counts 0, a macro without macros inside 1, a macro holding that one 2.
int32_t CountNestedMacros(const Module& module) {
    if (!module.mpInner) return 0;
    int32_t deepest = 0;
    for (const auto& inner : module.mpInner->mModules) deepest = std::max(deepest, CountNestedMacros(*inner));
    return deepest + 1;
}

// Needs the list in order of serials, which Insert keeps up by placing modules here too.
auto PlaceOf(std::vector<std::unique_ptr<Module>>& modules, const Module& module) {
    return std::ranges::lower_bound(modules, module.mSerial, {}, [](const auto& each) { return each->mSerial; });
}

std::unique_ptr<Module> TakeFrom(std::vector<std::unique_ptr<Module>>& modules, const Module& module) {
    const auto place = PlaceOf(modules, module);
    std::unique_ptr<Module> taken = std::move(*place);
    modules.erase(place);
    return taken;
}

}  // namespace

Structure::Structure(Instrument& instrument, Module* owner)
    : mInstrument(instrument), mpOwner(owner), mId(instrument.mStudio.AddStructure(*this)) {}

Structure::~Structure() { mInstrument.mStudio.RemoveStructure(*this); }

PropertyOwner& Structure::GetOwner() const { return mpOwner ? static_cast<PropertyOwner&>(*mpOwner) : mInstrument; }

void Structure::SetBoardRect(TRect rect) {
    for (int32_t* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge = LimitCoordinate(*edge);
    if (rect == mBoardRect) return;
    mInstrument.Perform(GetOwner(), Instrument::kLayoutOnly, [this, rect]() mutable {
        std::swap(mBoardRect, rect);
        Publish(SDI::kBoardRectChanged);
    });
}

void Structure::CollectObjects(std::vector<Object*>& objects) {
    objects.push_back(this);
    for (const auto& module : mModules) module->CollectObjects(objects);
}

// ---- Modules

bool Structure::Allows(const IM::ModuleType& type) const {
    if (type.kind == kPickupKind) return !mpOwner;
    return mpOwner || (type.id != IM::kArrayIn && type.id != IM::kArrayOut);
}

bool Structure::HasRoomFor(const Module& module) const {
    if (module.IsPin()) return std::ssize(GetPins(module.mType.role)) < SEC::kMaxPorts;
    return !module.mpInner || GetDepth() + CountNestedMacros(module) <= kMaxNesting;
}

Module* Structure::CreateModule(const IM::ModuleType& type) {
    // Appending keeps mDetached in order of serials as long as new serials rise.
    return mDetached.emplace_back(std::make_unique<Module>(*this, type)).get();
}

bool Structure::Attach(Module& module) {
    if (module.mIsAttached || IsLocked() || !Allows(module.mType) || !HasRoomFor(module)) return false;
    // Record drops a change made during undo, and the module held in it would be lost with it.
    if (mInstrument.mUndoBuffer.IsUndoing()) return false;
    MoveInOrOut(module, TakeFrom(mDetached, module));
    return true;
}

void Structure::Destroy(Module& detached) {
    std::vector<Object*> objects;
    detached.CollectObjects(objects);
    // Listeners and handles must be done with before the module is freed below.
    Retire(objects);
    TakeFrom(mDetached, detached);
}

void Structure::Remove(const std::vector<Module*>& modules) {
    if (modules.empty()) return;
    const CompileLock lock(mInstrument);
    const std::unordered_set<const Module*> going(modules.begin(), modules.end());
    const auto goes = [&](const End& end, PinRole side) {
        // The box matters for macros: wires to a macro end at pin modules inside it, which aren't
        // in the set when the macro goes.
        return going.contains(end.module) || going.contains(end.module->GetBox(side));
    };
    const auto unwire = [&](Structure& structure) {
        for (const End& input : structure.GetWiredInputs())
            if (goes(input, kInputPin) || goes(InputAt(input).source, kOutputPin)) structure.SetSource(input, {});
    };
    // Wires go first, because GetWiredInputs sees only modules that are still in mModules.
    unwire(*this);
    // A pin of a macro has its outer wire in the structure around the macro.
    if (mpOwner && std::ranges::any_of(modules, &Module::IsPin)) unwire(mpOwner->mStructure);
    for (auto module = modules.rbegin(); module != modules.rend(); ++module) MoveInOrOut(**module, nullptr);
}

void Structure::RemoveUnusedHiddenModules() {
    for (const auto& module : mModules)
        if (module->mpInner) module->mpInner->RemoveUnusedHiddenModules();
    for (;;) {  // a member pickup leaves its bus pickup unused
        std::unordered_set<const Module*> used;
        for (const End& input : GetWiredInputs()) {
            if (const Module* source = InputAt(input).source.module; source->IsHidden()) used.insert(source);
            // A quick bus with something wired into it stays, even if nothing reads from it.
            if (input.module->mType.id == IM::kQuickBus) used.insert(input.module);
        }
        std::vector<Module*> unused;
        for (const auto& module : mModules)
            if (module->IsHidden() && !used.contains(module.get())) unused.push_back(module.get());
        if (unused.empty()) return;
        Remove(unused);
    }
}

// The change keeps the module while it is out.
void Structure::MoveInOrOut(Module& module, std::unique_ptr<Module> detached) {
    // A new pin goes to the end of its side; on taking one out, the swap notes its index for the
    // way back.
    int32_t pinIndex = int32_t(GetPins(module.mType.role).size());
    auto swap = [this, &module, held = std::move(detached), pinIndex]() mutable {
        // Whether the change holds the module tells which way to go.
        if (held) return Insert(std::move(held), pinIndex);
        pinIndex = IndexOfPin(module);
        held = Take(module);
    };
    // The owner is asked whether this is live, because the module itself isn't while it is
    // detached.
    mInstrument.Perform(GetOwner(), Instrument::kMaySound, std::move(swap));
}

// The owner has its port before a board hears of the pin, because the board may move it at once.
void Structure::Insert(std::unique_ptr<Module> held, int32_t pinIndex) {
    Module& module = *held;
    mModules.insert(PlaceOf(mModules, module), std::move(held));
    module.mIsAttached = true;
    if (module.IsPin()) {
        // Index 0 is for inputs, 1 for outputs.
        auto& pins = mPins[module.mType.role == kOutputPin];
        pins.insert(pins.begin() + pinIndex, &module);
        PublishPin(MessagesOf(module).added, module);
        if (module.IsEventPort()) PublishPin(SDI::kPinKindsChanged, module);
    }
    if (!module.IsHidden()) Publish(SDI::kModuleAttached, {.module = SDI::Module(&module)});
    if (module.mType.id == IM::kQuickBus) Publish(SDI::kQuickBusChanged);
}

std::unique_ptr<Module> Structure::Take(Module& module) {
    // Sent while the pin still has its place, so a listener can ask for it.
    if (module.IsPin()) PublishPin(MessagesOf(module).going, module);
    std::unique_ptr<Module> held = TakeFrom(mModules, module);
    module.mIsAttached = false;
    if (module.IsPin()) {
        std::erase(mPins[module.mType.role == kOutputPin], &module);
        PublishPin(MessagesOf(module).gone, module);
    }
    if (!module.IsHidden()) Publish(SDI::kModuleRemoved, {.module = SDI::Module(&module)});
    if (module.mType.id == IM::kQuickBus) Publish(SDI::kQuickBusChanged);
    std::vector<Object*> objects;
    module.CollectObjects(objects);
    // Last, so the messages above still reach subscribers; the module lives on in the change, and
    // gets new handles if it comes back.
    Retire(objects);
    return held;
}

// ---- Pins

int32_t Structure::IndexOfPin(const Module& pin) const {
    const auto& pins = GetPins(pin.mType.role);
    const auto found = std::ranges::find(pins, &pin);
    return found == pins.end() ? -1 : int32_t(found - pins.begin());
}

void Structure::MovePin(Module& pin, int32_t index) {
    if (index == IndexOfPin(pin)) return;
    mInstrument.Perform(pin, Instrument::kMaySound, [this, &pin, index]() mutable {
        PublishPin(MessagesOf(pin).moving, pin);
        auto& pins = mPins[pin.mType.role == kOutputPin];
        const int32_t from = IndexOfPin(pin);
        pins.erase(pins.begin() + from);
        // `index` counts without the pin and then takes its old place: in A B C, moving A to 2
        // gives B C A and leaves 0 in `index`, so the next call restores A B C.
        pins.insert(pins.begin() + std::exchange(index, from), &pin);
        PublishPin(MessagesOf(pin).moved, pin);
        Publish(SDI::kPinOrderChanged);
    });
}

void Structure::PublishPin(int32_t id, const Module& pin) {
    // A port change other than a new name calls for a compile even if the flat list comes out
    // equal.
    if (!mpOwner && id != SDI::kInputRenamed && id != SDI::kOutputRenamed) mInstrument.NotePortChange();
    GetOwner().Publish(id, {.pinId = pin.mSerial});
}

// ---- Wires

bool Structure::CanConnect(const End& input, const End& output) const {
    // A wire belongs to the structure of the boxes it joins, so both boxes must be here, and the
    // pin modules inside them attached too.
    const auto isHere = [this](const End& end, PinRole side) {
        const Module* box = end ? end.module->GetBox(side) : nullptr;
        return box && &box->mStructure == this && box->mIsAttached && end.module->mIsAttached;
    };
    if (IsLocked() || !isHere(input, kInputPin) || !isHere(output, kOutputPin)) return false;
    return input.module->GetSignalType(kInputPin, input.index)
        .Fits(output.module->GetSignalType(kOutputPin, output.index));
}

void Structure::SetSource(const End& input, const End& output, int32_t terminalOffset) {
    if (InputAt(input).source == output) return;
    // `other` carries the wire that isn't in place, with its offset and selection; swapping again
    // brings it back. Compile marks stay at the input. PublishWire is silent without a source, so
    // a first wire sends only kConnectionMade and a removal only kConnectionRemoved.
    auto swap = [this, input, other = Input{output, terminalOffset}]() mutable {
        PublishWire(SDI::kConnectionRemoved, input);
        Input& wire = InputAt(input);
        std::swap(wire.source, other.source);
        std::swap(wire.terminalOffset, other.terminalOffset);
        std::swap(wire.isSelected, other.isSelected);
        PublishWire(SDI::kConnectionMade, input);
    };
    mInstrument.Perform(GetOwner(), Instrument::kMaySound, std::move(swap));
}

void Structure::SetTerminalOffset(const End& input, int32_t offset) {
    offset = LimitCoordinate(offset);
    if (offset == InputAt(input).terminalOffset) return;
    mInstrument.Perform(GetOwner(), Instrument::kLayoutOnly, [this, input, offset]() mutable {
        std::swap(InputAt(input).terminalOffset, offset);
        PublishWire(SDI::kTerminalMoved, input);
    });
}

void Structure::SetWireSelected(const End& input, bool on) {
    // The exchange returns the earlier state, so setting the same again sends nothing. Undo
    // doesn't cover this.
    if (std::exchange(InputAt(input).isSelected, on) != on) PublishWire(SDI::kConnectionSelected, input);
}

std::vector<End> Structure::GetWiredInputs() const {
    std::vector<End> inputs;
    for (const auto& module : mModules) {
        // CountPins goes by the box, so a macro gives the ends of the pin modules inside it.
        for (int32_t i = 0; i < module->CountPins(kInputPin); ++i)
            if (const End input = module->GetPin(kInputPin, i); InputAt(input).source) inputs.push_back(input);
    }
    return inputs;
}

bool Structure::IsShownWire(const End& input) {
    const End& source = InputAt(input).source;
    return source && !(input.module->IsHidden() && source.module->IsHidden());
}

void Structure::PublishWire(int32_t id, const End& input) {
    const Input& wire = InputAt(input);
    if (IsShownWire(input)) Publish(id, {.state = wire.isSelected, .connection = {input, wire.source}});
}

}  // namespace ZA::SD
