/*
 * Shows a sound's name with its waveform below it, and marks where the module plays and records.
 * Layout computes the waveform's area before the name's, because the name then pushes the waveform
 * down; CloseEditors turns the result into a child control that is made, moved or deleted. On each
 * tick the view fetches name, buffer and colours again and moves two markers, repainting only what
 * changed. Paint lets the base class work first and then lays the markers on top. The child
 * control is null while its area is empty, so code that uses it tests for that first.
 */
#include "views/samplers/WaveformView.h"

#include <algorithm>
#include <utility>

#include "gp/Region.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/base/Clipping.h"
#include "views/Command.h"
#include "views/samplers/CtrlViewWaveformControl.h"

using ZA::GP::Region;

WaveformView::WaveformView(WaveformViewData& record) : CtrlView(record.mpModule), mRecord(record) {
    mLaidOutLate = true;
    mSmallControlShift = 0;
}

// ---- Layout: one frame around the name and, below it, the waveform

int32_t WaveformView::GetInnerWidth() const {
    // The bar needs room only while the picture is shown: a width of 200, if kLargestSide allows
    // it, becomes 213 with a vertical bar and stays 200 without.
    const bool hasBar = mRecord.mVerticalScrollbar && !mRecord.GetPictureHidden();
    return std::clamp(mRecord.mCtrlWidth, 0, kLargestSide) + (hasBar ? kBarSpace : 0);
}

// Places the waveform as if there were no name. LayoutValueArea moves it down afterwards, so this
// must run first and afresh for each layout, or the shift would add up.
void WaveformView::LayoutControlArea() {
    const bool isBelowSmallLabel = GetSizeStyle() == kSmall && !(GetFlags() & CtrlViewData::kLabelHidden);
    const int32_t height =
        std::clamp(mRecord.mCtrlHeight, 0, kLargestSide) + (mRecord.mHorizontalScrollbar ? kBarSpace : 0);
    mControlArea = {0, 0, GetInnerWidth(), height};
    mControlArea.Offset({kSunkenFrame, isBelowSmallLabel ? 2 * kSunkenFrame : kSunkenFrame});
}

void WaveformView::LayoutValueArea() {
    const bool isSmall = GetSizeStyle() == kSmall;
    const int32_t top = isSmall && !(GetFlags() & CtrlViewData::kLabelHidden) ? 2 * kSunkenFrame : kSunkenFrame;
    mValueArea = {kSunkenFrame, top, kSunkenFrame + GetInnerWidth(), top + (isSmall ? 8 : 11)};
    // The extra 1 keeps a line free between name and waveform, so the shift is 9 in the small
    // style and 12 otherwise. An empty area stays where it is, so that it remains empty.
    if (!mControlArea.IsEmpty()) mControlArea.OffsetVertical(mValueArea.GetHeight() + 1);
}

void WaveformView::LayoutUnionArea() {
    const TRect both = mControlArea.United(mValueArea);
    // Both areas already start inside the frame, so the frame's width is added only at the right
    // and bottom.
    mUnionArea = both.IsEmpty() ? TRect{} : TRect{0, 0, both.right + kSunkenFrame, both.bottom + kSunkenFrame};
}

void WaveformView::CloseEditors() {
    CtrlView::CloseEditors();
    PlaceWaveform();
}

// Brings the child control into line with mControlArea, so the layout must be done by then.
// Without a form inside there is nowhere to put the control, and nothing happens.
void WaveformView::PlaceWaveform() {
    constexpr int32_t kWaveformId = 1;
    if (!mSubForm) return;
    if (mControlArea.IsEmpty()) {
        // The pointer is cleared before the control is deleted by its id, so nothing can reach the
        // deleted control through it.
        if (std::exchange(mpWaveform, nullptr)) mSubForm->DeleteControl(kWaveformId);
        return;
    }
    if (!mpWaveform) {
        mpWaveform = new CtrlViewWaveformControl(mRecord);
        mpWaveform->SetId(kWaveformId);
        mpWaveform->SetPartsColour(0xBFFFFFFF);
        mSubForm->AddControl(mpWaveform);
    }
    using Pane = ZA::PVX::DETAIL::ScrollablePane;
    // Bars are forced on or off by the record instead of following the content, as the layout
    // reserves their space from the same switches.
    mpWaveform->SetHorizontalBarMode(mRecord.mHorizontalScrollbar ? Pane::kAlways : Pane::kNever);
    mpWaveform->SetVerticalBarMode(mRecord.mVerticalScrollbar ? Pane::kAlways : Pane::kNever);
    mpWaveform->SetRect(mControlArea);
}

// ---- Following the module

void WaveformView::OnValueChanged() {
    // The control gets the current buffer first, so that the samples marked as stale belong to
    // that buffer.
    RefreshData();
    if (mpWaveform) mpWaveform->InvalidateSamples();
}

