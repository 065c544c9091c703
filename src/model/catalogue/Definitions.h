#pragma once

#include <array>
#include <memory>

#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/TSModul.h"

// The definition of each type that has one, by type id. Each group of types adds its own.
using DefinitionTable = std::array<std::unique_ptr<const ModuleDefinition>, kNumModuleTypes>;

void AddStructureDefinitions(DefinitionTable& table);
void AddMathDefinitions(DefinitionTable& table);
void AddRoutingDefinitions(DefinitionTable& table);
void AddSpecialDefinitions(DefinitionTable& table);

template <class Definition, class... Arguments>
void AddDefinition(DefinitionTable& table, int32_t type, Arguments... arguments) {
    table[type] = std::make_unique<Definition>(type, arguments...);
}

namespace MODDEFS {

inline bool IsAudio(const TSModul* module) { return module->mAdaptState == TSModul::kAudio; }

}  // namespace MODDEFS
