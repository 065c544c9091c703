#pragma once
#include <cstdint>
#include <string>

#include "pvx/base/ControlValue.h"
#include "tools/TPoint.h"

// What controls tell their listeners, and the record that comes with each event.
namespace ZA::PVX {

class Control;
class PopupMenu;
class TreeItem;

enum ControlEvent : int32_t {
    kChanged = 100001,               // clicked, chosen or set; the record is that of the control's kind
    kKeyboardFocusChanged = 100002,  // FocusEventData
    kPointReported = 100003,         // TPoint
    kEditStarted = 100004,           // ControlEventData
    kEditEnded = 100005,             // ControlEventData
    kTypingUndone = 100006,          // TextEventData, with what was typed; the edit goes on

    kMenuClosing = 100101,  // of a popup menu: ControlEventData, also just before a choice
    kMenuOpens = 100101,    // of a button menu: MenuOpensEventData

    // Lists: ListControlEventData of the plain list, ListEventData of the multi-column list.
    kListButton = 100101,
    kListDragStarts = 100102,
    kListDropPending = 100103,  // the rows dragged out of the list are about to be dropped
    kListDragOver = 100104,     // true accepts the drop
    kListDrop = 100105,
    kRowSelected = 100106,
    kRowDeselected = 100107,
    kCellClicked = 100108,  // on a selected row: the cell may be about to be edited
    kCellEdited = 100109,
    kCellEditCancelled = 100110,
    kColumnResized = 100111,
    kColumnSorted = 100112,
    kCellEditorOpened = 100201,  // CellEditorEventData

    // Trees: TreeEventData.
    kTreeButton = 100101,
    kTreeDragStarts = 100102,
    kTreeDragOver = 100103,  // true accepts the drop
    kTreeDrop = 100104,
    kItemSelected = 100105,
    kItemDeselected = 100106,
    kItemExpanded = 100107,
    kItemCollapsed = 100108,
};

// Events of the toolkit that travel downwards, to forms and controls, like those of the window.
enum FormEvent : int {
    kFocusWithdrawn = 100001,      // the control no longer gets every mouse event
    kEditingInterrupted = 100002,  // the keyboard went elsewhere
    kHintQuery = 100003,           // HintQueryData
};

struct HintQueryData {
    int32_t x;
    int32_t y;
    std::string text;  // answer
};

// The start of every record: the user-interface event behind it and its data, or 0 and null when code was behind it.
struct ControlEventData {
    int32_t event = 0;
    void* data = nullptr;
};

struct FocusEventData : ControlEventData {
    bool hasFocus;
};
struct SwitchEventData : ControlEventData {  // also of a button menu: the value is the row that was chosen
    int32_t value;
};
struct SelectorEventData : ControlEventData {
    int32_t step;
    float value;
};
struct ValueEventData : ControlEventData {
    ControlValue value;
    bool final;  // false while the mouse still drags
};
struct TextEventData : ControlEventData {
    const char* text;
};
struct MenuEventData : ControlEventData {
    int32_t index;
    PopupMenu* menu;  // that holds the item: the menu itself or one of its submenus
};
struct MenuOpensEventData : ControlEventData {
    PopupMenu* menu;
};
struct ListControlEventData : ControlEventData {
    int32_t row = -1;
    int32_t column = -1;
    bool onHeader = false;
    bool onIcon = false;
};
struct TreeEventData : ControlEventData {
    int32_t x = 0;
    int32_t y = 0;
    TreeItem* item = nullptr;
};

namespace DETAIL {

struct ListEventData : ControlEventData {
    int32_t row = -1;
    int32_t column = -1;
};
struct CellEditorEventData : ListEventData {
    Control* editor = nullptr;
};

}  // namespace DETAIL

}  // namespace ZA::PVX
