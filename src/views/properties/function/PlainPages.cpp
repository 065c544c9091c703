// The function pages that need a line or two.

#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"

// These pages are listed by id alone, without bindings.
static const PageTable kPlainFunctionPages{
    {FormId::kFunctionMono},
    {FormId::kFunctionPoly},
    {FormId::kFunctionMonoPorts},
    {FormId::kFunctionPolyPorts},
    {FormId::kFunctionActive},
    {FormId::kFunctionActivePorts},
    {FormId::kFunctionButton},
    {FormId::kFunctionKnob},
    {FormId::kFunctionIteration},
    {FormId::kFunctionSnapValue},
    {FormId::kFunctionMidiNoteOut},
    {FormId::kFunctionMidiMonoIn},
    {FormId::kFunctionMidiPolyIn},
    {FormId::kFunctionPitchbend},
    {FormId::kFunctionMidiOut},
    {FormId::kFunctionInternalSend},
    {FormId::kFunctionInternalReceive},
};

namespace LampPage {
enum ControlId : int32_t { kContinuous = 3, kMin = 7, kMax = 9 };
// The meter and the lamp share these two handlers. They have to stay above the table, because
// objects in a file are initialised from top to bottom and the table copies them.
const ControlEventHandler kMaxField =
    BindField(kMax, ModuleSetting("Max Value", &TSModul::GetRangeMax, &TSModul::SetRangeMax));
const ControlEventHandler kMinField =
    BindField(kMin, ModuleSetting("Min Value", &TSModul::GetRangeMin, &TSModul::SetRangeMin));
const PageTable kPages{
    {FormId::kFunctionMeter, {kMaxField, kMinField}},
    {FormId::kFunctionLamp,
     {kMaxField, kMinField,
      BindSwitch(kContinuous, ModuleSetting("Continuous", &TSModul::IsContinuous, &TSModul::SetContinuous))}},
};
}  // namespace LampPage

// Several modules with a single value keep it in the range minimum: the constant, and the output
// values of the clock and the sync. The name is what differs.
static Setting MinimumSetting(const char* name) {
    return ModuleSetting(name, &TSModul::GetRangeMin, &TSModul::SetRangeMin);
}

namespace OneValuePage {
// The scope and the smoother both have their field at kTime, but the values are different ones: a
// buffer length in milliseconds for the scope and the range maximum for the smoother.
enum ControlId : int32_t { kConstant = 1, kEventCount = 4, kResolution = 5, kTime = 6, kEventLoops = 11 };
const PageTable kPages{
    {FormId::kFunctionConstant, {BindField(kConstant, MinimumSetting("Set Constant Value"))}},
    {FormId::kFunctionEventDelay,
     {BindField(kEventCount, ModuleSetting("Change Event Delay Buffer Size", &TSModul::GetEventDelayLength,
                                           &TSModul::SetEventDelayLength))}},
    {FormId::kFunctionSnapshot,
     {BindField(kResolution,
                ModuleSetting("Mouse Reso.", &TSModul::GetMouseResolution, &TSModul::SetMouseResolution))}},
    {FormId::kFunctionScope,
     {BindField(kTime, ModuleSetting("Change Buffer Size", &TSModul::GetDelayLengthMs, &TSModul::SetDelayLengthMs))}},
    {FormId::kFunctionSmoother,
     {BindField(kTime, ModuleSetting("Smoother Transition Time", &TSModul::GetRangeMax, &TSModul::SetRangeMax))}},
    {FormId::kFunctionMacro, {BindSwitch(kEventLoops, EventLoopsSetting())}},
};
}  // namespace OneValuePage

