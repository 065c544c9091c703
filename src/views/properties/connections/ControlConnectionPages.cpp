// How controls listen and send: MIDI, links to other controls, OSC and automation.

#include "model/instruments/AutomationCommands.h"
#include "model/instruments/MidiModeCommands.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/connections/LinkBindings.h"
#include "views/properties/subpages/SharedSettings.h"

// These forms are listed without bindings of their own.
static const PageTable kPagesOfSubPages{
    {FormId::kConnectionsControl}, {FormId::kConnectionsLink}, {FormId::kNoConnections}};

// The getter answers off when the module lacks the parameter. The setter follows the pointer
// without a test, so it may run just for modules that have it.
static Setting NoSendMenuEntrySetting(TSrcVar* TSModul::*parameter) {
    return OnOffSetting(
        "Set No IC Send Menu Entry",
        [parameter](TSModul& module) { return module.*parameter && (module.*parameter)->noICSendMenuEntry; },
        [parameter](TSModul& module, bool on) { (module.*parameter)->noICSendMenuEntry = on; });
}

namespace MidiInPage {
enum ControlId : int32_t { kActive = 3 };
// The masked bits become true as soon as kRemote is set, whatever its position.
bool IsActive(TSModul& module) { return module.mStateBits & TSModul::kRemote; }
const PageTable kPage{{"SubReceiveExt", FormId::kMidiIn, {BindSwitch(kActive, SwitchSetting<SetRemoteCmd>(IsActive))}}};
}  // namespace MidiInPage

namespace RemotePages {
// These ids hold on the MIDI page and on the XY page alike, which is what lets WithOptions serve
// both. The note button is bound on the MIDI page alone.
enum ControlId : int32_t {
    kIncremental = 4,
    kRemoteToMidi = 7,
    kPanelToMidi = 8,
    kSoftTakeover = 9,
    kController = 16,
    kPressure = 17,
    kNumber = 20,
    kNote = 23,
};
// Further ids of the XY page. They must not collide with those above that the same form uses.
enum XyControlId : int32_t {
    kLinks = 3,
    kSourceX = 25,
    kDelete = 27,
    kTargetX = 29,
    kNumberY = 32,
    kNoEntryX = 33,
    kPath = 34,
    kNoEntryY = 36,
    kTargetY = 41,
    kSourceY = 42,
};

// The member and the bit are template arguments, so each use is a plain function that can serve as
// a getter without capturing anything.
template <uint8_t TSModul::*kBits, uint8_t kBit>
bool HasBit(TSModul& module) {
    return module.*kBits & kBit;
}

// Takes the page's own bindings by value and appends the four switches that both pages have, so
// the page's own come first.
Bindings WithOptions(Bindings more) {
    using M = TSModul;
    more.insert(more.end(),
                {BindSwitch(kSoftTakeover, SwitchSetting<SetSoftTakeoverCmd>(&M::GetSoftTakeover)),
                 BindSwitch(kIncremental, SwitchSetting<SetIncrementalCmd>(HasBit<&M::mFlags, M::kIncremental>)),
                 BindSwitch(kRemoteToMidi, SwitchSetting<SetRemoteToMidiCmd>(HasBit<&M::mFlags, M::kRemoteToMidi>)),
                 BindSwitch(kPanelToMidi, SwitchSetting<SetPanelToMidiCmd>(HasBit<&M::mOptionBits, M::kPanelToMidi>))});
    return more;
}

// A page without a switch for the type shows the last one that it has.
Setting RemoteTypeSetting(int32_t last) {
    // The setter stays as it is, so a choice is stored in full; the getter alone is replaced.
    Setting setting = ModuleSetting("Remote Type", &TSModul::GetRemoteType, &TSModul::SetRemoteType);
    // On the XY page `last` is the pressure type, so a module set to notes shows as pressure while
    // its stored type remains. This needs the type constants to rise in the order of the buttons.
    setting.get = [last](TSModul& module, int32_t) { return std::min(module.GetRemoteType(), last); };
    return setting;
}

// Controller and note numbers share one field of the module, so the number stays when the remote
// type changes.
Setting NumberSetting(const char* name) {
    return ModuleSetting(name, &TSModul::GetNoteNumber, &TSModul::SetNoteNumber);
}

const PageTable kPages{
    {"SubMidiReceive", FormId::kMidiRemote,
     WithOptions({BindRadios({{kController, TSModul::kControllerRemote},
                              {kPressure, TSModul::kPressureRemote},
                              {kNote, TSModul::kNoteRemote}},
                             RemoteTypeSetting(TSModul::kNoteRemote)),
                  BindField(kNumber, NumberSetting("Controller Number"))})},
    {FormId::kConnectionsXy,
     WithOptions({
         BindRadios({{kController, TSModul::kControllerRemote}, {kPressure, TSModul::kPressureRemote}},
                    RemoteTypeSetting(TSModul::kPressureRemote)),
         BindField(kNumber, NumberSetting("Controller Number X")),
         BindField(kNumberY, ModuleSetting("Controller Number Y", &TSModul::GetNoteNumberY, &TSModul::SetNoteNumberY)),
         BindLinkList(kLinks, kDelete, kPath, kInternalLinks),
         BindLearning(kSourceX, kTargetX, &TSModul::mpParamX, "Learn X"),
         BindLearning(kSourceY, kTargetY, &TSModul::mpParamY, "Learn Y"),
         BindSwitch(kNoEntryX, NoSendMenuEntrySetting(&TSModul::mpParamX)),
         BindSwitch(kNoEntryY, NoSendMenuEntrySetting(&TSModul::mpParamY)),
     })},
};
}  // namespace RemotePages

