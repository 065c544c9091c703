/*
 * Sends the values of modules that follow the song's clock or tempo. The table at the end ties
 * each routine to its module type and to the event that calls it: a tick, a stop or jump of the
 * clock, or a change of tempo.
 */
#include "engine/AudioEngine.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"

static void TickClock(ModuleRuntimeRecord* record, float, EventContext ctx) {
    record->SetOutputAndSend(0, record->mpModule->mpParamX->rangeMin, 0, ctx);
}

static void TickSongPosition(ModuleRuntimeRecord* record, float, EventContext ctx) {
    record->SetOutputAndSend(0, record->mpModule->mpEnsemble->mAudioEngine->mSongPosition, 0, ctx);
}

// A pulse of so many clocks every so many clocks.
static void TickSyncPulse(ModuleRuntimeRecord* record, float, EventContext ctx) {
    const TSModul& module = *record->mpModule;
    // At least 1, as a remainder by 0 is undefined. With mSyncA 24 and mSyncB 6 the pulse opens at
    // clocks 0 and 24 and closes at 6 and 30.
    const int32_t clock = module.mpEnsemble->mAudioEngine->mClockPosition % std::max(module.mSyncA, 1);
    if (clock == 0) record->SetOutputAndSend(0, module.mpParamX->rangeMin, 0, ctx);
    if (clock == module.mSyncB) record->SetOutputAndSend(0, 0, 0, ctx);
}

static void EndSyncPulse(ModuleRuntimeRecord* record, float, EventContext ctx) {
    // Word 0 holds what was last sent, so a pulse that has already closed sends no second 0.
    if (*record->Word(0) != 0) record->SetOutputAndSend(0, 0, 0, ctx);
}

static void SendTempo(ModuleRuntimeRecord* record, float beatsPerSecond, EventContext ctx) {
    if (record->mpModule->mpParamX->rangeMin == 0) record->SetOutputAndSend(0, beatsPerSecond, 0, ctx);
}

static const RoutineRegistration clockRoutines{
    {.type = ModuleType::kClock, .clock = TickClock, .ticksPerPulse = [](const TSModul&) { return 1; }},
    {.type = ModuleType::kSongPosition, .clock = TickSongPosition},
    {.type = ModuleType::kSyncPulse,
     .clock = TickSyncPulse,
     .clockRest = EndSyncPulse,
     .ticksPerPulse = [](const TSModul& module) { return module.mSyncA; }},
    {.type = ModuleType::kTempoInfo, .tempo = SendTempo},
};
