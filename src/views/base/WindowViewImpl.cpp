/*
 * Shows the views of one module in a scrolled window and turns mouse and keys on the background
 * into selections, menus and commands. Events go first to the command handler, then to the
 * scrolling form with its controls, and last to the window's own handling. Changes of layout only
 * set mFitPending; FitContent does the work later, when no button is held, so that nothing jumps
 * under the mouse. The scroll position is the offset of the content in the window, so it is
 * negative once scrolled, and band and wire line are kept in content coordinates.
 */
#include "views/base/WindowViewImpl.h"

#include <algorithm>
#include <utility>

#include "gp/Region.h"
#include "model/graph/ModulMoveCommand.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/DocumentPlaces.h"
#include "pvx/base/Clipping.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/forms/FormContainer.h"
#include "pvx/forms/ManagerContainer.h"
#include "uia/Application.h"
#include "uia/DragDrop.h"
#include "uia/Keys.h"
#include "views/Command.h"
#include "views/ViewHost.h"
#include "views/base/DocumentLook.h"
#include "views/base/KalvoroViewControl.h"

using namespace ZA::UIA;

// Holds plain pointers and owns no window: the constructor enters each one, the destructor takes
// it out.
static std::vector<WindowViewImpl*>& GetWindows() {
    static std::vector<WindowViewImpl*> windows;
    return windows;
}

WindowViewImpl::WindowViewImpl() {
    constexpr Size kSmallest = {100, 50};
    constexpr int32_t kMargin = 8;
    mMargins = {kMargin, kMargin, kMargin, kMargin};
    SetMinimumSize(true, kSmallest);
    SetDocumentScrollBars(*this);
    mAutoLayout = true;
    GetWindows().push_back(this);
}

WindowViewImpl::~WindowViewImpl() { std::erase(GetWindows(), this); }

void WindowViewImpl::ForEachWindow(const std::function<void(WindowViewImpl&)>& operation) {
    // The loop runs over the list itself, so the operation must not create or destroy windows.
    for (WindowViewImpl* window : GetWindows()) operation(*window);
}

// ---- What is shown

void WindowViewImpl::SetModule(TSModul* module) {
    // A count and not a flag, since Clear raises it again inside this call and must not end the
    // outer change.
    ++mNesting;
    if (module && module != mpModule) {
        Clear();
        SetScrollPosition(0, 0);
        mpModule = module;
        // Taking over the module's present shift keeps the first FitContent from scrolling by
        // shifts made earlier.
        mShownShift = GetContentShift();
    }
    --mNesting;
}

void WindowViewImpl::Clear() {
    ++mNesting;
    mBandActive = mWireLineShown = mFitPending = mDeleteRequested = false;
    mPlacesBeforeMove = nullptr;
    while (!mViews.empty()) RemoveView(mViews.back(), false);
    mpModule = nullptr;
    --mNesting;
}

void WindowViewImpl::AddView(KalvoroViewControl* view, bool relayout) {
    view->SetId(++mLastViewId);
    AddControl(view);
    KalvoroViewContainer::AddView(view, relayout);
}

void WindowViewImpl::RemoveView(KalvoroViewControl* view, bool relayout) {
    // The container lets go of the view first. It must leave the view alive, whose id is still
    // needed to delete the control.
    KalvoroViewContainer::RemoveView(view, relayout);
    DeleteControl(view->GetId());
}

// ---- The scrolled area

void WindowViewImpl::SetContentRect(const TRect& rect) {
    // The rectangle is relative to the present content, so its corner moves the scroll position.
    // In a window 300 wide, a position of -40 needs a content of at least 340 to reach the right
    // edge.
    const TPoint scroll = GetScrollPosition() + rect.GetTopLeft();
    Size content = {rect.GetWidth(), rect.GetHeight()};
    // The content never ends inside the view, with scroll bars or without, while there is something to scroll back to.
    if (scroll.x < 0) content.width = std::max(content.width, GetSize().width - scroll.x);
    if (scroll.y < 0) content.height = std::max(content.height, GetSize().height - scroll.y);
    // The size comes first, so that the new position is judged by the new extent.
    SetSize(content);
    SetScrollPosition(scroll.x, scroll.y);
    InvalidateAll();
}

void WindowViewImpl::ScrollBack(TPoint position) {
    TRect content = {0, 0, mWidth, mHeight};
    // SetContentRect adds the present position again: from -20 to -100 the offset is -80, and the
    // sum is -100. The content grows there if it is too small to scroll so far.
    content.Offset(position - GetScrollPosition());
    SetContentRect(content);
}

