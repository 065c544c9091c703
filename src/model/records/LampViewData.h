#pragma once

#include "model/records/SkinableViewData.h"

// The records of lamps and meters.

class LampViewBaseData : public SkinableViewData {
public:
    LampViewBaseData();
    int32_t GetSizeStyle() const override;
    void SetSizeStyle(int32_t style) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
};

class LampRGBViewData : public LampViewBaseData {};

// Its colours come from the style, up to the instrument's own; in the last one people choose them.
class LampBiViewData : public LampViewBaseData {
public:
    LampBiViewData();
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    void OnFlagsChanged(int32_t mask) override;
    void RefreshDerivedColours();

    uint32_t mOnColour, mOffColour;  // ARGB
};

class MeterViewData : public LampBiViewData {
public:
    MeterViewData();
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    void SetLampCount(int32_t count);

    int32_t mLampCount = 51;  // as stored; layouts use at most 2048
};
