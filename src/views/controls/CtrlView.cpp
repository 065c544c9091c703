/*
 * Lays out a control's label, control, value and union areas, and turns refresh flags into regions
 * to repaint. Update passes its flags to Invalidate, which lays out again or refreshes the value
 * before the base class is told. Layout builds the areas in the view's own coordinates, starting
 * at 0, and FitSize takes the view's size from them and saves it in the record. Hit tests and
 * repaints rely on the areas of the last layout.
 */
#include "views/controls/CtrlView.h"

#include <algorithm>

#include "gp/Region.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "views/pictures/SharedFonts.h"

using ZA::GP::Region;

CtrlView::CtrlView(TSModul* module) : KalvoroViewControl(module) { mSelectable = true; }

// ---- Updates

constexpr uint32_t kLayoutFlags = CtrlViewData::kLayout | 1, kEverywhere = 0x7FFFFFFF;

// Flags of 0 become kEverywhere, which repaints without a layout although the layout bit is in it,
// because the branches exclude each other. While mLayoutDepth is above 0, calls made from within
// Layout just repaint; otherwise they could start it again.
void CtrlView::Invalidate(uint32_t flags) {
    if (flags == 0)
        flags = kEverywhere;  // the toolkit's own
    else if (mLayoutDepth <= 0 && flags & kLayoutFlags)
        Layout();
    else if (mLayoutDepth <= 0 && flags & CtrlViewData::kValue)
        OnValueChanged();
    KalvoroViewControl::Invalidate(flags);
}

bool CtrlView::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kTimer) {
        // What other threads changed since the last tick.
        if (const uint32_t flags = GetViewData()->TakePendingUpdates()) Update(flags);
        OnTick();
    }
    return KalvoroViewControl::HandleEvent(event, data);
}

void CtrlView::InvalidateArea(const TRect& area) {
    if (mSubForm && !area.IsEmpty()) mSubForm->InvalidateRect(area);
}

Region CtrlView::ToForm(const TRect& area) const {
    TRect moved = area;
    moved.Offset(mRect.GetTopLeft());
    return Region(moved);
}

// A layout change covers the whole view. Otherwise the areas concerned are united, and the value
// flags repaint the control as well as the value box, since both show the value.
bool CtrlView::GetUpdateRegion(Region& region, uint32_t flags) {
    if (flags == 0) return false;
    if (flags & CtrlViewData::kLayout || flags == kEverywhere) {
        region.SetRect(mRect);
        return true;
    }
    constexpr uint32_t kLabelFlags = 0x101, kValueFlags = 0x16;
    if (flags & kLabelFlags && !mLabelArea.IsEmpty()) Region::Union(region, region, ToForm(mLabelArea));
    if (flags & kValueFlags && !mValueArea.IsEmpty()) Region::Union(region, region, ToForm(mValueArea));
    if (flags & kValueFlags && !mControlArea.IsEmpty()) Region::Union(region, region, ToForm(mControlArea));
    return !region.IsEmpty();
}

bool CtrlView::GetDirtyRegion(Region& region, uint32_t flags) {
    const bool isDirty = GetUpdateRegion(region, flags);
    Region inner;
    if (!mSubForm || !mSubForm->GetUpdateRegion(inner)) return isDirty;
    // The form inside counts from the view's corner, the caller from that of the outer form.
    inner.Offset(mRect.left, mRect.top);
    Region::Union(region, region, inner);
    return true;
}

void CtrlView::DetachFromForm() {
    KalvoroViewControl::DetachFromForm();
    // Another view may have taken over the record by now, and its pointer must stay.
    if (GetViewData()->mpView == this) GetViewData()->mpView = nullptr;
}

void CtrlView::OnGeometryChanged() { GetViewData()->SetRect(mRect, false); }

int32_t CtrlView::GetAutomationIndex(bool second) {
    if (second || !mpModule || mpModule->IsAutomationDisabled()) return -1;
    const int32_t id = mpModule->GetAutomationId();
    // Ids count within the instrument: id 3 with a base of 10 gives 12. A result of -1 means no
    // automation.
    return id < 0 ? -1 : id + mpModule->mpInstr->mAutomationBase - 1;
}

// ---- What the view is told by its instrument

bool CtrlView::IsProtected() const {
    return mpModule->IsEnsembleRoot() ? mpModule->mpEnsemble->IsProtected() : mpModule->mpInstr->IsProtected();
}

void CtrlView::OnSelected() { mpModule->mpEnsemble->mApp->SelectModule(mpModule, false); }
void CtrlView::ShowProperties() { mpModule->mpEnsemble->mApp->SelectModule(mpModule, true); }

