/*
 * Draws lines, frames and pictures straight into the pixel buffer of the attached window. Attach
 * binds the window and empties the touched area. Lines and frames go pixel by pixel through Plot,
 * which widens that area, and Detach reports it to the window in one call. DrawPicture copies
 * whole rows instead and reports each rectangle itself.
 */
#include "uia/DrawContext.h"

#include <algorithm>
#include <cstdlib>

#include "uia/Pen.h"
#include "uia/Picture.h"
#include "uia/display/SystemWindow.h"

namespace ZA::UIA {

void DrawContext::Attach(WindowHandle window, bool painting) {
    mWindow = window;
    mPainting = painting;
    mTouched = {};
    origin = {};
}

void DrawContext::Detach() {
    // Nothing is reported when no pixel was drawn. The null window afterwards turns DrawLine and
    // DrawPicture into no-ops.
    if (mWindow && !mTouched.IsEmpty()) mWindow->BufferChanged(mTouched);
    mWindow = nullptr;
}

// Needs an attached window, which DrawLine has checked. Pixels outside the buffer are dropped
// here, so callers need not clip.
void DrawContext::Plot(int32_t x, int32_t y, const Pen& pen) {
    Picture& buffer = mWindow->GetBuffer();
    if (x < 0 || y < 0 || x >= buffer.width || y >= buffer.height) return;
    uint32_t& pixel = buffer.GetRow(y)[x];
    const uint32_t colour = pen.GetSpec().colour & 0xffffff;
    switch (pen.GetSpec().mix) {
        // Both xor modes leave the top byte alone, so drawing a second time restores the exact old
        // pixel.
        case PenSpec::kInvert: pixel ^= 0xffffff; break;
        case PenSpec::kXor: pixel ^= colour; break;
        default: pixel = 0xff000000 | colour;
    }
    mTouched.Unite({x, y, x + 1, y + 1});
}

void DrawContext::DrawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2, const Pen& pen) {
    if (!mWindow || !pen.IsRealized()) return;
    int32_t x = x1 + origin.x;
    int32_t y = y1 + origin.y;
    const int32_t dx = std::abs(x2 - x1);
    const int32_t dy = std::abs(y2 - y1);
    const int32_t stepX = x2 >= x1 ? 1 : -1;
    const int32_t stepY = y2 >= y1 ? 1 : -1;
    const int32_t length = std::max(dx, dy);
    // The longer axis moves every round, the shorter one when rest falls below 0. From (0,0) to
    // (4,2) rest starts at 2 and the pixels are (0,0), (1,0), (2,1), (3,1).
    for (int32_t i = 0, rest = length / 2; i < length; ++i) {
        Plot(x, y, pen);
        const bool steep = dy > dx;
        (steep ? y : x) += steep ? stepY : stepX;
        rest -= std::min(dx, dy);
        if (rest < 0) {
            (steep ? x : y) += steep ? stepX : stepY;
            rest += length;
        }
    }
}

void DrawContext::DrawFrame(const TRect& rect, const Pen& pen) {
    if (rect.GetWidth() <= 1 || rect.GetHeight() <= 1) return;
    const int32_t right = rect.right - 1;
    const int32_t bottom = rect.bottom - 1;
    // Each side leaves out its end point and the next one starts there. A corner drawn twice would
    // vanish with an inverting pen.
    DrawLine(rect.left, rect.top, rect.left, bottom, pen);
    DrawLine(rect.left, bottom, right, bottom, pen);
    DrawLine(right, bottom, right, rect.top, pen);
    DrawLine(right, rect.top, rect.left, rect.top, pen);
}

void DrawContext::DrawPicture(const Picture& picture) {
    if (!mWindow || !mPainting || !picture.pixels) return;
    Picture& buffer = mWindow->GetBuffer();
    const TRect both{0, 0, std::min(buffer.width, picture.width), std::min(buffer.height, picture.height)};
    for (const TRect& wanted : mWindow->GetPaintRects()) {
        const TRect rect = platform::Intersection(wanted, both);
        for (int32_t y = rect.top; y < rect.bottom; ++y) {
            std::copy_n(picture.GetRow(y) + rect.left, rect.GetWidth(), buffer.GetRow(y) + rect.left);
        }
        if (!rect.IsEmpty()) mWindow->BufferChanged(rect);
    }
}

}  // namespace ZA::UIA
