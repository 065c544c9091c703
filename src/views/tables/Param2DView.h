#pragma once

#include "views/controls/Base2DView.h"
#include "views/tables/TableAxis.h"

// What stands around a graph: the line of text with the letter of the mouse mode, the ruler and two bars that scroll
// and zoom. The mouse goes to the part in which it was pressed.
class Param2DView : public Base2DView {
public:
    explicit Param2DView(EventArrayViewData& record);

    void Layout() override;
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftUp(MouseButtonEventData& mouse) override;
    bool IsDraggedFrom(TPoint point) const override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    bool OnMouseMove(MouseEventData& mouse) override;
    bool OnCaptureLost() override;

protected:
    int32_t GetFrameMargin() const override { return kSunkenFrame; }
    void LayoutControlArea() override;
    void LayoutValueArea() override;
    void LayoutUnionArea() override;

    // Points are those of the graph.
    virtual bool HasData() const = 0;
    virtual void OnGraphDown(TPoint point, uint32_t modifiers) = 0;
    virtual void OnGraphDrag(TPoint point, uint32_t modifiers) = 0;
    virtual void OnGraphUp(TPoint point, uint32_t modifiers) = 0;
    virtual void OnGraphCancelled() = 0;
    virtual bool OnGraphDoubleClick() = 0;
    virtual void ShowViewRangeText() = 0;
    virtual TStr FormatColumn(double column) const = 0;
    virtual void DrawPositionLines(ViewPainter& painter) = 0;

    TableAxis& GetUprightAxis() { return mParams.Is2DGraphType() ? mRows : mValues; }
    bool IsPressed() const { return mPressed != kNoPart; }
    void SetInfoText(const std::string& text);

    TArrayViewParams& mParams;
    TableAxis mColumns, mRows, mValues;  // rows run downwards, values upwards
    ZA::UIA::Picture mGraph;
    std::vector<TableAxis::Mark> mColumnMarks;

private:
    enum Part { kNoPart, kGraph, kXBar, kYBar, kModeBox };
    enum Grip { kMiddle, kNearEnd, kFarEnd };  // of a thumb; near is left or above

    struct Thumb {
        int32_t from, to;  // pixels along its bar
    };

    TRect GetBarRect(Part bar) const;
    TRect GetRulerRect() const;
    TRect GetModeBoxRect() const;
    Part FindPart(TPoint point) const;
    TableAxis& GetAxis(Part bar) { return bar == kXBar ? mColumns : GetUprightAxis(); }
    bool RunsBackwards(Part bar) const { return bar == kYBar && !mParams.Is2DGraphType(); }
    Thumb GetThumb(Part bar);
    Grip FindGrip(Part bar, TPoint point);
    void DragBar(TPoint point);

    void DrawInfoLine(ViewPainter& painter);
    void DrawRuler(ViewPainter& painter);
    void DrawBar(ViewPainter& painter, Part bar);

    std::string mInfoText;
    Part mPressed = kNoPart;
    Grip mGrip = kMiddle;
    TPoint mLastPoint;
};
