// What the appearance pages share: which parts of a control are shown, its size, shape and colour.

#include "model/instruments/CommandManager.h"
#include "model/records/DisplayViewData.h"
#include "model/records/LampViewData.h"
#include "model/records/PanelStyles.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/subpages/SharedSettings.h"

namespace VisibilityPages {
// One set of ids for three forms: the three sizes belong to the meter form, and kSmallLabelTick to
// the label form.
enum ControlId : int32_t {
    kLabel = 1,
    kPicture = 3,
    kValue = 4,
    kVisible = 5,
    kSmallLabelTick = 6,
    kValueCaption = 10,
    kSmall = 16,
    kMedium = 17,
    kBig = 23,
};

// A tape deck shows its sound on both panels or on neither.
Setting PictureSetting() {
    Setting setting = PictureShownSetting();
    // The lambda takes a copy of the old make before it is overwritten, so the setting wraps
    // itself and only the choice of panels changes.
    setting.make = [make = setting.make](TSModul& module, int32_t panels, double on) {
        const bool isTape = module.mType == ModuleType::kMonoTape || module.mType == ModuleType::kStereoTape;
        return make(module, isTape ? kBothPanels : panels, on);
    };
    return setting;
}

// Decides whether the value switch and its caption are shown; for these two kinds of module both
// are hidden.
bool HasValue(TSModul& module) {
    return module.mType != ModuleType::kICSend && module.mType != ModuleType::kCloudDelay;
}

// Adds the switches that the first two pages share to a page's own bindings, so a form used with
// it needs all of these controls.
Bindings WithParts(Bindings more = {}) {
    more.insert(more.end(), {BindSwitch(kLabel, LabelShownSetting()), BindSwitch(kPicture, PictureSetting()),
                             BindSwitch(kValue, ValueShownSetting()), BindSwitch(kVisible, VisibleSetting()),
                             ShowIf({kValue, kValueCaption}, HasValue)});
    return more;
}

// The label page lists its bindings itself, as it has neither picture nor value. Its one tick
// chooses between the small and the big label and offers no medium.
const PageTable kPages{
    {"SubVisibility", FormId::kVisibility, WithParts()},
    {"SubVisibilityMtr", FormId::kVisibilityMeter,
     WithParts({BindRadios({{kSmall, kSmallLabel}, {kMedium, kMediumLabel}, {kBig, kBigLabel}}, LabelSizeSetting())})},
    {"SubVisibilityLabel",
     FormId::kVisibilityLabel,
     {BindSwitch(kLabel, LabelShownSetting()), BindSwitch(kVisible, VisibleSetting()),
      BindSwitch(kSmallLabelTick, LabelSizeSetting(), kSmallLabel, kBigLabel)}},
};
}  // namespace VisibilityPages

namespace SizePages {
// The two lists overlap: 1 is kSmall in one and kWidth in the other. They belong to different
// forms and mustn't be mixed on one page.
enum ControlId : int32_t { kSmall = 1, kMedium = 4, kBig = 5 };
enum FieldId : int32_t { kWidth = 1, kHeightUnit = 4, kHeight = 5, kHeightCaption = 6 };

// The same three buttons serve two settings, the label size for knobs and the size style for the
// default page, so both use the label size values.
ControlEventHandler BindSizes(Setting setting) {
    return BindRadios({{kSmall, kSmallLabel}, {kMedium, kMediumLabel}, {kBig, kBigLabel}}, std::move(setting));
}

// Matches the form of maker that PanelCommandSetting takes: it returns a new command and runs
// nothing itself.
BaseCommand* MakeDefaultSize(TSModul* module, int32_t panels, int32_t style) {
    return new CtrlViewDataDefaultSizeCmd(module, panels, style);
}

// For a kICSend module the XY page keeps the width alone; the height goes together with its
// caption and unit.
const PageTable kPages{
    {"SubSizeFader", FormId::kSizeFader, {BindField(kWidth, WidthSetting())}},
    {"SubSizeKnob", FormId::kSizeKnob, {BindSizes(LabelSizeSetting("Set Size"))}},
    {"SubSizeDefault",
     FormId::kSizeDefault,
     {BindSizes(PanelCommandSetting(&CtrlViewData::GetSizeStyle, MakeDefaultSize))}},
    {"SubSizeXY",
     FormId::kSize,
     {BindField(kWidth, WidthSetting()), BindField(kHeight, HeightSetting()),
      ShowIf({kHeight, kHeightCaption, kHeightUnit},
             [](TSModul& module) { return module.mType != ModuleType::kICSend; })}},
};
}  // namespace SizePages

