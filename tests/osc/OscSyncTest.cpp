// Two documents as master and slave, through real sockets, in a time that the test moves.

#include <gtest/gtest.h>

#include <cmath>

#include "engine/AudioEngine.h"
#include "support/sound/OscPeer.h"

// One thread plays both sound cards: it processes whichever machine's block is due first, moves
// the shared wall time to that moment and carries the datagrams across by hand. Tests set the sync
// states, call Run and compare the slave's clock or song with the master's.
class OscSyncThreads : public testing::Test {
protected:
    // The references point into doc, so doc must stay the first member. The document's clock reads
    // the wall time by reference, so the atomic must outlive the machine.
    struct Machine {
        explicit Machine(const std::atomic<double>& wall) : doc([&wall](double) { return wall.load(); }) {}

        OscDocument doc;
        AudioEngine& engine = *doc.ensemble.mAudioEngine;
        OscClockSync& clock = doc.osc.mClockSync;
        int32_t frames = 0;
        double rate = 0, nextBlock = 0;  // of its sound card, by the wall clock
    };

    // The slave's card runs 0.01 % fast, which gains 0.1 ms per second, and its blocks of 384
    // against 512 frames keep shifting against the master's.
    OscSyncThreads() {
        mMaster.frames = 512, mMaster.rate = 44100;
        mSlave.frames = 384, mSlave.rate = 44100 * 1.0001;
        mSlave.doc.osc.SetTimeMaster(mSlave.doc.desk);
    }

    // Both send to their own peer. The test hands it over, so that it has arrived before the time goes on.
    void Run(double seconds) {
        // The machine with the earlier block goes next, the master on a tie. The block that begins
        // at or after the end is still played, so the time may overshoot by up to a block.
        for (const double end = mWall + seconds; mWall < end;) {
            const bool isMaster = mMaster.nextBlock <= mSlave.nextBlock;
            Machine& machine = isMaster ? mMaster : mSlave;
            mWall = machine.nextBlock;
            machine.nextBlock += machine.frames / machine.rate;
            // The buffer bounds the block size: no machine may have more than 1024 frames.
            float left[1024];
            float* outputs[] = {left};
            machine.engine.ProcessBlock(nullptr, outputs, 0, 1, machine.frames);
            for (const OscPeer::Datagram& datagram : machine.doc.peer.ReceiveAll()) {
                if (isMaster)
                    mCable.Send(mSlave.doc.osc, datagram.bytes);
                else
                    AskMaster(datagram);
            }
        }
    }
    // Takes a question of the slave to the master and the answer back to the port the question
    // came from. A wrong answer is posted before the right one, so a slave that took the first to
    // come would get a wrong time. The assertion leaves this method only, not Run.
    void AskMaster(const OscPeer::Datagram& request) {
        ++mRequests;
        mCable.Send(mMaster.doc.osc, request.bytes);
        for (const OscPeer::Datagram& reply : mCable.ReceiveAll()) {
            std::string forged = reply.bytes;  // an answer to another question, with another time
            forged[10] ^= 1, forged[16] ^= 1;
            for (const std::string& bytes : {forged, reply.bytes}) mCable.Post(request.port, bytes);
            ASSERT_TRUE(AwaitNetwork([&] { return mSlave.clock.HasReply(); }));
        }
    }

    // How far the slave's song is behind the master's, in seconds.
    double Lag() const {
        // A position grows by 0.4 per second for each beat per minute, 48 per second at 120, so
        // the division gives seconds. After a block the engine stands at its end, which is
        // nextBlock; subtracting that makes blocks of different lengths comparable. Both use the
        // master's tempo, so the slave's steering doesn't colour the result.
        const auto now = [this](const Machine& machine) {
            return machine.engine.mSongPosition / (0.4 * mMaster.engine.mTempo) - machine.nextBlock;
        };
        return now(mMaster) - now(mSlave);
    }

