/*
 * Converts the objects of a display from the module's coordinates to pixels and draws them inside
 * the control's rectangle. Draw() joins polyline points itself, since a point needs its
 * predecessor, and leaves each other kind to DrawShape(). Kinds up to kRectangle, which is 0, are
 * drawn as shapes; from 1 on, the type is the number of a picture frame.
 */
#include "views/indicators/MultidisplayControl.h"

#include <cmath>
#include <optional>

#include "model/graph/TSModul.h"
#include "pvx/base/Clipping.h"
#include "views/controls/Pixels.h"

using ZA::UIA::Picture;

void MultidisplayControl::Draw(Picture& picture) {
    const TSModul& module = *mDisplay.mpModule;
    // The upper limit of a display is the width of what it shows.
    const double left = module.GetRangeMin(), width = module.GetRangeMax();
    const double bottom = module.GetRangeMinY(), height = module.GetRangeMaxY();
    // Both sizes are divisors below. The negated tests also turn away a NaN, which "width <= 0"
    // would let through.
    if (module.mStateBits & TSModul::kOff || !(width > 0) || !(height > 0)) return;
    const ZA::UIA::PictureDrawState state(picture);
    ZA::PVX::NarrowClip(picture, mRect);
    // With a left limit of 0 and a width of 10 shown on 200 pixels, x = 2.5 lands 50 pixels from
    // the left. Y is measured up from the bottom edge.
    const auto toPixel = [&](float x, float y) {
        return TPoint{mRect.left + LimitPixel(std::nearbyint((x - left) * mRect.GetWidth() / width)),
                      mRect.bottom - LimitPixel(std::nearbyint((y - bottom) * mRect.GetHeight() / height))};
    };

    std::optional<TPoint> pen;
    uint32_t penColour = 0;
    // Counts down, so that index 0 is painted last and covers the others.
    for (int32_t i = mDisplay.GetObjectCount(); i-- > 0;) {
        const MultiDisplayData::Object object = *mDisplay.GetObject(i);  // events may change it meanwhile
        // Leaves out types below the known kinds and coordinates that are NaN. A skipped object
        // doesn't break a polyline, because the pen stays where it was.
        if (object.mType < kCross || std::isunordered(object.mX1, object.mY1) ||
            std::isunordered(object.mX2, object.mY2))
            continue;
        const TPoint point = toPixel(object.mX1, object.mY1);
        if (object.mType != kPolyline) {
            DrawShape(picture, object, point, toPixel(object.mX2, object.mY2));
            continue;
        }
        // A segment has the colour of the point it leads to. Other shapes between two points don't
        // interrupt the line.
        if (pen) picture.DrawLine(pen->x, pen->y, point.x, point.y, object.mColour);
        pen = point;
        penColour = object.mColour;
    }
    // Marks the final point, so that a polyline of a single point is visible too.
    if (pen) picture.FillRect(pen->x, pen->y, 1, 1, penColour);
}

void MultidisplayControl::DrawShape(Picture& picture, const MultiDisplayData::Object& object, TPoint from,
                                    TPoint to) const {
    // Moves both corners back by half the distance, which puts the centre on the first point: (10,
    // 10) to (30, 20) becomes (0, 5) to (20, 15).
    if (mDisplay.mCentreAligned) {
        const TPoint half = {(to.x - from.x) / 2, (to.y - from.y) / 2};
        from = from - half;
        to = to - half;
    }
    const uint32_t colour = object.mColour;
    if (object.mType == kLine) return picture.DrawLine(from.x, from.y, to.x, to.y, colour);
    // The second corner may lie left of the first or above it, while the drawing below needs a
    // positive width and height.
    const TRect rect = {std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x), std::max(from.y, to.y)};
    if (!rect.Intersects(picture.clipRect)) return;
    const int32_t width = rect.GetWidth(), height = rect.GetHeight();
    switch (object.mType) {
        case kRectangle: return picture.DrawRect(rect.left, rect.top, width, height, colour);
        case kBar: return picture.FillRect(rect.left, rect.top, width, height, colour);
        case kCross:
            picture.DrawHLine(rect.left, rect.top + height / 2, width, colour);
            return picture.DrawVLine(rect.left + width / 2, rect.top, height, colour);
    }
    const UserPictures::Entry* frames = GetUserPictures().Find(mDisplay.GetDisplayPictureId());
    // Type 1 is frame 0. A picture with a frame count of 0 passes as one frame, and a colour with
    // zero alpha hides the object.
    if (frames && frames->picture && colour >> 24 && object.mType <= std::max<int64_t>(frames->picture->frameCount, 1))
        picture.DrawFrameInRect(rect, *frames->picture, object.mType - 1);
}
