// Messages and modules: through a real socket into a document that plays, and out of it.

#include <gmock/gmock.h>

#include <cmath>
#include <csignal>
#include <random>

#include "core/bridge/K5XUndoManager.h"
#include "engine/AudioEngine.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/files/EnsembleFile.h"
#include "model/graph/K5XData.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/instruments/MidiKind.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "support/MessageBoxes.h"
#include "support/sound/AudioThread.h"
#include "support/sound/CoreStructures.h"
#include "support/sound/OscPeer.h"
#include "tools/MemoryFile.h"

using namespace std::string_literals;

// Reads the count from the address's own entry. The lookup creates what it doesn't find, so an
// address nobody follows answers 0 rather than failing, which the test of the next document relies
// on.
static int32_t CountFollowers(OscDocument& doc, const std::string& address) {
    return doc.ensemble.mEnsCom->GetOrCreateOscEntry(1, address)->mCount;
}

constexpr int32_t kToggle = 3;  // a button's mode

// Moves the parameter the way the panel does, from the GUI context. The value is normalized: 0 is
// one end of the range and 1 the other, whatever unit the module shows. It works for buttons as
// well as faders.
static void TurnByHand(TSModul* fader, float x) {
    fader->mpParamX->SetNormalizedValue(x, TSrcVar::kToAll, kGuiContext);
}

TEST(OscLinkThreads, AMessageMovesAFaderInTheNextBlock) {
    OscDocument doc;
    doc.Follow(doc.AddHeardFader(), "/level");
    // The order counts, because all rows play into one document and a row that must be ignored
    // expects the level of the row before it. Two values, another case in the address and a string
    // thus leave 0.5 standing. Numbers out of range are clamped: -3 gives 0 and 7 gives 1. The 7
    // comes just before the NAN, so that the last 0 is a real change and no leftover.
    const std::pair<std::string, float> cases[] = {
        {"/level\0\0,i\0\0\0\0\0\1"s, 1},
        {OscBytes("/level", {0.5f}, kOscLatest), 0.5f},  // without time sync everything is due
        {OscBytes("/level", {1, 1}), 0.5f},
        {OscBytes("/Level", {1}), 0.5f},
        {"/level\0\0,s\0\0up\0\0"s, 0.5f},
        {OscBytes("/level", {-3}), 0},
        {OscBytes("/level", {7}), 1},
        {OscBytes("/level", {NAN}), 0},
    };
    // The first sample is looked at, so a value that arrives later in the block, or glides there
    // slowly, fails.
    for (const auto& [bytes, level] : cases) EXPECT_NEAR(doc.Hear(bytes)[0], level, 0.01) << DescribeOsc(bytes);
}

// Both ends of a note, or of a touch on a button, may come within a block, even in one bundle.
TEST(OscLinkThreads, ATriggerHearsTheShortestTouch) {
    OscDocument doc;
    TSModul *const player = doc.Add(ModuleType::kInstrument), *const pluck = doc.Add(ModuleType::kEnvelopeD, player),
                   *const gate = doc.Add(ModuleType::kGate, player),
                   *const button = doc.Add(ModuleType::kButton, player),
                   *const level = doc.Add(ModuleType::kConstant, player);
    // Mode 2 is what FollowedDocument calls its gate mode, so the button has a down and an up like
    // the key beside it.
    button->SetMode(2);
    level->SetRangeMin(1);
    doc.Wire(level, 0, pluck, 1);
    doc.MakeHeard(pluck, 0);
    doc.Follow(player, "/note");
    doc.Follow(button, "/touch");
    for (TSModul* source : {gate, button}) {
        // Each round drives the same trigger input, first from the gate and then from the button.
        // The structure is updated after the wiring, before anything is sent.
        doc.Wire(source, 0, pluck, 0);
        doc.ensemble.UpdateModulesFull();
        const bool isNote = source == gate;
        const std::string down = isNote ? OscBytes("/note", {1, 60, 1}) : OscBytes("/touch", {1}),
                          up = isNote ? OscBytes("/note", {0, 60, 0}) : OscBytes("/touch", {0});
        // A bundle puts a big-endian size of four bytes before each message. Three zeros and one
        // byte are enough here, as the messages stay well below 256 bytes.
        const auto element = [](const std::string& message) { return "\0\0\0"s + char(message.size()) + message; };
        // The eight bytes after the bundle's name are the time tag 1, which means at once in OSC.
        // Both ends are then due at the same sample, and the trigger must still see the first.
        const std::string both = "#bundle\0\0\0\0\0\0\0\0\1"s + element(down) + element(up);
        // Two packets, one bundle, a down without its up, and then an up first, which ends what
        // the row before left down. In the last row the trigger has to hear a new start between
        // two ends.
        for (const auto& packets : std::vector<std::vector<std::string>>{{down, up}, {both}, {down}, {up, down, up}}) {
            for (const std::string& packet : packets) doc.peer.Send(doc.osc, packet);
            const std::vector<float> sound = doc.Play(64 * 100);
            EXPECT_GT(std::ranges::max(sound), 0.5f) << isNote << packets.size();
            // The envelope has died away after 6400 samples even if nothing came up. So the next
            // row starts in silence, and its peak can't be a rest of this one.
            EXPECT_LT(sound.back(), 0.01f);
        }
        // In the first round the link is off when the bundle comes. In the second it comes while
        // the link is on, but the pause begins before a block has played it. Neither may sound
        // afterwards.
        for (const bool isNoticed : {true, false}) {  // a lost card takes a moment
            doc.osc.SetEnabled(!isNoticed);
            doc.peer.Send(doc.osc, both);
            doc.osc.SetEnabled(false);
            doc.osc.SetEnabled(true);
            EXPECT_LT(std::ranges::max(doc.Play(64 * 100)), 0.01f) << "Nobody hears what began and ended in a pause.";
        }
    }
}

// The fader is wired to nothing when the message comes, so no sound can show its effect. It must
// have stored the value all the same, for the first sample after the wiring has to be 1 already.
TEST(OscLinkThreads, AFaderThatNobodyHearsYetKeepsWhatCame) {
    OscDocument doc;
    TSModul* fader = doc.Add(ModuleType::kFader, doc.Add(ModuleType::kInstrument));
    doc.Follow(fader, "/level");
    doc.Hear(OscBytes("/level", {1}));
    doc.MakeHeard(fader, 0);
    EXPECT_EQ(doc.Play(64)[0], 1);
}

