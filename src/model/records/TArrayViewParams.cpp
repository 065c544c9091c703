/*
 * Holds how waveforms and tables are displayed: axis ranges, grids, mouse mode, graph type and
 * selection. Setters correct their input, mark the object as changed and mostly notify the views,
 * which do the drawing. Reading and writing go through the fields in one fixed order, base class
 * first, so a change to one side needs the same change to the other. Values from a file are
 * checked on the way in, because the grid and range arithmetic builds on them.
 */
#include "model/records/TArrayViewParams.h"

#include <algorithm>
#include <cmath>

#include "media/tables/TRealArray.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TInOut.h"

static void ReadFinite(TInOut& stream, float& value) {
    float read = value;
    stream.ReadFloat(read);
    // NaN and infinity are dropped, and the value stays as it was.
    if (std::isfinite(read)) value = read;
}

void TAxisRange::Read(TInOut& stream) {
    int32_t ignored = 0;
    // Two words of the layout are skipped here, and Write fills them with 0 to keep the places of
    // the rest.
    stream.ReadInt32(mAutoFit).ReadInt32(ignored);
    ReadFinite(stream, mPos);
    ReadFinite(stream, mAlign);
    stream.ReadInt32(ignored);
    ReadFinite(stream, mRange);
    mAlign = std::clamp(mAlign, 0.0f, 1.0f);
}

void TAxisRange::Write(TInOut& stream) const {
    stream.WriteInt32(mAutoFit).WriteInt32(0).WriteFloat(mPos).WriteFloat(mAlign).WriteInt32(0).WriteFloat(mRange);
}

void TGridParams::Read(TInOut& stream) {
    stream.ReadInt32(mEnabled);
    ReadFinite(stream, mBasis);
    ReadFinite(stream, mOrigin);
    mBasis = std::max(mBasis, 0.0f);
    const int32_t levels = ReadCount(stream, 0, 4);
    // With fewer than four levels in the file, the remaining divisions keep their values.
    for (int32_t i = 0; i < levels; ++i) stream.ReadInt32(mDivisions[i]);
    mChanged = true;
}

void TGridParams::Write(TInOut& stream) const {
    stream.WriteInt32(mEnabled).WriteFloat(mBasis).WriteFloat(mOrigin).WriteInt32(4);
    for (int32_t n : mDivisions) stream.WriteInt32(n);
}

bool TGridParams::IsLevelVisible(int32_t level, double pixelsPerUnit) const {
    // At 3 pixels per unit a step of 1 gives 3 pixels and is hidden, while a step of 2 gives 6 and
    // is shown. Steps of zero or less fail as well.
    const double spacing = GetStep(level) * pixelsPerUnit;
    return spacing >= kLeastSpacing && std::isfinite(spacing);
}

int32_t TGridParams::FinestVisibleLevel(double pixelsPerUnit) const {
    int32_t finest = -1;
    for (int32_t level = 0; mEnabled && level < kNumLevels; ++level)
        if (IsLevelVisible(level, pixelsPerUnit) && (finest < 0 || GetStep(level) < GetStep(finest))) finest = level;
    return finest;
}

double TGridParams::FloorLine(int32_t level, double value) const {
    const double step = GetStep(level);
    // With origin 1 and step 4, the value 10 gives 9 and the value -2 gives -3. A step of 0, also
    // from a bad level, must not be divided by.
    return step > 0 ? mOrigin + std::floor((value - mOrigin) / step) * step : 0;
}

TableSpan TableSpan::Within(int32_t size) const {
    const int32_t first = std::clamp(start, 0, size);
    // Of 10 columns, start 7 and length 5 leave {7, 3}, and start -2 and length 5 leave {0, 3}.
    // The sum is taken in 64 bits so it can't overflow, and a negative length ends up as 0. The
    // size must not be negative.
    return {first, static_cast<int32_t>(std::clamp<int64_t>(int64_t{start} + length, first, size)) - first};
}

// ---- Waveforms

TWaveformViewParams::TWaveformViewParams(TSModul* module) : TCtrlViewParams(module) {
    mUnits.SetUnitLength(static_cast<float>(module->mpEnsemble->mSampleRate));
    // The horizontal grid gets 1, 10, 100 and 1000 in place of the default divisions.
    for (int32_t i = 0, n = 1; i < 4; ++i, n *= 10) mGridX.mDivisions[i] = n;
}

int32_t TWaveformViewParams::GetAxisTextWidth() const {
    switch (mUnits.GetUnitKind()) {
        case TParamUnitsParams::kInteger: return 28;
        case TParamUnitsParams::kFraction: return 24;
        case TParamUnitsParams::kMilliseconds: return 48;
        case TParamUnitsParams::kNoteName: return 12;
        default: return 32;
    }
}

void TWaveformViewParams::SetMouseMode(int32_t mode) {
    // An unknown mode becomes kDraw here, whereas Read turns it into kControl.
    mode = mode >= kDraw && mode <= kControl ? mode : kDraw;
    if (mode == mMouseMode) return;
    mMouseMode = mode;
    MarkChanged();
    NotifyViews(kRefreshContent);
}

void TWaveformViewParams::SetGraphType(int32_t type) {
    if (type == mGraphType) return;
    const int32_t former = mGraphType;
    const bool was2D = Is2DGraphType();
    mGraphType = type >= kPixels && type <= kFilled ? type : kPixels;
    // Only a step between 2D and other types is remembered. Going from kLines to kColourField
    // stores kLines, and going on to kManyLines leaves that in place.
    if (was2D != Is2DGraphType()) mPrevGraphType = former;
    MarkChanged();
    NotifyViews(kRefreshContent);
}

