#pragma once

#include "model/records/ControlViewData.h"
#include "views/controls/SkinableCtrlView.h"

// A button. What a press and its release do to the value is the module's affair.
class ButtonView : public SkinableCtrlView {
public:
    explicit ButtonView(ButtonViewData& record);

    bool IsTransparent() const override { return true; }
    bool GetOpaqueRegion(ZA::GP::Region& /*region*/) override { return false; }
    CtrlViewData* GetViewData() const override { return &mRecord; }
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftUp(MouseButtonEventData& mouse) override;
    bool OnCaptureLost() override;

protected:
    void LayoutControlArea() override;

private:
    void SetPressed(bool pressed);

    ButtonViewData& mRecord;
    bool mPressed = false;
};
