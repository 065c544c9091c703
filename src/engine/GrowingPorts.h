#pragma once

#include <optional>

#include "dsp/events/EventHandlers.h"

// Inputs or outputs have come to a running module or have left it, and the others have other places now. Call it when
// the module's new record runs and nobody is connected with it yet.
void FollowPorts(TSModul& module, const ModuleRuntimeRecord& old, EventContext ctx);

// Before an update: the module needs a new record, also where as many came as left.
bool HavePortsMoved(const TSModul& module);

// All but the first voices of an output say something new. Their listeners hear it in this update.
void MakeNews(const TOutPort& output, int32_t knownVoices);

// For the types' routines that follow their ports
void HearAllInputs(EventVoice v, const ModuleRuntimeRecord& old);  // of those that keep a value for each input
std::optional<float> ReadInput(EventVoice v, int32_t input);       // nothing: its new source tells its value later
void HearControl(EventVoice v);                                    // the first input
int32_t FindMovedInput(const TSModul& module, int32_t before);     // the place of that input now; -1: none