void TWaveformViewParams::SetLayoutSwitch(int32_t& field, bool on) {
    // Fields are compared as truth values, since Read may leave a 2 or a 4 in them.
    if (on == !!field) return;
    field = on;
    MarkChanged();
    NotifyViews(kRefreshLayout);
}

void TWaveformViewParams::ToggleOption(int32_t& field) {
    field = !field;
    MarkChanged();
}

void TWaveformViewParams::MarkGridsDirty() {
    mGridX.mChanged = mGridValue.mChanged = true;
    NotifyViews(kRefreshContent);
}

void TWaveformViewParams::Write(TInOut& stream) {
    TCtrlViewParams::Write(stream);
    // This order is the one that Read expects from version 309 on.
    for (int32_t word :
         {mShowReadPos, mShowWritePos, mDisplaySwitch, mShowHScroll, mShowVScroll, mShowPosLine, mSpareWords[0],
          mValueBoxShown, mSpareWords[1], mValueBoxMode, mSelectionOn, mMouseMode, mGraphType})
        stream.WriteInt32(word);
    mUnits.Write(stream);
    mGridX.Write(stream);
    mGridValue.Write(stream);
    mRangeX.Write(stream);
    mRangeValue.Write(stream);
}

void TWaveformViewParams::Read(TInOut& stream, int32_t fileVersion) {
    TCtrlViewParams::Read(stream, fileVersion);
    stream.ReadInt32(mShowReadPos).ReadInt32(mShowWritePos);
    if (fileVersion >= 265) {
        stream.ReadInt32(mDisplaySwitch).ReadInt32(mShowHScroll).ReadInt32(mShowVScroll);
    } else {
        // Before version 265 one word held three switches as bits.
        int32_t bits = 0;
        stream.ReadInt32(bits);
        mDisplaySwitch = bits & 1;
        mShowHScroll = bits & 2;
        mShowVScroll = bits & 4;
    }
    // Older files lack these five words, and the fields keep their present values.
    if (fileVersion >= 309)
        stream.ReadInt32(mShowPosLine)
            .ReadInt32(mSpareWords[0])
            .ReadInt32(mValueBoxShown)
            .ReadInt32(mSpareWords[1])
            .ReadInt32(mValueBoxMode);
    stream.ReadInt32(mSelectionOn).ReadInt32(mMouseMode).ReadInt32(mGraphType);
    if (mMouseMode < 1 || mMouseMode > 6) mMouseMode = kControl;
    mGraphType = std::clamp(mGraphType, 0, 5);
    mUnits.Read(stream);
    mGridX.Read(stream);
    mGridValue.Read(stream);
    mRangeX.Read(stream);
    mRangeValue.Read(stream);
}

// ---- Tables

TArrayViewParams::TArrayViewParams(TSModul* module) : TWaveformViewParams(module) {
    mShowVScroll = mValueBoxShown = 1;
    // The module points back to this object until the destructor clears the pointer, so the module
    // must outlive it.
    module->mpArrayViewParams = this;
}

TArrayViewParams::~TArrayViewParams() { mModule->mpArrayViewParams = nullptr; }

int32_t TArrayViewParams::GetAxisTextWidth() const {
    if (!mModule->mpTable) return 32;
    // The table's own units count here, not mUnits.
    switch (mModule->mpTable->unitsX.GetUnitKind()) {
        case TParamUnitsParams::kInteger:
        case TParamUnitsParams::kFraction: return 24;
        case TParamUnitsParams::kMilliseconds: return 40;
        case TParamUnitsParams::kNoteName: return 20;
        default: return 32;
    }
}

void TArrayViewParams::ToggleMouseMode() {
    // Adding, rotating and scaling lead to kSelect too.
    SetMouseMode(mMouseMode == kSelect ? kDraw : mMouseMode == kDraw ? kControl : kSelect);
}

void TArrayViewParams::SetSelectionX(TableSpan span) {
    if (mMouseMode == kSelect && mModule->mpTable) mSelX = span.Within(mModule->mpTable->sizeX);
}

void TArrayViewParams::SetSelectionY(TableSpan span) {
    if (mMouseMode == kSelect && mModule->mpTable) mSelY = span.Within(mModule->mpTable->sizeY);
}

void TArrayViewParams::StepRow(int32_t by) {
    const float rows = mModule->mpTable ? static_cast<float>(mModule->mpTable->sizeY) : 1;
    const float row = std::trunc(mRangeY.mPos) + static_cast<float>(by);
    // With 8 rows, a step of 1 from row 7 gives 0, and a step of -1 from row 0 gives 7. Larger
    // steps don't carry over: 5 from row 6 also gives 0. Without a table there is one row, and the
    // result is 0.
    mRangeY.mPos = row < 0 ? rows - 1 : row < rows ? row : 0;
    MarkChanged();
}

void TArrayViewParams::Write(TInOut& stream) {
    TWaveformViewParams::Write(stream);
    stream.WriteInt32(mQuantizeDraw).WriteInt32(mTableWord);
    mGridY.Write(stream);
    mRangeY.Write(stream);
}

void TArrayViewParams::Read(TInOut& stream, int32_t fileVersion) {
    TWaveformViewParams::Read(stream, fileVersion);
    stream.ReadInt32(mQuantizeDraw).ReadInt32(mTableWord);
    mGridY.Read(stream);
    mRangeY.Read(stream);
}
