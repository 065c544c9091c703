/*
 * Drives the property page of core modules and checks the model, the undo history and the computed
 * sound. CoreProgram builds a core structure from a line of text, and its Select puts one module
 * on the page, where controls are worked by form and control id. Steps for a dialog are queued
 * before the press that opens it, since they run while that press is under way. The last tests
 * cover what table import and TextTableReader accept, clamp or refuse.
 */
#include <gmock/gmock.h>

#include <cfloat>

#include "app/properties/PropertiesProgram.h"
#include "core/bridge/K5XUndoManager.h"
#include "model/graph/K5XData.h"
#include "pvx/lists/ListControl2.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/sound/CoreStructures.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/coretable/KXTableResizeForm.h"
#include "views/coretable/TableElements.h"
#include "views/coretable/TextTableReader.h"

namespace CorePageTests {

using namespace ZA;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr int32_t kPage = FormId::kFunctionCore;
constexpr int32_t kList = 4, kPrecision = 6, kLook = 8, kType = 10, kSolid = 11, kValue = 14, kTable = 18,
                  kSecondRadio = 21, kLoadIcon = 26, kPreview = 28, kClearIcon = 29;
constexpr int32_t kResize = 1, kImport = 2, kReadOut = 5, kShowValues = 10, kShowGraph = 11;
constexpr int32_t kOk = 1, kApply = 2, kCancel = 3, kValues = 3;

std::vector<double> ElementsOf(const SD::ArrayValue& table) {
    std::vector<double> values;
    for (int32_t i = 0; i < table.GetCount(); ++i) values.push_back(GetTableElement(table, i));
    return values;
}

// A cell that is heard.
struct CoreProgram : PropertiesProgram {
    // Hear does nothing for a module without outputs and selects the cell again, so the structure
    // with its Out is built first and Show comes last.
    explicit CoreProgram(const std::string& text) {
        cell = Insert(ModuleType::kAudioCoreCell);
        Edit([&] { modules = SD::BuildFromText(Board(), text); });
        Hear(cell);
        Show(cell, PropertiesSelectForm::kFunction);
    }
    SDI::Structure Board() { return cell->mpK5XData->mInstrument.GetRootStructure(); }
    void Edit(const std::function<void()>& edit) { TestCore::Gesture(*cell->mpK5XData->mpUndoManager, edit); }
    SDI::PropertySet Select(const SDI::Module& module) {
        App().ShowCoreItemProperties(module.GetProperties(), true);
        Tick();
        return module.GetProperties();
    }
    // Takes the first module of that type, which must occur in the text. Modules added later
    // aren't in the list and go through the other overload.
    SDI::PropertySet Select(int32_t type) { return Select(*std::ranges::find(modules, type, &SDI::Module::GetType)); }
    float Output() {
        // The end of compiling is awaited and a tick lets the result arrive before sound is
        // computed; otherwise the value could still belong to the structure before the edit.
        Document().mCoreStudio->WaitUntilCompilerIdle();
        Tick();
        Listen();
        return cell->GetOutputValue(0, 0);
    }
    bool Shows(int32_t id) { return FindForm(kPage)->GetControl(id)->IsVisible(); }

    // Steps inside the dialogs, one after the other.
    void ThenPress(int32_t form, int32_t id) {
        // The control is looked up when the step runs, because the dialog doesn't exist yet when
        // the step is queued.
        display.Then([=, this] { display.Tick(600), display.Click(Find(FindControl(form, id))); });
    }
    void ThenSet(int32_t id, double value) {
        display.Then([=, this] {
            FindControl<PVX::ValueEditControl>(FormId::kCoreTableSize, id)
                ->SetValue(PVX::ControlValue::FromDouble(value));
        });
    }
    void ThenExpectReadOut(std::string text) {
        display.Then([=, this] { EXPECT_EQ(Read(FormId::kCoreTableHeader, kReadOut), text); });
    }

