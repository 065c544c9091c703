#pragma once

#include "model/Forward.h"

// They lock the tempo to clock ticks from outside.
void FollowMidiTick(AudioEngine& engine, EventContext ctx);
void FollowNetworkTicks(AudioEngine& engine);  // all that the port manager has noted; audio thread
