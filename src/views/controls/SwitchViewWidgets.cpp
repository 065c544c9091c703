// The styles of a switch that are drawn by controls of the toolkit, and the texts that are edited in place.
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "views/base/PortLabelCmd.h"
#include "views/controls/PanelWidgets.h"
#include "views/controls/SwitchView.h"

using namespace ZA::PVX;

// Brings the widgets in line with the record's style. A hidden picture gives style -1, which
// equals no style, so RemoveWidgets then takes all of them away and none is made. A widget that
// already fits the style is kept, and its Make method only fills and places it again. Without the
// inner form there is nothing to hold widgets, so it stops after the base class.
void SwitchView::CloseEditors() {
    SkinableCtrlView::CloseEditors();
    if (!mSubForm) return;
    const int32_t style = mRecord.GetPictureHidden() ? -1 : mRecord.GetStyle();
    RemoveWidgets(style);
    if (style == kMenu) MakeMenu();
    if (style == kList) MakeList();
    if (style == kSpin) MakeSpin();
}

// The member is passed by reference and set here, because the Make methods test it to see whether
// the widget exists. The listener is attached before the widget joins the form.
template <class Widget>
static void Add(Form& form, Widget*& widget, Widget* made, ControlListener* listener) {
    widget = made;
    widget->AddListener(listener);
    form.AddControl(widget);
}

// The form deletes the widget by its id. The member must become null afterwards: OnValueChanged
// skips null widgets, and the next Make call builds a new one. A null widget is accepted and left
// alone.
template <class Widget>
static void Remove(Form& form, Widget*& widget) {
    if (widget) form.DeleteControl(widget->GetId());
    widget = nullptr;
}

// Takes the style whose widgets stay; -1 keeps none. The spin field and its two step buttons stay
// or go together, so MakeSpin needs to test only mSpin.
void SwitchView::RemoveWidgets(int32_t style) {
    if (style != kMenu) Remove(*mSubForm, mMenu);
    if (style != kList) Remove(*mSubForm, mList);
    if (style == kSpin) return;
    Remove(*mSubForm, mSpin);
    Remove(*mSubForm, mStepDown);
    Remove(*mSubForm, mStepUp);
}

// Items are removed and appended again on each call, so changed names and counts get through. An
// item's value is its row from the top, which OnControlEvent turns back into a position.
void SwitchView::MakeMenu() {
    if (!mMenu) Add(*mSubForm, mMenu, new KalvoroPanelMenu(this, kMenuId), this);
    mMenu->SetSkin(GetColour(kPanelColour), GetColour(kIndicator));
    mMenu->SetEnabled(IsProtected());
    mMenu->SetRect(mControlArea);
    PopupMenu& menu = mMenu->GetMenu();
    menu.RemoveAllItems();
    menu.SetMinimumWidth(mControlArea.GetWidth());
    const int32_t shown = GetEntryCount();
    for (int32_t i = 0; i < shown; ++i) menu.AppendItem(GetEntryName(i).Text(), i);
    // "Off" takes the row after the last entry. With 4 entries it has value 4, and 4 - 4 gives
    // position 0.
    if (HasOff()) menu.AppendItem("Off", shown);
}

// Rows follow the same order as the menu items, entries from the top and then "Off", so both
// styles share the arithmetic of row and position. The column is fitted last, when all texts are
// in.
void SwitchView::MakeList() {
    if (!mList) Add(*mSubForm, mList, new KalvoroPanelList(this, kListId), this);
    mList->SetShades(GetColour(kSlotShade), GetColour(kDarkShade), GetColour(kLightShade));
    mList->SetEnabled(IsProtected());
    mList->SetRect(mControlArea);
    mList->RemoveAllRows();
    for (int32_t i = 0; i < GetEntryCount(); ++i) mList->SetCellText(mList->AddRow(), 0, GetEntryName(i).Text());
    if (HasOff()) mList->SetCellText(mList->AddRow(), 0, "Off");
    mList->FitColumn();
}

void SwitchView::MakeSpin() {
    constexpr int32_t kButtonWidth = 14;
    if (!mSpin) {
        Add(*mSubForm, mSpin, new KalvoroPanelSpin(this, kSpinId), this);
        Add(*mSubForm, mStepDown, new KalvoroPanelButton(this, kStepDownId, PictureId::kSpinDown), this);
        Add(*mSubForm, mStepUp, new KalvoroPanelButton(this, kStepUpId, PictureId::kSpinUp), this);
    }
    const uint32_t panel = GetColour(kPanelColour), indicator = GetColour(kIndicator);
    mSpin->SetSkin(panel, indicator);
    mStepDown->SetSkin(panel, indicator);
    mStepUp->SetSkin(panel, indicator);
    for (Control* widget :
         {static_cast<Control*>(mSpin), static_cast<Control*>(mStepDown), static_cast<Control*>(mStepUp)})
        widget->SetEnabled(IsProtected());
    const TRect& area = mControlArea;
    // The two buttons stand at the right, one pixel from the edge, and the field gets the rest.
    // With area.right = 100, down is 85 and up is 71: step down covers 85 to 99, step up 71 to 85,
    // and the field ends at 71.
    const int32_t down = area.right - 1 - kButtonWidth, up = down - kButtonWidth;
    mStepDown->SetRect({down, area.top, down + kButtonWidth, area.bottom});
    mStepUp->SetRect({up, area.top, down, area.bottom});
    mSpin->SetRect({area.left, area.top, up, area.bottom});
}

