/*
 * Turns a change of settings into a swap that Instrument::Perform can run again to take it back.
 */
#include "core/model/PropertyOwner.h"

#include "core/model/Instrument.h"

namespace ZA::SD {

void PropertyOwner::ChangeSettings(PropertyId changed, Settings settings) {
    GetInstrument().Perform(*this, Instrument::kMaySound, [this, changed, other = std::move(settings)]() mutable {
        std::swap(mSettings, other);
        PublishChange(changed);
    });
}

}  // namespace ZA::SD
