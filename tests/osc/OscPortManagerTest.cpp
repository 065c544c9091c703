/*
 * Runs port managers against each other and against a bare peer on this machine, then checks what
 * they keep in the settings. Network input takes effect in steps: Play lets a document answer and
 * send, and OnIdle brings scan answers and finished name lookups into mTargets. A test therefore
 * has to make these calls before it looks at the result. The settings tests go through Configure
 * and Shutdown, often with several managers sharing one store.
 */
#include <gmock/gmock.h>

#include "gp/Settings.h"
#include "platform/Files.h"
#include "platform/SettingsFile.h"
#include "support/sound/OscPeer.h"

using namespace std::string_literals;

// Gives "name@address:port " for each active target, or "name@missing " without a usable address.
// The space after every entry lets tests append further entries to the text.
static std::string DescribeTargets(const TOSCPortManager& manager) {
    std::string text;
    for (const OscTarget* target : manager.mTargets.CollectActive()) {
        const OscNetAddress address = target->GetAddress();
        text += target->GetIdentifier() + "@" +
                (address.IsUsable() ? address.ToText() + ":" + std::to_string(address.port) : "missing") + " ";
    }
    return text;
}

TEST(OscManagerThreads, ATakenPortIsToldAndAFreedOneOpens) {
    OscDocument doc;
    TOSCPortManager second;
    second.mLocalPort = doc.osc.GetOpenPort();
    EXPECT_FALSE(second.start());
    EXPECT_THAT(second.GetStartError(), testing::HasSubstr(std::to_string(second.mLocalPort) + " is used"));
    doc.osc.Stop();
    EXPECT_TRUE(second.start());
    // 75536 is 65536 + 10000. Cut to 16 bits it would quietly open port 10000, so start has to
    // refuse it.
    doc.osc.mLocalPort = 75536;
    EXPECT_FALSE(doc.osc.start());
}

TEST(OscManagerThreads, AScanFindsTheOthersAndNotItself) {
    OscDocument a, b;
    // The bar separates the fields of a stored target, so it can't stay in a name and turns into
    // an underscore.
    b.osc.SetLocalIdentifier("Stage|left");
    a.osc.mTargets.Deactivate("Desk");
    a.osc.mPingAddresses = {OnThisMachine(a.osc.GetOpenPort()), OnThisMachine(b.osc.GetOpenPort())};
    // The second scan shows that a target found again isn't listed twice.
    for (uint64_t scan = 1; scan <= 2; ++scan) {
        a.osc.SendPing();
        ASSERT_TRUE(AwaitNetwork([&] {
            // Both documents have to play, since b's answer is needed as well as a's own.
            a.Play(64), b.Play(64);
            return a.osc.mDatagramCount == 3 * scan;  // its own question and two answers
        }));
        a.Play(64);
        a.ensemble.OnIdle();
        EXPECT_EQ(DescribeTargets(a.osc), "Stage_left@127.0.0.1:" + std::to_string(b.osc.GetOpenPort()) + " ");
    }
}

TEST(OscManagerThreads, TheLongestIdentifierFitsItsAnswerAndAnswersMakeFewRecords) {
    OscDocument doc([](double) { return 1.0; });  // the scan doesn't end
    doc.osc.SetLocalIdentifier(std::string(255, 'x'));
    doc.Hear(OscBytes("/__PING", {1}));
    doc.Play(64);
    // The name is cut from 255 to 233 characters, and the answer is still sent.
    EXPECT_EQ(doc.peer.Heard(), "/__PONG '" + std::string(233, 'x') + "'");
    const std::string impostor = "/__PONG\0,s\0\0Desk\0\0\0\0"s, nameless = "/__PONG\0,s\0\0\0\0\0\0"s;
    const auto hear = [&](const std::string& pong) {
        // A new peer sends from an address of its own, so an accepted answer named "Desk" would
        // move the existing target there.
        OscPeer().Send(doc.osc, pong);
        doc.Play(64);
        doc.osc.OnIdle();
        return doc.osc.mTargets.CollectActive().size();
    };
    hear(impostor);
    EXPECT_EQ(doc.desk->GetAddress(), doc.peer.Address()) << "nobody was asked";
    doc.osc.mPingAddresses.fill(doc.peer.Address());
    doc.osc.SendPing();
    // Now a scan is running, but an answer with an empty name still adds no target, and Desk
    // remains the only one.
    EXPECT_EQ(hear(nameless), 1u);
    // All 1100 numbers have four digits, so the same four zeros always end and pad the string.
    // They exceed the limit of 1024 records, which the list must not pass.
    for (int i = 1000; i < 2100; ++i) {
        doc.Hear("/__PONG\0,s\0\0"s + std::to_string(i) + "\0\0\0\0"s);
        doc.osc.OnIdle();
    }
    EXPECT_EQ(doc.osc.mTargets.CountRecords(), 1024u);
}

