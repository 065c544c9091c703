/*
 * Paints the waveform from a picture kept between paints. Paint first lets Rescan read the visible
 * samples into columns and Render draw them, each only when its flag is set, then copies the
 * damaged rectangles and draws the scroll bars over them. Render works from back to front: ruler,
 * then grid and wave for each lane, then the overlay of a derived class. Drawing uses the
 * coordinates of the form throughout, shifted by the origin set in Render.
 */
#include <algorithm>
#include <cmath>

#include "pvx/base/Clipping.h"
#include "tools/TStr.h"
#include "views/editors/WaveformControl.h"

using ZA::PVX::NarrowClip;
using ZA::UIA::PictureDrawState;

bool WaveformControl::Paint(Picture& picture, const ZA::GP::Region& region) {
    // The scan goes first because Render draws the columns it leaves behind.
    if (mNeedsRescan) Rescan();
    if (mNeedsRedraw) Render();
    region.ForEachRect([&](const TRect& rect) {
        // The picture starts at the control's own corner: with mRect.left at 100, a rectangle at
        // 110 is copied from column 10.
        picture.Blit(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), mPicture, rect.left - mRect.left,
                     rect.top - mRect.top);
        const PictureDrawState state(picture);
        NarrowClip(picture, rect);
        DrawPane(picture, region);
    });
    return true;
}

void WaveformControl::Rescan() {
    const auto first = static_cast<uint32_t>(std::max(GetFrameAt(mWaveRect.left), 0.0));
    // A missing waveform ends the loop, so a single one is enough for mono or mixed sound.
    for (int32_t lane = 0; lane < GetLaneCount() && mWaveforms[lane]; ++lane) {
        Waveform& waveform = *mWaveforms[lane];
        // Width and zoom have to be in place before the columns are computed from them.
        waveform.SetColumnCount(mWaveRect.GetWidth());
        waveform.mFramesPerColumn = mZoom;
        waveform.UpdateScanStep();
        if (mStereo && !mSplitChannels)
            waveform.ComputeMix(mLength, first);
        else
            waveform.ComputeChannel(lane, mLength, first);
    }
    mNeedsRescan = false;
}

void WaveformControl::Render() {
    // On failure mNeedsRedraw stays set, so the next paint tries again.
    if (!mPicture.Resize(mRect.GetWidth(), mRect.GetHeight())) return;
    // The alpha is forced to full, so a translucent panel colour still gives a solid ground.
    mPicture.Clear(mPanelColour | 0xff000000);
    const PictureDrawState whole(mPicture);
    mPicture.SetOrigin(TPoint{} - mRect.GetTopLeft());
    if (mRulerShown) DrawTimeRuler(mPicture);
    for (int32_t i = 0; i < GetLaneCount(); ++i) {
        const PictureDrawState state(mPicture);
        NarrowClip(mPicture, GetLane(i));
        if (mGridShown) DrawGrid(mPicture, GetLane(i));
        if (mLength && mWaveforms[i]) DrawWave(mPicture, *mWaveforms[i], GetLane(i));
    }
    if (mLength) DrawOverlay(mPicture);
    mNeedsRedraw = false;
}

// Halves the height with a gap between: 100 rows give two lanes of 48, at 0 and 52. An odd height
// leaves its last row unused.
TRect WaveformControl::GetLane(int32_t index) const {
    constexpr int32_t kGap = 4;
    if (GetLaneCount() == 1) return mWaveRect;
    TRect lane = mWaveRect;
    lane.SetHeight(mWaveRect.GetHeight() / 2 - kGap / 2);
    lane.OffsetVertical(index * (lane.GetHeight() + kGap));
    return lane;
}

// Each column covers its range, and reaches over to the one before where they would not touch.
void WaveformControl::DrawWave(Picture& picture, const Waveform& waveform, const TRect& lane) const {
    const float half = static_cast<float>(lane.GetHeight()) * 0.5f, scale = half * GetVerticalZoom();
    const int32_t centre = lane.top + static_cast<int32_t>(half);
    const auto row = [&](float value) {
        // Loud values stop one row outside the lane, where the clip hides them. The order of the
        // arguments also turns a NaN into -half - 1, which can be converted to an integer.
        return centre - static_cast<int32_t>(std::max(-half - 1, std::min(value * scale, half + 1)));
    };
    // These starting values leave the first column at its own range.
    int32_t x = lane.left, formerLow = lane.bottom, formerHigh = lane.top;
    for (const Waveform::Column& column : waveform.GetColumns()) {
        if (GetFrameAt(x) >= mLength) break;
        const int32_t low = row(column.minimum), high = row(column.maximum);
        // Rows count downwards, so low is the larger number. After a column of rows 60 to 70, one
        // of 80 to 90 is drawn from 71 to 90 and the line stays unbroken.
        const int32_t top = std::min(high, formerLow + 1), bottom = std::max(low, formerHigh - 1);
        picture.DrawVLine(x, top, bottom - top + 1, mWaveColour);
        formerLow = low;
        formerHigh = high;
        ++x;
    }
}

