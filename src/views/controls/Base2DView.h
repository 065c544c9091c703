#pragma once

#include "views/controls/SkinableCtrlView.h"

// A control that is mostly a field: a table, an XY, a picture or a display. A new value repaints only the value, a new
// picture only the field.
class Base2DView : public SkinableCtrlView {
public:
    explicit Base2DView(CtrlViewData& record);

    CtrlViewData* GetViewData() const override { return &mViewData; }
    bool IsTransparent() const override { return true; }
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    bool HitTest(int32_t part, TPoint point, bool isLocal) const override;

protected:
    enum FrameStyle : int32_t { kBlackFrame = 1, kBevelFrame = 2 };  // bits

    virtual bool IsFieldOpaque() const { return true; }
    virtual int32_t GetFrameMargin() const { return mViewData.GetFrameShown() ? kSunkenFrame : 0; }
    void LayoutControlArea() override;
    void LayoutUnionArea() override;
    bool GetUpdateRegion(ZA::GP::Region& region, uint32_t flags) override;

    void PlaceValueRowAbove();  // for views that have one
    void DrawStyledFrame(ViewPainter& painter, const TRect& rect, int32_t style);

private:
    CtrlViewData& mViewData;
};
