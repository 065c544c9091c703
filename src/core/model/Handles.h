#pragma once
#include <optional>
#include <string>
#include <vector>

#include "core/model/Object.h"
#include "core/types/ModuleTypes.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"

// How everything outside the model works with it. A null handle does nothing and answers 0, false or nothing.
// Edits belong between BeginTransaction and CommitTransaction of the cell's undo manager.

namespace ZA::SD {
class Instrument;
class Module;
class PropertyOwner;
class Structure;
class UndoBuffer;
struct End;
}  // namespace ZA::SD

namespace ZA::SDE {
class UndoManager;
}

namespace ZA::SDI {

class Connection;
class Module;
class Structure;

class Property {
public:
    Property() = default;
    Property(SD::PropertyOwner* owner, SD::PropertyId id);

    explicit operator bool() const { return bool(mOwner); }
    bool operator==(const Property&) const = default;

    std::string GetName() const;
    SD::ValueType GetValueType() const;
    SD::EditorKind GetEditorKind() const;
    SD::Placement GetPlacement() const;
    bool IsHidden() const;  // the info page edits it, the list leaves it out
    bool IsReadOnly() const;

    int32_t GetEntryCount() const;
    int32_t GetEntryValue(int32_t index) const;
    std::string GetEntryText(int32_t value) const;
    int32_t GetIntMin() const;
    int32_t GetIntMax() const;

    // Setters answer false for what the property can't hold. Texts that are too long are cut.
    int32_t GetInt() const;
    bool SetInt(int32_t value) const;
    double GetFloat() const;
    bool SetFloat(double value) const;
    std::string GetString() const;
    bool SetString(const std::string& text) const;
    SD::ArrayValue GetArray() const;
    bool SetArray(const SD::ArrayValue& table) const;
    std::shared_ptr<const UIA::Picture> GetPicture() const;
    bool SetPicture(std::shared_ptr<const UIA::Picture> picture) const;  // null clears; kMaxIconSide at most

private:
    const SD::Settings& GetSettings() const;
    template <class T>
    bool Set(SD::ValueType type, T SD::Settings::*field, T value) const;

    Handle<SD::PropertyOwner> mOwner;
    const SD::PropertyTemplate* mpTemplate = SD::FindPropertyTemplate(SD::kNameProperty);
};

// The properties of a module or instrument; they form one group. Subscribe to the set to hear that it goes.
class PropertySet : public Handle<SD::PropertyOwner> {
public:
    using Handle::Handle;

    std::string GetDisplayName() const;
    std::vector<Property> GetProperties() const;
    Property Find(SD::PropertyId id) const;  // null when it has none such
    Property FindNameProperty() const { return Find(SD::kNameProperty); }
    Property FindInfoProperty() const { return Find(SD::kInfoProperty); }
    bool HasNameProperty() const { return bool(FindNameProperty()); }
    SDE::UndoManager* GetUndoManager() const;
};

// A macro's pin stays the same pin while others come, go and move; only its index changes.
template <SD::PinRole kSide>
class Pin {
public:
    Pin() = default;
    explicit Pin(const SD::End& end);
    SD::End GetEnd() const;

    explicit operator bool() const { return bool(mModule); }
    bool operator==(const Pin& other) const { return mModule == other.mModule && (!mModule || mIndex == other.mIndex); }
    void Reset() { *this = {}; }

    Module GetModule() const;
    SD::ModuleKind GetModuleKind() const;
    int32_t GetIndex() const;  // its row on the box
    std::string GetName() const;
    std::string GetInfoText() const;
    SD::SignalType GetSignalType() const;

private:
    Handle<SD::Module> mModule;
    int32_t mIndex = 0;
};

class OutputPin : public Pin<SD::kOutputPin> {
public:
    using Pin::Pin;
};

class InputPin : public Pin<SD::kInputPin> {
public:
    enum CompileMarks : int32_t { kClosesLoop = 1, kClosesEventLoop = 2 };
    using Pin::Pin;

    bool IsConnected() const;
    Connection GetConnection() const;
    int32_t GetCompileMarks() const;
};

// Ordered by destination, also after it has become null.
class Connection {
public:
    Connection() = default;
    Connection(const SD::End& destination, const SD::End& source);

    explicit operator bool() const { return mDestination && mSource; }
    bool operator==(const Connection&) const = default;
    bool operator<(const Connection& other) const { return mOrder < other.mOrder; }

