/*
 * Builds the two menus with which a module's header connects its ports and its MIDI, and carries
 * out what is chosen. BuildInMenu and BuildOutMenu collect the possible partners and add an entry
 * for each, marked when it is connected; Append stores the action of the entry in mChoices and
 * gives the item its number, by which Choose finds it again. The actions toggle wires and internal
 * connections or set channels, mostly as named groups in the ensemble's command history. Items and
 * mChoices belong together and are always cleared together, and the actions hold bare pointers to
 * ports and parameters, so a menu is good only as long as these exist.
 */
#include "views/panel/HeaderConnections.h"

#include <algorithm>

#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/ICSendTargets.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/menus/PopupMenu.h"

using ZA::PVX::PopupMenu;

// The menu's own channel numbers: 1 to 16, 0 for off and -1 for omni. The instrument counts from
// 0, so the functions below convert by one.
constexpr int32_t kNumChannels = 16, kOmni = -1;

bool HeaderConnections::IsVoiceSlave() const {
    const InstrVoicesSlave* slave = mpModule->mpInstr->mVoicesSlave;
    // The slave object alone does not make a slave; it needs a master too.
    return slave && slave->mpMaster;
}

// ---- Entries

void HeaderConnections::Append(Menu& menu, const std::string& text, bool isConnected, std::function<void()> choice) {
    mChoices.push_back(std::move(choice));
    // The number is the size after the push, so the first entry gets 1. That leaves 0 for items
    // that only open a submenu, which Choose ignores.
    const int32_t item = menu.AppendItem(text, static_cast<intptr_t>(mChoices.size()));
    menu.SetItemState(item, isConnected ? ZA::PVX::kMarked : ZA::PVX::kUnmarked);
}

PopupMenu& HeaderConnections::AppendSubmenu(Menu& menu, const std::string& text) {
    auto* submenu = new PopupMenu;
    menu.SetSubmenu(menu.AppendItem(text, 0), submenu);
    return *submenu;
}

void HeaderConnections::Choose(intptr_t id) {
    if (id <= 0 || id > static_cast<intptr_t>(mChoices.size())) return;
    const auto choice = mChoices[id - 1];  // the menu may be built anew meanwhile
    choice();
}

// ---- Wires

static std::vector<TSModul*> CollectNeighbours(const TSModul* structure, int32_t terminal) {
    std::vector<TSModul*> modules;
    for (int32_t i = 0; i < structure->mNumChildren; ++i) {
        TSModul* child = structure->mppChild[i];
        if (child->mType == ModuleType::kInstrument || child->mType == terminal) modules.push_back(child);
    }
    std::stable_sort(modules.begin(), modules.end(), CompareModulesByName);
    return modules;
}

HeaderConnections::Ends HeaderConnections::CollectSources(const TSModul* structure) {
    Ends ends;
    // Seen from inside the structure, an audio input is a source: it has out ports that feed the
    // others. An End has only its output set here, and only its input in CollectDestinations.
    for (TSModul* module : CollectNeighbours(structure, ModuleType::kAudioIn))
        for (int32_t i = 0; i < module->mNumOutPorts; ++i)
            ends.push_back(
                {module->mName.Text() + " - " + module->mppOutPort[i]->mLabel.Text(), nullptr, module->mppOutPort[i]});
    return ends;
}

HeaderConnections::Ends HeaderConnections::CollectDestinations(const TSModul* structure) {
    Ends ends;
    for (TSModul* module : CollectNeighbours(structure, ModuleType::kAudioOut))
        for (int32_t i = 0; i < module->mNumInPorts; ++i)
            ends.push_back(
                {module->mName.Text() + " - " + module->mppInPort[i]->mLabel.Text(), module->mppInPort[i], nullptr});
    return ends;
}

static bool IsWired(const TInPort* input, const TOutPort* output) { return input->mpWire && input->mpSource == output; }

void HeaderConnections::AppendInput(Menu& menu, const std::string& text, TInPort* input, const Ends& sources) {
    Menu& submenu = AppendSubmenu(menu, text);
    for (const End& end : sources) {
        TOutPort* output = end.output;
        // Ports that do not fit are left out rather than shown unmarked, so the submenu can end up
        // empty.
        if (input->CanConnectFrom(output))
            Append(submenu, end.label, IsWired(input, output), [=, this] { ToggleWire(input, output); });
    }
}

