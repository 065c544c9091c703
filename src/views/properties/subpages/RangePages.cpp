// The range, steps and default of a module's first parameter.

#include "model/parameters/TSrcVar.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/subpages/SharedSettings.h"

// The label comes from the caller because pages name the same value differently: the knob page
// shows it as "Maximum Range", the button page as "On Value". A change to this getter or setter
// reaches all of those pages.
static Setting RangeMaxSetting(const char* name) {
    return RangeSetting(name, &TSModul::GetRangeMax, &TSModul::SetRangeMax);
}

// This is the counterpart of RangeMaxSetting. On the button page it carries the "Off Value".
static Setting RangeMinSetting(const char* name) {
    return RangeSetting(name, &TSModul::GetRangeMin, &TSModul::SetRangeMin);
}

static Setting DefaultValueSetting() {
    return RangeSetting("Default Value", &TSModul::GetDefaultValue, &TSModul::SetDefaultValue);
}

// Rounded sits outside the module setting, so a typed 63.6 reaches SetUpperLimit as 64.
static Setting UpperLimitSetting(const char* name) {
    return Rounded(ModuleSetting(name, &TSModul::GetUpperLimit, &TSModul::SetUpperLimit));
}

// It may push the upper limit.
static Setting LowerLimitSetting(const char* name) {
    // Restoring has to wrap the finished setting, since it needs the command that the inner one
    // makes. Suppose the limits are 0 and 60 and a new lower limit of 80 pushes the upper to 80.
    // Undo first puts the lower back to 0, then the restorer sets the upper to 60 again.
    return Restoring(Rounded(ModuleSetting(name, &TSModul::GetLowerLimit, &TSModul::SetLowerLimit)),
                     [](TSModul& module) -> Restorer {
                         // The upper limit is copied at the moment this lambda is called, which is
                         // just before the lower limit changes. The module is held by reference,
                         // so it must outlive the command that keeps the restorer.
                         return [&module, upper = module.GetUpperLimit()] { module.SetUpperLimit(upper); };
                     });
}

static Setting ResolutionSetting(const char* name) {
    return ModuleSetting(name, &TSModul::GetMouseResolution, &TSModul::SetMouseResolution);
}

namespace RangePage {
enum ControlId : int32_t { kTitle = 1, kMin = 3, kMax = 4 };

// ShowText calls this again at each update of the page, so the title follows the module that the
// form shows at that time.
std::string GetTitle(TSModul& module) {
    return module.mType == ModuleType::kNoteOut || module.mType == ModuleType::kPolyAftertouchOut ? "P-Range" : "RANGE";
}

const PageTable kPage{{"SubRange",
                       FormId::kRange,
                       {BindField(kMax, RangeMaxSetting("Max. Range")), BindField(kMin, RangeMinSetting("Min. Range")),
                        ShowText(kTitle, GetTitle)}}};
}  // namespace RangePage

namespace KnobRangePage {
// The numbers count within one form and may mean something else in another: 4 is the maximum here
// but kWrap in IndexBehaviourPage.
enum ControlId : int32_t { kMin = 3, kMax = 4, kStepSize = 7, kNumSteps = 8, kResolution = 9, kDefault = 14 };
const PageTable kPage{
    {"SubRangeKnob",
     FormId::kRangeKnob,
     {BindField(kMax, RangeMaxSetting("Maximum Range")), BindField(kMin, RangeMinSetting("Minimum Range")),
      BindField(kResolution, ResolutionSetting("Mouse Resolution")),
      BindField(kNumSteps, RangeSetting("NumSteps", &TSModul::GetStepCount, &TSModul::SetStepCount)),
      BindField(kStepSize, RangeSetting("Step Size", &TSModul::GetStepSize, &TSModul::SetStepSize)),
      BindField(kDefault, DefaultValueSetting())}}};
}  // namespace KnobRangePage

namespace ButtonRangePage {
enum ControlId : int32_t { kOffValue = 3, kOnValue = 4, kGate = 8, kToggle = 9, kTrigger = 10, kDefaultOn = 17 };

// CommandSetting calls this with the mode of the chosen radio button. Only trigger and gate are
// tested by value and the rest is named "Toggle Mode on", so a further mode would need a name of
// its own here.
BaseCommand* MakeModeCommand(TSModul* module, int32_t mode) {
    const char* name = mode == TSModul::kTriggerMode ? "Trigger Mode on"
                       : mode == TSModul::kGateMode  ? "Gate Mode on"
                                                     : "Toggle Mode on";
    return new Cmd<int32_t>(name, module, &TSModul::GetMode, &TSModul::SetMode, mode);
}

// The switch's state is stored as 1 or 0 in the same parameter object that the other pages reach
// through mpParamX, which must not be null here.
void SetDefaultOn(TSModul& module, bool on) { module.mpParamX->defaultValue = on; }

const PageTable kPage{
    {"SubRangeButton",
     FormId::kRangeButton,
     {BindField(kOnValue, RangeMaxSetting("On Value")), BindField(kOffValue, RangeMinSetting("Off Value")),
      BindSwitch(kDefaultOn, RangeSetting("Default Pos", &TSModul::IsButtonOn, SetDefaultOn)),
      BindRadios({{kTrigger, TSModul::kTriggerMode}, {kGate, TSModul::kGateMode}, {kToggle, TSModul::kToggleMode}},
                 CommandSetting(&TSModul::GetMode, MakeModeCommand))}}};
}  // namespace ButtonRangePage

