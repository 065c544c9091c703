// The audio and MIDI settings in the running program.

#include <gmock/gmock.h>

#include "app/KalvoroAudioBridge.h"
#include "app/audiosetup/AudioSetupDialog.h"
#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/lists/ListControl2.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/TestMidi.h"
#include "support/program/RunningProgram.h"
#include "views/Command.h"

// Runs the whole program against a simulated sound card and operates its settings window with
// clicks. Results are read from the window, from the device bridge and from the sound that reaches
// the card.
class AudioSetupThreads : public testing::Test {
protected:
    using Dialog = AudioSetupDialog;
    using Card = SoundCardPage;

    void Restart() {
        // The old program has to end before the new one starts from the settings it leaves; a
        // plain assignment would build the new one first. Pointers into the old program are
        // invalid afterwards.
        mProgram.reset();
        mProgram = std::make_unique<RunningProgram>(RunningProgram::kWithLastSettings);
    }
    // The steps are queued first, because the command returns only when the window has closed,
    // which the click on the given button brings about.
    void InWindow(Dialog::ControlId button, const std::function<void()>& steps) {
        mProgram->display.Then([&] {
            steps();
            mProgram->Click(mProgram->FindControl(FormId::kAudioButtons, button));
        });
        ASSERT_TRUE(mProgram->Choose(Command::kShowAudioMidiSettings));
        EXPECT_FALSE(mProgram->FindWindow("Audio Setup"));
    }
    void Turn(Dialog::ControlId page) { mProgram->Click(mProgram->FindControl(FormId::kAudioPages, page)); }
    void Pick(Card::ControlId menu, int32_t row) {
        // Menu answers count from 1 and rows from 0, so row 1 is answer 2. The answer must be
        // waiting before the click opens the menu.
        mProgram->display.Answer(platform::DialogRequest::kMenu, row + 1);
        mProgram->Click(mProgram->FindControl(FormId::kSoundCard, menu));
    }
    std::string Shown() {
        std::string text;
        for (const int32_t id : {Card::kInterfaceName, Card::kDeviceName, Card::kInputName, Card::kRateText})
            text += mProgram->FindControl<ZA::PVX::LabelControl>(FormId::kSoundCard, id)->GetText() + ";";
        return text;
    }
    // What the row's second cell says afterwards.
    std::string ClickRow(int32_t form, int32_t id, int32_t row) {
        const auto& list = *mProgram->FindControl<ZA::PVX::ListControl2>(form, id);
        // The cell's corner counts from that of the list, so both are added before the conversion
        // to the screen; 4 more pixels lead into the cell.
        TPoint point = list.GetRect().GetTopLeft() + list.GetCellRect(row, 0).GetTopLeft() + TPoint{4, 4};
        list.PointToScreen(point);
        mProgram->Click(point);
        return list.GetCellText(row, 1);
    }
    ZA::AB::DeviceBridge::Setup Playing() { return mProgram->App().mpAudioBridge->GetBridge()->GetSetup(); }

    // Declared before the program, so that it is there first and goes last.
    TestMidi mMidi;
    std::unique_ptr<RunningProgram> mProgram = std::make_unique<RunningProgram>();
};

TEST_F(AudioSetupThreads, ChoicesPlayAndAreKeptUnlessCancelled) {
    mProgram->display.KeyDown('Q');
    InWindow(Dialog::kOk, [&] {
        EXPECT_EQ(Shown(), "Alsa;Card;no device;44100;");
        Pick(Card::kDevice, 1);
        Pick(Card::kInput, 1);
        Pick(Card::kRate, 1);
        const TPoint handle = mProgram->Find(mProgram->FindControl(FormId::kSoundCard, Card::kLatency)) - TPoint{80, 0};
        mProgram->Drag(handle, handle + TPoint{8, 0});
        Turn(Dialog::kRouting);
        mProgram->display.Answer(platform::DialogRequest::kMenu, 1);
        ClickRow(FormId::kRouting, RoutingPage::kSlots, 1);  // not connected
    });
    EXPECT_GT(mProgram->Listen(), 0.01);
    const int32_t latency = Playing().latency;
    EXPECT_GT(latency, 20);
    // The first round checks the program in which the choices were made, the second one that was
    // started anew from the stored settings. Both pick other values and cancel, so Cancel must
    // restore the card and store nothing.
    for (int run = 0; run < 2; ++run) {
        InWindow(Dialog::kCancel, [&] {
            EXPECT_EQ(Shown(), "Alsa;Other;Microphone;48000;");
            Pick(Card::kDevice, 0);
            Pick(Card::kRate, 0);
        });
        EXPECT_EQ(mProgram->card.format.rate, 48000);
        EXPECT_EQ(mProgram->Document().mSampleRate, 48000);  // in tune
        EXPECT_EQ(Playing().latency, latency);
        EXPECT_EQ(Playing().inputMap[1], 1);
        EXPECT_EQ(Playing().outputMap[1], -1);
        EXPECT_TRUE(mProgram->App().IsAudioRunning());
        EXPECT_EQ(mProgram->LastMessage(), "");
        Restart();
    }
}

