/*
 * Builds small documents in memory, edits them while they sound, and checks that undo, redo,
 * muting, voice changes, saving and opening leave the expected sound, control positions and saved
 * bytes. A test adds modules, wires them, sends a result to an output with Hear, then reads one
 * value with Heard or a run of samples with Play. Edits that are to be undone go through the
 * document's helpers or the command manager, while setters such as SetName and SetRangeMin change
 * a value without adding a step to the history. Heard often stands between an edit and a Save, so
 * that pending events have run before the bytes are taken. After an undo the old module pointers
 * are used again, but after Open the modules have to be looked up anew from the root.
 */
#include <gmock/gmock.h>

#include <functional>
#include <optional>

#include "engine/AudioEngine.h"
#include "media/tables/TRealArray.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/SettingCommands.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MacroData.h"
#include "model/snapshots/ISnapArray.h"
#include "support/sound/HeardDocument.h"
#include "support/sound/MediaPatch.h"

// Compares with EXPECT_EQ and not with a tolerance, so a value that goes through a normalized
// position and back has to return without any rounding error.
TEST(Controls, TakeTypedValuesExactly) {
    HeardDocument doc;
    TSModul* fader = doc.Add(ModuleType::kFader);
    fader->SetRangeMax(120);
    fader->SetRangeMin(20);
    fader->SetStepSize(1);
    doc.Hear(fader);
    for (int i = 0; i <= 100; ++i) {
        // 37 and 101 have no common factor, so the 101 rounds visit each whole number from 20 to
        // 120 once, in jumps: 20, 57, 94, 30 and so on. A value that is left over from the round
        // before can't pass for the new one.
        const auto typed = static_cast<float>(20 + i * 37 % 101);
        fader->SetNormalizedX(typed);
        EXPECT_EQ(doc.Heard(), typed);
    }
}

// A button that is held when its mode changes has to be released for those who listen, too. Undo
// brings the press back only if the old mode was toggle, since a toggle keeps its state without a
// finger on it.
TEST(Controls, AButtonComesUpWithItsMode) {
    constexpr int32_t kPressed = 64, kTrigger = TSModul::kTriggerMode, kGate = TSModul::kGateMode,
                      kToggle = TSModul::kToggleMode;
    for (const auto& [before, after] : {std::pair(kToggle, kGate), {kToggle, kTrigger}, {kGate, kTrigger}}) {
        SCOPED_TRACE(testing::Message() << before << " to " << after);
        HeardDocument doc;
        TSModul *const button = doc.Add(ModuleType::kButton), *const listener = doc.Add(ModuleType::kAdd);
        button->SetMode(before);
        // The value is read behind an Add, so the release has to arrive as an event at another
        // module; a change inside the button alone would not be heard.
        doc.Wire(button, 0, listener, 0);
        doc.Hear(listener);
        button->SetControlPosition(kPressed, true, false);
        EXPECT_EQ(doc.Heard(), 1);
        // The change goes through the command manager so that Undo and Redo below have a step to
        // work on. The getter and the setter let the generic command read and write the mode.
        doc.ensemble.mCommandManager->Execute(
            new Cmd<int32_t>("Mode", button, &TSModul::GetMode, &TSModul::SetMode, after));
        EXPECT_EQ(doc.Heard(), 0);
        doc.Undo();
        // The comparison yields 1 for a button that was a toggle and 0 for one that was a gate,
        // and the heard value has to equal that.
        EXPECT_EQ(doc.Heard(), before == kToggle) << "what is held isn't kept";
        doc.Redo();
        EXPECT_EQ(doc.Heard(), 0);
    }
}

// The range from -1 to 1 has its zero in the middle, 100, 10 or 15 steps away from the minimum for
// the three sizes. None of the sizes has an exact binary form, so the exact comparison with 0
// catches a small remainder from adding up steps.
TEST(Controls, StandAtZeroExactly) {
    HeardDocument doc;
    TSModul *const fader = doc.Add(ModuleType::kFader), *const controller = doc.Add(ModuleType::kController);
    doc.Hear(fader);
    for (const float size : {0.01f, 0.1f, 0.2f / 3}) {
        for (TSModul* const control : {fader, controller}) {
            control->SetRangeMin(-1);
            control->SetRangeMax(1);
            control->SetStepSize(size);
        }
        fader->SetNormalizedX(0);
        EXPECT_EQ(doc.Heard(), 0) << size;
        // 64 of 127 is 0.5039, a little above the middle; a plain linear mapping would give about
        // 0.0079. The stepped mapping has to land on 0 itself, so that a controller can reach the
        // centre.
        EXPECT_EQ(controller->mpParamX->MapMidiValueStepped(64 / 127.0f), 0) << size;
    }
}

// From position 1 of 3, one step down stays at 1 and ten steps up stop at 3, so a switch ends at
// its limits and doesn't wrap around. For a button, one step up goes at once to 64, the position
// that counts as pressed.
TEST(Controls, StepByTheRuleOfTheirType) {
    TestDocument doc;
    TSModul* choice = doc.Add(ModuleType::kSwitch);
    choice->SetGrowMin(3);
    choice->ApplyGrowMin();
    choice->SetControlPosition(1, true, false);
    EXPECT_EQ(choice->StepPosition(-1), 1) << "it can't be switched off";
    EXPECT_EQ(choice->StepPosition(10), 3);
    EXPECT_EQ(doc.Add(ModuleType::kButton)->StepPosition(1), 64);
}

// The order of the calls is the point. Step count and step size are set while the maximum is 0,
// and the range is opened to 1 only afterwards; the step of 0.1 must have survived, so that the
// middle still maps to about 0.5.
TEST(Controls, KeepTheirStepWhileTheRangeIsEmpty) {
    TestDocument doc;
    TSModul* controller = doc.Add(ModuleType::kController);
    controller->SetRangeMax(0);
    controller->SetStepCount(10);
    controller->SetStepSize(0.1f);
    controller->SetRangeMax(1);
    EXPECT_NEAR(controller->mpParamX->MapMidiValueStepped(0.5f), 0.5f, 0.01f);
}

// Learning waits for another control to move. If it outlived the deletion, the move of the second
// fader could connect it to a parameter that is no longer in the document; the empty list of peers
// shows that this hasn't happened.
TEST(Controls, LeaveLearnModeWhenTheyAreDeleted) {
    TestDocument doc;
    TSModul *learned = doc.Add(ModuleType::kFader), *other = doc.Add(ModuleType::kFader);
    doc.ensemble.mEnsCom->StartLearning(learned->mpParamX, false, true);
    doc.Delete(learned);
    other->SetControlPosition(5, true, false);
    EXPECT_TRUE(other->mpParamX->sender->peers.empty());
    doc.Undo();
    // Undo restores the learning together with the fader. The old pointer is used here, so the
    // test also relies on undo bringing back the same object and not a copy.
    EXPECT_TRUE(doc.ensemble.mEnsCom->IsLearnTarget(learned->mpParamX));
}

// The first name is a number and is taken, with its trailing space kept in the text. The names
// after it must be refused and leave both text and value at 0.5, also where a lenient parser would
// read a number, as in "7up" or "inf". The valid name has to stay first in the list.
TEST(Controls, AConstantTakesOnlyNumbersAsNames) {
    HeardDocument doc;
    TSModul* constant = doc.Constant(1);
    doc.Hear(constant);
    for (const char* name : {"0.5 ", "abc", "7up", "", "inf"}) {
        constant->SetName(name);
        EXPECT_EQ(constant->mName.Text(), "0.5 ");
        EXPECT_EQ(doc.Heard(), 0.5f);
    }
}

// The same delay time, once as a plain constant and once as an audio signal from a Unit Delay, has
// to give the same delay within 3 samples.
TEST(LiveEdits, ADiffuserFollowsAnAudioDelayTime) {
    // Returns the index of the first sample above 0.5 in the second run, or 1000 if there is none,
    // because find_if then gives the end.
    const auto play = [](bool throughAudio) {
        HeardDocument doc;
        TSModul *time = doc.Constant(10), *diffuser = doc.Add(ModuleType::kDiffuserDelay);
        doc.Hear(diffuser);
        if (throughAudio) {
            TSModul* audio = doc.Add(ModuleType::kUnitDelay);
            // exchange hands the constant to Wire as the source and at the same time makes time
            // point to the Unit Delay. The wire to the diffuser further down therefore starts at
            // the audio module without a second branch.
            doc.Wire(std::exchange(time, audio), 0, audio, 0);
            doc.Hear(audio, 0, 1);
        }
        doc.Wire(time, 0, diffuser, 0);
        // Port 0 already has the delay time, so the search for the signal input starts at 1.
        for (int32_t i = 1; i < diffuser->mNumInPorts; ++i)
            if (diffuser->mppInPort[i]->mLabel.Text() == "In") doc.Wire(doc.Constant(1), 0, diffuser, i);
        // These 100 samples are thrown away, and the index counts from after them. A jump that
        // comes out 441 samples after the start, 10 ms at 44100 samples a second, is thus found at
        // 341.
        doc.Play(100);
        const std::vector<float> sound = doc.Play(1000);
        return std::find_if(sound.begin(), sound.end(), [](float x) { return x > 0.5f; }) - sound.begin();
    };
    EXPECT_NEAR(play(false), 341, 3);
    EXPECT_NEAR(play(true), 341, 3);
}

// The instrument is not wired to the output, so what is heard of it comes from the solo alone.
// Each later edit changes what feeds its Out module, and the solo has to follow: 1, then 2 from
// the new wire, and still 2 when the old source is deleted.
TEST(LiveEdits, SoloFollowsTheWiresOfItsInstrument) {
    HeardDocument doc;
    doc.Hear(doc.Constant(9));
    TSModul* instrument = doc.Instrument(1);
    TSModul *out = doc.Add(ModuleType::kOut, instrument), *first = doc.Constant(1, instrument);
    doc.Wire(first, 0, out, 0);
    instrument->SetSolo(true);
    // SetSolo is called directly here and not through a command, so the structure has to be
    // brought up to date by hand before anything is heard.
    doc.ensemble.UpdateModulesFull();
    EXPECT_EQ(doc.Heard(), 1);
    doc.Wire(doc.Constant(2, instrument), 0, out, 0);
    EXPECT_EQ(doc.Heard(), 2);
    doc.Delete(first);
    EXPECT_EQ(doc.Heard(), 2);
    // This takes the wire of the 9 from the output. Channel 0 must still count as used, since the
    // soloed instrument sounds there without a wire.
    doc.Unwire(doc.Root()->FindByType(ModuleType::kAudioOut), 0);
    EXPECT_TRUE(doc.host.usesOutput[0]);
    doc.Undo();
    // With the soloed instrument gone, the solo ends and the 9 has to come back on the wire that
    // the undo has just restored.
    doc.Delete(instrument);
    EXPECT_EQ(doc.Heard(), 9);
    EXPECT_TRUE(doc.host.usesOutput[0]);
}

