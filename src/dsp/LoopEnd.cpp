#include "dsp/LoopEnd.h"

static constexpr int32_t kHeardFrames = 512;

// Tones go on as they are: each frame follows from its neighbours. How it does is found step by step, always from what
// the nearer neighbours leave unexplained, looking ahead and back at once. So nothing can grow.
static void ContinueBackwards(double* start) {
    constexpr int32_t kNeighbours = 16;
    double ahead[kHeardFrames], back[kHeardFrames], shares[kNeighbours + 1] = {1};
    std::copy_n(start, kHeardFrames, ahead);
    std::copy_n(start, kHeardFrames, back);
    for (int32_t n = 1; n <= kNeighbours; ++n) {
        double product = 0, power = 1e-9;
        for (int32_t i = n; i < kHeardFrames; ++i) {
            product += ahead[i] * back[i - 1];
            power += ahead[i] * ahead[i] + back[i - 1] * back[i - 1];
        }
        const double match = -2 * product / power;
        for (int32_t i = kHeardFrames - 1; i >= n; --i) {
            back[i] = back[i - 1] + match * ahead[i];
            ahead[i] += match * back[i - 1];
        }
        double turned[kNeighbours + 1];
        std::reverse_copy(shares, shares + n + 1, turned);
        for (int32_t i = 0; i <= n; ++i) shares[i] += match * turned[i];
    }
    for (double* frame = start - 1; frame >= start - kLeastFadeFrames; --frame) {
        *frame = 0;
        for (int32_t n = 1; n <= kNeighbours; ++n) *frame -= shares[n] * frame[n];
    }
}

// It isn't much louder than the end or the first frame, so nothing is heard before an attack that follows silence, but
// a note that rang already fades in.
LoopEnd::Lead::Lead(const float* start) {
    double sound[kLeastFadeFrames + kHeardFrames], peak = 0;
    std::copy_n(start, kHeardFrames, sound + kLeastFadeFrames);
    for (int32_t i = -kReach; i <= 0; ++i) peak = std::max<double>(peak, std::fabs(start[i]));
    ContinueBackwards(sound + kLeastFadeFrames);
    for (int32_t i = 0; i <= kLeastFadeFrames; ++i)
        mFrames[i] = static_cast<float>(std::clamp(sound[i], -2 * peak, 2 * peak));
}

// Whether the sound bends more sharply where it comes round than anywhere near, and so that it is heard. Noise hides
// that from single frames, but not from the sums of several. These are taken right at the seam: beside it they also
// bend where the loop begins with a drum.
bool LoopEnd::IsRoughAt(const float* start) {
    constexpr int32_t kNearby = kReach / 2;
    constexpr float kHeard = 0.008f;
    double total[2 * kNearby + 1] = {};
    float peak = 0;
    for (int32_t i = 0; i < 2 * kNearby; ++i) {
        const float sample = start[i - kNearby];
        total[i + 1] = total[i] + sample;
        peak = std::max(peak, std::fabs(sample));
    }
    for (int32_t width = 1; width <= 16; width *= 2) {
        double atSeam = 0, nearby = kHeard * peak * static_cast<float>(width);
        for (int32_t i = 0; i + 4 * width <= 2 * kNearby; ++i) {
            const double* const t = total + i;
            const double bend = std::fabs(t[0] - 4 * (t[width] + t[3 * width]) + 6 * t[2 * width] + t[4 * width]);
            const int32_t fromSeam = std::abs(i + 2 * width - kNearby);
            if (fromSeam >= 2 * width) nearby = std::max(nearby, bend);
            if (fromSeam <= 1) atSeam = std::max(atSeam, bend);
        }
        if (atSeam > 1.5 * nearby) return true;
    }
    return false;
}
