/*
 * Shows a stretch of another storage as a storage of its own by shifting positions by the window's
 * start. The position lives in the source alone: Tell derives it anew at each call, and Seek moves
 * the source and then takes over its state.
 */
#include "gp/SubStorage.h"

#include <algorithm>

namespace ZA::GP {

bool SubStorage::Open(int64_t offset, int64_t length, IStorage* source, bool ownsSource) {
    Close();
    mSource = source;
    mOwnsSource = ownsSource;
    mOffset = offset;
    mLength = length;
    mMode = source->GetMode();
    mState = kOk;
    if (Tell() >= 0) return true;
    // Ownership is dropped before Close, which would otherwise delete a source that stays with the
    // caller after a failure.
    mOwnsSource = false;
    Close();
    return false;
}

void SubStorage::Close() {
    if (mOwnsSource) delete mSource;
    mSource = nullptr;
    mOwnsSource = false;
    mMode = kNoMode;
    mState = kClosed;
}

int64_t SubStorage::Tell() {
    if (!mSource) return -1;
    const int64_t position = mSource->Tell() - mOffset;
    // The end still belongs to the window: with offset 100 and length 50 the source may stand from
    // 100 to 150, which gives 0 to 50.
    return position < 0 || (mLength && position > mLength) ? -1 : position;
}

int64_t SubStorage::GetSize() {
    if (!mSource) return -1;
    const int64_t size = mSource->GetSize();
    if (size < 0) return mLength ? mLength : -1;
    const int64_t rest = std::max<int64_t>(size - mOffset, 0);
    return mLength ? std::min(mLength, rest) : rest;
}

int64_t SubStorage::ReadMore(void* buffer, int64_t count) {
    if (!IsGood()) return 0;
    if (mLength) {
        const int64_t position = Tell();
        if (position < 0) return 0;
        count = std::min(count, mLength - position);
    }
    return mSource->Read(buffer, count);
}

int64_t SubStorage::WriteMore(const void* buffer, int64_t count) {
    return IsGood() ? mSource->Write(buffer, count) : 0;
}

void SubStorage::Seek(int64_t offset, Origin origin) {
    if (!mSource) return;
    if ((offset < 0 && origin != kFromHere) || (origin == kFromEnd && mLength && offset > mLength)) {
        mState = kError;
        return;
    }
    if (origin == kFromHere) {
        mSource->Seek(offset, kFromHere);
    } else if (origin == kFromStart) {
        mSource->Seek(mOffset + offset);
    } else if (mLength) {
        // With offset 100 and length 50, an offset of 10 leads to 140 in the source.
        mSource->Seek(mOffset + mLength - offset);
    } else {
        mSource->Seek(offset, kFromEnd);
    }
    const int64_t position = Tell();
    mState = mSource->GetState() != kOk       ? mSource->GetState()
             : position < 0                   ? kError
             : mLength && position == mLength ? kEnd
                                              : kOk;
}

}  // namespace ZA::GP
