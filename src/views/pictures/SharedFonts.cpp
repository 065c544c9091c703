/*
 * Keeps one reference for each font number in a fixed list, all in a static array that is filled,
 * searched and released as a whole.
 */
#include "views/pictures/SharedFonts.h"

#include "pvx/fonts/FontManager.h"
#include "pvx/resources/ResourceManager.h"
#include "resources/FontIds.h"

using namespace ZA::PVX;

static constexpr uint32_t kFontIds[] = {
    FontId::kSection,    FontId::kName,          FontId::kSmallName,         FontId::kSectionLight,  FontId::kValue,
    FontId::kSmallValue, FontId::kSectionPicked, FontId::kNameSelected,      FontId::kSmallSelected, FontId::kInverse,
    FontId::kNote,       FontId::kTiny,          FontId::kNameSelectedNarrow};
static FontRef gFonts[std::size(kFontIds)];

void LoadSharedFonts(ResourceManager& resources) {
    for (size_t i = 0; i < std::size(kFontIds); ++i) gFonts[i].SetId(kFontIds[i], resources.GetFontManager());
}

void ReleaseSharedFonts(ResourceManager& resources) {
    for (FontRef& font : gFonts) font.Release(resources.GetFontManager());
}

// Searches the array in order. Once the fonts are loaded, a number outside kFontIds gives null,
// even if the resources have a font of that number.
Font* GetSharedFont(uint32_t id) {
    for (const FontRef& font : gFonts)
        if (font.GetId() == id) return font.Get();
    return nullptr;
}
