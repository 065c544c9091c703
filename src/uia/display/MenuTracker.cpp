/*
 * Runs menus modally, either a single one or those of a window's menu bar. A tracker lives on the
 * stack, takes the input grab and keeps its open menus in mPopups, outermost first. Wait lets the
 * desktop run until OnPointer or OnKey sets mDone, or the owner is destroyed. Pointer events pass
 * through PointAt, which finds the menu that was hit and opens or closes submenus; Choose stores
 * the id of the chosen command. Each Popup lays out, scrolls and paints one menu in a window of
 * its own.
 */
#include "uia/display/MenuTracker.h"

#include <algorithm>
#include <cctype>

#include "uia/display/Look.h"
#include "uia/display/MenuPlace.h"
#include "uia/display/MenuText.h"
#include "uia/display/VirtualKey.h"

namespace platform {

using ZA::UIA::Picture;

namespace {

constexpr int32_t kRowHeight = 18;
constexpr int32_t kMargin = 4;
constexpr int32_t kTextStart = 12;
constexpr int32_t kShortcutGap = 24;
constexpr int32_t kMoreHeight = kRowHeight / 2;
constexpr int32_t kShadow = 1;  // at the right and below

// The innermost tracker; each remembers the one before it and puts it back at its end.
MenuTracker* tracking = nullptr;

}  // namespace

// One open menu.
class MenuTracker::Popup final : public WindowClient {
public:
    Popup(SystemMenu& menu, SystemWindow& owner, const TRect& beside, bool submenu, bool showMnemonics)
        : mMenu(menu), mShowMnemonics(showMnemonics) {
        // Comes first, because PlaceMenu needs the size. It may grant less height than the content
        // has, and the menu then scrolls.
        Layout();
        SystemWindow::Params params;
        params.style =
            SystemWindow::kMenu | SystemWindow::kPassive | SystemWindow::kTopmost | SystemWindow::kTranslucent;
        params.parent = &owner;
        params.rect = PlaceMenu(mWidth, mContentHeight + 2 * kMargin + kShadow, beside, submenu,
                                Desktop::Get().GetDisplay().GetWorkAreaNear(beside.GetTopLeft()));
        params.placed = true;
        mWindow = SystemWindow::Create(params, *this);
        if (mWindow) mWindow->Show(true, false);
    }
    ~Popup() {
        // Null when the window could not be created or has already gone, as kGone clears it.
        if (mWindow) mWindow->Destroy();
    }

    SystemMenu& GetMenu() { return mMenu; }
    SystemWindow* GetWindow() { return mWindow; }
    int32_t GetHot() const { return mHot; }
    bool Contains(TPoint screen) const { return mWindow && mWindow->GetRect().Contains(screen); }

    // The hot item is the one that keys act on and whose submenu opens. The highlight follows it
    // here, while Highlight moves the highlight alone.
    void SetHot(int32_t item) {
        if (item == mHot) return;
        mHot = mHighlighted = item;
        if (item >= 0) ScrollTo(item);
        if (mWindow) mWindow->Invalidate();
    }

    // Scrolls to the first checked item without making it hot.
    void ShowChecked() {
        const auto checked = std::ranges::find(mMenu.items, true, &SystemMenu::Item::checked);
        if (checked != mMenu.items.end()) ScrollTo(int32_t(checked - mMenu.items.begin()));
    }

    void Highlight(int32_t item) {
        if (item == mHighlighted) return;
        mHighlighted = item;
        if (mWindow) mWindow->Invalidate();
    }

    // -1 beside the items and on separators.
    int32_t GetItemAt(TPoint screen) const {
        if (!Contains(screen)) return -1;
        const TPoint point = screen - mWindow->GetRect().GetTopLeft();
        for (size_t i = 0; i < mPlaces.size(); ++i) {
            if (GetPlace(i).Contains(point) && !mMenu.items[i].separator) return int32_t(i);
        }
        return -1;
    }

    // What a submenu opens beside. It spans nearly the whole menu, so that the submenu lies at the
    // menu's side, and starts kMargin higher, so that the submenu's first row is level with the
    // item.
    TRect GetItemOnScreen(int32_t item) const {
        TRect rect = GetPlace(size_t(item));
        rect.Offset(mWindow->GetRect().GetTopLeft());
        return {mWindow->GetRect().left + 2, rect.top - kMargin, mWindow->GetRect().right - kShadow - 2, rect.bottom};
    }

