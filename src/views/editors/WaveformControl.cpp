/*
 * Keeps the zoom, the scroll position and the layout of a waveform, and marks what has to be done
 * again before the next paint. InvalidateSamples asks for new columns and a new picture,
 * Invalidate for the picture alone; the work itself waits for Paint. Zoom runs from 1 frame per
 * pixel up to mMaxZoom, where the whole length fits the width. FitZoom brings zoom, scroll and
 * thumbs back into agreement whenever length or layout changes.
 */
#include "views/editors/WaveformControl.h"

#include <algorithm>
#include <cmath>

#include "resources/FontIds.h"

WaveformControl::WaveformControl() { mFont.SetId(FontId::kValue, nullptr); }

void WaveformControl::TakeEditorLook() {
    TakeLookOfWindows();
    SetPanelColour(kEditorGround);
    SetWaveColour(0xbfffffff);
    SetRulerColour(0x64000000);
    SetRulerLineColour(0x96ffffff);
    SetGridColour(0x64ffffff);
    ShowGrid(true);
}

void WaveformControl::AttachToForm(ZA::PVX::Form* form) {
    ZoomPaneControl::AttachToForm(form);
    mFont.Load(GetFontManager());
}

// The reverse of attaching: the font goes back before the base class lets go of the form.
void WaveformControl::DetachFromForm() {
    mFont.Release(GetFontManager());
    ZoomPaneControl::DetachFromForm();
}

void WaveformControl::Invalidate(uint32_t flags) {
    mNeedsRedraw = true;
    Control::Invalidate(flags);
}

void WaveformControl::InvalidateSamples() {
    mNeedsRescan = true;
    Invalidate();
}

// ---- What it shows

void WaveformControl::SetWaveforms(Waveform* first, Waveform* second) {
    mWaveforms[0] = first;
    mWaveforms[1] = second;
    InvalidateSamples();
}

void WaveformControl::SetLength(uint32_t frames, bool stereo) {
    // Frames are passed as int32_t elsewhere, so 3000000000 is cut to 2147483647.
    mLength = std::min<uint32_t>(frames, INT32_MAX);
    mStereo = stereo;
    mScroll.x = 0;
    FitZoom();
}

void WaveformControl::SetSplitChannels(bool split) {
    mSplitChannels = split;
    InvalidateSamples();
}

void WaveformControl::ShowTimeRuler(bool show) {
    if (show == mRulerShown) return;
    mRulerShown = show;
    Layout();
}

void WaveformControl::SetBackgroundColour(uint32_t argb) {
    // Compared before SetPanelColour stores the new colour; afterwards the two would always be
    // equal and the tracks would not follow.
    if (argb != mPanelColour) SetTrackColour(argb);
    SetPanelColour(argb);
}

// ---- Geometry

void WaveformControl::Layout() {
    ScrollablePane::Layout();
    mWaveRect = mViewRect;
    if (mRulerShown) mWaveRect.top += kRulerHeight;
    // Zero or negative: a view 100 high with eight views of content gives -700, and without the
    // upright bar it is 0.
    mVerticalExtent = mViewRect.GetHeight() - GetContentSize().height;
    FitZoom();
}

WaveformControl::Size WaveformControl::GetContentSize() {
    constexpr int32_t kViewsHigh = 8;
    const auto width = static_cast<int32_t>(mLength / double{mZoom});
    return {mWaveforms[0] ? std::max(width, mWaveRect.GetWidth()) : 0,
            mViewRect.GetHeight() * (mVerticalShown ? kViewsHigh : 1)};
}

// The inverse of GetFrameAt. Scrolling into the sound makes mScroll.x negative: frame 1000 at zoom
// 10, scroll -50 and left edge 1 lands on column 51. The clamp comes before the cast, since a
// double outside the range of int32_t can't be converted.
int32_t WaveformControl::GetColumn(double frame) const {
    constexpr double kFar = 1 << 30;
    return static_cast<int32_t>(std::clamp(frame / mZoom + mScroll.x + mWaveRect.left, -kFar, kFar));
}

