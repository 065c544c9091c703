#pragma once
#include "core/compiler/Plan.h"

namespace ZA::SEC {

// Generates all code of a plan and gives the block its memory and its entries.
void WriteEntries(const Plan& plan, const CodeTargetConfig& target, bool allowWide, CompiledCodeBlock& block);

}  // namespace ZA::SEC
