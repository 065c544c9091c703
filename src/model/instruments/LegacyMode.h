#pragma once

#include "model/Forward.h"

// Changes how the whole ensemble delivers events. What the history holds was made the other way, so it is emptied.
void SetLegacyMode(TEnsemble& ensemble, bool on);
