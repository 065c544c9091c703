#pragma once

#include "model/records/LampViewData.h"
#include "views/controls/SkinableCtrlView.h"

// What lamps and meters share. They read their module's input on every tick, and repaint what has changed.
class IndicatorView : public SkinableCtrlView {
public:
    explicit IndicatorView(LampViewBaseData& record);

    CtrlViewData* GetViewData() const override { return &mRecord; }
    bool IsTransparent() const override { return true; }
    bool GetOpaqueRegion(ZA::GP::Region& region) override;

protected:
    void LayoutUnionArea() override;

    // The input; of a module that measures a level, the highest power since the last call.
    float TakeReading();
    float ToReading(float limit) const;  // limits of levels are decibels
    void ShowValue(float value);
    void DrawBevel(ViewPainter& painter);  // its light side lies outside the control area

    LampViewBaseData& mRecord;
    float mShownValue = 0;

private:
    bool IsLevel() const;
};
