#pragma once

#include "model/Forward.h"

// Records from before there were panel records say nothing of where faders, buttons, switches, lamps and meters stand.
// They, and the macros that show them, get free places beside the displays, which keep theirs.
void PlaceOldControls(TSModul& structure);
