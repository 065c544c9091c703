// What real ensembles cost: those of the library with four notes held for 20 seconds, to be held against ByHand; the
// block that takes over an edit; and every type of module alone.
#include <benchmark/benchmark.h>

#include "TakeOver.h"
#include "app/Folders.h"
#include "engine/AudioEngine.h"
#include "model/files/EnsembleFile.h"
#include "support/sound/TestDocument.h"

namespace {

// Plays blocks of 64 stereo samples without any input. The sound itself is thrown away.
void RunBlocks(TestDocument& doc, int blocks) {
    float left[64], right[64];
    float* outputs[] = {left, right};
    while (blocks-- > 0) doc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 2, 64);
}

// A document that holds an ensemble of the library, with its clock running and a chord held in its
// first instrument. The notes are never released, so successive rounds continue the same sound.
struct PlayingEnsemble : TestDocument {
    explicit PlayingEnsemble(const char* file) {
        LoadLibraryFolders();
        ensemble.Clear();
        // The folders must be loaded before this, since the path starts with the system library's.
        ReadEnsembleFile(ensemble, ZA::GP::FileName(GetSystemLibraryFolder().GetFolder() + file));
        ensemble.UpdateModulesFull();
        ensemble.mAudioEngine->ClockStart(true, kGuiContext);
        // Needs an ensemble with at least one instrument at the top level.
        TInstr& instrument = *Root()->mpInstr->mChildInstruments[0];
        for (int32_t note : {48, 60, 64, 67}) instrument.NoteOn(note, 0.9f, false, kGuiContext);
    }
};

void Ensemble(benchmark::State& state, const char* file) {
    PlayingEnsemble doc(file);
    // The division drops a quarter of a block: 13,781 blocks, 16 samples short of 20 seconds.
    for (auto _ : state) RunBlocks(doc, 20 * 44100 / 64);
}
BENCHMARK_CAPTURE(Ensemble, PolyLead, "New.ens")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ensemble, Bass, "Ensembles\\Bass.ens")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ensemble, Pad, "Ensembles\\Pad.ens")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ensemble, Bells, "Ensembles\\Bells.ens")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ensemble, Drums, "Ensembles\\Drums.ens")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Ensemble, Strings, "Ensembles\\Strings.ens")->Unit(benchmark::kMillisecond);

void TakeOverAnEdit(benchmark::State& state) {
    PlayingEnsemble doc("New.ens");
    MeasureTakeOver(state, doc);
}
BENCHMARK(TakeOverAnEdit)->UseManualTime()->Iterations(500)->Unit(benchmark::kMillisecond);

// The kernel alone, per call, fed with a slow ramp at every audio input and 60 at every event input.
void Kernel(benchmark::State& state, int32_t type, int32_t voices) {
    TestDocument doc;
    TSModul* instrument = doc.Add(ModuleType::kInstrument);
    instrument->mpInstr->SetVoices(voices);
    TSModul *module = doc.Add(type, instrument), *ramp = doc.Add("Sawtooth", instrument);
    TSModul *pitch = doc.Add(ModuleType::kConstant, instrument), *level = doc.Add(ModuleType::kConstant, instrument);
    pitch->SetRangeMin(60);
    level->SetRangeMin(0.9f);
    doc.Wire(pitch, 0, ramp, 0);
    doc.Wire(level, 0, ramp, 1);
    // Tries the ramp first; an input that refuses it gets the constant 60 instead.
    for (int32_t i = 0; i < module->mNumInPorts; ++i)
        if (!doc.Wire(ramp, 0, module, i)) doc.Wire(pitch, 0, module, i);
    // Keeps the module running even if nothing listens to it, as with those that have no outputs
    // and so get no wire to the sum.
    module->mAlwaysActive = 1;
    TSModul* sum = doc.Add("}", instrument);
    if (module->mNumOutPorts) doc.Wire(module, 0, sum, 0);
    doc.Wire(sum, 0, doc.Add(ModuleType::kOut, instrument), 0);
    doc.Wire(instrument, 0, doc.Add(ModuleType::kAudioOut), 0);
    // Some blocks go by first, so that the engine has taken over the new modules and the record
    // holds a state from real playing.
    RunBlocks(doc, 10);
    const AudioEngine& engine = *doc.ensemble.mAudioEngine;
    // A negative index means that the engine has no audio entry for this module; there is nothing
    // to time then.
    const int32_t index = engine.FindAudioEntry(module);
    if (index < 0) return state.SkipWithError("has no kernel");
    const AudioEngine::Entry entry = engine.mModules[index];
    // Calls the kernel and nothing else. The ramp's own kernel doesn't run meanwhile, so its
    // output stands still.
    for (auto _ : state) entry.kernel(entry.record);
}

// Runs while static objects are set up, before main starts the benchmarks; the bool exists just to
// trigger that. Types without a descriptor or without state words are left out.
[[maybe_unused]] const bool kKernelsRegistered = [] {
    for (int32_t type = 0; type < ModuleType::kAudioIn; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        if (!descriptor || !descriptor->mNumStateWords) continue;
        for (int32_t voices : {1, 8}) {
            // The type's number keeps the names apart even if two modules are called the same.
            const std::string name =
                "Kernel/" + std::to_string(type) + " " + descriptor->mName + "/" + std::to_string(voices);
            // A fixed number of calls spares the search for a fitting one, which would build each
            // patch several times.
            benchmark::RegisterBenchmark(name.c_str(), Kernel, type, voices)->Iterations(100000);
        }
    }
    return true;
}();

}  // namespace
