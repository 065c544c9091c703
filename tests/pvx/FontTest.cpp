/*
 * Checks bitmap fonts against glyph sheets drawn here, and the resource managers against the
 * program's own resources. MakeGlyphs gives glyph i the colour i, so a pixel of the result tells
 * which character was drawn there. The managers count their users: what is acquired is shared
 * until the last release, and a font bound to them is unbound before they are shut down.
 */
#include "pvx/fonts/Font.h"

#include <gtest/gtest.h>

#include "gp/MemoryStorage.h"
#include "pvx/fonts/FontManager.h"
#include "pvx/resources/ResourceManager.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"

using namespace ZA::PVX;
using ZA::UIA::Picture;

namespace {

// 256 glyphs, each with a column of its own colour.
void MakeGlyphs(Picture& glyphs, int32_t pitch, int32_t marks) {
    glyphs.Resize(256 * pitch, 12);
    glyphs.Clear(0);
    for (int32_t i = 0; i < 256; ++i) {
        if (i < marks) glyphs.GetRow(0)[i * pitch] = 0xffffffff;
        for (int32_t row = 1; row < 12; ++row) glyphs.GetRow(row)[i * pitch] = 0xff000000 | i;
    }
    glyphs.SetAlpha(true);
}

}  // namespace

TEST(Font, MarksMakeAFontProportional) {
    // A full set of 256 marks turns row 0 into markup and leaves a height of 11. With one mark
    // missing it is an ordinary row, and the height stays 12.
    const struct {
        int32_t marks;
        int32_t height;
    } cases[] = {{256, 11}, {255, 12}, {0, 12}};
    for (const auto& c : cases) {
        Picture glyphs;
        MakeGlyphs(glyphs, 4, c.marks);
        BitmapGlyphRenderer renderer(glyphs);
        EXPECT_EQ(renderer.GetHeight(), c.height);
        EXPECT_EQ(renderer.GetGlyphWidth('a'), 4);
    }
}

TEST(Font, MeasuresAndFindsCharacters) {
    Picture glyphs;
    MakeGlyphs(glyphs, 7, 0);
    BitmapGlyphRenderer renderer(glyphs);
    EXPECT_EQ(renderer.GetTextWidth("abc", -1), 21);
    EXPECT_EQ(renderer.GetTextWidth("abc", 2), 14);
    // The index is the nearest gap between characters, not the character hit: with glyphs 7 wide,
    // 10 is nearer to 7 and gives 1, 11 is nearer to 14 and gives 2. Beyond the text it stops at
    // its length.
    const int32_t found[][2] = {{0, 0}, {10, 1}, {11, 2}, {100, 3}};
    for (const auto& [x, index] : found) EXPECT_EQ(renderer.GetCharIndexAt("abc", x), index) << x;
}

TEST(Font, DrawsInsideItsLimits) {
    Picture glyphs;
    MakeGlyphs(glyphs, 7, 0);
    BitmapGlyphRenderer renderer(glyphs);
    Picture picture;
    picture.Resize(100, 20);
    picture.Clear(0);
    // The limits cover x 2 to 16 and y 3 to 7. Glyphs start at 2, 9, 16 and 23, so the third shows
    // just its first column and the fourth nothing.
    renderer.DrawText(picture, 2, 3, 15, 5, 0, "\x01\x02\x03\x04");
    EXPECT_EQ(picture.GetPixel(2, 4), 0xff000001);
    EXPECT_EQ(picture.GetPixel(9, 7), 0xff000002);
    EXPECT_EQ(picture.GetPixel(16, 4), 0xff000003);
    EXPECT_EQ(picture.GetPixel(23, 4), 0u);
    EXPECT_EQ(picture.GetPixel(2, 8), 0u);
    EXPECT_FALSE(picture.clipOn);
}

TEST(ResourceManager, SharesAndCounts) {
    ResourceManager resources;
    ASSERT_TRUE(resources.Init(1, 1));
    PictureManager& pictures = *resources.GetPictureManager();
    Picture* picture = pictures.Acquire(PictureId::kFileIcons);
    ASSERT_TRUE(picture);
    EXPECT_GE(picture->frameCount, 27u);
    EXPECT_EQ(pictures.Acquire(PictureId::kFileIcons), picture);
    // Two users hold the picture, so the first release gives false and the second true. The entry
    // then stays without its picture, and the next Acquire fills it again.
    EXPECT_FALSE(pictures.Release(125));
    EXPECT_TRUE(pictures.Release(125));
    EXPECT_FALSE(pictures.FindEntry(125)->resource);
    EXPECT_TRUE(pictures.Acquire(PictureId::kFileIcons));
    EXPECT_FALSE(pictures.Acquire(99999));
    EXPECT_TRUE(pictures.Release(99999));
    EXPECT_TRUE(resources.GetFontManager()->Acquire(FontId::kMenu)->GetHeight() > 0);
    resources.Deinit();
    EXPECT_FALSE(resources.Init(99999, 1));
    EXPECT_FALSE(resources.GetPictureManager());
}

// A short map with a large count ends.
TEST(ResourceManager, DamagedMapsEnd) {
    ZA::GP::MemoryStorage storage;
    storage.Create(ZA::GP::IStorage::kReadWrite, 16, 1);
    ZA::GP::BinaryStream stream(&storage);
    for (int32_t word : {3, -1, 7, 1}) stream.WriteInt32(word);
    storage.Seek(0);
    PictureManager pictures;
    EXPECT_FALSE(pictures.ReadMap(stream));
}

TEST(Font, TrueTypeFacesAreSharedByFontsOfOneSize) {
    ResourceManager resources;
    ASSERT_TRUE(resources.Init(1, 1));
    FontManager& fonts = *resources.GetFontManager();
    Font font;
    font.SetFace(1, 16);
    font.SetKind(Font::kTrueType);
    ASSERT_TRUE(font.Bind(resources.GetPictureManager(), &fonts));
    EXPECT_EQ(fonts.AcquireFace(1, 16), fonts.AcquireFace(1, 16));
    EXPECT_GT(font.GetTextWidth("W"), font.GetTextWidth("i"));
    Picture picture;
    picture.Resize(30, 30);
    picture.Clear(0xffffffff);
    font.DrawText(picture, 2, 2, 25, 25, "W");
    // On the white ground a dark pixel can come from the letter only; the mask leaves alpha out.
    EXPECT_TRUE(
        std::any_of(picture.pixels, picture.pixels + 900, [](uint32_t p) { return (p & 0xffffff) < 0x404040; }));
    font.Unbind();
    resources.Deinit();
}