namespace ControlTypePage {
enum ControlId : int32_t { kKnob = 1, kAcross = 4, kUpright = 5 };  // they serve as the setting's values too

// The style is asked first, so the horizontal bit has no say in a knob. A style other than kFader
// counts as a knob.
int32_t GetType(CtrlViewData& record) {
    return record.GetStyle() != FaderStyle::kFader ? kKnob : record.GetHorizontal() ? kAcross : kUpright;
}

// One choice sets two properties of the record, so both commands run in one group under the name
// of the choice.
BaseCommand* SetType(TSModul* module, int32_t panels, int32_t type) {
    CommandManager& history = HistoryOf(*module);
    const bool isKnob = type == kKnob, isAcross = type == kAcross;
    RunGroup(history,
             isKnob     ? "Knob"
             : isAcross ? "Fader X"
                        : "Fader Y",
             [&] {
                 // The knob clears the horizontal bit too, because isAcross is false for it. A
                 // fader that lay across and became a knob is therefore upright if only its style
                 // is changed back.
                 history.Execute(CtrlViewDataCmd::Make(isAcross ? "Set Horz" : "Set Vert", module, panels,
                                                       &CtrlViewData::GetHorizontal, &CtrlViewData::SetHorizontal,
                                                       isAcross ? CtrlViewData::kHorizontal : 0));
                 history.Execute(CtrlViewDataCmd::Make(isKnob ? "Set Knob" : "Set Fader", module, panels,
                                                       &CtrlViewData::GetStyle, &CtrlViewData::SetStyle,
                                                       isKnob ? FaderStyle::kKnob : FaderStyle::kFader));
             });
    // The group has already run both commands, so there is none left to hand over.
    return nullptr;
}

const PageTable kPage{
    {"SubType",
     FormId::kControlType,
     {BindRadios({{kKnob, kKnob}, {kAcross, kAcross}, {kUpright, kUpright}}, PanelCommandSetting(GetType, SetType))}}};
}  // namespace ControlTypePage

namespace SwitchOptionsPage {
// Through Inverted, kPortLabels is on while the frame bit is 0, and switching it on clears that
// bit.
enum ControlId : int32_t { kPortLabels = 2, kOneToggle = 4 };
const PageTable kPage{// a switch has no frame: that bit hides its labels
                      {"SubSwitch",
                       FormId::kSwitchLook,
                       {BindSwitch(kPortLabels, Inverted(PanelSetting("Set Port Labels", &CtrlViewData::GetFrameShown,
                                                                      &CtrlViewData::SetFrameShown))),
                        BindSwitch(kOneToggle, OneToggleSetting())}}};
}  // namespace SwitchOptionsPage

namespace MouseAreaSubPages {
// These are the ids of the buttons, not the stored values. The table below pairs them, so
// kCentreButton has id 13 and stores 3.
enum StateId : int32_t { kSelection = 1, kLeftButton = 4, kRightButton = 5, kCentreButton = 13 };
enum OutlineId : int32_t { kBar = 38, kRectangle = 40, kNone = 46 };

// Reading needs only the pointer to the field. Writing needs a function, because the record also
// has to be told that its layout has changed.
Setting AreaSetting(const char* name, int32_t MouseareaViewData::*field) {
    return PanelSetting<MouseareaViewData>(name, field, [field](MouseareaViewData& record, int32_t value) {
        record.*field = value;
        record.Update(CtrlViewData::kLayout);
    });
}

const PageTable kPages{
    {"SubStateMousearea",
     FormId::kMouseState,
     {BindRadios({{kSelection, 0}, {kLeftButton, 1}, {kRightButton, 2}, {kCentreButton, 3}},
                 AreaSetting("Set Mousearea Active State", &MouseareaViewData::mActiveState))}},
    {"SubStyleMousearea",
     FormId::kOutline,
     {BindRadios({{kNone, 0}, {kRectangle, 1}, {kBar, 2}},
                 AreaSetting("Set Mousearea Outline Style", &MouseareaViewData::mOutline))}},
};
}  // namespace MouseAreaSubPages

