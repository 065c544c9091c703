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

std::vector<int32_t> GetPlace(EventVoice v) {
    std::vector<int32_t> numbers;
    for (const int32_t* number : RoutinesOf(v.Type()).place(v)) numbers.push_back(*number);
    return numbers;
}

void SetPlace(EventVoice v, const std::vector<int32_t>& numbers) {
    const std::vector<int32_t*> place = RoutinesOf(v.Type()).place(v);
    for (size_t i = 0; i < place.size(); ++i) *place[i] = numbers[i];
}

void JoinVoices(ModuleRuntimeRecord& record, int32_t from) {
    const TypeRoutines& routines = RoutinesOf(record.mpModule->mType);
    for (int32_t i = from; i < record.mNumVoices; ++i) {
        const EventVoice first(&record, 0, kAudioContext), voice(&record, i, kAudioContext);
        if (routines.place) SetPlace(voice, GetPlace(first));
        if (routines.joinVoice) routines.joinVoice(voice);
    }
}

void SendOutput(TSModul& module, int32_t output, float value, EventContext ctx) {
    module.mpMem->SetOutputAndSend(output, value, output, ctx);
}