    // by is 1 or -1. With no hot item, down starts at item 0 and up at the last: of 5 items, (5 -
    // 1 + 5) % 5 = 4. Separators are skipped, disabled items are not. A menu that is empty or has
    // nothing but separators stays as it is.
    void Step(int32_t by) {
        const int32_t count = int32_t(mMenu.items.size());
        int32_t item = mHot < 0 && by < 0 ? count : mHot;
        for (int32_t i = 0; i < count; ++i) {
            item = (item + by + count) % count;
            if (!mMenu.items[size_t(item)].separator) {
                SetHot(item);
                return;
            }
        }
    }

    void Scroll(int32_t rows) {
        const int32_t scrolled = std::clamp(mScroll + rows * kRowHeight, 0, GetMostScroll());
        if (scrolled == mScroll) return;
        mScroll = scrolled;
        if (mWindow) mWindow->Invalidate();
    }

    // A menu that is higher than the screen moves on while the pointer rests on one of its arrows.
    void ScrollAtEdge(TPoint screen) {
        // Asked on every turn of Wait, so a resting pointer keeps the menu moving until Scroll
        // reaches its limit.
        if (!Contains(screen) || mContentHeight <= GetInnerHeight()) return;
        const TRect& rect = mWindow->GetRect();
        if (screen.y < rect.top + kMargin + kMoreHeight) Scroll(-1);
        if (screen.y >= rect.bottom - kMargin - kMoreHeight) Scroll(1);
    }

    bool OnMessage(Message& message) override {
        if (message.kind == MessageKind::kGone) mWindow = nullptr;
        if (message.kind != MessageKind::kPaint) return false;
        // The whole menu is painted anew each time, so Invalidate needs no region.
        Picture& picture = message.window->GetBuffer();
        Draw(picture);
        message.window->BufferChanged({0, 0, picture.width, picture.height});
        return true;
    }

private:
    // The first pass finds the widest label and shortcut of each column, the second gives each
    // item its place from them. Places ignore scrolling, which GetPlace applies later.
    void Layout() {
        struct Column {
            int32_t label = 60, shortcut = 0, rows = 0;
            bool submenus = false;
        };
        std::vector<Column> columns(1);
        for (const SystemMenu::Item& item : mMenu.items) {
            // A column is opened only after one that has rows, so a mark on the first item leaves
            // no empty column.
            if (item.newColumn && columns.back().rows > 0) columns.emplace_back();
            Column& column = columns.back();
            ++column.rows;
            if (item.separator) continue;
            column.label = std::max(column.label, GetMenuTextWidth(item.text));
            const std::string_view shortcut = GetShortcutText(item.text);
            if (!shortcut.empty())
                column.shortcut = std::max(column.shortcut, kShortcutGap + look::GetTextWidth(shortcut));
            column.submenus = column.submenus || item.submenu;
        }
        int32_t left = kMargin;
        int32_t rows = 0;
        size_t number = 0;
        mShortcuts.clear();
        mPlaces.clear();
        for (const Column& column : columns) {
            // Without shortcuts or submenus, a label of 60 gives 8 + 60 + 0 + 8 = 76; a submenu's
            // arrow makes it 92. Shortcut and arrow share the space, and the wider need counts.
            const int32_t width =
                kTextStart - kMargin + column.label + std::max(column.shortcut, column.submenus ? 16 : 0) + 8;
            for (int32_t row = 0; row < column.rows && number < mMenu.items.size(); ++row, ++number) {
                mPlaces.push_back({left, kMargin + row * kRowHeight, left + width, kMargin + (row + 1) * kRowHeight});
                mShortcuts.push_back(left + kTextStart - kMargin + column.label + kShortcutGap);
            }
            left += width;
            rows = std::max(rows, column.rows);
        }
        mWidth = left + kMargin + kShadow;
        // The longest column decides the height.
        mContentHeight = rows * kRowHeight;
    }

    // Until the window exists, all content counts as visible, so there is nothing to scroll.
    int32_t GetInnerHeight() const {
        return mWindow ? mWindow->GetRect().GetHeight() - 2 * kMargin - kShadow : mContentHeight;
    }

    int32_t GetMostScroll() const { return std::max(0, mContentHeight - GetInnerHeight()); }

    TRect GetPlace(size_t item) const {
        TRect rect = mPlaces[item];
        rect.OffsetVertical(-mScroll);
        return rect;
    }

