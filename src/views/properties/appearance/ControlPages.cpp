// How the ordinary controls look, and the sub-pages that choose the panel and the skin.

#include <cmath>

#include "model/records/ControlViewData.h"
#include "model/records/DisplayViewData.h"
#include "model/records/LampViewData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/PanelStyles.h"
#include "model/records/ViewParams.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SwitchControl.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/PropertiesStackedForm.h"
#include "views/properties/pictures/PictureChooser.h"

// A row with only a form id is enough for pages that bind nothing here.
static const PageTable kPlainAppearancePages{{FormId::kLookButton}, {FormId::kLookDisplay}, {FormId::kLookScope}};

static Setting FrameShownSetting(const char* name = "Set Frame Visibility") {
    return PanelSetting(name, &CtrlViewData::GetFrameShown, &CtrlViewData::SetFrameShown);
}

// A member of the Record that has no setter: `refresh` tells its view.
template <class Record, class T>
static Setting RecordSetting(const char* name, T Record::*member, uint32_t refresh = kRefreshLayout) {
    // The member pointer itself serves as getter. Update comes after the value is stored, so that
    // the view finds the new one.
    return PanelSetting<Record>(name, member, [=](Record& record, T value) {
        record.*member = value;
        record.Update(refresh);
    });
}

// The dialog starts with the colour of the first panel that is edited.
static ControlEventHandler BindColourButton(int32_t id, Setting colour, uint32_t mask = 0xFFFFFFFF) {
    return BindButton(id, [=](PropertiesForm& page) {
        // The alpha is set to opaque for the dialog, as some settings deliver none: 0x00336699
        // becomes 0xFF336699.
        uint32_t chosen = static_cast<uint32_t>(page.Read(colour).first) | 0xFF000000;
        // The mask removes the bits that the setting must not get: with 0xFFFFFF, 0xFF336699
        // arrives as 0x336699.
        if (page.ChooseColour(chosen)) page.Change(colour, chosen & mask);
    });
}

namespace PanelChoice {
// The ids run on from the first, so kPanelB is 23158 and kCopyBToA 23161. A new one in the middle
// would shift those after it.
enum ControlId : int32_t { kPanelA = 23157, kPanelB, kBoth, kCopyAToB, kCopyBToA };

ControlEventHandler BindChoice(int32_t id, int32_t panels) {
    // This goes through the tab, which remembers the selector for later modules and pages. Set on
    // the page alone, the choice would be lost with the next module.
    ControlEventHandler binding =
        BindButton(id, [panels](PropertiesForm& page) { page.GetTab()->SetTarget(page.GetTarget(), panels); });
    // The comparison is for equality, not for a shared bit, so with both panels selected neither
    // the A nor the B switch is on.
    binding.update = [=](PropertiesForm& page) {
        page.Get<ZA::PVX::SwitchControl>(id).SetValue(page.GetSelector() == panels);
    };
    return binding;
}

ControlEventHandler BindCopy(int32_t id, int32_t from, int32_t to) {
    return BindButton(id, [=](PropertiesForm& page) {
        TSModul* const module = page.GetTarget();
        // A module that holds a structure has a layout to copy, not just a control's record, and
        // takes another path than the single command below.
        if (module->IsStructureHolder()) return CopyPanelLayout(*module, from, to);
        page.Execute(new CtrlDataCopyCmd(module, from, to, false));
    });
}

const PageTable kPages{
    {"SubPanelSelect",
     FormId::kPanelChoice,
     {BindChoice(kPanelA, 1), BindChoice(kPanelB, 2), BindChoice(kBoth, kBothPanels), BindCopy(kCopyAToB, 1, 2),
      BindCopy(kCopyBToA, 2, 1)}},
};
}  // namespace PanelChoice

namespace SkinPage {
enum ControlId : int32_t { kCaption = 27, kPicture = 28 };

// One form serves displays and other controls alike, so the caption is set anew according to the
// module's type.
void ShowCaption(PropertiesForm& page) {
    const int32_t type = page.GetTarget()->mType;
    const bool isDisplay = type == ModuleType::kPolyDisplay || type == ModuleType::kMultiDisplay;
    page.Get<ZA::PVX::LabelControl>(kCaption).SetText(isDisplay ? "Background Bitmap" : "Skin Bitmap");
}

const PageTable kPages{
    {"SubCtrlSkinPicture", FormId::kSkin, {BindPictureMenu(kPicture, kSkinPicture), {{kCaption}, ShowCaption}}}};
}  // namespace SkinPage

