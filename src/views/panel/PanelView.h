#pragma once

#include <vector>

#include "views/base/WindowViewImpl.h"

class InstrView;

// The ensemble's panel: the header of the ensemble and the views of all instruments. With automatic layout they stand
// in rows; each instrument remembers its column and row. Without, each stays where it was put.
class PanelView : public WindowViewImpl {
public:
    PanelView();
    ~PanelView() override;

    void SetModule(TSModul* module) override;  // the ensemble's root only
    void Clear() override;
    void FitContent() override;
    void LayOutAgain() override;
    void Settle() override;
    void Resize(Size size) override;
    void RebuildLayout();  // automatic layout was switched

    // Which instruments are shown, where, and with which panel.
    void CapturePanelset(Panelset& set) const;
    void ApplyPanelset(const Panelset& set);
    void ShowOnlyInstrument(TSModul& instrument);

    // Called by the views of instruments.
    void ConstrainChildRect(InstrView* view, TRect& rect);  // to the view's place in the rows
    void TakeOutOfLayout(InstrView* view);
    void PutIntoLayout(InstrView* view, TPoint point);

    void AddView(KalvoroViewControl* view, bool relayout) override;
    void RemoveView(KalvoroViewControl* view, bool relayout) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;
    bool HandleEvent(int event, void* data) override;

protected:
    TPoint& GetContentShift() const override;
    void OnRightDown(const MouseButtonEventData& mouse) override;
    void OnLeftDown(const MouseButtonEventData& mouse) override;
    bool OnDoubleClick(const MouseButtonEventData& mouse) override;
    void OpenBackgroundMenu(TPoint point) override;
    void OpenSelectionMenu(TPoint point, const MenuCapabilities& capabilities) override;

private:
    struct Entry {
        InstrView* view;
        TRect rect;  // its place
    };
    struct Row {
        int32_t top = -1, height = -1, width = -1;
        bool isMinimized = false;
        std::vector<Entry> entries;
    };
    struct Place {
        int32_t column, row;
    };
    static constexpr int32_t kNewRow = -2;  // as a column: before this row

    bool IsAutomatic() const;
    void FitIntoSight();
    void ApplyEntry(TSModul* instrument, const PanelsetEntry* entry);
    Place HitTestLayout(TPoint point) const;
    void PlaceInLayout(InstrView* view, const TPoint* point);
    void RemoveFromLayout(const InstrView* view);
    void RenumberLayout();
    void RestoreRows();
    void ArrangeRows();
    void ApplyRow(Row& row);
    void PlaceRootView();
    Row* FindRow(const InstrView* view, Entry*& entry);
    void SetRowMinimized(Row& row, bool minimized);

    TInstr* GetTargetInstrument() const;  // whose controls are edited
    bool IsTargetLocked() const;
    bool HasSelectedModule();
    void SetClickPoint(TPoint point);
    void TogglePanelLock();
    void DeleteSelectedControls();
    void DuplicateSelectedControls();
    bool RunPanelCommand(int32_t command);
    bool HandleFiles(int event, ZA::UIA::DragEventData& drag);

    std::vector<Row> mRows;
    InstrView* mRootView = nullptr;
    int32_t mLayoutWidth = 100;  // of the widest row, or of the window
    int32_t mLayoutBusy = 0;     // above 0 views take the rectangles they are given
    TPoint mClickPoint;
    TPoint mDropPoint;
};