    void ScrollTo(int32_t item) {
        const TRect rect = GetPlace(size_t(item));
        // Half a row at either end stays free, as the arrows are painted there. With an inner
        // height of 100 the limits are 13 and 95, so an unscrolled item from 94 to 112 moves the
        // menu by 17.
        const int32_t first = kMargin + kMoreHeight, last = kMargin + GetInnerHeight() - kMoreHeight;
        const int32_t scrolled = mScroll + std::min(rect.top - first, 0) + std::max(rect.bottom - last, 0);
        mScroll = std::clamp(scrolled, 0, GetMostScroll());
    }

    // An arrow where the menu goes on.
    void DrawMore(Picture& picture, bool above) const {
        const int32_t width = picture.width - kShadow;
        const int32_t top = above ? kMargin : picture.height - kShadow - kMargin - kMoreHeight;
        picture.FillRect(0, top, width, kMoreHeight, look::kMenuBack);
        const int32_t x = width / 2 - 3, y = top + kMoreHeight / 2 - 2;
        if (above) {
            look::DrawBits(picture, x, y, {"...#", "..###", ".#####", "#######"}, look::kCream);
        } else {
            look::DrawBits(picture, x, y, {"#######", ".#####", "..###", "...#"}, look::kCream);
        }
    }

    void Draw(Picture& picture) const {
        const int32_t width = picture.width - kShadow;
        const int32_t height = picture.height - kShadow;
        picture.Clear(0);
        // The shadow's line at the right and below, then the slab with its corners cut by one.
        for (int32_t y = 1; y < height; ++y) picture.GetRow(y)[width] = 0x80000000;
        for (int32_t x = 1; x < width; ++x) picture.GetRow(height)[x] = 0x80000000;
        for (int32_t y = 0; y < height; ++y) {
            const int32_t cut = y == 0 || y == height - 1;
            std::fill(picture.GetRow(y) + cut, picture.GetRow(y) + width - cut, uint32_t(look::kMenuEdge));
        }
        picture.FillRect(1, 1, width - 2, height - 2, look::kMenuBack);
        // The slab's cut corner at the lower right belongs to the shadow.
        picture.GetRow(height - 1)[width - 1] = 0x80000000;
        // Rows that are scrolled halfway out must not run over the margins.
        picture.SetClipRect({1, kMargin, width - 1, height - kMargin});
        for (size_t i = 0; i < mPlaces.size(); ++i) DrawItem(picture, i);
        // The arrows come after the items, because they cover part of the rows beneath them.
        if (mScroll > 0) DrawMore(picture, true);
        if (mScroll < GetMostScroll()) DrawMore(picture, false);
        picture.ResetClip();
        // Text is drawn over what shines through, so its pixels must cover.
        for (int32_t i = 0; i < picture.width * picture.height; ++i) {
            // Only pixels with a colour but no alpha are made opaque. The shadow has alpha of its
            // own, and the cut corners are 0 and stay transparent.
            if (picture.pixels[i] >> 24 == 0 && picture.pixels[i] != 0) picture.pixels[i] |= 0xff000000;
        }
    }

    void DrawItem(Picture& picture, size_t number) const {
        const SystemMenu::Item& item = mMenu.items[number];
        const TRect rect = GetPlace(number);
        if (item.separator) {
            picture.FillRect(rect.left, rect.top + 9, rect.GetWidth(), 1, 0xff7e7d71);
            return;
        }
        const bool hot = mHighlighted == int32_t(number);
        uint32_t colour = item.disabled ? look::kMenuOff : look::kCream;
        if (hot) {
            picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(),
                             item.disabled ? look::kRidge : look::kCream);
            // A disabled item gets a darker bar and keeps its dim text.
            if (!item.disabled) colour = look::kInk;
        }
        const int32_t text = rect.left + kTextStart - kMargin;
        DrawMenuText(picture, text, rect.top + 1, item.text, colour, mShowMnemonics);
        look::DrawText(picture, mShortcuts[number], rect.top + 1, GetShortcutText(item.text), colour);
        if (item.checked)
            look::DrawBits(picture, rect.left, rect.top + 6, {"..#", ".###", "#####", ".###", "..#"}, colour);
        if (item.submenu)
            look::DrawBits(picture, rect.right - 7, rect.top + 5, {"#", "##", "###", "####", "###", "##", "#"}, colour);
    }

