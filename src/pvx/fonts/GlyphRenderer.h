#pragma once
#include <cstdint>

#include "uia/Picture.h"

namespace ZA::PVX {

// Draws and measures single-byte texts. Escaped letters and codes from 256 on count as a question mark.
class GlyphRenderer {
public:
    virtual ~GlyphRenderer() = default;

    virtual int32_t GetGlyphWidth(int32_t /*code*/) { return mFixedWidth; }
    virtual void DrawGlyph(int32_t code, ZA::UIA::Picture& picture, int32_t x, int32_t y, uint32_t colour) = 0;

    int32_t GetHeight() const { return mHeight; }

    // The width ends the text, both limits clip it.
    void DrawText(ZA::UIA::Picture& picture, int32_t x, int32_t y, int32_t width, int32_t height, uint32_t colour,
                  const char* text);
    int32_t GetTextWidth(const char* text, int32_t length);  // -1: the whole text
    int32_t GetCharIndexAt(const char* text, int32_t x);     // the caret position nearest to x

protected:
    static constexpr int32_t kReplacement = '?';

    static int32_t TakeLetter(const char*& text);  // its glyph; moves on to the next

    int32_t mHeight = 0;
    int32_t mFixedWidth = 0;
    bool mIsFixedWidth = false;
};

// Glyphs side by side in one picture, which gives them their colours.
class BitmapGlyphRenderer : public GlyphRenderer {
public:
    // Exactly 256 marked pixels in the top row are the places where the glyphs start; else all have the same width.
    explicit BitmapGlyphRenderer(const ZA::UIA::Picture& glyphs);

    int32_t GetGlyphWidth(int32_t code) override { return mWidths[GetIndex(code)]; }
    void DrawGlyph(int32_t code, ZA::UIA::Picture& picture, int32_t x, int32_t y, uint32_t colour) override;

private:
    static int32_t GetIndex(int32_t code) { return code >= 0 && code < 256 ? code : kReplacement; }

    int32_t mStarts[256];
    int32_t mWidths[256];
    const ZA::UIA::Picture& mGlyphs;
};

}  // namespace ZA::PVX
