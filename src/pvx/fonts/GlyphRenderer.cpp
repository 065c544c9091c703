/*
 * Draws and measures text letter by letter. Drawing, measuring and finding the caret all step
 * through the text with TakeLetter, so an escape counts as one glyph in each, and widths come from
 * the derived class. BitmapGlyphRenderer cuts its glyphs from one picture, whose layout its
 * constructor works out once.
 */
#include "pvx/fonts/GlyphRenderer.h"

#include <algorithm>
#include <cstring>

#include "platform/Text.h"
#include "pvx/base/Clipping.h"

namespace ZA::PVX {

using ZA::UIA::Picture;

// Bytes below 0x80 are never tried as an escape. It moves on by at least one byte, so callers must
// check for the end of the text first.
int32_t GlyphRenderer::TakeLetter(const char*& text) {
    constexpr size_t kEnough = 16;
    const auto first = static_cast<uint8_t>(*text);
    const size_t escaped = first < 0x80 ? 0 : platform::ReadEscape({text, strnlen(text, kEnough)}).length;
    text += std::max<size_t>(escaped, 1);
    return escaped ? kReplacement : first;
}

void GlyphRenderer::DrawText(Picture& picture, int32_t x, int32_t y, int32_t width, int32_t height, uint32_t colour,
                             const char* text) {
    if (!text || !*text || width <= 0 || height <= 0) return;
    const ZA::UIA::PictureDrawState state(picture);
    NarrowClip(picture, {x, y, x + width, y + height});
    const TRect clip = picture.clipRect;
    if (clip.IsEmpty()) return;
    int32_t pen = 0;
    while (*text && pen < width) {
        const int32_t code = TakeLetter(text);
        const int32_t advance = mIsFixedWidth ? mFixedWidth : GetGlyphWidth(code);
        // What ends before the clip starts isn't worth a blit: long texts scroll by thousands of pixels.
        if (x + pen + advance + mHeight >= clip.left && x + pen - mHeight < clip.right) {
            DrawGlyph(code, picture, x + pen, y, colour);
        }
        pen += advance;
    }
}

int32_t GlyphRenderer::GetTextWidth(const char* text, int32_t length) {
    int32_t width = 0;
    for (const char* at = text; at && *at && (length < 0 || at - text < length);)
        width += GetGlyphWidth(TakeLetter(at));
    return width;
}

int32_t GlyphRenderer::GetCharIndexAt(const char* text, int32_t x) {
    if (x <= 0 || !text) return 0;
    const char* at = text;
    for (int32_t left = 0; *at;) {
        const char* const start = at;
        const int32_t right = left + GetGlyphWidth(TakeLetter(at));
        // The nearer edge wins: in a letter from 10 to 20, x = 16 gives the place behind it and x
        // = 15 the one before.
        if (x < right) return static_cast<int32_t>((right - x < x - left ? at : start) - text);
        left = right;
    }
    return static_cast<int32_t>(at - text);
}

BitmapGlyphRenderer::BitmapGlyphRenderer(const Picture& glyphs) : mGlyphs(glyphs) {
    const int32_t width = glyphs.width;
    const uint32_t* marks = width > 0 && glyphs.height > 0 ? glyphs.GetRow(0) : nullptr;
    const bool isProportional =
        marks && std::count_if(marks, marks + width, [](uint32_t pixel) { return pixel != 0; }) == 256;
    if (!isProportional) {
        mHeight = glyphs.height;
        mIsFixedWidth = true;
        // A picture 2560 pixels wide has glyphs of 10.
        mFixedWidth = width / 256;
        for (int32_t i = 0; i < 256; ++i) {
            mStarts[i] = i * mFixedWidth;
            mWidths[i] = mFixedWidth;
        }
        return;
    }
    // The top row holds the marks and isn't part of the glyphs.
    mHeight = glyphs.height - 1;
    int32_t start = 0;
    for (int32_t i = 0; i < 256; ++i) {
        // Each glyph reaches to the next mark, the last one to the edge: marks at 0, 10 and 17
        // give widths of 10 and 7.
        int32_t end = std::min(start + 1, width);
        while (end < width && marks[end] == 0) ++end;
        mStarts[i] = start;
        mWidths[i] = end - start;
        mFixedWidth = std::max(mFixedWidth, mWidths[i]);
        start = end;
    }
}

void BitmapGlyphRenderer::DrawGlyph(int32_t code, Picture& picture, int32_t x, int32_t y, uint32_t /*colour*/) {
    const int32_t index = GetIndex(code);
    // Proportional glyphs start in row 1, below the marks.
    picture.Blit(x, y, mWidths[index], mHeight, mGlyphs, mStarts[index], mIsFixedWidth ? 0 : 1);
}

}  // namespace ZA::PVX
