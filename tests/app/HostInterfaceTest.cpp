// A small host lists, reads and sets what the program offers it.

#include <gtest/gtest.h>

#include "app/KalvoroAudioBridge.h"
#include "model/AudioPause.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "support/program/RunningProgram.h"

using ZA::AB::IInstrument;

// The fixture is itself the host: the callbacks note what the program reports in mHeard and
// mMoved, and the tests compare these with what they did.
class HostInterfaceThreads : public testing::Test, public IInstrument::Host {
protected:
    HostInterfaceThreads() { Listen(this); }
    // Takes the host away while the program still exists, so that it can't call a fixture that is
    // being destroyed.
    ~HostInterfaceThreads() override { Listen(nullptr); }
    void Listen(Host* host) {
        // Lasts until Listen returns, so the host is exchanged while the audio is paused.
        const AudioPause pause(&mProgram.App());
        mGuest.SetHost(host);
    }

    void OnProgramsChanged() override { mHeard += "programs "; }
    void OnProgramChanged() override { mHeard += "program "; }
    void OnParametersChanged() override { mHeard += "parameters "; }
    void OnParameterValueChanged(int32_t number, float /*value*/) override { mMoved = number; }

    RunningProgram mProgram;
    // Refers into mProgram, which therefore has to be declared before it.
    IInstrument& mGuest = *mProgram.App().mpAudioBridge->GetInstrument();
    std::string mHeard;
    int32_t mMoved = -1;
};

TEST_F(HostInterfaceThreads, ProgramsAreTheSnapshots) {
    mProgram.App().SetSnapMasterInstrument(mProgram.Root()->mpInstr->mChildInstruments[0]);
    const std::string name = mProgram.App().GetTargetInstrument()->GetSnapshotName(2).Text();
    EXPECT_EQ(mGuest.SetProgram(0, 2), 2);
    // Program -1 means the current one, here 2 after SetProgram; the renaming below reaches
    // snapshot 2 in the same way.
    EXPECT_EQ(mGuest.GetProgramName(0, -1, 64), name);
    mGuest.SetProgramName(0, -1, "Renamed");
    // The length counts a closing zero, so 4 leaves room for three letters.
    EXPECT_EQ(mGuest.GetProgramName(0, 2, 4), "Ren");
    // One report comes from SetProgram and one from the renaming; reading names reports nothing.
    EXPECT_EQ(mHeard, "program programs ");
    // None of these numbers has a snapshot: the name isn't taken, and SetProgram answers with 2,
    // which stays current.
    for (const int32_t missing : {100, 128, -7}) {
        mGuest.SetProgramName(0, missing, "Nothing");
        EXPECT_EQ(mGuest.GetProgramName(0, missing, 64), "<empty>");
        EXPECT_EQ(mGuest.SetProgram(0, missing), 2);
    }
}

TEST_F(HostInterfaceThreads, ParametersAreTheControls) {
    const int32_t count = mGuest.GetNumParameters(0);
    int32_t volume = 0;
    while (volume < count && !mGuest.GetParameterName(volume, 64).ends_with("Volume")) ++volume;
    // Without a match the loop ends at count, which is no valid parameter number.
    ASSERT_LT(volume, count);
    mProgram.display.KeyDown('Q');
    const double before = mProgram.Listen();
    mGuest.SetParameterForChannel(0, 0, volume, 0);
    mGuest.SetParameterForChannel(0, 1, volume, 1);  // there is one channel
    // The first stretch is left out of the measurement, as sound from before the change may still
    // be in it.
    mProgram.Listen();
    EXPECT_LT(mProgram.Listen(), before / 4);
    EXPECT_EQ(mGuest.GetParameterValue(volume, 0), 0);
    EXPECT_EQ(mMoved, -1);  // the host isn't told what it did itself

    IInstrument::ParameterProperties range;
    mGuest.GetParameterProperties(volume, range);
    EXPECT_FLOAT_EQ(std::stof(mGuest.GetParameterValueText(volume, 0)), range.minimum);
    // Neither 0 nor 1, so the last check shows that parsing really wrote the value.
    float value = 7;
    EXPECT_FALSE(mGuest.ParseParameterText(volume, "abc", value));
    EXPECT_TRUE(mGuest.ParseParameterText(volume, mGuest.GetParameterDisplay(volume, 1), value));
    EXPECT_FLOAT_EQ(value, 1);
    EXPECT_EQ(mGuest.GetParameterDisplay(count + 5, 1), "0.0");

    // Now the user moves the control, and unlike the host's own change above this one is reported.
    const TPoint knob = mProgram.Find(mProgram.FindModule("Volume"));
    mProgram.Drag(knob, knob - TPoint{0, 24});
    EXPECT_EQ(mMoved, volume);
    mProgram.App().mAutomationNaming = false;
    EXPECT_EQ(mGuest.GetParameterName(0, 8) + mGuest.GetParameterName(0, 3), "P0001001");
}

TEST_F(HostInterfaceThreads, PinsAreNamedInPairs) {
    // The name shrinks with the room, but the pair's number is never cut: 9 takes a shorter name,
    // 4 just holds "K5+6", and 3 gives nothing.
    for (const auto& [room, name] : {std::pair{32, "Kalvoro 5+6"}, {9, "Kalvo5+6"}, {4, "K5+6"}, {3, ""}}) {
        IInstrument::PinProperties pin;
        pin.maxNameLength = room;
        mGuest.GetOutputPinName(5, pin);
        EXPECT_EQ(pin.name, name);
    }
}

// Three parameters on two channels; the middle one exists for each.
TEST(HostInterface, TheTableNumbersEveryChannelOfAParameter) {
    struct Guest : IInstrument {
        Guest() { mUsesParameterTable = true; }
        int32_t GetNumChannels() override { return 2; }
        int32_t GetNumParameters(int32_t channel) override { return channel ? 0 : 3; }
        bool GetParameterProperties(int32_t number, ParameterProperties& properties) override {
            IInstrument::GetParameterProperties(number, properties);
            properties.isPerChannel = number == 1;
            properties.group = number - 1;
            return true;
        }
        int32_t GetProgram(int32_t) override { return 0; }
        int32_t SetProgram(int32_t, int32_t) override { return 0; }
        std::string GetProgramName(int32_t, int32_t, int32_t) override { return {}; }
        void SetProgramName(int32_t, int32_t, const std::string&) override {}
        float GetParameterValue(int32_t, int32_t) override { return 0; }
        std::string GetParameterName(int32_t, int32_t) override { return {}; }
        void SetParameterValue(int32_t, float, int32_t, int32_t) override {}
    } guest;
    // Pairs of parameter and channel. Parameter 1 takes numbers 1 and 2, which moves parameter 2
    // to number 3; number 4 is past the end and falls back to the first pair.
    const std::pair<int32_t, int32_t> expected[] = {{0, 0}, {1, 0}, {1, 1}, {2, 0}, {0, 0}};
    for (int32_t number = 0; number < 5; ++number) {
        std::pair<int32_t, int32_t> split;
        guest.SplitParameterNumber(number, split.first, split.second);
        EXPECT_EQ(split, expected[number]);
        // Numbers 0 to 3 come back as they were, and 4 was split into {0, 0}, which joins to 0.
        EXPECT_EQ(guest.JoinParameterNumber(split.first, split.second), number % 4);
    }
}
