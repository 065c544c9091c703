/*
 * Turns double clicks and keys on a panel control into changes of its module, and runs the two
 * editors that are laid over its label and its value. Each editor is made on first use, added to
 * mSubForm and then reused, with its place, font and content set again at each opening. Their
 * events come back through OnControlEvent, which tells them apart by id: a new label goes out as a
 * command, a new value straight to the module. A double click opens the label on an unprotected
 * panel and the value on a protected one, and CloseEditors ends whichever no longer fits.
 */
#include <algorithm>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "uia/Keys.h"
#include "views/ViewHost.h"
#include "views/base/SetLabelCmd.h"
#include "views/controls/CtrlView.h"

using namespace ZA::PVX;
using namespace ZA::UIA;

// OnControlEvent knows the editors by these ids alone, so they must differ from each other and
// from those of other controls the view listens to.
constexpr int32_t kLabelEditorId = -255, kValueEditorId = -254;

// The first test that fits wins, so a control that takes double clicks as presses keeps them even
// on a macro. Whatever fits nowhere opens the properties, and the click counts as handled in each
// case.
bool CtrlView::OnLeftDouble(MouseButtonEventData& mouse) {
    const TPoint point = {mouse.x, mouse.y};
    if (mDoubleClickPresses && mControlArea.Contains(point)) {
        OnLeftDown(mouse);  // until the button comes up
    } else if (!IsProtected() && mLabelArea.Contains(point)) {
        BeginLabelEdit();
    } else if (mEditsValue && IsProtected() && mValueArea.Contains(point)) {
        BeginValueEntry(false);
    } else if (mpModule->IsMacro() && !mLabelArea.Contains(point)) {
        mpModule->OpenStructureWindow(mouse.modifiers & kAlt ? kNewStructureWindow : nullptr);
        OnSelected();
    } else {
        ShowProperties();
    }
    return true;
}

// ---- Keys

bool CtrlView::OnKeyDown(const KeyEventData& event) {
    if (!IsSelected()) return false;
    // Only the low 16 bits are compared with the key codes, so modifiers above them make no
    // difference here.
    const int32_t key = event.key & 0xFFFF;
    if (IsProtected()) {
        const bool isDisplay =
            mpModule->mType == ModuleType::kPolyDisplay || mpModule->mType == ModuleType::kMultiDisplay;
        // The parameter must exist because Home reads its default position. The key is reported as
        // not handled even after a step.
        if (mpModule->mpParamX && !isDisplay) StepValueByKey(key);
        return false;
    }
    return MoveSelectionByKey(event);
}

// Finds a new position for the key and sets it in one place at the end; keys without a meaning
// return before that.
void CtrlView::StepValueByKey(int32_t key) {
    const bool hasEntries = mpModule->mType == ModuleType::kReceive || mpModule->mType == ModuleType::kList ||
                            mpModule->mType == ModuleType::kSwitch;
    int32_t position = 0;
    switch (key) {
        case kKeyHome: position = mpModule->mpParamX->GetDefaultPosition(); break;
        case kKeyEnd:
            if (!hasEntries) return;
            // The position stays 0, so End picks position 0 of a list, switch or receive. Other
            // modules ignore the key.
            break;
        case kKeyPageUp: position = mpModule->StepPosition(10); break;
        case kKeyPageDown: position = mpModule->StepPosition(-10); break;
        case kKeyArrowUp:
        case kKeyArrowRight: position = mpModule->StepPosition(1); break;
        case kKeyArrowDown:
        case kKeyArrowLeft: position = mpModule->StepPosition(-1); break;
        default: return;
    }
    mpModule->SetControlPosition(position, true, false);
}

// Steps Y with the up and down arrows and the page keys, and leaves the left and right arrows to
// X. Page Up moves Y by 10, while Shift with Page Up moves X by 10.
void CtrlView::StepValueByKeyAlt(uint32_t keyWithModifiers) {
    const int32_t key = keyWithModifiers & 0xFFFF;
    const bool isPage = key == kKeyPageUp || key == kKeyPageDown;
    if (key == kKeyArrowLeft || key == kKeyArrowRight || (isPage && keyWithModifiers & kShift))
        return StepValueByKey(key);
    if (!isPage && key != kKeyArrowUp && key != kKeyArrowDown) return;
    const int32_t steps = isPage ? 10 : 1;
    mpModule->SetControlPositionY(mpModule->StepPositionY(key == kKeyPageUp || key == kKeyArrowUp ? steps : -steps));
}

// ---- Texts edited in place

void CtrlView::BeginLabelEdit() {
    if (!mSubForm) return;
    // The listener and the parent form are set only once, here; doing so at each opening would add
    // the same editor again.
    if (!mLabelEditor) {
        mLabelEditor = new TextEditControl;
        mLabelEditor->SetId(kLabelEditorId);
        mLabelEditor->SetBackgroundKind(DETAIL::PanelItem::kColour);
        mLabelEditor->SetBackgroundColour(0xFFFFFFFF);
        mLabelEditor->SetHorizontalAlign(DETAIL::TextItem::kCentre);
        for (auto margin : {&TextEditControl::SetMarginLeft, &TextEditControl::SetMarginRight,
                            &TextEditControl::SetMarginTop, &TextEditControl::SetMarginBottom})
            (mLabelEditor->*margin)(0);
        mLabelEditor->AddListener(this);
        mSubForm->AddControl(mLabelEditor);
    }
    // Size, label area and name can have changed since the last opening, so these are set each
    // time.
    mLabelEditor->SetFont(GetSizeStyle() == kSmall ? FontId::kSmallName : FontId::kName);
    mLabelEditor->SetRect(mLabelArea);
    mLabelEditor->SetText(mpModule->mName.Text());
    mLabelEditor->SetVisible(true);
    mLabelEditor->SetEnabled(true);
    mLabelEditor->StartEditingAt(mLabelArea.GetTopLeft());
}

