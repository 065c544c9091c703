// Messages that come through a real socket, move a fader that is heard, and go on to a peer. Only the audio thread's
// blocks of 256 samples are timed: each has 5805 microseconds. 58 messages a block are 10,000 a second; of 1000, most
// are dropped.
#include <benchmark/benchmark.h>

#include <ctime>

#include "engine/AudioEngine.h"
#include "support/sound/OscPeer.h"

namespace {

double GetThreadSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

void OscBlock(benchmark::State& state) {
    constexpr int32_t kFrames = 256;
    OscDocument doc;
    TSModul* fader = doc.AddHeardFader();
    doc.Follow(fader, "/level");
    if (state.range(1)) doc.SendToDesk(fader);
    const std::string messages[] = {OscBytes("/level", {0.25f}), OscBytes("/level", {0.75f})};
    float left[kFrames];
    float* outputs[] = {left};
    double worst = 0;
    for (auto _ : state) {
        for (int64_t i = 0; i < state.range(0); ++i) doc.peer.Send(doc.osc, messages[i % 2]);
        const double start = GetThreadSeconds();
        doc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 1, kFrames);
        const double seconds = GetThreadSeconds() - start;
        state.SetIterationTime(seconds);
        worst = std::max(worst, seconds);
    }
    state.counters["worst_us"] = worst * 1e6;
    if (state.range(0) && left[0] == 0) state.SkipWithError("the fader is not heard");
}
BENCHMARK(OscBlock)
    ->ArgNames({"messages", "sent_on"})
    ->ArgsProduct({{0, 58, 1000}, {0, 1}})
    ->UseManualTime()
    ->Iterations(50)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
