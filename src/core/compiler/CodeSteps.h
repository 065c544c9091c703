#pragma once
#include "core/compiler/Assembler.h"

namespace ZA::SEC {

// Writes the steps of a routine: wide for the four voices of a group, narrow for the one in the lane. Both compute with
// the same packed instructions. The events to send begin at `frameEnd`; answers where the frame ends with the spills.
int32_t WriteSteps(Assembler& assembler, const Routine& routine, bool isWide, int32_t frameEnd);

}  // namespace ZA::SEC
