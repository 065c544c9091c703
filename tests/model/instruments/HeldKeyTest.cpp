// Everything that can change while a key is down. Whatever it is, the key's end is the end of all that it started: in
// the instrument, in its voice slave, in the instrument that is connected with it, and on the MIDI gear.
#include <gtest/gtest.h>

#include <array>
#include <functional>
#include <set>

#include "core/bridge/K5XUndoManager.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/K5XData.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/OwnMidiPort.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ListCtrlData.h"
#include "platform/midi/MidiSystem.h"
#include "support/sound/CoreStructures.h"
#include "support/sound/HeardDocument.h"
#include "uia/Events.h"

namespace {

// Controllers 64 and 66 are sustain and sostenuto in the MIDI standard. The keys come in on port 1
// while the Stage's output port is 0, so the two can't be mistaken for each other.
constexpr int32_t kPort = 1, kKey = 60, kSustain = 64, kHold = 66;
// In gate mode the button is on for as long as something holds it. In toggle mode a press turns it
// over and letting go changes nothing.
constexpr int32_t kGateMode = 2, kToggleMode = 3;  // of a button

// One document in which a single key starts something on every route: the player gets it over
// MIDI, the slave through its master, and the other instrument and its controls over connections.
// Sounding() names whatever is still on, so a test can simply ask for an empty text.
struct Stage {
    Stage() {
        doc.host.onMidiOut = [this](const MidiRecord& message) {
            const Gear note{message.port, message.status & 15, message.data1};
            // A note on with velocity 0 is a note off. It fails this condition and is caught by
            // the next one, since 0x90 & 0xE0 is 0x80, just as for a real note off. Controllers
            // pass both by: 0xB0 & 0xE0 is 0xA0.
            if ((message.status & 0xF0) == 0x90 && message.data2 > 0)
                gear.insert(note);
            else if ((message.status & 0xE0) == 0x80)
                gear.erase(note);
        };
        doc.ensemble.mMidiOutPorts[0] = 0;
        doc.ensemble.mNumMidiOutPorts = 1;
        for (TInstr* instrument : {&player, &slave, &other}) {
            instrument->SetVoices(2);
            AddGate("Gate", *instrument);
        }
        // The player has three of the five gates. The selected one has to be added last, because
        // it is fetched with gates.back().
        AddGate("ST Gate", player);
        AddGate("Sel. Gate", player);
        selected = gates.back();
        selected->SetNoteNumber(kKey);
        button->SetMode(2);  // pressed as long as the key
        button->SetMidiRemote(true);
        button->SetRemoteType(TSModul::kNoteRemote);
        button->SetNoteNumber(kKey);
        // With this the button plays a note of its own on the gear, which has to end with the
        // button and not with a voice.
        button->SetPanelToMidi(true);
        for (TSModul* remote : {pedalled, pressured}) {
            remote->SetMode(kGateMode);
            remote->SetMidiRemote(true);
        }
        // The number means a controller for this button and a key for the one that follows
        // pressure, so pedal, note and pressure each press a different button.
        pedalled->SetNoteNumber(kSustain);
        pressured->SetRemoteType(TSModul::kPressureRemote);
        pressured->SetNoteNumber(kKey);
        slave.mVoicesSlave->SetMaster(&player, false);
        // Send channels of their own keep the notes of the slave and of the other instrument apart
        // from the player's in gear.
        slave.SetSendChannel(3, kGuiContext);
        other.mMidiInActive = 0;  // hears the player only
        other.SetSendChannel(4, kGuiContext);
        ConnectParams(player.mModule->mpParamX, other.mModule->mpParamX, false);
        // Nothing is wired behind the IC Send, so this flag and not a listener keeps it running.
        icSend->mAlwaysActive = true;
        doc.Wire(selected, 0, icSend, 0);
        connected->SetMode(kGateMode);
        for (TSModul* target : {icReceive, connected}) ConnectParams(icSend->mpParamX, target->mpParamX, false);
        // The snapshot gets a shift of 7 while the player goes back to 0. Recalling it under a
        // held key therefore changes the shift, as one of the changes below needs.
        player.SetTranspose(7, kGuiContext);
        player.StoreSnapshot(0, "Shifted", false, 0, kGuiContext);
        player.SetTranspose(0, kGuiContext);
        Update();
        // The undo loops run until the history is empty. Without this line they would take the
        // Stage itself apart and not just the change.
        doc.ensemble.mCommandManager->ClearHistory();
    }
    // Gives the gate a Note module that plays on the gear while the gate is open. The pitch is the
    // number of notes so far: 1 to 3 for the plain gates, 4 for the ST Gate, 5 for the selected
    // one. With equal pitches, gear would merge notes of the same channel into one entry.
    void AddGate(const char* type, const TInstr& instrument) {
        gates.push_back(doc.Add(type, instrument.mModule));
        notes.push_back(doc.Add("Note", instrument.mModule));
        notes.back()->mAlwaysActive = true;
        doc.Wire(gates.back(), 0, notes.back(), 1);
        TSModul* const pitch = doc.Add(ModuleType::kConstant, instrument.mModule);
        pitch->SetRangeMin(static_cast<float>(notes.size()));
        doc.Wire(pitch, 0, notes.back(), 0);
    }
    // To be called after an edit. The modules are rebuilt first, and the 64 frames then let what
    // the change has set off arrive at the gates and on the gear.
    void Update() {
        doc.ensemble.UpdateModulesFull();
        doc.Play(64);
    }
    // Plays a little after the message, so that the next line of a test already sees its effect.
    void Send(int32_t kind, int32_t number, int32_t value) {
        doc.ensemble.DispatchMidiIn(kPort, kind, 0, number, value, kGuiContext);
        doc.Play(64);
    }
    // With as much pressure.
    void Key(int32_t key, int32_t velocity) {
        // The note on comes before the pressure, and the pressure falls to 0 before the note off.
        // Pressure is thus sent only while the key is down.
        if (velocity) Send(kMidiNoteOn, key, velocity);
        Send(kMidiPolyPressure, key, velocity);
        if (!velocity) Send(kMidiNoteOff, key, 0);
    }
    // What is done through here lands in the history, where the ways with an undo can take it
    // back.
    void Do(BaseCommand* command) { doc.ensemble.mCommandManager->Execute(command); }
    // 0 stands for no pedal, so the ways that use none can make the same calls.
    void Pedal(int32_t pedal, bool down) {
        if (pedal) Send(kMidiController, pedal, down ? 127 : 0);
    }

