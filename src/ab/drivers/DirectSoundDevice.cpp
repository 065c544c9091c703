/*
 * Plays 16-bit sound by keeping a looped buffer filled ahead of the play position. Start opens the
 * devices, makes the loop and starts a thread; RunTimer wakes several times per latency and calls
 * OnTimer, which writes as many frames as PlayFree allows, reads as many from the input and runs
 * the next block when the present one is used up. The positions belong to that thread while it
 * runs, so Stop joins it before the loop goes.
 */
#include "ab/drivers/DirectSoundDevice.h"

#include <algorithm>
#include <cstring>

#include "platform/Clock.h"

using platform::WaveLoop;

namespace {

constexpr int32_t kShortest = 128;  // frames of latency
constexpr int32_t kLongest = 4096;
constexpr int32_t kLongestBlock = 8192;

}  // namespace

DirectSoundDevice::DirectSoundDevice(int32_t output, const std::string& outputName)
    : WaveDevice(kDirectSound, output, outputName) {
    AddLatency("Latency", mOutputLatency, 5, true);
    AddLatency("SetInLatency", mInputLatency, 0, false);
    // Start derives the block length anew from the latency, so a length set here comes back
    // rounded: at 44100 Hz 1000 frames become 22 ms, these 970 frames, and GetBlockLength makes
    // 1024 of them.
    AddNumber(
        "BufferSize", false, [this] { return mBlockFrames ? mBlockFrames : GetBlockLength(); },
        [this](int32_t frames) {
            mBlockFrames = std::clamp(frames, 1, kLongestBlock);
            mOutputLatency = ToMilliseconds(mBlockFrames);
        });
    AddNumber(
        "InBufferSize", false, [this] { return ToFrames(mInputLatency); },
        [this](int32_t frames) { mInputLatency = ToMilliseconds(std::clamp(frames, 0, kLongestBlock)); });
}

// Released here and not left to the base class: once this destructor has ended, the Stop of this
// class can't be reached any more, and the thread would outlive the members it works on.
DirectSoundDevice::~DirectSoundDevice() { DirectSoundDevice::Acquire(false); }

