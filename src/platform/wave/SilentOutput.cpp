/*
 * Takes the place of a sound device by dropping the samples and counting frames against the clock.
 * Write adds a buffer to mWritten, and Wait sleeps until at most one buffer is left unplayed,
 * which holds the program to the format's rate.
 */
#include <algorithm>

#include "platform/Clock.h"
#include "platform/wave/WaveSystem.h"

namespace platform {
namespace {

class SilentOutput : public WaveOutput {
public:
    explicit SilentOutput(const WaveFormat& format)
        : mFormat(format), mWritten(2 * format.frames), mStart(PerformanceCounter()) {}

    State Wait(int32_t milliseconds) override {
        const int64_t missing = mWritten - mFormat.frames - GetFramesPlayed();
        if (missing <= 0) return State::kReady;
        // Rounded up, so that one missing frame at 48000 Hz waits 1 ms and not 0.
        const int64_t time = (missing * 1000 + mFormat.rate - 1) / mFormat.rate;
        Sleep(static_cast<uint32_t>(std::min<int64_t>(time, milliseconds)));
        return time <= milliseconds ? State::kReady : State::kBusy;
    }

    void Write(const int16_t*) override {
        // Moves the start so that exactly mWritten frames count as played.
        if (GetFramesPlayed() > mWritten)  // the program was too slow: time starts again
            mStart = PerformanceCounter() - mWritten * kCounterFrequency / mFormat.rate;
        mWritten += mFormat.frames;
    }

    int64_t GetFramesPlayed() override { return (PerformanceCounter() - mStart) * mFormat.rate / kCounterFrequency; }

private:
    const WaveFormat mFormat;
    int64_t mWritten;
    int64_t mStart;
};

}  // namespace

std::unique_ptr<WaveOutput> CreateSilentOutput(const WaveFormat& format) {
    return std::make_unique<SilentOutput>(format);
}

}  // namespace platform