    // Looks at both voices, since it doesn't matter which of the two the key was given.
    bool IsOpen(const TSModul& gate) const { return gate.GetOutputValue(0, 0) != 0 || gate.GetOutputValue(1, 0) != 0; }
    // What is open, pressed or played. Empty: silence.
    std::string Sounding() const {
        std::string text;
        // The number of voices is taken from the gate's memory and not assumed to be two, as some
        // changes make it one or five. A gate without memory has no outputs to read and counts as
        // closed.
        for (const TSModul* gate : gates)
            for (int32_t v = 0; gate->mpMem && v < gate->mpMem->mNumVoices; ++v)
                if (gate->GetOutputValue(v, 0) != 0)
                    text += gate->mpInstr->mModule->mName.Text() + " " + gate->mName.Text() + " " + std::to_string(v) +
                            ", ";
        // The controls are read even when a change has deleted them. That works as long as the
        // history holds them for an undo, so changes that empty the history must leave these
        // modules alone.
        if (button->mpParamX->value != 0) text += "button, ";
        if (pedalled->mpParamX->value != 0) text += "button of the pedal, ";
        if (pressured->mpParamX->value != 0) text += "button of the pressure, ";
        if (icReceive->mpParamX->value != 0) text += "IC Receive, ";
        if (connected->mpParamX->value != 0) text += "button that the IC Send presses, ";
        // Port 0, channel 3 and note 1 give "port 0/3:1, ", which tells in a failure which
        // instrument and which Note module were left on.
        for (const auto& [port, channel, note] : gear)
            text += "port " + std::to_string(port) + "/" + std::to_string(channel) + ":" + std::to_string(note) + ", ";
        return text;
    }

    using Gear = std::tuple<int32_t, int32_t, int32_t>;
    // A set and no counter: one note off ends a note however often it was struck, and one on
    // another port or channel doesn't end it. Declared before doc and so destroyed after it,
    // because the host's callback writes here and may still be called while the document goes.
    std::set<Gear> gear;  // notes that sound there
    // Must stay above the instruments and modules below, whose initialisers call doc.Add in the
    // order of declaration.
    TestDocument doc;
    TInstr& player = *doc.Add("Instrument")->mpInstr;
    TInstr& slave = *doc.Add("Instrument")->mpInstr;
    TInstr& other = *doc.Add("Instrument")->mpInstr;
    TSModul* selected = nullptr;
    TSModul *button = doc.Add("Button", player.mModule), *pedalled = doc.Add("Button", player.mModule),
            *pressured = doc.Add("Button", player.mModule);
    TSModul *icSend = doc.Add("IC Send", player.mModule), *icReceive = doc.Add("IC Receive", other.mModule);
    TSModul* connected = doc.Add("Button", other.mModule);
    // A change that destroys the gates has to empty this list. The test takes an empty list as the
    // sign that no module of the Stage may be touched any more.
    std::vector<TSModul*> gates, notes;
};

// A plain function pointer, so a change can't capture anything and has just the Stage to work on.
struct Change {
    const char* name;
    void (*make)(Stage& s);
};

// Each change meets a fresh Stage on which the key or its pedal holds notes. The first one does
// nothing and shows that the notes end when nobody interferes.
const Change kChanges[] = {
    {"nothing", [](Stage&) {}},
    {"note shift", [](Stage& s) { s.player.SetTranspose(12, kGuiContext); }},
    {"note shift of the slave", [](Stage& s) { s.slave.SetTranspose(-5, kGuiContext); }},
    {"lower limit", [](Stage& s) { s.Do(new SetLowerNoteLimitCmd(&s.player, 0, 70)); }},
    {"upper limit", [](Stage& s) { s.Do(new SetUpperNoteLimitCmd(&s.player, 127, 50)); }},
    {"snapshot with another shift", [](Stage& s) { s.player.RecallSnapshot(0, kGuiContext); }},
    {"MIDI in off", [](Stage& s) { s.Do(new SetMidiInActiveCmd(&s.player, 1, 0)); }},
    {"input port",
     [](Stage& s) {
         // The key was pressed on port 1, so after this its note off comes from a port that the
         // player no longer listens to. It has to end the note all the same.
         s.player.mAllMidiInPorts = 0;
         s.player.mMidiInPort = 5;
     }},
    {"receive channel", [](Stage& s) { s.Do(new SetReceiveChannelCmd(&s.player, 1, 9)); }},
    {"sustain controller", [](Stage& s) { s.Do(new SetSustainCtrlCmd(&s.player, kSustain, 20)); }},
    {"hold controller", [](Stage& s) { s.Do(new SetHoldCtrlCmd(&s.player, kHold, 21)); }},
    {"MIDI out off", [](Stage& s) { s.Do(new SetMidiOutActiveCmd(&s.player, 1, 0)); }},
    {"output port",
     [](Stage& s) {
         // The notes began on port 0. Their ends must go there too and not to port 3, or gear
         // keeps the old entries.
         s.player.mAllMidiOutPorts = 0;
         s.player.mMidiOutPort = 3;
     }},
    {"send channel", [](Stage& s) { s.Do(new SetSendChannelCmd(&s.player, 1, 7)); }},
    {"one voice", [](Stage& s) { s.Do(new SetNumVoicesUndoCmd(&s.player, 2, 1)); }},
    {"one voice for two keys",
     [](Stage& s) {
         // Now both voices are taken. One of two held keys loses its voice, and 65 is let go while
         // kKey is still down.
         s.Send(kMidiNoteOn, 65, 100);
         s.Do(new SetNumVoicesUndoCmd(&s.player, 2, 1));
         s.Send(kMidiNoteOff, 65, 0);
     }},
    {"more voices", [](Stage& s) { s.Do(new SetNumVoicesUndoCmd(&s.player, 2, 5)); }},
    {"unison", [](Stage& s) { s.Do(new SetNumUnisonUndoCmd(&s.player, 1, 2)); }},
    {"voice assignment", [](Stage& s) { s.Do(new SetVoiceAssignCmd(&s.player, 0, VoiceAllocator::kReassign)); }},
    {"overload",
     [](Stage& s) {
         s.player.mModule->SetAutoVoiceReduction(true);
         s.doc.ensemble.ReduceVoicesAfterOverload();
     }},
    {"a master", [](Stage& s) { s.player.mVoicesSlave->SetMaster(&s.other, true); }},
    {"a free slave", [](Stage& s) { s.slave.mVoicesSlave->SetMaster(nullptr, true); }},
    {"slave deleted", [](Stage& s) { s.doc.Delete(s.slave.mModule); }},
    {"instrument deleted", [](Stage& s) { s.doc.Delete(s.player.mModule); }},
    {"receiver deleted", [](Stage& s) { s.doc.Delete(s.other.mModule); }},
    {"connection deleted",
     [](Stage& s) { DisconnectParams(s.player.mModule->mpParamX, s.other.mModule->mpParamX, true); }},
    {"note module deleted", [](Stage& s) { s.doc.Delete(s.notes[0]); }},
    {"note module deleted for good",
     [](Stage& s) {
         // Without a history nothing can bring the module back, so it is destroyed and notes[0]
         // mustn't be used again. Sounding() reads the gates and not the notes, which is what
         // makes this possible.
         s.doc.ensemble.mCommandManager->SetHistoryLimit(0);
         s.doc.Delete(s.notes[0]);
     }},
    {"IC Send deleted", [](Stage& s) { s.doc.Delete(s.icSend); }},
    {"IC Send muted", [](Stage& s) { s.Do(new SetMuteCmd(s.icSend, true)); }},
    {"IC Send left alone", [](Stage& s) { DisconnectParams(s.icSend->mpParamX, s.icReceive->mpParamX, true); }},
    {"wire deleted", [](Stage& s) { s.doc.Unwire(s.notes[0], 1); }},
    {"gate mono", [](Stage& s) { s.Do(new SetMonoCmd(s.gates[0], true)); }},
    {"gate muted", [](Stage& s) { s.Do(new SetMuteCmd(s.gates[0], true)); }},
    {"instrument muted", [](Stage& s) { s.Do(new SetMuteCmd(s.player.mModule, true)); }},
    {"solo elsewhere", [](Stage& s) { s.Do(new SetSoloCmd(s.other.mModule, true)); }},
    {"another key for the gate", [](Stage& s) { s.selected->SetNoteNumber(61); }},
    {"another key for the button", [](Stage& s) { s.button->SetNoteNumber(61); }},
    {"button is a toggle", [](Stage& s) { s.button->SetMode(3); }},
    {"button's remote off", [](Stage& s) { s.button->SetMidiRemote(false); }},
    {"button's remote is a knob", [](Stage& s) { s.button->SetRemoteType(TSModul::kControllerRemote); }},
    {"button sends no MIDI", [](Stage& s) { s.button->SetPanelToMidi(false); }},
    {"button deleted", [](Stage& s) { s.doc.Delete(s.button); }},
    {"copy of the instrument", [](Stage& s) { s.doc.Duplicate(s.player.mModule); }},
    {"another key takes the voices",
     [](Stage& s) {
         // With kKey that makes four held keys for two voices, so not all of them can keep one.
         // When they are let go, kKey is still down.
         for (const int32_t key : {71, 72, 73}) s.Send(kMidiNoteOn, key, 90);
         for (const int32_t key : {71, 72, 73}) s.Send(kMidiNoteOff, key, 0);
     }},
    {"legacy mode", [](Stage& s) { SetLegacyMode(s.doc.ensemble, s.doc.ensemble.mLegacyModeOff); }},
    {"sample rate", [](Stage& s) { s.doc.ensemble.SetSampleRate(48000, true); }},
    {"the keyboard is pulled out",
     [](Stage& s) { s.doc.ensemble.DispatchMidiIn(kPort, kMidiSystem, 15, 0, 0, kGuiContext); }},
    {"the document is closed",
     [](Stage& s) {
         // Before Clear, which destroys the modules that these pointers lead to. The empty list
         // also tells the test to stop after looking at the gear.
         s.gates.clear();
         s.doc.ensemble.Clear();
     }},
};

}  // namespace

