/*
 * Plays MIDI messages into a document with one instrument and checks what its source modules put
 * out, what its controls take over and what goes back out as MIDI. A message is dispatched and
 * followed by a short stretch of playing, so that outputs are read after the engine has run.
 * Modules whose output matters are wired to an always active one, which keeps them computed. Many
 * tests disturb a running state by a late wire, a mute, a change to mono or a reopened document,
 * and then expect the values that an undisturbed module would show.
 */
#include <gtest/gtest.h>

#include <thread>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/MuteCommands.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/MidiKind.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ListCtrlData.h"
#include "support/sound/HeardDocument.h"

namespace {

struct MidiSources : testing::Test {
    // Two voices let a test hold two keys and tell them apart as voice 0 and voice 1. The members
    // are initialised before this body runs, so instrument is ready here.
    MidiSources() { instrument.SetVoices(2); }
    void Send(int32_t kind, int32_t d1, int32_t d2 = 0) {
        doc.ensemble.DispatchMidiIn(0, kind, 0, d1, d2, kGuiContext);
        doc.Play(64);
    }
    TSModul* AddHeard(const char* type) {
        TSModul* module = doc.Add(type, instrument.mModule);
        Hear(module);
        return module;
    }
    // Gives the module a listener that is always active, so it is computed without a path to the
    // audio output. The update follows the wiring and comes before playing, so that the engine
    // runs with the new wire.
    void Hear(TSModul* module) {
        TSModul* note = doc.Add("Note", instrument.mModule);
        note->mAlwaysActive = true;
        doc.Wire(module, 0, note, 1);
        doc.ensemble.UpdateModulesFull();
        doc.Play(64);
    }

    // Must stay ahead of instrument, whose initialiser adds to it.
    HeardDocument doc;
    TInstr& instrument = *doc.Add("Instrument")->mpInstr;
};

}  // namespace

// One that is wired while a key is down says what it would have said with a wire from the start. Gates stay closed.
TEST_F(MidiSources, AFirstWireBringsWhatWasHeardBefore) {
    // Each type is tested as a pair: the early one is wired before the messages arrive, the late
    // one gets its first wire afterwards and is compared with it voice by voice.
    const char* const types[] = {"NotePitch", "On. Vel", "PitchBend", "Controller", "Chan. AT", "Poly AT", "Gate"};
    std::vector<TSModul*> early, late;
    for (const char* type : types) {
        early.push_back(AddHeard(type));
        late.push_back(doc.Add(type, instrument.mModule));
        // Both controllers listen to number 1, the one that is sent below.
        if (early.back()->mType == ModuleType::kController)
            for (TSModul* module : {early.back(), late.back()}) module->SetNoteNumber(1);
    }
    doc.ensemble.UpdateModulesFull();
    // Two keys with different pitch and velocity fill both voices, and the key pressure is for 48
    // alone, so values given to the wrong voice would show.
    Send(kMidiNoteOn, 72, 90);
    Send(kMidiNoteOn, 48, 30);
    Send(kMidiPolyPressure, 48, 50);
    Send(kMidiController, 1, 100);
    Send(kMidiChannelPressure, 80);
    Send(kMidiPitchBend, 0, 127);
    for (size_t i = 0; i < late.size(); ++i) {
        Hear(late[i]);
        for (int32_t voice = 0; voice < early[i]->mpMem->mNumVoices; ++voice) {
            // A gate is the exception: the early one is open, but a late wire must not start a
            // note in the middle of a held key.
            const float expected = early[i]->mType == ModuleType::kGate ? 0 : early[i]->GetOutputValue(voice, 0);
            EXPECT_EQ(late[i]->GetOutputValue(voice, 0), expected) << types[i] << " " << voice;
        }
        // Guards the comparison above, which would also succeed if nothing had been heard and all
        // values were 0.
        EXPECT_TRUE(early[i]->GetOutputValue(0, 0) != 0 || early[i]->GetOutputValue(1, 0) != 0) << types[i];
    }
}

