#pragma once

#include <array>
#include <optional>

#include "media/tables/TableStep.h"
#include "views/tables/Param2DView.h"
#include "views/tables/TableGraph.h"

// The table of an Audio Table or Event Table on a panel. Edits go straight into its cells; each gesture is a
// step. Source files: ArrayViewMouse, ArrayViewKeys and ArrayViewMenu.
class ArrayView : public Param2DView {
public:
    void Invalidate(uint32_t flags = 0) override;
    void Layout() override;
    bool OnKeyDown(const ZA::UIA::KeyEventData& key) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;

    bool CanCopyData() const override;
    bool CanPasteData() const override;
    void CutData() override;
    void CopyData() override;
    void PasteData() override;

protected:
    // The inputs that say where the module reads and writes: each is a column, with its row in the next one.
    ArrayView(EventArrayViewData& record, int32_t readPort, int32_t writePort);

    void OnTick() override;
    void AppendOwnMenuItems(ZA::UIA::HMenu& menu) override;

    bool HasData() const override { return GetTable(); }
    void OnGraphDown(TPoint point, uint32_t modifiers) override;
    void OnGraphDrag(TPoint point, uint32_t modifiers) override;
    void OnGraphUp(TPoint point, uint32_t modifiers) override;
    void OnGraphCancelled() override;
    bool OnGraphDoubleClick() override;
    void ShowViewRangeText() override;
    TStr FormatColumn(double column) const override;
    void DrawPositionLines(ViewPainter& painter) override;

private:
    enum DrawConstraint { kFreehand, kHeldValue, kStraightLine, kPickedOnly };

    // All but the cells that decides what the graph looks like. It is drawn anew when this is another.
    struct Look {
        const TRealArray* table = nullptr;
        std::array<TableAxis::Window, 3> windows;
        std::array<int32_t, 9> settings{};
        std::array<float, 6> numbers{};
        TableSpan selectedColumns, selectedRows;

        bool operator==(const Look&) const = default;
    };
    struct Marker {
        TRect rect;
        uint32_t colour;

        bool operator==(const Marker&) const = default;
    };
    struct Cell {
        int32_t column = 0, row = 0;
        float value = 0;
    };

    TRealArray* GetTable() const;
    const TArrayModParams& GetReading() const;
    float GetShownRow() const;  // of the graphs that show one

    void ApplyViewport();
    Look ReadLook() const;
    void RenderAll();
    void AddMarker(std::vector<Marker>& markers, int32_t voice, int32_t port, uint32_t colour) const;
    void UpdatePositionLines();

    std::string FormatRow(double row) const;
    std::string FormatCellValue(double value) const;
    void ShowStatus(const std::string& text);  // for a while; then the table's name is back
    void ShowSelectionText();
    void ShowCellText(const Cell& cell);

    // ---- The mouse
    void BeginEdit(const char* step);  // before cells are changed
    int32_t ToCell(double position, int32_t size) const;
    float Quantized(double value) const;
    Cell FindCell(TPoint point, const int32_t* heldRow = nullptr) const;
    void WriteCell(const Cell& cell);
    void WriteRamp(Cell from, const Cell& to);
    void WritePath(const Cell& from, const Cell& to);
    void DrawBegin(TPoint point, uint32_t modifiers);
    void DrawDrag(TPoint point, uint32_t modifiers);
    void DrawEnd(TPoint point, uint32_t modifiers);
    TPoint FindSelectionEdge(TPoint point) const;
    void SelectBegin(TPoint point);
    void SelectDrag(TPoint point);
    void RotateDrag(TPoint point);
    void AddDrag(TPoint point);
    void ScaleBegin();
    void ScaleDrag(TPoint point);

    // ---- Keys and commands
    void MoveByArrow(bool isUpright, int32_t direction, uint32_t modifiers);
    void SelectShown(bool columns, bool rows);
    void ShowAll();
    void ShowSelection();
    void TrimToSelection();
    void LoadData();
    void SaveData(bool askForName);
    struct MenuCommand;
    std::vector<MenuCommand> ListCommands();

    const int32_t mReadPort, mWritePort;
    Look mLook;
    bool mRedrawPending = true;
    std::vector<Marker> mMarkers;  // in the view
    int32_t mStatusTicks = 0;

    TPoint mPressPoint, mSelectionAnchor, mRotated;
    bool mIsBesideLast = false;  // the last press, of the one before
    Cell mLastCell;
    DrawConstraint mConstraint = kFreehand;
    float mAdded = 0;
    std::optional<TableStep> mStep;  // once cells are changed
    std::vector<float> mUnscaled;    // the selection, while it is scaled
};

class AudioArrayView : public ArrayView {
public:
    explicit AudioArrayView(AudioArrayViewData& record) : ArrayView(record, 0, 2) {}
};

class EventArrayView : public ArrayView {
public:
    explicit EventArrayView(EventArrayViewData& record) : ArrayView(record, 0, 3) {}
};
