/*
 * Finds by correlation where a waveform repeats and keeps the places in a table with one entry per
 * hop. Create goes from marker to marker: the segment at the present one is compared with those
 * that start from a hop to a window later, and the best becomes the next marker. FindMarker and
 * SnapGrain look positions up in the table. Write stores it behind a small header, by which Read
 * decides whether it can be used.
 */
#include "media/samples/TAudioAnalysis.h"

#include <xmmintrin.h>

#include <algorithm>
#include <cmath>

#include "gp/Messages.h"
#include "media/files/MediaErrors.h"
#include "media/samples/TAudioBuf.h"

namespace {

// In single precision, as the stored tables were made.
int32_t HopFrames(int32_t sampleRate) {
    // 44100 Hz gives 220 frames. It is at least 1, since positions are divided by it.
    return std::max(1, static_cast<int32_t>(static_cast<float>(sampleRate) * 0.005f));
}

int32_t WindowFrames(int32_t sampleRate) {
    return std::max(HopFrames(sampleRate) + 1, static_cast<int32_t>(static_cast<float>(sampleRate) * 0.03f));
}

constexpr int32_t kAtOnce = 16;

// How well the segment matches those that start at 16 neighbouring frames. Each sum runs in the order of the frames.
void Correlate(const float* segment, const float* candidates, int32_t frames, float* sums) {
    __m128 sum[4] = {};
    for (int32_t i = 0; i < frames; ++i) {
        const __m128 sample = _mm_set1_ps(segment[i]);
        for (int k = 0; k < 4; ++k) {
            // Reads as far as candidates[frames + 14], for which Create leaves room behind the
            // sound.
            sum[k] = _mm_add_ps(sum[k], _mm_mul_ps(sample, _mm_loadu_ps(candidates + i + 4 * k)));
        }
    }
    for (int k = 0; k < 4; ++k) _mm_storeu_ps(sums + 4 * k, sum[k]);
}

// The frame in first..last-1 whose segment is most like the one at the reference; the first when none is.
int32_t FindBest(const float* samples, int32_t reference, int32_t first, int32_t last, int32_t frames) {
    int32_t best = first;
    float bestSum = 0;
    for (int32_t candidate = first; candidate < last; candidate += kAtOnce) {
        float sums[kAtOnce];
        Correlate(samples + reference, samples + candidate, frames, sums);
        for (int32_t k = 0; k < std::min(kAtOnce, last - candidate); ++k) {
            // Only a greater sum wins, so the earliest of equals stays, and through silence the
            // markers go on by one hop.
            if (sums[k] > bestSum) {
                bestSum = sums[k];
                best = candidate + k;
            }
        }
    }
    return best;
}

}  // namespace

std::unique_ptr<TAudioAnalysis> TAudioAnalysis::Create(const TAudioBuf& source) {
    if (!source.isFloat) FatalError(__FILE_NAME__, __LINE__, "Code missing");
    auto analysis = std::make_unique<TAudioAnalysis>();
    const int32_t length = source.length;
    const int32_t hop = HopFrames(source.sampleRate), window = WindowFrames(source.sampleRate);
    analysis->mHopFrames = hop;
    analysis->mMarkers.reserve(length / hop + 2);

    std::vector<float> samples(static_cast<size_t>(length) + window + hop + kAtOnce);
    for (int32_t i = 0; i < length; ++i) samples[i] = source.GetSample(i, 0);

    int32_t marker = 0;
    // No period is known at first. With the whole length in its place, a short sound starts over
    // behind its end.
    for (int32_t first = hop, period = length; first < length; first = marker + hop) {
        // Behind its end the sound goes on as it did so far: silence there would draw the last marker away from it.
        if (marker + window + hop + kAtOnce > length)
            for (size_t i = length; i < samples.size(); ++i) samples[i] = samples[i - period];
        const int32_t best = FindBest(samples.data(), marker, first, marker + window, hop);
        if (best + hop > length) break;  // the end is the next marker
        // With hop 220, marker 0 and best 500, entries 0 and 1 get 0. Entry 2, for frames 440 to
        // 659, gets 500 in a later step, so position 450 will move forward to 500.
        analysis->AddUpTo(best / hop, marker);
        period = best - marker;
        marker = best;
    }
    analysis->AddUpTo((length + hop - 1) / hop, marker);
    // The rest holds the length: 1000 frames with hop 220 make 6 entries, of which the last is
    // 1000.
    analysis->AddUpTo(length / hop + 2, length);
    return analysis;
}

