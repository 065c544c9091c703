/*
 * Plays notes on an instrument and checks which voices its allocator gives them, in each assign
 * mode, in unison, under pedals and while the number of voices changes. The fixture's On and Off
 * go through the instrument, Sounding reads back the note of each voice, and CheckOrder walks the
 * allocator's linked list. The later tests join instruments into chains of master and slave, where
 * a setting made on the master has to show in the others, also after undo, redo, saving and
 * opening.
 */
#include <gtest/gtest.h>

#include <functional>

#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MultiDisplayData.h"
#include "model/snapshots/ISnapArray.h"
#include "support/sound/HeardDocument.h"

namespace {

using Notes = std::vector<int32_t>;

struct Voices : testing::Test {
    TestDocument doc;
    TInstr& instrument = *doc.Add("Instrument")->mpInstr;
    VoiceAllocator& voices = instrument.mVoiceAllocator;

    void On(int32_t note) { instrument.NoteOn(note, 0.5f, false, kGuiContext); }
    void Off(int32_t note) { instrument.NoteOff(note, 0, false, kGuiContext); }
    // What every voice sounds; 0 when it is free.
    Notes Sounding(const TInstr& of) const {
        Notes notes;
        // A free voice has a negative note, which becomes 0 here. Note 0 itself would look free,
        // so the tests keep to higher notes.
        for (int32_t v = 0; v < of.GetVoices(); ++v) notes.push_back(std::max(of.GetVoiceNote(v), 0));
        return notes;
    }
    Notes Sounding() const { return Sounding(instrument); }
    // The voices form a ring. From the head, as many steps as there are voices must meet each
    // voice once, find matching links in both directions and end at the head again. A failed
    // ASSERT leaves only this method, so a caller that must stop has to check for it.
    void CheckOrder() const {
        std::vector<bool> seen(voices.mNumVoices);
        int32_t v = voices.mHead;
        for (int32_t i = 0; i < voices.mNumVoices; ++i, v = voices.mNext[v]) {
            ASSERT_FALSE(seen[v]);
            seen[v] = true;
            ASSERT_EQ(voices.mPrev[voices.mNext[v]], v);
        }
        EXPECT_EQ(v, voices.mHead);
    }
};

}  // namespace

TEST_F(Voices, AreGivenAndTakenAsTheModeSays) {
    struct Case {
        int32_t mode;
        int32_t note;
        Notes expected;
    };
    // The notes 60 to 63 fill voices 0 to 3, then voice 2 is freed before voice 1. Oldest
    // therefore takes voice 2 and newest voice 1. Nearest gives 61 to voice 1, which had that note
    // before. Reassign puts 63 back into voice 3, where it still sounds, and leaves both free
    // voices alone.
    const Case cases[] = {
        {VoiceAllocator::kOldest, 70, {60, 0, 70, 63}},
        {VoiceAllocator::kNewest, 70, {60, 70, 0, 63}},
        {VoiceAllocator::kNearest, 61, {60, 61, 0, 63}},
        {VoiceAllocator::kReassign, 63, {60, 0, 0, 63}},
    };
    instrument.SetVoices(4);
    for (const Case& c : cases) {
        voices.Reset();
        // The mode of the case before is still set here. Filling in one fixed mode gives each case
        // the same layout, and the mode under test decides on the last note alone.
        voices.mAssignMode = VoiceAllocator::kOldest;
        for (int32_t note : {60, 61, 62, 63}) On(note);
        On(64);  // the earliest gives way
        EXPECT_EQ(Sounding(), (Notes{64, 61, 62, 63}));
        voices.Reset();
        for (int32_t note : {60, 61, 62, 63}) On(note);
        Off(62);
        Off(61);
        voices.mAssignMode = c.mode;
        On(c.note);
        EXPECT_EQ(Sounding(), c.expected) << "mode " << c.mode;
        CheckOrder();
    }
}

TEST_F(Voices, UnisonTakesOnlyWhatIsLeft) {
    instrument.SetVoices(4);
    instrument.SetUnisonVoices(3, kGuiContext);
    voices.mAssignMode = VoiceAllocator::kReassign;
    On(60);
    EXPECT_EQ(Sounding(), (Notes{60, 60, 60, 0}));
    On(60);  // the same three voices again
    EXPECT_EQ(Sounding(), (Notes{60, 60, 60, 0}));
    // Voice 0 still leads the note, with its copies now in the order 2, 1.
    EXPECT_EQ((Notes{voices.mUnison[0], voices.mUnison[1], voices.mUnison[2]}), (Notes{0, 2, 1}));
    voices.mAssignMode = VoiceAllocator::kOldest;
    On(64);  // one free voice, and the copies of the first note; never its first voice
    // Three voices are wanted and only voice 3 is free. Which of the copies in voices 1 and 2 give
    // way is left open; the test insists that note 60 keeps voice 0.
    EXPECT_EQ(instrument.GetVoiceNote(0), 60);
    CheckOrder();
}