    // Stands above the machines because their clocks are built with a reference to it.
    std::atomic<double> mWall{0};
    Machine mMaster{mWall}, mSlave{mWall};
    OscPeer mCable;
    int32_t mRequests = 0;
};

TEST_F(OscSyncThreads, ATimeSlaveJumpsSteersAndNoticesWhenTheMasterGoes) {
    mMaster.doc.osc.SetNetSyncState(NetSyncTimeMaster);
    Run(2);
    mSlave.doc.osc.SetNetSyncState(NetSyncTimeSlave);
    Run(1.5);
    // After 1.5 seconds the slave isn't in step yet, and a time tag made now has to say "at once"
    // rather than a wrong time.
    EXPECT_TRUE(mSlave.clock.GetStatus().outOfRange);
    EXPECT_EQ(mSlave.clock.ToTimeTag(0), kOscAtOnce);
    EXPECT_TRUE(mMaster.clock.TakeLinkFlag());
    Run(15);
    EXPECT_TRUE(mSlave.clock.GetStatus().synchronised);
    EXPECT_NEAR(mMaster.clock.GetTime(), mWall, 1e-6);
    EXPECT_NEAR(mSlave.clock.GetTime(), mWall, 1e-4);  // left alone, it would be 1.5 ms ahead
    EXPECT_LT(mSlave.clock.GetSpeed(), 1);

    mMaster.doc.osc.SetNetSyncState(NetSyncOff);
    // The link outlives 5 seconds without answers and is gone after 8.
    Run(5);
    EXPECT_TRUE(mSlave.clock.GetStatus().link);
    Run(3);
    EXPECT_FALSE(mSlave.clock.GetStatus().link);
    mSlave.doc.osc.SetNetSyncState(NetSyncOff);
    mRequests = 0;
    Run(2);
    EXPECT_EQ(mRequests, 0);
}

TEST_F(OscSyncThreads, ATimeSlaveTakesTempoStartAndStop) {
    mMaster.doc.osc.SetNetSyncState(NetSyncTimeMaster);
    mMaster.doc.osc.SetTimeOffset(0.05);
    mMaster.engine.SetTempo(90, kGuiContext);
    Run(0.1);
    for (const float own : {120.0f, 130.0f}) {  // the master has told its tempo once, before anybody followed it
        mSlave.doc.osc.SetNetSyncState(NetSyncOff);
        mSlave.engine.SetTempo(own, kGuiContext);
        // Following afresh has to bring the tempo even though the master hasn't changed it since.
        mSlave.doc.osc.SetNetSyncState(NetSyncTimeSlave);
        Run(0.1);
        EXPECT_EQ(mSlave.engine.mTempo, 90);
    }
    mMaster.engine.SetTempo(100, kGuiContext);
    Run(2.5);
    EXPECT_EQ(mSlave.engine.mTempo, 100);
    // A position far from the master's, so that a slave that starts where it stands fails the
    // comparison of the lag.
    mSlave.engine.SetSongPosition(500, true, kGuiContext);
    mMaster.engine.SetSongPosition(0, true, kGuiContext);
    mMaster.engine.ClockStart(false, kGuiContext);
    Run(2);
    // With 512 frames at 44100 Hz a block lasts 11.6 ms, so a lag of about 38.4 ms is expected.
    EXPECT_NEAR(Lag(), 0.05 - mMaster.frames / mMaster.rate, 0.001);  // the offset counts from the block before
    mMaster.engine.ClockStop(kGuiContext);
    Run(0.1);
    EXPECT_FALSE(mSlave.engine.mClockRunning);
    mMaster.engine.ClockStart(false, kGuiContext);
    Run(0.1);
    EXPECT_TRUE(mSlave.engine.mClockRunning);
    // Two seconds at tempo 100 are about 80 steps, less the lag; above 75 the song has gone on
    // from the stop instead of from 0.
    EXPECT_GT(mSlave.engine.mSongPosition, 75);

    // The chosen master is another machine now; nothing is sent to it, for its port is unknown.
    mSlave.doc.osc.mTargets.Set("Desk", {0xCB007101, 0});
    mMaster.engine.SetTempo(140, kGuiContext);
    mMaster.engine.ClockStop(kGuiContext);
    Run(0.1);
    EXPECT_EQ(mSlave.engine.mTempo, 100);
    EXPECT_TRUE(mSlave.engine.mClockRunning);
}

