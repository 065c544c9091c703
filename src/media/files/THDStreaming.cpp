/*
 * Moves sound between a file and the audio thread through memory: a played file as numbered pages
 * that ReadAhead fills and PinPage hands out, a recording as a ring that Write fills and
 * WriteBehind empties. Commands wait in a queue for the GUI timer, or run at once after those that
 * wait. Opening sets up the file, the converter and mMode before the disk thread starts, and Close
 * drops the file after that thread has ended. While it runs, mFileLock guards reading and writing,
 * and atomics carry pages, positions and failures.
 */
#include "media/files/THDStreaming.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "media/files/TAudioFile.h"
#include "model/records/CtrlViewData.h"
#include "tools/TMessageText.h"
#include "tools/TSaveFile.h"
#include "uia/Application.h"
#include "uia/Events.h"

THDStreaming::THDStreaming() {
    constexpr int32_t kTimerPeriod = 40, kTimerKey = 10;
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) {
        application->AddTimer(this, kTimerPeriod, kTimerKey);
    }
}

THDStreaming::~THDStreaming() {
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) application->RemoveTimersOf(this);
    Close();
    // Close gives up on a disk that hangs, and destroying a joinable std::thread would end the
    // program, so this waits.
    if (mDiskThread.joinable()) mDiskThread.join();
}

void THDStreaming::Release() {
    static std::vector<std::unique_ptr<THDStreaming>> sUnfinished;  // the program's last act is to wait for their takes
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) application->RemoveTimersOf(this);
    Close();
    // When stuck, the disk thread still uses this object. With a take it goes into the static
    // list, whose destruction at exit joins the thread.
    if (mMode != kStuck)
        delete this;
    else if (mSavedTake)
        sUnfinished.emplace_back(this);
}

int32_t THDStreaming::GetBitsPerSample() const { return mFile ? mFile->bitsPerSample : 16; }
int32_t THDStreaming::GetChannelCount() const { return mFile ? mFile->channelCount : 2; }

// ---- Commands

void THDStreaming::StartPlayback(const ZA::GP::FileName& name, int32_t channelCount, bool loop, bool now) {
    mIsLooping = loop;
    if (now) mMissedFile.clear();
    // The queue stores the address of the name, so the caller's FileName has to live until the
    // command has run.
    Request({Command::kPlay, &name, channelCount}, now);
}

void THDStreaming::ReopenForPlayback(const ZA::GP::FileName& name, int32_t channelCount) {
    const bool isNeeded = IsCommandPending() ? mCommands[(mNumRequested - 1) % kMostCommands].mCode != Command::kReopen
                                             : mMode != kPlaying;
    if (isNeeded) Request({Command::kReopen, &name, channelCount}, false);
}

void THDStreaming::StartRecording(const ZA::GP::FileName& name, int32_t bits, int32_t channels, int32_t sampleRate,
                                  bool now) {
    EndTake();
    if (mMode == kStuck || (!now && IsQueueFull())) return;
    Take& take = mTakes[(mNumTakes + 1) % kMostCommands];
    take.start = mRingEnd.load();
    take.end = kNoEnd;
    take.failure = kNoFailure;
    // Comes after the fields, as the audio thread looks at the current take. If mRingEnd is 5000
    // now and 53000 at the end, the take has 48000 frames.
    ++mNumTakes;
    Request({Command::kRecord, &name, channels, bits, sampleRate, &take}, now);
}

void THDStreaming::StopRecording(bool now) { Request({Command::kEndRecording}, now); }
void THDStreaming::CloseJob(bool now) { Request({Command::kClose}, now); }

void THDStreaming::EndTake() {
    if (Take& take = GetTake(); take.end == kNoEnd) take.end = mRingEnd.load();
}

void THDStreaming::Request(const Command& command, bool now) {
    // StartRecording has just opened the take; ending it here would leave it empty.
    if (command.mCode != Command::kRecord) EndTake();
    if (now) {
        RunCommands();
        Run(command);
    } else if (!IsQueueFull()) {
        mCommands[mNumRequested % kMostCommands] = command;
        ++mNumRequested;
    }
}

