#pragma once

#include <cstdint>

// What a new instrument has in one of the nine cells of TInstr::mColors that the user chooses.
uint32_t GetDefaultPanelColor(int32_t cell);
