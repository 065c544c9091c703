#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "uia/Picture.h"

class TInOut;

// The pictures that people load to skin their panels. Each has a number, 0 is none, and lives as long as somebody
// refers to it. A stream carries every picture once, with the first reference to it. GUI thread only.
class UserPictures {
public:
    struct Entry {
        std::unique_ptr<ZA::UIA::Picture> picture;
        std::string name;        // as people see it
        std::string sourcePath;  // old files find their pictures by it
        int32_t references = 1;
    };

    int32_t Add(std::unique_ptr<ZA::UIA::Picture> picture, std::string name,
                std::string sourcePath = {});  // with one reference
    ZA::UIA::Picture* Acquire(int32_t id);     // null when there is no such picture
    void Release(int32_t id);
    Entry* Find(int32_t id);
    const std::map<int32_t, Entry>& GetAll() const { return mEntries; }

    void ResetStreamTable() { mStreamTable.clear(); }  // before each stream
    void WriteRef(TInOut& stream, int32_t id);
    // Both return the picture's number in this process, with one reference held; 0 when there is none.
    int32_t ReadRef(TInOut& stream);
    int32_t ReadLegacyRef(TInOut& stream, int32_t fileVersion);

private:
    int32_t FindEqual(const ZA::UIA::Picture& picture, const std::string& name) const;
    int32_t AddOrShare(std::unique_ptr<ZA::UIA::Picture> picture, std::string name);

    std::map<int32_t, Entry> mEntries;
    std::map<int32_t, int32_t> mStreamTable;  // a number in the stream, and here
    int32_t mLastId = 0;
};

UserPictures& GetUserPictures();
std::string GetPictureNameFromPath(std::string path);  // "C:\skins\knob.tga" is "knob"

inline void ReleaseUserPicture(int32_t id) { GetUserPictures().Release(id); }
inline void WritePictureRef(TInOut& stream, int32_t id) { GetUserPictures().WriteRef(stream, id); }
inline int32_t ReadPictureRef(TInOut& stream) { return GetUserPictures().ReadRef(stream); }
inline int32_t ReadLegacyPictureRef(TInOut& stream, int32_t fileVersion) {
    return GetUserPictures().ReadLegacyRef(stream, fileVersion);
}

// Holds one reference.
class UserPictureRef {
public:
    UserPictureRef() = default;
    ~UserPictureRef() { ReleaseUserPicture(mId); }
    UserPictureRef(const UserPictureRef&) = delete;
    UserPictureRef& operator=(const UserPictureRef&) = delete;

    int32_t GetId() const { return mId; }
    bool Set(int32_t id) {  // true when it changed
        if (id == mId) return false;
        GetUserPictures().Acquire(id);
        Take(id);
        return true;
    }
    void Take(int32_t id) {  // a reference that is held already
        ReleaseUserPicture(mId);
        mId = id;
    }

private:
    int32_t mId = 0;
};