uint32_t CtrlView::GetColour(PanelColour colour) const { return *mpModule->mpInstr->mColors[colour]; }

ZA::PVX::Font* CtrlView::GetLabelFont() const {
    if (GetSizeStyle() == kSmall) return GetSharedFont(IsSelected() ? FontId::kSmallSelected : FontId::kSmallName);
    ZA::PVX::Font* font = GetSharedFont(IsSelected() ? FontId::kNameSelected : FontId::kName);
    // The bold letters may need more room than the name has.
    const bool fits = !IsSelected() || !font || font->GetTextWidth(mpModule->mName.Text()) <= mLabelArea.GetWidth();
    return fits ? font : GetSharedFont(FontId::kNameSelectedNarrow);
}

ZA::PVX::Font* CtrlView::GetValueFont() const {
    return GetSharedFont(GetSizeStyle() == kSmall ? FontId::kSmallValue : FontId::kValue);
}

// All bits set asks for the whole view, which the base class answers. The control part (0x14) and
// the value part (0x12) share the bit 0x10, so that bit alone hits either area, while 4 hits just
// the control and 2 just the value.
bool CtrlView::HitTest(int32_t part, TPoint point, bool isLocal) const {
    if ((part & INT32_MAX) == INT32_MAX) return KalvoroViewControl::HitTest(part, point, isLocal);
    if (!isLocal) point = point - mRect.GetTopLeft();
    if (part & kEditParts) part |= kLabelPart | kControlPart | kValuePart;
    return (part & kLabelPart && mLabelArea.Contains(point)) || (part & kControlPart && mControlArea.Contains(point)) ||
           (part & kValuePart && mValueArea.Contains(point));
}

// The view must lie wholly inside: a rectangle from 0 to 100 takes a view from 10 to 90, but not
// one from 90 to 110.
bool CtrlView::IntersectsRect(const TRect& rect) const {
    return mRect.left >= rect.left && mRect.top >= rect.top && mRect.right <= rect.right && mRect.bottom <= rect.bottom;
}

// ---- Layout

void CtrlView::Layout() {
    // The order matters: the value is placed around the control, the union needs both, and the
    // label is placed last because it pushes the others aside. LayoutControlArea may set
    // mCentreLine and mLabelLeft, so they are reset before it runs.
    ++mLayoutDepth;
    const int32_t flags = GetFlags();
    mControlArea = {};
    mCentreLine = 0;
    mLabelLeft = false;  // unless the picture lies across
    if (!(flags & CtrlViewData::kPictureHidden)) {
        LayoutControlArea();
        if (!mLabelLeft && GetSizeStyle() == kSmall) mControlArea.OffsetVertical(mSmallControlShift);
    }
    if (flags & CtrlViewData::kValueHidden)
        mValueArea = {};
    else
        LayoutValueArea();
    LayoutUnionArea();
    mLabelArea = {};
    if (!(flags & CtrlViewData::kLabelHidden)) LayoutLabelArea();
    CloseEditors();
    OnValueChanged();
    FitSize();
    --mLayoutDepth;
}

void CtrlView::LayoutControlArea() {
    const CtrlViewData* data = GetViewData();
    mControlArea = {0, 0, std::clamp(data->mCtrlWidth, 0, kLargestSide),
                    std::clamp(data->mCtrlHeight, 0, kLargestSide)};
}

void CtrlView::LayoutValueArea() {
    if (!mHasValue) {
        mValueArea = {};
        return;
    }
    switch (GetSizeStyle()) {
        case kSmall: mValueArea = {0, 0, 25, 10}; break;
        case kMedium: mValueArea = {2, 0, 39, 13}; break;
        case kLarge: mValueArea = {0, 0, 41, 13}; break;
    }
    if (mLabelLeft)
        PlaceValueBeside();
    else
        PlaceValueBelow();
}

void CtrlView::PlaceValueBelow() {
    const bool isSmall = GetSizeStyle() == kSmall;
    if (mControlArea.IsEmpty()) {
        // PlaceLabelAbove takes 4 pixels off a small label's height; with the usual gap of 1 this
        // shift of 4 makes up for it.
        if (isSmall && !(GetFlags() & CtrlViewData::kLabelHidden))
            mValueArea.OffsetVertical(RoundUpTo4(mSmallValueGap));
        return;
    }
    // Below the control on a multiple of 4, with at least one pixel between at normal size: a
    // bottom of 15 gives 16, and 16 gives 20.
    mValueArea.OffsetVertical(isSmall ? RoundUpTo4(mControlArea.bottom + mSmallValueGap)
                                      : (mControlArea.bottom + 4) & ~3);
    const int32_t centre = mCentreLine || !mCentresAreas ? mCentreLine : mControlArea.right / 2;
    if (!centre) return;
    // The narrower of the two moves, so neither gets a negative left. A control 32 wide under a
    // value 41 wide moves right by 20 - 16 = 4; with a control 100 wide the value moves by 30,
    // rounded down to 28.
    const int32_t distance = mValueArea.right / 2 - centre;
    if (distance > 0)
        mControlArea.OffsetHorizontal(RoundUpTo4(distance));
    else
        mValueArea.OffsetHorizontal(-distance & ~3);
}