// Left carries the audio input and right a constant 7, while the effect is fed from the same audio
// input. Solo has to silence the 7 and yet keep the input running, as the effect needs it.
TEST(LiveEdits, SoloLeavesTheSourcesOfOthersAsTheyAre) {
    HeardDocument doc;
    TSModul *in = doc.Add(ModuleType::kAudioIn), *other = doc.Constant(7), *effect = doc.Instrument(1);
    doc.Hear(in);
    doc.Hear(other, 0, 1);
    TSModul* heard = doc.Add(ModuleType::kIn, effect);
    doc.Wire(heard, 0, doc.Add(ModuleType::kOut, effect), 0);
    doc.Wire(in, 0, effect, 0);
    // Feeds its own input of 0.5 and therefore calls the engine directly. It returns the last
    // frame of 64 for both channels.
    const auto play = [&] {
        std::vector<float> input(64, 0.5f), left(64), right(64);
        float *inputs[] = {input.data(), input.data()}, *outputs[] = {left.data(), right.data()};
        doc.ensemble.mAudioEngine->ProcessBlock(inputs, outputs, 2, 2, 64);
        return std::pair(left.back(), right.back());
    };
    const auto solo = [&](bool on) { doc.ensemble.mCommandManager->Execute(new SetSoloCmd(effect, on)); };
    solo(true);
    EXPECT_EQ(play(), std::pair(0.5f, 0.0f)) << "the effect hears what also goes straight out";
    solo(false);
    EXPECT_EQ(play(), std::pair(0.5f, 7.0f));

    // The right channel gets a new wire while it is silenced. It has to stay at 0 even after the
    // ports are updated, and when the solo ends, it must sound by the new wire, as -7, and not by
    // the 7 that was there when the solo began.
    solo(true);
    TSModul *invert = doc.Add(ModuleType::kInvert), *out = doc.Root()->FindByType(ModuleType::kAudioOut);
    doc.Wire(other, 0, invert, 0);
    doc.Wire(invert, 0, out, 1);
    doc.ensemble.mAudioEngine->UpdateAudioPorts();
    EXPECT_EQ(play(), std::pair(0.5f, 0.0f));
    solo(false);
    EXPECT_EQ(play(), std::pair(0.5f, -7.0f)) << "wired anew meanwhile";

    const auto muteOutput = [&](bool on) { doc.ensemble.mCommandManager->Execute(new SetMuteCmd(out, on)); };
    const auto setChannels = [&](int32_t count) {
        doc.host.numOutputs = count;
        doc.ensemble.mAudioEngine->UpdateAudioPorts();
    };
    // The solo ends while the host offers no channels and the output is muted, so there is nowhere
    // to restore the wires to at that moment. When the channels and the output are back, both
    // sources must be heard again.
    solo(true);
    setChannels(0);
    muteOutput(true);
    solo(false);
    setChannels(2);
    muteOutput(false);
    EXPECT_EQ(play(), std::pair(0.5f, -7.0f)) << "what has changed while the output was muted";
    solo(true);  // also when the document is closed
}

// The order of the sounds must be found also when it ends with a Unit Delay.
TEST(LiveEdits, SoloHearsADelayInTime) {
    // Builds a chain inside the instrument: constant, Unit Delay, two Adds, Unit Delay, Out. The
    // test runs it by its normal wire and in solo, and the delay has to be the same both ways.
    HeardDocument doc;
    TSModul *instrument = doc.Instrument(1), *value = doc.Constant(0.5f, instrument), *last = value;
    for (const int32_t type :
         {ModuleType::kUnitDelay, ModuleType::kAdd, ModuleType::kAdd, ModuleType::kUnitDelay, ModuleType::kOut}) {
        TSModul* const next = doc.Add(type, instrument);
        // Wires the module before to the new one and moves last on to the new one in the same
        // expression, so that each round adds a link to the chain.
        doc.Wire(std::exchange(last, next), 0, next, 0);
    }
    doc.Wire(instrument, 0, doc.Root()->FindByType(ModuleType::kAudioOut), 0);
    for (const bool solo : {false, true}) {
        instrument->SetSolo(solo);
        doc.ensemble.UpdateModulesFull();
        value->SetRangeMin(0.5f);
        // Fills both Unit Delays with 0.5 first, so that the samples before the new value are
        // known.
        doc.Play(64);
        value->SetRangeMin(0.25f);
        const std::vector<float> sound = doc.Play(8);
        // Two Unit Delays hold the new value back by one sample each: samples 0 and 1 are still
        // 0.5 and sample 2 is 0.25. If the order of calculation in solo were wrong, the index
        // would differ.
        EXPECT_EQ(std::ranges::find(sound, 0.25f) - sound.begin(), 2) << solo;
    }
}

// With the first instrument in solo, each edit changes or ends the solo, and undo has to give back
// both the mark and the sound: 1 on the first channel, 0 on the second.
TEST(LiveEdits, UndoGivesSoloBack) {
    HeardDocument doc;
    TSModul* instruments[2];
    for (int i = 0; i < 2; ++i) {
        instruments[i] = doc.Instrument(1);
        doc.Hear(doc.Constant(static_cast<float>(i + 1), instruments[i]), 0, i);
    }
    CommandManager& manager = *doc.ensemble.mCommandManager;
    const auto solo = [&](int i) { manager.Execute(new SetSoloCmd(instruments[i], true)); };
    // Each entry holds the edit and what the first channel says after it. A soloed instrument
    // sounds on the first channel, so a solo of the second one gives 2 there, although its wire
    // goes to the second channel. Without a solo, only the first instrument reaches that channel.
    const struct {
        const char* name;
        std::function<void()> edit;
        float heard;
    } edits[] = {{"the other one", [&] { solo(1); }, 2},
                 {"off", [&] { manager.Execute(new SetSoloCmd(instruments[0], false)); }, 1},
                 {"its source goes", [&] { doc.Delete(instruments[0]->mppChild[0]); }, 0},
                 {"it goes", [&] { doc.Delete(instruments[0]); }, 0},
                 {"the output goes", [&] { doc.Delete(doc.Root()->FindByType(ModuleType::kAudioOut)); }, 0}};
    solo(0);
    for (const auto& [name, edit, heard] : edits) {
        edit();
        // Two rounds, so that undo is also tried after a redo and not just after the edit itself.
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(doc.Heard(), heard) << name;
            doc.Undo();
            EXPECT_EQ(FindSoloInstrument(doc.Root()), instruments[0]) << name;
            EXPECT_EQ(doc.Heard(), 1) << name;
            EXPECT_EQ(doc.Heard(1), 0) << name;
            doc.Redo();
        }
        // The round ends with a redo, so this last undo returns to the first instrument in solo,
        // where the next entry has to start.
        doc.Undo();
    }
}

// Modules can change settings of the instrument or the ensemble when events reach them. Such a
// change is no step of its own, so undoing the wires has to take it back as well, down to the same
// bytes as before the module came.
TEST(LiveEdits, UndoGivesBackWhatModulesHaveSet) {
    HeardDocument doc;
    TSModul* const instrument = doc.Instrument(1);
    instrument->mpInstr->SetTuning(1, false, kGuiContext);
    doc.Root()->mpInstr->SetTuning(2, false, kGuiContext);
    doc.Root()->mpInstr->SetMasterLevel(-20, kGuiContext);
    const std::string before = doc.Save();
    const int32_t steps = doc.ensemble.mCommandManager->mGroupCount;
    for (const int32_t type : {ModuleType::kNoteRange, ModuleType::kTuning, ModuleType::kMidiChannel,
                               ModuleType::kMaster, ModuleType::kSnapValue}) {
        TSModul* const module = doc.Add(type, instrument);
        TSModul* value = nullptr;
        // value ends up as the constant at the last input, and that is the one that is moved later
        // on.
        for (int32_t i = 0; i < module->mNumInPorts; ++i) doc.Wire(value = doc.Constant(3, instrument), 0, module, i);
        TSModul* const behind = doc.Add(ModuleType::kAdd, instrument);
        doc.Wire(module, 0, behind, 0);
        // Nothing listens to the module yet, so it has set nothing. The bytes and the number of
        // steps are kept, because undoing as far as this has to lead back to just this state.
        const std::string unheard = doc.Save();
        const int32_t silentSteps = doc.ensemble.mCommandManager->mGroupCount;
        doc.Hear(behind);
        doc.Heard();
        // Makes sure that the module has set something once it is heard; otherwise the comparisons
        // after undo would prove nothing. Comparing inside the macro also keeps whole documents
        // out of the message when a check fails.
        EXPECT_FALSE(doc.Save() == before);

        // Naming the constant changes its value without a step in the history, like an event from
        // outside.
        value->SetName("5");
        doc.Heard();
        const std::string moved = doc.Save();
        const std::pair<const char*, std::function<void()>> edits[] = {
            {"insertion", [&] { doc.Add(ModuleType::kLamp); }},
            {"mute", [&] { doc.ensemble.mCommandManager->Execute(new SetMuteCmd(module, true)); }},
            {"voices",
             [&] { doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instrument->mpInstr, 1, 3)); }}};
        // The edit happens while the input is 3, and the input goes to 5 before the undo. Undo
        // must give the state that belongs to 5: it takes back the edit, but not what came in
        // after it.
        for (const auto& [name, edit] : edits) {
            value->SetName("3");
            edit();
            value->SetName("5");
            doc.Heard();
            doc.Undo();
            doc.Heard();
            EXPECT_TRUE(doc.Save() == moved) << "an event after the step, type " << type << ", " << name;
        }
        value->SetName("3");
        // Goes back in two stages: first to where the module was wired but unheard, then to where
        // it wasn't there at all. The input is set to 3 before, because undo doesn't touch the
        // name that was set directly.
        for (const auto& [count, expected] : {std::pair(silentSteps, unheard), std::pair(steps, before)}) {
            while (doc.ensemble.mCommandManager->mGroupCount > count) doc.Undo();
            doc.Heard();
            EXPECT_TRUE(doc.Save() == expected) << "type " << type;
        }
    }
}