TEST_F(MidiSources, TheFirstTouchOfAKnobTellsOnlyWhereItStands) {
    TSModul* const field = doc.Add("XY", instrument.mModule);
    field->SetMidiRemote(true);
    field->SetNoteNumber(7);
    field->SetNoteNumberY(8);
    field->SetSoftTakeover(true);
    doc.ensemble.UpdateModulesFull();
    for (const auto& [knob, axis] : {std::pair(7, field->mpParamX), {8, field->mpParamY}}) {
        // At 0.5 the axis stands at about 63.5 of 127. Positions 110 and 120 are both above that,
        // so nothing moves; 50 lies on the other side, so the knob has crossed the value and the
        // axis follows to 50 / 127, about 0.39.
        axis->value = 0.5f;
        Send(kMidiController, knob, 110);
        EXPECT_EQ(axis->value, 0.5f);
        Send(kMidiController, knob, 120);
        EXPECT_EQ(axis->value, 0.5f);
        Send(kMidiController, knob, 50);  // past it
        EXPECT_NEAR(axis->value, 50 / 127.0f, 0.01f);
    }
}

TEST_F(MidiSources, AKnobTakesOverWhatHasFewPositions) {
    TSModul *const fader = doc.Add("Fader", instrument.mModule), *const list = doc.Add("List", instrument.mModule);
    // Five positions from 0 to 1 stand about 32 controller steps apart (127 / 4), so the knob
    // rarely matches one exactly. Takeover has to succeed all the same.
    fader->SetMouseResolution(5);
    static_cast<ListCtrlData*>(list->mpCtrlData)->SetEntryCount(5);
    for (TSModul* const control : {fader, list}) {
        control->SetMidiRemote(true);
        // Both controls share one number, so a single sweep moves them together.
        control->SetNoteNumber(7);
        control->mpParamX->softTakeover = 1;
    }
    doc.ensemble.UpdateModulesFull();
    // Goes through each position once, upwards. A control that was never picked up, or was lost on
    // the way, would not end at 1.
    for (int32_t x = 0; x <= 127; ++x) Send(kMidiController, 7, x);
    for (const TSModul* const control : {fader, list}) EXPECT_EQ(control->mpParamX->value, 1) << control->mType;
}

// A new one takes what comes, but 0 is a value too.
TEST_F(MidiSources, AControllerThatWasStoredAtZeroDoesNotJumpAtTheFirstTouch) {
    TSModul* controller = AddHeard("Controller");
    controller->SetNoteNumber(7);
    controller->mpParamX->softTakeover = 1;
    // Returns the position the controller holds after the turn, on the MIDI scale. The pointer is
    // captured by reference, so the lambda also works with the module found after reopening.
    const auto turn = [&](int32_t position) {
        Send(kMidiController, 7, position);
        return controller->mpParamX->ValueToMidi(controller->mpParamX->value);
    };
    // Nothing has been received yet, so the first turn is taken although soft takeover is on.
    EXPECT_EQ(turn(110), 110);
    EXPECT_EQ(turn(0), 0);
    // Opening replaces the modules, so the controller has to be looked up again. The stored 0 now
    // counts as a real position: 110 is ignored, 0 meets it, and from there 20 is followed.
    doc.Open(doc.Save());
    controller = doc.Root()->FindByType(ModuleType::kController);
    EXPECT_EQ(turn(110), 0);
    EXPECT_EQ(turn(0), 0);
    EXPECT_EQ(turn(20), 20);
}

TEST_F(MidiSources, AControllersLimitsCountAtOnce) {
    TSModul* const controller = AddHeard("Controller");
    controller->SetNoteNumber(7);
    Send(kMidiController, 7, 50);
    // The controller stands at 50, so with 50 as the upper limit it is at the top, and below with
    // 50 as the lower limit at the bottom. No message and no playing come between, so the setters
    // themselves must refresh the output.
    controller->SetUpperLimit(50);
    EXPECT_EQ(controller->GetOutputValue(0, 0), 1);
    // The upper limit is raised first, so that the two limits never coincide at 50.
    controller->SetUpperLimit(127);
    controller->SetLowerLimit(50);
    EXPECT_EQ(controller->GetOutputValue(0, 0), 0);
}

// A new one and one that was opened say 0, and here the first program is 1.
TEST_F(MidiSources, TheFirstProgramIsHeard) {
    TSModul* program = AddHeard("Prog. Ch.");
    // With the range starting at 1, program 0 is heard as 1. The message must have an effect
    // although its number equals the 0 that a fresh module holds, and the second round repeats
    // this with the reopened document.
    program->SetRangeMin(1);
    program->SetRangeMax(128);
    for (int round = 0; round < 2; ++round) {
        Send(kMidiProgramChange, 0);
        EXPECT_EQ(program->GetOutputValue(0, 0), 1) << round;
        doc.Open(doc.Save());
        program = doc.Root()->FindByType(ModuleType::kProgramChange);
    }
}

