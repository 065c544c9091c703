// The pictures in tests/data/pictures come from ImageMagick: 8 x 8 pixels, red above blue.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "app/properties/PropertiesProgram.h"
#include "model/records/ModViewData.h"
#include "model/records/SkinableViewData.h"
#include "resources/FormIds.h"
#include "support/ProjectFiles.h"
#include "support/TestFolder.h"
#include "views/Command.h"

namespace {

// Control ids count only within their form: kSkinMenu is looked up on FormId::kSkin, the two icon
// ids on FormId::kLookInstrument.
constexpr int32_t kSkinMenu = 28, kIconMenu = 13, kIconIndex = 11;
constexpr int32_t kPictureName = 2, kFrameHeight = 34, kReplaceImage = 36, kPictureOk = 38, kPictureCancel = 39;
constexpr uint32_t kRedPixel = 0xFFFF0000, kBluePixel = 0xFF0000FF;

std::string GetExample(const char* name) { return platform::FromNative(SourceFile("tests/data/pictures/") + name); }

// Queues the steps and a final click for the picture dialog and returns at once, so it must be
// called before whatever opens the dialog. Without steps the dialog is only closed with the given
// button.
void InDialog(
    PropertiesProgram& program, int32_t button, std::function<void()> steps = [] {}) {
    // The steps and the button are copied because the queued function runs after InDialog has
    // returned.
    program.display.Then([=, &program] {
        steps();
        program.display.Click(program.Find(program.FindControl(FormId::kPictureProperties, button)));
    });
}

// Looks the control up on the open dialog, so it belongs in the steps given to InDialog.
void SetDialogField(PropertiesProgram& program, int32_t id, int32_t value) {
    program.FindControl<ZA::PVX::ValueEditControl>(FormId::kPictureProperties, id)
        ->SetValue(ZA::PVX::ControlValue::FromInt(value), true);
}

// The answer to the file dialog is queued first, since picking the menu entry is what asks for the
// file.
void OpenPicture(PropertiesProgram& program, int32_t form, int32_t menu, const std::string& file) {
    program.display.Answer(platform::DialogRequest::kOpenFile, 0, file);
    program.Pick(form, menu, " -> Open from file...");
}

// 0 means that the control has no skin. The cast relies on the module having a SkinableViewData as
// its panel record, as a button has.
int32_t GetSkinOf(const TSModul* module) {
    return static_cast<SkinableViewData&>(GetPanelRecord(*module, 1)).GetPictureId();
}
// Returns the stored picture itself and not a copy, so addresses can be compared to tell whether a
// picture was exchanged. The id must belong to a stored picture.
const ZA::UIA::Picture& GetImage(int32_t id) { return *GetUserPictures().Find(id)->picture; }

}  // namespace

TEST(UserPictureThreads, FilesOfOtherProgramsBecomeSkinsAndTravelInTheDocument) {
    PropertiesProgram program;
    for (const char* file : {"strip.bmp", "alpha.bmp", "strip.tga", "packed.tga"}) {
        SCOPED_TRACE(file);
        program.StartAnew();
        TSModul* button = program.Insert(ModuleType::kButton);
        program.Show(button, PropertiesSelectForm::kAppearance);
        const std::string plain = program.GetBytes();
        // The pictures are 8 pixels high, so a frame height of 4 cuts them into 8 / 4 = 2 frames.
        InDialog(program, kPictureOk, [&] { SetDialogField(program, kFrameHeight, 4); });
        OpenPicture(program, FormId::kSkin, kSkinMenu, GetExample(file));
        ASSERT_NE(GetSkinOf(button), 0) << program.LastMessage();
        program.Choose(Command::kUndo);
        // Compared inside EXPECT_TRUE, so a failure doesn't print two whole documents.
        EXPECT_TRUE(program.GetBytes() == plain);
        // The first button needs its skin back before a second one gets the same file.
        program.Choose(Command::kRedo);

        program.Show(program.Insert(ModuleType::kButton), PropertiesSelectForm::kAppearance);
        InDialog(program, kPictureOk, [&] { SetDialogField(program, kFrameHeight, 4); });
        OpenPicture(program, FormId::kSkin, kSkinMenu, GetExample(file));
        const std::string bytes = program.GetBytes();
        ASSERT_TRUE(program.SaveAndOpen(program.folder.Path("Skin.ens")));
        // A picture lost or doubled on the way through the file would change the length.
        EXPECT_EQ(program.GetBytes().size(), bytes.size()) << "both have the same picture";
        button = program.instrument->FindByType(ModuleType::kButton);
        const ZA::UIA::Picture& image = GetImage(GetSkinOf(button));
        EXPECT_EQ(image.frameCount, 2u);
        // Red in the top row and blue in the bottom one show that the rows are the right way up,
        // whichever end the file format begins with.
        EXPECT_EQ(image.GetRow(0)[0], kRedPixel);
        EXPECT_EQ(image.GetRow(7)[7], kBluePixel);
        program.Choose(Command::kToggleProperties);
        EXPECT_THAT(program.Look(program.Find(button)), testing::Contains(kRedPixel));
    }
}

