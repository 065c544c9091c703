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
            const auto readRound = [&](int32_t i) { return read((i < 0 ? length : 0) + i * spacing, c); };
            if (IsRough(readRound)) mFrames = fade;
            mLeads[c] = Lead(readRound);
        }
        mStart = length - mFrames;
    }

    // What sounds in place of a sample of the recording.
    float Soften(float sample, int32_t frame, int32_t channel) const {
        const int32_t i = frame - mStart;
        if (static_cast<uint32_t>(i) >= static_cast<uint32_t>(mFrames)) return sample;
        const float share = static_cast<float>(i) / static_cast<float>(mFrames);
        return sample + (mLeads[channel].At(share) - sample) * share * share * (3 - 2 * share);
    }

private:
    static constexpr int32_t kReach = 16 * kLeastFadeFrames;

    // What would come before the start. It isn't much louder than the end or the first frame, so nothing is heard
    // before an attack that follows silence, but a note that rang already fades in.
    struct Lead {
        Lead() = default;
        template <class Read>
        explicit Lead(const Read& read) {
            double sound[kLeastFadeFrames + kHeardFrames], peak = 0;
            for (int32_t i = 0; i < kHeardFrames; ++i) sound[kLeastFadeFrames + i] = read(i);
            for (int32_t i = -kReach; i <= 0; ++i) peak = std::max<double>(peak, std::fabs(read(i)));
            ContinueBackwards(sound + kLeastFadeFrames);
            for (int32_t i = 0; i <= kLeastFadeFrames; ++i)
                mFrames[i] = static_cast<float>(std::clamp(sound[i], -2 * peak, 2 * peak));
        }
        float At(float share) const {
            const float place = share * kLeastFadeFrames;
            const auto i = std::min(static_cast<int32_t>(place), kLeastFadeFrames - 1);
            return std::lerp(mFrames[i], mFrames[i + 1], place - static_cast<float>(i));
        }
        float mFrames[kLeastFadeFrames + 1] = {};  // the last is the start
    };
    static constexpr int32_t kHeardFrames = 512;
    static void ContinueBackwards(double* start);

    // Whether the sound bends more sharply where it comes round than anywhere near, and so that it is heard. Noise
    // hides that from single frames, but not from the sums of several. These are taken right at the seam: beside it
    // they also bend where the loop begins with a drum.
    template <class Read>
    static bool IsRough(const Read& read) {
        constexpr int32_t kNearby = kReach / 2;
        constexpr float kHeard = 0.008f;
        double total[2 * kNearby + 1] = {};
        float peak = 0;
        for (int32_t i = 0; i < 2 * kNearby; ++i) {
            const float sample = read(i - kNearby);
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

    int32_t mStart = 0, mFrames = 0;
    Lead mLeads[2];
};