void HeaderConnections::AppendOutput(Menu& menu, const std::string& text, TOutPort* output, const Ends& destinations) {
    Menu& submenu = AppendSubmenu(menu, text);
    for (const End& end : destinations) {
        TInPort* input = end.input;
        // The question goes to the input here too, as in AppendInput; only the roles of the fixed
        // port and the listed one are swapped.
        if (input->CanConnectFrom(output))
            Append(submenu, end.label, IsWired(input, output), [=, this] { ToggleWire(input, output); });
    }
}

void HeaderConnections::ToggleWire(TInPort* input, TOutPort* output) {
    // Looks at the wire as it is now, not at the mark that the menu was built with.
    if (!IsWired(input, output)) {
        input->Connect(output, true);
        return;
    }
    CommandManager& history = *mpModule->mpEnsemble->mCommandManager;
    RunGroup(history, "Delete Wire", [&] { RemoveWire(input, output, true, false); });
}

// ---- MIDI

void HeaderConnections::AppendChannels(Menu& menu, int32_t current, bool hasOmni,
                                       const std::function<void(int32_t)>& choose) {
    const auto append = [&](const std::string& text, int32_t channel) {
        // The inner lambda takes its own copy of choose, which it needs: the function passed in is
        // a temporary of the caller and gone by the time that an entry is chosen.
        Append(menu, text, channel == current, [=] { choose(channel); });
    };
    append("Off", 0);
    menu.AppendSeparator();
    for (int32_t channel = 1; channel <= kNumChannels; ++channel) append(std::to_string(channel), channel);
    // Only receiving knows omni; an instrument sends on one channel.
    if (!hasOmni) return;
    menu.AppendSeparator();
    append("Omni", kOmni);
}

void HeaderConnections::SetReceiveChannel(int32_t channel) {
    TInstr* instrument = mpModule->mpInstr;
    // Both numbers count from 1 with 0 for omni. With mReceiveChannel at 2, current is 3; choosing
    // 5 makes stored 5, and choosing omni makes it 0.
    const int32_t stored = channel == kOmni ? 0 : channel, current = instrument->mReceiveChannel + 1;
    // Off only switches the input off and leaves the channel as it was, so choosing that channel
    // again just switches it back on. A voice slave's switch is not touched.
    const bool switches = !IsVoiceSlave() && bool(instrument->mMidiInActive) != (channel != 0);
    const bool changes = channel != 0 && stored != current;
    // Choosing what is already set must not leave an empty group in the history.
    if (!switches && !changes) return;
    CommandManager& history = *mpModule->mpEnsemble->mCommandManager;
    RunGroup(history, channel == kOmni ? "Receive Omni" : "Receive Channel", [&] {
        if (switches) history.Execute(new SetMidiInActiveCmd(instrument, instrument->mMidiInActive, channel != 0));
        if (changes) history.Execute(new SetReceiveChannelCmd(instrument, current, stored));
    });
}

void HeaderConnections::SetSendChannel(int32_t channel) {
    TInstr* instrument = mpModule->mpInstr;
    const int32_t current = instrument->GetSendChannel() + 1;
    // As with receiving, off keeps the channel. With sending off and channel 4 stored, choosing 4
    // only switches, while choosing 7 switches and changes in one group.
    const bool switches = bool(instrument->mMidiOutActive) != (channel != 0),
               changes = channel != 0 && channel != current;
    if (!switches && !changes) return;
    CommandManager& history = *mpModule->mpEnsemble->mCommandManager;
    RunGroup(history, "Send Channel", [&] {
        if (switches) history.Execute(new SetMidiOutActiveCmd(instrument, instrument->mMidiOutActive, channel != 0));
        if (changes) history.Execute(new SetSendChannelCmd(instrument, current, channel));
    });
}

// Every instrument that may send notes and controllers to this one, or take them from it.
void HeaderConnections::AppendInstruments(Menu& menu, bool isSource) {
    std::vector<TSModul*> instruments;
    CollectInstrumentsTree(mpModule->mpEnsemble->mRoot, instruments);
    std::stable_sort(instruments.begin(), instruments.end(), CompareModulesByName);
    TSrcVar* own = mpModule->mpParamX;
    if (!own) return;
    ConnectionEntryList list;
    // One list of the module's own connections serves for the marks of all entries; the flag picks
    // the direction, and each instrument is then looked up in it.
    own->ListConnections(list, !isSource);
    for (TSModul* other : instruments) {
        const bool isSlave = other->mpInstr->mVoicesSlave && other->mpInstr->mVoicesSlave->mpMaster;
        // The ensemble itself is not offered as a sender, nor a voice slave as a receiver.
        // Instruments without the parameter have nothing to connect.
        if (!other->mpParamX || (isSource ? other->IsEnsembleRoot() : isSlave)) continue;
        TSrcVar *sender = isSource ? other->mpParamX : own, *receiver = isSource ? own : other->mpParamX;
        const bool isConnected = isSource ? sender->IsSenderInList(list) : receiver->IsReceiverInList(list);
        Append(menu, other->mName.Text() + (other == mpModule ? " <self>" : ""), isConnected,
               [=, this] { ToggleInternal(sender, receiver, isConnected); });
    }
}

