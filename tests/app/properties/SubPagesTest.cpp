// What the walk through every page doesn't see: effects beyond the setting itself.

#include <gtest/gtest.h>

#include "app/properties/PropertiesProgram.h"
#include "model/graph/TOutPort.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/LampViewData.h"
#include "model/records/MultiDisplayData.h"
#include "model/snapshots/ISnapArray.h"
#include "pvx/lists/ListControl2.h"
#include "resources/FormIds.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

// The fixture is the program itself, so the tests call Insert, Show and Press directly. GoogleTest
// makes a new one for each test, with a new ensemble and an empty instrument.
class SubPagesThreads : public testing::Test, public PropertiesProgram {};

// None of these modules is wired to the output, so only the switch can make them run. The state
// before it is remembered and not assumed, and undo has to return to just that.
TEST_F(SubPagesThreads, AlwaysActiveRunsAModuleThatNothingHears) {
    constexpr int32_t kAlwaysActive = 7;
    for (const int32_t type : {ModuleType::kSnapValue, ModuleType::kSnapValueArray, ModuleType::kTuning,
                               ModuleType::kSetRandom, ModuleType::kCloudDelay, ModuleType::kSend}) {
        SCOPED_TRACE(type);
        TSModul* const module = Insert(type);
        Show(module, Tab::kFunction);
        const auto runs = [&] { return !(module->mStateBits & TSModul::kUnreached); };
        const bool ran = runs();
        // The switch has the same number on two forms; which of them the page holds depends on the
        // type of module.
        Press(FindForm(FormId::kStatusActive) ? FormId::kStatusActive : FormId::kStatusActiveMono, kAlwaysActive);
        EXPECT_TRUE(runs());
        Choose(Command::kUndo);
        EXPECT_EQ(runs(), ran);
        Choose(Command::kRedo);
        EXPECT_TRUE(runs());
    }
}

// Compares the whole document as a file would hold it, so a second value that the setting changed
// along the way can't be missed after the undo.
TEST_F(SubPagesThreads, UndoBringsBackWhatASettingTookWithIt) {
    const struct {
        int32_t type, form, field;
        const char* text;
    } cases[] = {{ModuleType::kFader, FormId::kRangeKnob, 4, "0.001"},      // the steps
                 {ModuleType::kController, FormId::kMidiRange, 7, "126"}};  // the upper limit
    for (const auto& one : cases) {
        TSModul* const module = Insert(one.type);
        // With the upper limit at 100, a typed 126 has to push it along. It is set before the
        // bytes are taken, so undo must bring back the 100 as well.
        if (one.form == FormId::kMidiRange) module->SetUpperLimit(100);
        Show(module, Tab::kFunction);
        const std::string before = GetBytes();
        Enter(one.form, one.field, one.text);
        // Compared inside EXPECT_TRUE, so that a failure doesn't print the whole file.
        EXPECT_TRUE(GetBytes() != before);
        Choose(Command::kUndo);
        EXPECT_TRUE(GetBytes() == before) << one.type;
    }
}

TEST_F(SubPagesThreads, ASyncPulseEndsBeforeTheNextWhateverItsRate) {
    constexpr int32_t kRate = 10;
    TSModul* const pulse = Insert(ModuleType::kSyncPulse);
    Show(pulse, Tab::kFunction);
    const std::string before = GetBytes();
    // The rates go from slow to fast, so the length has to shrink along the way, from 6 to 4, 3
    // and 1.
    const std::pair<const char*, int32_t> lengths[] = {{"1/4", 6}, {"1/16", 4}, {"1/16T", 3}, {"1/32T", 1}};
    for (const auto& [rate, length] : lengths) {
        Pick(FormId::kFunctionSync, kRate, rate);
        EXPECT_EQ(pulse->mSyncB, length) << rate;
    }
    // Four undos for four picks: a length that was shortened belongs to the same step as its rate.
    for (int32_t i = 0; i < 4; ++i) Choose(Command::kUndo);
    EXPECT_TRUE(GetBytes() == before);
}

