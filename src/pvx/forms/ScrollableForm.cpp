/*
 * Scrolls the content of a form inside a frame. The host sizes mFrame, while the form's own size
 * and design size belong to the content, and mScroll is the offset from content to frame. Events
 * go to the scroll pane first, and what it leaves goes to the controls with mScroll subtracted.
 * Painting, regions and conversions to window or screen go the other way and add it. Changes of
 * size end in Layout() and a full repaint.
 */
#include "pvx/forms/ScrollableForm.h"

#include <algorithm>

#include "pvx/base/Clipping.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/forms/FormContainer.h"
#include "tools/Scopes.h"
#include "uia/Events.h"

namespace ZA::PVX {

using namespace ZA::UIA;
using ZA::GP::Region;

ScrollableForm::ScrollableForm() : ScrollablePane(&mFrame) {
    SetMargins(0);
    SetArrowGap(0);
    SetArrowMode(kArrowButtons);
    for (int32_t part : {kHorizontalTrack, kVerticalTrack, kCorner}) {
        SetPartKind(part, DETAIL::PanelItem::kColour);
        SetPartColour(part, 0xffb0b0b0);
    }
}

// Sizes.

void ScrollableForm::SetSize(Size size) {
    if (size == Size{mWidth, mHeight}) return;
    SetDesignSize(size);
    Form::SetSize(size);
    Layout();
    InvalidateAll();
}

void ScrollableForm::SetDesignSize(Size size) {
    if (size == GetDesignSize()) return;
    Form::SetDesignSize(size);
    Layout();
    InvalidateAll();
}

// Only a form with a minimum size lets its content follow the frame. With a design size of
// 200x150, a frame of 300x200 stretches the content to 300x200. Shrinking the frame to 250x180
// then brings the content back to 250x180.
void ScrollableForm::Resize(Size size) {
    if (size == GetSize()) return;
    mFrame.SetWidth(size.width);
    mFrame.SetHeight(size.height);
    if (mHasMinimumSize) {
        if (size.width > mWidth || size.height > mHeight) Form::SetSize(size);
        const Size design = GetDesignSize();
        if (mWidth > design.width || mHeight > design.height) {
            Form::SetSize({std::min(mWidth, size.width), std::min(mHeight, size.height)});
        }
    }
    Layout();
    InvalidateAll();
}

void ScrollableForm::Layout() {
    ScrollablePane::Layout();
    const Size content = GetContentSize();
    // The base version is called by name because the override would call Layout() again from
    // inside itself.
    if (content != GetDesignSize()) Form::SetDesignSize(content);
}

void ScrollableForm::Reveal(const TRect& rect) {
    TRect sight = GetViewRect();
    // The view in content coordinates: a view from 0 to 200 with a scroll of -100 shows 100 to
    // 300.
    sight.Offset(TPoint{} - GetScrollPosition());
    if (sight.United(rect) == sight) return;
    // Puts the middle of the rectangle in the middle of the view. With a view 200 wide and a
    // rectangle from 400 to 440, x is (200 - 840) / 2 = -320, and the rectangle's middle, 420,
    // lands at 100.
    SetScrollPosition((sight.GetWidth() - rect.left - rect.right) / 2,
                      (sight.GetHeight() - rect.top - rect.bottom) / 2);
}

void ScrollableForm::Initialize() {
    Form::Initialize();
    AttachResources(mResourceManager);
}

// The reverse of Initialize(): the pane gives up its resources before the form does.
void ScrollableForm::Uninitialize() {
    ReleaseResources(mResourceManager);
    Form::Uninitialize();
}

bool ScrollableForm::LoadPartPicture(int32_t part, uint32_t id) {
    if (id == mParts[part].item.GetPictureId()) return false;
    return mParts[part].item.SetPictureId(id, GetPictureManager());
}

// The mouse.

void ScrollableForm::SetFocus() {
    WithdrawFocus();
    mPaneHoldsMouse = true;
    if (mHost) mHost->SetCaptureForm(this);
}

void ScrollableForm::ReleaseFocus() {
    mPaneHoldsMouse = false;
    if (mHost) mHost->ReleaseCaptureForm();
}

void ScrollableForm::LeaveControls(const void* mouse) {
    MouseEventData left = *static_cast<const MouseEventData*>(mouse);
    Form::HandleEvent(kMouseLeave, &left);
}

// x and y must refer into data, because the shift is made in place and the form reads it from
// there. With mScroll.y at -50, a y of 20 becomes 70.
bool ScrollableForm::SendToContent(int event, void* data, int32_t& x, int32_t& y) {
    const ChangeScope insideX(x, x - mScroll.x), insideY(y, y - mScroll.y);
    return Form::HandleEvent(event, data);
}

bool ScrollableForm::HandleEvent(int event, void* data) {
    if (event == kFocusWithdrawn && mPaneHoldsMouse) ReleaseFocus();
    if (HandlePaneEvent(event, data)) {
        // The controls need ticks and withdrawals as well, even when the pane has handled them.
        if (event == kTimer || event == kFocusWithdrawn) return Form::HandleEvent(event, data);
        // The pointer is on the pane's own parts now, so the controls are told that it left them.
        if (event == kMouseButton || event == kMouseMove) LeaveControls(data);
        return true;
    }
    if (event >= kMouseFirst && event <= kMouseLast) {
        auto& mouse = *static_cast<MouseEventData*>(data);
        // A control that holds the focus keeps getting the mouse outside the view, so a drag begun
        // in it can go on there.
        if (mFocusControl || event == kMouseLeave || mViewRect.Contains({mouse.x, mouse.y})) {
            return SendToContent(event, data, mouse.x, mouse.y);
        }
        if (event == kMouseButton || event == kMouseMove) LeaveControls(data);
        return true;
    }
    switch (event) {
        case kDragOver: {
            auto& drag = *static_cast<DragEventData*>(data);
            return mViewRect.Contains({drag.x, drag.y}) && SendToContent(event, data, drag.x, drag.y);
        }
        case kDrop: return false;
        case kHintQuery: {
            auto& query = *static_cast<HintQueryData*>(data);
            return mViewRect.Contains({query.x, query.y}) && SendToContent(event, data, query.x, query.y);
        }
        default: return Form::HandleEvent(event, data);
    }
}

// Regions and painting: the content's coordinates against those of the frame.

bool ScrollableForm::GetUpdateRegion(Region& region, int32_t ignored) {
    // Noted before the base call, which may reset it. A wholly dirty form is reported as it comes,
    // without shift or cut.
    const bool wasWhole = mWholeFormDirty;
    if (!Form::GetUpdateRegion(region, ignored)) return false;
    if (wasWhole) return true;
    region.Offset(mScroll.x, mScroll.y);
    Region::Intersect(region, region, Region(mViewRect));
    return true;
}

bool ScrollableForm::GetOpaqueRegion(Region& region) {
    if (!IsTransparent()) {
        region.SetRect({0, 0, mFrame.GetWidth(), mFrame.GetHeight()});
        return true;
    }
    if (!Form::GetOpaqueRegion(region)) return false;
    region.Offset(mScroll.x, mScroll.y);
    Region::Intersect(region, region, Region(mViewRect));
    return !region.IsEmpty();
}

bool ScrollableForm::Paint(Picture& picture, const Region& region) {
    bool painted = false;
    {
        const PictureDrawState state(picture);
        NarrowClip(picture, mViewRect);
        picture.SetOrigin(picture.origin + mScroll);
        Region content = region;
        // The origin moves by mScroll, so the region moves the opposite way to keep covering the
        // same pixels.
        content.Offset(-mScroll.x, -mScroll.y);
        painted = Form::Paint(picture, content);
    }
    const PictureDrawState state(picture);
    NarrowClip(picture, {0, 0, mFrame.GetWidth(), mFrame.GetHeight()});
    // The pane comes last and in frame coordinates, so it lies over the content.
    DrawPane(picture, region);
    return painted;
}

bool ScrollableForm::IsInView(TRect rect) const {
    rect.Offset(mScroll);
    return rect.Intersects(mViewRect);
}

void ScrollableForm::PointToScreen(TPoint& point) {
    // Content to frame first; the base then takes it from the frame to the screen.
    point += mScroll;
    Form::PointToScreen(point);
}

void ScrollableForm::PointToWindow(TPoint& point) {
    point += mScroll;
    Form::PointToWindow(point);
}

void ScrollableForm::RectToScreen(TRect& rect) {
    rect.Offset(mScroll);
    Form::RectToScreen(rect);
}

void ScrollableForm::RectToWindow(TRect& rect) {
    rect.Offset(mScroll);
    Form::RectToWindow(rect);
}

Control* ScrollableForm::FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) {
    // The point comes in frame coordinates, so here the scroll is subtracted.
    return Form::FindAutomationControlAt(x - mScroll.x, y - mScroll.y, index);
}

}  // namespace ZA::PVX
