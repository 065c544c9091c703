/*
 * Holds at most one picture and remembers the kind, number and colours under which it was taken,
 * because the release must name the same ones. The setters pass through SetTarget, which gives the
 * old picture back when any of these differ, and then take the new one.
 */
#include "views/pictures/ViewPictureHandle.h"

bool ViewPictureHandle::SetTarget(int32_t kind, uint32_t id, uint32_t colour1, uint32_t colour2,
                                  KalvoroPictureManager* manager) {
    if (kind == mKind && id == mId && colour1 == mColour1 && colour2 == mColour2) return false;
    // Must come before the assignments: Release reads the old kind, number and colours.
    Release(manager);
    mKind = kind;
    mId = id;
    mColour1 = colour1;
    mColour2 = colour2;
    return true;
}

bool ViewPictureHandle::SetBuiltIn(uint32_t id, KalvoroPictureManager* manager) {
    const bool changed = SetTarget(kBuiltIn, id, 0, 0, manager);
    // A picture already held isn't taken twice. If none was held for this target, the next call
    // tries again, though it answers false.
    if (!mPicture && manager && id) mPicture = manager->Acquire(id);
    return changed;
}

bool ViewPictureHandle::SetColoured(uint32_t id, uint32_t colour1, uint32_t colour2, KalvoroPictureManager* manager) {
    const bool changed = SetTarget(kColoured, id, colour1, colour2, manager);
    if (!mPicture && manager && id) mPicture = manager->GetProcessedPicture(id, colour1, colour2);
    return changed;
}

bool ViewPictureHandle::SetUser(uint32_t id, KalvoroPictureManager* manager) {
    bool changed = SetTarget(kUser, id, 0, 0, manager);
    if (!id || !manager) return changed;
    // The number may show another picture by now.
    Picture* const former = mPicture;
    // Taken before the former one is released, so that an unchanged picture isn't without a holder
    // in between. After a change of target `former` is null, as SetTarget has released it.
    mPicture = manager->AcquireUserPicture(static_cast<int32_t>(id));
    if (former) manager->ReleaseUserPicture(static_cast<int32_t>(id));
    return changed || mPicture != former;
}

void ViewPictureHandle::Release(KalvoroPictureManager* manager) {
    if (manager && mPicture) {
        if (mKind == kBuiltIn) manager->PictureManager::Release(mId);
        if (mKind == kColoured) manager->ReleaseProcessedPicture(mId, mColour1, mColour2);
        if (mKind == kUser) manager->ReleaseUserPicture(static_cast<int32_t>(mId));
    }
    mPicture = nullptr;
}
