// What the windows look like at rest, against the pictures in tests/data/screens. RENEW=1 ./test Stored takes those
// anew that look different now: see each of them before it is committed.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "app/Folders.h"
#include "app/preferences/PrefsManager.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/CtrlViewData.h"
#include "model/records/ICtrlData.h"
#include "model/records/UserPictures.h"
#include "model/records/ViewParams.h"
#include "resources/FormIds.h"
#include "support/ProjectFiles.h"
#include "support/program/Guide.h"
#include "support/program/PngFile.h"
#include "support/program/StructureUser.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/controls/CtrlView.h"
#include "views/properties/PropertiesSelectForm.h"

namespace {

using ZA::UIA::Picture;
using Tab = PropertiesSelectForm::ControlId;

// Other versions of the libraries that draw letters and icons make their edges a little lighter or darker.
bool IsSame(uint32_t colour, uint32_t other) {
    // Each channel may be off by up to 8: 200 against 208 passes, 200 against 209 does not. The
    // shifts pick the three low bytes, so the top one has no say. The casts keep a negative
    // difference from wrapping round before std::abs sees it.
    constexpr int32_t kFaint = 8;
    for (const int32_t shift : {0, 8, 16})
        if (std::abs(int32_t(colour >> shift & 255) - int32_t(other >> shift & 255)) > kFaint) return false;
    return true;
}

// Draws both side by side, and beside them the new one, faint, with what differs in red. Returns the number of pixels.
int32_t Compare(const Picture& stored, const Picture& now, Picture& shown) {
    constexpr int32_t kGap = 8;
    // The larger measures are taken, so two pictures of unequal size both fit. Two that are 280
    // pixels wide give a sheet of 3 * 280 + 16 = 856.
    const int32_t width = std::max(stored.width, now.width), height = std::max(stored.height, now.height);
    shown.Resize(3 * width + 2 * kGap, height);
    shown.Clear(0xFFFFFFFF);
    shown.Blit(0, 0, stored.width, stored.height, stored, 0, 0);
    shown.Blit(width + kGap, 0, now.width, now.height, now, 0, 0);
    int32_t count = 0;
    for (int32_t y = 0; y < height; ++y) {
        uint32_t* const row = shown.GetRow(y);
        for (int32_t x = 0; x < width; ++x) {
            // A pixel that only one picture has counts as different: 100 x 50 against 100 x 60
            // gives at least 1000. This is checked first, so that GetPixel is not asked for a
            // place outside either picture.
            const bool isInBoth = x < std::min(stored.width, now.width) && y < std::min(stored.height, now.height);
            const bool differs = !isInBoth || !IsSame(stored.GetPixel(x, y), now.GetPixel(x, y));
            // The faint pixel comes from the new picture already drawn in the middle column. Each
            // channel is divided by four and laid on 0xC0, so 0 becomes 0xC0 and 0xFF stays 0xFF;
            // the mask drops the bits that the shift brings in from the channel above.
            row[2 * (width + kGap) + x] = differs ? 0xFFFF0000 : 0xFFC0C0C0 | (row[width + kGap + x] >> 2 & 0x3F3F3F);
            count += differs;
        }
    }
    return count;
}

// Those that the library's panels don't have.
const struct {
    int32_t type;
    TPoint place;
    // Indices into mppInPort; ShowControls wires each of them to the same constant.
    std::vector<int32_t> inputs = {};  // that get a number
} kControls[] = {
    {ModuleType::kSwitch, {8, 27}, {0}},
    {ModuleType::kRgbLamp, {56, 27}, {0, 1}},
    {ModuleType::kNumericReadout, {120, 27}, {0}},
    {ModuleType::kMultiText, {176, 27}, {0}},
    {ModuleType::kPicture, {312, 27}},
    {ModuleType::kMultiPicture, {360, 27}, {0}},
    {ModuleType::kReceive, {432, 27}},
    {ModuleType::kICSend, {488, 27}},
    {ModuleType::kSnapshot, {568, 27}},
    {ModuleType::kStackedMacro, {8, 92}},
    {ModuleType::kXY, {232, 92}, {2, 3}},
    {ModuleType::kPolyDisplay, {392, 92}, {3, 4, 5}},
    {ModuleType::kMultiDisplay, {548, 92}, {4, 5, 6}},
    {ModuleType::kAudioTable, {8, 280}, {0}},
};

// Runs the program for one scene. A scene first brings the program into the state it wants, then
// calls Look or one of its variants, which compare the screen with the stored picture of that
// name.
struct Viewer : StructureUser {
    // A running engine shows its load, and what has played may show its last moment.
    explicit Viewer(std::string name) : name(std::move(name)) {
        guide::MoveLibrary(library);
        Choose(Command::kToggleAudio);
        Tick(101);  // so long a busy machine's last peak is shown
        Choose(Command::kNew);
    }

