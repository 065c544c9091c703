// A second of 64 Sampler voices at the best quality, beside a plain loop over the same curve; and of a Grain Cloud by
// the number of grains that sound: only the modules' kernels are timed. And opening a map with many zones.
#include <benchmark/benchmark.h>

#include "dsp/tables/DspTables.h"
#include "support/sound/MediaPatch.h"
#include "tools/MemoryFile.h"

namespace {

constexpr int kSamplerVoices = 64, kLoopFrames = 44100;

// The kernel is chosen once, outside the timing; each round then calls it kRate times, which is
// one second of sound. The module's memory isn't reset between rounds, so they continue one
// another.
void RunKernel(benchmark::State& state, MediaPatch& patch) {
    const ModuleKernel kernel = ChooseModuleKernel(patch.module, false);
    for (auto _ : state)
        for (int i = 0; i < MediaPatch::kRate; ++i) kernel(patch.module->mpMem);
}

void SamplerVoices(benchmark::State& state) {
    MediaPatch patch(ModuleType::kSampler, kSamplerVoices);
    patch.module->SetInterpolation(2);
    TAudioFileMapEntry* zone = patch.AddSample(MediaPatch::Tone(441, kLoopFrames));
    // The loop spans the whole sound, so the voices keep sounding however many rounds are run.
    zone->SetLoop(0, kLoopFrames);
    zone->SetLoopOn(true);
    patch.Set("A", 1);
    patch.Wire(patch.doc.Add(ModuleType::kNotePitch, patch.instrument), "P");
    patch.Wire(patch.doc.Add(ModuleType::kGate, patch.instrument), "Trig");
    // Starts one voice for each of the notes 20 to 83.
    for (int i = 0; i < kSamplerVoices; ++i) patch.instrument->mpInstr->NoteOn(20 + i, 1, false, kGuiContext);
    RunKernel(state, patch);
    // Checked after the timing: a patch that makes no sound would look fast and measure nothing.
    if (MediaPatch::Peak(patch.Play(100)) < 0.01f) state.SkipWithError("the patch is silent");
}
BENCHMARK(SamplerVoices)->Unit(benchmark::kMillisecond);

void SamplerByHand(benchmark::State& state) {
    // Positions stay below kLoopFrames, and the four extra frames leave room for the points that
    // the cubic curve needs beyond the last one.
    const MediaPatch::Sound sample = MediaPatch::Tone(441, kLoopFrames + 4);
    struct {
        int32_t position;
        float part, step, level, out;
    } voices[kSamplerVoices];
    // Steps for -40 to 23 semitones, the notes 20 to 83 of SamplerVoices counted from 60.
    for (int i = 0; i < kSamplerVoices; ++i) voices[i] = {0, 0, PitchToRatio(static_cast<float>(i - 40)), 1, 0};
    for (auto _ : state) {
        for (int n = 0; n < MediaPatch::kRate; ++n) {
            for (auto& v : voices) {
                v.out = v.level * CubicInterpolate(sample.data(), v.position, v.part);
                v.part += v.step;
                // Moves the whole frames into the position and keeps the fraction: 0.75 and a step
                // of 1.5 make 2.25, so the position advances by 2 and 0.25 remains.
                const auto whole = static_cast<int32_t>(v.part);
                v.part -= static_cast<float>(whole);
                v.position += whole;
                // One subtraction is enough as long as a step is shorter than the loop.
                if (v.position >= kLoopFrames) v.position -= kLoopFrames;
            }
            // Nothing else reads the voices' output, so without this the compiler could drop the
            // loop.
            benchmark::DoNotOptimize(voices);
        }
    }
}
BENCHMARK(SamplerByHand)->Unit(benchmark::kMillisecond);

void CloudOfGrains(benchmark::State& state) {
    const auto grains = static_cast<float>(state.range(0));
    MediaPatch patch(ModuleType::kGrainCloud);
    patch.module->SetInterpolation(2);
    patch.module->SetGrainCount(128);
    patch.AddSample(MediaPatch::Tone(441, kLoopFrames));
    // A grain of length 200 every 200 / grains lets that many overlap: for 8 one starts every 25.
    // For 0 grains max avoids dividing by zero, and G is -1 instead of 1.
    patch.Set({{"Len", 200}, {"Dist", 200 / std::max(grains, 1.0f)}, {"PsJ", 500}, {"PJ", 3}, {"G", grains ? 1 : -1}});
    // Plays for a second first, so that the timing begins with a cloud that has filled up.
    patch.Play(MediaPatch::kRate);
    RunKernel(state, patch);
}
BENCHMARK(CloudOfGrains)->Arg(0)->Arg(1)->Arg(8)->Arg(32)->Arg(120)->Unit(benchmark::kMillisecond);

// A map of so many zones, each with its own sound, as documents hold it.
void OpenZones(benchmark::State& state) {
    MediaPatch patch(ModuleType::kSampler);
    TAudioFileMap& map = *patch.module->mpSampleMap;
    for (int64_t i = 0; i < state.range(0); ++i) patch.AddSample(MediaPatch::Tone(441, 10));
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 20, 1);
    map.Write(stream, true);
    for (auto _ : state) {
        // Emptying the map is timed too; without it the zones of the last round would still be
        // there when Read begins.
        map.Clear();
        stream.Seek(0);
        map.Read(stream, false);
    }
}
BENCHMARK(OpenZones)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

}  // namespace