// How an instrument morphs and randomizes, with those in it, and the macro that a stack shows.
TEST(LiveEdits, UndoGivesBackWhatModulesHaveChosen) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(1), *const stack = doc.Add(ModuleType::kStackedMacro, instrument);
    // The nested instrument gets an amount of its own, so the bytes also show whether undo
    // restores the instruments inside, and not just the outer one.
    doc.Instrument(1, instrument)->mpInstr->SetRandomAmount(20, false, kGuiContext);
    const std::string before = doc.Save();
    const int32_t steps = doc.ensemble.mCommandManager->mGroupCount;
    // Each entry names the module type, the structure it is put into and the one input that is
    // wired. The others stay free, so that a difference in the bytes can be traced to a single
    // setting.
    const std::tuple<int32_t, TSModul*, int32_t> inputs[] = {
        {ModuleType::kSnapshot, instrument, HandlerId::kSnapshotMorphTime},
        {ModuleType::kSnapshot, instrument, HandlerId::kSnapshotRandomAmount},
        {ModuleType::kPanelIndex, stack, HandlerId::kPanelIndex}};
    for (const auto& [type, structure, handler] : inputs) {
        TSModul* const module = doc.Add(type, structure);
        if (module->mNumOutPorts > 0) doc.Hear(module);
        for (int32_t i = 0; i < module->mNumInPorts; ++i)
            if (module->mppInPort[i]->mHandlerId == handler) doc.Wire(doc.Constant(3, structure), 0, module, i);
        doc.Heard();
        while (doc.ensemble.mCommandManager->mGroupCount > steps) doc.Undo();
        doc.Heard();
        EXPECT_TRUE(doc.Save() == before) << "handler " << handler;
    }
}

// The user chooses, or what feeds a Panel Index. Either goes on to do so when macros come and go.
TEST(LiveEdits, AStackOpensWithTheMacroThatItHasShown) {
    enum Feed { kNothing, kValue, kMutedValue, kNumFeeds };
    // One number counts through all 27 combinations: ninths give the feed, thirds the macro shown,
    // the remainder the macro deleted. Round 14, for example, is feed 1, shown 1, deleted 2.
    for (int32_t i = 0; i < kNumFeeds * 9; ++i) {
        const int32_t feed = i / 9, shown = i / 3 % 3, deleted = i % 3;
        SCOPED_TRACE(testing::Message() << "feed " << feed << ", shown " << shown << ", deleted " << deleted);
        HeardDocument doc;
        TSModul *const stack = doc.Add(ModuleType::kStackedMacro), *macros[3];
        // Each macro is named after its place in the array, "0" to "2". The loop variable is a
        // reference, so its address minus the start of the array gives the index.
        for (TSModul*& macro : macros)
            (macro = doc.Add(ModuleType::kMacro, stack))->SetName(std::to_string(&macro - macros).c_str());
        TSModul *const index = doc.Add(ModuleType::kPanelIndex, stack), *const value = doc.Constant(shown, stack);
        index->mAlwaysActive = true;
        if (feed != kNothing) doc.Wire(value, 0, index, 0);
        doc.ensemble.UpdateModulesFull();
        doc.Heard();
        // The mute comes after the value has been heard. The index has thus chosen by it once, but
        // has no live source any more when macros come and go.
        if (feed == kMutedValue) doc.ensemble.mCommandManager->Execute(new SetMuteCmd(value, true));
        // Lets pending events run, then looks the stack up by type, so that the same function
        // still works after Open, when the old pointers are no longer valid.
        const auto getShown = [&] {
            doc.Heard();
            const TSModul* const found = doc.Root()->FindByType(ModuleType::kStackedMacro);
            return std::string(static_cast<StackedMacroData*>(found->mpCtrlData)->GetSelectedMacro()->mName.Text());
        };
        static_cast<StackedMacroData*>(stack->mpCtrlData)->Choose(shown);
        const std::string before = doc.Save();
        doc.Delete(macros[deleted]);
        const std::string after = getShown();
        // With a live value, the number goes on choosing by position, so nothing is asked here:
        // with 1 shown and macro 0 deleted, number 1 now means "2". In the other cases, the shown
        // macro must stay shown unless it is the one that was deleted.
        EXPECT_TRUE(feed == kValue || (after == std::to_string(shown)) == (shown != deleted));
        doc.Undo();
        doc.Heard();
        EXPECT_TRUE(doc.Save() == before);
        doc.Redo();
        EXPECT_EQ(getShown(), after);
        doc.Add(ModuleType::kMacro, stack)->SetName("new");
        // After the deletion two macros are left, with the numbers 0 and 1. A live value of 2
        // names neither, but the macro added here becomes number 2 and is therefore shown. In the
        // other cases the new macro must not push itself forward.
        EXPECT_EQ(getShown(), feed == kValue && shown == 2 ? "new" : after);
        doc.Undo();
        EXPECT_EQ(getShown(), after);
        doc.Open(doc.Save());
        EXPECT_EQ(getShown(), after);
    }
}

// Whichever of them goes first.
TEST(LiveEdits, AStackShowsTheSameMacroWhenAnotherGoesWithWhatHasChosen) {
    for (const int32_t type : {ModuleType::kPanelIndex, ModuleType::kConstant, ModuleType::kAdd})
        for (const bool isBehind : {false, true}) {
            SCOPED_TRACE(testing::Message() << type << (isBehind ? " behind" : " before") << " the macros");
            HeardDocument doc;
            TSModul *const stack = doc.Add(ModuleType::kStackedMacro), *macros[4];
            const auto addMacros = [&] {
                // Whether this runs before or after the feeding modules are made decides which of
                // them come first among the children of the stack, and so the order in which the
                // selection meets them.
                for (TSModul*& macro : macros) macro = doc.Add(ModuleType::kMacro, stack);
            };
            if (isBehind) addMacros();
            TSModul *const index = doc.Add(ModuleType::kPanelIndex, stack), *const value = doc.Constant(2, stack),
                           *const sum = doc.Add(ModuleType::kAdd, stack);
            if (!isBehind) addMacros();
            doc.Wire(value, 0, sum, 0);
            doc.Wire(sum, 0, index, 0);
            index->mAlwaysActive = true;
            doc.ensemble.UpdateModulesFull();
            doc.Heard();
            // The reference is kept through all undos and redos. That works because the stack
            // itself is not part of the deletion.
            const auto& data = static_cast<const StackedMacroData&>(*stack->mpCtrlData);
            ASSERT_EQ(data.GetSelectedMacro(), macros[2]);
            const std::string before = doc.Save();
            // The first macro is selected in each case, together with the module of the type that
            // is being tried.
            for (TSModul* module : {macros[0], index, value, sum})
                if (module == macros[0] || module->mType == type) module->Select();
            DeleteSelection(*stack);
            // The comma makes Heard run before Save, so the bytes hold what the events of the
            // deletion have chosen.
            const std::string after = (doc.Heard(), doc.Save());
            for (int round = 0; round < 2; ++round) {
                // Without the constant, the Add has nothing left to add and says 0, and the first
                // of the remaining macros is macros[1]. Without the Add or the Panel Index, no
                // number arrives any more, and macros[2] stays although its position has moved
                // from 2 to 1.
                EXPECT_EQ(data.GetSelectedMacro(), macros[type == ModuleType::kConstant ? 1 : 2]);
                doc.Undo();
                doc.Heard();
                EXPECT_TRUE(doc.Save() == before);
                doc.Redo();
                doc.Heard();
                EXPECT_TRUE(doc.Save() == after);
            }
        }
}

// Whatever its inputs set, in itself or in a control that is connected to it.
TEST(LiveEdits, UndoGivesBackWhatAnyTypeHasSet) {
    // Goes through the type numbers, passing over those without a descriptor and the audio output.
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* const descriptor = GetModuleDescriptor(type);
        if (!descriptor || type == ModuleType::kAudioOut) continue;
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(1), *const module = doc.Add(type, instrument);
        module->mAlwaysActive = true;
        if (module->Has(kHasTable)) {
            auto table = std::make_unique<TRealArray>(&doc.ensemble);
            table->Resize(8, 8);
            // release gives up the ownership, as the table belongs to the module from here on.
            table.release()->AttachTo(module);
        }
        // An IC Send acts on the controls it is connected to. The fader gives it something to move
        // that undo has to put back.
        if (type == ModuleType::kICSend)
            ConnectParams(module->mpParamX, doc.Add(ModuleType::kFader, instrument)->mpParamX, true);
        doc.ensemble.UpdateModulesFull();
        doc.Heard();
        const std::string before = doc.Save();
        // The history starts empty here, so that undoing all of it ends just where the bytes were
        // taken. The limit of 100 leaves room for the two steps, constant and wire, at each event
        // input.
        doc.ensemble.mCommandManager->ClearHistory();
        doc.ensemble.mCommandManager->SetHistoryLimit(100);
        for (int32_t i = 0; i < module->mNumInPorts; ++i)
            if (module->mppInPort[i]->IsEvent()) doc.Wire(doc.Constant(0.5f, instrument), 0, module, i);
        doc.Heard();
        while (doc.ensemble.mCommandManager->mGroupCount > 0) doc.Undo();
        doc.Heard();
        EXPECT_TRUE(doc.Save() == before) << descriptor->mName;
    }
}

// Where the mouse has left a control or a field, and what the ensemble and the instrument are set to.
TEST(LiveEdits, AnyTypeSaysTheSameAfterOpeningAndUndo) {
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* const descriptor = GetModuleDescriptor(type);
        if (!descriptor || !descriptor->mOutPorts.Count()) continue;
        if (type == ModuleType::kVoiceSpreader) continue;  // comes and goes by itself
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(1), *module = doc.Add(type, instrument);
        module->mAlwaysActive = true;
        doc.ensemble.UpdateModulesFull();
        doc.Heard();
        doc.Root()->mpInstr->SetTuning(2, false, kGuiContext);
        doc.Root()->mpInstr->SetMasterLevel(-20, kGuiContext);
        instrument->mpInstr->SetTranspose(5, kGuiContext);
        instrument->mpInstr->SetMorphTime(0.5f, kGuiContext);
        // A type may lack either parameter, hence the check for null. 0.625 is five eighths and
        // has an exact binary form, so it can be compared without a tolerance later on.
        for (TSrcVar* parameter : {module->mpParamX, module->mpParamY})
            if (parameter) parameter->SetValue(kGuiContext, 0.625f, TSrcVar::kToAll | TSrcVar::kAsSetting);
        // Collects what the first voice says at each event output. It refers to the variable
        // module and not to a copy, so after Open it reads the module that has been looked up
        // anew.
        const auto listen = [&] {
            doc.Heard();
            std::vector<float> said;
            for (int32_t i = 0; i < module->mNumOutPorts; ++i)
                if (module->mppOutPort[i]->IsEvent()) said.push_back(module->GetOutputValue(0, i));
            return said;
        };
        const std::vector<float> said = listen();
        doc.Delete(module);
        doc.Heard();
        doc.Undo();
        EXPECT_EQ(listen(), said) << descriptor->mName << " after undo";
        doc.Open(doc.Save());
        // After Open, the instrument is found by its place as second child of the root, and the
        // module within it.
        module = doc.Root()->mppChild[1]->FindByType(type);  // some are there for old documents only
        if (!module) continue;
        EXPECT_EQ(listen(), said) << descriptor->mName << " after opening";
    }
}