TEST_F(AudioSetupThreads, ADocumentOfAnotherSoundCardIsInTime) {
    const TestFolder folder;
    TEnsemble& document = mProgram->Document();
    const auto setRate = [&](int32_t rate) {
        const EngineHold hold(document);
        document.mSampleRate = rate;
    };
    mProgram->display.Answer(platform::DialogRequest::kSaveFile, 0, folder.native + "/other.ens");
    // The file gets the rate of another card. The document returns to 44100 before it opens the
    // file, whose 48000 must not win.
    setRate(48000);
    mProgram->Choose(Command::kSaveAs);
    setRate(44100);
    mProgram->display.Answer(platform::DialogRequest::kOpenFile, 0, folder.native + "/other.ens");
    mProgram->Choose(Command::kOpen);
    EXPECT_EQ(document.mSampleRate, 44100);
    // 44100 / 400 gives 110.25 samples per control tick; the rate in the file would give 120.
    EXPECT_FLOAT_EQ(document.mAudioEngine->mSamplesPerControlTick * 400, 44100);
    EXPECT_FLOAT_EQ(document.mAudioEngine->mInvRate * 44100, 1);
}

TEST_F(AudioSetupThreads, AChoiceThatFailsIsToldOnceAndTakenBack) {
    InWindow(Dialog::kOk, [&] {
        Pick(Card::kInterface, 0);  // there is no such server
        EXPECT_THAT(mProgram->GetMessages(), testing::ElementsAre(testing::HasSubstr("Jack")));
        mProgram->card.takenOutput = 1;
        Pick(Card::kDevice, 1);
        EXPECT_EQ(Shown(), "Alsa;Card;no device;44100;");
    });
    EXPECT_EQ(mProgram->GetMessages().size(), 2u);
    mProgram->display.KeyDown('Q');
    EXPECT_GT(mProgram->Listen(), 0.01);
}

TEST_F(AudioSetupThreads, AMissingDeviceIsWaitedForUntilAnotherIsChosen) {
    ZA::AB::DeviceBridge& bridge = *mProgram->App().mpAudioBridge->GetBridge();
    InWindow(Dialog::kOk, [&] { Pick(Card::kDevice, 1); });
    // Card stands in while Other is taken. Ok with nothing but a MIDI change must not make Card
    // the user's choice, so Other comes back once it is free. Picking Card by hand in the second
    // round ends the waiting.
    for (const bool isChosen : {false, true}) {
        mProgram->card.takenOutput = 1;
        bridge.RestoreDeviceSettings();
        InWindow(Dialog::kOk, [&] {
            EXPECT_EQ(Shown(), "Alsa;Card;no device;44100;");
            if (isChosen) Pick(Card::kDevice, 0);
            Turn(Dialog::kMidi);
            // Used as a row, isChosen is 0 or 1, so each round turns on a port that is still off.
            EXPECT_EQ(ClickRow(FormId::kMidiPorts, MidiPortsPage::kOutputPorts, isChosen), "on");
        });
        mProgram->card.takenOutput = -1;
        bridge.ServeDevices();
        InWindow(Dialog::kCancel,
                 [&] { EXPECT_EQ(Shown(), isChosen ? "Alsa;Card;no device;44100;" : "Alsa;Other;no device;44100;"); });
        EXPECT_TRUE(bridge.IsMidiPortOpen(true, isChosen));
    }
}

