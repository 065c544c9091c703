// MIDI, OSC and automation of instruments and of the ensemble.

#include "engine/AudioEngine.h"
#include "model/DocumentHost.h"
#include "model/instruments/AutomationCommands.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/VoiceCommands.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "views/ViewHost.h"
#include "views/properties/PageTable.h"
#include "views/properties/connections/LinkBindings.h"
#include "views/properties/instrument/InstrumentSettings.h"

namespace InstrumentConnections {

using ZA::PVX::ButtonMenuControl;

// ---- Devices

struct MidiSide {
    bool isInput;
    const char* name;
    int32_t TInstr::*allPorts, TInstr::*port;
};
// BindDevice keeps references to these two, so they have to live as long as the page tables do; a
// temporary MidiSide passed there would dangle.
constexpr MidiSide kMidiIn = {true, "MIDI In Device", &TInstr::mAllMidiInPorts, &TInstr::mMidiInPort};
constexpr MidiSide kMidiOut = {false, "MIDI Out Device", &TInstr::mAllMidiOutPorts, &TInstr::mMidiOutPort};
// These share the menu's id space with port indices. Being negative they cannot collide, since
// FillDevices takes an index as real only from 0 up.
constexpr intptr_t kAllPorts = -1, kNoPort = -2;

void FillDevices(const MidiSide& side, TSModul& module, ButtonMenuControl& button) {
    std::vector<ViewHost::MidiPort> inputs, outputs;
    GetViewHost().GetMidiPortLists(inputs, outputs);
    const std::vector<ViewHost::MidiPort>& ports = side.isInput ? inputs : outputs;
    // The first obstacle that applies wins: a voice slave with audio off reads "Audio Off", not
    // "Slave Mode". Following a master blocks only the input side, so a slave can still choose
    // where its MIDI goes out.
    const char* const obstacle = !module.mpEnsemble->mApp->IsAudioRunning() ? "Audio Off"
                                 : side.isInput && IsVoiceSlave(module)     ? "Slave Mode"
                                 : ports.empty()                            ? "No Devices"
                                                                            : nullptr;
    ZA::PVX::PopupMenu& menu = button.GetMenu();
    menu.RemoveAllItems();
    // Set on both paths, before the early return, because the same button must come back to life
    // once the obstacle has gone.
    button.SetEnabled(!obstacle);
    if (obstacle) {
        button.SetText(obstacle);
        return;
    }

    for (const ViewHost::MidiPort& port : ports) menu.AppendItem(port.name, port.index);
    menu.AppendSeparator();
    menu.AppendItem("None", kNoPort);
    if (ports.size() > 1) menu.AppendItem("All", kAllPorts);
    std::string caption = "None";
    if (side.isInput)
        module.mpInstr->GetMidiInPortName(caption);
    else if (module.mpInstr->mMidiOutActive)
        module.mpInstr->GetMidiOutPortName(caption);
    button.SetText(caption);
    const TInstr& instrument = *module.mpInstr;
    const bool isOn = side.isInput ? instrument.mMidiInActive : instrument.mMidiOutActive;
    const int32_t port = instrument.*side.port;
    // An instrument that is off shows None even if its port words still hold a device. When on,
    // the flag for all ports outranks the port: flag 1 selects All, flag 0 with port 2 selects 2,
    // and flag 0 with port -1 falls back to None.
    menu.SelectById(isOn && instrument.*side.allPorts ? kAllPorts : isOn && port >= 0 ? port : kNoPort);
}

void ChooseDevice(const MidiSide& side, TSModul& module, int32_t port) {
    CommandManager& history = HistoryOf(module);
    TInstr* const instrument = module.mpInstr;
    RunGroup(history, side.name, [&] {
        const auto set = [&](int32_t TInstr::*word, int32_t value) {
            if (instrument->*word != value)
                history.Execute(InstrWordSetting(side.name, word).make(module, kBothPanels, value));
        };
        const bool isOn = port != kNoPort;
        // The command wants the old and the new state. Passing !isOn as the old one is right only
        // because the test has just shown that the two differ.
        if (side.isInput && instrument->mMidiInActive != isOn)
            history.Execute(new SetMidiInActiveCmd(instrument, !isOn, isOn));
        if (!side.isInput && instrument->mMidiOutActive != isOn)
            history.Execute(new SetMidiOutActiveCmd(instrument, !isOn, isOn));
        // None only switches the side off and leaves both words alone. Going from port 2 to All
        // writes 1 to the flag and -1 to the port; going on to port 3 writes 0 and 3.
        if (port == kNoPort) return;
        set(side.allPorts, port == kAllPorts);
        set(side.port, port);
    });
}

ControlEventHandler BindDevice(int32_t id, const MidiSide& side) {
    return BindChoices(
        id, [&side](TSModul& module, ButtonMenuControl& button) { FillDevices(side, module, button); },
        [&side](TSModul& module, const MenuChoice& choice) { ChooseDevice(side, module, choice.id); });
}

ControlEventHandler BindReceiveChannel(int32_t id) {
    // Shown one higher than stored: a stored -1 becomes 0 and reads "Omni", a stored 0 becomes 1.
    // VoiceSetting reads through the same getter, so the command gets both its values on the shown
    // scale.
    const auto get = [](TInstr& instrument) { return instrument.mReceiveChannel + 1; };
    ControlEventHandler field = BindField(id, VoiceSetting<SetReceiveChannelCmd>("Receive Channel", get));
    // The capture copies the original handler before the assignment replaces it, so the new one
    // calls the old and not itself.
    field.update = [id, get, showNumber = field.update](PropertiesForm& page) {
        showNumber(page);
        auto& control = page.Get<ZA::PVX::ValueEditControl>(id);
        // Has to follow showNumber, which would otherwise put the number back over the word. While
        // the user types, the text is left alone.
        if (get(*page.GetTarget()->mpInstr) == 0 && !control.IsEditing()) control.SetText("Omni");
    };
    return field;
}

// ---- Controllers. One that is off keeps its number, as the complement.

Setting Activity(Setting controller) {
    return {[get = controller.get](TSModul& module, int32_t panel) { return get(module, panel) >= 0; },
            [controller](TSModul& module, int32_t panels, double) {
                // The wanted state is ignored and the present one flipped: 64 becomes -65 and -65
                // becomes 64 again. Reading panel 1 is enough, as these words belong to the
                // instrument and not to a panel.
                return controller.make(module, panels, ~static_cast<int32_t>(controller.get(module, 1)));
            }};
}

Setting MorphSetting() { return Rounded(InstrWordSetting("Morph Control", &TInstr::mMorphCtrl)); }
Setting SustainSetting(const char* name) { return VoiceSetting<SetSustainCtrlCmd>(name, &TInstr::mSustainCtrl); }
Setting HoldSetting(const char* name) { return VoiceSetting<SetHoldCtrlCmd>(name, &TInstr::mHoldCtrl); }

// ---- Menus that do something

ControlEventHandler BindActions(int32_t id, const char* caption, std::function<void(TInstr&, int32_t index)> act) {
    // No choice is stored, so the caption stays fixed. The action gets the position of the chosen
    // item, not its id, and so depends on the order of the menu's items.
    return BindChoices(
        id, [caption](TSModul&, ButtonMenuControl& button) { button.SetText(caption); },
        [act](TSModul& module, const MenuChoice& choice) { act(*module.mpInstr, choice.index); });
}

ControlEventHandler BindAllControls(int32_t id, bool on) {
    return BindActions(id, on ? "ALL" : "NONE", [on](TInstr& instrument, int32_t index) {
        // In the order of the menu's items: position 2, for one, calls SetMidiInActiveAll. The
        // setters run on the instrument directly, with no command made here.
        constexpr void (TInstr::*kOptions[])(bool) = {&TInstr::SetIncrementalAll, &TInstr::SetSoftTakeoverAll,
                                                      &TInstr::SetMidiInActiveAll, &TInstr::SetPanelToMidiAll,
                                                      &TInstr::SetRemoteToMidiAll};
        (instrument.*kOptions[index])(on);
    });
}

void RearrangeIds(TInstr& instrument, int32_t action) {
    enum { kUp, kDown, kCompress, kSortAndCompress };
    if (action == kUp) instrument.mEnsemble->MoveAutomationInstrumentUp(&instrument);
    if (action == kDown) instrument.mEnsemble->MoveAutomationInstrumentDown(&instrument);
    if (action == kCompress) instrument.CompressAutomationIds();
    if (action == kSortAndCompress) instrument.SortAndCompressAutomationIds();
    // Last, so that the host is told when the new numbering is complete.
    instrument.mEnsemble->mApp->NotifyHostParametersChanged();
}

Setting HideNameSetting() {
    return OnOffSetting(
        "Hide Name In Automation", [](TSModul& module) -> bool { return module.mpInstr->mHideNameInAutomation; },
        [](TSModul& module, bool on) {
            module.mpInstr->SetHideNameInAutomation(on);
            module.mpEnsemble->mApp->NotifyHostParametersChanged();
        });
}

Setting MaxIdSetting() {
    return CommandSetting([](TSModul& module) { return module.mpInstr->mMaxAutomationId; },
                          [](TSModul* module, int32_t id) {
                              TInstr* const instrument = module->mpInstr;
                              return new SetMaxNumAutomationParametersCmd(instrument, instrument->mMaxAutomationId, id);
                          });
}

// ---- The pages

enum SharedId : int32_t { kInDevice = 22, kOscSource = 23, kOscTarget = 28, kDelete = 55, kLinks = 56, kPath = 58 };

Bindings WithInputAndOsc(Bindings more) {
    // These ids are the same on both forms. A page's own ControlId must therefore stay clear of
    // 22, 23, 28, 55, 56 and 58.
    more.insert(more.end(), {BindDevice(kInDevice, kMidiIn), BindOscSources(kOscSource), BindOscTargets(kOscTarget),
                             BindLinkList(kLinks, kDelete, kPath, kOscLinks)});
    return more;
}

namespace OfInstrument {
enum ControlId : int32_t {
    kAllOn = 6,
    kAllOff = 9,
    kNoteShift = 11,
    kLowerNote = 15,
    kSustain = 17,
    kHold = 19,
    kMorph = 21,
    kSustainOn = 24,
    kIds = 26,
    kHoldOn = 27,
    kHideName = 29,
    kMorphOn = 30,
    kUpperNote = 36,
    kInChannel = 42,
    kOutChannel = 43,
    kOutDevice = 44,
    kMaxId = 45,
    kHighestId = 62,
    kBaseId = 66,
};
// Each controller has a switch and a field on one word, so switching Sustain off turns the word
// behind its field negative. For a voice slave the controls named in EnableIf are disabled, in
// line with VoiceSetting, which makes no command for one; Morph and Note Shift do not use
// VoiceSetting and stay usable.
const PageTable kPage{
    {FormId::kConnectionsInstrument,
     WithInputAndOsc({
         BindReceiveChannel(kInChannel),
         BindField(kUpperNote, VoiceSetting<SetUpperNoteLimitCmd>("Upper Note Limit", &TInstr::mUpperNoteLimit)),
         BindField(kLowerNote, VoiceSetting<SetLowerNoteLimitCmd>("Lower Note Limit", &TInstr::mLowerNoteLimit)),
         BindField(kNoteShift, InstrEventSetting("Note Shift", &TInstr::mTranspose, &TInstr::SetTranspose)),
         BindSwitch(kSustainOn, Activity(SustainSetting("Sustain Control Activity"))),
         BindField(kSustain, SustainSetting("Sustain Control")),
         BindSwitch(kHoldOn, Activity(HoldSetting("Hold Control Activity"))),
         BindField(kHold, HoldSetting("Hold Control")),
         BindSwitch(kMorphOn, Activity(MorphSetting())),
         BindField(kMorph, MorphSetting()),
         EnableIf({kInChannel, kUpperNote, kLowerNote, kSustainOn, kSustain, kHoldOn, kHold}, LeadsItsVoices),
         BindAllControls(kAllOn, true),
         BindAllControls(kAllOff, false),
         BindDevice(kOutDevice, kMidiOut),
         BindField(kOutChannel, InstrEventSetting(
                                    "Send Channel", [](TInstr& instrument) { return instrument.GetSendChannel() + 1; },
                                    &TInstr::SetSendChannel)),
         BindSwitch(kHideName, HideNameSetting()),
         BindActions(kIds, "IDs", RearrangeIds),
         BindField(kMaxId, MaxIdSetting()),
         ShowText(kBaseId, [](TSModul& module) { return std::to_string(module.mpInstr->mAutomationBase); }),
         ShowText(kHighestId, [](TSModul& module) { return std::to_string(module.mpInstr->GetHighestMappedId()); }),
     })}};
}  // namespace OfInstrument

namespace OfEnsemble {
enum ControlId : int32_t { kExternalSync = 6, kMorphOn = 7, kInChannel = 43, kMorph = 45 };

Setting ExternalSyncSetting() {
    return CommandSetting([](TSModul& root) -> bool { return root.mpEnsemble->mAudioEngine->mExternalSync; },
                          [](TSModul*, bool) {
                              // A toggle in the host: the wanted value goes unused and the state
                              // is read back from the audio engine. No command is returned, so
                              // undo has nothing to take back.
                              GetViewHost().ToggleExternalSync();
                              return nullptr;
                          });
}

const PageTable kPage{{FormId::kConnectionsEnsemble,
                       WithInputAndOsc({BindReceiveChannel(kInChannel), BindSwitch(kMorphOn, Activity(MorphSetting())),
                                        BindField(kMorph, MorphSetting()),
                                        MayRefuse(BindSwitch(kExternalSync, ExternalSyncSetting()))})}};
}  // namespace OfEnsemble

}  // namespace InstrumentConnections
