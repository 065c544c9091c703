/*
 * Stores and loads the picture, frame index and borders of a control's background, and asks for a
 * new layout when one of them changes.
 */
#include "model/records/SkinableViewData.h"

#include <algorithm>

#include "model/records/PanelLayout.h"
#include "tools/TInOut.h"

bool SkinableViewData::SetPictureId(int32_t id) {
    if (!mPicture.Set(id)) return false;
    Update(kLayout);
    return true;
}

void SkinableViewData::Read(TInOut& stream, int32_t fileVersion) {
    CtrlViewData::Read(stream, fileVersion);
    // Older records hold no picture, so a former one must not survive the reading.
    mPicture.Take(0);
    if (mVersion > 5 && fileVersion > 360) mPicture.Take(ReadPictureRef(stream));
}

void SkinableViewData::Write(TInOut& stream) {
    CtrlViewData::Write(stream);
    WritePictureRef(stream, mPicture.GetId());
}

void SkinableBorderedViewData::Read(TInOut& stream, int32_t fileVersion) {
    SkinableViewData::Read(stream, fileVersion);
    if (mVersion > 5) stream.ReadInt32(mPictureIndex).ReadRect(mBorders);
    constexpr int32_t kWidest = 100000;  // far from where sums overflow
    // Borders from a file are limited before anything adds them up.
    for (int32_t* border : {&mBorders.left, &mBorders.top, &mBorders.right, &mBorders.bottom})
        *border = std::clamp(*border, -kWidest, kWidest);
}

void SkinableBorderedViewData::Write(TInOut& stream) {
    SkinableViewData::Write(stream);
    stream.WriteInt32(mPictureIndex).WriteRect(mBorders);
}

void SkinableBorderedViewData::SetPictureBorders(const TRect& borders, bool update) {
    if (borders == mBorders) return;
    {
        // The scope ends before Update, so a stack's contents have already moved with the new
        // borders when the layout is asked for.
        const MarginsChange margins(*this);
        mBorders = borders;
    }
    if (update) Update(kLayout);
}

void SkinableBorderedViewData::SetPictureIndex(int32_t index) {
    if (index == mPictureIndex) return;
    mPictureIndex = index;
    Update(kLayout);
}
