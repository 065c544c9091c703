/*
 * Keeps the zoom and vertical position of a panel waveform in its view record and draws the loop
 * markers over the sound. The record holds the bits of the floats, and the ensemble is marked as
 * changed when these bits differ. The markers take a separate path: UpdatePlayPositions turns
 * positions into frames and asks for a redraw, and DrawOverlay paints them.
 */
#include "views/samplers/CtrlViewWaveformControl.h"

#include <bit>
#include <utility>

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

static float ReadKept(bool isKept, int32_t bits) {
    return isKept && bits != WaveformViewData::kNothingStored ? std::bit_cast<float>(bits) : 0;
}

static void Keep(float value, int32_t& bits, const WaveformViewData& record) {
    const auto kept = std::bit_cast<int32_t>(value);
    // The new bits are written in any case, but storing the same value again doesn't mark the
    // ensemble as changed.
    if (std::exchange(bits, kept) != kept) record.mpModule->mpEnsemble->MarkChanged();
}

float CtrlViewWaveformControl::GetZoom() const { return ReadKept(mRecord.mHorizontalScrollbar, mRecord.mStoredZoom); }

void CtrlViewWaveformControl::SetZoom(float zoom) {
    WaveformControl::SetZoom(zoom);
    // What is kept is mZoom, the value after the base class has handled the call, not the
    // argument.
    if (mRecord.mHorizontalScrollbar) Keep(mZoom, mRecord.mStoredZoom, mRecord);
}

float CtrlViewWaveformControl::GetVerticalZoomPosition() const {
    return ReadKept(mRecord.mVerticalScrollbar, mRecord.mStoredPosition);
}

void CtrlViewWaveformControl::SetVerticalZoomPosition(float position) {
    if (!mRecord.mVerticalScrollbar) return;
    WaveformControl::SetVerticalZoomPosition(position);
    Keep(position, mRecord.mStoredPosition, mRecord);
}

// Without bars the wheel is the panel's.
bool CtrlViewWaveformControl::HandleEvent(int event, void* data) {
    return (mHorizontalShown || mVerticalShown) && WaveformControl::HandleEvent(event, data);
}

// NaN fails both comparisons and gives -1 like a negative position. The upper bound keeps the cast
// within int32_t, and fractions are cut off: 12.9 is frame 12.
int32_t CtrlViewWaveformControl::ToFrame(float position) {
    return position >= 0 && position < static_cast<float>(INT32_MAX) ? static_cast<int32_t>(position) : -1;
}

void CtrlViewWaveformControl::UpdatePlayPositions() {
    float first = -1, second = -1;
    if (mRecord.mShowLoopMarkers && mLength && mRecord.mpModule->mpSampleMap)
        mRecord.mpModule->GetPlayPositions(first, second);
    // Whole frames are compared, so moving from 100.2 to 100.7 causes no redraw. When markers are
    // switched off, both become -1 and the old ones vanish.
    if (ToFrame(first) == mLoopStart && ToFrame(second) == mLoopEnd) return;
    mLoopStart = ToFrame(first);
    mLoopEnd = ToFrame(second);
    Invalidate();
}

void CtrlViewWaveformControl::DrawOverlay(Picture& picture) {
    constexpr uint32_t kLoopMarker = 0xC0FFFFFF;
    if (mLoopStart >= 0) DrawMarker(picture, mLoopStart, kOpening, kLoopMarker);
    if (mLoopEnd >= 0) DrawMarker(picture, mLoopEnd, kClosing, kLoopMarker);
}