// Each change runs twelve times: the index halved is the way, and odd ones use legacy mode. Index
// 5, for example, is way 2, kLetGoIntoSustain, in legacy mode.
TEST(HeldKey, EndsWhateverChanges) {
    // The ways differ in what holds the note when the change comes: the key, the key with a pedal,
    // or the pedal alone after the key was let go. The last two undo the change, one while the key
    // is still down and one after it has come up.
    enum Way { kKeyAlone, kSustained, kLetGoIntoSustain, kHeld, kUndone, kUndoneAfterwards, kNumWays };
    for (const Change& change : kChanges) {
        for (int i = 0; i < 2 * kNumWays; ++i) {
            const int way = i / 2;
            const bool legacy = i % 2;
            SCOPED_TRACE(std::string(change.name) + ", way " + std::to_string(way) + (legacy ? ", legacy" : ""));
            Stage s;
            if (legacy) SetLegacyMode(s.doc.ensemble, true);
            const int32_t pedal = way == kSustained || way == kLetGoIntoSustain ? kSustain : way == kHeld ? kHold : 0;
            if (pedal == kSustain) s.Pedal(pedal, true);
            s.Key(kKey, 100);
            // A sostenuto pedal holds the keys that are down at the moment it is pressed, so it
            // has to follow the key, whereas sustain goes down before it.
            if (pedal == kHold) s.Pedal(pedal, true);
            if (way == kLetGoIntoSustain) s.Key(kKey, 0);
            // If a gate were closed here, silence at the end would prove nothing about it. When
            // the key is already up, some of them may be closed, so that way is let through.
            for (const TSModul* gate : s.gates) ASSERT_TRUE(s.IsOpen(*gate) || way == kLetGoIntoSustain);
            ASSERT_TRUE(s.connected->mpParamX->value != 0 || way == kLetGoIntoSustain);
            // This holds on all ways, also when just the pedal is left to hold the notes.
            ASSERT_GE(s.gear.size(), 3u);
            change.make(s);
            // The document is empty, so there is nothing left that a note off could reach. Clear
            // itself must have ended what sounded on the gear.
            if (s.gates.empty()) {
                EXPECT_EQ(s.gear.size(), 0u);
                continue;
            }
            s.Update();
            // Goes back to the state at the end of the Stage's constructor, then rebuilds, so that
            // modules that have come back are running when they are looked at.
            const auto undo = [&s] {
                while (s.doc.ensemble.mCommandManager->CanUndo()) s.doc.Undo();
                s.Update();
            };
            if (way == kUndone) undo();
            // On that way the key came up before the change, so the pedal below is what ends the
            // note.
            if (way != kLetGoIntoSustain) s.Key(kKey, 0);
            s.Pedal(pedal, false);
            // What was deleted or muted under the held key comes back when nobody holds it any
            // more, and must not come back open or pressed.
            if (way == kUndoneAfterwards) undo();
            EXPECT_EQ(s.Sounding(), "");
            // A voice or control that was left in a wrong state may show only with the next key.
            // 61 is also the key that two of the changes give to the selected gate and to the
            // button.
            s.Key(kKey + 1, 100);
            s.Key(kKey + 1, 0);
            EXPECT_EQ(s.Sounding(), "") << "a key that was played afterwards";
        }
    }
}

// The gate goes through a distributor, and the recalled snapshot turns the distributor away from
// the envelope while the key is down. No note off is ever sent here, so the envelope has to learn
// of the end from the turn itself.
TEST(HeldKey, EndsInAnEnvelopeThatASnapshotLeadsItAwayFrom) {
    for (const bool legacy : {false, true}) {
        HeardDocument doc;
        SetLegacyMode(doc.ensemble, legacy);
        TSModul *const instrument = doc.Instrument(1), *const ways = doc.Add(ModuleType::kDistributor, instrument);
        // The numbers are position and count, first for inputs and then for outputs: no input
        // more, one output more at the end. That second output is the way that leads nowhere.
        doc.ensemble.mCommandManager->Execute(new PortBlockCreateCommand(ways, 2, 0, ways->mNumOutPorts, 1));
        TSModul *const position = doc.Add("Fader", instrument), *const envelope = doc.Add("ADSR - Env", instrument);
        doc.Wire(position, 0, ways, 0);
        doc.Wire(doc.Add("Gate", instrument), 0, ways, 1);
        doc.Wire(ways, 0, envelope, 0);
        // Keeps the envelope up while its gate is open, so that a fall to 0 can't be mere decay.
        doc.Wire(doc.Constant(1, instrument), 0, envelope, 3);
        doc.Hear(envelope);
        position->mpParamX->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
        // Stored with the fader at 1, on the second way. The fader then returns to 0, so that the
        // key opens the envelope on the first.
        instrument->mpInstr->StoreSnapshot(0, "Elsewhere", false, 0, kGuiContext);
        position->mpParamX->SetNormalizedValue(0, TSrcVar::kToAll, kGuiContext);
        doc.ensemble.DispatchMidiIn(kPort, kMidiNoteOn, 0, kKey, 127, kGuiContext);
        EXPECT_GT(doc.Play(2000).back(), 0.9f);
        instrument->mpInstr->RecallSnapshot(0, kGuiContext);
        EXPECT_NEAR(doc.Play(2000).back(), 0, 1e-6);
    }
}

