// Two copies of the real program, each with its own screen, settings and port. Their document tells a desk what their
// clocks do. The program is named by KALVORO_PROGRAM.

#include <gtest/gtest.h>
#include <poll.h>

#include <cmath>
#include <map>

#include "engine/AudioEngine.h"
#include "gp/FileKind.h"
#include "model/files/EnsembleFile.h"
#include "support/TestFolder.h"
#include "support/TestXServer.h"
#include "support/sound/OscPeer.h"

namespace {

// Each copy has a folder, an X server and a port of its own, and its program reports to mDesk.
// Start writes the document and settings, launches the program and waits for its answer;
// afterwards keys typed into the window steer it, and mValues tells what it does. Those values
// change only while Await listens.
class ProgramCopy {
public:
    ~ProgramCopy() {
        // A program that was never started has process 0, and killing 0 would hit the test's own
        // process group.
        if (mProcess <= 0) return;
        kill(mProcess, SIGKILL);
        waitpid(mProcess, nullptr, 0);
    }

    // Needs no running partner: the other copy's port is fixed when that copy is constructed, so
    // both objects must exist before the first one starts.
    void Start(const char* program, float tempo, NetSyncState state, const ProgramCopy& other) {
        WriteDocument(tempo);
        std::ostringstream settings;
        settings << "[Kalvoro]\nOldSpacebarBehaviour = 1\nOscWasRunning = 1\nOscLocalIdent = \"Copy\"\n"
                 << "OscLocalPort = " << mPort << "\nOscNetSyncState = " << state << "\n"
                 << "OscTarget1 = \"Desk|127.0.0.1|" << mDesk.Address().port << "\"\n"
                 << "OscTarget2 = \"Other|127.0.0.1|" << other.mPort << "\"\nOscTimeMasterIdent = \"Other\"\n";
        mFolder.Write("zorvane-audio/settings.conf", settings.str());
        // The shell gets the program as $0, the folder as $1 and the display as $2. With exec the
        // program takes the shell's place, so mProcess is its own number and a kill reaches it.
        const char* const script =
            "export HOME=$1 XDG_CONFIG_HOME=$1 XDG_RUNTIME_DIR=$1 DISPLAY=$2 JACK_DEFAULT_SERVER=none$$ "
            "SDL_VIDEODRIVER=x11; unset PULSE_SERVER; exec \"$0\" \"$1/clock.ens\"";
        const char* const arguments[] = {"sh",   "-c", script, program, mFolder.native.c_str(), mDisplay.c_str(),
                                         nullptr};
        // The port is let go only now, since the program has to bind it itself.
        mPortHolder.reset();
        ASSERT_EQ(posix_spawnp(&mProcess, "sh", nullptr, nullptr, const_cast<char**>(arguments), environ), 0);
        // What is sent before the program has opened its port is lost, so the ping is repeated
        // until an answer comes.
        ASSERT_TRUE(Await([&] { return mAnswers; }, [&] { mDesk.Post(mPort, OscBytes("/__PING", {})); }));
    }

    // Space starts, Ctrl+Space stops: pressing them again does no harm, and a window that has just opened may miss one.
    bool SetRunning(bool on) {
        const std::string press =
            "DISPLAY=" + mDisplay +
            " timeout 10 xdotool search --onlyvisible --name '^Kalvoro' windowfocus key --window 0 " +
            (on ? "space" : "ctrl+space");
        // A failing key press is ignored, because a later round presses again; what the program
        // reports decides.
        return Await([&] { return IsRunning() == on; }, [&] { std::ignore = std::system(press.c_str()); });
    }

    // A value that hasn't been heard yet reads as 0, so a silent program counts as stopped.
    bool IsRunning() { return mValues["/running"] > 0; }
    float GetPosition() { return mValues["/position"]; }
    // The tempo arrives in beats per second: 140 comes as about 2.33.
    float GetTempo() { return mValues["/tempo"] * 60; }

