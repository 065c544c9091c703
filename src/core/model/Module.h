#pragma once
#include <array>

#include "core/compiler/FlatList.h"
#include "core/model/PropertyOwner.h"
#include "core/types/ModuleTypes.h"
#include "tools/TPoint.h"

namespace ZA::SD {

class Module;
class Structure;

// One end of a wire. Wires to and from a macro end at the pin modules inside it: an input pin has an input, and an
// output pin an output, that belong to the macro's box. So pins can move without a wire being touched.
struct End {
    Module* module = nullptr;
    int32_t index = 0;

    explicit operator bool() const { return module; }
    bool operator==(const End&) const = default;
};

// A wire is no object of its own: its input knows it.
struct Input {
    End source;
    int32_t terminalOffset = 0;
    int32_t compileMarks = 0;
    bool isSelected = false;
};

constexpr int32_t kMaxCoordinate = 100'000;
int32_t LimitCoordinate(int64_t value);

class Module : public PropertyOwner {
public:
    Module(Structure& structure, const IM::ModuleType& type);
    ~Module() override;

    Instrument& GetInstrument() override;
    bool IsLive() const override;
    bool IsLocked() const override;
    const char* GetDisplayName() const override { return mType.name; }
    PropertyMask GetPropertyMask() const override;
    size_t GetMaxName() const override { return IsPin() ? kMaxPinName : kMaxName; }

    bool IsPin() const { return mType.role != kOrdinary; }
    bool IsHidden() const { return mType.kind != kShown; }
    bool IsPort() const;  // a pin at the top
    bool IsEventPort() const;
    bool PassesOn() const { return mType.id == IM::kQuickBus || (IsPin() && !IsPort()); }  // like a piece of wire

    // The pins on its box.
    int32_t CountPins(PinRole side) const;
    End GetPin(PinRole side, int32_t index);  // null when there is none

    // The ends that it holds itself.
    int32_t CountOwnInputs() const;
    Module* GetBox(PinRole side);  // that shows those of this side; null on the outer side of a port
    const IM::PinType& GetPinType(PinRole side, int32_t index) const;
    SignalType GetSignalType(PinRole side, int32_t index) const;
    SignalType GetOwnSignalType() const;

    std::string GetShortText() const;
    void SetPosition(TPoint position);
    void SetSelected(bool on);
    void CollectObjects(std::vector<Object*>& objects);  // itself, and all inside it

    const IM::ModuleType& mType;
    Structure& mStructure;
    const int32_t mSerial;
    bool mIsAttached = false;
    bool mIsSelected = false;
    TPoint mPosition;
    std::array<Input, SEC::kMaxInputs> mInputs;
    std::unique_ptr<Structure> mpInner;  // a macro's

    // From the last flattening: the entry that it has in the list, and for what passes on, what comes out of it.
    int32_t mEntry = -1;
    SEC::Source mPassed;

protected:
    void PublishChange(PropertyId changed) override;
};

inline Input& InputAt(const End& end) { return end.module->mInputs[end.index]; }

}  // namespace ZA::SD
