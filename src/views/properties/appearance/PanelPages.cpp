// How the panels of instruments, of the ensemble and of macros look.

#include <algorithm>
#include <array>
#include <cmath>

#include "gp/Settings.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/instruments/TInstrColors.h"
#include "model/records/InstrData.h"
#include "model/records/MacroData.h"
#include "model/records/PanelStyles.h"
#include "platform/Text.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "views/properties/PageLists.h"
#include "views/properties/PageTable.h"
#include "views/properties/pictures/PictureChooser.h"

namespace InstrumentLookPage {

// The ids of both pages stand in one list, so 13 and 22 occur twice: kIcon and kShowAll belong to
// the instrument page, kBlue and kAutomaticLayout to the ensemble page. A number has to be unique
// within its own form alone.
enum ControlId : int32_t {
    kRed = 4,
    kGreen = 10,
    kIconIndex = 11,
    kBackgroundIndex = 12,
    kIcon = 13,
    kBlue = 13,
    kBackground = 16,
    kScheme = 17,
    kInPanelsets = 21,
    kShowAll = 22,
    kAutomaticLayout = 22,
    kHideAll = 28,
    kColourList = 33,
    kChooseColour = 34,
};

// Ties a row of the colour list to its place in the instrument's mColors and to the global setting
// that keeps the user's own choice.
struct ColourItem {
    const char* name;
    int32_t cell;
    const char* custom;  // its setting
};
// The position in this table is the `item` of the functions below and the row in the colour list.
// The panel's colour must stay first, because the ensemble page and ApplyScheme use item 0 for it.
constexpr ColourItem kColourItems[] = {
    {"Panel", 0, "Custom Back Color"},
    {"Indicator", 9, "Custom Indicator Color"},
    {"Graph Line", 25, "Custom GraphLine Color"},
    {"Graph Fill", 26, "Custom GraphFill Color"},
    {"Graph BG", 27, "Custom GraphBG Color"},
    {"Grid", 28, "Custom Grid Color"},
    {"2D Table Min", 29, "Custom 2DMin Color"},
    {"2D Table Max", 30, "Custom 2DMax Color"},
    {"2D Table Default", 31, "Custom 2DDefault Color"},
};
using Colours = std::array<uint32_t, std::size(kColourItems)>;
// Colours are held as 0xAARRGGBB. A picked colour and a scheme get this full alpha, while
// ChangeChannel keeps the alpha that is there.
constexpr uint32_t kOpaque = 0xFF000000;

// Takes a copy of the nine colours by following the pointers in mColors, so later edits to the
// result don't touch the instrument.
Colours GetColours(const TSModul& module) {
    Colours colours;
    for (size_t i = 0; i < colours.size(); ++i) colours[i] = *module.mpInstr->mColors[kColourItems[i].cell];
    return colours;
}

// Writes all nine colours, even if one differs, then derives the dependent colours before the
// panel views are reset, so that the views don't start from outdated ones.
void SetColours(TSModul& module, const Colours& colours) {
    for (size_t i = 0; i < colours.size(); ++i) *module.mpInstr->mColors[kColourItems[i].cell] = colours[i];
    module.mpInstr->DerivePanelColors();
    module.ResetPanelViews();
}

// The command carries the whole array and uses GetColours and SetColours as its accessors, so one
// changed channel and a full scheme take the same path. Equal colours return early and leave no
// command behind.
void ChangeColours(TSModul& module, const std::string& name, const Colours& colours) {
    if (colours == GetColours(module)) return;
    module.mpEnsemble->mCommandManager->Execute(new Cmd<Colours>(name, &module, GetColours, SetColours, colours));
}

// Item 2 of an instrument gives "Set Instrument Graph Line Color".
std::string GetColourStepName(const TSModul& module, int32_t item) {
    return std::string(module.IsEnsembleRoot() ? "Set Ensemble " : "Set Instrument ") + kColourItems[item].name +
           " Color";
}

void ChangeColour(TSModul& module, int32_t item, uint32_t colour) {
    Colours colours = GetColours(module);
    colours[item] = colour;
    ChangeColours(module, GetColourStepName(module, item), colours);
}

// Channels count from 0 for red.
int32_t GetChannel(const TSModul& module, int32_t item, int32_t channel) {
    // The shift is 16, 8 or 0 for red, green or blue and is applied before the mask. For
    // 0xFF336699 and channel 1, shifting by 8 leaves 0xFF3366, and the mask yields 0x66, which is
    // 102.
    return GetColours(module)[item] >> (16 - 8 * channel) & 0xFF;
}

// Replaces one byte of the colour and keeps the other three. With 0xFF336699, channel 1 and a
// value of 300, the byte becomes 255 and the result is 0xFF33FF99.
void ChangeChannel(TSModul& module, int32_t item, int32_t channel, float value) {
    const int32_t shift = 16 - 8 * channel;
    // Clamping comes before rounding, so the byte can't spill into the neighbouring channel when
    // it is shifted.
    const auto byte = static_cast<uint32_t>(std::lround(std::clamp(value, 0.0f, 255.0f)));
    ChangeColour(module, item, (GetColours(module)[item] & ~(0xFFu << shift)) | byte << shift);
}

void ChooseColour(PropertiesForm& page, int32_t item) {
    // The variable starts as the present colour and is read again once the page answers true; on
    // false nothing changes.
    uint32_t colour = GetColours(*page.GetTarget())[item];
    if (page.ChooseColour(colour)) ChangeColour(*page.GetTarget(), item, colour | kOpaque);
}

// The ensemble has the panel's colour only.
void ApplyScheme(PropertiesForm& page, int32_t id, int32_t event, void* data) {
    // The values follow the order of the menu's entries, since the event's value is compared with
    // them directly.
    enum Scheme : int32_t { kSaveAsCustom, kSetToCustom, kSetToDefault };
    if (event != ZA::PVX::kChanged) return;
    const int32_t scheme = static_cast<const ZA::PVX::SwitchEventData*>(data)->value;
    // Each entry is an action and not a state of the module, so the menu goes back to having none
    // selected.
    page.Get<ZA::PVX::ButtonMenuControl>(id).SetSelectedIndex(-1);
    TSModul& module = *page.GetTarget();
    Colours colours = GetColours(module);
    // For the ensemble the loop stops after item 0. The other eight colours keep what GetColours
    // read and are written back unchanged.
    for (size_t i = 0; i < (module.IsEnsembleRoot() ? 1 : colours.size()); ++i) {
        // The settings hold red and blue in swapped places, so a colour is swapped on its way out
        // and again on its way in.
        auto stored = static_cast<int32_t>(SwapRedAndBlue(colours[i]));
        if (scheme == kSaveAsCustom) GlobalSettings().WriteInt(kColourItems[i].custom, stored);
        // The present colour is passed along as the fallback, so an item without a saved setting
        // keeps its colour.
        if (scheme == kSetToCustom) GlobalSettings().ReadInt(kColourItems[i].custom, stored, stored);
        // The defaults already have the order of the panel colours and are not swapped. After
        // saving, this assignment touches the local copy alone, as no command follows.
        colours[i] =
            kOpaque | (scheme == kSetToDefault ? GetDefaultPanelColor(kColourItems[i].cell) : SwapRedAndBlue(stored));
    }
    // Both setting schemes on an ensemble use the name of a single step, "Set Ensemble Panel
    // Color", because just that colour can change.
    const char* name = scheme == kSetToCustom ? "Set Instrument Colors to Custom" : "Set Instrument Colors to Default";
    if (scheme != kSaveAsCustom)
        ChangeColours(module, module.IsEnsembleRoot() ? GetColourStepName(module, 0) : name, colours);
}

// Column 0 holds the name and columns 1 to 3 hold red, green and blue as decimal numbers.
// EditColourCell relies on this order.
ListRows GetColourRows(TSModul& module) {
    ListRows rows;
    for (int32_t item = 0; item < std::ssize(kColourItems); ++item) {
        rows.push_back({kColourItems[item].name});
        for (int32_t channel = 0; channel < 3; ++channel)
            rows.back().push_back(std::to_string(GetChannel(module, item, channel)));
    }
    return rows;
}

// Text that is not a number is ignored. The column must be 1 to 3: column 0 would give channel -1,
// whose shift of 24 reaches the alpha byte.
void EditColourCell(PropertiesForm& page, int32_t row, int32_t column, const std::string& text) {
    if (const std::optional<float> value = platform::ParseFloat(text))
        ChangeChannel(*page.GetTarget(), row, column - 1, *value);
}

// ChangeChannel executes its own command, so the setter hands back nullptr where CommandSetting
// would otherwise get a command to run. Item 0 makes these fields edit the panel's colour.
ControlEventHandler BindChannel(int32_t id, int32_t channel) {
    return BindField(id, CommandSetting([channel](TSModul& module) { return GetChannel(module, 0, channel); },
                                        [channel](TSModul* module, int32_t value) {
                                            ChangeChannel(*module, 0, channel, static_cast<float>(value));
                                            return nullptr;
                                        }));
}

// The flag is read from the record of panel index 1, and the cast requires that record to be an
// InstrViewData.
bool IsInPanelsets(TSModul& module) {
    return static_cast<InstrViewData&>(GetPanelRecord(module, 1)).mAvailableInPanelset;
}

BaseCommand* MakePanelsetCommand(TSModul* module, bool available) {
    // Leaving the panelsets also hides the module on panel index 1. That command runs here, ahead
    // of the returned one, and the group around kPanelsetSwitch joins both into one step.
    if (!available) module->mpEnsemble->mCommandManager->Execute(new CtrlViewDataVisibleCmd(module, 1, false));
    return new InstrViewDataVisInPanelsetCmd(module, available);
}

ControlEventHandler BindAllControls(int32_t id, bool visible) {
    return BindButton(id, [visible](PropertiesForm& page) {
        TSModul& module = *page.GetTarget();
        // The module's name is appended, so a module called Bass gives "Set All Controls Visible
        // of Bass".
        const std::string name = visible ? "Set All Controls Visible of " : "Set All Controls InVisible of ";
        RunGroup(page.GetHistory(), name + module.mName.Text(),
                 [&] { module.SetControlVisibility(visible, page.GetSelector(), true); });
    });
}

// Both pages share this binding. It must be defined before kPages, since objects in one source
// file are initialised in the order of their definitions and kPages copies it.
const ControlEventHandler kPanelsetSwitch =
    BindSwitch(kInPanelsets, Grouped("Set Available In Panelsets", CommandSetting(IsInPanelsets, MakePanelsetCommand)));

const PageTable kPages{
    {FormId::kLookInstrument,
     {BindList(kColourList, {{"ITEM", 0}, {"R", 28, true}, {"G", 28, true}, {"B", 28, true}}, GetColourRows,
               EditColourCell),
      BindButton(kChooseColour,
                 [](PropertiesForm& page) {
                     // A negative row, which stands for no single selection, is raised to 0, so
                     // the button then edits the panel's colour.
                     ChooseColour(page,
                                  std::max(page.Get<ZA::PVX::ListControl2>(kColourList).GetSingleSelectedRow(), 0));
                 }),
      {{kScheme}, {}, ApplyScheme},
      BindPictureMenu(kIcon, kStructureIcon),
      BindPictureIndex(kIconIndex, kStructureIcon),
      BindPictureMenu(kBackground, kPanelPicture),
      BindPictureIndex(kBackgroundIndex, kPanelPicture),
      kPanelsetSwitch,
      BindAllControls(kShowAll, true),
      BindAllControls(kHideAll, false)}},
    {FormId::kLookEnsemble,
     {BindChannel(kRed, 0),
      BindChannel(kGreen, 1),
      BindChannel(kBlue, 2),
      BindButton(kChooseColour, [](PropertiesForm& page) { ChooseColour(page, 0); }),
      {{kScheme}, {}, ApplyScheme},
      kPanelsetSwitch,
      BindSwitch(kAutomaticLayout,
                 CommandSetting(
                     [](TSModul& module) { return module.mpEnsemble->IsAutomaticLayout(); },
                     [](TSModul* module, bool on) { return new AutomaticLayoutCommand(module->mpEnsemble, on); }))}},
};

}  // namespace InstrumentLookPage

