#pragma once
#include "core/model/Handles.h"
#include "pvx/controls/LabelControl.h"
#include "uia/Events.h"

namespace ZA::SDE {

class ModuleControl_SDE;
class StructureEditorForm;

// A connection on the board: a line between two boxes, or, when one end is a quick bus, a pickup or a constant, a short
// text at the other one, its terminal.
class WireControl_SDE : public PVX::LabelControl {
public:
    WireControl_SDE(StructureEditorForm& board, const SDI::Connection& connection);

    bool IsTerminalIn(SD::PinRole area) const;
    SDI::PropertySet GetTerminalProperties() const;  // of the bus or constant that it stands for, if any
    double GetDistance(TPoint point) const;          // infinite when it is out of reach

    // The board's layout
    void RefreshTerminal();
    void Place();

    void AttachToForm(PVX::Form* form) override;
    void Draw(UIA::Picture& picture) override;
    bool HandleEvent(int event, void* data) override;

private:
    bool IsTerminal() const { return !mpSource || !mpDestination; }
    bool FeedsBus() const { return !mpDestination; }  // only such a terminal can be moved
    SDI::Module GetHiddenModule() const;
    bool IsHighlighted() const;
    void PlaceLine();
    void PlaceLoop();
    template <class Function>
    void ForEachPart(const Function& function) const;
    void PlaceTerminal();
    bool OnMouseButton(const UIA::MouseButtonEventData& mouse);
    void DragTerminal(int32_t y);
    void EndTerminalDrag();

    StructureEditorForm& mBoard;
    const SDI::Connection mConnection;
    const ModuleControl_SDE* const mpSource;  // null when it is hidden; a wire goes before its modules
    const ModuleControl_SDE* const mpDestination;

    TPoint mStart, mEnd;           // of the line, or of a terminal's stub
    std::vector<TPoint> mCorners;  // between them, when the line leads around a box
    TRect mLabelRect;

    int32_t mPressY = 0;
    std::optional<int32_t> mDraggedBy;
};

}  // namespace ZA::SDE
