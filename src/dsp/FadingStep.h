#pragma once

// Where another sound takes the place of one at once, the step between them fades over the new one. That doesn't click,
// and an attack stays whole. A frame has two channels.
class FadingStep {
public:
    void Start(const float* before, const float* after) {
        for (int c = 0; c < 2; ++c) mStep[c] = before[c] - after[c];
        mShare = 1;
    }
    bool IsHeard() const { return mShare > 0; }
    void AddTo(float* frame) {
        constexpr float kFrames = 128;
        if (mShare <= 0) return;
        for (int c = 0; c < 2; ++c) frame[c] += mStep[c] * mShare * mShare * (3 - 2 * mShare);
        mShare -= 1 / kFrames;
    }

private:
    float mStep[2] = {};
    float mShare = 0;
};