// What a source says at its start, a 0 too, counts after wiring as it does after opening.
TEST(LiveEdits, ADisplayThatIsWiredShowsWhatItShowsAfterOpening) {
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* const descriptor = GetModuleDescriptor(type);
        // The display is itself a module of this type. As a source it would put two of them into
        // the document, and the lookup by type at the end couldn't tell which one is meant.
        if (!descriptor || type == ModuleType::kMultiDisplay) continue;
        for (int32_t output = 0; output < descriptor->mOutPorts.Count(); ++output) {
            HeardDocument doc;
            TSModul *const instrument = doc.Instrument(1), *const source = doc.Add(type, instrument),
                           *const display = doc.Add(ModuleType::kMultiDisplay, instrument);
            if (output >= source->mNumOutPorts || !source->mppOutPort[output]->IsEvent()) continue;
            source->mAlwaysActive = display->mAlwaysActive = true;
            doc.ensemble.UpdateModulesFull();
            doc.Heard();
            // The source has already spoken before it is wired. Its value therefore reaches the
            // display only if wiring passes on the present value, which is what happens at the
            // start after opening.
            for (int32_t i = 0; i < display->mNumInPorts; ++i)
                if (display->mppInPort[i]->mHandlerId == HandlerId::kDisplayXRange)
                    doc.Wire(source, output, display, i);
            doc.Heard();
            // The input sets the upper end of the display's range, so that number shows which
            // value has arrived.
            const float seen = display->mpParamX->rangeMax;
            doc.Open(doc.Save());
            doc.Heard();
            EXPECT_EQ(doc.Root()->FindByType(ModuleType::kMultiDisplay)->mpParamX->rangeMax, seen)
                << descriptor->mName << " " << output;
        }
    }
}

// Undo gives back the bytes from before an edit, and the sound, and redo the bytes after it, also a second time.
static void UndoAndRedo(HeardDocument& doc, const std::function<void()>& edit, std::optional<float> heard = {}) {
    const std::string before = doc.Save();
    edit();
    doc.Heard();
    const std::string after = doc.Save();
    for (int round = 0; round < 2; ++round) {
        doc.Undo();
        const float undone = doc.Heard();
        // Without an expected value, the heard one is compared with itself, so that just the bytes
        // decide.
        EXPECT_EQ(undone, heard.value_or(undone));
        EXPECT_TRUE(doc.Save() == before) << "undo";
        doc.Redo();
        doc.Heard();
        EXPECT_TRUE(doc.Save() == after) << "redo";
    }
    // The rounds end with a redo, so this undo leaves the document as it was before the edit.
    // Callers that want to go on with the edit in place have to redo it. An edit must also be a
    // single step, since each undo here takes back one.
    doc.Undo();
    doc.Heard();
}

// Its Panel Index named a macro that wasn't there, and has gone silent.
TEST(LiveEdits, ACopyInAStackIsNotShownByItselfAndUndoGivesBackTheNumber) {
    HeardDocument doc;
    TSModul *const stack = doc.Add(ModuleType::kStackedMacro), *const macro = doc.Add(ModuleType::kMacro, stack),
                   *const index = doc.Add(ModuleType::kPanelIndex, stack);
    index->mAlwaysActive = true;
    // The stack has one macro, so number 5 names none. Once the wire is gone, nothing sends the
    // number again, and undoing the copy has to bring it back from what was kept.
    doc.Wire(doc.Constant(5, stack), 0, index, 0);
    doc.Heard();
    doc.Unwire(index, 0);
    UndoAndRedo(doc, [&] { doc.Duplicate(macro); });
    doc.Duplicate(macro);
    EXPECT_EQ(static_cast<const StackedMacroData&>(*stack->mpCtrlData).GetSelectedMacro(), macro);
}

// An IC Send that holds a value, and a control that was turned since, as a control that is connected directly would be.
TEST(LiveEdits, AConnectedControlStandsWhereItWasLeft) {
    HeardDocument doc;
    TSModul *const macro = doc.Add(ModuleType::kMacro), *const send = doc.Add(ModuleType::kICSend, macro),
                   *const fader = doc.Add(ModuleType::kFader, macro), *const value = doc.Constant(0.75f, macro);
    TSModul* const receive = doc.Add(ModuleType::kICReceive, macro);
    send->mAlwaysActive = true;
    // The IC Send reaches a control that the user can turn and a receiver that has none. The fader
    // moves yet another one, so that a wrongly repeated value would also show further down.
    for (TSModul* target : {fader, receive}) ConnectParams(send->mpParamX, target->mpParamX, true);
    ConnectParams(fader->mpParamX, doc.Add(ModuleType::kFader, macro)->mpParamX, true);
    doc.Hear(receive);
    // Turns the fader away from what the IC Send holds before each edit. The bytes before the edit
    // therefore contain a position that sending the held value again would destroy.
    const auto check = [&](const std::string& name, const std::function<void()>& edit) {
        SCOPED_TRACE(name);
        fader->mpParamX->SetValue(kGuiContext, 0.25f, TSrcVar::kToAll);
        UndoAndRedo(doc, edit);
    };
    check("wire", [&] { doc.Wire(value, 0, send, 0); });
    // The check has ended with the wire undone. Redo puts it back, because the edits that follow
    // need it.
    doc.Redo();
    EXPECT_EQ(doc.Heard(), 0.75f);
    EXPECT_NEAR(fader->mpParamX->value, 0.75f, 0.01f);
    check("no wire", [&] { doc.Unwire(send, 0); });
    for (TSModul* module : {send, value, fader, macro}) check(module->mName.Text(), [&] { doc.Delete(module); });
    check("another wire", [&] { doc.Wire(doc.Root()->FindByType(ModuleType::kConstant), 0, send, 0); });
    check("copy", [&] { doc.Duplicate(macro); });
    // The Add puts a module between the constant and the IC Send, so that the next edits change
    // the value further up while the wire at the IC Send itself stays the same.
    TSModul *const between = doc.Add(ModuleType::kAdd, macro), *const other = doc.Constant(0.5f, macro);
    doc.Wire(value, 0, between, 0);
    doc.Wire(between, 0, send, 0);
    doc.Heard();
    const std::pair<const char*, std::function<void()>> further[] = {
        {"another wire further up", [&] { doc.Wire(other, 0, between, 0); }},
        {"another value", [&] {
             doc.ensemble.mCommandManager->Execute(
                 new Cmd<float>("Value", value, &TSModul::GetRangeMin, &TSModul::SetRangeMin, 0.5f));
         }}};
    for (const auto& [name, edit] : further) {
        check(name, edit);
        // The fader starts once at another value than the edit sends and once at the same 0.5. In
        // the second case the edit changes nothing at the fader, yet turning it to 1 afterwards
        // has to count just as much.
        for (const float before : {0.25f, 0.5f}) {  // the edit sends 0.5
            fader->mpParamX->SetValue(kGuiContext, before, TSrcVar::kToAll);
            edit();
            doc.Heard();
            fader->mpParamX->SetValue(kGuiContext, 1, TSrcVar::kToAll);
            // Steps through pointers to the member functions. The odd number of steps ends with an
            // undo, so the next starting value finds the document without the edit.
            for (const auto& step : {&TestDocument::Undo, &TestDocument::Redo, &TestDocument::Undo}) {
                (doc.*step)();
                doc.Heard();
                EXPECT_EQ(fader->mpParamX->value, 1) << name << ", turned by hand since, from " << before;
            }
        }
    }

    const std::string saved = doc.Save();
    doc.Open(saved);
    EXPECT_EQ(doc.Heard(), 0.75f) << "what has no control hears the value at the start";
    EXPECT_TRUE(doc.Save() == saved);
}

// Another one has moved the control before, and it was turned by hand since.
TEST(LiveEdits, OfAnICSendWhoseWireIsUndoneNothingIsLeftAlsoAfterOpening) {
    for (const bool isAlwaysActive : {false, true}) {
        HeardDocument doc;
        TSModul *const value = doc.Constant(1), *const fader = doc.Add(ModuleType::kFader), *sends[2];
        doc.Hear(value);
        for (TSModul*& send : sends) {
            send = doc.Add(ModuleType::kICSend);
            send->mAlwaysActive = isAlwaysActive;
            ConnectParams(send->mpParamX, fader->mpParamX, true);
        }
        doc.ensemble.UpdateModulesFull();
        doc.Wire(value, 0, sends[0], 0);
        // The first sender has set the fader to 1, and this turns it back by hand. Wiring the
        // second sender and undoing that must end at 0.25, not at the 1 that both of them hold.
        fader->mpParamX->SetValue(kGuiContext, 0.25f, TSrcVar::kToAll);
        UndoAndRedo(doc, [&] { doc.Wire(value, 0, sends[1], 0); });
        const std::string saved = doc.Save();
        doc.Open(saved);
        // Opening and saving again has to give the same bytes, so a sender that has lost its wire
        // must not speak up when the document is opened.
        EXPECT_TRUE(doc.Save() == saved) << isAlwaysActive;
    }
}

// Both hear a control that has voices around it and one value.
TEST(LiveEdits, OfTwoTuningModulesTheLastCountsAfterUndo) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(3), *const xy = doc.Add(ModuleType::kXY, instrument);
    xy->mpParamX->SetValue(kGuiContext, 0.75f, TSrcVar::kToAll);
    TSModul* tunings[2];
    for (TSModul*& tuning : tunings) {
        tuning = doc.Add(ModuleType::kTuning, instrument);
        tuning->mAlwaysActive = true;
    }
    // The wires cross: the first output goes to the module made second and the second output to
    // the one made first. The order of making and the order of speaking thus disagree, and the
    // tuning of 0 below shows that the 0.75 from the first output isn't what counts.
    doc.Wire(xy, 0, tunings[1], 0);
    doc.Wire(xy, 1, tunings[0], 0);
    EXPECT_EQ(instrument->mpInstr->mOwnTuning, 0);
    // The whole instrument goes and comes back, so both modules hear their source anew. The bytes
    // match only if they speak in the same order as before.
    UndoAndRedo(doc, [&] { doc.Delete(instrument); });
}

