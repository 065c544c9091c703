#pragma once

#include "model/Forward.h"

// Entries that the menus of panels and structures share. A library's submenu stands also while the library is empty.
void AppendInsertInstrumentMenu(ZA::UIA::HMenu& menu, const TEnsemble& ensemble);
void AppendInsertMacroMenu(ZA::UIA::HMenu& menu, const TEnsemble& ensemble);
void AppendSaveAndProtectItems(ZA::UIA::HMenu& menu, const TEnsemble& ensemble);
