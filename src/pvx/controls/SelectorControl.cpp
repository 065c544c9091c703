/*
 * Implements a slider or knob around one number, the position, from which the stepped value and
 * the handle's place or frame are worked out. Mouse, wheel and key handlers change the position,
 * have the handle repainted through UpdateHandle and then report through Tell; SetValue takes the
 * same path without the report. The handle picture sets the control's size across its direction of
 * travel, or both sizes in frame mode, so it is fitted again after loading. Resources are written
 * in the newest layout, and several older ones can still be read.
 */
#include "pvx/controls/SelectorControl.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "gp/Region.h"
#include "pvx/base/Records.h"
#include "pvx/forms/Form.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/Keys.h"

namespace ZA::PVX {

using namespace ZA::UIA;

namespace {

// Smaller changes of position count as none, so rounding in the conversion between value and
// position causes no repaint.
constexpr float kSamePosition = 0.0001f;

// 0 for what is not a number.
float Limit(float position) { return position > 1 ? 1 : position > 0 ? position : 0; }

}  // namespace

// Rounds to the nearest step: with 4 steps, position 0.6 gives 2.4 + 0.5 = 2.9, so step 2. The
// clamp is needed because SetValue can leave the position outside 0 to 1, and converting a
// negative or too large float to an unsigned integer is undefined.
uint32_t SelectorControl::GetStep() const {
    return static_cast<uint32_t>(std::clamp(mPosition * float(mSteps) + 0.5f, 0.0f, 4e9f));
}

// From -10 to 10 in 4 steps, position 0.6 is step 2 and gives -10 + 2 * 20 / 4 = 0. The division
// relies on mSteps not being 0, which SetSteps and ReadResource see to.
float SelectorControl::GetValue() const { return mMinimum + float(GetStep()) * (mMaximum - mMinimum) / float(mSteps); }

// Neither rounds to a step nor limits the position, so a value beyond the maximum gives a position
// above 1. Equal limits give position 0 instead of a division by zero.
void SelectorControl::SetValue(float value) {
    const float position = mMaximum != mMinimum ? (value - mMinimum) / (mMaximum - mMinimum) : 0;
    // Written as a negation so that a position that is not a number is dropped as well.
    if (!(std::fabs(position - mPosition) > kSamePosition)) return;
    mPosition = position;
    UpdateHandle();
}

// The position stays and the value follows the new range: at position 0.5, going from 0..100 to
// 50..100 turns 50 into 75, given enough steps. The default is pulled up if it would fall below
// the range.
void SelectorControl::SetMinimum(float minimum) {
    if (minimum == mMinimum) return;
    mMinimum = minimum;
    mDefault = std::max(mDefault, minimum);
    Invalidate();
}

void SelectorControl::SetMaximum(float maximum) {
    if (maximum == mMaximum) return;
    mMaximum = maximum;
    mDefault = std::min(mDefault, maximum);
    Invalidate();
}

// With the limits the wrong way round this yields the minimum, whereas std::clamp would be
// undefined.
void SelectorControl::SetDefault(float value) { mDefault = std::max(std::min(value, mMaximum), mMinimum); }

bool SelectorControl::SetHandlePictureId(uint32_t id) {
    // The same id is tried again as long as its picture isn't loaded.
    if (id == mHandle.GetId() && mHandle) return false;
    if (!mHandle.SetId(id, GetPictureManager())) return false;
    FitToHandle();
    Invalidate();
    return true;
}

bool SelectorControl::IsTransparent() const {
    if (!mBackground.IsTransparent()) return false;
    // In frame mode the picture fills the control, so one without alpha hides what is behind even
    // when the background is transparent. A moving handle covers only a part and can't do that.
    return !mFrameMode || !mHandle || mHandle->alpha;
}

bool SelectorControl::GetOpaqueRegion(ZA::GP::Region& region) {
    if (!mBackground.IsTransparent()) {
        region.SetRect(mRect);
        return true;
    }
    if (!mHandle || mHandle->alpha) return false;
    // A moving handle without alpha still counts as opaque over its own rectangle, although
    // IsTransparent reports the control as transparent.
    region.SetRect(mFrameMode ? mRect : GetHandleRect());
    return true;
}

void SelectorControl::AttachToForm(Form* form) {
    Control::AttachToForm(form);
    mHandle.Load(GetPictureManager());
    LoadItem(mBackground);
    // Has to follow the load, because the size comes from the picture and FitToHandle does nothing
    // without one.
    FitToHandle();
}

void SelectorControl::DetachFromForm() {
    ReleaseItem(mBackground);
    mHandle.Release(GetPictureManager());
    Control::DetachFromForm();
}

// The handle.

TPoint SelectorControl::GetHandleOrigin(float position) const {
    if (mFrameMode || !mHandle) return mRect.GetTopLeft();
    // The wide limits let the handle slide out of view for values beyond the range, yet keep the
    // conversion to integer pixels from overflowing.
    position = std::clamp(position, -1.0f, 2.0f);  // code may set any value
    if (mVertical) {
        const float way = float(mRect.GetHeight() - mHandle->GetFrameHeight());
        // Position 0 is at the bottom. With a height of 100 and a handle of 20, way is 80:
        // position 0 puts the handle at top + 80 and position 1 at top + 1.
        return {mRect.left, static_cast<int32_t>(float(mRect.top) + way - position * (way - 1))};
    }
    const float way = float(mRect.GetWidth() - mHandle->GetFrameWidth());
    return {static_cast<int32_t>(float(mRect.left) + position * (way - 1)), mRect.top};
}

// The handle picture must be loaded; the caller checks that.
TRect SelectorControl::GetHandleRect() const {
    const TPoint origin = GetHandleOrigin(mPosition);
    return {origin.x, origin.y, origin.x + mHandle->GetFrameWidth(), origin.y + mHandle->GetFrameHeight()};
}

void SelectorControl::FitToHandle() {
    if (!mHandle) return;
    TRect rect = mRect;
    // A slider takes only its thickness from the picture and keeps its length; in frame mode both
    // sizes come from the picture.
    if (mFrameMode || mVertical) rect.SetWidth(mHandle->GetFrameWidth());
    if (mFrameMode || !mVertical) rect.SetHeight(mHandle->GetFrameHeight());
    SetRect(rect);
    // The control may have changed size, so the remembered origin is renewed; otherwise the next
    // UpdateHandle would start from a stale place.
    mLastHandle = GetHandleOrigin(mPosition);
}

// Repaints as little as it can: the rectangle around the handle's old and new places, or nothing
// when the change is less than a pixel. Frame mode redraws the whole control, as any change of
// position can switch the frame.
void SelectorControl::UpdateHandle() {
    if (mFrameMode || !mForm || !mHandle) {
        Invalidate();
        return;
    }
    const TPoint old = mLastHandle;
    mLastHandle = GetHandleOrigin(mPosition);
    if (mLastHandle == old) return;
    const int32_t width = mHandle->GetFrameWidth();
    const int32_t height = mHandle->GetFrameHeight();
    TRect moved = {old.x, old.y, old.x + width, old.y + height};
    moved.Unite({mLastHandle.x, mLastHandle.y, mLastHandle.x + width, mLastHandle.y + height});
    mForm->InvalidateRect(moved);
}

void SelectorControl::DrawHandle(Picture& picture) {
    if (!mHandle) return;
    const bool showsDisabled = !mEnabled && mDisabledFrame;
    if (!mFrameMode) {
        // Remembers what is really on the screen, so that UpdateHandle later clears the right
        // spot.
        mLastHandle = GetHandleOrigin(mPosition);
        picture.DrawFrame(mLastHandle.x, mLastHandle.y, *mHandle.Get(), showsDisabled);
        return;
    }
    const int32_t last = static_cast<int32_t>(mHandle->frameCount) - 1;
    // With a disabled frame, the last frame is kept out of the range for positions: of 11 frames,
    // last is 10 and usable is 9, so position 0.5 shows frame 5.
    const int32_t usable = last - (mEnabled && mDisabledFrame);
    const int32_t frame = showsDisabled ? last : static_cast<int32_t>(float(usable) * Limit(mPosition) + 0.5f);
    picture.DrawFrame(mRect.left, mRect.top, *mHandle.Get(), frame);
}

void SelectorControl::Draw(Picture& picture) {
    mBackground.Draw(picture, mRect, 0, mRect);
    DrawHandle(picture);
}

// Positions from the mouse.

float SelectorControl::GetPressPosition(int32_t x, int32_t y) {
    switch (mMouseMode) {
        case kJump: return GetJumpPosition(x, y);
        case kRotary: return GetRotaryPosition(x, y);
        default:
            // Dragging starts from the current position instead of jumping to the pointer; only
            // the anchor for GetDragPosition is set.
            mAnchorPosition = mPosition;
            mAnchorCoordinate = mVertical ? y : x;
            return mPosition;
    }
}

// Turns movement since the anchor into a change of position, upwards or to the right being
// positive. Over a length of 100, moving 20 pixels up from 0.5 gives 0.7, or 0.54 with the default
// fine factor, at a drag scale of 1.
float SelectorControl::GetDragPosition(int32_t x, int32_t y, bool fine) {
    const int32_t length = std::max((mVertical ? mRect.GetHeight() : mRect.GetWidth()) - 1, 1);
    const int32_t coordinate = mVertical ? y : x;
    const float way = float(mVertical ? mAnchorCoordinate - y : x - mAnchorCoordinate);
    const float position = mAnchorPosition + way * mDragScale * (fine ? mFineFactor : 1) / float(length);
    // Beyond the ends the anchor stays put, so the pointer must come back the same way before the
    // position leaves the end.
    if (!(position >= 0 && position <= 1)) return Limit(position);
    // Moving the anchor along means that pressing or letting go of Shift affects only later
    // movement and causes no jump.
    mAnchorPosition = position;
    mAnchorCoordinate = coordinate;
    return position;
}

float SelectorControl::GetJumpPosition(int32_t x, int32_t y) const {
    // The cap keeps the conversion to a signed number and the doubling below from overflowing.
    const auto margin = static_cast<int32_t>(std::min(mEndMargin, 10000u));
    if (mVertical) {
        // With a height of 117 and a margin of 8, the divisor is 100: y at top + 8 gives 1, top +
        // 58 gives 0.5 and top + 108 gives 0. The lower bound of 1 prevents a division by zero in
        // a small control.
        return Limit(1 - float(y - mRect.top - margin) / float(std::max(mRect.GetHeight() - 2 * margin - 1, 1)));
    }
    return Limit(float(x - mRect.left - margin) / float(std::max(mRect.GetWidth() - 2 * margin - 1, 1)));
}

// Measures the angle of the pointer around a centre 16 pixels in from the offset corner. The turn
// starts at 0 straight down and grows clockwise: left is 0.25, up is 0.5 and right is 0.75.
float SelectorControl::GetRotaryPosition(int32_t x, int32_t y) const {
    const int32_t fromLeft = x + mRotaryOffset.x - mRect.left;
    const int32_t fromTop = y + mRotaryOffset.y - mRect.top;
    const float across = float(fromLeft >= 0 ? fromLeft : mRect.right - mRotaryOffset.x - x);
    const float down = float(fromTop >= 0 ? fromTop : mRect.bottom - mRotaryOffset.y - y);
    const float dx = across / 16 - 1;
    const float dy = 1 - down / 16;
    const float distance = std::sqrt(dx * dx + dy * dy);
    float turn = 0;
    // At the exact centre there is no angle, and dividing by the distance would fail, so the turn
    // stays 0 there.
    if (distance > 0) {
        turn = std::acos(-dy / distance) / (2 * std::numbers::pi_v<float>);
        // acos covers only half a circle, so the right half is mirrored: 0.25 becomes 0.75.
        if (across > 16 && fromLeft >= 0) turn = 1 - turn;
        if (fromTop < 0) {
            turn = 0.5f - turn;
            if (turn < 0) turn += 1;
        }
        if (turn >= 1) turn = 0;
    }
    turn = Limit(turn);
    // Unless the knob is endless, it can't pass the bottom from one end to the other: at position
    // 0.9, a pointer at turn 0.1 leaves it at 0.9.
    const bool jumps = (turn >= 0.75f && mPosition <= 0.25f) || (turn <= 0.25f && mPosition >= 0.75f);
    return jumps && !mEndless ? mPosition : turn;
}

// Input.

void SelectorControl::Tell(int event, void* data) {
    SelectorEventData record = {{event, data}, static_cast<int32_t>(GetStep()), GetValue()};
    Notify(kChanged, &record);
}

bool SelectorControl::HandleEvent(int event, void* data) {
    if (event == kFocusWithdrawn) {
        ReleaseFocus();
        return true;
    }
    // The base class sees the event first, but for mouse events its answer is replaced by that of
    // the handler here.
    const bool handled = Control::HandleEvent(event, data);
    switch (event) {
        case kMouseButton: return OnButton(data);
        // OnButton takes the focus on a press and gives it up afterwards, so movement counts only
        // during a drag.
        case kMouseMove: return HasFocus() && OnMove(data);
        case kMouseWheel: return OnWheel(data);
        case kKeyDown: return (mKeyStepping && mHasKeyboardFocus && OnKey(data)) || handled;
        default: return handled;
    }
}

void SelectorControl::ResetByClick(const void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    const bool isDoubleClick = button.button == kLeftButton && button.action == kDoubleClick;
    switch (mDoubleClickMode) {
        case kToZero:
            if (isDoubleClick && HasZeroInside()) SetValue(0);
            break;
        case kToDefault:
            if (isDoubleClick) SetValue(mDefault);
            break;
        case kCtrlToDefault:
            if (button.modifiers & kCtrl) SetValue(mDefault);
            break;
        case kRightToDefault:
            if (button.button == kRightButton && button.action != kRelease) SetValue(mDefault);
            break;
    }
}

bool SelectorControl::OnButton(void* data) {
    auto& button = *static_cast<MouseButtonEventData*>(data);
    PressFirst(button, true);
    // The reset comes before the press is handled, so in drag mode the anchor is set at the
    // default just restored. In the other mouse modes the press then puts the position at the
    // pointer.
    ResetByClick(data);
    if (button.action == kPress) {
        mPosition = GetPressPosition(button.x, button.y);
        UpdateHandle();
        SetFocus();
    } else {
        // With 4 steps, a drag let go at 0.6 settles at 0.5.
        SetValue(GetValue());  // onto the nearest step
        ReleaseFocus();
    }
    Tell(kMouseButton, data);
    return true;
}

// During a drag the position moves freely between steps, while listeners are given the nearest
// step.
bool SelectorControl::OnMove(void* data) {
    const auto& mouse = *static_cast<const MouseEventData*>(data);
    const float old = mPosition;
    switch (mMouseMode) {
        case kDrag: mPosition = GetDragPosition(mouse.x, mouse.y, mouse.modifiers & kShift); break;
        case kJump: mPosition = GetJumpPosition(mouse.x, mouse.y); break;
        case kRotary: mPosition = GetRotaryPosition(mouse.x, mouse.y); break;
    }
    if (mPosition == old) return true;
    UpdateHandle();
    Tell(kMouseMove, data);
    return true;
}

bool SelectorControl::OnWheel(void* data) {
    const auto& wheel = *static_cast<const MouseWheelEventData*>(data);
    const float notches = float(wheel.delta) / 120;
    // One notch is a delta of 120 and moves a tenth of the range, or the whole range with Shift. A
    // finer wheel adds up: a delta of 12 moves 0.01, as nothing is rounded to a step here.
    const float position = Limit(mPosition + notches * (wheel.modifiers & kShift ? 1 : 0.1f));
    if (std::fabs(position - mPosition) > kSamePosition) {
        mPosition = position;
        UpdateHandle();
    }
    Invalidate();
    Tell(kMouseWheel, data);
    return true;
}

// Counts from the stepped value, not the raw position, so an arrow key leads from one step to the
// next.
bool SelectorControl::OnKey(void* data) {
    const float old = GetValue();
    const float step = (mMaximum - mMinimum) / float(mSteps);
    float value = old;
    switch (static_cast<const KeyEventData*>(data)->key & 0xffff) {
        case kKeyHome: value = mMaximum; break;
        case kKeyEnd: value = mMinimum; break;
        case kKeyPageUp: value += 10 * step; break;
        case kKeyPageDown: value -= 10 * step; break;
        case kKeyArrowUp: value += step; break;
        case kKeyArrowDown: value -= step; break;
        // Keypad 5 does what the double click mode would do, including the modes that otherwise
        // need Ctrl or the right button.
        case kKeyKeypad0 + 5:
            if (mDoubleClickMode == kToZero) {
                if (HasZeroInside()) value = 0;
            } else if (mDoubleClickMode != kNothing) {
                value = mDefault;
            }
            break;
        default: return false;
    }
    value = std::max(std::min(value, mMaximum), mMinimum);
    // A key that changes nothing, such as Home at the maximum, is left to the answer of the base
    // class.
    if (value == old) return false;
    SetValue(value);
    Tell(kKeyDown, data);
    return true;
}

// The resource.

bool SelectorControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    const uint32_t version = READ_VERSION(stream, 12, "Selector control");
    if (version < 7) return false;
    // The older layouts don't set all of these, so they are given fixed starting values before any
    // layout is read.
    mVertical = true;
    mMouseMode = kDrag;
    mDoubleClickMode = kToZero;
    if (version < 10) {
        if (!ReadOldRecord(stream, version)) return false;
    } else {
        stream.ReadUInt32();  // marks a reference
        // Only the id is set here, without a picture manager; AttachToForm loads the picture.
        mHandle.SetId(stream.ReadUInt32(), nullptr);
        if (version >= 11) mBackground.ReadResource(stream);
        mMinimum = stream.ReadFloat();
        mMaximum = stream.ReadFloat();
        mSteps = stream.ReadUInt32();
        for (bool* flag : {&mFrameMode, &mVertical, &mKeyStepping, &mDisabledFrame}) *flag = stream.ReadBool();
        mMouseMode = stream.ReadUInt32();
        mDragScale = stream.ReadFloat();
        mEndMargin = stream.ReadUInt32();
        mRotaryOffset.x = stream.ReadInt32();
        mRotaryOffset.y = stream.ReadInt32();
        mEndless = stream.ReadBool();
        if (version >= 12) {
            mFineFactor = stream.ReadFloat();
            // Must come after the limits are read, because SetDefault clamps to them.
            SetDefault(stream.ReadFloat());
            mDoubleClickMode = stream.ReadUInt32();
        }
    }
    if (mSteps == 0) mSteps = 1;
    FitToHandle();
    return IsGood(stream);
}

