/*
 * Renders two filters with feedback, one sample at a time, with all state in the voice's words.
 * Setters store coefficients there; Render adds the modulation, limits the cutoff and runs the
 * stages. The end of the chain is stored as feedback and reaches the input one pass later, held
 * down by a bent curve or a limited resonance.
 */
#pragma once

#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "dsp/tables/DspTables.h"

// Four one-pole stages whose end is fed back to the start. Single voices only.

// Bends down to a flat top at the limit.
inline float BendAt(float limit, float slope, float y) {
    // The slope must be 1 / (2 * limit), or the curve jumps at the limit: with 50 and 0.01 it
    // arrives at 50 * (1 - 0.5) = 25, which is limit / 2.
    return std::fabs(y) <= limit ? y * (1 - std::fabs(y) * slope) : std::copysign(limit / 2, y);
}

enum class LadderDrive { kNone, kOutput, kStages };

template <bool modulated, int passes, LadderDrive drive>
struct Ladder {
    enum Input { kIn, kFrequency, kNumInputs = modulated ? 2 : 1 };
    enum Word { kStage1, kFeedback = 4, kLow4, kUnused, kLastIn, kCutoff, kResonance, kLow1, kLow2, kLow3, kNumWords };

    static float Saturate(float y) { return BendAt(50, 0.01f, y); }

    template <class Voice>
    static void Pass(Voice v, float in, float cutoff, float (&taps)[4]) {
        // The gain is cutoff / 1.3, which cancels the 1 + 0.3 that a stage adds up below, so a
        // constant input passes at its own level.
        const float gain = 0.7692308f * cutoff, decay = cutoff - 1;
        float x = in - v[kFeedback];
        for (int k = 0; k < 4; ++k) {
            const float push = gain * x, y = v[kStage1 + k] + push;
            v[kStage1 + k] = 0.3f * push + 1e-12f - y * decay;
            // Only what goes on to the next stage is bent; the stage's own memory keeps the unbent
            // y.
            taps[k] = x = drive == LadderDrive::kStages ? Saturate(y) : y;
        }
        if (drive == LadderDrive::kOutput) taps[3] = BendAt(7, 1 / 14.0f, taps[3]);
        const float most = cutoff > 0.73f ? 3.8f : 3.9f;  // beyond it the loop grows; a distorted one is bounded
        const float resonance = drive == LadderDrive::kNone ? Min(v[kResonance], most) : v[kResonance];
        v[kFeedback] = taps[3] * resonance + 1e-12f;
    }

    template <class Voice>
    static void Render(Voice v) {
        float cutoff = v[kCutoff];
        if constexpr (modulated) cutoff += v.Input(kFrequency) * v.Rate();
        cutoff = Max(Min(cutoff / passes, 0.785f), 0.0f);
        const float in = v.Input(kIn);
        float taps[4];
        // Each pass moves by half the cutoff. The first takes the midpoint between the last input
        // and this one; its taps are overwritten by the second.
        if constexpr (passes == 2) {
            Pass(v, 0.5f * (v[kLastIn] + in), cutoff, taps);
            v[kLastIn] = in;
        }
        Pass(v, in, cutoff, taps);
        v[kLow1] = taps[0];
        v[kLow2] = taps[1];
        v[kLow3] = taps[2];
        v[kLow4] = taps[3];
    }

    static void SetCutoff(EventVoice v, float pitch) {
        const float cutoff = PitchToHz(pitch) * v.Rate();
        // With modulation the limit waits for Render, since a negative input may bring a high
        // cutoff back into range. 1.57 is twice the limit per pass there.
        v[kCutoff] = modulated ? cutoff : Min(cutoff, 1.57f);
    }
    static void SetResonance(EventVoice v, float resonance) { v[kResonance] = 4 * resonance; }
};

// Two state-variable sections in a row, fed back through a soft limiter.
struct Ovix9 {
    enum Input { kIn, kFrequency, kNumInputs };
    enum Word {
        kBand1,
        kLow1,
        kPitch,
        kCeiling1,
        kDamping1,
        kBand2,
        kOut,
        kUnused,
        kCeiling2,
        kGain2,
        kFeedback,
        kNumWords
    };

    template <class Voice>
    static void Render(Voice v) {
        const float wanted = Max((v[kPitch] + v.Input(kFrequency)) * v.Rate(), 0.0f);
        const float cutoff1 = Min(wanted, v[kCeiling1]), cutoff2 = Min(wanted, v[kCeiling2]);
        const float high = (v.Input(kIn) - v[kFeedback]) - (v[kDamping1] * v[kBand1] + v[kLow1]);
        v[kBand1] += cutoff1 * high;
        v[kLow1] = v[kLow1] + 1e-7f + cutoff1 * v[kBand1];
        v[kBand2] += cutoff2 * (v[kGain2] * (v[kLow1] - v[kBand2]) - v[kOut]);
        v[kOut] += cutoff2 * v[kBand2];
        const float y = Max(Min(v[kOut], 4.0f), -4.0f);
        // The curve is flat where the clamp begins: at 4 it gives 4 * (0.13335 - 0.066675) =
        // 0.2667.
        v[kFeedback] = y * (0.13335f - 0.01666875f * std::fabs(y));
    }

    static void SetPitch(EventVoice v, float pitch) { v[kPitch] = PitchToHz(pitch); }
    static void SetResonance(EventVoice v, float r) {
        // The pieces meet: both give 0.7 at r = 0.5, and the last ends at 0.94.
        const float a = r < 0 ? 0.12f : r < 0.5f ? 0.12f + 1.16f * r : r < 1 ? 0.46f + 0.48f * r : 0.94f;
        v[kDamping1] = 2 - 2 * a;
        v[kGain2] = 2 - 1.6f * a;
        v[kCeiling1] = v[kCeiling2] = 0.293f * r * (r + 1.3075f) + 0.7352f;
    }
};