TEST(OscLinkThreads, ABundleTakesEffectOnItsSample) {
    OscDocument doc;
    doc.Follow(doc.AddHeardFader(), "/level");
    // A known level of 0 to begin with, so that the first 1 found below can come from the bundle
    // alone.
    doc.Hear(OscBytes("/level", {0}));
    // In this state the time tags count. Without it both messages would be due at once, as the
    // first test shows with its late tag.
    doc.osc.SetNetSyncState(NetSyncTimeMaster);
    // The later one is sent first, so the order of arrival can't produce the right result: 0.5 s
    // is sample 22050, and the other is due at 1001. Neither is a multiple of 64, so both fall
    // inside a block.
    doc.peer.Send(doc.osc, OscBytes("/level", {0}, SecondsToTimeTag(0.5)));
    doc.peer.Send(doc.osc, OscBytes("/level", {1}, SecondsToTimeTag(1001 / 44100.0)));
    const std::vector<float> samples = doc.Play(23000);
    // An exact comparison, which also demands that the level jumps. If it glided up, the first
    // full 1 would come after sample 1001.
    const auto up = std::find(samples.begin(), samples.end(), 1.0f);
    EXPECT_EQ(up - samples.begin(), 1001);
    // The search goes on from the rise, because the samples before it are 0 too. The position is
    // still counted from the beginning.
    EXPECT_EQ(std::find(up, samples.end(), 0.0f) - samples.begin(), 22050);
}

TEST(OscLinkThreads, AFaderSendsUnderItsPresentName) {
    OscDocument doc;
    TSModul* fader = doc.AddHeardFader();
    // Heard hands over what has come since it was last asked, so each call returns the messages of
    // its own turn alone.
    const auto turn = [&](float x) {
        TurnByHand(fader, x);
        doc.Play(64);
        return doc.peer.Heard();
    };
    // The second link changes nothing, but is a step of its own. The undo takes back just that
    // step and must leave the first link, or the turn below would be silent.
    doc.SendToDesk(fader);
    doc.SendToDesk(fader);
    doc.Undo();  // of a link that was there already
    fader->SetName("Cutoff");
    EXPECT_EQ(turn(1), "/Cutoff 1");
    // The link belongs to the module and the address to the target. Without an address nothing is
    // sent, and once it is set again the link works as before, with no new step by the user.
    doc.osc.mTargets.Deactivate("Desk");
    EXPECT_EQ(turn(0), "");
    doc.osc.mTargets.Set("Desk", doc.peer.Address());
    EXPECT_EQ(turn(1), "/Cutoff 1");
    // Neither the name nor the target's address has left a step to undo, so this reaches the first
    // link and removes it.
    doc.Undo();
    EXPECT_EQ(turn(0), "");
}

TEST(OscLinkThreads, WhatAMessageMovesBesideItsFaderTellsTheSender) {
    OscDocument doc;
    TSModul *const fader = doc.AddHeardFader(), *const other = doc.Add(ModuleType::kFader, fader->mpParent);
    // Turning the first fader now moves the second as well. The message reaches the second by this
    // way alone, since it follows no address itself.
    ConnectParams(fader->mpParamX, other->mpParamX, false);
    other->SetName("Other");
    doc.Follow(fader, "/level");
    // Both send to the peer the message comes from. The first would merely repeat what that peer
    // said, so it keeps quiet, while the second has news for it.
    for (TSModul* module : {fader, other}) doc.SendToDesk(module);
    doc.Hear(OscBytes("/level", {1}));
    doc.Play(64);
    EXPECT_EQ(doc.peer.Heard(), "/Other 1");
}

TEST(OscLinkThreads, ReceiveAndSendCarrySeveralValuesWithTheirSample) {
    OscDocument doc;
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    TSModul* receive = doc.Add(ModuleType::kOscReceive, instrument);
    TSModul* send = doc.Add(ModuleType::kOscSend, instrument);
    // Two ports for each module, which makes the third value of the message below one too many.
    for (TSModul* module : {receive, send}) module->SetGrowMin(2), module->ApplyGrowMin();
    send->mAlwaysActive = 1;  // nothing of this is heard
    // The wires are crossed so that each value can be told by its place: the first one received is
    // the second one sent.
    doc.Wire(receive, 0, send, 1);
    doc.Wire(receive, 1, send, 0);
    doc.ensemble.UpdateModulesFull();
    send->SetName("echo");
    doc.Follow(receive, "/pair");
    doc.SendToDesk(send);
    // What the modules say when they start is thrown away, so that the next text holds answers
    // alone.
    doc.Play(64);
    doc.peer.Heard();

    doc.Hear(OscBytes("/pair", {440, -2, 7}));
    doc.Play(64);
    // The values arrive one after the other and each sends the whole pair. 440 goes to the second
    // place while the first is still 0, then -2 fills the first. The 7 has no port and is dropped.
    EXPECT_EQ(doc.peer.Heard(), "/echo 0 440;/echo -2 440");
    doc.osc.SetNetSyncState(NetSyncTimeMaster);
    // The offset is added to the time of what goes out: sample 100 is about 0.00227 s, so the tag
    // sent must say about 0.05227 s.
    doc.osc.SetTimeOffset(0.05);
    // A single value sets the first port and leaves the second at -2, hence the pair of -2 and 3
    // below.
    doc.Hear(OscBytes("/pair", {3}, SecondsToTimeTag(100 / 44100.0)));
    // Sample 100 lies beyond the first 64, so there has to be more sound before the answer exists.
    doc.Play(128);
    // The packet itself is needed here, because the text shows the address and the values but no
    // time tag.
    const std::string bytes = doc.peer.Receive().bytes;
    EXPECT_EQ(DescribeOsc(bytes), "/echo -2 3");
    // The tolerance is far below a sample, which is about 2.3e-5 s, so a tag rounded to a block or
    // to a neighbouring sample fails.
    EXPECT_NEAR(TimeTagToSeconds(OscPacket(bytes, {}).GetTimeTag()), 100 / 44100.0 + 0.05, 1e-8);
}

