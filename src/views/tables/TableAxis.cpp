/*
 * Turns the range kept in the record into the window that is shown, and the user's actions back
 * into that range. Apply reads the range and sets window and scale; Scroll, MoveEdge and the zoom
 * steps go through Show, which writes the range and calls Apply again. The marks of the grid are
 * computed from the resulting window, so Apply has to run before them and whenever bounds or
 * pixels change.
 */
#include "views/tables/TableAxis.h"

#include <algorithm>
#include <cmath>

void TableAxis::Apply(const Bounds& bounds, int32_t pixels) {
    constexpr double kFarthest = 1e9;  // cells beyond the bounds
    mBounds = bounds;
    // A span that is zero, negative or not finite falls back to 0 to 1, because the span and the
    // window length are divisors later.
    if (!std::isfinite(GetSpan()) || !(GetSpan() > 0)) mBounds = {};
    mBounds.shortest = mBounds.shortest > 0 ? std::min(mBounds.shortest, GetSpan()) : GetSpan() * 1e-6;
    mBounds.longest = std::max(GetSpan(), mBounds.longest);
    mPixels = std::max(pixels, 1);

    const double position = mRange.mPos, length = mRange.mRange;
    mWindow = {mBounds.least, GetSpan(), mRange.mAutoFit != 0};
    if (!mWindow.isFitted && std::isfinite(position) && length < TAxisRange::kNoRange) {
        mWindow.length = std::clamp(length, mBounds.shortest, mBounds.longest);
        // The stored position is the point at the share mAlign of the window: position 500, length
        // 200 and align 0.5 give a first value of 400. Unlike Show, this lets the window pass the
        // bounds.
        mWindow.first =
            std::clamp(position - mRange.mAlign * mWindow.length, mBounds.least - kFarthest, mBounds.most + kFarthest);
    }
    mScale = mPixels / mWindow.length;
}

double TableAxis::GetShare(double value) const { return std::clamp((value - mBounds.least) / GetSpan(), 0.0, 1.0); }

void TableAxis::Show(double first, double length) {
    length = std::clamp(length, mBounds.shortest, GetSpan());
    // The window is pushed back rather than shortened: with bounds 0 to 1000, a first value of 900
    // and length 200 become 800 to 1000.
    first = std::max(mBounds.least, std::min(first, mBounds.most - length));
    const TAxisRange before = mRange;
    mRange.mAutoFit = 0;
    mRange.mRange = static_cast<float>(length);
    mRange.mPos = static_cast<float>(first + mRange.mAlign * length);
    if (mRange != before) mParams.MarkChanged();
    // The window is read back from the floats just stored, so what is shown agrees with the
    // record.
    Apply(mBounds, mPixels);
}

void TableAxis::MoveEdge(bool isFirst, double by) {
    const double first = mWindow.first, end = first + mWindow.length;
    if (!isFirst) return Show(first, std::min(end + by, mBounds.most) - first);
    // Stopping the edge at the shortest length keeps the other end still: 100 to 300 moved by 500
    // with a shortest length of 10 gives 290 to 300.
    const double moved = std::max(mBounds.least, std::min(first + by, end - mBounds.shortest));
    Show(moved, end - moved);
}

void TableAxis::Zoom(double factor) {
    const double length = std::clamp(mWindow.length * factor, mBounds.shortest, GetSpan());
    // The point at mAlign stays in place: 100 to 300 halved with align 0.5 becomes 150 to 250.
    Show(mWindow.first + (mWindow.length - length) * mRange.mAlign, length);
}

// From the fitted state the first step only leaves the fit; the next one halves the window.
void TableAxis::ZoomIn() { Zoom(mWindow.isFitted ? 1 : 0.5); }

void TableAxis::ZoomOut() {
    // The length went through a float, so the span is rounded likewise before they are compared.
    if (mWindow.length < static_cast<float>(GetSpan()))
        Zoom(2);
    else if (!mWindow.isFitted)
        ToggleFit();
}

void TableAxis::ToggleFit() {
    // Where the span cannot be made shorter, the axis stays fitted.
    mRange.mAutoFit = !mRange.mAutoFit || GetSpan() <= mBounds.shortest;
    mParams.MarkChanged();
    Apply(mBounds, mPixels);
}

// ---- The grid

void TableAxis::AddMarks(std::vector<Mark>& marks, double origin, double step, int32_t level) const {
    const double count = static_cast<double>(marks.size());
    const double firstLine = std::ceil((std::max(mWindow.first, mBounds.least) - origin) / step);
    for (size_t i = 0; i < marks.size(); ++i) {  // there are fewer lines than pixels
        // Multiplying from the origin avoids adding up rounding errors. With origin 0, step 4,
        // scale 8 and a window from 10, the first line is 12 at pixel 16.
        const double value = origin + (firstLine + static_cast<double>(i)) * step, pixel = ToPixel(value) + 0.5;
        if (value > mBounds.most || !(pixel < count)) break;
        if (pixel >= 0) marks[static_cast<size_t>(pixel)] = {level + 1, static_cast<float>(value)};
    }
}

std::vector<TableAxis::Mark> TableAxis::MakeMarks(const TGridParams& grid, int32_t count, bool thinsOut) const {
    constexpr int32_t kCoarsest = TGridParams::kNumLevels - 1, kMostDoublings = 64;
    std::vector<Mark> marks(count);
    // From fine to coarse, so that a coarser line replaces a finer one on the same pixel.
    for (int32_t level = 0; level <= kCoarsest; ++level) {
        if (!grid.IsLevelVisible(level, mScale)) continue;
        AddMarks(marks, grid.mOrigin, grid.GetStep(level), level);
        thinsOut = false;
    }
    double step = grid.GetStep(kCoarsest);
    for (int32_t i = 0; thinsOut && i < kMostDoublings && std::isfinite(step); ++i, step *= 2) {
        if (step * mScale < TGridParams::kLeastSpacing) continue;
        AddMarks(marks, 0, step, kCoarsest);
        break;
    }
    return marks;
}
