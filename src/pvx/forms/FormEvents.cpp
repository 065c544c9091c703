// Forms between their host and their controls: events down, paintings up.
#include <algorithm>

#include "pvx/controls/Control.h"
#include "pvx/forms/Form.h"
#include "pvx/forms/FormContainer.h"
#include "uia/Events.h"
#include "uia/Picture.h"
#include "uia/display/Desktop.h"

namespace ZA::PVX {

using ZA::GP::Region;

// The host is told while the form still has its controls. mHost is then cleared, so the teardown
// that follows has no host left to call.
Form::~Form() {
    if (mHost) mHost->OnFormDeleted(this);  // an open edit ends untold: what listened to it may have been this form
    mHost = nullptr;
    Uninitialize();
    Form::RemoveAllControls();
}

void Form::LetGo() {
    Uninitialize();
    RemoveAllControls();
    SetResourceManager(nullptr);
}

void Form::Dispose() {
    LetGo();
    platform::Desktop::Bury(this);
}

// Offers the controls from the topmost down until one answers true. They may add and remove controls meanwhile.
template <class Offer>
bool Form::WalkFromTop(Offer offer) {
    // left counts the controls not yet offered, and next is the one due after the current one.
    // When the list changes during an offer, the walk resumes at next wherever it now stands. With
    // A, B, C, if C removes itself, B is found at index 1, left becomes 2 and B is offered. If
    // next itself has gone, the walk ends with false. The current control is not touched after its
    // offer, since it may no longer exist.
    for (size_t left = mControls.size(); left > 0;) {
        Control* control = mControls[left - 1];
        Control* next = left > 1 ? mControls[left - 2] : nullptr;
        const uint32_t version = mListVersion;
        const bool stop = offer(control);
        if (stop) return true;
        if (version == mListVersion) {
            --left;
            continue;
        }
        const auto found = std::find(mControls.begin(), mControls.end(), next);
        left = found == mControls.end() ? 0 : found - mControls.begin() + 1;
    }
    return false;
}

// Position decides for the mouse, drag-over and hint queries. Keys go down the enabled controls
// until one takes them. Events without a case of their own reach the visible controls, disabled
// ones included, whatever they answer.
bool Form::HandleEvent(int event, void* data) {
    using namespace ZA::UIA;
    if (event == kTimer) {
        TickTimers(data);
        return true;
    }
    if (event >= kMouseFirst && event <= kMouseLast) return DispatchMouseEvent(event, data);
    if (event >= kKeyFirst && event <= kKeyLast) return BroadcastEvent(event, data, true, false);
    switch (event) {
        case kDragOver: {
            const auto& drag = *static_cast<const DragEventData*>(data);
            return DispatchAt({drag.x, drag.y}, event, data);
        }
        case kDrop: return false;  // goes to the control that accepted it
        case kFocusWithdrawn: WithdrawFocus(); return true;
        case kHintQuery: {
            const auto& query = *static_cast<const HintQueryData*>(data);
            return DispatchAt({query.x, query.y}, event, data);
        }
        default: return BroadcastEvent(event, data, false, true);
    }
}

// The control hears of the withdrawal while it is still mFocusControl; KillFocus comes after that.
void Form::WithdrawFocus() {
    if (!mFocusControl) return;
    mFocusControl->SendEvent(kFocusWithdrawn, nullptr);
    KillFocus();
}

// A control that answers false does not block the point: the next one below that contains it is
// asked as well.
bool Form::DispatchAt(TPoint point, int event, void* data) {
    return WalkFromTop([=](Control* control) {
        return control->IsVisible() && control->IsEnabled() && control->GetRect().Contains(point) &&
               control->SendEvent(event, data);
    });
}

// handled gathers the answers, so without stopAtFirst one true among several falses still gives
// true, although the walk goes on to the bottom.
bool Form::BroadcastEvent(int event, void* data, bool stopAtFirst, bool includeDisabled) {
    bool handled = false;
    WalkFromTop([&](Control* control) {
        if (!control->IsVisible() || (!control->IsEnabled() && !includeDisabled)) return false;
        handled |= control->SendEvent(event, data);
        return handled && stopAtFirst;
    });
    return handled;
}

bool Form::DispatchMouseEvent(int event, void* data) {
    using namespace ZA::UIA;
    if (event == kMouseLeave) {
        Control* left = mHoverControl;
        // Both pointers are cleared before the control is told, so a handler that comes back into
        // this form finds no hovered control.
        mHoverControl = mHoverCandidate = nullptr;
        if (left) left->SendEvent(event, data);
        ResetCursor();
        return false;
    }
    if (event != kMouseButton && event != kMouseMove && event != kMouseWheel) return false;
    // The focus control takes these mouse events wherever the pointer is, and the hover state
    // stays frozen meanwhile.
    if (mFocusControl) return mFocusControl->SendEvent(event, data);

    const auto& mouse = *static_cast<const MouseEventData*>(data);
    const TPoint point = {mouse.x, mouse.y};
    // The candidate is the topmost enabled control under the pointer, even if it declines the
    // event and one below handles it. Hovering therefore follows what lies on top, not who
    // answered.
    mHoverCandidate = nullptr;
    const bool handled = WalkFromTop([&](Control* control) {
        if (!control->IsEnabled() || !control->GetRect().Contains(point)) return false;
        if (!mHoverCandidate) mHoverCandidate = control;
        return control->SendEvent(event, data);
    });
    if (mHoverCandidate == mHoverControl) return handled;
    Control* left = mHoverControl;
    // The new hover control is stored before the old one hears of leaving, and read again from the
    // member for the enter event, because the leave handler may change it. Going from A to B, the
    // move itself comes first, then leave to A, the cursor reset and enter to B, which can then
    // set its own cursor. Moving onto bare background sends just the leave.
    mHoverControl = mHoverCandidate;
    MouseEventData crossing = mouse;
    if (left) {
        left->SendEvent(kMouseLeave, &crossing);
        ResetCursor();
    }
    if (mHoverControl) mHoverControl->SendEvent(kMouseEnter, &crossing);
    return handled;
}

void Form::TickTimers(void* data) {
    // Only those present now: a control may add timers while it handles a tick.
    std::vector<const Timer*> present;
    present.reserve(mTimers.size());
    for (const Timer& timer : mTimers) present.push_back(&timer);
    // The version is kept from the start and not refreshed. After the first change to the timers,
    // the remaining entries are therefore looked up by address before use, as a handler may have
    // removed them.
    uint32_t version = mTimerVersion;
    for (const Timer* entry : present) {
        if (version != mTimerVersion &&
            std::none_of(mTimers.begin(), mTimers.end(), [entry](const Timer& timer) { return &timer == entry; })) {
            continue;
        }
        Timer& timer = *const_cast<Timer*>(entry);
        // A timer fires on the tick that finds its countdown at 0. Period 0 fires on each tick;
        // period 3 counts 3, 2, 1 down and fires on the fourth.
        if (timer.countdown > 0) {
            --timer.countdown;
            continue;
        }
        // The countdown is reloaded before the event goes out, since the handler may remove this
        // very timer and leave the reference dangling.
        timer.countdown = timer.period;
        timer.control->SendEvent(ZA::UIA::kTimer, data);
    }
}

// Marks no area for painting: it just makes the covering regions be worked out again. A form that
// is not transparent reports its whole rectangle as opaque whatever its controls do, so the host
// need not hear of it.
void Form::Invalidate() {
    mLayerRegionsStale = true;
    if (mHost && mBackgroundTransparent) mHost->FormOpaqueRegionChanged();
}

// A flag is enough, because GetUpdateRegion turns it into a rectangle with the size the form has
// by then.
void Form::InvalidateAll(int32_t /*ignored*/) { mWholeFormDirty = true; }

void Form::InvalidateRegion(const Region& region) { Region::Union(mDirtyRegion, mDirtyRegion, region); }

void Form::InvalidateRect(const TRect& rect) {
    if (!rect.IsEmpty()) InvalidateRegion(Region(rect));
}

// Asking uses up the marks, so the caller must paint what it gets. The whole-form mark outweighs
// the single ones, which are dropped with it. Controls out of view lose their marks without adding
// to the region.
bool Form::GetUpdateRegion(Region& region, int32_t /*ignored*/) {
    if (mWholeFormDirty) {
        mWholeFormDirty = false;
        mDirtyRegion.SetRect({});
        for (Control* control : mControls) control->ClearDirty();
        const Size size = GetSize();
        region.SetRect({0, 0, size.width, size.height});
        return true;
    }
    Region::TakeOver(region, mDirtyRegion);
    for (Control* control : mControls) {
        if (!IsInView(control->GetRect())) {
            control->ClearDirty();
            continue;
        }
        Region part;
        if (control->GetDirtyRegion(part, control->TakeDirtyFlags())) Region::Union(region, region, part);
    }
    return !region.IsEmpty();
}

// For a caller about to paint the form completely, so that the next incremental paint does not
// repeat old marks.
void Form::ClearUpdate() {
    mWholeFormDirty = false;
    mDirtyRegion.SetRect({});
    for (Control* control : mControls) control->ClearDirty();
}

bool Form::Paint(ZA::UIA::Picture& picture, const Region& region) {
    // This must precede the background, which reads region 0 of the same set.
    if (mRedrawMode == kSkipCovered && mLayerRegionsStale) RebuildLayerRegions();
    DrawBackground(picture, region);
    for (Control* control : mControls) {
        if (!control->IsVisible() || region.TestRect(control->GetRect()) == Region::kOutside) continue;
        Region part(control->GetRect());
        Region::Intersect(part, region, part);
        // Region n holds what is opaque in layer n and above, so a control is cut by the layers
        // over its own and not by neighbours in the same layer. If it spans x 0 to 100 and
        // something opaque above covers 40 to 100, it paints 0 to 40. The highest covering layer
        // has no region above it to look up.
        if (mRedrawMode == kSkipCovered && control->GetLayer() < kNumCoveringLayers - 1) {
            const Region& above = mLayerRegions[control->GetLayer() + 1];
            if (!above.IsEmpty()) Region::Subtract(part, part, above);
        }
        if (!part.IsEmpty()) control->Paint(picture, part);
    }
    return true;
}

void Form::DrawBackground(ZA::UIA::Picture& picture, const Region& region) {
    const Size size = GetSize();
    const TRect formRect = {0, 0, std::max(size.width, mWidth), std::max(size.height, mHeight)};
    // This mode keeps no layer regions, so the opaque area is gathered anew for each paint.
    if (mRedrawMode == kSkipBackground) {
        mLayerRegions[0].SetRect({});
        UniteOpaqueRegions(mLayerRegions[0]);
    }
    region.ForEachRect([&](const TRect& rect) {
        // A rectangle is skipped just when opaque controls cover it completely; one that is partly
        // covered is drawn whole.
        if (mRedrawMode != kDrawAll && mLayerRegions[0].TestRect(rect) == Region::kInside) return;
        DrawBackgroundRect(picture, formRect, rect);
    });
}

void Form::DrawBackgroundRect(ZA::UIA::Picture& picture, const TRect& formRect, const TRect& clipRect) {
    mBackground.Draw(picture, formRect, 0, clipRect);
}

// Adds to what the region already holds, so callers empty it first.
void Form::UniteOpaqueRegions(Region& region) {
    for (Control* control : mControls) {
        Region part;
        if (control->IsVisible() && control->GetOpaqueRegion(part)) Region::Union(region, region, part);
    }
}

// Relies on the controls being ordered by layer, lowest first, as the walk from the top cannot
// return to a higher layer. Going down, each region starts as a copy of the one above. With
// controls in layers 0 and 2, region 2 holds the upper one, region 1 is its copy, and region 0
// adds the lower one. The last loop fills the layers down to 0. Controls in kTopLayer are left
// out, so nothing beneath is skipped on their account.
void Form::RebuildLayerRegions() {
    uint32_t layer = kNumCoveringLayers - 1;
    mLayerRegions[layer].SetRect({});
    for (size_t i = mControls.size(); i-- > 0;) {
        Control* control = mControls[i];
        if (control->GetLayer() == Control::kTopLayer) continue;
        for (; control->GetLayer() < layer; --layer) mLayerRegions[layer - 1] = mLayerRegions[layer];
        Region part;
        if (control->IsVisible() && control->GetOpaqueRegion(part)) {
            Region::Union(mLayerRegions[layer], mLayerRegions[layer], part);
        }
    }
    for (; layer > 0; --layer) mLayerRegions[layer - 1] = mLayerRegions[layer];
    mLayerRegionsStale = false;
}

// Answers in the form's own coordinates. False means that nothing may be counted as covered, which
// holds for a transparent form in kDrawAll.
bool Form::GetOpaqueRegion(Region& region) {
    if (!IsTransparent()) {
        region.SetRect({0, 0, mWidth, mHeight});
        return true;
    }
    if (mRedrawMode == kDrawAll) return false;
    region.SetRect({});
    if (mRedrawMode == kSkipBackground) {
        UniteOpaqueRegions(region);
    } else {
        if (mLayerRegionsStale) RebuildLayerRegions();
        region = mLayerRegions[0];
    }
    // In a form 200 wide, a control opaque from 150 to 230 counts from 150 to 200.
    Region::Intersect(region, region, Region({0, 0, mWidth, mHeight}));  // what stands over the edge is cut off
    return !region.IsEmpty();
}

void Form::SetRedrawMode(int32_t mode) {
    mRedrawMode = mode;
    // The opaque region depends on the mode, so the host may have to learn of the change too.
    Invalidate();
}

Control* Form::FindAutomationControlAt(int32_t x, int32_t y, int32_t& index) {
    for (size_t i = mControls.size(); i-- > 0;) {
        Control* control = mControls[i];
        if (!control->IsEnabled() || !control->GetRect().Contains({x, y})) continue;
        if (control->HasAutomationIndex()) {
            const int32_t found = control->GetAutomationIndexAt(x, y);
            // A negative index means the control has nothing at this point, and the search goes on
            // beneath it.
            if (found < 0) continue;
            index = found;
            return control;
        }
        if (FormContainer* forms = control->GetFormContainer()) {
            if (Control* found = forms->FindAutomationControlAt(x, y, index)) return found;
        }
    }
    return nullptr;
}

Control* Form::FindAutomationControl(int32_t index) {
    if (index == -1) return nullptr;
    for (size_t i = mControls.size(); i-- > 0;) {
        Control* control = mControls[i];
        // A control with an automation index of its own is not searched inside. For the others,
        // nested forms are asked before the control itself.
        FormContainer* forms = control->HasAutomationIndex() ? nullptr : control->GetFormContainer();
        if (forms) {
            if (Control* found = forms->FindAutomationControl(index)) return found;
        }
        if (control->IsAutomationIndex(index)) return control;
    }
    return nullptr;
}

}  // namespace ZA::PVX
