/*
 * A thread of its own moves sound in steps of kStep frames between two ring buffers and the
 * devices. Each time the output is ready, it copies one step out of mPlayed and hands it over,
 * then drains the input into mRecorded. Write and Read reach the same rings from other threads
 * under mMutex, while the positions and flags are atomics that need no lock.
 */
#include "platform/wave/WaveLoop.h"

#include <algorithm>

#include "platform/Threads.h"

namespace platform {

// Out of the round or into it, whichever of the two there is.
void WaveLoop::Round::Copy(int32_t position, int32_t frames, int32_t length, int16_t* out, const int16_t* in) {
    // A stretch that passes the end is split: with length 1000, position 900 and 256 frames, the
    // first pass moves 100 frames and the second 156 from position 0.
    while (frames > 0) {
        const int32_t part = std::min(frames, length - position);
        int16_t* here = samples.data() + size_t(position) * channels;
        const size_t count = size_t(part) * channels;
        if (out) out = std::copy_n(here, count, out);
        if (in) {
            std::copy_n(in, count, here);
            in += count;
        }
        frames -= part;
        position = (position + part) % length;
    }
}

WaveLoop::WaveLoop(std::unique_ptr<WaveOutput> output, std::unique_ptr<WaveInput> input, int32_t outputChannels,
                   int32_t inputChannels, int32_t length)
    : mpOutput(std::move(output)), mpInput(std::move(input)), mLength(length) {
    mPlayed = {std::vector<int16_t>(size_t(length) * outputChannels), outputChannels};
    mRecorded = {std::vector<int16_t>(size_t(length) * inputChannels), inputChannels};
    // Started last, because Run reads the rings and their channel counts at once.
    mThread = std::thread([this] { Run(); });
}

WaveLoop::~WaveLoop() {
    // The flag has to be set before the join, or Run would go on until the output is lost.
    mIsStopping = true;
    mThread.join();
}

void WaveLoop::Write(int32_t position, const int16_t* samples, int32_t frames) {
    const std::lock_guard lock(mMutex);
    mPlayed.Copy(position, frames, mLength, nullptr, samples);
}

void WaveLoop::Read(int32_t position, int16_t* samples, int32_t frames) {
    const std::lock_guard lock(mMutex);
    mRecorded.Copy(position, frames, mLength, samples, nullptr);
}

void WaveLoop::Run() {
    ThreadHandle* self = OpenCurrentThread();
    SetThreadPriority(self, kPriorityTimeCritical);
    CloseThread(self);
    std::vector<int16_t> output(size_t(kStep) * mPlayed.channels);
    std::vector<int16_t> input(size_t(kStep) * mRecorded.channels);
    while (!mIsStopping && !mIsLost) {
        // The limit of 50 ms lets the loop look at mIsStopping even when the output stays busy.
        const WaveOutput::State state = mpOutput->Wait(50);
        mIsLost = state == WaveOutput::State::kLost;
        if (state != WaveOutput::State::kReady) continue;
        {
            // Held for the copy alone, so callers of Write and Read don't wait for the device.
            const std::lock_guard lock(mMutex);
            mPlayed.Copy(mPlayPosition, kStep, mLength, output.data(), nullptr);
        }
        mpOutput->Write(output.data());
        mPlayPosition = (mPlayPosition + kStep) % mLength;

        // The output sets the pace for both. Fewer than kStep waiting frames stay in the input
        // until a later round.
        while (mpInput && mpInput->GetAvailable() >= kStep) {
            mpInput->Read(input.data(), kStep);
            const std::lock_guard lock(mMutex);
            mRecorded.Copy(mRecordPosition, kStep, mLength, nullptr, input.data());
            mRecordPosition = (mRecordPosition + kStep) % mLength;
        }
    }
}

}  // namespace platform