void WaveformControl::SetScrollPosition(int32_t x, int32_t y, bool noClamp) {
    const int32_t former = mScroll.x;
    ScrollablePane::SetScrollPosition(x, y, noClamp);
    // The upright scroll position is turned into magnification: with an extent of -700, a scroll
    // of -175 gives position 0.75, and the top gives 1.
    if (mVerticalExtent && mScroll.y != GetVerticalScroll())
        SetVerticalZoomPosition(static_cast<float>(mVerticalExtent - mScroll.y) / static_cast<float>(mVerticalExtent));
    // Left alone during a zoom drag, so that the rounding of each step doesn't shift the middle.
    if (!mZoomDragActive) mCentreFrame = GetFrameAt(mWaveRect.left + mWaveRect.GetWidth() / 2);
    if (mScroll.x != former) InvalidateSamples();
}

void WaveformControl::ScrollToSample(int32_t frame) {
    // With no frames, mLength - 1 would wrap round to a huge upper bound.
    if (!mLength) return;
    const double centre = std::clamp<int64_t>(frame, 0, mLength - 1);
    SetScrollPosition(static_cast<int32_t>(mWaveRect.GetWidth() / 2 - centre / mZoom), mScroll.y);
}

void WaveformControl::EnsureVisible(int32_t x) {
    SetScrollPosition(mScroll.x + Overshoot(x, mWaveRect.left, mWaveRect.right), mScroll.y);
}

// ---- Zoom

// After a change of length or size.
void WaveformControl::FitZoom() {
    // Read before SetMaxZoom, which may lower mZoom and with it the answer of GetZoom.
    const float wanted = GetZoom();
    ApplyVerticalZoomPosition(GetVerticalZoomPosition());
    const int32_t width = mWaveRect.GetWidth();
    // 100000 frames on 500 pixels allow at most 200 frames per pixel; a wanted zoom of 300 becomes
    // 200, and one below 1 also becomes 200.
    SetMaxZoom(width ? static_cast<float>(mLength) / static_cast<float>(width) : 1);
    ApplyZoom(wanted >= 1 ? std::min(wanted, mMaxZoom) : mMaxZoom);
    EndDragScale();
    SetScrollPosition(mScroll.x, GetVerticalScroll());
    UpdateThumbs();
    InvalidateSamples();
}

void WaveformControl::SetMaxZoom(float zoom) {
    mMaxZoom = std::max(1.0f, zoom);
    if (mZoom > mMaxZoom) ApplyZoom(mMaxZoom);
}

// Keeps only the floor of 1; FitZoom, SetMaxZoom and ZoomAroundCentre see to the ceiling before
// they get here.
void WaveformControl::ApplyZoom(float zoom) {
    zoom = std::max(1.0f, zoom);
    if (zoom == mZoom) return;
    mZoom = zoom;
    UpdateThumbs();
    InvalidateSamples();
}

void WaveformControl::ApplyVerticalZoomPosition(float position) {
    SetLook(mVerticalZoomPosition, position > 0 ? std::min(position, 1.0f) : 0);
}

void WaveformControl::ZoomAroundCentre(float zoom) {
    SetZoom(std::clamp(zoom, 1.0f, mMaxZoom));
    SetScrollPosition(static_cast<int32_t>(mWaveRect.GetWidth() / 2 - mCentreFrame / mZoom), mScroll.y);
}

bool WaveformControl::StepZoom(float factor) {
    // Whole steps: half of 5 becomes 2, and half of 1 becomes 0, which ZoomAroundCentre lifts back
    // to 1.
    ZoomAroundCentre(std::trunc(mZoom * factor));
    EndDragScale();
    return true;
}

bool WaveformControl::DragScaleHorizontal(float fraction) {
    mZoomDragActive = true;
    // Counted from the zoom at the start of the drag, not from the last step: base 100, maximum
    // 200 and fraction 0.25 give 50.
    ZoomAroundCentre(std::trunc(mZoomDragBase - fraction * mMaxZoom + 0.5f));
    return true;
}

void WaveformControl::EndDragScale() {
    mZoomDragActive = false;
    mZoomDragBase = mZoom;
    mFineFactorHorizontal = mZoom / mMaxZoom;
}

bool WaveformControl::StepVerticalZoom(float steps) {
    SetVerticalZoomPosition(std::clamp(mVerticalZoomPosition + steps / mMaxVerticalZoom, 0.0f, 1.0f));
    SetScrollPosition(mScroll.x, GetVerticalScroll());
    return true;
}
