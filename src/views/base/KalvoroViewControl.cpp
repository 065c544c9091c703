/*
 * Draws a module's view, selects and drags it with the mouse or keys, and opens its menu and hint.
 * Events reach the controls of the inner form first and then HandleViewEvent, which passes them to
 * the handlers in the view's own coordinates. The view moves nothing but itself: a drag sends
 * steps to the container, which moves the whole selection. A drag lasts from OnLeftDown to
 * OnCaptureLost, with mDragging set in between. Selection is kept in the module, so views of the
 * same module share it.
 */
#include "views/base/KalvoroViewControl.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/base/Clipping.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/DragDrop.h"
#include "uia/Keys.h"
#include "views/ViewHost.h"

using namespace ZA::UIA;

// ---- The form inside

KalvoroViewForm::KalvoroViewForm(KalvoroViewControl* owner) : mOwner(owner) {
    constexpr Size kSmallest = {5, 5};
    SetBackgroundKind(ZA::PVX::DETAIL::PanelItem::kNone);
    SetMinimumSize(true, kSmallest);
}

void KalvoroViewForm::DrawBackgroundRect(Picture& picture, const TRect& /*formRect*/, const TRect& clipRect) {
    const PictureDrawState state(picture);
    ZA::PVX::NarrowClip(picture, clipRect);
    ViewPainter painter(picture);
    mOwner->Draw(painter, clipRect);
}

ZA::PVX::Form* KalvoroViewControl::CreateSubForm() { return new KalvoroViewForm(this); }

void KalvoroViewControl::AttachToForm(ZA::PVX::Form* form) {
    if (!mHasInnerForm) return Control::AttachToForm(form);
    // Attaching may change mRect, so the wanted place is kept aside and set again below if it
    // differs.
    TRect rect = mRect;
    SubFormControl::AttachToForm(form);
    if (mSubForm) {  // never smaller than this form, from the start: else the first move would change its size
        rect.SetWidth(std::max(rect.GetWidth(), mSubForm->GetMinimumSize().width));
        rect.SetHeight(std::max(rect.GetHeight(), mSubForm->GetMinimumSize().height));
    }
    if (mRect != rect) SetRect(rect);
}

bool KalvoroViewControl::Paint(Picture& picture, const ZA::GP::Region& region) {
    if (mHasInnerForm) return SubFormControl::Paint(picture, region);
    region.ForEachRect([&](TRect rect) {
        const PictureDrawState state(picture);
        // The origin is shifted for each rectangle anew, so the state object has to live inside
        // the loop; otherwise the shifts would add up.
        picture.SetOrigin(picture.origin + mRect.GetTopLeft());
        rect.Offset(TPoint{} - mRect.GetTopLeft());
        ZA::PVX::NarrowClip(picture, rect);
        ViewPainter painter(picture);
        Draw(painter, rect);
    });
    return true;
}

// The container's RemoveView deletes the view, so nothing may touch it after this call.
void KalvoroViewControl::DestroyView() {
    if (mContainer)
        mContainer->RemoveView(this, true);
    else
        Dispose();
}

KalvoroPictureManager* KalvoroViewControl::GetPictures() {
    const ZA::PVX::ResourceManager* resources = GetViewHost().GetResourceManager();
    return resources ? static_cast<KalvoroPictureManager*>(resources->GetPictureManager()) : nullptr;
}

// ---- Place and selection

void KalvoroViewControl::SetPosition(TPoint point) {
    // The container snaps the point, notifies the view and lays itself out again. Without one the
    // point is taken as it is.
    if (mContainer) return mContainer->SetViewPosition(this, point, true);
    TRect rect = mRect;
    rect.Offset(point - rect.GetTopLeft());
    SetRect(rect);
}

void KalvoroViewControl::SetSize(Size size) {
    if (mContainer) return mContainer->SetViewSize(this, size, true);
    SetRect({mRect.left, mRect.top, mRect.left + size.width, mRect.top + size.height});
}

