/*
 * Sends MIDI messages through WinMidiDevice and a simulated MIDI system. Arrive hands bytes to an
 * input, the device writes short messages to the ring and calls OnMessage, and the tests compare
 * the collected copies. The fixture acquires and primes the device and opens input 1, so a test
 * starts with a working input and no open output.
 */
#include "ab/drivers/WinMidiDevice.h"

#include <gmock/gmock.h>

#include "support/TestMidi.h"

namespace {

using testing::ElementsAre;

class WinMidi : public testing::Test {
protected:
    WinMidi() {
        device.mpMidiRing = &ring;
        device.mpServerCallback = &callback;
        device.mpUserA = this;
        device.Acquire(true);
        device.Prime(true);
        Open(1, false);
    }

    int32_t Open(int32_t number, bool isOutput, bool open = true) {
        struct {
            int32_t count = 1;
            PortDescriptor port;
        } list;
        list.port.port = number;
        list.port.isOutput = isOutput;
        list.port.isActive = open;
        return device.SetProperty("PortDescription", &list, sizeof list);
    }

    static int32_t OnMessage(MidiMessageRecord* message, int32_t, void* test, void*) {
        // Up to four bytes lie in the record itself, longer messages behind the sysex pointer. The
        // bytes are copied at once, so the test doesn't depend on how long that memory lives.
        const uint8_t* bytes = message->length > 4 ? message->sysex : message->bytes;
        static_cast<WinMidi*>(test)->messages.emplace_back(bytes, bytes + message->length);
        static_cast<WinMidi*>(test)->last = *message;
        return 0;
    }

    TestMidi midi;
    MidiRing ring;
    MidiCallback callback = OnMessage;
    WinMidiDevice device;
    std::vector<std::vector<uint8_t>> messages;
    MidiMessageRecord last;
};

TEST_F(WinMidi, MessagesArriveWithPortAndTime) {
    // Active sensing, which is expected to leave no trace in the ring or in messages.
    midi.Arrive(1, {0xFE});
    midi.Arrive(0, {0x90, 1, 1});  // not open
    const uint64_t time = platform::MicroTicks() - 300;
    midi.Arrive(1, {0x90, 60, 100}, time);
    EXPECT_THAT(messages, ElementsAre(std::vector<uint8_t>{0x90, 60, 100}));
    EXPECT_EQ(ring.writePosition, 1);
    EXPECT_EQ(ring.entries[0].port, platform::GetMidiSource(1, 1));
    EXPECT_EQ(ring.entries[0].time, time);

    midi.Arrive(1, {0xC0, 7}, time + 60'000'000);  // from the future
    // A time that lies ahead is brought back to the present at the latest.
    EXPECT_LE(last.time, platform::MicroTicks());

    device.Prime(false);
    midi.Arrive(1, {0x80, 60, 0});
    // Two messages were written before; the note after Prime(false) adds none.
    EXPECT_EQ(ring.writePosition, 2);
}

TEST_F(WinMidi, TheOldestMessageIsOverwritten) {
    // One message more than the ring holds, so the last one lands in entry 0 and the next goes to
    // entry 1.
    for (int32_t i = 0; i <= MidiRing::kCapacity; i++) midi.Arrive(1, {0xB0, 1, static_cast<uint8_t>(i & 127)});
    EXPECT_EQ(ring.writePosition, 1);
    EXPECT_EQ(ring.entries[0].bytes[2], 0);
    midi.Arrive(1, {0xB0, 1, 99});
    EXPECT_EQ(ring.entries[1].bytes[2], 99);
}

TEST_F(WinMidi, SystemExclusiveComesWhole) {
    midi.Arrive(1, {0xF0, 1, 2, 3});
    // Real-time messages may interrupt a system exclusive one. The clock is passed on at once and
    // therefore comes first, while the parts are gathered until 0xF7.
    midi.Arrive(1, {0xF8});  // a clock between the parts
    midi.Arrive(1, {4, 5});
    midi.Arrive(1, {6, 0xF7});
    EXPECT_THAT(messages,
                ElementsAre(std::vector<uint8_t>{0xF8, 0, 0}, std::vector<uint8_t>{0xF0, 1, 2, 3, 4, 5, 6, 0xF7}));
    EXPECT_EQ(last.time, 0u);

    messages.clear();
    midi.Arrive(1, {0xF0});
    // 70 parts of 500 bytes are 35000 bytes, more than the device gathers. The whole message is
    // dropped, and the short one after it must not suffer.
    for (int32_t i = 0; i < 70; i++) midi.Arrive(1, std::vector<uint8_t>(500, 1));
    midi.Arrive(1, {0xF7});  // too long
    midi.Arrive(1, {0xF0, 9, 0xF7});
    EXPECT_THAT(messages, ElementsAre(std::vector<uint8_t>{0xF0, 9, 0xF7}));
}

TEST_F(WinMidi, WhatIsSentComesBackThroughTheCable) {
    ShortMidiMessage note{3, 1, {0x90, 64, 127}};
    device.SendMidi(&note);
    // The output isn't open yet, so nothing goes out.
    EXPECT_TRUE(messages.empty());
    ASSERT_EQ(Open(1, true), 0);
    device.SendMidi(&note);
    EXPECT_THAT(messages, ElementsAre(std::vector<uint8_t>{0x90, 64, 127}));
    // Ports that don't exist are passed over without an error.
    for (int32_t port : {-1, 2}) {
        note.port = port;
        EXPECT_EQ(device.SendMidi(&note), 0);
    }
    EXPECT_EQ(messages.size(), 1u);
}

}  // namespace