    TSModul* cell;
    std::vector<SDI::Module> modules;
};

// Follows one comparison through several edits: the new constant is less than 1 and gives 1, then
// 2.75 < 1 gives 0, and after the switch to >= the same 2.75 gives 1.
TEST(CorePageThreads, ValueTypeAndModeAreHeardAndUndone) {
    CoreProgram program("x = In (\"x\")  Out (Compare (x, 1; <))");
    SDI::Module constant;
    const SDI::Module compare = *std::ranges::find(program.modules, SD::IM::kCompare, &SDI::Module::GetType);
    program.Edit([&] { SD::Connect(constant = SD::AddModule(program.Board(), SD::IM::kConst), 0, compare, 0); });
    EXPECT_EQ(program.Output(), 1);
    program.Select(constant);
    program.Enter(kPage, kValue, "2.75");
    EXPECT_EQ(program.History().GetUndoName(), "Change Const Value");
    EXPECT_EQ(program.Output(), 0);
    const int32_t steps = program.History().mGroupCount;
    program.Enter(kPage, kValue, "2.75");
    program.Pick(kPage, kPrecision, "32 Bit");
    EXPECT_EQ(program.History().mGroupCount, steps);

    // The second radio cuts 2.75 down to 2 and greys the precision. A single undo has to bring
    // back both, so the two changes belong to one step.
    program.Press(kPage, kSecondRadio);
    EXPECT_EQ(program.Read(kPage, kValue), "2");
    EXPECT_FALSE(program.FindForm(kPage)->GetControl(kPrecision)->IsEnabled());
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.Read(kPage, kValue), "2.75");
    EXPECT_TRUE(program.FindForm(kPage)->GetControl(kPrecision)->IsEnabled());

    program.Select(compare);
    EXPECT_FALSE(program.Shows(kValue) || program.Shows(kList));
    program.Pick(kPage, kType, ">=");
    EXPECT_EQ(program.Output(), 1);

    program.Select(SD::IM::kIn);
    program.Press(kPage, kSecondRadio);
    EXPECT_TRUE(program.cell->mppInPort[0]->IsEvent());
    EXPECT_EQ(program.Output(), 1);
}

TEST(CorePageThreads, AMacroGetsItsLookAndItsPageGoesWithIt) {
    CoreProgram program("Out (1)");
    SDI::Module macro;
    program.Edit([&] { macro = SD::AddModule(program.Board(), SD::IM::kMacro); });
    const SDI::PropertySet item = program.Select(macro);
    program.Pick(kPage, kLook, "Small");
    program.Press(kPage, kSolid);
    EXPECT_EQ(macro.GetLook(), SD::kSmallLook);
    EXPECT_EQ(item.Find(SD::kSolidProperty).GetInt(), 1);

    const auto& list = *program.FindControl<PVX::ListControl2>(kPage, kList);
    program.display.Answer(platform::DialogRequest::kMenu, 1002);
    // A first click may just select the row, so a second follows if the alignment hasn't moved.
    // The menu answer has to be waiting before either.
    for (int32_t i = 0; i < 2 && macro.GetPinAlignment() == SD::kPinsAtCentre; ++i)
        program.Click(program.FindCell(kPage, kList, 0, 1));
    EXPECT_EQ(list.GetCellText(0, 0) + "=" + list.GetCellText(0, 1), "Pin Alignment=Bottom");
    EXPECT_FALSE(list.IsEditingCell());

    const TestFolder folder;
    // The oversized picture comes first, while the macro has no icon, so its refusal shows as
    // null; 100 must then load.
    for (const int32_t width : {SD::kMaxIconSide + 1, 100}) {
        // An uncompressed 32-bit TGA header of 18 bytes, with the width in little-endian order:
        // 100 becomes 100, 0. The height is 60, hence 4 * 60 * width bytes of pixels.
        const std::string header = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, char(width), char(width >> 8), 60, 0, 32, 8};
        folder.Write("icon.tga", header + std::string(4 * 60 * width, '\xF0'));
        program.display.Answer(platform::DialogRequest::kOpenFile, 0, folder.Path("icon.tga"));
        program.Press(kPage, kLoadIcon);
        EXPECT_EQ(macro.GetIconPicture() != nullptr, width == 100);
    }
    EXPECT_THAT(program.GetMessages(), ElementsAre(HasSubstr("512 pixels")));
    EXPECT_EQ(program.FindControl(kPage, kPreview)->GetRect().GetWidth(), 48);
    program.Press(kPage, kClearIcon);
    EXPECT_FALSE(macro.GetIconPicture());
    program.Edit([&] { TestCore::Delete(macro); });
    program.Tick();
    EXPECT_FALSE(program.FindForm(kPage));
}