void KalvoroViewControl::SetPlace(const TRect& rect) {
    if (mContainer)
        mContainer->SetViewRect(this, rect, true);
    else
        SetRect(rect);
}

TPoint KalvoroViewControl::SnapPoint(TPoint point) const {
    // Clearing the two lowest bits rounds down, so -5 becomes -8 here, while SnapViewPoint in the
    // base container makes it -4.
    return mContainer ? mContainer->SnapViewPoint(point) : TPoint{point.x & ~3, point.y & ~3};
}

bool KalvoroViewControl::IsSelected() const { return mpModule && mpModule->mSelected; }

void KalvoroViewControl::Select(bool select, bool exclusive) {
    if (!mpModule) return;
    // Clears the whole ensemble first; done after the selection, it would undo it.
    if (exclusive) mpModule->mpEnsemble->mRoot->DeselectTree();
    if (select)
        mpModule->Select();
    else
        mpModule->Deselect();
}

bool KalvoroViewControl::HitTest(int32_t part, TPoint point, bool isLocal) const {
    // The top bit is ignored and the other 31 must all be set, so INT32_MAX and -1 both mean the
    // whole view, and other part numbers never hit here.
    if ((part & INT32_MAX) != INT32_MAX) return false;
    if (!isLocal) point = point - mRect.GetTopLeft();
    return TRect{0, 0, mRect.GetWidth(), mRect.GetHeight()}.Contains(point);
}

// ---- Events

bool KalvoroViewControl::HandleEvent(int event, void* data) {
    // Menu commands go to windows; a view hears those of its own menu only.
    if (event >= kMenuFirst && event <= kMenuLast) return mTracksMenu && KalvoroCmdHandler::HandleEvent(event, data);
    // Focus taken away in the middle of a drag ends the drag, before anybody else hears of the
    // event.
    if (event == ZA::PVX::kFocusWithdrawn) OnCaptureLost();
    const bool isDrag = mDragging && event >= kMouseFirst && event <= kMouseLast;  // not for the controls inside
    // The view gets only what the controls inside left unhandled, except during a drag, when mouse
    // events come straight to it.
    return (!isDrag && SubFormControl::HandleEvent(event, data)) || HandleViewEvent(event, data);
}

namespace {

// The event's point in the view's own coordinates, for the time of a call.
struct LocalPoint {
    // Changes the event itself, as x and y are references. The destructor puts the old values back
    // on every return, so whoever gets the event next sees the point unshifted.
    LocalPoint(int32_t& x, int32_t& y, TPoint origin) : x(x), y(y), old{x, y} {
        x -= origin.x;
        y -= origin.y;
    }
    ~LocalPoint() {
        x = old.x;
        y = old.y;
    }
    int32_t &x, &y;
    TPoint old;
};

bool KeepsOthersSelected(const MouseEventData& mouse) { return mouse.modifiers & (kShift | kCtrl); }

}  // namespace

bool KalvoroViewControl::HandleViewEvent(int event, void* data) {
    const TPoint origin = mRect.GetTopLeft();
    switch (event) {
        case kMouseButton: return OnMouseButton(*static_cast<MouseButtonEventData*>(data));
        case kMouseMove: {
            auto& mouse = *static_cast<MouseEventData*>(data);
            const LocalPoint local(mouse.x, mouse.y, origin);
            return OnMouseMove(mouse);
        }
        case kKeyDown: return OnKeyDown(*static_cast<KeyEventData*>(data));
        case kDragOver: {
            auto& drag = *static_cast<DragEventData*>(data);
            const LocalPoint local(drag.x, drag.y, origin);
            mDropPoint = {drag.x, drag.y};
            return OnDragOver(drag);
        }
        case kDrop: {
            // Works on a copy and uses the point of the last kDragOver, which is already local, so
            // the drop lands where the drag was last shown.
            DragEventData drag = *static_cast<DragEventData*>(data);
            drag.x = mDropPoint.x;
            drag.y = mDropPoint.y;
            return OnDrop(drag);
        }
        case kDragLeft: OnDragLeave(); return true;
        case ZA::PVX::kHintQuery: {
            auto& query = *static_cast<ZA::PVX::HintQueryData*>(data);
            return HitTest(kSelectPart, TPoint{query.x, query.y} - origin, true) && GetHintText(query.text);
        }
        default: return false;
    }
}

