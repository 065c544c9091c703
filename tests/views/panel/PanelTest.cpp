#include "model/records/ListCtrlData.h"
#include "support/TestPanel.h"

// An instrument with one control of a type.
static TSModul* AddControl(TestDocument& doc, int32_t type) {
    TSModul* control = doc.Add(type, doc.Add("Instrument"));
    control->mName = "Cutoff";
    doc.ensemble.UpdateModulesFull();
    return control;
}

TEST_F(PanelTest, AKnobTurnsWithTheMouse) {
    constexpr int32_t kKnob = 21;
    TSModul* knob = AddControl(*doc, kKnob);
    Open();
    const TPoint middle = Find(knob);
    const auto look = [&] {
        std::vector<uint32_t> pixels;
        for (int32_t y = -12; y < 12; ++y) pixels.push_back(GetPixel(middle + TPoint{y, -8}));
        return pixels;
    };
    const std::vector<uint32_t> atRest = look();
    Drag(middle, middle - TPoint{0, 60});    // one pixel is one position
    EXPECT_EQ(knob->GetValuePosition(), 60);
    EXPECT_NE(look(), atRest);
    Drag(middle, middle + TPoint{0, 500});
    EXPECT_EQ(knob->GetValuePosition(), 0);
    EXPECT_EQ(look(), atRest);
}