TEST(OscManagerThreads, ATypedLineBecomesAMessage) {
    OscDocument doc;
    std::string tooLong = "many";
    for (int i = 0; i < 60; ++i) tooLong += " 1";
    // Single spaces part the words, so a double space yields an empty string, but one at the end
    // yields nothing. A number ends at its second point, as 1.5.2 becomes 1.5, while 1e3 stays
    // text. An address is cut to 127 characters with its slash; a line with 60 arguments isn't
    // sent at all.
    const std::pair<std::string, std::string> cases[] = {
        {"synth/freq 440 abc", "/synth/freq 440 'abc'"},
        {"/go", "/go"},
        {"go ", "/go"},
        {"a  b", "/a '' 'b'"},
        {"n -0.5 1.5.2 1e3 -", "/n -0.5 1.5 '1e3' '-'"},
        {std::string(200, 'n'), "/" + std::string(126, 'n')},
        {tooLong, ""},
        {"", ""},
    };
    for (const auto& [line, message] : cases) {
        doc.osc.SendCommandLine(nullptr, line);
        doc.Play(64);
        EXPECT_EQ(doc.peer.Heard(), message);
    }
}

TEST(OscManagerThreads, APeerThatCannotBeReachedHoldsNobodyUp) {
    OscDocument doc;
    // 65536 has only zeros in its lower 16 bits, which are all that a port number has on the wire.
    OscTarget* refused = doc.osc.mTargets.Set("Refused", OnThisMachine(65536));  // the system won't send to port 0
    doc.osc.mTargets.Set("Missing", {});
    doc.osc.SendCommandLine(refused, "first");
    // Without a given target the line still reaches the peer, although one target refuses and
    // another has no address.
    doc.osc.SendCommandLine(nullptr, "second");
    doc.Play(64);
    EXPECT_EQ(doc.peer.Heard(), "/second");
}

TEST(OscManagerThreads, NothingPilesUpWhileTheSoundPauses) {
    OscDocument doc;
    // What is typed or arrives during the pause is dropped, not kept for later; only the second
    // question gets an answer.
    doc.ensemble.mEnsCom->SetOscSending(false);
    doc.osc.SendCommandLine(nullptr, "late");
    doc.peer.Send(doc.osc, OscBytes("/__PING", {}));
    doc.ensemble.mEnsCom->SetOscSending(true);
    doc.Play(128);
    EXPECT_EQ(doc.peer.Heard(), "");
    doc.Hear(OscBytes("/__PING", {}));
    doc.Play(64);
    EXPECT_THAT(doc.peer.Heard(), testing::StartsWith("/__PONG"));
}

// "127.1" is no dotted address of four numbers, so it takes a name's road, and no name server is asked for it.
TEST(OscManagerThreads, NamesAreLookedUpInTheBackground) {
    TOSCPortManager manager;
    manager.mTargets.SetHost("Deleted", "127.1", 9000);
    manager.mTargets.SetHost("Named", "127.1", 9001);
    manager.mTargets.Deactivate("Deleted");
    EXPECT_EQ(DescribeTargets(manager), "Named@missing ");
    // The address appears only after OnIdle has taken over the finished lookup. The deactivated
    // target must not come back with its own result.
    EXPECT_TRUE(AwaitNetwork([&] {
        manager.OnIdle();
        return DescribeTargets(manager) == "Named@127.0.0.1:9001 ";
    }));
    // The host stays as it was typed and isn't replaced by the number found for it.
    EXPECT_EQ(manager.mTargets.Find("Named")->GetPlace().host, "127.1");
}

