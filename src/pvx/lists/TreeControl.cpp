/*
 * Keeps a tree of owned items and shows the open part of it as indented lines that scroll, take
 * clicks and take drops. No line stores its position: ForEachLine counts through the open items
 * afresh, and drawing, hit tests, content size and offsets rest on that count. Input enters at
 * HandleEvent, goes from point to line to item, and reaches listeners through Tell. Listeners may
 * change the tree meanwhile, so OnButton and Toggle look the item up again, and ForgetItems clears
 * pointers before items die. After a change the pane needs Invalidate, which lays it out before
 * the repaint; AddItem leaves that to its caller.
 */
#include "pvx/lists/TreeControl.h"

#include <algorithm>

#include "pvx/base/Clipping.h"
#include "pvx/base/Text.h"
#include "pvx/forms/Form.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"

namespace ZA::PVX {

using namespace ZA::UIA;

TreeControl::TreeControl() : ScrollablePane(&mRect), mRoot("<root>", nullptr, nullptr) {
    // ForEachLine goes down into open items alone, so a closed root would hide the whole tree,
    // even with mShowRoot off.
    mRoot.isExpanded = true;
    SetBorders(3);
    ApplyDefaultLook();
}

void TreeControl::AttachToForm(Form* form) {
    Control::AttachToForm(form);
    AttachResources(form->GetResourceManager());
    mFont.Load(GetFontManager());
    mIcons.Load(GetPictureManager());
    RemoveTimer(kTimerKey);  // a form that is initialised again attaches its controls again
    // The ticks drive the scrolling near the edges during a drag and notice a drag that has ended
    // without an event; see kTimer in HandleEvent.
    AddTimer(kTimerKey, 0);
    Layout();
}

void TreeControl::DetachFromForm() {
    RemoveTimer(kTimerKey);
    mFont.Release(GetFontManager());
    mIcons.Release(GetPictureManager());
    if (mForm) ReleaseResources(mForm->GetResourceManager());
    Control::DetachFromForm();
}

void TreeControl::SetRect(const TRect& rect) {
    if (rect == mRect) return;
    Control::SetRect(rect);
    Invalidate();
}

// Lays the pane out before the repaint, since a new font, rectangle or item changes the content
// size. The Redraw override goes straight to the base class and so skips the layout. Without a
// form there is nothing to lay out yet; AttachToForm does it later.
void TreeControl::Invalidate(uint32_t flags) {
    if (mForm) Layout();
    Control::Invalidate(flags);
}

// False also when the part has this picture already. The part is used as an index unchecked, so
// the caller must pass a valid one.
bool TreeControl::LoadPartPicture(int32_t part, uint32_t id) {
    if (id == mParts[part].item.GetPictureId()) return false;
    return mParts[part].item.SetPictureId(id, GetPictureManager());
}

void TreeControl::SetFont(uint32_t id) {
    if (mFont.SetId(id, GetFontManager())) Invalidate();
}

// Items.

TreeItem* TreeControl::AddItem(TreeItem* parent, const std::string& text, void* data, bool sorted, TreeItem* after) {
    auto& siblings = parent->children;
    auto place = siblings.end();
    if (sorted) {
        // Stops at the first sibling that sorts behind the text, so equals keep their order of
        // arrival: "b" added to a, B, c lands between B and c. This relies on the siblings being
        // sorted already.
        place = std::find_if(siblings.begin(), siblings.end(),
                             [&text](const auto& item) { return CompareIgnoringCase(text, item->text) < 0; });
    } else if (after == parent) {
        place = siblings.begin();
    } else if (after) {
        place =
            std::find_if(siblings.begin(), siblings.end(), [after](const auto& item) { return item.get() == after; });
        // The new item goes behind the one found. An `after` that isn't among the siblings leaves
        // the end, so the item is appended.
        if (place != siblings.end()) ++place;
    }
    return siblings.insert(place, std::make_unique<TreeItem>(text, data, parent))->get();
}

// Must run before the items are destroyed, or mCurrentItem and mDropTarget would point to freed
// memory. It covers the item and everything below it.
void TreeControl::ForgetItems(TreeItem& item) {
    ForEachItem(item, [this](TreeItem& gone) {
        if (mCurrentItem == &gone) mCurrentItem = nullptr;
        if (mDropTarget == &gone) mDropTarget = nullptr;
    });
}

void TreeControl::DeleteChildren(TreeItem* item) {
    for (const auto& child : item->children) ForgetItems(*child);
    item->children.clear();
    Invalidate();
}

// Visits an item before its children and goes into closed ones too. The visitor is copied at every
// level, so what it gathers must be captured by reference, and it can't end the walk early.
template <class Visit>
void TreeControl::ForEachItem(TreeItem& item, Visit visit) {
    visit(item);
    for (const auto& child : item.children) ForEachItem(*child, visit);
}

// Null just clears the selection. mCurrentItem stays as it was.
void TreeControl::SelectItem(TreeItem* item) {
    DeselectAll(false);
    if (item) item->isSelected = true;
    Invalidate();
}

TreeItem* TreeControl::GetSelectedItem() {
    TreeItem* found = nullptr;
    ForEachItem(mRoot, [&found](TreeItem& item) {
        if (!found && item.isSelected) found = &item;
    });
    return found;
}

// The flags are all cleared before the first listener is told, so a listener that asks for the
// selection doesn't find a half cleared one.
void TreeControl::DeselectAll(bool notify) {
    std::vector<TreeItem*> deselected;
    ForEachItem(mRoot, [&deselected](TreeItem& item) {
        if (item.isSelected) deselected.push_back(&item);
        item.isSelected = false;
    });
    for (TreeItem* item : deselected) {
        if (notify) Tell(kItemDeselected, 0, nullptr, {}, item);
    }
}

// Lines.

int32_t TreeControl::GetLineHeight() const { return std::max(GetFontHeight(), GetIconHeight()) + mLineGap; }

// `line` runs through the whole recursion and grows only for items that take a line. A hidden root
// takes none, so its first child gets number 0. An answer of true passes up through all levels and
// ends the walk.
template <class Visit>
bool TreeControl::ForEachLine(TreeItem& item, int32_t& line, bool drawn, Visit& visit) {
    if (&item != &mRoot || mShowRoot) {
        if (visit(item, line)) return true;
        ++line;
    }
    if (!IsOpen(item) && !(drawn && item.isSelected && item.opensWhenSelected)) return false;
    for (const auto& child : item.children) {
        if (ForEachLine(*child, line, drawn, visit)) return true;
    }
    return false;
}

template <class Visit>
bool TreeControl::ForEachLine(bool drawn, Visit visit) {
    int32_t line = 0;
    return ForEachLine(mRoot, line, drawn, visit);
}

// The widest line is sought without the icon and its gap, which are the same on every line and are
// added once. Indent 4, depth 2 and 50 pixels of text give 58; a gap of 3 and icons of 16 make it
// 77.
TreeControl::Size TreeControl::GetContentSize() {
    int32_t lines = 0;
    int32_t widest = 0;
    ForEachLine(false, [&](const TreeItem& item, int32_t) {
        ++lines;
        if (mFont) widest = std::max(widest, mIndent * item.depth + GetTextWidth(item));
        return false;
    });
    return {widest + mIconGap + GetIconWidth(), lines * GetLineHeight()};
}

int32_t TreeControl::FindOffset(const TreeItem* item) {
    int32_t found = -1;
    ForEachLine(false, [&](const TreeItem& shown, int32_t line) {
        if (&shown == item) found = line;
        return found >= 0;
    });
    if (item == &mRoot) return 0;
    return found < 0 ? -1 : (found + !mShowRoot) * GetLineHeight();
}

bool TreeControl::ShowItem(TreeItem* item, bool expandParents) {
    if (!item) return false;
    // The parents open before the offset is sought, since an item below a closed one has no line
    // and would give -1.
    for (TreeItem* parent = item->parent; expandParents && parent; parent = parent->parent) parent->isExpanded = true;
    const int32_t offset = FindOffset(item);
    if (offset < 0) return false;
    // Opened parents can make the content taller, so it is laid out before the scroll position is
    // set.
    Layout();
    // Scroll positions are negative once the content has moved up. In a view 200 high an item at
    // offset 340 asks for 100 - 340 = -240, which puts its top at 100.
    SetScrollPosition(mScroll.x, mViewRect.GetHeight() / 2 - offset);
    Invalidate();
    return true;
}

// Relative to the corner of mViewRect, with the scroll position included. An item that doesn't
// show, or null, gives an empty rectangle.
TRect TreeControl::GetItemRect(TreeItem* item) {
    const int32_t offset = FindOffset(item);
    if (offset < 0) return {};
    const int32_t left = mIndent * item->depth + mIconGap + GetIconWidth();
    TRect rect = {left, offset + mLineGap, left + GetTextWidth(*item), 0};
    // The gap lies above the text, so it is left out of the height.
    rect.bottom = rect.top + GetLineHeight() - mLineGap;
    rect.Offset(mScroll);
    return rect;
}

TreeControl::Hit TreeControl::FindItemAt(TPoint point) {
    Hit hit;
    if (!mViewRect.Contains(point)) return hit;
    // Takes the scroll position back out. With the view's top at 10, a scroll of -34 and lines of
    // 17, a point at y 30 gives (30 - 10 + 34) / 17 = 3.
    const int32_t wanted = (point.y - mViewRect.top - mScroll.y) / GetLineHeight();
    ForEachLine(false, [&](TreeItem& item, int32_t line) {
        if (line < wanted) return false;
        const int32_t x = point.x - mViewRect.left - mScroll.x - mIndent * item.depth;
        const int32_t icon = GetIconWidth() + mIconGap;
        // A hit reaches from the item's indentation to the end of its text; beside that the line
        // counts as empty. mIconZoneTrim narrows the part that opens and closes the item, and what
        // it cuts off selects instead.
        if (x >= 0 && x < icon + GetTextWidth(item)) hit = {&item, x < icon - mIconZoneTrim};
        return true;
    });
    return hit;
}

// Drawing.

void TreeControl::Draw(Picture& picture) {
    // A copy of the clip from before it is narrowed to the view, because DrawPane at the end needs
    // the full one.
    const TRect clip = picture.clipRect;
    picture.FillRect(mRect.left, mRect.top, mRect.GetWidth(), mRect.GetHeight(), mBackgroundColour);
    {
        const PictureDrawState state(picture);
        NarrowClip(picture, mViewRect);
        const TRect& shown = picture.clipRect;
        const int32_t height = GetLineHeight();
        ForEachLine(true, [&](const TreeItem& item, int32_t line) {
            const int32_t y = mViewRect.top + mScroll.y + line * height;
            // Lines that only partly overlap the clip are drawn too. The walk ends at the first
            // line that starts below it, so a long tree costs nothing past the visible end.
            if (y + height > shown.top && y < shown.bottom) DrawItem(picture, item, y);
            return y >= shown.bottom;
        });
    }
    DrawPane(picture, ZA::GP::Region(clip));
}

void TreeControl::DrawItem(Picture& picture, const TreeItem& item, int32_t y) {
    if (!mFont) return;
    const int32_t x = mViewRect.left + mScroll.x + mIndent * item.depth;
    // An expanded item without children keeps its closed frame.
    const bool showsOpen = (IsOpen(item) && !item.children.empty()) || (item.isSelected && item.opensWhenSelected);
    const int32_t frame = showsOpen ? item.openFrame : item.frame;
    const int32_t fontHeight = mFont->GetHeight();
    if (frame != -1) {
        if (mIcons) picture.DrawFrame(x, y, *mIcons.Get(), frame);
    } else if (fontHeight < GetIconHeight()) {
        const int32_t width = mFont->GetTextWidth("+");
        mFont->DrawText(picture, x + std::max((GetIconWidth() - width) / 2, 0), y + (GetIconHeight() - fontHeight) / 2,
                        width, fontHeight, "+");
    }
    const int32_t left = x + mIconGap + GetIconWidth();
    // Centres the text on the icon: a font 12 high beside icons of 16 starts 2 pixels lower.
    const int32_t top = y + (GetIconHeight() - fontHeight) / 2;
    const int32_t width = GetTextWidth(item);
    if (item.isSelected) picture.FillRect(left, top, width, fontHeight, mSelectionColour);
    // Comes after the selection's colour, so an item that is both selected and marked gets the two
    // laid over each other.
    if (item.isMarked) picture.FillRect(left, top, width, fontHeight, mMarkColour);
    if (item.isSelected || item.isMarked) {
        mFont->DrawHighlighted(picture, left, top, width, fontHeight, item.text.c_str());
    } else {
        mFont->DrawText(picture, left, top, width, fontHeight, item.text.c_str());
    }
    if (&item == mDropTarget) picture.FillRect(left, top, width, fontHeight, 0x80ff0000);
}

// Input.

bool TreeControl::Tell(int32_t notification, int event, void* data, TPoint point, TreeItem* item) {
    TreeEventData record = {{event, data}, point.x, point.y, item};
    return Notify(notification, &record);
}

bool TreeControl::HandleEvent(int event, void* data) {
    if (Control::HandleEvent(event, data)) return true;
    // The pane's answer is held back until the timer is dealt with, as both the pane and the tree
    // need the ticks.
    const bool byPane = HandlePaneEvent(event, data);
    if (event == kTimer) {
        if (!IsDragActive()) OnDrag(kDragFinished, nullptr);  // one that Escape ends doesn't say so
        if (mAutoScroll != 0) {
            SetScrollPosition(mScroll.x, mScroll.y + mAutoScroll);
            Invalidate();
        }
        return true;
    }
    if (byPane) return true;
    switch (event) {
        case kMouseButton: return OnButton(data);
        case kMouseMove:
            if (!mDragArmed || !IsPressDragged()) return false;
            // Disarmed before listeners are told, so one press starts at most one drag.
            mDragArmed = false;
            Tell(kTreeDragStarts, event, data, {}, nullptr);
            return true;
        case kMouseLeave:
        case kDragLeft:
            mDragArmed = false;
            mAutoScroll = 0;
            SetDropTarget(nullptr);
            return false;
        case kDragOver:
        case kDrop:
        case kDragFinished: return OnDrag(event, data);
        default: return false;
    }
}

bool TreeControl::OnButton(void* data) {
    auto& button = *static_cast<MouseButtonEventData*>(data);
    const TPoint point = {button.x, button.y};
    // Told for any button and action, and with a null item beside the lines.
    Tell(kTreeButton, kMouseButton, data, point, FindItemAt(point).item);
    if (button.button != kLeftButton) return false;
    const Hit hit = FindItemAt(point);  // a listener may have changed the tree
    if (button.action == kRelease) {
        mDragArmed = false;
        return false;
    }
    TellRowsApart(button, reinterpret_cast<intptr_t>(hit.item));
    if (!hit.item) return false;
    return button.action == kDoubleClick ? Toggle(hit, data) : Click(hit, data);
}

bool TreeControl::Click(const Hit& hit, void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    const TPoint point = {button.x, button.y};
    TreeItem* item = hit.item;
    if (hit.onIcon) {
        // Opening and closing leaves the selection alone. The flag changes before the listener is
        // told, unlike in Toggle.
        item->isExpanded = !item->isExpanded;
        Invalidate();
        Tell(item->isExpanded ? kItemExpanded : kItemCollapsed, kMouseButton, data, point, item);
        // The listener may have filled or emptied the item, so the pane is laid out once more.
        Invalidate();
        return true;
    }
    if (mDragEnabled) mDragArmed = true;
    // A click on the root never selects it; it clears the selection.
    if (item == &mRoot) {
        DeselectAll(true);
        mCurrentItem = nullptr;
        Invalidate();
        return true;
    }
    const bool wasSelected = item->isSelected;
    // Shift flips this item and leaves the others. Without it, a click on an item that is already
    // selected changes nothing, so a group stays selected when a drag begins on one of its items.
    if (mMultipleSelection && (button.modifiers & kShift)) {
        item->isSelected = !wasSelected;
    } else if (!wasSelected) {
        DeselectAll(true);
        item->isSelected = true;
    }
    mCurrentItem = item;
    Invalidate();
    if (item->isSelected != wasSelected) {
        Tell(item->isSelected ? kItemSelected : kItemDeselected, kMouseButton, data, point, item);
    }
    Invalidate();
    return true;
}

bool TreeControl::Toggle(const Hit& hit, void* data) {
    const auto& button = *static_cast<const MouseButtonEventData*>(data);
    // The icon already acted on the first press of the double click.
    if (hit.onIcon) return true;
    // Worked out before the listener is told, since the item can't be read afterwards until it has
    // been found again.
    const bool expands = !hit.item->isExpanded;
    Tell(expands ? kItemExpanded : kItemCollapsed, kMouseButton, data, {button.x, button.y}, hit.item);
    // The listener may have deleted the item.
    if (FindItemAt({button.x, button.y}).item == hit.item) hit.item->isExpanded = expands;
    Invalidate();
    return true;
}

void TreeControl::SetDropTarget(TreeItem* item) {
    // Drag events keep coming while the pointer stays on one item; without this each would cost a
    // layout and a repaint.
    if (item == mDropTarget) return;
    mDropTarget = item;
    Invalidate();
}

bool TreeControl::OnDrag(int event, void* data) {
    // Handled before the data is touched, because the timer in HandleEvent passes null.
    if (event == kDragFinished) {
        SetDropTarget(nullptr);
        mAutoScroll = 0;
        return true;
    }
    auto& drag = *static_cast<DragEventData*>(data);
    const TPoint point = {drag.x, drag.y};
    if (event == kDrop) {
        // The target is the item last accepted in a drag-over, or null if that was refused.
        Tell(kTreeDrop, event, data, point, mDropTarget);
        return true;
    }
    if (!mAcceptsDrops) return true;
    TreeItem* item = FindItemAt(point).item;
    const bool accepted = Tell(kTreeDragOver, event, data, point, item);
    mAutoScroll = 0;
    // Pixels to scroll on each tick, more the nearer the pointer is to the edge. With the top at
    // 100, y 110 gives 100 - 110 + 20 = 10 and y 115 gives 5. The lower edge mirrors this with
    // negative steps.
    if (drag.y < mViewRect.top + kScrollZone) mAutoScroll = mViewRect.top - drag.y + 20;
    if (drag.y > mViewRect.bottom - kScrollZone) mAutoScroll = mViewRect.bottom - drag.y - 20;
    SetDropTarget(accepted ? item : nullptr);
    if (accepted) drag.target = this;
    return true;
}

// The resource.

bool TreeControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    const uint32_t version = READ_VERSION(stream, 4, "Tree control");
    // Fields that an older version lacks keep their present values. The order of reading is the
    // format and has to match WriteResource.
    if (version >= 2) {
        mMultipleSelection = stream.ReadBool();
        mLineGap = stream.ReadInt32();
        mIconGap = stream.ReadInt32();
        mIndent = stream.ReadInt32();
        // No manager is passed here, nor for the font below; AttachToForm loads both.
        mIcons.SetId(stream.ReadUInt32(), nullptr);
        mBackgroundColour = stream.ReadUInt32();
        SetPartsColour(stream.ReadUInt32());
        mSelectionColour = stream.ReadUInt32();
        mMarkColour = stream.ReadUInt32();
    }
    if (version >= 4) mOption = stream.ReadUInt8();
    if (version >= 3) {
        stream.ReadUInt32();  // marks a reference
        mFont.SetId(stream.ReadUInt32(), nullptr);
    }
    return IsGood(stream);
}

// Always writes version 4. The items aren't stored, nor are switches such as mShowRoot and
// mDragEnabled, so the program has to set them.
bool TreeControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    stream.WriteInt32(4);
    stream.WriteBool(mMultipleSelection);
    for (int32_t word : {mLineGap, mIconGap, mIndent}) stream.WriteInt32(word);
    for (uint32_t word : {mIcons.GetId(), mBackgroundColour, GetPartsColour(), mSelectionColour, mMarkColour}) {
        stream.WriteInt32(static_cast<int32_t>(word));
    }
    stream.WriteInt8(mOption);
    stream.WriteInt32(1);
    stream.WriteInt32(static_cast<int32_t>(mFont.GetId()));
    return IsGood(stream);
}

}  // namespace ZA::PVX
