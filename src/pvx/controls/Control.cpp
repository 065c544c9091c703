/*
 * Gives controls their shared behaviour: state, listeners, repainting and the stored record.
 * Whatever needs surroundings, such as focus, cursor, timers, pictures and fonts, is passed to
 * mForm, and without a form these calls do nothing or report failure. Changes gather in
 * mDirtyFlags until TakeDirtyFlags collects them, and Paint then draws piece by piece. Input
 * enters through SendEvent, and Notify carries the results to the listeners.
 */
#include "pvx/controls/Control.h"

#include <algorithm>
#include <utility>

#include "gp/Region.h"
#include "pvx/base/Clipping.h"
#include "pvx/base/Records.h"
#include "pvx/forms/Form.h"
#include "pvx/items/TextPanelItem.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "uia/Picture.h"
#include "uia/display/Desktop.h"

namespace ZA::PVX {

namespace {

uint32_t gDefaultInvalidateFlags = 0xffff;

}  // namespace

void SetDefaultInvalidateFlags(uint32_t flags) { gDefaultInvalidateFlags = flags; }

bool Control::SendEvent(int event, void* data) {
    // The hold has a name so that it lasts until HandleEvent has returned; an unnamed one would
    // end at once.
    const platform::Desktop::Hold hold;
    return HandleEvent(event, data);
}

void Control::Dispose() {
    // Makes a second call do nothing, so the control is buried once.
    if (std::exchange(mDisposed, true)) return;
    // A Notify that is still running compares its index with the list's size and so stops after
    // this.
    mListeners.clear();
    ZA::UIA::ForgetDragTarget(this);
    platform::Desktop::Bury(this);
}

bool Control::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kMouseButton) {
        const auto& button = *static_cast<const ZA::UIA::MouseButtonEventData*>(data);
        // Anything but a release counts, so a press with another action also moves the focus. The
        // result stays false: moving the focus doesn't count as handling the event.
        if (mForm && button.button == ZA::UIA::kLeftButton && button.action != ZA::UIA::kRelease) {
            mForm->SetKeyboardFocus(this, mFocusable);
        }
        return false;
    }
    if (event != kEditingInterrupted) return false;
    OnFocusLost();
    return true;
}

void Control::SetId(int32_t id) { mId = id; }

void Control::SetLayer(uint32_t layer) {
    if (layer > kTopLayer) layer = 6;
    if (layer == mLayer) return;
    mLayer = layer;
    if (mForm) mForm->OnControlLayerChanged(this);
}

void Control::BringToFront() {
    if (mForm) mForm->BringControlToFront(this);
}

void Control::SetRect(const TRect& rect) {
    if (rect == mRect) return;
    // The control is marked for repainting, and the form gets what the old rectangle covered and
    // the new one doesn't. Moved right by 30, a control leaves a strip 30 wide in which the things
    // below it have to be drawn again.
    Invalidate();
    const TRect old = mRect;
    mRect = rect;
    if (!mForm) return;
    ZA::GP::Region uncovered(old);
    ZA::GP::Region::Subtract(uncovered, uncovered, ZA::GP::Region(mRect));
    mForm->InvalidateRegion(uncovered);
    mForm->Invalidate();
}

// On false the region is left untouched, so callers may use it only after true.
bool Control::GetOpaqueRegion(ZA::GP::Region& region) {
    if (IsTransparent()) return false;
    region.SetRect(mRect);
    return true;
}

void Control::SetEnabled(bool enabled) {
    if (enabled == mEnabled) return;
    mEnabled = enabled;
    if (mForm) mForm->OnControlEnabledChanged(this);
}

void Control::SetVisible(bool visible) {
    if (visible == mVisible) return;
    // Set before the form is told, so that the form finds the new state when it asks.
    mVisible = visible;
    if (mForm && !visible) mForm->InvalidateRect(mRect);
    if (mForm) mForm->OnControlVisibilityChanged(this);
    if (visible) Invalidate();
}