TEST(OscLinkThreads, AnInstrumentIsPlayedAndSendsItsMidi) {
    OscDocument doc;
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    TSModul* gate = doc.Add(ModuleType::kGate, instrument);
    doc.MakeHeard(gate, 0);
    doc.Wire(gate, 0, doc.Add(ModuleType::kControllerOut, instrument), 0);
    instrument->SetName("Lead");
    doc.Follow(instrument, "/midi");
    doc.SendToDesk(instrument);
    // A note or a kind far outside every range, too large even for an integer, must start no key.
    // The gate would show it as a 1.
    for (const auto& bytes : {OscBytes("/midi", {kMidiNoteOn, 1e30f, 1}), OscBytes("/midi", {-1e30f, 60, 1})})
        EXPECT_EQ(doc.Hear(bytes)[0], 0);
    doc.peer.Heard();
    EXPECT_EQ(doc.Hear(OscBytes("/midi", {kMidiNoteOn, 60, 1}))[0], 1);
    EXPECT_EQ(doc.Hear(OscBytes("/midi", {kMidiNoteOff, 60, 0}))[0], 0);
    // The controller goes out under the instrument's name, as a kind, a number and a value. The
    // expression has to match the whole text, so the notes that came in must not be sent back with
    // it.
    EXPECT_THAT(doc.peer.Heard(), testing::MatchesRegex("/Lead 3 [0-9]+ 1"));
    // A note on with velocity 0 ends a key just like a note off. Both come while nothing is played
    // and must have worked by the first sample after the pause.
    for (const int32_t end : {kMidiNoteOff, kMidiNoteOn}) {
        EXPECT_EQ(doc.Hear(OscBytes("/midi", {kMidiNoteOn, 60, 1}))[0], 1);
        doc.osc.SetEnabled(false);  // the sound pauses
        doc.peer.Send(doc.osc, OscBytes("/midi", {static_cast<float>(end), 60, 0}));
        doc.osc.SetEnabled(true);
        EXPECT_EQ(doc.Play(64)[0], 0) << end;
    }
    // One key sounds and a second is sent but not yet played when the link stops. The first must
    // end at once, and the second must not turn up after the new start.
    EXPECT_EQ(doc.Hear(OscBytes("/midi", {kMidiNoteOn, 60, 1}))[0], 1);
    doc.peer.Send(doc.osc, OscBytes("/midi", {kMidiNoteOn, 62, 1}));
    doc.osc.Stop();
    EXPECT_EQ(doc.Play(64)[0], 0) << "No message will end it any more.";
    ASSERT_TRUE(doc.osc.start());
    EXPECT_EQ(doc.Play(64)[0], 0) << "What came before isn't played now.";
}

TEST(OscLinkThreads, TheLastValueThatComesInAPauseCounts) {
    OscDocument doc;
    doc.Follow(doc.AddHeardFader(), "/level");
    // The last value is once the only one, once the highest and once the lowest, so neither the
    // first nor the largest would pass for it. The row with 0, 0.5 and 1 must end at 1, whatever
    // became of the 0.7 from before the pause.
    for (const std::vector<float>& values : {std::vector<float>{0}, {0, 0.5f, 1}, {0.5f, 0}}) {
        doc.peer.Send(doc.osc, OscBytes("/level", {0.7f}));  // no block has played it yet
        doc.osc.SetEnabled(false);
        for (const float value : values) doc.peer.Send(doc.osc, OscBytes("/level", {value}));
        doc.osc.SetEnabled(true);
        EXPECT_EQ(doc.Play(64).back(), values.back());
    }
}

// However much comes before it, in a pause or while a card is slow.
TEST(OscLinkThreads, NoEndIsLostWhileNothingIsPlayed) {
    OscDocument doc;
    TSModul *const player = doc.Add(ModuleType::kInstrument), *const gate = doc.Add(ModuleType::kGate, player);
    doc.MakeHeard(gate, 0);
    doc.Follow(player, "/keys");
    // In the first round the link is off. In the second it stays on but no block is played, so
    // everything has to wait in the queue.
    for (const bool isPause : {true, false}) {
        EXPECT_EQ(doc.Hear(OscBytes("/keys", {1, 60, 1}))[0], 1);
        doc.osc.SetEnabled(!isPause);
        // Ends of other keys, 500 different ones, so they can't shrink to a single message. 600
        // are also what the test of hostile packets uses to fill the queue, and the end that
        // matters comes after them.
        for (int i = 0; i < 600; ++i) doc.peer.Send(doc.osc, OscBytes("/keys", {0, 61.0f + i % 500, 0}));
        doc.peer.Send(doc.osc, OscBytes("/keys", {0, 60, 0}));
        doc.osc.SetEnabled(true);
        const std::vector<float> heard = doc.Play(1024);
        // After a pause the key is up from the first sample. A waiting queue may take some blocks
        // to work off, so there the last of the 1024 samples counts.
        EXPECT_EQ(isPause ? heard[0] : heard.back(), 0) << isPause;
    }
}

// A button and a gate that a peer follows, under an OSC Send's name the gate.
class FollowedDocument : public OscDocument {
public:
    // The modules exist already, as the members below are initialized before this body runs. The
    // gate reaches the OSC Send through the carrier, so a test can take away either end or what
    // lies between. The last call throws away what is told at the start, and a test begins with an
    // empty text.
    FollowedDocument() {
        constexpr int32_t kGateMode = 2;
        button->SetMode(kGateMode);
        button->SetName("Touch");
        send->SetName("Gate");
        send->mAlwaysActive = 1;
        player->mpInstr->SetVoices(1);
        Wire(gate, 0, carrier, 0);
        Wire(carrier, 0, send, 0);
        for (TSModul* module : {button, send}) SendToDesk(module);
        ensemble.UpdateModulesFull();
        PlayAndHear();
    }
    // The key comes up as a note on with velocity 0, from the GUI context and not through the
    // socket.
    void Key(bool down) { ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, down ? 127 : 0, kGuiContext); }
    // The mouse is entered as the holder before the value moves. A peer hears 0.5 for this button
    // when it is down, not 1.
    void Touch() {
        player->mpInstr->Hold(button->mpParamX, TInstr::kMouse, true, kGuiContext);
        TurnByHand(button, 1);
    }
    // Two blocks of 64 samples, so that a change from the GUI has been played and what it sends
    // has gone out before the peer is asked.
    std::string PlayAndHear() {
        Play(128);
        return peer.Heard();
    }

    // The order of these members matters, for each is added to one that stands before it: first
    // the player, then what is in it, and the OSC Send last because it lies in the macro.
    TSModul *const player = Add(ModuleType::kInstrument), *const button = Add(ModuleType::kButton, player),
                   *const gate = Add(ModuleType::kGate, player), *const inside = Add(ModuleType::kMacro, player),
                   *const carrier = Add(ModuleType::kMerge, player), *const send = Add(ModuleType::kOscSend, inside);
};

// Takes the way over the selection, which leaves a step that Undo can take back. The module needs
// a parent, so this is not for the root.
static void DeleteLikeAUser(TSModul* module) {
    module->Select();
    DeleteSelection(*module->mpParent);
}

// A peer would hold for ever what it has heard go down.
TEST(OscLinkThreads, WhatComesUpInAPauseIsTold) {
    FollowedDocument doc;
    doc.Touch();
    doc.Key(true);
    EXPECT_EQ(doc.PlayAndHear(), "/Touch 0.5;/Gate 1");
    doc.osc.SetEnabled(false);
    // Both ends come while no block runs. The peer is asked without playing, so they have to be
    // sent by the calls themselves and can't wait for the sound to return.
    TurnByHand(doc.button, 0);
    doc.Key(false);
    EXPECT_EQ(doc.peer.Heard(), "/Touch 0;/Gate 0");
    doc.ensemble.UpdateModulesFull();
    EXPECT_EQ(doc.peer.Heard(), "") << "It was told already.";
}