// What comes back while the window is open was not deselected by the user.
TEST_F(AudioSetupThreads, OkWithoutAChoiceStoresNone) {
    ZA::AB::DeviceBridge& bridge = *mProgram->App().mpAudioBridge->GetBridge();
    InWindow(Dialog::kOk, [&] { Pick(Card::kInput, 1); });
    mProgram->card.inputs.clear();
    bridge.RestoreDeviceSettings();
    InWindow(Dialog::kOk, [&] {
        EXPECT_EQ(Shown(), "Alsa;Card;no device;44100;");
        // The microphone returns after the window has opened without it. Ok must leave the stored
        // input alone, or the next restore would not find it.
        mProgram->card.inputs = {"Microphone"};
    });
    bridge.RestoreDeviceSettings();
    InWindow(Dialog::kOk, [&] { EXPECT_EQ(Shown(), "Alsa;Card;Microphone;44100;"); });
}

TEST_F(AudioSetupThreads, APortServesOneChannel) {
    InWindow(Dialog::kOk, [&] {
        Turn(Dialog::kRouting);
        // The first entry is "not connected", so the third is the second port. The second channel
        // had that port and loses it.
        mProgram->display.Answer(platform::DialogRequest::kMenu, 3);
        EXPECT_EQ(ClickRow(FormId::kRouting, RoutingPage::kSlots, 0), "2: Card 2");
    });
    EXPECT_FALSE(mProgram->App().IsOutputChannelActive(1));
    mProgram->display.KeyDown('Q');
    // The first port has no channel left, so it must be exactly silent; the sound is on the port
    // with index 1.
    EXPECT_EQ(mProgram->Listen(), 0);
    EXPECT_GT(std::ranges::max(mProgram->Record(2048, 1)), 0.01);
}

TEST_F(AudioSetupThreads, MidiGoesThroughThePortsThatAreOn) {
    InWindow(Dialog::kOk, [&] {
        Turn(Dialog::kMidi);
        EXPECT_EQ(ClickRow(FormId::kMidiPorts, MidiPortsPage::kInputPorts, 0), "");
        EXPECT_EQ(ClickRow(FormId::kMidiPorts, MidiPortsPage::kOutputPorts, 1), "on");
    });
    for (int run = 0; run < 2; ++run) {
        // Dated 50 ms back, so the note is already due and the silence comes from the port being
        // off.
        mMidi.Arrive(0, {0x90, 60, 100}, platform::MicroTicks() - 50'000);
        EXPECT_LT(mProgram->Listen(), 1e-4);
        EXPECT_EQ(mProgram->App().GetMidiInPortName(0), "invalid");
        mProgram->Document().SendMidiNoteOn(-1, 0, 60, 100);  // to all ports; the cable leads back
        double level = 0;
        // The note travels out and back in its own time, so this listens up to 100 times and stops
        // at the first sound.
        for (int tries = 0; tries < 100 && level < 0.01; ++tries) level = mProgram->Listen();
        EXPECT_GT(level, 0.01);
        Restart();
    }
}

// The ensemble itself hears the keyboard too, and before its instruments.
TEST_F(AudioSetupThreads, AKnobLearnsTheControllerThatIsTurned) {
    TSModul* const knob = mProgram->FindModule("Cutoff");
    mProgram->Click(mProgram->Find(knob));
    mProgram->Document().SetModifiedOutsideHistory(false, true);
    ASSERT_TRUE(mProgram->Document().IsUnmodified());
    mProgram->Choose(Command::kToggleMidiLearn);
    for (int tries = 0; tries < 100 && mProgram->Document().IsMidiLearnOn(); ++tries) {
        // A control change of controller 21 from 10 to 20, repeated until learning switches itself
        // off, for at most 100 rounds.
        for (const uint8_t value : {10, 20}) mMidi.Arrive(0, {0xB0, 21, value}, platform::MicroTicks() - 50'000);
        mProgram->Listen();
        mProgram->Tick();
    }
    EXPECT_TRUE(knob->mStateBits & TSModul::kRemote);
    EXPECT_EQ(knob->GetNoteNumber(), 21);
    EXPECT_FALSE(mProgram->Document().IsUnmodified());
}
