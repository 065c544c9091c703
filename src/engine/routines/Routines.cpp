/*
 * Keeps one table with the routines of each module type, filled by static RoutineRegistration
 * objects during start-up and read through RoutinesOf. JoinVoices and FollowSong use it to bring
 * new voices and newly clocked sequencers into step with what already plays.
 */
#include "engine/routines/Routines.h"

#include <array>
#include <cassert>
#include <utility>

#include "engine/AudioEngine.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

// Registrations in other source files run in no fixed order, so the table must be ready before the
// first constructor; constinit guarantees that.
static constinit std::array<TypeRoutines, kNumModuleTypes> routinesByType = {};

RoutineRegistration::RoutineRegistration(std::initializer_list<TypeRoutines> list) {
    for (const TypeRoutines& entry : list) {
        assert(routinesByType[entry.type].type == ModuleType::kNone);  // all of a type's stand in one entry
        routinesByType[entry.type] = entry;
    }
}

const TypeRoutines& RoutinesOf(int32_t type) {
    // An unknown type gets the entry of kNone, so callers test the routine they want and not the
    // type.
    return routinesByType[type >= 0 && type < kNumModuleTypes ? type : ModuleType::kNone];
}

void JoinVoices(ModuleRuntimeRecord& record, int32_t from) {
    const auto join = RoutinesOf(record.mpModule->mType).joinVoice;
    for (int32_t i = from; i < record.mNumVoices; ++i) {
        // Voice 0 is the model and must be in place already. The copy comes first, so joinVoice
        // finds the new position.
        if (SongPlace* place = record.GetSongPlace(i)) *place = *record.GetSongPlace(0);
        if (join) join(EventVoice(&record, i, kAudioContext));
    }
}

// A clock that is muted or behind a Switch hasn't gone: who holds a sequencer with that lets it go on where it was.
void FollowSong(TSModul& module) {
    if (!module.mpMem->GetSongPlace(0)) return;
    const TypeRoutines& routines = RoutinesOf(module.mType);
    const TInPort& clock = *module.mppInPort[routines.songClock];
    const bool hasClock = clock.mpFeedingList->Count();
    const TSModul* source = clock.mpFeeding ? clock.GetFeedingOutput()->mpModule : nullptr;
    const auto ticksPerPulse = source ? RoutinesOf(source->mType).ticksPerPulse : nullptr;
    const AudioEngine& engine = *module.mpEnsemble->mAudioEngine;
    for (int32_t i = 0; i < module.mpMem->mNumVoices; ++i) {
        SongPlace& place = *module.mpMem->GetSongPlace(i);
        // Stores the new state and yields the old one: only a voice that stood still and now has a
        // clock joins, while a running one keeps its place.
        const bool stoodStill = std::exchange(place.mStandsStill, !hasClock);
        if (!hasClock || !stoodStill) continue;
        place.JoinSong(engine, ticksPerPulse ? ticksPerPulse(*source) : 0);
        const bool mayBeWithinPulse = engine.mClockPosition >= 0;
        if (mayBeWithinPulse && routines.joinVoice) routines.joinVoice({module.mpMem, i, kAudioContext});
    }
}

void SendOutput(TSModul& module, int32_t output, float value, EventContext ctx) {
    module.mpMem->SetOutputAndSend(output, value, output, ctx);
}
