#include "media/files/THDStreaming.h"

#include <algorithm>

#include "media/files/TAudioFile.h"
#include "tools/TMessageText.h"
#include "uia/Application.h"
#include "uia/Events.h"

namespace {

constexpr int32_t kTimerPeriod = 40;
constexpr int32_t kTimerKey = 10;
constexpr size_t kMostCommands = 20;
constexpr int32_t kPlayBlockBytes = 2064;
constexpr int32_t kRecordBlockBytes = 65496;
constexpr int32_t kFileBuffer = 4128;  // frames

int32_t BlockFrames(int32_t bytes, const TAudioFile& file) { return bytes / file.BytesPerSample() / file.channelCount; }

}  // namespace

THDStreaming::THDStreaming() {
    mBlock.Init(2, 2, 44100, kStep + 1);
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) {
        application->AddTimer(this, kTimerPeriod, kTimerKey);
    }
}

THDStreaming::~THDStreaming() {
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) application->RemoveTimersOf(this);
    Close();
}

// ---- Commands

void THDStreaming::Request(std::function<void()> command, bool now) {
    if (now) {
        command();
    } else if (mCommands.size() < kMostCommands) {
        mCommands.push_back(std::move(command));
        mIsPending = true;
    }
}

bool THDStreaming::HandleEvent(int event, void* data) {
    if (event != ZA::UIA::kTimer) return EventTarget::HandleEvent(event, data);
    if (mCommands.empty()) {
        mIsPending = false;
        return true;
    }
    const auto command = std::move(mCommands.front());
    mCommands.pop_front();
    command();
    return true;
}

void THDStreaming::StartPlayback(const ZA::GP::FileName& name, int32_t channelCount, bool loop, bool now) {
    Request([=, this] { BeginPlayback(name, channelCount, loop); }, now);
}

void THDStreaming::StopPlayback(bool now) {
    if (mMode == kPlaying || !mCommands.empty()) Request([this] { mMustRestart = true; }, now);
}

void THDStreaming::StartRecording(const ZA::GP::FileName& name, int32_t bits, int32_t channels, int32_t sampleRate,
                                  bool now) {
    Request([=, this] { BeginRecording(name, bits, channels, sampleRate); }, now);
}

void THDStreaming::StopRecording(bool now) {
    Request([this] { EndRecording(); }, now);
}

void THDStreaming::CloseJob(bool now) {
    Request([this] { Close(); }, now);
}

void THDStreaming::BeginPlayback(const ZA::GP::FileName& name, int32_t channelCount, bool loop) {
    if (mMode == kPlaying) return;
    Close();
    std::unique_ptr<TAudioFile> file;
    bool isInMemory;
    try {
        file = TAudioFile::OpenForRead(name, kFileBuffer);
        isInMemory = file->StartPlayback(BlockFrames(kPlayBlockBytes, *file), 0);
    } catch (const std::exception& error) {
        ShowTextMessageOk("The file " + name.GetShownPath() + " cannot be opened.\n" + error.what());
        return;
    }
    const std::lock_guard guard(mFileLock);
    mFile = std::move(file);
    mIsInMemory = isInMemory;
    mLength = mFile->frameCount;
    mSampleRate = static_cast<float>(mFile->sampleRate);
    mConvert.Select(mFile->channelCount, true, mFile->BytesPerSample() * 8, std::min(channelCount, 2), false, 32);
    mIsLooping = loop;
    mMustRestart = true;
    mMode = kPlaying;
}

void THDStreaming::BeginRecording(const ZA::GP::FileName& name, int32_t bits, int32_t channels, int32_t sampleRate) {
    if (mMode != kIdle) return;
    Close();
    if (name.Exists() && !name.Delete()) {
        ShowTextMessageOk(
            "The file " + name.GetShownPath() +
            " cannot be used for recording: a File with the same name already exists and cannot be deleted.\n");
        return;
    }
    std::unique_ptr<TAudioFile> file;
    try {
        file = TAudioFile::OpenForWrite(name, bits, channels, sampleRate);
    } catch (const std::exception& error) {
        ShowTextMessageOk("The file " + name.GetShownPath() + " cannot be opened for writing.\n" + error.what());
        return;
    }
    const std::lock_guard guard(mFileLock);
    mFile = std::move(file);
    mSampleRate = static_cast<float>(sampleRate);
    mSource = mFile->StartRecording(BlockFrames(kRecordBlockBytes, *mFile));
    mSourceOffset = 0;
    mConvert.Select(channels, false, 32, mFile->channelCount, true, mFile->BytesPerSample() * 8);
    mMode = kRecording;
}

void THDStreaming::EndRecording() {
    if (mMode != kRecording) return;
    std::unique_ptr<TAudioFile> file;
    {
        const std::lock_guard guard(mFileLock);
        mMode = kIdle;
        file = std::move(mFile);
        mSource = nullptr;
    }
    try {
        if (mSourceOffset) file->NextRecordBlock(mSourceOffset);
        file->FinishRecording();
    } catch (const std::exception& error) {
        ShowTextMessageOk(error.what());
    }
}

