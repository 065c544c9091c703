#pragma once
#include <cstdint>

#include "model/Forward.h"

// Locks the tempo to clock ticks from outside. Count says how many have come at this very sample.
void FollowClockTicks(AudioEngine& engine, int32_t count, EventContext ctx);
