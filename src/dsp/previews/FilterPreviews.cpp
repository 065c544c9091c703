/*
 * Turns a filter module's current state into a curve of its frequency response. PickFilterPreview
 * maps a module type to a drawing routine; that routine reads the coefficients through a
 * CurveState, builds a lambda that gives the log of the squared magnitude at one angle, and hands
 * it to DrawResponse, which sweeps the frequencies and scales the results. Filters of the same
 * form share a template, with the cutoff's unit as a parameter. Nothing is kept between calls.
 */
#include "dsp/previews/FilterPreviews.h"

#include <algorithm>
#include <cmath>

#include "dsp/previews/CurveState.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

// How strongly a filter passes each frequency: eleven octaves from left to right, thirty decibels from bottom to top.

namespace {

// The base-2 log of 2000: a sweep that starts at 10 Hz ends just short of 20 kHz.
constexpr double kOctaves = 10.965784;

// One frequency, as the angle that it turns in a sample.
struct Angle {
    float omega, cosine, sine;

    explicit Angle(float w)
        : omega(w), cosine(static_cast<float>(std::cos(w))), sine(static_cast<float>(std::sin(w))) {}
    float Cosine2() const { return cosine * cosine - sine * sine; }

    // |p0 + p1 z^-1 + p2 z^-2| squared
    float Magnitude(float p0, float p1, float p2) const {
        const float real = p0 + p1 * cosine + p2 * Cosine2();
        const float imaginary = (-2 * p2 * cosine - p1) * sine;
        return real * real + imaginary * imaginary;
    }
    float HighPassMagnitude() const { return sine * sine + (1 - cosine) * (1 - cosine); }
};

// The floor keeps a zero from becoming minus infinity; the lowest result is about -55.3.
float Log(float x) { return std::log(std::max(x, 1e-24f)); }
float LogOfRatio(float numerator, float denominator) { return Log(numerator) - Log(denominator); }

// The response is the log of the squared magnitude; scale and offset place it on the panel.
template <class Response>
void DrawResponse(const Response& response, float lowest, float highest, float scale, float offset, float* points,
                  int32_t count, int32_t height) {
    for (int32_t i = 0; i < count; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(count);
        const Angle angle(static_cast<float>(std::exp2(t * kOctaves) * lowest));
        // Above highest the response is not evaluated, and the marker must pass unscaled, or it
        // would become an ordinary height. With the usual scale, 0.14476483 = 1 / ln 1000, ten
        // decibels move the curve by a third of the height.
        const float level = angle.omega > highest ? kNoCurvePoint : response(angle);
        points[i] = level == kNoCurvePoint ? level : (level * scale + offset) * static_cast<float>(height - 1);
    }
}

template <class Response>
void DrawFilter(const CurveState& state, const Response& response, float* points, int32_t count, int32_t height,
                float offset = 0.6f) {
    DrawResponse(response, 10 * state.Rate(), 3.1f, 0.14476483f, offset, points, count, height);
}

// Filters with an F input keep their frequency in Hz and limit it in every sample.
enum Cutoff { kCoefficient, kHertz };

template <Cutoff cutoff>
float CutoffOf(const CurveState& state) {
    if (cutoff == kCoefficient) return state[0];
    // A coefficient is taken as it stands, but a frequency is limited; the lower limit keeps b
    // above zero for the logs that follow.
    return std::max(std::min(state[0] * state.Rate(), state[5]), 1e-12f);
}

template <Cutoff cutoff>
void DrawOnePole(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const CurveState state(record);
    const float k = cutoff == kCoefficient ? state[0] : std::clamp(state[0] * state.Rate(), 0.0f, 1.0f);
    DrawFilter(
        state, [&](const Angle& a) { return 2 * Log(k) - Log(a.Magnitude(1, k - 1, 0)); }, points, count, height);
}

enum TwoPoleKind { kLowPass, kNotch, kFourPoleLowPass, kFourPoleHighPass };

template <TwoPoleKind kind, Cutoff cutoff>
void DrawTwoPole(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const CurveState state(record);
    const float b = CutoffOf<cutoff>(state);
    const float q = kind == kNotch ? std::max(state[4], 0.01f) : state[4];
    // The three denominator coefficients add up to b * b, so the low-pass level is 0 at frequency
    // 0 whatever the damping q. For b = 0.1 and q = 1 they are 1, -1.89 and 0.9, with the sum
    // 0.01.
    const float p1 = (q + b) * b - 2, p2 = 1 - b * q;
    const auto response = [&](const Angle& a) {
        const float denominator = a.Magnitude(1, p1, p2);
        // On a pole the ratio has no finite value; 100 stands in for it, about fifteen panel
        // heights up.
        if (denominator < 1e-24f) return 100.0f;
        switch (kind) {
            case kNotch: return 2 * Log(b * b * q) - Log(denominator);
            // Doubling the log squares the response: two equal two-pole stages in series.
            case kFourPoleLowPass: return (4 * Log(b) - Log(denominator)) * 2;
            case kFourPoleHighPass: return (2 * Log(a.HighPassMagnitude()) - Log(denominator)) * 2;
            default: return 4 * Log(b) - Log(denominator);
        }
    };
    DrawFilter(state, response, points, count, height, kind == kNotch ? 0.8f : 0.6f);
}

template <Cutoff cutoff>
void DrawPeak(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const CurveState state(record);
    const float b = CutoffOf<cutoff>(state), gain = state[3], q = state[4];
    const float p1 = (b + q) * b - 2, p2 = 1 - b * q;
    // The numerator is the denominator plus gain * q * b * (1 - z^-1), a band-pass share. Gain 0
    // therefore gives a flat line at level 0, and at frequency 0 the share vanishes whatever the
    // gain.
    const float r0 = 1 + gain * q * b, r1 = ((1 - gain) * q + b) * b - 2;
    DrawFilter(
        state, [&](const Angle& a) { return LogOfRatio(a.Magnitude(r0, r1, p2), a.Magnitude(1, p1, p2)); }, points,
        count, height);
}

// Shelves: a one-pole filter of coefficient k, a share of which is added to the signal.
template <bool high, Cutoff cutoff>
void DrawShelf(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const CurveState state(record);
    const float k = cutoff == kCoefficient ? state[6] : state[0] * state[4];
    const float gain = state[high ? 1 : 3];
    // The low shelf adds gain * k / (1 + (k - 1) z^-1) to 1, the high shelf gain * (1 - z^-1) over
    // the same denominator. A low shelf with gain 1 and k = 0.5 starts at (1 / 0.5)^2 = 4, six
    // decibels up; a high shelf starts at 1.
    const float r0 = high ? 1 + gain : gain * k + 1;
    const float r1 = high ? k - 1 - gain : k - 1;
    DrawFilter(
        state, [&](const Angle& a) { return LogOfRatio(a.Magnitude(r0, r1, 0), a.Magnitude(1, k - 1, 0)); }, points,
        count, height);
}

// These two always show the range up to 20 kHz.
template <class Response>
void DrawWide(const ModuleRuntimeRecord* record, const Response& response, float highest, float offset, float* points,
              int32_t count, int32_t height) {
    // 62.8 is 2 pi times 10 Hz. The smaller scale fits about 43 decibels into the height.
    const float lowest = 62.8f / static_cast<float>(record->mpModule->mpEnsemble->mSampleRate);
    DrawResponse(response, lowest, highest, 0.10133538f, offset, points, count, height);
}

void DrawOvix9(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const CurveState state(record);
    const float cutoff = state[2] * state.Rate();
    float k1 = cutoff, k2 = cutoff;
    // Above state[8] the two stages part: the second stays at that limit, while the first goes on
    // up to state[3].
    if (cutoff > state[8]) {
        k2 = state[8];
        k1 = std::min(cutoff, state[3]);
    }
    // Written as a negation so that NaN is caught too.
    if (!(k1 >= 1e-12f)) k1 = k2 = 1e-12f;
    const float q1 = state[4], q2 = state[9];
    const auto response = [&](const Angle& a) {
        const float d1 = a.Magnitude(1, k1 * k1 - 2 + q1 * k1, 1 - q1 * k1);
        const float d2 = a.Magnitude(1, k2 * k2 - 2 + q2 * k2, 1 - q2 * k2);
        if (d1 < 1e-24f || d2 < 1e-24f) return 100.0f;
        const float k = k1 * k2;
        return 2 * LogOfRatio(k * k * k * k * q2 * q2, d1 * d2);
    };
    DrawWide(record, response, 3.14f, 0.4f, points, count, height);
}

void DrawLadder(const ModuleRuntimeRecord* record, float* points, int32_t count, int32_t height) {
    const CurveState state(record);
    const float cutoff = std::min(state[8], 1.57f);
    const float inverse = cutoff > 1e-12f ? 1 / cutoff : 1e12f;
    const float feedback = state[9];
    const auto response = [&](const Angle& a) {
        const float x = a.omega * inverse;
        if (x > 1e6f) return kNoCurvePoint;
        const float e = 1 - x * x;
        // The real and imaginary parts of (1 + ix)^4 + feedback, the response of four equal poles
        // in a loop. With feedback 4 the sum is 0 at x = 1, where the filter would oscillate and
        // 100 is returned.
        const float real = e * e + feedback - 4 * x * x, imaginary = 4 * x * e;
        const float denominator = real * real + imaginary * imaginary;
        return denominator < 1e-24f ? 100.0f : -2 * Log(denominator);
    };
    DrawWide(record, response, 1e30f, 0.75f, points, count, height);
}

}  // namespace

