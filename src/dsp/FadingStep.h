#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// A step that fades for 3 ms doesn't click. At low rates it takes longer.
constexpr int32_t kLeastFadeFrames = 128, kMostFadeFrames = 4 * kLeastFadeFrames;
inline int32_t CountFadeFrames(float rate) {
    return kLeastFadeFrames * std::clamp<int32_t>(std::lround(rate / 44100), 1, kMostFadeFrames / kLeastFadeFrames);
}
// From 0 to 1 without a corner at either end.
inline float Ease(float share) { return share * share * (3 - 2 * share); }

// Where another sound takes the place of one at once, the step between them fades over the new one. That doesn't click,
// and an attack stays whole. It never gets louder than the louder of both. A frame has two channels.
class FadingStep {
public:
    void Start(const float* before, const float* after) {
        for (int c = 0; c < 2; ++c) {
            mStep[c] = before[c] - after[c];
            mPeak[c] = std::fabs(before[c]);
        }
        mShare = 1;
    }
    // The same for a sound that begins: over silence it isn't touched, however hard it begins.
    void StartAttack(const float* before, const float* attack) {
        Start(before, attack);
        if (mLoudFrames == 0) mShare = 0;
    }
    // Every frame that is heard, for `StartAttack`: a loud sound also passes through 0.
    void Hear(const float* frame) {
        constexpr float kSilence = 0.001f;
        const bool isLoud = std::max(std::fabs(frame[0]), std::fabs(frame[1])) >= kSilence;
        mLoudFrames = isLoud ? kLeastFadeFrames : std::max(mLoudFrames - 1, 0);
    }
    bool IsHeard() const { return mShare > 0; }
    void AddTo(float* frame, float rate) {
        if (mShare <= 0) return;
        for (int c = 0; c < 2; ++c) {
            mPeak[c] = std::max(mPeak[c], std::fabs(frame[c]));
            const float sum = frame[c] + mStep[c] * Ease(mShare);
            frame[c] = std::clamp(sum, -mPeak[c], mPeak[c]);
        }
        mShare -= 1 / static_cast<float>(CountFadeFrames(rate));
    }

private:
    float mStep[2] = {}, mPeak[2] = {};
    float mShare = 0;
    int32_t mLoudFrames = 0;  // until it counts as silence
};
