/*
 * Runs a DeviceBridge against a fake sound card and fake MIDI ports and checks what is played,
 * stored and told to the user. Tests open a Player and then call RestoreDeviceSettings to get its
 * devices; Play makes the card ask for blocks, which end in Player::Process. ServeDevices is
 * called by hand where a lost device has to be noticed or reopened. Tests of remembering open one
 * Player after another on the same settings.
 */
#include "ab/DeviceBridge.h"

#include <gtest/gtest.h>

#include <mutex>

#include "ab/DeviceProperties.h"
#include "ab/ImpZSA.h"
#include "ab/drivers/DeviceTesting.h"
#include "gp/Settings.h"
#include "platform/SettingsFile.h"
#include "support/MessageBoxes.h"
#include "support/TestMidi.h"
#include "support/TestWaves.h"

namespace ZA::AB {
namespace {

// Plays a constant on its first output and notes the messages that it gets.
class Player : public ImpZSA {
public:
    // Closes while the members and overrides of Player still exist, as Process may be called until
    // then.
    ~Player() override { Close(); }
    void Process(float** inputs, float** outputs, int32_t numInputs, int32_t numOutputs, int32_t frames) override {
        float** mapped = MapOutputBuffers(outputs, numOutputs);
        // A slot without a channel has a null buffer. The constants tell the slots apart on the
        // card: 0.5 is 16384 in 16 bits, -0.25 is -8192.
        for (int32_t slot = 0; slot < 2; ++slot) {
            if (mapped[slot]) std::fill_n(mapped[slot], frames, slot == 0 ? 0.5f : -0.25f);
        }
        heardInput = MapInputBuffers(inputs, numInputs)[0] != nullptr;
        BridgeMidiEvent event;
        // `next` leads from offset to offset and ends the loop when negative. Three bytes are
        // printed whatever the message, so a lone FA reads "fa 00 00;".
        for (int32_t at = 0, next; at >= 0; at = next) {
            if (!GetMidiEvent(at, event, &next)) continue;
            char text[16];
            std::snprintf(text, sizeof text, "%02x %02x %02x;", event.bytes[0], event.bytes[1], event.bytes[2]);
            heard += text;
        }
    }
    bool AcceptsSampleRate(float) override { return true; }
    void GetInputChannelName(int32_t, TStr&) override {}
    void GetOutputChannelName(int32_t, TStr&) override {}
    int32_t GetNumInputs() override { return 16; }
    int32_t GetNumOutputs() override { return 16; }
    void SetSampleRate(float) override {}
    void OnDeviceMessage(const TStr& text) override { said += text.c_str() + std::string("|"); }

    std::string heard;  // MIDI
    std::string said;
    std::atomic<bool> heardInput = false;
};

class DeviceBridgeThreads : public testing::Test {
protected:
    void SetUp() override {
        // Removed before the store is made, so that choices of an earlier test aren't read back.
        platform::RemoveFile(platform::UserSettingsPath());
        CreateSettingsStore("Product");
    }
    void TearDown() override { DestroySettingsStore(); }

    static std::string Stored(const char* name) {
        std::string text;
        GlobalSettings().ReadString(name, "", text);
        return text;
    }
    // Both channels of the last frame.
    std::pair<int, int> Play(int32_t blocks = 3) {
        // Samples are interleaved, so the last two are the left and right of the final frame.
        mCard.Play(blocks * mCard.format.frames);
        return {mCard.played[mCard.played.size() - 2], mCard.played[mCard.played.size() - 1]};
    }