// Reads versions 7 to 9. Version 7 is a plain row of 25 words, in which frame mode selects the
// words that hold the picture id and the steps; the other two are read field by field.
bool SelectorControl::ReadOldRecord(ZA::GP::BinaryStream& stream, uint32_t version) {
    if (version == 7) {
        std::array<uint32_t, 26> words = {};  // counted from 1
        for (size_t i = 1; i < words.size(); ++i) words[i] = stream.ReadUInt32();
        mFrameMode = words[1] != 0;
        mRotaryOffset = {static_cast<int32_t>(words[9]), static_cast<int32_t>(words[10])};
        mEndless = words[17] != 0;
        mDisabledFrame = words[21] != 0;
        mEndMargin = words[23];
        mHandle.SetId(mFrameMode ? words[3] : words[18], nullptr);
        mSteps = mFrameMode ? words[5] : words[22];
        mVertical = mFrameMode || words[20] != 0;
        if (mFrameMode && words[16] != 0) mMouseMode = kRotary;
        if (!mFrameMode && words[25] == 0) mMouseMode = kJump;
        return IsGood(stream);
    }
    mMinimum = stream.ReadFloat();
    mMaximum = stream.ReadFloat();
    mSteps = stream.ReadUInt32();
    mHandle.SetId(stream.ReadUInt32(), nullptr);
    mFrameMode = stream.ReadBool();
    stream.ReadUInt32();
    mRotaryOffset.x = stream.ReadInt32();
    mRotaryOffset.y = stream.ReadInt32();
    // This field is four bytes long in version 9 but one byte in version 8; a wrong width would
    // shift everything after it.
    const uint32_t code = version == 9 ? stream.ReadUInt32() : stream.ReadUInt8();
    mEndless = stream.ReadBool();
    mVertical = stream.ReadBool();
    mDisabledFrame = stream.ReadBool();
    stream.ReadUInt32();
    mEndMargin = stream.ReadUInt32();
    if (version == 8) {
        const bool drags = stream.ReadBool();
        if (mFrameMode) {
            mVertical = true;
            if (code != 0) mMouseMode = kRotary;
        } else if (!drags) {
            mMouseMode = kJump;
        }
        return IsGood(stream);
    }
    mDragScale = stream.ReadFloat();
    if (code > 4) return false;
    // In version 9 one code holds both mode and direction: 0 and 1 jump, 2 and 3 drag, and the
    // even one of each pair is vertical. Code 4 is rotary and keeps the direction read above.
    mMouseMode = code < 2 ? kJump : code < 4 ? kDrag : kRotary;
    if (code < 4) mVertical = code % 2 == 0;
    return IsGood(stream);
}

// The order and widths must match the version 12 branch of ReadResource; a new field needs a
// higher version there and here.
bool SelectorControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    stream.WriteInt32(12);
    stream.WriteInt32(1);
    stream.WriteInt32(static_cast<int32_t>(mHandle.GetId()));
    mBackground.WriteResource(stream);
    stream.WriteFloat(mMinimum);
    stream.WriteFloat(mMaximum);
    stream.WriteInt32(static_cast<int32_t>(mSteps));
    for (bool flag : {mFrameMode, mVertical, mKeyStepping, mDisabledFrame}) stream.WriteBool(flag);
    stream.WriteInt32(static_cast<int32_t>(mMouseMode));
    stream.WriteFloat(mDragScale);
    stream.WriteInt32(static_cast<int32_t>(mEndMargin));
    stream.WriteInt32(mRotaryOffset.x);
    stream.WriteInt32(mRotaryOffset.y);
    stream.WriteBool(mEndless);
    stream.WriteFloat(mFineFactor);
    stream.WriteFloat(mDefault);
    stream.WriteInt32(static_cast<int32_t>(mDoubleClickMode));
    return IsGood(stream);
}

}  // namespace ZA::PVX