void THDStreaming::Close() {
    EndRecording();
    const std::lock_guard guard(mFileLock);
    mMode = kIdle;
    mFile = nullptr;
    mSource = nullptr;
    mLength = 0;
    mSampleRate = 44100;
}

// ---- Queries

int32_t THDStreaming::GetBitsPerSample() const { return mFile ? mFile->bitsPerSample : 16; }
int32_t THDStreaming::GetChannelCount() const { return mFile ? mFile->channelCount : 2; }
int32_t THDStreaming::GetFramesWritten() const { return mFile ? mFile->GetFramesWritten() : 0; }

// ---- Playing

bool THDStreaming::ReadInterpolated(float& value, double& position, int32_t channel) {
    if (mMode != kPlaying) return false;
    value = 0;
    if (position >= mLength && !mIsLooping) {
        mMustRestart = true;
        return false;
    }
    double offset = position - mBlockStart;
    if (mMustRestart || offset >= kStep) {
        const int32_t before = mBlockStart;
        offset = mMustRestart ? 0 : offset - kStep;
        const Filled filled = FillBlock();
        if (filled == kBusy) return true;
        if (filled == kEnded) return false;
        if (mBlockStart < before && position >= mLength) position -= mLength;
    }
    if (offset < 0) {
        position = mBlockStart;
        offset = 0;
    }
    const float* samples = mBlock.channels[channel];
    const auto index = static_cast<int32_t>(std::min<double>(offset, kStep));
    const float next = samples[std::min(index + 1, kStep)];
    value = samples[index] + static_cast<float>(offset - index) * (next - samples[index]);
    return true;
}

// The block moves on by its length; the frame behind it is the first of the next one.
THDStreaming::Filled THDStreaming::FillBlock() {
    const std::unique_lock guard(mFileLock, std::try_to_lock);
    if (!guard || mIsPending || !mFile) return kBusy;
    mFile->loopPlayback = mIsLooping;
    if (mMustRestart) {
        Restart();
        return kReady;
    }
    int32_t start = mBlockStart + kStep;
    if (start >= mLength) {
        if (!mIsLooping) {
            mMustRestart = true;
            return kEnded;
        }
        start -= mLength;
    }
    for (float* samples : {mBlock.channels[0], mBlock.channels[1]}) samples[0] = samples[kStep];
    ReadInto(1, kStep);
    mBlockStart = start;
    return kReady;
}

void THDStreaming::Restart() {
    const int32_t start = mStartPosition < mLength ? std::max<int32_t>(mStartPosition, 0) : 0;
    mFile->RestartPlayback(start);
    mSource = mIsInMemory ? mFile.get() : nullptr;
    mSourceFrames = mIsInMemory ? mFile->frameCount : 0;
    mSourceOffset = mIsInMemory ? start : 0;
    ReadInto(0, kStep + 1);
    mBlockStart = start;
    mMustRestart = false;
}

// Makes sure that there is a frame to read; false at the end.
bool THDStreaming::FetchFrames() {
    if (mSourceOffset < mSourceFrames) return true;
    mSourceOffset = 0;
    if (mIsInMemory) return mIsLooping;
    mSourceFrames = mFile->NextPlaybackBlock(mSource);
    return mSourceFrames > 0;
}

void THDStreaming::ReadInto(int32_t first, int32_t frames) {
    void* const* const channels = reinterpret_cast<void* const*>(mBlock.channels);
    while (frames > 0 && FetchFrames()) {
        const int32_t now = std::min(frames, mSourceFrames - mSourceOffset);
        mConvert(reinterpret_cast<const void* const*>(mSource->channelData), mSourceOffset, channels, first, now);
        mSourceOffset += now;
        first += now;
        frames -= now;
    }
    if (frames <= 0) return;
    mBlock.ClearChannel(0, frames, first);  // behind the end
    mBlock.ClearChannel(1, frames, first);
    if (mIsInMemory) mSourceOffset = mSourceFrames;
}

// ---- Recording

void THDStreaming::WriteBlock(int32_t frames, const TSampleBlock& source, int32_t firstFrame) {
    Write(reinterpret_cast<const void* const*>(source.channels), firstFrame, frames);
}

void THDStreaming::WriteClipped(int32_t frames, float* left, float* right, int32_t firstFrame) {
    constexpr float kLargest = 32767.0f / 32768;
    for (float* channel : {left, right}) {
        for (int32_t i = firstFrame; i < firstFrame + frames; ++i)
            channel[i] = std::clamp(channel[i], -kLargest, kLargest);
    }
    const void* const channels[] = {left, right};
    Write(channels, firstFrame, frames);
}

void THDStreaming::Write(const void* const* source, int32_t firstFrame, int32_t frames) {
    if (mMode != kRecording) return;
    const std::unique_lock guard(mFileLock, std::try_to_lock);
    if (!guard || !mFile) return;
    while (frames > 0) {
        if (mSourceOffset == mSource->length) {
            mSource = mFile->NextRecordBlock();
            mSourceOffset = 0;
        }
        const int32_t now = std::min(frames, mSource->length - mSourceOffset);
        mConvert(source, firstFrame, reinterpret_cast<void* const*>(mSource->channelData), mSourceOffset, now);
        mSourceOffset += now;
        firstFrame += now;
        frames -= now;
    }
}
