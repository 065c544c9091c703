#pragma once

#include "model/records/CtrlViewData.h"
#include "model/records/UserPictures.h"

// A control that people may give a picture of their own.
class SkinableViewData : public CtrlViewData {
public:
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    virtual bool SetPictureId(int32_t id);  // true when it changed
    int32_t GetPictureId() const { return mPicture.GetId(); }
    void ReadLegacyPictureRef(TInOut& stream, int32_t fileVersion) {
        mPicture.Take(::ReadLegacyPictureRef(stream, fileVersion));
    }

private:
    UserPictureRef mPicture;
};

// A background whose borders keep their size while the rest is stretched.
class SkinableBorderedViewData : public SkinableViewData {
public:
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    virtual void SetPictureBorders(const TRect& borders, bool update);
    void SetPictureIndex(int32_t index);

    int32_t mPictureIndex = 0;  // frame of the picture
    TRect mBorders;             // widths, not a place
};
