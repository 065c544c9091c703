#pragma once

#include "engine/AudioLoop.h"

// The same calls, those ahead that the longest way of others waits for: while one sound waits for its input, the
// processor computes another. Nobody notices, since only plain sounds move, and none past one that it reads or feeds.
std::vector<AudioLoop::Call> ArrangeCalls(const std::vector<AudioLoop::Call>& calls);
