/*
 * Keeps loaded pictures by number with a count of references, and moves them to and from streams.
 * Writing gives each picture a stream number at its first use and puts the data only there;
 * reading maps that number to one held here and shares an equal picture if there is one. Both use
 * the same table in opposite directions, so it must be empty when a stream begins. The first files
 * go another way and find repeated pictures by path.
 */
#include "model/records/UserPictures.h"

#include <cstring>

#include "gp/BinaryStream.h"
#include "tools/TInOut.h"

using ZA::UIA::Picture;

UserPictures& GetUserPictures() {
    static UserPictures& pictures = *new UserPictures;  // records of other static objects may outlive it
    return pictures;
}

UserPictures::Entry* UserPictures::Find(int32_t id) {
    const auto entry = mEntries.find(id);
    return entry == mEntries.end() ? nullptr : &entry->second;
}

int32_t UserPictures::Add(std::unique_ptr<Picture> picture, std::string name, std::string sourcePath) {
    // Numbers only count up, so one that outlives its picture finds nothing and not some newer
    // picture. The reference count is left to its initial 1, which belongs to the caller.
    mEntries[++mLastId] = {std::move(picture), std::move(name), std::move(sourcePath)};
    return mLastId;
}

Picture* UserPictures::Acquire(int32_t id) {
    Entry* entry = Find(id);
    if (!entry) return nullptr;
    ++entry->references;
    return entry->picture.get();
}

void UserPictures::Release(int32_t id) {
    Entry* entry = id ? Find(id) : nullptr;
    // The last release destroys the picture, and with it what Acquire's pointer referred to.
    if (entry && --entry->references <= 0) mEntries.erase(id);
}

static bool AreEqual(const Picture& a, const Picture& b) {
    // The pixels must come last: memcmp is reached only when width and height agree, so the length
    // taken from a also fits b.
    return a.alpha == b.alpha && a.orientation == b.orientation && a.frameCount == b.frameCount &&
           a.options == b.options && a.borderTop == b.borderTop && a.borderBottom == b.borderBottom &&
           a.borderLeft == b.borderLeft && a.borderRight == b.borderRight && a.width == b.width &&
           a.height == b.height && std::memcmp(a.pixels, b.pixels, size_t(a.width) * a.height * sizeof *a.pixels) == 0;
}

// The first that looks the same; 0 when there is none.
int32_t UserPictures::FindEqual(const Picture& picture, const std::string& name) const {
    // The map runs by ascending number, so equal pictures all lead to the lowest one. Comparing
    // addresses first spares a picture the comparison with its own pixels.
    for (const auto& [id, entry] : mEntries)
        if (entry.name == name && (entry.picture.get() == &picture || AreEqual(*entry.picture, picture))) return id;
    return 0;
}

// ---- Streams

static int32_t PictureOrder(const TInOut& stream) {
    return stream.GetByteOrder() == 1 ? 0 : 1;
}  // the two classes count differently

static std::string ReadName(TInOut& stream) {
    std::string name(ReadCount(stream, 0, 65536, 1), '\0');
    stream.ReadBytes(name.data(), static_cast<int64_t>(name.size()));
    return name;
}

static std::unique_ptr<Picture> ReadPicture(TInOut& stream) {
    auto picture = std::make_unique<Picture>();
    ZA::GP::BinaryStream bytes(stream.GetStorage(), PictureOrder(stream));
    picture->Read(bytes);
    if (!picture->ReadTga(bytes, false)) return nullptr;
    return picture;
}

void UserPictures::WriteRef(TInOut& stream, int32_t id) {
    constexpr int32_t kVersion = 1;
    stream.WriteInt32(kVersion);
    const Entry* entry = Find(id);
    if (!entry) {
        // ReadRef stops at a 0, so neither flag nor data may follow it.
        stream.WriteInt32(0);
        return;
    }
    id = FindEqual(*entry->picture, entry->name);  // they are read as one
    // Numbered anew in each stream, so equal documents have equal files.
    const auto [number, isFirst] = mStreamTable.try_emplace(id, static_cast<int32_t>(mStreamTable.size()) + 1);
    // References to the different pictures 7, 3 and 7 again write 1 1, then 2 1, then 1 0, with
    // data after the first two.
    stream.WriteInt32(number->second).WriteInt32(isFirst);
    if (!isFirst) return;
    stream.WriteInt32(static_cast<int32_t>(entry->name.size()));
    stream.WriteBytes(entry->name.data(), static_cast<int64_t>(entry->name.size()));
    ZA::GP::BinaryStream bytes(stream.GetStorage(), PictureOrder(stream));
    entry->picture->Write(bytes);
    entry->picture->WriteTga(bytes);
}

