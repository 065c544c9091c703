#pragma once

#include <utility>
#include <vector>

#include "views/indicators/IndicatorView.h"

// A row or a column of lamps that are lit up to the value. A picture of two frames stands for each lamp, one of more
// frames for the whole meter.
class MeterView : public IndicatorView {
public:
    explicit MeterView(MeterViewData& record) : IndicatorView(record), mMeter(record) {}

    void Layout() override;
    void Draw(ViewPainter& painter, const TRect& dirty) override;

protected:
    void LayoutControlArea() override;
    void OnTick() override { PollValue(); }

private:
    struct Shades {
        uint32_t fill, edge;
    };
    struct Lamp {
        float threshold;  // lit above
        Shades unlit, lit;
    };

    bool IsOneFrame() const { return mSkin && GetFrameCount() > 2; }
    void MakeLamps();
    void PollValue();
    TRect GetLampRect(int32_t first, int32_t end) const;  // of several
    void DrawLamps(ViewPainter& painter, const TRect& dirty);

    MeterViewData& mMeter;
    std::vector<Lamp> mLamps;
    std::pair<float, float> mRange;  // that they were made for
    int32_t mLampCount = 1;
    int32_t mAlong = 1, mAcross = 1;  // size of a lamp
    int32_t mLitCount = 0;
};