    // Listens until the condition holds, and does something at once and again now and then meanwhile.
    bool Await(
        const std::function<bool()>& condition, const std::function<void()>& urge = [] {}) {
        // 6000 rounds of 10 ms give up after about a minute, and the urge comes about once a
        // second, first after the messages already here have been looked at.
        constexpr int32_t kPauseMs = 10, kRounds = 6000, kRoundsToUrge = 100;
        for (int32_t round = 0; round < kRounds; ++round, poll(nullptr, 0, kPauseMs)) {
            for (const OscPeer::Datagram& datagram : mDesk.ReceiveAll()) Hear(datagram.bytes);
            if (condition()) return true;
            if (round % kRoundsToUrge == 0) urge();
        }
        return false;
    }

private:
    void WriteDocument(float tempo) {
        OscDocument doc;
        TSModul* instrument = doc.Add(ModuleType::kInstrument);
        for (const auto& [type, name] : {std::pair(ModuleType::kStartStop, "running"),
                                         {ModuleType::kSongPosition, "position"},
                                         {ModuleType::kTempoInfo, "tempo"}}) {
            TSModul* send = doc.Add(ModuleType::kOscSend, instrument);
            send->mAlwaysActive = true;
            send->SetName(name);
            doc.Wire(doc.Add(type, instrument), 0, send, 0);
            doc.SendToDesk(send);
        }
        doc.ensemble.mAudioEngine->SetTempo(tempo, kGuiContext);
        RegisterStandardFileKinds();
        ZA::GP::FileName file(mFolder.Path("clock.ens"));
        file.SetKind(GetStandardFileKind(ZA::GP::kUnknownKind));
        WriteEnsembleFile(doc.ensemble, file);
        UnregisterFileKinds();
    }

    // One packet may hold several messages; the last number for an address wins.
    void Hear(const std::string& bytes) {
        OscPacket packet(bytes, {});
        for (OscMessage message; packet.NextMessage(message);) {
            if (message.mAddress == TOSCPortManager::kPongAddress) mAnswers = true;
            if (message.NextIsNumber()) mValues[std::string(message.mAddress)] = message.ReadNumber();
        }
    }

    TestFolder mFolder;
    TestXServer mScreen;
    std::string mDisplay = std::getenv("DISPLAY");
    std::unique_ptr<OscPeer> mPortHolder = std::make_unique<OscPeer>();  // keeps it free until the program starts
    // Read from the holder, so it must stay below it.
    int32_t mPort = mPortHolder->Address().port;
    OscPeer mDesk;
    pid_t mProcess = 0;
    bool mAnswers = false;
    std::map<std::string, float> mValues;
};

TEST(OscTwoCopies, TheSlaveTakesStartTempoAndStopInBothKindsOfSync) {
    const char* const program = std::getenv("KALVORO_PROGRAM");
    if (!program) GTEST_SKIP() << "KALVORO_PROGRAM names no program.";
    for (const auto& [leads, follows] :
         {std::pair(NetSyncTimeMaster, NetSyncTimeSlave), {NetSyncClockMaster, NetSyncClockSlave}}) {
        SCOPED_TRACE(leads == NetSyncTimeMaster ? "time sync" : "clock sync");
        ProgramCopy master, slave;
        ASSERT_NO_FATAL_FAILURE(master.Start(program, 140, leads, slave));
        ASSERT_NO_FATAL_FAILURE(slave.Start(program, 100, follows, master));
        for (const char* time : {"from the start", "after a stop"}) {
            SCOPED_TRACE(time);
            // Taken before the start, so that the second round needs fresh progress and isn't
            // content with the old position.
            const float before = slave.GetPosition();
            ASSERT_TRUE(master.SetRunning(true));
            ASSERT_TRUE(slave.Await([&] { return slave.IsRunning() && slave.GetPosition() > before + 48; }));
            // Its own document says 100, so 140 has to come from the master.
            ASSERT_TRUE(slave.Await([&] { return std::fabs(slave.GetTempo() - 140) < 1; })) << slave.GetTempo();
            ASSERT_TRUE(master.SetRunning(false));
            ASSERT_TRUE(slave.Await([&] { return !slave.IsRunning(); }));
        }
    }
}

}  // namespace
