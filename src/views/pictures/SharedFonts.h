#pragma once

#include <cstdint>

namespace ZA::PVX {
class Font;
class ResourceManager;
}  // namespace ZA::PVX

// The fonts in which panels and structures write, by the number of their resource. Loaded once when the program starts.
void LoadSharedFonts(ZA::PVX::ResourceManager& resources);
void ReleaseSharedFonts(ZA::PVX::ResourceManager& resources);
ZA::PVX::Font* GetSharedFont(uint32_t id);  // null when it isn't loaded