    // Not owned: the menu has to outlive its popup.
    SystemMenu& mMenu;
    SystemWindow* mWindow = nullptr;
    // One for each item, in the same order, as if the menu were not scrolled.
    std::vector<TRect> mPlaces;
    std::vector<int32_t> mShortcuts;  // where they start
    int32_t mWidth = 0;
    int32_t mContentHeight = 0;
    // In pixels, from 0 to GetMostScroll().
    int32_t mScroll = 0;
    // -1 for none.
    int32_t mHot = -1;
    int32_t mHighlighted = -1;  // the hot item, or one that the pointer only crosses
    bool mShowMnemonics;
};

// mOuter takes the old value of tracking before the body replaces it.
MenuTracker::MenuTracker(SystemWindow& owner) : mOwner(owner), mOuter(tracking) {
    tracking = this;
    Desktop& desktop = Desktop::Get();
    desktop.CancelModes();
    desktop.SetGrab(this);
}

MenuTracker::~MenuTracker() {
    CloseTo(0);
    tracking = mOuter;
    Desktop& desktop = Desktop::Get();
    // Released only while it is still this tracker's, so that a grab taken by something else
    // survives.
    if (desktop.GetGrab() == this) desktop.SetGrab(nullptr);
}

bool MenuTracker::IsTracking() { return tracking != nullptr; }

// The outermost menu of the innermost tracker, not the submenu that is open in it.
const SystemMenu* MenuTracker::GetOpenMenu() {
    return tracking && !tracking->mPopups.empty() ? &tracking->mPopups.front()->GetMenu() : nullptr;
}

void MenuTracker::Wait() {
    // The condition is asked again and again while messages are handled. Work that depends on time
    // and not on input is done here: scrolling at an arrow, and taking the item on which a
    // crossing pointer stopped.
    Desktop::Get().RunWhile([this] {
        TPoint pointer;
        if (!mPopups.empty() && Desktop::Get().GetDisplay().GetPointer(pointer)) mPopups.back()->ScrollAtEdge(pointer);
        if (mPointer.IsCrossing()) PointAt(mPointer.GetPoint(), false);  // it may have come to rest
        return !mDone && !mOwner.IsDestroyed();
    });
}

int32_t MenuTracker::Track(SystemMenu& menu, SystemWindow& owner, const TRect& beside) {
    const Desktop::Hold hold;
    MenuTracker tracker(owner);
    tracker.Open(menu, beside, false);
    // A place without height is just a point, and the menu there starts unscrolled.
    const bool isList = beside.GetHeight() > 0;  // of a field
    if (isList && !tracker.mPopups.empty()) tracker.mPopups.back()->ShowChecked();
    tracker.Wait();
    return tracker.mChosen;
}

void MenuTracker::TrackBar(SystemWindow& window, int32_t item, bool byKeyboard) {
    const Desktop::Hold hold;
    int32_t chosen = 0;
    {
        // The inner block ends the tracker before the command is sent. Its handler thus runs with
        // the menus closed and the grab released, and can open a menu or dialog of its own.
        MenuTracker tracker(window);
        tracker.mIsBar = true;
        tracker.mShowMnemonics = byKeyboard;
        tracker.OpenBarMenu(item);
        // By keyboard, the first item is hot from the start.
        if (byKeyboard && !tracker.mPopups.empty()) tracker.mPopups.back()->Step(1);
        tracker.Wait();
        chosen = tracker.mChosen;
    }
    window.mOpenMenu = -1;
    // Handlers that ran while the menu was open may have destroyed the window.
    if (window.IsDestroyed()) return;
    window.FrameChanged();
    if (chosen != 0) window.Send(MessageKind::kCommand, chosen);
}

void MenuTracker::Open(SystemMenu& menu, const TRect& beside, bool submenu) {
    Message message;
    message.kind = MessageKind::kMenuOpening;
    message.menu = &menu;
    // Sent before the popup is made, so that the owner can still change the items, as
    // MdiClient::UpdateMenu does, and Layout measures the final ones. The handler may also end the
    // tracking or destroy the owner, hence the check.
    mOwner.Send(message);
    if (mDone || mOwner.IsDestroyed()) return;
    mPointer.Open();
    mPopups.push_back(std::make_unique<Popup>(menu, mOwner, beside, submenu, mShowMnemonics));
}