TEST(LiveEdits, OfSeveralSendersTheLastCountsAfterUndoAndOpening) {
    for (const int32_t last : {0, 1}) {
        HeardDocument doc;
        TSModul *const receive = doc.Add(ModuleType::kICReceive), *values[2];
        doc.Hear(receive);
        for (TSModul*& value : values) {
            TSModul* const send = doc.Add(ModuleType::kICSend);
            send->mAlwaysActive = true;
            doc.Wire(value = doc.Constant(0), 0, send, 0);
            ConnectParams(send->mpParamX, receive->mpParamX, true);
        }
        doc.Heard();
        doc.Delete(receive);
        // Both constants speak while the receiver is deleted, the one that is to count second. The
        // negation turns last into the index of the other one, 0 into 1 and 1 into 0.
        values[!last]->SetName("0.25");
        values[last]->SetName("0.75");
        doc.Undo();
        // The receiver missed both values, so undo has to give it the one that was sent last,
        // 0.75, whichever sender it came from. Opening has to come to the same result.
        EXPECT_EQ(doc.Heard(), 0.75f);
        doc.Open(doc.Save());
        EXPECT_EQ(doc.Heard(), 0.75f);
    }
}

// A knob, and what hears it over an IC Send: an IC Receive, and a fader that moves another one.
struct ConnectedDocument : HeardDocument {
    // Members are initialized in the order of their declaration. The two instruments have to stay
    // in front, because the modules after them are added into them.
    TSModul *const player = Instrument(1), *const other = Instrument(1), *const knob = Add(ModuleType::kFader, player),
                   *const delay = Add(ModuleType::kSingleDelay, player), *const send = Add(ModuleType::kICSend, player),
                   *const receive = Add(ModuleType::kICReceive, other), *const fader = Add(ModuleType::kFader, other),
                   *const last = Add(ModuleType::kFader, other);

    ConnectedDocument() {
        send->mAlwaysActive = true;
        for (TSModul* target : {receive, fader}) ConnectParams(send->mpParamX, target->mpParamX, false);
        ConnectParams(fader->mpParamX, last->mpParamX, false);
        Wire(Constant(20, player), 0, delay, 0);
        Wire(knob, 0, delay, 1);
        // The knob reaches the IC Send through a delay. An edit or an undo can therefore fall into
        // the time in which a value is still on its way.
        Wire(delay, 0, send, 0);
        Hear(receive);
        // Starts each test with the knob at its top, so that the receiver says 1 and the faders
        // have been moved by the IC Send once.
        Turn(knob, 1);
    }
    void Turn(TSModul* control, float x) {
        control->mpParamX->SetNormalizedValue(x, TSrcVar::kToAll, kGuiContext);
        // Plays long enough for the delay to pass the new value on, so that the caller finds the
        // controls settled.
        Play(4410);
    }
    void Mute(TSModul* module) { ensemble.mCommandManager->Execute(new SetMuteCmd(module, true)); }
};

TEST(LiveEdits, AfterUndoControlsStandWhereTheyWereLeftAndListenersHearTheirSource) {
    using Doc = ConnectedDocument;
    // Plain function pointers, not std::function, because the test compares an entry with edits[5]
    // further down. That index stands for the deletion of the listeners and has to be adjusted if
    // an entry is put in front of it.
    const std::pair<const char*, void (*)(Doc&)> edits[] = {
        {"mute the instrument", [](Doc& doc) { doc.Mute(doc.player); }},
        {"mute the IC Send", [](Doc& doc) { doc.Mute(doc.send); }},
        {"mute the delay", [](Doc& doc) { doc.Mute(doc.delay); }},
        {"delete the IC Send", [](Doc& doc) { doc.Delete(doc.send); }},
        {"delete the delay", [](Doc& doc) { doc.Delete(doc.delay); }},
        {"delete what listens", [](Doc& doc) { doc.Delete(doc.other); }},
        {"take the wire", [](Doc& doc) { doc.Unwire(doc.send, 0); }},
        {"something else", [](Doc& doc) { doc.Constant(3); }}};
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        for (const bool isBefore : {true, false}) {
            Doc doc;
            // Whether the faders exist when they are to be turned. If they are deleted first, they
            // can't be turned after the edit, and just the receiver is checked.
            const bool isThere = isBefore || edit != edits[5].second;
            // The faders are turned by hand either before the edit or while it is in force. Both
            // times undo has to leave them at 0.25 and 0.75, although the receiver must hear the 1
            // of its source again.
            if (isBefore) doc.Turn(doc.fader, 0.25f), doc.Turn(doc.last, 0.75f);
            edit(doc);
            doc.Play(4410);
            if (!isBefore && isThere) doc.Turn(doc.fader, 0.25f), doc.Turn(doc.last, 0.75f);
            doc.Undo();
            doc.Play(4410);
            EXPECT_EQ(doc.Heard(), 1);
            if (!isThere) continue;
            EXPECT_NEAR(doc.fader->mpParamX->value, 0.25f, 0.01f) << isBefore;
            EXPECT_NEAR(doc.last->mpParamX->value, 0.75f, 0.01f) << isBefore;
        }
        // The opposite case: here the source moves while the edit is in force. After undo, the
        // receiver must say the new 0 and not the 1 from before the edit.
        Doc doc;
        edit(doc);
        doc.Turn(doc.knob, 0);
        doc.Undo();
        doc.Play(4410);
        EXPECT_EQ(doc.Heard(), 0) << "the knob was turned meanwhile";
    }
}

TEST(LiveEdits, UndoAndOpeningPressNoTriggerButton) {
    HeardDocument doc;
    TSModul *const button = doc.Add(ModuleType::kButton), *const send = doc.Add(ModuleType::kICSend),
                   *const sum = doc.Add(ModuleType::kAdd);
    constexpr int32_t kTriggerMode = 1;
    button->SetMode(kTriggerMode);
    send->mAlwaysActive = true;
    ConnectParams(send->mpParamX, button->mpParamX, true);
    doc.Wire(sum, 0, send, 0);
    doc.Wire(doc.Constant(1), 0, sum, 0);
    doc.Heard();
    EXPECT_GE(button->mpParamX->value, 0.5f);
    // The sum falls from 1 to 0, which releases the button. Undo lifts the sum to 1 again, but
    // that is no new press, so the button has to stay at 0, and likewise when the document is
    // opened.
    doc.Wire(doc.Constant(-1), 0, sum, 1);
    doc.Heard();
    EXPECT_EQ(button->mpParamX->value, 0);
    doc.Undo();
    doc.Heard();
    EXPECT_EQ(button->mpParamX->value, 0) << "undo";
    doc.Open(doc.Save());
    doc.Heard();
    EXPECT_EQ(doc.Root()->FindByType(ModuleType::kButton)->mpParamX->value, 0) << "opening";
}

TEST(LiveEdits, AnICSendThatIsWiredWhileItIsMutedMovesItsControlAfterwards) {
    HeardDocument doc;
    TSModul *const fader = doc.Add(ModuleType::kFader), *const instrument = doc.Instrument(1),
                   *const send = doc.Add(ModuleType::kICSend, instrument);
    ConnectParams(send->mpParamX, fader->mpParamX, true);
    send->mAlwaysActive = true;
    doc.Constant(1, instrument);
    doc.ensemble.mCommandManager->Execute(new SetMuteCmd(instrument, true));
    // Opened while muted, so the IC Send has had no chance to run before it gets its wire. Its
    // first value comes with the unmuting and must move the fader.
    doc.Open(doc.Save());
    TSModul* const opened = doc.Root()->FindByType(ModuleType::kICSend);
    doc.Wire(doc.Root()->FindByType(ModuleType::kConstant), 0, opened, 0);
    doc.ensemble.mCommandManager->Execute(new SetMuteCmd(opened->mpParent, false));
    EXPECT_EQ(doc.Root()->FindByType(ModuleType::kFader)->mpParamX->value, 1);
}

TEST(LiveEdits, ACombinerOfVoicesSaysTheSameAfterOpeningAndAtAnotherRate) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(4), *const voice = doc.Add(ModuleType::kVoiceInfo, instrument),
                   *const rest = doc.Add(ModuleType::kSubtract, instrument),
                   *const combiner = doc.Add(ModuleType::kEventVoiceCombiner, instrument);
    // Subtracting the voice's number from 4 gives each voice another value, so the result depends
    // on how the combiner treats the order of the voices.
    doc.Wire(doc.Constant(4, instrument), 0, rest, 0);
    doc.Wire(voice, 0, rest, 1);
    doc.Wire(rest, 0, combiner, 0);
    doc.Hear(combiner);
    // No fixed number is expected. What the freshly built document says is the measure for the new
    // sample rate and for opening.
    const float built = doc.Heard();
    doc.ensemble.SetSampleRate(48000, true);
    EXPECT_EQ(doc.Heard(), built);
    doc.Open(doc.Save());
    EXPECT_EQ(doc.Heard(), built);
}

TEST(LiveEdits, UndoOfStoringASoundGivesBackWhatThatHasSetOff) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(1), *const snapshot = doc.Add(ModuleType::kSnapshot, instrument),
                   *const value = doc.Add(ModuleType::kSnapValue, instrument);
    doc.Wire(snapshot, 0, value, 0);
    doc.Hear(value);
    doc.Heard();
    // The round ends with a redo, so the second slot is stored on top of the first one.
    for (const int32_t slot : {1, 2}) {
        const std::string before = doc.Save();
        instrument->mpInstr->StoreSnapshot(slot, "Sound", true, 0, kGuiContext);
        const std::string after = doc.Save();
        // Storing also makes the Snapshot module speak, and the Snap Value behind it takes that
        // over. Undo has to put this value back as well as the slot, or the bytes differ.
        doc.Undo();
        EXPECT_TRUE(doc.Save() == before) << slot;
        doc.Redo();
        EXPECT_TRUE(doc.Save() == after) << slot;
    }
}