bool KalvoroViewControl::OnMouseButton(MouseButtonEventData& mouse) {
    Control::HandleEvent(kMouseButton, &mouse);  // ends the edit of a text elsewhere
    // Read before LocalPoint shifts the event, because the context menu gets the unshifted point.
    const TPoint windowPoint = {mouse.x, mouse.y};
    const LocalPoint local(mouse.x, mouse.y, mRect.GetTopLeft());
    if (mouse.button == kLeftButton) {
        if (IsDraggedFrom({mouse.x, mouse.y})) PressFirst(mouse, IsProtected());
        switch (mouse.action) {
            case kPress: return OnLeftDown(mouse);
            case kRelease: return OnLeftUp(mouse);
            default: return OnLeftDouble(mouse);
        }
    }
    if (mouse.button != kRightButton) return false;
    // Views either open their menu on release, through the line below, or prepare it on the press
    // in OnRightDown, which refuses the first kind.
    if (mouse.action != kRelease) return OnRightDown(mouse);
    return OpensMenuOnRightUp() && OpenContextMenu(windowPoint);
}

bool KalvoroViewControl::IsDraggedFrom(TPoint point) const { return !IsProtected() && HitTest(kMovePart, point, true); }

bool KalvoroViewControl::OnLeftDown(MouseButtonEventData& mouse) {
    const TPoint point = {mouse.x, mouse.y};
    bool handled = false;
    if (HitTest(kSelectPart, point, true)) {
        if (mContainer) mContainer->BeginSelectionGesture();
        // With Shift or Ctrl a click toggles this view alone. Without them, a click on an
        // unselected view deselects all others, while one on a selected view keeps the group, so
        // that it can be dragged together.
        if (KeepsOthersSelected(mouse))
            Select(!IsSelected(), false);
        else
            Select(true, !IsSelected());
        if (IsSelected()) OnSelected();
        handled = true;
    }
    // Names the class to get this version of the test, whatever a derived view does in its own.
    if (!KalvoroViewControl::IsDraggedFrom(point)) return handled;
    if (mContainer) mContainer->BeginSelectionGesture();
    SetFocus();
    mDragging = true;
    constexpr int32_t kFar = 1 << 16;  // points snap towards zero, so a drag stays away from it
    // Makes the screen point minus mDragOrigin equal the container point plus kFar. With the
    // pointer at 10 in the container and 510 on the screen, the origin is -65036 and the drag
    // point 65546, snapped to 65544. Three pixels further, 65549 snaps to 65548, a step of 4.
    mDragOrigin = ToScreen(mouse) - ToContainer(mouse) - TPoint{kFar, kFar};
    mDragPoint = SnapPoint(ToScreen(mouse) - mDragOrigin);
    return true;
}

TPoint KalvoroViewControl::ToScreen(const MouseEventData& mouse) const {
    TPoint point = ToContainer(mouse);
    PointToScreen(point);
    return point;
}

// The container follows its outermost view, so only the screen tells how far the pointer went.
void KalvoroViewControl::DragTo(const MouseEventData& mouse, bool final) {
    const TPoint point = SnapPoint(ToScreen(mouse) - mDragOrigin);
    // Nothing is sent while the pointer stays in the same grid cell. So a release there sends no
    // final move, and EndMoveGesture alone closes the gesture.
    if (point == mDragPoint || !IsPressDragged()) return;
    // Sends only the distance since the last step, which is why mDragPoint has to follow each
    // time.
    if (mContainer) mContainer->MoveSelectionBy(point - mDragPoint, final);
    mDragPoint = point;
}

