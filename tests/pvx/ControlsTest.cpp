/*
 * Drives switches, sliders, value fields and level meters with mouse, wheel, keys and ticks, and
 * checks their values and the notifications they send. The tests share the fixture's form: Add
 * puts a control on it, Open shows it, and then the input goes in. Notifications collect in heard,
 * where an onEvent callback can also look at their data. What is not taken stays in that list, so
 * a count after some step needs the earlier events out of the way.
 */
#include "pvx/controls/LevelMonitorControl.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "support/TestForms.h"
#include "uia/display/InputEvent.h"
#include "uia/display/VirtualKey.h"

using namespace ZA::PVX;

namespace {

using platform::kEscape, platform::kEnter, platform::kPageUp, platform::kEnd, platform::kUp;

using ControlsTest = FormsTest;

}  // namespace

TEST_F(ControlsTest, SwitchesTellInTheirMode) {
    // Mode and frames shape the report together: in the press-and-release mode a click tells 1 and
    // 1 without pressed frames, but 1 and 0 with them.
    const struct {
        uint32_t mode;
        bool pressedFrames;
        std::vector<int32_t> values;  // of the notifications during one click
    } cases[] = {
        {SwitchControl::kOnPress, false, {1}},
        {SwitchControl::kOnPressAndRelease, false, {1, 1}},
        {SwitchControl::kOnPressAndRelease, true, {1, 0}},
        {SwitchControl::kEveryButtonEvent, false, {0, 0}},
        {SwitchControl::kOnRelease, false, {1}},
        {SwitchControl::kOnRelease, true, {1}},
    };
    std::vector<int32_t> values;
    heard.onEvent = [&](int32_t event, void* data) {
        if (event == kChanged) values.push_back(static_cast<SwitchEventData*>(data)->value);
    };
    Open();
    for (const auto& c : cases) {
        auto& button = Add<SwitchControl>(1, {0, 0, 50, 20});
        button.SetDoubleClickAsPress(true);
        button.SetMode(c.mode);
        button.SetPressedFrames(c.pressedFrames);
        Click({10, 10});
        EXPECT_EQ(std::exchange(values, {}), c.values) << c.mode << c.pressedFrames;
        form.DeleteControl(1);
    }
}

TEST_F(ControlsTest, HeldSwitchesRepeat) {
    Add<SwitchControl>(1, {0, 0, 50, 20}).SetMode(SwitchControl::kRepeating);
    Open();
    Press({10, 10});
    EXPECT_EQ(heard.Take().size(), 1u);
    Tick(4);
    EXPECT_EQ(heard.Take().size(), 3u);  // the first firing is left out
    Release({200, 150});
    Tick(4);
    EXPECT_TRUE(heard.Take().empty());
}

TEST_F(ControlsTest, AButtonThatLosesTheMouseIsNotClicked) {
    Add<SwitchControl>(1, {0, 0, 50, 20}).SetMode(SwitchControl::kWebLink);
    Open();
    Press({10, 10});
    heard.Take();
    // The mouse is lost between press and release, so the press alone must neither tell anything
    // more nor open the link.
    Do([](auto& display) { display.LeaveProgram(); });
    EXPECT_TRUE(heard.Take().empty());
    EXPECT_TRUE(program->display.opened.empty());
}

