#pragma once

#include "uia/HMenu.h"

// Fills the program's menu bar. What the commands do, and when they are grey, stands in TKalvoroCommands.cpp.
void BuildMainMenu(ZA::UIA::HMenuBar& bar);
