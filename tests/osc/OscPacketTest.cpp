/*
 * Checks how OSC packets are written and read, and how a queue holds them until their time. Bytes
 * from OscBytes and OscWriter are compared with literals, and similar literals are read back
 * through OscPacket, OscMessage and DescribeOsc. The literals need their s suffix, because a plain
 * C string would end at its first zero byte.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "osc/OscErrors.h"
#include "support/sound/OscPeer.h"

using namespace std::string_literals;

TEST(OscPackets, AreWrittenByteForByte) {
    // The size 0x0c counts the message alone: 4 bytes of address, 4 of type tags and 4 of float.
    EXPECT_EQ(OscBytes("/a", {1}, kOscAtOnce), "#bundle\0\0\0\0\0\0\0\0\1\0\0\0\x0c/a\0\0,f\0\0\x3f\x80\0\0"s);
    // Four characters leave no room for the closing zero, so a whole further group of four
    // follows.
    EXPECT_EQ(OscBytes("/abc", {}), "/abc\0\0\0\0,\0\0\0"s);
    EXPECT_EQ(OscBytes("/a", {0, 0, 0}).substr(4, 8), ",fff\0\0\0\0"s);
}

TEST(OscPackets, AreNotWrittenBeyondTheirBuffer) {
    // 16 bytes of bundle head, 4 of size, 4 of address, 4 of tags, 8 for "text" and 4 of float
    // make 40, so a buffer of exactly 40 still suffices.
    for (size_t size = 0; size <= 40; ++size) {
        std::vector<char> buffer(size);
        OscWriter writer(buffer);
        writer.BeginBundle(kOscAtOnce);
        writer.BeginMessage("/a", 2);
        writer.WriteString("text");
        writer.WriteFloat(1);
        writer.EndElement();
        EXPECT_EQ(writer.IsFull(), size < 40) << size;
    }
}

TEST(OscPackets, YieldWhatIsWholeInThem) {
    const std::string bundle = "#bundle\0\0\0\0\0\0\0\0\1"s, a = "/a\0\0,i\0\0\xff\xff\xff\xfd"s;
    // With extra set, the element claims more bytes than follow it.
    const auto element = [](const std::string& bytes, int extra = 0) {
        return "\0\0\0"s + static_cast<char>(bytes.size() + extra) + bytes;
    };
    // A "!" stands where decoding or an argument fails. A bad message in a well-sized element
    // costs only itself, while a wrong or zero size ends the bundle and keeps what came before.
    const std::pair<std::string, const char*> cases[] = {
        {a, "/a -3"},
        {"/a\0\0,sf\0text\0\0\0\0\x3f\0\0\0"s, "/a 'text' 0.5"},
        {"/a\0\0"s, "/a"},
        {"/a\0\0,fff"s, "/a"},
        {"/a\0\0,f\0\0\0\0\0"s, "/a !"},
        {"/a\0\0,s\0\0text"s, "/a !"},
        {"/a\0\0,d\0\0\0\0\0\0\0\0\0\0"s, "/a !"},
        {"/a\0x,\0\0\0"s, "!"},
        {"/abc", "!"},
        {"", ""},
        {bundle.substr(0, 15), ""},
        {bundle + element(a) + element("/abc") + element(a), "/a -3;!;/a -3"},
        {bundle + element(a) + element(a, 1), "/a -3"},
        {bundle + element(a) + element(""), "/a -3"},
        {bundle + element(bundle + element(a)) + element(a), ""},
        {bundle + "\xff\xff\xff\xfc"s + a, ""},
    };
    for (const auto& [bytes, messages] : cases)
        EXPECT_EQ(DescribeOsc(bytes), messages) << testing::PrintToString(bytes);

    OscMessage message;
    message.Decode(a);
    // A read of the wrong type leaves the argument in place, so ReadNumber can still take it.
    EXPECT_THROW(message.ReadString(), OSC::TParseError);
    message.ReadNumber();
    EXPECT_THROW(message.ReadNumber(), OSC::TParseError);
}

TEST(OscPackets, TimeTagsStayInTheirRange) {
    EXPECT_EQ(OscPacket("#bundle\0\0\0\0\0\0\0\0\0"s, {}).GetTimeTag(), kOscAtOnce);
    EXPECT_EQ(OscPacket("#bundle\0"s + std::string(8, '\xff'), {}).GetTimeTag(), kOscLatest);
    // Seconds sit in the upper 32 bits: 2.5 * 2^32 is 0x280000000.
    EXPECT_EQ(SecondsToTimeTag(2.5), 0x280000000u);
    EXPECT_EQ(SecondsToTimeTag(-1), kOscAtOnce);
    EXPECT_EQ(SecondsToTimeTag(NAN), kOscAtOnce);
    EXPECT_EQ(SecondsToTimeTag(1e10), kOscLatest);
}

TEST(OscPackets, LeaveTheQueueByTimeThenByArrivalAndTheLatestMakesRoom) {
    OscTimeQueue queue(5);
    std::string order;
    const auto note = [&](const std::unique_ptr<OscPacket>& packet) {
        OscMessage message;
        if (packet && packet->NextMessage(message)) order += message.mAddress;
    };
    const std::pair<const char*, OscTimeTag> packets[] = {{"/a", 9}, {"/b", 3}, {"/c", 5}, {"/d", 3},
                                                          {"/e", 3}, {"/f", 9}, {"/g", 2}};
    for (const auto& [address, time] : packets)
        note(queue.Push(std::make_unique<OscPacket>(OscBytes(address, {}, time), OscNetAddress())));
    // Push hands back the packet that finds no room. /f ties with /a at 9 but came later, so it
    // goes first; /g at 2 then drives out /a.
    EXPECT_EQ(std::exchange(order, ""), "/f/a");
    while (auto packet = queue.PopDue(4)) note(packet);
    EXPECT_EQ(order, "/g/b/d/e");
    EXPECT_TRUE(queue.IsDue(5));
}