// The template arguments must match how the type keeps its cutoff: as a finished coefficient, or
// in Hz to be multiplied by the rate.
CurvePreviewRoutine PickFilterPreview(int32_t type) {
    switch (type) {
        case ModuleType::kOnePole: return DrawOnePole<kCoefficient>;
        case ModuleType::kOnePoleFM:
        case ModuleType::kOnePoleAllpass: return DrawOnePole<kHertz>;
        case ModuleType::kTwoPole: return DrawTwoPole<kLowPass, kCoefficient>;
        case ModuleType::kTwoPoleFM: return DrawTwoPole<kLowPass, kHertz>;
        case ModuleType::kNotch: return DrawTwoPole<kNotch, kCoefficient>;
        case ModuleType::kNotchFM: return DrawTwoPole<kNotch, kHertz>;
        case ModuleType::kFourPole: return DrawTwoPole<kFourPoleLowPass, kCoefficient>;
        case ModuleType::kFourPoleFM: return DrawTwoPole<kFourPoleLowPass, kHertz>;
        case ModuleType::kFourPoleHigh: return DrawTwoPole<kFourPoleHighPass, kCoefficient>;
        case ModuleType::kFourPoleHighFM: return DrawTwoPole<kFourPoleHighPass, kHertz>;
        case ModuleType::kOvix9: return DrawOvix9;
        case ModuleType::kLadder:
        case ModuleType::kLadderFM: return DrawLadder;
        case ModuleType::kPeakEq: return DrawPeak<kCoefficient>;
        case ModuleType::kPeakEqFM: return DrawPeak<kHertz>;
        case ModuleType::kHighShelf: return DrawShelf<true, kCoefficient>;
        case ModuleType::kHighShelfFM: return DrawShelf<true, kHertz>;
        case ModuleType::kLowShelf: return DrawShelf<false, kCoefficient>;
        case ModuleType::kLowShelfFM: return DrawShelf<false, kHertz>;
        default: return nullptr;
    }
}
