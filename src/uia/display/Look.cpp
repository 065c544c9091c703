/*
 * Measures and draws single lines of text, and small pixel drawings given as strings. GetTextWidth
 * and DrawText go through a text with NextLetter and pass what is left of it to one of two glyph
 * sets, which take its first letter. A plain letter comes from a strip picture in the resources,
 * an escaped one from a typeface. DrawTextIn uses both functions to shorten what does not fit.
 */
#include "uia/display/Look.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>

#include "gp/BinaryStream.h"
#include "gp/MemoryStorage.h"
#include "platform/Resources.h"
#include "platform/Text.h"
#include "resources/FontIds.h"
#include "uia/display/Typeface.h"

namespace platform::look {

using ZA::UIA::Picture;

namespace {

// The glyphs of one of the program's fonts: a strip whose first row marks where each of the 256 begins. Only their
// coverage is used, so that a text may have any colour. Escaped letters come from the typeface itself.
class Glyphs {
public:
    Glyphs(uint32_t font, uint32_t typeface) : mOthers(typeface, kPixelSize) {
        const auto record = FindResource("FNT", font);
        // Leaving early here or below keeps mStarts at zero, so plain letters are zero wide and
        // draw nothing.
        if (record.size() < 16) return;
        uint32_t pictureId;
        std::memcpy(&pictureId, record.data() + 12, sizeof pictureId);
        const auto file = FindResource("PICTURE", pictureId);
        ZA::GP::MemoryStorage storage;
        if (file.empty() ||
            !storage.Attach(ZA::GP::IStorage::kRead, const_cast<uint8_t*>(file.data()), int64_t(file.size())))
            return;
        ZA::GP::BinaryStream stream(&storage);
        if (!mStrip.ReadTga(stream, true)) return;
        size_t count = 0;
        for (int32_t x = 0; x < mStrip.width && count < 256; ++x) {
            if (mStrip.GetPixel(x, 0) != 0) mStarts[count++] = x;
        }
        // Entry 256 ends the last letter, and letters without a mark become zero wide. Marks at 0,
        // 7 and 12 in a strip 20 wide give widths 7, 5 and 8, then 0 for the rest.
        std::fill(mStarts.begin() + ptrdiff_t(count), mStarts.end(), mStrip.width);
    }

    // Both of the text's first letter.
    int32_t GetWidth(std::string_view text) {
        // An unescaped text must have at least one letter. The cast keeps letters above 127 from
        // becoming negative indices.
        if (const Escaped letter = ReadEscape(text); letter.length) return mOthers.GetGlyph(letter.code).advance;
        return mStarts[uint8_t(text[0]) + 1u] - mStarts[uint8_t(text[0])];
    }

    void Draw(Picture& picture, int32_t x, int32_t y, std::string_view text, uint32_t colour) {
        const auto put = [&](int32_t column, int32_t row, uint32_t cover) {
            // Coverage scales the colour's own alpha: 128 of 255 on an alpha of 128 gives 64.
            if (cover != 0)
                picture.FillRect(x + column, y + row, 1, 1, cover * (colour >> 24) / 255 << 24 | (colour & 0xffffff));
        };
        if (const Escaped letter = ReadEscape(text); letter.length) {
            const Typeface::Glyph& glyph = mOthers.GetGlyph(letter.code);
            // A glyph without coverage skips the loop, so its width is not divided by when it is
            // 0.
            for (int32_t i = 0; i < std::ssize(glyph.cover); ++i)
                put(glyph.left + i % glyph.width, kBaseline - glyph.top + i / glyph.width, glyph.cover[size_t(i)]);
            return;
        }
        const int32_t width = GetWidth(text);
        // Row 0 holds the marks, so row 1 is the top of the letter.
        for (int32_t row = 1; row < mStrip.height; ++row) {
            const uint32_t* glyph = mStrip.GetRow(row) + mStarts[uint8_t(text[0])];
            for (int32_t column = 0; column < width; ++column) put(column, row - 1, glyph[column] >> 24);
        }
    }

private:
    static constexpr int32_t kPixelSize = 12;

    Typeface mOthers;
    Picture mStrip;
    std::array<int32_t, 257> mStarts{};
};

Glyphs& GetGlyphs(Font font) {
    constexpr uint32_t kPlainTypeface = 1, kBoldTypeface = 2;
    // Both sets are loaded by the first call, whichever font it asks for.
    static Glyphs plain(FontId::kMenu, kPlainTypeface);
    static Glyphs bold(FontId::kInstrument, kBoldTypeface);
    return font == Font::kBold ? bold : plain;
}

}  // namespace

int32_t GetTextWidth(std::string_view text, Font font) {
    int32_t width = 0;
    for (size_t i = 0; i < text.size(); i = NextLetter(text, i)) width += GetGlyphs(font).GetWidth(text.substr(i));
    return width;
}

void DrawText(Picture& picture, int32_t x, int32_t y, std::string_view text, uint32_t colour, Font font) {
    for (size_t i = 0; i < text.size(); i = NextLetter(text, i)) {
        GetGlyphs(font).Draw(picture, x, y, text.substr(i), colour);
        x += GetGlyphs(font).GetWidth(text.substr(i));
    }
}

void DrawTextIn(Picture& picture, int32_t x, int32_t y, int32_t width, std::string_view text, uint32_t colour,
                Font font) {
    if (GetTextWidth(text, font) <= width) {
        DrawText(picture, x, y, text, colour, font);
        return;
    }
    // Whole letters go, so that no escape is split. Once nothing is left, the dots are drawn
    // whatever their width.
    std::string cut(text);
    while (!cut.empty() && GetTextWidth(cut + "...", font) > width) cut.resize(PreviousLetter(cut, cut.size()));
    DrawText(picture, x, y, cut + "...", colour, font);
}

void DrawBits(Picture& picture, int32_t x, int32_t y, std::initializer_list<std::string_view> rows, uint32_t colour) {
    for (const std::string_view row : rows) {
        for (size_t column = 0; column < row.size(); ++column) {
            if (row[column] == '#') picture.FillRect(x + int32_t(column), y, 1, 1, colour);
        }
        ++y;
    }
}

}  // namespace platform::look
