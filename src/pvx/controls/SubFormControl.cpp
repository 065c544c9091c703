/*
 * Shows a whole form inside a control of another form, acting as a control to the outer form and
 * as a container to the inner one. The inner form is made on the first attachment that offers a
 * resource manager, and is kept when the control is detached. Events, painting and dirty regions
 * are shifted by the control's top left corner on their way between the two, and requests of the
 * inner form go on to the outer one. Sizes are settled between both sides in SetRect.
 */
#include "pvx/controls/SubFormControl.h"

#include <utility>

#include "gp/Region.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/base/Records.h"
#include "pvx/forms/Form.h"
#include "tools/Scopes.h"
#include "uia/Events.h"
#include "uia/Picture.h"

namespace ZA::PVX {

using namespace ZA::UIA;
using ZA::GP::Region;

SubFormControl::~SubFormControl() {
    // Comes before the delete, so that the container holds no pointer to a form that is gone.
    RemoveAllForms();
    delete mSubForm;
}

void SubFormControl::Dispose() {
    if (mSubForm) mSubForm->LetGo();
    Control::Dispose();
}

// Gives null without a type name, and a plain Form when CreateForm yields nothing for the name.
Form* SubFormControl::CreateSubForm() {
    if (mFormTypeName.empty()) return nullptr;
    Form* form = CreateForm(mFormTypeName.c_str());
    return form ? form : new Form;
}

void SubFormControl::SetFormResourceId(uint32_t id) {
    if (id == mFormResourceId) return;
    mFormResourceId = id;
    if (!mSubForm) return;
    RemoveAllForms();
    // The member is cleared before the old form is disposed of, and AttachToForm then finds none
    // and builds one from the new id.
    std::exchange(mSubForm, nullptr)->Dispose();
    if (mForm) AttachToForm(mForm);
}

void SubFormControl::AttachToForm(Form* form) {
    Control::AttachToForm(form);
    Update();
    // Without a resource manager no form is made, and the control goes on as an empty one.
    if (!form->GetResourceManager()) return;
    // A form kept from an earlier attachment is used again and only initialized anew.
    if (!mSubForm) {
        mSubForm = CreateSubForm();
        if (!mSubForm) mSubForm = new Form;
        mSubForm->SetResourceManager(form->GetResourceManager());
        const Form::Size size = {mRect.GetWidth(), mRect.GetHeight()};
        if (mFormResourceId != 0) {
            LoadAndAddForm(mSubForm, static_cast<int32_t>(mFormResourceId), true);
            // A form with a minimum size is fitted to the control; for one without, the control
            // takes on the size of the form.
            if (mSubForm->HasMinimumSize()) {
                mSubForm->SetSize(size);
            } else {
                SetRect({mRect.left, mRect.top, mRect.left + mSubForm->GetWidth(), mRect.top + mSubForm->GetHeight()});
            }
        } else {
            mSubForm->SetSize(size);
            AddFormBelow(mSubForm, true);
        }
    }
    mSubForm->Initialize();
    form->Invalidate();
    // SetFormResourceId calls this method while already attached, and the flag keeps the timer
    // from being added twice.
    if (!mTimerRegistered) {
        AddTimer(0, 0);
        mTimerRegistered = true;
    }
}

void SubFormControl::DetachFromForm() {
    if (mTimerRegistered) RemoveTimer(0);
    mTimerRegistered = false;
    if (mSubForm) {
        ForgetForm(mSubForm);  // first, so that an open edit ends untold
        mSubForm->Uninitialize();
    }
    Control::DetachFromForm();
    SetHost(nullptr);
}

void SubFormControl::Update() {
    Control::Update();
    SetHost(mForm ? mForm->GetHost() : nullptr);
}

// The inner form has the last word on the size: if it is asked for a width of 50 but settles at
// 80, the control becomes 80 wide. The form is invalidated both before and after the change.
void SubFormControl::SetRect(const TRect& rect) {
    if (rect == mRect) return;
    TRect fitted = rect;
    if (mSubForm) {
        mSubForm->InvalidateAll();
        mSubForm->SetSize({rect.GetWidth(), rect.GetHeight()});
        fitted.SetWidth(mSubForm->GetWidth());
        fitted.SetHeight(mSubForm->GetHeight());
        mSubForm->Invalidate();
    }
    Control::SetRect(fitted);
}

// The coordinates are changed in place, inside the caller's event data, by scope objects that last
// until the form has answered. With the control at left 40, an x of 55 reaches the form as 15.
bool SubFormControl::SendToSubForm(int event, void* data, int32_t& x, int32_t& y) {
    const ChangeScope insideX(x, x - mRect.left), insideY(y, y - mRect.top);
    return mSubForm->SendEvent(event, data);
}

bool SubFormControl::HandleEvent(int event, void* data) {
    if (!mSubForm) return Control::HandleEvent(event, data);
    if (event >= kMouseFirst && event <= kMouseLast) {
        auto& mouse = *static_cast<MouseEventData*>(data);
        return SendToSubForm(event, data, mouse.x, mouse.y);
    }
    switch (event) {
        case kDragOver: {
            auto& drag = *static_cast<DragEventData*>(data);
            return SendToSubForm(event, data, drag.x, drag.y);
        }
        // Drops are refused here and don't reach the inner form, unlike the drag events before
        // them.
        case kDrop: return false;
        case kHintQuery: {
            auto& query = *static_cast<HintQueryData*>(data);
            return SendToSubForm(event, data, query.x, query.y);
        }
        case kFocusWithdrawn:
            // The inner form hears of the loss first, then the control gives up its own focus.
            mSubForm->SendEvent(event, data);
            ReleaseFocus();
            return true;
        default: return mSubForm->SendEvent(event, data);
    }
}

bool SubFormControl::Paint(Picture& picture, const Region& region) {
    if (mSubForm) {
        const PictureDrawState state(picture);
        // Origin and region move in opposite directions: drawing shifts to the control's corner,
        // while the region is brought into the form's coordinates.
        picture.SetOrigin(picture.origin + mRect.GetTopLeft());
        Region inner = region;
        inner.Offset(-mRect.left, -mRect.top);
        mSubForm->Paint(picture, inner);
    }
    return Control::Paint(picture, region);
}

bool SubFormControl::GetDirtyRegion(Region& region, uint32_t flags) {
    const bool isDirty = Control::GetDirtyRegion(region, flags);
    Region inner;
    if (!mSubForm || !mSubForm->GetUpdateRegion(inner)) return isDirty;
    inner.Offset(mRect.left, mRect.top);
    // The region holds something to add to only if the base reported it dirty; otherwise the inner
    // one replaces it.
    if (isDirty) {
        Region::Union(region, region, inner);
    } else {
        Region::TakeOver(region, inner);
    }
    return true;
}

void SubFormControl::ClearDirty() {
    Control::ClearDirty();
    // Both sides are cleared, as GetDirtyRegion joins both and would otherwise go on reporting the
    // form's part.
    if (mSubForm) mSubForm->ClearUpdate();
}

bool SubFormControl::IsTransparent() const { return !mSubForm || mSubForm->IsTransparent(); }

bool SubFormControl::GetOpaqueRegion(Region& region) {
    if (!IsTransparent()) {
        region.SetRect(mRect);
        return true;
    }
    // A form that is partly transparent may still have opaque parts, which are given in its own
    // coordinates and need shifting.
    if (!mSubForm || !mSubForm->GetOpaqueRegion(region)) return false;
    region.Offset(mRect.left, mRect.top);
    return true;
}

// Only the type name and id are read; the form itself is made in AttachToForm.
bool SubFormControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    if (READ_VERSION(stream, 1, "SubForm control") == 0) return false;
    mFormTypeName = ReadText(stream);
    mFormResourceId = stream.ReadUInt32();
    return IsGood(stream);
}

