/*
 * Lays out and repaints controls that are mostly a field. The field moves in by the frame margin,
 * a value row may be put above it, and the union area then covers both with the margin around
 * them. Hit tests and repaints read these areas, so they are right only after a layout.
 */
#include "views/controls/Base2DView.h"

#include "gp/Region.h"
#include "model/RefreshFlags.h"

Base2DView::Base2DView(CtrlViewData& record) : SkinableCtrlView(record.mpModule), mViewData(record) {
    mHasValue = false;
    mCentresAreas = false;
}

bool Base2DView::GetOpaqueRegion(ZA::GP::Region& region) {
    if (!IsFieldOpaque() || mControlArea.IsEmpty()) return false;
    region = ToForm(mControlArea);
    return true;
}

bool Base2DView::HitTest(int32_t part, TPoint point, bool isLocal) const {
    const TPoint local = isLocal ? point : point - mRect.GetTopLeft();
    return (part & kEditParts && mUnionArea.Contains(local)) || SkinableCtrlView::HitTest(part, point, isLocal);
}

void Base2DView::LayoutControlArea() {
    SkinableCtrlView::LayoutControlArea();
    mControlArea.Offset({GetFrameMargin(), GetFrameMargin()});
}

// Needs the control area already placed and, for small views, already shifted. With a margin of 2
// and normal size the row spans 2 to 13 and the field moves from 2 to 14, one pixel below it.
void Base2DView::PlaceValueRowAbove() {
    const bool isSmall = GetSizeStyle() == kSmall;
    const int32_t left = GetFrameMargin(), top = left + (isSmall ? mSmallControlShift : 0), height = isSmall ? 8 : 11;
    mValueArea = {left, top, left + std::clamp(mViewData.mCtrlWidth, 0, kLargestSide), top + height};
    if (!mControlArea.IsEmpty()) mControlArea.OffsetVertical(height + 1);
}

void Base2DView::LayoutUnionArea() {
    const TRect inner = mControlArea.United(mValueArea);
    mUnionArea =
        inner.IsEmpty() ? TRect{} : TRect{0, 0, inner.right + GetFrameMargin(), inner.bottom + GetFrameMargin()};
}

// The value alone or the picture alone repaints its own area; a mixture, or new content, repaints
// the union. The label is added when state or selection changes.
bool Base2DView::GetUpdateRegion(ZA::GP::Region& region, uint32_t flags) {
    if (flags == 0 || flags >= kRefreshAll) return SkinableCtrlView::GetUpdateRegion(region, flags);
    const uint32_t parts = flags & (kRefreshValue | kRefreshPicture | kRefreshContent);
    const TRect& area = parts == kRefreshValue ? mValueArea : parts == kRefreshPicture ? mControlArea : mUnionArea;
    if (parts && !area.IsEmpty()) region = ToForm(area);
    if (flags & (kRefreshState | kRefreshSelection) && !mLabelArea.IsEmpty())
        ZA::GP::Region::Union(region, region, ToForm(mLabelArea));
    return !region.IsEmpty();
}

// With both bits set the bevel moves one pixel further out, around the black line.
void Base2DView::DrawStyledFrame(ViewPainter& painter, const TRect& rect, int32_t style) {
    if (rect.IsEmpty() || style < 0 || style > (kBlackFrame | kBevelFrame)) return;
    if (style & kBlackFrame) DrawFrame(painter, rect);
    if (style & kBevelFrame)
        DrawFrame3D(painter, rect, style & kBlackFrame ? 2 : 1, GetColour(kDarkShade), GetColour(kLightShade));
}
