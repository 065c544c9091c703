#include "engine/routines/Routines.h"

#include <array>
#include <cassert>

#include "model/graph/TSModul.h"

static constinit std::array<TypeRoutines, kNumModuleTypes> routinesByType = {};

RoutineRegistration::RoutineRegistration(std::initializer_list<TypeRoutines> list) {
    for (const TypeRoutines& entry : list) {
        assert(routinesByType[entry.type].type == ModuleType::kNone);  // all of a type's stand in one entry
        routinesByType[entry.type] = entry;
    }
}

const TypeRoutines& RoutinesOf(int32_t type) {
    return routinesByType[type >= 0 && type < kNumModuleTypes ? type : ModuleType::kNone];
}

void SendOutput(TSModul& module, int32_t output, float value, EventContext ctx) {
    module.mpMem->SetOutputAndSend(output, value, output, ctx);
}
