/*
 * Builds an insert menu by filtering the table of module types by role, kind and what the
 * structure allows.
 */
#include "core/types/AvailableModuleTypesOwner.h"

#include "core/model/Structure.h"

namespace ZA::SD {

std::vector<AvailableModuleTypesOwner::Entry> AvailableModuleTypesOwner::GetNode(PinRole area) const {
    std::vector<Entry> node;
    for (const IM::ModuleType& type : IM::GetModuleTypes()) {
        if (!mStructure || type.role != area || type.kind != kShown || !mStructure.Get()->Allows(type)) continue;
        // Looks at the last entry alone, so a group whose types aren't adjacent would appear
        // twice.
        if (type.group && (node.empty() || node.back().name != type.group)) node.push_back({type.group});
        (type.group ? node.back().entries : node).push_back({type.name, type.id});
    }
    return node;
}

}  // namespace ZA::SD
