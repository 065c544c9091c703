/*
 * Joins a button to a pop-up menu, so that a press opens the menu and a choice becomes the
 * button's value and, if wanted, its caption. OpenMenu lets listeners fill the menu first, then
 * opens it over the window. While the button still gets the mouse, HandleEvent hands focus and
 * moves on to the menu. The menu reports back through OnControlEvent, which knows it by the shared
 * mId.
 */
#include "pvx/menus/ButtonMenuControl.h"

#include "uia/Events.h"
#include "uia/Keys.h"

namespace ZA::PVX {

using namespace ZA::UIA;

ButtonMenuControl::ButtonMenuControl() {
    mToggle = false;
    mSilent = true;
    mDoubleClickAsPress = true;
    // A click on the menu itself then never opens it; OpenMenu does.
    mMenu.SetOpenMode(PopupMenu::kByCode);
}

// "Red,-,Blue" makes row 0 with id 0, a separator in row 1 and row 2 with id 1. A comma at the
// very end adds no empty item.
void ButtonMenuControl::SetMenuItems(const std::string& items) {
    mMenu.RemoveAllItems();
    int32_t id = 0;
    for (size_t start = 0; start < items.size();) {
        // The last text has no comma behind it, so the search fails and the end of the string
        // serves.
        const size_t end = std::min(items.find(',', start), items.size());
        const std::string text = items.substr(start, end - start);
        if (text == "-") {
            mMenu.AppendSeparator();
        } else {
            mMenu.AppendItem(text, id++);
        }
        start = end + 1;
    }
}

void ButtonMenuControl::SetSelectedIndex(int32_t index) {
    SetValue(index);
    mMenu.SetSelectedIndex(index);
    UpdateCaption();
}

void ButtonMenuControl::SetCaptionFromChoice(bool follows) {
    if (follows == mCaptionFromChoice) return;
    mCaptionFromChoice = follows;
    UpdateCaption();
    Invalidate();
}

// With nothing selected the old caption stays. The selected row may lie in a submenu, so its menu
// is sought first.
void ButtonMenuControl::UpdateCaption() {
    PopupMenu* menu = mCaptionFromChoice ? mMenu.FindSelectedMenu() : nullptr;
    const MenuItem* item = menu ? menu->GetItem(menu->GetSelectedIndex()) : nullptr;
    if (item) SetText(item->caption);
}

void ButtonMenuControl::AttachToForm(Form* form) {
    SwitchControl::AttachToForm(form);
    mMenu.SetId(mId);
    // Attaching twice without a detach must not add the listener twice, or each choice would be
    // handled twice.
    if (!mListens) mMenu.AddListener(this);
    mListens = true;
    UpdateCaption();
}

void ButtonMenuControl::DetachFromForm() {
    if (mMenu.IsOpen()) mMenu.Close(true);
    if (mListens) mMenu.RemoveListener(this);
    mListens = false;
    SwitchControl::DetachFromForm();
}

bool ButtonMenuControl::OpenMenu(void* data) {
    MenuOpensEventData record = {{kMouseButton, data}, &mMenu};
    // Told before the items are counted, so a listener can fill the menu at the last moment.
    Notify(kMenuOpens, &record, true);
    if (!mForm) return true;  // a listener took the button away
    // The id may have changed since AttachToForm, and OnControlEvent ignores events that carry
    // another.
    mMenu.SetId(mId);
    if (mMenu.GetItemCount() == 0) return SwitchControl::HandleEvent(kMouseButton, data);
    mMenu.SetMinimumWidth(mRect.GetWidth());
    mMenu.Open(mRect, mForm, true, false);
    return SwitchControl::HandleEvent(kMouseButton, data);
}

bool ButtonMenuControl::HandleEvent(int event, void* data) {
    if (event == kMouseButton) {
        const auto& button = *static_cast<const MouseButtonEventData*>(data);
        if (button.action == kPress && button.button == kLeftButton) return OpenMenu(data);
        if (button.action == kRelease && mMenu.IsOpen()) {
            Release(event, data);  // gives the focus back
            mMenu.SetFocus();
            return true;
        }
    } else if (event == kMouseMove && mMenu.IsOpen()) {
        Release(event, data);
        mMenu.SetFocus();
        // A copy, so that the sender's event keeps its own coordinates.
        MouseEventData move = *static_cast<const MouseEventData*>(data);
        TPoint point = {move.x, move.y};
        PointToWindow(point);  // where the menu lies
        move.x = point.x;
        move.y = point.y;
        mMenu.SendEvent(event, &move);
        return true;
    } else if (event == kKeyDown && mMenu.IsOpen() &&
               (static_cast<const KeyEventData*>(data)->key & 0xffff) == kKeyEscape) {
        // Close tells no listeners, so OnControlEvent won't run and the button has to be let up
        // here.
        mMenu.Close(true);
        if (mMode == kOnPress) SetPressed(false);
        return true;
    }
    return SwitchControl::HandleEvent(event, data);
}

bool ButtonMenuControl::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (controlId != mId) return false;
    const bool isChoice = event == kChanged;
    // A choice passes here twice, as the menu reports that it closes before it reports the change.
    if (isChoice || event == kMenuClosing) {
        if (mMode == kOnPress) SetPressed(false);
        ReleaseFocus();
    }
    // The kind of event is tested before the cast, because a closing event carries a different
    // record.
    if (isChoice && static_cast<const MenuEventData*>(data)->index >= 0) {
        SetValue(static_cast<const MenuEventData*>(data)->index);
        UpdateCaption();
        SwitchEventData record = {{event, data}, mValue};
        Notify(kChanged, &record);
    }
    return true;
}

bool ButtonMenuControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!SwitchControl::ReadResource(stream)) return false;
    // Version 1 has no flag, so the present setting stays. The menu's own data follows directly.
    if (READ_VERSION(stream, 2, "ButtonMenu control") == 2) mCaptionFromChoice = stream.ReadBool();
    return mMenu.ReadResource(stream);
}

bool ButtonMenuControl::WriteResource(ZA::GP::BinaryStream& stream) {
    SwitchControl::WriteResource(stream);
    stream.WriteInt32(2);
    stream.WriteBool(mCaptionFromChoice);
    return mMenu.WriteResource(stream);
}

}  // namespace ZA::PVX
