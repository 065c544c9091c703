// An instrument of 64 voices, each a sawtooth through a two-pole filter, summed by "}": 20 seconds of it, beside a loop
// that computes the same by hand, four voices at a time.
#include <benchmark/benchmark.h>

#include <cmath>

#include "dsp/tables/DspTables.h"
#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "support/sound/TestDocument.h"

namespace {

// 20 seconds are 882,000 samples. The engine runs whole blocks, 13,782 of them, and so computes 48
// samples more than the loop by hand.
constexpr int kVoices = 64, kSampleRate = 44100, kSeconds = 20, kBlock = 64;

// A constant keeps its value as the lower end of its range.
TSModul* AddConstant(TestDocument& doc, TSModul* instrument, float value) {
    TSModul* constant = doc.Add(ModuleType::kConstant, instrument);
    constant->SetRangeMin(value);
    return constant;
}

// The instrument that Engine plays. Level 0.01 and the notes are repeated by hand in ByHand, so a
// change here needs its counterpart there, or the two times no longer belong to the same sound.
struct Patch {
    Patch() {
        instrument = doc.Add(ModuleType::kInstrument);
        instrument->mpInstr->SetVoices(kVoices);
        TSModul* saw = doc.Add(ModuleType::kSawtooth, instrument);
        TSModul* filter = doc.Add(ModuleType::kTwoPole, instrument);
        TSModul* sum = doc.Add(ModuleType::kAudioVoiceCombiner, instrument);
        TSModul* out = doc.Add(ModuleType::kOut, instrument);
        doc.Wire(doc.Add(ModuleType::kNotePitch, instrument), 0, saw, 0);
        doc.Wire(AddConstant(doc, instrument, 0.01f), 0, saw, 1);
        doc.Wire(AddConstant(doc, instrument, 80), 0, filter, 0);
        doc.Wire(AddConstant(doc, instrument, 0.5f), 0, filter, 1);
        doc.Wire(saw, 0, filter, 2);
        doc.Wire(filter, 2, sum, 0);
        doc.Wire(sum, 0, out, 0);
        doc.Wire(instrument, 0, doc.Add(ModuleType::kAudioOut), 0);
        // One note for each voice, 30 to 93, held to the end. ByHand takes the same pitches.
        for (int note = 30; note < 30 + kVoices; ++note) instrument->mpInstr->NoteOn(note, 1, false, kGuiContext);
    }

    TestDocument doc;
    TSModul* instrument;
};

void Engine(benchmark::State& state) {
    Patch patch;
    float left[kBlock], right[kBlock];
    float* outputs[] = {left, right};
    for (auto _ : state)
        for (int i = 0; i < kSeconds * kSampleRate; i += kBlock)
            patch.doc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 2, kBlock);
    // A silent patch might be cheaper to run, so its time would mean nothing.
    if (left[0] == 0) state.SkipWithError("the patch is silent");
}
BENCHMARK(Engine)->Unit(benchmark::kMillisecond);

void ByHand(benchmark::State& state) {
    constexpr int kGroups = kVoices / 4;
    // Each register holds one value for four voices, so 16 groups make up the 64.
    struct Voices {
        __m128 step, phase, ramp, high, band, low;
    } voices[kGroups] = {};
    // Voice 6 goes to lane 2 of group 1. The phase runs from -1 to 1, a width of 2, hence the
    // doubled frequency: 440 Hz gives a step of about 0.02.
    for (int i = 0; i < kVoices; ++i)
        reinterpret_cast<float*>(&voices[i / 4].step)[i % 4] = PitchToHz(30.0f + i) * 2 / kSampleRate;
    const __m128 one = _mm_set1_ps(1), two = _mm_set1_ps(2), sign = _mm_set1_ps(-0.0f), cutoff = _mm_set1_ps(0.11f),
                 damping = _mm_set1_ps(1), level = _mm_set1_ps(0.01f);
    float last = 0;
    for (auto _ : state) {
        for (int n = 0; n < kSeconds * kSampleRate; ++n) {
            __m128 sum = _mm_setzero_ps();
            for (Voices& v : voices) {
                __m128 p = _mm_add_ps(v.phase, v.step);
                // Wraps without branches: the comparison gives a mask that lets the 2 through or
                // not. The next line does the same at the lower end, so the phase stays above -1
                // and at most 1.
                p = _mm_sub_ps(p, _mm_and_ps(_mm_cmpge_ps(p, one), two));
                p = _mm_add_ps(p, _mm_andnot_ps(_mm_cmpgt_ps(p, _mm_sub_ps(_mm_setzero_ps(), one)), two));
                v.phase = p;
                // The distance to the nearer end of the ramp, counted in steps. The reciprocal is
                // the fast, approximate one.
                const __m128 t = _mm_mul_ps(_mm_sub_ps(one, _mm_andnot_ps(sign, p)), _mm_rcp_ps(v.step));
                const __m128 rest = _mm_sub_ps(t, one);
                // The square of what is missing to one step, with the sign of the phase. At p = 1,
                // t is 0 and edge is 1, so the corrected ramp passes through 0 at the jump; from
                // one step away on, the mask below leaves p as it is.
                const __m128 edge = _mm_or_ps(_mm_andnot_ps(sign, _mm_mul_ps(rest, rest)), _mm_and_ps(sign, p));
                const __m128 ramp =
                    _mm_mul_ps(_mm_sub_ps(p, _mm_and_ps(_mm_cmplt_ps(t, one), edge)), _mm_set1_ps(1.2062726f));
                // Takes off a share of the previous ramp, which lifts the high frequencies. The
                // factor 1.2062726 is 1 / (1 - 0.171), so a steady value keeps its size.
                const __m128 saw = _mm_mul_ps(_mm_sub_ps(ramp, _mm_mul_ps(v.ramp, _mm_set1_ps(0.171f))), level);
                v.ramp = ramp;
                // The order matters: high uses band and low of the sample before, band the new
                // high, and low the new band.
                v.high = _mm_sub_ps(saw, _mm_add_ps(_mm_mul_ps(damping, v.band), v.low));
                v.band = _mm_add_ps(v.band, _mm_mul_ps(cutoff, v.high));
                v.low = _mm_add_ps(v.low, _mm_mul_ps(cutoff, v.band));
                sum = _mm_add_ps(sum, v.low);
            }
            alignas(16) float lane[4];
            _mm_store_ps(lane, sum);
            last = lane[0] + (lane[1] + (lane[2] + lane[3]));
            // Keeps every sample's result alive, or the compiler could drop the work.
            benchmark::DoNotOptimize(last);
        }
    }
}
BENCHMARK(ByHand)->Unit(benchmark::kMillisecond);

}  // namespace
