#pragma once
#include <cstdint>

#include "tools/TPoint.h"
#include "tools/TRect.h"
#include "uia/Handles.h"

namespace ZA::UIA {

class Pen;
class Picture;

// The surface of a window: the paint event carries it, and WindowBase::BeginDraw gives it for rubber bands between two
// paints. Drawing the same inverted figure twice removes it.
class DrawContext {
public:
    // The origin is added to the coordinates of lines and frames, not to those of pictures. Views set it, draw, and
    // put the old one back.
    TPoint GetState() const { return origin; }
    void SetState(TPoint state) { origin = state; }

    void DrawLine(int32_t x1, int32_t y1, int32_t x2, int32_t y2, const Pen& pen);  // without its end point
    void DrawFrame(const TRect& rect, const Pen& pen);                              // every pixel once

    // Copies what the paint event asks for, from the same place of the picture. Outside a paint event: nothing.
    void DrawPicture(const Picture& picture);

    // The window binds it before drawing and lets it go afterwards.
    void Attach(WindowHandle window, bool painting);
    void Detach();

    TPoint origin;

private:
    void Plot(int32_t x, int32_t y, const Pen& pen);

    WindowHandle mWindow = nullptr;
    bool mPainting = false;
    TRect mTouched;
};

}  // namespace ZA::UIA
