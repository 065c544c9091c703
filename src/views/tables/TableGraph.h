#pragma once

#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "uia/Picture.h"
#include "views/tables/TableAxis.h"

// Draws a table into a picture. It reads a few cells for each pixel, however many the table has.
struct TableGraph {
    struct Colours {
        uint32_t line, fill, background, grid;
        uint32_t least, most, empty;  // of the colour field
    };

    void Draw(const std::vector<TableAxis::Mark>& columnMarks);

    ZA::UIA::Picture& picture;
    const TRealArray& table;
    const TArrayModParams& reading;
    TArrayViewParams& params;
    const TableAxis &columns, &rows, &values;
    float row;  // that the graphs of one row show
    Colours colours;

private:
    static constexpr int32_t kSubSteps = 8;  // samples in a column of pixels that holds several cells

    // From the lowest to the highest pixel of a column, counted upwards. They may lie outside the picture.
    struct Span {
        int32_t low, high;

        bool Holds(int32_t pixel) const { return (pixel >= low) & (pixel <= high); }
    };

    Span ReadSpan(int32_t x) const;
    void DrawCurve();
    std::vector<int32_t> MapColumns(int32_t perPixel) const;
    int32_t MapRow(double position) const;
    void DrawColourField();
    void DrawBand(const std::vector<int32_t>& cells, int32_t tableRow, int32_t top, int32_t bottom);
    void DrawManyLines();
    void DrawGrids(const std::vector<TableAxis::Mark>& columnMarks);
    void DrawSelection();
};
