#pragma once

#include "model/parameters/TParamUnitsParams.h"
#include "model/records/ViewParams.h"

// Zoom and scroll of one axis, in cells or values. What is shown follows from these, the table and the view's size.
struct TAxisRange {
    int32_t mAutoFit = 1;
    float mPos = 0;
    float mAlign = 0.5f;  // where on the axis the position sits, 0..1
    float mRange = 1e8f;

    void Read(TInOut& stream);
    void Write(TInOut& stream) const;
};

// Lines at up to four distances, each a multiple of the unit.
struct TGridParams {
    int32_t mEnabled = 0;
    float mBasis = 1, mOrigin = 0, mScale = 1;  // the scale comes from the view
    int32_t mDivisions[4] = {1, 2, 4, 8};
    bool mChanged = true;

    void Read(TInOut& stream);
    void Write(TInOut& stream) const;
    float GetStep(int32_t level) const { return level >= 0 && level < 4 ? mDivisions[level] * mBasis * mScale : 0; }
    void SetDivisions(int32_t level, int32_t n);
    void SetBasis(float basis);
    void SetEnabled(bool on);
};

// How tables and waveforms are shown.
class TWaveformViewParams : public TCtrlViewParams {
public:
    enum MouseMode : int32_t { kDraw = 1, kSelect = 2, kControl = 6 };
    enum GraphType : int32_t { kPixels, kLines, kFilledLines, kColourField, kManyLines, kFilled };

    explicit TWaveformViewParams(TSModul* module);
    void Write(TInOut& stream) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    int32_t GetAxisTextWidth() const override;
    virtual TGridParams& GetSecondGrid() { return mGridValue; }
    bool Is2DGraphType() const { return mGraphType == kColourField || mGraphType == kManyLines; }

    int32_t mShowReadPos = 1, mShowWritePos = 1, mDisplaySwitch = 1;
    int32_t mShowHScroll = 1, mShowVScroll = 0, mShowPosLine = 0;
    int32_t mValueBoxShown = 0, mValueBoxMode = 2;
    int32_t mSpareWords[2] = {};
    int32_t mSelectionOn = 1;
    int32_t mMouseMode = kControl;
    int32_t mGraphType = kLines, mPrevGraphType = kManyLines;
    TParamUnitsParams mUnits;
    TGridParams mGridX, mGridValue;
    TAxisRange mRangeX, mRangeValue;
};

class TArrayViewParams : public TWaveformViewParams {
public:
    explicit TArrayViewParams(TSModul* module);
    ~TArrayViewParams() override;
    void Write(TInOut& stream) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    TGridParams& GetSecondGrid() override { return Is2DGraphType() ? mGridY : mGridValue; }

    int32_t mQuantizeDraw = 1;
    int32_t mTableWord = 0;
    TGridParams mGridY;
    TAxisRange mRangeY;
};

class EventArrayViewData : public CtrlViewWithParamsData<TArrayViewParams> {
public:
    EventArrayViewData() { mCtrlWidth = 200, mCtrlHeight = 104; }
};
class AudioArrayViewData : public EventArrayViewData {};