// Whoever has scrolled back needs no room behind the content.
void WindowViewImpl::SetScrollPosition(int32_t x, int32_t y, bool noClamp) {
    const TPoint before = GetScrollPosition();
    ScrollableForm::SetScrollPosition(x, y, noClamp);
    // Asked again after the call, as the position reached may not be the one wanted. Each
    // direction counts by itself.
    const TPoint now = GetScrollPosition();
    if ((before.x && !now.x) || (before.y && !now.y)) Relayout();
}

void WindowViewImpl::Relayout() {
    // Only notes the wish. While a LayoutSuspension stands, or without automatic layout, it is
    // dropped.
    if (mSuspended <= 0 && mAutoLayout) mFitPending = true;
}

void WindowViewImpl::FitContent() {
    mFitPending = false;
    if (!mpModule) return;
    TRect views = GetViewBounds();
    // Only a view that stands beyond the edge moves the others. Empty room stays.
    const TPoint shift = {views.left < 0 ? mMargins.left - views.left : 0,
                          views.top < 0 ? mMargins.top - views.top : 0};
    if (shift != TPoint{}) {
        InvalidateAll();
        // Moving the views would ask for another layout, which is ignored meanwhile.
        const LayoutSuspension suspended(*this);
        for (KalvoroViewControl* view : mViews)
            if (view->IsMovable()) view->SetPosition(view->GetRect().GetTopLeft() + shift);
        GetContentShift() += shift;
        views = GetViewBounds();
    }
    // What was shifted, now or by the history, stays in sight where it was.
    TRect box = views.IsEmpty() ? TRect{} : TRect{0, 0, views.right + mMargins.right, views.bottom + mMargins.bottom};
    // After a shift of 28 the box starts at -28, and SetContentRect scrolls by as much: the views
    // stand 28 further in the content but at the same place in the window.
    box.Offset(mShownShift - GetContentShift());
    mShownShift = GetContentShift();
    if (box != TRect{0, 0, mWidth, mHeight}) SetContentRect(box);
}

void WindowViewImpl::LayOutAgain() {
    mPlacesBeforeMove = nullptr;  // a move that goes on begins anew
    if (!mpModule) return;
    LayOutTree();
    FitContent();
}

// ---- Gestures of the views

void WindowViewImpl::MoveSelectionBy(TPoint delta, bool final) {
    if (!mpModule) return;
    // The first step of a gesture notes all places; later steps keep that note, so the whole drag
    // is compared with its beginning.
    if (!mPlacesBeforeMove) {
        mPlacesBeforeMove = mpModule->mpEnsemble->mCommandManager->NotePlaces();
        mMoveIsStep = false;
    }
    MoveSelection(delta, final, mMoveIsStep);
}

void WindowViewImpl::EndMoveGesture() {
    // Emptied at once, so a second call does nothing and HandleEvent no longer sees a move going
    // on.
    std::shared_ptr<DocumentPlaces> before = std::exchange(mPlacesBeforeMove, nullptr);
    if (!before || !mpModule) return;
    // Has to come before the comparison, which takes the places as they are then.
    Settle();
    TEnsemble& ensemble = *mpModule->mpEnsemble;
    if (before->FindMoved(*ensemble.mRoot).IsEmpty()) return;  // what was undone can still be done again
    if (mMoveIsStep)
        ensemble.mCommandManager->Register(new ModulMoveCommand, std::move(before));
    else
        ensemble.SetModifiedOutsideHistory(true, true);  // instruments are moved without a step
}

void WindowViewImpl::HoldMouse(bool on) {
    if (!GetHost()) return;
    if (on)
        GetHost()->SetCaptureForm(this);
    else
        GetHost()->ReleaseCaptureForm();
}

void WindowViewImpl::BeginSelectionGesture() { HoldMouse(false); }

int32_t WindowViewImpl::TrackPopupMenu(HMenu& menu, KalvoroViewControl* view, int32_t x, int32_t y) {
    ZA::PVX::ManagerContainer* container = GetHost() ? GetHost()->GetManagerContainer() : nullptr;
    if (!container) return -1;
    TPoint point = {x, y};
    // A negative coordinate means that no point is given; the menu then gets a null pointer
    // instead of a place on the screen.
    const bool hasPoint = x >= 0 && y >= 0;
    if (hasPoint) PointToScreen(point);
    EventTarget* target = view ? static_cast<EventTarget*>(view) : static_cast<ZA::PVX::Form*>(this);
    return menu.TrackPopup(target, container->GetWindow(), false, hasPoint ? &point : nullptr);
}