    // A picture that matches within the tolerance ends it at once, so RENEW leaves such files as
    // they are. Without RENEW the failure is recorded but the scene runs on, which matters inside
    // dialogs and menus that still have to be closed.
    void Look(const TRect& onScreen) {
        hasLooked = true;
        Tick(3);
        Picture stored, now, shown;
        guide::CopyScreen(*this, onScreen, now);
        const std::string file = SourceFile("tests/data/screens/" + name + ".png");
        ReadPng(file, stored);
        const int32_t count = Compare(stored, now, shown);
        if (count == 0) return;
        // Being set is enough: RENEW=0 renews too.
        if (std::getenv("RENEW")) return WritePng(file, now);
        const std::string difference = BuiltFile("test-logs/" + name + ".png");
        std::filesystem::create_directories(BuiltFile("test-logs"));
        WritePng(difference, shown);
        ADD_FAILURE() << count << " pixels differ. As it was, as it is, and where it differs: " << difference
                      << "\nIf it is meant to look so, RENEW=1 ./test Stored stores it.";
    }
    void LookAt(const std::string& title) { Look(guide::GetScreenRect(FindWindow(title))); }
    void LookAtTool(int32_t command, const std::string& title) { Choose(command), LookAt(title); }
    // Has to be called before the command that opens the dialog, as it only leaves a step to be
    // run later. The title is copied into that step because the string passed in may be gone by
    // then. Escape closes the dialog once the picture is taken.
    void LookInside(const std::string& title) {  // the dialog that opens next
        display.Then([=, this] { LookAt(title), display.Key(platform::kEscape); });
    }

    void Open(const std::string& file) { App().OpenDocument(GetFactoryFolder(kEnsembleFolder).GetFolder() + file); }
    void Press(int32_t form, int32_t control) { Click(FindControl(form, control)); }
    void ShowPage(TSModul* module, Tab tab) {
        App().SelectModule(module, true);
        Press(FormId::kPropertiesHeader, tab);
    }
    // Relies on the new module being appended: the last child is taken for the one just inserted.
    TSModul* Put(int32_t type, TSModul* structure) {
        App().InsertModule(Command::Insert(type), structure, ViewHost::kInStructure);
        return structure->mppChild[structure->mNumChildren - 1];
    }

    // Builds a panel with all of kControls, feeds their listed inputs from one constant and runs
    // the audio for a moment, so they have something to show.
    TSModul* ShowControls() {
        TSModul* const instrument = StartEmptyInstrument();
        Choose(Command::kShowPanel);
        TSModul* const number = Put(ModuleType::kConstant, instrument);
        number->SetRangeMin(0.6f);
        library.Write("steps.txt", "0.2 0.9 0.5 0.7");
        for (const auto& [type, place, inputs] : kControls) {
            TSModul* const module = Put(type, instrument);
            module->mAlwaysActive = true;
            for (const int32_t input : inputs) module->mppInPort[input]->Connect(number->mppOutPort[0], true);
            // The picture is a piece of the screen itself, its top left 32 x 32 pixels. The module
            // gets the id before the one from Add is released.
            if (module->mpBitmapParams) {
                auto picture = std::make_unique<Picture>();
                guide::CopyScreen(*this, {0, 0, 32, 32}, *picture);
                const int32_t id = GetUserPictures().Add(std::move(picture), "Corner");
                module->mpBitmapParams->SetPictureId(id);
                ReleaseUserPicture(id);
            }
            CtrlViewData& record = *module->mpCtrlData->GetViewData(1);
            record.SetVisible(true);
            record.SetPosition(place, true);
            if (module->Has(kHasTable)) display.DropFiles(Find(module), {library.native + "/steps.txt"});
        }
        // The constructor left the audio off, so this turns it on, and the same command below
        // turns it off again before a picture is taken.
        Choose(Command::kToggleAudio);
        Record(4096);
        Tick(3);
        Choose(Command::kToggleAudio);
        return instrument;
    }

