/*
 * Shows an instrument on a panel: the header strip on top and the instrument's controls below it,
 * or the strip alone when it is minimised or the root. The record holds which panel is shown;
 * ShowPanel rebuilds the child views from it, and Layout then chooses the skin and fits the size
 * to the content. In an automatic grid a drag runs from OnLeftDown through OnMouseMove to
 * OnCaptureLost. These share mPressPoint, mHeldPoint and mIsInGrid, which tells whether the view
 * still has its place in the grid.
 */
#include "views/panel/InstrView.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "gp/Region.h"
#include "model/DocumentHost.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "resources/FormIds.h"
#include "views/ViewHost.h"
#include "views/panel/InstrHeaderForm.h"
#include "views/panel/PanelView.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<InstrViewData, InstrView> gInstrMaker;

namespace {

class InstrViewHeaderControl : public ZA::PVX::SubFormControl {
public:
    explicit InstrViewHeaderControl(InstrView* view) : mView(view) {
        constexpr int32_t kId = 987654321;
        SetId(kId);
        SetLayer(kTopLayer - 1);
        SetFormResourceId(FormId::kInstrumentHeader);
    }
    // GetHeader casts the sub-form to InstrHeaderForm without a check and relies on this being the
    // type created.
    ZA::PVX::Form* CreateSubForm() override { return new InstrHeaderForm(mView); }

private:
    InstrView* mView;
};

}  // namespace

InstrView::InstrView(InstrViewData& record) : KalvoroViewContainerControl(record.mpModule), mRecord(record) {
    SetLayer(0);
    mLaidOutLate = true;
}

// Null when the container is not a panel, so callers test the result.
PanelView* InstrView::GetPanel() const { return dynamic_cast<PanelView*>(mContainer); }
// Asks the ensemble, while IsLocked asks the instrument itself; the two can differ.
bool InstrView::IsProtected() const { return mpModule->mpEnsemble->IsProtected(); }
bool InstrView::IsLocked() const { return mpModule->mpInstr->IsProtected(); }

const InstrViewData& InstrView::GetShownRecord() const {
    constexpr int32_t kPanelB = 2;
    // Panel B has a record of its own for picture and margins. The minimised bit is masked out, so
    // a minimised B still counts as B; A and B together, 3, use the main record.
    if ((mRecord.mPanel & ~InstrViewData::kMinimized) != kPanelB || !mpModule->mpCtrlData) return mRecord;
    return *static_cast<InstrViewData*>(mpModule->mpCtrlData->GetViewData(kPanelB));
}

bool InstrView::GetOpaqueRegion(ZA::GP::Region& region) {
    // Claims the whole rectangle as opaque, so Draw has to leave no part of it unpainted.
    region.SetRect(mRect);
    return true;
}

void InstrView::AttachToForm(ZA::PVX::Form* form) {
    KalvoroViewContainerControl::AttachToForm(form);
    // The sub-form is checked after the base class has attached. The header is made once, however
    // often the view is attached.
    if (!mSubForm || mHeader) return;
    mHeader = new InstrViewHeaderControl(this);
    mHeader->SetRect({0, 0, mRect.GetWidth(), kHeaderHeight});
    mSubForm->AddControl(mHeader);
}

InstrHeaderForm* InstrView::GetHeader() const {
    return mHeader ? static_cast<InstrHeaderForm*>(mHeader->GetSubForm()) : nullptr;
}

void InstrView::Invalidate(uint32_t flags) {
    constexpr uint32_t kHeaderFlags = 0x101;
    // Flags within 0x101 concern the header alone and just request its refresh. So 0x101 redraws
    // no content, 0x103 does both, and 0 goes to the base class only.
    if (flags & kHeaderFlags && GetHeader()) GetHeader()->RequestRefresh();
    if (flags == 0 || flags & ~kHeaderFlags) KalvoroViewContainerControl::Invalidate(flags);
}

// ---- Size and layout

InstrView::Size InstrView::GetOwnSize() const {
    const bool isStrip = IsMinimized() || IsRoot();
    return {std::max(mOwnSize.width, kLeastWidth), isStrip ? kHeaderHeight : mOwnSize.height};
}

void InstrView::Layout() {
    ++mLayoutDepth;
    mpModule->mpInstr->DerivePanelColors();
    mSkin.SetUser(GetShownRecord().GetPictureId(), GetPictures());
    // Relayout returns at once while this is false.
    mAutoLayout = true;
    Relayout();
    if (InstrHeaderForm* header = GetHeader()) header->Refresh();
    if (mSubForm) mSubForm->SetRedrawMode(IsLocked() ? ZA::PVX::kSkipCovered : ZA::PVX::kSkipBackground);
    --mLayoutDepth;
}

