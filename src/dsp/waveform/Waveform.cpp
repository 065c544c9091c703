/*
 * Reduces sample frames to one minimum and maximum per column. ComputeChannel walks the columns
 * and calls Scan for the frames of one, which reads them through GetSample at intervals of
 * mScanStep; set the column count and call UpdateScanStep beforehand.
 */
#include "dsp/waveform/Waveform.h"

#include <algorithm>
#include <cstddef>

namespace ZA::DSP {

void Waveform::SetColumnCount(int32_t count) {
    if (count != static_cast<int32_t>(mColumns.size())) mColumns.assign(std::max(count, 0), {});
}

void Waveform::UpdateScanStep() {
    mScanStep = 1;
    if (mStepDivisor <= 0) return;
    // Narrow columns are read more densely: a step of 100 stays, 64 becomes 32, 33 becomes 8, and
    // 19 or less becomes 1.
    const uint32_t step = static_cast<uint32_t>(mFramesPerColumn / static_cast<float>(mStepDivisor));
    if (step > 64) {
        mScanStep = step;
    } else if (step / 2 > 16) {
        mScanStep = step / 2;
    } else if (step / 4 > 4) {
        mScanStep = step / 4;
    }
}

Waveform::Column Waveform::Scan(uint32_t first, uint32_t end, int32_t channel) {
    return ScanWith(first, end, [&](uint32_t frame) {
        return channel == kMix ? (GetSample(frame, 0) + GetSample(frame, 1)) * 0.5f : GetSample(frame, channel);
    });
}

int32_t Waveform::ComputeChannel(int32_t channel, uint32_t totalFrames, uint32_t firstFrame) {
    mTotalFrames = totalFrames;
    // Doubles count every frame of a long file.
    const double width = mFramesPerColumn;
    const double end = std::min(static_cast<double>(mColumns.size()) * width + firstFrame, double{1} * totalFrames);
    double start = firstFrame;
    size_t i = 0;
    for (; i < mColumns.size() && start < end; ++i, start += width) {
        // Neighbouring columns can share a frame, so fractional widths leave no gap: at width 2.5
        // the first two start at 0 and 2, and the first ends before 3.
        const uint32_t limit = static_cast<uint32_t>(std::min(start + width + 0.5, end));
        mColumns[i] = Scan(static_cast<uint32_t>(start), limit, channel);
    }
    std::fill(mColumns.begin() + static_cast<std::ptrdiff_t>(i), mColumns.end(), Column{});
    return static_cast<int32_t>(i);
}

int32_t Waveform::ComputeMix(uint32_t totalFrames, uint32_t firstFrame) {
    return ComputeChannel(kMix, totalFrames, firstFrame);
}

}  // namespace ZA::DSP
