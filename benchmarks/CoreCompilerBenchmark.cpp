// A core cell beside the same arithmetic in plain C++, and the time that compiling takes. Both take the least of many
// short rounds, so that a busy machine doesn't show.
#include <benchmark/benchmark.h>

#include <chrono>

#include "support/sound/RandomCell.h"
#include "support/sound/TestCell.h"

namespace {

using namespace ZA::SEC;

// The synthesiser's voice by hand: two detuned saws, a saturated feedback loop around four
// one-pole filters, and an envelope that drives both cutoff and level. Its results are compared
// for equality with those of the cell, so even a regrouped sum, which rounds differently, can make
// the benchmark fail.
struct PlainVoice {
    struct Saw {
        float step, period, phase = 0;
        // Advances the phase in 0 to 1 and rounds off the jump. One subtraction is enough to wrap,
        // since a step is far below 1. The term a acts within one step after the wrap and b within
        // one step before it: at p = 0 the result is -1 + 1 = 0, and close to p = 1 it nears 1 - 1
        // = 0, so both sides meet.
        float Next() {
            const float t = phase + step;
            const float p = phase = t >= 1 ? t - 1 : t;
            const float a = std::max(1 - p * period, 0.0f), b = std::max(1 + (p - 1) * period, 0.0f);
            return p + p - 1 + a * a - b * b;
        }
    };

    // Voice 0 has saws at 50 and 50.35 Hz and a cutoff of 400 * 2 pi / 44100, about 0.057 per
    // sample. The period is the reciprocal of the step, kept so that Next needn't divide.
    explicit PlainVoice(int voice) : cut(float(400 + 50 * voice) * 6.2831855f / kRate) {
        const float f = float(50 + 13 * voice), f2 = f * 1.007f;
        saws[0] = {f / kRate, kRate / f};
        saws[1] = {f2 / kRate, kRate / f2};
    }

    float Next() {
        // Covers one hundredth of the remaining way to the gate with each sample, starting from
        // silence.
        envelope += (gate - envelope) * speed;
        const float g = cut * envelope + 0.01f;
        // The feedback is the last pole's value from the sample before, as the poles move only
        // further down. The limit of 3 belongs to the curve below, which reaches exactly 1 there:
        // 3 * 36 / (27 + 81).
        const float x = std::min(std::max((saws[0].Next() + saws[1].Next()) * 0.5f - 3 * poles[3], -3.0f), 3.0f);
        float y = x * (27 + x * x) / (27 + 9 * (x * x));
#pragma GCC unroll 4
        // Each pole follows the new value of the one before it, so the order counts.
        for (float& pole : poles) y = pole += (y - pole) * g;
        return y * envelope;
    }

    static constexpr float kRate = 44100;
    Saw saws[2];
    float cut, gate = 1, speed = 0.01f, envelope = 0, poles[4] = {};
};

// Kept out of line so that each sample costs a call, as it does with the kernel.
[[gnu::noinline]] void PlainSample(std::vector<PlainVoice>& voices, float* out) {
    for (PlainVoice& voice : voices) *out++ = voice.Next();
}

template <class Work>
double Seconds(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The ratio should be at most 1.3 for one voice, 0.85 for four, 0.6 for more, and 2.2 for narrow code.
void CoreCellAgainstPlainCode(benchmark::State& state) {
    const auto count = int(state.range(0));
    // Every round computes 16384 voice samples, whatever the number of voices: 64 voices get 256
    // samples each.
    const int samples = 16384 / count;
    TestCell cell(ReadTextForm(kSynthVoiceText, true).list, count, {.allowWide = state.range(1) != 0});
    StartSynthVoices(cell);
    std::vector<PlainVoice> voices;
    for (int voice = 0; voice < count; ++voice) voices.emplace_back(voice);
    std::vector<float> out(count);
    const ModuleKernel kernel = cell.mCode->mProcessAudio;
    double generated = 1, plain = 1;
    for (auto _ : state) {
        // Both sides advance by the same number of samples in each round. Their states must stay
        // in step for the comparison at the end.
        generated = std::min(generated, Seconds([&] {
                                 for (int i = 0; i < samples; ++i) kernel(&cell);
                             }));
        plain = std::min(plain, Seconds([&] {
                             for (int i = 0; i < samples; ++i) PlainSample(voices, out.data());
                         }));
    }
    if (!std::equal(out.begin(), out.end(), cell.mOut[0].begin())) state.SkipWithError("they don't sound the same");
    state.counters["ratio"] = generated / plain;
    state.counters["ns per voice"] = generated / samples / count * 1e9;
}
BENCHMARK(CoreCellAgainstPlainCode)->ArgNames({"voices", "wide"})->ArgsProduct({{1, 4, 8, 64}, {1}})->Args({64, 0});

void TimeCompiling(benchmark::State& state, const FlatList& list) {
    double least = 1e9;
    for (auto _ : state) {
        // Only the compiling counts towards the least time; releasing the code comes after the
        // clock has stopped.
        least = std::min(least, Seconds([&] { benchmark::DoNotOptimize(Compile(list, "", TestCell::Target())); }));
        FreeReleasedCode();
    }
    state.counters["least ms"] = least * 1e3;
}

// The synthesiser's voice over and over, each with an output of its own: under 5 ms.
void CompileThousandModules(benchmark::State& state) {
    const FlatList voice = ReadTextForm(kSynthVoiceText, true).list;
    FlatList list = voice;
    for (int32_t port = 1; list.entries.size() < 1000; ++port) {
        const auto first = int32_t(list.entries.size());
        for (FlatEntry entry : voice.entries) {
            for (Source& source : entry.inputs)
                if (source.IsConnected()) source.entry += first;
            // Each copy gets ports of its own: in copy 2, input 1 becomes input 7 and the output
            // gets port 2. Connections were moved by the length of the list so far, and open
            // inputs stay open.
            entry.index = entry.op == Op::kIn ? entry.index + 3 * port : port;
            list.entries.push_back(entry);
        }
    }
    TimeCompiling(state, list);
}
BENCHMARK(CompileThousandModules)->Unit(benchmark::kMillisecond);

// Under 50 ms. The worst is an event cell with all its inputs, each of which gets code for the whole tangle.
void CompileTangleOfThousand(benchmark::State& state) {
    FlatList list = RandomCell(3).List(1000, state.range(0) != 0, 100, true);
    auto inputs = int32_t(std::ranges::count(list.entries, Op::kIn, &FlatEntry::op));
    for (FlatEntry& entry : list.entries) {
        // Turns constants into inputs, numbered on from those that exist, until there are as many
        // as asked for or no constants are left.
        if (entry.op != Op::kConst || inputs >= state.range(1)) continue;
        entry.op = Op::kIn;
        entry.index = inputs++;
    }
    TimeCompiling(state, list);
}
BENCHMARK(CompileTangleOfThousand)
    ->ArgNames({"audio", "inputs"})
    ->ArgsProduct({{1, 0}, {4, kMaxPorts}})
    ->Unit(benchmark::kMillisecond);

}  // namespace