bool KalvoroViewControl::OnMouseMove(MouseEventData& mouse) {
    if (mDragging) DragTo(mouse, false);
    return mDragging;
}

bool KalvoroViewControl::OnLeftUp(MouseButtonEventData& mouse) {
    if (!mDragging) return false;
    ReleaseFocus();
    DragTo(mouse, true);
    return KalvoroViewControl::OnCaptureLost();
}

bool KalvoroViewControl::MoveSelectionByKey(const KeyEventData& event) {
    // One cell of the grid, or ten with Ctrl.
    const int32_t step = event.key & kCtrl ? 40 : 4;
    TPoint delta;
    switch (event.key & 0xFFFF) {
        case kKeyArrowUp: delta.y = -step; break;
        case kKeyArrowDown: delta.y = step; break;
        case kKeyArrowLeft: delta.x = -step; break;
        case kKeyArrowRight: delta.x = step; break;
        default: return false;
    }
    if (!mContainer) return false;
    // A key press is a whole gesture: its only move is final, and the end follows at once.
    mContainer->MoveSelectionBy(delta, true);
    mContainer->EndMoveGesture();
    return true;
}

bool KalvoroViewControl::OnCaptureLost() {
    // Reached both from a release and from withdrawn focus. The flag is cleared before the
    // container is told, so a second call, even from within the first, doesn't end the gesture
    // again.
    if (!mDragging) return false;
    mDragging = false;
    Invalidate();  // an instrument shows that it is dragged
    if (mContainer) mContainer->EndMoveGesture();
    return true;
}

bool KalvoroViewControl::OnRightDown(MouseButtonEventData& mouse) {
    const TPoint point = {mouse.x, mouse.y};
    if (OpensMenuOnRightUp() || !HitTest(kMenuPart, point, true)) return false;
    // A view that is already selected keeps the others selected too, so the menu applies to the
    // whole group.
    if (!IsSelected()) Select(true, !KeepsOthersSelected(mouse));
    OnSelected();
    // The menu opens only on release, so the local point of the press is kept until then.
    mMenuPoint = point;
    if (mContainer) mContainer->OpenMenuOnRelease(false);
    return true;
}

bool KalvoroViewControl::TrackMenu(HMenu& menu, TPoint point) {
    if (!mContainer) return true;
    // HandleEvent lets menu commands through only while this is set, so a view doesn't answer for
    // the menu of another.
    mTracksMenu = true;
    const int32_t command = mContainer->TrackPopupMenu(menu, this, point.x, point.y);
    mTracksMenu = false;
    int32_t unused = 0;
    // Runs after the menu is closed and the flag is reset. A negative command means that nothing
    // was chosen.
    if (command >= 0) DoCommand(command, kExecute, unused);
    return true;
}

// ---- Hints

// What only shows something is silent until somebody has written about it.
static bool IsDisplay(int32_t type) {
    // The range relies on the order of ModuleType: whatever is put between kXY and kMultiText
    // counts as a display too.
    return (type >= ModuleType::kXY && type <= ModuleType::kMultiText) || type == ModuleType::kAudioTable ||
           type == ModuleType::kEventTable || type == ModuleType::kMouseArea || type == ModuleType::kPolyDisplay ||
           type == ModuleType::kMultiDisplay;
}

bool KalvoroViewControl::GetHintText(std::string& text) const {
    // Counts as answered, but leaves the text as the caller passed it.
    if (!mpModule) return true;
    text = mpModule->mInfo.Text();
    // Written info wins for every type. Only without it do displays stay silent, while other
    // modules show their name and a note that there is no info.
    if (!text.empty()) return true;
    if (IsDisplay(mpModule->mType)) return false;
    text = mpModule->mName.Text() + ":\n<no info>";
    return true;
}
