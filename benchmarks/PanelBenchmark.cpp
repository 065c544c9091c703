// What a tick of the panel costs: with 100 meters, 100 lamps and four scopes, and with a table of a million cells.
#include <benchmark/benchmark.h>

#include <cmath>

#include "media/tables/TRealArray.h"
#include "model/records/TArrayViewParams.h"
#include "support/PanelOnScreen.h"

namespace {

void PanelTick(benchmark::State& state) {
    // Also the level of the noise: at 0 the displays have nothing to show, at 1 they change with
    // every tick.
    const bool moves = state.range(0);
    PanelOnScreen screen;
    HeardDocument& doc = *screen.doc;
    for (const int32_t type : {ModuleType::kMeter, ModuleType::kLamp, ModuleType::kScope}) {
        TSModul *instrument = doc.Instrument(1), *level = doc.Constant(moves, instrument), *noise = nullptr;
        const bool isScope = type == ModuleType::kScope;
        for (int32_t i = 0; i < (isScope ? 4 : 100); ++i) {
            // 100 modules share five noise sources, and the four scopes have one.
            if (i % 20 == 0) doc.Wire(level, 0, noise = doc.Add("Noise", instrument), 0);  // an output takes few wires
            TSModul* module = doc.Add(type, instrument);
            module->mAlwaysActive = true;
            module->SetContinuous(type == ModuleType::kLamp);
            // The signal goes to the last input; a scope's first one is taken by the trigger
            // below.
            doc.Wire(noise, 0, module, module->mNumInPorts - 1);
            if (isScope) {
                TSModul* trigger = doc.Add("A to E Trig", instrument);
                for (int32_t port : {0, 1}) doc.Wire(noise, 0, trigger, port);
                doc.Wire(trigger, 0, module, 0);
            } else {
                // Noise swings to both sides of zero, so the display must begin at -1 to cover its
                // lower half.
                module->SetRangeMin(-1);
            }
            screen.GetRecord(module).SetLabelHidden(true);
            // Side by side without overlap: meters and lamps 12 pixels apart, from 8 to 1196,
            // scopes 108 apart.
            screen.GetRecord(module).SetPosition({8 + i * (isScope ? 108 : 12), 27}, false);
        }
    }
    doc.ensemble.UpdateModulesFull();
    screen.Open(1240, 600);
    for (auto _ : state) {
        state.PauseTiming();
        // Gives the displays new values, but the time for computing the sound isn't counted.
        doc.Play(256);
        state.ResumeTiming();
        screen.Tick();
    }
}
BENCHMARK(PanelTick)->ArgName("moving")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void DrawMillionCells(benchmark::State& state) {
    PanelOnScreen screen;
    TSModul* module = screen.doc->Add(ModuleType::kAudioTable, screen.doc->Instrument(1));
    TArrayViewParams& params = *module->mpArrayViewParams;
    params.SetGraphType(static_cast<int32_t>(state.range(0)));
    auto* table = new TRealArray(&screen.doc->ensemble);
    // The type must be set by now, as it decides the shape. Both shapes have a million cells.
    params.Is2DGraphType() ? table->Resize(1000, 1000) : table->Resize(1000000, 1);
    // Values between 0 and 1 that differ from cell to cell, so that no area is uniform.
    for (size_t i = 0; i < table->data.size(); ++i) table->data[i] = 0.5f + 0.5f * std::sin(static_cast<float>(i));
    table->AttachTo(module);
    // The visible width in cells. At zoom 100 it is 10 of 1000 columns, or 10,000 cells of the
    // long row.
    params.mRangeX = {0, 0, 0, static_cast<float>(table->sizeX / state.range(1))};
    screen.GetRecord(module).SetCtrlSize(1024, 512);
    screen.Open(1240, 700);
    for (auto _ : state) {
        // Marks the table before each tick, as if its contents had just been altered, so that
        // drawing it is part of every round.
        table->changed = true;
        screen.Tick();
    }
}
BENCHMARK(DrawMillionCells)
    ->ArgNames({"graph", "zoom"})
    ->ArgsProduct({{2, 3, 4}, {1, 100}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