void MenuTracker::OpenBarMenu(int32_t item) {
    CloseTo(0);
    // Set for an entry without a menu, too: it is then shown as open with mPopups empty, and the
    // arrow keys go on from it.
    mOwner.mOpenMenu = item;
    mOwner.FrameChanged();
    SystemMenu::Item& entry = mOwner.GetMenuBar()->items[size_t(item)];
    if (!entry.submenu || entry.disabled) return;
    TRect rect = mOwner.GetMenuBarItemRect(size_t(item));
    // From the window's coordinates to the screen's, in which PlaceMenu works.
    rect.Offset(mOwner.GetRect().GetTopLeft());
    Open(*entry.submenu, rect, false);
}

// Closes the innermost menus first.
void MenuTracker::CloseTo(size_t count) {
    while (mPopups.size() > count) mPopups.pop_back();
}

void MenuTracker::OpenSubmenu(bool selectFirst) {
    // Needs an open menu. The reference stays good when mPopups grows, since the vector holds
    // pointers to the popups.
    Popup& popup = *mPopups.back();
    const int32_t hot = popup.GetHot();
    if (hot < 0) return;
    SystemMenu::Item& item = popup.GetMenu().items[size_t(hot)];
    if (!item.submenu || item.disabled) return;
    Open(*item.submenu, popup.GetItemOnScreen(hot), true);
    // Open may have added nothing; stepping would then move the parent's hot item.
    if (selectFirst && !mPopups.empty() && mPopups.back().get() != &popup) mPopups.back()->Step(1);
}

// Works on the innermost menu, so number must be one of its items. An item with a submenu opens it
// and the tracking goes on; a disabled one or a separator does nothing.
void MenuTracker::Choose(int32_t number) {
    if (number < 0) return;
    Popup& popup = *mPopups.back();
    const SystemMenu::Item& item = popup.GetMenu().items[size_t(number)];
    if (item.disabled || item.separator) return;
    popup.SetHot(number);
    if (item.submenu) {
        OpenSubmenu(true);
        return;
    }
    mChosen = item.id;
    mDone = true;
}

// Wraps at both ends: with 4 entries, one step left of 0 is (0 - 1 + 4) % 4 = 3. Does nothing for
// a menu without a bar.
void MenuTracker::StepBar(int32_t by) {
    if (!mIsBar) return;
    const int32_t count = int32_t(mOwner.GetMenuBar()->items.size());
    OpenBarMenu((mOwner.mOpenMenu + by + count) % count);
    if (!mPopups.empty()) mPopups.back()->Step(1);
}

// Answers the innermost menu there, counted from 1; 0 for none. A click means what it hits.
size_t MenuTracker::PointAt(TPoint point, bool clicked) {
    // Searched from the innermost menu outwards, because a submenu may lie over its parent.
    size_t level = mPopups.size();
    while (level > 0 && !mPopups[level - 1]->Contains(point)) --level;
    Popup* const popup = level > 0 ? mPopups[level - 1].get() : nullptr;
    const int32_t item = popup ? popup->GetItemAt(point) : -1;
    // Crossing is possible only in a menu with a submenu open. That submenu is mPopups[level], as
    // level counts from 1.
    const bool isOther = popup && item != popup->GetHot(), isCrossing = isOther && level < mPopups.size();
    // Called on every move, also with an empty rectangle, since it measures way and time from the
    // places it was given.
    const bool isUnderWay = mPointer.Follow(point, isCrossing ? mPopups[level]->GetWindow()->GetRect() : TRect());
    // While the pointer hurries towards the submenu, only the highlight moves. As soon as Follow
    // answers false, or on a click, the item under the pointer takes over and the old submenu
    // closes.
    if (isOther && (clicked || !isUnderWay)) {
        // Makes this popup the innermost, on which OpenSubmenu works. Beside the items, item is
        // -1: the submenu closes and none opens.
        CloseTo(level);
        popup->SetHot(item);
        OpenSubmenu(false);
    }
    // The highlight is what a click would hit, also while another item's submenu stays open.
    for (const auto& each : mPopups) each->Highlight(each.get() == popup ? item : each->GetHot());
    return level;
}

