#pragma once

#include "dsp/events/EventHandlers.h"

// Inputs have come to a running module or have left it, and the others have other places now. Call it when the module's
// new record runs and nobody is connected with it yet.
void FollowInputs(TSModul& module, bool hasLost, EventContext ctx);

// The same before an update that brings no new record, since as many came as left.
void RetellMovedInputs(const TSModul& module);

// All but the first voices of an output say something new. Their listeners hear it in this update.
void MakeNews(const TOutPort& output, int32_t knownVoices);

// What is let through by M and Router, which keep the last event only.
void FollowMergedInputs(EventVoice v, bool hasLost);
void FollowRouterInputs(EventVoice v, bool hasLost);
int32_t FindInputThatSays(const TSModul& module, int32_t voice, float value);  // -1: none