// Whoever holds it, a peer hears it come up before it is told no more.
TEST(OscLinkThreads, WhatIsHeldComesUpBeforeItsPeerIsLeft) {
    // These are bits, so that one way can end both and the checks below can ask for each by
    // itself.
    enum Ends { kTouch = 1, kGate = 2, kBoth = 3 };
    // A plain function pointer, so the ways in the table must be lambdas that capture nothing.
    struct Way {
        const char* name;
        Ends ends;
        void (*leave)(FollowedDocument& doc);
    };
    // Static, like the next one, because the lambdas in the table can use it without capturing it.
    static const auto disconnect = [](OscDocument& doc, TSModul* module) {
        doc.ensemble.mCommandManager->Execute(new DisconnectOscTargetCommand(module, doc.desk));
    };
    static const auto mute = [](OscDocument& doc, TSModul* module) {
        doc.ensemble.mCommandManager->Execute(new SetMuteCmd(module, true));
    };
    // A name that starts with "delete" has a meaning: the loop below then also undoes the step. A
    // way that leaves no such step must be called something else.
    const Way ways[] = {
        {"next document", kBoth, [](auto& doc) { doc.ensemble.Clear(); }},
        {"exit", kBoth, [](auto& doc) { doc.ensemble.ReleaseAll(); }},
        {"OSC off", kBoth, [](auto& doc) { doc.osc.Stop(); }},
        {"forget the target", kBoth, [](auto& doc) { doc.osc.Leave(*doc.desk); }},
        {"another address", kBoth, [](auto& doc) { doc.osc.SetHost("Desk", "127.0.0.1", 9); }},
        {"delete the instrument", kBoth, [](auto& doc) { DeleteLikeAUser(doc.player); }},
        {"delete the button", kTouch, [](auto& doc) { DeleteLikeAUser(doc.button); }},
        {"delete the OSC Send", kGate, [](auto& doc) { DeleteLikeAUser(doc.send); }},
        {"delete its macro", kGate, [](auto& doc) { DeleteLikeAUser(doc.inside); }},
        {"delete what is between", kGate, [](auto& doc) { DeleteLikeAUser(doc.carrier); }},
        {"delete the gate", kGate, [](auto& doc) { DeleteLikeAUser(doc.gate); }},
        {"remove the wire", kGate, [](auto& doc) { doc.Unwire(doc.send, 0); }},
        {"mute the OSC Send", kGate, [](auto& doc) { mute(doc, doc.send); }},
        {"mute the gate", kGate, [](auto& doc) { mute(doc, doc.gate); }},
        {"remove the button's target", kTouch, [](auto& doc) { disconnect(doc, doc.button); }},
        {"remove the gate's target", kGate, [](auto& doc) { disconnect(doc, doc.send); }},
        {"another name for the button", kTouch, [](auto& doc) { doc.button->SetName("Light"); }},
        {"another name for the gate", kGate, [](auto& doc) { doc.send->SetName("Light"); }},
    };
    for (const Way& way : ways) {
        // A new document for each way, since most leave little behind that the next could use.
        FollowedDocument doc;
        doc.Touch();
        doc.Key(true);
        EXPECT_EQ(doc.PlayAndHear(), "/Touch 0.5;/Gate 1");
        way.leave(doc);
        // With a semicolon at both ends each message can be searched for as a whole, the first and
        // the last too. So "/Touch 0" is not found in "/Touch 0.5".
        const std::string heard = ";" + doc.PlayAndHear() + ";";
        // Checked both ways: what the way takes from the peer must be ended, and what it leaves
        // alone must not be.
        EXPECT_EQ(heard.find(";/Touch 0;") != heard.npos, !!(way.ends & kTouch)) << way.name << heard;
        EXPECT_EQ(heard.find(";/Gate 0;") != heard.npos, !!(way.ends & kGate)) << way.name << heard;
        if (std::string_view(way.name).starts_with("delete")) {
            doc.Undo();
            // What was let go for the deletion comes back let go. Where the button wasn't
            // concerned, as when just the gate is deleted, it is still down.
            EXPECT_EQ(doc.button->mpParamX->value == 0, !!(way.ends & kTouch)) << way.name;
        }
    }
}

// One source, and an OSC Send behind each way through a module that only turns events into others.
class ManyWaysDocument : public FollowedDocument {
public:
    // Goes through all module types and builds a small room for each pair of an event input and an
    // output. Each type has its own source, a toggle or a gate. Everything lies in the inner
    // macro, so deleting that takes away all the OSC Sends in one step.
    explicit ManyWaysDocument(bool isToggle) {
        const auto isEvent = [](const auto& port) { return port.mKind & 2 && !port.mIsGate; };
        ensemble.mCommandManager->BeginGroup("Ways");  // quicker than many steps
        for (int32_t type = 0; type < kNumModuleTypes; ++type) {
            const ModuleDescriptor* const descriptor = GetModuleDescriptor(type);
            constexpr uint32_t kDoesMore = kIsEndpoint | kIsPanelControl | kHasSnapshotValue | kHasParamY | kIsThrough;
            if (!descriptor || descriptor->mTraits & kDoesMore) continue;
            const auto& inputs = descriptor->mInPorts;
            const auto& outputs = descriptor->mOutPorts;
            // One event input is enough, but all outputs must be events. The other inputs get
            // their defaults as constants in AddWay.
            if (std::ranges::none_of(inputs, isEvent) || !std::ranges::all_of(outputs, isEvent)) continue;
            TSModul* const rooms = Add(ModuleType::kMacro, inside);
            // The source has to be in the list before the loop below, because AddWay wires the
            // last one.
            sources.push_back(Add(isToggle ? ModuleType::kButton : ModuleType::kGate, rooms));
            if (isToggle) sources.back()->SetMode(kToggle);
            for (int32_t input = 0; input < inputs.Count(); ++input)
                for (int32_t output = 0; isEvent(inputs[input]) && output < outputs.Count(); ++output)
                    AddWay(*descriptor, input, output, Add(ModuleType::kMacro, rooms));
        }
        ensemble.mCommandManager->EndGroup();
        ensemble.UpdateModulesFull();
        PlayAndHear();
    }
    // By the names of the OSC Sends, the last values.
    std::map<std::string, std::string> Listen() {
        // Each message is split at its last space and a later one replaces an earlier one, so
        // "/Gate 1;/Gate 0" leaves 0 for "/Gate". That suits messages with one value, as these OSC
        // Sends have.
        std::map<std::string, std::string> told;
        std::istringstream heard(PlayAndHear());
        for (std::string line; std::getline(heard, line, ';');)
            told[line.substr(0, line.rfind(' '))] = line.substr(line.rfind(' ') + 1);
        return told;
    }
    std::vector<TSModul*> sources;

private:
    void AddWay(const ModuleDescriptor& type, int32_t input, int32_t output, TSModul* room) {
        TSModul *const way = Add(type.mType, room), *const end = Add(ModuleType::kOscSend, room);
        // An input that isn't the one under test holds its default through a constant. Where the
        // default is 0 it stays without a wire.
        for (int32_t i = 0; i < way->mNumInPorts; ++i) {
            if (i == input || type.mInPorts[i].mDefault == 0) continue;
            TSModul* const still = Add(ModuleType::kConstant, room);
            still->SetRangeMin(type.mInPorts[i].mDefault);
            Wire(still, 0, way, i);
        }
        Wire(sources.back(), 0, way, input);
        Wire(way, output, end, 0);
        end->mAlwaysActive = 1;
        // The type with the numbers of the input and the output, such as 01 at the end for input 0
        // and output 1. Two ways with the same name would fall together in Listen.
        end->SetName((type.mName + std::to_string(input) + std::to_string(output)).c_str());
        SendToDesk(end);
    }
};