namespace MidiPage {
// Some ids appear twice because they belong to different pages, such as 11 for the duration on the
// sync page and the step size on the controller page.
enum ControlId : int32_t {
    kOutput = 3,
    kSentNumber = 3,
    kDisable = 9,
    kRate = 10,
    kDuration = 11,
    kStep = 11,
    kHeardNumber = 13,
    kSoftTakeover = 16,
    kInstrumentChannel = 27
};

// One number in the module serves as controller number or as note, depending on its type, so only
// the name of the setting changes.
Setting NumberSetting(const char* name) {
    return ModuleSetting(name, &TSModul::GetNoteNumber, &TSModul::SetNoteNumber);
}

// In clock ticks, 96 to the whole note.
const std::vector<double> kNoteLengths{384, 192, 96, 48, 24, 12, 6, 3, 64, 32, 16, 8, 4, 2};

// Labels and lengths are matched by position, 14 of each: the eight straight lengths first, then
// the six triplets. "1/4" is 24 ticks and "1/4T" is 16. A new length has to be added at the same
// place in both.
ControlEventHandler BindNoteLength(int32_t id, const Setting& ticks) {
    return BindMenu(id, ticks, "4/1,2/1,1/1,1/2,1/4,1/8,1/16,1/32,1/1T,1/2T,1/4T,1/8T,1/16T,1/32T", kNoteLengths);
}

// A pulse that isn't shorter than the way to the next would never end: it gets the next shorter length.
BaseCommand* SetSyncRate(TSModul* module, int32_t rate) {
    using Pulse = std::pair<int32_t, int32_t>;
    // Starts below the shortest length in the list, so a rate of 2, for which no shorter one
    // exists, gets a pulse of 1.
    double length = 1;
    // The triplets follow the straight lengths, so the list isn't sorted and has to be searched to
    // its end. For a rate of 24 the result is 16, the triplet, not 12.
    for (const double ticks : kNoteLengths)
        if (ticks < rate) length = std::max(length, ticks);
    // A pulse that is already shorter than the new rate is kept: at a rate of 24, a pulse of 12
    // stays, but one of 24 or 48 becomes 16.
    const Pulse pulse(rate, module->mSyncB < rate ? module->mSyncB : static_cast<int32_t>(length));
    // Rate and pulse are read and written as one value, so they change together and a pulse never
    // stays behind with a rate it wasn't fitted to.
    return new Cmd<Pulse>(
        "SyncRate", module, [](TSModul& sync) { return Pulse(sync.mSyncA, sync.mSyncB); },
        [](TSModul& sync, Pulse x) { std::tie(sync.mSyncA, sync.mSyncB) = x; }, pulse);
}

// The rate goes through SetSyncRate, as it may have to change the duration too, while the duration
// is a plain setting of mSyncB.
const PageTable kPages{
    {FormId::kFunctionControllerOut,
     {BindField(kSentNumber, NumberSetting("Controller Number")),
      BindSwitch(kDisable,
                 ModuleSetting("Disable Midi Out", &TSModul::GetMidiOutDisabled, &TSModul::SetMidiOutDisabled))}},
    {FormId::kFunctionAftertouchOut, {BindField(kSentNumber, NumberSetting("Note Number"))}},
    {FormId::kFunctionMidiMessage,
     {BindSwitch(kInstrumentChannel,
                 ModuleSetting("Always Use Instrument Send Channel", &TSModul::GetUseInstrSendChannel,
                               &TSModul::SetUseInstrSendChannel))}},
    {FormId::kFunctionClock, {BindField(kOutput, MinimumSetting("Output Value"))}},
    {FormId::kFunctionController,
     {BindField(kHeardNumber, NumberSetting("Controller Number")),
      BindField(kStep, RangeSetting("Step Size", &TSModul::GetStepSize, &TSModul::SetStepSize)),
      BindSwitch(kSoftTakeover, OnOffSetting("SoftTakeover", &TSModul::GetSoftTakeover, &TSModul::SetSoftTakeover))}},
    {FormId::kFunctionNoteGate, {BindField(kHeardNumber, NumberSetting("Note"))}},
    {FormId::kFunctionSync,
     {BindField(kOutput, MinimumSetting("Sync Output Value")),
      BindNoteLength(kRate, CommandSetting(&TSModul::mSyncA, SetSyncRate)),
      BindNoteLength(kDuration, ModuleSetting("Sync Duration", &TSModul::mSyncB,
                                              [](TSModul& sync, int32_t ticks) { sync.mSyncB = ticks; }))}},
};
}  // namespace MidiPage

namespace RoutingPage {
enum ControlId : int32_t { kNoCurve = 2, kWrap = 4, kSine = 6, kLinear = 7 };

// The router and the relay have the same switch and differ only in its name. The change is made
// with kUpdateModules.
ControlEventHandler BindWrap(const char* name) {
    return BindSwitch(kWrap,
                      ModuleSetting(name, &TSModul::GetWrapMode, &TSModul::SetWrapMode, BaseCommand::kUpdateModules));
}

// The curve is read from the mode bits of mOptionBits, with the other options masked out, but set
// through SetXFadeCurve. The radio buttons below compare with these masked values.
const Setting kCurve = ModuleSetting(
    "Crossfade Curve Type", [](TSModul& module) { return module.mOptionBits & TSModul::kModeMask; },
    [](TSModul& module, int32_t curve) { module.SetXFadeCurve(curve, true); }, BaseCommand::kUpdateModules);

// The numbers are the values of the curve: 0 linear, 1 sine and 3 none. No button stands for 2.
// The crossfade page leaves out the button for no curve, which only the relay has.
const PageTable kPages{
    {FormId::kFunctionRouter, {BindWrap("Router Wrap Mode")}},
    {FormId::kFunctionRelay,
     {BindWrap("Relay Wrap Mode"), BindRadios({{kLinear, 0}, {kSine, 1}, {kNoCurve, 3}}, kCurve)}},
    {FormId::kFunctionCrossfade, {BindRadios({{kLinear, 0}, {kSine, 1}}, kCurve)}},
};
}  // namespace RoutingPage

namespace SnapArrayPage {
enum ControlId : int32_t { kSize = 6, kSelfIteration = 15, kEventsThru = 19 };

// The module is resized right here, so there is no command to return, unlike in SetSyncRate.
BaseCommand* Resize(TSModul* module, int32_t size) {
    module->ResizeSnapArray(size);
    return nullptr;
}

// The size is wrapped in Grouped, which supplies the name that Resize has no command to carry.
// Self iteration has its own command, made for the parameter mpParamX, not for the module.
const PageTable kPages{
    {FormId::kFunctionSnapArray,
     {BindField(kSize, Grouped("Array Size", CommandSetting(&TSModul::GetSnapArraySize, Resize))),
      BindSwitch(kSelfIteration,
                 CommandSetting([](TSModul& module) { return module.mpParamX->snapStorage->selfIteration != 0; },
                                [](TSModul* module, bool on) {
                                    return new ISnapArray::SetSelfIteratingCommand(module->mpParamX, on);
                                })),
      BindSwitch(kEventsThru, EventsThruSetting())}},
};
}  // namespace SnapArrayPage