// Deleting the gate is the only end that the note gets. The envelope hears of it through whatever
// modules lie between, so each of them has to pass the 0 on.
TEST(HeldKey, EndsBehindModulesThatPassItsGateOn) {
    // The number beside each name is the output from which the chain goes on. Iteration and Order
    // are tried in both orders.
    const std::vector<std::pair<const char*, int32_t>> chains[] = {
        {{"M", 0}}, {{"Order", 2}}, {{"Iteration", 0}, {"Order", 2}}, {{"Order", 2}, {"Iteration", 0}}};
    for (const auto& [legacy, newRate] : {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
        for (const auto& chain : chains) {
            SCOPED_TRACE(std::string(chain.front().first) + (legacy ? ", legacy" : "") + (newRate ? ", new rate" : ""));
            HeardDocument doc;
            SetLegacyMode(doc.ensemble, legacy);
            TSModul *instrument = doc.Instrument(2), *gate = doc.Add("Gate", instrument);
            TSModul *last = gate, *envelope = doc.Add("ADSR - Env", instrument);
            int32_t output = 0;
            // Wires the end of the chain to the next module's input 0 and then moves the end
            // there. For Order 2, Iteration 0 that is gate 0 to Order, Order's output 2 to
            // Iteration, and Iteration's output 0 to the combiner.
            const auto append = [&](TSModul* next, int32_t itsOutput) {
                doc.Wire(last, output, next, 0);
                if (next->mType == ModuleType::kIteration) next->SetLimitSpeed(true);
                last = next;
                output = itsOutput;
            };
            for (const auto& [name, itsOutput] : chain) append(doc.Add(name, instrument), itsOutput);
            TSModul* combiner = doc.Add(ModuleType::kEventVoiceCombiner, instrument);
            append(combiner, 0);
            append(envelope, 0);
            doc.Wire(doc.Constant(1, instrument), 0, envelope, 3);
            doc.Hear(envelope);
            doc.ensemble.DispatchMidiIn(kPort, kMidiNoteOn, 0, kKey, 127, kGuiContext);
            ASSERT_GT(doc.Heard(), 0);
            // A new sample rate alone mustn't end a held note. Were the combiner at 0 already, the
            // silence after the deletion would prove nothing.
            if (newRate) {
                doc.ensemble.SetSampleRate(48000, true);
                doc.Play(1000);
                EXPECT_GT(combiner->GetOutputValue(0, 0), 0);
            }
            // The key stays down. What closes the envelope can only be the gate's disappearance.
            doc.Delete(gate);
            doc.Play(1000);
            EXPECT_LT(doc.Heard(), 1e-6f);
        }
    }
}

// Some edits also take away all that keeps the sender running.
TEST(HeldKey, EndsElsewhereWhateverGoesBetween) {
    // The gate runs through a core cell and a merge to the IC Send, and from there over a
    // connection to a receiver outside the instrument. An edit that breaks this path, or stops it,
    // must still let the receiver return to 0.
    struct Way {
        HeardDocument doc;
        TSModul *instrument = doc.Instrument(1), *gate = doc.Add("Gate", instrument),
                *cell = doc.Add(ModuleType::kEventCoreCell, instrument), *merge = doc.Add("M", instrument),
                *send = doc.Add("IC Send", instrument), *receive = doc.Add("IC Receive");
        void EditCell(const std::function<void(const ZA::SDI::Structure&)>& edit) {
            // Edits inside the cell go through the cell's own undo manager, as one gesture, and
            // not through the ensemble's command manager.
            const auto root = cell->mpK5XData->mInstrument.GetRootStructure();
            TestCore::Gesture(*cell->mpK5XData->mpUndoManager, [&] { edit(root); });
        }
        void Mute(bool on) { doc.ensemble.mCommandManager->Execute(new SetMuteCmd(instrument, on)); }
        // Letting go is a note on with velocity 0. The 64 frames carry the value along the whole
        // path to the receiver.
        void Key(bool down) {
            doc.ensemble.DispatchMidiIn(kPort, kMidiNoteOn, 0, kKey, down ? 127 : 0, kGuiContext);
            doc.Play(64);
        }
    };
    constexpr std::pair<const char*, void (*)(Way&)> kEdits[] = {
        {"mute the gate", [](Way& w) { w.doc.ensemble.mCommandManager->Execute(new SetMuteCmd(w.gate, true)); }},
        {"delete the cell", [](Way& w) { w.doc.Delete(w.cell); }},
        {"delete the cell with the sender",
         [](Way& w) {
             // Both are deleted in one step, so the sender is gone as well when the end of the
             // gate would have to pass through it. The receiver stays and must not keep its 1.
             for (TSModul* module : {w.cell, w.send}) module->Select();
             DeleteSelection(*w.instrument);
         }},
        {"remove the pin that is heard",
         [](Way& w) {
             // Index 1 is the second output, the one that doc.Hear listens to. The wire to the
             // sender hangs on the first, so the path stays whole and just the listener goes.
             w.EditCell([](const auto& root) { TestCore::Delete(root.GetModules(ZA::SD::kOutputPin)[1]); });
         }},
        {"redo a mute", [](Way& w) { w.doc.Redo(); }},
    };
    for (const auto& [name, edit] : kEdits) {
        Way w;
        // One input is led to two outputs: the first feeds the sender, the second is what is
        // heard.
        w.EditCell([](const auto& root) { TestCore::BuildFromText(root, "g = In ()  Out (g)  Out (g)", false); });
        // The cell is compiled in the background. Waiting and then giving the ensemble an idle
        // call comes before the wiring, so that the wires and the key meet the finished cell.
        w.doc.ensemble.mCoreStudio->WaitUntilCompilerIdle();
        w.doc.ensemble.OnIdle();
        w.doc.Wire(w.gate, 0, w.cell, 0);
        w.doc.Wire(w.cell, 0, w.merge, 0);
        w.doc.Wire(w.merge, 0, w.send, 0);
        w.doc.Hear(w.cell, 1);
        ConnectParams(w.send->mpParamX, w.receive->mpParamX, false);
        // Muting and undoing at once leaves a mute that can be redone, which the last edit does
        // under the held key. The command must be the last one before the key, as a new one would
        // drop what can be redone.
        w.Mute(true);
        w.doc.Undo();
        w.Key(true);
        // Makes sure that the key has got through before the edit; otherwise the 0 at the end
        // would be there from the start.
        EXPECT_EQ(w.receive->mpParamX->value, 1) << name;
        edit(w);
        w.Key(false);
        EXPECT_EQ(w.receive->mpParamX->value, 0) << name;
    }
}

// What chooses a way may say nothing when it is turned. A gate ends on every way all the same; what a fader has sent
// stays.
TEST(HeldKey, EndsOnEveryWayThatItHasTaken) {
    // Input 0 chooses the way and the inputs from 1 on carry the signal. With keepsValues, a value
    // that a fader has sent stays on the way it took even after the module is turned elsewhere.
    const struct {
        int32_t type, inputs, outputs;
        bool keepsValues = false;
    } cases[] = {{ModuleType::kSelector, 4, 1},       {ModuleType::kDistributor, 2, 2},
                 {ModuleType::kRelay, 3, 1},          {ModuleType::kRouterM1, 4, 1, true},
                 {ModuleType::kRouter1M, 2, 2, true}, {ModuleType::kRouter12, 3, 1, true},
                 {ModuleType::kToVoice, 2, 1},        {ModuleType::kFromVoice, 2, 1}};
    // The ways for a signal to end: the key comes up, the gate is muted under the key, or a fader
    // in the gate's place goes down.
    enum End { kKeyUp, kGateMuted, kFaderDown, kNumEnds };
    for (const auto& c : cases) {
        int32_t opened = 0;
        // One index counts through mode, end, start position, target position and input. 23, for
        // example, is legacy; 11 % 3 gives kFaderDown, 11 / 3 is 3, and so from is 0, to is 1 and
        // input is 1.
        for (int32_t i = 0; i < 2 * kNumEnds * 9 * (c.inputs - 1); ++i) {
            const bool legacy = i % 2;
            const int32_t end = i / 2 % kNumEnds, from = i / 2 / kNumEnds % 3, to = i / 2 / kNumEnds / 3 % 3;
            const int32_t input = 1 + i / 2 / kNumEnds / 9;
            // For a fader one turn, from 0 to 1, is enough.
            if (end == kFaderDown && (from != 0 || to != 1)) continue;
            HeardDocument doc;
            SetLegacyMode(doc.ensemble, legacy);
            TSModul *instrument = doc.Instrument(2), *module = doc.Add(c.type, instrument);
            SCOPED_TRACE(module->mName.Text() + ", input " + std::to_string(input) + ", from " + std::to_string(from) +
                         " to " + std::to_string(to) + ", end " + std::to_string(end) + (legacy ? ", legacy" : ""));
            const int32_t ins = module->mNumInPorts, outs = module->mNumOutPorts;
            // Adds the ports that a new module lacks: position and count of the inputs, then of
            // the outputs. A module that has enough gets counts of 0 for one side or isn't
            // touched.
            if (ins < c.inputs || outs < c.outputs)
                doc.ensemble.mCommandManager->Execute(
                    new PortBlockCreateCommand(module, ins, c.inputs - ins, outs, c.outputs - outs));
            const char* const gate = c.type == ModuleType::kToVoice ? "ST Gate" : "Gate";  // it takes one voice
            TSModul* source = doc.Add(end == kFaderDown ? "Fader" : gate, instrument);
            TSModul* position = doc.Add("Fader", instrument);
            // The end of the range is 2, so that halving a position gives the normalised value:
            // position 1 is set as 0.5, position 2 as 1.
            position->SetRangeMax(2);
            doc.Wire(position, 0, module, 0);
            doc.Wire(source, 0, module, input);
            // Every output goes to a channel of its own, so that isOpen sees a way that stayed
            // open after the module turned to another.
            for (int32_t k = 0; k < c.outputs; ++k) doc.Hear(module, k, k);
            const auto turn = [](TSModul* fader, float x) {
                fader->mpParamX->SetNormalizedValue(x, TSrcVar::kToAll, kGuiContext);
            };
            const auto play = [&](bool down) {
                if (end == kFaderDown) return turn(source, down);
                doc.ensemble.DispatchMidiIn(kPort, kMidiNoteOn, 0, kKey, down ? 127 : 0, kGuiContext);
            };
            const auto isOpen = [&] { return doc.Heard(0) != 0 || doc.Heard(1) != 0; };
            // The way is set before the source starts, so the signal opens the from position first
            // and is led away afterwards.
            turn(position, from / 2.0f);
            play(true);
            // Not each input is let through at each position. Where nothing was open, the run
            // still checks that the turn and the end open nothing.
            const bool wasOpen = isOpen();
            turn(position, to / 2.0f);
            if (end == kGateMuted)
                doc.ensemble.mCommandManager->Execute(new SetMuteCmd(source, true));
            else
                play(false);
            // The one case in which sound may remain: a fader's value, behind a module that keeps
            // values, which really was heard before the turn. A gate must be closed whatever the
            // module.
            EXPECT_EQ(isOpen(), end == kFaderDown && c.keepsValues && wasOpen);
            opened += wasOpen;
        }
        // Guards against a module that let nothing through in any run and would pass all the
        // checks above in silence.
        EXPECT_GT(opened, 0);
    }
}

// Here the button is switched on at the panel and no key holds it. Its note must survive a rebuild
// of the modules and end when the instrument is muted.
TEST(HeldKey, AButtonThatIsOnKeepsItsNoteUntilItIsMuted) {
    Stage s;
    s.button->mpParamX->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
    const auto sounding = s.gear;
    EXPECT_FALSE(sounding.empty());
    // The new instrument has nothing to do with the player; it is there to make the update rebuild
    // the structure around a sounding note.
    s.doc.Add("Instrument");
    s.Update();
    EXPECT_EQ(s.gear, sounding);
    s.Do(new SetMuteCmd(s.player.mModule, true));
    s.Update();
    EXPECT_TRUE(s.gear.empty());
}

// A keyboard and another instrument press the same two, and a key may be struck again while the pedal holds its note.
TEST(HeldKey, AButtonAndASelectedGateComeUpWithTheLastKeyThatHoldsThem) {
    Stage s;
    // The same key from two sources: over MIDI, or directly into the player with the other
    // instrument as its sender. The player has to keep the two apart to know when the last one has
    // let go.
    const auto play = [&](bool overConnection, bool down) {
        if (overConnection)
            s.player.HandleInternalMidi(kMidiNoteOn, kKey, down, &s.other, kGuiContext);
        else
            s.Send(kMidiNoteOn, kKey, down ? 100 : 0);
    };
    const auto areDown = [&] { return std::pair(s.IsOpen(*s.selected), s.button->mpParamX->value > 0); };
    constexpr std::pair kBoth(true, true), kNone(false, false);
    // Both press, keyboard first, and then let go in either order. After the first release the
    // gate and the button must stay down, after the second they come up.
    for (const bool first : {false, true}) {
        for (const bool isSecond : {false, true}) play(isSecond, true);
        play(first, false);
        EXPECT_EQ(areDown(), kBoth);
        play(!first, false);
        EXPECT_EQ(areDown(), kNone);
    }
    s.Pedal(kSustain, true);
    // Struck, let go and struck again under the pedal, so the key is down when the pedal comes up.
    // The pedal may end just the first strike; the second lasts until the key's own release.
    for (const bool down : {true, false, true}) play(false, down);
    s.Pedal(kSustain, false);
    EXPECT_EQ(areDown(), kBoth);
    play(false, false);
    EXPECT_EQ(areDown(), kNone);

    s.button->SetMode(3);
    // With two unison voices one key starts two voices. If the button were turned over once for
    // each voice, it would go on and off again and end at false.
    s.player.SetUnisonVoices(2, kGuiContext);
    play(false, true);
    play(false, false);
    EXPECT_EQ(areDown(), std::pair(false, true)) << "one key turns a toggle over once";
}

TEST(HeldKey, AButtonThatIsGivenBackIsDownWhileItIsHeld) {
    Stage s;
    // Presses the three buttons at once: pedalled by the controller, pressured by the pressure
    // that Key sends, and button by the note.
    const auto hold = [&s](bool down) {
        s.Pedal(kSustain, down);
        s.Key(kKey, down ? 100 : 0);
    };
    const std::array buttons = {s.button, s.pedalled, s.pressured};
    for (const bool isLetGo : {false, true}) {
        hold(true);
        for (TSModul* button : buttons) button->Select();
        DeleteSelection(*s.player.mModule);
        // The buttons are deleted at this moment and can't hear the release themselves. Whether
        // they come back pressed has to follow from what is held when they return.
        if (isLetGo) hold(false);
        while (s.doc.ensemble.CanUndo()) s.doc.Undo();
        for (const TSModul* button : buttons) EXPECT_EQ(button->mpParamX->value > 0, !isLetGo);
        // After an earlier release this changes nothing; otherwise it shows that a button that was
        // given back still hears its key, pedal or pressure.
        hold(false);
        EXPECT_EQ(s.Sounding(), "");
    }
    // The last deletion can't be undone. The buttons are destroyed while they are pressed, so only
    // the gear can be asked afterwards; Sounding() would read the deleted modules.
    hold(true);
    s.doc.ensemble.mCommandManager->SetHistoryLimit(0);
    for (TSModul* button : buttons) s.doc.Delete(button);  // for good
    hold(false);
    EXPECT_TRUE(s.gear.empty());
}

// The slave's master hears nothing of it.
TEST(HeldKey, AButtonOfASlaveIsDownWhileAConnectionHoldsIt) {
    Stage s;
    TSModul* const button = s.doc.Add("Button", s.slave.mModule);
    button->SetMode(kGateMode);
    button->SetMidiRemote(true);
    // A number that no other key, pedal or button here uses, so nothing else can press or release
    // this one.
    button->SetNoteNumber(20);
    for (const auto& [remote, kind] :
         {std::pair(TSModul::kControllerRemote, kMidiController), {TSModul::kPressureRemote, kMidiPolyPressure}}) {
        button->SetRemoteType(remote);
        s.slave.HandleInternalMidi(kind, 20, 1, &s.other, kGuiContext);
        // A key of the master comes and goes, with its pressure. The slave follows its master, but
        // its button must stay down, because the connection still holds it.
        for (const int32_t velocity : {100, 0}) s.Key(kKey, velocity);
        EXPECT_GT(button->mpParamX->value, 0);
        s.slave.HandleInternalMidi(kind, 20, 0, &s.other, kGuiContext);
        EXPECT_EQ(button->mpParamX->value, 0);
    }
}

// Files, copies and snapshots have what the user has set: there, nobody holds it.
TEST(HeldKey, WhatItHoldsIsNotSaved) {
    // Describes a control, how it is set up and how it is pressed. kept is what must be heard
    // after loading: 0 for a value that was merely held, 1 for one that the user has set.
    struct Case {
        const char* control;
        int32_t mode, remote, number;
        std::function<void(HeardDocument&, TSModul&)> press;
        float kept = 0;
    };
    const auto byMidi = [](int32_t kind) {
        return [=](HeardDocument& doc, TSModul& control) {
            doc.ensemble.DispatchMidiIn(kPort, kind, 0, control.mpParamX->midiNumber, 127, kGuiContext);
        };
    };
    // No release follows, so the button is still under the mouse when the document is saved.
    const auto byMouse = [](HeardDocument&, TSModul& control) { control.SetControlPosition(64, true, false); };
    const auto byOsc = [](HeardDocument&, TSModul& control) {
        control.mpParamX->SetNormalizedValue(1, TSrcVar::kToAllButHost, kAudioContext);
    };
    // The sender's mode decides: in gate mode the sender is itself just held and both fall back to
    // 0, in toggle mode it stays on and the control with it.
    const auto overConnection = [](int32_t mode) {
        return [=](HeardDocument& doc, TSModul& control) {
            TSModul* const sender = doc.Add("Button", control.mpParent);
            sender->SetMode(mode);
            ConnectParams(sender->mpParamX, control.mpParamX, false);
            sender->SetControlPosition(64, true, false);
        };
    };
    // A whole tap, down and up. It has to leave the list on the last entry, whose value of 1 is a
    // choice that stays and not something that is held.
    const auto tapList = [](HeardDocument& doc, TSModul& control) {
        auto& list = static_cast<ListCtrlData&>(*control.mpCtrlData);
        list.SetEntryCount(3);
        list.SetEntryValue(2, 1);
        for (const int32_t velocity : {127, 0})
            doc.ensemble.DispatchMidiIn(kPort, kMidiNoteOn, 0, kKey, velocity, kGuiContext);
    };
    // The last two rows differ only in the controller's number: 64 is a pedal that a foot holds
    // down, 60 is an ordinary controller that stays where it was put. A fader likewise falls back
    // after a note but keeps what a controller has set.
    const Case cases[] = {
        {"Button", kGateMode, TSModul::kNoteRemote, kKey, byMidi(kMidiNoteOn)},
        {"Button", kGateMode, TSModul::kControllerRemote, kKey, byMidi(kMidiController)},
        {"Button", kGateMode, TSModul::kNoteRemote, kKey, byMouse},
        {"Button", kGateMode, TSModul::kNoteRemote, kKey, byOsc},
        {"Button", kGateMode, TSModul::kNoteRemote, kKey, overConnection(kGateMode)},
        {"Button", kGateMode, TSModul::kNoteRemote, kKey, overConnection(kToggleMode), 1},
        {"Button", kToggleMode, TSModul::kNoteRemote, kKey, byOsc, 1},
        {"Fader", 0, TSModul::kNoteRemote, kKey, byMidi(kMidiNoteOn)},
        {"List", 0, TSModul::kNoteRemote, kKey, tapList, 1},
        {"Fader", 0, TSModul::kControllerRemote, kKey, byMidi(kMidiController), 1},
        {"Controller", 0, TSModul::kControllerRemote, kSustain, byMidi(kMidiController)},
        {"Controller", 0, TSModul::kControllerRemote, kKey, byMidi(kMidiController), 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        HeardDocument doc;
        TSModul* const control = doc.Add(c.control, doc.Instrument(1));
        control->SetMode(c.mode);
        control->SetMidiRemote(true);
        control->SetRemoteType(c.remote);
        control->SetNoteNumber(c.number);
        doc.Hear(control);
        c.press(doc, *control);
        EXPECT_EQ(doc.Heard(), 1);
        // Stored while the control is still held, so that the held value could get into the
        // snapshot as well as into the file.
        control->mpInstr->StoreSnapshot(0, "Held", false, 0, kGuiContext);
        // Opening the saved document replaces the modules, and control is no longer valid then.
        // The type is noted first to find the new one by.
        const int32_t type = control->mType;
        doc.Open(doc.Save());
        EXPECT_EQ(doc.Heard(), c.kept);
        doc.Root()->FindByType(type)->mpInstr->RecallSnapshot(0, kGuiContext);
        EXPECT_EQ(doc.Heard(), c.kept) << "in a snapshot";
    }
}

// Its gate is always open, so nothing but the voice tells it to end.
TEST(HeldKey, ANoteThatAModuleSendsEndsWithItsVoice) {
    Stage s;
    // One key after the other, so that both voices have a pitch and the two pitches differ. The
    // Note module below then plays two notes that gear can tell apart.
    for (const int32_t key : {kKey, kKey + 1}) {
        s.Send(kMidiNoteOn, key, 100);
        s.Send(kMidiNoteOff, key, 0);
    }
    ASSERT_TRUE(s.gear.empty());
    TSModul *const note = s.doc.Add("Note", s.player.mModule), *const open =
                                                                   s.doc.Add(ModuleType::kConstant, s.player.mModule);
    note->mAlwaysActive = true;
    s.doc.Wire(s.doc.Add("NotePitch", s.player.mModule), 0, note, 0);
    s.doc.Wire(open, 0, note, 1);
    // The gate input is closed while the structure is rebuilt and opened by the second name, so
    // the notes begin in voices that are ready.
    open->SetName("0");
    s.Update();
    open->SetName("1");
    const auto countNotes = [&] {  // that didn't take the way through the other instrument
        return std::ranges::count(s.gear, 0, [](const Stage::Gear& note) { return std::get<1>(note); });
    };
    EXPECT_EQ(countNotes(), 2);
    // The voice that is taken away must end its note, and the one that stays must not: two notes
    // become one.
    s.Do(new SetNumVoicesUndoCmd(&s.player, 2, 1));
    s.Update();
    EXPECT_EQ(countNotes(), 1);
}

// Each plays the other while it isn't played itself, so the end of one note begins the next.
TEST(HeldKey, TwoInstrumentsThatStartEachOtherCanBeLeft) {
    HeardDocument doc;
    TSModul *const macro = doc.Add(ModuleType::kMacro), *players[2], *notes[2];
    // In both instruments the inverted gate drives a note, so each sends one for as long as it
    // isn't played.
    for (const int32_t i : {0, 1}) {
        TSModul* const player = players[i] = doc.Instrument(1, macro);
        TSModul *const gate = doc.Add(ModuleType::kGate, player), *const isSilent = doc.Add(ModuleType::kNot, player);
        notes[i] = doc.Add(ModuleType::kNoteOut, player);
        notes[i]->mAlwaysActive = true;
        doc.Wire(gate, 0, isSilent, 0);
        doc.Wire(doc.Constant(kKey, player), 0, notes[i], 0);
        doc.Wire(isSilent, 0, notes[i], 1);
    }
    for (const int32_t i : {0, 1}) ConnectParams(players[i]->mpParamX, players[1 - i]->mpParamX, false);
    doc.ensemble.UpdateModulesFull();
    const auto isPlayed = [&](int32_t i) { return players[i]->mpInstr->GetVoiceNote(0) >= 0; };
    // One short key sets the pair going. It comes to rest with one of them played and the other
    // silent, whichever that is.
    for (const int32_t velocity : {100, 0}) doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, kKey, velocity, kGuiContext);
    ASSERT_NE(isPlayed(0), isPlayed(1));
    // The end of one note starts the other, so releasing until nothing sounds would go on forever.
    // Here the call just has to return; silence is asked for after the macro with both of them is
    // muted.
    doc.ensemble.ReleaseAll();
    doc.ensemble.mCommandManager->Execute(new SetMuteCmd(macro, true));
    EXPECT_FALSE(isPlayed(0) || isPlayed(1));
}

// An instrument in which a pluck waits for the gate's edge.
static void AddPluck(HeardDocument& doc, int32_t gate, int32_t voices = 1, int32_t envelope = ModuleType::kEnvelopeD) {
    // The source is a parameter because a controller or a pressure must be able to strike the
    // pluck as well as a gate. The modules are updated at the end, so the tests can play at once.
    TSModul *const player = doc.Instrument(voices), *const pluck = doc.Add(envelope, player);
    TSModul* const source = doc.Add(gate, player);
    // For the sources that listen to one controller or one key: the messages of the tests carry
    // the same number.
    source->SetNoteNumber(kKey);
    doc.Wire(source, 0, pluck, 0);
    doc.Wire(doc.Constant(1, player), 0, pluck, 1);
    doc.Hear(pluck);
    doc.ensemble.UpdateModulesFull();
}

// A hasty sender, or a busy machine, brings both ends of a note at once, even of several.
TEST(HeldKey, IsHeardHoweverShort) {
    struct Case {
        int32_t gate;
        std::function<void(HeardDocument&, bool down)> play;
    };
    // Takes the status bytes for both ends. 0x90 for both is a note that ends as a note on with
    // velocity 0, and the controller and pressure go from 127 to 0 under a single status.
    const auto byMidi = [](uint8_t on, uint8_t off) {
        return [=](HeardDocument& doc, bool down) { doc.Send(0, {down ? on : off, kKey, uint8_t(down ? 127 : 0)}); };
    };
    const auto byComputerKey = [](HeardDocument& doc, bool down) { doc.ensemble.HandleQwertyKey({'Z', 'Z', 0}, down); };
    const Case cases[] = {{ModuleType::kGate, byMidi(0x90, 0x80)},
                          {ModuleType::kGate, byMidi(0x90, 0x90)},
                          {ModuleType::kController, byMidi(0xB0, 0xB0)},
                          {ModuleType::kSelectedPolyAftertouch, byMidi(0xA0, 0xA0)},
                          {ModuleType::kChannelAftertouch,
                           [](HeardDocument& doc, bool down) {
                               doc.Send(0, {0xD0, uint8_t(down ? 127 : 0), 0});
                           }},
                          {ModuleType::kGate, byComputerKey}};
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        HeardDocument doc;
        AddPluck(doc, c.gate);
        doc.host.hasAudioThread = true;
        doc.ensemble.SetQwertyMidi(1);
        // The lists follow one another on the same document: a whole note within one block, then a
        // key that stays down, then its release together with another whole note.
        for (const auto& ends : std::vector<std::vector<bool>>{{true, false}, {true}, {false, true, false}}) {
            for (const bool down : ends) c.play(doc, down);
            const std::vector<float> sound = doc.Play(64 * 100);
            // The pluck must have been struck, and 6400 frames later it must have died away, even
            // after the list that leaves the key down.
            EXPECT_GT(std::ranges::max(sound), 0.5f) << ends.size();
            EXPECT_LT(sound.back(), 0.01f);
        }
    }
}

