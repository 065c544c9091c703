#pragma once
#include <string>
#include <vector>

#include "core/model/Handles.h"

namespace ZA::SD {

// What the insert menus of a structure offer.
class AvailableModuleTypesOwner {
public:
    struct Entry {
        std::string name;
        int32_t type = -1;  // for Structure::CreateModule
        std::vector<Entry> entries = {};

        bool IsGroup() const { return type < 0; }
    };

    explicit AvailableModuleTypesOwner(SDI::Structure structure) : mStructure(std::move(structure)) {}
    std::vector<Entry> GetNode(PinRole area) const;

private:
    SDI::Structure mStructure;
};

}  // namespace ZA::SD
