/*
 * Times the core model on long chains of smoothing stages, which one helper builds for both
 * benchmarks. The first flattens a lone cell of about 10,000 modules again and again. The second
 * puts a smaller chain into a document, wires it to the audio output and changes the shared
 * constant in one gesture per round. Building and editing both happen inside a transaction or
 * gesture of the undo history.
 */
#include <benchmark/benchmark.h>

#include "core/bridge/K5XUndoManager.h"
#include "core/model/Flatten.h"
#include "core/model/Instrument.h"
#include "model/graph/K5XData.h"
#include "support/sound/CoreStructures.h"
#include "support/sound/TestDocument.h"

namespace {

// A row of smoothing stages between the ports. Returns the constant that they share.
ZA::SDI::Module BuildStages(const ZA::SDI::Structure& root, int64_t modules) {
    using namespace TestCore;
    using namespace ZA::SD::IM;
    const SDI::Module constant = AddModule(root, kConst);
    SDI::Module last = AddModule(root, kIn);
    for (int64_t i = 0; i < modules / 3; ++i) {
        // A stage computes its last output times the constant, plus its input. The loop from add
        // back to multiply passes through the delay. Three modules a stage: 1000 asked for give
        // 333 stages, 999 modules, and the constant and two ports besides.
        const SDI::Module delay = AddModule(root, kUnitDelay), multiply = AddModule(root, kMultiply),
                          add = AddModule(root, kAdd);
        Connect(delay, 0, multiply, 0), Connect(constant, 0, multiply, 1), Connect(multiply, 0, add, 0),
            Connect(last, 0, add, 1);
        Connect(last = add, 0, delay, 0);
    }
    Connect(last, 0, AddModule(root, kOut), 0);
    return constant;
}

void FlattenCoreCell(benchmark::State& state) {
    TestCore::LoneCell cell;
    cell.history.BeginTransaction();
    BuildStages(cell.root, state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(ZA::SD::Flatten(*cell.instrument.Get()));
}
BENCHMARK(FlattenCoreCell)->Arg(10'000)->Unit(benchmark::kMillisecond);

// From a gesture to the new sound: under 50 ms.
void EditCoreCell(benchmark::State& state) {
    TestDocument doc;
    TSModul* cell = doc.Add(ModuleType::kAudioCoreCell);
    K5XData& data = *cell->mpK5XData;
    ZA::SDI::Module constant;
    TestCore::Gesture(*data.mpUndoManager,
                      [&] { constant = BuildStages(data.mInstrument.GetRootStructure(), state.range(0)); });
    doc.Wire(cell, 0, doc.Add(ModuleType::kAudioOut), 0);
    double value = 0.5;
    for (auto _ : state) {
        // The number grows a little each time, so that every gesture is a real change.
        TestCore::Gesture(*data.mpUndoManager,
                          [&] { TestCore::SetNumber(constant, ZA::SD::kValueProperty, value += 1e-6); });
        // Progress to report means that compiling is still going on, and the round would have
        // missed part of the work.
        if (float progress; doc.ensemble.mCoreStudio->GetCompileProgress(progress))
            state.SkipWithError("the code didn't come with its gesture");
    }
}
// CPU time of the whole process, so that work on other threads is counted too.
BENCHMARK(EditCoreCell)->Arg(1000)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace
