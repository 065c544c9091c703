/*
 * Sets up toolkit controls for use inside a panel and ties each to the CtrlView that owns it. Each
 * HandleEvent() lets the toolkit class act first and then hands left presses to SelectOwner(), so
 * one click both works the widget and selects its owner. The spin field goes further: a press
 * takes the focus, and until it is released the mouse's travel becomes a new entry, sent to
 * listeners by Notify().
 */
#include "views/controls/PanelWidgets.h"

#include <algorithm>
#include <cmath>

#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/base/ControlEvents.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "uia/Events.h"
#include "views/base/ViewPainter.h"
#include "views/controls/CtrlView.h"
#include "views/pictures/ColouredPictureCache.h"

using namespace ZA::PVX;
using namespace ZA::UIA;
using DETAIL::PanelItem;

static const MouseButtonEventData* GetLeftPress(int event, const void* data) {
    if (event != kMouseButton) return nullptr;
    // The record is read as a mouse event only now that the event's kind is known.
    const auto* mouse = static_cast<const MouseButtonEventData*>(data);
    return mouse->button == kLeftButton && mouse->action != kRelease ? mouse : nullptr;
}

static bool SelectOwner(CtrlView* owner, int event, const void* data) {
    const MouseButtonEventData* press = GetLeftPress(event, data);
    if (!press) return false;
    if (press->modifiers & kCtrl)
        owner->Select(!owner->IsSelected(), false);
    else
        owner->Select(true, !owner->IsSelected());
    // Ctrl may just have deselected the owner, and then OnSelected() is left out.
    if (owner->IsSelected()) owner->OnSelected();
    return true;
}

static std::shared_ptr<Picture> GetSkin(uint32_t id, uint32_t colour1, uint32_t colour2, int32_t frames) {
    std::shared_ptr<Picture> picture = ColouredPictureCache::GetColouredPicture(id, colour1, colour2);
    picture->SetAlpha(true);
    picture->SetFrameCount(frames);
    return picture;
}

static void SetStretched(Picture& picture, int32_t left, int32_t right) {
    // The two borders keep their width while the middle is stretched.
    picture.SetHorizontalResize(true);
    picture.SetBorderLeft(left);
    picture.SetBorderRight(right);
}

// ---- Menu

KalvoroPanelMenu::KalvoroPanelMenu(CtrlView* owner, int32_t id) : mOwner(owner) {
    SetId(id);
    SetFont(FontId::kValue);
    SetVerticalAlign(DETAIL::TextItem::kMiddle);
    SetMarginLeft(5);
    SetMarginRight(16);
    SetBackgroundKind(PanelItem::kScaledPicture);
    SetPressedFrames(true);
    GetMenu().SetFont(FontId::kValue);
    GetMenu().SetColours(0xD04C4C4C, 0xC0FFFFFF, 0xC0000000, 0xC0FFFFFF);
    GetMenu().SetHighlightsText(true);
}

bool KalvoroPanelMenu::HandleEvent(int event, void* data) {
    const bool handled = ButtonMenuControl::HandleEvent(event, data);
    // SelectOwner() stands before ||, so it runs even when the toolkit class has handled the
    // event.
    return SelectOwner(mOwner, event, data) || handled;
}

void KalvoroPanelMenu::SetSkin(uint32_t colour1, uint32_t colour2) {
    mSkin = GetSkin(PictureId::kPanelMenu, colour1, colour2, 2);
    // The right 16 pixels aren't stretched, and the constructor's right margin of 16 keeps the
    // text off them.
    SetStretched(*mSkin, 4, 16);
    // The control gets a bare pointer; mSkin holds the share that keeps the picture alive.
    SetLoadedPicture(mSkin.get());
}

// ---- List

KalvoroPanelList::KalvoroPanelList(CtrlView* owner, int32_t id) : mOwner(owner) {
    SetId(id);
    SetHeaderFont(FontId::kValue);
    SetCellFont(FontId::kValue);
    SetHeaderHidden(true);
    SetSortable(false);
    columns[0].title = "Item";
    // FitColumn() sets the real width once the list has its size.
    columns[0].width = 0;
    // Zero alpha lets the floor that Draw() fills show through.
    mBackgroundColour = 0;
    mBarColour = mSelectionColour = 0xC0FFFFFF;
    mSelectionUnderText = true;
    mRowGap = mCellItem.marginBottom = 0;
    mCellItem.marginLeft = 4;
    mGap = 2;
    mBarSize = 8;
}

bool KalvoroPanelList::HandleEvent(int event, void* data) {
    const bool handled = ListControl::HandleEvent(event, data);
    return SelectOwner(mOwner, event, data) || handled;
}

void KalvoroPanelList::ShowSelected(int32_t row) {
    // Cleared first, so a negative row leaves nothing selected.
    DeselectAll(false);
    if (row < 0) return;
    SelectRow(row, true, false);
    ScrollToRow(row, false);
}

void KalvoroPanelList::FitColumn() {
    columns[0].width = 0;  // one that is wider than the list would ask for scroll bars
    // The first layout finds the room with the column at 0, the second places the column in it. A
    // view 100 wide with a gap of 2 gives 98; one narrower than the gap gives 0 instead of a
    // negative width.
    ScrollablePaneControl::Layout();
    columns[0].width = std::max(0, mViewRect.GetWidth() - mColumnGap);
    ScrollablePaneControl::Layout();
}

void KalvoroPanelList::SetShades(uint32_t floor, uint32_t dark, uint32_t light) {
    // Makes the shades opaque, whatever alpha the caller passes.
    mFloor = floor | 0xFF000000;
    mDark = dark | 0xFF000000;
    mLight = light | 0xFF000000;
}

