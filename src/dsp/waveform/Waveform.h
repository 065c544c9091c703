#pragma once
#include <algorithm>
#include <cstdint>
#include <vector>

namespace ZA::DSP {

// Long runs of samples as one minimum and one maximum per display column. A derived class supplies the samples.
class Waveform {
public:
    struct Column {
        float minimum = 0;
        float maximum = 0;
        bool operator==(const Column&) const = default;
    };

    virtual ~Waveform() = default;
    virtual float GetSample(uint32_t /*frame*/, int32_t /*channel*/) { return 0; }

    void SetColumnCount(int32_t count);
    void UpdateScanStep();  // after a change of the two settings below

    // Return how many columns the source reaches; the others are zero.
    int32_t ComputeChannel(int32_t channel, uint32_t totalFrames, uint32_t firstFrame);
    int32_t ComputeMix(uint32_t totalFrames, uint32_t firstFrame);  // of the first two channels

    const std::vector<Column>& GetColumns() const { return mColumns; }
    uint32_t GetScanStep() const { return mScanStep; }

    float mFramesPerColumn = 1;  // at least 1
    int32_t mStepDivisor = -1;   // when set, wide columns are looked at in about this many places

protected:
    static constexpr int32_t kMix = -1;  // as a channel

    // One column, through GetSample. A source that can do without those calls overrides it.
    virtual Column Scan(uint32_t first, uint32_t end, int32_t channel);
    template <class Value>
    Column ScanWith(uint32_t first, uint32_t end, Value value) const {
        Column column{1000000, -1000000};
        for (uint64_t frame = first; frame < end; frame += mScanStep) {
            const float sample = value(static_cast<uint32_t>(frame));
            column.minimum = std::min(column.minimum, sample);
            column.maximum = std::max(column.maximum, sample);
        }
        return column;
    }

private:
    std::vector<Column> mColumns;
    uint32_t mTotalFrames = 0;
    uint32_t mScanStep = 1;
};

}  // namespace ZA::DSP
