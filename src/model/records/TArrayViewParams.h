#pragma once

#include "model/parameters/TParamUnitsParams.h"
#include "model/records/ViewParams.h"

// Zoom and scroll of one axis, in cells or values. What is shown follows from these, the table and the view's size.
struct TAxisRange {
    static constexpr float kNoRange = 1e8f;  // none was asked for yet

    int32_t mAutoFit = 1;
    float mPos = 0;
    float mAlign = 0.5f;  // where on the axis the position sits, 0..1
    float mRange = kNoRange;

    bool operator==(const TAxisRange&) const = default;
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

    static constexpr int32_t kNumLevels = 4;
    static constexpr double kLeastSpacing = 4;  // pixels between lines that are shown
    bool IsLevelVisible(int32_t level, double pixelsPerUnit) const;
    int32_t FinestVisibleLevel(double pixelsPerUnit) const;  // -1: none, or the grid is off
    double FloorLine(int32_t level, double value) const;
    double NextLine(int32_t level, double value) const { return FloorLine(level, value) + GetStep(level); }
};

// Columns or rows of a table.
struct TableSpan {
    int32_t start = 0, length = 0;

    bool operator==(const TableSpan&) const = default;
    int32_t GetEnd() const { return start + length; }
    TableSpan Within(int32_t size) const;
};

// How tables and waveforms are shown.
class TWaveformViewParams : public TCtrlViewParams {
public:
    enum MouseMode : int32_t { kDraw = 1, kSelect, kAdd, kRotate, kScale, kControl = 6 };
    enum GraphType : int32_t { kPixels, kLines, kFilledLines, kColourField, kManyLines, kFilled };

    explicit TWaveformViewParams(TSModul* module);
    void Write(TInOut& stream) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    int32_t GetAxisTextWidth() const override;
    virtual TGridParams& GetSecondGrid() { return mGridValue; }
    bool Is2DGraphType() const { return mGraphType == kColourField || mGraphType == kManyLines; }
    bool IsSelectionActive() const { return mSelectionOn && mMouseMode != kDraw && mMouseMode != kControl; }

    void SetMouseMode(int32_t mode);
    void SetGraphType(int32_t type);
    void SetShowHScrollBar(bool on) { SetLayoutSwitch(mShowHScroll, on); }
    void SetShowVScrollBar(bool on) { SetLayoutSwitch(mShowVScroll, on); }
    void SetShowPosLine(bool on) { SetLayoutSwitch(mShowPosLine, on); }  // the ruler
    void ToggleOption(int32_t& field);                                   // of this object
    void MarkGridsDirty();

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
    TableSpan mSelX, mSelY;  // these three aren't saved
    bool mSnapSelection = true;

private:
    void SetLayoutSwitch(int32_t& field, bool on);
};

class TArrayViewParams : public TWaveformViewParams {
public:
    explicit TArrayViewParams(TSModul* module);
    ~TArrayViewParams() override;
    void Write(TInOut& stream) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    TGridParams& GetSecondGrid() override { return Is2DGraphType() ? mGridY : mGridValue; }
    int32_t GetAxisTextWidth() const override;

    void ToggleMouseMode();  // select, draw, control
    // Only while selecting; what lies outside the table is cut off.
    void SetSelectionX(TableSpan span);
    void SetSelectionY(TableSpan span);
    void StepRow(int32_t by);  // of the graphs that show one; round the table

    int32_t mQuantizeDraw = 1;
    int32_t mTableWord = 0;
    float m2DDrawValue = 0;
    TGridParams mGridY;
    TAxisRange mRangeY;
};

class EventArrayViewData : public CtrlViewWithParamsData<TArrayViewParams> {
public:
    EventArrayViewData() { mCtrlWidth = 384, mCtrlHeight = 128; }
};
class AudioArrayViewData : public EventArrayViewData {};
