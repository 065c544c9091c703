/*
 * Merges the catalogue's tables of descriptors into one array indexed by type id, built once on
 * the first lookup, so that a query costs a range check and one read.
 */
#include "model/catalogue/ModuleDescriptor.h"

#include <array>

#include "model/catalogue/CatalogueTables.h"

namespace {

using TypeIndex = std::array<const ModuleDescriptor*, kNumModuleTypes>;

TypeIndex MakeIndex() {
    using namespace catalogue;
    // Ids that no table fills stay null.
    TypeIndex index = {};
    // Every mType must lie within the array; the last duplicate wins.
    for (const auto& table : {kStructureTypes, kPanelTypes, kMidiTypes, kMathTypes, kSignalPathTypes, kOscillatorTypes,
                              kSamplerTypes, kSequencerTypes, kEnvelopeTypes, kFilterTypes, kDelayTypes,
                              kAudioModifierTypes, kEventProcessingTypes, kAuxiliaryTypes})
        for (const ModuleDescriptor& descriptor : table) index[descriptor.mType] = &descriptor;
    return index;
}

}  // namespace

const ModuleDescriptor* GetModuleDescriptor(int32_t type) {
    static const TypeIndex index = MakeIndex();  // the first caller may run before main
    return type >= 0 && type < kNumModuleTypes ? index[type] : nullptr;
}