    const std::string name;
    // Set by Look even if the pictures differ; stays false if no picture was ever asked for.
    bool hasLooked = false;
};

constexpr TRect kWholeScreen = {0, 0, 1280, 800}, kUpperHalf = {0, 0, 1280, 400}, kCorner = {0, 0, 280, 360};
constexpr int32_t kLabel = 3, kEntries = 31;  // on property pages

// The name serves as the test's name and as the file name, so it must be unique and made of
// letters, digits or underscores. The lambdas capture nothing, which lets them be plain function
// pointers.
const struct Scene {
    const char* name;
    void (*play)(Viewer&);
} kScenes[] = {
    {"Start", [](Viewer& v) { v.Look(kWholeScreen); }},
    {"Looper", [](Viewer& v) { v.Open("Looper.ens"), v.LookAt("Panel"); }},
    {"Controls", [](Viewer& v) { v.ShowControls(), v.Look(kWholeScreen); }},
    {"SelectedControls",
     [](Viewer& v) {
         v.ShowControls()->mpInstr->SetProtected(false);
         v.Choose(Command::kSelectAll), v.Look(kWholeScreen);
     }},

    {"Browser", [](Viewer& v) { v.LookAtTool(Command::kToggleBrowser, "Browser"); }},
    {"Snapshots", [](Viewer& v) { v.LookAtTool(Command::kToggleSnapshots, "Snapshots"); }},
    {"Player", [](Viewer& v) { v.LookAtTool(Command::kTogglePlayer, "Player"); }},
    {"Recorder", [](Viewer& v) { v.LookAtTool(Command::kToggleRecorder, "Recorder"); }},
    {"MapEditor",
     [](Viewer& v) {
         // The click below is counted from the editor's corner, so it lands on the same spot
         // wherever the window opens.
         v.Open("Grains.ens"), v.DoubleClick(v.Find(v.Root()->FindByType(ModuleType::kGrainCloud)));
         v.Click(guide::GetScreenRect(v.FindWindow("Sample Map Editor")).GetTopLeft() + TPoint{100, 164});
         v.LookAt("Sample Map Editor");
     }},

    {"Function", [](Viewer& v) { v.ShowPage(v.FindModule("Cutoff"), Tab::kFunction), v.LookAt("Properties"); }},
    {"Appearance", [](Viewer& v) { v.ShowPage(v.FindModule("Cutoff"), Tab::kAppearance), v.LookAt("Properties"); }},
    {"Connections", [](Viewer& v) { v.ShowPage(v.FindModule("Cutoff"), Tab::kConnections), v.LookAt("Properties"); }},
    {"List",
     [](Viewer& v) {
         v.ShowPage(v.FindModule("Wave 1"), Tab::kFunction);
         v.Press(FormId::kFunctionList, kEntries), v.LookAt("Properties");
     }},

    {"Structure", [](Viewer& v) { v.Show(v.FindModule("Poly Lead")), v.Look(kUpperHalf); }},
    {"Macro",
     [](Viewer& v) {
         v.Show(v.FindModule("Poly Lead")), v.DoubleClick(v.Body(v.FindModule("Filter"))), v.Look(kUpperHalf);
     }},
    {"RenamedMacro",
     [](Viewer& v) {
         // Renamed only after the module has been shown, so the picture is of an open window with
         // the new name.
         v.Show(v.FindModule("Filter")), v.ShowPage(v.FindModule("Filter"), Tab::kFunction);
         guide::Enter(v, FormId::kPropertiesLabel, kLabel, "Vowels"), v.Look(kUpperHalf);
     }},
    {"Selection",
     [](Viewer& v) {
         v.Show(v.FindModule("Poly Lead")), v.Choose(Command::kSelectAll);
         v.ChooseAt(v.Body(v.FindModule("Filter")), Command::kMuteSelection), v.Look(kUpperHalf);
     }},
    {"CoreCell",
     [](Viewer& v) {
         v.Open("Strings.ens"), v.Show(v.Root()->FindByType(ModuleType::kAudioCoreCell)), v.Look(kUpperHalf);
     }},

    {"MainMenu",
     [](Viewer& v) {
         // This step is left before the click because it has to run while the menu is open; F10
         // then leaves the menu.
         v.display.Then([&] { v.Look(kCorner), v.display.Key(platform::kF10); });
         v.Click({130, 12});
     }},
    {"Menu",
     [](Viewer& v) {
         v.Show(v.FindModule("Poly Lead"));
         guide::ChooseByWords(v, v.At({600, 320}), {"Built-In Module", "Oscillator", "Sine"},
                              [&] { v.Look(kWholeScreen); });
     }},
    {"Preferences",
     [](Viewer& v) {
         // Two steps wait for the dialog, in this order: the first turns to the options page, the
         // second, from LookInside, takes the picture and closes the dialog.
         v.display.Then([&] { v.Press(FormId::kPreferencesHeader, PrefsManager::kOptions); });
         v.LookInside("Preferences"), v.Choose(Command::kShowPreferences);
     }},
    {"Question", [](Viewer& v) { v.StartEmptyInstrument(), v.LookInside("Kalvoro"), v.Choose(Command::kNew); }},
};

struct StoredPicturesThreads : testing::TestWithParam<Scene> {};

TEST_P(StoredPicturesThreads, AreWhatIsSeen) {
    Viewer viewer(GetParam().name);
    GetParam().play(viewer);
    // Without this a scene would pass if the step that takes its picture never ran.
    EXPECT_TRUE(viewer.hasLooked);
}

INSTANTIATE_TEST_SUITE_P(Scenes, StoredPicturesThreads, testing::ValuesIn(kScenes),
                         [](const auto& test) { return test.param.name; });

}  // namespace
