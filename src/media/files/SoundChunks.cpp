/*
 * Steps through a sound file from chunk header to chunk header and records where each body lies,
 * without reading the bodies. Find then searches that list in file order. Positions and sizes are
 * 64-bit, so that adding 32-bit sizes can't overflow.
 */
#include "media/files/SoundChunks.h"

#include <algorithm>

#include "media/files/MediaErrors.h"

namespace {

constexpr size_t kMostChunks = 1000;  // far more than any program writes

std::string ReadId(TFile& file) {
    std::string id(4, '\0');
    file.RawRead(id.data(), 4);
    return id;
}

int64_t ReadSize(TFile& file) {
    int32_t size;
    file.ReadInt32(size);
    // Goes through unsigned, or a size of 2 GB and more would turn negative.
    return static_cast<uint32_t>(size);
}

int64_t Even(int64_t size) { return size + (size & 1); }

}  // namespace

SoundChunks::SoundChunks(TFile& file, std::string_view root) {
    const int64_t fileSize = file.GetSize();
    file.Seek(0);
    if (fileSize < 12 || ReadId(file) != root) return;
    const int64_t rootEnd = 8 + Even(ReadSize(file));
    mFormType = ReadId(file);

    int64_t position = 12;
    while (position + 8 <= std::min(rootEnd, fileSize)) {
        file.Seek(position);
        const std::string id = ReadId(file);
        const int64_t size = ReadSize(file);
        position += 8;
        // A body that is cut short keeps only the bytes present, while the position moves on by
        // the stored size and so ends the loop.
        mChunks.push_back({id, position, std::min(size, fileSize - position)});
        position += Even(size);
        if (mChunks.size() > kMostChunks) ThrowCorruptFile(file);
    }
    // Some programs forget a few fields when they count a RIFF's size.
    const int64_t overrun = position - rootEnd;
    // A RIFF size that is 4 too small gives an overrun of 4 and passes; 6 throws, unless the root
    // reaches to the file's end.
    const bool isMiscounted = root == "RIFF" && overrun % 4 == 0;
    if (overrun > 0 && rootEnd < fileSize && !isMiscounted) ThrowCorruptFile(file);
}

const SoundChunks::Chunk* SoundChunks::Find(std::string_view id) const {
    const auto found = std::find_if(mChunks.begin(), mChunks.end(), [id](const Chunk& c) { return c.id == id; });
    return found == mChunks.end() ? nullptr : &*found;
}
