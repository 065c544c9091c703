/*
 * Shows one page at a time by being a form to its host and a container to its pages. Events,
 * painting and automation queries go down to mCurrentPage, and what the pages ask for goes up to
 * mHost with the stack in the page's place. While the stack is active, a change of page goes
 * through SetFormActive(). While it is inactive only mCurrentPage changes, and SetActive()
 * activates that page later.
 */
#include "pvx/forms/StackedForm.h"

#include <algorithm>

#include "pvx/base/Clipping.h"

namespace ZA::PVX {

using ZA::GP::Region;

StackedForm::~StackedForm() { StackedForm::RemoveAllForms(); }

void StackedForm::LetGo() {
    StackedForm::RemoveAllForms();
    Form::LetGo();
}

bool StackedForm::HandleEvent(int event, void* data) { return mCurrentPage && mCurrentPage->SendEvent(event, data); }

// Both bases need the host, so both are told.
void StackedForm::SetHost(FormContainer* host) {
    Form::SetHost(host);
    FormContainer::SetHost(host);
}

// Pages.

uint32_t StackedForm::AddFormBelow(Form* page, bool active) {
    // The old page is deactivated before the new one comes in, so two pages are not active
    // together.
    if (active && mCurrentPage) FormContainer::SetFormActive(mCurrentPage, false);
    EnsureResourceManager(page);
    // A page with a minimum size adapts to the stack. Otherwise the first page gives the stack its
    // size, which is why the count is checked before the page is added.
    if (page->HasMinimumSize()) {
        page->SetSize({mWidth, mHeight});
    } else if (GetFormCount() == 0) {
        SetSize(page->GetSize());
    }
    // Inactive pages take no room: it lands at the origin.
    const uint32_t count = FormContainer::AddFormBelow(page, active);
    if (!active) return count;
    mCurrentPage = page;
    if (mActive && count == 1) InvalidateAll();
    return count;
}

// Deactivating a page leaves mCurrentPage pointing to it; only activating another one moves it.
void StackedForm::SetFormActive(Form* page, bool active) {
    if (active && mCurrentPage && mCurrentPage != page) FormContainer::SetFormActive(mCurrentPage, false);
    if (!FindEntry(page)) return;  // whoever heard of that has removed it
    FormContainer::SetFormActive(page, active);
    if (active) mCurrentPage = page;
}

void StackedForm::ShowPage(int32_t pageId) {
    for (const Entry& entry : mEntries) {
        if (entry.form->GetResourceId() != pageId) continue;
        // Copied out because activating may change mEntries and leave entry dangling. The return
        // below ends the loop for the same reason.
        Form* page = entry.form;
        if (mCurrentPage) mPreviousPageId = mCurrentPage->GetResourceId();
        if (mActive) {
            SetFormActive(page, true);
        } else {
            mCurrentPage = page;
        }
        return;
    }
}

// A replacement is found before the page goes: the previous page, else the first other one, else
// none. If page 30 was shown after page 10, removing 30 brings back 10.
void StackedForm::RemoveForm(Form* page) {
    if (!FindEntry(page)) return;
    if (page == mCurrentPage) {
        const int32_t previous = mPreviousPageId;
        if (previous != -1 && previous != page->GetResourceId()) ShowPage(previous);
        // Still true when there was no previous id or ShowPage() found no page with it.
        if (mCurrentPage == page) {
            const auto other = std::find_if(mEntries.begin(), mEntries.end(),
                                            [page](const Entry& entry) { return entry.form != page; });
            if (other == mEntries.end()) {
                mCurrentPage = nullptr;
                InvalidateAll();
            } else if (mActive) {
                SetFormActive(other->form, true);
            } else {
                mCurrentPage = other->form;
            }
        }
        // ShowPage() may have just stored the id of the page being removed, so there is no way
        // back to keep.
        mPreviousPageId = -1;
    }
    FormContainer::SetFormActive(page, false);
    FormContainer::RemoveForm(page);
}

void StackedForm::RemoveAllForms() {
    // Cleared first, so that events arriving during the removal find no page to go to.
    mCurrentPage = nullptr;
    mPreviousPageId = -1;
    FormContainer::RemoveAllForms();
}

// Unlike RemoveForm() this picks no replacement: the stack stays empty until another page is
// shown.
void StackedForm::OnFormDeleted(Form* page) {
    FormContainer::OnFormDeleted(page);
    if (page != mCurrentPage) return;
    mCurrentPage = nullptr;
    InvalidateAll();
}

// The form.

void StackedForm::SetSize(Size size) {
    Form::SetSize(size);
    // The loop runs over a copy, as a page may cause changes to mEntries while it is resized.
    // Hidden pages are resized too, so they fit when shown.
    const std::vector<Entry> entries = mEntries;
    for (const Entry& entry : entries) entry.form->Resize(size);
}

void StackedForm::SetActive(bool active) {
    Form::SetActive(active);
    if (mCurrentPage) mCurrentPage->SetActive(active);
}

void StackedForm::UpdateControls() {
    if (mCurrentPage) mCurrentPage->UpdateControls();
}

bool StackedForm::GetUpdateRegion(Region& region, int32_t ignored) {
    if (mWholeFormDirty) {
        Form::GetUpdateRegion(region, ignored);
        Region painted;  // with the whole
        // The page is asked although its answer is dropped: the whole form is being repainted, so
        // its share needs no separate report.
        if (mCurrentPage) mCurrentPage->GetUpdateRegion(painted, ignored);
        return !region.IsEmpty();
    }
    Region page;
    if (mCurrentPage) mCurrentPage->GetUpdateRegion(page, ignored);
    Region::Union(region, page, mDirtyRegion);
    // Emptied once handed out, so the same damage isn't reported twice.
    mDirtyRegion.SetRect({});
    return !region.IsEmpty();
}

void StackedForm::ClearUpdate() {
    Form::ClearUpdate();
    if (mCurrentPage) mCurrentPage->ClearUpdate();
}

bool StackedForm::Paint(ZA::UIA::Picture& picture, const Region& region) {
    // Without a page the stack paints itself as a plain form.
    if (!mCurrentPage) return Form::Paint(picture, region);
    const ZA::UIA::PictureDrawState state(picture);
    NarrowClip(picture, {0, 0, mWidth, mHeight});
    return mCurrentPage->Paint(picture, region);
}

Control* StackedForm::FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) {
    return mCurrentPage ? mCurrentPage->FindAutomationControlAt(x, y, index) : nullptr;
}