TEST_F(Voices, PedalsHoldWhatTheyShould) {
    instrument.SetVoices(4);
    instrument.SustainOn();
    On(60);
    Off(60);
    EXPECT_EQ(Sounding()[0], 60);
    instrument.HoldOn();  // holds the sustained note too
    // Comes after the hold pedal went down, so sustain alone keeps it. When sustain ends, 62 falls
    // silent and 60 stays until the hold ends too.
    On(62);
    Off(62);
    instrument.SustainOff(kGuiContext);
    EXPECT_EQ(Sounding(), (Notes{60, 0, 0, 0}));
    instrument.HoldOff(kGuiContext);
    EXPECT_EQ(Sounding(), (Notes{0, 0, 0, 0}));
    // With a single voice, 62 has to take over the voice that is held for 60. The hold must not
    // pass to the new note, or Off would leave it sounding.
    instrument.SetVoices(1);
    On(60);
    instrument.HoldOn();
    On(62);
    Off(62);
    EXPECT_EQ(Sounding(), Notes{0}) << "the pedal went down for another note";
}

TEST_F(Voices, SurviveEveryChangeOfTheirNumber) {
    uint32_t random = 1;
    const auto next = [&](uint32_t n) {
        // The low bits of such a generator repeat after a few numbers, so they are shifted out.
        // What remains is below 2^24 and stays positive as a signed number. The fixed start gives
        // the same 2000 steps in each run.
        return static_cast<int32_t>((random = random * 1664525 + 1013904223) >> 8) % static_cast<int32_t>(n);
    };
    for (int32_t i = 0; i < 2000; ++i) {
        switch (next(5)) {
            case 0: instrument.SetVoices(1 + next(9)); break;
            case 1: instrument.SetUnisonVoices(1 + next(4), kGuiContext); break;
            // Gives the modes 0, 2 and 4.
            case 2: voices.mAssignMode = next(3) * 2; break;
            // Twelve notes for at most nine voices: notes are struck again while they sound,
            // voices run out, and Off often meets a note that has none.
            case 3: On(60 + next(12)); break;
            case 4: Off(60 + next(12)); break;
        }
        instrument.SetUnisonVoices(-1, kGuiContext);
        // Ends the test at the first step that breaks the ring, rather than letting later steps
        // walk broken links.
        ASSERT_NO_FATAL_FAILURE(CheckOrder()) << "step " << i;
    }
    for (int32_t note = 60; note < 72; ++note) Off(note);
    // Round brackets make a list of that many zeros; curly ones would make a list with the number
    // itself as its one entry.
    EXPECT_EQ(Sounding(), Notes(instrument.GetVoices()));
    // With all notes released there must be a free voice, so this index may not be negative.
    EXPECT_GE(voices.mLastFree, 0);
}

TEST_F(Voices, UndoBringsUnisonBackToo) {
    instrument.SetVoices(8);
    instrument.SetUnisonVoices(4, kGuiContext);
    instrument.SetMinUnisonVoices(3, kGuiContext);
    // Going from 8 voices to 2 also pushes unison from 4 down to 2. Putting back the 8 voices
    // alone would leave it there, so the command has to remember unison and its minimum as well.
    SetNumVoicesUndoCmd fewer(&instrument, 8, 2);
    fewer.Do();
    EXPECT_EQ(voices.mNumUnison, 2);
    fewer.Undo();
    EXPECT_EQ(voices.mNumVoices, 8);
    EXPECT_EQ(voices.mNumUnison, 4);
    EXPECT_EQ(voices.mMinUnison, 3);
}

TEST_F(Voices, SlavesPlayWithTheirOwnTransposition) {
    TInstr& slave = *doc.Add("Instrument")->mpInstr;
    TInstr& slaveOfSlave = *doc.Add("Instrument")->mpInstr;
    instrument.SetVoices(3);
    CommandManager& manager = *doc.ensemble.mCommandManager;
    // One group for both links, so that the single undo below frees both slaves.
    RunGroup(manager, "Set Voice Slave To", [&] {
        slave.mVoicesSlave->SetMaster(&instrument, true);
        slaveOfSlave.mVoicesSlave->SetMaster(&slave, true);
    });
    EXPECT_EQ(slaveOfSlave.GetVoices(), 3);
    slave.mTranspose = 12;
    slaveOfSlave.mTranspose = 24;
    instrument.NoteOn(60, 0.5f, true, kGuiContext);
    instrument.NoteOn(120, 0.5f, true, kGuiContext);
    // Each slave adds its own transposition to the note the master was given, not to that of the
    // slave between them: 60 + 24 is 84, not 96. 120 + 12 and 120 + 24 pass the top and are
    // limited to 127.
    EXPECT_EQ(Sounding(slave), (Notes{72, 127, 0}));
    EXPECT_EQ(Sounding(slaveOfSlave), (Notes{84, 127, 0}));
    slave.NoteOn(40, 0.5f, true, kGuiContext);  // allocates nothing itself
    EXPECT_EQ(Sounding(slave), (Notes{72, 127, 0}));
    EXPECT_TRUE(IsMasterOf(&instrument, &slaveOfSlave));
    doc.Undo();
    EXPECT_EQ(slave.mVoicesSlave->mpMaster, nullptr);
    EXPECT_EQ(slave.GetVoices(), 1);
    EXPECT_EQ(instrument.mVoicesSlave->mSlaves.Count(), 0);
}

