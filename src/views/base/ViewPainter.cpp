/*
 * Draws pictures, lines, filled rectangles and aligned texts into the picture of one repaint. The
 * three text functions differ only in how they find the text's box; DrawText then fills the
 * background and writes the text. Lines start at the pen, which each LineTo moves on.
 */
#include "views/base/ViewPainter.h"

#include <algorithm>
#include <cstdlib>

#include "pvx/fonts/Font.h"

static constexpr uint32_t kOpaque = 0xFF000000;

void ViewPainter::DrawPicture(TPoint point, const Picture& source, int32_t frame, const TRect* sourceRect) {
    mPicture.DrawFrame(point.x, point.y, source, frame, sourceRect);
}

void ViewPainter::DrawPictureInRect(const TRect& rect, const Picture& source, int32_t frame) {
    if (!rect.IsEmpty()) mPicture.DrawFrameInRect(rect, source, frame, &rect);
}

void ViewPainter::DrawBackground(const TRect& rect, const Picture& source, int32_t frame) {
    Picture stretched;  // the source's own properties are the user's, and go into files
    stretched.Wrap(source.pixels, source.width, source.height);
    // Copies only the properties. The options are set after it, so that the copy can't overwrite
    // them.
    static_cast<ZA::UIA::PictureProperties&>(stretched) = source;
    stretched.options = Picture::kResizeVertically | Picture::kResizeHorizontally;
    DrawPictureInRect(rect, stretched, frame);
}

// From x 10 to 4 the run starts at 5 and is 6 long, so it covers 5 to 10; from 10 to 14 it covers
// 10 to 13. A line to the pen's own place has length 0.
void ViewPainter::LineTo(int32_t x, int32_t y, uint32_t colour) {
    colour |= kOpaque;
    // The pen's own pixel is drawn, the last one isn't: joined lines draw every pixel once.
    if (y == mPen.y)
        mPicture.DrawHLine(x < mPen.x ? x + 1 : mPen.x, y, std::abs(x - mPen.x), colour);
    else if (x == mPen.x)
        mPicture.DrawVLine(x, y < mPen.y ? y + 1 : mPen.y, std::abs(y - mPen.y), colour);
    else
        mPicture.DrawLine(mPen.x, mPen.y, x, y, colour);
    mPen = {x, y};
}

void ViewPainter::FillRect(const TRect& rect, uint32_t colour) {
    if (!rect.IsEmpty()) mPicture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), colour | kOpaque);
}

void ViewPainter::DrawText(const TRect& box, const TRect& rect, Font& font, const Background& background,
                           const TStr& text) {
    // The background fills the caller's rectangle, not the box, which may have been moved to align
    // the text.
    if (background) FillRect(rect == TRect{} ? box : rect, *background);
    font.DrawText(mPicture, box.left, box.top, box.GetWidth(), box.GetHeight(), text.c_str());
}

void ViewPainter::DrawTextLeft(TPoint point, const TRect& rect, Font* font, const Background& background,
                               const TStr& text) {
    if (!font) return;
    const bool hasRect = rect != TRect{};
    const int32_t width = hasRect ? rect.GetWidth() : font->GetTextWidth(text.Text());
    const int32_t height = hasRect ? rect.GetHeight() : font->GetHeight();
    DrawText({point.x, point.y, point.x + width, point.y + height}, rect, *font, background, text);
}

void ViewPainter::DrawTextRight(TPoint point, const TRect& rect, Font* font, const Background& background,
                                const TStr& text) {
    if (!font) return;
    const bool hasRect = rect != TRect{};
    const int32_t textWidth = font->GetTextWidth(text.Text());
    int32_t width = hasRect ? rect.GetWidth() : textWidth;
    const int32_t height = hasRect ? rect.GetHeight() : font->GetHeight();
    // With a rectangle the point is the left edge of the field, without one it is the right edge
    // of the text: at 100, a text 30 wide starts at 70.
    const int32_t base = hasRect ? point.x : point.x - width;
    // A text wider than the field starts at the field's left edge instead of before it.
    int32_t x = std::max(base, base + width - textWidth);
    // The width shrinks by what lies left of 0: a base of -10 and a width of 30 give a box from 0
    // to 20.
    if (base < 0) {  // the box ends at the picture's edge
        x = 0;
        width = std::max(0, base + width);
    }
    DrawText({x, point.y, x + width, point.y + height}, rect, *font, background, text);
}

void ViewPainter::DrawTextCentered(int32_t y, const TRect& rect, Font* font, const Background& background,
                                   const TStr& text) {
    if (!font || rect == TRect{}) return;
    const int32_t spare = rect.GetWidth() - font->GetTextWidth(text.Text());
    // An odd spare pixel goes to the left: 5 spare ones shift the text by 3. A text too wide has
    // negative spare and starts at the left edge.
    const int32_t x = std::max(rect.left, rect.left + (spare + 1) / 2);
    DrawText({x, y, x + rect.GetWidth(), y + rect.GetHeight()}, rect, *font, background, text);
}

TStr ShortenText(const TStr& text, const ZA::PVX::Font* font, int32_t width, const char* ending) {
    if (!font || font->GetTextWidth(text.c_str()) <= width) return text;
    // With a width of 100 and an ending of 12, room is 88, which holds 11 characters of 8 pixels.
    // If the ending alone is too wide, room is negative and only the ending is returned.
    const int32_t room = width - font->GetTextWidth(ending);
    int32_t length = 0;
    while (font->GetTextWidth(text.c_str(), length + 1) <= room) ++length;
    return text.Text().substr(0, length) + ending;
}
