#pragma once

#include "model/records/MultiDisplayData.h"
#include "pvx/controls/Control.h"

// Draws the objects of a Multi Display or Poly Display over whatever lies behind it, the first one on top.
class MultidisplayControl : public ZA::PVX::Control {
public:
    explicit MultidisplayControl(MultiDisplayData& display) : mDisplay(display) {}
    void Draw(ZA::UIA::Picture& picture) override;

private:
    enum Kind : int32_t { kCross = -4, kPolyline, kLine, kBar, kRectangle };  // above: frames of the picture

    void DrawShape(ZA::UIA::Picture& picture, const MultiDisplayData::Object& object, TPoint from, TPoint to) const;

    MultiDisplayData& mDisplay;
};
