/*
 * Draws a button and turns mouse presses into control positions of its module while the panel is
 * protected. Button down, button up and loss of capture all end in SetPressed, which ignores
 * repeats, so a release may be reported twice. The picture then follows from the module's mode and
 * position together with the pressed state.
 */
#include "views/controls/ButtonView.h"

#include "engine/PanelClick.h"
#include "gp/Region.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "resources/PictureIds.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<ButtonViewData, ButtonView> gButtonMaker;

constexpr int32_t kPressedPosition = 64;

ButtonView::ButtonView(ButtonViewData& record) : SkinableCtrlView(record.mpModule), mRecord(record) {
    constexpr uint32_t kLayer = 4;
    SetLayer(kLayer);
    mDoubleClickPresses = true;  // no fast second click is lost
}

void ButtonView::LayoutControlArea() {
    struct Look {
        uint32_t picture;
        int32_t width, height;
    };
    static constexpr Look kLooks[] = {
        {PictureId::kButtonLarge, 32, 15}, {PictureId::kButtonMedium, 28, 13}, {PictureId::kButtonSmall, 24, 12}};
    const int32_t style = GetSizeStyle();
    // Large, medium and small are 0, 2 and 4, so half the style is the index. Custom is 6 and
    // would run past the table, hence the first entry.
    const Look& look = kLooks[style == kCustom ? 0 : style / 2];
    if (mRecord.GetPictureId())
        mSkin.SetUser(mRecord.GetPictureId(), GetPictures());
    else if (style != kCustom)
        SetPanelTintedPicture(look.picture);
    if (!mSkin) return;
    const int32_t width = StretchesHorizontally() ? look.width : GetFrameWidth();
    const int32_t height = StretchesVertically() ? look.height : GetFrameHeight();
    // Centres the picture in a width that is a multiple of 8: 28 wide gives a left of 2, while 32
    // and 24 give 0.
    const int32_t left = (width % 8 + 1) / 2;
    mControlArea = {left, 0, left + width, height};
}

void ButtonView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    const int32_t mode = mpModule->GetMode();
    if (mSkin && mode >= TSModul::kTriggerMode && mode <= TSModul::kToggleMode && mControlArea.Intersects(dirty)) {
        const bool isOn = mode != TSModul::kTriggerMode && mpModule->GetValuePosition() >= kPressedPosition;
        // Frames are 0 off, 1 on, 2 pressed while off, 3 pressed while on; trigger mode uses just
        // 0 and 2.
        painter.DrawPictureInRect(mControlArea, *mSkin.Get(), isOn + 2 * mPressed);
    }
    DrawValueBox(painter, dirty, mpModule->GetDisplayValue());
}

void ButtonView::SetPressed(bool pressed) {
    if (pressed == mPressed) return;
    mPressed = pressed;
    const PanelClick click(*mpModule->mpEnsemble);
    const bool isHeld = mpModule->mpInstr->Hold(mpModule->mpParamX, TInstr::kMouse, pressed, kGuiContext);
    // A press sets the position in any case, but a release returns it to 0 only if Hold does not
    // report the control as held.
    if (pressed || !isHeld) mpModule->SetControlPosition(pressed ? kPressedPosition : 0, true, false);
    Update(CtrlViewData::kValue);
}

bool ButtonView::OnLeftDown(MouseButtonEventData& mouse) {
    const bool handled = SkinableCtrlView::OnLeftDown(mouse);
    if (!IsProtected() || !mControlArea.Contains({mouse.x, mouse.y})) return handled;
    SetFocus();
    SetPressed(true);
    return true;
}

bool ButtonView::OnLeftUp(MouseButtonEventData& mouse) {
    const bool handled = SkinableCtrlView::OnLeftUp(mouse);
    if (HasFocus()) ReleaseFocus();
    SetPressed(false);
    return IsProtected() || handled;
}

// The button up may never arrive once the capture is gone, so this counts as the release.
bool ButtonView::OnCaptureLost() {
    SetPressed(false);
    return SkinableCtrlView::OnCaptureLost();
}