// A command may show a message, and the timer goes on meanwhile.
void THDStreaming::RunCommands() {
    for (const uint64_t requested = mNumRequested; mNumTaken < requested;) {
        const Command command = mCommands[mNumTaken % kMostCommands];
        // Counted before Run, so a nested timer event doesn't take the command again. The slot may
        // then be reused, hence the copy. mNumDone follows Run and keeps IsCommandPending true
        // until then.
        ++mNumTaken;
        Run(command);
        ++mNumDone;
    }
}

bool THDStreaming::HandleEvent(int event, void* data) {
    if (event != ZA::UIA::kTimer) return EventTarget::HandleEvent(event, data);
    RunCommands();
    if (mMode == kStuck) Close();
    if (mSavedTake) ReportFailure(*mSavedTake);
    if (mMode != kRecording && !mTellAfterTake.empty()) ShowTextMessageOk(std::exchange(mTellAfterTake, ""));
    return true;
}

void THDStreaming::Run(const Command& command) {
    switch (command.mCode) {
        case Command::kPlay:
        case Command::kReopen:
            if (mMode == kPlaying) break;
            Close();
            if (mMode == kIdle && (command.mCode == Command::kPlay || command.mName->Exists()))
                BeginPlayback(*command.mName, command.mChannels);
            break;
        case Command::kRecord:
            if (mMode == kIdle)
                BeginRecording(command);
            else
                command.mTake->failure = kReported;
            break;
        case Command::kEndRecording:
            if (mMode == kRecording) Close();
            break;
        case Command::kClose: Close(); break;
    }
}

void THDStreaming::BeginPlayback(const ZA::GP::FileName& name, int32_t channelCount) {
    try {
        if (!mPages) mPages = std::make_unique<Page[]>(kNumPages);
        // Each read goes through the file's own buffer, so that has to hold the longest one.
        mFile = TAudioFile::OpenForRead(name, std::max(kPageFrames + 1, LoopEnd::kMostReach));
    } catch (const std::exception& error) {
        if (std::exchange(mMissedFile, name.GetPath()) == name.GetPath()) return;
        return ShowTextMessageOk("The file " + name.GetShownPath() + " cannot be opened.\n" + error.what());
    }
    mMissedFile.clear();
    mShownName = name.GetShownPath();
    mLength = mFile->frameCount;
    mSampleRate = static_cast<float>(mFile->sampleRate);
    mConvert.Select(mFile->channelCount, true, mFile->BytesPerSample() * 8, std::min(channelCount, 2), false, 32);
    mLoopEnd = ReadLoopEnd();
    for (int32_t i = 0; i < kNumPages; ++i) mPages[i].mNumber = kNoPage;
    mPlayedPage = 0;
    // Needs mLoopEnd for the pages and runs before kPlaying, so the first pages are there when the
    // audio thread asks. No disk thread exists yet, so it takes no lock.
    ReadAhead();
    mMode = kPlaying;
    StartDiskThread();
}

void THDStreaming::BeginRecording(const Command& command) {
    constexpr int32_t kBlockBytes = 65496;
    if (mPrepareRecording) mPrepareRecording();
    const ZA::GP::FileName& name = *command.mName;
    const auto refuse = [&](const std::string& why) {
        command.mTake->failure = kReported;
        ShowTextMessageOk("The file " + name.GetShownPath() + " cannot be " + why);
    };
    try {
        // A new file takes the old one's place, since others may still play that. If it were deleted before, a file
        // whose name differs only in case would be found instead.
        ZA::GP::FileName old = name;
        old.SetKind(GetStandardFileKind(ZA::GP::kUnknownKind));
        if (old.Exists()) TSaveFile(old).Commit();
    } catch (const std::exception&) {
        return refuse("used for recording: a File with the same name already exists and cannot be deleted.\n");
    }
    try {
        auto file = TAudioFile::OpenForWrite(name, command.mBits, command.mChannels, command.mSampleRate);
        // With 16 bits and two channels, a block is 65496 / 2 / 2 = 16374 frames. It belongs to
        // the file.
        mRecordBlock = file->StartRecording(kBlockBytes / file->BytesPerSample() / file->channelCount);
        mFile = std::move(file);
    } catch (const std::exception& error) {
        name.Delete();  // what there is of it
        return refuse(std::string("opened for writing.\n") + error.what());
    }
    mShownName = name.GetShownPath();
    mSampleRate = static_cast<float>(command.mSampleRate);
    mConvert.Select(command.mChannels, false, 32, mFile->channelCount, true, mFile->BytesPerSample() * 8);
    mSavedTake = command.mTake;
    // Skips what an earlier take without a file left in the ring.
    mRingStart = mSavedTake->start.load();
    mMode = kRecording;
    StartDiskThread();
}

