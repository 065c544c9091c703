/*
 * Holds a list of forms, each with its rectangle in container coordinates, and decides which of
 * them gets an event. Mouse events go to the capture form if there is one, otherwise to the active
 * form under the pointer; keys are offered in list order until one form handles them. A form has
 * the last word on its size, and its rectangle follows. Requests about keyboard, edits and
 * resources are passed up to mContainerHost. Handlers may remove forms, so membership is checked
 * again after calls into them.
 */
#include "pvx/forms/FormContainer.h"

#include <algorithm>
#include <utility>

#include "pvx/base/ControlEvents.h"
#include "pvx/forms/Form.h"
#include "pvx/forms/ManagerContainer.h"
#include "tools/Scopes.h"
#include "uia/Events.h"

namespace ZA::PVX {

using namespace ZA::UIA;

FormContainer::~FormContainer() { FormContainer::RemoveAllForms(); }

// Compares addresses without looking into the form, so it can be asked about one that is already
// gone; null finds nothing. The result points into mEntries and is good until that list changes.
FormContainer::Entry* FormContainer::FindEntry(const Form* form) {
    const auto found =
        std::find_if(mEntries.begin(), mEntries.end(), [form](const Entry& e) { return e.form == form; });
    return found == mEntries.end() ? nullptr : &*found;
}

// Returns the number of forms. When the container is full or already has the form, nothing is
// added and the count stays the same.
uint32_t FormContainer::AddForm(Form* form, const TRect& rect, bool active) {
    if (GetFormCount() >= kMaxForms || FindEntry(form)) return GetFormCount();
    EnsureResourceManager(form);
    mEntries.push_back({form, rect});
    // Entry and host come first, since Resize and SetActive make the form call back to its host,
    // which looks up the entry.
    form->SetHost(this);
    form->Resize({rect.GetWidth(), rect.GetHeight()});
    form->SetActive(active);
    // The form may not have accepted the size: a rectangle 200 wide for a form with a minimum of
    // 300 is widened to 300 here.
    SyncFormSize(form);
    FormsChanged(form);
    return GetFormCount();
}

// Stacks the form under the lowest edge of the active ones: with bottoms at 100 and 260 its top is
// 260. Inactive forms don't count, and without active ones it goes to 0.
uint32_t FormContainer::AddFormBelow(Form* form, bool active) {
    int32_t top = 0;
    for (const Entry& entry : mEntries) {
        if (entry.form->IsActive()) top = std::max(top, entry.rect.bottom);
    }
    const Size size = form->GetSize();
    return AddForm(form, {0, top, size.width, top + size.height}, active);
}

uint32_t FormContainer::LoadAndAddFormAt(Form* form, int32_t formId, const TRect& rect, bool active) {
    // Must precede Load, which also initialises the form and needs the managers for its
    // background.
    EnsureResourceManager(form);
    form->Load(formId);
    return AddForm(form, rect, active);
}

uint32_t FormContainer::LoadAndAddForm(Form* form, int32_t formId, bool active) {
    EnsureResourceManager(form);
    form->Load(formId);
    return AddFormBelow(form, active);
}

// The form is deactivated and uninitialised while it still has its entry and host, so that edits,
// focus and cursor can be given up through them.
void FormContainer::RemoveForm(Form* form) {
    if (!FindEntry(form)) return;
    if (form->IsActive()) SetFormActive(form, false);
    form->Uninitialize();
    // Nothing erased means that a handler has removed the form in the meantime; going on could
    // dispose of it twice.
    if (std::erase_if(mEntries, [form](const Entry& entry) { return entry.form == form; }) == 0) return;
    form->SetHost(nullptr);
    if (mOwnsForms) form->Dispose();
}

void FormContainer::RemoveAllForms() {
    // The list is emptied before the first form is touched, so calls that come back find no
    // entries and can't disturb the loop.
    for (const Entry& entry : std::exchange(mEntries, {})) {
        ForgetForm(entry.form);
        entry.form->SetHost(nullptr);
        if (mOwnsForms) entry.form->Dispose();
    }
}

// The form is already on its way out, so it is dropped from the records without SetHost or
// Dispose.
void FormContainer::OnFormDeleted(Form* form) {
    ForgetForm(form);
    std::erase_if(mEntries, [form](const Entry& entry) { return entry.form == form; });
}

// SyncFormSize may itself report a change while mUpdateLock is raised. The inner block ends the
// lock, so that the closing FormsChanged comes without it.
void FormContainer::SetFormActive(Form* form, bool active) {
    {
        const CountScope lock(mUpdateLock);
        form->SetActive(active);
        SyncFormSize(form);
    }
    FormsChanged(form);
}

void FormContainer::SwapActiveForms(Form* toDeactivate, Form* toActivate) {
    {
        const CountScope lock(mUpdateLock);
        // Switched off before the other is switched on, so the two are not active together. Each
        // is looked up on its own, and one that isn't in the list keeps its state.
        if (FindEntry(toDeactivate)) toDeactivate->SetActive(false);
        if (FindEntry(toActivate)) toActivate->SetActive(true);
        SyncFormSize(toDeactivate);
        SyncFormSize(toActivate);
    }
    FormsChanged(nullptr);
}

// The rectangle first takes the requested size, then that which the form settles on: 250 by 180
// asked of a form with a minimum of 300 by 200 ends as 300 by 200 in both.
void FormContainer::SetFormSize(Form* form, int32_t width, int32_t height) {
    Entry* entry = FindEntry(form);
    if (!entry) return;
    entry->rect.SetWidth(width);
    entry->rect.SetHeight(height);
    {
        const CountScope lock(mUpdateLock);
        form->Resize({width, height});
        SyncFormSize(form);
    }
    FormsChanged(form);
}

void FormContainer::SetFormPosition(Form* form, TPoint position) {
    // The difference moves the rectangle and keeps its size: from (10, 20) to (50, 20) it is
    // shifted by (40, 0).
    if (Entry* entry = FindEntry(form)) entry->rect.Offset(position - entry->rect.GetTopLeft());
}

void FormContainer::SyncFormSize(Form* form) {
    if (Entry* entry = FindEntry(form)) {
        const Size size = form->GetSize();
        if (size != Size{entry->rect.GetWidth(), entry->rect.GetHeight()}) {
            entry->rect.SetWidth(size.width);
            entry->rect.SetHeight(size.height);
            FormsChanged(form);
        }
    }
    // Done even when the size was right or the form has no entry, as activation and a new host
    // also matter to the controls.
    form->UpdateControls();
}

// A manager that the form already has is kept. Without a container host there is none to give, and
// the form stays as it is.
void FormContainer::EnsureResourceManager(Form* form) {
    if (form->GetResourceManager()) return;
    if (ManagerContainer* manager = GetManagerContainer()) form->SetResourceManager(manager->GetResourceManager());
}

// The argument makes no difference: each form is marked, inactive ones too.
void FormContainer::InvalidateForms(Form* /*form*/) {
    for (const Entry& entry : mEntries) entry.form->InvalidateAll();
}

// True means that the capture has changed hands. A form that has it already gets false, as does
// one that was removed while the previous holder was told.
bool FormContainer::SetCaptureForm(Form* form) {
    if (form == mCaptureForm) return false;
    ReleaseCaptureForm();
    if (form->GetHost() != this) return false;  // whoever heard of that has removed it
    mCaptureForm = form;
    return true;
}

bool FormContainer::ReleaseCaptureForm() {
    Form* form = mCaptureForm;
    if (!form) return false;
    // Cleared before the form is told, so a call that comes back here finds no capture and returns
    // at once.
    mCaptureForm = nullptr;
    form->WithdrawFocus();
    return true;
}

void FormContainer::DropKeyboardCapture() {
    if (mContainerHost) mContainerHost->DropKeyboardCapture();
}

void FormContainer::EndEditsIn(const Form* form) {
    if (mContainerHost) mContainerHost->EndEditsIn(form);
}

void FormContainer::ForgetControl(Control* control) {
    if (mContainerHost) mContainerHost->ForgetControl(control);
}

void FormContainer::ForgetForm(Form* form) {
    if (form == mCaptureForm) {
        form->KillFocus();  // untold: those who listen to its controls may be gone
        // KillFocus has already led here if the form had a focus control; for a form without one,
        // this call clears the capture.
        ReleaseCaptureForm();
    }
    if (form == mHoverForm) mHoverForm = nullptr;
    if (form == mCursorOwner) ResetCursor();
    if (mContainerHost) mContainerHost->ForgetForm(form);
}

ManagerContainer* FormContainer::GetManagerContainer() {
    return mContainerHost ? mContainerHost->GetManagerContainer() : nullptr;
}

void FormContainer::FormRectToContainer(const Form* form, TRect& rect) const {
    if (const Entry* entry = FindEntry(form)) rect.Offset(entry->rect.GetTopLeft());
}

void FormContainer::FormPointToContainer(const Form* form, TPoint& point) const {
    if (const Entry* entry = FindEntry(form)) point += entry->rect.GetTopLeft();
}

// A form at (100, 50) sees the container's point (130, 70) as (30, 20).
void FormContainer::ContainerPointToForm(const Form* form, TPoint& point) const {
    if (const Entry* entry = FindEntry(form)) point = point - entry->rect.GetTopLeft();
}

// Where active forms overlap, the first in the list wins, unlike controls in a form, where the
// last does.
Form* FormContainer::FindFormAt(TPoint point) const {
    for (const Entry& entry : mEntries) {
        if (entry.form->IsActive() && entry.rect.Contains(point)) return entry.form;
    }
    return nullptr;
}

Control* FormContainer::FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) {
    TPoint point = {x, y};
    Form* form = FindFormAt(point);
    if (!form) return nullptr;
    ContainerPointToForm(form, point);
    return form->FindAutomationControlAt(point.x, point.y, index);
}