namespace KnobPage {
enum ControlId : int32_t {
    kHideScale = 11,
    kHead = 12,
    kScaleCaption = 13,
    kHideGroove = 14,
    kGrooveCaption = 15,
    kHeadCaption = 18
};
// A mask in the same form as the selector: 1 for panel A, 2 for panel B. With a knob on A and a
// fader on B it is 0 | 1 << 1 = 2.
int32_t GetFaderPanels(const TSModul& module) {
    return (GetPanelRecord(module, 1).GetStyle() == FaderStyle::kFader) |
           (GetPanelRecord(module, 2).GetStyle() == FaderStyle::kFader) << 1;
}

// A panel that shows a knob is left out.
Setting OnFaders(Setting setting) {
    return {[get = setting.get](TSModul& module, int32_t panel) {
                // For a knob's panel the other one answers. With a fader only on B the mask is 2,
                // so panel 1 fails the test and 3 - 1 = 2 is read; both values are then the same,
                // and the knob can't make them differ.
                return get(module, GetFaderPanels(module) & panel ? panel : 3 - panel);
            },
            [make = setting.make](TSModul& module, int32_t panels, double x) {
                // With panels 3 and a mask of 2, only panel B is changed. The result is 0 if no
                // edited panel has a fader, but then ShowFaderControls has disabled the controls.
                return make(module, panels & GetFaderPanels(module), x);
            }};
}

Setting HiddenSetting(const std::string& part, bool FaderViewData::*get, void (FaderViewData::*set)(bool)) {
    // The step's name depends on the value, which PanelSetting can't do: hiding the scale is "Hide
    // Fader Scale", showing it "Show Fader Scale".
    return OnFaders(PanelCommandSetting<FaderViewData>(get, [=](TSModul* module, int32_t panels, bool hide) {
        return CtrlViewDataCmd::Make<FaderViewData>((hide ? "Hide Fader " : "Show Fader ") + part, module, panels, get,
                                                    set, hide);
    }));
}

const std::vector<int32_t> kFaderControls = {kHideScale,  kHead,          kScaleCaption,
                                             kHideGroove, kGrooveCaption, kHeadCaption};
void ShowFaderControls(PropertiesForm& page) {
    // One fader among the edited panels is enough. A mask of 2 with selector 1 gives 0 and hides
    // them all, captions included.
    page.ShowControls(kFaderControls, GetFaderPanels(*page.GetTarget()) & page.GetSelector());
}

const PageTable kPages{
    {FormId::kLookKnob,
     {BindSwitch(kHideScale, HiddenSetting("Scale", &FaderViewData::mHideScale, &FaderViewData::SetHideScale)),
      BindSwitch(kHideGroove, HiddenSetting("Groove", &FaderViewData::mHideGroove, &FaderViewData::SetHideGroove)),
      BindField(kHead, OnFaders(PanelSetting<FaderViewData>("Set Fader Head Size", &FaderViewData::mHeadSize,
                                                            &FaderViewData::SetHeadSize))),
      {kFaderControls, ShowFaderControls}}},
};
}  // namespace KnobPage

namespace LampLookPage {
enum ControlId : int32_t { kHorizontal = 1, kFrame = 8, kVertical = 11, kSegments = 21 };

// Two rows share this binding. It has to stand before kPages, since objects at namespace scope in
// one file are initialised in the order of their definitions and the table copies it.
const ControlEventHandler kFrameSwitch =
    BindSwitch(kFrame, PanelSetting("Set Lamp Frame", &CtrlViewData::GetFrameStyle, &CtrlViewData::SetFrameStyle),
               CtrlViewData::kFrameShown);

BaseCommand* MakeOrientationCommand(TSModul* module, int32_t panels, int32_t flag) {
    // The flag is one of the two radio values, 0 or kHorizontal, so it can choose the name as well
    // as be stored.
    return CtrlViewDataCmd::Make(flag ? "Set Meter Horizontal Orientation" : "Set Meter Vertical Orientation", module,
                                 panels, &CtrlViewData::GetHorizontal, &CtrlViewData::SetHorizontal, flag);
}

const PageTable kPages{
    {FormId::kLookLamp, {kFrameSwitch}},
    {FormId::kLookColourLamp, {kFrameSwitch}},
    {FormId::kLookPicture, {BindSwitch(kFrame, FrameShownSetting())}},
    {FormId::kLookMeter,
     {BindRadios({{kVertical, 0}, {kHorizontal, CtrlViewData::kHorizontal}},
                 PanelCommandSetting(&CtrlViewData::GetHorizontal, MakeOrientationCommand)),
      BindField(kSegments, PanelSetting<MeterViewData>("Set Number of Lamps", &MeterViewData::mLampCount,
                                                       &MeterViewData::SetLampCount))}},
};
}  // namespace LampLookPage

