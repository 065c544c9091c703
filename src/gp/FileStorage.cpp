#include "gp/FileStorage.h"

#include <sys/stat.h>

#include "platform/Files.h"

namespace ZA::GP {

bool FileStorage::Open(const FileName& name, Mode mode) {
    Close();
    if (mode < kRead || mode > kReadWrite) return false;
    if (mode == kWrite && (name.GetType() != FileName::kFile || !name.GetKind())) return false;
    if (mode == kReadWrite) name.EnsureFileExists();
    mFile = platform::OpenFile(name.GetPath(), mode == kRead ? "rb" : mode == kWrite ? "wb" : "r+b");
    if (!mFile) {
        mState = kError;
        return false;
    }
    std::setvbuf(mFile, nullptr, _IOFBF, 64 * 1024);
    mName = name;
    mMode = mode;
    mState = kOk;
    return true;
}

bool FileStorage::Flush() {
    if (mFile && (std::fflush(mFile) != 0 || HasWriteError())) mWriteFailed = true;
    if (mWriteFailed) mState = kError;
    return !mWriteFailed;
}

bool FileStorage::Sync() {
    if (mFile && !platform::SyncFile(mFile)) mWriteFailed = true;
    return Flush();
}

bool FileStorage::Close() {
    if (mFile) {
        mWriteFailed |= HasWriteError();
        mWriteFailed |= std::fclose(mFile) != 0;
    }
    const bool complete = !mWriteFailed;
    mFile = nullptr;
    mDirection = kNoMode;
    mWriteFailed = false;
    mName.Clear();
    mMode = kNoMode;
    mState = kClosed;
    return complete;
}

// The buffer may have failed to reach the disk in a seek or a size query.
bool FileStorage::HasWriteError() const { return mMode != kRead && ferror_unlocked(mFile); }

// A file that is open for both wants a seek between reading and writing.
void FileStorage::SwitchTo(Mode direction) {
    if (mDirection != direction && mDirection != kNoMode) fseeko(mFile, 0, SEEK_CUR);
    mDirection = direction;
}

int64_t FileStorage::Read(void* buffer, int64_t count) {
    if (!IsGood() || count <= 0) return 0;
    SwitchTo(kRead);
    const auto got = static_cast<int64_t>(fread_unlocked(buffer, 1, count, mFile));
    if (got < count) {
        mState = kError;
    } else if (feof_unlocked(mFile)) {
        mState = kEnd;
    }
    return got;
}

int64_t FileStorage::Write(const void* buffer, int64_t count) {
    if (!IsGood() || count <= 0) return 0;
    SwitchTo(kWrite);
    if (static_cast<int64_t>(fwrite_unlocked(buffer, 1, count, mFile)) < count) {
        mWriteFailed = true;
        mState = kError;
        return 0;
    }
    mState = kOk;
    return count;
}

int64_t FileStorage::Tell() {
    if (!mFile) return -1;
    const int64_t position = ftello(mFile);
    if (position < 0) mState = kError;
    return position;
}

void FileStorage::Seek(int64_t offset, Origin origin) {
    if (!mFile || (origin == kFromHere && !IsGood())) return;
    static constexpr int kOrigins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    if (fseeko(mFile, offset, kOrigins[origin]) != 0) {
        mState = kError;
    } else if (!IsGood()) {
        mState = kOk;
    }
}

int64_t FileStorage::GetSize() {
    if (!mFile) return -1;
    struct stat info;
    if (mDirection == kWrite) std::fflush(mFile);
    return fstat(fileno(mFile), &info) == 0 && S_ISREG(info.st_mode) ? static_cast<int64_t>(info.st_size) : -1;
}

}  // namespace ZA::GP
