/*
 * Carries out what callers ask of structures and instruments through handles that may be null; a
 * null one is generally answered with zero, an empty result or no action. Edits check their
 * arguments here and then pass to the model object behind Get(), while finding, selecting and
 * deleting work on lists of handles taken beforehand. Making a module takes two steps:
 * CreateModule gives it back detached, and it joins the structure only by Attach.
 */
#include <algorithm>

#include "core/model/Handles.h"
#include "core/model/Instrument.h"

namespace ZA::SDI {

int32_t Structure::GetId() const { return Get() ? Get()->mId : 0; }
bool Structure::IsLocked() const { return Get() && Get()->IsLocked(); }
Module Structure::GetOwnerModule() const { return Module(Get() ? Get()->mpOwner : nullptr); }
PropertySet Structure::GetOwnerProperties() const { return PropertySet(Get() ? &Get()->GetOwner() : nullptr); }

std::optional<TRect> Structure::GetBoardRect() const {
    if (!Get() || Get()->mBoardRect.IsEmpty()) return std::nullopt;
    return Get()->mBoardRect;
}

void Structure::SetBoardRect(const TRect& rect) const {
    if (Get()) Get()->SetBoardRect(rect);
}

// The result holds handles, not references into mModules, so a caller can change the structure
// while it goes through them. They come in the order of mModules, which is by serial.
template <class Test>
static std::vector<Module> FindModules(const SD::Structure* structure, Test test) {
    std::vector<Module> found;
    if (!structure) return found;
    for (const auto& module : structure->mModules)
        if (test(*module)) found.emplace_back(module.get());
    return found;
}

std::vector<Module> Structure::GetModules(SD::PinRole role) const {
    // Pins come from their own lists, whose order MovePinAfter can change; for ordinary modules
    // the hidden ones are left out.
    if (role == SD::kOrdinary || !Get())
        return FindModules(Get(), [](const SD::Module& module) { return !module.IsPin() && !module.IsHidden(); });
    return std::vector<Module>(Get()->GetPins(role).begin(), Get()->GetPins(role).end());
}

std::vector<Connection> Structure::GetConnections() const {
    std::vector<Connection> connections;
    if (!Get()) return connections;
    // An input has one source at most, so going through the wired inputs meets each wire once.
    for (const SD::End& input : Get()->GetWiredInputs())
        if (SD::Structure::IsShownWire(input)) connections.emplace_back(input, InputAt(input).source);
    return connections;
}

std::vector<Module> Structure::GetQuickBuses(const SD::SignalType& fitting) const {
    return FindModules(Get(), [&](const SD::Module& module) {
        return module.mType.id == SD::IM::kQuickBus && module.GetOwnSignalType().Fits(fitting);
    });
}

// ---- Selection

static std::vector<Module> FindSelected(const SD::Structure* structure) {
    return FindModules(structure, [](const SD::Module& module) { return module.mIsSelected; });
}

// Handles compare by the object they name, so an empty keptModule matches none of the selected
// modules. What is kept isn't touched, which spares its listeners a change off and on again.
static void DeselectOthers(const Structure& structure, const Module& keptModule, const Connection& keptConnection) {
    for (const Module& module : FindSelected(structure.Get()))
        if (module != keptModule) module.SetSelected(false);
    for (const Connection& connection : structure.GetConnections())
        if (connection != keptConnection) connection.SetSelected(false);
}

std::optional<TRect> Structure::GetSelectionBounds() const {
    std::optional<TRect> bounds;
    for (const Module& module : FindSelected(Get())) {
        const auto [x, y] = module.GetPosition();
        // The first position makes a rectangle without extent, and later ones stretch it: (10, 20)
        // and then (30, 5) give left 10, top 5, right 30, bottom 20. Only positions count, not the
        // size of the boxes.
        const TRect r = bounds.value_or(TRect{x, y, x, y});
        bounds = {std::min(r.left, x), std::min(r.top, y), std::max(r.right, x), std::max(r.bottom, y)};
    }
    return bounds;
}

void Structure::SelectAll() const {
    // Hidden modules pass the test as well; SD::Module::SetSelected ignores them.
    for (const Module& module : FindModules(Get(), [](const SD::Module&) { return true; })) module.SetSelected(true);
}

void Structure::ClearSelection() const { DeselectOthers(*this, {}, {}); }

void Structure::SelectOnlyModule(const Module& module) const {
    DeselectOthers(*this, module, {});
    module.SetSelected(true);
}

void Structure::SelectOnlyConnection(const Connection& connection) const {
    DeselectOthers(*this, {}, connection);
    connection.SetSelected(true);
}

void Structure::DeleteSelected() const {
    if (!Get() || IsLocked()) return;
    // Holds the compile until all is gone: Remove takes a lock of its own, but the count stays
    // above zero until this one is released, so one flattening covers the whole deletion.
    const SD::CompileLock lock(Get()->mInstrument);
    for (const Connection& connection : GetConnections())
        if (connection.IsSelected()) connection.Remove();
    std::vector<SD::Module*> modules;
    for (const Module& module : FindSelected(Get())) modules.push_back(module.Get());
    Get()->Remove(modules);
}

// ---- Making

bool Structure::CanAddPin(SD::PinRole side) const {
    return Get() && !IsLocked() && std::ssize(Get()->GetPins(side)) < SEC::kMaxPorts;
}

// The module comes back detached. An unknown id, a type of another area or not of the shown kind,
// and one not allowed in this structure give a null handle.
Module Structure::CreateModule(SD::PinRole area, int32_t id) const {
    const SD::IM::ModuleType* type = SD::IM::FindModuleType(id);
    if (!Get() || !type || type->role != area || type->kind != SD::kShown || !Get()->Allows(*type)) return {};
    return Module(Get()->CreateModule(*type));
}

void Structure::MovePinAfter(const Module& pin, const Module& predecessor) const {
    if (!Get() || IsLocked() || !pin || pin == predecessor) return;
    const int32_t from = Get()->IndexOfPin(*pin.Get());
    // Without a predecessor the pin goes to the front, as -1 becomes index 0 below.
    const int32_t after = predecessor ? Get()->IndexOfPin(*predecessor.Get()) : -1;
    if (from < 0 || (predecessor && (after < 0 || predecessor.GetPinRole() != pin.GetPinRole()))) return;
    // MovePin counts the place after the pin has been taken out. In A B C D, moving A (0) after C
    // (2) gives 2, for B C A D; moving D (3) after A (0) gives 1, for A D B C.
    Get()->MovePin(*pin.Get(), after < from ? after + 1 : after);
}

bool Structure::CanConnect(const InputPin& input, const OutputPin& output) const {
    return Get() && Get()->CanConnect(input.GetEnd(), output.GetEnd());
}

bool Structure::Connect(const InputPin& input, const OutputPin& output) const {
    if (!CanConnect(input, output)) return false;
    Get()->SetSource(input.GetEnd(), output.GetEnd());
    return true;
}

static Module AddHidden(SD::Structure* structure, SD::IM::TypeId type, const SD::Settings& settings) {
    if (!structure) return {};
    Module module(structure->CreateModule(*SD::IM::FindModuleType(type)));
    // Settings go in while the module is detached, so they need no recorded change of their own.
    module.Get()->mSettings = settings;
    // Destroy clears the handles too, so after a refused Attach the caller gets a null one.
    if (!module.Attach()) module.Destroy();
    return module;
}

Module Structure::CreateQuickBus(const std::string& name, const SD::SignalType& type) const {
    SD::Settings settings;
    settings.name = name.substr(0, SD::kMaxName);
    settings.SetSignalType(type);
    return type.IsScalar() || type.IsArray() ? AddHidden(Get(), SD::IM::kQuickBus, settings) : Module();
}

Module Structure::CreateQuickConst(const SD::SignalType& type) const {
    SD::Settings settings;
    settings.SetSignalType(type);
    return type.IsScalar() ? AddHidden(Get(), SD::IM::kQuickConst, settings) : Module();
}

Module Structure::CreateBusPickup() const { return AddHidden(Get(), SD::IM::kBusPickup, {}); }

Module Module::CreateMemberPickup(int32_t output, SD::BusMember member) const {
    if (GetOutputPin(output).GetSignalType() != SD::kSampleRateBus) return {};
    SD::Settings settings;
    settings.member = member;
    const Module pickup = AddHidden(GetStructure().Get(), SD::IM::kMemberPickup, settings);
    GetStructure().Connect(pickup.GetInputPin(0), GetOutputPin(output));
    return pickup;
}

// ---- Instruments

Structure Instrument::GetRootStructure() const { return Structure(Get() ? &Get()->mRoot : nullptr); }
std::string Instrument::GetName() const { return Get() ? Get()->mSettings.name : ""; }

Handle<SD::UndoBuffer> Instrument::GetUndoBuffer() const {
    return Handle<SD::UndoBuffer>(Get() ? &Get()->mUndoBuffer : nullptr);
}

int32_t Instrument::GetPinCount(SD::PinRole side) const {
    return Get() ? int32_t(Get()->mRoot.GetPins(side).size()) : 0;
}

int32_t Instrument::GetPortId(SD::PinRole side, int32_t index) const {
    // The id is the pin's serial, which stays when ports are reordered; the index doesn't. Zero
    // stands for no such port.
    return index >= 0 && index < GetPinCount(side) ? Get()->mRoot.GetPins(side)[index]->mSerial : 0;
}

int32_t Instrument::FindPort(SD::PinRole side, int32_t id) const {
    for (int32_t i = 0; i < GetPinCount(side); ++i)
        if (GetPortId(side, i) == id) return i;
    return -1;
}

static const SD::Module* FindPortPin(const Instrument& instrument, int32_t id) {
    for (SD::PinRole side : {SD::kInputPin, SD::kOutputPin})
        if (const int32_t index = instrument.FindPort(side, id); index >= 0)
            return instrument.Get()->mRoot.GetPins(side)[index];
    return nullptr;
}

std::string Instrument::GetPinName(int32_t id) const {
    const SD::Module* pin = FindPortPin(*this, id);
    return pin ? pin->mSettings.name : "";
}

std::string Instrument::GetPinText(int32_t id) const {
    const SD::Module* pin = FindPortPin(*this, id);
    return pin ? pin->mSettings.info : "";
}

bool Instrument::IsEventPin(int32_t id) const {
    const SD::Module* pin = FindPortPin(*this, id);
    return pin && pin->IsEventPort();
}

}  // namespace ZA::SDI
