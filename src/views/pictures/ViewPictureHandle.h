#pragma once

#include "views/pictures/KalvoroPictureManager.h"

// The picture that a view shows, wherever it comes from. While the manager is null nothing is held. Who sets a target
// releases it with the same manager; the setters answer whether there is something else to show.
class ViewPictureHandle {
public:
    using Picture = ZA::UIA::Picture;
    enum Kind : int32_t { kBuiltIn, kColoured, kUser };

    bool SetBuiltIn(uint32_t id, KalvoroPictureManager* manager);
    bool SetColoured(uint32_t id, uint32_t colour1, uint32_t colour2, KalvoroPictureManager* manager);
    bool SetUser(uint32_t id, KalvoroPictureManager* manager);
    void Release(KalvoroPictureManager* manager);

    int32_t GetKind() const { return mKind; }
    uint32_t GetId() const { return mId; }
    Picture* Get() const { return mPicture; }
    Picture* operator->() const { return mPicture; }
    explicit operator bool() const { return mPicture; }

private:
    bool SetTarget(int32_t kind, uint32_t id, uint32_t colour1, uint32_t colour2, KalvoroPictureManager* manager);

    int32_t mKind = kBuiltIn;
    uint32_t mId = 0;
    uint32_t mColour1 = 0, mColour2 = 0;
    Picture* mPicture = nullptr;
};