TEST_F(OscSyncThreads, ANoteWhoseTimePassesWhileATimeSlaveRestsIsNotPlayedAfterwards) {
    TSModul* const player = mSlave.doc.Add(ModuleType::kInstrument);
    mSlave.doc.Follow(player, "/note");
    mSlave.doc.MakeHeard(mSlave.doc.Add(ModuleType::kGate, player), 0);
    mMaster.doc.osc.SetNetSyncState(NetSyncTimeMaster);
    mSlave.doc.osc.SetNetSyncState(NetSyncTimeSlave);
    Run(5);
    const auto send = [&](float kind, float note, double wait) {
        mCable.Send(mSlave.doc.osc, OscBytes("/note", {kind, note, kind}, SecondsToTimeTag(mWall + wait)));
    };
    const int32_t& note = player->mpInstr->mVoiceAllocator.mNote[0];
    send(1, 60, 0.3);
    send(0, 60, 0.6);
    send(1, 62, 2.5);
    mSlave.doc.osc.SetEnabled(false);
    // No block of the slave is due for 2 seconds, so the master plays alone. The first two
    // messages, 0.3 and 0.6 seconds ahead, fall in that gap; the one at 2.5 comes after it.
    mSlave.nextBlock += 2;
    Run(1.9);
    mSlave.doc.osc.SetEnabled(true);
    Run(0.3);
    EXPECT_EQ(note, VoiceAllocator::kNeverPlayed);
    Run(0.5);
    EXPECT_EQ(note, 62) << "Its time comes after the pause.";
}

TEST_F(OscSyncThreads, ATimeSlaveTakesEveryNoteAfterADropout) {
    mMaster.doc.osc.SetNetSyncState(NetSyncTimeMaster);
    mSlave.doc.osc.SetNetSyncState(NetSyncTimeSlave);
    Run(5);
    int32_t numNotes = 0;
    const auto count = [](void* notes, const OscMessage& message) {
        *static_cast<int32_t*>(notes) += message.mAddress == "/note";
        return false;
    };
    mSlave.doc.osc.mMessageListeners.Add(count, &numNotes);
    // Some 20 blocks are missed, while notes stamped 20 ms ahead keep coming and are late when the
    // sound returns.
    mSlave.nextBlock += 0.18;
    for (int32_t i = 0; i < 150; ++i) {  // its time jumps meanwhile
        mCable.Send(mSlave.doc.osc, OscBytes("/note", {1, 60, 1}, SecondsToTimeTag(mWall + 0.02)));
        Run(0.01);
    }
    Run(0.1);
    EXPECT_EQ(numNotes, 150);
    // The listener points to a local variable, while the document lives until the fixture goes.
    mSlave.doc.osc.mMessageListeners.Remove(count, &numNotes);
}

TEST_F(OscSyncThreads, AClockSlaveMovesOnWhileItsSoundRests) {
    mMaster.doc.osc.SetNetSyncState(NetSyncClockMaster);
    mSlave.doc.osc.SetNetSyncState(NetSyncClockSlave);
    Run(0.5);
    mMaster.engine.SetSongPosition(0, true, kGuiContext);
    mMaster.engine.ClockStart(false, kGuiContext);
    Run(3);
    EXPECT_NEAR(Lag(), 0, 0.02);
    mSlave.doc.osc.SetEnabled(false);
    // The sound is away for 1.3 seconds while the master's song runs on; a slave that stood still
    // would stay that far behind.
    mSlave.nextBlock += 1.3;
    Run(1.2);
    mSlave.doc.osc.SetEnabled(true);
    Run(3);
    EXPECT_NEAR(Lag(), 0, 0.02);
}

