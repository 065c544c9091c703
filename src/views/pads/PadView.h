#pragma once

#include "views/controls/Base2DView.h"

// A field in which the mouse sets the module's two values, X to the right and Y upwards, while an output tells that a
// button is held.
class PadView : public Base2DView {
public:
    using Base2DView::Base2DView;

    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftUp(MouseButtonEventData& mouse) override;
    bool OnMouseMove(MouseEventData& mouse) override;
    bool OnCaptureLost() override;
    bool OnKeyDown(const ZA::UIA::KeyEventData& key) override;

protected:
    virtual bool IsPlayed() const { return IsProtected(); }
    virtual bool IsIncremental() const = 0;  // drags move on from the present values
    virtual void SendPoint(TPoint /*point*/) {}
    virtual void SendButton(int32_t button, bool isHeld);

    // Points are the view's. False: not meant for the field.
    bool Press(TPoint point, int32_t button, bool moves = true);
    bool Release(TPoint point, int32_t button);
    bool IsHeld(int32_t button) const { return mHeldButtons & button; }
    void SendOutput(int32_t output, float value);
    void SendGate(int32_t output, bool isOpen);

    bool mTurnsAtEnds = false;  // a drag beyond an end comes back at once
    bool mResendsX = false;     // also when its position is the same

private:
    struct Axis {
        int32_t last = 0, start = 0;  // pixels
        float startValue = 0;
    };

    void Follow(TPoint point, bool isPress);
    int32_t ToPosition(Axis& axis, int32_t pixel, int32_t length, const TSrcVar& parameter) const;

    Axis mX, mY;
    int32_t mHeldButtons = 0;
    bool mMoves = true;  // the values follow the mouse until it comes up
};
