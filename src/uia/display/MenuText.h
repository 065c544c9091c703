#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "uia/Picture.h"

namespace platform {

// "&Save\tCtrl+S": the label, its mnemonic, and what stands behind the tab.
int32_t GetMenuTextWidth(std::string_view text);  // of the label
void DrawMenuText(ZA::UIA::Picture& picture, int32_t x, int32_t y, std::string_view text, uint32_t colour,
                  bool showMnemonic = false);
char GetMnemonic(std::string_view text);  // upper-case; 0 when there is none
std::string_view GetShortcutText(std::string_view text);
std::string EscapeMenuText(std::string_view name);  // so that a "&" in it is shown, and underlines nothing

}  // namespace platform