TEST(CorePageThreads, TheTableDialogStaysOnTheScreen) {
    CoreProgram program("t = Array (; 4)  Out (Read (t, 1))");
    program.Select(SD::IM::kArray);
    const TRect screen = program.display.GetWorkArea();
    program.GetShownPages().front()->GetWindow()->SetPosition({screen.right - 100, screen.bottom - 200}, false);
    program.display.Then([&] {
        const TPoint cancel = program.Find(program.FindControl(FormId::kCoreTableButtons, kCancel));
        EXPECT_LT(cancel.x, screen.right);
        EXPECT_LT(cancel.y, screen.bottom);
    });
    program.ThenPress(FormId::kCoreTableButtons, kCancel);
    program.Press(kPage, kTable);
}

// The dialog is opened twice. The first time one resize is applied and a second cancelled, which
// must leave the applied table in place; the second time a cell is typed into and confirmed with
// OK.
TEST(CorePageThreads, TheTableDialogWorksOnACopy) {
    using Resize = KXTableResizeForm;
    CoreProgram program("t = Array (; 4)  Out (Read (t, 1))");
    const SDI::Property property = program.Select(SD::IM::kArray).Find(SD::kTableProperty);
    SD::ArrayValue table(4, SD::kFloatSignal);
    // Chosen for the change to Int: 1.7 and -2.9 are cut towards zero to 1 and -2, and 3e20 lies
    // beyond the range and ends at INT32_MAX.
    const float values[] = {1.7f, -2.9f, 3e20f, 4.5f};
    for (int32_t i = 0; i < 4; ++i) table.WriteElement(i, &values[i], sizeof(float));
    program.Edit([&] { property.SetArray(table); });

    program.ThenExpectReadOut("4 Floats");
    program.ThenPress(FormId::kCoreTableHeader, kResize);
    program.display.Then(
        [&] { program.Pick(*program.FindControl<PVX::ButtonMenuControl>(FormId::kCoreTableSize, Resize::kType), 0); });
    program.ThenSet(Resize::kSize, 6);
    program.ThenSet(Resize::kValue, 7);
    // After this press the four old values are kept, and 7 goes into the two new elements alone.
    program.ThenPress(FormId::kCoreTableSize, Resize::kInitializeAll);
    program.ThenPress(FormId::kCoreTableSize, Resize::kOk);
    program.ThenExpectReadOut("6 Ints");
    // The dialog already says 6 Ints while the property still has 4 elements: nothing is written
    // before Apply.
    program.display.Then([&] { EXPECT_EQ(property.GetArray().GetCount(), 4); });
    program.ThenPress(FormId::kCoreTableButtons, kApply);
    program.ThenPress(FormId::kCoreTableHeader, kResize);
    program.ThenSet(Resize::kSize, 1);
    program.ThenPress(FormId::kCoreTableSize, Resize::kOk);
    program.ThenExpectReadOut("1 Int");
    program.ThenPress(FormId::kCoreTableButtons, kCancel);
    program.Press(kPage, kTable);
    EXPECT_THAT(ElementsOf(property.GetArray()), ElementsAre(1, -2, INT32_MAX, 4, 7, 7));
    EXPECT_EQ(program.History().GetUndoName(), "Change Table values");
    EXPECT_EQ(program.Output(), -2);

    program.ThenPress(FormId::kCoreTableHeader, kShowGraph);
    program.display.Then([&] {
        const TPoint list = program.Find(program.FindControl(FormId::kCoreTableValues, kValues));
        const TPoint graph = program.Find(program.FindControl(FormId::kCoreTableGraph, 2));
        EXPECT_EQ(graph - list, (TPoint{280, 0}));
        program.FindControl<PVX::DETAIL::ListControlBase>(FormId::kCoreTableValues, kValues)
            ->SelectCell(1, 1, false, false, true);
        program.display.Type("42");
    });
    program.ThenPress(FormId::kCoreTableButtons, kOk);  // with the cell still open
    program.Press(kPage, kTable);
    EXPECT_EQ(program.Output(), 42);
    // The first undo takes back the typed cell, the second the applied resize, which restores the
    // Float table and -2.9.
    program.Choose(Command::kUndo);
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.Output(), -2.9f);
}

