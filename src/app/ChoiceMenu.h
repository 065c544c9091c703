#pragma once

#include <string>
#include <vector>

#include "pvx/forms/Form.h"

// Opens a menu beside a field of the form; unlike a ButtonMenu's it may reach beyond the window. Answers the index of
// the chosen text, -1 for none.
int32_t AskWhich(ZA::PVX::Form& form, const TRect& field, const std::vector<std::string>& texts, int32_t checked);
