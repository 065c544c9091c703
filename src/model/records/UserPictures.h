#pragma once

#include <cstdint>

class TInOut;

// The pictures that people load to skin their panels, by number and with a count of references; 0 is none. A stream
// carries each picture once, with the first reference to it.
void AcquireUserPicture(int32_t id);
void ReleaseUserPicture(int32_t id);
void WritePictureRef(TInOut& stream, int32_t id);
// Both return the picture's number in this process, with one reference held.
int32_t ReadPictureRef(TInOut& stream);
int32_t ReadLegacyPictureRef(TInOut& stream, int32_t fileVersion);
void ResetStreamPictureTable();    // before each stream

// Holds one reference.
class UserPictureRef {
public:
    UserPictureRef() = default;
    ~UserPictureRef() { ReleaseUserPicture(mId); }
    UserPictureRef(const UserPictureRef&) = delete;
    UserPictureRef& operator=(const UserPictureRef&) = delete;

    int32_t GetId() const { return mId; }
    bool Set(int32_t id) {    // true when it changed
        if (id == mId) return false;
        AcquireUserPicture(id);
        Take(id);
        return true;
    }
    void Take(int32_t id) {    // a reference that is held already
        ReleaseUserPicture(mId);
        mId = id;
    }

private:
    int32_t mId = 0;
};
