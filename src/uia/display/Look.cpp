#include "uia/display/Look.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>

#include "gp/BinaryStream.h"
#include "gp/MemoryStorage.h"
#include "platform/Resources.h"
#include "resources/FontIds.h"

namespace platform::look {

using ZA::UIA::Picture;

namespace {

// The glyphs of one of the program's fonts: a strip whose first row marks where each of the 256 begins. Only their
// coverage is used, so that a text may have any colour.
class Glyphs {
public:
    explicit Glyphs(uint32_t font) {
        const auto record = FindResource("FNT", font);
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
        std::fill(mStarts.begin() + ptrdiff_t(count), mStarts.end(), mStrip.width);
    }

    int32_t GetWidth(uint8_t character) const { return mStarts[character + 1u] - mStarts[character]; }

    int32_t Draw(Picture& picture, int32_t x, int32_t y, uint8_t character, uint32_t colour) const {
        const int32_t width = GetWidth(character);
        for (int32_t row = 1; row < mStrip.height; ++row) {
            const uint32_t* glyph = mStrip.GetRow(row) + mStarts[character];
            for (int32_t column = 0; column < width; ++column) {
                const uint32_t cover = glyph[column] >> 24;
                if (cover != 0) {
                    picture.FillRect(x + column, y + row - 1, 1, 1,
                                     cover * (colour >> 24) / 255 << 24 | (colour & 0xffffff));
                }
            }
        }
        return width;
    }

private:
    Picture mStrip;
    std::array<int32_t, 257> mStarts{};
};

const Glyphs& GetGlyphs(Font font) {
    static const Glyphs plain(FontId::kMenu);
    static const Glyphs bold(FontId::kInstrument);
    return font == Font::kBold ? bold : plain;
}

}  // namespace

int32_t GetTextWidth(std::string_view text, Font font) {
    int32_t width = 0;
    for (const char c : text) width += GetGlyphs(font).GetWidth(uint8_t(c));
    return width;
}

void DrawText(Picture& picture, int32_t x, int32_t y, std::string_view text, uint32_t colour, Font font) {
    for (const char c : text) x += GetGlyphs(font).Draw(picture, x, y, uint8_t(c), colour);
}

void DrawTextIn(Picture& picture, int32_t x, int32_t y, int32_t width, std::string_view text, uint32_t colour,
                Font font) {
    if (GetTextWidth(text, font) <= width) {
        DrawText(picture, x, y, text, colour, font);
        return;
    }
    std::string cut(text);
    while (!cut.empty() && GetTextWidth(cut + "...", font) > width) cut.pop_back();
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
