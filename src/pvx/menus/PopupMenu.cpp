/*
 * Runs a tree of menus in which submenus belong to items and the top menu takes the input for all
 * of them. The globals hold what the tree shares, and one tree is open at a time. Open places a
 * menu beside a rectangle and stretches the top menu's rectangle over it; MoveTo then follows the
 * pointer and opens or closes submenus. Choose marks the chosen row, closes the tree and only then
 * tells listeners, first of the closing and then of the change. Points are tested against
 * mOpenRect and mItemArea, which Layout sets, so a menu must be opened before it can be hit.
 */
#include "pvx/menus/PopupMenu.h"

#include <algorithm>
#include <utility>

#include "pvx/base/Records.h"
#include "pvx/forms/Form.h"
#include "pvx/forms/FormContainer.h"
#include "pvx/forms/FormManager.h"
#include "pvx/forms/ManagerContainer.h"
#include "uia/Events.h"
#include "uia/Picture.h"
#include "uia/display/MenuPlace.h"
#include "uia/display/MenuPointer.h"

namespace ZA::PVX {

using namespace ZA::UIA;

namespace {

PopupMenu::Look gDefaultLook;
PopupMenu* gOpenMenu = nullptr;   // the top menu of the open tree
PopupMenu* gHoverMenu = nullptr;  // the one of the tree that was last under the pointer
PopupMenu* gDragged = nullptr;    // the one whose scroll bar is held
// Follows the pointer for the whole tree: where it was when a menu opened, and whether it is
// crossing other rows on its way to an open submenu.
platform::MenuPointer gPointer;

// Any missing link in the chain gives null, and Open then does without an overlay.
FormManager* FindFormManager(Form* form) {
    FormContainer* host = form ? form->GetHost() : nullptr;
    ManagerContainer* container = host ? host->GetManagerContainer() : nullptr;
    return container ? container->GetFormManager() : nullptr;
}

}  // namespace

// Visits a menu before its submenus, open or not. The visitor is copied on the way down, so
// results must be captured by reference.
template <class Visit>
void PopupMenu::ForEachMenu(Visit visit) {
    visit(*this);
    for (const auto& item : mItems) {
        if (item->submenu) item->submenu->ForEachMenu(visit);
    }
}

// Menus copy the look when they are constructed, so those that exist already keep theirs.
void PopupMenu::SetDefaultLook(const Look& look) { gDefaultLook = look; }

PopupMenu::PopupMenu() : mLook(gDefaultLook) {
    mLayer = kTopLayer;
    mFont.SetId(mLook.fontId, nullptr);
}

PopupMenu::~PopupMenu() {
    if (mOverlayShown) PopupMenu::Close(true);
    // The globals are plain pointers and would outlive the menu.
    if (gOpenMenu == this) gOpenMenu = nullptr;
    if (gHoverMenu == this) gHoverMenu = nullptr;
    if (gDragged == this) gDragged = nullptr;
}

// Items.

int32_t PopupMenu::AppendItem(const std::string& text, const std::string& caption, intptr_t id) {
    auto item = std::make_unique<MenuItem>();
    item->text = text;
    item->caption = caption;
    item->id = id;
    mItems.push_back(std::move(item));
    return GetItemCount() - 1;
}

// A separator takes up an index like any other row, so indices and ids drift apart behind it.
int32_t PopupMenu::AppendSeparator() {
    const int32_t index = AppendItem({}, -1);
    mItems[index]->isSeparator = true;
    return index;
}

// Also the range check for the setters below; -1, which stands for no row, gives null.
const MenuItem* PopupMenu::GetItem(int32_t index) const {
    return index >= 0 && index < GetItemCount() ? mItems[index].get() : nullptr;
}

bool PopupMenu::SetItemText(int32_t index, const std::string& text, const std::string& caption) {
    if (!GetItem(index)) return false;
    mItems[index]->text = text;
    mItems[index]->caption = caption;
    return true;
}

bool PopupMenu::SetItemId(int32_t index, intptr_t id) {
    if (!GetItem(index)) return false;
    mItems[index]->id = id;
    return true;
}

bool PopupMenu::SetItemState(int32_t index, int32_t state) {
    if (!GetItem(index)) return false;
    mItems[index]->checkState = state;
    return true;
}

// Takes ownership of the menu and deletes the one that was there; null just removes it.
bool PopupMenu::SetSubmenu(int32_t index, PopupMenu* menu) {
    if (!GetItem(index)) return false;
    mItems[index]->submenu.reset(menu);
    // Passed down through the new menu's own submenus, so a tree can be built from the bottom up:
    // with C put into B and then B into A, both end with A as their root.
    if (menu) menu->SetRoot(GetRoot());
    return true;
}

void PopupMenu::SetRoot(PopupMenu* root) {
    mRoot = root;
    for (const auto& item : mItems) {
        if (item->submenu) item->submenu->SetRoot(root);
    }
}

void PopupMenu::RemoveAllItems() {
    // Both indices would point past the end once the items are gone.
    mSelected = mHighlighted = -1;
    mItems.clear();
}

bool PopupMenu::SelectById(intptr_t id) {
    bool found = false;
    // The whole tree holds at most one choice, so it is cleared from the root, even though the
    // search covers just this menu and those below. An unknown id therefore leaves nothing
    // selected.
    GetRoot()->ForEachMenu([](PopupMenu& menu) { menu.mSelected = -1; });
    ForEachMenu([&](PopupMenu& menu) {
        for (int32_t i = 0; !found && i < menu.GetItemCount(); ++i) {
            // Separators are skipped explicitly, since their id of -1 could match the one sought.
            if (menu.mItems[i]->isSeparator || menu.mItems[i]->id != id) continue;
            menu.mSelected = i;
            found = true;
        }
    });
    return found;
}

PopupMenu* PopupMenu::FindSelectedMenu() {
    PopupMenu* found = nullptr;
    ForEachMenu([&found](PopupMenu& menu) {
        if (!found && menu.mSelected != -1) found = &menu;
    });
    return found;
}

bool PopupMenu::SetFont(uint32_t id) {
    // The font manager comes from the root, as submenus open without a form of their own.
    if (!mFont.SetId(id, GetRoot()->GetFontManager())) return false;
    Invalidate();
    return true;
}

void PopupMenu::SetColours(uint32_t background, uint32_t highlight, uint32_t shadow, uint32_t frame) {
    mLook.background = background;
    mLook.highlight = highlight;
    mLook.shadow = shadow;
    mLook.frame = frame;
    mLook.edge = 0;
}

void PopupMenu::AttachToForm(Form* form) {
    Control::AttachToForm(form);
    mFont.Load(GetFontManager());
    // Open stretches mRect over the open tree; Close puts this one back.
    mHomeRect = mRect;
    AddTimer(0, 1);
}

void PopupMenu::DetachFromForm() {
    RemoveTimer(0);
    mFont.Release(GetFontManager());
    if (gOpenMenu == this) gOpenMenu = nullptr;
    gDragged = nullptr;
    // Marks the whole tree closed directly. A later Close finds both flags down and returns at
    // once.
    ForEachMenu([](PopupMenu& menu) { menu.mOpen = false; });
    mOverlayShown = false;
    Control::DetachFromForm();
}

// Geometry.

int32_t PopupMenu::GetItemHeight() const {
    const Font* font = GetMenuFont();
    return (font ? font->GetHeight() : 10) + kRowExtra;
}

// One row with a mark indents them all, so that the texts line up.
int32_t PopupMenu::GetTextIndent() const {
    const bool hasMarks =
        std::any_of(mItems.begin(), mItems.end(), [](const auto& item) { return item->checkState != kNoMark; });
    return hasMarks ? kMarkWidth + 5 : 0;
}

Size PopupMenu::GetContentSize() const {
    const Font* font = GetMenuFont();
    int32_t width = 0;
    for (const auto& item : mItems) {
        const int32_t arrow = item->submenu ? 2 * kMarkWidth + 4 : 0;
        width = std::max(width, (font ? font->GetTextWidth(item->text) : 0) + arrow);
    }
    return {GetTextIndent() + width, GetItemCount() * GetItemHeight()};
}

int32_t PopupMenu::GetScrollRange() const { return std::max(GetContentSize().height - mItemArea.GetHeight(), 0); }

void PopupMenu::Layout(const TRect& beside) {
    const Form* form = GetRoot()->mForm;
    // Without a form the space is as good as unlimited. Half the largest value leaves room for
    // additions without overflow.
    const Size bounds = form ? form->GetSize() : Size{INT32_MAX / 2, INT32_MAX / 2};
    const Size content = GetContentSize();
    const int32_t height = content.height + 2 * kInset + kShadow;
    const auto place = [&](int32_t barWidth) {
        const int32_t width = std::max(content.width + 2 * kInset + kShadow + barWidth, mMinimumWidth);
        mOpenRect = platform::PlaceMenu(width, height, beside, mRoot, {0, 0, bounds.width, bounds.height});
    };
    // First placed without a scroll bar. If the place turns out lower than the content needs, the
    // bar is shown and the menu placed again, wider by the bar.
    place(0);
    mScrollBarShown = mOpenRect.GetHeight() < height;
    if (mScrollBarShown) place(kBarWidth + kInset);
    mItemArea = {mOpenRect.left + kInset, mOpenRect.top + kInset, mOpenRect.right - kInset,
                 mOpenRect.bottom - kInset - kShadow};
    if (mScrollBarShown) mItemArea.right -= kInset + kBarWidth;
    const int32_t rows = mItemArea.GetHeight() / GetItemHeight();
    // Puts the selected row near the middle. With 30 rows of 20 in an area of 200, row 12 gives (5
    // - 12) * 20 = -140 and shows at 240 - 140 = 100. With no selection the -1 gives 120, which is
    // clamped to 0.
    mScrollY = std::clamp((rows / 2 - mSelected) * GetItemHeight(), -GetScrollRange(), 0);  // the choice is in sight
}

PopupMenu* PopupMenu::FindMenuAt(TPoint point) {
    if (!mOpen) return nullptr;
    for (const auto& item : mItems) {  // a submenu may lie over its parent
        PopupMenu* found = item->submenu ? item->submenu->FindMenuAt(point) : nullptr;
        if (found) return found;
    }
    return mOpenRect.Contains(point) ? this : nullptr;
}

// mScrollY is zero or negative. With the area's top at 10, a scroll of -40 and rows of 20, y 35
// gives (35 + 40 - 10) / 20 = 3. Separators count as rows here, so callers must sort them out.
int32_t PopupMenu::GetIndexAt(TPoint point) const {
    if (!mItemArea.Contains(point)) return -1;
    const int32_t index = (point.y - mScrollY - mItemArea.top) / GetItemHeight();
    return index < GetItemCount() ? index : -1;
}

// What a click would hit, also while another item's submenu stays open.
int32_t PopupMenu::GetHighlighted() const {
    return gPointer.IsCrossing() && this == gHoverMenu ? GetIndexAt(gPointer.GetPoint()) : mHighlighted;
}

// Covers the home rectangle and the place of every menu in the tree, so one call repaints whatever
// opened or closed.
void PopupMenu::InvalidateOpenArea() {
    PopupMenu* root = GetRoot();
    if (!root->mForm) return;
    TRect area = root->mHomeRect;
    root->ForEachMenu([&area](PopupMenu& menu) { area.Unite(menu.mOpenRect); });
    root->mForm->InvalidateRect(area);
}

// Opening and closing.

void PopupMenu::Open(TRect beside, Form* hostForm, bool overlay, bool takeFocus) {
    // Only a top menu closes the other tree; a submenu belongs to the one that is open.
    if (!mRoot && gOpenMenu && gOpenMenu != this) gOpenMenu->CloseTree();
    gPointer.Open();
    FormManager* manager = overlay ? FindFormManager(hostForm) : nullptr;
    if (manager) {
        // The overlay lies in the window, so the rectangle is moved from the form's coordinates to
        // the window's.
        TPoint corner = beside.GetTopLeft();
        hostForm->PointToWindow(corner);
        beside.Offset(corner - beside.GetTopLeft());
        manager->ShowOverlayControl(this);
    }
    mOverlayShown = manager != nullptr;
    mOpener = hostForm;
    Layout(beside);
    mOpen = true;
    // The pointer hasn't moved yet, so the highlight starts on the current choice.
    mHighlighted = mSelected;
    PopupMenu* root = GetRoot();
    // The top menu covers its whole open tree, so that it gets the mouse everywhere in it.
    root->SetRect(root == this ? mOpenRect : root->mRect.United(mOpenRect));
    // Submenus find this set already and take neither the place nor the focus.
    if (!gOpenMenu) {
        gOpenMenu = root;
        if (takeFocus) SetFocus();
    }
    InvalidateOpenArea();
}

void PopupMenu::Close(bool forget) {
    if (!mOpen && !mOverlayShown) return;
    mOpen = false;
    // Comes before mOpenRect is emptied, or the area that the menu leaves wouldn't be repainted.
    InvalidateOpenArea();
    mOpenRect = {};
    gHoverMenu = gDragged = nullptr;
    if (forget && gOpenMenu == this) gOpenMenu = nullptr;
    // The rest concerns the top menu alone, which has the focus, the overlay and the stretched
    // rectangle.
    if (mRoot) return;
    if (HasFocus()) ReleaseFocus();
    if (mOverlayShown) {
        // Lowered before the call, so that a Close which comes back from there finds nothing to
        // do.
        mOverlayShown = false;
        if (FormManager* manager = FindFormManager(mForm)) manager->HideOverlay();
    } else {
        SetRect(mHomeRect);
    }
}

// Closes the deepest first. A closed submenu isn't searched further, since its own submenus were
// closed along with it.
void PopupMenu::CloseSubmenus() {
    for (const auto& item : mItems) {
        if (!item->submenu || !item->submenu->mOpen) continue;
        item->submenu->CloseSubmenus();
        item->submenu->Close(false);
    }
}

void PopupMenu::CloseTree() {
    PopupMenu* root = GetRoot();
    root->CloseSubmenus();
    root->Close(true);
}

// Kept apart from Close, which is silent; whoever closes the tree by input calls this afterwards.
void PopupMenu::TellClosing(int event, void* data) {
    ControlEventData record = {event, data};
    Notify(kMenuClosing, &record);
}

// Input. The top menu gets it for the whole tree.

bool PopupMenu::HandleEvent(int event, void* data) {
    switch (event) {
        case kTimer:
            if (mOpen && gPointer.IsCrossing()) MoveTo(gPointer.GetPoint());  // it may have come to rest
            return false;
        case kMouseButton: {
            const auto& button = *static_cast<const MouseButtonEventData*>(data);
            const TPoint point = {button.x, button.y};
            if (button.action == kRelease) return ReleaseAt(point, data);
            if (button.button == kLeftButton) return LeftPress(point, data);
            return button.button == kRightButton && OpenAt(point, kRightClick);
        }
        case kMouseMove: {
            const auto& mouse = *static_cast<const MouseEventData*>(data);
            return MoveTo({mouse.x, mouse.y});
        }
        case kMouseWheel: return OnWheel(data);
        case kFocusWithdrawn:
            if (!mOpen) return true;
            CloseTree();
            TellClosing(event, data);
            return true;
        default: return false;
    }
}

// Refuses while any tree is open. The rectangle passed on is a single point, so the menu opens
// right at the pointer.
bool PopupMenu::OpenAt(TPoint point, int32_t mode) {
    if (gOpenMenu || (mOpenMode != mode && mOpenMode != kAnyClick)) return false;
    Open({point.x, point.y, point.x, point.y}, nullptr, false, true);
    return true;
}

bool PopupMenu::LeftPress(TPoint point, void* data) {
    if (!mOpen) return OpenAt(point, kLeftClick);
    PopupMenu* menu = FindMenuAt(point);
    // A press beside the menus closes them and is used up by that.
    if (!menu) {
        CloseTree();
        TellClosing(kMouseButton, data);
        return true;
    }
    // Beside the rows lies the scroll bar. The drag is measured from this start, so rounding
    // doesn't add up from move to move.
    if (menu->mScrollBarShown && point.x >= menu->mItemArea.right) {
        gDragged = menu;
        menu->mDragStartY = point.y;
        menu->mDragStartScroll = menu->mScrollY;
        return true;
    }
    // The answer is ignored on purpose of staying open: a press on a separator or on a row with a
    // submenu is used up without closing anything.
    Choose(menu, menu->GetIndexAt(point), data);
    return true;
}

bool PopupMenu::ReleaseAt(TPoint point, void* data) {
    if (!mOpen) return false;
    // The release that ends a scroll bar drag chooses nothing, wherever it happens.
    if (std::exchange(gDragged, nullptr)) return true;
    TPoint screen = point;
    PointToScreen(screen);
    if (gPointer.IsWhereOpened(screen)) return false;  // whose press opened it waits for this
    if (PopupMenu* const menu = FindMenuAt(point)) Choose(menu, menu->GetIndexAt(point), data);
    return true;
}

bool PopupMenu::Choose(PopupMenu* menu, int32_t index, void* data) {
    const MenuItem* item = menu->GetItem(index);
    if (!item || item->isSeparator || item->submenu) return false;
    GetRoot()->ForEachMenu([](PopupMenu& m) { m.mSelected = -1; });
    menu->mSelected = index;
    int32_t& state = menu->mItems[index]->checkState;
    // Rows without a mark stay so; the others switch between marked and unmarked.
    if (state != kNoMark) state = state == kMarked ? kUnmarked : kMarked;
    // Closed before listeners are told, so they find no open menu and may open another.
    CloseTree();
    TellClosing(kMouseButton, data);
    MenuEventData record = {{kMouseButton, data}, index, menu};
    Notify(kChanged, &record);
    return true;
}

bool PopupMenu::MoveTo(TPoint point) {
    if (!mOpen) return false;
    if (PopupMenu* const dragged = gDragged) {
        const int32_t content = std::max(dragged->GetContentSize().height, 1);
        // The share of the content that shows. With 200 of 400 pixels in sight it is 0.5, so 10
        // pixels down on the bar scroll the rows by -10 / 0.5 = -20. The lower bounds keep both
        // divisions away from zero.
        const float shown = std::min(float(dragged->mItemArea.GetHeight()) / float(content), 1.0f);
        const float way = float(dragged->mDragStartY - point.y) / std::max(shown, 0.0001f);
        dragged->ScrollTo(static_cast<int32_t>(way) + dragged->mDragStartScroll);
        return true;
    }
    if (gPointer.IsCrossing()) InvalidateOpenArea();  // the highlight leaves what was crossed
    PopupMenu* menu = FindMenuAt(point);
    if (!menu) return gPointer.Follow(point, {});  // beside them nothing is crossed
    gHoverMenu = menu;
    int32_t index = menu->GetIndexAt(point);
    const MenuItem* item = menu->GetItem(index);
    if (item && item->isSeparator) index = -1;
    const bool isOther = index != menu->mHighlighted;
    // The row that is still highlighted, if the pointer is now on another. The rectangle of its
    // submenu is the goal that gPointer measures the movement against.
    const MenuItem* const open = isOther ? menu->GetItem(menu->mHighlighted) : nullptr;
    if (gPointer.Follow(point, open && open->submenu ? open->submenu->mOpenRect : TRect())) InvalidateOpenArea();
    // While the pointer crosses rows towards the open submenu, the submenu and the highlight stay;
    // the timer asks again in case it stops halfway.
    if (gPointer.IsCrossing() || !isOther) return false;
    menu->CloseSubmenus();
    menu->mHighlighted = index;
    if (item && item->submenu) {
        // The row as it lies on the screen after scrolling; the submenu is placed beside it.
        const int32_t top = menu->mOpenRect.top + kInset + menu->mScrollY + menu->GetItemHeight() * index;
        const TRect row = {menu->mOpenRect.left, top, menu->mOpenRect.right + 1, top + menu->GetItemHeight()};
        item->submenu->Open(row, nullptr, false, false);
    }
    InvalidateOpenArea();
    return true;
}

void PopupMenu::ScrollTo(int32_t y) {
    mScrollY = std::clamp(y, -GetScrollRange(), 0);
    // Goes through the root, since that is the control attached to the form.
    GetRoot()->Invalidate();
}

bool PopupMenu::OnWheel(const void* data) {
    if (!mOpen) return false;
    const auto& wheel = *static_cast<const MouseWheelEventData*>(data);
    PopupMenu* menu = gHoverMenu ? gHoverMenu : this;
    const int32_t step = wheel.modifiers & kCtrl ? menu->mItemArea.GetHeight() : menu->GetItemHeight();
    // A wheel notch is 120, so with rows of 20 a delta of 240 scrolls 40 pixels, two rows. With
    // Ctrl a notch moves a full page.
    menu->ScrollTo(menu->mScrollY + wheel.delta * step / 120);
    MoveTo({wheel.x, wheel.y});  // another item lies there now
    return true;
}

// The resource.

bool PopupMenu::ReadResource(ZA::GP::BinaryStream& stream) {
    RemoveAllItems();
    if (!Control::ReadResource(stream)) return false;
    READ_VERSION(stream, 1, "PopupMenu control");
    // The test of the stream ends the loop early when the data runs out, whatever the count says.
    for (uint32_t count = stream.ReadUInt32(); count > 0 && IsGood(stream); --count) {
        if (stream.ReadBool()) {
            AppendSeparator();
            continue;
        }
        const std::string text = ReadText(stream);
        AppendItem(text, stream.ReadInt32());
    }
    return IsGood(stream);
}

// Captions, submenus, marks and the selection aren't stored. A separator is just its flag, which
// ReadResource relies on when it skips the text and id.
bool PopupMenu::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    stream.WriteInt32(1);
    stream.WriteInt32(GetItemCount());
    for (const auto& item : mItems) {
        stream.WriteBool(item->isSeparator);
        if (item->isSeparator) continue;
        WriteText(stream, item->text);
        stream.WriteInt32(static_cast<int32_t>(item->id));
    }
    return IsGood(stream);
}

}  // namespace ZA::PVX