// Gives each test a settings store of its own. The file is removed after the store is destroyed,
// so that anything written on closing goes too. Stored returns "none" for a key that doesn't
// exist, which tells it from an empty value.
class OscSettingsThreads : public testing::Test {
protected:
    void SetUp() override { CreateSettingsStore("Test"); }
    void TearDown() override {
        DestroySettingsStore();
        platform::RemoveFile(platform::UserSettingsPath());
    }
    static std::string Stored(const char* key) {
        std::string text;
        GlobalSettings().ReadString(key, "none", text);
        return text;
    }
};

TEST_F(OscSettingsThreads, ComeBackAlsoAfterARunWithoutOsc) {
    TOSCPortManager first, unused, third;
    first.Configure();
    EXPECT_EQ(first.GetLocalIdentifier(), "Generic-" + std::to_string(first.GetLocalAddress().address & 255));
    first.SetLocalIdentifier("Stage");
    first.mLocalPort = 10003;
    first.SetTimeOffset(0.25);
    for (int i = 1; i <= 9; ++i) first.mTargets.Set(std::to_string(i), OnThisMachine(i));
    first.SetTimeMaster(first.mTargets.Find("2"));
    first.SetNetSyncState(NetSyncTimeSlave);
    first.Shutdown();
    // This manager never called Configure, so its Shutdown must not write its defaults over what
    // the first one stored.
    unused.Shutdown();

    third.Configure();
    EXPECT_EQ(third.GetLocalIdentifier(), "Stage");
    EXPECT_EQ(third.mLocalPort, 10003);
    EXPECT_EQ(third.GetTimeOffset(), 0.25);
    // Eight targets come back from the settings; the ninth is lost, so it is added here to match
    // the first manager's list.
    EXPECT_EQ(DescribeTargets(third) + "9@127.0.0.1:9 ", DescribeTargets(first));
    EXPECT_EQ(third.GetTimeMaster(), third.mTargets.Find("2"));
    EXPECT_EQ(third.mClockSync.GetState(), OscClockSync::kSlave);

    third.SetNetSyncState(NetSyncOff);  // the master's name stays stored, and nobody follows it
    third.Shutdown();
    unused.Configure();
    EXPECT_EQ(unused.mClockSync.GetState(), OscClockSync::kOff);
}

TEST_F(OscSettingsThreads, KeepAHostWithoutAddress) {
    GlobalSettings().WriteString("OscTarget1", "A|127.0.0.1|1");
    GlobalSettings().WriteString("OscTarget2", "H|10001");
    GlobalSettings().WriteString("OscTarget3", "edited by hand");
    GlobalSettings().WriteString("OscTarget4", "P|127.0.0.1|75536");
    TOSCPortManager manager;
    manager.mTargets.Set("Named by a document", {});
    manager.Configure();
    // A line without a bar is skipped. "H|10001" has a name and a port but no host, and P's port
    // is beyond 65535, so both are kept without an address.
    EXPECT_EQ(DescribeTargets(manager), "Named by a document@missing A@127.0.0.1:1 H@missing P@missing ");
    manager.mTargets.Deactivate("A");
    manager.Shutdown();
    // Targets are numbered anew from 1, so H moves up into the place of A. Its empty middle field
    // keeps the port, and the old third key is erased.
    EXPECT_EQ(Stored("OscTarget1"), "H||10001");
    EXPECT_EQ(Stored("OscTarget3"), "none");
}

TEST_F(OscSettingsThreads, HoldTheHostsOfAllProgramsAsTheUserNamedThem) {
    GlobalSettings().WriteString("OscTarget1", "Both|localhost|1");
    GlobalSettings().WriteString("OscTarget2", "Old|127.0.0.1|2");
    TOSCPortManager first, second, third;
    first.Configure();
    second.Configure();
    // Both managers have loaded Old, but only the first removes it. The second must neither bring
    // it back at its Shutdown nor lose New, which it has never seen.
    first.mTargets.Deactivate("Old");
    first.SetHost("New", "127.1", 3);
    second.SetHost("Newer", "127.0.0.1", 4);
    first.Shutdown();
    second.Shutdown();
    // A run that changes nothing has to leave the stored list as it is.
    third.Configure();
    third.Shutdown();
    EXPECT_EQ(Stored("OscTarget1"), "Both|localhost|1");
    EXPECT_EQ(Stored("OscTarget2"), "New|127.1|3");
    EXPECT_EQ(Stored("OscTarget3"), "Newer|127.0.0.1|4");
    EXPECT_EQ(Stored("OscTarget4"), "none");
}
