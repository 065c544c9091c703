#pragma once

#include <optional>

#include "tools/TStr.h"
#include "uia/Picture.h"

namespace ZA::PVX {
class Font;
}

// What views draw with, for one repaint. A pen draws lines; texts may have a background.
class ViewPainter {
public:
    using Picture = ZA::UIA::Picture;
    using Font = ZA::PVX::Font;
    using Background = std::optional<uint32_t>;

    explicit ViewPainter(Picture& picture) : mPicture(picture) {}

    void DrawPicture(TPoint point, const Picture& source, int32_t frame, const TRect* sourceRect = nullptr);
    void DrawPictureInRect(const TRect& rect, const Picture& source, int32_t frame);  // stretched by its borders
    void DrawBackground(const TRect& rect, const Picture& source, int32_t frame);     // both ways, whatever its options

    void MoveTo(int32_t x, int32_t y) { mPen = {x, y}; }
    void LineTo(int32_t x, int32_t y, uint32_t colour);  // without its end point
    void FillRect(const TRect& rect, uint32_t colour);   // opaque, whatever the colour's alpha

    // An empty rectangle stands for the text's own size. Without a font nothing is drawn.
    void DrawTextLeft(TPoint point, const TRect& rect, Font* font, const Background& background, const TStr& text);
    void DrawTextRight(TPoint point, const TRect& rect, Font* font, const Background& background, const TStr& text);
    void DrawTextCentered(int32_t y, const TRect& rect, Font* font, const Background& background, const TStr& text);

private:
    void DrawText(const TRect& box, const TRect& rect, Font& font, const Background& background, const TStr& text);

    Picture& mPicture;
    TPoint mPen;
};

// The text if it fits the width, else as much of it as fits with the ending behind.
TStr ShortenText(const TStr& text, const ZA::PVX::Font* font, int32_t width, const char* ending);