TEST_F(SubPagesThreads, ALampKeepsItsOwnColourInTheHistory) {
    constexpr int32_t kGreen = 4, kSetOnColour = 19;
    TSModul* const lamp = Insert(ModuleType::kLamp);
    // A reference to the lamp's record for panel B, so each check sees the colour as it is after
    // the latest step.
    const auto& record = static_cast<LampBiViewData&>(GetPanelRecord(*lamp, 2));
    const uint32_t red = record.mOnColour;
    Show(lamp, Tab::kAppearance);
    // The dialog gives the colour without its top byte; the record stores it opaque, as
    // 0xFF404040.
    display.Answer(platform::DialogRequest::kColour, 0, "", 0x404040);
    Press(FormId::kLampColour, kSetOnColour);
    EXPECT_EQ(record.mOnColour, 0xFF404040);
    // Green replaces the lamp's own colour, so the first undo has to bring back that colour itself
    // and the second the red from the start.
    Press(FormId::kLampColour, kGreen);
    Choose(Command::kUndo);
    EXPECT_EQ(record.mOnColour, 0xFF404040);
    Choose(Command::kUndo);
    EXPECT_EQ(record.mOnColour, red);
}

TEST_F(SubPagesThreads, ADisplaysColourOptionLeavesTheKindOfItsObjectsAlone) {
    constexpr int32_t kIgnoreColour = 18, kRectangle = 0;
    TSModul* const module = Insert(ModuleType::kMultiDisplay);
    auto& data = *static_cast<MultiDisplayData*>(module->mpCtrlData);
    Show(module, Tab::kFunction);
    *data.GetObject(0) = {.mType = kRectangle, .mColour = 0xFF123456};  // the kind that an open input gives
    // Switched off, the option leaves the object's colour as it is; switched on, it turns it
    // black. The undo has to restore 0xFF123456, and the kind of the object stays a rectangle
    // throughout.
    for (const uint32_t colour : {0xFF123456, 0xFF000000}) {            // off, then on
        Press(FormId::kFunctionMultiDisplay, kIgnoreColour);
        EXPECT_EQ(data.GetObject(0)->mType, kRectangle);
        EXPECT_EQ(data.GetObject(0)->mColour, colour);
    }
    Choose(Command::kUndo);
    EXPECT_EQ(data.GetObject(0)->mColour, 0xFF123456);
}

TEST_F(SubPagesThreads, ADisplaysObjectsLookAsTheirInputSaysWhenItIgnoresTheIndexAgain) {
    constexpr int32_t kAlwaysActive = 7, kIgnoreObject = 15, kRectangle = 0, kBar = -1;
    TSModul *const number = Insert(ModuleType::kConstant), *const module = Insert(ModuleType::kMultiDisplay);
    const auto& object = *static_cast<MultiDisplayData*>(module->mpCtrlData)->GetObject(0);
    number->SetRangeMin(kBar);
    Show(module, Tab::kFunction);
    // Nothing hears the display, so it has to be kept active to take over what its inputs say.
    Press(FormId::kStatusActive, kAlwaysActive);
    for (const int32_t type : {kRectangle, kBar}) {  // the first is what an open input gives
        Press(FormId::kFunctionMultiDisplay, kIgnoreObject);
        // Connected only in the second round and while the index is not ignored. The first round
        // shows the rectangle of the open input, the second the -1 from the constant.
        if (type == kBar) module->mppInPort[1]->Connect(number->mppOutPort[0], true);
        Tick();
        EXPECT_EQ(object.mType, type);
        // No tick follows, so the kind of the object has to be right as soon as the option is
        // pressed.
        Press(FormId::kFunctionMultiDisplay, kIgnoreObject);
        EXPECT_EQ(object.mType, type);
    }
}

// The instrument's own 3 must win over the ensemble's 2 on its page. After the undo it has no
// tuning of its own and takes the 2 again.
TEST_F(SubPagesThreads, ANestedInstrumentShowsItsOwnTuning) {
    constexpr int32_t kTune = 20;
    Show(Root(), Tab::kFunction);
    Enter(FormId::kFunctionEnsemble, kTune, "2");
    Show(instrument, Tab::kFunction);
    Enter(FormId::kFunctionInstrument, kTune, "3");
    EXPECT_EQ(Read(FormId::kFunctionInstrument, kTune), "3.00");
    Choose(Command::kUndo);
    EXPECT_EQ(instrument->mpInstr->GetTuning(), 2);
}

