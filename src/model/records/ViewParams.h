#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "model/Forward.h"
#include "model/records/CtrlViewData.h"
#include "model/records/UserPictures.h"
#include "tools/TStr.h"

// Settings of a control as a whole: both of its panel records hold the same object, and the module points to it.
// Saved with the record of panel A. Colours are ARGB.
class TCtrlViewParams : public std::enable_shared_from_this<TCtrlViewParams> {
public:
    enum Colour : int32_t { kLine, kFill, kBack };

    explicit TCtrlViewParams(TSModul* module);
    virtual ~TCtrlViewParams();
    TCtrlViewParams(const TCtrlViewParams&) = delete;
    TCtrlViewParams& operator=(const TCtrlViewParams&) = delete;

    virtual void Write(TInOut& stream);
    virtual void Read(TInOut& stream, int32_t fileVersion);
    virtual void SetText(const TStr& text);
    TStr GetText() const { return mText; }
    virtual uint32_t GetLineColour() const { return mColours[kLine] | 0xFF000000; }
    virtual void SetBackColour(uint32_t colour) { mColours[kBack] = colour; }
    virtual void SetColour(int32_t index, uint32_t colour);
    const uint32_t* GetInstrumentColour(int32_t index) const;  // null without an instrument
    virtual int32_t GetAxisTextWidth() const { return 32; }
    void NotifyViews(uint32_t flags) const;
    void MarkChanged() const;  // the document, by what a view sets without a command

    uint32_t mColours[3] = {0xFFFFE0E0, 0xFFFFFFFF, 0xFF404040};
    int32_t mStyle = 3;
    TSModul* mModule;

protected:
    void TakeInstrumentColours();

    TStr mText;
};

class TXYViewParams : public TCtrlViewParams {
public:
    enum ObjectType : int32_t {
        kPixel,
        kTwoPixels,
        kBar,
        kShadowedBar,
        kRectangle,
        kCross,
        kTwoCrosses,
        kLines,
        kScope
    };

    explicit TXYViewParams(TSModul* module);
    void Write(TInOut& stream) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    uint32_t GetLineColour() const override;
    void SetBackColour(uint32_t colour) override;
    void SetColour(int32_t index, uint32_t colour) override;
    void RecomputeColours();

    void SetObjectType(int32_t type);
    void SetCursorType(int32_t type);
    void SetFade(int32_t percent);
    void SetXLabel(const TStr& text);
    void SetYLabel(const TStr& text);
    bool IsAnyParamConnected() const;

    int32_t mObjectType = kBar;
    int32_t mCursorType = 3;
    int32_t mCursorWidth = 10, mCursorHeight = 10;
    int32_t mSavedWords[6] = {};  // two, then the ranges of X and Y when the record was made
    TStr mXLabel = "X", mYLabel = "Y";
    int32_t mFade = 0;  // percent
    int32_t mIncremental = 0;
    uint32_t mObjectColour = 0, mLightColour = 0, mDarkColour = 0;
};

class TBitmapCtrlViewParams : public TCtrlViewParams {
public:
    explicit TBitmapCtrlViewParams(TSModul* module);
    ~TBitmapCtrlViewParams() override;
    void Write(TInOut& stream) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void SetPictureId(int32_t id);                      // the controls on both panels take its size
    void TakePictureSize(CtrlViewData& control) const;  // but for the sides that stretch
    int32_t GetPictureId() const { return mPicture.GetId(); }
    void SetPictureIndex(int32_t index);
    void SetIncremental(bool on);

    int32_t mPictureIndex = 0;
    bool mIncremental = false;

private:
    UserPictureRef mPicture;
};

// A panel record that shares such settings with the other panel's.
template <class Params>
class CtrlViewWithParamsData : public CtrlViewData {
public:
    void SetOwner(TSModul* module, int32_t panel) override;
    void Read(TInOut& stream, int32_t fileVersion) override {
        CtrlViewData::Read(stream, fileVersion);
        if (mPanel == 1 && mCopyDepth <= 0) mpParams->Read(stream, fileVersion);
    }
    void Write(TInOut& stream) override {
        CtrlViewData::Write(stream);
        if (mPanel == 1 && mCopyDepth <= 0) mpParams->Write(stream);
    }

    std::shared_ptr<Params> mpParams;
};

std::shared_ptr<TCtrlViewParams> GetViewParams(const TSModul* module);

template <class Params>
void CtrlViewWithParamsData<Params>::SetOwner(TSModul* module, int32_t panel) {
    if (!mpParams) mpParams = std::dynamic_pointer_cast<Params>(GetViewParams(module));
    if (!mpParams) mpParams = std::make_shared<Params>(module);
    CtrlViewData::SetOwner(module, panel);
}

// Takes the points of an XY that plots signals. Colours are 0xAARRGGBB; what is partly transparent is blended.
struct XYPlot {
    virtual ~XYPlot() = default;
    virtual void DrawPoint(float x, float y, uint32_t colour) = 0;
};

class XYViewData : public CtrlViewWithParamsData<TXYViewParams> {
public:
    XYViewData() { mCtrlWidth = mCtrlHeight = 150; }

    // On the audio thread, in the view's colour or in one's own. The point is dropped while no view is shown, and
    // while the view holds the lock.
    void PlotPoint(float x, float y) { Plot(x, y, mpParams->mObjectColour); }
    void PlotPointRgb(float x, float y, uint32_t colour) { Plot(x, y, colour | 0xFF000000); }
    void PlotPointArgb(float x, float y, uint32_t colour) { Plot(x, y, colour); }

    std::atomic<XYPlot*> mpPlot{nullptr};  // the shown view's
    std::mutex mPlotLock;                  // around changes of that, and of all that a point needs

private:
    void Plot(float x, float y, const uint32_t& colour) {
        const std::unique_lock lock(mPlotLock, std::try_to_lock);
        XYPlot* plot = mpPlot;
        if (lock && plot && colour >> 24) plot->DrawPoint(x, y, colour);
    }
};

class BitmapViewData : public CtrlViewWithParamsData<TBitmapCtrlViewParams> {
public:
    BitmapViewData() { mCtrlWidth = mCtrlHeight = kSize; }
    void Read(TInOut& stream, int32_t fileVersion) override;

private:
    static constexpr int32_t kSize = 32;  // without a picture
};