void WaveformView::RefreshData() {
    // This runs on every tick, so the name's area is repainted only when the text differs.
    if (std::string name = GetName(); name != mName) {
        mName = std::move(name);
        InvalidateArea(mValueArea);
    }
    if (!mpWaveform) return;
    mpWaveform->SetBuffer(GetBuffer());
    mpWaveform->SetBackgroundColour(GetColour(kGraphBackground));
    mpWaveform->SetWaveColour(GetColour(kGraphLine));
}

void WaveformView::OnTick() {
    RefreshData();
    if (!mpWaveform) return;
    mpWaveform->UpdatePlayPositions();
    const bool hasSound = GetBuffer();
    const auto toFrame = CtrlViewWaveformControl::ToFrame;
    // A marker becomes -1, meaning none, when there is no buffer or its position is switched off.
    MoveMarker(mPlayMarker, hasSound && mRecord.mShowPosition1 ? toFrame(mpModule->GetPlayPosition()) : -1);
    MoveMarker(mRecordMarker, hasSound && mRecord.mShowPosition2 ? toFrame(mpModule->GetRecordPosition()) : -1);
}

// Only the two columns are painted again, from the waveform's own picture.
void WaveformView::MoveMarker(int32_t& marker, int32_t frame) {
    // A negative frame gives an empty rectangle, and a line is cut to the visible part of the
    // waveform.
    const auto place = [&](int32_t at) {
        const TRect line = at < 0 ? TRect{} : mpWaveform->GetMarkerRect(at, WaveformControl::kLine);
        return ZA::PVX::GetIntersection(line, mpWaveform->GetWaveRect());
    };
    // The exchange stores the new frame and hands back the old one. Two frames that fall on the
    // same column give equal rectangles and cause no repaint. Going from frame 100 to -1 leaves
    // the second rectangle empty, so only the old line is erased.
    const TRect former = place(std::exchange(marker, frame)), present = place(frame);
    if (former == present) return;
    InvalidateArea(former);
    InvalidateArea(present);
}

// ---- Drawing

bool WaveformView::GetOpaqueRegion(Region& region) {
    const TRect both = mControlArea.United(mValueArea);
    region = ToForm(both);
    return !both.IsEmpty();
}

bool WaveformView::GetUpdateRegion(Region& region, uint32_t flags) {
    // Samples are marked as stale before the base class works out what to repaint.
    if (flags & kRefreshTape && mpWaveform) mpWaveform->InvalidateSamples();
    return CtrlView::GetUpdateRegion(region, flags);
}

void WaveformView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    // The label is drawn before this test because it isn't part of mUnionArea.
    if (!mUnionArea.Intersects(dirty)) return;
    DrawSunkenFrame(painter, mControlArea.United(mValueArea));
    if (mValueArea.IsEmpty()) return;
    DrawFrame(painter, mValueArea);
    painter.FillRect(mValueArea, GetColour(kSlotShade));
    // The comparison counts as 0 or 1: the text starts at the very top in the small style and one
    // lower otherwise.
    const TPoint start = mValueArea.GetTopLeft() + TPoint{2, GetSizeStyle() != kSmall};
    painter.DrawTextLeft(start, mValueArea, GetValueFont(), {}, mName);
}

bool WaveformView::Paint(ZA::UIA::Picture& picture, const Region& region) {
    constexpr uint32_t kPlayColour = 0xC0C0FFC0, kRecordColour = 0xC0FFC0C0;
    // The buffer may have been replaced since the last tick, so it is fetched again right before
    // painting.
    if (mpWaveform) mpWaveform->SetBuffer(GetBuffer());
    CtrlView::Paint(picture, region);
    if (!mpWaveform) return true;
    region.ForEachRect([&](const TRect& rect) {
        const ZA::UIA::PictureDrawState state(picture);
        ZA::PVX::NarrowClip(picture, rect);
        // Markers are drawn in the view's own coordinates, so the origin moves to its corner. The
        // saved state undoes this and the clip after each rectangle.
        picture.SetOrigin(picture.origin + mRect.GetTopLeft());
        if (mPlayMarker >= 0) mpWaveform->DrawMarker(picture, mPlayMarker, WaveformControl::kLine, kPlayColour);
        if (mRecordMarker >= 0) mpWaveform->DrawMarker(picture, mRecordMarker, WaveformControl::kLine, kRecordColour);
    });
    return true;
}

// ---- The menu

static bool WaveformViewData::*FindOption(int32_t command) {
    switch (command) {
        case Command::kShowReadPosition: return &WaveformViewData::mShowPosition1;
        case Command::kShowWritePosition: return &WaveformViewData::mShowPosition2;
        case Command::kShowLoopMarkers: return &WaveformViewData::mShowLoopMarkers;
        default: return nullptr;
    }
}

bool WaveformView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    bool WaveformViewData::*const option = FindOption(command);
    if (!option) return CtrlView::DoCommand(command, phase, result);
    // These options can be chosen at any time; the check mark follows the record. When executing,
    // the result stays 0.
    result = phase == kIsEnabled || (phase == kIsChecked && mRecord.*option);
    if (phase == kExecute) mRecord.Toggle(option);  // the next tick shows it
    return true;
}