void HeaderConnections::ToggleInternal(TSrcVar* sender, TSrcVar* receiver, bool isConnected) {
    CommandManager& history = *mpModule->mpEnsemble->mCommandManager;
    // The name and the action follow the same flag, so the history tells which of the two was
    // done.
    RunGroup(history, isConnected ? "Delete Internal Instrument Connection" : "Add Internal Instrument Connection",
             [&] {
                 if (isConnected)
                     DisconnectParams(sender, receiver, true);
                 else
                     ConnectParams(sender, receiver, true);
             });
}

// ---- The two menus

void HeaderConnections::BuildInMenu(Menu& menu) {
    menu.RemoveAllItems();
    mChoices.clear();
    if (mpModule->IsEnsembleRoot()) {  // what the sound device brings in
        // The ensemble has no neighbours to be wired to. Its entries are the out ports of its own
        // audio input module, each with the inputs inside that it can feed, which is why an In
        // menu uses AppendOutput here. Without such a module there are none.
        const Ends destinations = CollectDestinations(mpModule);
        if (const TSModul* device = mpModule->FindByType(ModuleType::kAudioIn))
            for (int32_t i = 0; i < device->mNumOutPorts; ++i)
                AppendOutput(menu, device->mName.Text() + " - " + device->mppOutPort[i]->mLabel.Text(),
                             device->mppOutPort[i], destinations);
    } else {
        // The partners are the instruments beside the module and the audio inputs of the structure
        // around them.
        const Ends sources = CollectSources(mpModule->mpParent);
        for (int32_t i = 0; i < mpModule->mNumInPorts; ++i)
            AppendInput(menu, mpModule->mppInPort[i]->mLabel.Text(), mpModule->mppInPort[i], sources);
    }
    // A voice slave gets no MIDI entries for receiving, while BuildOutMenu still offers it the
    // ones for sending.
    if (IsVoiceSlave()) return;
    if (menu.GetItemCount() > 0) menu.AppendSeparator();
    const TInstr* instrument = mpModule->mpInstr;
    // A negative channel means omni; 0 is shown as 1. While the input is inactive, the mark goes
    // to "Off" whatever channel is stored.
    const int32_t channel = instrument->mReceiveChannel < 0 ? kOmni : instrument->mReceiveChannel + 1;
    AppendChannels(AppendSubmenu(menu, "Ext. MIDI"), instrument->mMidiInActive ? channel : 0, true,
                   [this](int32_t n) { SetReceiveChannel(n); });
    AppendInstruments(AppendSubmenu(menu, "Int. MIDI"), true);
}

void HeaderConnections::BuildOutMenu(Menu& menu) {
    menu.RemoveAllItems();
    mChoices.clear();
    if (mpModule->IsEnsembleRoot()) {  // what the sound device plays
        // The mirror image of the In menu: the in ports of the ensemble's audio output module,
        // each with the sources inside that can feed it.
        const Ends sources = CollectSources(mpModule);
        if (const TSModul* device = mpModule->FindByType(ModuleType::kAudioOut))
            for (int32_t i = 0; i < device->mNumInPorts; ++i)
                AppendInput(menu, device->mName.Text() + " - " + device->mppInPort[i]->mLabel.Text(),
                            device->mppInPort[i], sources);
        // The ensemble's Out menu ends here, without MIDI entries; its In menu does have them.
        return;
    }
    const Ends destinations = CollectDestinations(mpModule->mpParent);
    for (int32_t i = 0; i < mpModule->mNumOutPorts; ++i)
        AppendOutput(menu, mpModule->mppOutPort[i]->mLabel.Text(), mpModule->mppOutPort[i], destinations);
    // A module without ports starts with the MIDI entries, and a line above them would separate
    // nothing.
    if (menu.GetItemCount() > 0) menu.AppendSeparator();
    const TInstr* instrument = mpModule->mpInstr;
    AppendChannels(AppendSubmenu(menu, "Ext. MIDI"), instrument->mMidiOutActive ? instrument->GetSendChannel() + 1 : 0,
                   false, [this](int32_t n) { SetSendChannel(n); });
    AppendInstruments(AppendSubmenu(menu, "Int. MIDI"), false);
}
