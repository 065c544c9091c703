/*
 * Checks that commands run through the document's history change sound and settings, and that undo
 * puts back what was there before. A shared template builds a macro holding two modules and runs
 * the same steps for muting and for forced mono. The other tests render audio to compare output
 * before, during and after a mute, and change a value between undo and redo.
 */
#include "model/graph/MuteCommands.h"

#include <gtest/gtest.h>

#include "model/instruments/SettingCommands.h"
#include "support/sound/TestDocument.h"

template <class Command, class IsOn>
static void ExpectOwnStatesAfterUndo(const char* name, IsOn isOn) {
    TestDocument doc;
    TSModul* macro = doc.Add("Macro", doc.Add("Instrument"));
    TSModul* first = doc.Add("Sawtooth", macro);
    TSModul* second = doc.Add("Sawtooth", macro);
    // Reads the modules afresh at each call, in the order macro, first, second.
    const auto states = [&] { return std::vector<bool>{isOn(macro), isOn(first), isOn(second)}; };
    CommandManager& history = *doc.ensemble.mCommandManager;
    // The first module is on before its macro, so undoing the macro's command must leave {false,
    // true, false}; clearing all three would lose this earlier choice.
    history.Execute(new Command(first, true));
    history.Execute(new Command(macro, true));
    EXPECT_EQ(history.GetUndoName(), name);
    // The second round undoes a redone command. The loop ends on a redo, so all three are on
    // afterwards.
    for (int32_t round = 0; round < 2; ++round) {
        EXPECT_EQ(states(), (std::vector{true, true, true})) << name;
        doc.Undo();
        EXPECT_EQ(states(), (std::vector{false, true, false})) << name;
        doc.Redo();
    }
    // The second module is already off when the macro is switched off, so a single undo gives
    // {true, true, false}.
    history.Execute(new Command(second, false));
    history.Execute(new Command(macro, false));
    EXPECT_EQ(states(), (std::vector{false, false, false})) << name;
    doc.Undo();
    EXPECT_EQ(states(), (std::vector{true, true, false})) << name;
}

TEST(MuteCommands, UndoGivesEachModuleItsOwnStateBack) {
    ExpectOwnStatesAfterUndo<SetMuteCmd>("Mute on", [](TSModul* m) { return (m->mStateBits & TSModul::kMuted) != 0; });
    ExpectOwnStatesAfterUndo<SetMonoCmd>("Mono on", [](TSModul* m) { return m->IsForcedMono(); });
}

TEST(MuteCommands, WhatIsMutedIsNeitherHeardNorRead) {
    TestDocument doc;
    TSModul* constant = doc.Add(ModuleType::kConstant);
    TSModul* out = doc.Add("Audio Out");
    doc.Wire(constant, 0, out, 0);
    CommandManager& history = *doc.ensemble.mCommandManager;
    const float heard = doc.Play(256).back();
    // A silent start would let the zero checks below pass without any mute.
    ASSERT_NE(heard, 0);
    EXPECT_NE(out->GetInputValue(0, 0), 0);
    // The whole list is built before the first command runs, and each command is undone before the
    // next, so one mute can't hide another's failure.
    for (BaseCommand* command : std::initializer_list<BaseCommand*>{
             new SetMuteCmd(constant, true), new MutePortCmd(constant->mppOutPort[0], true, "Mute Outport"),
             new MutePortCmd(out->mppInPort[0], true, "Mute Inport")}) {
        history.Execute(command);
        SCOPED_TRACE(history.GetUndoName());
        EXPECT_EQ(doc.Play(256).back(), 0);
        EXPECT_EQ(out->GetInputValue(0, 0), 0);
        doc.Undo();
        EXPECT_EQ(doc.Play(256).back(), heard);
    }
}

TEST(SettingCommands, UndoBringsBackWhatTheLastDoFound) {
    TestDocument doc;
    TSModul* fader = doc.Add("Fader", doc.Add("Instrument"));
    CommandManager& history = *doc.ensemble.mCommandManager;
    history.Execute(new Cmd<float>("Max", fader, &TSModul::GetRangeMax, &TSModul::SetRangeMax, 127));
    doc.Undo();
    // Set behind the history's back: the redo must note 5 as the old value, or the last undo would
    // return the value from before the first Execute.
    fader->SetRangeMax(5);
    doc.Redo();
    EXPECT_EQ(fader->GetRangeMax(), 127);
    doc.Undo();
    EXPECT_EQ(fader->GetRangeMax(), 5);

    const std::string info = fader->mInfo.Text();
    history.Execute(new SetInfoCmd(fader, "Opens the filter."));
    history.Execute(new InstrCmd<int32_t>(
        "Incremental", fader, &TInstr::mIncremental,
        [](TInstr& instrument, int32_t on) { instrument.mIncremental = on; }, 1));
    EXPECT_EQ(fader->mInfo.Text(), "Opens the filter.");
    EXPECT_TRUE(fader->mpInstr->mIncremental);
    doc.Undo();
    doc.Undo();
    EXPECT_EQ(fader->mInfo.Text(), info);
}