void KalvoroPanelList::Draw(Picture& picture) {
    // Leaves the inner frame at least 1 by 1 in a squeezed list; the fill uses the true size.
    constexpr int32_t kLeast = 3;
    constexpr uint32_t kInnerFrame = 0xFF1C1C1C;
    const int32_t x = mRect.left, y = mRect.top, width = std::max(mRect.GetWidth(), kLeast),
                  height = std::max(mRect.GetHeight(), kLeast);
    picture.FillRect(x, y, mRect.GetWidth(), mRect.GetHeight(), mFloor);
    // Dark above and left, light below and right make the list look sunken. The base class draws
    // last, as the fill would cover its rows.
    picture.DrawHLine(x, y, width - 1, mDark);
    picture.DrawVLine(x, y + 1, height - 1, mDark);
    picture.DrawHLine(x + 1, y + height - 1, width - 1, mLight);
    picture.DrawVLine(x + width - 1, y + 1, height - 1, mLight);
    picture.DrawRect(x + 1, y + 1, width - 2, height - 2, kInnerFrame);
    ListControl::Draw(picture);
}

// ---- Spin field

static constexpr int32_t kSpinMargin = 4;

KalvoroPanelSpin::KalvoroPanelSpin(CtrlView* owner, int32_t id) : mOwner(owner) {
    SetId(id);
    SetFont(FontId::kValue);
    SetVerticalAlign(DETAIL::TextItem::kMiddle);
    SetMarginLeft(kSpinMargin);
    SetBackgroundKind(PanelItem::kScaledPicture);
}

void KalvoroPanelSpin::SetSkin(uint32_t colour1, uint32_t colour2) {
    mSkin = GetSkin(PictureId::kSpin, colour1, colour2, 1);
    SetStretched(*mSkin, 4, 2);
    SetLoadedPicture(mSkin.get());
}

void KalvoroPanelSpin::SetEntry(const TStr& name) {
    // A field 60 wide leaves 54 for the text, after the left margin of 4 and the skin's right
    // border of 2. The name is cut to the present width, so a resized field needs another call.
    SetText(ShortenText(name, GetFont(), mRect.GetWidth() - kSpinMargin - 2, "").Text());
}

bool KalvoroPanelSpin::HandleEvent(int event, void* data) {
    const bool handled = LabelControl::HandleEvent(event, data);
    // Starts a drag from the module's present position; another left press during a drag starts it
    // anew.
    if (const MouseButtonEventData* press = GetLeftPress(event, data)) {
        SelectOwner(mOwner, event, data);
        mStartPosition = mOwner->GetModule()->GetValuePosition();
        mStartY = press->y;
        SetFocus();
        return true;
    }
    // Focus marks a running drag. Its events are swallowed, and a button event that gets this far,
    // such as the release, ends it.
    if (!HasFocus()) return handled;
    if (event == kMouseMove) Drag(static_cast<const MouseEventData*>(data)->y);
    if (event == kMouseButton || event == kFocusWithdrawn) ReleaseFocus();
    return true;
}

void KalvoroPanelSpin::Drag(int32_t y) {
    const TSrcVar* parameter = mOwner->GetModule()->mpParamX;
    // Without a parameter both are 0, and the check below returns before anything is divided by
    // them.
    const double entries = parameter ? parameter->GetEntryCount() : 0,
                 resolution = parameter ? parameter->resolution : 0;
    if (entries <= 0 || resolution <= 0) return;
    // One pixel is one step of the resolution, counted from the start of the drag so that rounding
    // doesn't add up. With 10 entries, a resolution of 100 and start position 3, start is 30; 24
    // pixels up make 54, and 5.4 rounds to 5. The clamp keeps the result between 0 and entries.
    const double start = std::floor(mStartPosition / entries * resolution + 0.5);
    const double travelled = std::clamp(start + (mStartY - y), 0.0, resolution);
    SwitchEventData record = {{}, static_cast<int32_t>(entries * travelled / resolution + 0.5)};
    Notify(kChanged, &record);
}

// ---- Arrow buttons

KalvoroPanelButton::KalvoroPanelButton(CtrlView* owner, int32_t id, uint32_t picture)
    : mOwner(owner), mPicture(picture) {
    SetId(id);
    SetToggle(false);
    SetMode(kRepeating);
    SetRepeatDelay(10);
    SetRepeatPeriod(1);
    // A fast second click steps again.
    SetDoubleClickAsPress(true);
    SetBackgroundKind(PanelItem::kPicture);
    SetPressedFrames(true);
}

bool KalvoroPanelButton::HandleEvent(int event, void* data) {
    const bool handled = SwitchControl::HandleEvent(event, data);
    return SelectOwner(mOwner, event, data) || handled;
}

void KalvoroPanelButton::SetSkin(uint32_t colour1, uint32_t colour2) {
    mSkin = GetSkin(mPicture, colour1, colour2, 2);
    SetLoadedPicture(mSkin.get());
}

// ---- Text

KalvoroPanelTextEdit::KalvoroPanelTextEdit(CtrlView* owner, int32_t id) : mOwner(owner) {
    SetId(id);
    // The panel behind shows through the text.
    SetBackgroundKind(PanelItem::kNone);
    SetMarginLeft(2);
    SetMultiLine(true);
    SetReadOnly(true);
    mGap = 0;
}

bool KalvoroPanelTextEdit::HandleEvent(int event, void* data) {
    const bool handled = TextEditControl::HandleEvent(event, data);
    return SelectOwner(mOwner, event, data) || handled;
}
