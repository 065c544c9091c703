#include "gp/CompressedStorage.h"

#include <algorithm>
#include <cstring>

namespace ZA::GP {

namespace {

struct Header {
    char magic[4];
    uint8_t version;
    uint8_t reserved[3];
    uint8_t method;
    uint8_t extra;
    uint8_t reserved2[2];
    uint32_t packedSize;
    uint32_t unpackedSize;
};
static_assert(sizeof(Header) == 20);

}  // namespace

bool CompressedStorage::Open(IStorage* inner, bool ownsInner) {
    Close();
    mInner = inner;
    mOwnsInner = ownsInner;
    mMethod = kZlib;
    mPosition = mNextHeader = 0;
    mMode = inner->GetMode();
    mState = inner->GetState();
    return true;
}

bool CompressedStorage::Close() {
    const bool complete = !mInner || (FinishBlock() && mState != kError);
    CloseBlockStore();
    if (mOwnsInner) delete mInner;
    mInner = nullptr;
    mOwnsInner = mIsWriting = mIsReading = false;
    mMode = kNoMode;
    mState = kClosed;
    return complete;
}

CompressedStorage::Method CompressedStorage::SetMethod(Method method) {
    if (method != mMethod) {
        if (FinishBlock()) {
            mMethod = method;
        } else {
            mState = kError;
        }
    }
    return mMethod;
}

bool CompressedStorage::MoveInner(int64_t position) {
    mInner->Seek(position);
    return mInner->IsGood();
}

int64_t CompressedStorage::WriteMore(const void* buffer, int64_t count) {
    if (!IsGood()) return 0;
    if (!mIsWriting && !StartBlock()) {
        mState = kError;
        return 0;
    }
    if (count <= 0) return 0;
    const int64_t accepted = mBlock->Write(buffer, count);
    mPosition += accepted;
    return accepted;
}

bool CompressedStorage::StartBlock() {
    CloseBlockStore();
    mIsReading = false;
    mHeaderPosition = mInner->Tell();
    mBlockStart = mPosition;
    const Header placeholder = {};
    if (mInner->Write(&placeholder, sizeof placeholder) != sizeof placeholder || !OpenBlockStore(0)) return false;
    mIsWriting = true;
    return true;
}

bool CompressedStorage::FinishBlock() {
    if (!mIsWriting) return true;
    mIsWriting = false;
    const bool complete = CloseBlockStore();
    const int64_t end = mInner->Tell();
    const int64_t packed = end - mHeaderPosition - static_cast<int64_t>(sizeof(Header));
    const int64_t unpacked = mPosition - mBlockStart;
    if (complete && packed >= 0 && packed <= UINT32_MAX && unpacked <= UINT32_MAX && MoveInner(mHeaderPosition)) {
        Header header = {};
        std::memcpy(header.magic, "-AZ-", 4);
        header.version = 1;
        header.method = static_cast<uint8_t>(mMethod);
        header.packedSize = static_cast<uint32_t>(packed);
        header.unpackedSize = static_cast<uint32_t>(unpacked);
        if (mInner->Write(&header, sizeof header) == sizeof header && MoveInner(end)) return true;
    }
    mState = kError;
    return false;
}

bool CompressedStorage::OpenBlockStore(int64_t length) {
    if (!mWindow.Open(mInner->Tell(), length, mInner, false)) return false;
    if (mMethod == kZlib) {
        mZlib.Open(&mWindow);
        mBlock = &mZlib;
    } else {
        mBlock = &mWindow;
    }
    return true;
}

bool CompressedStorage::CloseBlockStore() {
    const bool complete = mZlib.Close();
    mWindow.Close();
    mBlock = nullptr;
    return complete;
}

int64_t CompressedStorage::ReadMore(void* buffer, int64_t count) {
    if (!IsGood() || !FinishBlock()) return 0;
    int64_t done = 0;
    while (done < count) {
        if (!mIsReading) {
            if (!ReadHeader()) break;
            if (mBlockEnd == mBlockStart) continue;
            if (!OpenBlockStore(mPackedSize)) {
                mState = kError;
                break;
            }
            mIsReading = true;
        }
        const int64_t wanted = std::min(mBlockEnd - mPosition, count - done);
        const int64_t got = mBlock->Read(static_cast<char*>(buffer) + done, wanted);
        mPosition += got;
        if (got < wanted) break;
        done += got;
        if (mPosition == mBlockEnd) {
            CloseBlockStore();
            mIsReading = false;
        }
    }
    return done;
}

// Finds the next block and leaves the inner storage at its content. False at the end, and for what is no block.
bool CompressedStorage::ReadHeader() {
    Header header;
    if (!MoveInner(mNextHeader) || mInner->Read(&header, sizeof header) != sizeof header) return false;
    const bool swapped = !std::memcmp(header.magic, "-ZA-", 4);
    if ((!swapped && std::memcmp(header.magic, "-AZ-", 4)) || header.version != 1) return false;
    mPackedSize = swapped ? __builtin_bswap32(header.packedSize) : header.packedSize;
    const uint32_t unpacked = swapped ? __builtin_bswap32(header.unpackedSize) : header.unpackedSize;
    const int64_t content = mNextHeader + static_cast<int64_t>(sizeof header) + header.extra;
    const int64_t size = mInner->GetSize();
    if (size >= 0 && mPackedSize > size - content) return false;
    if (!mPackedSize && unpacked) return false;
    if (header.method > kZlib) {
        mState = kError;
        return false;
    }
    if (!MoveInner(content)) return false;
    mMethod = static_cast<Method>(header.method);
    mNextHeader = content + mPackedSize;
    mBlockStart = mPosition;
    mBlockEnd = mPosition + unpacked;
    return true;
}

void CompressedStorage::Seek(int64_t offset, Origin origin) {
    if (!IsOpen() || (origin == kFromHere && !IsGood()) || !FinishBlock() || origin == kFromEnd) return;
    const int64_t target = origin == kFromHere ? mPosition + offset : offset;
    if (target == mPosition) return;
    if (mIsReading && target > mPosition && target < mBlockEnd) {
        mBlock->Seek(target - mPosition, kFromHere);
        mPosition = target;
        if (mBlock->GetState() == kError) mState = kError;
    } else {
        SeekFromStart(target);
    }
}

void CompressedStorage::SeekFromStart(int64_t target) {
    CloseBlockStore();
    mIsReading = false;
    mPosition = mNextHeader = 0;
    mState = MoveInner(0) && target >= 0 ? kOk : kError;
    while (mState == kOk && mPosition < target) {
        if (!ReadHeader()) {
            mState = kError;
        } else if (mBlockEnd <= target) {
            mPosition = mBlockEnd;  // skipped unread
        } else if (OpenBlockStore(mPackedSize)) {
            mIsReading = true;
            mBlock->Seek(target - mPosition, kFromHere);
            mPosition = target;
            if (mBlock->GetState() == kError) mState = kError;
        } else {
            mState = kError;
        }
    }
}

}  // namespace ZA::GP
