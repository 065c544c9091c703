/*
 * Draws envelopes by turning the steps, factors and sample counts of the running voice back into
 * widths, as fractions of the picture. For most types DrawStages lets a reader fill a Stages,
 * whose Draw computes the columns; the ramp types go through DrawRamps. Readers are nested as
 * templates: an outer one calls the inner one and then adds its own stage. PickEnvelopePreview
 * holds the combination for each type.
 */
#include "dsp/previews/EnvelopePreviews.h"

#include <algorithm>
#include <cmath>

#include "dsp/previews/CurveState.h"
#include "dsp/tables/DspTables.h"

// Time runs logarithmically from left to right: a stage of 1 ms has no width, every factor of ten adds an eighth.

namespace {

constexpr float kNever = 10000;  // far beyond the right edge
// Small but not 0, because widths are used as divisors.
constexpr float kAtOnce = 1e-5f;

float WidthOfSeconds(double seconds) {
    // One second gives 6.9078 * 0.05429, about 0.375, which is three eighths for three factors of
    // ten above 1 ms. For 0 seconds the logarithm is minus infinity, and the next line makes that
    // kAtOnce.
    const float width = static_cast<float>((std::log(seconds) + 6.9078) * 0.05429);
    return width > kAtOnce ? width : kAtOnce;
}

float WidthOfStep(const CurveState& state, int word) {  // a straight line that moves by this much per sample
    // Moving by 1 takes 1 / step samples: a step of 0.001 takes 1000 samples, about 23 ms at 44100
    // Hz. A step of 0 never arrives.
    return state[word] > 0 ? WidthOfSeconds(state.Rate() / state[word]) : kNever;
}

float WidthOfFactor(const CurveState& state, int word) {  // an exponential that is multiplied by this per sample
    // Such a fast fall is over within a few samples. NaN ends here too.
    if (!(state[word] > 0.9f)) return kAtOnce;
    // The reciprocal is the number of samples until 1/e is left: about 1000 for a factor of 0.999.
    // A factor of 1 or more doesn't fall, so its stage never ends.
    const double fall = -std::log(static_cast<double>(state[word]));
    return fall > 0 ? WidthOfSeconds(state.Rate() / fall) : kNever;
}

float WidthOfSamples(const CurveState& state, int word) {
    return WidthOfSeconds(static_cast<double>(state.Int(word)) * state.Rate());
}

// Every envelope of exponential stages; a stage that a type lacks has no width.
struct Stages {
    float attack = 0;
    float hold = 0;
    float firstDecay = 0;  // from 1 to the breakpoint; at once where that is 1
    float breakpoint = 1;
    // Not 0 like the others: Draw divides by it even for types without a decay, which then drop to
    // the sustain level at once.
    float decay = kAtOnce;
    float sustain = 0;
    float release = 0;  // 0: there is none
    bool releaseWaitsForDecay = false;