// Who leaves a peer tells it what the end of the key would have told it, and nothing else.
TEST(OscLinkThreads, WhatTheEndOfAKeyWouldTellIsToldBefore) {
    // The first two are built alike and treated alike until the key is down. Then one hears the
    // real end and the other is deleted, and the peers should have learned the same.
    ManyWaysDocument ended(false), left(false), toggled(true);
    for (FollowedDocument* doc : {&ended, &left}) doc->Key(true);
    std::map<std::string, std::string> down = left.Listen(), up;
    // Plays as long as the other did and drops the text, so both documents stand at the same point
    // in time.
    ended.PlayAndHear();
    ended.Key(false);
    // Just what the end changes is expected: a way that told nothing while the key was down, or
    // repeats its value at the end, is left out.
    for (const auto& [name, value] : ended.Listen())
        if (down.contains(name) && down[name] != value) up[name] = value;
    DeleteLikeAUser(left.inside);
    EXPECT_EQ(left.Listen(), up);
    // Two empty maps would be equal too, so this makes sure that the comparison had something to
    // compare.
    EXPECT_GT(up.size(), 30u);

    // The same ways behind toggles. A toggle that is on has no end coming, so the deletion must
    // tell nothing at all.
    for (TSModul* toggle : toggled.sources) TurnByHand(toggle, 1);
    EXPECT_GT(toggled.Listen().size(), 30u);
    DeleteLikeAUser(toggled.inside);
    EXPECT_EQ(toggled.PlayAndHear(), "");
}

// Over an IC Send or not, with a toggle that is on beside the key, and whatever takes the OSC Send away.
TEST(OscLinkThreads, OnlyTheEndOfAGateIsToldBeforeAnOscSendGoes) {
    // The last two differ in what came first. The result must not depend on whether the key or the
    // toggle opened the Or.
    enum Source { kKey, kOnToggle, kKeyOrToggle, kToggleOrKey };
    enum Leave { kDelete, kMute, kSleep, kRename, kStop };
    for (const Source source : {kKey, kOnToggle, kKeyOrToggle, kToggleOrKey}) {
        for (const bool isConnected : {false, true}) {
            for (const Leave leave : {kDelete, kMute, kSleep, kRename, kStop}) {
                FollowedDocument doc;
                TSModul *const toggle = doc.Add(ModuleType::kButton, doc.player),
                               *const both = doc.Add(ModuleType::kOr, doc.player),
                               *const icSend = doc.Add(ModuleType::kICSend, doc.player),
                               *const receive = doc.Add(ModuleType::kICReceive, doc.player);
                toggle->SetMode(kToggle);
                icSend->mAlwaysActive = isConnected;  // else it goes with the OSC Send
                // The key and the toggle meet in an Or, which goes to the OSC Send directly or
                // over the IC pair. The pair is connected in both cases, but the OSC Send listens
                // to it in one.
                doc.Wire(doc.gate, 0, both, 0);
                doc.Wire(toggle, 0, both, 1);
                doc.Wire(both, 0, icSend, 0);
                doc.Wire(isConnected ? receive : both, 0, doc.send, 0);
                ConnectParams(icSend->mpParamX, receive->mpParamX, false);
                doc.ensemble.UpdateModulesFull();
                doc.PlayAndHear();
                if (source == kKey || source == kKeyOrToggle) doc.Key(true);
                if (source != kKey) TurnByHand(toggle, 1);
                if (source == kToggleOrKey) doc.Key(true);
                // The start is enough here, since the second source may make the Or speak again.
                EXPECT_THAT(doc.PlayAndHear(), testing::StartsWith("/Gate 1"));
                switch (leave) {
                    case kDelete: DeleteLikeAUser(doc.send); break;
                    case kMute: doc.ensemble.mCommandManager->Execute(new SetMuteCmd(doc.send, true)); break;
                    case kSleep:
                        doc.send->mAlwaysActive = 0;
                        doc.ensemble.UpdateModulesFull();
                        break;
                    case kRename: doc.send->SetName("Light"); break;
                    case kStop: doc.osc.Stop(); break;
                }
                // With the key alone, its end is the end of the gate. With the toggle on, the Or
                // would still be 1 after the key, so there is nothing to tell.
                EXPECT_EQ(doc.PlayAndHear(), source == kKey ? "/Gate 0" : "") << source << isConnected << leave;
                EXPECT_TRUE(receive->mpParamX->value == 1 || !isConnected) << "It is still held.";
            }
        }
    }
}

// The cell is asked what it would say, and goes on where it stood.
TEST(OscLinkThreads, ACoreCellTellsTheEndOfAKeyBeforeItsNameGoes) {
    using namespace TestCore;
    // Each text joins what is heard at the key, at the new name and at the key's end. In the first
    // cell that is 3 - 1 = 2, then 3 - 0 = 3 under the old name, and 3 again under the new one.
    // The counters say 2 twice: being asked must not advance them, or the real end would say 3.
    constexpr std::pair<const char*, const char*> kCells[] = {
        {"Out (Subtract (3, In (\"Gate\")))", "/Gate 2, /Gate 3, /Light 3"},
        {"x = In (\"Gate\")  n = Add (Unit Delay (n, x), 1)  Out (n)", "/Gate 1, /Gate 2, /Light 2"},  // counts
        {"x = In (\"Gate\")  t = Array (2)  n = Add (Read (t, 0, x), 1)  Write (t, 0, n, x)  Out (n)",
         "/Gate 1, /Gate 2, /Light 2"},  // counts in a table
    };
    for (const auto& [text, told] : kCells) {
        FollowedDocument doc;
        TSModul* const cell = doc.Add(ModuleType::kEventCoreCell, doc.player);
        Gesture(*cell->mpK5XData->mpUndoManager,
                [&, text = text] { BuildFromText(cell->mpK5XData->mInstrument.GetRootStructure(), text, false); });
        // The cell has to be compiled first, and the idle call follows before it is wired and
        // played.
        doc.ensemble.mCoreStudio->WaitUntilCompilerIdle();
        doc.ensemble.OnIdle();
        doc.Wire(doc.gate, 0, cell, 0);
        doc.Wire(cell, 0, doc.send, 0);
        doc.ensemble.UpdateModulesFull();
        doc.PlayAndHear();
        doc.Key(true);
        std::string heard = doc.PlayAndHear();
        doc.send->SetName("Light");
        heard += ", " + doc.PlayAndHear();
        doc.Key(false);
        EXPECT_EQ(heard + ", " + doc.PlayAndHear(), told);
    }
}

