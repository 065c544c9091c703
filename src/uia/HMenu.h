#pragma once
#include <cstdint>
#include <string>

#include "tools/TPoint.h"
#include "uia/Handles.h"

namespace ZA::UIA {

class EventTarget;
class WindowBase;
struct MenuItemEventData;

// Refers to a menu and owns nothing. Positions count from 0; inserting at a negative one appends.
class HMenu {
public:
    enum ItemFlag : int32_t { kDisabled = 1, kChecked = 2, kNewColumn = 4 };
    enum ItemKind : int32_t { kCommandItem, kSubmenu, kSeparator };

    HMenu() = default;
    explicit HMenu(MenuHandle handle) : mHandle(handle) {}
    HMenu(const HMenu&) = default;
    HMenu& operator=(const HMenu&) = default;
    virtual ~HMenu() = default;

    MenuHandle CreatePopup();
    bool DestroyHandle();
    MenuHandle GetHandle() const { return mHandle; }

    // The shortcut ("Ctrl+S") is written behind the text and works once the menu is the application's main menu.
    // Inserting answers the position, or the number of items after an append; 0 and no item for a shortcut that can't
    // be shown.
    int32_t InsertItem(int32_t position, const char* text, int32_t command, int32_t flags = 0,
                       uint32_t accelerator = 0);
    int32_t InsertSubmenu(int32_t position, const char* text, const HMenu& submenu);  // this menu owns it from now on
    int32_t InsertSeparator(int32_t position);
    bool DeleteItem(int32_t position);

    int32_t GetItemCount() const;
    int32_t GetItemId(int32_t position) const;
    int32_t GetItemKind(int32_t position) const;
    HMenu GetSubmenu(int32_t position) const;
    int32_t FindItemPosition(int32_t command) const;  // among this menu's own items; -1 when missing
    bool FindItem(int32_t command, HMenu& menu, int32_t& position) const;  // also in submenus
    HMenu FindSubmenuOf(int32_t command) const;

    // The whole displayed text, shortcut included.
    void SetItemTextAt(int32_t position, const char* text);
    void SetItemText(int32_t command, const char* text);
    void GetItemTextAt(int32_t position, std::string& text) const;
    void GetItemText(int32_t command, std::string& text) const;
    void CheckItemAt(int32_t position, bool checked);
    void CheckItem(int32_t command, bool checked);
    void EnableItemAt(int32_t position, bool enabled);
    void EnableItem(int32_t command, bool enabled);

    // Shows the menu at a screen point (null: at the pointer) and waits. Answers the chosen command or -1. With
    // dispatch the target gets it as an event, then the application. A field that ends at the point stays free.
    int32_t TrackPopup(EventTarget* target, WindowBase* window, bool dispatch, const TPoint* screenPoint,
                       int32_t fieldHeight = 0);

    // Lets the target, then the application, check and grey the items before the menu is seen.
    static void SendUpdateEvents(HMenu menu, EventTarget* target);

    // "\tCtrl+S"; empty for code 0. False when the code can't be shown.
    static bool FormatAccelerator(uint32_t code, std::string& text);

protected:
    MenuHandle mHandle = nullptr;
};

// Owns its menu until that becomes a submenu of another.
class HPopupMenu : public HMenu {
public:
    HPopupMenu() = default;
    HPopupMenu(const HPopupMenu&) = delete;
    HPopupMenu& operator=(const HPopupMenu&) = delete;
    ~HPopupMenu() override { DestroyHandle(); }

    HMenu Release() {
        const HMenu menu(mHandle);
        mHandle = nullptr;
        return menu;
    }
};

class HMenuBar : public HMenu {
public:
    MenuHandle CreateMenuBar();
};

// For handlers of the menu events: they change the item that the record names.
void SetMenuItemChecked(const MenuItemEventData& item, bool checked);
void SetMenuItemEnabled(const MenuItemEventData& item, bool enabled);
void SetMenuItemText(const MenuItemEventData& item, const char* text);  // keeps the shortcut

// Above 0 while TrackPopup shows a menu.
int32_t GetPopupTrackingDepth();

}  // namespace ZA::UIA
