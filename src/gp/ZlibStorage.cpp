/*
 * Compresses what is written into another storage and decompresses what is read from it, with zlib
 * streams made at the first write or read. Positions count uncompressed bytes, so a seek forward
 * reads and discards, and one backward starts again where the source stood at Open. Close writes
 * the end of the compressed data and must come while the source still exists.
 */
#include "gp/ZlibStorage.h"

#include <zlib.h>

#include <algorithm>

namespace ZA::GP {

namespace {

constexpr int64_t kMostAtOnce = 1 << 30;  // zlib counts in 32 bits

}  // namespace

struct ZlibStorage::Stream {
    z_stream z = {};
    Bytef buffer[32768];
};

ZlibStorage::ZlibStorage() = default;
ZlibStorage::~ZlibStorage() { Close(); }

bool ZlibStorage::Open(IStorage* source) {
    Close();
    mSource = source;
    mPosition = 0;
    mBasePosition = source->Tell();
    mMode = source->GetMode();
    mState = kOk;
    return true;
}

bool ZlibStorage::Close() {
    // Z_FINISH brings out what zlib still holds. After an earlier error this is skipped and the
    // result is false; if nothing was written, there is nothing to complete.
    const bool complete = !mDeflate || (IsGood() && Deflate(nullptr, 0, Z_FINISH));
    if (mDeflate) deflateEnd(&mDeflate->z);
    if (mInflate) inflateEnd(&mInflate->z);
    mDeflate.reset();
    mInflate.reset();
    mSource = nullptr;
    mMode = kNoMode;
    mState = kClosed;
    return complete;
}

int64_t ZlibStorage::Fail() {
    mState = kError;
    return 0;
}

int64_t ZlibStorage::ReadMore(void* buffer, int64_t count) {
    if (!IsGood() || count <= 0) return 0;
    if (!mInflate) {
        auto stream = std::make_unique<Stream>();
        if (inflateInit(&stream->z) != Z_OK) return Fail();
        // Handed over only once zlib has accepted it, so Close doesn't end a stream that never
        // began.
        mInflate = std::move(stream);
    }
    z_stream& z = mInflate->z;
    z.next_out = static_cast<Bytef*>(buffer);
    for (int64_t left = count; left > 0;) {
        const auto room = static_cast<uInt>(std::min(left, kMostAtOnce));
        z.avail_out = room;
        if (!z.avail_in) {
            z.next_in = mInflate->buffer;
            // Reads ahead up to a whole buffer, so the source may stand beyond the data
            // decompressed so far.
            z.avail_in = static_cast<uInt>(mSource->Read(mInflate->buffer, sizeof mInflate->buffer));
        }
        // Without new input zlib may still have output waiting, so it gets one more call before a
        // shortfall counts as an error.
        const bool starved = !z.avail_in;
        const int result = inflate(&z, Z_NO_FLUSH);
        left -= room - z.avail_out;
        // The end of the data is accepted only together with the last byte asked for: 100 bytes
        // wanted with 60 left is an error and returns 0.
        if (result != Z_OK && !(result == Z_STREAM_END && left == 0)) return Fail();
        if (starved && left) return Fail();
    }
    mPosition += count;
    return count;
}

int64_t ZlibStorage::WriteMore(const void* buffer, int64_t count) {
    if (!IsGood() || count <= 0) return 0;
    if (!mDeflate) {
        auto stream = std::make_unique<Stream>();
        if (deflateInit(&stream->z, Z_BEST_COMPRESSION) != Z_OK) return Fail();
        mDeflate = std::move(stream);
    }
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    for (int64_t done = 0; done < count;) {
        const int64_t piece = std::min(count - done, kMostAtOnce);
        if (!Deflate(bytes + done, static_cast<uint32_t>(piece), Z_NO_FLUSH)) return Fail();
        done += piece;
    }
    mPosition += count;
    return count;
}

bool ZlibStorage::Deflate(const void* buffer, uint32_t count, int flush) {
    z_stream& z = mDeflate->z;
    z.next_in = static_cast<Bytef*>(const_cast<void*>(buffer));
    z.avail_in = count;
    do {
        z.next_out = mDeflate->buffer;
        z.avail_out = sizeof mDeflate->buffer;
        const int result = deflate(&z, flush);
        // Z_BUF_ERROR only means there was nothing left to do, as when the round before filled the
        // buffer exactly.
        if (result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR) return false;
        const int64_t produced = sizeof mDeflate->buffer - z.avail_out;
        if (produced && mSource->Write(mDeflate->buffer, produced) != produced) return false;
    } while (!z.avail_out);
    return true;
}

void ZlibStorage::Seek(int64_t offset, Origin origin) {
    if (!mSource) return;
    if (origin == kFromEnd) {
        mState = kError;
        return;
    }
    int64_t skip = origin == kFromHere ? offset : offset - mPosition;
    if (skip < 0) {
        // Must come before Rewind sets the position to 0: from 1000 to 300 skip is -700, and
        // adding 1000 gives the 300 bytes to discard from the start.
        skip += mPosition;
        Rewind();
    }
    char discarded[32768];
    while (skip > 0) {
        const int64_t piece = std::min<int64_t>(skip, sizeof discarded);
        if (Read(discarded, piece) != piece) {
            mState = kError;
            return;
        }
        skip -= piece;
    }
}

void ZlibStorage::Rewind() {
    if (mInflate) {
        inflateReset(&mInflate->z);
        // Drops input read ahead from the old place; the next read fetches it anew from the base
        // position.
        mInflate->z.avail_in = 0;
    }
    mSource->Seek(mBasePosition);
    mPosition = 0;
    mState = mSource->GetState();
}

}  // namespace ZA::GP