// What it is told by others is no gate.
TEST(OscLinkThreads, AnOscSendEndsGatesAlone) {
    // The delayed end must be told whether the OSC Send goes alone or the whole instrument goes
    // with the delay in it.
    for (const bool isWhole : {false, true}) {
        FollowedDocument doc;
        TSModul *const delay = doc.Add(ModuleType::kSingleDelay, doc.player), *const time = doc.Add(
                                                                                  ModuleType::kConstant, doc.player);
        time->SetRangeMin(1);
        doc.Wire(time, 0, delay, 0);
        doc.Wire(doc.gate, 0, delay, 1);
        doc.Wire(delay, 0, doc.send, 0);
        doc.ensemble.UpdateModulesFull();
        EXPECT_EQ(doc.PlayAndHear(), "/Gate 0") << "What follows a delay starts from its value, a level of 0 dB too.";
        doc.Key(true);
        EXPECT_EQ(doc.PlayAndHear(), "/Gate 1");
        // No sound runs between the end of the key and the deletion, so the delay still holds the
        // 1 when the OSC Send goes.
        doc.Key(false);
        DeleteLikeAUser(isWhole ? doc.player : doc.send);
        EXPECT_EQ(doc.PlayAndHear(), "/Gate 0") << "The end was still on its way.";
    }
    for (const int way : {0, 1, 2, 3}) {
        // The two bits of the number make the four cases: 2, for example, deletes and goes over
        // the IC pair.
        const bool isMuted = way & 1, isConnected = way & 2;
        FollowedDocument doc;
        TSModul *const toggle = doc.Add(ModuleType::kButton, doc.player),
                       *const icSend = doc.Add(ModuleType::kICSend, doc.player),
                       *const receive = doc.Add(ModuleType::kICReceive, doc.player);
        toggle->SetMode(kToggle);
        icSend->mAlwaysActive = 1;
        doc.Wire(toggle, 0, icSend, 0);
        doc.Wire(isConnected ? receive : toggle, 0, doc.send, 0);
        ConnectParams(icSend->mpParamX, receive->mpParamX, false);
        doc.ensemble.UpdateModulesFull();
        doc.PlayAndHear();
        TurnByHand(toggle, 1);
        EXPECT_EQ(doc.PlayAndHear(), "/Gate 1");
        // The OSC Send goes first and then the IC Send. Neither may end the toggle's value, at the
        // peer or in the receiver.
        for (TSModul* send : {doc.send, icSend})
            isMuted ? doc.ensemble.mCommandManager->Execute(new SetMuteCmd(send, true)) : DeleteLikeAUser(send);
        EXPECT_EQ(doc.PlayAndHear(), "") << "The toggle is still on: " << way;
        EXPECT_EQ(receive->mpParamX->value, 1);
    }
    for (const bool isMerged : {false, true}) {
        FollowedDocument doc;
        TSModul* const fader = doc.Add(ModuleType::kFader, doc.player);
        doc.carrier->SetGrowMin(2);
        doc.carrier->ApplyGrowMin();
        // The flag is also the number of the input: the second of the carrier beside the gate, or
        // the first of the OSC Send.
        doc.Wire(fader, 0, isMerged ? doc.carrier : doc.send, isMerged);
        doc.ensemble.UpdateModulesFull();
        doc.Key(true);
        doc.PlayAndHear();
        // In the merged case the gate has ended before the fader moves, so the last value told is
        // the fader's. Without the merge the key stays down, but the OSC Send doesn't speak for
        // it.
        if (isMerged) doc.Key(false);
        TurnByHand(fader, 1);
        EXPECT_EQ(doc.PlayAndHear(), isMerged ? "/Gate 0;/Gate 1" : "/Gate 1");
        DeleteLikeAUser(doc.send);
        EXPECT_EQ(doc.PlayAndHear(), "") << "The peer's own fader would move.";
    }
}

TEST(OscLinkThreads, AButtonThatAToggleHoldsStaysDownForItsPeer) {
    FollowedDocument doc;
    TSModul *const toggle = doc.Add(ModuleType::kButton, doc.player), *const icSend =
                                                                          doc.Add(ModuleType::kICSend, doc.player);
    toggle->SetMode(kToggle);
    icSend->mAlwaysActive = 1;
    doc.Wire(toggle, 0, icSend, 0);
    doc.Wire(doc.button, 0, doc.send, 0);
    // The toggle reaches the button over this connection, so the button is down without a mouse or
    // a key that could let it go.
    ConnectParams(icSend->mpParamX, doc.button->mpParamX, false);
    doc.ensemble.UpdateModulesFull();
    doc.PlayAndHear();
    TurnByHand(toggle, 1);
    EXPECT_EQ(doc.PlayAndHear(), "/Gate 1;/Touch 0.5");
    // The toggle would still hold both under their new names, so the old ones get no end. It comes
    // when the toggle goes off, once from each module and under the new name.
    for (TSModul* module : {doc.button, doc.send}) module->SetName("Light");
    EXPECT_EQ(doc.PlayAndHear(), "");
    TurnByHand(toggle, 0);
    EXPECT_EQ(doc.PlayAndHear(), "/Light 0;/Light 0");
}

TEST(OscLinkThreads, OnlyModulesOfTheDocumentFollow) {
    OscDocument doc;
    TSModul* fader = doc.AddHeardFader();
    doc.Follow(fader, "/level");
    doc.Duplicate(fader->mpParent);
    EXPECT_EQ(CountFollowers(doc, "/level"), 2);
    doc.Undo();
    EXPECT_EQ(CountFollowers(doc, "/level"), 1);
    doc.Redo();
    // The original goes and its copy stays, so one follower is left. The undo must enter the
    // original again, or a message would no longer reach it.
    doc.Delete(fader->mpParent);
    EXPECT_EQ(CountFollowers(doc, "/level"), 1);
    doc.Undo();
    EXPECT_EQ(CountFollowers(doc, "/level"), 2);
    EXPECT_EQ(doc.Hear(OscBytes("/level", {1}))[0], 1);
}

