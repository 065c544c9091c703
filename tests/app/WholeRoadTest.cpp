#include <gtest/gtest.h>

#include <cmath>

#include "app/KalvoroApp.h"
#include "app/MainModule.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ICtrlData.h"
#include "platform/SettingsFile.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/TestWaves.h"
#include "uia/display/memory/MemoryDisplay.h"
#include "views/controls/CtrlView.h"

// The whole program with a screen in memory and a sound card whose clock the test turns.
class RunningProgram {
public:
    RunningProgram() : display(platform::MemoryDisplay::Install(1280, 800)) {
        mStarted = mModule.Initialize();
        display.Settle();
        Tick(3);
    }
    ~RunningProgram() {
        mModule.Terminate();
        platform::MemoryDisplay::Remove();
    }

    bool HasStarted() const { return mStarted; }
    TKalvoro& App() { return *static_cast<KalvoroApp*>(mModule.GetApplication())->GetController(); }
    TSModul* Root() { return App().GetEnsemble()->mRoot; }
    void Tick(int32_t count = 1) {
        while (count-- > 0) display.Tick();
        display.Settle();
    }
    // Where the middle of a module's control lies on the screen.
    TPoint Find(const TSModul* module) {
        const CtrlView* view = module->mpCtrlData->GetViewData(1)->mpView;
        const TRect& rect = view->GetRect();
        TPoint point = rect.GetTopLeft() + TPoint{rect.GetWidth() / 2, rect.GetHeight() / 2};
        view->PointToScreen(point);
        return point;
    }
    std::vector<uint32_t> Look(TPoint middle) {
        std::vector<uint32_t> pixels;
        for (int32_t y = -16; y < 16; ++y)
            for (int32_t x = -16; x < 16; ++x) pixels.push_back(display.GetPixel(middle + TPoint{x, y}));
        return pixels;
    }

    platform::MemoryDisplay& display;

private:
    MainModule mModule;
    bool mStarted = false;
};

// The knob with this name.
static TSModul* FindKnob(TSModul* module, const char* name) {
    if (module->mType == ModuleType::kFader && module->mName.Text() == name) return module;
    for (int32_t i = 0; i < module->mNumChildren; ++i)
        if (TSModul* found = FindKnob(module->mppChild[i], name)) return found;
    return nullptr;
}

// How loud the card's last block was.
static double Listen(TestWaves& card) {
    card.Play(8 * card.format.frames);
    double power = 0;
    const size_t first = card.played.size() - card.format.frames * 2;
    for (size_t i = first; i < card.played.size(); ++i) power += std::pow(card.played[i] / 32768.0, 2);
    return std::sqrt(power / (card.format.frames * 2.0));
}

// Start, play a key, turn a knob, save, quit, start again: it is heard and seen as it was.
TEST(WholeRoadThreads, FromTheFirstStartToTheNext) {
    platform::RemoveFile(platform::UserSettingsPath());
    const TestFolder folder;
    MessageBoxes boxes;
    TestWaves card;
    std::vector<uint32_t> turned;
    {
        RunningProgram program;
        ASSERT_TRUE(program.HasStarted());
        const TSModul* knob = FindKnob(program.Root(), "Volume");
        ASSERT_TRUE(knob);
        program.display.Key(13, platform::kCtrlDown);  // the panel window takes all the room
        program.Tick(2);
        program.Tick(3);
        const TPoint middle = program.Find(knob);
        const double silence = Listen(card);
        program.display.KeyDown('Q');
        program.display.Settle();
        const double quiet = Listen(card);
        program.display.Drag(middle, middle - TPoint{0, 24});
        program.display.Settle();
        const double loud = Listen(card);
        program.display.KeyUp('Q');
        program.display.Settle();
        EXPECT_LT(silence, 1e-4);
        EXPECT_GT(quiet, 0.01);
        EXPECT_GT(loud, 1.5 * quiet);
        int32_t rests = 0;  // the release and the room behind it end too
        while (Listen(card) >= 1e-4 && ++rests < 1000) {
        }
        EXPECT_LT(rests, 1000);

        program.Tick(3);
        turned = program.Look(middle);
        program.App().mDocumentName.SetPath(folder.Path("Lead.ens"));
        ASSERT_TRUE(program.App().SaveEnsemble());
        program.App().UpdateLastEnsembleValid();
    }
    RunningProgram program;
    ASSERT_TRUE(program.HasStarted());
    EXPECT_EQ(program.App().GetDocumentTitle(), "Lead");
    const TSModul* knob = FindKnob(program.Root(), "Volume");
    ASSERT_TRUE(knob);
    EXPECT_EQ(program.Look(program.Find(knob)), turned);
    EXPECT_EQ(boxes.LastText(), "");
}
