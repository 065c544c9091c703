/*
 * Holds the objects a display draws, with their number, their picture and the switches that make
 * them alike. A multi display has a count of its own, stored in the file, while other displays
 * follow the instrument's voices. mObjectCount tells how many objects are in use; the vector may
 * be longer, as it doesn't shrink. The audio thread writes into the objects, so SetObjectCount
 * replaces the vector under the ensemble's lock.
 */
#include "model/records/MultiDisplayData.h"

#include <algorithm>
#include <mutex>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "tools/TInOut.h"

MultiDisplayViewData::MultiDisplayViewData() { mCtrlWidth = mCtrlHeight = 150; }

void MultiDisplayViewData::SetOwner(TSModul* module, int32_t panel) {
    SkinableBorderedViewData::SetOwner(module, panel);
    constexpr int32_t kGraphBackground = 27;  // among the instrument's colours
    // The colour is copied, so later changes of the instrument's colour don't reach it from here.
    // Read replaces it with the stored one.
    if (module->mpInstr && module->mpInstr->mColors[kGraphBackground])
        mBackColour = *module->mpInstr->mColors[kGraphBackground];
}

void MultiDisplayViewData::Read(TInOut& stream, int32_t fileVersion) {
    SkinableBorderedViewData::Read(stream, fileVersion);
    int32_t colour = 0;
    stream.ReadInt32(colour);
    mBackColour = static_cast<uint32_t>(colour);
}

void MultiDisplayViewData::Write(TInOut& stream) {
    SkinableBorderedViewData::Write(stream);
    stream.WriteInt32(static_cast<int32_t>(mBackColour));
}

// Members are initialised in the order the class declares them, so mIsMulti must be declared
// before those that use it, and mObjects before mObjectCount.
MultiDisplayData::MultiDisplayData(TSModul* module)
    : CtrlData(module),
      mIsMulti(module->mType == ModuleType::kMultiDisplay),
      mIgnoreObjectIndex(mIsMulti),
      mIgnoreColourIndex(mIsMulti),
      mIgnoreAlphaIndex(mIsMulti),
      mObjects(mIsMulti          ? 10
               : module->mpInstr ? module->mpInstr->GetVoices()
                                 : 1),
      mObjectCount(static_cast<int32_t>(mObjects.size())) {}

void MultiDisplayData::Read(TInOut& stream, int32_t fileVersion) {
    ReadRecords(stream, fileVersion);
    const int32_t count = ReadCount(stream, 0, 1000000);
    mPicture.Take(ReadPictureRef(stream));
    int8_t flags[4] = {};
    stream.ReadInt8(flags[0]);
    // What follows the first flag depends on the format. Up to 6 it is four unused integers, in 7
    // these and then three flags, in 8 the flags and one unused byte, and from 9 on the flags
    // alone.
    for (int32_t i = 0, ignored = 0; i < 4 && mFormatVersion <= 7; ++i) stream.ReadInt32(ignored);
    for (int32_t i = 1; i < 4 && mFormatVersion >= 7; ++i) stream.ReadInt8(flags[i]);
    if (int8_t ignored = 0; mFormatVersion == 8) stream.ReadInt8(ignored);
    mCentreAligned = flags[0];
    mIgnoreObjectIndex = mIsMulti && flags[1];
    mIgnoreColourIndex = mIsMulti && flags[2];
    mIgnoreAlphaIndex = mIsMulti && flags[3];
    // Comes after the switches, because objects added here take their common look by them. The
    // stored count is read in either case but used for a multi display only.
    SetObjectCount(mIsMulti ? count : mpModule->mpInstr->GetVoices());
}

void MultiDisplayData::Write(TInOut& stream) {
    WriteRecords(stream);
    stream.WriteInt32(GetObjectCount());
    WritePictureRef(stream, mPicture.GetId());
    for (bool flag : {mCentreAligned, mIgnoreObjectIndex, mIgnoreColourIndex, mIgnoreAlphaIndex})
        stream.WriteInt8(flag);
}

void MultiDisplayData::OnInputWired(int32_t handlerId, bool wired) {
    if (handlerId < HandlerId::kDisplayXOrigin || handlerId > HandlerId::kDisplayYRange) return;
    // The ids from X origin to Y range must be consecutive, since the distance from the first is
    // the index.
    mWiredInputs[handlerId - HandlerId::kDisplayXOrigin] = wired;
    mpModule->RefreshProperties();
}

void MultiDisplayData::OnInputUnfed(int32_t handlerId) {
    // Goes over the whole vector, also past mObjectCount, so objects put back into use later don't
    // bring old values along.
    for (Object& object : mObjects) {
        switch (handlerId) {
            case HandlerId::kDisplayObject: object.mType = mCommonType = 0; break;
            case HandlerId::kDisplayX1: object.mX1 = 0; break;
            case HandlerId::kDisplayY1: object.mY1 = 0; break;
            case HandlerId::kDisplayX2: object.mX2 = 0; break;
            case HandlerId::kDisplayY2: object.mY2 = 0; break;
            case HandlerId::kDisplayRed: object.mColour &= 0xFF00FFFF, mCommonRed = 0; break;
            case HandlerId::kDisplayGreen: object.mColour &= 0xFFFF00FF, mCommonGreen = 0; break;
            case HandlerId::kDisplayBlue: object.mColour &= 0xFFFFFF00, mCommonBlue = 0; break;
            case HandlerId::kDisplayAlpha: object.mColour |= 0xFF000000, mCommonAlpha = 255; break;  // it can be seen
        }
    }
}

void MultiDisplayData::OnVoiceCountChanged(int32_t voices) {
    if (!mIsMulti) SetObjectCount(voices);
}

// Where an input ignores the index, all objects are alike.
void MultiDisplayData::TakeCommonLook(Object& object) const {
    const Object& other = mObjects.front();
    // With only the colour index ignored, 0x80112233 next to a first object of 0xFF445566 becomes
    // 0x80445566: the colour is shared and the alpha stays its own.
    const uint32_t common = (mIgnoreColourIndex ? 0xFFFFFF : 0) | (mIgnoreAlphaIndex ? 0xFF000000 : 0);
    if (mIgnoreObjectIndex) object.mType = other.mType;
    object.mColour = (object.mColour & ~common) | (other.mColour & common);
}

void MultiDisplayData::SetObjectCount(int32_t count) {
    if (count < 1 || count == mObjectCount) return;
    // Allocated before the lock is taken, and the old vector is freed after it is released, so the
    // audio thread waits for neither. Going from 10 objects to 4 still allocates 10.
    std::vector<Object> objects(std::max<size_t>(count, mObjects.size()));
    {
        std::lock_guard guard(mpModule->mpEnsemble->mLock);  // the audio thread writes into them
        // Copied under the lock; otherwise a value written between copy and swap would be lost.
        std::ranges::copy(mObjects, objects.begin());
        mObjects.swap(objects);
        // Runs only when the count grows, and gives the newly used objects the look of the first.
        // The count is raised after that.
        for (int32_t i = mObjectCount; i < count; ++i) TakeCommonLook(mObjects[i]);
        mObjectCount = count;
    }
    mpModule->RefreshPanelViews(kRefreshContent);
}

void MultiDisplayData::SetDisplayPictureId(int32_t id) {
    if (mPicture.Set(id)) mpModule->RefreshPanelViews(kRefreshContent);
}