TEST_F(SubPagesThreads, AnInstrumentShowsWhatItsModulesSetUntilUndo) {
    constexpr int32_t kTune = 20, kValue = 1, kAlwaysActive = 7;
    TSModul* const constant = Insert(ModuleType::kConstant);
    Show(constant, Tab::kFunction);
    Enter(FormId::kFunctionConstant, kValue, "5");
    TSModul* const tuning = Insert(ModuleType::kTuning);
    // The 5 goes from the constant through the tuning module into the instrument, but only while
    // that module runs. Undo takes back the switch pressed last, so the instrument's own 0 shows
    // again.
    tuning->mppInPort[0]->Connect(constant->mppOutPort[0], true);
    Press(FormId::kStatusActive, kAlwaysActive);
    Show(instrument, Tab::kFunction);
    EXPECT_EQ(Read(FormId::kFunctionInstrument, kTune), "5.00");
    Choose(Command::kUndo);
    EXPECT_EQ(Read(FormId::kFunctionInstrument, kTune), "0.00");
}

TEST_F(SubPagesThreads, SnapParametersComeAndGoWithTheirPortsAndWires) {
    // Insert and append are 17 and 18, the clipping column is 5. The outputs of the parameters
    // start at index 3, so row n belongs to output 3 + n.
    enum { kDelete = 16, kInsert, kAppend, kList = 31, kMaxColumn = 4, kClippingColumn, kFirstOutput = 3 };
    TSModul *const array = Insert(ModuleType::kSnapValueArray), *const lamp = Insert(ModuleType::kLamp);
    Show(array, Tab::kFunction);
    auto& list = *FindControl<ZA::PVX::ListControl2>(FormId::kSnapParameters, kList);
    // The last argument opens the cell for editing, and Ctrl+A selects its text, so that what is
    // typed replaces the old number.
    const auto enterMax = [&](int32_t row, const char* text) {
        list.SelectCell(row, kMaxColumn, false, false, true);
        Key('A', platform::kCtrlDown);
        Type(text);
        Key(platform::kEnter);
    };
    const auto maxima = [&] {
        std::string text;
        for (int32_t row = 0; row < list.GetRowCount(); ++row) text += list.GetCellText(row, kMaxColumn) + " ";
        return text;
    };
    enterMax(0, "5");
    Press(FormId::kSnapParameters, kAppend);
    enterMax(1, "7");
    // "many" is no number, so the 7 stays. The row inserted next starts with the maximum of the
    // row it was inserted at, which gives 5, 7 and 7.
    enterMax(1, "many");
    Press(FormId::kSnapParameters, kInsert);
    EXPECT_EQ(maxima(), "5 7 7 ");
    list.SelectCell(2, kClippingColumn, false, false, true);
    EXPECT_EQ(list.GetCellText(2, kClippingColumn), "X");

    // The output of row 2, at index 5. Once row 0 is deleted it has to be the same port at index
    // 4, while the lamp's wire goes with the output it came from.
    TOutPort* const last = array->mppOutPort[kFirstOutput + 2];
    lamp->mppInPort[0]->Connect(array->mppOutPort[kFirstOutput], true);
    const std::string before = GetBytes();
    list.SelectCell(0, 0, false, false, false);
    Press(FormId::kSnapParameters, kDelete);
    EXPECT_EQ(maxima(), "7 7 ");
    EXPECT_EQ(array->mppOutPort[kFirstOutput + 1], last);
    EXPECT_FALSE(lamp->mppInPort[0]->mpWire);
    Choose(Command::kUndo);
    EXPECT_TRUE(GetBytes() == before);
    // Nothing is compared here: the ports and the wire that undo restored have to get through a
    // run of the sound.
    Listen();
}
