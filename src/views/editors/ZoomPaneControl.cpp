/*
 * Sets up the two scroll bars and ties their resources to the time the control spends on a form.
 * The pane reads the control's rectangle through a pointer, so SetRect stores the new one before
 * it lays out.
 */
#include "views/editors/ZoomPaneControl.h"

#include "pvx/forms/Form.h"
#include "resources/PictureIds.h"

ZoomPaneControl::ZoomPaneControl() : ScrollablePane(&mRect) {
    mTransparent = false;
    SetHorizontalBarMode(kAlways);
    SetVerticalBarMode(kAlways);
    SetArrowMode(kPlusMinusButtons);
    SetMargins(1);
}

void ZoomPaneControl::TakeLookOfWindows() {
    // The modes follow the default look, so they hold whatever it sets.
    ApplyDefaultLook();
    SetHorizontalBarMode(kAlways);
    SetVerticalBarMode(kAlways);
    SetArrowMode(kPlusMinusButtons);
    for (const Part part : {kLeftArrow, kUpArrow}) SetPartPicture(part, PictureId::kScrollPlus);
    for (const Part part : {kRightArrow, kDownArrow}) SetPartPicture(part, PictureId::kScrollMinus);
    SetMargins(0);
    SetInsets(1);
}

void ZoomPaneControl::SetRect(const TRect& rect) {
    if (rect == mRect) return;
    Control::SetRect(rect);
    Layout();
}

void ZoomPaneControl::AttachToForm(ZA::PVX::Form* form) {
    Control::AttachToForm(form);
    AttachResources(form->GetResourceManager());
}

void ZoomPaneControl::DetachFromForm() {
    // The resources need the form's manager, so they are released before the base class detaches.
    if (mForm) ReleaseResources(mForm->GetResourceManager());
    Control::DetachFromForm();
}

void ZoomPaneControl::ReleaseFocus() {
    if (HasFocus()) Control::ReleaseFocus();
}

void ZoomPaneControl::Fill(Picture& picture, const TRect& rect, uint32_t colour) {
    picture.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), colour);
}

// The end itself counts as inside: for 10 to 110, 4 gives 6, 110 gives 0 and 120 gives -10, ready
// to be added to the scroll position.
int32_t ZoomPaneControl::Overshoot(int32_t at, int32_t start, int32_t end) {
    return at < start ? start - at : at > end ? end - at : 0;
}