// It may come from a snapshot, another one for each voice.
TEST(LiveEdits, ASnapValueKeepsWhatNothingReplaces) {
    for (const int32_t voices : {1, 4}) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(voices), *const module = doc.Add(ModuleType::kSnapValue, instrument),
                       *const constant = doc.Constant(0.75f, instrument);
        doc.Hear(module);
        doc.Heard();
        // Writes another value into each voice, as a snapshot would. With 4 voices these are 0.25,
        // 0.5, 0.75 and 1, heard together as 2.5; with one voice it is 0.25.
        const auto setVoices = [&](const TSModul& to) {
            for (int32_t i = 0; i < voices; ++i)
                to.mpParamX->snapStorage->WriteElement(0.25f * static_cast<float>(i + 1), i, 0, kGuiContext);
            return doc.Heard();
        };
        const float heard = setVoices(*module);
        const std::pair<const char*, std::function<void()>> edits[] = {
            {"voices",
             [&] {
                 // 5 - voices turns 1 into 4 and 4 into 1, so both growing and shrinking are
                 // tried.
                 doc.ensemble.mCommandManager->Execute(
                     new SetNumVoicesUndoCmd(instrument->mpInstr, voices, 5 - voices));
             }},
            {"wire", [&] { doc.Wire(constant, 0, module, 0); }},
            {"deletion", [&] { doc.Delete(module); }}};
        for (const auto& [name, edit] : edits) {
            SCOPED_TRACE(testing::Message() << name << " with " << voices << " voices");
            // The expected sound is passed along here, because equal bytes alone would not show
            // that the voices have taken their values back.
            UndoAndRedo(doc, edit, heard);
        }
        // The first round opens the document without a wire, the second with one. In the second,
        // the constant first replaces the values with 0.75 in each voice, and then they are
        // written again. What was written last has to outlast opening, although the source is
        // still there.
        for (const bool isWired : {false, true}) {
            if (isWired) {
                TSModul* const opened = doc.Root()->FindByType(ModuleType::kSnapValue);
                doc.Wire(doc.Root()->FindByType(ModuleType::kConstant), 0, opened, 0);
                EXPECT_EQ(doc.Heard(), 0.75f * static_cast<float>(voices));
                setVoices(*opened);
            }
            const std::string saved = doc.Save();
            doc.Open(saved);
            EXPECT_EQ(doc.Heard(), heard);
            EXPECT_TRUE(doc.Save() == saved);
        }
        for (const bool mute : {true, false}) {
            doc.ensemble.mCommandManager->Execute(
                new SetMuteCmd(doc.Root()->FindByType(ModuleType::kSnapValue)->mpParent, mute));
            EXPECT_EQ(doc.Heard(), mute ? 0 : heard);
        }
        // A changed source counts as news and replaces the recalled values in all voices, unlike
        // opening and unmuting, which must leave them alone.
        doc.Root()->FindByType(ModuleType::kConstant)->SetRangeMin(0.5f);
        EXPECT_EQ(doc.Heard(), 0.5f * static_cast<float>(voices)) << "news from its source";
        TSModul* const player = doc.Root()->FindByType(ModuleType::kSnapValue)->mpParent;
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(player, true));
        // The source changes to 0.25 between undo and redo. The redone mute must not bring back
        // the older 0.5 when it is lifted.
        doc.Undo();
        doc.Root()->FindByType(ModuleType::kConstant)->SetRangeMin(0.25f);
        doc.Redo();
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(player, false));
        EXPECT_EQ(doc.Heard(), 0.25f * static_cast<float>(voices)) << "unmuted after redo";
        setVoices(*doc.Root()->FindByType(ModuleType::kSnapValue));
        doc.Duplicate(doc.Root()->FindByType(ModuleType::kSnapValue)->mpParent);
        // The copy is the last child of the root. It takes the place of the original at the
        // output, so that the copy alone is heard, with the values of each voice copied along.
        doc.Wire(doc.Root()->mppChild[doc.Root()->mNumChildren - 1], 0, doc.Root()->FindByType(ModuleType::kAudioOut),
                 0);
        EXPECT_EQ(doc.Heard(), heard) << "a copy";
    }
}

TEST(LiveEdits, ASnapValueThatPassesNoEventsOnIsSilentInEdits) {
    for (const int32_t voices : {1, 4}) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(voices), *const value = doc.Add(ModuleType::kSnapValue, instrument),
                       *const constant = doc.Constant(0.5f, instrument);
        doc.Wire(constant, 0, value, 0);
        doc.Hear(value);
        const float heard = doc.Heard();
        // From here on the module holds its 0.5 and doesn't pass on the 0.75 of the constant.
        // Edits elsewhere and their undo must not let the new value slip through.
        value->mpParamX->snapValueOption = true;
        constant->SetRangeMin(0.75f);
        EXPECT_EQ(doc.Heard(), heard);
        doc.Add(ModuleType::kLamp);
        EXPECT_EQ(doc.Heard(), heard);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), heard);
        const int32_t others = 5 - voices;
        doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instrument->mpInstr, voices, others));
        // New voices start with the held 0.5 as well: 4 voices give 2, and a single one gives 0.5.
        EXPECT_EQ(doc.Heard(), 0.5f * static_cast<float>(others));
        doc.Undo();
        EXPECT_EQ(doc.Heard(), heard);
    }
}

TEST(LiveEdits, AMouseAreaStandsAtItsBaseAlsoAfterUndoAndOpening) {
    HeardDocument doc;
    TSModul *const area = doc.Add(ModuleType::kMouseArea), *const listener = doc.Add(ModuleType::kAdd);
    doc.Wire(doc.Constant(0.5f), 0, area, 0);
    doc.Wire(area, 0, listener, 0);
    doc.Hear(area);
    // The area is heard directly on the first channel and through an Add on the second. The second
    // one is right only if the area also sends its position as an event after undo and opening.
    doc.Hear(listener, 0, 1);
    const float heard = doc.Heard();
    EXPECT_NEAR(heard, 0.5f, 0.01f);
    const auto expectTheSame = [&](const char* after) {
        EXPECT_EQ(doc.Heard(), heard) << after;
        EXPECT_EQ(doc.Heard(1), heard) << after << ", by events";
    };
    doc.Delete(area);
    doc.Undo();
    expectTheSame("undo");
    doc.Open(doc.Save());
    expectTheSame("opening");
}

TEST(LiveEdits, ASnapValueOpensWithoutTheGateOfANote) {
    // Merge, Select Max, Step Filter and Hold pass the gate on in different ways, and Hold needs a
    // time at its second input. The key is not down in the opened document, so the 1 of the held
    // note must not come back through any of them.
    for (const int32_t type :
         {ModuleType::kMerge, ModuleType::kSelectMax, ModuleType::kStepFilter, ModuleType::kHold}) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(1), *const value = doc.Add(ModuleType::kSnapValue, instrument),
                       *const between = doc.Add(type, instrument);
        doc.Wire(doc.Add(ModuleType::kGate, instrument), 0, between, 0);
        if (type == ModuleType::kHold) doc.Wire(doc.Constant(1000, instrument), 0, between, 1);
        doc.Wire(between, 0, value, 0);
        doc.Hear(value);
        doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 127, kGuiContext);
        EXPECT_EQ(doc.Heard(), 1) << type;
        doc.Open(doc.Save());
        EXPECT_EQ(doc.Heard(), 0) << type;
        // The three others are also tried with the instrument muted while the key is down. The
        // saved 1 must not appear when the mute is lifted after opening.
        if (type != ModuleType::kHold) {
            doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 127, kGuiContext);
            const auto mute = [&](bool on) {
                doc.ensemble.mCommandManager->Execute(
                    new SetMuteCmd(doc.Root()->FindByType(ModuleType::kSnapValue)->mpParent, on));
            };
            mute(true);
            doc.Open(doc.Save());
            mute(false);
            EXPECT_EQ(doc.Heard(), 0) << type << ", muted";
            continue;
        }
        // A value that was written into the storage, as a snapshot does it, doesn't come from a
        // key. It has to be there after opening, unlike the gate before.
        doc.Root()->FindByType(ModuleType::kSnapValue)->mpParamX->snapStorage->WriteElement(0.5f, 0, 0, kGuiContext);
        doc.Open(doc.Save());
        EXPECT_EQ(doc.Heard(), 0.5f) << "recalled";
    }
}

TEST(LiveEdits, ASnapValueOpensWithoutTheButtonThatWasHeld) {
    HeardDocument doc;
    TSModul *const button = doc.Add(ModuleType::kButton), *const value = doc.Add(ModuleType::kSnapValue);
    constexpr int32_t kGateMode = 2;
    button->SetMode(kGateMode);
    // The gate button is down when the document is saved. Opening leaves it up, so the saved 1
    // must not outlive the press.
    doc.Wire(button, 0, value, 0);
    doc.Hear(value);
    button->mpParamX->SetValue(kGuiContext, 1, TSrcVar::kToAll);
    EXPECT_EQ(doc.Heard(), 1);
    doc.Open(doc.Save());
    EXPECT_EQ(doc.Heard(), 0);
}

// When the file was opened, nothing was heard yet.
TEST(LiveEdits, ASnapValueHearsItsSourceWhenItBecomesActive) {
    for (const bool isMuted : {true, false})
        for (const bool isWired : {true, false}) {
            SCOPED_TRACE(testing::Message() << isMuted << isWired);
            HeardDocument doc;
            TSModul *const instrument = doc.Instrument(1), *const saved = doc.Add(ModuleType::kSnapValue, instrument);
            // Looks the constant up each time it is called, so that it works before and after
            // Open.
            const auto wire = [&](TSModul* value) {
                doc.Wire(doc.Root()->FindByType(ModuleType::kConstant), 0, value, 0);
            };
            doc.Constant(0.25f, instrument);
            if (isWired) wire(saved);
            // In the muted case the module is active before saving and has taken the 0.25. In the
            // other case nothing listens to it until the document has been opened.
            if (isMuted) doc.Hear(saved);
            doc.Heard();
            if (isMuted) doc.ensemble.mCommandManager->Execute(new SetMuteCmd(instrument, true));
            doc.Open(doc.Save());
            TSModul* const value = doc.Root()->FindByType(ModuleType::kSnapValue);
            doc.Root()->FindByType(ModuleType::kConstant)->SetRangeMin(0.75f);
            if (!isWired) wire(value);
            if (isMuted)
                doc.ensemble.mCommandManager->Execute(new SetMuteCmd(value->mpParent, false));
            else
                doc.Hear(value);
            // The constant was changed to 0.75 after opening. The module keeps 0.25 if it had
            // heard that by its wire before it was saved; in the three other cases it had no value
            // from this source, so the present one counts.
            EXPECT_EQ(doc.Heard(), isMuted && isWired ? 0.25f : 0.75f);  // what was saved stands
        }
}

