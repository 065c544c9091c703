/*
 * Implements the handles for pins, connections and modules as thin wrappers that look up the model
 * object at each call and give a neutral answer when it is gone. A pin handle keeps a module and
 * an index, a connection handle keeps its two pins, and both reach the wire's data through InputAt
 * on the destination. Changes are passed to the module or its structure. Serials are copied when a
 * handle is made, so that sorting doesn't depend on the object still being there.
 */
#include "core/model/Handles.h"
#include "core/model/Instrument.h"

namespace ZA::SDI {

// ---- Pins

template <SD::PinRole kSide>
Pin<kSide>::Pin(const SD::End& end) : mModule(end.module), mIndex(end.index) {}

// Gives the stored index, not the row that GetIndex computes.
template <SD::PinRole kSide>
SD::End Pin<kSide>::GetEnd() const {
    return {mModule.Get(), mIndex};
}

template <SD::PinRole kSide>
Module Pin<kSide>::GetModule() const {
    // The box that shows the pin on this side can be another module than the one held here, so
    // callers get the box and not mModule.
    return Module(mModule ? mModule.Get()->GetBox(kSide) : nullptr);
}

template <SD::PinRole kSide>
SD::ModuleKind Pin<kSide>::GetModuleKind() const {
    return GetModule().GetKind();
}

template <SD::PinRole kSide>
int32_t Pin<kSide>::GetIndex() const {
    const SD::Module* module = mModule.Get();
    // When the module is itself a pin of this side, its row is looked up afresh. If one of two
    // pins before it goes, the answer falls from 2 to 1 while mIndex stays as it was.
    return module && module->mType.role == kSide ? module->mStructure.IndexOfPin(*module) : mIndex;
}

template <SD::PinRole kSide>
std::string Pin<kSide>::GetName() const {
    const SD::Module* module = mModule.Get();
    if (!module) return "";
    // A pin module is named by the user in its settings; other modules take the name from their
    // type.
    return module->IsPin() ? module->mSettings.name : module->GetPinType(kSide, mIndex).name;
}

template <SD::PinRole kSide>
std::string Pin<kSide>::GetInfoText() const {
    const SD::Module* module = mModule.Get();
    if (!module) return "";
    return module->IsPin() ? module->mSettings.info : module->GetPinType(kSide, mIndex).info;
}

template <SD::PinRole kSide>
SD::SignalType Pin<kSide>::GetSignalType() const {
    // A null pin counts as float, so callers always get a usable type.
    return mModule ? mModule.Get()->GetSignalType(kSide, mIndex) : SD::kFloatSignal;
}

// The members are defined in this source file, so other files can link to them only for the sides
// instantiated here.
template class Pin<SD::kInputPin>;
template class Pin<SD::kOutputPin>;

// InputAt needs a module, so the null check has to come first.
bool InputPin::IsConnected() const { return *this && InputAt(GetEnd()).source; }

Connection InputPin::GetConnection() const {
    return IsConnected() ? Connection(GetEnd(), InputAt(GetEnd()).source) : Connection();
}

int32_t InputPin::GetCompileMarks() const { return *this ? InputAt(GetEnd()).compileMarks : 0; }

// ---- Connections

Connection::Connection(const SD::End& destination, const SD::End& source)
    : mDestination(destination), mSource(source), mOrder(destination.module->mSerial, destination.index) {}

// Both modules can live on while the input has been wired to something else. Such a handle is
// still true as a bool, but it must not touch the new wire, so the methods that read or change the
// wire ask here first.
bool Connection::Exists() const { return *this && InputAt(mDestination.GetEnd()).source == mSource.GetEnd(); }

Structure Connection::GetStructure() const { return mDestination.GetModule().GetStructure(); }
bool Connection::IsSelected() const { return Exists() && InputAt(mDestination.GetEnd()).isSelected; }
int32_t Connection::GetTerminalOffset() const { return Exists() ? InputAt(mDestination.GetEnd()).terminalOffset : 0; }

void Connection::SetSelected(bool on) const {
    if (Exists()) GetStructure().Get()->SetWireSelected(mDestination.GetEnd(), on);
}

void Connection::SetTerminalOffset(int32_t offset) const {
    if (Exists()) GetStructure().Get()->SetTerminalOffset(mDestination.GetEnd(), offset);
}

void Connection::Remove() const {
    // In a locked structure the wire stays. An empty source is what disconnects the input.
    if (Exists() && !GetStructure().IsLocked()) GetStructure().Get()->SetSource(mDestination.GetEnd(), {});
}

// ---- Modules

Module::Module(SD::Module* module) : Handle(module), mSerial(module ? module->mSerial : 0) {}

bool Module::Attach() const { return Get() && Get()->mStructure.Attach(*Get()); }

// Only for modules that are still detached; answers false for a null handle or an attached module
// and leaves it alone.
bool Module::Destroy() {
    if (!Get() || Get()->mIsAttached) return false;
    Get()->mStructure.Destroy(*Get());
    return true;
}

int32_t Module::GetType() const { return Get() ? Get()->mType.id : 0; }
SD::PinRole Module::GetPinRole() const { return Get() ? Get()->mType.role : SD::kOrdinary; }
SD::ModuleKind Module::GetKind() const { return Get() ? Get()->mType.kind : SD::kShown; }
// Having an inner structure is what makes a macro, whatever its type id.
bool Module::IsMacro() const { return Get() && Get()->mpInner; }
Structure Module::GetStructure() const { return Structure(Get() ? &Get()->mStructure : nullptr); }
Structure Module::GetInnerStructure() const { return Structure(Get() ? Get()->mpInner.get() : nullptr); }
PropertySet Module::GetProperties() const { return PropertySet(Get()); }

bool Module::IsSelected() const { return Get() && Get()->mIsSelected; }
TPoint Module::GetPosition() const { return Get() ? Get()->mPosition : TPoint(); }

void Module::SetSelected(bool on) const {
    if (Get()) Get()->SetSelected(on);
}

void Module::SetPosition(TPoint position) const {
    if (Get()) Get()->SetPosition(position);
}

std::string Module::GetName() const {
    const PropertySet properties = GetProperties();
    // A null handle has no name property, so Get() is used only while the module exists; otherwise
    // the display name answers, which is empty for null.
    return properties.HasNameProperty() ? Get()->mSettings.name : properties.GetDisplayName();
}

std::string Module::GetShortText() const { return Get() ? Get()->GetShortText() : ""; }

std::string Module::GetInfoText() const {
    // The user's own text goes first, and the text of the type fills in when there is none.
    return !Get() ? "" : Get()->mSettings.info.empty() ? Get()->mType.info : Get()->mSettings.info;
}

SD::IM::Icon Module::GetIcon() const { return Get() ? Get()->mType.icon : SD::IM::kNoIcon; }
std::shared_ptr<const UIA::Picture> Module::GetIconPicture() const { return Get() ? Get()->mSettings.icon : nullptr; }
// Only macros can choose their look and pin alignment; for other modules the settings are ignored
// and a fixed value is given.
SD::Look Module::GetLook() const { return IsMacro() ? SD::Look(Get()->mSettings.look) : SD::kSmallLook; }

SD::PinAlignment Module::GetPinAlignment() const {
    return IsMacro() ? SD::PinAlignment(Get()->mSettings.pinAlignment) : SD::kPinsAtCentre;
}

int32_t Module::GetInputCount() const { return Get() ? Get()->CountPins(SD::kInputPin) : 0; }
int32_t Module::GetOutputCount() const { return Get() ? Get()->CountPins(SD::kOutputPin) : 0; }

InputPin Module::GetInputPin(int32_t index) const {
    return Get() ? InputPin(Get()->GetPin(SD::kInputPin, index)) : InputPin();
}

OutputPin Module::GetOutputPin(int32_t index) const {
    return Get() ? OutputPin(Get()->GetPin(SD::kOutputPin, index)) : OutputPin();
}

}  // namespace ZA::SDI