bool Control::IsAutomationIndex(int32_t index) {
    const int32_t own = GetAutomationIndex(false);
    // A negative index means that the control has none; without the first test, a query for -1
    // would match it.
    return own >= 0 && own == index;
}

// There is one value for whatever number is passed as the first argument.
void Control::SetUserValue(int32_t /*which*/, int32_t value) {
    if (value == mUserValue) return;
    mUserValue = value;
    Invalidate();
}

// Flags add up until they are taken. 0 stands for the default flags, which are shared by all
// controls.
void Control::Invalidate(uint32_t flags) { mDirtyFlags |= flags ? flags : gDefaultInvalidateFlags; }

// The flags are tested for 0 alone: any change makes the whole rectangle dirty.
bool Control::GetDirtyRegion(ZA::GP::Region& region, uint32_t flags) {
    if (flags == 0) return false;
    region.SetRect(mRect);
    return true;
}

uint32_t Control::TakeDirtyFlags() { return std::exchange(mDirtyFlags, 0); }

void Control::AttachToForm(Form* form) { mForm = form; }

void Control::DetachFromForm() { mForm = nullptr; }

void Control::Draw(ZA::UIA::Picture& /*picture*/) {}

bool Control::Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) {
    // NarrowClip cuts with the clip already set, so each rectangle needs a drawing state of its
    // own. Otherwise the second of two separate rectangles would be cut with the first and nothing
    // would remain. Draw runs once for each rectangle and has to give the same picture each time.
    region.ForEachRect([&](const TRect& rect) {
        const ZA::UIA::PictureDrawState state(picture);
        NarrowClip(picture, rect);
        Draw(picture);
    });
    return true;
}

void Control::AddListener(ControlListener* listener) { mListeners.push_back(listener); }

// Removes one entry: a listener that was added twice is still called once. An unknown one is
// ignored.
void Control::RemoveListener(ControlListener* listener) {
    const auto found = std::find(mListeners.begin(), mListeners.end(), listener);
    if (found != mListeners.end()) mListeners.erase(found);
}

bool Control::Notify(int32_t event, void* data, bool stopAtFirst) {
    bool handled = false;
    // Listeners can add or remove others while they are called. The count taken here leaves new
    // ones for the next event, and the test against the current size keeps the index valid after
    // removals. An index is used because adding could invalidate iterators.
    const size_t count = mListeners.size();
    for (size_t i = 0; i < count && i < mListeners.size(); ++i) {
        // The call stands on the right of |=, so it is made even when an earlier listener has
        // handled the event.
        handled |= mListeners[i]->OnControlEvent(mId, event, data);
        if (handled && stopAtFirst) break;
    }
    return handled;
}

bool Control::NotifyPoint(int32_t x, int32_t y) {
    TPoint point = {x, y};
    return Notify(kPointReported, &point);
}

void Control::SetFocus() {
    if (mForm) mForm->SetFocusControl(this);
}

void Control::ReleaseFocus() {
    if (mForm) mForm->KillFocus();
}

bool Control::HasFocus() const { return mForm && mForm->GetFocusControl() == this; }

void Control::SetCursor(ZA::UIA::CursorHandle cursor) {
    if (mForm) mForm->SetCursor(this, cursor);
}

void Control::ResetCursor() {
    if (mForm) mForm->ResetCursor();
}

void Control::CaptureKeyboard() {
    if (!mForm) return;
    platform::Desktop::Get().IgnoreHeldKeys();
    mForm->SetKeyboardFocus(this, true);
    // Tested again because the control may have been detached while the focus moved.
    if (mForm) mForm->SetKeyboardCapture(this, true);
}

void Control::ReleaseKeyboard() {
    if (mForm) mForm->SetKeyboardCapture(this, false);
}