namespace AutomationPage {
enum ControlId : int32_t { kId = 1, kDisable = 4, kGlobalId = 62 };

int32_t GetId(TSModul& module) { return module.GetAutomationId(); }

// Besides the id itself, the setting looks after the last automation id that the instrument
// remembers.
Setting IdSetting() {
    Setting setting =
        CommandSetting(GetId, [](TSModul* module, int32_t id) { return new ChangeAutomationIdCmd(module, id, true); });
    setting.setsOnly = true;
    return Restoring(setting, [](TSModul& module) -> Restorer {
        // The capture holds a reference to the instrument's field and a copy of its value from
        // before the change. Calling the restorer writes the copy back, so the instrument must
        // still exist then.
        return [&last = module.mpInstr->mLastAutomationId, was = module.mpInstr->mLastAutomationId] { last = was; };
    });
}

// The global id is the module's id plus the base of its instrument: id 5 with a base of 100 shows
// as 105.
const PageTable kPage{{"SubAutomation",
                       FormId::kAutomation,
                       {BindSwitch(kDisable, OnOffSetting("Disable Automation", &TSModul::IsAutomationDisabled,
                                                          &TSModul::SetAutomationDisabled)),
                        BindField(kId, IdSetting()), ShowText(kGlobalId, [](TSModul& module) {
                            return std::to_string(GetId(module) + module.mpInstr->mAutomationBase);
                        })}}};
}  // namespace AutomationPage

namespace LinksPage {
enum ControlId : int32_t {
    kOscSourceCaption = 1,
    kLinks = 2,
    kTitle = 3,
    kNoEntry = 4,
    kNoEntryCaption = 5,
    kDelete = 8,
    kTarget = 9,
    kSource = 11,
    kOscSource = 12,
    kOscTarget = 13,
    kOscTargetCaption = 16,
    kPath = 18,
};

bool IsOscOnly(TSModul& module) {
    return module.mType == ModuleType::kOscSend || module.mType == ModuleType::kOscReceive;
}
// IC send and IC receive modules are the two types without OSC; the OSC modules themselves count
// as having it.
bool HasOsc(TSModul& module) { return module.mType != ModuleType::kICSend && module.mType != ModuleType::kICReceive; }
// Decides whether the switch for leaving out the send menu entry is shown. An IC receive passes
// although it has no OSC, while IC send and the two OSC modules do not.
bool IsInSendMenus(TSModul& module) { return !IsOscOnly(module) && module.mType != ModuleType::kICSend; }

// The test for OSC modules comes first, because HasOsc is true for them as well and would give
// them the combined title.
std::string GetTitle(TSModul& module) {
    return IsOscOnly(module) ? "Osc Connections"
           : HasOsc(module)  ? "INTERNAL & OSC CONNECTIONS"
                             : "Internal Connections";
}

// The list asks for both kinds of links for every module type. Only the OSC menus and the menu
// entry switch, with their captions, are shown or hidden by type.
const PageTable kPage{
    {"SubReceiveInt",
     FormId::kConnections,
     {ShowText(kTitle, GetTitle), BindLinkList(kLinks, kDelete, kPath, kInternalLinks | kOscLinks),
      BindLearning(kSource, kTarget, &TSModul::mpParamX, "Learn"),
      ShowIf({kOscSource, kOscSourceCaption, kOscTarget, kOscTargetCaption}, HasOsc), BindOscSources(kOscSource),
      BindOscTargets(kOscTarget), ShowIf({kNoEntry, kNoEntryCaption}, IsInSendMenus),
      BindSwitch(kNoEntry, NoSendMenuEntrySetting(&TSModul::mpParamX))}}};
}  // namespace LinksPage
