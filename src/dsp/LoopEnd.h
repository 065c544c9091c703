#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "dsp/FadingStep.h"

// The last frames of a recording that loops. When it was stopped at any moment they lead over to its start, which keeps
// its attack. There are none where its ends meet, and none in a loop so short that it is a tone: these play as they
// lie.
class LoopEnd {
public:
    // How much of both ends is read, at most: a period of the deepest tones.
    static constexpr int32_t kMostReach = 16 * kMostFadeFrames;

    LoopEnd() = default;
    // `read (frame, channel)` gives a sample of two channels.
    template <class Read>
    LoopEnd(int32_t length, float rate, const Read& read) {
        const int32_t fade = CountFadeFrames(rate), spacing = fade / kLeastFadeFrames;  // high rates tell no more
        if (length < kReach * spacing) return;
        for (int c = 0; c < 2; ++c) {
            float round[2 * kReach], *const start = round + kReach;  // before it lies the end
            for (int32_t i = -kReach; i < kReach; ++i) start[i] = read((i < 0 ? length : 0) + i * spacing, c);
            if (IsRoughAt(start)) mFrames = fade;
            mLeads[c] = Lead(start);
        }
        mStart = length - mFrames;
    }

    // What sounds in place of a sample of the recording.
    float Soften(float sample, int32_t frame, int32_t channel) const {
        const int32_t i = frame - mStart;
        if (static_cast<uint32_t>(i) >= static_cast<uint32_t>(mFrames)) return sample;
        const float share = static_cast<float>(i) / static_cast<float>(mFrames);
        return sample + (mLeads[channel].At(share) - sample) * Ease(share);
    }

private:
    static constexpr int32_t kReach = 16 * kLeastFadeFrames;

    // What would come before the start.
    struct Lead {
        Lead() = default;
        explicit Lead(const float* start);
        float At(float share) const {
            const float place = share * kLeastFadeFrames;
            const auto i = std::min(static_cast<int32_t>(place), kLeastFadeFrames - 1);
            return std::lerp(mFrames[i], mFrames[i + 1], place - static_cast<float>(i));
        }
        float mFrames[kLeastFadeFrames + 1] = {};  // the last is the start
    };
    static bool IsRoughAt(const float* start);

    int32_t mStart = 0, mFrames = 0;
    Lead mLeads[2];
};
