#pragma once

#include "model/Forward.h"

// Places the boxes of a structure, and of all structures in it, so that the sound runs from left to right: each box in
// the column before its first user, level with the port that it feeds.
void ArrangeStructure(TSModul* holder);