// Read with twelve bytes it is the range that can be set. People see a little more than is kept.
void DirectSoundDevice::AddLatency(const char* name, std::atomic<int32_t>& milliseconds, int32_t extra,
                                   bool isWritable) {
    const auto get = [&milliseconds, extra, this](void* buffer, int32_t& size) -> int32_t {
        // With an extra of 5 a kept latency of 30 ms reads as 35, and at 44100 Hz the range is 7
        // to 97.
        if (size < static_cast<int32_t>(sizeof(ValueRange))) return PutWord(milliseconds + extra, buffer, size);
        const ValueRange range{2, ToMilliseconds(kShortest) + extra, ToMilliseconds(kLongest) + extra};
        std::memcpy(buffer, &range, size = sizeof range);
        return 0;
    };
    const auto set = [&milliseconds, extra, this](const void* buffer, int32_t size) -> int32_t {
        int32_t value;
        if (size != 4) return kDevErrNotAvailable;
        std::memcpy(&value, buffer, 4);
        // 35 with an extra of 5 is kept as 30. OnTimer reads the latencies afresh, so a running
        // stream follows without a restart.
        milliseconds =
            std::clamp(std::min(value, 10'000) - extra, ToMilliseconds(kShortest), ToMilliseconds(kLongestBlock));
        return 0;
    };
    AddWhenAcquired(name, {[isWritable](int32_t& size, int32_t& writable) {
                               size = sizeof(ValueRange);
                               writable = isWritable;
                               return 0;
                           },
                           get, set});
}

// Goes to the next multiple of 128, a whole step further if it is one already: 30 ms at 44100 Hz
// are 1323 frames and give 1408, as 1280 would. The result is therefore at least 128.
int32_t DirectSoundDevice::GetBlockLength() const {
    return std::min(ToFrames(mOutputLatency) / 128 * 128 + 128, kLongestBlock);
}

int32_t DirectSoundDevice::Start() {
    auto output = OpenOutput(WaveLoop::kStep);
    if (!output) return kDevErrUnknownProperty;
    auto input = mInputDevice >= 0 ? OpenInput(WaveLoop::kStep) : nullptr;  // without it there is still the output
    mBlockFrames = GetBlockLength();
    MakeBuffers(mBlockFrames);
    // Output and input take turns in this buffer, so it must hold a block of the wider one.
    mSamples.assign(size_t(mBlockFrames) * std::max(mInputChannels, mOutputChannels), 0);
    // With nothing remaining, the first pass of OnTimer runs a block before it writes.
    mRemaining = mWritePosition = mReadPosition = 0;
    mIsRunning = false;
    mIsStopping = false;
    // Set before the thread starts, since ReportLoss may clear it from there at once.
    mIsStreaming = true;
    // PlayFree tells behind from ahead by half the length, so the loop must be more than twice the
    // latency. The two longest blocks leave room for a latency that is raised while it plays.
    const int32_t length = 2 * kLongestBlock + 2 * std::max(ToFrames(mOutputLatency), ToFrames(mInputLatency));
    mpLoop = std::make_unique<WaveLoop>(std::move(output), std::move(input), mOutputChannels, mInputChannels,
                                        length / WaveLoop::kStep * WaveLoop::kStep);
    if (mThread.Start()) return 0;
    Prime(false);
    return kDevErrUnknownProperty;
}

// The thread uses the loop until it is joined, so the loop goes last. Prime also calls this when
// nothing was started; then there is nothing to join.
void DirectSoundDevice::Stop() {
    mIsStopping = true;
    if (mThread.IsStarted()) {
        mThread.Join();
        mThread.CloseHandle();
    }
    mpLoop.reset();
}

void DirectSoundDevice::RunTimer() {
    while (!mIsStopping) {
        if (mpLoop->IsLost()) return ReportLoss();
        OnTimer();
        // A latency of 30 ms gives a pause of 7 ms, so several wake-ups fit into what is written
        // ahead.
        platform::Sleep(std::min(mOutputLatency / 5 + 1, 50));
    }
}

// How far the output may be written now.
int32_t DirectSoundDevice::PlayFree() const {
    const int32_t length = mpLoop->GetLength();
    const int32_t end = mpLoop->GetPlayPosition() + std::max(ToFrames(mOutputLatency), 2 * WaveLoop::kStep);
    // Twice the length keeps the sum positive before the remainder is taken. With a length of
    // 20000, a play position of 19000 and a latency of 1323 the end is 20323: from a write
    // position of 300 there are 23 frames free, from 500 it would be 19823, which means 500 is
    // ahead.
    const int32_t free = (end - mWritePosition + 2 * length) % length;
    return free > length / 2 ? 0 : free;  // ahead already: the latency has become shorter
}

void DirectSoundDevice::OnTimer() {
    const int32_t length = mpLoop->GetLength();
    if (!mIsRunning) {
        if (mpLoop->HasInput() && mpLoop->GetRecordPosition() <= ToFrames(mInputLatency)) return;
        mWritePosition = (mpLoop->GetPlayPosition() + WaveLoop::kStep) % length;
        mIsRunning = true;
    }
    // A block may go out in pieces over several timers: of 1408 frames with 1000 free, 408 remain
    // and start at offset 1000 next time. A pass with no frames remaining writes nothing and just
    // runs a block.
    for (int32_t free = PlayFree(); free > 0 && !mIsStopping;) {
        const int32_t frames = std::min(free, mRemaining);
        const int32_t offset = mBlockFrames - mRemaining;
        if (frames > 0) {
            ConvertOutput(mSamples.data(), offset, frames);
            mpLoop->Write(mWritePosition, mSamples.data(), frames);
            mWritePosition = (mWritePosition + frames) % length;
            if (mpLoop->HasInput()) {
                // The input has a clock of its own: when it has run away, back to the distance that was asked for.
                const int32_t position = mpLoop->GetRecordPosition();
                const int32_t waiting = (position - mReadPosition + length) % length;
                // At 44100 Hz with latencies of 50 and 30 ms and a piece of 441 frames, the
                // distance is put back to 2205 when fewer than 441 or more than 5733 frames wait.
                const int32_t wanted = std::max(ToFrames(mInputLatency), frames);
                if (waiting < frames || waiting > 2 * wanted + ToFrames(mOutputLatency))
                    mReadPosition = (position - wanted + length) % length;
                mpLoop->Read(mReadPosition, mSamples.data(), frames);
                ConvertInput(mSamples.data(), offset, frames);
                mReadPosition = (mReadPosition + frames) % length;
            }
            free -= frames;
            mRemaining -= frames;
        }
        // By now the input of the whole block has been gathered at the same offsets, so the
        // callback gets it complete. It also runs when nothing more is free, and the next block is
        // ready early.
        if (mRemaining == 0) {
            RunBlock();
            mRemaining = mBlockFrames;
        }
    }
}