bool SubFormControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    stream.WriteInt32(1);
    WriteText(stream, mFormTypeName);
    stream.WriteInt32(static_cast<int32_t>(mFormResourceId));
    return IsGood(stream);
}

// Requests of the form inside go on through the form around it.

void SubFormControl::ControlEnabledChanged(Control* control) {
    // Without an outer form such requests are dropped.
    if (mForm) mForm->OnControlEnabledChanged(control);
}

void SubFormControl::ControlVisibilityChanged(Control* control) {
    if (mForm) mForm->OnControlVisibilityChanged(control);
}

void SubFormControl::RequestKeyboardFocus(Control* control, Form* /*form*/, bool take) {
    if (mForm) mForm->SetKeyboardFocus(control, take);
}

void SubFormControl::SetKeyboardCapture(Control* control, bool on) {
    if (mForm) mForm->SetKeyboardCapture(control, on);
}

void SubFormControl::FormOpaqueRegionChanged() {
    if (mForm) mForm->Invalidate();
}

bool SubFormControl::SetCaptureForm(Form* form) {
    const bool changed = FormContainer::SetCaptureForm(form);
    // The capture inside goes along with the focus in the outer form; ReleaseCaptureForm gives
    // both back.
    SetFocus();
    return changed;
}

bool SubFormControl::ReleaseCaptureForm() {
    const bool released = FormContainer::ReleaseCaptureForm();
    // The focus may already be gone, so it is given up only if still held.
    if (HasFocus()) ReleaseFocus();
    return released;
}