struct OscClockCase {
    int32_t masterFrames, slaveFrames;
    float tempo;
    double slaveRate, slaveDelay;  // of its sound card: against the master's, and how much later its blocks begin
};
class OscClockSlaveThreads : public OscSyncThreads, public testing::WithParamInterface<OscClockCase> {};

TEST_P(OscClockSlaveThreads, FollowsTheTicksWithinAMillisecond) {
    const OscClockCase& with = GetParam();
    mMaster.frames = with.masterFrames, mSlave.frames = with.slaveFrames;
    mSlave.rate = mMaster.rate * with.slaveRate, mSlave.nextBlock = with.slaveDelay;
    mMaster.doc.osc.SetNetSyncState(NetSyncClockMaster);
    mSlave.doc.osc.SetNetSyncState(NetSyncClockSlave);
    mMaster.engine.SetTempo(with.tempo, kGuiContext);
    Run(0.5);
    mMaster.engine.SetSongPosition(0, true, kGuiContext);
    mMaster.engine.ClockStart(false, kGuiContext);
    Run(20);
    // Twenty checks spread over 4 seconds, so that a slave that swings around the right place is
    // caught too.
    for (int32_t i = 0; i < 20; ++i, Run(0.2)) ASSERT_NEAR(Lag(), 0, 0.001);
    EXPECT_NEAR(mSlave.engine.mTempo, with.tempo, 0.1);
    EXPECT_EQ(mRequests, 0);
    mMaster.engine.ClockStop(kGuiContext);
    Run(0.1);
    EXPECT_FALSE(mSlave.engine.mClockRunning);
}

// At tempo 125 there are 50 ticks per second, one in 882 frames or two blocks of 441. At 180 there
// are 72, one in 612.5 frames, so a block of 1024 holds one or two.
INSTANTIATE_TEST_SUITE_P(Blocks, OscClockSlaveThreads,
                         testing::Values(OscClockCase{512, 384, 132, 1.0001, 0},
                                         OscClockCase{441, 441, 125, 1,
                                                      0.009},  // every tick at the same place of a block
                                         OscClockCase{64, 64, 132, 1.0001, 0},
                                         OscClockCase{1024, 1024, 180, 0.9999, 0.01}));  // several in a block

// With a long latency a dozen ticks and more arrive at the same sample.
TEST(OscClockThreads, ASlaveFollowsTicksThatComeInBursts) {
    constexpr int32_t kBurstFrames = 44100 / 4;
    for (const double tempo : {133.0, 180.0}) {
        OscDocument doc([](double) { return 0.0; });  // each burst comes just as its block begins
        const AudioEngine& engine = *doc.ensemble.mAudioEngine;
        doc.osc.SetNetSyncState(NetSyncClockSlave);
        doc.Play(kBurstFrames);
        const auto send = [&](float status) { doc.peer.Send(doc.osc, OscBytes("/__REALTIME", {status})); };
        send(AudioEngine::kClockStart);
        double position = 0;  // the master's
        for (int32_t burst = 0, sent = 0; burst < 80; ++burst, position += 0.4 * tempo / 4) {
            // A quarter second at 180 holds 18 ticks; sending up to 9 beyond the position puts the
            // master's place in the middle of the burst.
            for (; sent <= position + 0.4 * tempo / 8; ++sent)  // as many early as late
                send(AudioEngine::kClockTick);
            doc.Play(kBurstFrames);
        }
        EXPECT_NEAR(engine.mTempo, tempo, 3);
        EXPECT_NEAR(engine.mSongPosition, position, 2) << tempo;
    }
}
