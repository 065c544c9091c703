#pragma once

#include "views/indicators/IndicatorView.h"

// A square of light, or the two frames of a picture.
class LampView : public IndicatorView {
public:
    explicit LampView(LampViewBaseData& record);
    void Draw(ViewPainter& painter, const TRect& dirty) override;

protected:
    void LayoutControlArea() override;
    void OnValueChanged() override { PollValue(); }
    void OnTick() override { PollValue(); }

    virtual void PollValue() = 0;
    void ShowLight(uint32_t colour, bool isLit);

private:
    void DrawRim(ViewPainter& painter);

    uint32_t mColour = 0xFF000000;
    bool mIsLit = false;
};

// Lit while the input lies in the module's range, or the brighter the higher in it.
class LampBiView : public LampView {
public:
    explicit LampBiView(LampBiViewData& record) : LampView(record), mColours(record) {}
    void Layout() override;

protected:
    void PollValue() override;

private:
    LampBiViewData& mColours;
};

// Mixes its colour from three inputs.
class LampRGBView : public LampView {
public:
    explicit LampRGBView(LampRGBViewData& record) : LampView(record) {}

protected:
    void PollValue() override;
};
