#pragma once

#include <vector>

#include "model/records/TArrayViewParams.h"

// One axis of a table's graph: the part of the columns, rows or values that is shown, and the pixels that it takes.
// What is asked for lies in the record, where events change it too; what is shown follows with Apply.
class TableAxis {
public:
    struct Bounds {
        double least = 0, most = 1;
        double shortest = 1, longest = 1;  // of the part that is shown
    };
    struct Window {
        double first = 0, length = 1;
        bool isFitted = true;

        bool operator==(const Window&) const = default;
    };
    struct Mark {
        int32_t level = 0;  // 0: no line of the grid; the higher the coarser
        float value = 0;
    };

    TableAxis(const TCtrlViewParams& params, TAxisRange& range) : mParams(params), mRange(range) {}

    void Apply(const Bounds& bounds, int32_t pixels);
    const Window& GetWindow() const { return mWindow; }
    double GetScale() const { return mScale; }  // pixels per unit
    double ToPixel(double value) const { return (value - mWindow.first) * mScale; }
    double ToValue(double pixel) const { return pixel / mScale + mWindow.first; }
    double GetShare(double value) const;  // 0 at the least, 1 at the most

    // What the user does keeps the window within the bounds.
    void Show(double first, double length);
    void ShowAll() { Show(mBounds.least, GetSpan()); }
    void Scroll(double by) { Show(mWindow.first + by, mWindow.length); }
    void MoveEdge(bool isFirst, double by);
    void ZoomIn();
    void ZoomOut();
    void ToggleFit();
    double GetSpan() const { return mBounds.most - mBounds.least; }

    // One for each pixel. With `thinsOut` lines that are all too dense are thinned out until they can be seen.
    std::vector<Mark> MakeMarks(const TGridParams& grid, int32_t count, bool thinsOut) const;

private:
    void Zoom(double factor);
    void AddMarks(std::vector<Mark>& marks, double origin, double step, int32_t level) const;

    const TCtrlViewParams& mParams;  // which the range is part of
    TAxisRange& mRange;
    Bounds mBounds;
    int32_t mPixels = 1;
    Window mWindow;
    double mScale = 1;
};
