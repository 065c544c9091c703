// A reader who does what docs/guide.md says, with mouse and keys, from the first start on.

#include <gmock/gmock.h>

#include "app/Folders.h"
#include "app/decks/RecorderboxForm.h"
#include "app/osc/OscSetupDialog.h"
#include "app/snapshots/SnapshotMainForm.h"
#include "app/toolbars/ToolbarPanelForm.h"
#include "app/toolbars/ToolbarStructureForm.h"
#include "media/files/TAudioFile.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/BoxLayout.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"
#include "support/TestMidi.h"
#include "support/program/Guide.h"
#include "support/program/StructureUser.h"
#include "support/sound/MediaPatch.h"
#include "support/sound/OscPeer.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/properties/PropertiesSelectForm.h"

namespace {

using Tab = PropertiesSelectForm::ControlId;

// The MIDI cables are there before the program starts.
struct GuideThreads : testing::Test, TestMidi, StructureUser {
    // Virtual key codes count the function keys from F1 at 112, so F3 is 114.
    enum FunctionKey : int32_t { kF3 = 114, kF4 = 115, kF6 = 117 };

    GuideThreads() { guide::MoveLibrary(library); }
    // Checks at the end of each test of this fixture that the program had nothing to complain
    // about. It is an EXPECT because a destructor can't use ASSERT.
    ~GuideThreads() override { EXPECT_THAT(GetMessages(), testing::IsEmpty()); }

    void Press(int32_t form, int32_t control) { Click(FindControl(form, control)); }
    void Menu(TPoint point, const std::vector<std::string>& words) { guide::ChooseByWords(*this, point, words); }
    void Enter(int32_t form, int32_t control, const std::string& text) { guide::Enter(*this, form, control, text); }
    // Opens the menu, makes sure that it has one item, and clicks the menu itself, which can then
    // hit nothing else. The ASSERT leaves just this helper, not the test that calls it.
    void PickOnlyItem(int32_t form, int32_t control, const std::string& item) {
        Press(form, control);
        const ZA::PVX::PopupMenu& menu = FindControl<ZA::PVX::ButtonMenuControl>(form, control)->GetMenu();
        ASSERT_EQ(menu.GetItemCount(), 1);
        EXPECT_EQ(menu.GetItem(0)->text, item);
        Click(&menu);
    }

    // New modules go to the end of the children, so this is valid right after an insertion. The
    // shown structure must have at least one child.
    TSModul* Newest() { return Shown()->mppChild[Shown()->mNumChildren - 1]; }
    // Picks the module from the context menu at a free place of the structure, so the shown
    // structure must be the one that is to receive it.
    TSModul* Take(const std::string& group, const std::string& name, TPoint place) {
        Menu(At(place), {"Built-In Module", group, name});
        return Newest();
    }
    // Finds the port by the label a reader sees. A missing label throws, so a wire can't go to a
    // wrong input unnoticed.
    static int32_t Input(const TSModul* module, const std::string& label) {
        for (int32_t i = 0; i < module->mNumInPorts; ++i)
            if (module->mppInPort[i]->mLabel.Text() == label) return i;
        throw std::runtime_error("There is no input " + label + ".");
    }
    // Goes from the first output. Where another output is meant, the tests call Wire.
    void Join(const TSModul* from, const TSModul* to, const std::string& input) { Wire(from, 0, to, Input(to, input)); }
    // The control is made from the input's own menu, which also wires it, so the caller just gets
    // the new module back.
    TSModul* CreateControl(const TSModul* module, const std::string& input) {
        Menu(In(module, Input(module, input)), {"Create Control"});
        return Newest();
    }

    // Renders 8192 frames before it measures, so the level is that of the held note and not of its
    // first moment.
    double Play(int32_t key) {
        display.KeyDown(key);
        Record(8192);
        const double level = Listen();
        display.KeyUp(key);
        Tick();
        return level;
    }
    // A reference to the live value: tests copy it into a float before they change it.
    float& Cutoff() { return FindModule("Cutoff")->mpParamX->value; }
    // Up is towards smaller y. A negative number of pixels turns the knob down.
    void TurnUp(const TSModul* knob, int32_t pixels) { Drag(Find(knob), Find(knob) - TPoint{0, pixels}); }

