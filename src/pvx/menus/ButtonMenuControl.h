#pragma once
#include "pvx/base/ControlListener.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/menus/PopupMenu.h"

namespace ZA::PVX {

// A drop-down list: a button that opens a menu over the window. Its value is the row that was chosen, separators
// counted.
class ButtonMenuControl : public SwitchControl, public ControlListener {
public:
    static const char* GetKindName() { return "ButtonMenu"; }

    ButtonMenuControl();

    PopupMenu& GetMenu() { return mMenu; }
    // Texts between commas; "-" is a separator. Ids count the items from 0.
    void SetMenuItems(const std::string& items);
    void SetSelectedIndex(int32_t index);  // listeners aren't told
    int32_t GetSelectedIndex() const { return GetValue(); }
    void SetCaptionFromChoice(bool follows);
    void UpdateCaption();

    bool HandleEvent(int event, void* data) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;  // from the menu

protected:
    bool OnPressWithoutFocus() override { return false; }

private:
    bool OpenMenu(void* data);

    bool mCaptionFromChoice = true;
    PopupMenu mMenu;
    bool mListens = false;
};

}  // namespace ZA::PVX
