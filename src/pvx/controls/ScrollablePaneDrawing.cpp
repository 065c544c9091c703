/*
 * Paints a pane's scroll bars, arrow buttons and corner into a picture. DrawPane is the way in: it
 * leaves out hidden bars and parts outside the region to repaint, and hands the rest to the
 * smaller drawing methods. The part rectangles, their items and the press being tracked are only
 * read here, so they must be up to date before painting. A part whose item is a plain colour is
 * built from fills and outlines, while other items draw themselves.
 */
#include "pvx/controls/ScrollablePane.h"

namespace ZA::PVX::DETAIL {

using ZA::GP::Region;
using ZA::UIA::Picture;

namespace {

void Fill(Picture& picture, const TRect& rect, uint32_t colour) {
    picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), colour);
}

}  // namespace

// The four lines stop one pixel short of the ends, which leaves the corner pixels unpainted: a
// rectangle 10 wide gets horizontal lines of 8. A side of 2 or less drops its pair of lines.
void DrawOutline(Picture& picture, const TRect& rect, uint32_t colour) {
    const int32_t width = rect.GetWidth() - 2;
    const int32_t height = rect.GetHeight() - 2;
    if (width > 0) {
        picture.DrawHLine(rect.left + 1, rect.top, width, colour);
        picture.DrawHLine(rect.left + 1, rect.bottom - 1, width, colour);
    }
    if (height > 0) {
        picture.DrawVLine(rect.left, rect.top + 1, height, colour);
        picture.DrawVLine(rect.right - 1, rect.top + 1, height, colour);
    }
}

void ScrollablePane::DrawPane(Picture& picture, const Region& region) {
    const auto isTouched = [&](int32_t part) { return region.TestRect(mParts[part].rect) != Region::kOutside; };
    for (bool vertical : {true, false}) {
        if (!(vertical ? mVerticalShown : mHorizontalShown)) continue;
        if (isTouched(vertical ? kVerticalTrack : kHorizontalTrack)) DrawBar(picture, vertical);
        // Relies on the two arrows of a bar being neighbours in the part numbering, so first + 1
        // is the other one.
        const int32_t first = vertical ? kUpArrow : kLeftArrow;
        if (mArrowMode != kNoButtons && (isTouched(first) || isTouched(first + 1))) DrawButtons(picture, vertical);
    }
    const bool needsCorner =
        (mVerticalShown && mHorizontalShown) || (mCornerMode == 2 && (mVerticalShown || mHorizontalShown));
    if (needsCorner && isTouched(kCorner)) DrawCorner(picture);
}

void ScrollablePane::DrawBar(Picture& picture, bool vertical) {
    const PanePart& track = mParts[vertical ? kVerticalTrack : kHorizontalTrack];
    const PanePart& thumb = mParts[vertical ? kVerticalThumb : kHorizontalThumb];
    track.item.Draw(picture, track.rect, 0, track.rect);
    // The thumb's kind decides the look of the whole bar: only a plain colour thumb also outlines
    // the track, in its own colour.
    if (thumb.item.GetKind() != PanelItem::kColour) {
        thumb.item.Draw(picture, thumb.rect, 0, thumb.rect);
        return;
    }
    DrawOutline(picture, track.rect, thumb.item.GetColour());
    Fill(picture, thumb.rect, thumb.item.GetColour());
}

void ScrollablePane::DrawButtons(Picture& picture, bool vertical) {
    const PanelItem& track = mParts[vertical ? kVerticalTrack : kHorizontalTrack].item;
    for (int32_t i : {0, 1}) {
        const int32_t part = (vertical ? kUpArrow : kLeftArrow) + i;
        const int32_t number = part - kLeftArrow;
        // The step and hook codes must run in the same order as the arrow parts, since one offset
        // from the left arrow serves all three.
        const bool isPressed = mTracking == kStepLeft + number || mTracking == kHookLeft + number;
        const PanePart& button = mParts[part];
        if (button.item.GetKind() == PanelItem::kColour) {
            FillButton(picture, part, isPressed);
        } else {
            if (button.item.IsTransparent()) track.Draw(picture, button.rect, 0, button.rect);  // shows at the edges
            button.item.Draw(picture, button.rect, isPressed, button.rect);
        }
    }
}

void ScrollablePane::FillButton(Picture& picture, int32_t part, bool pressed) {
    const bool isHook = mArrowMode == kPlusMinusButtons;
    const bool vertical = part >= kUpArrow && !isHook;
    const PanelItem& track = mParts[vertical ? kVerticalTrack : kHorizontalTrack].item;
    const TRect& rect = mParts[part].rect;
    const uint32_t own = mParts[part].item.GetColour();
    // 0 stands for no colour. Over a track that isn't a plain colour, a released button gets no
    // ground, and a pressed one is a solid block without outline or sign.
    const uint32_t counter = track.GetKind() == PanelItem::kColour ? track.GetColour() : 0;
    const uint32_t ground = pressed ? own : counter;
    const uint32_t ink = pressed ? counter : own;
    if (ground) Fill(picture, rect, ground);
    if (!ink) return;
    DrawOutline(picture, rect, ink);
    if (!isHook) return;
    // Centres a stroke 2 pixels thick: in a button 12 wide, x is left + 5, so the stroke covers
    // the middle pixels 5 and 6.
    const int32_t x = rect.left + rect.GetWidth() / 2 - 1;
    const int32_t y = rect.top + rect.GetHeight() / 2 - 1;
    picture.FillRect(rect.left + 3, y, rect.GetWidth() - 6, 2, ink);
    const bool isPlus = part == kLeftArrow || part == kUpArrow;
    if (isPlus) picture.FillRect(x, rect.top + 3, 2, rect.GetHeight() - 6, ink);
}

void ScrollablePane::DrawCorner(Picture& picture) {
    mParts[kCorner].item.Draw(picture, mParts[kCorner].rect, 0, mParts[kCorner].rect);
}

}  // namespace ZA::PVX::DETAIL