TEST_F(ControlsTest, SlidersDragTurnAndStep) {
    auto& slider = Add<SelectorControl>(1, {0, 0, 101, 20});
    slider.SetVertical(false);
    slider.SetSteps(100);
    slider.SetKeyStepping(true);
    Open();
    Click({20, 10});  // a drag may follow at once
    // A drag counts from where it was pressed: 70 - 20 = 50 pixels on a slider 101 wide make 0.5,
    // and 180 pixels stop at the maximum of 1.
    Press({20, 10});
    Move({70, 10});
    EXPECT_FLOAT_EQ(slider.GetValue(), 0.5f);
    Move({200, 10});
    EXPECT_FLOAT_EQ(slider.GetValue(), 1);
    Release({200, 10});
    heard.Take();
    Turn({50, 10}, -2);
    EXPECT_FLOAT_EQ(slider.GetValue(), 0.8f);
    EXPECT_EQ(heard.Take().size(), 1u);
    Key(kPageUp);
    EXPECT_FLOAT_EQ(slider.GetValue(), 0.9f);
    Key(kEnd);
    EXPECT_FLOAT_EQ(slider.GetValue(), 0);
    // The range is now 2 wide, so 5 pixels of about 100 add 0.1 to 0.5. The double click then goes
    // to 0, which is no longer the minimum.
    slider.SetMinimum(-1);
    slider.SetValue(0.5f);
    Click({50, 10});
    Press({50, 10});
    Move({55, 10});
    Release({55, 10});
    EXPECT_FLOAT_EQ(slider.GetValue(), 0.6f) << "a tap and a little turn are no double click";
    DoubleClick({50, 10});
    EXPECT_FLOAT_EQ(slider.GetValue(), 0);
}

TEST_F(ControlsTest, ValuesAreDraggedWithShiftForFine) {
    auto& field = Add<ValueEditControl>(1, {0, 0, 60, 20});
    field.SetMaximum(ControlValue::FromFloat(100));
    std::vector<bool> final;
    heard.onEvent = [&](int32_t event, void* data) {
        if (event == kChanged) final.push_back(static_cast<ValueEventData*>(data)->final);
    };
    Open();
    Click({10, 10});  // a drag may follow at once
    final.clear();
    Press({10, 10});
    // Dragging up raises the value. From 10 the first 8 pixels, up to 2, are slack, then a pixel
    // is worth 0.2: at -5 that is 7 x 0.2 = 1.4, and back at 0 it is 0.4.
    const std::pair<int32_t, float> steps[] = {{2, 0}, {1, 0.2f}, {-5, 1.4f}, {0, 0.4f}};  // a hand slips by 8 pixels
    for (const auto& [y, value] : steps) {
        Move({10, y});
        EXPECT_FLOAT_EQ(field.GetValue().AsFloat(), value);
    }
    Do([](auto& display) { display.KeyDown(platform::kShiftKey); });
    // With shift a pixel is worth 0.04. The first move changes nothing and sets a new start at 4,
    // so going to 0 adds 4 x 0.04 = 0.16.
    for (const auto& [y, value] : {std::pair{4, 0.4f}, {0, 0.56f}}) {
        Move({10, y});
        EXPECT_FLOAT_EQ(field.GetValue().AsFloat(), value) << "fine";
    }
    Do([](auto& display) { display.KeyUp(platform::kShiftKey); });
    Release({10, 0});
    EXPECT_EQ(heard.events[1], kEditStarted);  // behind the keyboard focus
    EXPECT_EQ(heard.events.back(), kEditEnded);
    EXPECT_FALSE(final.front());
    EXPECT_EQ(std::count(final.begin(), final.end(), true), 1);
}

TEST_F(ControlsTest, ValuesAreTyped) {
    // Text that is no number of the field's type leaves the 1, as does a number too large for an
    // integer; one that can be read but exceeds the maximum becomes 100. A comma may stand for the
    // decimal point, but not beside a point.
    const struct {
        int32_t type;
        const char* typed;
        double value;  // it was 1
        const char* shown;
    } cases[] = {
        {ValueEditControl::kFloat, "12 ", 12, "12"},     {ValueEditControl::kFloat, "12x", 1, "1"},
        {ValueEditControl::kFloat, "", 1, "1"},          {ValueEditControl::kFloat, "1e300", 100, "100"},
        {ValueEditControl::kInteger, "500", 100, "100"}, {ValueEditControl::kInteger, "99999999999", 1, "1"},
        {ValueEditControl::kInteger, "2.5", 1, "1"},     {ValueEditControl::kMidiNote, "c3", 60, "C3"},
        {ValueEditControl::kMidiNote, "61", 61, "C#3"},  {ValueEditControl::kMidiChannel, "OMNI", 0, "omni"},
        {ValueEditControl::kDouble, "2.5", 2.5, "2.5"},  {ValueEditControl::kDouble, " 2,5", 2.5, "2.5"},
        {ValueEditControl::kDouble, "1,000.5", 1, "1"},
    };
    Open();
    for (const auto& c : cases) {
        auto& field = Add<ValueEditControl>(1, {0, 0, 60, 20});
        field.textEditable = true;
        field.SetMaximum(ControlValue::FromFloat(100));
        field.SetValueType(c.type);
        if (c.type == ValueEditControl::kDouble) field.SetMaximum(ControlValue::FromDouble(100));
        field.SetValue(ControlValue::FromInt(1));
        DoubleClick({10, 10});
        EXPECT_TRUE(field.IsEditing());
        // An empty string types nothing; without this key the case would only confirm the text
        // already there, which gives 1 as well.
        if (!*c.typed) Key(0x08);
        Type(c.typed);
        Key(kEnter);
        EXPECT_FALSE(field.IsEditing());
        EXPECT_EQ(field.GetValue().AsDouble(), c.value) << c.typed;
        EXPECT_EQ(field.GetText(), c.shown) << c.typed;
        form.DeleteControl(1);
    }
}