TEST(LiveEdits, ASnapValueThatWasRecalledWhileItWasMutedStands) {
    for (const bool isOpened : {false, true}) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(4), *const value = doc.Add(ModuleType::kSnapValue, instrument),
                       *const constant = doc.Constant(0.25f, instrument);
        doc.Wire(constant, 0, value, 0);
        doc.Hear(value);
        doc.Heard();
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(instrument, true));
        constant->SetRangeMin(0.75f);  // the sound moves this, too
        // Recalls 0.5 for each of the 4 voices while the instrument is muted, after the constant
        // has moved. Unmuting must give 4 * 0.5 = 2 and not 4 * 0.75 = 3; the next change of the
        // constant, to 1, then counts again and gives 4.
        value->mpParamX->snapStorage->PutCurrent({{4, 1}, {0.5f, 0.5f, 0.5f, 0.5f}}, nullptr, kGuiContext);
        if (isOpened) doc.Open(doc.Save());
        TSModul* const opened = doc.Root()->FindByType(ModuleType::kSnapValue);
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(opened->mpParent, false));
        EXPECT_EQ(doc.Heard(), 4 * 0.5f) << isOpened;
        doc.Root()->FindByType(ModuleType::kConstant)->SetRangeMin(1);
        EXPECT_EQ(doc.Heard(), 4) << isOpened;
    }
}

TEST(LiveEdits, ACopyOfASnapValueHearsWhatIsNewToIt) {
    for (const bool isHeard : {false, true})
        for (const bool isTurned : {false, true}) {
            SCOPED_TRACE(testing::Message() << isHeard << isTurned);
            HeardDocument doc;
            TSModul *const instrument = doc.Instrument(4), *const value = doc.Add(ModuleType::kSnapValue, instrument);
            doc.Wire(doc.Constant(0.75f, instrument), 0, value, 0);
            if (isHeard) {
                doc.Hear(value);
                doc.Heard();
                for (int32_t i = 0; i < 4; ++i)
                    value->mpParamX->snapStorage->WriteElement(0.25f, i, 0, kGuiContext);  // as a snapshot recalls it
            }
            doc.Heard();
            doc.Duplicate(instrument);
            doc.Heard();
            // Duplicate puts the copy at the end of the children, so the last one is taken.
            TSModul* const copy = doc.Root()->mppChild[doc.Root()->mNumChildren - 1];
            if (isTurned) copy->FindByType(ModuleType::kConstant)->SetRangeMin(0.5f);
            doc.Hear(copy->FindByType(ModuleType::kSnapValue), 0, 1);
            // A constant that is turned in the copy is news and gives 4 * 0.5 = 2. Otherwise the
            // copy keeps the recalled values, 4 * 0.25 = 1, or, if the original was never heard,
            // takes the constant, 4 * 0.75 = 3.
            EXPECT_EQ(doc.Heard(1), 4 * (isTurned ? 0.5f : isHeard ? 0.25f : 0.75f));
        }
}

// The key goes up while the edit is in force. Undo restores the voices, but must not restore the
// gate of a key that is no longer down, whereas a value that was latched has to come back.
TEST(LiveEdits, UndoGivesASnapValueNoKeyThatIsUp) {
    using Edit = BaseCommand* (*)(TSModul&);
    for (const Edit edit :
         {Edit([](TSModul& m) -> BaseCommand* { return new SetMuteCmd(m.mpParent, true); }),
          Edit([](TSModul& m) -> BaseCommand* { return new SetNumVoicesUndoCmd(m.mpInstr, 4, 2); }),
          Edit([](TSModul& m) -> BaseCommand* { return new SetNumVoicesUndoCmd(m.mpInstr, 4, 1); })}) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(4), *const value = doc.Add(ModuleType::kSnapValue, instrument),
                       *const gate = doc.Add(ModuleType::kGate, instrument),
                       *const latch = doc.Add(ModuleType::kValue, instrument),
                       *const latched = doc.Add(ModuleType::kSnapValue, instrument);
        doc.Wire(gate, 0, value, 0);
        doc.Hear(value);
        // The gate feeds both inputs of the Value module, so it passes on its 1 when the key goes
        // down. The Snap Value behind it is the one that has to keep it.
        for (const int32_t input : {0, 1}) doc.Wire(gate, 0, latch, input);
        doc.Wire(latch, 0, latched, 0);
        doc.Hear(latched, 0, 1);
        const auto play = [&](int32_t kind) {
            doc.ensemble.DispatchMidiIn(0, kind, 0, 60, 127, kGuiContext);
            return doc.Heard();
        };
        ASSERT_EQ(play(kMidiNoteOn), 1);
        BaseCommand* const command = edit(*value);
        // The name is read before the command is handed to the manager.
        const std::string name = command->GetName();
        const float kept = doc.Heard(1);
        doc.ensemble.mCommandManager->Execute(command);
        play(kMidiNoteOff);
        doc.Undo();
        EXPECT_EQ(doc.Heard(), 0) << name;
        EXPECT_EQ(doc.Heard(1), kept) << name;
    }
}

TEST(LiveEdits, HeldNotesGoOnWhenVoicesComeAndGo) {
    for (const int32_t type : {ModuleType::kEnvelopeDSR, ModuleType::kEnvelopeAR, ModuleType::kEnvelopeADSR,
                               ModuleType::kEventVoiceCombiner}) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(1), *const module = doc.Add(type, instrument);
        doc.Wire(doc.Add(ModuleType::kGate, instrument), 0, module, 0);
        for (int32_t i = 1; i < module->mNumInPorts; ++i) doc.Wire(doc.Constant(0.5f, instrument), 0, module, i);
        if (type == ModuleType::kEventVoiceCombiner) {
            // The combiner makes one value of all voices and is heard through an Out module of the
            // instrument; the envelopes are heard directly.
            doc.Wire(module, 0, doc.Add(ModuleType::kOut, instrument), 0);
            doc.Hear(instrument);
        } else {
            doc.Hear(module);
        }
        doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 127, kGuiContext);
        doc.Play(2000);
        const float held = doc.Heard();
        EXPECT_GT(held, 0.4f);
        for (const int32_t voices : {2, 5, 1}) {
            TInstr* const instr = instrument->mpInstr;
            doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instr, instr->GetVoices(), voices));
            // Each of the 500 samples is checked, so a short gap or a new start of the envelope at
            // the change of voices also fails.
            EXPECT_THAT(doc.Play(500), testing::Each(testing::FloatNear(held, 0.01f))) << type << ", " << voices;
        }
    }
}

TEST(LiveEdits, TheNoteOfAVoiceThatGoesEndsAlsoBehindADelay) {
    for (const int32_t type :
         {ModuleType::kSingleDelay, ModuleType::kHold, ModuleType::kEnvelopeH, ModuleType::kEventSmoother,
          ModuleType::kAudioToGate, ModuleType::kClockOsc, ModuleType::kAudioToEvent}) {
        HeardDocument doc;
        TSModul *const instrument = doc.Instrument(4), *source = doc.Add(ModuleType::kGate, instrument);
        const bool delays = type == ModuleType::kSingleDelay;
        for (int32_t i = 0; i < (delays ? 2 : 1); ++i) {
            TSModul* const module = doc.Add(type, instrument);
            // The Boolean serves as a port number: a Single Delay takes the signal at port 1, the
            // others at port 0. The remaining inputs get the constant 50. The delay is used twice
            // in a row, so that a note is on its way in two places.
            for (int32_t k = 0; k < module->mNumInPorts; ++k)
                doc.Wire(k == delays ? source : doc.Constant(50, instrument), 0, module, k);
            source = module;
        }
        const bool isAlone = type == ModuleType::kAudioToEvent;  // among others it is overheard at once
        TSModul* const heard = doc.Add(isAlone ? ModuleType::kFromVoice : ModuleType::kEventVoiceCombiner, instrument);
        TSModul* const out = doc.Add(ModuleType::kOut, instrument);
        if (isAlone) doc.Wire(doc.Constant(3, instrument), 0, heard, 0);
        // From Voice takes the voice number at port 0 and the signal at port 1, the combiner its
        // signal at port 0, so the Boolean gives the right port here, too.
        doc.Wire(source, 0, heard, isAlone);
        doc.Wire(heard, 0, out, 0);
        doc.Hear(instrument);
        const auto play = [&](std::initializer_list<int32_t> keys, int32_t velocity, int32_t frames) {
            // A velocity of 0 stands for releasing the keys, so the same function plays both ends
            // of a note.
            for (const int32_t key : keys)
                doc.ensemble.DispatchMidiIn(0, velocity ? kMidiNoteOn : kMidiNoteOff, 0, key, velocity, kGuiContext);
            doc.Play(frames);
            return doc.Heard();
        };
        play({60, 62, 64}, 127, 20000);
        play({60, 62}, 0, 20000);
        // Only the delays get the long time, as their note has to come through first. The others
        // are cut after 100 frames, while the last note is still fresh.
        EXPECT_GT(play({65}, 127, delays ? 20000 : 100), 0) << type;
        doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instrument->mpInstr, 4, 2));
        // Two of the voices that carried the notes are gone, and then the last keys go up. Nothing
        // may go on sounding from a voice that could no longer pass on the end of its note.
        EXPECT_EQ(play({64, 65}, 0, 20000), 0) << type;
    }
}

TEST(LiveEdits, NewVoicesJoinWithTheNextTrigger) {
    for (const int32_t type :
         {ModuleType::kEnvelopeH, ModuleType::kEnvelopeHR, ModuleType::kEnvelopeD, ModuleType::kEnvelopeAD,
          ModuleType::kSequencer6, ModuleType::kSequencer8, ModuleType::kSequencer12, ModuleType::kSequencer16,
          ModuleType::kAudioToEventTrig, ModuleType::kAudioToGate}) {
        MediaPatch patch(type, 2);
        const TSModul& module = *patch.module;
        const std::string trigger = module.mppInPort[0]->mLabel.Text();
        for (int32_t i = 1; i < module.mNumInPorts; ++i) patch.Set(module.mppInPort[i]->mLabel.Text(), 1);
        // Takes the trigger down for 10 frames and up again, so each call makes a fresh rising
        // edge.
        const auto pull = [&](int32_t frames) {
            patch.Set(trigger, 0);
            patch.Play(10);
            patch.Set(trigger, 1);
            patch.Play(frames);
        };
        // Three triggers move the old voices on, for a sequencer to a later step, so that a new
        // voice that began from the start would be noticed.
        for (int32_t i = 0; i < 3; ++i) pull(5000);
        patch.doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(patch.instrument->mpInstr, 2, 5));
        patch.Play(20);
        // Voice 4 exists only since the change from 2 to 5. It finds the trigger high already,
        // which is no rising edge, and has to wait for the next one. Then its outputs must agree
        // with those of voice 0.
        EXPECT_EQ(module.GetOutputValue(4, 0), 0) << type << ": the trigger was high already";
        pull(20);
        EXPECT_GT(module.GetOutputValue(4, 0), 0) << type;
        for (int32_t i = 0; i < module.mNumOutPorts; ++i)
            EXPECT_NEAR(module.GetOutputValue(4, i), module.GetOutputValue(0, i), 0.01f) << type << ", output " << i;
    }
}