void THDStreaming::Close() {
    if (mMode != kStuck) mMode = kIdle;
    if (!mFile) return;
    if (!EndDiskThread()) {
        if (mMode.exchange(kStuck) != kStuck) TellOfDisk();
        return;
    }
    mMode = kIdle;
    const ZA::GP::FileName name = mFile->GetFileName();
    const bool isEmpty = !mFile->frameCount;  // the disk had no room at all
    mFile = nullptr;
    mLength = 0;
    mSampleRate = 44100;
    Take* const take = std::exchange(mSavedTake, nullptr);
    if (!take) return;
    if (isEmpty) name.Delete();
    mRecordedFile = platform::GetFileInfo(name.GetPath());
    ReportFailure(*take);
}

void THDStreaming::TellOfDisk() const {
    ShowTextMessageOk("The disk with " + mShownName + " doesn't answer." +
                      (mSavedTake ? " As soon as it does, the recording is completed." : ""));
}

void THDStreaming::ReportFailure(Take& take) {
    if (take.failure == kNoFailure) return;
    // Exchanged before the message opens, so a timer event meanwhile doesn't show it again;
    // CanRecord stays false.
    const Failure failure = take.failure.exchange(kReported);
    if (failure == kNotWritten) ShowTextMessageOk(std::string(mWriteError));
    if (failure == kDiskTooSlow)
        ShowTextMessageOk("The disk is too slow. The recording into " + mShownName + " has ended.");
}

// ---- The disk thread. Only the end of its job wakes it: that would be a system call on the audio thread.

void THDStreaming::StartDiskThread() {
    mIsJobOver = false;
    // The future can be waited for with a limit, unlike a join. The mode is read now, as Close
    // changes it before the job writes the rest.
    std::packaged_task<void()> job([this, records = mMode == kRecording] {
        std::unique_lock lock(mFileLock);
        // The wait releases mFileLock and so lets ServeNow in. If the notification falls before
        // the wait, the 10 ms run out instead.
        while (!mJobEnded.wait_for(lock, std::chrono::milliseconds(10), [this] { return mIsJobOver.load(); }))
            records ? WriteBehind(false) : ReadAhead();
        if (records) WriteBehind(true);
        mFile->GetStream().Close();
    });
    mJob = job.get_future();
    mDiskThread = std::thread(std::move(job));
}

bool THDStreaming::EndDiskThread() {
    mIsJobOver = true;
    mJobEnded.notify_one();
    // With the default patience this waits 5000 * 1 ms at first and 5000 * 0 once stuck, so the
    // timer's attempts don't block.
    if (mJob.wait_for(mPatience * (mMode != kStuck)) != std::future_status::ready) return false;
    mDiskThread.join();
    return true;
}

void THDStreaming::ServeNow() {
    // Other threads leave before the lock, so the disk can't hold up the audio thread here.
    if (!IsGuiThread()) return;
    const std::lock_guard guard(mFileLock);
    if (mMode == kRecording) WriteBehind(false);
    if (mMode == kPlaying) ReadAhead();
}

// ---- Playing

int32_t THDStreaming::GetStartFrame() const {
    const int32_t start = mStartPosition;
    return start < mLength ? std::max(start, 0) : 0;
}

bool THDStreaming::ReadInterpolated(float& value, double& position, int32_t channel) {
    if (mMode != kPlaying) return false;
    value = 0;
    const int32_t length = mLength;
    if (IsCommandPending() || !length) return true;
    // The negated test catches NaN as well.
    if (!(position >= 0)) position = 0;
    if (position >= length) {
        if (!mIsLooping) return false;
        position = std::fmod(position, length);
    }
    const auto frame = static_cast<int32_t>(position);
    const Page* page = FindPage(frame / kPageFrames);
    if (!page) return true;  // the disk hasn't delivered it in time
    const bool loops = mIsLooping;
    const float* samples = page->mSamples[channel] + frame % kPageFrames;
    // At the last frame, a loop finds frame 0 in the slot behind; without one, the sample is held.
    // Samples 0.2 and 0.6 at position 5000.25 give 0.2 + 0.25 * 0.4 = 0.3 before any softening,
    // from page 1 at offset 904.
    float next = samples[frame + 1 < length || loops ? 1 : 0];
    value = samples[0];
    if (loops) {
        value = page->mLoopEnd.Soften(value, frame, channel);
        next = page->mLoopEnd.Soften(next, frame + 1, channel);
    }
    value += static_cast<float>(position - frame) * (next - value);
    return true;
}