TEST_F(ControlsTest, ValuesThatAreTouchedOrDraggedKeepAllTheirDigits) {
    constexpr double kValue = 0.12345678901234;
    auto& field = Add<ValueEditControl>(1, {0, 0, 60, 20});
    field.textEditable = true;
    field.SetValueType(ValueEditControl::kDouble);
    field.SetValue(ControlValue::FromDouble(kValue));
    Open();
    Press({10, 10});
    // One pixel is within the slack, so this press is no drag and must not write back a rounded
    // value.
    Move({11, 10});
    Release({11, 10});
    EXPECT_EQ(field.GetValue().AsDouble(), kValue);
    DoubleClick({10, 10});
    Key(kEnter);
    EXPECT_EQ(field.GetValue().AsDouble(), kValue);
    field.keyStepping = true;
    field.SetMaximum(ControlValue::FromDouble(10));
    Press({40, 10});
    // Of these 10 pixels 8 are slack, and the other 2 add 1 each; the up key adds another 1.
    Move({40, 0});
    Release({40, 0});
    EXPECT_DOUBLE_EQ(field.GetValue().AsDouble(), kValue + 2);
    Key(kUp);
    EXPECT_DOUBLE_EQ(field.GetValue().AsDouble(), kValue + 3);
}

TEST_F(ControlsTest, EscapeBringsTheOldValueBack) {
    auto& field = Add<ValueEditControl>(1, {0, 0, 60, 20});
    field.textEditable = true;
    field.keyStepping = true;
    field.SetValue(ControlValue::FromFloat(0.25f));
    Open();
    DoubleClick({10, 10});
    Type("7");
    Key(kEscape);
    EXPECT_EQ(field.GetText(), "0.25");
    DoubleClick({10, 10});
    Type("0.5");
    // This takes over the typed 0.5, so the escape further down goes back to 0.5 and not to 0.25.
    field.HandleEvent(ZA::UIA::kTextWanted, nullptr);  // as saving does
    Type("7");
    Key(kEscape);
    EXPECT_EQ(field.GetText(), "0.5");
    Key(kUp);
    EXPECT_EQ(field.GetText(), "1");
}

TEST_F(ControlsTest, MetersShowTheLevelAsAFrame) {
    auto& meter = Add<LevelMonitorControl>(1, {0, 0, 10, 10});
    meter.SetRange(26);
    // The first meter is only looked up by id. The levels go to the meter that form 1 brings
    // along, whose range comes from its resource and has to be 26 as well.
    uint32_t id = 0;
    for (const Control* control : form.GetControls()) id = control->GetId();
    EXPECT_EQ(id, 1u);
    Form toolbar;
    toolbar.SetResourceManager(&resources);
    ASSERT_TRUE(toolbar.Load(1));
    auto* own = toolbar.GetControlAs<LevelMonitorControl>(1);
    ASSERT_TRUE(own);
    for (uint32_t level : {0u, 13u, 26u, 1000u}) {
        own->SetLevel(level);
        EXPECT_EQ(own->GetFrame(), std::min(level, 26u)) << level;
    }
}