namespace SwitchLookPage {
enum ControlId : int32_t { kShowEntries = 5, kOneToggle = 8, kStyle = 10 };
using enum SwitchStyle::Id;

int32_t GetStyle(const CtrlViewData& record) {
    // Styles other than these three count as buttons, so that the result is one of the four values
    // kStyleMenu offers.
    const int32_t style = record.GetStyle();
    return style == kMenu || style == kList || style == kSpin ? style : kButtons;
}

BaseCommand* MakeStyleCommand(TSModul* module, int32_t panels, int32_t style) {
    const char* name = style == kMenu   ? "Set Menu"
                       : style == kList ? "Set List"
                       : style == kSpin ? "Set Spin"
                                        : "Set Buttons";
    return CtrlViewDataCmd::Make(name, module, panels, &CtrlViewData::GetStyle, &CtrlViewData::SetStyle, style);
}

// Used by both rows below, and therefore defined before them. The getter is GetStyle from above,
// not the record's own, which may give a style that the menu lacks.
const ControlEventHandler kStyleMenu =
    BindMenu(kStyle, PanelCommandSetting(GetStyle, MakeStyleCommand), {}, {kButtons, kMenu, kList, kSpin});
const PageTable kPages{
    {FormId::kLookSwitch, {kStyleMenu}},
    {FormId::kLookList,
     {kStyleMenu, BindSwitch(kShowEntries, Inverted(FrameShownSetting("Set Entries"))),
      BindSwitch(kOneToggle, OneToggleSetting())}},
};
}  // namespace SwitchLookPage

namespace TextLookPage {
enum ControlId : int32_t { kFrameStyle = 10, kAlignment = 11 };
// Both menus change the two panels together, even while the selector names one.
const PageTable kPages{
    {FormId::kLookText,
     {BindMenu(kFrameStyle,
               OnBothPanels(
                   PanelSetting("Set Text Frame Style", &CtrlViewData::GetFrameStyle, &CtrlViewData::SetFrameStyle)),
               {}, {0, 8, 16}),
      BindMenu(kAlignment,
               OnBothPanels(PanelSetting("Set Text Alignment", &CtrlViewData::GetStyle, &CtrlViewData::SetStyle)), {},
               {TextStyle::kLeft, TextStyle::kCentred, TextStyle::kRight})}},
};
}  // namespace TextLookPage

namespace WaveLookPage {
enum ControlId : int32_t { kHorizontalBar = 17, kVerticalBar = 21, kSmallText = 51 };
// The text switch knows two of the three label sizes, small (4) and big (0). Medium (2) can't be
// chosen here.
const PageTable kPages{
    {FormId::kLookWave,
     {BindSwitch(kHorizontalBar, RecordSetting("Set Tapedeck Scrollbar", &WaveformViewData::mHorizontalScrollbar)),
      BindSwitch(kVerticalBar, RecordSetting("Set Tapedeck Scrollbar", &WaveformViewData::mVerticalScrollbar)),
      BindSwitch(kSmallText, LabelSizeSetting(), kSmallLabel, kBigLabel)}},
};
}  // namespace WaveLookPage

namespace XYLookPage {
enum ControlId : int32_t { kFade = 1, kObject = 10, kCursor = 11, kSmallText = 51 };

// These values lie in the module's view parameters and not in a panel's record, so the selector
// has no effect on them. The cast is unchecked: bind this only to modules whose mpCtrlViewParams
// is a TXYViewParams.
Setting XYSetting(const char* name, int32_t TXYViewParams::*get, void (TXYViewParams::*set)(int32_t)) {
    return ModuleSetting(
        name, [get](TSModul& module) { return static_cast<TXYViewParams*>(module.mpCtrlViewParams)->*get; },
        [set](TSModul& module, int32_t value) {
            (static_cast<TXYViewParams*>(module.mpCtrlViewParams)->*set)(value);
            // No panel record is involved that could tell its view, so the module's panels are
            // refreshed from here.
            module.RefreshPanelViews(kRefreshAllAndLayout);
        });
}

const PageTable kPages{
    {FormId::kLookXy,
     {BindMenu(kObject, XYSetting("Set XY Object Type", &TXYViewParams::mObjectType, &TXYViewParams::SetObjectType)),
      BindMenu(kCursor, XYSetting("Set XY Cursor Type", &TXYViewParams::mCursorType, &TXYViewParams::SetCursorType)),
      BindField(kFade, XYSetting("Set XY Fade Time", &TXYViewParams::mFade, &TXYViewParams::SetFade)),
      BindSwitch(kSmallText, LabelSizeSetting(), kSmallLabel, kBigLabel)}},
};
}  // namespace XYLookPage

