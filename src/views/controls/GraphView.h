#pragma once

#include <utility>
#include <vector>

#include "model/records/DisplayViewData.h"
#include "views/controls/CtrlView.h"

// What the two kinds of curves share: one value for each column, painted from the bottom up.
class CurveView : public CtrlView {
public:
    CurveView(CtrlViewData& record);

    bool IsTransparent() const override;
    bool GetOpaqueRegion(ZA::GP::Region& region) override;
    CtrlViewData* GetViewData() const override { return &mRecord; }
    void Layout() override;
    void DetachFromForm() override;

protected:
    void LayoutControlArea() override;
    void LayoutUnionArea() override;
    void OnTick() override;

    static bool IsValue(float value);  // there is a curve in this column
    void FillColumn(ViewPainter& painter, int32_t column, uint32_t colour);
    // Joins the column to the value before it.
    void DrawColumn(ViewPainter& painter, int32_t column, float value, float previous, uint32_t below);
    virtual bool RefreshCurve();  // true when it changed

    CtrlViewData& mRecord;
    std::vector<float> mCurve;  // heights above the control area's bottom
};

// The response of a filter, the shape of an envelope, or the trace of a Scope.
class GraphView : public CurveView {
public:
    explicit GraphView(GraphViewData& record) : CurveView(record) {}
    void Draw(ViewPainter& painter, const TRect& dirty) override;

private:
    void DrawLevel(ViewPainter& painter);
};

// The grains of a delay, with its play positions.
class DelayGraphView : public CurveView {
public:
    explicit DelayGraphView(DelayGraphViewData& record) : CurveView(record) {}
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;

protected:
    bool RefreshCurve() override;
    void AppendOwnMenuItems(ZA::UIA::HMenu& menu) override;

private:
    std::pair<int32_t, int32_t> mMarkers = {-1, -1};  // the columns where the last grain starts and ends
};
