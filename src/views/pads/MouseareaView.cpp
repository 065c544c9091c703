/*
 * Sends the position, buttons and double clicks of the mouse to the module's outputs, over an area
 * that shows an outline or a bar. HandleEvent() gives the other buttons to OnOtherButton() and
 * leaves the left one to PadView. Right clicks can be handed to a control lying below. The
 * protected state decides much of this: it sets the layer, the look, and whether double clicks are
 * played.
 */
#include "views/pads/MouseareaView.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "pvx/base/Clipping.h"
#include "uia/display/Desktop.h"
#include "views/panel/PanelViews.h"

using namespace ZA::UIA;

static PanelViewMaker<MouseareaViewData, MouseareaView> gMouseAreaMaker;

const MouseareaCtrlData& MouseareaView::GetOptions() const {
    return *static_cast<MouseareaCtrlData*>(mpModule->mpCtrlData);
}

// ---- Looks

void MouseareaView::Layout() {
    PadView::Layout();
    const uint32_t layer = IsProtected() ? 5 : 4;  // while it is edited, other controls can be reached
    // Set only when it differs, so that an ordinary layout doesn't touch the layer.
    if (layer != GetLayer()) SetLayer(layer);
}

void MouseareaView::LayoutControlArea() {
    PadView::LayoutControlArea();
    const int32_t gap = GetSizeStyle() == kSmall && !mRecord.GetLabelHidden() ? 2 : 0;
    // Offsets are held to the range of a signed byte: 300 becomes 127. The gap is added after that
    // and may go beyond it.
    mControlArea.Offset({std::clamp<int32_t>(mRecord.mOffsetX, INT8_MIN, INT8_MAX),
                         std::clamp<int32_t>(mRecord.mOffsetY, INT8_MIN, INT8_MAX) + gap});
}

void MouseareaView::Invalidate(uint32_t flags) {
    // With an active state of 0 the colour depends on the selection, so a change of selection must
    // repaint the content.
    PadView::Invalidate(flags & kRefreshSelection ? flags | kRefreshContent : flags);
}

bool MouseareaView::IsActive() const {
    switch (mRecord.mActiveState) {
        case 0: return IsSelected();
        case 1: return IsHeld(kLeftButton);
        case 2: return IsHeld(kRightButton);
        // Any other number stands for the middle button.
        default: return IsHeld(kMiddleButton);
    }
}

bool MouseareaView::Paint(Picture& picture, const ZA::GP::Region& region) {
    constexpr uint32_t kVeil = 0x60808080;
    const bool painted = PadView::Paint(picture, region);
    // Without protection the area is always a filled veil, whatever its outline, so that it can be
    // seen while it is edited.
    const int32_t outline = IsProtected() ? mRecord.mOutline : kBar;
    const uint32_t colour = !IsProtected() ? kVeil : IsActive() ? mRecord.mActiveColour : mRecord.mInactiveColour;
    TRect area = mControlArea;
    // The control area counts from the view's corner, but this picture is drawn in the coordinates
    // of mRect.
    area.Offset(mRect.GetTopLeft());
    // The shape is drawn whole for each rectangle but clipped to it. A translucent colour would
    // otherwise be blended again over pixels that weren't repainted.
    region.ForEachRect([&](const TRect& rect) {
        const PictureDrawState state(picture);
        ZA::PVX::NarrowClip(picture, rect);
        if (outline == kRectangle) picture.DrawRect(area.left, area.top, area.GetWidth(), area.GetHeight(), colour);
        if (outline == kBar) picture.FillRect(area.left, area.top, area.GetWidth(), area.GetHeight(), colour);
    });
    return painted;
}

// ---- The mouse

void MouseareaView::SendPoint(TPoint point) {
    SendOutput(kPixelX, static_cast<float>(point.x));
    SendOutput(kPixelY, static_cast<float>(point.y));
}

void MouseareaView::SendButton(int32_t button, bool isHeld) {
    platform::Desktop::Get().HearEveryButton();  // each has its gate
    // A button that is neither left nor right uses the centre gate.
    SendGate(button == kLeftButton ? kLeft : button == kRightButton ? kRight : kCentre, isHeld);
    // The colour may depend on the held buttons; without an outline there is nothing to repaint.
    if (mRecord.mOutline != kNoOutline) InvalidateArea(mControlArea);
}

// A fast second tap is heard too. It moves nothing, since a double click often resets what the mouse has moved.
bool MouseareaView::OnLeftDouble(MouseButtonEventData& mouse) {
    if (!IsProtected()) return PadView::OnLeftDouble(mouse);
    // The press goes first, so the button's gate is sent before the double click is reported.
    Press({mouse.x, mouse.y}, kLeftButton, false);
    SendOutput(kDouble, 1);
    return true;
}

// Only downwards: two areas would hand a click to each other for ever.
bool MouseareaView::PassDown(MouseButtonEventData& mouse) {
    const std::vector<Control*>& controls = mForm->GetControls();
    const auto isHit = [&](const Control* control) {
        return control->IsVisible() && control->IsEnabled() && control->GetRect().Contains({mouse.x, mouse.y});
    };
    // The reverse iterator made from this control's place starts at the one just before it in the
    // list and walks to the front of the list. Controls after it are never tried.
    const auto below =
        std::find_if(std::make_reverse_iterator(std::ranges::find(controls, this)), controls.rend(), isHit);
    // With nothing below, the click counts as handled and ends here.
    if (below == controls.rend()) return true;
    Control* control = *below;
    // A view is selected before it gets the event, as this area has taken the click in its place.
    if (auto* view = dynamic_cast<KalvoroViewControl*>(control)) view->Select(true, true);
    return control->SendEvent(kMouseButton, &mouse);
}

bool MouseareaView::OnOtherButton(MouseButtonEventData& mouse) {
    // While the left or middle button is held the click is swallowed, so it reaches neither this
    // area's gate nor a control below.
    if (mouse.button == kRightButton && GetOptions().mRightMouseThrough && IsProtected())
        return IsHeld(kLeftButton | kMiddleButton) || PassDown(mouse);  // not while one is held
    const TPoint point = TPoint{mouse.x, mouse.y} - mRect.GetTopLeft();
    // Every action other than a release counts as a press, at a point relative to the view.
    return mouse.action == kRelease ? Release(point, mouse.button) : Press(point, mouse.button);
}

bool MouseareaView::HandleEvent(int event, void* data) {
    auto* mouse = event == kMouseButton ? static_cast<MouseButtonEventData*>(data) : nullptr;
    // PadView gets the left button, other events, and whatever OnOtherButton() returned false for.
    return (mouse && mouse->button != kLeftButton && OnOtherButton(*mouse)) || PadView::HandleEvent(event, data);
}
