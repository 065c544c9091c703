/*
 * Represents one module on the board: it measures and places the module's box, and turns mouse
 * input into selection, menus, opening and dragging. A notification asks the board for a layout
 * and, if the content changed, marks the box; Refresh then measures and Place arranges. Refresh
 * has to come before Place, because Place clears the mark that Refresh reads. Focus stands for a
 * held press and is what lets a mouse move start a drag.
 */
#include "sde/ModuleControl_SDE.h"

#include <utility>

#include "core/model/Messages.h"
#include "resources/FormIds.h"
#include "sde/EditorTexts.h"
#include "sde/StructureEditorForm.h"
#include "uia/DragDrop.h"

namespace ZA::SDE {

ModuleControl_SDE::ModuleControl_SDE(StructureEditorForm& board, const SDI::Module& module)
    : mBoard(board), mModule(module) {
    SetFormResourceId(FormId::kCoreModule);
}

void ModuleControl_SDE::AttachToForm(PVX::Form* form) {
    SubFormControl::AttachToForm(form);
    RemoveTimer(0);  // nothing in it moves by itself
    mTimerRegistered = false;
    mSubscription.Subscribe(mModule, this);
}

void ModuleControl_SDE::DetachFromForm() {
    mSubscription.Unsubscribe();
    SubFormControl::DetachFromForm();
}

bool ModuleControl_SDE::Notify(const SDI::AnyHandle&, int32_t, int32_t id, const SDI::Message&) {
    // A move or a change of selection leaves the box's content alone, so a new layout is enough
    // without measuring again.
    mHasChanged |= id != SDI::kPositionChanged && id != SDI::kSelectionChanged;
    mBoard.RequestLayout();
    return true;
}

// ---- Layout

void ModuleControl_SDE::Refresh() {
    constexpr uint32_t kAtRest = 3, kInFront = 4;
    SetLayer(mModule.IsSelected() ? kInFront : kAtRest);
    if (mHasChanged) mNaturalSize = GetBox().ShowModule();
}

void ModuleControl_SDE::Place(TPoint corner, int32_t width) {
    // The old width must be compared before SetRect replaces it. A box that only moves, say from x
    // 10 to 40 at width 71, keeps its inner arrangement.
    const bool needsArranging = std::exchange(mHasChanged, false) || width != mRect.GetWidth();
    SetRect({corner.x, corner.y, corner.x + width, corner.y + mNaturalSize.height});
    if (needsArranging) GetBox().PlaceControls();
}

// ---- Events

bool ModuleControl_SDE::HandleEvent(int event, void* data) {
    switch (event) {
        case UIA::kMouseButton: return OnMouseButton(*static_cast<UIA::MouseButtonEventData*>(data));
        case UIA::kMouseMove: return HasFocus() && OnMouseMove();
        case UIA::kDragOver:  // a wire that is let go beside a pin stays as it was
            SubFormControl::HandleEvent(event, data);
            return true;
        case PVX::kHintQuery:
            if (!SubFormControl::HandleEvent(event, data))
                static_cast<PVX::HintQueryData*>(data)->text = MakeInfoHint(mModule.GetName(), mModule.GetInfoText());
            return true;
        default: return false;
    }
}

bool ModuleControl_SDE::OnMouseButton(UIA::MouseButtonEventData& mouse) {
    const bool wasHeld = HasFocus();
    if (wasHeld) ReleaseFocus();
    if (mouse.action == UIA::kRelease || mouse.button == UIA::kMiddleButton) return wasHeld;
    // Pins under the pointer come first; only a press that they leave goes to the module.
    if (SubFormControl::HandleEvent(UIA::kMouseButton, &mouse)) return true;
    UIA::PressFirst(mouse);

    const TPoint point = {mouse.x, mouse.y};
    const bool isDoubleClick = mouse.action == UIA::kDoubleClick && mouse.button == UIA::kLeftButton;
    // A double click on the icon of a macro goes on to the properties instead, which then get the
    // focus.
    if (isDoubleClick && mModule.IsMacro() && !GetBox().IsOnIcon(point - mRect.GetTopLeft())) {
        mBoard.RequestOpenStructure(mModule.GetInnerStructure());
        return true;
    }
    if ((mouse.modifiers & UIA::kCtrl) && !isDoubleClick) {
        mModule.SetSelected(!mModule.IsSelected());
    } else {
        // A press on a module that is already selected keeps the others selected with it;
        // selecting it alone here would break up the group.
        if (!mModule.IsSelected()) mModule.GetStructure().SelectOnlyModule(mModule);
        mBoard.ShowProperties(mModule.GetProperties(), isDoubleClick);
    }
    if (mouse.button == UIA::kRightButton) {
        mBoard.RequestSelectionMenu();
    } else if (!isDoubleClick) {
        mPressPoint = point;
        SetFocus();
    }
    return true;
}

// The move that starts a drag is the board's already.
bool ModuleControl_SDE::OnMouseMove() {
    if (!UIA::IsPressDragged()) return true;
    ReleaseFocus();
    // The drag starts from where the button went down, not from where the pointer has got to.
    mBoard.BeginModuleDrag(mPressPoint);
    return false;
}

}  // namespace ZA::SDE
