/*
 * Plays one output buffer after another from a thread of its own. Whenever the output is ready for
 * a buffer, ThreadRun takes a block of input, runs the callback, converts the result and writes
 * it, so the output sets the pace. ReadInput evens out the difference to the input's clock by
 * waiting, dropping or giving silence. The lengths and sample buffers aren't guarded: they may
 * change only while the thread is stopped, which Restart sees to.
 */
#include "ab/drivers/MmeDevice.h"

#include <algorithm>

#include "platform/Clock.h"

namespace {

constexpr uint32_t kStillness = 5000;  // milliseconds without progress after which a device counts as lost

}  // namespace

MmeDevice::MmeDevice(int32_t output, const std::string& outputName) : WaveDevice(kMme, output, outputName) {
    AddLengths("Latency", "BufferSize", mOutputFrames);
    AddLengths("SetInLatency", "InBufferSize", mInputFrames);
    mProperties["PlayPosition"].get = [this](void* buffer, int32_t& size) -> int32_t {
        if (!mIsStreaming) return kDevErrNotAvailable;
        // The place within one buffer: 10000 frames played with buffers of 4096 give 1808.
        return PutWord(static_cast<int32_t>(mpOutput->GetFramesPlayed() % mOutputFrames), buffer, size);
    };
}

MmeDevice::~MmeDevice() { MmeDevice::Acquire(false); }

// The desktop's output is asked about first, so it gets that rank even if it is the silent one.
// The name carries a prefix, hence the comparison of its end.
DriverDevice::Rank MmeDevice::GetRank() {
    if (mOutputDevice == platform::WaveSystem::Get().GetDesktopOutput()) return kDesktop;
    return mName.ends_with(platform::kSilentOutputName) ? kSilence : kCard;
}

// The same length under two names: in milliseconds and in frames.
void MmeDevice::AddLengths(const char* latency, const char* bufferSize, int32_t& frames) {
    AddNumber(
        latency, true, [&] { return static_cast<int32_t>(frames * int64_t{1000} / mSampleRate); },
        [&](int32_t milliseconds) {
            Restart([&] {
                frames = static_cast<int32_t>(std::clamp(milliseconds, 1, 10'000) * int64_t{mSampleRate} / 1000);
            });
        });
    AddNumber(
        bufferSize, false, [&] { return frames; },
        [&](int32_t value) { Restart([&] { frames = std::clamp(value, 1, 1 << 18); }); });
}

int32_t MmeDevice::Start() {
    mpOutput = OpenOutput(mOutputFrames);
    if (!mpOutput) return kDevErrNotAvailable;
    // The input is opened with the output's length, because a block takes equally many frames from
    // both.
    if (mInputDevice >= 0) mpInput = OpenInput(mOutputFrames);
    MakeBuffers(mOutputFrames);
    mInputSamples.assign(size_t(mOutputFrames) * mInputChannels, 0);
    mOutputSamples.assign(size_t(mOutputFrames) * mOutputChannels, 0);
    mIsInputRunning = false;
    mIsStopping = false;
    mIsStreaming = true;
    if (!mThread.Start()) {
        Prime(false);
        return kDevErrNotAvailable;
    }
    // A missing input is reported as an error although the output plays on, with silence as its
    // input.
    return mInputDevice >= 0 && !mpInput ? kDevErrNotAvailable : 0;
}

// Wait returns after some 50 ms at the latest, so the thread sees the flag soon. The devices are
// freed after the join, as it uses them until then.
void MmeDevice::Stop() {
    mIsStopping = true;
    if (mThread.IsStarted()) {
        mThread.Join();
        mThread.CloseHandle();
    }
    mpInput.reset();
    mpOutput.reset();
}

void MmeDevice::ThreadRun() {
    uint32_t lastBlock = platform::MilliTicks();
    while (!mIsStopping) {
        const platform::WaveOutput::State state = mpOutput->Wait(50);
        const uint32_t now = platform::MilliTicks();
        if (state == platform::WaveOutput::State::kReady) {
            if (mpInput) ReadInput();
            RunBlock();
            ConvertOutput(mOutputSamples.data(), 0, mOutputFrames);
            mpOutput->Write(mOutputSamples.data());
            // The limit grows with the buffer: at 4096 frames it is 5000 + 16384 ms. The unsigned
            // difference stays right when the tick counter wraps.
            lastBlock = now;
        } else if (state == platform::WaveOutput::State::kLost ||
                   now - lastBlock > kStillness + uint32_t(mOutputFrames) * 4) {
            ReportLoss();
            return;
        }
    }
}

void MmeDevice::ReadInput() {
    // At 44100 Hz with both lengths at 4096, input starts once 4096 frames wait; above 12288 all
    // but the newest 4096 are dropped. A third of a second, 14700 frames, is the most that is
    // waited for.
    const int32_t waiting = std::min(std::max(mInputFrames, mOutputFrames), mSampleRate / 3);
    int32_t available = mpInput->GetAvailable();
    if (!mIsInputRunning) mIsInputRunning = available >= waiting;
    if (mIsInputRunning &&
        available > mOutputFrames + 2 * waiting) {  // its clock is faster, or the program was stopped
        mpInput->Read(nullptr, available - waiting);
        available = waiting;
    }
    // Once it runs dry the input is silent until the full reserve has gathered again, which gives
    // one longer gap in place of many short ones.
    if (available < mOutputFrames) mIsInputRunning = false;
    if (mIsInputRunning)
        mpInput->Read(mInputSamples.data(), mOutputFrames);
    else
        std::fill(mInputSamples.begin(), mInputSamples.end(), int16_t{0});
    ConvertInput(mInputSamples.data(), 0, mOutputFrames);
}