void SubFormControl::SetCursor(Form* /*form*/, CursorHandle cursor) { SetCursor(cursor); }

// Both base classes have a method of this name, so each is called explicitly.
void SubFormControl::ResetCursor() {
    Control::ResetCursor();
    FormContainer::ResetCursor();
}

// Container coordinates are those of the outer form: with the control at (10, 5), the form's point
// (0, 0) is (10, 5) there.
void SubFormControl::FormRectToContainer(const Form* /*form*/, TRect& rect) const { rect.Offset(mRect.GetTopLeft()); }

void SubFormControl::FormPointToContainer(const Form* /*form*/, TPoint& point) const { point += mRect.GetTopLeft(); }

void SubFormControl::ContainerPointToForm(const Form* /*form*/, TPoint& point) const {
    point = point - mRect.GetTopLeft();
}

// Shifts into the outer form's coordinates and lets that form do the rest, so nested controls add
// up their offsets level by level. When detached, it returns false and leaves the rectangle as it
// was.
bool SubFormControl::FormRectToScreen(Form* /*form*/, TRect& rect) {
    if (!mForm) return false;
    rect.Offset(mRect.GetTopLeft());
    mForm->RectToScreen(rect);
    return true;
}

bool SubFormControl::FormRectToWindow(Form* /*form*/, TRect& rect) {
    if (!mForm) return false;
    rect.Offset(mRect.GetTopLeft());
    mForm->RectToWindow(rect);
    return true;
}

bool SubFormControl::FormPointToScreen(Form* /*form*/, TPoint& point) {
    if (!mForm) return false;
    point += mRect.GetTopLeft();
    mForm->PointToScreen(point);
    return true;
}

bool SubFormControl::FormPointToWindow(Form* /*form*/, TPoint& point) {
    if (!mForm) return false;
    point += mRect.GetTopLeft();
    mForm->PointToWindow(point);
    return true;
}

Control* SubFormControl::FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) {
    // The point has to be in the inner form's coordinates, whereas the index is passed through
    // unchanged.
    return mSubForm ? mSubForm->FindAutomationControlAt(x - mRect.left, y - mRect.top, index) : nullptr;
}

Control* SubFormControl::FindAutomationControl(int32_t index) {
    return mSubForm ? mSubForm->FindAutomationControl(index) : nullptr;
}

}  // namespace ZA::PVX