    TRect WindowRect(const std::string& title) { return guide::GetScreenRect(FindWindow(title)); }
    // The ticks let the windows draw what has changed before the picture is taken.
    void Picture(const std::string& name, const TRect& rect) {
        Tick(3);
        guide::TakePicture(*this, name, rect);
    }
    // Keeps the window's upper part, so the picture has no empty space below the controls.
    void PictureProperties(const std::string& name, int32_t height) {
        TRect rect = WindowRect("Properties");
        rect.bottom = rect.top + height;
        Picture(name, rect);
    }
    void PictureStructure(const std::string& name) {
        // Grows to hold each box of the structure. The picture runs from the structure's origin to
        // 16 pixels beyond them.
        TRect boxes;
        for (const TSModul* child : std::span(Shown()->mppChild, Shown()->mNumChildren))
            boxes.Unite(GetBoxRect(*child));
        const TPoint from = At({}), to = At({boxes.right + 16, boxes.bottom + 16});
        // 4 pixels in from the corner is still 16 - 4 = 12 away from the nearest box, so the click
        // lands on empty ground.
        Click(to - TPoint{4, 4});  // nothing is selected
        Picture(name, {from.x, from.y, to.x, to.y});
    }
};

TEST_F(GuideThreads, Playing) {
    display.KeyDown('Q');
    // Sound and windows take turns, so the picture that follows shows the program with a note in
    // full course. The key stays down until it is taken.
    for (int32_t i = 0; i < 8; ++i) Listen(), Tick();
    EXPECT_GT(Listen(), 0.01);
    Picture("window", WindowRect("Panel"));
    display.KeyUp('Q');

    Show(FindModule("Poly Lead"));
    PictureStructure("structure");
}

TEST_F(GuideThreads, BuildingAnInstrumentAndGivingItASample) {
    Press(FormId::kPanelTools, ToolbarPanelForm::kStructure);
    // A click on the body selects the module, which the delete key then removes.
    Click(Body(FindModule("Poly Lead")));
    Key(platform::kDelete);
    Menu(At({116, 16}), {"Insert Instrument", "Empty Instrument"});
    TSModul* const instrument = Newest();
    // Both outputs are wired before the instrument has any content, while the structure around it
    // is still shown.
    for (const int32_t side : {0, 1}) Wire(instrument, side, Document().mAudioOutModule, side);
    DoubleClick(Body(instrument));
    ASSERT_EQ(Shown(), instrument);

    // An empty instrument comes with two children already, which take the left and the right
    // signal. They are fetched before more modules join them.
    const TSModul *left = instrument->mppChild[0], *right = instrument->mppChild[1];
    const TSModul* pitch = Take("MIDI In", "Note Pitch", {172, 32});
    const TSModul* gate = Take("MIDI In", "Gate", {64, 56});
    const TSModul* envelope = Take("LFO, Envelope", "ADSR", {172, 72});
    const TSModul* saw = Take("Oscillator", "Sawtooth", {300, 96});
    const TSModul* combiner = Take("Auxiliary", "Audio Voice Combiner", {616, 112});
    Join(pitch, saw, "P");
    Join(gate, envelope, "G");
    Join(envelope, saw, "A");
    // One signal goes through the combiner and from there to both sides.
    Wire(saw, 0, combiner, 0);
    for (const TSModul* side : {left, right}) Wire(combiner, 0, side, 0);
    // Without controls on these four inputs the envelope would have nothing to set its times and
    // level.
    for (const char* input : {"A", "D", "S", "R"}) CreateControl(envelope, input);
    const double plain = Play('Q');
    EXPECT_GT(plain, 0.01);

    const TSModul* filter = Take("Filter", "Multi 2-Pole", {492, 40});
    Join(saw, filter, "In");
    // The combiner's input had the saw until now and gets the filter's last output instead. Were
    // the saw still heard directly, turning the cutoff down could not halve the level below.
    Wire(filter, filter->mNumOutPorts - 1, combiner, 0);
    const TSModul* cutoff = CreateControl(filter, "P");
    CreateControl(filter, "Res");
    const double filtered = Play('Q');
    EXPECT_GT(filtered, 0.01);
    PictureStructure("guide-structure");

    Press(FormId::kStructureTools, ToolbarStructureForm::kPanel);
    const TRect panel = WindowRect("Panel");
    Picture("guide-panel", {panel.left, panel.top, panel.left + 720, panel.top + 192});
    // Turned down to hear the filter work, then up by the same amount, so the sampler later plays
    // through an open filter.
    TurnUp(cutoff, -100);
    EXPECT_LT(Play('Q'), filtered / 2);
    TurnUp(cutoff, 100);

    Show(instrument);
    // The sampler takes the saw's place between the same pitch, gate, envelope and filter, so the
    // rest of the instrument stays wired.
    Click(Body(saw));
    Key(platform::kDelete);
    const TSModul* sampler = Take("Sampler", "Sampler", {300, 96});
    Join(pitch, sampler, "P");
    Join(gate, sampler, "Trig");
    Join(envelope, sampler, "A");
    Join(sampler, filter, "In");
    Press(FormId::kStructureTools, ToolbarStructureForm::kPanel);
    // With no sample in its map the sampler must be silent. This also shows that nothing of the
    // saw is left.
    EXPECT_LT(Play('Q'), 1e-4);
    // 441000 frames easily outlast the 8192 that Play renders before it listens.
    TAudioFile::Save(library.Path("Tone.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, 441000)));
    // The file is dropped on the sampler's display in the panel, with the path as the system
    // writes it.
    display.DropFiles(Find(sampler), {library.native + "/Tone.wav"});
    Tick();
    EXPECT_GT(Play('Q'), 0.01);
    DoubleClick(Find(sampler));
    EXPECT_TRUE(FindForm(FormId::kMapHeader));
}

TEST_F(GuideThreads, TheMapEditor) {
    // The ensemble comes from the factory's folder, which stays where it is when the user's
    // library is moved.
    ASSERT_TRUE(App().OpenDocument(GetFactoryFolder(kEnsembleFolder).GetFolder() + "Grains.ens"));
    Tick(3);
    DoubleClick(Find(Root()->FindByType(ModuleType::kGrainCloud)));
    const TRect window = WindowRect("Sample Map Editor");
    Click(window.GetTopLeft() + TPoint{100, 164});  // the fourth sample
    Picture("guide-map", window);
}

TEST_F(GuideThreads, Properties) {
    constexpr int32_t kMax = 4;
    const TSModul* knob = FindModule("Cutoff");
    // The name stands 26 pixels above the knob's middle. A double click there opens the
    // properties.
    DoubleClick(Find(knob) - TPoint{0, 26});  // on its name
    Press(FormId::kPropertiesHeader, Tab::kFunction);
    PictureProperties("guide-properties", 220);
    Enter(FormId::kRangeKnob, kMax, "100");
    EXPECT_EQ(knob->GetRangeMax(), 100);
    // F4 closes the window again, after the entered value has reached the knob.
    Key(kF4);
    EXPECT_FALSE(FindWindow("Properties"));
}

TEST_F(GuideThreads, Snapshots) {
    // Moves the cutoff away from its stored value first, so the new snapshot differs from the one
    // before it.
    TurnUp(FindModule("Cutoff"), 20);
    const float mine = Cutoff();
    Key(kF6);
    // Appending leaves the new name open for editing, so the text typed next goes there and Enter
    // ends it.
    Press(FormId::kSnapshots, SnapshotMainForm::kAppend);
    Type("My Lead");
    Key(platform::kEnter);
    Picture("guide-snapshots", WindowRect("Snapshots"));
    // Moving the selection recalls at once: up gives the earlier snapshot's cutoff, down brings
    // back exactly the value that was stored.
    Key(platform::kUp);
    EXPECT_NE(Cutoff(), mine);
    Key(platform::kDown);
    EXPECT_EQ(Cutoff(), mine);
}

TEST_F(GuideThreads, Recording) {
    Key(kF3, platform::kCtrlDown);
    Enter(FormId::kRecorder, RecorderboxForm::kFileName, "First Take");
    // Record and then Pause, as both are needed before the take begins.
    for (const int32_t button : {RecorderboxForm::kRecord, RecorderboxForm::kPause}) Press(FormId::kRecorder, button);
    EXPECT_GT(Play('Q'), 0.01);
    Record(3 * 44100);
    Picture("guide-recorder", WindowRect("Recorder"));
    Press(FormId::kRecorder, RecorderboxForm::kStop);
    // The bound is what Play alone renders before it listens, 8192 frames of 4 bytes. The whole
    // take is far longer.
    EXPECT_GT(library.Read("home/ada/Documents/Kalvoro/Audio Files/First Take.wav").size(), 4 * 8192u);
}

TEST_F(GuideThreads, MidiLearn) {
    // Sends controller 21 on the first channel, stamped 50 milliseconds in the past so that it is
    // due at once. Listen lets the engine take it in and Tick the windows.
    const auto turn = [this](uint8_t value) {
        Arrive(0, {0xB0, 21, value}, platform::MicroTicks() - 50'000);
        Listen();
        Tick();
    };
    Menu(Find(FindModule("Cutoff")), {"MIDI Learn"});
    // Two values in turn, so the controller is seen to move. Learning ends by itself, and the
    // limit of 100 keeps a failure from hanging the test.
    for (int32_t tries = 0; tries < 100 && Document().IsMidiLearnOn(); ++tries) turn(10), turn(20);
    const float before = Cutoff();
    // Runs 21, 26 and so on up to 126. The next value, 131, still fits the type and ends the loop.
    for (uint8_t value = 21; value < 127; value += 5) turn(value);
    EXPECT_GT(Cutoff(), before);

    constexpr int32_t kActivate = 3;
    Menu(Find(FindModule("Cutoff")), {"\"Cutoff\" Properties"});
    Press(FormId::kPropertiesHeader, Tab::kConnections);
    Press(FormId::kMidiIn, kActivate);
    // With the connection switched off the controller's lowest value must do nothing. Otherwise
    // the cutoff would fall below where it was before.
    turn(0);
    EXPECT_GT(Cutoff(), before);
}

// The system picks the ports here.
TEST_F(GuideThreads, Osc) {
    using Id = OscSetupForm::ControlId;
    constexpr int32_t kSourceMenu = 12, kTargetMenu = 13;
    OscPeer desk;
    TOSCPortManager& osc = *Document().mOscManager;
    // Port 0 asks the system for a free one. It has to be set before the dialog switches the
    // connection on.
    osc.mLocalPort = 0;
    // Queued before the command, because the dialog holds Choose until it is closed. OK as the
    // last step is what lets the test go on.
    display.Then([&] {
        Press(FormId::kOsc, Id::kActivate);
        Enter(FormId::kOsc, Id::kRemoteIdentifier, "Desk");
        Enter(FormId::kOsc, Id::kRemoteAddress, "127.0.0.1");
        Enter(FormId::kOsc, Id::kRemotePort, std::to_string(desk.Address().port));
        // The entered partner is applied before OK, so that Desk is there to be chosen as a target
        // later.
        Press(FormId::kOsc, Id::kApplyRemote);
        Press(FormId::kOscButtons, OscSetupDialog::kOk);
    });
    Choose(Command::kShowOscSettings);

    const TSModul* knob = FindModule("Cutoff");
    Menu(Find(knob), {"\"Cutoff\" Properties"});
    Press(FormId::kPropertiesHeader, Tab::kConnections);
    PickOnlyItem(FormId::kConnections, kSourceMenu, "/Cutoff");
    const float before = Cutoff();
    desk.Send(osc, OscBytes("/Cutoff", {0.9f}));
    // The message is taken in while sound is rendered, so the knob is read after that.
    Listen();
    EXPECT_GT(Cutoff(), before);
    PickOnlyItem(FormId::kConnections, kTargetMenu, "Desk");
    PictureProperties("guide-connections", 372);
    Key(kF4);
    // Throws away what arrived so far, so the next message received comes from the turn of the
    // knob.
    desk.ReceiveAll();
    TurnUp(knob, -20);
    Listen();
    // The value goes out on a scale up to 1. Turned down from 0.9, it has to begin with 0.
    EXPECT_THAT(DescribeOsc(desk.Receive().bytes), testing::StartsWith("/Cutoff 0."));
}

}  // namespace