bool THDStreaming::IsAtHand(double position) {
    const int32_t length = mLength;
    if (mMode != kPlaying || IsCommandPending() || !length) return false;
    return FindPage(static_cast<int32_t>(std::fmod(std::max(position, 0.0), length)) / kPageFrames);
}

const THDStreaming::Page* THDStreaming::FindPage(int32_t number) {
    if (const Page* page = PinPage(number)) return page;
    // PinPage has set mPlayedPage, so on the GUI thread ReadAhead fetches this page first.
    ServeNow();
    return PinPage(number);
}

// The pin comes before the second look, and the disk thread takes a page's number away before it looks at the pin.
const THDStreaming::Page* THDStreaming::PinPage(int32_t number) {
    if (const Page* pinned = mPinnedPage; pinned && pinned->mNumber == number) return pinned;
    mPlayedPage = number;
    for (const Page* page = mPages.get(); page < mPages.get() + kNumPages; ++page) {
        if (page->mNumber != number) continue;
        // Either this thread sees the number gone or the disk thread sees the pin, so the page
        // isn't refilled under its reader.
        mPinnedPage = page;
        if (page->mNumber == number) return page;
    }
    return nullptr;
}

// Keeps what follows the played position and the start position, the nearest first. After the end comes the beginning.
void THDStreaming::ReadAhead() {
    // 10000 frames make 9999 / 4096 + 1 = 3 pages. An empty file makes one, so count is not zero
    // as a divisor.
    const int32_t count = (mLength - 1) / kPageFrames + 1;
    const int32_t played = mPlayedPage % count, start = GetStartFrame() / kPageFrames;
    const auto isWanted = [&](int32_t number) {
        // Distances run forward through the end: of 100 pages with page 98 played, page 2 is (2 -
        // 98 + 100) % 100 = 4 ahead and is kept.
        return number != kNoPage &&
               ((number - played + count) % count < kPagesAhead || (number - start + count) % count < kPagesAtStart);
    };
    Page *const first = mPages.get(), *const end = first + kNumPages;
    const auto keep = [&](int32_t number) {
        if (std::any_of(first, end, [&](const Page& page) { return page.mNumber == number; })) return;
        for (Page* page = first; page < end; ++page) {
            // At most 32 + 8 = 40 pages are wanted and one more is pinned, so the 42 leave room
            // for a missing one.
            if (isWanted(page->mNumber) || page == mPinnedPage) continue;
            const int32_t before = page->mNumber.exchange(kNoPage);
            if (page != mPinnedPage) return ReadPage(*page, number);
            page->mNumber = before;
        }
    };
    for (int32_t i = 0; i < kPagesAhead; ++i) {
        keep((played + i) % count);
        if (i < kPagesAtStart) keep((start + i) % count);
    }
}

void THDStreaming::ReadFrames(int32_t from, int32_t frames, float* left, float* right) {
    void* const channels[] = {left, right};
    // Frames beyond those read stay as they are, so callers fill their arrays with zeros first.
    frames = mFile->ReadFrames(from, frames, mFile->channelData[0]);
    mConvert(reinterpret_cast<const void* const*>(mFile->channelData), 0, channels, 0, frames);
}

LoopEnd THDStreaming::ReadLoopEnd() {
    constexpr int32_t kReach = LoopEnd::kMostReach;
    const int32_t last = std::max(mLength - kReach, 0);
    float atStart[2][kReach] = {}, atEnd[2][kReach] = {};
    ReadFrames(0, kReach, atStart[0], atStart[1]);
    ReadFrames(last, kReach, atEnd[0], atEnd[1]);
    // With a reach of 100 and 1000 frames, last is 900 and frame 950 is atEnd[c][50]. A file no
    // longer than the reach needs atStart alone.
    return {mLength, mSampleRate,
            [&](int32_t frame, int c) { return frame < kReach ? atStart[c][frame] : atEnd[c][frame - last]; }};
}