Control* StackedForm::FindAutomationControl(int32_t index) {
    return mCurrentPage ? mCurrentPage->FindAutomationControl(index) : nullptr;
}

// Requests of the pages.

void StackedForm::ControlEnabledChanged(Control* control) {
    if (mHost) mHost->ControlEnabledChanged(control);
}

void StackedForm::ControlVisibilityChanged(Control* control) {
    if (mHost) mHost->ControlVisibilityChanged(control);
}

void StackedForm::RequestKeyboardFocus(Control* control, Form* /*page*/, bool take) {
    // The host knows the stack and not its pages, so the stack names itself as the form that asks.
    if (mHost) mHost->RequestKeyboardFocus(control, this, take);
}

void StackedForm::SetKeyboardCapture(Control* control, bool on) {
    if (mHost) mHost->SetKeyboardCapture(control, on);
}

bool StackedForm::SetCaptureForm(Form* page) {
    // The base notes which page has the capture before the host is asked, and the host isn't asked
    // if the base refuses.
    return FormContainer::SetCaptureForm(page) && mHost && mHost->SetCaptureForm(this);
}

bool StackedForm::ReleaseCaptureForm() {
    return FormContainer::ReleaseCaptureForm() && mHost && mHost->ReleaseCaptureForm();
}

void StackedForm::SetCursor(Form* /*page*/, ZA::UIA::CursorHandle cursor) {
    if (mHost) mHost->SetCursor(this, cursor);
}

void StackedForm::ResetCursor() {
    if (mHost) mHost->ResetCursor();
    FormContainer::ResetCursor();
}

void StackedForm::SyncFormSize(Form* page) {
    // A page's change of size is settled here first, then the host is told about the stack.
    FormContainer::SyncFormSize(page);
    if (mHost) mHost->SyncFormSize(this);
}

bool StackedForm::FormRectToScreen(Form* /*page*/, TRect& rect) { return mHost && mHost->FormRectToScreen(this, rect); }

bool StackedForm::FormRectToWindow(Form* /*page*/, TRect& rect) { return mHost && mHost->FormRectToWindow(this, rect); }

// The point goes up unchanged: pages lie at the stack's origin, so their coordinates are the same.
// Without a host the answer is false and the point stays as it was.
bool StackedForm::FormPointToScreen(Form* /*page*/, TPoint& point) {
    return mHost && mHost->FormPointToScreen(this, point);
}

bool StackedForm::FormPointToWindow(Form* /*page*/, TPoint& point) {
    return mHost && mHost->FormPointToWindow(this, point);
}

}  // namespace ZA::PVX