TEST(OscLinkThreads, LinksAreSavedAndTheNextDocumentHasNone) {
    OscDocument doc, other;
    TSModul* fader = doc.AddHeardFader();
    fader->SetName("Cutoff");
    doc.Follow(fader, "/level");
    doc.SendToDesk(fader);
    doc.Follow(doc.Root(), "/all");
    // This target has no address, and its name must come through the file nevertheless.
    doc.ensemble.mCommandManager->Execute(new ConnectOscTargetCommand(doc.Root(), doc.osc.mTargets.Set("Lights", {})));
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 16, 1.0f);
    WriteEnsemble(doc.ensemble, stream);
    MemoryFile saved;
    // Reads the very memory that was written, up to where the writing stopped, so the first stream
    // has to outlive this one.
    saved.Attach(MemoryFile::kRead, const_cast<uint8_t*>(stream.GetBuffer()), stream.Tell());
    other.ensemble.Clear();
    ReadEnsemble(other.ensemble, saved);
    other.ensemble.UpdateModulesFull();

    // What a fader follows goes on to its targets, but not back to where it came from.
    EXPECT_EQ(other.Hear(OscBytes("/level", {1}))[0], 1);
    other.Play(64);
    EXPECT_EQ(other.peer.Heard(), "");
    // Another sender, so the desk is not where the value came from and must be told.
    OscPeer().Send(other.osc, OscBytes("/level", {0}));
    other.Play(128);
    EXPECT_EQ(other.peer.Heard(), "/Cutoff 0");
    EXPECT_TRUE(other.osc.mTargets.Find("Lights"));
    EXPECT_EQ(CountFollowers(other, "/all"), 1);
    // Reading a document is no step of the user's, although it makes links like those that
    // commands make.
    EXPECT_FALSE(other.ensemble.CanUndo());
    // The link of the root must go with its document, although each document has a root.
    other.ensemble.Clear();
    BuildDefaultEnsemble(other.ensemble);
    EXPECT_EQ(CountFollowers(other, "/all"), 0);
    EXPECT_FALSE(other.Root()->mpParamX->oscRecord);
}

TEST(OscLinkThreads, TheLatestHeardAddressesAreOfferedAndLeaveRoomForLinks) {
    OscDocument doc;
    MessageBoxes boxes;
    TEnsCom& connections = *doc.ensemble.mEnsCom;
    doc.Hear(OscBytes("/nothing", {}));
    for (int i = 0; i < 120; ++i) doc.Hear(OscBytes("/" + std::to_string(i), {1, 2, 3}));
    doc.ensemble.OnIdle();
    // 121 addresses came in and 101 entries are left. The newest is among them, with a 3 for its
    // three values, and an early one is gone.
    EXPECT_EQ(connections.oscAddressMap.size(), 101u);
    EXPECT_EQ(connections.oscAddressMap.at("/119")->mKind, 3);
    EXPECT_FALSE(connections.oscAddressMap.contains("/0"));
    TSModul* fader = doc.AddHeardFader();
    // 101 entries and 27 more make 128, so the last of these 28 finds no room. One box must do for
    // all of them, with the undo and the redo after it.
    for (int i = 0; i < 28; ++i) doc.Follow(fader, "/own" + std::to_string(i));
    doc.Undo();
    doc.Redo();
    EXPECT_EQ(boxes.shown.size(), 1u);
    EXPECT_EQ(boxes.LastText(), "Too many OSC connections (max. 128)");
}

// Cut, too long, nested and random packets, with non-numbers in every argument, for every listener.
TEST(OscLinkThreads, SurviveHostilePackets) {
    OscDocument doc;
    TSModul* fader = doc.AddHeardFader();
    TSModul* receive = doc.Add(ModuleType::kOscReceive, fader->mpParent);
    receive->SetGrowMin(10), receive->ApplyGrowMin();
    for (TSModul* module : {fader, fader->mpParent, receive, doc.Root()}) doc.Follow(module, "/in");
    // A fixed seed, so that a failure comes again at the same packet.
    std::mt19937 random(1);
    // For a string literal the size includes the zero at its end, so a zero byte can be picked as
    // well.
    const auto pick = [&](const auto& choices) { return choices[random() % std::size(choices)]; };
    const float numbers[] = {NAN, INFINITY, -INFINITY, 3e38f, -3e38f, 1e-40f, 0, 1, 3, 60, 248, 250, 251, 252};
    const char* addresses[] = {"/in", "/in", "/__PING", "/__PONG", "/__BPM", "/__REALTIME", "/other"};
    const OscTimeTag times[] = {0, 0, kOscAtOnce, kOscLatest, OscTimeTag{1} << 62};
    for (int32_t i = 0; i < 10000; ++i) {
        // Changes the state every 2000 packets, through 2, 3, 4, 0 and 1, so each gets its share
        // of bad packets.
        if (i % 2000 == 0) doc.osc.SetNetSyncState(static_cast<NetSyncState>((i / 2000 + 2) % 5));
        std::string bytes = random() % 2 ? OscBytes(pick(addresses), {pick(numbers)}, pick(times))
                                         : OscBytes(pick(addresses), {pick(numbers), pick(numbers), pick(numbers)});
        // Two of the eight numbers have no case and leave the packet whole, so good messages come
        // in between. The long ones have 4090 to 4101 bytes, on both sides of 4096, and the
        // "#time" ones have 23 to 25.
        switch (random() % 8) {
            case 0: bytes.resize(random() % bytes.size()); break;
            case 1: bytes.resize(4090 + random() % 12, static_cast<char>(random())); break;
            case 2: bytes = "#bundle\0\0\0\0\0\0\0\0\1\0\0\0"s + static_cast<char>(bytes.size()) + bytes; break;
            case 3: bytes[random() % bytes.size()] = pick("isfdb,/\xff"); break;
            case 4: std::generate(bytes.begin() + random() % bytes.size(), bytes.end(), std::ref(random)); break;
            case 5: bytes = ("#time\0\1\0"s + bytes + bytes).substr(0, 23 + random() % 3); break;
        }
        // A single bad number would stay in the sound from then on, so this stops at the first
        // packet that lets one in.
        ASSERT_TRUE(std::isfinite(doc.Hear(bytes)[63]));
        if (i % 16 == 0) doc.ensemble.OnIdle();
    }
    const AudioEngine& engine = *doc.ensemble.mAudioEngine;
    EXPECT_TRUE(engine.mTempo > 0 && engine.mTempo < 501 && std::isfinite(engine.mSongPosition));
    for (int i = 0; i < 600; ++i)
        doc.Hear(OscBytes("/in", {0}, kOscLatest));  // they fill the queue, and never come due
    // Messages that are due must still get through, although the queue is full of those that are
    // not.
    EXPECT_EQ(doc.Hear(OscBytes("/in", {0}))[0], 0);
    EXPECT_EQ(doc.Hear(OscBytes("/in", {1}))[0], 1);
}