// Before closing the user is asked for what has been set, not for what was only played.
TEST_F(MidiSources, MarkTheDocumentWhereTheyChangeWhatIsSaved) {
    constexpr int32_t kWheel = 1, kBankSelect = 32, kPlayed = 40, kPedal = 64;
    AddHeard("Controller")->SetNoteNumber(kWheel);
    // This module and the fader below both react to key 40, so the note and pressure messages in
    // the table do reach something and still must not count as changes.
    AddHeard("SelPolyAT")->SetNoteNumber(kPlayed);
    TSModul* const fader = doc.Add("Fader", instrument.mModule);
    fader->SetMidiRemote(true);
    fader->SetRemoteType(TSModul::kNoteRemote);
    fader->SetNoteNumber(kPlayed);
    TInstr& root = *doc.Root()->mpInstr;
    doc.ensemble.mTempoBySnapshot = root.mRecallByMidi = instrument.mRecallByMidi = 1;
    root.StoreSnapshot(0, "", true, 0, kGuiContext);
    // Each snapshot is stored before the transposition changes, so the second one holds 5 and the
    // third 0. Recalling them in turn therefore changes the document.
    for (const int32_t shift : {5, 0, 0}) {
        instrument.StoreSnapshot(instrument.FirstFreeSnapshot(), "", true, 0, kGuiContext);
        instrument.SetTranspose(shift, kGuiContext);
    }
    // Gives the bank select message a second bank to go to.
    instrument.CreateSnapBank();
    doc.ensemble.UpdateModulesFull();
    // The last field says whether the message changes what would be saved. The order matters:
    // program 2 counts the first time but not when it is repeated, since it is then already
    // current.
    const struct {
        int32_t kind, number, value;
        bool sets;
    } messages[] = {
        {kMidiProgramChange, 0, 0, true},        {kMidiProgramChange, 1, 0, true},
        {kMidiProgramChange, 2, 0, true},        {kMidiProgramChange, 2, 0, false},
        {kMidiController, kBankSelect, 1, true}, {kMidiController, kWheel, 50, true},
        {kMidiController, kPedal, 127, false},   {kMidiNoteOn, kPlayed, 90, false},
        {kMidiPolyPressure, kPlayed, 50, false}, {kMidiNoteOn, kPlayed, 0, false},
        {kMidiChannelPressure, 50, 0, false},    {kMidiPitchBend, 0, 90, false},
    };
    // Sends one message and returns whether the document is now marked as modified. It also checks
    // the mark against the saved data itself: unmodified must mean that saving before and after
    // gives the same.
    const auto marks = [&](int32_t kind, int32_t number, int32_t value) {
        const std::string saved = doc.Save();
        // Changes are tracked in two places, the command history and a flag for what happens
        // outside it. Both are reset, or an earlier message would still show.
        doc.ensemble.mCommandManager->MarkSaved();
        doc.ensemble.SetModifiedOutsideHistory(false, true);
        // The message arrives in the audio context on a thread of its own, and the join makes sure
        // it is finished before the mark is read.
        std::thread([=, this] { doc.ensemble.DispatchMidiIn(0, kind, 0, number, value, kAudioContext); }).join();
        EXPECT_EQ(doc.ensemble.IsUnmodified(), doc.Save() == saved);
        return !doc.ensemble.IsUnmodified();
    };
    for (const auto& [kind, number, value, sets] : messages)
        EXPECT_EQ(marks(kind, number, value), sets) << kind << " " << number;
    // The module stores the program it receives, so number 9 counts as a change although just
    // three snapshots were stored above.
    AddHeard("Prog. Ch.");
    EXPECT_TRUE(marks(kMidiProgramChange, 9, 0));
    // Recalled once beforehand, so that at the second recall the snapshot is already current and
    // the tempo, moved to 77 in between, is what differs.
    root.RecallSnapshot(0, kGuiContext);
    doc.ensemble.mAudioEngine->SetTempo(77, kGuiContext);
    doc.ensemble.SetModifiedOutsideHistory(false, true);
    root.RecallSnapshot(0, kGuiContext);
    EXPECT_FALSE(doc.ensemble.IsUnmodified()) << "The tempo has changed.";
}