// Writes each word as four bytes, lowest first, or highest first when swapped: 0x3F800000 gives 00
// 00 80 3F, swapped 3F 80 00 00.
std::string Words(std::initializer_list<uint32_t> words, bool swapped = false) {
    std::string bytes;
    for (const uint32_t word : words)
        for (int32_t i = 0; i < 4; ++i) bytes += char(word >> 8 * (swapped ? 3 - i : i));
    return bytes;
}

TEST(CorePageThreads, TablesComeFromFilesOrStayAsTheyAre) {
    constexpr int32_t kNotAsked = 0, kFloat32 = 1, kFloat64 = 4, kInteger = 5;
    constexpr uint32_t kOne = 0x3F800000, kTwo = 0x40000000;
    // Fills the header of the ztf files after its five words. The last two of these multiply to
    // the number of values: 2 by 1 needs two, so one value is too few, and 65536 by 65536 would
    // wrap to 0 in 32 bits and must be refused.
    const std::string rest(104, '\0');
    // PCM with two channels of 16 bits. The data holds the frames (0x4000, -0x4000) and (0x2000,
    // 0x1000), and the table takes one channel after the other: 0x4000, 0x2000, -0x4000, 0x1000,
    // or as floats, divided by 32768, 0.5, 0.25, -0.5, 0.125.
    const std::string stereo = "RIFF" + Words({44}) + "WAVEfmt " + Words({16, 0x20001, 44100, 176400, 0x100004}) +
                               "data" + Words({8, 0xC0004000, 0x10002000});
    std::string tooMany;
    // The <= makes one number more than the limit. Such a text still gets as far as the format
    // question and fails after it.
    for (size_t i = 0; i <= TextTableReader::kMaxNumbers; ++i) tooMany += "1 ";
    const struct {
        std::string name, bytes;
        int32_t format;
        std::vector<double> values;  // none: as before
        std::string message = "";
    } cases[] = {
        {"a.txt", "1, 2; 3", kInteger, {1, 2, 3}},
        {"b.txt", "0.1", kFloat64, {0.1}},
        {"c.txt", "1 2 # three", kNotAsked, {}, "Cannot parse data from text file!"},
        {"d.txt", tooMany, kInteger, {}, "Error importing data from text file!"},
        {"e.wav", stereo, kFloat32, {0.5, 0.25, -0.5, 0.125}},
        {"f.wav", stereo, kInteger, {0x4000, 0x2000, -0x4000, 0x1000}},
        {"g.wav", "RIFF", kNotAsked, {}, "Audio file is corrupted or unsupported format!"},
        {"h.ztf", Words({1, 0, 1, 2, 1}, true) + rest + Words({kOne, kTwo}, true), kNotAsked, {1, 2}},
        {"i.ztf", Words({0, 0, 2, 1, 1}) + rest + Words({kOne}), kNotAsked, {}, "Unknown table file format!"},
        {"j.ztf", Words({0, 0, 1, 65536, 65536}) + rest, kNotAsked, {}, "Error reading table file!"},
        {"k.ztf", Words({0, 0, 1, 2, 1}) + rest + Words({kOne}), kNotAsked, {}, "Error reading table file!"},
        {"l.ens", "", kNotAsked, {}, "File format not supported!"},
    };
    CoreProgram program("t = Array (; 4)  Out (Read (t, 1))");
    const SDI::Property property = program.Select(SD::IM::kArray).Find(SD::kTableProperty);
    const TestFolder folder;
    // Writes the file and queues the steps, which run at the later press on kTable. They follow
    // the order of the dialogs: file, possible message, format, OK.
    const auto import = [&](const std::string& name, const std::string& bytes, int32_t format, bool complains) {
        folder.Write(name, bytes);
        program.display.Answer(platform::DialogRequest::kOpenFile, 0, folder.Path(name));
        if (complains) program.display.Answer(platform::DialogRequest::kMessage, 0);
        program.ThenPress(FormId::kCoreTableHeader, kImport);
        if (format != kNotAsked) {
            program.ThenPress(FormId::kCoreTableImport, format);
            program.display.Then([&] { program.display.Key(platform::kEnter); });  // presses OK
        }
        program.ThenPress(FormId::kCoreTableButtons, kOk);
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        // The table carries over from case to case, so a refused file is compared with what the
        // last good one left: c.txt must leave the 0.1 from b.txt.
        const std::vector<double> before = ElementsOf(property.GetArray());
        const size_t messages = program.GetMessages().size();
        import(each.name, each.bytes, each.format, !each.message.empty());
        program.Press(kPage, kTable);
        EXPECT_EQ(ElementsOf(property.GetArray()), each.values.empty() ? before : each.values);
        // LastMessage alone could return one from an earlier case, so it counts when the number of
        // messages has grown.
        EXPECT_EQ(program.GetMessages().size() > messages ? program.LastMessage() : "", each.message);
    }
    import("empty.txt", "", kInteger, true);
    // With no values OK is refused and the dialog stays open, so Cancel has to close it. The table
    // is still 1, 2 from h.ztf.
    program.ThenPress(FormId::kCoreTableButtons, kCancel);
    program.Press(kPage, kTable);
    EXPECT_EQ(program.LastMessage(), "A table needs at least one value.");
    EXPECT_THAT(ElementsOf(property.GetArray()), ElementsAre(1, 2));
}