// Three notes begin and end on the same frame, so each voice must show its gate's edge although
// its key is up again before anything has been played.
TEST(HeldKey, IsHeardInAChordHoweverShort) {
    for (const int32_t envelope :
         {ModuleType::kEnvelopeH, ModuleType::kEnvelopeHR, ModuleType::kEnvelopeD, ModuleType::kEnvelopeAD}) {
        HeardDocument doc;
        AddPluck(doc, ModuleType::kGate, 3, envelope);
        for (const uint8_t velocity : {127, 0})
            for (const uint8_t key : {60, 64, 67}) doc.Send(0, {0x90, key, velocity});
        // The voices add up and each peaks at about 1. A sum above 2.5 therefore needs all three,
        // since two would reach about 2.
        EXPECT_GT(std::ranges::max(doc.Play(640)), 2.5f) << envelope;
    }
}

// Sequencers end a note on the sample where the next one begins: each is heard, also by what waits for a gate's edge.
TEST(HeldKey, IsStruckAnewWhereTheLastOneEnds) {
    HeardDocument doc;
    AddPluck(doc, ModuleType::kGate);
    const std::array<uint8_t, 3> on = {0x90, 60, 127}, off = {0x80, 60, 0}, other = {0x90, 62, 127},
                                 otherOff = {0x80, 62, 0}, down = {0xB0, 64, 127}, up = {0xB0, 64, 0};
    // One voice plays them in turn. The second strikes the same key anew and the third another
    // one; in the fourth the pedal keeps 62 sounding without a new strike; in the fifth the
    // pedal's end and the next note fall together.
    const std::vector<std::array<uint8_t, 3>> beats[] = {{on},     {off, on}, {off, other}, {down, otherOff},
                                                         {up, on}, {off}};
    // The first and the last frame of a block of 64, so that the strike is also tried where the
    // block has no frame left after it.
    for (const int32_t frame : {0, 63}) {
        for (const auto& messages : beats) {
            for (const auto& message : messages) doc.Send(frame, message);
            const std::vector<float> sound = doc.Play(64 * 100);
            // A pluck is heard exactly when the last message of the beat is a note on. The fourth
            // beat ends in a note off and the last one is nothing but one, so both must stay
            // silent.
            EXPECT_EQ(std::ranges::max(sound) > 0.5f, messages.back()[0] == 0x90) << &messages - beats;
            EXPECT_LT(sound.back(), 0.01f);
        }
    }

    doc.Send(0, on);
    doc.Play(64 * 100);
    doc.ensemble.DispatchMidiIn(0, kMidiNoteOff, 0, 60, 0, kGuiContext);
    doc.Send(0, on);
    EXPECT_GT(std::ranges::max(doc.Play(64)), 0.5f) << "the last one ended between two blocks";

    doc.Send(0, off);
    doc.Play(64);
    doc.host.hasAudioThread = true;
    doc.ensemble.SetQwertyMidi(1);
    doc.ensemble.HandleQwertyKey({'Z', 'Z', 0}, true);
    doc.Play(64 * 100);
    // Z ends and X begins without a frame between them. With a single voice X takes over the voice
    // of Z, and its gate has to close and open again for the pluck to be struck.
    doc.ensemble.HandleQwertyKey({'Z', 'Z', 0}, false);
    doc.ensemble.HandleQwertyKey({'X', 'X', 0}, true);
    EXPECT_GT(std::ranges::max(doc.Play(64)), 0.5f) << "both between two blocks";
}

