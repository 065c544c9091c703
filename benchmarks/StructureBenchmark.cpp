// A structure window with 128 boxes and 400 wires: repainting it, dragging all of it, opening it.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "app/StructureWindow.h"
#include "model/records/ModViewData.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "support/sound/TestDocument.h"
#include "views/Command.h"
#include "views/structure/ModView.h"
#include "views/structure/StructView.h"

namespace {

// A base class of its own, because bases are constructed in the order they are listed:
// FullStructure names it before RunningProgram, so the variable is set before the program starts.
struct OwnSettings : TestFolder {
    OwnSettings() { setenv("XDG_CONFIG_HOME", native.c_str(), 1); }
};

struct FullStructure : OwnSettings, RunningProgram {
    FullStructure() {
        Choose(Command::kToggleAudio);
        TestDocument doc(Document());
        macro = doc.Add(ModuleType::kMacro, FindModule("Poly Lead"));
        for (int32_t i = 0; i < kMaxChildren; ++i) {
            // A grid 13 boxes wide: box 14 goes to column 1 of row 1, at 8 + 96 = 104 and 8 + 88 =
            // 96.
            macro->GetStructViewData()->SetInsertPoint({8 + i % 13 * 96, 8 + i / 13 * 88});
            doc.Add(i % 4 ? ModuleType::kMultiplyAdd : ModuleType::kTwoPoleFM, macro);
        }
        int32_t wires = 0;
        // Wires the first input of all boxes, then the second, up to 400 wires. The source is (0
        // to 31) * 4 + 1 to 3, so it lies between 1 and 127 and is a kMultiplyAdd, never one of
        // the kTwoPoleFM at multiples of 4. For box 1 and input 0 it is 7 * 4 + 1 = 29.
        for (int32_t input = 0; input < 8; ++input)
            for (int32_t i = 0; i < kMaxChildren && wires < 400; ++i)
                if (input < macro->mppChild[i]->mNumInPorts)
                    wires += doc.Wire(macro->mppChild[(i * 7 + input * 31) % 32 * 4 + 1 + input % 3], 0,
                                      macro->mppChild[i], input);
        numWires = wires;
        Open();
    }

    void Open() {
        macro->OpenStructureWindow(nullptr);
        // Index 0 is the macro's window only while no other is open, so OpenStructure closes all
        // of them first.
        App().mStructureWindows[0]->Maximize();
        display.Settle();
    }

    TSModul* macro;
    int32_t numWires;
};

void RepaintStructure(benchmark::State& state) {
    FullStructure program;
    for (auto _ : state) {
        program.App().mStructureWindows[0]->GetFormManager()->Paint(false);
        program.display.Settle();
    }
    state.counters["wires"] = program.numWires;
}
BENCHMARK(RepaintStructure)->Unit(benchmark::kMillisecond);

void DragAllBoxes(benchmark::State& state) {
    FullStructure program;
    program.Choose(Command::kSelectAll);
    const TPoint start = program.Find(program.macro->mppChild[0]->mpStructView->mpBox);
    program.display.Press(start);
    int32_t step = 0;
    for (auto _ : state) {
        // The offset runs through 4, 8 to 28 and back to 0, so each move changes something and the
        // boxes don't drift away.
        program.display.Move(start + TPoint{++step % 8 * 4, 0});
        program.display.Settle();
    }
    program.display.Release(start + TPoint{8, 0});
    program.Tick();
    // Box 1 stood at 8 + 96 = 104 and the release is 8 further right. The pointer holds box 0, so
    // 112 shows that the whole selection came along.
    if (program.macro->mppChild[1]->mpStructView->mRect.left != 112) state.SkipWithError("nothing has moved");
}
BENCHMARK(DragAllBoxes)->Unit(benchmark::kMillisecond);

void OpenStructure(benchmark::State& state) {
    FullStructure program;
    for (auto _ : state) {
        program.App().CloseAllStructureWindows();
        program.Open();
    }
}
BENCHMARK(OpenStructure)->Unit(benchmark::kMillisecond);

}  // namespace
