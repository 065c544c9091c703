/*
 * Turns mouse presses and drags in the field into the module's two positions and its button
 * outputs. Press takes a button and notes where the drag starts, Follow turns later points into
 * positions, and Release or OnCaptureLost ends it. mHeldButtons ties them together: a button that
 * Press did not take is not released either.
 */
#include "views/pads/PadView.h"

#include <utility>

#include "engine/PanelClick.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"

using namespace ZA::UIA;

void PadView::SendOutput(int32_t output, float value) { mpModule->SendPanelValue(output, output, value); }

void PadView::SendGate(int32_t output, bool isOpen) {
    const PanelClick click(*mpModule->mpEnsemble);
    SendOutput(output, isOpen);
}

void PadView::SendButton(int32_t /*button*/, bool isHeld) {
    constexpr int32_t kButtonOutput = 2;
    SendGate(kButtonOutput, isHeld);
}

// An absolute drag maps the field's pixels to 0..1: with a length of 101, pixel 25 gives 0.25. An
// incremental one adds the way since the press to the value it had then: 50 pixels at a resolution
// of 200 take 0.5 to 0.75.
int32_t PadView::ToPosition(Axis& axis, int32_t pixel, int32_t length, const TSrcVar& parameter) const {
    const int32_t travel = IsIncremental() && parameter.resolution > 0 ? parameter.resolution : length - 1;
    const float moved = static_cast<float>(pixel - (IsIncremental() ? axis.start : 0));
    const float wanted = travel > 0 ? moved / static_cast<float>(travel) + (IsIncremental() ? axis.startValue : 0) : 0;
    const float value = wanted > 0 ? std::min(wanted, 1.0f) : 0;
    // Starting anew from the end lets the first pixel back take effect, instead of the overshoot
    // having to be undone first.
    if (mTurnsAtEnds && value != wanted) axis = {pixel, pixel, value};
    axis.last = pixel;
    return parameter.ValueToPosition(value);
}

void PadView::Follow(TPoint point, bool isPress) {
    if (!mMoves) return;
    const int32_t x = point.x - mControlArea.left, y = mControlArea.bottom - point.y - 1;
    SendPoint({x, y});
    const TSrcVar *across = mpModule->mpParamX, *up = mpModule->mpParamY;
    if (!across || !up) return;
    if (isPress) {
        mX = {x, x, across->value};
        mY = {y, y, up->value};
        // An incremental press only notes the start, so the values do not jump to the mouse.
        if (IsIncremental()) return;
    }
    if (isPress || x != mX.last)
        mpModule->SetControlPosition(ToPosition(mX, x, mControlArea.GetWidth(), *across), !mResendsX, mResendsX);
    if (isPress || y != mY.last) mpModule->SetControlPositionY(ToPosition(mY, y, mControlArea.GetHeight(), *up));
}

bool PadView::Press(TPoint point, int32_t button, bool moves) {
    if (!IsPlayed() || !mControlArea.Contains(point)) return false;
    SetFocus();
    mHeldButtons |= button;
    mMoves = moves;
    // The point goes out before the button, so the module has it when the gate opens.
    Follow(point, true);
    SendButton(button, true);
    return true;
}

bool PadView::Release(TPoint point, int32_t button) {
    if (!IsHeld(button)) return false;
    mHeldButtons &= ~button;
    if (!mHeldButtons) ReleaseFocus();
    Follow(point, false);
    SendButton(button, false);
    return true;
}

bool PadView::OnLeftDown(MouseButtonEventData& mouse) {
    const bool handled = Base2DView::OnLeftDown(mouse);
    // Press stands before the ||, so it runs even when the base class has handled the click.
    return Press({mouse.x, mouse.y}, kLeftButton) || handled;
}

bool PadView::OnLeftUp(MouseButtonEventData& mouse) {
    const bool handled = Base2DView::OnLeftUp(mouse);
    return Release({mouse.x, mouse.y}, kLeftButton) || handled;
}

bool PadView::OnMouseMove(MouseEventData& mouse) {
    if (Base2DView::OnMouseMove(mouse)) return true;
    if (mHeldButtons) Follow({mouse.x, mouse.y}, false);
    return mHeldButtons;
}

bool PadView::OnCaptureLost() {
    // Cleared before anything is sent, so a Release that came in meanwhile would find nothing held
    // and send nothing twice.
    const int32_t held = std::exchange(mHeldButtons, 0);
    for (int32_t button : {kLeftButton, kRightButton, kMiddleButton})
        if (held & button) SendButton(button, false);
    return Base2DView::OnCaptureLost() || held;
}

bool PadView::OnKeyDown(const KeyEventData& key) {
    if (!IsSelected() || !IsPlayed()) return Base2DView::OnKeyDown(key);
    StepValueByKeyAlt(key.key);
    return false;
}