void InstrView::ShowPanel() {
    // The old child views go before the new ones are made, and Layout follows because the size
    // depends on the content of the new panel.
    ClearChildViews();
    mRecord.CreateChildViews(this, mRecord.mPanel);
    Layout();
    KalvoroViewContainerControl::Invalidate(0);
}

// Minimised it is as wide as otherwise.
InstrView::Size InstrView::GetFittingSize() const {
    // The content is measured without the minimised bit, as if the panel were open; only the
    // height below depends on it.
    const TRect margins = GetShownRecord().GetMargins(),
                content = GetContentBounds(*mpModule, mRecord.mPanel & ~InstrViewData::kMinimized);
    const int32_t width = margins.left + RoundUpTo4(content.GetWidth()) + margins.right;
    return {width, IsMinimized() ? kHeaderHeight : margins.top + RoundUpTo4(content.GetHeight()) + margins.bottom};
}

void InstrView::Relayout() {
    if (IsLayoutSuspended() || !mAutoLayout || IsRoot()) return;
    // Held until the method returns, since moving controls and placing the view can lead back
    // here.
    const LayoutSuspension suspended(*this);
    TPoint corner = mRect.GetTopLeft();
    // The controls are moved to the margins first, and the view's corner shifts by the offset this
    // answers.
    if (!IsMinimized()) corner += MoveToMargins(*mpModule, mRecord.mPanel);
    mOwnSize = GetFittingSize();
    SetPlace({corner.x, corner.y, corner.x + mOwnSize.width, corner.y + mOwnSize.height});
}

void InstrView::FollowControls() {
    // An open view is left alone here. A minimised one hides its controls, but its width still
    // follows them.
    if (IsMinimized() && mOwnSize != GetFittingSize()) Relayout();
}

void InstrView::SetPlace(const TRect& rect) {
    TRect fitted = rect;
    if (IsRoot() || IsMinimized()) fitted.SetHeight(kHeaderHeight);
    if (!IsRoot()) fitted.SetWidth(std::max(fitted.GetWidth(), kLeastWidth));
    // Comes after the limits on height and width, so that the panel judges the size the view will
    // really have.
    if (PanelView* panel = GetPanel()) panel->ConstrainChildRect(this, fitted);
    KalvoroViewContainerControl::SetPlace(fitted);
}

void InstrView::SetRect(const TRect& rect) {
    KalvoroViewContainerControl::SetRect(rect);
    // The header spans the full width, so it has to follow each change of the rectangle.
    if (mHeader) mHeader->SetRect({0, 0, mRect.GetWidth(), kHeaderHeight});
}

// ---- Drawing

void InstrView::Draw(ViewPainter& painter, const TRect& /*dirty*/) {
    const int32_t width = mRect.GetWidth(), height = mRect.GetHeight();
    painter.FillRect({0, 0, width, std::min(height, kHeaderHeight)}, GetColour(kPanelColour));
    if (IsMinimized() || IsRoot() || height <= kHeaderHeight) return;
    const TRect area = {0, kHeaderHeight, width, height};
    // The flat colour is needed below a skin with alpha, where it shows through, and where there
    // is no skin.
    if (!mSkin || mSkin->alpha) painter.FillRect(area, GetColour(kPanelColour));
    if (mSkin)
        painter.DrawBackground(area, *mSkin.Get(), GetShownRecord().mPictureIndex);
    else if (!IsLocked())
        painter.DrawPictureInRect(area, *mpModule->mpInstr->mPanelPicture, 0);
    if (mDragging) {
        painter.MoveTo(0, kHeaderHeight);
        painter.LineTo(0, height - 1, GetColour(kLightShade));
        painter.LineTo(width - 1, height - 1, GetColour(kLightShade));
        painter.LineTo(width - 1, kHeaderHeight, GetColour(kLightShade));
    }
    painter.MoveTo(0, kHeaderHeight);
    painter.LineTo(width, kHeaderHeight, GetColour(kPanelLine));
    // Four single pixels, one in each corner of the area below the header line.
    for (int32_t x : {0, width - 1})
        for (int32_t y : {kHeaderHeight + 1, height - 1}) painter.FillRect({x, y, x + 1, y + 1}, GetColour(kDarkShade));
}

// ---- The mouse

