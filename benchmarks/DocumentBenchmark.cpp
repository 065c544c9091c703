// Ensembles of many modules, three wires each: how long ordering takes, one edit, saving and opening.
#include <benchmark/benchmark.h>

#include "TakeOver.h"
#include "model/files/EnsembleFile.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"

namespace {

// Instruments of 100 modules, each a * b + c of those before it; all of it is heard.
struct LargeEnsemble {
    // Builds one instrument, duplicates it and then chains the copies. Each has 3 sawtooths, 95
    // adders, an In and an Out, which makes 100; for 1000 modules there are nine duplicates. The
    // instruments themselves and the final output come on top.
    explicit LargeEnsemble(int64_t modules) {
        // Keeps the many building steps from piling up in the history, and still leaves room for
        // the one step that EditAndUndo takes back.
        doc.ensemble.mCommandManager->SetHistoryLimit(2);
        constexpr int kPerInstrument = 100;
        doc.host.busy = true;  // ordered once, at the end
        TSModul* instrument = doc.Add(ModuleType::kInstrument);
        std::vector<TSModul*> chain;
        for (int i = 0; i < 3; ++i) chain.push_back(doc.Add("Sawtooth", instrument));
        for (int i = 3; i < kPerInstrument - 2; ++i) {
            TSModul* adder = doc.Add(ModuleType::kMultiplyAdd, instrument);
            // Input 0 gets the newest module of the chain, input 2 the one three back.
            for (int k = 0; k < 3; ++k) doc.Wire(chain[chain.size() - 1 - k], 0, adder, k);
            chain.push_back(adder);
        }
        doc.Wire(chain.back(), 0, doc.Add(ModuleType::kOut, instrument), 0);
        // Lets the instrument before reach this one's first sawtooth, and through it everything
        // that follows.
        doc.Wire(doc.Add(ModuleType::kIn, instrument), 0, chain[0], 1);
        // An adder in the middle of the chain; its input 2 comes from chain[47]. The wire that
        // EditAndUndo removes is therefore sure to exist.
        edited = chain[50];
        for (int64_t n = kPerInstrument; n < modules; n += kPerInstrument) doc.Duplicate(instrument);
        const TSModul& root = *doc.Root();
        // Wired after duplicating, so that the copies are made from an instrument without outside
        // wires. Just the last instrument goes to the output; the others are heard through it.
        for (int i = 1; i < root.mNumChildren; ++i) doc.Wire(root.mppChild[i - 1], 0, root.mppChild[i], 0);
        TSModul* last = root.mppChild[root.mNumChildren - 1];
        doc.Wire(last, 0, doc.Add(ModuleType::kAudioOut), 0);
        // Must come before the update, which does the ordering that was held back.
        doc.host.busy = false;
        doc.ensemble.UpdateModulesFull();
    }

    TestDocument doc;
    TSModul* edited = nullptr;
};

void OrderModules(benchmark::State& state) {
    LargeEnsemble large(state.range(0));
    for (auto _ : state) large.doc.ensemble.UpdateModulesFull();
}
BENCHMARK(OrderModules)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void RunBlock(benchmark::State& state) {
    LargeEnsemble large(state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(large.doc.Play(128));
}
BENCHMARK(RunBlock)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void TakeOverAmongMany(benchmark::State& state) {
    LargeEnsemble large(state.range(0));
    MeasureTakeOver(state, large.doc);
}
BENCHMARK(TakeOverAmongMany)->Arg(10000)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

// A wire is taken away and comes back: two edits.
void EditAndUndo(benchmark::State& state) {
    LargeEnsemble large(state.range(0));
    for (auto _ : state) {
        // Undo restores the wire, so each round starts from the same ensemble.
        large.doc.Unwire(large.edited, 2);
        large.doc.Undo();
    }
}
BENCHMARK(EditAndUndo)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

// Every Receive may listen to every Send.
void UpdateSendsAndReceives(benchmark::State& state) {
    // Sends and Receives lie in macros of 50 each. With an argument of 300 there are 300 of both,
    // and so 90,000 possible pairs. Each Send has a source and each Receive a lamp.
    TestDocument doc;
    doc.ensemble.mCommandManager->SetHistoryLimit(2);
    doc.host.busy = true;
    constexpr int kPerMacro = 50;
    for (int64_t n = 0; n < state.range(0); n += kPerMacro) {
        TSModul *sends = doc.Add("Macro"), *receives = doc.Add("Macro");
        for (int i = 0; i < kPerMacro; ++i) {
            doc.Wire(doc.Add("Sawtooth", sends), 0, doc.Add(ModuleType::kSend, sends), 0);
            doc.Wire(doc.Add(ModuleType::kReceive, receives), 0, doc.Add("Lamp", receives), 0);
        }
    }
    doc.host.busy = false;
    for (auto _ : state) doc.ensemble.UpdateModulesFull();
}
BENCHMARK(UpdateSendsAndReceives)->Arg(300)->Arg(1000)->Unit(benchmark::kMillisecond);

// Saves into memory, so that no disk is timed. The bytes are copied out before the stream goes;
// its position after writing is their number.
std::vector<char> Write(TestDocument& doc) {
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 20, 1);
    WriteEnsemble(doc.ensemble, stream);
    const char* const bytes = reinterpret_cast<const char*>(stream.GetBuffer());
    return {bytes, bytes + stream.Tell()};
}

void Save(benchmark::State& state) {
    LargeEnsemble large(state.range(0));
    for (auto _ : state) benchmark::DoNotOptimize(Write(large.doc));
}
BENCHMARK(Save)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void Open(benchmark::State& state) {
    LargeEnsemble large(state.range(0));
    std::vector<char> bytes = Write(large.doc);
    for (auto _ : state) {
        // A new stream each round, so that reading starts at the first byte.
        MemoryFile stream;
        stream.Attach(MemoryFile::kRead, bytes.data(), static_cast<int64_t>(bytes.size()));
        // The round also pays for clearing what the round before has read.
        large.doc.ensemble.Clear();
        ReadEnsemble(large.doc.ensemble, stream);
        // Ordering belongs to opening: without it the modules would be read but not yet ready to
        // run.
        large.doc.ensemble.UpdateModulesFull();
    }
}
BENCHMARK(Open)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
