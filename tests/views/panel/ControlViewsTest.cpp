/*
 * Places modules with a panel view in an instrument, feeds them constant signals, and judges them
 * by their pixels, their records and their outputs. Add and Feed build the structure, Start opens
 * the window and plays once, and Set, Tick and Play carry later changes to the screen. Many tests
 * compare a look or a set of places before and after an action that must not matter, such as
 * saving and opening, locking, undoing, or making the view anew. Modules and records belong to the
 * document, so pointers must be fetched again after it has been opened again.
 */
#include <array>
#include <cmath>
#include <fstream>

#include "media/tables/TRealArray.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/CtrlViewDataCommands.h"
#include "model/records/EntryCommands.h"
#include "model/records/InstrData.h"
#include "model/records/LampViewData.h"
#include "model/records/ListCtrlData.h"
#include "model/records/MacroData.h"
#include "model/records/MouseareaCtrlData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/PanelStyles.h"
#include "model/records/TArrayViewParams.h"
#include "model/records/TextCtrlData.h"
#include "support/TestPanel.h"
#include "support/sound/AudioThread.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

namespace {

// Four frames of 24 x 24, each in a colour of its own.
int32_t MakeFrames() {
    auto picture = std::make_unique<ZA::UIA::Picture>();
    picture->Resize(24, 96);
    // Frame i has the colour 0x204080 + i * 0x402000, so the frames are 0x204080, 0x606080,
    // 0xA08080 and 0xE0A080, and one pixel tells which of them is shown.
    for (uint32_t i = 0; i < 4; ++i) picture->FillRect(0, 24 * i, 24, 24, 0xFF204080 + i * 0x402000);
    picture->SetFrameCount(4);
    // The caller holds the picture by the returned id, and releases it after a module has taken it
    // over.
    return GetUserPictures().Add(std::move(picture), "frames");
}

struct ControlViews : PanelTest {
    TSModul* instrument = doc->Instrument(1);

    // Gives a new module what it needs to show something: texts, a picture with frames, or a
    // table, depending on what it can hold.
    TSModul* Add(int32_t type) {
        TSModul* module = doc->Add(type, instrument);
        module->mAlwaysActive = true;
        if (type == ModuleType::kMultiText) {
            auto* texts = static_cast<TextCtrlData*>(module->mpCtrlData);
            for (const char* text : {"One", "Two"}) texts->SetString(texts->AppendString(), text);
        }
        if (module->mpBitmapParams) {
            const int32_t id = MakeFrames();
            module->mpBitmapParams->SetPictureId(id);
            ReleaseUserPicture(id);
        }
        if (module->Has(kHasTable)) {
            auto* table = new TRealArray(&doc->ensemble);
            table->Resize(32, 4);
            // 32 by 4 makes 128 values. i / 32 is a whole number from 0 to 3, so each row waves
            // faster than the one before, and the values stay between 0.05 and 0.95.
            for (int32_t i = 0; i < 128; ++i) table->data[i] = 0.5f + 0.45f * std::sin(i * 0.2f * (1 + i / 32));
            table->AttachTo(module);
        }
        return module;
    }
    TSModul* Feed(TSModul* module, std::vector<int32_t> ports, float value) {
        // The constant is created even when there is no port to wire, so a caller can count on one
        // being in the instrument.
        TSModul* source = doc->Constant(value, instrument);
        for (int32_t port : ports) doc->Wire(source, 0, module, port);
        return source;
    }
    // A hidden meter at an output: it keeps the module running.
    TSModul* Watch(TSModul* module, int32_t output) {
        TSModul* meter = Add(ModuleType::kMeter);
        GetRecord(meter).SetVisible(false);
        doc->Wire(module, output, meter, 0);
        return meter;
    }
    void Start() {
        // The structure has to be brought up to date before the first sound is played, and after
        // the modules and wires have been added.
        doc->ensemble.UpdateModulesFull();
        Open();
        Play();
    }
    void Set(TSModul* constant, float value) {
        // A constant sends the lower end of its range. The full update passes the new value on
        // before the next sound.
        constant->SetRangeMin(value);
        doc->ensemble.UpdateModulesFull();
        Play();
    }
    // Needs the module's view, so it can be used only after Start and while the control is in
    // sight.
    TPoint Corner(const TSModul* module) { return GetOrigin(GetRecord(module).mpView); }
};

struct ShownType {
    int32_t type;
    std::vector<int32_t> inputs = {};  // that change its pixels when they go from 0 to the value
    float value = 1;
    bool isPlayed = false;  // the mouse changes its first output
};

const ShownType kShownTypes[] = {
    {ModuleType::kLamp, {0}},
    {ModuleType::kLevelLamp, {0}, 0.5f},
    {ModuleType::kRgbLamp, {1}},
    {ModuleType::kMeter, {0}, 0.5f},
    {ModuleType::kLevelMeter, {0}, 0.5f},
    {ModuleType::kNumericReadout, {0}},
    {ModuleType::kMultiText, {0}},
    {ModuleType::kMultiPicture, {0}, 2, true},
    {ModuleType::kXY, {2, 3}, 0.5f, true},
    {ModuleType::kMouseArea, {}, 0, true},
    {ModuleType::kPolyDisplay, {3, 4, 5}, 0.5f},
    {ModuleType::kMultiDisplay, {4, 5, 6}, 0.5f},
    {ModuleType::kAudioTable, {0}, 9},
    {ModuleType::kEventTable, {3}, 9},
    {ModuleType::kPicture},
    {ModuleType::kText},
    {ModuleType::kScope},
    {ModuleType::kSnapshot},
    {ModuleType::kICSend},
    {ModuleType::kReceive},
    {ModuleType::kMacro},
};

struct EveryView : ControlViews, testing::WithParamInterface<ShownType> {};

// Takes one type through its life: at rest, fed, played with the mouse, saved and opened, fed with
// extreme values, resized, deleted and brought back.
TEST_P(EveryView, FollowsItsSignalAndTheMouseAndLooksTheSameAfterOpening) {
    const ShownType& shown = GetParam();
    TSModul* module = Add(shown.type);
    GetRecord(module).SetVisible(true);
    TSModul* source = Feed(module, shown.inputs, 0);
    if (shown.isPlayed || module->mpTable) doc->Hear(module);
    Start();
    ASSERT_TRUE(GetRecord(module).mpView);

    const std::vector<uint32_t> atRest = Look(module);
    Set(source, shown.value);
    // Works both ways: types with inputs must look different now, and those without must not have
    // changed.
    EXPECT_EQ(Look(module) != atRest, !shown.inputs.empty());
    if (shown.isPlayed) {
        const float before = doc->Heard();
        Drag(Find(module), Find(module) + TPoint{8, 0});
        EXPECT_NE(doc->Heard(), before);
        // The drag may have left the control selected, and a selection would be part of the look
        // that is compared below.
        doc->Root()->DeselectTree();
    }
    Play();
    const std::vector<uint32_t> fed = Look(module);
    const int32_t index = instrument->IndexOfChild(module);
    SaveAndOpenAgain();
    // Opening has replaced the modules, so the old pointers can't be used. The instrument is the
    // second child of the root, and the module is found by the index noted before.
    instrument = doc->Root()->mppChild[1];
    module = instrument->mppChild[index];
    EXPECT_TRUE(Look(module) == fed);

    // Feed made this constant for types without inputs too, so there is one to find.
    source = instrument->FindByType(ModuleType::kConstant);
    // Nothing is compared for these values or for the sizes below. Drawing has to get through
    // infinities, a NaN, huge numbers and areas of no size.
    for (float value : {INFINITY, -INFINITY, NAN, 3e38f, -1e10f}) {
        source->mpParamX->rangeMin = value;
        doc->ensemble.UpdateModulesFull();
        Play();
    }
    for (int32_t size : {0, 1, 16384}) {
        GetRecord(module).SetCtrlSize(size, size);
        Play();
    }
    doc->Delete(module);
    Play();
    doc->Undo();
    Play();
    // Undoing the deletion has to bring back the view along with the module.
    EXPECT_TRUE(GetRecord(module).mpView);
}

INSTANTIATE_TEST_SUITE_P(Types, EveryView, testing::ValuesIn(kShownTypes),
                         [](const auto& test) { return std::to_string(test.param.type); });

// With PANEL_GALLERY set to a file's name the screen is written there, as a PPM.
TEST_F(ControlViews, AllSizesAndStylesLookTheSameAfterOpening) {
    TPoint place = {8, 27};
    // Adds a visible control at the current place and moves the place on by the given width. With
    // 0 the place stays, and the caller sets the next one.
    const auto put = [&](int32_t type, int32_t width) {
        TSModul* module = Add(type);
        GetRecord(module).SetVisible(true);
        GetRecord(module).SetPosition(place, false);
        place.x += width;
        return module;
    };
    for (int32_t i = 0; i < 6; ++i) {
        TSModul* lamp = put(i < 5 ? ModuleType::kLamp : ModuleType::kRgbLamp, i < 4 ? 36 : 48);
        // i % 3 * 2 gives the size styles 0, 2 and 4, each used twice.
        GetRecord(lamp).SetSizeStyle(i % 3 * 2);
        GetRecord(lamp).SetStyle(i << 16);
        // The comparison becomes the signal: 0 for the second lamp and 1 for the other five.
        Feed(lamp, {0}, i != 1);
    }
    for (int32_t i = 0; i < 4; ++i) {
        TSModul* meter = put(i % 2 ? ModuleType::kMeter : ModuleType::kLevelMeter, i < 3 ? 40 : 156);
        GetRecord(meter).SetSizeStyle(i % 3 * 2);
        GetRecord(meter).SetStyle(0x40000);
        // Only the fourth meter lies across, which is why it was given 156 pixels instead of 40.
        GetRecord(meter).SetHorizontal(i == 3 ? CtrlViewData::kHorizontal : 0);
        GetRecord(meter).SetValueHidden(i != 1);
        static_cast<MeterViewData&>(GetRecord(meter)).SetLampCount(i % 3 ? 51 : 20);
        Feed(meter, {0}, 0.6f);
    }
    for (int32_t i = 0; i < 3; ++i) {
        place = {420, 60 + 36 * i};
        TSModul* text = put(ModuleType::kText, 0);
        text->SetInfo("Sharp and typical");
        GetRecord(text).SetFrameStyle(8 * i);
    }
    place = {564, 27};
    Feed(put(ModuleType::kXY, 160), {2, 3}, 0.4f);
    Feed(put(ModuleType::kPolyDisplay, 0), {3, 4, 5}, 0.5f);
    place = {8, 64};
    // Gives the snapshot control below an entry to show.
    instrument->mpInstr->StoreSnapshot(0, "Bright", false, 0, kGuiContext);
    put(ModuleType::kSnapshot, 64);
    put(ModuleType::kICSend, 84);
    GetRecord(put(ModuleType::kMultiPicture, 0)).SetFrameShown(true);
    for (int32_t type = 0; type < 6; ++type) {
        // Three tables to a row: type 4 stands in the second column of the second row, at 8 + 288
        // and 216 + 164.
        place = {8 + type % 3 * 288, 216 + type / 3 * 164};
        TSModul* table = put(ModuleType::kAudioTable, 0);
        GetRecord(table).SetCtrlSize(256, 96);
        GetRecord(table).SetLabelValueSize(type == 5 ? 4 : 0);
        TArrayViewParams& params = *table->mpArrayViewParams;
        params.SetGraphType(type);
        params.SetShowPosLine(type % 2);
        params.mGridX.mEnabled = type == 2;
        if (type == 1) params.mRangeX = {0, 16, 0.5f, 16};
        Feed(table, {0}, 12);
        // The hidden meter at its output keeps the table running.
        Watch(table, 0);
    }
    Start();
    doc->Root()->DeselectTree();
    Play();
    const std::vector<uint32_t> before = Look(instrument);
    if (const char* name = std::getenv("PANEL_GALLERY")) {
        std::ofstream file(name);
        // The header of a binary PPM: the size, then the highest value. Three bytes per pixel
        // follow, so the alpha is left out.
        file << "P6 " << GetRecord(instrument).mpView->GetRect().GetWidth() << ' '
             << GetRecord(instrument).mpView->GetRect().GetHeight() << " 255\n";
        for (uint32_t pixel : before) file << char(pixel >> 16) << char(pixel >> 8) << char(pixel);
    }
    SaveAndOpenAgain();
    // The document was opened anew, so the instrument is looked up again instead of using the old
    // pointer.
    EXPECT_TRUE(Look(doc->Root()->mppChild[1]) == before);
}

TEST_F(ControlViews, ALampIsLitInsideItsRangeOrByDegrees) {
    TSModul *lamp = Add(ModuleType::kLamp), *source = Feed(lamp, {0}, 0);
    auto& record = static_cast<LampBiViewData&>(GetRecord(lamp));
    record.SetLabelHidden(true);
    record.mOnColour = 0x00FF0000;  // opaque, whatever alpha a file holds
    record.mOffColour = 0x00000000;
    Start();
    // A lamp that switches is lit at 1 and dark again at 1.01, just above its range. One that
    // works by degrees shows 0.5 as 127, the whole part of 127.5, and holds -1 and 2 at the ends 0
    // and 255.
    for (const auto& [continuous, value, red] : {std::tuple{false, 0.0f, 0},
                                                 {false, 1, 255},
                                                 {false, 1.01f, 0},
                                                 {true, 0.5f, 127},
                                                 {true, -1, 0},
                                                 {true, 2, 255}}) {
        lamp->SetContinuous(continuous);
        Set(source, value);
        EXPECT_EQ(GetPixel(Find(lamp)), uint32_t(red) << 16) << value;
    }
}

TEST_F(ControlViews, SkinsShowTheFrameThatBelongsToTheSignal) {
    for (const auto& [type, frame] : {std::pair<int32_t, uint32_t>{ModuleType::kLamp, 1},
                                      {ModuleType::kMeter, 2},
                                      {ModuleType::kMultiDisplay, 3}}) {
        TSModul *module = Add(type), *source = Feed(module, {0}, 0);
        auto& record = static_cast<SkinableViewData&>(GetRecord(module));
        record.SetLabelHidden(true);
        module->SetRangeMin(0);
        module->SetRangeMax(1);
        // The window is opened with the first module. The other two are added while it is open.
        if (!window) Start();
        const int32_t id = MakeFrames();
        record.SetPictureId(id);
        ReleaseUserPicture(id);
        Play();
        // A signal of 0 shows the first frame.
        EXPECT_EQ(GetPixel(Find(module)), 0x204080u) << type;
        // There are only four frames, so an index of 9 has to end up at the last one, frame 3.
        if (type == ModuleType::kMultiDisplay) static_cast<MultiDisplayViewData&>(record).SetPictureIndex(9);
        Set(source, 0.6f);
        EXPECT_EQ(GetPixel(Find(module)), 0x204080 + frame * 0x402000) << type;
        doc->Delete(module);
    }
}

// The number of voices and the number of objects are changed together, to 4 and then to 1. With
// the same signal for all voices the picture must stay as it was.
TEST_F(ControlViews, ADisplayShowsItsObjectsWhateverTheirNumberBecomes) {
    for (const int32_t type : {ModuleType::kPolyDisplay, ModuleType::kMultiDisplay}) {
        TSModul* display = Add(type);
        Feed(display, {3, 4, 5}, 0.5f);
        Start();
        const std::vector<uint32_t> before = Look(display);
        for (const int32_t number : {4, 1}) {
            doc->ensemble.mCommandManager->Execute(
                new SetNumVoicesUndoCmd(instrument->mpInstr, instrument->mpInstr->GetVoices(), number));
            static_cast<MultiDisplayData*>(display->mpCtrlData)->SetObjectCount(number);
            Play();
            EXPECT_TRUE(Look(display) == before) << type << " with " << number;
        }
        doc->Delete(display);
    }
}

TEST_F(ControlViews, ADisplayMixesTheColoursOfItsObjects) {
    TSModul* const display = Add(ModuleType::kPolyDisplay);
    TSModul* const sources[] = {Feed(display, {5}, 0), Feed(display, {6}, 0), Feed(display, {7}, 0)};
    Start();
    for (const uint32_t colour : {0xFF0000u, 0x00FF00u, 0x0000FFu}) {
        // Takes one bit from each colour byte, beginning with red: for 0x00FF00 the three sources
        // are set to 0, 1 and 0. Inputs 5, 6 and 7 are therefore the object's red, green and blue.
        for (int32_t i = 0; i < 3; ++i) Set(sources[i], colour >> (16 - 8 * i) & 1);
        EXPECT_EQ(static_cast<MultiDisplayData*>(display->mpCtrlData)->GetObject(0)->mColour & 0xFFFFFF, colour);
    }
}

TEST_F(ControlViews, NothingIsPaintedWhileNothingMoves) {
    for (const ShownType& shown : kShownTypes) Feed(Add(shown.type), shown.inputs, shown.value);
    Start();
    // A few rounds let the first painting come to an end before the count is taken.
    for (int32_t i = 0; i < 3; ++i) Play();
    const int32_t presents = program->display.numPresents;
    Play();
    // Equal counts mean that one more round with unchanged signals brought nothing to the screen.
    EXPECT_EQ(program->display.numPresents, presents);
}

TEST_F(ControlViews, AMouseAreaTellsOfEveryButtonAndLetsGoWithTheMouse) {
    enum Output { kX, kY, kPixelX, kPixelY, kLeft, kRight };
    TSModul *area = Add(ModuleType::kMouseArea), *meters[kRight + 1];
    // A hidden meter at each of the six outputs makes its value readable as the meter's input.
    for (int32_t port = kX; port <= kRight; ++port) meters[port] = Watch(area, port);
    Start();
    const TPoint corner = kWindow + Corner(area);
    const auto output = [&](Output port) { return meters[port]->GetInputValue(0, 0); };
    Do([&](auto& display) { display.Press(corner + TPoint{149, 0}); });
    // The area is 150 pixels wide, so 149 is its right edge and gives 1. The top gives 1 as well,
    // since Y grows upwards.
    EXPECT_EQ(std::tuple(output(kX), output(kY), output(kLeft)), std::tuple(1, 1, 1));
    Do([&](auto& display) { display.Press(corner + TPoint{149, 0}, platform::kRightPointerButton); });
    EXPECT_EQ(std::tuple(output(kLeft), output(kRight)), std::tuple(1, 1));
    Do([&](auto& display) { display.Release(corner + TPoint{149, 0}, platform::kRightPointerButton); });
    EXPECT_EQ(std::tuple(output(kLeft), output(kRight)), std::tuple(1, 0));
    Do([&](auto& display) { display.Release(corner + TPoint{-5, 160}); });
    // The release is outside, at -5 and 160. X is held at 0, but the pixel outputs go on past the
    // edge: -5, and 149 - 160 = -11 for the upward Y.
    EXPECT_EQ(std::tuple(output(kX), output(kPixelX), output(kPixelY), output(kLeft)), std::tuple(0, -5, -11, 0));

    static_cast<MouseareaCtrlData*>(area->mpCtrlData)->mIncremental = true;
    Do([&](auto& display) {
        display.Press(corner + TPoint{70, 70}, platform::kRightPointerButton);
        display.Move(corner + TPoint{80, 70});
    });
    // In this mode the distance counts, not the place: from 70 to 80 the value moves by 10.
    EXPECT_EQ(std::tuple(area->GetValuePosition(), output(kRight)), std::tuple(10, 1));
    // Losing the mouse has to end the press, as no release will come any more.
    window->SendEvent(ZA::UIA::kCaptureLost, nullptr);
    EXPECT_EQ(output(kRight), 0);
}

TEST_F(ControlViews, RightClicksGoDownThroughMouseAreas) {
    TSModul* knob = Add(ModuleType::kKnob);
    for (int32_t i = 0; i < 2; ++i) {
        TSModul* area = Add(ModuleType::kMouseArea);
        // Both areas lie exactly over the knob, so the click has to pass through two of them to
        // select it.
        GetRecord(area).SetPosition(GetRecord(knob).mRect.GetTopLeft(), false);
        static_cast<MouseareaCtrlData*>(area->mpCtrlData)->mRightMouseThrough = true;
    }
    Start();
    Do([&](auto& display) { display.Press(kWindow + Find(knob), platform::kRightPointerButton); });
    EXPECT_TRUE(knob->mSelected);
}

TEST_F(ControlViews, AnICSendConnectsAndDisconnectsWhatIsChosen) {
    TSModul *send = Add(ModuleType::kICSend), *fader = Add(ModuleType::kFader);
    Start();
    // Opens the send's menu, goes through the entry to its submenu, and clicks there. The result
    // tells whether the fader is connected afterwards.
    const auto choose = [&] {
        Tick(20);
        const TPoint button = Find(send) + TPoint{0, 6}, entry = button + TPoint{10, 18},
                     submenu = entry + TPoint{50, 0};
        Click(button);
        Tick(10);
        // The pointer has to rest on the entry first, as that is what opens the submenu.
        for (const TPoint point : {entry, submenu}) Do([&](auto& display) { display.Move(kWindow + point); });
        Click(submenu);
        return fader->mpParamX->receiver && !fader->mpParamX->receiver->peers.empty();
    };
    EXPECT_TRUE(choose());
    // The same choice again takes the connection away.
    EXPECT_FALSE(choose());
    doc->Undo();
    // Undo brought the connection back, so choosing once more removes it. If Undo had done
    // nothing, this would connect.
    EXPECT_FALSE(choose());
}

TEST_F(ControlViews, ASnapshotControlListsAndRecallsWhatIsStored) {
    TSModul *snapshots = Add(ModuleType::kSnapshot), *fader = Add(ModuleType::kFader);
    GetRecord(snapshots).SetStyle(0x20000);  // a list
    GetRecord(snapshots).SetLabelHidden(true);
    Start();
    for (int32_t slot : {2, 9}) {
        // The fader's position is ten times the slot, so that the recalled position names the
        // slot: 20 for slot 2 and 90 for slot 9.
        fader->SetControlPosition(10 * slot, true, false);
        instrument->mpInstr->StoreSnapshot(slot, "Sound", false, 0, kGuiContext);
    }
    Play();
    // The stored slots follow each other in the list without gaps. Their rows are 11 pixels apart,
    // at 6 and 17.
    for (const auto& [y, position] : {std::pair{6, 20}, {17, 90}}) {
        Tick(20);
        Click(Corner(snapshots) + TPoint{10, y});
        Play();
        EXPECT_EQ(fader->GetValuePosition(), position);
    }
}

TEST_F(ControlViews, AControlForgetsWhatItHasOfferedWhenItsListBecomesEmpty) {
    const auto setEntries = [this](TSModul* list, int32_t count) {
        const auto edit = [count](ListCtrlData& entries) { entries.SetEntryCount(count); };
        doc->ensemble.mCommandManager->Execute(new ListCommand("Entries", list, edit));
    };
    for (const int32_t type : {ModuleType::kSnapshot, ModuleType::kList}) {
        TSModul* const module = Add(type);
        if (type == ModuleType::kList) setEntries(module, 0);
        Start();
        for (const int32_t style : {SwitchStyle::kMenu, SwitchStyle::kList, SwitchStyle::kSpin}) {
            SCOPED_TRACE(testing::Message() << "type " << type << ", style " << style);
            GetRecord(module).SetStyle(style);
            Tick(2);
            const std::vector<uint32_t> empty = Look(module);
            // Either way of filling the control goes into the undo history, since the Undo below
            // has to empty it again.
            if (type == ModuleType::kList)
                setEntries(module, 2);
            else
                instrument->mpInstr->StoreSnapshot(0, "Sound", true, 0, kGuiContext);
            Tick(2);
            EXPECT_FALSE(Look(module) == empty);
            doc->Undo();
            Tick(2);
            // Nothing of the entries may remain in sight when the list is empty again.
            EXPECT_TRUE(Look(module) == empty);
        }
    }
}

TEST_F(ControlViews, AToggleButtonAndAStackOfMacrosFollowWhatIsChosen) {
    TSModul *button = Add(ModuleType::kButton), *stack = Add(ModuleType::kStackedMacro), *knobs[2];
    // Each knob stands in a macro of its own, and these macros are the pages of the stack.
    for (TSModul*& knob : knobs) knob = doc->Add(ModuleType::kKnob, doc->Add(ModuleType::kMacro, stack));
    button->SetMode(3);
    doc->Hear(button);
    Start();
    // In this mode a click switches the button on and the next one switches it off.
    for (const float heard : {1.0f, 0.0f}) {
        Click(Find(button) + TPoint{0, 5});
        EXPECT_EQ(doc->Heard(), heard);
    }
    EXPECT_TRUE(GetRecord(knobs[0]).mpView);
    int32_t result = 0;
    // Chooses the second macro the way the menu does, by the first command's number plus the
    // index. The views of the page that is left must go.
    GetRecord(stack).mpView->DoCommand(Command::kFirstStackedMacro + 1, KalvoroCmdHandler::kExecute, result);
    Tick();
    EXPECT_FALSE(GetRecord(knobs[0]).mpView);
    EXPECT_TRUE(GetRecord(knobs[1]).mpView);
}

TEST_F(ControlViews, AStackShowsAnotherMacroOnlyWhenTheShownOneIsDeleted) {
    TSModul *const stack = Add(ModuleType::kStackedMacro), *pages[3];
    for (TSModul*& page : pages) page = doc->Add(ModuleType::kMacro, stack);
    for (TSModul* page : pages) doc->Add(ModuleType::kKnob, page);
    Start();
    const auto getShown = [&] {
        Tick();
        std::string shown;
        // One digit per page, in the order of creation: "010" means that only the middle page has
        // a view.
        for (const TSModul* page : pages) shown += GetRecord(page).mpView ? '1' : '0';
        return shown;
    };
    auto& chosen = *static_cast<StackedMacroData*>(stack->mpCtrlData);
    static constexpr const char* kAlone[] = {"100", "010", "001"};
    // The page that takes over from a deleted one: page 1 after page 0, page 2 after page 1, and
    // for the last page the one before it.
    static constexpr int32_t kNext[] = {1, 2, 1};
    for (int32_t i = 0; i < 9; ++i) {
        // Nine rounds pair each shown page with each deleted one: i = 5 deletes page 2 while page
        // 1 is shown.
        const int32_t shown = i / 3, deleted = i % 3;
        SCOPED_TRACE(std::to_string(deleted) + " is deleted while " + std::to_string(shown) + " is shown");
        chosen.Choose(shown);
        EXPECT_EQ(getShown(), kAlone[shown]);
        const std::string bytes = doc->Save();
        doc->Delete(pages[deleted]);
        // Goes through Undo and Redo twice, as the second deletion has to choose as the first one
        // did. Each round ends with the page deleted.
        for (int32_t round = 0; round < 2; ++round) {
            EXPECT_EQ(getShown(), kAlone[shown == deleted ? kNext[shown] : shown]);
            doc->Undo();
            EXPECT_EQ(getShown(), kAlone[shown]);
            // Undo has to restore the saved form to the byte, including which page is chosen.
            EXPECT_TRUE(doc->Save() == bytes);
            doc->Redo();
        }
        // Two pages are left at this point, so this switches to the one that isn't shown.
        chosen.Choose(chosen.mSelected ? 0 : 1);  // what the user chooses meanwhile stays in sight, too
        const std::string seen = getShown();
        doc->Undo();
        EXPECT_EQ(getShown(), seen);
    }
}

TEST_F(ControlViews, AnUnlockedSendLooksTheSameWhenItIsLaidOutAgain) {
    TSModul* send = Add(ModuleType::kICSend);
    GetRecord(send).SetVisible(true);
    instrument->mpInstr->SetProtected(false);
    Start();
    const std::vector<uint32_t> first = Look(send);
    // Lays the control out a second time without a change to it. The picture must not drift or
    // grow.
    GetRecord(send).Update(CtrlViewData::kLayout);
    Tick();
    EXPECT_TRUE(Look(send) == first);
}

TEST_F(ControlViews, AStackAndItsEmptyPagesAreAsLargeUnlockedAsLocked) {
    TSModul *const stack = Add(ModuleType::kStackedMacro), *page = doc->Add(ModuleType::kMacro, stack),
                   *const inner = doc->Add(ModuleType::kStackedMacro, stack);
    const auto expectSizes = [&] {
        Tick();
        const int32_t width = GetRecord(stack).mCtrlWidth, height = GetRecord(stack).mCtrlHeight;
        // The frame adds 8 pixels on the left, right and bottom and 12 at the top. A content of
        // 100 by 80 makes a stack of 116 by 100, with its pages at 8, 12.
        EXPECT_EQ(GetRecord(stack).mRect.GetWidth(), 8 + width + 8);
        EXPECT_EQ(GetRecord(stack).mRect.GetHeight(), 12 + height + 8);
        EXPECT_EQ(GetRecord(page).mRect, (TRect{8, 12, 8 + width, 12 + height}));
        EXPECT_EQ(GetRecord(inner).mRect, GetRecord(page).mRect);
    };
    Start();
    for (const bool isLocked : {false, true, false}) {
        instrument->mpInstr->SetProtected(isLocked);
        expectSizes();
        for (const int32_t width : {100, 200}) {
            GetRecord(stack).SetCtrlSize(width, 80);
            expectSizes();
        }
    }
    // expectSizes refers to the variable, so it now measures this page, which was added while the
    // panel was unlocked.
    page = doc->Add(ModuleType::kMacro, stack);
    static_cast<StackedMacroData*>(stack->mpCtrlData)->Choose(1);
    expectSizes();
}

// It may have been selected in its structure, or a control beside it dragged over the edge.
TEST_F(ControlViews, APageStaysInItsStackWhateverMoves) {
    TSModul *const stack = Add(ModuleType::kStackedMacro), *const page = doc->Add(ModuleType::kMacro, stack),
                   *const button = doc->Add(ModuleType::kButton, stack), *const knob = Add(ModuleType::kKnob);
    GetRecord(button).SetPosition({60, 60}, false);
    Start();
    instrument->mpInstr->SetProtected(false);
    Tick();
    const auto getPlaces = [&] {
        // The order matters below: index 0 is the page, 1 the stack, 2 the knob and 3 the button.
        return std::array{GetRecord(page).mRect, GetRecord(stack).mRect, GetRecord(knob).mRect,
                          GetRecord(button).mRect};
    };
    auto places = getPlaces();
    Click(Find(knob));
    // Adds the page to the selection beside the knob. The arrow key then moves the knob by 4
    // pixels, and the page must stay.
    page->Select();
    Do([&](auto& display) { display.Key(platform::kRight); });
    places[2].Offset({4, 0});
    EXPECT_EQ(getPlaces(), places);
    Drag(Find(button), Find(button) - TPoint{100, 100});
    // Dragged from 60, 60 by 100 to the upper left, the button would leave the stack. It stops at
    // the page's corner, the start of the stack's inside.
    places[3].Offset(places[0].GetTopLeft() - places[3].GetTopLeft());
    EXPECT_EQ(getPlaces(), places);
    // With the page out of sight, dragging the button inside the stack must work as before and
    // leave the other places alone.
    page->mpCtrlData->GetViewData(1)->SetVisible(false);
    Drag(Find(button), Find(button) + TPoint{60, 60});
    places[3].Offset({60, 60});
    EXPECT_EQ(getPlaces(), places);
}

TEST_F(ControlViews, AControlInAStackStandsWhereItStoodWhenThePanelIsUnlocked) {
    TSModul* const stack = Add(ModuleType::kStackedMacro);
    // 0, 0 lies on the frame itself, so the knob is expected at 8, 12, where the inside begins.
    // 60, 60 is inside already and is kept.
    for (const auto& [place, expected] : {std::pair{TPoint{60, 60}, TPoint{60, 60}}, {{0, 0}, {8, 12}}}) {
        TSModul* const knob = doc->Add(ModuleType::kKnob, stack);
        GetRecord(knob).SetPosition(place, false);
        Start();
        const TRect frame = GetRecord(stack).mRect;
        for (const bool isLocked : {true, false, true}) {
            instrument->mpInstr->SetProtected(isLocked);
            Tick();
            EXPECT_EQ(GetRecord(knob).mRect.GetTopLeft(), expected);
            // Locking must not resize or move the stack either.
            EXPECT_EQ(GetRecord(stack).mRect, frame);
        }
        doc->Delete(knob);
        Close();
    }
}

TEST_F(ControlViews, WhatStandsInAStackGoesAlongWithItsFrame) {
    TSModul *const stack = Add(ModuleType::kStackedMacro), *const page = doc->Add(ModuleType::kMacro, stack),
                   *const button = doc->Add(ModuleType::kButton, stack);
    Start();
    const auto getPlaces = [&](int32_t panel) {
        // Reads the record of the given panel and not of the shown one, so that the hidden panel
        // is checked as well.
        const auto place = [panel](TSModul* module) { return module->mpCtrlData->GetViewData(panel)->mRect; };
        return std::array{place(stack).GetTopLeft(), place(page).GetTopLeft(), place(button).GetTopLeft()};
    };
    const auto set = [&](auto get, auto set, auto value) {
        doc->ensemble.mCommandManager->Execute(
            CtrlViewDataCmd::Make<MacroViewData>("", stack, kBothPanels, get, set, value));
    };
    for (const TPoint place : {TPoint{8, 12}, {60, 60}}) {
        // Leaves just the three style changes in the history, which the three Undo calls below
        // take back.
        doc->ensemble.mCommandManager->ClearHistory();
        for (const int32_t panel : {1, 2}) button->mpCtrlData->GetViewData(panel)->SetPosition(place, true);
        const std::array old = {getPlaces(1), getPlaces(2)};
        for (const int32_t style : {FrameStyle::kNoFrame, FrameStyle::k3DFrame, FrameStyle::kLineFrame}) {
            set(&CtrlViewData::GetStyle, &CtrlViewData::SetStyle, style);
            for (const int32_t panel : {1, 2}) {
                const auto [frame, inside, beside] = getPlaces(panel);
                EXPECT_EQ(frame, old[panel - 1][0]);
                // A different frame has a different width, so the inside may move while the
                // stack's corner stays. The distance between page and button has to remain the
                // same.
                EXPECT_EQ(beside - inside, old[panel - 1][2] - old[panel - 1][1]) << style << " " << panel;
            }
        }
        for (int32_t i = 0; i < 3; ++i) doc->Undo();
        EXPECT_EQ((std::array{getPlaces(1), getPlaces(2)}), old);
    }
}

TEST_F(ControlViews, AMacroWhoseBordersAreOffTheGridStaysWhereItIs) {
    TSModul *const beside = Add(ModuleType::kKnob), *const macro = Add(ModuleType::kMacro),
                   *const stack = Add(ModuleType::kStackedMacro);
    doc->Add(ModuleType::kKnob, macro);
    const std::array inStack = {doc->Add(ModuleType::kMacro, stack), doc->Add(ModuleType::kKnob, stack)};
    for (const TSModul* const frame : {macro, stack})
        for (const int32_t panel : {1, 2})
            static_cast<MacroViewData&>(GetPanelRecord(*frame, panel)).mBorders = {3, 5, 7, 9};  // from a file
    Start();
    const auto getPlace = [&](int32_t panel) {
        // Measured from the knob beside it, as the whole panel may shift when something is added.
        return GetPanelRecord(*macro, panel).mRect.GetTopLeft() - GetPanelRecord(*beside, panel).mRect.GetTopLeft();
    };
    // The first addition may still bring the macro to its final place. From then on, a further one
    // must change nothing.
    doc->Add(ModuleType::kSineCosine, instrument);
    const std::array places = {getPlace(1), getPlace(2)};
    doc->Add(ModuleType::kSineCosine, instrument);
    EXPECT_EQ((std::array{getPlace(1), getPlace(2)}), places);
    for (const TSModul* const module : inStack)  // the second panel is out of sight, and must not move when it is shown
        EXPECT_EQ(GetPanelRecord(*module, 2).mRect.GetTopLeft(), GetPanelRecord(*module, 1).mRect.GetTopLeft());
}

TEST_F(ControlViews, AMinimisedInstrumentIsAsWideAsLockedWhateverItsStackHasShownUnlocked) {
    TSModul *const stack = Add(ModuleType::kStackedMacro), *const field = doc->Add(ModuleType::kXY, stack);
    // Far to the right in the stack, so that the stack's unlocked size goes beyond the locked
    // width.
    for (const int32_t panel : {1, 2}) field->mpCtrlData->GetViewData(panel)->SetPosition({200, 12}, false);
    auto& record = static_cast<InstrViewData&>(GetRecord(instrument));
    // The width has to come from the locking alone, not from a new arrangement of the panel.
    doc->ensemble.SetAutomaticLayout(false);
    Start();
    const int32_t width = record.mRect.GetWidth();
    instrument->mpInstr->SetProtected(false);
    Tick();
    EXPECT_GT(record.mRect.GetWidth(), width);
    EXPECT_GT(stack->mpCtrlData->GetViewData(2)->mRect.GetWidth(), width);  // out of sight, too
    static_cast<InstrData*>(instrument->mpCtrlData)->SetMinimized(true);
    // Minimising alone doesn't narrow an unlocked instrument. The locked width returns with the
    // lock below.
    EXPECT_GT(record.mRect.GetWidth(), width);
    const std::string unlocked = doc->Save();
    instrument->mpInstr->SetProtected(true);
    EXPECT_EQ(record.mRect.GetWidth(), width);
    for (const bool isMinimized : {true, false}) {
        static_cast<InstrData*>(instrument->mpCtrlData)->SetMinimized(isMinimized);
        instrument->mpInstr->SetProtected(false);
        doc->Delete(field);
        instrument->mpInstr->SetProtected(true);
        // The field was deleted while unlocked and comes back while locked. What Undo restores
        // must not bring the unlocked width with it.
        doc->Undo();
        Tick();
        EXPECT_EQ(record.mRect.GetWidth(), width);
        EXPECT_LT(stack->mpCtrlData->GetViewData(2)->mRect.GetWidth(), width);
    }
    Close();
    // Saved unlocked and minimised, the instrument nevertheless opens at the locked width.
    doc->Open(unlocked);
    Open();
    EXPECT_EQ(GetRecord(doc->Root()->FindByType(ModuleType::kXY)->mpInstr->mModule).mRect.GetWidth(), width);
}

TEST_F(ControlViews, APanelIsArrangedAsBeforeWhenAnEditOnTheOtherIsUndone) {
    for (TSModul* const holder : {instrument, Add(ModuleType::kMacro)}) {
        TSModul *const first = doc->Add(ModuleType::kKnob, holder), *const second = doc->Add(ModuleType::kKnob, holder),
                       *const empty = doc->Add(ModuleType::kMacro, holder);
        first->SelectAlone();
        // Fills the clipboard with the first knob before the test begins, for the edit that pastes
        // it into the empty macro.
        doc->ensemble.ClearClipboard();
        holder->CopySelectionToStream(*doc->ensemble.GetClipboardFile());
        Start();
        const auto show = [&](int32_t panel) {
            static_cast<InstrViewData&>(GetRecord(instrument)).SetShownPanel(panel);
            Tick();
        };
        const auto getPlaces = [&] {
            // Reads the second panel whichever is shown.
            const auto place = [](TSModul* module) { return module->mpCtrlData->GetViewData(2)->mRect; };
            return std::array{place(first), place(second), place(empty)};
        };
        const std::function<void()> kEdits[] = {[&] { doc->Delete(first); },
                                                [&] { doc->ensemble.PasteFromClipboard(empty, true); }};
        for (const auto& edit : kEdits) {
            show(2);
            const auto places = getPlaces();
            // The edit is made with the first panel in sight, but it is undone with the second one
            // shown. That one must then be arranged as it was before the edit.
            show(1);
            edit();
            show(2);
            doc->Undo();
            Tick();
            EXPECT_EQ(getPlaces(), places);
        }
        show(1);
        Close();
    }
}

// Or the document opens with a control beside its place.
TEST_F(ControlViews, ARecordSaysWhereItsViewStandsOnTheGrid) {
    CtrlViewData& record = GetRecord(Add(ModuleType::kKnob));
    Start();
    const TRect place = record.mRect;
    // 3 pixels are less than a step of the grid, so the view stays where it was. The record has to
    // give the view's place and not the one asked for.
    record.SetPosition(place.GetTopLeft() + TPoint{3, 3}, true);
    EXPECT_EQ(record.mpView->GetRect(), place);
    EXPECT_EQ(record.mRect, place);
}

TEST_F(ControlViews, AFaderWithoutItsPictureOpensAsLargeAsItWas) {
    CtrlViewData& record = GetRecord(Add(ModuleType::kFader));
    Start();
    for (const int32_t style : {FaderStyle::kKnob, FaderStyle::kFader})
        for (const bool isValueHidden : {false, true}) {
            record.SetPictureHidden(false);
            record.SetHorizontal(CtrlViewData::kHorizontal);
            record.SetStyle(style);
            record.SetValueHidden(isValueHidden);
            // Hidden last, after style and value were set with the picture in sight, so that the
            // size comes from hiding it. The new view below has to arrive at the same size without
            // that history.
            record.SetPictureHidden(true);
            const TRect place = record.mRect;
            record.SetVisible(false);
            record.SetVisible(true);  // with a new view
            EXPECT_EQ(record.mRect, place) << style << isValueHidden;
        }
}

TEST_F(ControlViews, WhatLiesAcrossHasItsTextsBesideIt) {
    for (const int32_t type : {ModuleType::kFader, ModuleType::kMeter}) {
        CtrlViewData& record = GetRecord(Add(type));
        if (!window) Start();
        record.SetHorizontal(CtrlViewData::kHorizontal);
        record.SetValueHidden(false);
        const int32_t width = record.mRect.GetWidth();
        record.SetLabelHidden(true);
        const int32_t withoutLabel = record.mRect.GetWidth();
        // Label and value stand beside a control that lies across, so hiding either makes it
        // narrower.
        EXPECT_LT(withoutLabel, width) << type;
        record.SetValueHidden(true);
        EXPECT_LT(record.mRect.GetWidth(), withoutLabel) << type;
    }
}

TEST_F(ControlViews, NothingIsLeftOfAFormerLook) {
    TSModul *macro = Add(ModuleType::kMacro), *list = Add(ModuleType::kList), *lamp = Add(ModuleType::kLamp),
            *picture = Add(ModuleType::kMultiPicture), *source = Feed(lamp, {0}, 0.2f);
    GetRecord(macro).SetStyle(FrameStyle::k3DFrame);
    auto& entries = *static_cast<ListCtrlData*>(list->mpCtrlData);
    entries.SetEntryCount(4);
    for (int32_t i = 0; i < 4; ++i) entries.SetEntryLabel(i, "An entry as wide as the list");
    GetRecord(list).SetStyle(SwitchStyle::kList);
    GetRecord(list).SetCtrlSize(100, 50);
    lamp->SetContinuous(true);
    lamp->SetRangeMin(0);
    lamp->SetRangeMax(1);
    // The lamp uses the frames of the picture module, so its step from 0.2 to 0.8 swaps a whole
    // picture.
    static_cast<LampBiViewData&>(GetRecord(lamp)).SetPictureId(picture->mpBitmapParams->GetPictureId());
    Start();
    doc->Root()->DeselectTree();
    Tick();
    const std::pair<TSModul*, std::function<void()>> changes[] = {
        {macro, [&] { macro->Select(); }},
        {list, [&] { GetRecord(list).SetCtrlSize(80, 50); }},
        {lamp, [&] { Set(source, 0.8f); }},
        {picture, [&] { GetRecord(picture).SetCtrlSize(40, 20); }},
    };
    for (const auto& [module, change] : changes) {
        change();
        Tick();
        const std::vector<uint32_t> look = Look(module);
        GetRecord(module).SetVisible(false);
        GetRecord(module).SetVisible(true);  // with a new view
        Tick();
        // The old view was painted over its former look, while the new one starts from nothing.
        // Any pixel left behind would make the two differ.
        EXPECT_TRUE(Look(module) == look) << module->mName.Text();
    }
}

using ControlViewsThreads = ControlViews;

TEST_F(ControlViewsThreads, EachIsResizedAndDeletedWhileTheSoundFeedsIt) {
    TSModul* noise = doc->Add("Noise", instrument);
    Feed(noise, {0}, 1);
    std::vector<TSModul*> modules;
    for (const ShownType& shown : kShownTypes) {
        // Types without inputs are left out, as no sound could feed them.
        if (shown.inputs.empty()) continue;
        TSModul *module = modules.emplace_back(Add(shown.type)), *events = doc->Add("A to E Perm", instrument);
        Feed(events, {0}, 1000);
        doc->Wire(noise, 0, events, 1);
        // The noise reaches the first eight inputs at most, through a module that turns it into
        // events.
        for (int32_t port = 0; port < std::min(module->mNumInPorts, 8); ++port) doc->Wire(events, 0, module, port);
        if (module->mpTable) Watch(module, 0);
    }
    TSModul* scope = instrument->FindByType(ModuleType::kXY);
    static_cast<XYViewData&>(GetRecord(scope)).mpParams->SetObjectType(TXYViewParams::kScope);
    Start();
    const std::vector<uint32_t> empty = Look(scope);
    doc->Play(2048);
    Tick();
    // The scope was looked at while empty, and 2048 samples have to leave a visible trace before
    // the threads are tried.
    EXPECT_TRUE(Look(scope) != empty);

    // From here to the end of the test the sound is computed on a thread of its own, while this
    // one changes the panel.
    const AudioThread sound(*doc);
    for (TSModul* module : modules) {
        for (int32_t size : {40, 3}) {
            GetRecord(module).SetCtrlSize(size, 2 * size);
            // Waits until the sound has run on with the new size, so that both threads have worked
            // on the control before it changes again.
            sound.AwaitBlocks(2);
            Tick();
        }
        doc->Delete(module);
        Tick();
        // The module comes back while the sound is running, so restoring is tried under the same
        // conditions as deleting.
        doc->Undo();
    }
}

}  // namespace
