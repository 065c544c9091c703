#pragma once

#include "dsp/kernels/oscillators/Phase.h"

// What draws from the module's random register. All its voices share it, so each hears something else.

// Up to eight steps draw from bits that none of them has changed, so they are made at once. Returns the register as the
// first one leaves it, whose lowest bits are those of all.
template <int steps = 1>
uint32_t StepNoise(ModuleRuntimeRecord* record) {
    const uint32_t r = static_cast<uint32_t>(record->mTypeData), drawn = r ^ (r >> 5) ^ (r >> 13);
    record->mTypeData = (r >> steps) | (drawn << (32 - steps));
    return (r >> 1) | (drawn << 31);
}

// White noise that jumps between two values.
struct Noise {
    enum Input { kLevel, kNumInputs };
    enum Word { kOut, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        v[kOut] = Draw(v) * v.Input(kLevel);
    }

private:
    template <class Voice>
    static typename Voice::Sample Draw(Voice v) {
        constexpr int n = Voice::kLanes;
        const int bits = static_cast<int>(StepNoise<n>(v.Record()));
        if constexpr (n == 1) {
            static constexpr float kLevels[] = {-0.5f, 0.5f};  // a branch would be guessed wrong half of the time
            return kLevels[bits & 1];
        } else {
            typename Register<n>::Int lanes;
            for (int i = 0; i < n; ++i) lanes[i] = 1 << i;
            return Select(Mask<n>((bits & lanes) == lanes), Floats<n>(0.5f), Floats<n>(-0.5f));
        }
    }
};

// Holds a random level for a period.
struct Random {
    enum Input { kLevel, kNumInputs };
    enum Word { kPitch, kPhase, kHeld, kOut, kNumWords };

    static float Draw(ModuleRuntimeRecord* record) {
        const uint32_t r = static_cast<uint32_t>(record->mTypeData);
        const uint32_t drawn = r ^ (r >> 6) ^ (r >> 13);
        record->mTypeData = (r >> 1) | ((drawn & 1) << 31);
        return static_cast<float>(drawn & 0xFFFF) * 3.0518e-5f - 1;
    }

    template <class Voice>
    static void Render(Voice v) {
        using F = typename Voice::Sample;
        const F phase = v[kPitch] * v.Rate() + v[kPhase];
        const auto wraps = HasPassed(phase, F(1.0f));
        v[kPhase] = phase - KeepIf(wraps, F(2.0f));
        if (Any(wraps)) {
            const F draws = KeepIf(wraps, F(1.0f));
            const F drawn = PerLane(draws, [&](float draw) { return draw != 0 ? Draw(v.Record()) : 0.0f; });
            v[kHeld] = Select(wraps, drawn, v[kHeld]);
        }
        v[kOut] = v[kHeld] * v.Input(kLevel);
    }
};

// Clicks at random moments. Single voices only.
struct Geiger {
    enum Input { kNumInputs };
    enum Word { kCountdown, kClick, kOut, kScale, kRandomness, kNumWords };

    template <class Voice>
    static void Render(Voice v) {
        v[kClick] = 0;
        if (--v.Int(kCountdown) > 0) return;
        v[kClick] = 1;
        EventVoice(v.Record(), v.Index(), kAudioContext).Send(kOut, 1);
        uint32_t r = 0;
        for (int i = 0; i < 4; ++i) r = StepNoise(v.Record());
        const double waited = std::log(static_cast<double>(static_cast<float>((r & 0xFFFF) + 1) * 1.5259e-5f));
        const float randomness = v[kRandomness];
        const double samples = (waited * (1 - randomness) - randomness) * v[kScale] + 0.5;
        v.Int(kCountdown) = TruncToInt32(static_cast<float>(samples));
    }

    // From the mean frequency to the waiting time of an event that happens by chance in every sample.
    static void SetPitch(EventVoice v, float pitch) {
        const float frequency = Max(PitchToHz(pitch), 0x1p-20f);
        const float chance = frequency * v.Rate();
        v[kScale] = chance >= 1 ? 0 : static_cast<float>(1 / std::log(1.0 - chance));
    }
    static void SetRandomness(EventVoice v, float x) { v[kRandomness] = x; }
};
