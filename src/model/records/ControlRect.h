#pragma once

#include "model/Forward.h"
#include "tools/TRect.h"

// The room that a module's control takes on panel 1 or 2, with its texts. Until a window has measured it on either,
// that is a generous estimate.
TRect GetControlRect(const TSModul& module, int32_t panel);