// ---- Commands

void WindowViewImpl::TrackMenu(HMenu& menu, TPoint point) {
    const int32_t command = TrackPopupMenu(menu, nullptr, point.x, point.y);
    int32_t unused = 0;
    if (command >= 0) DoCommand(command, kExecute, unused);
}

// ---- Events

bool WindowViewImpl::HandleEvent(int event, void* data) {
    const auto* mouse = event == kMouseButton ? static_cast<const MouseButtonEventData*>(data) : nullptr;
    // A release that ends a move of views doesn't fit the content yet, since the places noted for
    // the move are still to be compared. A later timer event does it.
    const bool isLeftRelease = mouse && mouse->button == kLeftButton && mouse->action == kRelease && !mPlacesBeforeMove;
    if (mFitPending && (isLeftRelease || (event == kTimer && Application::GetMouseButtons() == 0))) FitContent();
    if (event == ZA::PVX::kFocusWithdrawn) {
        ScrollableForm::HandleEvent(event, data);
        EndBand();
        if (mFitPending) FitContent();
        return true;
    }
    if (event == ZA::PVX::kHintQuery && !GetViewHost().AreHintsShown()) return false;
    if (KalvoroCmdHandler::HandleEvent(event, data)) return true;
    // Menu events that the command handler left alone stop here and reach neither the form nor its
    // controls.
    if (event >= kMenuFirst && event <= kMenuLast) return false;
    // While a band is drawn, mouse events pass by the form, or the controls under the band would
    // take them.
    const bool belongsToBand = mBandActive && event >= kMouseFirst && event <= kMouseLast;
    if (!belongsToBand && ScrollableForm::HandleEvent(event, data)) return true;
    return HandleOwnEvent(event, data);
}

bool WindowViewImpl::HandleOwnEvent(int event, void* data) {
    if (!mpModule) return false;
    switch (event) {
        case kMouseButton: {
            // A copy, since the caller's event keeps window coordinates. With a scroll position of
            // -40, x 10 becomes 50 in the content.
            MouseButtonEventData mouse = *static_cast<const MouseButtonEventData*>(data);
            mouse.x -= GetScrollPosition().x;
            mouse.y -= GetScrollPosition().y;
            PressFirst(mouse);  // it may begin a rubber band
            return OnMouseButton(mouse);
        }
        case kMouseMove: {
            if (!mBandActive) return false;
            const auto& mouse = *static_cast<const MouseEventData*>(data);
            StretchBand(TPoint{mouse.x, mouse.y} - GetScrollPosition());
            return true;
        }
        case kKeyDown: return OnKey(*static_cast<const KeyEventData*>(data));
        default: return false;
    }
}

bool WindowViewImpl::OnMouseButton(const MouseButtonEventData& mouse) {
    if (mouse.button == kRightButton) {
        if (mouse.action == kRelease)
            ReleaseRight({mouse.x, mouse.y});
        else
            PressRight(mouse);
        return true;
    }
    if (mouse.button != kLeftButton) return false;
    if (mouse.action == kRelease) {
        EndBand();
        return true;
    }
    HoldMouse(false);
    SetKeyboardFocus(nullptr, false);  // ends what is being typed, as a click on a control does
    if (mouse.action == kDoubleClick) return OnDoubleClick(mouse);
    PressLeft(mouse);
    return true;
}

static bool KeepsSelection(const MouseEventData& mouse) { return mouse.modifiers & (kShift | kCtrl); }

void WindowViewImpl::PressLeft(const MouseButtonEventData& mouse) {
    // Must come before BeginBand, which notes what is still selected as the selection to keep.
    // With Shift or Ctrl that is the old selection, otherwise nothing. The whole ensemble is
    // deselected, not just this window.
    if (!KeepsSelection(mouse)) mpModule->mpEnsemble->mRoot->DeselectTree();
    OnLeftDown(mouse);
    BeginBand({mouse.x, mouse.y});
}

void WindowViewImpl::PressRight(const MouseButtonEventData& mouse) {
    HoldMouse(false);
    KalvoroViewControl* single = nullptr;
    MenuCapabilities capabilities;
    // Decided at the press and used at the release: the selection gets the menu only if Shift or
    // Ctrl is held and something is selected.
    mMenuOfBackground = !(KeepsSelection(mouse) && FindSelectedViews(single, capabilities) > 0);
    OnRightDown(mouse);
}

