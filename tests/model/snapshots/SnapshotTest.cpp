/*
 * Tests what becomes of controls, banks and the undo history when an instrument's snapshots are
 * stored, recalled, morphed, compared, ordered, saved and loaded. The fixture gives a test a
 * document with one instrument and one fader in it: Store() and Recall() work through that fader,
 * and List() turns the current bank into text that can be compared. Many tests store a few sounds,
 * change something and then walk through undo and redo, so the order of the calls is part of what
 * is tested. The last three run an audio thread beside the test's own.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <random>

#include "engine/AudioEngine.h"
#include "gp/FileKind.h"
#include "gp/Messages.h"
#include "model/files/EnsembleFile.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/TEnsCom.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/EntryCommands.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/AudioThread.h"
#include "support/sound/HeardDocument.h"
#include "tools/MemoryFile.h"
#include "views/FileKinds.h"

namespace {

// The members are set up in the order of their lines, each from those above it, so the lines can't
// change places.
struct Snapshots : testing::Test {
    TestDocument doc;
    TSModul* module = doc.Add("Instrument");
    TInstr& instrument = *module->mpInstr;
    TSrcVar* fader = doc.Add("Fader", module)->mpParamX;

    // Takes 0 to 1, but the fader moves in steps of 1/127: 0.5 becomes 64/127 and 0.25 becomes
    // 32/127. Tests that need the exact value therefore read it back from the fader.
    void Set(float value) { fader->SetNormalizedValue(value, TSrcVar::kToAll, kGuiContext); }
    // Turns the fader first and then writes the slot, used or not. The slot is the selected one
    // afterwards.
    void Store(int32_t slot, float value, const char* name = "") {
        Set(value);
        instrument.StoreSnapshot(slot, name, true, 0, kGuiContext);
    }
    // Gives the fader's value after the recall. For an empty slot that is the value it had before.
    float Recall(int32_t slot) {
        instrument.RecallSnapshot(slot, kGuiContext);
        return fader->value;
    }
    // The list as the user sees it: names and values.
    std::string List() {
        std::string text;
        for (int32_t slot = 0; slot < kNumSnapshots; ++slot) {
            if (!instrument.mCurrentBank->mUsed[slot]) continue;
            // A used slot gives its number, its name and the fader's stored value times ten,
            // rounded: slot 1 named b with 0.3 reads 1b3. A question mark stands for a sound in
            // which the fader has no value.
            const float* stored = fader->snapStorage->GetStored(instrument.GetCurrentBankNumber(), slot);
            text += std::to_string(slot) + instrument.GetSnapshotName(slot).c_str() +
                    (stored ? std::to_string(std::lround(*stored * 10)) : "?") + " ";
        }
        return text;
    }
};

std::string WriteRecord(TInstr& instrument) {
    MemoryFile file;
    file.Create(MemoryFile::kReadWrite, 1024, 1);
    instrument.Write(file);
    // Only as far as Tell(), since the buffer may be larger than what was written.
    return std::string(reinterpret_cast<const char*>(file.GetBuffer()), file.Tell());
}

}  // namespace

TEST_F(Snapshots, ValuesComeBack) {
    TSrcVar* driven = doc.Add("Fader", module)->mpParamX;
    RunGroup(*doc.ensemble.mCommandManager, "Connect", [&] { ConnectParams(fader, driven, true); });
    Store(0, 0);
    Store(5, 1, "High");
    EXPECT_FLOAT_EQ(Recall(0), 0);
    EXPECT_FLOAT_EQ(Recall(5), 1);
    EXPECT_EQ(instrument.mSnapshotName.Text(), "High");
    const auto compare = [&](bool on, float value, bool hasStar) {
        instrument.SetCompare(on);
        EXPECT_FLOAT_EQ(fader->value, value);
        EXPECT_EQ(instrument.mSnapshotModified, hasStar) << value;
    };
    // Nothing was edited since slot 5 was recalled, so the other side of the compare is the 0 that
    // sounded before it.
    compare(true, 0, true);
    compare(false, 1, false);
    EXPECT_FLOAT_EQ(Recall(6), 1);  // empty
    Set(0.5f);
    compare(true, 1, false);
    compare(false, 64 / 127.0f, true);
    compare(true, 1, false);
    // Turned while the stored 1 is heard. From here on the other side is the 64/127 that was put
    // aside and no longer the stored sound, also after the turn to 1 at the end.
    Set(0);
    compare(true, 64 / 127.0f, true);
    compare(false, 0, true);
    Set(1);
    compare(true, 64 / 127.0f, true);
}

// Each gesture takes away an edited sound that no slot holds. So it has to be one step under its
// own name, and undo must bring that sound back, marked as modified.
TEST_F(Snapshots, ASoundThatNoneOfThemHoldsComesBackWithUndo) {
    Store(0, 0);
    Store(1, 1);
    CommandManager& history = *doc.ensemble.mCommandManager;
    // The two recalls in the first gesture make one step: the first leaves the edited sound, the
    // second leaves sound 0, which is in the list.
    const std::pair<const char*, std::function<void()>> gestures[] = {
        {"Recall Snapshot", [&] { Recall(0), Recall(1); }},
        {"Randomize", [&] { instrument.Randomize(false, kGuiContext); }},
        {"Random Merge", [&] { instrument.RandomizeAB(false, kGuiContext); }},
        {"Select A", [&] { instrument.SetSnapshotA(0, 1, true, kGuiContext); }},
        {"Morph", [&] { instrument.SetMorph(0.3f, false, kGuiContext); }},
        {"Recall Defaults", [&] { instrument.RecallDefaults(false); }},
    };
    for (const auto& [name, gesture] : gestures) {
        SCOPED_TRACE(name);
        Set(0.7f);
        const float turned = fader->value;
        // Counted after the turn, so that only what the gesture adds is measured.
        const int32_t steps = history.mGroupCount;
        gesture();
        // Read from the fader, since the result of a random gesture can't be known beforehand.
        // Redo must bring this very value and not draw a new one.
        const float after = fader->value;
        EXPECT_EQ(history.GetUndoName(), name);
        EXPECT_EQ(history.mGroupCount, steps + 1);
        doc.Undo();
        EXPECT_EQ(fader->value, turned);
        EXPECT_TRUE(instrument.mSnapshotModified);
        doc.Redo();
        EXPECT_EQ(fader->value, after);
        doc.Undo();
    }
    Recall(0);
    // Going from one stored sound to another loses nothing, so it must not add a step.
    const int32_t steps = history.mGroupCount;
    Recall(1);
    EXPECT_EQ(history.mGroupCount, steps) << "it is in the list";
    Store(2, 0.5f);
    instrument.Randomize(false, kGuiContext);
    EXPECT_EQ(history.GetUndoName(), "Randomize") << "a new sound is always a step";
}

TEST_F(Snapshots, TheEditedSoundIsNotLostWhenAnotherIsRecalledOrStoredDuringCompare) {
    Store(0, 0);
    Store(1, 1);
    Set(0.7f);
    const float turned = fader->value;
    // From here the stored 1 is heard and the 0.7 is put aside. Undo of the recalls goes back to
    // the 1, and the 0.7 has to outlast the recalls, the undo and the store, to come back when the
    // compare ends.
    instrument.SetCompare(true);
    Recall(1);
    Recall(0);
    doc.Undo();
    EXPECT_EQ(fader->value, 1);
    instrument.StoreSnapshot(2, "", true, 0, kGuiContext);
    instrument.SetCompare(false);
    EXPECT_EQ(fader->value, turned);
    Set(0.2f);
    instrument.SetCompare(true);
    // An edit during the compare, stored and then undone, must not push out the 0.2 that was put
    // aside before. On the fader that is 25/127, about 0.197, hence the tolerance.
    Set(0.3f);
    instrument.StoreSnapshot(2, "", true, 0, kGuiContext);
    doc.Undo();
    instrument.SetCompare(true);
    EXPECT_NEAR(fader->value, 0.2f, 0.01f);
}

TEST_F(Snapshots, UndoOfAnotherSoundLeavesAloneWhatThatHadLeftAlone) {
    TSModul* const inner = doc.Add("Instrument", module);
    TSrcVar *const isolated = doc.Add("Fader", module)->mpParamX, *const inside = doc.Add("Fader", inner)->mpParamX;
    isolated->module->SetSnapIsolate(1);
    Store(0, 0);
    Store(1, 1);
    Set(0.7f);
    const float turned = fader->value;
    Recall(0);
    // The recall touched neither of these, one being isolated and the other in an instrument that
    // isn't recalled with its parent. Turned between recall and undo, they show whether undo sets
    // more than the recall did.
    for (TSrcVar* const parameter : {isolated, inside}) parameter->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
    doc.Undo();
    EXPECT_EQ(fader->value, turned);
    EXPECT_EQ(isolated->value, 1);
    EXPECT_EQ(inside->value, 1);
}

TEST_F(Snapshots, WhatEventsAndMidiSetOffIsNoStep) {
    Store(0, 0);
    Store(1, 1);
    TSModul *const button = doc.Add("Button", module), *const snapshots = doc.Add("Snapshot", module);
    snapshots->mAlwaysActive = true;
    const CommandManager& history = *doc.ensemble.mCommandManager;
    int32_t numRecalls = 0;
    for (int32_t i = 0; i < snapshots->mNumInPorts; ++i) {
        const TInPort& input = *snapshots->mppInPort[i];
        // The store input is left out, since it would write a slot instead of recalling one.
        if (!input.IsEvent() || input.mHandlerId == HandlerId::kSnapshotStore) continue;
        SCOPED_TRACE(i);
        doc.Wire(button, 0, snapshots, i);
        Set(0.7f);
        const float turned = fader->value;
        const int32_t steps = history.mGroupCount;
        for (int32_t press = 0; press < 2; ++press) button->SetControlPosition(64, true, false);
        EXPECT_EQ(history.mGroupCount, steps) << history.GetUndoName();
        numRecalls += fader->value != turned;
        // The presses made no step, so this takes back the one made before them.
        doc.Undo();
    }
    // Shows that the inputs did something. Without it the loop would also pass if no press ever
    // changed the sound.
    EXPECT_GT(numRecalls, 4);

    instrument.mRecallByMidi = 1;
    Set(0.7f);
    const int32_t steps = history.mGroupCount;
    // Program 1 brings slot 1, which holds a fader value of 1.
    instrument.HandleInternalMidi(kMidiProgramChange, 1, 0, nullptr, kGuiContext);  // from another instrument's panel
    EXPECT_EQ(fader->value, 1);
    EXPECT_EQ(history.mGroupCount, steps);
}

TEST_F(Snapshots, TheListIsOrderedWithUndo) {
    Store(0, 0, "a");
    Store(3, 0.3f, "b");
    Store(7, 0.7f, "c");
    const std::string before = List();
    EXPECT_TRUE(instrument.CompressSnapshots());
    // The sounds in slots 3 and 7 move up to 1 and 2 and keep their names and values.
    EXPECT_EQ(List(), "0a0 1b3 2c7 ");
    Set(1);
    // From slot 1 on, the first free one is 3. So the insertion moves b and c from 1 and 2 to 2
    // and 3, and the new sound takes slot 1 with the fader at 1, which List() shows as 10.
    int32_t slot = instrument.mCurrentBank->FindFreeSnapshot(1);
    instrument.FindFreeSnapshot(slot, true);
    instrument.InsertSnapshot(1, "new", kGuiContext);
    EXPECT_EQ(List(), "0a0 1new10 2b3 3c7 ");
    doc.Undo();
    EXPECT_EQ(List(), "0a0 1b3 2c7 ");
    doc.Undo();
    EXPECT_EQ(List(), before);
    doc.Redo();
    doc.Redo();
    EXPECT_EQ(List(), "0a0 1new10 2b3 3c7 ");
}

TEST_F(Snapshots, ASnapshotModuleNamesWhatUndoAndMorphsBring) {
    TSModul *const snapshot = doc.Add("Snapshot", module), *const value = doc.Add("Snap Value", module);
    snapshot->mAlwaysActive = value->mAlwaysActive = true;
    doc.Wire(snapshot, 0, value, 0);
    Store(0, 0);
    Store(1, 1);
    // The module tells the number of the selected snapshot counted from 1, so slot 1 is told as 2.
    const auto told = [&] { return snapshot->GetOutputValue(0, 0); };
    Recall(0);
    Set(0.7f);
    // Written after the recall and stored in no slot, so only undo can bring it back. The Snapshot
    // module is wired into this same Snap Value, and the number it tells during the undo must not
    // replace the 0.25.
    value->mpParamX->snapStorage->WriteElement(0.25f, 0, 0, kGuiContext);
    Recall(1);
    EXPECT_EQ(told(), 2);
    doc.Undo();
    EXPECT_EQ(told(), 1);
    EXPECT_EQ(value->mpParamX->value, 0.25f);
    EXPECT_TRUE(instrument.mSnapshotModified);
    doc.Redo();
    EXPECT_EQ(told(), 2);
    EXPECT_FALSE(instrument.mSnapshotModified);
    Store(2, 0.5f);
    EXPECT_EQ(told(), 3);
    doc.Undo();
    EXPECT_EQ(told(), 2);
    instrument.SetSnapshotB(0, 0, false, kGuiContext);
    // B is slot 0, so at the far end of the morph the module has to tell 1.
    instrument.SetMorph(1, false, kGuiContext);
    EXPECT_EQ(told(), 1) << "the morph has reached it";
}

TEST_F(Snapshots, WhatASnapValueHoldsBackStaysBackAfterUndoOfARecall) {
    TSModul* const value = doc.Add("Snap Value", module);
    value->mAlwaysActive = true;
    // With this option a value that comes in is kept but not told until a recall.
    value->mpParamX->snapValueOption = true;
    doc.Wire(fader->module, 0, value, 0);
    Store(0, 0);
    Store(1, 1);
    const auto told = [&] { return value->GetOutputValue(0, 0); };
    Recall(0);
    // The Snap Value now holds 64/127 while its output still tells 0. Undo of the next recall must
    // bring back both halves of this state, without letting the held value out.
    Set(0.5f);
    EXPECT_EQ(told(), 0);
    Recall(1);
    EXPECT_EQ(told(), 1);
    doc.Undo();
    EXPECT_EQ(told(), 0);
    EXPECT_NEAR(value->mpParamX->value, 0.5f, 0.01f);
    doc.Redo();
    EXPECT_EQ(told(), 1);
}

TEST_F(Snapshots, WhatIsAtHandFollowsItsSnapshot) {
    const auto atHand = [&] {
        // The remainder by 256 leaves the slot in the codes of A and B.
        const auto name = [&](int32_t code) { return instrument.GetSnapshotName(code % 256).Text(); };
        return name(instrument.mSelectedSnapshot) + name(instrument.mSnapshotA) + name(instrument.mSnapshotB);
    };
    Store(0, 0, "a");
    Store(3, 0.3f, "b");
    Store(7, 0.7f, "c");
    instrument.SetSnapshotB(0, 3, false, kGuiContext);
    // Storing c has made it both the selected sound and A, while B was set to slot 3, which is b.
    EXPECT_EQ(atHand(), "ccb");
    instrument.CompressSnapshots();
    EXPECT_EQ(atHand(), "ccb");
    instrument.InsertSnapshot(1, "new", kGuiContext);
    // The insertion moves b from slot 1 to 2 and B goes along, while the new sound becomes the
    // selected one and A.
    EXPECT_EQ(atHand(), "newnewb");
    doc.Undo();
    EXPECT_EQ(atHand(), "ccb");
    Recall(1);
    // The recall of b left a stored sound and so made no step. This undo takes back the ordering
    // instead, and all three follow b from slot 1 to slot 3.
    doc.Undo();
    EXPECT_EQ(atHand(), "bbb");
}

TEST_F(Snapshots, RedoLeavesTheMorphWhereItWasMoved) {
    Store(0, 0);
    Store(1, 1);
    const std::pair<const char*, std::function<void()>> steps[] = {
        {"store", [&] { Store(2, 0.5f); }},
        {"insert", [&] { instrument.InsertSnapshot(1, "new", kGuiContext); }},
        {"delete", [&] { instrument.DeleteSnapshot(0, 1); }},
    };
    for (const auto& [name, step] : steps) {
        instrument.SetMorph(1, false, kGuiContext);
        step();
        // Moved after the step and so not part of it: once the step is undone and redone, the
        // morph has to stand here again and not where the step had found it.
        instrument.SetMorph(0.25f, false, kGuiContext);
        const std::string before = WriteRecord(instrument);
        doc.Undo();
        doc.Redo();
        EXPECT_EQ(instrument.mMorphTarget, 0.25f) << name;
        // Compared within EXPECT_TRUE, so that a failure doesn't print the binary records.
        EXPECT_TRUE(WriteRecord(instrument) == before) << name;
    }
}

TEST_F(Snapshots, AFullBankAsks) {
    for (int32_t slot = 0; slot < kNumSnapshots; ++slot) {
        instrument.StoreSnapshotAt(slot);
    }
    // The first question is answered with No and the second with Yes, so the same call fails once
    // and then succeeds.
    MessageBoxes boxes({kButtonNo, kButtonYes});
    int32_t slot = instrument.FirstFreeSnapshot();
    EXPECT_FALSE(instrument.FindFreeSnapshot(slot, false));
    EXPECT_EQ(boxes.LastText(), "No free snapshot in current bank! Create new Bank?");
    EXPECT_TRUE(instrument.FindFreeSnapshot(slot, false));
    instrument.AppendSnapshot(slot, "next", kGuiContext);
    EXPECT_EQ(instrument.GetCurrentBankNumber(), 1);
    // The label counts both banks and slots from 1: bank 1, slot 0 reads 2: 1.
    EXPECT_EQ(instrument.GetSnapshotLabel(1, 0).Text(), "2: 1 - next");
    // A single undo takes back the sound and also the bank that was made for it.
    doc.Undo();
    EXPECT_EQ(instrument.mNumBanks, 1);
    EXPECT_EQ(instrument.GetCurrentBankNumber(), 0);
}

TEST_F(Snapshots, CompareGoesWithTheInstrumentFromBankToBank) {
    Store(0, 0.25f);
    Set(1);
    instrument.CreateNewSnapBank(kGuiContext);
    // The bank is changed at the end of a round, so the compares run in the new bank, then in bank
    // 0 and then in bank 1. Nothing was stored in the new bank, yet the two sides are the stored
    // 32/127 and the edited 1 in each round.
    for (const int32_t bank : {0, 1, 0}) {
        instrument.SetCompare(true);
        EXPECT_FLOAT_EQ(fader->value, 32 / 127.0f) << bank;
        instrument.SetCompare(false);
        EXPECT_FLOAT_EQ(fader->value, 1) << bank;
        instrument.SelectSnapBank(instrument.mBanks[bank], bank == 0, kGuiContext);
    }
}

// The other side may lack a control, or have a value beside which this one's digits vanish. One control moves another.
TEST_F(Snapshots, AMorphEndsInEverythingThatIsStoredThere) {
    TSrcVar* value = doc.Add("Snap Value", module)->mpParamX;
    // This is 2 to the 24th. A morph computed as a + (b - a) * t would miss its end here: 0.1 -
    // 16777216 rounds to -16777216 in a float, and at t = 1 the sum is 0 instead of 0.1.
    value->value = 16777216;
    Store(0, 0);
    // Added after slot 0 was stored, so side A has no value for it.
    TSrcVar* added = doc.Add("Fader", module)->mpParamX;
    ConnectParams(added, fader, false);
    added->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
    value->value = 0.1f;
    // Store() sets the fader to 0 after the added one has moved it, so slot 1 holds 1 for the
    // added fader and 0 for the driven one.
    Store(1, 0);
    added->SetNormalizedValue(0, TSrcVar::kToAll, kGuiContext);
    instrument.SetSnapshotA(0, 0, false, kGuiContext);
    instrument.SetSnapshotB(0, 1, false, kGuiContext);
    for (const float position : {0.0f, 0.5f}) {
        instrument.SetMorph(position, false, kGuiContext);
        // With no value on side A there is nothing to glide from, so the control stays where it is
        // until the morph reaches B.
        EXPECT_EQ(added->value, 0);
    }
    instrument.SetMorph(1, false, kGuiContext);
    EXPECT_EQ(added->value, 1);
    // Bringing the added fader to 1 moves this one along, but it still has to end at its own
    // stored 0.
    EXPECT_EQ(fader->value, 0);
    EXPECT_EQ(value->value, 0.1f);
}

TEST_F(Snapshots, AVoiceThatAnOverloadTakesKeepsItsValues) {
    instrument.SetVoices(4);
    module->SetAutoVoiceReduction(true);
    TSrcVar* value = doc.Add("Snap Value", module)->mpParamX;
    for (int32_t voice = 0; voice < 4; ++voice) value->snapStorage->WriteElement(5, voice, 0, kGuiContext);
    Store(0, 0);
    // Takes away one of the four voices. The recall that follows runs with three and must leave
    // the fourth stored value, at index 3, as it is.
    doc.ensemble.ReduceVoicesAfterOverload();
    EXPECT_EQ(instrument.GetVoices(), 3);
    Recall(0);
    instrument.SetVoices(4);
    EXPECT_EQ(value->snapStorage->GetStored(0, 0)[3], 5);
}

TEST_F(Snapshots, ADeletedOneLeavesNothingToTheNext) {
    Store(0, 1, "old");
    fader->snapIsolate = 1;
    // snapIsolate was written directly, so the storage's flags are brought up to date by hand,
    // here and below.
    fader->snapStorage->UpdateParamFlags();
    instrument.DeleteSnapshot(0, 0);
    // Stored while the fader is isolated and stands at 0. If the 1 of the deleted sound were still
    // in the slot, the recall at the end would bring it out.
    Store(0, 0, "new");
    fader->snapIsolate = 0;
    fader->snapStorage->UpdateParamFlags();
    EXPECT_FLOAT_EQ(Recall(0), 0);
}

TEST_F(Snapshots, MorphGlidesWhileAudioRuns) {
    Store(0, 0);
    Store(1, 1);
    instrument.SetSnapshotA(0, 0, false, kGuiContext);
    instrument.SetSnapshotB(0, 1, false, kGuiContext);
    instrument.SetMorph(0, false, kGuiContext);  // audio is off: at once
    EXPECT_FLOAT_EQ(fader->value, 0);
    instrument.SetMorphTime(0.5f, kGuiContext);
    // A morph time of 0.5 at a control rate of 400 makes 200 steps, so 100 calls of StepMorphs()
    // are half the way. The test makes these calls itself, which keeps the values predictable.
    doc.ensemble.mAudioEngine->mControlRate = 400;
    doc.host.hasAudioThread = true;
    instrument.SetMorph(1, false, kGuiContext);
    for (int32_t i = 0; i < 100; ++i) doc.ensemble.StepMorphs();
    EXPECT_NEAR(fader->value, 0.5f, 0.01f);
    // Two more than the 100 that are left, so that rounding can't keep the morph short of its end.
    for (int32_t i = 0; i < 102; ++i) doc.ensemble.StepMorphs();
    EXPECT_FLOAT_EQ(fader->value, 1);
    EXPECT_EQ(doc.ensemble.mEnsCom->numMorphInstruments, 0);

    instrument.SetMorph(0, false, kGuiContext);
    for (int32_t i = 0; i < 100; ++i) doc.ensemble.StepMorphs();
    const float onItsWay = fader->value;
    doc.Undo();
    EXPECT_FLOAT_EQ(fader->value, 1);
    // Redo brings back the point at which the undo had met the morph, not its end, and the morph
    // goes on from there.
    doc.Redo();
    EXPECT_FLOAT_EQ(fader->value, onItsWay);
    for (int32_t i = 0; i < 202; ++i) doc.ensemble.StepMorphs();
    EXPECT_FLOAT_EQ(fader->value, 0) << "it goes on";
    doc.host.hasAudioThread = false;
}

TEST_F(Snapshots, InstrumentsInsideFollowTheirParent) {
    TSModul* inner = doc.Add("Instrument", module);
    TSrcVar* innerFader = doc.Add("Fader", inner)->mpParamX;
    inner->mpInstr->mStoreByParent = inner->mpInstr->mRecallByParent = 1;
    innerFader->SetNormalizedValue(0.25f, TSrcVar::kToAll, kGuiContext);
    Store(3, 1);
    innerFader->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
    // The inner instrument now has a newer sound with its fader at 1. The parent's recall must
    // bring back the 0.25 that sounded when the parent was stored, which is 32/127 on the fader.
    inner->mpInstr->StoreSnapshot(9, "own", true, 0, kGuiContext);
    Recall(3);
    EXPECT_FLOAT_EQ(innerFader->value, 32 / 127.0f);
    doc.Undo();
    doc.Undo();
    // With the stores undone, the inner instrument must not keep any table for its parent's
    // sounds.
    EXPECT_EQ(inner->mpInstr->CountParentRecallTables(), 0);
}

TEST_F(Snapshots, AnUnchangedInstrumentIsStoredAgainWhenOneInItPlaysAnotherSound) {
    TInstr &inner = *doc.Add("Instrument", module)->mpInstr, &deepest = *doc.Add("Instrument", inner.mModule)->mpInstr;
    TSrcVar* const deepFader = doc.Add("Fader", deepest.mModule)->mpParamX;
    // The middle instrument is stored with its parent, but only if changed. The deepest is
    // recalled with its parent and not stored with it.
    inner.mStoreByParent = inner.mRecallByParent = inner.mSnapChanged = deepest.mRecallByParent = 1;
    for (const int32_t slot : {0, 1}) {
        deepFader->SetNormalizedValue(static_cast<float>(slot), TSrcVar::kToAll, kGuiContext);
        deepest.StoreSnapshot(slot, "", true, 0, kGuiContext);
    }
    for (const int32_t slot : {0, 1}) {
        // Only the selection of the deepest instrument differs between the two stores; no control
        // of the middle one was turned. If that were passed over as unchanged, both outer sounds
        // would lead to the same deep sound, and one of the two recalls below would bring the
        // wrong value.
        deepest.RecallSnapshot(slot, kGuiContext);
        Store(slot, 0);
    }
    for (const int32_t slot : {0, 1}) {
        Recall(slot);
        EXPECT_EQ(deepFader->value, slot);
    }
}

TEST_F(Snapshots, AListsDefaultFollowsItsEntry) {
    TSModul* const list = doc.Add("List", module);
    const auto edit = [&](const ListCommand::Edit& change) {
        doc.ensemble.mCommandManager->Execute(new ListCommand("Edit", list, change));
    };
    edit([](ListCtrlData& entries) {
        entries.SetEntryCount(3);
        for (int32_t i = 0; i < 3; ++i) entries.SetEntryValue(i, static_cast<float>(i + 1));
    });
    list->mpParamX->SetNormalizedValue(0.6f, TSrcVar::kToAll, kGuiContext);
    const float chosen = list->mpParamX->GetCurrentOutputValue();
    instrument.SetDefaultsFromCurrent();
    const auto recallDefault = [&] {
        // Goes to the end of the list first, so that the recall has something to bring back.
        list->mpParamX->SetNormalizedValue(1, TSrcVar::kToAll, kGuiContext);
        instrument.RecallDefaults(false);
        return list->mpParamX->GetCurrentOutputValue();
    };
    EXPECT_EQ(recallDefault(), chosen);
    // The entries all move up by one, so a default kept as a mere position would now choose the
    // neighbour.
    edit([](ListCtrlData& entries) { entries.InsertEntry(0); });
    EXPECT_EQ(recallDefault(), chosen);
    // The first takes back the recall of the defaults, which is a step too, and the second the
    // insertion.
    doc.Undo(), doc.Undo();
    EXPECT_EQ(recallDefault(), chosen);
}

TEST_F(Snapshots, ListsOfValuesKeepTheirSnapshotsInEveryShape) {
    TSrcVar* list = doc.Add("Snap Value []", module)->mpParamX;
    ISnapArray& storage = *list->snapStorage;
    const auto contents = [&] {
        // Gives the shape and then the values of slot 4, entry after entry, with the parameters of
        // an entry side by side. If nothing is stored there, only the shape is given.
        std::string text = std::to_string(storage.entryCount) + "x" + std::to_string(storage.parameterCount) + ":";
        const float* stored = storage.GetStored(0, 4);
        for (int32_t i = 0; stored && i < storage.GetShape().Count(); ++i)
            text += " " + std::to_string(std::lround(stored[i]));
        return text;
    };
    ResizeSnapValueArray(list, 3, false);
    for (int32_t i = 0; i < 3; ++i) storage.WriteElement(static_cast<float>(i + 1), i, 0, kGuiContext);
    instrument.StoreSnapshot(4, "", true, 0, kGuiContext);
    EXPECT_EQ(contents(), "3x1: 1 2 3");
    std::vector<std::string> history{contents()};
    InsertSnapValueParam(list, 0, 9, 0, 10, 0, true);
    // The new parameter comes first in each entry with the value 9, so the entries read 9 1, 9 2
    // and 9 3.
    EXPECT_EQ(contents(), "3x2: 9 1 9 2 9 3");
    history.push_back(contents());
    ResizeSnapValueArray(list, 1, true);
    EXPECT_EQ(contents(), "1x2: 9 1");
    history.push_back(contents());
    DeleteSnapValueParam(list, 0, true);
    EXPECT_EQ(contents(), "1x1: 1");
    history.push_back(contents());
    // The four states lie three steps apart. The second round shows that steps which were redone
    // can be undone again with the same contents.
    for (int32_t round = 0; round < 2; ++round) {
        for (size_t i = history.size() - 1; i > 0; --i) {
            doc.Undo();
            EXPECT_EQ(contents(), history[i - 1]);
        }
        for (size_t i = 1; i < history.size(); ++i) {
            doc.Redo();
            EXPECT_EQ(contents(), history[i]);
        }
    }
}

TEST(ListsOfValues, TellANewWireAllElementsAlsoAfterOneWasRead) {
    for (const bool legacy : {false, true}) {
        HeardDocument doc;
        doc.ensemble.mLegacyModeOff = !legacy;
        TSModul *const list = doc.Add("Snap Value []"), *const listener = doc.Add(ModuleType::kAdd);
        const int32_t value = list->mNumOutPorts - 1;
        ISnapArray& storage = *list->mpParamX->snapStorage;
        ResizeSnapValueArray(list->mpParamX, 3, false);
        for (int32_t i = 0; i < 3; ++i) storage.WriteElement(static_cast<float>(i + 1), i, 0, kGuiContext);
        doc.Hear(list, value);
        doc.Hear(listener, 0, 1);
        // Makes element 0, which is 1, the last one told before the wire exists.
        storage.ReadElement(0, kGuiContext);
        doc.Wire(list, value, listener, 0);
        // A new wire has to hear all elements in turn, 1, 2, 3, and the listener keeps the last.
        // Told only the element read just before, it would have 1.
        EXPECT_EQ(listener->GetOutputValue(0, 0), 3) << (legacy ? "legacy" : "");
        for (const bool tellsAll : {false, true}) {
            doc.ensemble.mCommandManager->Execute(new ISnapArray::SetSelfIteratingCommand(list->mpParamX, tellsAll));
            // When the list doesn't tell all its elements by itself, one is read so that the
            // listener hears that one alone.
            if (!tellsAll) storage.ReadElement(0, kGuiContext);
            EXPECT_EQ(listener->GetOutputValue(0, 0), tellsAll ? 3 : 1) << (legacy ? "legacy" : "");
        }
    }
}

TEST_F(Snapshots, AnInstrumentsRecordComesBackEqualOrNotAtAll) {
    Store(0, 0.2f, "one");
    Store(2, 0.4f, "two");
    instrument.CloneSnapBank();
    instrument.SetVoices(6);
    instrument.SetReceiveChannel(0, kGuiContext);
    const std::string record = WriteRecord(instrument);
    TSModul* copy = doc.Add("Instrument");
    copy->mFileVersion = 426;
    const auto read = [&](const std::string& bytes) {
        MemoryFile file;
        file.Attach(MemoryFile::kRead, const_cast<char*>(bytes.data()), bytes.size());
        copy->mpInstr->Read(file);
    };
    read(record);
    copy->mpInstr->ApplyLoadedVoiceCounts();
    // Made equal by hand, so that the automation base can't be what makes the two records differ.
    copy->mpInstr->mAutomationBase = instrument.mAutomationBase;
    EXPECT_EQ(WriteRecord(*copy->mpInstr), record);
    std::minstd_rand random(1);
    for (int32_t i = 0; i < 400; ++i) {  // damaged files end in a message or in an instrument that works
        // Odd rounds cut the record at a random length, which may be 0, and even ones keep it
        // whole. Then three random bytes are overwritten; the check for an empty string avoids a
        // remainder by zero. The fixed seed gives the same damage in each run.
        std::string damaged = record.substr(0, i % 2 ? random() % record.size() : record.size());
        for (int32_t n = 0; n < 3 && !damaged.empty(); ++n)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        try {
            // The rounds all read into the same instrument, so a read that ended in an exception
            // must leave it fit for the recall below and for the next read. An exception of
            // another kind than logic_error makes the test fail.
            read(damaged);
        } catch (const std::logic_error&) {
        }
        copy->mpInstr->ApplyLoadedVoiceCounts();
        if (!copy->mpInstr->mCurrentBank) FAIL() << "no bank after " << i;
        copy->mpInstr->RecallSnapshot(0, kGuiContext);
    }
}

TEST_F(Snapshots, BankFilesCarryNamesAndValues) {
    Store(0, 0, "low");
    Store(1, 1, "high");
    MemoryFile file;
    file.Create(MemoryFile::kReadWrite, 1024, 1);
    instrument.WriteSnapBankFile(file);
    instrument.InitSnapshots();
    file.Seek(0);
    // The sounds of slots 0 and 1 go to 10 and 11, and the result is the number of sounds loaded.
    EXPECT_EQ(instrument.LoadSnapBankFile(file, 10, false), 2);
    EXPECT_EQ(List(), "10low0 11high10 ");
    EXPECT_FLOAT_EQ(Recall(10), 0);
    doc.Undo(), doc.Undo();
    EXPECT_EQ(List(), "");
    // One redo brings both sounds, as a file is loaded in one step.
    doc.Redo();
    EXPECT_EQ(List(), "10low0 11high10 ");

    // What doesn't fit comes into a new bank or not at all. Only boxes with a choice have another answer than the
    // first.
    for (const int32_t answer : {kButtonNo, kButtonCancel, kButtonYes}) {
        const MessageBoxes boxes({answer});
        // Cleared, so that CanUndo() tells of this load alone.
        doc.ensemble.mCommandManager->ClearHistory();
        file.Seek(0);
        // Starting at the last slot leaves room for one sound, but the file has two. With No or
        // Cancel not even the first is loaded. Yes comes last because it makes the new bank the
        // current one, and List() shows that.
        EXPECT_EQ(instrument.LoadSnapBankFile(file, kNumSnapshots - 1, false), answer == kButtonYes ? 2 : 0);
        EXPECT_EQ(doc.ensemble.mCommandManager->CanUndo(), answer == kButtonYes);
        EXPECT_EQ(List(), answer == kButtonYes ? "0low0 1high10 " : "10low0 11high10 ");
    }
    doc.Undo();

    // The last load has read the whole file, so Tell() is its length here. Each shorter piece must
    // be refused as a whole, without leaving a sound in the bank.
    for (int64_t size = 0; size < file.Tell(); ++size) {
        MemoryFile cut;
        cut.Attach(MemoryFile::kRead, const_cast<uint8_t*>(file.GetBuffer()), size);
        EXPECT_THAT([&] { instrument.LoadSnapBankFile(cut, 0, false); },
                    testing::ThrowsMessage<std::logic_error>("Sorry, this is an unknown file format!"))
            << size;
    }
    EXPECT_EQ(List(), "10low0 11high10 ");
}

TEST_F(Snapshots, KeepTheInstrumentsOwnTuning) {
    TInstr& around = *doc.Root()->mpInstr;
    around.SetTuning(0.25f, false, kGuiContext);
    Store(0, 0);
    instrument.SetTuning(2, false, kGuiContext);
    Store(1, 0);
    around.SetTuning(0.5f, false, kGuiContext);
    Recall(0);
    EXPECT_EQ(instrument.GetTuning(), 0.5f);
    Recall(1);
    // A snapshot holds the instrument's own tuning without that of the one around it: 0.5 around
    // and 2 stored make 2.5, although 0.25 was around when it was stored.
    EXPECT_EQ(instrument.GetTuning(), 2.5f);
    EXPECT_EQ(instrument.mOwnTuning, 2);

    RegisterStandardFileKinds();
    const TestFolder folder;
    ZA::GP::FileName own(folder.Path("own.ism"));
    own.SetKind(GetStandardFileKind(ZA::GP::kUnknownKind));
    instrument.mModule->SaveToFile(own);
    // Inserted into the same surroundings, which are at 0.5, so the stored 2 gives 2.5 again.
    TInstr& inserted = *doc.Root()->InsertFromFile(own, TSModul::kAtInsertPoint)->mpInstr;
    inserted.RecallSnapshot(1, kGuiContext);
    EXPECT_EQ(inserted.GetTuning(), 2.5f);

    MemoryFile file;
    file.Create(MemoryFile::kReadWrite, 1 << 16, 1);
    WriteEnsemble(doc.ensemble, file);
    file.Seek(0);
    TestDocument other;
    ReadEnsemble(other.ensemble, file);
    TInstr& again = *other.Root()->mppChild[0]->mpInstr;
    // With 0 around, the instrument's tuning shows just what the slot itself holds.
    other.Root()->mpInstr->SetTuning(0, false, kGuiContext);
    again.RecallSnapshot(0, kGuiContext);
    EXPECT_EQ(again.GetTuning(), 0);
    EXPECT_EQ(again.mCurrentBank->mTune[1], 2);
}

TEST_F(Snapshots, AValueThatIsSwitchedOffStoresWhatItHas) {
    TSModul *value = doc.Add(ModuleType::kSnapValue), *out = doc.Add(ModuleType::kAudioOut);
    doc.Wire(doc.Add(ModuleType::kNoise), 0, value, 0);
    doc.Wire(value, 0, out, 0);
    // Cut from the output, the Snap Value is switched off. Its value is then written directly, and
    // the store has to take this 3, although a noise is still wired to the input.
    doc.Unwire(out, 0);
    value->mpParamX->value = 3;
    doc.Root()->mpInstr->StoreSnapshot(0, "", true, 0, kGuiContext);
    EXPECT_EQ(*value->mpParamX->snapStorage->GetStored(0, 0), 3);
}

TEST_F(Snapshots, WhatTheyLeaveAloneIsSavedAllTheSame) {
    for (const int32_t type : {ModuleType::kFader, ModuleType::kXY, ModuleType::kController, ModuleType::kMultiPicture,
                               ModuleType::kMouseArea}) {
        TSModul* control = doc.Add(type);
        // Snapshots leave an isolated control alone, but turning it still changes the document,
        // which must then count as modified.
        control->mpParamX->snapIsolate = 1;
        doc.ensemble.mCommandManager->MarkSaved();
        control->mpParamX->SetNormalizedValue(0.9f, TSrcVar::kToAll, kGuiContext);
        EXPECT_FALSE(doc.ensemble.IsUnmodified()) << type;
        // Takes the mark back, so that the next type starts from an unmodified document.
        doc.ensemble.SetModifiedOutsideHistory(false, true);
    }
}

TEST_F(Snapshots, StoresThatTheAudioThreadAsksForAtOnceAreAllMade) {
    TInstr& root = *doc.Root()->mpInstr;
    doc.ensemble.mCommandManager->MarkSaved();
    // Two requests for different instruments are waiting before OnIdle() is called once. That one
    // call has to make both stores.
    instrument.mEnsemble->mStoreRequests.Add({&instrument, 0, 2});
    instrument.mEnsemble->mStoreRequests.Add({&root, 0, 3});
    instrument.mEnsemble->OnIdle();
    EXPECT_TRUE(instrument.mCurrentBank->mUsed[2]);
    EXPECT_TRUE(root.mCurrentBank->mUsed[3]);
    EXPECT_FALSE(doc.ensemble.IsUnmodified());
}

TEST_F(Snapshots, WhatAModuleHasStoredOverAnotherWaitsForRedo) {
    Store(0, 0.3f, "a");
    Set(1);
    // Writes over slot 0 without a step of its own: the next undo takes away the first store and
    // leaves the list empty. Redo must then bring the 1 written here and not the 0.3 of the first
    // store.
    doc.ensemble.ApplyStore({&instrument, 0, 0});
    const std::string stored = List();
    doc.Undo();
    EXPECT_EQ(List(), "");
    doc.Redo();
    EXPECT_EQ(List(), stored);
}

using SnapshotThreads = Snapshots;

// SnapshotThreads is the same fixture under a second name, so the tests with an audio thread form
// a suite that can be run by itself.
TEST_F(SnapshotThreads, NoneIsMissedDuringAMorph) {
    for (int i = 0; i < 50; ++i) doc.Add("Fader", module);
    Store(0, 0, "low");
    Store(1, 1, "high");
    // So long that no morph gets to its end during the test, and the stores and recalls meet one
    // that is still on its way.
    instrument.SetMorphTime(1000, kGuiContext);
    const AudioThread audio(doc);
    for (int32_t i = 0; i < 200; ++i) {
        instrument.SetMorph(0.5f, false, kGuiContext);
        // Gives the audio thread time to work on the morph before this thread stores or recalls.
        audio.AwaitBlocks(2);
        if (i % 4 == 0) {
            const std::string name = std::to_string(i);
            instrument.StoreSnapshot(2, name, true, 0, kGuiContext);
            ASSERT_EQ(instrument.GetSnapshotName(2).Text(), name);
        } else {
            // The recall has to end the morph for good: if the audio thread moved the fader once
            // more, it wouldn't be at exactly 0 or 1.
            ASSERT_EQ(Recall(i % 2), i % 2);
        }
    }
}

TEST_F(SnapshotThreads, AnInstrumentMayGoDuringItsMorph) {
    instrument.SetMorphTime(1000, kGuiContext);
    for (int i = 0; i < 100; ++i) doc.Add("Fader", module);
    Store(0, 0);
    Store(1, 1);
    instrument.SetSnapshotA(0, 0, false, kGuiContext);
    instrument.SetSnapshotB(0, 1, false, kGuiContext);
    const AudioThread audio(doc);
    for (int32_t i = 0; i < 30; ++i) {
        doc.Duplicate(module);
        TSModul* copy = doc.Root()->mppChild[doc.Root()->mNumChildren - 1];
        // Goes to whichever end is farther from the present target, so that there is a way to
        // glide.
        copy->mpInstr->SetMorph(copy->mpInstr->mMorphTarget < 0.5f ? 1 : 0, false, kGuiContext);
        // Takes the copy out of the document while the audio thread may be moving its faders.
        // There is nothing to compare afterwards; the test passes if the 30 rounds run through.
        doc.Undo();
        audio.AwaitBlocks(1);
        doc.Add("Fader");  // nobody can redo the copy any more
    }
}

TEST_F(SnapshotThreads, AStoreByMidiWaitsForProgramChanges) {
    // The names are long and differ from the first letters on, so a mixture of the two, or one
    // read while it is being replaced, can be told from a whole one.
    const std::string low = "a name that is longer than a few letters ", high = "another one, which is longer still ";
    Store(0, 0, (low + "1").c_str());
    Store(1, 1, (high + "1").c_str());
    instrument.mRecallByMidi = 1;
    // Declared before the audio thread and so destroyed after it, since the callback refers to it.
    int32_t program = 0;
    const AudioThread audio(doc, [&] {
        // The callback changes the sound and asks for a store, so OnIdle() on the other thread
        // stores while the selection keeps moving.
        instrument.DispatchProgramChange(program++ % 2, kAudioContext);
        doc.ensemble.mStoreRequests.Add({&instrument, 0, 2});
    });
    for (int i = 0; i < 300; ++i) {
        audio.AwaitBlocks(1);
        doc.ensemble.OnIdle();
        instrument.DiffersFromSnapshot(0, instrument.GetSelectedSnapshot());  // as the panel's header asks
        fader->module->GetDisplayValue();
        const std::string name = instrument.GetSnapshotName(2).Text();
        // Slot 2 is named after the sound that was selected at the store, or has a name that
        // begins with Snap. Anything else is a name caught halfway through a change.
        ASSERT_TRUE(name.starts_with("Snap") || name.starts_with(low) || name.starts_with(high)) << name;
    }
}
