// How long the screen of 1920 x 1080 takes to be drawn again, and what a moving pointer costs. Run under xvfb-run with
// --benchmark_filter=Desktop for the real display.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "uia/AppModule.h"
#include "uia/Application.h"
#include "uia/DrawContext.h"
#include "uia/Events.h"
#include "uia/MDIChildWindow.h"
#include "uia/MDIFrameWindow.h"
#include "uia/Picture.h"
#include "uia/display/memory/MemoryDisplay.h"

using namespace ZA::UIA;

namespace {

// Answers a paint with one finished picture, so a repaint costs little beyond copying it. Mouse
// moves are reported as not handled and don't reach MDIChildWindow, which keeps the panel's own
// work out of MovePointer.
struct Panel : MDIChildWindow {
    bool HandleEvent(int event, void* data) override {
        if (event != kPaint) return event != kMouseMove && MDIChildWindow::HandleEvent(event, data);
        static_cast<PaintEventData*>(data)->context->DrawPicture(picture);
        return true;
    }
    Picture picture;
};

struct Program : AppModule {
    explicit Program(bool inMemory) {
        if (inMemory) platform::MemoryDisplay::Install(1920, 1080);
        SetApplication(new Application);
        WindowParams params;
        params.flags |= WindowParams::kSize | WindowParams::kPosition;
        params.rect = {0, 0, 1920, 1080};
        frame.Create(params);
        frame.Show(true);
        panel.picture.Resize(1920, 1080);
        panel.picture.Clear(0xffc1baa5);
        panel.Create(params);
        panel.Maximize();
        // Does the work that creating and maximizing the windows left waiting, so that the first
        // timed round doesn't pay for it.
        platform::Desktop::Get().RunPending();
    }
    ~Program() override {
        // The windows go before the application, and the display last. The two members still exist
        // here, since they are destroyed only after this body.
        panel.Destroy();
        frame.Destroy();
        DeleteApplication();
        platform::Desktop::Get().SetDisplay(nullptr);
    }
    bool Init() override { return true; }
    void Deinit(bool) override {}

    MDIFrameWindow frame;
    Panel panel;
};

void FullRepaint(benchmark::State& state, bool inMemory) {
    Program program(inMemory);
    for (auto _ : state) {
        // Invalidate asks for the drawing and RunPending carries it out; both belong to the timed
        // round.
        program.panel.Invalidate();
        platform::Desktop::Get().RunPending();
    }
}

void RepaintInMemory(benchmark::State& state) { FullRepaint(state, true); }
BENCHMARK(RepaintInMemory)->Unit(benchmark::kMillisecond);

void RepaintOnDesktop(benchmark::State& state) {
    // Tested before a Program is built, as that would need the display. SkipWithError doesn't
    // leave the function, hence the return.
    if (!std::getenv("DISPLAY")) {
        state.SkipWithError("there is no desktop");
        return;
    }
    FullRepaint(state, false);
}
// Real time, because a display server draws in a process of its own, whose work the CPU time of
// this one leaves out.
BENCHMARK(RepaintOnDesktop)->Unit(benchmark::kMillisecond)->UseRealTime();

void MovePointer(benchmark::State& state) {
    Program program(true);
    // The cast holds only because Program(true) has installed a MemoryDisplay.
    auto& display = static_cast<platform::MemoryDisplay&>(platform::Desktop::Get().GetDisplay());
    int32_t x = 0;
    for (auto _ : state) {
        // Runs from 1 to 1899, then 0, and so on: each move goes to a new place within the
        // screen's 1920 pixels.
        display.Move({++x % 1900, 500});
        display.Settle();
    }
}
BENCHMARK(MovePointer)->Unit(benchmark::kMicrosecond);

// A background of nine parts, as most forms have one.
void StretchPicture(benchmark::State& state) {
    Picture target, source;
    target.Resize(1920, 1080);
    source.Resize(32, 32);
    source.Clear(0xff3e3d36);
    // The borders take 15 + 16 = 31 of the 32 pixels, so a middle of a single pixel is stretched
    // over 1920 - 31 = 1889 across and 1049 down.
    source.SetHorizontalResize(true);
    source.SetVerticalResize(true);
    source.SetBorderLeft(15);
    source.SetBorderRight(16);
    source.SetBorderTop(15);
    source.SetBorderBottom(16);
    for (auto _ : state) target.DrawFrameInRect({0, 0, 1920, 1080}, source, 0);
}
BENCHMARK(StretchPicture)->Unit(benchmark::kMillisecond);

}  // namespace