// The note sounds until nobody holds its key or a pedal any more, whoever lets go first and in whatever way.
TEST(HeldKey, EndsWithTheLastKeyboardThatHoldsIt) {
    TestDocument doc;
    // Three instruments: one is played, and the other two serve as senders over connections.
    TInstr &played = *doc.Add("Instrument")->mpInstr, &first = *doc.Add("Instrument")->mpInstr,
           &second = *doc.Add("Instrument")->mpInstr;
    for (const TInstr* sender : {&first, &second})
        ConnectParams(sender->mModule->mpParamX, played.mModule->mpParamX, false);
    played.SetVoices(2);
    // Something that can hold a key: a MIDI port, or no port and a sender. leave makes it vanish
    // without a note off.
    struct Keyboard {
        int32_t port;
        const TInstr* sender;  // over a connection; none: OSC
        std::function<void()> leave;
    };
    const auto unplug = [&](int32_t port) {
        return [&, port] { doc.ensemble.DispatchMidiIn(port, kMidiSystem, 15, 0, 0, kGuiContext); };
    };
    const auto disconnect = [&](const TInstr& sender) {
        return [&] { DisconnectParams(sender.mModule->mpParamX, played.mModule->mpParamX, false); };
    };
    // Two keyboards on the same port 0 count as two sources.
    const auto onPort = [](int32_t keyboard) { return platform::GetMidiSource(0, keyboard); };
    // Two ports, the own port and another, two keyboards on one port, OSC with a connection, and
    // two connections. In the third pair the first leaves alone, while the second goes when the
    // whole port 0 is unplugged.
    const Keyboard pairs[][2] = {
        {{0, nullptr, unplug(0)}, {1, nullptr, unplug(1)}},
        {{kOwnMidiPort, nullptr, unplug(kOwnMidiPort)}, {0, nullptr, unplug(0)}},
        {{onPort(1), nullptr, unplug(onPort(1))}, {onPort(2), nullptr, unplug(0)}},
        {{kNoMidiPort, nullptr, [&] { played.ReleaseKeysFrom(nullptr, kGuiContext); }},
         {kNoMidiPort, &first, disconnect(first)}},
        {{kNoMidiPort, &first, disconnect(first)}, {kNoMidiPort, &second, disconnect(second)}},
    };
    const auto play = [&](const Keyboard& keyboard, int32_t kind, int32_t number, bool down) {
        if (keyboard.port == kNoMidiPort)
            played.HandleInternalMidi(kind, number, down, keyboard.sender, kGuiContext);
        else
            doc.ensemble.DispatchMidiIn(keyboard.port, kind, 0, number, down ? 127 : 0, kGuiContext);
    };
    const auto countSounding = [&] { return (played.GetVoiceNote(0) > 0) + (played.GetVoiceNote(1) > 0); };
    for (size_t i = 0; i < std::size(pairs); ++i) {
        for (const bool swapped : {false, true}) {
            SCOPED_TRACE(std::to_string(i) + (swapped ? " swapped" : ""));
            const Keyboard &one = pairs[i][swapped], &other = pairs[i][!swapped];
            // The same key from two sources takes both voices. The first release must end neither,
            // as the other still holds the key, so the count goes 2, 2, 0.
            play(one, kMidiNoteOn, kKey, true);
            play(other, kMidiNoteOn, kKey, true);
            EXPECT_EQ(countSounding(), 2) << "struck twice";
            play(one, kMidiNoteOff, kKey, false);
            EXPECT_EQ(countSounding(), 2);
            play(other, kMidiNoteOff, kKey, false);
            EXPECT_EQ(countSounding(), 0);

            // Both pedals are down, but just one of the keyboards plays. Its own pedal comes up
            // first and the note must go on under the other's, so the count goes 1, 0.
            play(one, kMidiController, kSustain, true);
            play(other, kMidiController, kSustain, true);
            play(one, kMidiNoteOn, kKey, true);
            play(one, kMidiNoteOff, kKey, false);
            play(one, kMidiController, kSustain, false);
            EXPECT_EQ(countSounding(), 1) << "under the other pedal";
            play(other, kMidiController, kSustain, false);
            EXPECT_EQ(countSounding(), 0);
        }
    }
    for (const auto& [one, other] : pairs) {
        // No note off follows here. When the first one leaves, the key is still held by the other,
        // and when that leaves too, nothing is left to hold it.
        play(one, kMidiNoteOn, kKey, true);
        play(other, kMidiNoteOn, kKey, true);
        one.leave();
        EXPECT_EQ(countSounding(), 2);
        other.leave();
        EXPECT_EQ(countSounding(), 0);
    }
}