namespace MidiRangePage {
enum ControlId : int32_t { kLower = 7, kUpper = 9 };
const PageTable kPage{{"SubMidiRange",
                       FormId::kMidiRange,
                       {BindField(kUpper, UpperLimitSetting("MIDI Upper Limit")),
                        BindField(kLower, LowerLimitSetting("MIDI Lower Limit"))}}};
}  // namespace MidiRangePage

namespace SwitchDefaultPage {
enum ControlId : int32_t { kDefault = 1, kResolution = 4, kSwitchOff = 8 };
// Both forms below use this one binding and the next, so each form needs its default field under
// number 1 and its resolution field under number 4. The default is an index into a list, hence the
// rounding.
const ControlEventHandler kDefaultField = MayRefuse(  // a list may have no entry to choose
    BindField(kDefault, Rounded(RangeSetting("Default Value", &TSModul::GetDefaultIndex, &TSModul::SetDefaultIndex))));
const ControlEventHandler kResolutionField = BindField(kResolution, ResolutionSetting("Mouse Reso."));
// The two forms differ in the last control: the first adds the switch with number 8, which the
// second doesn't bind.
const PageTable kPages{
    {"SubFuncSwitch",
     FormId::kSwitchDefault,
     {kDefaultField, kResolutionField,
      BindSwitch(kSwitchOff,
                 ModuleSetting("Enable Switch Off", &TSModul::IsSwitchOffEnabled, &TSModul::SetSwitchOffEnabled))}},
    {"SubFuncSwitch2", FormId::kListDefault, {kDefaultField, kResolutionField}},
};
}  // namespace SwitchDefaultPage

namespace SnapValuePage {
enum ControlId : int32_t { kMax = 4, kEventsThru = 8, kMin = 11, kDefault = 14, kClipping = 18, kEventAtStore = 20 };

// A setting's accessors are handed the module, but these options belong to its parameter object.
// The member pointers of TSrcVar are therefore wrapped in lambdas that go through mpParamX, which
// must point to an object when the page reads or writes them.
template <class Getter, class Setter>
Setting OptionSetting(const char* label, Getter get, Setter set) {
    // Both member pointers are captured by value, because the lambdas live on in the page table
    // long after this call has returned.
    return OnOffSetting(
        label, [get](TSModul& module) { return (module.mpParamX->*get)(); },
        [set](TSModul& module, bool on) { (module.mpParamX->*set)(on); });
}

const PageTable kPage{
    {"SubSnapValue",
     FormId::kSnapValue,
     {BindField(kMax, RangeMaxSetting("Maximum Range")), BindField(kMin, RangeMinSetting("Minimum Range")),
      BindField(kDefault, DefaultValueSetting()), BindSwitch(kEventsThru, EventsThruSetting()),
      BindSwitch(kClipping, OptionSetting("Value Clipping", &TSrcVar::IsValueClipping, &TSrcVar::SetValueClipping)),
      BindSwitch(kEventAtStore,
                 OptionSetting("Event At Store Time", &TSrcVar::SendsEventAtStore, &TSrcVar::SetEventAtStore))}}};
}  // namespace SnapValuePage

namespace IndexBehaviourPage {
enum ControlId : int32_t { kClip = 1, kWrap = 4, kIgnore = 5 };
// The stored number isn't the control's number. Clip writes 1, wrap 2 and ignore 0, so choosing
// the button with number 4 stores 2.
const PageTable kPage{
    {"SubIndexBehavior",
     FormId::kIndexBehaviour,
     {BindRadios({{kClip, 1}, {kWrap, 2}, {kIgnore, 0}},
                 ModuleSetting(
                     "Set Index Clipping Behavior", [](TSModul& module) { return module.mpParamX->clippingBehavior; },
                     [](TSModul& module, int32_t way) { module.mpParamX->clippingBehavior = way; }))}}};
}  // namespace IndexBehaviourPage

// Two that serve whichever form names them.
namespace FormlessPages {
enum ControlId : int32_t { kMinInput = 4, kMaxInput = 9, kDefault = 14 };
// These stand where the other tables put a FormId, and their different values keep the two entries
// apart.
enum Key : int32_t { kInputRangeKey = -1, kDefaultKey = -2 };

// This offers the same two limits as MidiRangePage under other control numbers: the lower limit is
// 4 here and 7 there, while 9 is the upper in both.
class PrpSubRangePicTxtForm : public PropertiesForm {
    void BindAll() override {
        Bind(BindField(kMaxInput, UpperLimitSetting("Max. Input Range")));
        Bind(BindField(kMinInput, LowerLimitSetting("Min. Input Range")));
    }
};

class PrpSubDefault : public PropertiesForm {
    void BindAll() override { Bind(BindField(kDefault, DefaultValueSetting())); }
};

// Each entry gives a function that makes the form instead of a list of bindings, so the controls
// are bound by the BindAll of the class.
const PageTable kPages{{"SubRangePicTxt", kInputRangeKey, ZA::PVX::MakeForm<PrpSubRangePicTxtForm>},
                       {"SubDefault", kDefaultKey, ZA::PVX::MakeForm<PrpSubDefault>}};
}  // namespace FormlessPages
