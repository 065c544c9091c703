/*
 * Feeds short message sequences to a MidiGuests object and checks what Leave tells when a guest
 * goes by one port or by all.
 */
#include "platform/midi/MidiGuests.h"

#include <gtest/gtest.h>

// Who goes with a key or a pedal down has left something to let go, and only once.
TEST(MidiGuests, LeaveWhatTheyHold) {
    struct Case {
        uint8_t messages[3][3];
        bool leavesKeys;
    };
    const Case cases[] = {
        {{}, false},
        {{{0x93, 60, 100}}, true},
        {{{0x93, 60, 100}, {0x83, 60, 0}}, false},
        {{{0x93, 60, 100}, {0x93, 60, 0}}, false},
        {{{0x93, 60, 100}, {0x93, 62, 100}, {0x83, 60, 0}}, true},
        {{{0xB0, 64, 127}}, true},
        {{{0xB0, 64, 127}, {0xB0, 64, 0}}, false},
        {{{0x90, 64, 100}, {0xB0, 64, 0}}, true},
        {{{0xE0, 0, 127}, {0xD0, 90, 0}}, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        platform::MidiGuests guests;
        constexpr uint8_t kOther[] = {0x90, 72, 100};
        guests.Hear(128, 1, kOther);
        // Messages that a case leaves out are all zero and are heard too; they must not count as
        // something held.
        for (const auto& message : c.messages) guests.Hear(129, 1, message);
        // The first Leave names a port without a key down and must not use up what port 1 holds
        // for the next call.
        EXPECT_FALSE(guests.Leave(129, 0));
        EXPECT_EQ(guests.Leave(129, 1), c.leavesKeys);
        EXPECT_FALSE(guests.Leave(129, platform::MidiGuests::kAllPorts));
        EXPECT_TRUE(guests.Leave(128, platform::MidiGuests::kAllPorts));
    }
}