void CtrlView::BeginValueEntry(bool isY) {
    // The X parameter is required even when Y is to be edited.
    if (!mSubForm || !mpModule->HasParamX()) return;
    if (!mValueEditor) {
        mValueEditor = new ValueEditControl;
        mValueEditor->SetId(kValueEditorId);
        mValueEditor->SetBackgroundKind(DETAIL::PanelItem::kColour);
        mValueEditor->SetHorizontalAlign(DETAIL::TextItem::kCentre);
        for (auto margin : {&ValueEditControl::SetMarginLeft, &ValueEditControl::SetMarginRight,
                            &ValueEditControl::SetMarginTop, &ValueEditControl::SetMarginBottom})
            (mValueEditor->*margin)(0);
        mValueEditor->SetFormat("%g");
        mValueEditor->textEditable = true;
        mValueEditor->AddListener(this);
        mSubForm->AddControl(mValueEditor);
    }
    // Must be set before editing starts, since OnControlEvent reads it to choose the axis that
    // gets the value.
    mValueEditorIsY = isY;
    // The top byte is forced to 0xFF whatever the shade holds there, matching the 0xFFFFFFFF of
    // the label editor.
    mValueEditor->SetBackgroundColour(GetColour(kSlotShade) | 0xFF000000);
    mValueEditor->SetFont(GetSizeStyle() == kSmall ? FontId::kSmallValue : FontId::kValue);
    // Sets the rectangle that EditAt reads below, so it has to come first.
    SetupValueEditor(*mValueEditor, isY);
    const float a = isY ? mpModule->GetRangeMinY() : mpModule->GetRangeMin(),
                b = isY ? mpModule->GetRangeMaxY() : mpModule->GetRangeMax();
    // A range may run backwards: from 10 to -10 the editor gets -10 as minimum and 10 as maximum.
    mValueEditor->SetMinimum(ControlValue::FromFloat(std::min(a, b)));
    mValueEditor->SetMaximum(ControlValue::FromFloat(std::max(a, b)));
    mValueEditor->SetValue(ControlValue::FromFloat(isY ? mpModule->GetValueY() : mpModule->GetDisplayValue()));
    mValueEditor->SetVisible(true);
    mValueEditor->SetEnabled(true);
    mValueEditor->EditAt(mValueEditor->GetRect().GetTopLeft());
}

void CtrlView::SetupValueEditor(ValueEditControl& editor, bool /*isY*/) {
    // Leaves two pixels free on each side, so a value area of 40 by 14 holds an editor of 36 by
    // 10.
    editor.SetRect({mValueArea.left + 2, mValueArea.top + 2, mValueArea.right - 2, mValueArea.bottom - 2});
}

void CtrlView::HideEditor(Control* editor) {
    editor->SetVisible(false);
    editor->SetEnabled(false);
}

// A panel that was protected or opened meanwhile has no use for the other one's editor.
void CtrlView::CloseEditors() {
    if (IsProtected() && mLabelEditor && mLabelEditor->IsVisible()) {
        // The edit is committed before the editor is hidden, so that text still being typed is not
        // dropped.
        mLabelEditor->CommitEdit();
        HideEditor(mLabelEditor);
    }
    if (!IsProtected() && mValueEditor && mValueEditor->IsVisible()) {
        mValueEditor->CommitEdit();
        HideEditor(mValueEditor);
    }
}

static void SetValue(TSModul* module, bool isY, float units) {
    if (isY)
        module->SetNormalizedY(units);
    else
        module->SetNormalizedX(units);
    module->RefreshPanelViews(CtrlViewData::kValue);
}

bool CtrlView::OnControlEvent(int32_t controlId, int32_t event, void* /*data*/) {
    if (controlId != kLabelEditorId && controlId != kValueEditorId) return false;
    const bool isLabel = controlId == kLabelEditorId;
    // The end of an edit only hides the editor. The value or name is taken over by kChanged, which
    // is a separate event.
    if (event == kEditEnded) HideEditor(isLabel ? static_cast<Control*>(mLabelEditor) : mValueEditor);
    if (event != kChanged) return true;
    if (!isLabel) {
        SetValue(mpModule, mValueEditorIsY, mValueEditor->GetValue().AsFloat());
    } else if (mLabelEditor->GetText() != mpModule->mName.Text()) {
        // Reached only when the text differs from the name, so an edit that changes nothing leaves
        // no command behind.
        mpModule->mpEnsemble->mCommandManager->Execute(new SetLabelCmd(mpModule, mLabelEditor->GetText()));
    }
    return true;
}
