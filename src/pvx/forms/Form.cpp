/*
 * Keeps a form's controls sorted by layer and carries out changes to them, to the background and
 * to the size. Changes mark areas for a later paint, and what concerns the window goes to the
 * host, if there is one. The form holds plain pointers to the controls that have the focus, the
 * pointer or the cursor, so a control that leaves or is hidden has to be cleared from them first.
 * Calls to controls and host can come back into the form, hence the copied lists and repeated
 * checks.
 */
#include "pvx/forms/Form.h"

#include <algorithm>

#include "gp/BinaryStream.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/base/Records.h"
#include "pvx/controls/Control.h"
#include "pvx/forms/FormContainer.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/Picture.h"

namespace ZA::PVX {

namespace {

// Read when a form is constructed, so a new default leaves existing forms as they are.
int32_t gDefaultRedrawMode = kDrawAll;

bool IsShown(const Control* control) { return control->IsVisible() && control->IsEnabled(); }

}  // namespace

void SetDefaultRedrawMode(int32_t mode) { gDefaultRedrawMode = mode; }

Form::Form() : mRedrawMode(gDefaultRedrawMode) { mBackground.SetKind(DETAIL::PanelItem::kColour); }

PictureManager* Form::GetPictureManager() const {
    return mResourceManager ? mResourceManager->GetPictureManager() : nullptr;
}

FontManager* Form::GetFontManager() const { return mResourceManager ? mResourceManager->GetFontManager() : nullptr; }

// Runs again after each change of the background. Controls are attached on the first run, and once
// more on the first run after Uninitialize.
void Form::Initialize() {
    const bool wasInitialised = mInitialised;
    mBackground.LoadPicture(GetPictureManager());
    switch (mBackground.GetKind()) {
        case DETAIL::PanelItem::kNone: mBackgroundTransparent = true; break;
        // Opaque means an alpha byte of 0xff: 0x80ff0000 shifted by 24 gives 0x80, so that form
        // counts as transparent.
        case DETAIL::PanelItem::kColour: mBackgroundTransparent = mBackground.GetColour() >> 24 != 0xff; break;
        default: mBackgroundTransparent = mBackground.GetPicture() && mBackground.GetPicture()->alpha;
    }
    TRect rect = {0, 0, mWidth, mHeight};
    mBackground.FitRect(rect);
    mWidth = rect.GetWidth();
    mHeight = rect.GetHeight();
    // Without a minimum size of its own, the form takes the fitted size as both design and minimum
    // size.
    if (!mHasMinimumSize) mDesignSize = mMinimumSize = {mWidth, mHeight};
    if (mHost) mHost->SyncFormSize(this);
    // Set before the controls are attached: one that is added meanwhile is then attached by
    // AddControl, and as the copy below lacks it, it isn't attached twice.
    mInitialised = true;
    if (!wasInitialised) {
        const std::vector<Control*> controls = mControls;  // a control may add others
        for (Control* control : controls) control->AttachToForm(this);
    }
    Invalidate();
}

// The controls stay in the list. Their pointers are dropped first and without notice, so nothing
// below can reach a control through them.
void Form::Uninitialize() {
    mFocusControl = mHoverControl = mHoverCandidate = mCursorControl = nullptr;
    if (mHost) mHost->EndEditsIn(this);
    if (mHost) mHost->ForgetForm(this);
    mBackground.ReleasePicture(GetPictureManager());
    mInitialised = false;
}

void Form::SetSize(Size size) {
    const Size old = {mWidth, mHeight};
    // With a minimum of 300 by 200, a request for 250 by 240 becomes 300 by 240. The comparison
    // with the old size comes after this, so a request that is clamped back to the present size
    // changes nothing.
    if (mHasMinimumSize) {
        size.width = std::max(size.width, mMinimumSize.width);
        size.height = std::max(size.height, mMinimumSize.height);
    }
    if (size == old) return;
    mWidth = size.width;
    mHeight = size.height;
    if (mHasMinimumSize) ArrangeControls(old);
    InvalidateAll();
    Invalidate();
}

void Form::SetMinimumSize(bool enabled, Size size) {
    mHasMinimumSize = enabled;
    mMinimumSize = enabled ? size : Size{mWidth, mHeight};
}

// The anchor holds the horizontal rule in its low four bits and the vertical one above them. A
// rule that matches no case leaves that direction as it was.
void Form::ArrangeControls(Size oldSize) {
    const int32_t grownX = mWidth - oldSize.width;
    const int32_t grownY = mHeight - oldSize.height;
    // Each width is halved before the subtraction, so rounding doesn't add up over many small
    // steps. From 300 to 301 to 302 the shifts are 0 and 1, together the same 1 as in a single
    // step; half of each growth would give 0 twice.
    const int32_t centreX = mWidth / 2 - oldSize.width / 2;
    const int32_t centreY = mHeight / 2 - oldSize.height / 2;
    const std::vector<Control*> controls = mControls;
    for (Control* control : controls) {
        TRect rect = control->GetRect();
        switch (control->GetAnchor() & 0xf) {
            case Control::kStretch: rect.right += grownX; break;
            case Control::kMove: rect.OffsetHorizontal(grownX); break;
            case Control::kCentred: rect.OffsetHorizontal(centreX); break;
        }
        switch (control->GetAnchor() >> 4) {
            case Control::kStretch: rect.bottom += grownY; break;
            case Control::kMove: rect.OffsetVertical(grownY); break;
            case Control::kCentred: rect.OffsetVertical(centreY); break;
        }
        control->SetRect(rect);
    }
}

void Form::OffsetControls(int32_t dx, int32_t dy) {
    if (dx == 0 && dy == 0) return;
    const std::vector<Control*> controls = mControls;
    for (Control* control : controls) {
        TRect rect = control->GetRect();
        rect.Offset({dx, dy});
        control->SetRect(rect);
    }
    Invalidate();
}

// Activation just sets the flag. Deactivation ends edits while the focus is still in place, then
// gives up focus, cursor and hover, since an inactive form is sent no more broadcast events.
void Form::SetActive(bool active) {
    mActive = active;
    if (active) return;
    if (mHost) mHost->EndEditsIn(this);
    WithdrawFocus();
    ResetCursor();
    mHoverControl = mHoverCandidate = nullptr;
}

void Form::SetBackgroundKind(uint32_t kind) {
    if (!mBackground.SetKind(kind)) return;
    // More than a repaint is needed, because transparency and size are derived from the
    // background.
    Initialize();
    InvalidateAll();
}

void Form::SetBackgroundPicture(uint32_t id) {
    if (id == mBackground.GetPictureId()) return;
    mBackground.SetPictureId(id, GetPictureManager());
    Initialize();
    InvalidateAll();
}

void Form::SetBackgroundColour(uint32_t argb) {
    if (!mBackground.SetColour(argb)) return;
    Initialize();
    InvalidateAll();
}

// If several controls share an id, the first in the list wins, which is the one in the lowest
// layer.
Control* Form::GetControl(int32_t id) const {
    const auto found =
        std::find_if(mControls.begin(), mControls.end(), [id](const Control* c) { return c->GetId() == id; });
    return found == mControls.end() ? nullptr : *found;
}

// Searches from the end of the list, so the topmost control wins. Hidden and disabled controls are
// passed over, and the point falls through to what lies beneath.
Control* Form::GetControlAt(TPoint point) const {
    const auto found = std::find_if(mControls.rbegin(), mControls.rend(),
                                    [point](const Control* c) { return IsShown(c) && c->GetRect().Contains(point); });
    return found == mControls.rend() ? nullptr : *found;
}

// Goes in before the first control of a higher layer, and so on top of its equals: with layers 0,
// 1, 1, 3 a new control of layer 1 lands at index 3. Code that changes mControls raises
// mListVersion too.
void Form::Insert(Control* control) {
    const auto above = std::find_if(mControls.begin(), mControls.end(),
                                    [control](const Control* c) { return c->GetLayer() > control->GetLayer(); });
    mControls.insert(above, control);
    ++mListVersion;
}

void Form::AddControl(Control* control) {
    if (!control) return;
    control->SetEnabled(true);
    control->SetVisible(true);
    Insert(control);
    // Before the first Initialize the control is merely listed; Initialize attaches it later.
    if (mInitialised) control->AttachToForm(this);
    control->Invalidate();
    Invalidate();
}

// Focus and cursor go through their own methods rather than being set to null, because the host
// has to hear of them.
void Form::Forget(Control* control) {
    if (mHoverControl == control) mHoverControl = nullptr;
    if (mHoverCandidate == control) mHoverCandidate = nullptr;
    if (mFocusControl == control) WithdrawFocus();
    if (mCursorControl == control) ResetCursor();
}

// Takes the control out without deleting it. The result is null if there is no such control or if
// it went away during the notices, so DeleteControl can't dispose of it a second time.
Control* Form::Unlink(int32_t id) {
    Control* control = GetControl(id);
    if (!control) return nullptr;
    Forget(control);
    if (control->HasKeyboardFocus()) SetKeyboardFocus(control, false);
    if (GetControl(id) != control) return nullptr;  // whoever heard of that was quicker
    if (mHost) mHost->ForgetControl(control);
    // Read while the control is still attached; the area it leaves is marked once it is off the
    // list.
    const TRect rect = control->GetRect();
    control->DetachFromForm();
    // Timers hold a plain pointer to their control and must not outlive its stay here.
    mTimers.remove_if([control](const Timer& timer) { return timer.control == control; });
    ++mTimerVersion;
    std::erase(mControls, control);
    ++mListVersion;
    InvalidateRect(rect);
    Invalidate();
    return control;
}

void Form::RemoveControl(int32_t id) { Unlink(id); }

void Form::DeleteControl(int32_t id) {
    if (Control* control = Unlink(id)) control->Dispose();
}

void Form::RemoveAllControls() {
    InvalidateAll();
    WithdrawFocus();
    ResetCursor();
    mHoverControl = mHoverCandidate = nullptr;
    while (!mControls.empty()) {
        Control* control = mControls.back();
        // Off the list before anyone is told, so a handler that looks for the control no longer
        // finds it. The loop tests the list afresh each time and thus copes with handlers that
        // change it.
        mControls.pop_back();
        ++mListVersion;
        if (control->HasKeyboardFocus()) SetKeyboardFocus(control, false);
        if (mHost) mHost->ForgetControl(control);
        control->DetachFromForm();
        control->Dispose();
    }
    mTimers.clear();
    ++mTimerVersion;
    Invalidate();
}

// Moves the control to the end of its own layer, never past a higher one. With A, B, C in layer 1
// and D in layer 2, raising A gives B, C, A, D.
void Form::BringControlToFront(Control* control) {
    const auto found = std::find(mControls.begin(), mControls.end(), control);
    if (found == mControls.end()) return;
    const auto end = std::find_if(found, mControls.end(),
                                  [control](const Control* c) { return c->GetLayer() != control->GetLayer(); });
    if (found + 1 == end) return;
    std::rotate(found, found + 1, end);
    ++mListVersion;
    control->Invalidate();
}

// The control must already report its new layer, as Insert sorts by it. It ends up on top of the
// others in that layer.
void Form::OnControlLayerChanged(Control* control) {
    const auto found = std::find(mControls.begin(), mControls.end(), control);
    if (found == mControls.end()) return;
    mControls.erase(found);
    Insert(control);
    control->Invalidate();
    Invalidate();
}

void Form::OnControlEnabledChanged(Control* control) {
    if (!IsShown(control)) Forget(control);
    if (mHost) mHost->ControlEnabledChanged(control);
}

void Form::OnControlVisibilityChanged(Control* control) {
    if (!IsShown(control)) Forget(control);
    Invalidate();
    if (mHost) mHost->ControlVisibilityChanged(control);
}

// Needs a control; KillFocus is the way to have none. The previous holder is told first, then the
// host makes this the capture form, so that mouse events come here wherever the pointer is.
void Form::SetFocusControl(Control* control) {
    if (control == mFocusControl) return;
    WithdrawFocus();
    if (control->GetOwnerForm() != this) return;  // whoever heard of that has removed it
    mFocusControl = control;
    if (mHost) mHost->SetCaptureForm(this);
}

void Form::KillFocus() {
    if (!mFocusControl) return;
    // Cleared before the host is called, because ReleaseCaptureForm comes back with WithdrawFocus,
    // which then finds no control to tell.
    mFocusControl = nullptr;
    if (mHost) mHost->ReleaseCaptureForm();
}

void Form::SetKeyboardFocus(Control* control, bool take) {
    if (mHost) mHost->RequestKeyboardFocus(control, this, take);
}

void Form::SetKeyboardCapture(Control* control, bool on) {
    if (mHost) mHost->SetKeyboardCapture(control, on);
}

void Form::SetCursor(Control* control, ZA::UIA::CursorHandle cursor) {
    mCursorControl = control;
    if (mHost) mHost->SetCursor(this, cursor);
}

void Form::ResetCursor() {
    // Without this check the form could reset a cursor that none of its controls had set.
    if (!mCursorControl) return;
    mCursorControl = nullptr;
    if (mHost) mHost->ResetCursor();
}

void Form::SetHost(FormContainer* host) {
    mHost = host;
    // When a host is set, the update comes from the container's SyncFormSize instead.
    if (!host) UpdateControls();  // nested forms know it too
}

void Form::UpdateControls() {
    const std::vector<Control*> controls = mControls;
    for (Control* control : controls) control->Update();
}

void Form::PointToScreen(TPoint& point) {
    if (mHost) mHost->FormPointToScreen(this, point);
}

void Form::PointToWindow(TPoint& point) {
    if (mHost) mHost->FormPointToWindow(this, point);
}

void Form::RectToScreen(TRect& rect) {
    if (mHost) mHost->FormRectToScreen(this, rect);
}

void Form::RectToWindow(TRect& rect) {
    if (mHost) mHost->FormRectToWindow(this, rect);
}

// The first countdown lasts a full period. A pair of control and key that is added twice makes two
// timers, and RemoveTimer ends the older one.
void Form::AddTimer(Control* control, int32_t key, int32_t period) {
    mTimers.push_back({control, key, period, period});
}

void Form::RemoveTimer(Control* control, int32_t key) {
    const auto found = std::find_if(mTimers.begin(), mTimers.end(),
                                    [&](const Timer& timer) { return timer.control == control && timer.key == key; });
    if (found == mTimers.end()) return;
    mTimers.erase(found);
    ++mTimerVersion;
}

}  // namespace ZA::PVX
