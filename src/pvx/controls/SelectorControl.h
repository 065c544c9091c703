/*
 * Declares a control that lets the user pick a number by mouse, wheel or keys, shown by a handle
 * that slides or by the frames of a picture. The position is the state that input changes; value
 * and step are computed from it together with the limits and the number of steps. Changing the
 * limits therefore changes the value but leaves the position alone.
 */
#pragma once
#include "pvx/controls/Control.h"
#include "pvx/items/PanelItem.h"

namespace ZA::PVX {

// A slider or knob. Its position runs from 0 to 1; its value is the nearest step between minimum and maximum.
class SelectorControl : public Control {
public:
    // The numbers of both enums are stored in resources, so existing entries must keep their
    // order.
    enum MouseMode : uint32_t { kDrag, kJump, kRotary };
    enum DoubleClickMode : uint32_t { kToZero, kNothing, kToDefault, kCtrlToDefault, kRightToDefault };

    static const char* GetKindName() { return "Selector"; }

    SelectorControl() { mFocusable = true; }

    float GetValue() const;
    void SetValue(float value);  // listeners aren't told
    float GetPosition() const { return mPosition; }
    void SetMinimum(float minimum);
    void SetMaximum(float maximum);
    float GetMinimum() const { return mMinimum; }
    float GetMaximum() const { return mMaximum; }
    // GetValue divides by the number of steps, so 0 becomes 1.
    void SetSteps(uint32_t steps) { mSteps = steps > 0 ? steps : 1; }
    void SetDefault(float value);
    bool SetHandlePictureId(uint32_t id);
    void SetVertical(bool vertical) { mVertical = vertical; }
    void SetMouseMode(uint32_t mode) { mMouseMode = mode; }
    void SetDoubleClickMode(uint32_t mode) { mDoubleClickMode = mode; }
    void SetKeyStepping(bool on) { mKeyStepping = on; }
    DETAIL::PanelItem& GetBackground() { return mBackground; }

    bool HandleEvent(int event, void* data) override;
    bool IsTransparent() const override;
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

private:
    uint32_t GetStep() const;
    bool HasZeroInside() const { return mMinimum < 0 && mMaximum > 0; }
    TPoint GetHandleOrigin(float position) const;
    TRect GetHandleRect() const;
    void FitToHandle();
    void UpdateHandle();
    void DrawHandle(ZA::UIA::Picture& picture);
    void Tell(int event, void* data);

    bool OnButton(void* data);
    bool OnMove(void* data);
    bool OnWheel(void* data);
    bool OnKey(void* data);
    void ResetByClick(const void* data);
    float GetPressPosition(int32_t x, int32_t y);
    float GetDragPosition(int32_t x, int32_t y, bool fine);
    float GetJumpPosition(int32_t x, int32_t y) const;
    float GetRotaryPosition(int32_t x, int32_t y) const;
    bool ReadOldRecord(ZA::GP::BinaryStream& stream, uint32_t version);

    DETAIL::PanelItem mBackground;
    PictureRef mHandle;
    // Input keeps it within 0 to 1, but SetValue may leave it outside.
    float mPosition = 0;
    float mMinimum = 0;
    float mMaximum = 1;
    // Counts intervals, not values: 10 steps allow 11 values.
    uint32_t mSteps = 1;
    bool mFrameMode = false;  // the picture has one frame a position instead of a handle that moves
    bool mVertical = true;
    bool mKeyStepping = false;
    bool mDisabledFrame = false;
    // The origin at which the handle was last placed, so that UpdateHandle can repaint the spot it
    // leaves.
    TPoint mLastHandle;
    uint32_t mMouseMode = kDrag;
    float mDragScale = 1;
    // Pixels at both ends of the track that already count as the end position in jump mode.
    uint32_t mEndMargin = 8;
    TPoint mRotaryOffset = {2, 2};
    bool mEndless = false;
    // Multiplies drag movement while Shift is held.
    float mFineFactor = 0.2f;
    uint32_t mDoubleClickMode = kToZero;
    float mDefault = 0;
    // The pointer coordinate that belongs to mAnchorPosition; GetDragPosition moves the two
    // together.
    int32_t mAnchorCoordinate = 0;
    float mAnchorPosition = 0;
};

}  // namespace ZA::PVX