Control* FormContainer::FindAutomationControl(int32_t index) {
    for (const Entry& entry : mEntries) {
        Control* found = entry.form->IsActive() ? entry.form->FindAutomationControl(index) : nullptr;
        if (found) return found;
    }
    return nullptr;
}

bool FormContainer::Broadcast(int event, void* data, bool stopAtFirst) {
    // Forms may come and go while one of them handles the event.
    bool handled = false;
    const std::vector<Entry> entries = mEntries;
    for (const Entry& entry : entries) {
        // The live list is asked before the form is touched: one removed midway is skipped, and
        // one added midway misses this event.
        if (!FindEntry(entry.form) || !entry.form->IsActive()) continue;
        handled |= entry.form->SendEvent(event, data);
        if (handled && stopAtFirst) break;
    }
    return handled;
}

void FormContainer::TickForms(void* data) {
    // A tick that arrives while another is being handled, say from a message loop that a control
    // runs, is dropped rather than nested.
    if (mTickNesting > 0) return;
    const CountScope nesting(mTickNesting);
    Broadcast(kTimer, data, false);
}

// x and y have to be references into data, because the form is handed data itself and reads its
// own coordinates there. They hold for the length of the call, so the caller can go on with
// container coordinates.
bool FormContainer::SendToForm(Form* form, int event, void* data, int32_t& x, int32_t& y) {
    TPoint point = {x, y};
    ContainerPointToForm(form, point);
    const ChangeScope insideX(x, point.x), insideY(y, point.y);
    return form->SendEvent(event, data);
}