    const InputPin& GetDestinationPin() const { return mDestination; }
    const OutputPin& GetSourcePin() const { return mSource; }
    Structure GetStructure() const;

    bool IsSelected() const;
    void SetSelected(bool on) const;
    int32_t GetTerminalOffset() const;  // of a quick bus's name from the output that feeds it
    void SetTerminalOffset(int32_t offset) const;
    void Remove() const;

private:
    bool Exists() const;

    InputPin mDestination;
    OutputPin mSource;
    std::pair<int32_t, int32_t> mOrder;
};

// Ordered by age, also after it has become null.
class Module : public Handle<SD::Module> {
public:
    Module() = default;
    explicit Module(SD::Module* module);
    bool operator<(const Module& other) const { return mSerial < other.mSerial; }

    // A module is made detached. It is attached or destroyed; Structure::DeleteSelected removes attached ones.
    bool Attach() const;
    bool Destroy();

    int32_t GetType() const;
    SD::PinRole GetPinRole() const;
    SD::ModuleKind GetKind() const;
    bool IsMacro() const;
    Structure GetStructure() const;
    Structure GetInnerStructure() const;
    PropertySet GetProperties() const;

    bool IsSelected() const;
    void SetSelected(bool on) const;
    TPoint GetPosition() const;
    void SetPosition(TPoint position) const;

    std::string GetName() const;
    std::string GetShortText() const;  // on its box; of a hidden module, at the pins that it is wired to
    std::string GetInfoText() const;
    SD::IM::Icon GetIcon() const;
    std::shared_ptr<const UIA::Picture> GetIconPicture() const;  // a macro's own
    SD::Look GetLook() const;
    SD::PinAlignment GetPinAlignment() const;

    int32_t GetInputCount() const;
    int32_t GetOutputCount() const;
    InputPin GetInputPin(int32_t index) const;
    OutputPin GetOutputPin(int32_t index) const;

    Module CreateMemberPickup(int32_t output, SD::BusMember member) const;  // attached, and wired to the output

private:
    int32_t mSerial = 0;
};

class Structure : public Handle<SD::Structure> {
public:
    using Handle::Handle;

    int32_t GetId() const;  // the same after saving and opening
    bool IsLocked() const;
    bool HasOwnerModule() const { return bool(GetOwnerModule()); }
    Module GetOwnerModule() const;
    PropertySet GetOwnerProperties() const;  // the macro's, or the instrument's
    std::optional<TRect> GetBoardRect() const;
    void SetBoardRect(const TRect& rect) const;

    std::vector<Module> GetModules(SD::PinRole role) const;  // pins in the order of the ports; no hidden ones
    std::vector<Connection> GetConnections() const;
    std::vector<Module> GetQuickBuses(const SD::SignalType& fitting) const;

    std::optional<TRect> GetSelectionBounds() const;  // of the positions: one module gives a point
    void SelectAll() const;
    void ClearSelection() const;
    void SelectOnlyModule(const Module& module) const;
    void SelectOnlyConnection(const Connection& connection) const;
    void DeleteSelected() const;

    bool CanAddPin(SD::PinRole side) const;
    Module CreateModule(SD::PinRole area, int32_t type) const;
    void MovePinAfter(const Module& pin, const Module& predecessor) const;  // null: to the front

    bool CanConnect(const InputPin& input, const OutputPin& output) const;
    bool Connect(const InputPin& input, const OutputPin& output) const;  // in place of the wire that it had

    // These come attached, and go by themselves when a transaction leaves them unused.
    Module CreateQuickBus(const std::string& name, const SD::SignalType& type) const;
    Module CreateQuickConst(const SD::SignalType& type) const;
    Module CreateBusPickup() const;  // only at the top of a cell
};

class Instrument : public Handle<SD::Instrument> {
public:
    using Handle::Handle;

    Structure GetRootStructure() const;
    Handle<SD::UndoBuffer> GetUndoBuffer() const;
    std::string GetName() const;

    // The pins of the root structure are the ports of the cell. A pin keeps its id.
    int32_t GetPinCount(SD::PinRole side) const;
    int32_t GetPortId(SD::PinRole side, int32_t index) const;
    int32_t FindPort(SD::PinRole side, int32_t id) const;  // its index; -1: none
    std::string GetPinName(int32_t id) const;
    std::string GetPinText(int32_t id) const;
    bool IsEventPin(int32_t id) const;
};

}  // namespace ZA::SDI