void WindowViewImpl::ReleaseRight(TPoint point) {
    EndBand();
    if (mMenuOfBackground) return OpenBackgroundMenu(point);
    KalvoroViewControl* single = nullptr;
    MenuCapabilities capabilities;
    // The selection may have gone since the press.
    if (FindSelectedViews(single, capabilities) == 0) return;
    if (single)
        single->OpenContextMenu({-1, -1});
    else
        OpenSelectionMenu(point, capabilities);
}

bool WindowViewImpl::OnKey(const KeyEventData& key) {
    if (key.key != kKeyDelete) return false;  // with a modifier it means something else
    int32_t enabled = 0;
    // Delete is sent as a command only if it is known and enabled. The key counts as handled
    // either way.
    if (DoCommand(Command::kDelete, kIsEnabled, enabled) && enabled) {
        CommandEventData command = {Command::kDelete};
        SendEvent(kCommand, &command);
    }
    return true;
}

// ---- The rubber band

TRect WindowViewImpl::GetBand() const {
    // The band may be drawn in any direction: from (50, 50) to (20, 80) it is 20, 50, 50, 80.
    return {std::min(mBandAnchor.x, mBandPoint.x), std::min(mBandAnchor.y, mBandPoint.y),
            std::max(mBandAnchor.x, mBandPoint.x), std::max(mBandAnchor.y, mBandPoint.y)};
}

void WindowViewImpl::InvalidateBand() {
    const TRect band = GetBand();
    // One pixel more on the right and below takes in the band's far edges.
    InvalidateRect({band.left, band.top, band.right + 1, band.bottom + 1});
}

void WindowViewImpl::BeginBand(TPoint anchor) {
    mKeptSelection.clear();
    CollectSelectedModules(mKeptSelection, false);
    mBandActive = true;
    mBandAnchor = mBandPoint = anchor;
    HoldMouse(true);
}

void WindowViewImpl::StretchBand(TPoint point) {
    if (point == mBandPoint || !IsPressDragged()) return;
    // Once for the old band and once for the new one, so that the old outline is wiped out too.
    InvalidateBand();
    mBandPoint = point;
    InvalidateBand();
    // Each step starts from the selection kept at the press, not from that of the step before. An
    // empty band, still a mere line, changes nothing.
    if (!GetBand().IsEmpty()) SelectByRect(GetBand(), mKeptSelection);
}

void WindowViewImpl::EndBand() {
    // Also called when there is no band; then it only lets go of the mouse.
    if (mBandActive) InvalidateBand();
    mBandActive = false;
    HoldMouse(false);
}

// ---- The wire line

void WindowViewImpl::InvalidateWireLine() {
    InvalidateRect({std::min(mWireFrom.x, mWireTo.x), std::min(mWireFrom.y, mWireTo.y),
                    std::max(mWireFrom.x, mWireTo.x) + 1, std::max(mWireFrom.y, mWireTo.y) + 1});
}

void WindowViewImpl::ShowWireLine(TPoint from, TPoint to) {
    if (mWireLineShown && from == mWireFrom && to == mWireTo) return;
    // Comes before the new ends are stored, as the old line's area is computed from the old ones.
    HideWireLine();
    mWireLineShown = true;
    mWireFrom = from;
    mWireTo = to;
    InvalidateWireLine();
}

void WindowViewImpl::HideWireLine() {
    if (std::exchange(mWireLineShown, false)) InvalidateWireLine();
}

// Band and line are part of the picture, so nothing flickers under them.
bool WindowViewImpl::Paint(Picture& picture, const ZA::GP::Region& region) {
    const bool painted = ScrollableForm::Paint(picture, region);
    if (!mBandActive && !mWireLineShown) return painted;
    region.ForEachRect([&](const TRect& rect) {
        // Clip and origin are changed for each rectangle, and the saved state keeps one from
        // adding to the next.
        const PictureDrawState state(picture);
        // The clip is set in window coordinates, before the origin moves to those of the content.
        ZA::PVX::NarrowClip(picture, ZA::PVX::GetIntersection(rect, GetViewRect()));
        picture.SetOrigin(picture.origin + GetScrollPosition());
        if (mBandActive) DrawRubberBand(picture, GetBand());
        if (mWireLineShown) picture.DrawLine(mWireFrom.x, mWireFrom.y, mWireTo.x, mWireTo.y, kSelectedWireColour);
    });
    return painted;
}
