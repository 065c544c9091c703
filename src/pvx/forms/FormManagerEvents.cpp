// What reaches the forms of a window, and the hints that show when the pointer rests.
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/Control.h"
#include "pvx/forms/FormManager.h"
#include "pvx/menus/PopupMenu.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/Keys.h"

namespace ZA::PVX {

using namespace ZA::UIA;

// While an overlay is active, it gets mouse and key events first, and what it takes goes no
// further. A lost capture reaches it as kFocusWithdrawn but isn't used up here, since the forms
// behind need to hear of it too.
bool FormManager::HandleEvent(int event, void* data) {
    if (mOverlayForm.IsActive()) {
        if (event >= kMouseFirst && event <= kKeyLast && mOverlayForm.SendEvent(event, data)) return true;
        if (event == kCaptureLost) mOverlayForm.SendEvent(kFocusWithdrawn, nullptr);
        // Who presses an arrow in an open menu doesn't mean the controls behind it. Its button knows Escape.
        if (event == kKeyDown && (static_cast<const KeyEventData*>(data)->key & 0xffff) != kKeyEscape &&
            mOverlayForm.GetControlAs<PopupMenu>(mOverlayControlId))
            return false;
    }
    return DispatchEvent(event, data);
}

// The order is the priority: window events, then the control with the keyboard capture, then the
// overlay's control for the wheel, then the forms. Each of the later steps sees only what the
// earlier ones declined.
bool FormManager::DispatchEvent(int event, void* data) {
    if (event >= kWindowCreated && event < kWindowCreated + 1000) return HandleWindowEvent(event, data);
    if (mKeyboardCapture && event >= kKeyFirst && event <= kKeyLast && mKeyboardCapture->SendEvent(event, data)) {
        return true;
    }
    if (mHintsEnabled && event == kMouseButton) {
        StopHints();
    } else if (event == kMouseWheel && mOverlayForm.IsActive()) {
        Control* control = mOverlayForm.GetControl(mOverlayControlId);
        if (control && control->SendEvent(event, data)) return true;
    }
    const bool handled = FormContainer::DispatchEvent(event, data);
    if (handled) return true;
    // A press that no form took ends the keyboard capture. The release is left out, so letting go
    // of a button changes nothing.
    if (event == kMouseButton && mKeyboardCapture &&
        static_cast<const MouseButtonEventData*>(data)->action != kRelease) {
        EndKeyboardCapture();
    }
    // Only moves that no form handled get here, so a handled move doesn't restart the hint delay.
    if (event == kMouseMove && mHintsEnabled) ArmHint(data);
    return false;
}

// Cases that return give the window its answer. Those that break, and events without a case, go on
// to the sole form and report false.
bool FormManager::HandleWindowEvent(int event, void* data) {
    switch (event) {
        case kWindowDestroyed:
            HideOverlay();
            EndKeyboardCapture();
            break;
        case kCaptureLost: return FormContainer::DispatchEvent(kFocusWithdrawn, nullptr);
        case kFocusLost: EndKeyboardCapture(); return true;
        case kTextWanted: return mKeyboardCapture && mKeyboardCapture->SendEvent(event, data);
        case kTakesText: return mKeyboardCapture;
        case kQuerySizeLimits: {
            const Form* form = GetResizableForm();
            if (!form) return false;
            auto& limits = *static_cast<SizeLimitsEventData*>(data);
            limits.flags |= SizeLimitsEventData::kMinimum;
            limits.minimumWidth = form->GetMinimumSize().width;
            limits.minimumHeight = form->GetMinimumSize().height;
            return true;
        }
        case kQueryPreferredSize: {
            const Form* form = GetResizableForm();
            if (!form) return false;
            auto& preferred = *static_cast<PreferredSizeEventData*>(data);
            preferred = {form->GetDesignSize().width, form->GetDesignSize().height};
            return true;
        }
        case kWindowCreated:
        case kWindowSize: FitToWindow(event == kWindowCreated); break;
    }
    // With two or more forms none of them gets these events, because none stands for the whole
    // window.
    if (mEntries.size() == 1) mEntries[0].form->SendEvent(event, data);
    return false;
}

void FormManager::SetHintsEnabled(bool enabled) {
    mHintsEnabled = enabled;
    if (!enabled) StopHints();
}

// -1 means idle in both counters. A recheck count of 0 means that a check is due.
void FormManager::StopHints() {
    HideHint();
    mHintDelay = mHintRecheck = -1;
}

bool FormManager::AskForHint(std::string& text) {
    HintQueryData query = {mLastMouse.x, mLastMouse.y, {}};
    if (!HandleEvent(kHintQuery, &query)) return false;
    text = query.text;
    return !text.empty();
}

// Each move that still finds a hint text restarts the delay, so the hint waits until the pointer
// has rested for kHintTicks ticks.
void FormManager::ArmHint(const void* data) {
    const auto& mouse = *static_cast<const MouseEventData*>(data);
    mLastMouse = {mouse.x, mouse.y};
    std::string text;
    if (IsDragActive() || !AskForHint(text)) {
        StopHints();
        return;
    }
    // A pointer at (100, 50) puts the hint at (110, 40).
    mHintPosition = mLastMouse + TPoint{10, -10};
    mHintDelay = mHintRecheck = kHintTicks;
}

// The delay runs out first, then the recheck. If kHintTicks were 5, the hint would show on tick 5,
// the recheck would reach 0 on tick 10, and tick 11 would ask for the text again.
void FormManager::TickHints() {
    std::string text;
    if (mHintDelay > 0) {
        if (--mHintDelay > 0) return;
        if ((mOverlayForm.IsActive() && !MayReplaceOverlay()) || !AskForHint(text)) {
            mHintDelay = mHintRecheck = -1;
        } else {
            ShowHint(mHintPosition, text, true);
        }
    } else if (mHintRecheck > 0) {
        --mHintRecheck;
    } else if (mHintRecheck == 0) {
        if (AskForHint(text)) {
            ShowHint(mHintPosition, text, false);
            mHintRecheck = kHintTicks;
        } else {
            StopHints();
        }
    }
}

// The nesting count is up only during Paint(), so a tick that arrives while painting is dropped
// whole and can't start a second paint.
void FormManager::TickForms(void* data) {
    if (mTickNesting > 0) return;
    if (mOverlayForm.IsActive()) mOverlayForm.SendEvent(kTimer, data);
    FormContainer::TickForms(data);
    if (mHintsEnabled) TickHints();
    ++mTickNesting;
    Paint(true);
    --mTickNesting;
}

}  // namespace ZA::PVX
