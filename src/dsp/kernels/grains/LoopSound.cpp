#include "dsp/kernels/grains/LoopSound.h"

#include <numeric>

static float Bend(const float* frames, int32_t before, int32_t at, int32_t behind) {
    return std::fabs(frames[before] - 2 * frames[at] + frames[behind]);
}

// Whether the sound goes on at an end of the loop as smoothly as beside it.
bool LoopSound::IsSmoothAt(int32_t end) const {
    constexpr int32_t kAround = 8;
    constexpr float kUnheard = 0.001f;
    int32_t places[2 * kAround];
    for (int32_t i = 0; i < 2 * kAround; ++i) places[i] = Fold(end - kAround + i);
    return std::ranges::all_of(mChannels, [&](const float* frames) {
        float atSeam = 0, beside = 0;
        for (int32_t i = 1; i < 2 * kAround - 1; ++i) {
            const float bend = Bend(frames, places[i - 1], places[i], places[i + 1]);
            float& largest = i == kAround - 1 || i == kAround ? atSeam : beside;
            largest = std::max(largest, bend);
        }
        return atSeam <= 2 * beside + kUnheard;
    });
}

// Where something rougher or much louder than the loop's end begins soon behind it, such as the next hit of a drum.
// That may begin just before it already.
int32_t LoopSound::FindNextSound(int32_t reach) const {
    constexpr float kUnheard = 0.001f;
    const int32_t around = TruncToInt32(40 * mFramesPerMs);
    const int32_t judged = std::clamp(mLoopEnd - mLoopStart, around / 3, around);  // a deep tone shows itself in this
    const int32_t first = std::max(1, mLoopEnd - judged);
    const int32_t justBefore = 1 + std::min(TruncToInt32(2 * mFramesPerMs), (mLoopEnd - mLoopStart) / 2);
    int32_t next = mLoopEnd == mLength ? mLength : kNone;
    for (const float* frames : mChannels) {
        float roughest = kUnheard, loudest = kUnheard;
        for (int32_t i = first; i < mLoopEnd - justBefore; ++i) {
            roughest = std::max(roughest, 2 * Bend(frames, i - 1, i, i + 1));
            loudest = std::max(loudest, 4 * std::fabs(frames[i]));
        }
        for (int32_t i = std::max(mLoopEnd, 1); i < std::min({next, mLoopEnd + reach, mLength - 1}); ++i)
            if (Bend(frames, i - 1, i, i + 1) > roughest || std::fabs(frames[i]) > loudest) next = i;
    }
    return next;
}

void LoopSound::Take(const SampleFrames& sound, const LoopPath& loop, float framesPerMs) {
    if (*this == loop && IsSameSound(sound)) return;
    *this = {};
    static_cast<SampleFrames&>(*this) = sound;
    static_cast<LoopPath&>(*this) = loop;
    mFramesPerMs = framesPerMs;
    mEndsMeet = GoesOn() && IsSmoothAt(mLoopEnd) && IsSmoothAt(mLoopStart);
}

int32_t LoopSound::GetNextSound(float reach) {
    const int32_t searched = TruncToInt32(LimitTo(reach, 40 * mFramesPerMs, 40000));
    if (mNextSound == kNone && mSearched < searched) {
        mSearched = searched;
        mNextSound = FindNextSound(searched);
    }
    return mNextSound < mLoopEnd + searched ? mNextSound : kNone;
}

// Where no grain can read on, most of the loop does for one: in the rest the next one takes over.
int32_t LoopSound::GetPeriod(float heard) {
    if (mPeriod < 0) mPeriod = FindPeriod();
    return mPeriod == 0 && GetNextSound(heard) != kNone ? (mLoopEnd - mLoopStart) * 3 / 4 : mPeriod;
}

// After a period the sound is most like that at the start, and much like it for how much it moves. The output waits for
// this, perhaps in many voices at once: the further from the start, the more frames one of them stands for, and those
// that count most come first, so that most places are soon ruled out.
int32_t LoopSound::FindPeriod() const {
    constexpr int32_t kShortest = 5;
    const int32_t length = std::min(mLoopEnd - mLoopStart, TruncToInt32(80 * mFramesPerMs)), compared = length / 3;
    const float* start = mChannels[0] + mLoopStart;
    const auto square = [](float x) { return x * x; };
    const auto width = [](int32_t i) { return 1 + i / 16; };
    const float mean = std::accumulate(start, start + compared, 0.0f) / static_cast<float>(std::max(compared, 1));
    float least = 0;
    for (int32_t i = compared - 1; i >= 0; i -= width(i)) least += 0.1f * width(i) * square(start[i] - mean);
    int32_t period = 0;
    for (int32_t candidate = std::max(compared, kShortest); candidate + compared <= length; ++candidate) {
        float difference = 0;
        for (int32_t i = compared - 1; i >= 0 && difference < least; i -= width(i))
            difference += width(i) * square(start[candidate + i] - start[i]);
        if (difference < least) {
            least = difference;
            period = candidate;
        }
    }
    return period;
}