TEST(TextTableReader, ReadsNumbersWithPointsOrCommas) {
    // A comma separates numbers in "1,5\t2,5;" but is the decimal sign in ",5;0,25". Leading
    // comment lines and a byte order mark are skipped, numbers outside the range of double end at
    // DBL_MAX, -DBL_MAX or 0, and ".5" is accepted while "-.5" is not.
    const struct {
        const char* text;
        std::vector<double> values;  // none: refused
        bool whole = false;
    } cases[] = {
        {"# head\r\n; more\n\n 1,5\t2,5;\r", {1, 5, 2, 5}, true},
        {",5;0,25", {0.5, 0.25}},
        {"\xEF\xBB\xBF"
         "2 1e-3",
         {2, 0.001}},
        {"1.5e2 -2.5 .5 +3. 25E-2", {150, -2.5, 0.5, 3, 0.25}},
        {"1e999 -1e999 1e-999", {DBL_MAX, -DBL_MAX, 0}, true},
        {"-.5", {}},
        {"1e", {}},
        {"1-2", {}},
        {".", {}},
    };
    for (const auto& [text, values, whole] : cases) {
        SCOPED_TRACE(text);
        TextTableReader reader;
        // Import and HasWholeNumbers take no text and rely on what Analyse has read, so it comes
        // first and must succeed.
        ASSERT_EQ(reader.Analyse(text), !values.empty());
        if (values.empty()) continue;
        SD::ArrayValue table;
        reader.Import(table, SD::kDoubleSignal);
        EXPECT_EQ(ElementsOf(table), values);
        EXPECT_EQ(reader.HasWholeNumbers(), whole);
    }
}

}  // namespace CorePageTests
