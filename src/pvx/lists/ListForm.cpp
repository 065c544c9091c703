/*
 * Runs a form whose children stand at unscrolled places in the content of a list, while a pane
 * shows part of that content. Mouse positions have the scroll position taken off on the way in;
 * update regions, painting and converted points get it added on the way out. The list rectangle
 * and the pane are held by reference, so each call sees their current state, and both must outlive
 * the form.
 */
#include "pvx/lists/ListForm.h"

#include "pvx/base/Clipping.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/ScrollablePane.h"
#include "tools/Scopes.h"
#include "uia/Events.h"

namespace ZA::PVX::DETAIL {

using namespace ZA::UIA;
using ZA::GP::Region;

TRect ListForm::GetView() const {
    TRect view = mPane.GetViewRect();
    view.Offset(TPoint() - mListRect.GetTopLeft());
    return view;
}

Form::Size ListForm::GetSize() const { return {mPane.GetViewRect().GetWidth(), mPane.GetViewRect().GetHeight()}; }

bool ListForm::HandleEvent(int event, void* data) {
    if (event < kMouseFirst || event > kMouseLast) return Form::HandleEvent(event, data);
    auto& mouse = *static_cast<MouseEventData*>(data);
    const TPoint scroll = mPane.GetScrollPosition();
    // With a scroll position of -40, a mouse at y 10 meets the editor at y 50.
    const ChangeScope insideX(mouse.x, mouse.x - scroll.x), insideY(mouse.y, mouse.y - scroll.y);
    return Form::HandleEvent(event, data);
}

bool ListForm::GetUpdateRegion(Region& region, int32_t ignored) {
    // Read before the base call, which may reset it.
    const bool wasWhole = mWholeFormDirty;
    if (!Form::GetUpdateRegion(region, ignored)) return false;
    const TRect view = GetView();
    if (wasWhole) {
        region.SetRect(view);
        return true;
    }
    const TPoint scroll = mPane.GetScrollPosition();
    region.Offset(scroll.x, scroll.y);
    Region::Intersect(region, region, Region(view));
    // Nothing is left when the only changes are in editors scrolled out of view.
    return !region.IsEmpty();
}

bool ListForm::Paint(Picture& picture, const Region& region) {
    const PictureDrawState state(picture);
    // The view is in list coordinates, so the clip is set before the origin moves by the scroll
    // position.
    NarrowClip(picture, GetView());
    const TPoint scroll = mPane.GetScrollPosition();
    picture.SetOrigin(picture.origin + scroll);
    Region content = region;
    content.Offset(-scroll.x, -scroll.y);
    return Form::Paint(picture, content);
}

void ListForm::PointToScreen(TPoint& point) {
    point += mPane.GetScrollPosition();
    Form::PointToScreen(point);
}

void ListForm::PointToWindow(TPoint& point) {
    point += mPane.GetScrollPosition();
    Form::PointToWindow(point);
}

void ListForm::RectToScreen(TRect& rect) {
    rect.Offset(mPane.GetScrollPosition());
    Form::RectToScreen(rect);
}

void ListForm::RectToWindow(TRect& rect) {
    rect.Offset(mPane.GetScrollPosition());
    Form::RectToWindow(rect);
}

}  // namespace ZA::PVX::DETAIL
