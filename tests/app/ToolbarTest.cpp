/*
 * Checks the toolbar base class and the hints of controls on test forms. Whole groups give way
 * when a bar gets narrow, a level is turned into a meter segment, and a hint appears once the
 * pointer has rested and goes when it moves away or a button is pressed.
 */
#include "app/KalvoroHintFormManager.h"
#include "app/toolbars/ToolbarPanelForm.h"
#include "resources/FormIds.h"
#include "support/TestForms.h"

using namespace ZA::PVX;

namespace {

using ToolbarTest = FormsTest;

struct Bar : ToolbarFormBase {
    Bar() : ToolbarFormBase(nullptr) {}
    void BuildGroups() override {
        using enum ToolbarPanelForm::ControlId;
        AddGroup({{kPanelsets}});
        AddGroup({{kSnapshots}, {kBrowser}, {kProperties}});
        AddGroup({{kStructure}});
        AddGroup({{kClockSeam},
                  {kClockStop},
                  {kClockStart},
                  {kTempoLabel},
                  {kTempo},
                  {kTempoDown},
                  {kTempoUp},
                  {kTempoSpace}});
        AddGroup({{kLearnSeam}, {kMidiLearn}, {kHints}});
    }
    bool Shows(int32_t id) const { return GetControl(id)->IsVisible(); }
};

}  // namespace

TEST_F(ToolbarTest, GroupsDisappearAsAWhole) {
    using enum ToolbarPanelForm::ControlId;
    Bar bar;
    bar.SetResourceManager(&resources);
    ASSERT_TRUE(bar.Load(FormId::kPanelTools));
    // Kept to see that the last group moves left into the freed room and returns to this exact
    // place.
    const int32_t left = bar.GetControl(kMidiLearn)->GetRect().left;
    EXPECT_TRUE(bar.Shows(kTempoUp) && bar.Shows(kHints));
    bar.SetSize({250, 24});  // the clock no longer fits, the last group does
    EXPECT_FALSE(bar.Shows(kClockStop) || bar.Shows(kTempoUp));
    EXPECT_TRUE(bar.Shows(kStructure) && bar.Shows(kMidiLearn));
    EXPECT_LT(bar.GetControl(kMidiLearn)->GetRect().left, left);
    bar.SetSize({500, 24});
    EXPECT_TRUE(bar.Shows(kClockStop));
    EXPECT_EQ(bar.GetControl(kMidiLearn)->GetRect().left, left);
}

TEST(LevelMeter, HasStepsOfTwoDecibels) {
    // Halving a level takes off about 6 decibels, three steps: 1 gives 26 and 0.5 gives 23. A
    // level just above 1 already reaches 27.
    const std::pair<float, uint32_t> levels[] = {{0, 0}, {0.0025f, 0}, {0.01f, 7}, {0.5f, 23}, {1, 26}, {1.001f, 27}};
    for (const auto& [level, segment] : levels) EXPECT_EQ(ToolbarFormBase::GetMeterSegment(level), segment) << level;
}

TEST_F(ToolbarTest, HintsShowWhenThePointerRests) {
    struct Hinting : Control {
        bool HandleEvent(int event, void* data) override {
            if (event != kHintQuery) return Control::HandleEvent(event, data);
            static_cast<HintQueryData*>(data)->text = text;
            return true;
        }
        std::string text = "A hint that tells a little more than fits into a single line of such a small window";
    };
    auto* manager = new KalvoroHintFormManager;
    window->GetFormManager()->RemoveForm(&form);
    window->SetFormManager(manager, true);
    manager->AddForm(&form, {0, 0, 300, 200}, true);
    manager->SetHintsEnabled(true);
    Add<Hinting>(1, {0, 0, 300, 100});
    Open();
    Move({280, 50});
    // Ticks add up while the pointer rests: 5 are too few, 15 are enough, and after 35 the hint
    // still stands.
    Tick(5);
    EXPECT_FALSE(manager->IsHintShown());
    Tick(10);
    EXPECT_TRUE(manager->IsHintShown());
    Tick(20);
    EXPECT_TRUE(manager->IsHintShown());
    Move({280, 150});
    EXPECT_FALSE(manager->IsHintShown());
    Move({100, 50});
    // As many ticks as were enough above, so the press has a hint to take away.
    Tick(15);
    Press({100, 50});
    EXPECT_FALSE(manager->IsHintShown());
}
