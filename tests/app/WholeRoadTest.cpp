#include <gtest/gtest.h>

#include <cmath>

#include "app/KalvoroApp.h"
#include "app/MainModule.h"
#include "app/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ICtrlData.h"
#include "platform/SettingsFile.h"
#include "platform/display/memory/MemoryDisplay.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/TestWaves.h"
#include "views/panel/CtrlView.h"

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

// A note's sawtooth, as loud as a knob says while a key is held.
static TSModul* BuildInstrument(TKalvoro& app) {
    TEnsemble& ensemble = *app.GetEnsemble();
    const auto add = [&](int32_t type, TSModul* structure) {
        app.InsertModule(5000 + type, structure, 1);
        return structure->mppChild[structure->mNumChildren - 1];
    };
    const auto wire = [](TSModul* from, TSModul* to, int32_t input) { to->mppInPort[input]->Connect(from->mppOutPort[0], true); };
    TSModul* instrument = add(TSModul::kInstrument, ensemble.mRoot);
    instrument->mpInstr->SetReceiveChannel(0, kGuiContext);
    TSModul* saw = add(170, instrument);
    TSModul* gate = add(TSModul::kGate, instrument);
    TSModul* knob = add(TSModul::kKnob, instrument);
    TSModul* level = add(111, instrument);
    TSModul* sum = add(442, instrument);
    TSModul* out = add(TSModul::kOut, instrument);
    wire(add(TSModul::kNotePitch, instrument), saw, 0);
    wire(gate, level, 0);
    wire(knob, level, 1);
    wire(level, saw, 1);
    wire(saw, sum, 0);
    wire(sum, out, 0);
    wire(instrument, ensemble.mRoot->FindByType(TSModul::kAudioOut), 0);
    wire(instrument, ensemble.mRoot->FindByType(TSModul::kAudioOut), 1);
    return knob;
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
        program.App().SuspendAudio();    // the card's clock stands still meanwhile
        const TSModul* knob = BuildInstrument(program.App());
        program.App().ResumeAudio();
        program.display.Key(13, platform::kCtrlDown);    // the panel window takes all the room
        program.Tick(2);
        program.Tick(3);
        const TPoint middle = program.Find(knob);
        program.display.Drag(middle, middle - TPoint{0, 30});
        program.display.Settle();
        const double silence = Listen(card);
        program.display.KeyDown('Q');
        program.display.Settle();
        const double quiet = Listen(card);
        program.display.Drag(middle, middle - TPoint{0, 60});
        program.display.Settle();
        const double loud = Listen(card);
        program.display.KeyUp('Q');
        program.display.Settle();
        EXPECT_LT(silence, 1e-4);
        EXPECT_GT(quiet, 0.01);
        EXPECT_GT(loud, 1.5 * quiet);
        EXPECT_LT(Listen(card), 1e-4);

        program.Tick(3);
        turned = program.Look(middle);
        program.App().mDocumentName.SetPath(folder.Path("Lead.ens"));
        ASSERT_TRUE(program.App().SaveEnsemble());
        program.App().UpdateLastEnsembleValid();
    }
    RunningProgram program;
    ASSERT_TRUE(program.HasStarted());
    EXPECT_EQ(program.App().GetDocumentTitle(), "Lead");
    ASSERT_EQ(program.Root()->mNumChildren, 3);
    EXPECT_EQ(program.Look(program.Find(program.Root()->mppChild[2]->FindByType(TSModul::kFader))), turned);    // a knob is one
    EXPECT_EQ(boxes.LastText(), "");
}
