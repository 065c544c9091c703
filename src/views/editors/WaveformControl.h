#pragma once

#include "dsp/waveform/Waveform.h"
#include "pvx/fonts/FontManager.h"
#include "uia/Picture.h"
#include "views/editors/ZoomPaneControl.h"

// A long run of samples, a minimum and a maximum for each column. The zoom is in frames per pixel; the upright bar
// scrolls nothing, it magnifies. Samples are read when the visible range changes, and drawn when the look does.
class WaveformControl : public ZoomPaneControl {
public:
    using Waveform = ZA::DSP::Waveform;
    enum MarkerStyle : int32_t { kClosing = -1, kLine, kOpening };

    WaveformControl();

    void SetWaveforms(Waveform* first, Waveform* second);  // the caller keeps them; the second may be null
    void SetLength(uint32_t frames, bool stereo);
    bool IsStereo() const { return mStereo; }
    void SetSampleRate(int32_t hertz) { SetLook(mSampleRate, hertz); }
    void SetSplitChannels(bool split);  // else a stereo sound shows as the mean of its channels
    void InvalidateSamples();           // they have changed

    void ShowTimeRuler(bool show);
    void ShowGrid(bool show) { SetLook(mGridShown, show); }
    void SetWaveColour(uint32_t argb) { SetLook(mWaveColour, argb); }
    void SetRulerColour(uint32_t argb) { SetLook(mRulerColour, argb); }
    void SetRulerLineColour(uint32_t argb) { SetLook(mRulerLineColour, argb); }
    void SetGridColour(uint32_t argb) { SetLook(mGridColour, argb); }
    void SetPanelColour(uint32_t argb) { SetLook(mPanelColour, argb); }
    void SetBackgroundColour(uint32_t argb);  // also of the bars' tracks

    // What the user wants; a derived class may keep it elsewhere. A zoom below 1 stands for the whole length.
    virtual float GetZoom() const { return mZoom; }
    virtual void SetZoom(float zoom) { ApplyZoom(zoom); }
    virtual float GetVerticalZoomPosition() const { return mVerticalZoomPosition; }
    virtual void SetVerticalZoomPosition(float position) { ApplyVerticalZoomPosition(position); }  // 0 to 1
    void SetMaxZoom(float zoom);
    void SetMaxVerticalZoom(float zoom) { SetLook(mMaxVerticalZoom, zoom); }

    const TRect& GetWaveRect() const { return mWaveRect; }
    int32_t GetColumn(double frame) const;
    double GetFrameAt(int32_t x) const { return double{mZoom} * (x - mScroll.x - mWaveRect.left); }
    void ScrollToSample(int32_t frame);  // into the middle
    void EnsureVisible(int32_t x);
    TRect GetMarkerRect(int32_t frame, MarkerStyle style) const;
    void DrawMarker(Picture& picture, int32_t frame, MarkerStyle style, uint32_t colour) const;

    void Invalidate(uint32_t flags = 0) override;
    void AttachToForm(ZA::PVX::Form* form) override;
    void DetachFromForm() override;
    bool Paint(Picture& picture, const ZA::GP::Region& region) override;

    void SetScrollPosition(int32_t x, int32_t y, bool noClamp = false) override;
    Size GetContentSize() override;
    void Layout() override;
    bool DragScaleHorizontal(float fraction) override;
    void EndDragScale() override;
    bool OnHorizontalPlus() override { return StepZoom(0.5f); }
    bool OnHorizontalMinus() override { return StepZoom(2); }
    bool OnVerticalPlus() override { return StepVerticalZoom(1); }
    bool OnVerticalMinus() override { return StepVerticalZoom(-1); }

protected:
    void TakeEditorLook();  // light on dark, with the bars of the program's windows

    virtual void DrawGrid(Picture& picture, const TRect& lane);
    virtual void DrawOverlay(Picture& /*picture*/) {}

    uint32_t mLength = 0;
    float mZoom = 1;
    uint32_t mPanelColour = 0xffd0d0e0;
    uint32_t mGridColour = 0xff8080a0;

private:
    static constexpr int32_t kRulerHeight = 12;

    template <class T>
    void SetLook(T& field, T value) {
        if (field == value) return;
        field = value;
        Invalidate();
    }
    void ApplyZoom(float zoom);
    void ApplyVerticalZoomPosition(float position);
    void FitZoom();
    void ZoomAroundCentre(float zoom);
    bool StepZoom(float factor);
    bool StepVerticalZoom(float steps);
    float GetVerticalZoom() const { return 1 + (mMaxVerticalZoom - 1) * mVerticalZoomPosition; }
    int32_t GetVerticalScroll() const { return static_cast<int32_t>(mVerticalExtent * (1 - mVerticalZoomPosition)); }

    int32_t GetLaneCount() const { return mStereo && mSplitChannels ? 2 : 1; }
    TRect GetLane(int32_t index) const;
    void Rescan();
    void Render();
    void DrawWave(Picture& picture, const Waveform& waveform, const TRect& lane) const;
    void DrawTimeRuler(Picture& picture) const;

    Picture mPicture;
    ZA::PVX::FontRef mFont;
    Waveform* mWaveforms[2] = {};
    TRect mWaveRect;
    int32_t mSampleRate = 44100;
    uint32_t mWaveColour = 0xff203c2a;
    uint32_t mRulerColour = 0x60303030;
    uint32_t mRulerLineColour = 0xff404060;
    int32_t mVerticalExtent = 0;  // the lowest scroll position
    float mVerticalZoomPosition = 0;
    float mMaxZoom = 1;
    float mMaxVerticalZoom = 64;
    float mZoomDragBase = 2;
    double mCentreFrame = 0;  // stays in the middle while the zoom changes
    bool mZoomDragActive = false;
    bool mRulerShown = false;
    bool mGridShown = false;
    bool mNeedsRescan = true;
    bool mNeedsRedraw = true;
    bool mStereo = false;
    bool mSplitChannels = false;
};

// The values of a core cell's table, around one line.
class KXWaveformControl : public WaveformControl {
public:
    KXWaveformControl() { TakeEditorLook(); }

protected:
    void DrawGrid(Picture& picture, const TRect& lane) override;
};
