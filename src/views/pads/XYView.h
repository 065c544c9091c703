#pragma once

#include <array>
#include <vector>

#include "model/records/ViewParams.h"
#include "views/pads/PadView.h"

// Shows the inputs of an XY as an object for each voice, or as a point for each sample, and its two values as a cross
// that the mouse moves. What was drawn fades with every tick; when nothing is left of it, the view rests.
class XYView : public PadView, private XYPlot {
public:
    explicit XYView(XYViewData& record);
    ~XYView() override;

    void DetachFromForm() override;
    void Layout() override;
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;

protected:
    int32_t GetFrameMargin() const override { return kSunkenFrame; }
    bool IsIncremental() const override { return mParams.mIncremental; }
    void LayoutValueArea() override { PlaceValueRowAbove(); }
    void SetupValueEditor(ZA::PVX::ValueEditControl& editor, bool isY) override;
    void OnTick() override;

private:
    using Inputs = std::array<float, 4>;  // X1, Y1, X2, Y2

    // All but the field's pixels that decides what it looks like.
    struct Look {
        std::array<float, 4> ranges{};
        TPoint cursor, cursorSize;
        int32_t objectType = 0;
        uint32_t background = 0;  // its alpha is the fade

        bool operator==(const Look&) const = default;
    };

    void DrawPoint(float x, float y, uint32_t colour) override;  // on the audio thread
    void StopPlotting();

    bool IsScope() const { return mParams.mObjectType >= TXYViewParams::kScope; }
    Look ReadLook() const;
    bool ReadInputs();  // true when they are others
    bool StepProbe();   // true while something still fades
    void RedrawField(const Look& look);
    void UpdateScales();
    void Fade();
    void DrawObject(const Inputs& inputs);
    void DrawCursor();
    TPoint ToPixel(float x, float y, double rounding) const;

    TRect GetValueRect(bool isY) const;
    TStr GetValueLabel(bool isY) const;
    void DrawValueArea(ViewPainter& painter);

    XYViewData& mRecord;
    TXYViewParams& mParams;
    std::vector<Inputs> mInputs;  // by voice
    ZA::UIA::Picture mShown;      // the field as it was at the last tick
    ZA::UIA::Picture mProbe;      // one pixel that fades like the brightest one of the field
    std::atomic<bool> mHasNewPoints = false;

    // Changed under the record's lock only.
    ZA::UIA::Picture mField;
    Look mLook;
    double mScaleX = 0, mScaleY = 0;  // pixels per unit
};
