/*
 * Answers questions about one module, such as its pins, signal types and text, and makes the
 * changes to its position and selection. A macro takes its pins from the pin modules in its inner
 * structure, so the functions about a box's pins and those about the ends a module holds itself
 * can give different answers. GetBox leads from an end back to the box that shows it.
 * PublishChange spreads a change of settings from the module to its structure and, for a pin, to
 * the owner of that structure.
 */
#include "core/model/Module.h"

#include <algorithm>
#include <cstdio>

#include "core/model/Instrument.h"
#include "core/model/Messages.h"
#include "core/model/Studio.h"

namespace ZA::SD {

constexpr int32_t kFirstTableSize = 1024;

// The 64-bit parameter leaves room for sums past the int32_t range; 250000 gives 100000 and
// -250000 gives -100000.
int32_t LimitCoordinate(int64_t value) { return int32_t(std::clamp<int64_t>(value, -kMaxCoordinate, kMaxCoordinate)); }

Module::Module(Structure& structure, const IM::ModuleType& type)
    : mType(type), mStructure(structure), mSerial(structure.mInstrument.mStudio.NewSerial()) {
    if (type.properties & MaskOf(kNameProperty)) mSettings.name = type.name;
    if (type.id == IM::kArray) mSettings.table.Resize(kFirstTableSize, kFloatSignal);
    if (type.id == IM::kMacro) mpInner = std::make_unique<Structure>(structure.mInstrument, this);
}

Module::~Module() = default;

Instrument& Module::GetInstrument() { return mStructure.mInstrument; }
// Climbs from owner to owner up to the instrument, so whatever lies inside a detached macro isn't
// live either.
bool Module::IsLive() const { return mIsAttached && mStructure.GetOwner().IsLive(); }
bool Module::IsLocked() const { return (mpInner && mpInner->mIsLocked) || mStructure.IsLocked(); }
bool Module::IsPort() const { return IsPin() && !mStructure.mpOwner; }

bool Module::IsEventPort() const {
    // In an event cell each port is an event port; in an audio cell only inputs set to events are.
    return IsPort() && (!mStructure.mInstrument.mIsAudio || (mType.id == IM::kIn && mSettings.isEvent));
}

// Ports carry 32-bit floats, and only an audio cell's inputs have a choice between audio and events.
PropertyMask Module::GetPropertyMask() const {
    PropertyMask mask = mType.properties;
    if (IsPort()) mask &= ~MaskOf(kSignalTypeProperty, kPrecisionProperty);
    if (!IsPort() || !mStructure.mInstrument.mIsAudio) mask &= ~MaskOf(kSignalModeProperty);
    return mask;
}

int32_t Module::CountPins(PinRole side) const {
    if (mpInner) return int32_t(mpInner->GetPins(side).size());
    return int32_t((side == kInputPin ? mType.inputs : mType.outputs).size());
}

End Module::GetPin(PinRole side, int32_t index) {
    if (index < 0 || index >= CountPins(side)) return {};
    // A macro's pin is end 0 of the pin module inside it.
    return mpInner ? End{mpInner->GetPins(side)[index]} : End{this, index};
}

int32_t Module::CountOwnInputs() const { return IsPin() ? 1 : int32_t(mType.inputs.size()); }

// An input pin's input and an output pin's output lie on the macro's box, outside the structure
// that the pin is in.
Module* Module::GetBox(PinRole side) { return mType.role == side ? mStructure.mpOwner : this; }

const IM::PinType& Module::GetPinType(PinRole side, int32_t index) const {
    // A pin module passes on what it gets, so its inner end gives the type for both sides and
    // `side` isn't looked at.
    const bool isInput = IsPin() ? mType.role == kOutputPin : side == kInputPin;
    return (isInput ? mType.inputs : mType.outputs)[index];
}

SignalType Module::GetOwnSignalType() const {
    if (IsPort()) return kFloatSignal;
    SignalType type = mSettings.isInteger ? kIntegerSignal : SignalType{.precision = mSettings.precision};
    if (mSettings.carriesArray) type.size = SignalType::kAnySize;
    return type;
}

SignalType Module::GetSignalType(PinRole side, int32_t index) const {
    const auto arrayOf = [](SignalType element, int32_t size) { return element.size = size, element; };
    switch (GetPinType(side, index).signal) {
        case IM::PinType::kOwn: break;
        case IM::PinType::kInteger: return kIntegerSignal;
        case IM::PinType::kFloat: return kFloatSignal;
        case IM::PinType::kAnyArray: return arrayOf(GetOwnSignalType(), SignalType::kAnySize);
        case IM::PinType::kTable: return arrayOf(mSettings.table.GetElementType(), mSettings.table.GetCount());
        case IM::PinType::kBus: return kSampleRateBus;
    }
    return GetOwnSignalType();
}

static std::string ValueAsText(const Settings& settings) {
    if (settings.isInteger) return std::to_string(settings.GetIntegerValue());
    char text[32];
    // Six significant digits: 1234567 gives 1.23457e+06.
    std::snprintf(text, sizeof text, "%g", settings.value);
    return text;
}

// Quick buses of one name are told apart by numbers.
static std::string QuickBusText(const Module& bus) {
    int32_t namesakes = 0, number = 0;
    for (const auto& other : bus.mStructure.mModules) {
        if (other->mType.id == IM::kQuickBus && other->mSettings.name == bus.mSettings.name) ++namesakes;
        // The bus's own place among its namesakes: the second of three buses named A becomes A(2),
        // a single one stays A.
        if (other.get() == &bus) number = namesakes;
    }
    return namesakes > 1 ? bus.mSettings.name + "(" + std::to_string(number) + ")" : bus.mSettings.name;
}

std::string Module::GetShortText() const {
    switch (mType.id) {
        case IM::kConst:
        case IM::kQuickConst: return ValueAsText(mSettings);
        case IM::kCompare: return FindPropertyTemplate(kComparisonProperty)->entries[mSettings.comparison].text;
        case IM::kMacro: return mSettings.name;
        case IM::kQuickBus: return QuickBusText(*this);
        case IM::kBusPickup: return "SR";
        case IM::kMemberPickup: return mSettings.member == kClockMember ? "SR.C" : "SR.R";
        default: return mType.text;
    }
}

void Module::SetPosition(TPoint position) {
    // Limited before the comparison, so dragging a module on past the edge makes no new change.
    position = {LimitCoordinate(position.x), LimitCoordinate(position.y)};
    if (position == mPosition) return;
    GetInstrument().Perform(*this, Instrument::kLayoutOnly, [this, position]() mutable {
        // The lambda keeps the old position after the swap, so a second call puts it back.
        std::swap(mPosition, position);
        Publish(SDI::kPositionChanged);
    });
}

void Module::SetSelected(bool on) {
    if (on == mIsSelected || IsHidden()) return;
    // Selection bypasses Perform, so it isn't recorded for undo and causes no compile.
    mIsSelected = on;
    Publish(SDI::kSelectionChanged, {.state = mIsSelected});
}

void Module::CollectObjects(std::vector<Object*>& objects) {
    objects.push_back(this);
    if (mpInner) mpInner->CollectObjects(objects);
}

void Module::PublishChange(PropertyId changed) {
    const bool isText = changed == kNameProperty || changed == kInfoProperty;
    if (isText)
        Publish(SDI::kNameChanged, {.state = changed});
    else
        Publish(changed == kIconProperty ? SDI::kIconChanged : SDI::kLookChanged);
    // A detached module tells only its own subscribers.
    if (!mIsAttached) return;
    if (mType.id == IM::kQuickBus) mStructure.Publish(SDI::kQuickBusChanged);
    if (mType.id == IM::kQuickConst) mStructure.Publish(SDI::kQuickConstChanged);
    if (!IsPin()) return;
    const int32_t renamed = mType.role == kInputPin ? SDI::kInputRenamed : SDI::kOutputRenamed;
    const int32_t retyped = changed == kSignalModeProperty ? SDI::kPinKindsChanged : SDI::kLookChanged;
    mStructure.PublishPin(isText ? renamed : retyped, *this);
}

}  // namespace ZA::SD
