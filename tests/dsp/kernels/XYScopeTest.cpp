/*
 * Feeds three constant signals into an XY module and counts the points it draws into a recording
 * plot. For each object type it updates the ensemble, plays once without a plot and once with one,
 * and then compares number, last position and colour of the points.
 */
#include <gtest/gtest.h>

#include "model/records/ICtrlData.h"
#include "model/records/ViewParams.h"
#include "support/sound/TestDocument.h"

struct Points : XYPlot {
    void DrawPoint(float x, float y, uint32_t colour) override {
        ++count;
        last = {x, y};
        lastColour = colour;
    }
    int count = 0;
    std::pair<float, float> last;
    uint32_t lastColour = 0;
};

TEST(XYScope, DrawsAPointForEverySample) {
    TestDocument doc;
    TSModul* xy = doc.Add(ModuleType::kXY);
    xy->mAlwaysActive = true;  // also without a view
    auto& view = *static_cast<XYViewData*>(xy->mpCtrlData->GetViewData(1));
    // The signals are 0.25, 0.5 and 255: the first two become x and y, and type 9 shows the third
    // in the low byte of its colour.
    for (int32_t i = 0; i < 3; ++i) {
        TSModul* signal = doc.Add(ModuleType::kConstant);
        signal->SetRangeMin(i == 2 ? 255 : 0.25f * static_cast<float>(i + 1));
        TSModul* audio = doc.Add("T");
        doc.Wire(signal, 0, audio, 0);
        doc.Wire(audio, 0, xy, i);
    }
    const struct {
        int32_t type, count;
        uint32_t colour;
    } cases[] = {{TXYViewParams::kBar, 0, 0}, {TXYViewParams::kScope, 64, 0xFF123456}, {9, 64, 0xFF0000FF}, {10, 0, 0}};
    view.mpParams->mObjectColour = 0xFF123456;
    for (const auto& c : cases) {
        Points points;
        view.mpParams->mObjectType = c.type;
        doc.ensemble.UpdateModulesFull();
        doc.Play(64);
        EXPECT_EQ(points.count, 0);  // no view is shown
        view.mpPlot = &points;
        doc.Play(64);
        // The plot lives for one pass of the loop, so the view must let go of it before it is
        // destroyed; the next pass also counts on starting without one.
        view.mpPlot = nullptr;
        EXPECT_EQ(points.count, c.count) << "type " << c.type;
        EXPECT_EQ(points.last, c.count ? std::make_pair(0.25f, 0.5f) : std::make_pair(0.0f, 0.0f));
        EXPECT_EQ(points.lastColour, c.colour);
    }
}
