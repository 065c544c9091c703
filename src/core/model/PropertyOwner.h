#pragma once
#include "core/model/Object.h"
#include "core/types/Properties.h"

namespace ZA::SD {

class Instrument;

// A module or an instrument.
class PropertyOwner : public Object {
public:
    virtual Instrument& GetInstrument() = 0;
    virtual bool IsLive() const = 0;  // part of a cell: its changes are recorded and heard
    virtual bool IsLocked() const { return false; }
    virtual const char* GetDisplayName() const = 0;
    virtual PropertyMask GetPropertyMask() const = 0;
    virtual size_t GetMaxName() const { return kMaxName; }

    void ChangeSettings(PropertyId changed, Settings settings);

    Settings mSettings;

protected:
    virtual void PublishChange(PropertyId changed) = 0;
};

}  // namespace ZA::SD
