#include "dsp/LoopEnd.h"

// Tones go on as they are: each frame follows from its neighbours. How it does is found step by step, always from what
// the nearer neighbours leave unexplained, looking ahead and back at once. So nothing can grow.
void LoopEnd::ContinueBackwards(double* start) {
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