TEST(UserPictureThreads, ADamagedFileOrACancelledDialogLeavesNothing) {
    const TestFolder folder;
    folder.Write("short.bmp", "BM1234");
    // The length is given because the text begins with a zero byte, where a plain C string would
    // end.
    folder.Write("short.tga", std::string("\0\0\2\0\0\0\0\0\0\0\0\0\x40\0\x40\0\x20\x08pixels", 24));
    PropertiesProgram program;
    program.Show(program.Insert(ModuleType::kButton), PropertiesSelectForm::kAppearance);
    const size_t pictures = GetUserPictures().GetAll().size();
    for (const char* file : {"short.bmp", "short.tga"}) {
        // No steps are queued for the picture dialog: the file is to be refused with a message
        // that names it.
        OpenPicture(program, FormId::kSkin, kSkinMenu, folder.Path(file));
        EXPECT_THAT(program.LastMessage(), testing::HasSubstr(file));
    }
    InDialog(program, kPictureCancel);
    OpenPicture(program, FormId::kSkin, kSkinMenu, GetExample("strip.tga"));
    EXPECT_EQ(program.Read(FormId::kSkin, kSkinMenu), "<none>");

    // The undo runs while the dialog is open. It reaches the insertion of the button only if the
    // refused files and the cancelled dialog left no steps of their own.
    program.display.Then([&] { program.Document().Undo(); });  // the button goes, and the dialog with it
    OpenPicture(program, FormId::kSkin, kSkinMenu, GetExample("strip.tga"));
    EXPECT_FALSE(program.FindWindow("Picture Properties"));
    EXPECT_EQ(GetUserPictures().GetAll().size(), pictures);
}

TEST(UserPictureThreads, ChangedPropertiesAndAReplacedImageAreOneStep) {
    constexpr int32_t kForm = FormId::kLookInstrument;
    PropertiesProgram program;
    program.Show(program.instrument, PropertiesSelectForm::kAppearance);
    InDialog(program, kPictureOk, [&] { SetDialogField(program, kFrameHeight, 4); });
    OpenPicture(program, kForm, kIconMenu, GetExample("strip.tga"));
    // Two frames have the indexes 0 and 1, so 9 is brought down to 1.
    program.Enter(kForm, kIconIndex, "9");
    const ModViewWithStructureData& box = *program.instrument->GetStructViewData();
    EXPECT_EQ(box.mStructIconFrame, 1);

    const ZA::UIA::Picture* const first = &GetImage(box.mStructIcon.GetId());
    const size_t pictures = GetUserPictures().GetAll().size();
    // Replaces the image twice and then the name within one visit to the dialog, which the given
    // button ends. Cancel must drop all three changes, OK must make one undo step of them.
    const auto replaceTwice = [&](int32_t button) {
        InDialog(program, button, [&] {
            for (const char* file : {"strip.bmp", "packed.tga"}) {
                // Each press asks for a file, so its answer has to be waiting beforehand.
                program.display.Answer(platform::DialogRequest::kOpenFile, 0, GetExample(file));
                ZA::PVX::SwitchEventData press = {};
                program.FindControl(FormId::kPictureProperties, kReplaceImage)->Notify(ZA::PVX::kChanged, &press);
            }
            ZA::PVX::TextEventData name = {{}, "Other"};
            program.FindControl(FormId::kPictureProperties, kPictureName)->Notify(ZA::PVX::kChanged, &name);
        });
        program.Pick(kForm, kIconMenu, " -> Picture Properties...");
    };
    // The same address is expected, not just an equal picture: cancel and undo must leave or bring
    // back the very object.
    const auto expectFirst = [&] {
        EXPECT_EQ(&GetImage(box.mStructIcon.GetId()), first);
        EXPECT_EQ(first->frameCount, 2u);
        EXPECT_EQ(program.Read(kForm, kIconMenu), "strip");
    };
    replaceTwice(kPictureCancel);
    expectFirst();
    EXPECT_EQ(GetUserPictures().GetAll().size(), pictures);
    replaceTwice(kPictureOk);
    EXPECT_NE(&GetImage(box.mStructIcon.GetId()), first);
    EXPECT_EQ(program.Read(kForm, kIconMenu), "Other");
    // One undo has to take back both replacements and the name together.
    program.Choose(Command::kUndo);
    expectFirst();

    // With the frame height left alone the picture stays whole, so index 1 would lie past its only
    // frame and falls to 0. Undo must restore the index along with the picture.
    InDialog(program, kPictureOk);
    OpenPicture(program, kForm, kIconMenu, GetExample("strip.bmp"));  // it has one frame
    EXPECT_EQ(box.mStructIconFrame, 0);
    program.Choose(Command::kUndo);
    EXPECT_EQ(box.mStructIconFrame, 1);
}

