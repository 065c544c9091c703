/*
 * Stacks the active forms of a window, paints them into a back buffer and settles which control
 * has the keyboard. A change of layout goes from FormsChanged through StackForms, which places the
 * forms, resizes the buffer and then the window; FitToWindow works the other way. Paint gathers
 * the dirty regions, draws them and tells the window what to repaint, and ShowBackBuffer later
 * puts the picture on the screen. mUpdateLock, mLayoutBusy and mFitWindowToForms keep these paths
 * from running into one another. The focus control and the capturing control are separate
 * pointers, and the application holds a flag that follows the second.
 */
#include "pvx/forms/FormManager.h"

#include <algorithm>
#include <memory>

#include "pvx/controls/Control.h"
#include "pvx/forms/ManagerContainer.h"
#include "pvx/menus/PopupMenu.h"
#include "tools/Scopes.h"
#include "uia/Application.h"
#include "uia/DragDrop.h"
#include "uia/DrawContext.h"
#include "uia/Events.h"
#include "uia/WindowBase.h"

namespace ZA::PVX {

using namespace ZA::UIA;
using ZA::GP::Region;

// The form itself, or one of its sub-forms or pages.
static bool LiesIn(const Form* form, const Form* outer) {
    // Climbs from host to host. A host that is a control leads to the form owning it, and a host
    // that is itself a form is the next step. Any other host, such as a manager, ends the climb
    // with false, as does a null form.
    while (form && form != outer) {
        const auto* holder = dynamic_cast<const Control*>(form->GetHost());
        form = holder ? holder->GetOwnerForm() : dynamic_cast<const Form*>(form->GetHost());
    }
    return form != nullptr;
}

static bool LiesIn(const Control* control, const Form* outer) {
    return control && LiesIn(control->GetOwnerForm(), outer);
}

FormManager::FormManager() {
    // Inactive from the start, so that HideOverlay has nothing to do until a control is shown.
    mOverlayForm.SetActive(false);
    mOverlayForm.SetBackgroundKind(DETAIL::PanelItem::kNone);
    mOverlayForm.SetRedrawMode(kDrawAll);
}

FormManager::~FormManager() {
    FormManager::HideOverlay();  // its control belongs to somebody else
    ForgetKeyboard();
    mCaptureForm = mCursorOwner = nullptr;  // there is no window to tell any more
    RemoveAllForms();
    // The overlay is a member and is destroyed after this body. Its destructor would otherwise
    // call OnFormDeleted on a manager already half gone.
    mOverlayForm.SetHost(nullptr);
}

WindowBase* FormManager::GetWindow() const { return mManagerContainer ? mManagerContainer->GetWindow() : nullptr; }

FormManager::Size FormManager::GetFormsExtent() const {
    // The rectangles already carry their positions, so the furthest edges are taken, not sums.
    // Forms at 0,0,300,40 and 0,40,500,200 give 500 by 200. The positions must be up to date.
    Size extent;
    for (const Entry& entry : mEntries) {
        if (!entry.form->IsActive()) continue;
        extent.width = std::max(extent.width, entry.rect.right);
        extent.height = std::max(extent.height, entry.rect.bottom);
    }
    return extent;
}

Form* FormManager::GetResizableForm() const {
    // With several forms there is no single one to take up the window's size, so none is chosen.
    return mEntries.size() == 1 && mEntries[0].form->HasMinimumSize() ? mEntries[0].form : nullptr;
}

// Keyboard, mouse and cursor.

bool FormManager::LiesHere(const Control* control) const {
    // False for a control that has been taken out of its form, or whose form has no host.
    const Form* const form = control->GetOwnerForm();
    return form && form->GetHost() && form->GetHost()->GetManagerContainer() == mManagerContainer;
}

void FormManager::RequestKeyboardFocus(Control* control, Form* /*form*/, bool take) {
    // Giving up the focus releases whichever control holds it; the one passed in is not compared.
    if (!take) {
        ReleaseKeyboardFocus();
        return;
    }
    if (control != mKeyboardFocusControl) {
        // The old control loses the focus before the window and the new one get it. Both steps can
        // run handlers, which is why the new control is checked again before it is stored.
        ReleaseKeyboardFocus();
        if (WindowBase* window = GetWindow()) window->SetFocus();
        if (!LiesHere(control)) return;  // whoever heard of that has removed it
        mKeyboardFocusControl = control;
    }
    control->SetHasKeyboardFocus(true);
}

void FormManager::ReleaseKeyboardFocus() {
    Control* control = mKeyboardFocusControl;
    // Cleared before the control is told, so a handler that asks sees no holder. The capture is
    // dropped as well, even if nothing had the focus.
    mKeyboardFocusControl = nullptr;
    if (control) control->SetHasKeyboardFocus(false);
    DropKeyboardCapture();
}

void FormManager::ControlEnabledChanged(Control* control) {
    // Serves changes of visibility too: a control that is hidden or disabled cannot keep the
    // focus.
    if (control == mKeyboardFocusControl && !(control->IsEnabled() && control->IsVisible())) ReleaseKeyboardFocus();
}

void FormManager::SetKeyboardCapture(Control* control, bool on) {
    mKeyboardCapture = on ? control : nullptr;
    if (WindowBase* window = GetWindow()) {
        if (on) {
            window->SetFocus();
        } else {
            window->ReleaseFocus();
        }
    }
    // The pointer becomes a yes or no for the application. Unlike DropKeyboardCapture, switching
    // off here does not call the control's OnFocusLost.
    if (Application* application = GetApplication()) application->keyboardCapture = mKeyboardCapture;
}

void FormManager::DropKeyboardCapture() {
    Control* control = mKeyboardCapture;
    if (!control) return;
    // The control is told while it still counts as capturing; the pointer is cleared afterwards
    // whatever the handler did.
    control->OnFocusLost();
    mKeyboardCapture = nullptr;
    if (Application* application = GetApplication()) application->keyboardCapture = false;
}

void FormManager::ForgetKeyboard() {
    Application* application = GetApplication();
    // The application's flag is touched just when this manager holds the capture.
    if (mKeyboardCapture && application) application->keyboardCapture = false;
    mKeyboardCapture = nullptr;
    mKeyboardFocusControl = nullptr;
}

void FormManager::EndKeyboardCapture() {
    // The interruption is sent first. Its handler may end the capture itself, in which case
    // DropKeyboardCapture finds nothing to do.
    if (mKeyboardCapture) mKeyboardCapture->SendEvent(kEditingInterrupted, nullptr);
    DropKeyboardCapture();
}

void FormManager::EndEditsIn(const Form* form) {
    if (LiesIn(mKeyboardFocusControl, form)) ReleaseKeyboardFocus();
    // Releasing the focus has dropped the capture already; this covers a capture inside the form
    // while the focus is elsewhere or nowhere.
    if (LiesIn(mKeyboardCapture, form)) DropKeyboardCapture();
    auto* const menu = mOverlayForm.GetControlAs<PopupMenu>(mOverlayControlId);
    // An open menu belongs to the overlay form, so its own place says nothing about the form it
    // serves. Its opener is looked up instead.
    if (menu && LiesIn(menu->GetOpener(), form)) menu->SendEvent(kFocusWithdrawn, nullptr);
}

void FormManager::ForgetControl(Control* control) {
    if (control == mKeyboardCapture) {
        mKeyboardCapture = nullptr;
        if (Application* application = GetApplication()) application->keyboardCapture = false;
    }
    if (control == mKeyboardFocusControl) mKeyboardFocusControl = nullptr;
}

void FormManager::ForgetForm(Form* form) {
    // The list holds copies of both pointers, so clearing the members inside the loop does not
    // disturb it. If both are the same control, the second round changes nothing.
    for (Control* control : {mKeyboardFocusControl, mKeyboardCapture}) {
        if (LiesIn(control, form)) ForgetControl(control);
    }
    FormContainer::ForgetForm(form);
}

bool FormManager::SetCaptureForm(Form* form) {
    if (!FormContainer::SetCaptureForm(form)) return false;
    // The window follows after the base class has accepted the form, so the two agree on who has
    // the mouse.
    if (WindowBase* window = GetWindow()) window->SetCapture();
    return true;
}

bool FormManager::ReleaseCaptureForm() {
    if (!FormContainer::ReleaseCaptureForm()) return false;
    if (WindowBase* window = GetWindow()) window->ReleaseCapture();
    return true;
}

void FormManager::SetCursor(Form* form, CursorHandle cursor) {
    FormContainer::SetCursor(form, cursor);
    if (WindowBase* window = GetWindow()) window->SetCursor(cursor);
}

void FormManager::ResetCursor() {
    FormContainer::ResetCursor();
    WindowBase* window = GetWindow();
    if (window && window->HasWindow()) window->RestoreCursor();
}

// The overlay lies at the origin and is no held form, so its coordinates stay.

bool FormManager::FormRectToWindow(Form* form, TRect& rect) {
    FormRectToContainer(form, rect);
    return true;
}

bool FormManager::FormPointToWindow(Form* form, TPoint& point) {
    FormPointToContainer(form, point);
    return true;
}

bool FormManager::FormRectToScreen(Form* form, TRect& rect) {
    FormRectToContainer(form, rect);
    // Without a window the rectangle stays in the coordinates of the stacked forms.
    if (WindowBase* window = GetWindow()) window->ClientToScreen(rect);
    return true;
}

bool FormManager::FormPointToScreen(Form* form, TPoint& point) {
    FormPointToContainer(form, point);
    if (WindowBase* window = GetWindow()) window->ClientToScreen(point);
    return true;
}

// Layout.

void FormManager::InvalidateForms(Form* form) {
    int32_t top = 0;
    // Forms before the given one just add their height; from it onwards they are placed and
    // marked. Null starts at the first. An inactive form takes no room but still counts as
    // reached, so those below it close the gap: with heights 40, 100 inactive and 200, the third
    // stands at 40.
    bool reached = !form;
    for (const Entry& entry : mEntries) {
        reached |= entry.form == form;
        if (!entry.form->IsActive()) continue;
        if (reached) {
            SetFormPosition(entry.form, {0, top});
            entry.form->InvalidateAll();
        }
        top += entry.rect.GetHeight();
    }
}

void FormManager::FormsChanged(Form* form) {
    // Placing forms and resizing the window can report changes back here; these are ignored while
    // the layout is under way.
    if (mLayoutBusy) return;
    StackForms(form);
    const WindowBase* window = GetWindow();
    // A maximized window cannot follow its forms, so the forms follow it.
    if (window && window->IsMaximized()) FitToWindow(false);
}

void FormManager::StackForms(Form* form) {
    const ChangeScope busy(mLayoutBusy, true);
    {
        // Nothing may be painted while the forms are half moved. The lock ends before the full
        // paint below, which would otherwise be refused.
        const CountScope lock(mUpdateLock);
        InvalidateForms(form);
    }
    const Size extent = GetFormsExtent();
    const bool resized = extent != Size{mBackBuffer.width, mBackBuffer.height};
    if (resized) mBackBuffer.Resize(extent.width, extent.height, true);
    WindowBase* window = GetWindow();
    if (!window || !window->HasWindow()) return;
    if (resized) Paint(false);  // the new picture is blank
    if (!mFitWindowToForms || window->IsMaximized()) {
        window->Invalidate();
        return;
    }
    // With fitting off, a FitToWindow set off by the new window size returns at once instead of
    // resizing the forms again.
    const ChangeScope fitting(mFitWindowToForms, false);
    Size size;
    window->GetSize(size, true);
    if (size != extent) window->SetSize(extent, true);
}

void FormManager::FitFormToWindow(Size size, bool /*created*/) {
    Form* form = GetResizableForm();
    if (form && form->GetSize() != size) SetFormSize(form, size.width, size.height);
}

void FormManager::FitToWindow(bool created) {
    WindowBase* window = GetWindow();
    if (!mFitWindowToForms || !window) return;
    Size size;
    window->GetSize(size, true);
    // At least one pixel each way: a window of 0 by 0 is treated as 1 by 1.
    size = {std::max(size.width, 1), std::max(size.height, 1)};
    if (size == GetFormsExtent()) return;
    // Resizing the form leads back into the layout, which must not size the window in turn. With
    // this off, StackForms merely invalidates it.
    const ChangeScope fitting(mFitWindowToForms, false);
    FitFormToWindow(size, created);
    Paint(false);
}

// Painting.

bool FormManager::Paint(Picture& picture, bool incremental) {
    WindowBase* window = GetWindow();
    if (mUpdateLock > 0 || !window) return false;
    // A form that asks for a paint while being painted gets false instead of a nested pass.
    const CountScope lock(mUpdateLock);
    Region overlay;
    mOverlayForm.GetUpdateRegion(overlay);  // also what it no longer covers
    // screen gathers what gets repainted. The overlay is drawn last over that whole area, because
    // the forms beneath have just painted over it.
    Region screen = overlay;
    // A copy, so that forms added or removed while painting do not upset the loop.
    const std::vector<Entry> entries = mEntries;
    for (const Entry& entry : entries) {
        if (entry.form->IsActive()) PaintForm(picture, entry, incremental, overlay, screen);
    }
    if (mOverlayForm.IsActive() && !screen.IsEmpty()) {
        mOverlayForm.Paint(picture, screen);
        screen.ForEachRect([window](const TRect& rect) { window->InvalidateRect(rect); });
    }
    return true;
}

void FormManager::PaintForm(Picture& picture, const Entry& entry, bool incremental, const Region& overlay,
                            Region& screen) {
    Form& form = *entry.form;
    const TRect bounds = {0, 0, entry.rect.GetWidth(), entry.rect.GetHeight()};
    Region region(bounds);
    if (incremental) {
        Region dirty;
        form.GetUpdateRegion(dirty);
        Region covered = overlay;
        // The overlay's region comes in window coordinates. For a form at top 40, rows 50 to 90
        // become its rows 10 to 50.
        covered.Offset(-entry.rect.left, -entry.rect.top);
        Region::Union(dirty, dirty, covered);
        Region::Intersect(region, region, dirty);
        // Too many small pieces are replaced by their bounding rectangle, which repaints more area
        // in fewer steps.
        if (region.mCount > mMaxUpdateRects) region.SetRect(TRect(region.GetBounds()));
    } else {
        form.ClearUpdate();
    }
    if (region.IsEmpty()) return;
    {
        const PictureDrawState state(picture);
        // The form draws in its own coordinates. The origin is moved just inside this block, and
        // the region is shifted back to window coordinates after it.
        picture.SetOrigin(picture.origin + entry.rect.GetTopLeft());
        form.Paint(picture, region);
    }
    region.Offset(entry.rect.left, entry.rect.top);
    WindowBase* window = GetWindow();
    region.ForEachRect([window](const TRect& rect) { window->InvalidateRect(rect); });
    Region::Union(screen, screen, region);
}

void FormManager::ShowBackBuffer(DrawContext* context) {
    // Keeps the picture from being repainted while it is shown.
    const CountScope lock(mUpdateLock);
    context->DrawPicture(mBackBuffer);
    PaintOverWindow(context);
}

// The overlay.

bool FormManager::ShowOverlayControl(Control* control) {
    // Whatever was shown goes first, so the stored id refers to the one control in the overlay.
    // The form gets its resources, size and host before the control joins it.
    HideOverlay();
    if (mManagerContainer) mOverlayForm.SetResourceManager(mManagerContainer->GetResourceManager());
    mOverlayForm.SetSize(GetFormsExtent());
    mOverlayForm.SetHost(this);
    mOverlayForm.SetActive(true);
    mOverlayForm.AddControl(control);
    mOverlayControlId = control->GetId();
    return true;
}

bool FormManager::HideOverlay() {
    if (!mOverlayForm.IsActive()) return true;
    mOverlayForm.RemoveControl(mOverlayControlId);
    mOverlayForm.SetActive(false);
    mOverlayForm.SetResourceManager(nullptr);  // a dialog's own may go before this does
    return true;
}

}  // namespace ZA::PVX