// The header selects and moves; what lies below belongs to the controls.
bool InstrView::HitTest(int32_t part, TPoint point, bool isLocal) const {
    // True when the lower 31 bits are all set, whatever the sign bit: that asks for the view as a
    // whole.
    if ((part & INT32_MAX) == INT32_MAX || part & kMenuPart)
        return KalvoroViewControl::HitTest(kWholeView, point, isLocal);
    if (!isLocal) point = point - mRect.GetTopLeft();
    if (part & kEditParts && point.y >= 0 && point.y < kHeaderHeight) return true;
    // Below the header the edit parts are dropped. If nothing else was asked for, there is no hit;
    // otherwise the point, already local, goes to the container.
    part &= ~kEditParts;
    return part && KalvoroViewContainerControl::HitTest(part, point, true);
}

void InstrView::BringContainerToFront() {
    // One counter for all instrument views, so the highest number marks the view raised last. It
    // is kept in the record, not in the view.
    static int32_t last = 0;
    mRecord.mRaised = ++last;
    KalvoroViewContainerControl::BringContainerToFront();
}

bool InstrView::IsInGrid() const { return GetPanel() && mpModule->mpEnsemble->IsAutomaticLayout(); }

bool InstrView::OnLeftDown(MouseButtonEventData& mouse) {
    // In the container's coordinates, because the view may move under the mouse during the drag.
    mPressPoint = ToContainer(mouse);
    const bool handled = KalvoroViewContainerControl::OnLeftDown(mouse);
    BringContainerToFront();
    // A press that a control handled, or one with Shift or Ctrl, does not select this view alone.
    if (!handled && !(mouse.modifiers & (ZA::UIA::kShift | ZA::UIA::kCtrl))) Select(true, true);
    OnSelected();
    return handled;
}

bool InstrView::OnMouseMove(MouseEventData& mouse) {
    if (!mDragging || !IsInGrid()) return KalvoroViewContainerControl::OnMouseMove(mouse);
    if (IsRoot()) return false;
    constexpr int32_t kReach = 20;  // shorter drags leave the view where it is
    mHeldPoint = ToContainer(mouse);
    const TPoint moved = mHeldPoint - mPressPoint;
    // A move of 20 in either direction still leaves the view in place; 21 takes it out. Once out,
    // mIsInGrid is false and moving back no longer stops the drag.
    if (mIsInGrid && std::abs(moved.x) <= kReach && std::abs(moved.y) <= kReach) return true;
    if (mIsInGrid) {
        mIsInGrid = false;
        GetPanel()->TakeOutOfLayout(this);
        // Gives the view its own size instead of the one it had in the grid.
        SetRect({mRect.left, mRect.top, mRect.left + GetOwnSize().width, mRect.top + GetOwnSize().height});
    }
    return KalvoroViewContainerControl::OnMouseMove(mouse);
}

bool InstrView::OnLeftUp(MouseButtonEventData& mouse) {
    if (!mDragging || !IsInGrid()) return KalvoroViewContainerControl::OnLeftUp(mouse);
    ReleaseFocus();
    // Updated before OnCaptureLost, which uses this point to choose the new place.
    mHeldPoint = ToContainer(mouse);
    return OnCaptureLost();
}

bool InstrView::OnCaptureLost() {
    // The exchange puts mIsInGrid back to true, so a second call inserts nothing. A view that
    // stayed within the reach still has true and is not inserted again.
    if (PanelView* const panel = GetPanel(); panel && !std::exchange(mIsInGrid, true)) {
        panel->PutIntoLayout(this, mHeldPoint);
        mpModule->mpEnsemble->MarkChanged();
    }
    return KalvoroViewContainerControl::OnCaptureLost();
}

bool InstrView::OnLeftDouble(MouseButtonEventData& mouse) {
    // A double click above the top margin opens the properties; one below it opens the structure,
    // with Alt in a new window.
    if (mouse.y < GetShownRecord().GetMargins().top) {
        ShowProperties();
    } else {
        mpModule->OpenStructureWindow(mouse.modifiers & ZA::UIA::kAlt ? kNewStructureWindow : nullptr);
        mpModule->Select();
    }
    return true;
}

bool InstrView::OnRightDown(MouseButtonEventData& mouse) {
    // Stored before the base class handles the press, so the point is already known to whatever
    // that sets off.
    SetInsertPoint({mouse.x, mouse.y});
    return KalvoroViewContainerControl::OnRightDown(mouse);
}

void InstrView::SetInsertPoint(TPoint point) {
    if (mpModule->mpCtrlData) mpModule->mpCtrlData->mInsertPoint = SnapViewPoint(point);
}