namespace MacroLookPage {

enum ControlId : int32_t {
    kRaisedFrame = 1,
    kNoFrame = 6,
    kLineFrame = 7,
    kVisible = 15,
    kLabel = 19,
    kIncludesFrame = 21,
    kIcon = 23,
    kIconIndex = 26,
    kBackground = 28,
    kBackgroundIndex = 29,
    kSize = 33,
    kLineAboveSize = 910,
};

// A style that is neither 3D nor none is named "Line", so a further style would need its own case
// here. The 3D style gives "Set Macro 3D Frame Style".
BaseCommand* MakeStyleCommand(TSModul* module, int32_t panels, int32_t style) {
    const std::string look = style == FrameStyle::k3DFrame ? "3D" : style == FrameStyle::kNoFrame ? "no" : "Line";
    return CtrlViewDataCmd::Make("Set Macro " + look + " Frame Style", module, panels, &CtrlViewData::GetStyle,
                                 &CtrlViewData::SetStyle, style);
}

// The radio buttons map straight to frame styles. The size control and the line above it appear
// for stacked macros alone.
const PageTable kPages{
    {FormId::kLookMacro,
     {BindSwitch(kVisible, VisibleSetting("Set Macro Visibility")),
      BindRadios({{kRaisedFrame, FrameStyle::k3DFrame},
                  {kNoFrame, FrameStyle::kNoFrame},
                  {kLineFrame, FrameStyle::kLineFrame}},
                 PanelCommandSetting(&CtrlViewData::GetStyle, MakeStyleCommand)),
      BindSwitch(kLabel, LabelShownSetting("Set Macro Frame Label Visibility")),
      BindSwitch(kIncludesFrame, PanelSetting<MacroViewData>("Set Includes Frame", &MacroViewData::mIncludesFrame,
                                                             &MacroViewData::SetIncludesFrame)),
      BindPictureMenu(kIcon, kStructureIcon), BindPictureIndex(kIconIndex, kStructureIcon),
      BindPictureMenu(kBackground, kPanelPicture), BindPictureIndex(kBackgroundIndex, kPanelPicture),
      ShowIf({kSize, kLineAboveSize}, [](TSModul& module) { return module.mType == ModuleType::kStackedMacro; })}},
};

}  // namespace MacroLookPage
