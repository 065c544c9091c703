#pragma once

#include "core/types/ArrayValue.h"
#include "gp/FileName.h"

namespace ZA::UIA {
class WindowBase;
}

// Fills a core table from a sound, a text or a table file; for the first two it asks for the type of the elements.
// False: the user was told why not, and the table is as it was.
bool ImportTable(const ZA::GP::FileName& name, ZA::SD::ArrayValue& table, ZA::UIA::WindowBase* owner);