void MenuTracker::OnPointer(const InputEvent& event) {
    const bool isButton = event.kind == InputKind::kButton;
    // From here to the return, the pointer is inside a menu; what follows deals with the bar and
    // the rest of the screen.
    if (const size_t level = PointAt(event.point, isButton); level > 0) {
        Popup& popup = *mPopups[level - 1];
        if (event.kind == InputKind::kWheel) {
            popup.Scroll(event.delta > 0 ? -1 : 1);
            PointAt(event.point, false);  // another item lies there now
        }
        if (!isButton) return;
        // A release chooses after a press inside a menu, or when it lies away from the click that
        // opened the menu; pressing, dragging and letting go therefore works in one movement.
        // Where the press has just opened a submenu, the level is no longer the innermost, and the
        // release leaves it open.
        if (event.pressed) {
            mPressed = true;
        } else if (level == mPopups.size() && (mPressed || !mPointer.IsWhereOpened(event.point))) {
            Choose(popup.GetHot());
        }
        return;
    }

    SystemWindow::Hit hit;
    if (mIsBar) hit = mOwner.HitTest(event.point - mOwner.GetRect().GetTopLeft());
    if (event.kind == InputKind::kPointerMoved) {
        // Moving along the bar switches menus without a click.
        if (hit.part == SystemWindow::Part::kMenuBar && hit.item >= 0 && hit.item != mOwner.mOpenMenu)
            OpenBarMenu(hit.item);
        if (!mPopups.empty() && mPopups.back()->GetHot() >= 0 && hit.part == SystemWindow::Part::kNowhere)
            mPopups.back()->SetHot(-1);
        return;
    }
    if (event.kind != InputKind::kButton) return;
    // A press outside the menus ends the tracking, on the bar as well.
    if (event.pressed) {
        mDone = true;
    } else if (hit.item >= 0 && mPopups.empty()) {
        // An item of the bar without a menu is a command.
        const SystemMenu::Item& item = mOwner.GetMenuBar()->items[size_t(hit.item)];
        if (item.IsCommand() && !item.disabled) mChosen = item.id;
        mDone = true;
    }
}

void MenuTracker::OnKey(const InputEvent& event) {
    if (!event.pressed) return;
    // The bar stands on an entry without an open menu: left and right move on, any other key ends
    // it.
    if (mPopups.empty()) {
        if (event.virtualKey == kLeft || event.virtualKey == kRight) {
            StepBar(event.virtualKey == kLeft ? -1 : 1);
        } else {
            mDone = true;
        }
        return;
    }
    Popup& popup = *mPopups.back();
    switch (event.virtualKey) {
        case kUp: popup.Step(-1); break;
        case kDown: popup.Step(1); break;
        // Clearing the hot item makes Step begin at the first end, and for kEnd at the last, so
        // separators there are skipped.
        case kHome: popup.SetHot(-1), popup.Step(1); break;
        case kEnd: popup.SetHot(-1), popup.Step(-1); break;
        case kEnter: Choose(popup.GetHot()); break;  // the space bar is the clock's
        case kAltKey:
        case kF10: mDone = true; break;
        case kEscape:
        case kLeft:
            // Both keys close one submenu. In the outermost menu, left goes to the previous entry
            // of the bar and escape ends the tracking.
            if (mPopups.size() > 1) {
                CloseTo(mPopups.size() - 1);
            } else if (event.virtualKey == kLeft) {
                StepBar(-1);
            } else {
                mDone = true;
            }
            break;
        case kRight: {
            const size_t before = mPopups.size();
            OpenSubmenu(true);
            // No submenu was opened, so the key means the next entry of the bar.
            if (mPopups.size() == before) StepBar(1);
            break;
        }
        default: {
            // A marked letter chooses; without one, the letter goes to the next item that starts with it.
            const auto& items = popup.GetMenu().items;
            for (size_t i = 0; i < items.size(); ++i) {
                if (!items[i].separator && GetMnemonic(items[i].text) == event.virtualKey) {
                    Choose(int32_t(i));
                    return;
                }
            }
            for (size_t i = 1; i <= items.size(); ++i) {
                // Starts behind the hot item and comes to it last: with 5 items and item 3 hot,
                // the order is 4, 0, 1, 2, 3. Pressing a letter repeatedly thus goes round all
                // items that start with it.
                const size_t next = (size_t(std::max(popup.GetHot(), 0)) + i) % items.size();
                const std::string& text = items[next].text;
                if (!items[next].separator && !text.empty() && std::toupper(uint8_t(text[0])) == event.virtualKey) {
                    popup.SetHot(int32_t(next));
                    return;
                }
            }
        }
    }
}

}  // namespace platform