// Every setting that slaves share, through its own command. They keep it through undo, redo, saving and opening, and so
// does all that is kept for each voice.
TEST(VoiceSlaves, FollowTheirMaster) {
    HeardDocument doc;
    TInstr* chain[3];  // each the slave of the one before
    for (TInstr*& instrument : chain) {
        TSModul* module = doc.Add("Instrument");
        instrument = module->mpInstr;
        doc.Add("Poly Display", module);
        doc.Add("Snap Value", module);
    }
    // Takes the place under the root instead of a pointer, since opening a file builds new modules
    // and the pointers in chain no longer serve. Children 1 to 3 are the chain. The last two
    // numbers count what the display and the snapshot value store, which must follow the voices
    // too.
    const auto describe = [&](int32_t child) {
        TSModul* module = doc.Root()->mppChild[child];
        const TInstr& i = *module->mpInstr;
        const VoiceAllocator& v = i.mVoiceAllocator;
        const TSModul *display = module->FindByType(ModuleType::kPolyDisplay),
                      *value = module->FindByType(ModuleType::kSnapValue);
        return std::vector<int32_t>{v.mNumVoices,
                                    v.mNumUnison,
                                    v.mMinUnison,
                                    v.mAssignMode,
                                    i.mLockVoices,
                                    i.mReceiveChannel,
                                    i.mMidiInActive,
                                    i.mSustainCtrl,
                                    i.mHoldCtrl,
                                    i.mLowerNoteLimit,
                                    i.mUpperNoteLimit,
                                    dynamic_cast<MultiDisplayData&>(*display->mpCtrlData).GetObjectCount(),
                                    value->mpParamX->snapStorage->entryCount};
    };
    // Taken before the instrument becomes a slave, to compare with once everything has been
    // undone.
    const std::vector<int32_t> own = describe(3);
    ASSERT_EQ(doc.Root()->mppChild[3]->mpInstr, chain[2]);
    chain[2]->mVoicesSlave->SetMaster(chain[1], true);
    chain[1]->mVoicesSlave->SetMaster(chain[0], true);

    CommandManager& manager = *doc.ensemble.mCommandManager;
    TInstr* const master = chain[0];
    const auto check = [&](const char* when) {
        EXPECT_EQ(describe(2), describe(1)) << when;
        EXPECT_EQ(describe(3), describe(1)) << when;
    };
    // Each entry builds its command when its turn comes. The order matters: the old value given
    // must be the one in force, and 8 voices have to be there before unison can be 4. The last
    // entry goes down to 2 voices, which also reduces unison.
    const std::function<BaseCommand*()> edits[] = {
        [&] { return new SetNumVoicesUndoCmd(master, 1, 8); },
        [&] { return new SetNumUnisonUndoCmd(master, 1, 4); },
        [&] { return new SetMinUnisonUndoCmd(master, 1, 3); },
        [&] { return new SetVoiceAssignCmd(master, 0, VoiceAllocator::kNewest); },
        [&] { return new SetLockVoicesCmd(master, 0, 1); },
        [&] { return new SetReceiveChannelCmd(master, 1, 7); },
        [&] { return new SetReceiveChannelCmd(master, 7, 0); },
        [&] { return new SetMidiInActiveCmd(master, 1, 0); },
        [&] { return new SetSustainCtrlCmd(master, 64, 65); },
        [&] { return new SetHoldCtrlCmd(master, 66, 67); },
        [&] { return new SetLowerNoteLimitCmd(master, 0, 12); },
        [&] { return new SetUpperNoteLimitCmd(master, 127, 100); },
        [&] { return new SetNumVoicesUndoCmd(master, 8, 2); },
    };
    for (const auto& edit : edits) {
        const std::vector<int32_t> before = describe(1);
        manager.Execute(edit());
        const std::vector<int32_t> after = describe(1);
        // An edit without effect would pass all the checks that follow, so a visible change is
        // required first.
        EXPECT_NE(before, after);
        check("after the edit");
        doc.Undo();
        EXPECT_EQ(describe(1), before);
        check("after undo");
        doc.Redo();
        EXPECT_EQ(describe(1), after);
        check("after redo");
    }
    const std::vector<int32_t> last = describe(1);
    // 13 edits and the two SetMaster calls, which were made outside a group and are a step each.
    for (size_t i = 0; i < std::size(edits) + 2; ++i) doc.Undo();
    EXPECT_EQ(describe(3), own);
    while (manager.CanRedo()) doc.Redo();
    doc.Open(doc.Save());
    EXPECT_EQ(describe(1), last);
    check("after opening");
}