    void Draw(float* points, int32_t count, int32_t height) const {
        const float holdEnd = attack + hold;
        const float breakEnd = breakpoint < 1 ? holdEnd + firstDecay : holdEnd;
        const float earliest = releaseWaitsForDecay ? breakEnd + decay : breakEnd;
        // Leaves two release widths at the right edge, but doesn't begin before the middle or
        // before the earlier stages are done: a release of 0.1 starts at 0.8, one of 0.375 at 0.5.
        const float releaseStart = std::max(std::max(1 - 2 * release, 0.5f), earliest);
        // Kept across the columns: during the release it stays at the last level before it, from
        // which the release falls. The first column is never in the release, so it has been set by
        // then.
        float level = 0;
        for (int32_t i = 0; i < count; ++i) {
            const float t = static_cast<float>(i) / static_cast<float>(count);
            float value;
            if (release > 0 && t >= releaseStart) {
                value = NaturalExp((releaseStart - t) / release) * level;
            } else {
                // A stage of no width is passed over, so an attack of 0 is never divided by. The
                // last branch falls from the breakpoint, which is 1 if there is none, towards the
                // sustain level; after one decay width about 37 percent of the distance is left.
                if (t < attack)
                    level = t / attack;
                else if (t < holdEnd)
                    level = 1;
                else if (t < breakEnd)
                    level = 1 - (1 - breakpoint) * (t - holdEnd) / firstDecay;
                else
                    level = (breakpoint - sustain) * NaturalExp((breakEnd - t) / decay) + sustain;
                value = level;
            }
            points[i] = value * static_cast<float>(height - 1);
        }
    }
};

// The reader is a template argument, so that each combination is a plain function that fits
// CurvePreviewRoutine.
template <void (*read)(const CurveState&, Stages&)>
void DrawStages(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    Stages stages;
    read(CurveState(record), stages);
    stages.Draw(points, count, height);
}

// Which words of the state hold which stage: the same ones in all types that have it.
void ReadRelease(const CurveState& state, Stages& stages) { stages.release = WidthOfFactor(state, 2); }

void ReadDecay(const CurveState& state, Stages& stages) { stages.decay = WidthOfFactor(state, 1); }

void ReadDecayRelease(const CurveState& state, Stages& stages) {
    ReadDecay(state, stages);
    ReadRelease(state, stages);
}

void ReadDecaySustainRelease(const CurveState& state, Stages& stages) {
    ReadDecayRelease(state, stages);
    stages.sustain = state[4];
}

void ReadBreakpoint(const CurveState& state, Stages& stages) {
    stages.firstDecay = WidthOfStep(state, 12);
    stages.breakpoint = state[13];
}

template <void (*read)(const CurveState&, Stages&)>
void WithAttack(const CurveState& state, Stages& stages) {
    read(state, stages);
    stages.attack = WidthOfStep(state, 3);
}

template <void (*read)(const CurveState&, Stages&)>
void WithBreakpoint(const CurveState& state, Stages& stages) {
    read(state, stages);
    ReadBreakpoint(state, stages);
}

// The word that counts the samples is an argument because its place differs between the types.
template <void (*read)(const CurveState&, Stages&), int word>
void WithHold(const CurveState& state, Stages& stages) {
    read(state, stages);
    stages.hold = WidthOfSamples(state, word);
}

// Here word 4 is a whole number of samples and not a sustain level, which these types don't have.
void ReadHold(const CurveState& state, Stages& stages) { stages.hold = WidthOfSamples(state, 4); }

void ReadHoldRelease(const CurveState& state, Stages& stages) {
    ReadHold(state, stages);
    // The release is drawn as the decay, so that it follows the hold directly. As a release it
    // would wait until the middle of the picture.
    stages.decay = WidthOfFactor(state, 2);
}

void ReadAttackRelease(const CurveState& state, Stages& stages) {
    WithAttack<ReadRelease>(state, stages);
    // Decaying from 1 to 1 keeps the level flat between the attack and the release.
    stages.sustain = 1;
}

void ReadBreakpointSustain(const CurveState& state, Stages& stages) {
    WithBreakpoint<ReadDecaySustainRelease>(state, stages);
    // Keeps the release from cutting into the second decay; the other readers let it begin right
    // behind the breakpoint.
    stages.releaseWaitsForDecay = true;
}

// Straight ramps from level to level; the words come in pairs of step and level. The last level is held, then
// a ramp leads to 0.
template <int ramps>
void DrawRamps(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const CurveState state(record);
    // Entry 0 stays 0 in both, so the first ramp starts at the left edge from level 0.
    float ends[ramps + 1] = {}, levels[ramps + 1] = {};
    for (int k = 1; k <= ramps; ++k) {
        // Ramp 1 takes its step from word 6 and its level from word 7, ramp 2 from 8 and 9. Word 5
        // is the step of the release.
        ends[k] = ends[k - 1] + WidthOfStep(state, 4 + 2 * k);
        levels[k] = state[5 + 2 * k];
    }
    const float release = WidthOfStep(state, 5);
    // Placed so that the release ends at the right edge, unless the ramps need that room: a
    // release of 0.25 starts at 0.75 and is halfway down at 0.875.
    const float releaseStart = std::max(1 - release, ends[ramps]);
    for (int32_t i = 0; i < count; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(count);
        int k = 1;
        while (k <= ramps && t >= ends[k]) ++k;
        // k is now the ramp that t lies in, or ramps + 1 behind the last. Within a ramp its end is
        // greater than t and its start isn't, so the divisor below is positive.
        float level = levels[ramps];
        if (k <= ramps)
            level = levels[k - 1] + (levels[k] - levels[k - 1]) * (t - ends[k - 1]) / (ends[k] - ends[k - 1]);
        else if (t >= releaseStart)
            level -= (t - releaseStart) * level / release;
        points[i] = level * static_cast<float>(height - 1);
    }
}

}  // namespace

// Null for other types tells the caller to go on looking.
CurvePreviewRoutine PickEnvelopePreview(int32_t type) {
    switch (type) {
        case ModuleType::kEnvelopeH: return DrawStages<ReadHold>;
        case ModuleType::kEnvelopeHR: return DrawStages<ReadHoldRelease>;
        case ModuleType::kEnvelopeD: return DrawStages<ReadDecay>;
        case ModuleType::kEnvelopeDR: return DrawStages<ReadDecayRelease>;
        case ModuleType::kEnvelopeDSR: return DrawStages<ReadDecaySustainRelease>;
        case ModuleType::kEnvelopeDBDR: return DrawStages<WithBreakpoint<ReadDecayRelease>>;
        case ModuleType::kEnvelopeDBDSR: return DrawStages<ReadBreakpointSustain>;
        case ModuleType::kEnvelopeAD: return DrawStages<WithAttack<ReadDecay>>;
        case ModuleType::kEnvelopeAR: return DrawStages<ReadAttackRelease>;
        case ModuleType::kEnvelopeADR: return DrawStages<WithAttack<ReadDecayRelease>>;
        case ModuleType::kEnvelopeADSR: return DrawStages<WithAttack<ReadDecaySustainRelease>>;
        case ModuleType::kEnvelopeADBDR: return DrawStages<WithAttack<WithBreakpoint<ReadDecayRelease>>>;
        case ModuleType::kEnvelopeADBDSR: return DrawStages<WithAttack<WithBreakpoint<ReadDecaySustainRelease>>>;
        case ModuleType::kEnvelopeAHDSR: return DrawStages<WithHold<WithAttack<ReadDecaySustainRelease>, 10>>;
        case ModuleType::kEnvelopeAHDBDR: return DrawStages<WithHold<WithAttack<WithBreakpoint<ReadDecayRelease>>, 14>>;
        // The argument is one less than the number in the type's name, because DrawRamps adds the
        // ramp to 0 itself.
        case ModuleType::kEnvelope4Ramp: return DrawRamps<3>;
        case ModuleType::kEnvelope5Ramp: return DrawRamps<4>;
        case ModuleType::kEnvelope6Ramp: return DrawRamps<5>;
        default: return nullptr;
    }
}