bool FormContainer::DispatchEvent(int event, void* data) {
    if (event == kTimer) {
        TickForms(data);
        return true;
    }
    if (event >= kMouseFirst && event <= kMouseLast) return RouteMouseEvent(event, data);
    if (event >= kKeyFirst && event <= kMenuLast) return Broadcast(event, data, true);
    switch (event) {
        case kFocusWithdrawn:
            // The forms hear of it while the capture still stands; it is released afterwards.
            Broadcast(event, data, false);
            ReleaseCaptureForm();
            return true;
        case kHintQuery: {
            auto& query = *static_cast<HintQueryData*>(data);
            // Hints belong to the form that the last move entered, so no search by position is
            // made.
            return mHoverForm && SendToForm(mHoverForm, event, data, query.x, query.y);
        }
        case kDragOver: {
            auto& drag = *static_cast<DragEventData*>(data);
            Form* form = FindFormAt({drag.x, drag.y});
            return form && SendToForm(form, event, data, drag.x, drag.y);
        }
        case kDrop: return false;
        default: return Broadcast(event, data, false);
    }
}

bool FormContainer::RouteMouseEvent(int event, void* data) {
    auto& mouse = *static_cast<MouseEventData*>(data);
    // The capture form gets events from outside its rectangle as well: at (100, 50) it sees the
    // pointer at (90, 60) as (-10, 10). Hover stays unchanged meanwhile.
    if (mCaptureForm) return SendToForm(mCaptureForm, event, data, mouse.x, mouse.y);
    if (event == kMouseLeave) {  // the pointer left the whole container
        Form* left = mHoverForm;
        mHoverForm = nullptr;
        return left && SendToForm(left, event, data, mouse.x, mouse.y);
    }
    Form* form = FindFormAt({mouse.x, mouse.y});
    if (event == kMouseMove && form != mHoverForm) {
        // Enter and leave work on a copy, so what their handlers write doesn't reach the move that
        // is still to be sent.
        MouseEventData crossing = mouse;
        if (Form* left = mHoverForm) {
            // Cleared before the leave is sent, so a mouse event raised by its handler doesn't
            // cause a second one.
            mHoverForm = nullptr;
            SendToForm(left, kMouseLeave, &crossing, crossing.x, crossing.y);
            if (mCursorOwner) ResetCursor();
        }
        // The leave handler may have removed the form that was found, so it is looked up before
        // use, and again below after the enter.
        mHoverForm = FindEntry(form) ? form : nullptr;
        if (mHoverForm) SendToForm(mHoverForm, kMouseEnter, &crossing, crossing.x, crossing.y);
    }
    return FindEntry(form) && SendToForm(form, event, data, mouse.x, mouse.y);
}

}  // namespace ZA::PVX