    TestWaves mCard;
    TestMidi mMidi;
};

TEST_F(DeviceBridgeThreads, FirstStartPlaysWithoutAQuestion) {
    Player player;
    player.Open(nullptr);
    EXPECT_TRUE(player.RestoreDeviceSettings());
    EXPECT_TRUE(player.IsAudioRunning());
    const auto [left, right] = Play();
    EXPECT_NEAR(left, 16384, 2);
    EXPECT_NEAR(right, -8192, 2);
    EXPECT_NE(Stored("AB AudioDevice"), "");
    EXPECT_EQ(player.GetBridge()->GetMappedChannel(false, 0), -1) << "listens unasked";
    mMidi.Arrive(1, {0x90, 60, 100}, platform::MicroTicks() - 100'000);
    Play();
    player.SetMute(true);
    EXPECT_EQ(player.heard, "90 3c 64;");
    EXPECT_EQ(Play(), std::pair(0, 0));
    EXPECT_EQ(player.said, "");
}

// Its inputs are no microphone that somebody has to allow.
TEST_F(DeviceBridgeThreads, FirstStartHearsTheInputsOfAServer) {
    const auto open = [](platform::StreamDriverClient& client) { return std::make_unique<TestDriver>(client); };
    // The driver list is global. EXPECT doesn't leave the test, so its last line gets to put the
    // list back.
    const auto before = std::exchange(platform::GetStreamDrivers(), {{"JACK", open}});
    Player player;
    player.Open(nullptr);
    EXPECT_TRUE(player.RestoreDeviceSettings());
    TestDriver::current->Run(64);
    EXPECT_TRUE(player.heardInput);
    platform::GetStreamDrivers() = before;
}

// The sound may pause for long: what was let go meanwhile counts, what was struck doesn't.
TEST_F(DeviceBridgeThreads, AfterAPauseComesWhatItLeaves) {
    Player player;
    player.Open(nullptr);
    player.RestoreDeviceSettings();
    // The same messages go through both kinds of pause: a muted client, whose card still plays
    // blocks, and a lost card, where ServeDevices has to take them in.
    for (const bool isUnplugged : {false, true}) {
        Play();
        player.heard.clear();
        if (isUnplugged) {
            mCard.Unplug();
            while (player.said.empty()) player.GetBridge()->ServeDevices();
        } else {
            player.SetMute(true);
        }
        const uint64_t past = platform::MicroTicks() - 1'000'000;
        const auto arrive = [&](std::vector<uint8_t> bytes) { mMidi.Arrive(0, bytes, past); };
        for (const uint8_t note : {60, 61, 62}) arrive({0x90, note, 100});
        arrive({0xFA});
        for (int i = 0; i < 3; ++i) {  // more than wait in a queue
            arrive({0x80, 60, 0});
            // A note-on with velocity 0 is a note-off in MIDI.
            arrive({0x90, 61, 0});
            for (int k = 0; k < 3000; ++k) arrive({0xB0, 1, static_cast<uint8_t>(k % 100)});
            for (int k = 0; k < 100; ++k) arrive({0xF8});
            isUnplugged ? player.GetBridge()->ServeDevices() : void(Play());
        }
        arrive({0xE0, 0, 64});
        EXPECT_EQ(player.heard, "");
        if (isUnplugged) {
            mCard.Unplug(false);
            player.GetBridge()->ServeDevices();
        } else {
            player.SetMute(false);
        }
        Play();
        // The 300 clocks (3 times 100) come as one message with their count in two bytes, low
        // first: 300 is 0x012C. Notes 60 and 61 are let go once each, though that arrived three
        // times; of the strikes, 62 included, nothing is left. Controller 1 keeps its last value,
        // 2999 % 100 = 99 = 0x63.
        EXPECT_EQ(player.heard, "fa 00 00;f8 2c 01;80 3c 00;80 3d 00;b0 01 63;e0 00 40;");
    }
}

TEST_F(DeviceBridgeThreads, AStartWithoutSoundIsNoChoice) {
    struct LateServer : TestWaves {
        std::vector<std::string> GetOutputs() override { return names; }
        int32_t GetDesktopOutput() override { return names.size() == 1 ? -1 : 2; }
        std::vector<std::string> names{platform::kSilentOutputName};
    } waves;
    Player player;
    player.Open(nullptr);
    DeviceBridge& bridge = *player.GetBridge();
    EXPECT_TRUE(player.RestoreDeviceSettings());
    EXPECT_FALSE(bridge.LeaveSilence());
    // Silence was not the user's choice, so saving must leave the name unset; a stored one would
    // pass for a choice at the next start.
    bridge.SaveDeviceSettings();  // as at the program's end
    EXPECT_EQ(Stored("AB AudioDevice"), "");

    waves.names = {platform::kSilentOutputName, "Card", "Desktop"};
    // Takes the desktop output, although "Card" comes before it in the list, and stores it at
    // once.
    EXPECT_TRUE(bridge.LeaveSilence());
    EXPECT_EQ(Stored("AB AudioDevice"), "MME Desktop");
    EXPECT_FALSE(bridge.LeaveSilence());
}

TEST_F(DeviceBridgeThreads, OffersOnlyRatesThatTheClientCanUse) {
    struct Choosy : Player {
        bool AcceptsSampleRate(float rate) override { return rate == 44100; }
    } player;
    player.Open(nullptr);
    player.RestoreDeviceSettings();
    DeviceBridge& bridge = *player.GetBridge();
    bridge.SetConversionEnabled(false);
    EXPECT_EQ(bridge.GetSampleRateList(bridge.GetAudioDevice()), std::vector{44100});
    bridge.SetConversionEnabled(true);
    EXPECT_EQ(bridge.GetSampleRateList(bridge.GetAudioDevice()), (std::vector{44100, 48000}));
    // Closed by hand: by the time ~Player does it, the override in Choosy is already gone.
    player.Close();
}

TEST_F(DeviceBridgeThreads, RemembersWhatWasChosen) {
    {
        Player player;
        player.Open(nullptr);
        player.RestoreDeviceSettings();
        DeviceBridge& bridge = *player.GetBridge();
        // Slot 0 goes to channel 1 and slot 1 to channel 0; -1 maps nothing. After the restart the
        // left channel therefore plays slot 1, which is -8192, and muting slot 0 silences the
        // right.
        const int32_t swapped[] = {1, 0, -1, 77};
        bridge.SetChannelMap(bridge.GetAudioDevice(), swapped, 4, true);
        bridge.SetDeviceSampleRate(bridge.GetAudioDevice(), 48000);
        bridge.SaveDeviceSettings();
        const std::string name = Stored("AB AudioDevice");
        using Value = platform::SettingsFile::Value;
        // Written straight to the file, past the store. The next save must write the name again
        // although the bridge's own choice hasn't changed.
        const Value other = {Value::kText, std::string("Another program's") + '\0'};
        platform::SettingsFile(platform::UserSettingsPath()).Write("Product", "AB AudioDevice", other);
        bridge.SaveDeviceSettings();
        EXPECT_EQ(Stored("AB AudioDevice"), name);
    }
    // Values out of range must not keep the other settings from being restored.
    GlobalSettings().WriteInt("AB OutputChannel 7", 1000);
    GlobalSettings().WriteInt("AB Latency", -5);
    Player player;
    player.Open(nullptr);
    EXPECT_TRUE(player.RestoreDeviceSettings());
    EXPECT_EQ(player.GetDeviceRate(), 48000);
    EXPECT_NEAR(Play().first, -8192, 2);
    player.SetChannelMute(true, 0, true);
    EXPECT_EQ(Play().second, 0);

    Player second;
    second.Open(nullptr);
    EXPECT_EQ(second.GetBridge()->GetMidiDevice(), -1) << "belongs to the first";
    GlobalSettings().WriteString("AB 1 AudioDevice", "nothing like it");
    second.RestoreDeviceSettings();
    EXPECT_NE(second.said, "");
}

TEST_F(DeviceBridgeThreads, TheChannelsAndTheMicrophoneOfACardStayChosenWhileTheyAreAway) {
    for (const char* run : {"all there", "some away", "back"}) {
        // The first letter picks the case: 'a' chooses the microphone and channels, 's' takes them
        // away, and 'b' must find them again without choosing.
        const bool isAway = run[0] == 's';
        mCard.inputs.assign(!isAway, "Microphone");
        mCard.outputs = isAway ? 2 : 8;
        Player player;
        player.Open(nullptr);
        player.RestoreDeviceSettings();
        DeviceBridge& bridge = *player.GetBridge();
        DeviceBridge::Setup setup = bridge.GetSetup();
        if (run[0] == 'a') {
            setup.input = GetInputDeviceList(setup.device).back();
            setup.inputMap[0] = 1;
            setup.outputMap[0] = 6;
        }
        // The new latency makes each run's setup differ from the stored one. What the middle run
        // saves must not replace the choice with the -1 that it sees.
        setup.latency += 10;
        bridge.TrySetup(setup);
        bridge.SaveDeviceSettings();
        EXPECT_EQ(bridge.GetMappedChannel(true, 0), isAway ? -1 : 6) << run;
        EXPECT_EQ(bridge.GetMappedChannel(false, 0), isAway ? -1 : 1) << run;
    }
}

TEST_F(DeviceBridgeThreads, AMidiPortIsKnownByItsNameWhateverItsNumber) {
    struct Midi : TestMidi {
        std::vector<std::string> GetInputs() override { return ports; }
        std::vector<std::string> GetOutputs() override { return ports; }
        std::vector<std::string> ports;
    } midi;
    // An earlier version knew the numbers only.
    GlobalSettings().WriteString("AB AudioDevice", "MME Card");
    for (int32_t port = 0; port < 32; ++port) {
        // By number, inputs 1 and from 4 on are open, and outputs 2 and 4.
        GlobalSettings().WriteInt(("AB MidiInPort " + std::to_string(port)).c_str(), port == 1 || port > 3);
        GlobalSettings().WriteInt(("AB MidiOutPort " + std::to_string(port)).c_str(), port == 2 || port == 4);
    }
    // A byte that isn't UTF-8, quotes, an equals sign and a line break must survive the settings
    // file. The part in brackets differs between runs and must not matter.
    const std::string odd = "Fl\xFCgel = \"1\"\n";
    // Equal names are told apart by their order: the first "Keys" stays open as an input and the
    // second closed, wherever they move. "New", a name not met before, opens as an input but not
    // as an output. "Was away" is the first port ever seen at number 4 and opens both ways, as the
    // numbers say.
    const struct {
        std::vector<std::string> ports;
        std::string inputs, outputs;  // '1': open
    } runs[] = {
        {{"Pads", "Keys", odd + "(4711:0)", "Keys"}, "0100", "0010"},
        {{"New", odd + "(95:0)", "Keys", "Keys"}, "1010", "0100"},
        {{"Keys"}, "1", "0"},
        {{"Keys", "Keys", "Pads", "New", "Was away"}, "10011", "00001"},
    };
    for (const auto& run : runs) {
        midi.ports = run.ports;
        Player player;
        player.Open(nullptr);
        player.RestoreDeviceSettings();
        std::string inputs, outputs;
        for (size_t port = 0; port < run.ports.size(); ++port) {
            inputs += player.GetBridge()->IsMidiPortOpen(false, port) ? '1' : '0';
            outputs += player.GetBridge()->IsMidiPortOpen(true, port) ? '1' : '0';
        }
        EXPECT_EQ(inputs + " " + outputs, run.inputs + " " + run.outputs) << run.ports[0];
        player.GetBridge()->SaveDeviceSettings();
    }
}

TEST_F(DeviceBridgeThreads, ComesBackWithItsDevice) {
    Player player;
    player.Open(nullptr);
    player.RestoreDeviceSettings();
    Play();
    // Playing stops without help from the test, but the user is told from ServeDevices, which is
    // therefore called until a message comes.
    mCard.Unplug();
    while (player.IsAudioRunning()) std::this_thread::yield();
    DeviceBridge& bridge = *player.GetBridge();
    while (player.said.empty()) bridge.ServeDevices();
    EXPECT_FALSE(player.IsAudioRunning());
    bridge.ServeDevices();
    EXPECT_FALSE(player.IsAudioRunning());
    mCard.Unplug(false);
    // The card is back but taken: the tries fail without a message box, and the first one after it
    // is free starts the sound again.
    mCard.isTaken = true;
    const MessageBoxes boxes;
    for (int i = 0; i < 3; ++i) bridge.ServeDevices();
    EXPECT_EQ(boxes.LastText(), "");
    mCard.isTaken = false;
    bridge.ServeDevices();
    EXPECT_TRUE(player.IsAudioRunning());
    EXPECT_NEAR(Play().first, 16384, 2);
}

}  // namespace
}  // namespace ZA::AB
