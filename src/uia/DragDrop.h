#pragma once
#include <cstdint>

#include "gp/FileName.h"
#include "tools/TPoint.h"
#include "uia/Handles.h"

namespace ZA::UIA {

class EventTarget;
struct MouseButtonEventData;
class WindowBase;

// What is dragged. Types are numbers that targets compare.
class DragDropData {
public:
    static constexpr int32_t kFileNames = 0x8000;  // DragDropFileNameData

    virtual ~DragDropData() = default;

    static int32_t ReserveType(int32_t bits);
    static int32_t RegisterType(const char* name);
    static int32_t MakeType(int32_t number) { return number; }
    static bool HasRegisteredTypes();
    static void ResetTypes();
};

// Files and folders in the order in which they were dropped.
class DragDropFileNameData : public DragDropData, public ZA::GP::FileNameColl {};

struct DragDescription {
    enum Mode : int32_t { kShellDrop, kLoopTracked, kWindowTracked, kWindowTracked2 };

    int32_t mode = kLoopTracked;
    int32_t type = DragDropData::kFileNames;
    WindowBase* sourceWindow = nullptr;
    void* sourceReference = nullptr;      // the caller's own
    EventTarget* sourceTarget = nullptr;  // told before the drop and at the end
    TPoint start;
    DragDropData* payload = nullptr;
    bool ownsPayload = false;  // deleted when the drag ends
    CursorHandle acceptCursor = nullptr;
    CursorHandle refuseCursor = nullptr;
};

void SetDragCursors(CursorHandle accept, CursorHandle refuse);
void BeginDrag(const DragDescription& description);
void EndDrag();  // dropped or not; nothing when no drag is on

bool IsDragActive();
bool IsDragTracking();  // followed by the message loop
bool IsShellDrop();     // files from outside

// Whether the last press of a button has become a drag (Desktop::IsDrag). On its way back it stays one, and nothing is
// dropped before.
bool IsPressDragged();

// For what a press takes hold of: who taps and takes hold again at once may want to drag it. So a double click becomes
// a press, and comes again when the button goes up without a drag, or without a turn where a press turns at once. Only
// who holds the mouse (SetFocus) until then gets it.
void PressFirst(MouseButtonEventData& mouse, bool turnsAtOnce = false);

// For what has rows, on each press: quick clicks on two of them are two clicks, however close they lie.
void TellRowsApart(MouseButtonEventData& mouse, intptr_t row);

// The steps of a drag, for the window procedure.
bool HandleDragMouseEvent(WindowBase* window, int event, void* data);
bool DragOver(WindowBase* window, TPoint point);
bool DropOnTarget(WindowBase* window);
bool NotifyDragFinished(WindowBase* window);
void SetDragFeedbackCursor(WindowBase* window, CursorHandle cursor);

// Whoever ends while it takes part is forgotten.
void ForgetDragTarget(const EventTarget* target);

}  // namespace ZA::UIA
