/*
 * Renders characters of one font resource with FreeType into 8-bit coverage, once each, and keeps
 * them in mGlyphs. If the library or the face can't be opened, mFace stays null and GetGlyph hands
 * out empty glyphs.
 */
#include "uia/display/Typeface.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H

#include "platform/Resources.h"

namespace platform {

Typeface::Typeface(uint32_t resource, int32_t pixelSize) {
    const auto file = FindResource("TTFd", resource);
    if (FT_Init_FreeType(&mLibrary) != 0) return;
    FT_UInt wholeHinting = 35;  // as the glyph pictures are made
    FT_Property_Set(mLibrary, "truetype", "interpreter-version", &wholeHinting);
    if (FT_New_Memory_Face(mLibrary, file.data(), FT_Long(file.size()), 0, &mFace) == 0)
        FT_Set_Pixel_Sizes(mFace, 0, FT_UInt(pixelSize));
}

// This closes the face too.
Typeface::~Typeface() { FT_Done_FreeType(mLibrary); }

const Typeface::Glyph& Typeface::GetGlyph(uint32_t code) {
    if (mFace && FT_Get_Char_Index(mFace, code) == 0) code = '?';
    // Map entries don't move, so returned references outlast later calls. A failed load stays
    // cached as an empty glyph.
    const auto [place, isNew] = mGlyphs.try_emplace(code);
    Glyph& glyph = place->second;
    if (!isNew || !mFace || FT_Load_Char(mFace, code, FT_LOAD_RENDER | FT_LOAD_NO_BITMAP) != 0) return glyph;
    const FT_GlyphSlot slot = mFace->glyph;
    // The advance is in 64ths of a pixel and is rounded: 552 gives 584 / 64 = 9.
    glyph = {
        int32_t((slot->advance.x + 32) / 64), slot->bitmap_left, slot->bitmap_top, int32_t(slot->bitmap.width), {}};
    for (uint32_t row = 0; row < slot->bitmap.rows; ++row) {
        const uint8_t* const line = slot->bitmap.buffer + ptrdiff_t(row) * slot->bitmap.pitch;
        glyph.cover.insert(glyph.cover.end(), line, line + glyph.width);
    }
    return glyph;
}

}  // namespace platform