void TAudioAnalysis::AddUpTo(int32_t entry, int32_t marker) {
    if (entry > GetLength()) mMarkers.resize(entry, marker);
}

int32_t TAudioAnalysis::FindMarker(int32_t& position) const {
    if (position <= 0) return position = 0;
    const int32_t entry = position >= mMarkers.back() ? GetLength() - 1 : position / mHopFrames;
    position = mMarkers[entry];
    return entry;
}

int32_t TAudioAnalysis::SnapGrain(int32_t& start, float& length) const {
    const float exactEnd = std::clamp(static_cast<float>(start) + length, 0.0f, 1073741824.0f);
    // The end is worked out before FindMarker moves the start. A NaN passes through the clamp and
    // mustn't be cast, so it counts as an empty grain.
    int32_t end = std::isnan(length) ? start : static_cast<int32_t>(exactEnd);
    const int32_t entry = FindMarker(start);
    const int32_t endEntry = FindMarker(end);
    if (end == start) {
        // Both fell on one marker: with markers 0 and 500 and hop 220, start 100 and length 100
        // become 0 and 500. Where no other marker follows, the length is 5.
        const auto next =
            std::find_if(mMarkers.begin() + endEntry, mMarkers.end(), [&](int32_t m) { return m != start; });
        if (next != mMarkers.end()) end = *next;
    }
    length = end > start ? static_cast<float>(end - start) : 5.0f;
    return entry;
}

std::pair<int32_t, int32_t> TAudioAnalysis::GetMarkersIn(int32_t start, int32_t end) const {
    // A marker was found by a segment of one hop, so the last that counts starts at least a hop
    // before the end.
    const auto first = std::ranges::lower_bound(mMarkers, start),
               behind = std::ranges::upper_bound(mMarkers, end - mHopFrames);
    return {first == mMarkers.end() ? end : *first, behind == mMarkers.begin() ? start : behind[-1]};
}

void TAudioAnalysis::Write(TInOut& out) const {
    out.WriteInt32(GetLength()).WriteInt32(1).WriteInt32(mHopFrames).WriteInt32(0).WriteInt32(32).WriteInt32(1);
    out.WriteInt32Array(mMarkers.data(), GetLength());
}

std::unique_ptr<TAudioAnalysis> TAudioAnalysis::Read(TInOut& in, int32_t sampleFrames, int32_t sampleRate) {
    int32_t length, channels, hop, interleaved, bits, isFloat;
    in.ReadInt32(length).ReadInt32(channels).ReadInt32(hop).ReadInt32(interleaved).ReadInt32(bits).ReadInt32(isFloat);
    // Checked in 64 bits and before the table is allocated, so that a wrong length can't ask for
    // more than the stream still holds.
    if (length < 1 || int64_t{length} * 4 > in.GetStorage()->GetRemaining()) ThrowCorruptFile(in);
    auto analysis = std::make_unique<TAudioAnalysis>();
    analysis->mHopFrames = hop;
    analysis->mMarkers.resize(length);
    if (in.ReadInt32Array(analysis->mMarkers.data(), length) != length) ThrowCorruptFile(in);
    // Tested after the entries are read, so the stream stands behind the table even when the
    // result is null. The hop is compared before Fits divides by it.
    const bool isTable = channels == 1 && !interleaved && bits == 32 && isFloat == 1 && hop == HopFrames(sampleRate);
    return isTable && analysis->Fits(sampleFrames) ? std::move(analysis) : nullptr;
}

// Kernels use the entries as positions in the sample.
bool TAudioAnalysis::Fits(int32_t sampleFrames) const {
    // A sorted table that starts at 0 or more and ends with the sample's length has no entry
    // outside the sample.
    return GetLength() == sampleFrames / mHopFrames + 2 && mMarkers.front() >= 0 && mMarkers.back() == sampleFrames &&
           std::is_sorted(mMarkers.begin(), mMarkers.end());
}