void WaveformControl::DrawGrid(Picture& picture, const TRect& lane) {
    const float half = static_cast<float>(lane.GetHeight()) * 0.5f;
    const float centre = std::trunc(static_cast<float>(lane.top) + half);
    // The lines move with the magnification: in a lane of 100 rows they lie at 50, 25 and 75 at
    // first, at 50, 0 and 100 when doubled, and beyond that the clip cuts the outer two.
    for (const float level : {0.0f, 0.5f, -0.5f}) {
        const auto y = static_cast<int32_t>(centre - level * half * GetVerticalZoom());
        picture.DrawHLine(lane.left, y, lane.GetWidth(), mGridColour);
    }
}

void KXWaveformControl::DrawGrid(Picture& picture, const TRect& lane) {
    picture.DrawHLine(lane.left, lane.top + lane.GetHeight() / 2, lane.GetWidth(), mGridColour);
}

// The time chooses the unit, and the interval the decimals, so that neighbouring labels differ:
// 0.25 reads "250.0ms", 2.5 at an interval of 0.2 reads "2.5s", and 75 at an interval of 1 reads
// "1m15s".
static TStr FormatRulerTime(double time, double interval) {
    if (time < 0.5) return TStr::ConstructFormatted("%.1fms", time * 1000);
    if (time < 60) return TStr::ConstructFormatted("%.*fs", interval <= 0.005 ? 3 : interval <= 0.05 ? 2 : 1, time);
    const auto minutes = static_cast<int32_t>(time / 60);
    const double seconds = time - 60.0 * minutes;
    if (interval > 0.5) return TStr::ConstructFormatted("%dm%ds", minutes, static_cast<int32_t>(seconds));
    return TStr::ConstructFormatted("%dm%.*fs", minutes, interval <= 0.05 ? 2 : 1, seconds);
}

// Each label is placed by its own time: a rounded spacing would be seconds off at the end of a long sample.
void WaveformControl::DrawTimeRuler(Picture& picture) const {
    const TRect band = {mViewRect.left, mViewRect.top, mViewRect.right, mViewRect.top + kRulerHeight};
    const PictureDrawState state(picture);
    NarrowClip(picture, band);
    Fill(picture, band, mRulerColour);
    picture.DrawHLine(band.left, band.top, band.GetWidth(), mRulerLineColour);
    // Without a rate the division below has no meaning.
    if (mSampleRate < 1 || band.GetWidth() < 2) return;

    const double visible = band.GetWidth() * double{mZoom} / mSampleRate;
    // Rounds to a power of 3, so labels keep a readable distance at different zooms. With 9 s
    // visible the exponent is 2 - 1.5, which gives about 1.73 s, or some five labels across.
    const double interval = std::pow(3.0, std::trunc(std::log(visible) / std::log(3.0) + 0.5) - 1.5);
    const double frames = interval * mSampleRate, end = std::min<double>(mLength, GetFrameAt(band.right));
    if (frames < mZoom) return;
    // Starts at the interval that holds the left edge, so its remaining ticks and the tail of its
    // label still appear.
    for (double i = std::floor(GetFrameAt(band.left) / frames); i * frames < end; ++i) {
        for (int32_t tick = 0; tick < 10; ++tick) {
            const int32_t length = tick == 0 ? kRulerHeight - 2 : tick == 5 ? 6 : 3;
            picture.DrawVLine(GetColumn((i + tick * 0.1) * frames), band.top, length, mRulerLineColour);
        }
        if (!mFont) continue;
        mFont->DrawText(picture, GetColumn(i * frames) + 2, band.top + 2, band.GetWidth(), kRulerHeight,
                        FormatRulerTime(i * interval, interval).c_str());
    }
}

// ---- Markers

TRect WaveformControl::GetMarkerRect(int32_t frame, MarkerStyle style) const {
    // Read as unsigned, a negative frame lands past the end of the sound: -1 becomes 4294967295.
    const int32_t x = GetColumn(static_cast<uint32_t>(frame));
    // Both brackets include the frame's own column: at x = 50 a closing one covers 48 to 50, an
    // opening one 50 to 52.
    return {style == kClosing ? x - 2 : x, mWaveRect.top, style == kOpening ? x + 3 : x + 1, mWaveRect.bottom};
}

void WaveformControl::DrawMarker(Picture& picture, int32_t frame, MarkerStyle style, uint32_t colour) const {
    const TRect rect = GetMarkerRect(frame, style);
    if (!rect.Intersects(mViewRect)) return;
    const PictureDrawState state(picture);
    NarrowClip(picture, mViewRect);
    if (style == kLine) return Fill(picture, rect, colour);
    const bool opens = style == kOpening;
    // The two rows at each end are offset by a pixel to round the corners: an opening bracket at
    // 50 has 51 and 52 outermost, then 50 and 51, then its upright at 50.
    for (const int32_t y : {rect.top, rect.bottom - 1}) picture.DrawHLine(rect.left + opens, y, 2, colour);
    for (const int32_t y : {rect.top + 1, rect.bottom - 2}) picture.DrawHLine(rect.left + !opens, y, 2, colour);
    picture.DrawVLine(opens ? rect.left : rect.right - 1, rect.top + 2, rect.GetHeight() - 4, colour);
}