// A lost end would be a note that never ends.
TEST(OscLinkThreads, NoKeyIsLostWhileLinksAreEdited) {
    OscDocument doc;
    TSModul *const fader = doc.AddHeardFader(), *const player = doc.Add(ModuleType::kInstrument),
                   *const count = doc.Add(ModuleType::kCounter, player),
                   *const gate = doc.Add(ModuleType::kGate, player);
    doc.MakeHeard(count, 0);
    // The counter hears each key that goes down, so a lost start shows in its number and a lost
    // end in the voice that is checked last.
    doc.Wire(gate, 0, count, 1);
    doc.Follow(player, "/keys");
    constexpr int kNotes = 100;
    {
        // The order matters, as the last one declared goes first: the thread that plays is joined
        // before the flag and the sound it uses are gone.
        const AudioThread audio(doc);
        std::atomic<bool> isOver = false;
        const std::jthread playing([&] {
            for (int i = 0; i < 2 * kNotes; ++i) {
                const float down = i % 2 ? 0 : 1;
                doc.peer.Send(doc.osc, OscBytes("/keys", {down, 60, down}));
                // Each message gets a block before the next is sent, so the keys are spread over
                // the edits and don't pile up in the queue.
                audio.AwaitBlocks(1);
            }
            isOver = true;
        });
        while (!isOver) {
            doc.Follow(fader, "/level");
            doc.Undo();
        }
    }
    // The sound thread has ended with the block above, so the document can be played from here
    // again.
    EXPECT_EQ(doc.Play(64)[0], kNotes);
    EXPECT_LT(player->mpInstr->GetVoiceNote(0), 0);
}

TEST(OscLinkThreads, AreEditedWhileMessagesPourInAndTheSoundRuns) {
    OscDocument doc;
    TSModul* fader = doc.AddHeardFader();
    doc.Follow(fader, "/level");
    doc.SendToDesk(fader);
    // Kept because the link is closed and opened again below, while the other thread goes on
    // sending to this number.
    const int32_t port = doc.osc.GetOpenPort();
    MemoryFile copy;
    copy.Create(MemoryFile::kReadWrite, 1 << 16, 1.0f);
    doc.Root()->CopyListToStream(copy, {fader->mpParent});
    const AudioThread audio(doc);
    // Seven of eight messages go to the followed address, with 1 and 0 in turn. The others are a
    // ping or an address nobody follows. Declared after the sound, this thread ends before it.
    const std::jthread pouring([&](std::stop_token stop) {
        for (int i = 0; !stop.stop_requested(); ++i, std::this_thread::yield())
            doc.peer.Post(port, OscBytes(i % 8 ? "/level" : i % 16 ? "/__PING" : "/new", {i % 2 * 1.0f}));
    });
    for (int i = 0; i < 20; ++i) {
        // Names of 1 to 191 characters, so the address that is sent changes its length while
        // messages go out.
        fader->SetName(std::string(i * 10 + 1, 'n'));
        // The same copy is read in every round, so it has to start from the front again.
        copy.Seek(0);
        doc.Root()->PasteFromStream(copy, true);
        doc.Wire(doc.Root()->mppChild[doc.Root()->mNumChildren - 1], 0, doc.Root()->mppChild[1], 1);  // switches it on
        // One undo for the wire and one for the paste, so every round starts from the same
        // document and one follower is left at the end.
        doc.Undo();
        doc.Undo();
        doc.ensemble.mCommandManager->Execute(new DisconnectOscTargetCommand(fader, doc.desk));
        doc.Undo();
        doc.osc.SetLocalIdentifier(std::to_string(i));
        doc.osc.SetNetSyncState(static_cast<NetSyncState>(i % 5));
        doc.ensemble.OnIdle();
        audio.AwaitBlocks(2);
        if (i % 5) continue;
        doc.osc.Stop();
        // Opened on the old port every fifth round, so that what pours in finds the link again.
        doc.osc.mLocalPort = port;
        doc.osc.start();
    }
    EXPECT_EQ(CountFollowers(doc, "/level"), 1);
}

// oscsend and oscdump were written by others, after the same standard.
TEST(OscLinkThreads, SpeakWithOtherPrograms) {
    OscDocument doc;
    TSModul* fader = doc.AddHeardFader();
    fader->SetName("Cutoff");
    doc.Follow(fader, "/level");
    const std::string send = "oscsend 127.0.0.1 " + std::to_string(doc.osc.GetOpenPort());
    ASSERT_EQ(std::system((send + " /level f 0.75").c_str()), 0) << "oscsend comes with liblo-tools";
    // The program is done when it has sent, not when the message is here, so the count of arrivals
    // has to be awaited before a block is played.
    ASSERT_TRUE(AwaitNetwork([&] { return doc.osc.mDatagramCount == 1; }));
    EXPECT_NEAR(doc.Play(64)[0], 0.75, 0.01);

    // The peer lives just for this line. It finds a free port and gives it up again, so that
    // oscdump can open it.
    const int32_t port = OscPeer().Address().port;
    doc.osc.mTargets.Set("Desk", OnThisMachine(port));
    doc.SendToDesk(fader);
    // The shell prints its own process number and is then replaced, so the number belongs to
    // timeout and the signal below has a known goal. The 30 seconds keep a silent oscdump from
    // blocking the test for ever.
    FILE* dump = popen(("echo $$; exec timeout 30 oscdump -L " + std::to_string(port)).c_str(), "r");
    char process[32] = "", line[256] = "";
    ASSERT_TRUE(fgets(process, sizeof process, dump));
    {
        // A datagram sent before anyone listens is lost, so the fader is turned again and again.
        // Meanwhile the test only waits for a line, and the document is played by this thread
        // alone.
        const std::jthread turning([&](std::stop_token stop) {  // until it has started and listens
            for (int i = 0; !stop.stop_requested(); ++i, doc.Play(4096)) TurnByHand(fader, i % 2 * 1.0f);
        });
        EXPECT_TRUE(fgets(line, sizeof line, dump));
    }
    // Comes before pclose, which waits until the program has ended.
    kill(std::atoi(process), SIGTERM);
    pclose(dump);
    EXPECT_THAT(line, testing::ContainsRegex(" /Cutoff f [01].000000"));
}
