/*
 * Times the single block in which the audio engine rebuilds everything after an edit, and reports
 * it with SetIterationTime, so the benchmark has to be registered with UseManualTime.
 */
#pragma once

#include <benchmark/benchmark.h>

#include <ctime>

#include "engine/AudioEngine.h"
#include "support/sound/TestDocument.h"

// The block that takes over an edit, without what it waits for.
inline void MeasureTakeOver(benchmark::State& state, TestDocument& doc) {
    // Counts only the time this thread spends computing, not the time it sleeps.
    const auto now = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
    };
    AudioEngine& engine = *doc.ensemble.mAudioEngine;
    for (auto _ : state) {
        doc.ensemble.UpdateModules();
        engine.PrepareChainMemory();
        engine.mRebuildRequest = AudioEngine::kRebuildAll;
        const double start = now();
        engine.ProcessBlock(nullptr, nullptr, 0, 0, 1);
        state.SetIterationTime(now() - start);
    }
}
