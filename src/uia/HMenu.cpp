/*
 * Builds, searches and shows menus by working directly on the items of the platform's menu; an
 * HMenu is only a pointer to one level of them. Items are reached by position through GetItem,
 * which checks the range, or by command. The inserting methods each prepare an item and share
 * Insert. TrackPopup first sends the update events, so that handlers can check and grey items,
 * then waits for a choice, and offers the command along the same way: the target first, then the
 * application.
 */
#include "uia/HMenu.h"

#include <algorithm>

#include "tools/Scopes.h"
#include "uia/Application.h"
#include "uia/Events.h"
#include "uia/Keys.h"
#include "uia/WindowBase.h"
#include "uia/display/Desktop.h"
#include "uia/display/MenuTracker.h"
#include "uia/display/SystemMenu.h"

namespace ZA::UIA {

using platform::SystemMenu;

namespace {

// Limits the text alone; InsertItem adds the shortcut after cutting.
constexpr size_t kMaxItemText = 999;
constexpr size_t kMaxReadText = 255;

// A count instead of a flag, because an event handler called by one TrackPopup can start another.
int32_t trackingDepth = 0;

// The pointer leads into the item vector, so it must not be kept across an insert or delete.
SystemMenu::Item* GetItem(MenuHandle menu, int32_t position) {
    return menu && position >= 0 && size_t(position) < menu->items.size() ? &menu->items[size_t(position)] : nullptr;
}

// With three items, position -1 appends and answers 4, while position 1 inserts before the second
// item and answers 1. A missing menu answers 0, as does an insert at the front.
int32_t Insert(MenuHandle menu, int32_t position, SystemMenu::Item item) {
    if (!menu) return 0;
    const bool appends = position < 0 || size_t(position) >= menu->items.size();
    menu->items.insert(appends ? menu->items.end() : menu->items.begin() + position, std::move(item));
    return position < 0 ? int32_t(menu->items.size()) : position;
}

// The name that a shortcut shows for a key; false for keys that can't be one.
bool GetShortcutKey(int32_t key, std::string& name) {
    constexpr std::pair<int32_t, const char*> kSigns[] = {
        {kKeyGrave, "~"},        {kKeyMinus, "-"},     {kKeyEquals, "="},     {kKeyLeftBracket, "["},
        {kKeyRightBracket, "]"}, {kKeySemicolon, ";"}, {kKeyApostrophe, "'"}, {kKeyBackslash, "\\"},
        {kKeyComma, ","},        {kKeyPeriod, "."},    {kKeySlash, "/"}};
    // Signs, letters and digits are dealt with here because GetKeyName has no names for them.
    for (const auto& [sign, text] : kSigns) {
        if (key == sign) {
            name = text;
            return true;
        }
    }
    if ((key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z')) {
        name = char(key);
    } else if (key >= kKeyKeypad0 && key <= kKeyKeypadPlus) {
        // The order of the characters must match the order of the key numbers from kKeyKeypad0 to
        // kKeyKeypadPlus: an offset of 11 gives "Num*".
        name = std::string("Num") + "0123456789/*-+"[key - kKeyKeypad0];
    } else if (key >= kKeyF1 && key <= kKeyF12) {
        name = "F" + std::to_string(key - kKeyF1 + 1);
    } else if (key == kKeyCapsLock || key == kKeyShift || key == kKeyCtrl || key == kKeyNumLock) {
        // GetKeyName does know these keys, so they have to be refused explicitly.
        return false;
    } else {
        name = GetKeyName(uint32_t(key));
    }
    // A key that GetKeyName doesn't know has an empty name and is refused that way.
    return !name.empty();
}

}  // namespace

MenuHandle HMenu::CreatePopup() {
    mHandle = new SystemMenu;
    return mHandle;
}

MenuHandle HMenuBar::CreateMenuBar() { return CreatePopup(); }

// Submenus are deleted along with the items that own them. Only this object's pointer is cleared;
// other HMenu copies of the same menu must not be used any more.
bool HMenu::DestroyHandle() {
    if (!mHandle) return false;
    delete mHandle;
    mHandle = nullptr;
    return true;
}

bool HMenu::FormatAccelerator(uint32_t code, std::string& text) {
    text.clear();
    if (code == 0) return true;
    constexpr uint32_t kShown = kShift | kCtrl | kAlt | 0xffff;
    std::string key;
    // Any bit besides Shift, Ctrl, Alt and the low 16 is refused, so a code with kWindowsKey or
    // kKeypad can't be a shortcut.
    if (code & ~kShown || !GetShortcutKey(int32_t(code & 0xffff), key)) return false;
    text = "\t";
    // The order is fixed, whatever the code looks like: kShift | kCtrl | 'S' becomes
    // "Ctrl+Shift+S" behind the tab.
    for (const uint32_t modifier : {kCtrl, kAlt, kShift}) {
        if (code & modifier) text += std::string(GetKeyName(modifier)) + "+";
    }
    text += key;
    return true;
}

int32_t HMenu::InsertItem(int32_t position, const char* text, int32_t command, int32_t flags, uint32_t accelerator) {
    std::string shortcut;
    // Checked before anything is built, so a refused shortcut leaves the menu as it was.
    if (!FormatAccelerator(accelerator, shortcut)) return 0;
    SystemMenu::Item item;
    item.text = std::string(text).substr(0, kMaxItemText) + shortcut;
    item.id = command;
    item.data = accelerator;
    item.disabled = flags & kDisabled;
    item.checked = flags & kChecked;
    item.newColumn = flags & kNewColumn;
    return Insert(mHandle, position, std::move(item));
}

int32_t HMenu::InsertSubmenu(int32_t position, const char* text, const HMenu& submenu) {
    SystemMenu::Item item;
    item.text = text;
    // From here on the item owns the submenu, even if Insert finds no menu and drops the item. An
    // HPopupMenu must therefore be passed through Release, or its destructor would delete the
    // submenu a second time.
    item.submenu.reset(submenu.mHandle);
    return Insert(mHandle, position, std::move(item));
}

int32_t HMenu::InsertSeparator(int32_t position) {
    SystemMenu::Item item;
    item.separator = true;
    return Insert(mHandle, position, std::move(item));
}

bool HMenu::DeleteItem(int32_t position) {
    if (!GetItem(mHandle, position)) return false;
    // A submenu is deleted with its item, so an HMenu that GetSubmenu gave for it is dead
    // afterwards.
    mHandle->items.erase(mHandle->items.begin() + position);
    return true;
}

int32_t HMenu::GetItemCount() const { return mHandle ? int32_t(mHandle->items.size()) : 0; }

int32_t HMenu::GetItemId(int32_t position) const {
    const auto* const item = GetItem(mHandle, position);
    // Submenus and separators answer -1, just like a missing position.
    return item && item->IsCommand() ? item->id : -1;
}

int32_t HMenu::GetItemKind(int32_t position) const {
    const auto* const item = GetItem(mHandle, position);
    // A missing position counts as a command item here; GetItemId tells the difference with its
    // -1.
    return !item || item->IsCommand() ? kCommandItem : item->separator ? kSeparator : kSubmenu;
}

HMenu HMenu::GetSubmenu(int32_t position) const {
    const auto* const item = GetItem(mHandle, position);
    // For anything but a submenu the result has a null handle. Its item count is 0, so loops over
    // it simply end.
    return HMenu(item ? item->submenu.get() : nullptr);
}

int32_t HMenu::FindItemPosition(int32_t command) const {
    for (int32_t i = 0; i < GetItemCount(); ++i) {
        if (mHandle->items[size_t(i)].IsCommand() && mHandle->items[size_t(i)].id == command) return i;
    }
    return -1;
}

// Goes through the items in order and enters each submenu on reaching it, so the first match wins.
// menu and position are written only on success.
bool HMenu::FindItem(int32_t command, HMenu& menu, int32_t& position) const {
    for (int32_t i = 0; i < GetItemCount(); ++i) {
        const SystemMenu::Item& item = mHandle->items[size_t(i)];
        if (item.submenu) {
            if (GetSubmenu(i).FindItem(command, menu, position)) return true;
        } else if (!item.separator && item.id == command) {
            menu = *this;
            position = i;
            return true;
        }
    }
    return false;
}

HMenu HMenu::FindSubmenuOf(int32_t command) const {
    HMenu menu;
    int32_t position;
    return FindItem(command, menu, position) ? menu : HMenu();
}

void HMenu::SetItemTextAt(int32_t position, const char* text) {
    if (auto* const item = GetItem(mHandle, position)) item->text = text;
}
void HMenu::SetItemText(int32_t command, const char* text) {
    if (auto* const item = mHandle ? mHandle->Find(command) : nullptr) item->text = text;
}
void HMenu::GetItemTextAt(int32_t position, std::string& text) const {
    const auto* const item = GetItem(mHandle, position);
    text = item ? item->text.substr(0, kMaxReadText) : "";
}
void HMenu::GetItemText(int32_t command, std::string& text) const {
    const auto* const item = mHandle ? mHandle->Find(command) : nullptr;
    text = item ? item->text.substr(0, kMaxReadText) : "";
}
void HMenu::CheckItemAt(int32_t position, bool checked) {
    if (auto* const item = GetItem(mHandle, position)) item->checked = checked;
}
void HMenu::CheckItem(int32_t command, bool checked) {
    if (auto* const item = mHandle ? mHandle->Find(command) : nullptr) item->checked = checked;
}
void HMenu::EnableItemAt(int32_t position, bool enabled) {
    if (auto* const item = GetItem(mHandle, position)) item->disabled = !enabled;
}
void HMenu::EnableItem(int32_t command, bool enabled) {
    if (auto* const item = mHandle ? mHandle->Find(command) : nullptr) item->disabled = !enabled;
}

// To the target, when there is one, then to the application.
static bool Offer(EventTarget* target, int event, void* data) {
    Application* const application = GetApplication();
    // A target that answers true keeps the event from the application.
    return (target && target->SendEvent(event, data)) || (application && application->SendEvent(event, data));
}

// The copy of the HMenu gives the event record something to point to, while changes made through
// it reach the real items.
void HMenu::SendUpdateEvents(HMenu menu, EventTarget* target) {
    const auto send = [&](int event, int32_t command) {
        MenuItemEventData data{command, &menu};
        return Offer(target, event, &data);
    };
    // Whoever handles the opening event takes over this menu with all its submenus, as the loop
    // below is skipped.
    if (send(kMenuOpening, -1)) return;
    // The count is read again in each round, so a handler that removes items doesn't send the loop
    // past the end.
    for (int32_t i = 0; i < menu.GetItemCount(); ++i) {
        const int32_t kind = menu.GetItemKind(i);
        if (kind == kCommandItem) send(kUpdateMenuItem, menu.GetItemId(i));
        if (kind == kSubmenu) SendUpdateEvents(menu.GetSubmenu(i), target);
    }
}

int32_t HMenu::TrackPopup(EventTarget* target, WindowBase* window, bool dispatch, const TPoint* screenPoint,
                          int32_t fieldHeight) {
    // Counts back on every way out, the early returns included.
    const CountScope depth(trackingDepth);
    platform::Display& display = platform::Desktop::Get().GetDisplay();
    TPoint point;
    if (screenPoint) {
        point = *screenPoint;
    } else if (!display.GetPointer(point)) {
        return -1;
    }
    if (!mHandle || !window->GetHwnd()) return -1;
    SendUpdateEvents(*this, target);

    platform::DialogRequest request;
    request.kind = platform::DialogRequest::kMenu;
    // The display may answer the menu like a dialog, and the tracker runs only when it doesn't
    // confirm. The request lists this level's items, with separators as "-".
    for (const auto& item : mHandle->items) request.choices.push_back(item.separator ? "-" : item.text);
    const bool answered = display.AnswerDialog(request) && request.confirmed;
    // A strip without width that ends at the point: for (100,50) and a field height of 20 it
    // reaches from y 30 to 50.
    const TRect beside = {point.x, point.y - fieldHeight, point.x, point.y};
    const int32_t chosen =
        answered ? request.number : platform::MenuTracker::Track(*mHandle, *window->GetHwnd(), beside);
    // 0 stands for no choice, so a command with id 0 can't be reported.
    if (chosen == 0) return -1;
    if (dispatch) {
        CommandEventData data{chosen};
        // Whether anyone handled the command doesn't matter; the caller gets the number either
        // way.
        Offer(target, kCommand, &data);
    }
    return chosen;
}

void SetMenuItemChecked(const MenuItemEventData& item, bool checked) { item.menu->CheckItem(item.command, checked); }

void SetMenuItemEnabled(const MenuItemEventData& item, bool enabled) { item.menu->EnableItem(item.command, enabled); }

void SetMenuItemText(const MenuItemEventData& item, const char* text) {
    std::string before;
    item.menu->GetItemText(item.command, before);
    // Everything from the tab on is the shortcut and is put behind the new text: "Save\tCtrl+S"
    // with the new text "Store" becomes "Store\tCtrl+S".
    const size_t tab = before.find('\t');
    item.menu->SetItemText(item.command, (text + (tab == std::string::npos ? "" : before.substr(tab))).c_str());
}

int32_t GetPopupTrackingDepth() { return trackingDepth; }

}  // namespace ZA::UIA