// A keyboard that sends back what it hears.
TEST_F(MidiSources, ARecallByMidiIsNotAnswered) {
    int32_t sent = 0;
    doc.ensemble.mMidiOutPorts[0] = 0;
    doc.ensemble.mNumMidiOutPorts = 1;
    doc.host.onMidiOut = [&](const MidiRecord& message) {
        // Feeds each message back in. The shift and mask turn the status byte into the kind: 0xC0
        // gives 0xC, and without the top bit 4. The limit of 10 ends the exchange if the answers
        // should go round in circles.
        if (++sent < 10) Send(message.status >> 4 & 7, message.data1, message.data2);
    };
    instrument.mRecallByMidi = instrument.mPanelToMidi = 1;
    for (const int32_t slot : {0, 1}) instrument.StoreSnapshot(slot, "Sound", false, 0, kGuiContext);
    // A recall that came in by MIDI sends nothing. The one made directly below sends a single
    // message, and its echo is not answered either, so the count stays at 1.
    Send(kMidiProgramChange, 1);
    EXPECT_EQ(sent, 0);
    instrument.RecallSnapshot(0, kGuiContext);
    EXPECT_EQ(sent, 1);
}

TEST_F(MidiSources, OthersStartTheirSongAnewAfterAReset) {
    std::vector<int32_t> sent;
    doc.ensemble.mMidiOutPorts[0] = 0;
    doc.ensemble.mNumMidiOutPorts = 1;
    instrument.mMidiOutActive = 1;
    instrument.mAllMidiOutPorts = 1;
    doc.host.onMidiOut = [&](const MidiRecord& message) { sent.push_back(message.status); };
    TSModul *out = doc.Add(ModuleType::kStartStopOut, instrument.mModule), *gate = doc.Constant(0, instrument.mModule),
            *reset = doc.Constant(0, instrument.mModule);
    out->mAlwaysActive = true;
    doc.Wire(gate, 0, out, 0);
    doc.Wire(reset, 0, out, 1);
    doc.ensemble.UpdateModulesFull();
    doc.Play(64);
    // Drops whatever was sent while the modules started up.
    sent.clear();
    // Playing after each step keeps the changes apart. The gate opening gives start (0xFA), its
    // closing stop (0xFC), the reset nothing by itself. The next opening must give start again and
    // not continue (0xFB).
    for (const auto& [from, value] : {std::pair{gate, 1.0f}, {gate, 0.0f}, {reset, 1.0f}, {gate, 1.0f}}) {
        from->mpMem->SetOutputAndSend(0, value, 0, kGuiContext);
        doc.Play(64);
    }
    EXPECT_EQ(sent, (std::vector<int32_t>{0xFA, 0xFC, 0xFA}));
}

TEST_F(MidiSources, VoicesKeepTheirPlaceInTheSpreadWhileANoteIsHeld) {
    TSModul *const spread = AddHeard("Spread"), *const amount = doc.Constant(1, instrument.mModule);
    doc.Wire(amount, 0, spread, 0);
    const auto places = [&] { return std::pair(spread->GetOutputValue(0, 0), spread->GetOutputValue(1, 0)); };
    // Two separate keys have one voice each, so there is nothing to spread and both places are 0.
    for (const int32_t key : {60, 62}) Send(kMidiNoteOn, key, 90);
    EXPECT_EQ(places(), std::pair(0.0f, 0.0f));
    // Muting and undoing makes the module begin again while the keys are held, and it must not
    // take the two voices for a unison pair.
    doc.ensemble.mCommandManager->Execute(new SetMuteCmd(spread, true));
    doc.Undo();
    doc.Play(64);
    EXPECT_EQ(places(), std::pair(0.0f, 0.0f)) << "after it was silent";
    for (const int32_t key : {60, 62}) Send(kMidiNoteOff, key);
    // The keys are released first, so that the next one finds both voices free. It then takes
    // both, and they get different places.
    instrument.SetUnisonVoices(2, kGuiContext);
    Send(kMidiNoteOn, 60, 90);
    const auto [first, second] = places();
    EXPECT_NE(first, second);
    // The constant goes from 1 to 0.5 under the held note: each voice keeps its place at half the
    // distance.
    amount->SetRangeMin(0.5f);
    doc.Play(64);
    EXPECT_EQ(places(), std::pair(first / 2, second / 2)) << "after the amount has changed";
}