void THDStreaming::ReadPage(Page& page, int32_t number) {
    for (float* samples : page.mSamples) std::fill_n(samples, kPageFrames + 1, 0.0f);  // the file may have been cut
    const int32_t start = number * kPageFrames, rest = mLength - start;
    ReadFrames(start, kPageFrames + 1, page.mSamples[0], page.mSamples[1]);
    // Of 10000 frames, page 2 starts at 8192, rest is 1808, and slot 1808 takes frame 0. With 8192
    // frames, page 1 is full and frame 0 goes into the extra slot 4096.
    if (rest <= kPageFrames) ReadFrames(0, 1, page.mSamples[0] + rest, page.mSamples[1] + rest);  // for a loop
    page.mLoopEnd = mLoopEnd;
    // Comes last, as the number lets PinPage find the page, and its samples and loop end must be
    // complete.
    page.mNumber = number;
}

// ---- Recording

void THDStreaming::WriteBlock(int32_t frames, const TSampleBlock& source, int32_t firstFrame) {
    Write(source.channels, firstFrame, frames);
}

void THDStreaming::WriteClipped(int32_t frames, float* left, float* right, int32_t firstFrame) {
    float* const channels[] = {left, right};
    for (float* samples : channels)
        std::transform(samples + firstFrame, samples + firstFrame + frames, samples + firstFrame, ClipSample);
    Write(channels, firstFrame, frames);
}

// A recording never has a gap: where there would be one, it ends.
void THDStreaming::Write(const float* const* source, int32_t firstFrame, int32_t frames) {
    while (frames > 0 && CanRecord()) {
        const int64_t end = mRingEnd;
        if (end - mRingStart == kRingFrames) ServeNow();
        // The smaller of the free space and the way to the ring's end. With 8000 frames waiting
        // and place at 1048000, room is 1048576 - 1048000 = 576, so 1000 frames are split into 576
        // and 424.
        const int64_t place = end % kRingFrames, room = kRingFrames - std::max(end - mRingStart, place);
        const auto now = static_cast<int32_t>(std::min<int64_t>(frames, room));
        // A ring that is still full ends the take, since CanRecord then stops the loop. Only
        // kNoFailure is replaced, so an error set by the disk thread meanwhile stays.
        if (Failure none = kNoFailure; !now) GetTake().failure.compare_exchange_strong(none, kDiskTooSlow);
        for (int c = 0; c < 2; ++c)
            if (source[c]) std::copy_n(source[c] + firstFrame, now, mRing[c].get() + place);
        mRingEnd = end + now;
        firstFrame += now;
        frames -= now;
    }
}

// The next take may lie behind this one already. A recording of nothing gets a block of silence: a file without frames
// can't be opened.
void THDStreaming::WriteBehind(bool toTheEnd) {
    if (!mRecordBlock) return;
    // mRingEnd has to be read before the take's end. The other way round, this take could end and
    // the next begin in between, and a kNoEnd read earlier would let the next take's frames into
    // this file.
    const int64_t collected = mRingEnd, end = std::min<int64_t>(collected, mSavedTake->end);
    const float* const ring[] = {mRing[0].get(), mRing[1].get()};
    try {
        if (toTheEnd && end == mSavedTake->start) mFile->AppendRecording(mRecordBlock->length);
        // While recording, the loop runs as long as a full block waits: of 40000 frames with
        // blocks of 16374, 7252 stay. At the end a single frame is enough. A piece that would
        // cross the ring's end is cut there.
        while (end - mRingStart >= (toTheEnd ? 1 : mRecordBlock->length)) {
            const auto place = static_cast<int32_t>(mRingStart % kRingFrames);
            const auto frames =
                static_cast<int32_t>(std::min<int64_t>({end - mRingStart, mRecordBlock->length, kRingFrames - place}));
            mConvert(reinterpret_cast<const void* const*>(ring), place,
                     reinterpret_cast<void* const*>(mRecordBlock->channelData), 0, frames);
            mFile->AppendRecording(frames);
            mRingStart += frames;
        }
    } catch (const std::exception& error) {
        // Without a block, later calls return at once. The text is stored before the failure,
        // since the GUI thread reads it on seeing kNotWritten.
        mRecordBlock = nullptr;
        mWriteError = error.what();
        mSavedTake->failure = kNotWritten;
    }
}