// Carries the module's position to whichever widget exists. Rows count down from the top while
// positions count up from the bottom: with 4 entries, position 4 is row 0, position 1 is row 3 and
// position 0 is row 4, the "Off" row.
void SwitchView::OnValueChanged() {
    const int32_t shown = GetEntryCount();
    const int32_t row = shown - mpModule->GetValuePosition();
    // Nothing can be selected when there are no entries, or when the position is 0 and the widgets
    // have no "Off" row. The menu then shows a plain text and no selected item.
    const bool isNone = shown == 0 || (row >= shown && !HasOff());
    const char* const none = shown ? "Off" : "";
    if (mMenu) {
        mMenu->GetMenu().SetSelectedIndex(isNone ? -1 : row);
        if (isNone)
            mMenu->SetText(none);
        else
            mMenu->SetSelectedIndex(row);
    }
    if (mList) mList->ShowSelected(isNone ? -1 : row);
    // The spin field has no rows, so it gets a text. The row is checked at both ends first,
    // because only rows from 0 to shown - 1 have an entry name.
    if (mSpin) mSpin->SetEntry(row >= 0 && row < shown ? GetEntryName(row) : TStr(none));
}

// The user's choices from all widgets pass through here. A negative position changes nothing. A 0
// can come from the spin field even if the switch has no "Off"; it is not sent on.
void SwitchView::SendPosition(int32_t position) {
    if (position < 0) return;
    if (position == 0 && !HasOff()) return Update(CtrlViewData::kValue);  // shows the real one again
    mpModule->SetControlPosition(position, true, mpModule->mType == ModuleType::kSnapshot);
}

// The base class sees each event first, and what it handles goes no further. The list reports a
// selected row, the others a change.
bool SwitchView::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (SkinableCtrlView::OnControlEvent(controlId, event, data)) return true;
    const int32_t shown = GetEntryCount();
    if (controlId == kListId && event == kRowSelected) {
        SendPosition(shown - static_cast<ListControlEventData*>(data)->row);
        return true;
    }
    // Clearing the row makes RenameEntry ignore any change that comes after the end of the edit.
    // The editor is only hidden and disabled, so that EditEntry can use it again.
    if (controlId == kEntryEditorId && event == kEditEnded) {
        mEditRow = -1;
        mEntryEditor->SetVisible(false);
        mEntryEditor->SetEnabled(false);
        return true;
    }
    if (event != kChanged) return false;
    switch (controlId) {
        // The menu's value is a row and must be turned round: with 4 entries, row 1 becomes
        // position 3. The spin field's value is a position already.
        case kMenuId: SendPosition(shown - static_cast<SwitchEventData*>(data)->value); return true;
        case kSpinId: SendPosition(static_cast<SwitchEventData*>(data)->value); return true;
        case kStepDownId: SendPosition(mpModule->StepPosition(-1)); return true;
        case kStepUpId: SendPosition(mpModule->StepPosition(1)); return true;
        case kEntryEditorId: RenameEntry(); return true;
        default: return false;
    }
}

// ---- Texts

void SwitchView::EditEntry(int32_t row) {
    if (!mSubForm) return;
    // The editor is made at the first edit and then reused; only its font, place and text change
    // from row to row.
    if (!mEntryEditor) {
        mEntryEditor = new TextEditControl;
        mEntryEditor->SetId(kEntryEditorId);
        mEntryEditor->SetBackgroundKind(DETAIL::PanelItem::kColour);
        mEntryEditor->SetBackgroundColour(0xFFFFFFFF);
        for (auto margin : {&TextEditControl::SetMarginLeft, &TextEditControl::SetMarginRight,
                            &TextEditControl::SetMarginTop, &TextEditControl::SetMarginBottom})
            (mEntryEditor->*margin)(0);
        mEntryEditor->AddListener(this);
        mSubForm->AddControl(mEntryEditor);
    }
    // RenameEntry finds the port to rename through this row.
    mEditRow = row;
    // Texts are spaced like the buttons: with a button height of 15, row 2 starts 30 pixels below
    // row 0. The field ends 2 pixels left of the control area.
    const int32_t top = mUnionArea.top + GetTextOffset() + row * mButtonHeight;
    mEntryEditor->SetFont(GetSizeStyle() == kLarge ? FontId::kName : FontId::kSmallName);
    mEntryEditor->SetRect({mUnionArea.left, top, mControlArea.left - 2, top + GetEntryFont()->GetHeight()});
    mEntryEditor->SetText(GetEntryName(row).Text());
    mEntryEditor->SetVisible(true);
    mEntryEditor->SetEnabled(true);
    mEntryEditor->StartEditingAt(mEntryEditor->GetRect().GetTopLeft());
}

void SwitchView::RenameEntry() {
    // The row is used as the index of an input port, so it must lie within both the shown rows and
    // the module's ports. The -1 of a finished edit stops here too.
    if (mEditRow < 0 || mEditRow >= mRowCount || mEditRow >= mpModule->mNumInPorts) return;
    TInPort* port = mpModule->mppInPort[mEditRow];
    // An unchanged text must not run a command that changes nothing.
    if (mEntryEditor->GetText() == port->mLabel.Text()) return;
    mpModule->mpEnsemble->mCommandManager->Execute(new PortLabelCmd(port, mEntryEditor->GetText()));
}
