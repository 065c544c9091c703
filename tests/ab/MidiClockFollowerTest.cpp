/*
 * Feeds a follower of MIDI clock ticks from a made-up clock and checks the tempo, song position
 * and flags it reports.
 */
#include "ab/MidiClockFollower.h"

#include <gtest/gtest.h>

using ZA::AB::TransportTimeInfo;

namespace {

// Ticks at a steady pace, one a block.
class Clock {
public:
    void Tick(int32_t count, int32_t milliseconds) {
        for (int32_t i = 0; i < count; ++i) {
            mTime += milliseconds;
            // 44 frames stand for a millisecond, close to 44100 a second.
            mPosition += milliseconds * 44;
            follower.BeginBlock(mPosition, milliseconds * 44);
            follower.ClockTick(mPosition + 1, milliseconds * 44, 1, mTime);
        }
    }
    MidiClockFollower follower;

private:
    int32_t mTime = 0;
    int32_t mPosition = 0;
};

TEST(MidiClockFollower, FindsAndLosesATempo) {
    Clock clock;
    clock.Tick(500, 25);
    // MIDI clock has 24 ticks to a quarter note, and 24 * 25 ms = 600 ms, which is 100 beats a
    // minute.
    EXPECT_NEAR(clock.follower.GetTimeInfo().tempo, 100, 0.1);
    EXPECT_EQ(clock.follower.GetTimeInfo().flags, 0x600);
    clock.Tick(10, 50);
    EXPECT_NE(clock.follower.GetTimeInfo().flags, 0);
    clock.Tick(1, 50);
    EXPECT_EQ(clock.follower.GetTimeInfo().flags, 0);
}

TEST(MidiClockFollower, TellsEachChangeOfTheTransportOnce) {
    Clock clock;
    clock.Tick(100, 25);
    clock.follower.Stop();
    EXPECT_EQ(clock.follower.GetTimeInfo().flags, 0x601);
    // Reading takes the lowest bit away, so calls of GetTimeInfo can't be added or moved here
    // freely.
    EXPECT_EQ(clock.follower.GetTimeInfo().flags, 0x600);
    clock.follower.SongPosition(0, 864);
    clock.follower.Start(0);
    EXPECT_EQ(clock.follower.GetTimeInfo().flags, 0);
    // This tick moves the position from 864 to 865, and 865 / 24 is about 36.04 quarter notes.
    clock.Tick(1, 25);
    const TransportTimeInfo& info = clock.follower.GetTimeInfo();
    EXPECT_EQ(info.flags, 0x603);
    EXPECT_NEAR(info.quarterNotes, 865 / 24.0, 0.1);
    EXPECT_EQ(clock.follower.GetTimeInfo().flags, 0x602);
}

}  // namespace
