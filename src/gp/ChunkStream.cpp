#include "gp/ChunkStream.h"

#include <algorithm>
#include <cstring>

#include "gp/CompressedStorage.h"

namespace ZA::GP {

namespace {

constexpr int32_t kUsualBuffer = 200000;
constexpr int32_t kSmallestBuffer = 1024;
constexpr int64_t kFieldGroup = 100;  // lengths closer together than this share one plain block

uint32_t Version(uint32_t tag) { return tag >> 25; }

}  // namespace

ChunkStream::~ChunkStream() {
    if (!mStorage) return;
    if (mLengthFields.empty()) {
        CloseRead();
    } else {
        CloseWrite();
    }
}

bool ChunkStream::Fail() {
    mIsGood = false;
    return false;
}

bool ChunkStream::Failed(bool mark) {
    if (mark) Fail();
    return !mIsGood;
}

bool ChunkStream::Attach(IStorage* storage, uint8_t byteOrderMark) {
    mByteOrderMark = byteOrderMark;
    mIsInData = false;
    mIsGood = storage->IsGood();
    mStorage = mIsGood ? storage : nullptr;
    return mIsGood;
}

bool ChunkStream::Check(const IStorage& storage) { return storage.IsGood() || Fail(); }

// ---- reading

bool ChunkStream::OpenRead(IStorage* storage, uint8_t byteOrderMark) {
    if (storage->GetMode() != IStorage::kRead && storage->GetMode() != IStorage::kReadWrite) return false;
    if (!Attach(storage, byteOrderMark)) return false;
    if (BeginReadChunk(kRootTag)) return true;
    mStorage = nullptr;
    return false;
}

bool ChunkStream::ReadRaw(void* destination, int64_t count) {
    return mIsGood && (mStorage->Read(destination, count) == count || Fail()) && Check(*mStorage);
}

uint32_t ChunkStream::BeginReadChunk(uint32_t expectedTag) {
    uint32_t header[2];  // tag, length
    if (mIsInData) Fail();
    if (!ReadRaw(header, sizeof header)) return 0;
    const uint32_t tag = header[0];
    const int64_t length = header[1];
    if (expectedTag == kAnyTag) {
        if (tag == kAnyTag) Fail();
    } else {
        const bool sameKind = !((tag ^ expectedTag) & (kDataFlag | (kDataFlag - 1)));
        if (!sameKind || !Version(tag)) Fail();
        if (Version(expectedTag) && Version(tag) != Version(expectedTag)) Fail();
    }
    if (length > INT32_MAX || (!mUnread.empty() && length + 8 > mUnread.back())) Fail();
    if (!mIsGood) return 0;
    if (!mUnread.empty()) mUnread.back() -= length + 8;
    mUnread.push_back(length);
    mIsShortReadAllowed = false;
    mIsInData = expectedTag & kDataFlag;
    return tag;
}

bool ChunkStream::ReadData(void* destination, int64_t count) {
    if (!mIsInData || mUnread.empty() || count < 0) Fail();
    if (!mIsGood) return false;
    const int64_t available = std::min(count, mUnread.back());
    if (available < count && !mIsShortReadAllowed) return Fail();
    if (available && !ReadRaw(destination, available)) return false;
    mUnread.back() -= available;
    return available == count;
}

bool ChunkStream::ReadMarkedData(void* destination, int64_t count) {
    uint8_t mark = 0;
    return ReadData(&mark, 1) && mark == 1 && ReadData(destination, count);
}

void ChunkStream::AllowShortRead() {
    if (!mIsInData) Fail();
    mIsShortReadAllowed = true;
}

bool ChunkStream::EndReadChunk() {
    if (mUnread.empty()) Fail();
    if (!mIsGood) return false;
    const int64_t rest = mUnread.back();
    mUnread.pop_back();
    mIsInData = false;
    mIsShortReadAllowed = false;
    if (rest) mStorage->Seek(rest, IStorage::kFromHere);
    return Check(*mStorage);
}

void ChunkStream::CloseRead() {
    if (mIsGood) {
        EndReadChunk();
        if (!mUnread.empty()) Fail();
    }
    mStorage = nullptr;
}

// ---- writing

bool ChunkStream::OpenWrite(IStorage* storage, uint8_t byteOrderMark) {
    if (auto* compressed = dynamic_cast<CompressedStorage*>(storage)) {
        return OpenWriteBuffered(compressed, 0, byteOrderMark);
    }
    if (storage->GetMode() != IStorage::kWrite && storage->GetMode() != IStorage::kReadWrite) return false;
    if (!Attach(storage, byteOrderMark)) return false;
    if (BeginWriteChunk(kRootTag)) return true;
    mStorage = nullptr;
    return false;
}

bool ChunkStream::OpenWriteBuffered(CompressedStorage* storage, int32_t bufferSize, uint8_t byteOrderMark) {
    if (storage->GetMode() != IStorage::kWrite && storage->GetMode() != IStorage::kReadWrite) return false;
    if (!Attach(storage, byteOrderMark)) return false;
    mCompressed = storage;
    mHeldMaximum = bufferSize > 0 ? std::max(bufferSize, kSmallestBuffer) : kUsualBuffer;
    if (BeginWriteChunk(kRootTag)) return true;
    mStorage = mCompressed = nullptr;
    return false;
}

bool ChunkStream::WriteStorage(const void* source, int64_t count) {
    if (!mIsGood || !count) return mIsGood;
    return (mStorage->Write(source, count) == count || Fail()) && Check(*mStorage);
}

int64_t ChunkStream::GetWritePosition() { return mStorage->Tell() + static_cast<int64_t>(mHeld.size()); }

bool ChunkStream::BeginWriteChunk(uint32_t tag) {
    if (mIsInData || !Version(tag) || (tag & 0x3F) == 0x3F) Fail();
    if (!mIsGood || !Put(&tag, sizeof tag)) return false;
    mLengthFields.push_back({GetWritePosition()});
    const uint32_t placeholder = 0;
    Put(&placeholder, sizeof placeholder);
    mIsInData = tag & kDataFlag;
    return mIsGood;
}

bool ChunkStream::WriteData(const void* source, int64_t count) {
    if (!mIsInData || count < 0) Fail();
    return mIsGood && Put(source, count);
}

bool ChunkStream::WriteMarkedData(const void* source, int64_t count) {
    const uint8_t mark = 1;
    return WriteData(&mark, 1) && WriteData(source, count);
}

bool ChunkStream::EndWriteChunk() {
    mIsInData = false;
    if (mLengthFields.empty()) Fail();
    if (!mIsGood) return false;
    const bool wasAllResolved = IsAllResolved();
    const LengthField field = mLengthFields.back();
    mLengthFields.pop_back();
    mNumResolved = std::min(mNumResolved, mLengthFields.size());
    const int64_t end = GetWritePosition();
    const int64_t length = end - field.position - 4;
    if (length < 0 || length > INT32_MAX) return Fail();
    if (mCompressed) return EndBufferedChunk(field, end, static_cast<uint32_t>(length), wasAllResolved);
    return PatchLength(*mStorage, field.position, static_cast<uint32_t>(length));
}

bool ChunkStream::PatchLength(IStorage& storage, int64_t position, uint32_t length) {
    const int64_t end = storage.Tell();
    storage.Seek(position);
    if (!Check(storage) || storage.Write(&length, sizeof length) != sizeof length) return Fail();
    storage.Seek(end);
    return Check(storage);
}

void ChunkStream::CloseWrite() {
    if (mIsGood) {
        EndWriteChunk();
        if (!mLengthFields.empty()) Fail();
    }
    mHeld.clear();
    mHeld.shrink_to_fit();
    mStorage = mCompressed = nullptr;
    mNumResolved = 0;
}

// ---- writing through the buffer: as long as the length of an open chunk lies in it, a length can simply be filled
// in. When it is full, the oldest open lengths go out in a plain block, where they can be overwritten later.

bool ChunkStream::Put(const void* source, int64_t count) {
    if (!mCompressed || IsAllResolved()) return WriteStorage(source, count);
    while (mIsGood && !mHeld.empty() && mHeldMaximum - static_cast<int64_t>(mHeld.size()) < count) FlushOldestField();
    if (!mIsGood || IsAllResolved()) return WriteStorage(source, count);
    const auto* bytes = static_cast<const uint8_t*>(source);
    mHeld.insert(mHeld.end(), bytes, bytes + count);
    return true;
}

bool ChunkStream::EndBufferedChunk(const LengthField& field, int64_t end, uint32_t length, bool wasAllResolved) {
    if (wasAllResolved) return PatchLength(*mCompressed->GetInner(), field.rawPosition, length);
    const int64_t fromEnd = end - field.position;
    if (fromEnd > static_cast<int64_t>(mHeld.size())) return Fail();
    std::memcpy(mHeld.data() + mHeld.size() - fromEnd, &length, sizeof length);
    return !IsAllResolved() || FlushHeld(static_cast<int64_t>(mHeld.size()));
}

bool ChunkStream::FlushHeld(int64_t count) {
    if (count < 0 || count > static_cast<int64_t>(mHeld.size())) return Fail();
    const bool written = WriteStorage(mHeld.data(), count);
    mHeld.erase(mHeld.begin(), mHeld.begin() + count);
    return written;
}

bool ChunkStream::FlushOldestField() {
    if (IsAllResolved()) return Fail();
    const auto method = mCompressed->GetMethod();
    mCompressed->SetMethod(CompressedStorage::kPlain);
    mCompressed->Write(nullptr, 0);  // opens the block, so that the inner storage stands where the bytes will land
    if (!Check(*mCompressed)) return false;

    const int64_t raw = mCompressed->GetInner()->Tell();
    const int64_t first = mLengthFields[mNumResolved].position;
    int64_t fieldsEnd = first;
    int64_t next;
    for (;;) {
        LengthField& field = mLengthFields[mNumResolved++];
        field.rawPosition = raw + field.position - first;
        fieldsEnd = field.position + 4;
        next = IsAllResolved() ? GetWritePosition() : mLengthFields[mNumResolved].position;
        if (IsAllResolved() || next - first >= kFieldGroup) break;
    }
    if (!FlushHeld(fieldsEnd - first)) return false;
    mCompressed->SetMethod(method);
    return Check(*mCompressed) && FlushHeld(next - fieldsEnd);
}

}  // namespace ZA::GP
