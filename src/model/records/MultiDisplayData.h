#pragma once

#include <vector>

#include "model/records/CtrlData.h"
#include "model/records/SkinableViewData.h"

class MultiDisplayViewData : public SkinableBorderedViewData {
public:
    MultiDisplayViewData();
    void SetOwner(TSModul* module, int32_t panel) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;

    uint32_t mBackColour = 0xFFFFFFFF;  // ARGB
};

// What a Multi Display or Poly Display draws: any number of objects, or one per voice. Event handlers write into them.
class MultiDisplayData : public CtrlData<MultiDisplayViewData> {
public:
    static constexpr int32_t kNoType = -128;

    struct Object {
        int32_t mType = kNoType;
        float mX1 = 0, mY1 = 0, mX2 = 0, mY2 = 0;
        uint32_t mColour = 0xFF000000;  // ARGB
    };

    explicit MultiDisplayData(TSModul* module);
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    int32_t GetFormatVersion() const override { return 9; }
    void OnInputWired(int32_t handlerId, bool wired) override;
    void OnInputUnfed(int32_t handlerId);  // what it set on the objects falls back
    void OnVoiceCountChanged(int32_t voices) override;

    int32_t GetObjectCount() const { return mObjectCount; }
    Object* GetObject(int32_t index) { return index >= 0 && index < GetObjectCount() ? &mObjects[index] : nullptr; }
    void SetObjectCount(int32_t count);  // what the objects look like stays, since nothing tells it again
    void SetDisplayPictureId(int32_t id);
    int32_t GetDisplayPictureId() const { return mPicture.GetId(); }

    bool mIsMulti;
    bool mCentreAligned = false;  // (X1, Y1) is an object's centre
    // Inputs that set all objects at once. For a Multi Display only.
    bool mIgnoreObjectIndex, mIgnoreColourIndex, mIgnoreAlphaIndex;
    int32_t mCommonType = kNoType;
    int16_t mCommonRed = 0, mCommonGreen = 0, mCommonBlue = 0, mCommonAlpha = 255;
    bool mWiredInputs[4] = {};  // XO, XR, YO, YR

private:
    void TakeCommonLook(Object& object) const;

    std::vector<Object> mObjects;  // those beyond the count come back with it
    int32_t mObjectCount;
    UserPictureRef mPicture;
};
