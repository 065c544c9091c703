/*
 * Lets the user drag a splitter whose position belongs to the surrounding form. Both grips report
 * to OnControlEvent, which asks the client for the position on a press and tells it the new one on
 * each move. Until SetClient has been called, reports are ignored.
 */
#include "app/splitter/MoverSubForm.h"

#include "app/splitter/MoverControl.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/controls/SubFormControl.h"

using namespace ZA::PVX;

void MoverSubForm::Register() {
    RegisterControlType("MoverControl", MakeControl<MoverControl>);
    RegisterFormType("MoverSubForm", MakeForm<MoverSubForm>);
}

void MoverSubForm::SetClient(Form& form, int32_t id, ResizerHelper& client) {
    auto* const splitter = dynamic_cast<MoverSubForm*>(form.GetControlAs<SubFormControl>(id)->GetSubForm());
    if (!splitter) return;
    splitter->mpClient = &client;
    splitter->mId = id;
}

void MoverSubForm::Initialize() {
    const bool wasInitialised = mInitialised;
    Form::Initialize();
    // Initialising again must not add the listener twice.
    if (wasInitialised) return;
    for (const int32_t id : {kLeftGrip, kRightGrip}) GetControl(id)->AddListener(this);
}

void MoverSubForm::ArrangeControls(Size /*oldSize*/) {
    Control* const left = GetControl(kLeftGrip);
    if (!left) return;  // while it is being read
    const TRect rect = left->GetRect();
    left->SetRect({0, rect.top, mWidth / 2, rect.bottom});
    GetControl(kRightGrip)->SetRect({mWidth / 2, rect.top, mWidth, rect.bottom});
}

bool MoverSubForm::OnControlEvent(int32_t /*controlId*/, int32_t event, void* data) {
    if (event != kPointReported || !mpClient) return false;
    const auto& record = *static_cast<const ControlEventData*>(data);
    const int32_t y = static_cast<const ZA::UIA::MouseEventData*>(record.data)->y;
    // The press notes how far below the splitter's top it was grabbed: at 210 with the top at 200
    // the offset is 10, so a move to 250 asks for 240 and the bar doesn't jump.
    if (record.event == ZA::UIA::kMouseButton)
        mGrabOffset = y - mpClient->GetPosition(mId);
    else
        mpClient->MoveTo(mId, y - mGrabOffset);
    return true;
}
