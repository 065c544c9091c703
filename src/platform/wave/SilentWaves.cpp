/*
 * Provides a WaveSystem for a machine without sound: one output that runs by the clock, and no
 * inputs. SilentOutput discards what it gets, but Wait and Write keep the pace of a real device
 * and count the times the program fell behind.
 */
#include <algorithm>

#include "platform/Clock.h"
#include "platform/wave/WaveSystem.h"

namespace platform {
namespace {

class SilentOutput : public WaveOutput {
public:
    explicit SilentOutput(const WaveFormat& format) : mFormat(format), mWritten(2 * format.frames), mStart(PerformanceCounter()) {}

    State Wait(int32_t milliseconds) override {
        // One buffer may remain unplayed. With 480 frames at 48000 Hz, mWritten starts at 960, so
        // the first Wait misses 480 frames and takes 10 ms.
        const int64_t missing = mWritten - mFormat.frames - GetFramesPlayed();
        if (missing <= 0) return State::kReady;
        const int64_t time = (missing * 1000 + mFormat.rate - 1) / mFormat.rate;
        Sleep(static_cast<uint32_t>(std::min<int64_t>(time, milliseconds)));
        return time <= milliseconds ? State::kReady : State::kBusy;
    }

    void Write(const int16_t*) override {
        if (GetFramesPlayed() > mWritten) {  // the program was too slow: time starts again
            mGaps++;
            // If 1200 frames have played but 960 were written, the start moves until 960 count as
            // played. The new buffer is then ahead again, and the delay isn't counted twice.
            mStart = PerformanceCounter() - mWritten * kCounterFrequency / mFormat.rate;
        }
        mWritten += mFormat.frames;
    }

    int64_t GetFramesPlayed() override { return (PerformanceCounter() - mStart) * mFormat.rate / kCounterFrequency; }
    int32_t GetGapCount() override { return mGaps; }

private:
    const WaveFormat mFormat;
    int64_t mWritten;
    int64_t mStart;
    int32_t mGaps = 0;
};

class SilentWaves : public WaveSystem {
public:
    std::vector<std::string> GetOutputs() override { return {"No sound device"}; }
    bool IsSilent() override { return true; }
    std::vector<std::string> GetInputs() override { return {}; }
    WaveAbilities GetOutputAbilities(int32_t) override { return {2, {22050, 32000, 44100, 48000, 88200, 96000, 192000}}; }
    WaveAbilities GetInputAbilities(int32_t) override { return {}; }
    std::unique_ptr<WaveOutput> OpenOutput(int32_t, const WaveFormat& format, std::string&) override {
        // Takes any index and format, and leaves the error text alone as it can't fail.
        return std::make_unique<SilentOutput>(format);
    }
    std::unique_ptr<WaveInput> OpenInput(int32_t, const WaveFormat&, std::string& error) override {
        error = "There is no input.";
        return nullptr;
    }
};

}  // namespace

std::unique_ptr<WaveSystem> CreateSilentWaves() { return std::make_unique<SilentWaves>(); }

}  // namespace platform
