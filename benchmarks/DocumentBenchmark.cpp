// A document of many modules, three wires to each, in macros of a hundred: putting it into the order of processing, an edit
// in it, saving and opening it.
#include <benchmark/benchmark.h>

#include <random>

#include "model/files/EnsembleFile.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"

namespace {

constexpr int kPerMacro = 100, kMultiplyAdd = 116, kSawtooth = 170;

// Macros one behind the other, the first made by hand and doubled until there are enough.
struct Document {
    explicit Document(int numModules) {
        std::mt19937 random(1);
        TSModul* const macro = doc.Add(TSModul::kMacro);
        std::vector<TSModul*> modules = {doc.Add(TSModul::kIn, macro)};
        while (static_cast<int>(modules.size()) < kPerMacro - 2) {
            TSModul* const module = doc.Add(kMultiplyAdd, macro);
            for (int input = 0; input < 3; ++input) doc.Wire(modules[random() % modules.size()], 0, module, input);
            modules.push_back(module);
        }
        doc.Wire(modules.back(), 0, doc.Add(TSModul::kOut, macro), 0);
        first = modules[1];
        last = modules.back();

        TSModul* const root = doc.Root();
        const int numMacros = numModules / kPerMacro;
        while (root->mNumChildren < numMacros) {
            root->DeselectChildren();
            for (int i = std::min(root->mNumChildren, numMacros - root->mNumChildren); i > 0; --i) root->mppChild[i - 1]->Select();
            root->DuplicateSelected(nullptr);
        }
        for (int i = 1; i < numMacros; ++i) doc.Wire(root->mppChild[i - 1], 0, root->mppChild[i], 0);
        doc.Wire(doc.Add(kSawtooth), 0, macro, 0);
        doc.Wire(root->mppChild[numMacros - 1], 0, doc.Add(TSModul::kAudioOut), 0);
    }

    TestDocument doc;
    TSModul *first, *last;
};

void Sizes(benchmark::internal::Benchmark* benchmark) {
    for (int size : {1000, 3000, 10000}) benchmark->Arg(size);
    benchmark->Unit(benchmark::kMillisecond);
}

void Order(benchmark::State& state) {
    Document document(static_cast<int>(state.range(0)));
    for (auto _ : state) document.doc.ensemble.UpdateModulesFull();
}
BENCHMARK(Order)->Apply(Sizes);

void WireAndUndo(benchmark::State& state) {
    Document document(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        document.doc.Wire(document.first, 0, document.last, 1);
        document.doc.Undo();
    }
}
BENCHMARK(WireAndUndo)->Apply(Sizes);

std::vector<char> Save(TestDocument& doc) {
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 20, 1);
    WriteEnsemble(doc.ensemble, stream);
    const char* const bytes = reinterpret_cast<const char*>(stream.GetBuffer());
    return {bytes, bytes + stream.Tell()};
}

void Save(benchmark::State& state) {
    Document document(static_cast<int>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(Save(document.doc));
}
BENCHMARK(Save)->Apply(Sizes);

void Open(benchmark::State& state) {
    Document document(static_cast<int>(state.range(0)));
    std::vector<char> bytes = Save(document.doc);
    for (auto _ : state) {
        MemoryFile stream;
        stream.Attach(MemoryFile::kRead, bytes.data(), static_cast<int64_t>(bytes.size()));
        document.doc.ensemble.Clear();
        ReadEnsemble(document.doc.ensemble, stream);
        document.doc.ensemble.UpdateModulesFull();
    }
}
BENCHMARK(Open)->Apply(Sizes);

}  // namespace
