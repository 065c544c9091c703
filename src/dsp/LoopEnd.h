#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// The last frames of a recording that loops. When it was stopped at any moment they lead over to its start, which keeps
// its attack. There are none where its ends meet, and none in a loop so short that it is a tone: these play as they
// lie.
class LoopEnd {
public:
    static constexpr int32_t kFrames = 128;
    static constexpr int32_t kReach = 2048;  // how much of both ends is read: a period of the deepest tones

    LoopEnd() = default;
    // `read (frame, channel)` gives a sample of two channels.
    template <class Read>
    LoopEnd(int32_t length, const Read& read) {
        if (length < kReach) return;
        const auto readRound = [&](int32_t frame, int c) { return read(frame < 0 ? length + frame : frame, c); };
        for (int c = 0; c < 2; ++c) {
            if (IsRough([&](int32_t frame) { return readRound(frame, c); })) mStart = length - kFrames;
            LeadOver(mSamples[c], [&](int32_t frame) { return readRound(frame, c); });
        }
    }

    bool Has(int32_t frame) const { return static_cast<uint32_t>(frame - mStart) < kFrames; }
    // The sample there, and behind it the next one.
    const float* At(int32_t frame, int32_t channel) const { return mSamples[channel] + (frame - mStart); }

private:
    static constexpr int32_t kNowhere = INT32_MAX;

    // Whether the sound bends or steps more sharply where it comes round than anywhere near, and so that it is heard:
    // the bend tells in a smooth sound, the step in one with noise.
    template <class Read>
    static bool IsRough(const Read& read) {
        constexpr int32_t kNearby = kReach / 2;
        constexpr float kHeard = 0.008f;
        float bendAtSeam = 0, bendNearby = 0, stepAtSeam = 0, stepNearby = 0, peak = 0;
        float x[8] = {};
        for (int32_t frame = -kNearby; frame < kNearby; ++frame) {
            std::copy(x + 1, x + 8, x);
            x[7] = read(frame);
            peak = std::max(peak, std::fabs(x[7]));
            if (frame < 7 - kNearby) continue;
            float& bend = frame >= 0 && frame < 4 ? bendAtSeam : bendNearby;
            bend = std::max(bend, std::fabs(x[3] + x[7] - 4 * (x[4] + x[6]) + 6 * x[5]));
            float& step = frame >= 0 && frame < 7 ? stepAtSeam : stepNearby;
            step = std::max(step, std::fabs(x[4] + x[5] + x[6] + x[7] - x[0] - x[1] - x[2] - x[3]));
        }
        return bendAtSeam > 1.5f * std::max(bendNearby, kHeard * peak) ||
               stepAtSeam > 1.2f * std::max(stepNearby, kHeard * peak);
    }

    // Fades into what would come before the start: that goes on backwards for a moment, and then stands. It isn't
    // louder than the end was, so nothing is heard before an attack that follows silence.
    template <class Read>
    static void LeadOver(float* end, const Read& read) {
        float peak = 0;
        for (int32_t frame = -kReach; frame < 0; ++frame) peak = std::max(peak, std::fabs(read(frame)));
        for (int32_t i = 0; i <= kFrames; ++i) end[i] = read(i - kFrames);
        float lead = read(0), slope = (read(4) - lead) / 4;  // between two frames noise is steep
        for (int32_t i = kFrames - 1; i >= 0; --i) {
            const float share = static_cast<float>(i + 1) / kFrames;
            lead = std::clamp(lead - slope, -peak, peak);
            slope *= 0.7f;
            end[i] += (lead - end[i]) * share * share * (3 - 2 * share);
        }
    }

    int32_t mStart = kNowhere;
    float mSamples[2][kFrames + 1] = {};
};