namespace PictureBordersPage {
enum ControlId : int32_t { kLeft = 19, kRight = 21, kTop = 24, kBottom = 26 };

// The side is a pointer to a member of TRect, so one function serves all four fields.
ControlEventHandler BindBorder(int32_t id, const std::string& name, int32_t TRect::*side) {
    using Record = SkinableBorderedViewData;
    const auto get = [side](Record& record) { return record.mBorders.*side; };
    const auto set = [side](Record& record, int32_t width) {
        // SetPictureBorders takes all four sides at once, so the present ones are copied and one
        // is changed. With borders of 2 all round, entering 5 on the left leaves the other three
        // at 2.
        TRect borders = record.mBorders;
        borders.*side = width;
        record.SetPictureBorders(borders, true);
    };
    return BindField(id, PanelSetting<Record>("Set " + name + " Picture Border", get, set));
}

const PageTable kPage{{"SubPanelPictureBorders",
                       FormId::kPictureBorders,
                       {BindBorder(kLeft, "Left", &TRect::left), BindBorder(kTop, "Top", &TRect::top),
                        BindBorder(kRight, "Right", &TRect::right), BindBorder(kBottom, "Bottom", &TRect::bottom)}}};
}  // namespace PictureBordersPage

namespace LampColourPage {
enum ControlId : int32_t { kRed = 1, kGreen = 4, kBlue = 5, kYellow = 11, kIndicator = 12, kOn = 19, kOff = 20 };
// The number of a design sits above the lower 16 bits of the style: Design(2) is 2 * 65536 =
// 131072.
constexpr int32_t Design(int32_t number) { return number << 16; }
// No button on the page stands for this design, so none of the five matches once a colour is
// chosen by hand.
constexpr int32_t kCustomDesign = Design(5);

// The cast isn't checked, so this may be called only for modules whose panel records are
// LampBiViewData.
LampBiViewData& GetLamp(TSModul& module, int32_t panel) {
    return static_cast<LampBiViewData&>(GetPanelRecord(module, panel));
}

// A design overwrites the colours that were chosen by hand.
Restorer RememberColours(TSModul& module) {
    LampBiViewData &a = GetLamp(module, 1), &b = GetLamp(module, 2);
    // The tuple holds copies of the four colours, while the records are held by reference and have
    // to exist still when the restorer runs.
    return [&a, &b, was = std::tuple(a.mOnColour, a.mOffColour, b.mOnColour, b.mOffColour)] {
        std::tie(a.mOnColour, a.mOffColour, b.mOnColour, b.mOffColour) = was;
        a.Update(CtrlViewData::kLayout);
        b.Update(CtrlViewData::kLayout);
    };
}

// Has to stay above kPage, which uses it while being built: objects in one file are initialised in
// the order of their definitions.
const Setting kDesign = OnBothPanels(
    Restoring(PanelSetting("Set Color", &CtrlViewData::GetStyle, &CtrlViewData::SetStyle), RememberColours));

// The button keeps the name as a bare pointer, so it has to be a literal or live as long as the
// page table.
ControlEventHandler BindColour(int32_t id, const char* name, uint32_t LampBiViewData::*colour) {
    const Setting own = PanelSetting<LampBiViewData>(name, colour, [colour](LampBiViewData& lamp, uint32_t value) {
        lamp.*colour = value;
        lamp.Update(CtrlViewData::kLayout);
    });
    return BindButton(id, [=](PropertiesForm& page) {
        TSModul& module = *page.GetTarget();
        // Panel 1 speaks for both, as the choice is written to both panels.
        const uint32_t before = GetLamp(module, 1).*colour;
        uint32_t chosen = before;
        if (page.Get(id).HasFocus()) page.Get(id).ReleaseFocus();
        // A cancelled dialog or the same colour leaves no step behind, and the lamp keeps its
        // design.
        if (!page.ChooseColour(chosen) || chosen == before) return;
        RunGroup(page.GetHistory(), name, [&] {
            // The design goes first, since it overwrites the colours; the other way round the
            // chosen colour could be lost. The group makes one step of both.
            page.Execute(kDesign.make(module, kBothPanels, kCustomDesign));
            page.Execute(own.make(module, kBothPanels, chosen));
        });
    });
}

const PageTable kPage{
    {"SubColor",
     FormId::kLampColour,
     {BindRadios(
          {{kRed, Design(0)}, {kGreen, Design(1)}, {kBlue, Design(2)}, {kYellow, Design(3)}, {kIndicator, Design(4)}},
          kDesign),
      BindColour(kOn, "Set On Color", &LampBiViewData::mOnColour),
      BindColour(kOff, "Set Off Color", &LampBiViewData::mOffColour)}}};
}  // namespace LampColourPage
