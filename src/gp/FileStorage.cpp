/*
 * Reads and writes a file through one window of 64 KiB that serves one direction at a time.
 * mWindowStart is the file position of the window's first byte and mAt the current place in it;
 * when reading, the bytes up to mReadEnd are valid, and when writing, those before mAt still wait
 * to go out. A change of direction passes through StartAt, which flushes and seeks. A failed write
 * is remembered until Close, so Flush and Close both report it.
 */
#include "gp/FileStorage.h"

#include <sys/stat.h>

#include <algorithm>

#include "platform/Files.h"

namespace ZA::GP {

namespace {

constexpr int64_t kWindowSize = 64 * 1024;

}  // namespace

bool FileStorage::Open(const FileName& name, Mode mode) {
    Close();
    if (mode < kRead || mode > kReadWrite) return false;
    if (mode == kWrite && (name.GetType() != FileName::kFile || !name.GetKind())) return false;
    // The mode "r+b" doesn't create a file, so a missing one is made first.
    if (mode == kReadWrite) name.EnsureFileExists();
    mFile = platform::OpenFile(name.GetPath(), mode == kRead ? "rb" : mode == kWrite ? "wb" : "r+b");
    if (!mFile) {
        mState = kError;
        return false;
    }
    // With no buffer in stdio, unwritten bytes are held in the window alone, and Flush needs no
    // fflush.
    std::setvbuf(mFile, nullptr, _IONBF, 0);
    mWindow = std::make_unique_for_overwrite<uint8_t[]>(kWindowSize);
    mAt = mReadEnd = mWriteEnd = mWindow.get();
    mWindowStart = 0;
    mSize = -1;
    mName = name;
    mMode = mode;
    mState = kOk;
    return true;
}

bool FileStorage::Flush() {
    if (!FlushWindow()) SetFailed();
    return !mWriteFailed;
}

bool FileStorage::Sync() { return Flush() && mFile && platform::SyncFile(mFile); }

bool FileStorage::Close() {
    FlushWindow();
    if (mFile && std::fclose(mFile) != 0) mWriteFailed = true;
    const bool complete = !mWriteFailed;
    mFile = nullptr;
    mWindow = nullptr;
    mAt = mReadEnd = mWriteEnd = nullptr;
    mIsWriting = mWriteFailed = false;
    mName.Clear();
    mMode = kNoMode;
    mState = kClosed;
    return complete;
}

// Puts the window, empty, at a place in the file.
bool FileStorage::StartAt(int64_t position) {
    // Flushes first, as the held bytes belong at the old position.
    if (!FlushWindow() || fseeko(mFile, position, SEEK_SET) != 0) return false;
    mWindowStart = position;
    mSize = -1;
    mAt = mReadEnd = mWriteEnd = mWindow.get();
    mIsWriting = false;
    return true;
}

bool FileStorage::FlushWindow() {
    if (!mIsWriting) return !mWriteFailed;
    const size_t held = mAt - mWindow.get();
    if (held && std::fwrite(mWindow.get(), 1, held, mFile) != held) mWriteFailed = true;
    mWindowStart += static_cast<int64_t>(held);
    mAt = mWindow.get();
    return !mWriteFailed;
}

bool FileStorage::FillWindow() {
    // Taken while mAt still marks the place reached, before it goes back to the window's start.
    mWindowStart = Tell();
    mSize = -1;
    const size_t got = std::fread(mWindow.get(), 1, kWindowSize, mFile);
    mAt = mWindow.get();
    mReadEnd = mAt + got;
    return got > 0;
}

int64_t FileStorage::ReadMore(void* buffer, int64_t count) {
    if (!IsGood() || count <= 0) return 0;
    if (mIsWriting && !StartAt(Tell())) {
        SetFailed();
        return 0;
    }
    auto* to = static_cast<uint8_t*>(buffer);
    int64_t left = count;
    while (left > 0) {
        const int64_t ready = std::min<int64_t>(left, mReadEnd - mAt);
        std::memcpy(to, mAt, ready);
        mAt += ready;
        to += ready;
        left -= ready;
        // With 10000 bytes ready, a request for 70000 leaves 60000, less than the 65536 of a
        // window, so the window is filled and the loop copies again. A request for 200000 reads
        // the other 190000 directly.
        if (left >= kWindowSize) {  // straight to the caller
            const auto got = static_cast<int64_t>(std::fread(to, 1, left, mFile));
            mWindowStart = Tell() + got;
            mAt = mReadEnd = mWindow.get();
            left -= got;
            break;
        }
        if (left && !FillWindow()) break;
    }
    // A short read, at the end of the file too, counts as a failure, but the bytes that came are
    // still returned.
    if (left) SetFailed();
    return count - left;
}

int64_t FileStorage::WriteMore(const void* buffer, int64_t count) {
    if (!IsGood() || count <= 0) return 0;
    // Reading runs ahead of the caller: after 100 bytes taken from a first full window the file
    // stands at 65536, so StartAt has to go back to 100.
    bool written = mIsWriting || StartAt(Tell());
    mIsWriting = true;
    mWriteEnd = mWindow.get() + kWindowSize;
    if (count > mWriteEnd - mAt) written = written && FlushWindow();
    // A direct write can't overtake held bytes: with even one held, the room is below 65536, so a
    // block this large has caused the flush above.
    if (written && count >= kWindowSize) {
        written = static_cast<int64_t>(std::fwrite(buffer, 1, count, mFile)) == count;
        mWindowStart += count;
    } else if (written) {
        std::memcpy(mAt, buffer, count);
        mAt += count;
    }
    if (!written) {
        mWriteFailed = true;
        SetFailed();
        return 0;
    }
    mState = kOk;
    return count;
}

void FileStorage::Seek(int64_t offset, Origin origin) {
    // After a failure only a seek from the start or the end is accepted; if it succeeds, the state
    // is good again.
    if (!mFile || (origin == kFromHere && !IsGood())) return;
    const int64_t target = offset + (origin == kFromStart ? 0 : origin == kFromHere ? Tell() : GetSize());
    // The window's end counts as inside, and the next read refills from there. If the window
    // starts at 65536 and holds 1000 bytes, target 66000 just moves mAt to offset 464.
    const bool isInWindow =
        IsGood() && !mIsWriting && target >= mWindowStart && target - mWindowStart <= mReadEnd - mWindow.get();
    if (isInWindow) {
        mAt = mWindow.get() + (target - mWindowStart);
    } else if (StartAt(target)) {
        if (!IsGood()) mState = kOk;
    } else {
        SetFailed();
    }
}

int64_t FileStorage::GetSize() {
    struct stat info;
    if (mMode == kRead && mSize >= 0) return mSize;
    if (!mFile || fstat(fileno(mFile), &info) != 0 || !S_ISREG(info.st_mode)) return -1;
    // The disk doesn't count held bytes yet: with 100 in the file and 50 more held behind them,
    // fstat says 100 and Tell 150.
    return mSize = std::max<int64_t>(info.st_size, mIsWriting ? Tell() : 0);
}

}  // namespace ZA::GP