namespace DisplayLookPage {
enum ControlId : int32_t { kFrame = 8, kPictureIndex = 26, kColour = 34 };
// The colour button keeps the full mask, so the alpha is stored together with the colour. The
// mouse area's buttons below leave it out.
const PageTable kPages{
    {FormId::kLookMultiDisplay,
     {BindSwitch(kFrame, FrameShownSetting()), BindPictureIndex(kPictureIndex, kPanelPicture),
      BindColourButton(
          kColour, RecordSetting("Set Background Color", &MultiDisplayViewData::mBackColour, kRefreshAllAndLayout))}},
};
}  // namespace DisplayLookPage

namespace MouseAreaLookPage {
enum ControlId : int32_t {
    kOffsetX = 17,
    kOffsetY = 21,
    kActiveTransparency = 30,
    kInactiveTransparency = 33,
    kActiveColour = 34,
    kInactiveColour = 35
};
using Colour = uint32_t MouseareaViewData::*;
// The low 24 bits of a frame colour are its RGB part, and the 8 above them its alpha.
constexpr uint32_t kRgb = 0xFFFFFF;

Setting ColourBitsSetting(const char* name, Colour colour, uint32_t bits) {
    return PanelSetting<MouseareaViewData>(
        name, [=](MouseareaViewData& record) { return record.*colour & bits; },
        [=](MouseareaViewData& record, uint32_t value) {
            // Bits outside the mask survive: with kRgb, 0x80112233 and the value 0x445566 give
            // 0x80445566. The value is not masked itself, so callers must pass none but these
            // bits, or they would mix with the ones that are kept.
            record.*colour = (record.*colour & ~bits) | value;
            record.Update(kRefreshContent);
        });
}

// In percent.
Setting TransparencySetting(Colour colour) {
    // The complement of kRgb is 0xFF000000, so a new transparency leaves the colour as it is.
    const Setting alpha = ColourBitsSetting("Set Frame Transparency", colour, ~kRgb);
    return {[alpha](TSModul& module, int32_t panel) {
                // Alpha 0x80 is read as 0x80000000. Divided by 0x1000000 that is 128, and by 2.55
                // about 50.2, which rounds to 50 and shows as 50 percent.
                return 100 - std::round(alpha.get(module, panel) / (kRgb + 1) / 2.55);
            },
            [alpha](TSModul& module, int32_t panels, double percent) {
                // Needs a percentage from 0 to 100, as a negative difference can't be converted to
                // unsigned. For 50 percent, 50 * 255 / 100 is cut to 127 and shifted to
                // 0x7F000000. Reading gives 127 / 2.55, about 49.8, and rounds back to 50; whole
                // percentages survive the round trip.
                return alpha.make(module, panels, static_cast<uint32_t>(100 - percent) * 255 / 100 << 24);
            }};
}

// Each colour has two controls, a field for its alpha and a button for its RGB part. The buttons
// pass kRgb as their mask too, because the opaque alpha made for the dialog would otherwise
// overwrite the transparency.
const PageTable kPages{
    {FormId::kLookMouseArea,
     {BindField(kOffsetX, RecordSetting("Set Mosearea Offset", &MouseareaViewData::mOffsetX)),
      BindField(kOffsetY, RecordSetting("Set Mosearea Offset", &MouseareaViewData::mOffsetY)),
      BindField(kActiveTransparency, TransparencySetting(&MouseareaViewData::mActiveColour)),
      BindField(kInactiveTransparency, TransparencySetting(&MouseareaViewData::mInactiveColour)),
      BindColourButton(kActiveColour, ColourBitsSetting("Set Frame Color", &MouseareaViewData::mActiveColour, kRgb),
                       kRgb),
      BindColourButton(kInactiveColour, ColourBitsSetting("Set Frame Color", &MouseareaViewData::mInactiveColour, kRgb),
                       kRgb)}},
};
}  // namespace MouseAreaLookPage
