/*
 * Turns mouse and timer events into a button's value, its picture frame and calls to its
 * listeners. HandleEvent passes a left press to Press, which arms the switch, may flip the value
 * and may take the focus; Release acts only on an armed switch, so a press ends once, whichever
 * way it ends. Depending on the mode, Tell reports the press, the repeats and the release as
 * kChanged. The look follows from shared state: GetFrame combines the value, the pressed and hover
 * counts and the block size that CountFrames works out.
 */
#include "pvx/controls/SwitchControl.h"

#include <algorithm>

#include "uia/AppModule.h"
#include "uia/Events.h"

namespace ZA::PVX {

using namespace ZA::UIA;

SwitchControl::SwitchControl() { mItem.SetKind(DETAIL::PanelItem::kColour); }

// Numbers beyond the picture's frames are kept as they are; only GetFrame clamps them.
void SwitchControl::SetValue(int32_t value) {
    if (value == mValue) return;
    mValue = value;
    Invalidate();
}

void SwitchControl::SetPressedFrames(bool hasPressedFrames) {
    mPressedFrames = hasPressedFrames;
    CountFrames();
}

// Shares its count with the mouse press, so the look stays pressed until both have let go. A
// surplus false is ignored, since the unsigned count would wrap around.
void SwitchControl::SetPressed(bool pressed) {
    if (pressed) {
        ++mPressedCount;
    } else if (mPressedCount > 0) {
        --mPressedCount;
    }
    Invalidate();
}

void SwitchControl::AttachToForm(Form* form) {
    TextPanelControl::AttachToForm(form);
    CountFrames();
}

// Forgets a press or hover in progress, so that the switch doesn't look held on its next form and
// a late release finds it unarmed.
void SwitchControl::DetachFromForm() {
    mFramesPerState = 1;
    mPressedCount = mHoverCount = 0;
    mArmed = false;
    TextPanelControl::DetachFromForm();
}

void SwitchControl::OnLookChanged() {
    TextPanelControl::OnLookChanged();
    CountFrames();
}

// The picture holds a block of normal frames, one a value, then the pressed and the hover block, then a disabled frame.
void SwitchControl::CountFrames() {
    const Picture* picture = mItem.GetPicture();
    const int32_t frames = picture ? static_cast<int32_t>(picture->frameCount) : 0;
    const int32_t blocks = 1 + mPressedFrames + mHoverFrames;
    // With 7 frames, both extra blocks and a disabled frame this gives (7 - 1) / 3 = 2. The
    // minimum of 1 keeps the upper bound of the clamp in GetFrame from falling below 0.
    mFramesPerState = frames > 1 ? std::max((frames - mDisabledFrame) / blocks, 1) : 1;
}

int32_t SwitchControl::GetFrame() const {
    const Picture* picture = mItem.GetPicture();
    const int32_t frames = picture ? static_cast<int32_t>(picture->frameCount) : 0;
    if (frames <= 1) return 0;
    if (!mEnabled && mDisabledFrame) return frames - 1;
    int32_t block = 0;
    if (mPressedCount > 0 && mPressedFrames) {
        block = 1;
    } else if (mHoverCount > 0 && mHoverFrames) {
        block = mPressedFrames ? 2 : 1;
    }
    // With 2 frames a state, value 1 in the hover block 2 gets frame 2 * 2 + 1 = 5. Value 4 is
    // clamped to 1 and can't reach into another block.
    return block * mFramesPerState + std::clamp(mValue, 0, mFramesPerState - 1);
}

void SwitchControl::Draw(Picture& picture) {
    const int32_t shift = mPressedCount > 0 ? kPressedTextShift : 0;
    // Changing all four margins moves the text box without resizing it. They belong to the item,
    // so they must be put back after drawing or the text would creep with each paint.
    const auto shiftText = [this](int32_t by) {
        mItem.marginLeft += by;
        mItem.marginTop += by;
        mItem.marginRight -= by;
        mItem.marginBottom -= by;
    };
    shiftText(shift);
    DrawItem(picture, GetFrame());
    shiftText(-shift);
}

// The record lives on the stack, so its address is good only during the call. A silent switch
// answers false, as if no listener had handled the event.
bool SwitchControl::Tell(int event, void* data) {
    if (mSilent) return false;
    SwitchEventData record = {{event, data}, mValue};
    return Notify(kChanged, &record);
}

bool SwitchControl::HandleEvent(int event, void* data) {
    const bool handled = Control::HandleEvent(event, data);
    switch (event) {
        case kFocusWithdrawn: Release(event, nullptr); return true;
        case kTimer:
            if (mMode == kRepeating && mArmed) {
                // Swallows the first mRepeatDelay ticks: with a delay of 1 the first tick only
                // counts down and the second one tells the listeners.
                if (mRepeatCountdown > 0) {
                    --mRepeatCountdown;
                } else {
                    Tell(event, data);
                }
            }
            return true;
        case kMouseEnter:
        case kMouseLeave:
            if (!mHoverFrames) return true;
            if (event == kMouseEnter) {
                ++mHoverCount;
            } else if (mHoverCount > 0) {
                --mHoverCount;
            }
            Invalidate();
            return true;
        case kMouseButton: break;
        default: return handled;
    }
    auto& button = *static_cast<MouseButtonEventData*>(data);
    // Changes a copy, so the sender's data stays a double click. As this precedes the mode check,
    // kEveryButtonEvent listeners get a press too.
    if (button.action == kDoubleClick && mDoubleClickAsPress) {
        MouseButtonEventData press = button;
        press.action = kPress;
        return HandleEvent(event, &press);
    }
    if (mMode == kEveryButtonEvent) {
        if (mSilent) return false;
        Tell(event, data);
        return true;
    }
    // The button isn't compared here: letting go of any mouse button ends the press.
    if (button.action == kRelease) return Release(event, data);
    if (button.action != kPress || button.button != kLeftButton) return false;
    return Press(event, data);
}

bool SwitchControl::Press(int event, void* data) {
    mArmed = true;
    const bool takesFocus = mPressedFrames || mMode == kOnPressAndRelease || mMode == kRepeating || mMode == kOnRelease;
    if (mMode == kRepeating) {
        mRepeatCountdown = mRepeatDelay;
        RemoveTimer(0);  // another button may hold the switch already
        AddTimer(0, static_cast<int32_t>(mRepeatPeriod));
    }
    // 0 becomes 1, anything else 0. With pressed frames, kOnRelease leaves the flip to Release,
    // while the modes that tell on both or repeat, and kWebLink, flip here and back there: 0, 1
    // while held, 0 again.
    if (mToggle && !(mPressedFrames && mMode == kOnRelease)) mValue = mValue == 0;
    if (takesFocus && !HasFocus()) {
        // Counted only when the focus is new, so a second press while held adds nothing that the
        // single Release couldn't take back.
        if (mPressedFrames) ++mPressedCount;
        SetFocus();
    }
    Invalidate();
    if (mMode != kOnRelease) Tell(event, data);
    if (takesFocus && !HasFocus() && OnPressWithoutFocus()) Release(event, data);
    return true;
}

bool SwitchControl::Release(int event, void* data) {
    if (!mArmed) return false;
    // Cleared before ReleaseFocus, so that a kFocusWithdrawn arriving during that call stops at
    // the check above.
    mArmed = false;
    ReleaseFocus();
    if (mPressedFrames) {
        if (mToggle && mMode != kOnPress) mValue = mValue == 0;
        if (mPressedCount > 0) --mPressedCount;
    }
    Invalidate();
    if (mMode == kRepeating) {
        RemoveTimer(0);
    } else if (mMode != kOnPress && data) {  // without data the window took the mouse away: no click
        const bool handled = Tell(event, data);
        if (mMode == kWebLink && !handled) OpenLink();
    }
    return true;
}

void SwitchControl::OpenLink() {
    AppModule* module = AppModule::GetMain();
    if (module && module->ShellOpen(mLink.c_str())) return;
    ShowMessageBox("Problems while starting the Internet browser!");
}

// Fields that are no longer used must still be read, or all that follows them would shift. When
// this fails, some members may already have changed.
bool SwitchControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    const uint32_t version = READ_VERSION(stream, 10, "Switch control");
    if (version < 5) return false;
    const auto skip = [&stream](int32_t words) {
        while (words-- > 0) stream.ReadUInt32();
    };
    const auto readFlag = [&stream, version] { return version <= 6 ? stream.ReadUInt32() != 0 : stream.ReadBool(); };
    if (version >= 9) mItem.ReadResource(stream);
    if (version == 5) skip(1);
    mValue = stream.ReadInt32();
    if (version <= 8) {
        const uint32_t picture = stream.ReadUInt32();
        SetBackgroundKind(DETAIL::PanelItem::kPicture);
        SetBackgroundPicture(picture);
    }
    if (version <= 6) skip(4);
    if (version == 7) {
        skip(3);
        stream.ReadUInt8();
    }
    mToggle = readFlag();
    mHoverFrames = readFlag();
    mPressedFrames = readFlag();
    mDisabledFrame = readFlag();
    if (version <= 7) readFlag();
    // Dropped in every version; WriteResource fills its place with true.
    readFlag();
    mMode = stream.ReadUInt32();
    mRepeatPeriod = stream.ReadUInt32();
    mRepeatDelay = stream.ReadUInt32();
    if (version >= 7) mDoubleClickAsPress = stream.ReadBool();
    if (version >= 10) mLink = ReadText(stream);
    return IsGood(stream);
}

bool SwitchControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    stream.WriteInt32(10);
    mItem.WriteResource(stream);
    stream.WriteInt32(mValue);
    for (bool flag : {mToggle, mHoverFrames, mPressedFrames, mDisabledFrame, true}) stream.WriteBool(flag);
    stream.WriteInt32(static_cast<int32_t>(mMode));
    stream.WriteInt32(static_cast<int32_t>(mRepeatPeriod));
    stream.WriteInt32(static_cast<int32_t>(mRepeatDelay));
    stream.WriteBool(mDoubleClickAsPress);
    WriteText(stream, mLink);
    return IsGood(stream);
}

}  // namespace ZA::PVX
