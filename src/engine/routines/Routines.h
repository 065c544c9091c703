#pragma once

#include <algorithm>

#include "dsp/events/EventHandlers.h"

// Modules that work at control rate, or follow the clock or the tempo, instead of being computed every sample. Each
// is written for one voice.
//
//     void TickHold (EventVoice v, float);

template <void (*tick)(EventVoice, float)>
void RunAllVoices(ModuleRuntimeRecord* record, float value, EventContext ctx) {
    for (int32_t voice = 0; voice < record->mNumVoices; ++voice) tick(EventVoice(record, voice, ctx), value);
}

// What doesn't differ between voices is told once, to all voices of the destinations.
template <void (*tick)(ModuleRuntimeRecord*, float, EventContext)>
void RunOnce(ModuleRuntimeRecord* record, float value, EventContext ctx) {
    tick(record, value, ctx);
}

ControlRoutine ControlRateRoutineForModule(const TSModul* module);
ControlRoutine ClockRoutineForModule(const TSModul* module);
ControlRoutine TempoRoutineForModule(const TSModul* module);

// One step of an "S", which also runs when a module sends its values again.
void RunSmoother(ModuleRuntimeRecord* record, float value, EventContext ctx);