// With one voice a source says what the latest key says, with several what each key says, as if that had always been
// so. What sounds goes on.
TEST_F(MidiSources, GiveEachVoiceBackWhatItPlaysWhenMonoIsUndone) {
    instrument.SetVoices(4);
    for (const bool legacy : {false, true}) {
        SetLegacyMode(doc.ensemble, legacy);
        for (const char* type : {"NotePitch", "Gate", "On. Vel", "Off Vel.", "Poly AT"}) {
            SCOPED_TRACE(std::string(type) + (legacy ? ", legacy" : ""));
            TSModul *const source = AddHeard(type), *const mono = AddHeard(type),
                           *const sum = doc.Add(ModuleType::kAdd, instrument.mModule),
                           *const envelope = doc.Add(legacy ? "4-Ramp - Env" : "DBDSR - Env", instrument.mModule),
                           *const one = doc.Constant(1, instrument.mModule);
            // Serves as the model: it is mono from the start and hears the same messages, so the
            // source must agree with it once it is switched.
            mono->SetMono();
            doc.Wire(source, 0, sum, 0);
            doc.Wire(source, 0, envelope, 0);
            // Input 0 has the source, so the constant goes to the remaining inputs, however many
            // the envelope has.
            for (int32_t i = 1; i < envelope->mNumInPorts; ++i) doc.Wire(one, 0, envelope, i);
            doc.Hear(envelope);
            Hear(sum);
            // Velocity equals key, so a value shows which key it came from. Pressure comes for 70
            // and then 50, and 50 is released, so the latest key differs by kind of message while
            // 60 and 70 stay down.
            for (const int32_t key : {50, 60, 70}) Send(kMidiNoteOn, key, key);
            for (const int32_t key : {70, 50}) Send(kMidiPolyPressure, key, key);
            Send(kMidiNoteOff, 50, 30);
            // Plays much longer than the other steps, to let the envelopes settle, and lists
            // source, sum and envelope for each voice in turn. The sum of a voice is therefore at
            // 3 * voice + 1, which is used below.
            const auto look = [&] {
                doc.Play(6400);
                std::vector<float> values;
                for (int32_t voice = 0; voice < 4; ++voice)
                    for (const TSModul* module : {source, sum, envelope})
                        values.push_back(module->GetOutputValue(voice, 0));
                return values;
            };
            const std::vector<float> before = look();
            for (TSModul* const module : {source, sum}) {
                doc.ensemble.mCommandManager->Execute(new SetMonoCmd(module, true));
                doc.Play(64);
                if (module == source) {
                    EXPECT_EQ(source->GetOutputValue(0, 0), mono->GetOutputValue(0, 0));
                    // While the source is mono, the sum must keep each voice as it was; a voice
                    // that had ended would otherwise open with the latest key.
                    for (int32_t voice = 0; voice < 4 && source->mType == ModuleType::kGate; ++voice)
                        EXPECT_EQ(sum->GetOutputValue(voice, 0), before[3 * voice + 1]) << "nothing starts";
                }
                doc.Undo();
                EXPECT_EQ(look(), before) << module->mName.Text();
            }
            // Releases the keys still held, so the next type starts with none down. For a gate all
            // 12 values, 4 voices of 3 modules, must then be 0: no gate hangs and the envelopes
            // have run out.
            for (const int32_t key : {60, 70}) Send(kMidiNoteOff, key);
            if (source->mType == ModuleType::kGate) {
                EXPECT_EQ(look(), std::vector<float>(12));
            }
        }
    }
}

TEST_F(MidiSources, AGateThatWasMutedWaitsForTheNextKey) {
    TSModul* const gate = AddHeard("Gate");
    const auto isOpen = [&](int32_t voice) { return gate->GetOutputValue(voice, 0) > 0; };
    Send(kMidiNoteOn, 60, 90);
    ASSERT_TRUE(isOpen(0));
    // Both commands are created before the first one runs. They are also asked for their names
    // after the undo, so they have to outlive it.
    for (BaseCommand* const command :
         std::initializer_list<BaseCommand*>{new SetMuteCmd(gate, true), new SetMonoCmd(gate, true)}) {
        doc.ensemble.mCommandManager->Execute(command);
        doc.Undo();
        doc.Play(64);
        // Key 60 is still down, yet the gate stays closed. In the second round it is closed
        // beforehand, and undoing mono must not open it.
        EXPECT_FALSE(isOpen(0)) << command->GetName();
    }
    // A new key takes the other voice and opens it, which shows that the gate was waiting and not
    // dead.
    Send(kMidiNoteOn, 61, 90);
    EXPECT_TRUE(isOpen(1));
}