void CtrlView::PlaceValueBeside() {
    const bool isSmall = GetSizeStyle() == kSmall, hasControl = !mControlArea.IsEmpty();
    // The medium box already starts at 2, so a gap of 2 beside a control comes to 4 as well.
    const int32_t gap = hasControl && GetSizeStyle() == kMedium ? 2 : 4;
    mValueArea.Offset({hasControl ? RoundUpTo4(mControlArea.right + gap) : gap, isSmall});
    const int32_t centre = mCentreLine || !mCentresAreas || !hasControl ? mCentreLine : mControlArea.bottom / 2;
    if (!centre) return;
    const int32_t distance = mValueArea.bottom / 2 - centre;
    if (distance > 0)
        mControlArea.OffsetVertical(hasControl ? distance : 0);
    else
        mValueArea.OffsetVertical(-distance & ~3);
}

void CtrlView::LayoutUnionArea() {
    mUnionArea = mControlArea.United(mValueArea);
    if (mCentresAreas) mUnionArea.right += mUnionArea.left;  // the same margin on both sides
}

void CtrlView::LayoutLabelArea() {
    // Never the bold one: the control's size is saved, and must not depend on whether it was selected.
    const ZA::PVX::Font* font = GetSharedFont(GetSizeStyle() == kSmall ? FontId::kSmallName : FontId::kName);
    const int32_t textWidth = font ? font->GetTextWidth(mpModule->mName.Text()) : 0,
                  height = font ? font->GetHeight() : 0;
    if (mLabelLeft)
        PlaceLabelBeside(textWidth, height);
    else
        PlaceLabelAbove(textWidth, height);
}

void CtrlView::OffsetAreas(TPoint by) {
    // Empty means not shown, so such areas are left alone.
    for (TRect* area : {&mControlArea, &mValueArea, &mUnionArea})
        if (!area->IsEmpty()) area->Offset(by);
}

void CtrlView::PlaceLabelAbove(int32_t textWidth, int32_t height) {
    height = RoundUpTo4(height);
    // Without a value, a centre line sets the width, so that the label is centred on that line
    // even if the control reaches further to one side.
    const int32_t width = mValueArea.IsEmpty() && mCentreLine ? 2 * mCentreLine + 1 : mUnionArea.right;
    if (GetSizeStyle() == kSmall) height -= 4;
    mLabelArea = {0, 0, width, height};
    OffsetAreas({0, height});
    if (textWidth <= width) return;
    // Half of what is missing is added on each side to keep the areas centred: text of 50 over a
    // width of 41 lacks 9, which gives 5, rounded up to 8, and the label becomes 57 wide.
    const int32_t excess = RoundUpTo4((textWidth - width + 1) / 2);
    OffsetAreas({excess, 0});
    mLabelArea.right += 2 * excess;
}

void CtrlView::PlaceLabelBeside(int32_t textWidth, int32_t height) {
    mLabelArea = {0, 0, RoundUpTo4(textWidth), height};
    if (mUnionArea.IsEmpty()) return;
    if (mValueArea.IsEmpty()) {
        mLabelArea.OffsetVertical(2);
        const int32_t centre = mCentreLine || !mCentresAreas ? mCentreLine : mControlArea.bottom / 2;
        const int32_t distance = mLabelArea.bottom / 2 - centre;
        if (distance > 0) {
            mControlArea.OffsetVertical(distance);
            // The union was made before the control moved, so its bottom has to follow by hand or
            // FitSize would cut the control off.
            mUnionArea.bottom += distance;
        } else {
            mLabelArea.OffsetVertical(-distance & ~3);
        }
    } else {
        // The same margin that DrawValueBox leaves above its text, so name and value start at the
        // same height.
        mLabelArea.OffsetVertical(mValueArea.top + (GetSizeStyle() == kSmall ? 1 : 2));
    }
    OffsetAreas({mLabelArea.right + 4, 0});
}

void CtrlView::FitSize() {
    const TRect all = mUnionArea.United(mLabelArea);
    SetSize({all.right, all.bottom});
    OnGeometryChanged();  // the record may have taken its size from one that no window has measured
}