TEST(UserPictureThreads, AMultiPictureTellsItsLastFrameWhenThePictureIsCutAnew) {
    constexpr int32_t kForm = FormId::kFunctionMultiPicture, kMenu = 13, kLastFrame = 3;
    PropertiesProgram program;
    TSModul* const module = program.Insert(ModuleType::kMultiPicture);
    // The port for the last frame is wired to the output, so Listen shows its value: 0 for a
    // single frame, more once there are two.
    program.instrument->FindByType(ModuleType::kOut)->mppInPort[0]->Connect(module->mppOutPort[kLastFrame], true);
    program.Show(module, PropertiesSelectForm::kFunction);
    InDialog(program, kPictureOk);
    OpenPicture(program, kForm, kMenu, GetExample("strip.tga"));
    EXPECT_EQ(program.Listen(), 0);
    InDialog(program, kPictureOk, [&] { SetDialogField(program, kFrameHeight, 4); });
    program.Pick(kForm, kMenu, " -> Picture Properties...");
    EXPECT_GT(program.Listen(), 0.01);
    program.Choose(Command::kUndo);
    EXPECT_EQ(program.Listen(), 0);
}

TEST(UserPictureThreads, AControlIsAsLargeAsItsPictureUntilItGetsASizeOfItsOwn) {
    constexpr int32_t kForm = FormId::kFunctionMultiPicture, kMenu = 13, kWidth = 1, kHeight = 5;
    PropertiesProgram program;
    TSModul* module = program.Insert(ModuleType::kMultiPicture);
    // The sizes on both panels after each step, oldest first; the end of the test walks back
    // through them.
    std::vector<std::array<TPoint, 2>> sizes;
    const auto getSizes = [&] {
        const CtrlViewData &a = GetPanelRecord(*module, 1), &b = GetPanelRecord(*module, 2);
        return std::array{TPoint{a.mCtrlWidth, a.mCtrlHeight}, TPoint{b.mCtrlWidth, b.mCtrlHeight}};
    };
    // Records the measured sizes and compares them with the expected one, which must hold on both
    // panels.
    const auto expect = [&](TPoint size) { EXPECT_EQ(sizes.emplace_back(getSizes()), (std::array{size, size})); };
    const auto cut = [&](int32_t height) {
        program.Show(module, PropertiesSelectForm::kFunction);
        InDialog(program, kPictureOk, [&program, height] { SetDialogField(program, kFrameHeight, height); });
        program.Pick(kForm, kMenu, " -> Picture Properties...");
    };
    expect({32, 32});
    program.Show(module, PropertiesSelectForm::kFunction);
    InDialog(program, kPictureOk);
    OpenPicture(program, kForm, kMenu, GetExample("strip.tga"));
    expect({8, 8});
    // The first round spoils panel 2 alone, the second round both panels.
    for (const int32_t firstUnseen : {2, 1}) {
        for (int32_t panel = firstUnseen; panel <= 2; ++panel) {  // as it once was until somebody looked at the panel
            GetPanelRecord(*module, panel).SetCtrlSize(32, 32);
            GetPanelRecord(*module, panel).SetRect({}, false);
        }
        ASSERT_TRUE(program.SaveAndOpen(program.folder.Path("Old.ens")));
        module = program.instrument->FindByType(ModuleType::kMultiPicture);
        // The undo steps checked below begin with the opened document, so the record must begin
        // there too.
        sizes.clear();
        expect({8, 8});
    }
    cut(4);
    expect({8, 4});
    program.Show(module, PropertiesSelectForm::kAppearance);
    program.Enter(FormId::kSize, kWidth, "100");
    expect({100, 4});
    program.Enter(FormId::kSize, kHeight, "2");
    expect({100, 2});
    // The size doesn't change here, yet the cut is still a step to be undone, so it gets an entry
    // of its own.
    cut(2);  // as high as it is already
    expect({100, 2});
    // The last entry is the present state and is dropped first. The five entries then take four
    // undos, the last of which must lead back to 8 x 8.
    for (sizes.pop_back(); !sizes.empty(); sizes.pop_back()) {
        program.Choose(Command::kUndo);
        EXPECT_EQ(getSizes(), sizes.back()) << sizes.size();
    }
}