void Control::SetHasKeyboardFocus(bool hasFocus) {
    // A control that can't take the focus keeps its flag and tells nobody.
    if (!mFocusable) return;
    mHasKeyboardFocus = hasFocus;
    Invalidate();
    // The empty first part stands for no user-interface event behind the change. The flag is
    // already set, so listeners that ask see the new state.
    FocusEventData data = {{}, hasFocus};
    Notify(kKeyboardFocusChanged, &data);
}

void Control::AddTimer(int32_t key, int32_t period) {
    if (mForm) mForm->AddTimer(this, key, period);
}

void Control::RemoveTimer(int32_t key) {
    if (mForm) mForm->RemoveTimer(this, key);
}

void Control::PointToScreen(TPoint& point) const {
    if (mForm) mForm->PointToScreen(point);
}

void Control::PointToWindow(TPoint& point) const {
    if (mForm) mForm->PointToWindow(point);
}

PictureManager* Control::GetPictureManager() const { return mForm ? mForm->GetPictureManager() : nullptr; }

FontManager* Control::GetFontManager() const { return mForm ? mForm->GetFontManager() : nullptr; }

bool Control::LoadItem(DETAIL::TextPanelItem& item) const {
    // Without a form there are no managers to load from, so the answer is false and the item stays
    // as it was.
    return mForm && item.LoadResources(GetPictureManager(), GetFontManager());
}

void Control::ReleaseItem(DETAIL::TextPanelItem& item) const {
    if (mForm) item.ReleaseResources(GetPictureManager(), GetFontManager());
}

bool Control::LoadItem(DETAIL::PanelItem& item) const { return mForm && item.LoadPicture(GetPictureManager()); }

void Control::ReleaseItem(DETAIL::PanelItem& item) const {
    if (mForm) item.ReleasePicture(GetPictureManager());
}

bool Control::SetItemFont(DETAIL::TextItem& item, uint32_t fontId) const {
    // False means that nothing changed. The same number goes on to loading when the font isn't
    // there yet.
    if (fontId == item.GetFontId() && item.GetFont()) return false;
    return item.SetFontId(fontId, GetFontManager());
}

bool Control::SetItemPicture(DETAIL::PanelItem& item, uint32_t pictureId) const {
    if (pictureId == item.GetPictureId() && item.GetPicture()) return false;
    return item.SetPictureId(pictureId, GetPictureManager());
}

bool Control::ReadResource(ZA::GP::BinaryStream& stream) {
    const uint32_t version = READ_VERSION(stream, 6, "Control");
    // The one layout that WriteResource writes; the order of the fields has to be the same in
    // both.
    if (version == 6) {
        TRect rect;
        for (int32_t* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge = stream.ReadInt32();
        SetRect(rect);
        mTransparent = stream.ReadBool();
        mAnchor = stream.ReadUInt32();
        mLayer = std::min(stream.ReadUInt32(), kTopLayer);
        return IsGood(stream);
    }
    // Older records hold neither rectangle nor layer, so both keep their values. Numbers without a
    // use are still read, to bring the stream to the next field. Version 3, for example, has the
    // text, a skipped number, the transparency and another skipped number, and its anchor becomes
    // 0.
    stream.ReadShortString();  // where the control's program file once was
    if (version >= 2) stream.ReadUInt32();
    if (version >= 3) mTransparent = stream.ReadUInt32() != 0;
    if (version <= 3) stream.ReadUInt32();
    mAnchor = version == 5 ? stream.ReadUInt32() : 0;
    return IsGood(stream);
}

bool Control::WriteResource(ZA::GP::BinaryStream& stream) {
    // Has to be a version that ReadResource accepts, and raised in both places when the fields
    // change.
    stream.WriteInt32(6);
    for (int32_t edge : {mRect.left, mRect.top, mRect.right, mRect.bottom}) stream.WriteInt32(edge);
    stream.WriteBool(mTransparent);
    stream.WriteInt32(static_cast<int32_t>(mAnchor));
    stream.WriteInt32(static_cast<int32_t>(mLayer));
    return IsGood(stream);
}

}  // namespace ZA::PVX