TEST(LiveEdits, ClocksOfNewVoicesAreInStep) {
    for (const int32_t type : {ModuleType::kClockOsc, ModuleType::kLFO}) {
        MediaPatch patch(type, 2);
        if (type == ModuleType::kClockOsc) patch.Set("Snc", 1);
        patch.Set({{"F", 7}, {"A", 1}});
        patch.Play(10000);
        patch.doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(patch.instrument->mpInstr, 2, 5));
        patch.Play(7000);
        float highest = 0;
        // Compares the newest voice with the first at 100 moments, 150 frames apart. The highest
        // value is kept because two clocks that stand still at 0 would be equal as well.
        for (int32_t i = 0; i < 100; ++i) {
            patch.Play(150);
            const float value = patch.module->GetOutputValue(4, 0);
            EXPECT_EQ(value, patch.module->GetOutputValue(0, 0)) << type;
            highest = std::max(highest, value);
        }
        EXPECT_GT(highest, 0.9f);
    }
}

TEST(LiveEdits, AVoiceShiftGoesRoundAllVoicesThatThereAre) {
    HeardDocument doc;
    TSModul *const instrument = doc.Instrument(4), *const shift = doc.Add(ModuleType::kVoiceShift, instrument),
                   *const number = doc.Add("T", instrument), *const one = doc.Constant(1, instrument);
    doc.Wire(doc.Add(ModuleType::kVoiceInfo, instrument), 0, number, 0);
    for (const int32_t input : {0, 1}) doc.Wire(one, 0, shift, input);
    doc.Wire(number, 0, shift, 2);
    doc.Hear(shift);
    for (const int32_t voices : {4, 6, 3}) {
        TInstr* const instr = instrument->mpInstr;
        doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(instr, instr->GetVoices(), voices));
        doc.Heard();
        // Shifted by one, voice 0 gets the number of the last voice and the others that of the
        // voice before them: with 6 voices 6, 1, 2, 3, 4, 5. The wrap has to follow the new number
        // of voices after each change.
        for (int32_t i = 0; i < voices; ++i) EXPECT_EQ(shift->GetOutputValue(i, 0), i ? i : voices);
    }
}

TEST(LiveEdits, DividersOfNewVoicesAreInStep) {
    MediaPatch patch(ModuleType::kEventDivider, 2);
    patch.Set("N", 5);
    const auto pull = [&](int32_t times) {
        // Each Set of 1 counts as a trigger; there is no need to return to 0 in between.
        for (int32_t i = 0; i < times; ++i) patch.Set("Trig", 1), patch.Play(10);
    };
    pull(3);
    patch.doc.ensemble.mCommandManager->Execute(new SetNumVoicesUndoCmd(patch.instrument->mpInstr, 2, 5));
    pull(3);
    // The first check comes at the sixth trigger, the first of the second group of 5, and the
    // output is high for the first three of a group. A new voice that had counted just its own 3
    // triggers would already be at 0 on the second check.
    for (const float expected : {1, 1, 1, 0, 0}) {
        EXPECT_EQ(patch.module->GetOutputValue(0, 0), expected);
        EXPECT_EQ(patch.module->GetOutputValue(4, 0), expected);
        pull(1);
    }
}

// -20 dB is a factor of 0.1. The level goes there in a straight line over 64 samples, so halfway,
// at sample 32, it is (1 + 0.1) / 2 = 0.55.
TEST(LiveEdits, TheLevelGlides) {
    HeardDocument doc;
    doc.Hear(doc.Constant(1));
    doc.Play(64);
    doc.Root()->mpInstr->SetMasterLevel(-20, kGuiContext);
    const std::vector<float> sound = doc.Play(128);
    EXPECT_NEAR(sound[0], 1, 0.05f);
    EXPECT_NEAR(sound[32], 0.55f, 0.05f);
    EXPECT_NEAR(sound[64], 0.1f, 1e-4f);
}

TEST(LiveEdits, TuningAndLevelStayUntilTheLastMasterGoes) {
    HeardDocument doc;
    doc.Root()->mpInstr->SetTuning(2, false, kGuiContext);
    doc.Root()->mpInstr->SetMasterLevel(-20, kGuiContext);
    TSModul* outer = doc.Instrument(1);
    outer->mpInstr->SetTuning(1, false, kGuiContext);
    // Tunings add up from the outside in: 2 of the root and 1 of the outer instrument make 3 for
    // the inner one, which has none of its own.
    EXPECT_EQ(doc.Instrument(1, outer)->mpInstr->mTuning, 3);
    // Deleting a module that has nothing to do with the level must not reset it.
    doc.Delete(doc.Add(ModuleType::kFader));
    EXPECT_EQ(doc.ensemble.mAudioEngine->mMasterLevel, -20);
    doc.Duplicate(outer);
    for (int round = 0; round < 2; ++round) {
        // The copy of the outer instrument is the third child of the root, and its first child is
        // the inner instrument. The second round looks at the same place after opening.
        EXPECT_EQ(doc.Root()->mppChild[2]->mppChild[0]->mpInstr->mTuning, 3);
        doc.Open(doc.Save());
    }
    doc.Add(ModuleType::kMaster);
    doc.Open(doc.Save());
    doc.Heard();
    EXPECT_EQ(doc.Root()->mpInstr->GetMasterLevel(), -20) << "what no wire has set";
    TSModul *const master = doc.Root()->FindByType(ModuleType::kMaster), *const value = doc.Constant(3);
    for (const bool isDeletion : {false, true}) {
        doc.Wire(value, 0, master, 0);
        EXPECT_EQ(doc.Root()->mpInstr->mTuning, 3);
        // A second Master without wires is added before the first goes, so this pass deletes one
        // of two and not the last.
        if (isDeletion)
            doc.Add(ModuleType::kMaster), doc.Delete(master);
        else
            doc.Unwire(master, 0);
        // The tuning falls to 0 and not to the 2 that was set at the beginning. The level, which
        // no wire has touched, is still -20 at the end.
        EXPECT_EQ(doc.Root()->mpInstr->mTuning, 0);
        if (isDeletion) continue;
        doc.Undo();
        EXPECT_EQ(doc.Root()->mpInstr->mTuning, 3);
        // Leaves the wire taken off again, so that the next pass starts by wiring it anew.
        doc.Redo();
    }
    EXPECT_EQ(doc.Root()->mpInstr->GetMasterLevel(), -20);
}

// Of several the one that has spoken last counts.
TEST(LiveEdits, WhatAnotherMasterSaysStands) {
    HeardDocument doc;
    const std::string empty = doc.Save();
    // The reference is taken once and used after each Open in the loop, so the test relies on Open
    // keeping the same command manager.
    CommandManager& manager = *doc.ensemble.mCommandManager;
    TSModul *instruments[2], *masters[2], *values[2];
    const std::pair<const char*, std::function<void(int32_t)>> edits[] = {
        {"unwired", [&](int32_t i) { doc.Unwire(masters[i], 1); }},
        {"one of its wires taken",
         [&](int32_t i) {
             // This edit makes two steps, wire and unwire, and the undo below takes back the
             // second one. The module keeps its other wire and stays active, but must still give
             // up its say about the level.
             masters[i]->mAlwaysActive = true;
             doc.Wire(values[i], 0, masters[i], 0);
             doc.Heard();
             doc.Unwire(masters[i], 1);
         }},
        {"deleted", [&](int32_t i) { doc.Delete(masters[i]); }},
        {"muted", [&](int32_t i) { manager.Execute(new SetMuteCmd(masters[i], true)); }},
        {"instrument deleted", [&](int32_t i) { doc.Delete(instruments[i]); }},
        {"source muted", [&](int32_t i) { manager.Execute(new SetMuteCmd(values[i], true)); }}};
    const auto getLevel = [&] {
        doc.Heard();
        return doc.Root()->mpInstr->GetMasterLevel();
    };
    for (const auto& [name, edit] : edits)
        for (int32_t round = 0; round < 4; ++round) {
            // The four rounds combine which Master goes with which one has spoken last.
            const int32_t gone = round / 2, last = round % 2;
            SCOPED_TRACE(testing::Message() << gone << ' ' << name << ", last: " << last);
            doc.Open(empty);
            for (int32_t i = 0; i < 2; ++i) {
                instruments[i] = doc.Instrument(1);
                masters[i] = doc.Add(ModuleType::kMaster, instruments[i]);
                // Both begin at -30, a level that neither takes later, so that each of the names
                // below brings a real change.
                doc.Wire(values[i] = doc.Constant(-30, instruments[i]), 0, masters[i], 1);
            }
            const float levels[] = {-6, -12};
            // The one that is to count is named second.
            for (const int32_t i : {1 - last, last}) values[i]->SetName(std::to_string(levels[i]).c_str());
            ASSERT_EQ(getLevel(), levels[last]);
            edit(gone);
            for (int32_t k = 0; k < 2; ++k) {
                // The remaining Master counts, whether or not it had spoken last. With levels -6
                // and -12, last 1 and gone 1, the level goes from -12 to -6; with gone 0 it stays
                // at -12. Undo has to restore the old order and not just put the module back.
                EXPECT_EQ(getLevel(), levels[1 - gone]);
                doc.Undo();
                EXPECT_EQ(getLevel(), levels[last]);
                doc.Redo();
            }
            doc.Undo();
            doc.Open(doc.Save());
            EXPECT_EQ(getLevel(), levels[last]) << "opened";
        }
}

TEST(LiveEdits, BendAndPressurePassFromInstrumentToInstrument) {
    for (const auto& [out, in] : {std::pair{ModuleType::kPitchBendOut, ModuleType::kPitchBend},
                                  {ModuleType::kChannelAftertouchOut, ModuleType::kChannelAftertouch}}) {
        HeardDocument doc;
        TSModul *from = doc.Instrument(1), *to = doc.Instrument(1), *value = doc.Constant(0, from);
        // The connection runs between the parameters of the two instruments, not between the
        // modules inside them. What the sending module says has to come out of the receiving one
        // by that way alone, as there is no wire between them.
        ConnectParams(from->mpParamX, to->mpParamX, true);
        TSModul* sender = doc.Add(out, from);
        doc.Wire(value, 0, sender, 0);
        doc.Hear(value, 0, 1);  // so that it runs
        doc.Hear(doc.Add(in, to));
        // The value starts at 0 and is changed after everything is in place, so that what arrives
        // is an event and not a state from the start.
        value->SetRangeMin(0.5f);
        EXPECT_NEAR(doc.Heard(), 0.5f, 0.02f) << out;
    }
}