int32_t UserPictures::ReadRef(TInOut& stream) {
    int32_t version = 0, id = 0, embedded = 0;
    stream.ReadInt32(version).ReadInt32(id);
    if (!id) return 0;
    stream.ReadInt32(embedded);
    if (!embedded) {
        const auto known = mStreamTable.find(id);
        // A number that this stream has not brought, or whose picture is gone by now, gives 0.
        // Otherwise the caller gets a reference of its own.
        return known != mStreamTable.end() && Acquire(known->second) ? known->second : 0;
    }
    std::string name = ReadName(stream);
    auto picture = ReadPicture(stream);
    if (!picture) return 0;
    return mStreamTable[id] = AddOrShare(std::move(picture), std::move(name));
}

int32_t UserPictures::AddOrShare(std::unique_ptr<Picture> picture, std::string name) {
    const int32_t id = FindEqual(*picture, name);
    // Without an equal picture the id is 0, which Acquire refuses because numbers start at 1, and
    // the new one is added. Otherwise the copy just read is dropped.
    return Acquire(id) ? id : Add(std::move(picture), std::move(name));
}

std::string GetPictureNameFromPath(std::string path) {
    if (path.empty()) return "?";
    path = path.substr(0, path.rfind('.'));
    // Where no colon or separator is found, npos + 1 wraps to 0 and the whole string stays.
    path = path.substr(path.rfind(':') + 1);
    const size_t separator = path.rfind('\\') != std::string::npos ? path.rfind('\\') : path.rfind('/');
    return path.substr(separator + 1);
}

// The pixels of the first files, or null when they name a picture that another record brought.
static std::unique_ptr<Picture> ReadRawPicture(TInOut& stream) {
    int32_t width = 0, height = 0;
    stream.ReadInt32(width).ReadInt32(height);
    if (width <= 0 || height <= 0 || width > 32768 || height > 32768) return nullptr;
    // The product needs 64 bits: 32768 * 32768 * 4 is 4294967296. Testing it against the bytes
    // that remain keeps a damaged size from claiming memory.
    if (int64_t{width} * height * 4 > stream.GetStorage()->GetRemaining()) return nullptr;
    auto picture = std::make_unique<Picture>();
    if (!picture->Resize(width, height)) return nullptr;
    stream.ReadInt32Array(reinterpret_cast<int32_t*>(picture->pixels), int64_t{width} * height);
    return picture;
}

int32_t UserPictures::ReadLegacyRef(TInOut& stream, int32_t fileVersion) {
    int32_t present = 1;
    if (fileVersion > 331) stream.ReadInt32(present);
    if (!present) return 0;
    TStr path, name;
    stream.ReadStr(path);
    std::unique_ptr<Picture> picture;
    if (fileVersion <= 331) {
        picture = ReadRawPicture(stream);
    } else {
        int32_t count = 0, ignored = 0;
        stream.ReadInt32(count);
        if (count > 0) {
            stream.ReadInt32(ignored).ReadStr(name);
            picture = ReadPicture(stream);
        }
    }
    if (picture)
        return Add(std::move(picture), name.IsEmpty() ? GetPictureNameFromPath(path.Text()) : name.Text(), path.Text());
    if (path.IsEmpty()) return 0;  // today's pictures have no path, and none of them is meant
    // Only a path was stored, so the picture is one that an earlier record added under the same
    // path.
    for (auto& [id, entry] : mEntries) {
        if (entry.sourcePath != path.Text()) continue;
        ++entry.references;
        return id;
    }
    return 0;
}
