/*
 * Shows a choice of entries as buttons, a menu, a spin field or a list, by the record's style; the
 * code here is mostly about the buttons. Layout() settles the rows and sizes that drawing and
 * mouse handling both rely on. In a column, positions count from the bottom: the lowest row is 1,
 * the top row is mRowCount, and 0 lights none. A press goes from OnLeftDown() through
 * GetPressPosition() to the module, and DrawButtons() reads the position back from there.
 */
#include "views/controls/SwitchView.h"

#include <algorithm>

#include "gp/Region.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"
#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "views/panel/PanelViews.h"
#include "views/pictures/SharedFonts.h"

static PanelViewMaker<SwitchViewData, SwitchView> gSwitchMaker;

SwitchView::SwitchView(SwitchViewData& record) : SkinableCtrlView(record.mpModule), mRecord(record) {
    constexpr uint32_t kLayer = 4;
    SetLayer(kLayer);
    mLaidOutLate = true;  // its widgets need the form inside
}

// ---- Entries

int32_t SwitchView::GetEntryCount() const { return mpModule->mNumInPorts; }
TStr SwitchView::GetEntryName(int32_t index) const {
    // An index past the end gives an empty text instead of reading beyond the ports.
    return index < GetEntryCount() ? mpModule->mppInPort[index]->mLabel : TStr();
}
bool SwitchView::HasOff() const { return mpModule->mpParamX && mpModule->mpParamX->HasSingleEntry(); }

// ---- Layout

bool SwitchView::IsTransparent() const { return !(mRecord.GetLabelHidden() && mRecord.GetStyle() == kList); }

bool SwitchView::GetOpaqueRegion(ZA::GP::Region& region) {
    if (IsTransparent()) return false;
    region.SetRect(mRect);
    return true;
}

ZA::PVX::Font* SwitchView::GetEntryFont() const {
    return GetSharedFont(GetSizeStyle() == kLarge ? FontId::kName : FontId::kSmallName);
}

void SwitchView::Layout() {
    constexpr int32_t kOneToggleFlag = 0x10;
    if (mRecord.GetStyle() == kButtons) {
        const int32_t shown = GetEntryCount();
        // One button can stand for several entries. This comes before the base layout because
        // LayoutButtons() needs mRowCount for the height.
        mOneToggle = shown > 1 && mRecord.mFlags & kOneToggleFlag;
        mRowCount = mOneToggle ? 1 : shown;
    }
    SkinableCtrlView::Layout();
}

void SwitchView::LayoutControlArea() {
    constexpr int32_t kWidgetHeight = 17;
    // Holds the record's sizes within limits; the menu and spin styles ignore its height.
    const int32_t width = std::clamp(mRecord.mCtrlWidth, 0, kLargestSide),
                  height = std::clamp(mRecord.mCtrlHeight, 0, kLargestSide);
    switch (mRecord.GetStyle()) {
        case kButtons: LayoutButtons(); break;
        case kMenu:
        case kSpin: mControlArea = {0, 0, width, kWidgetHeight}; break;
        case kList: mControlArea = {0, 0, width, height}; break;
    }
}

void SwitchView::LayoutButtons() {
    const bool isLarge = GetSizeStyle() == kLarge;
    mButtonWidth = isLarge ? 17 : 14;
    mButtonHeight = isLarge ? 15 : 12;
    if (mRecord.GetPictureId())
        mSkin.SetUser(mRecord.GetPictureId(), GetPictures());
    else
        SetPanelTintedPicture(isLarge ? PictureId::kSwitchLarge : PictureId::kSwitchSmall);
    // A user's picture sets the button's size, except along a side that stretches. mSkin is tested
    // because the frame getters read through it.
    if (mSkin && mRecord.GetPictureId()) {
        if (!StretchesHorizontally()) mButtonWidth = GetFrameWidth();
        if (!StretchesVertically()) mButtonHeight = GetFrameHeight();
    }
    // Three small buttons make an area 14 wide and 36 high.
    mControlArea = {0, 0, mButtonWidth, mButtonHeight * mRowCount};
    const ZA::PVX::Font* font = GetEntryFont();
    if (!HasTexts() || !font) return;
    int32_t widest = 0;
    for (int32_t i = 0; i < mRowCount; ++i) widest = std::max(widest, font->GetTextWidth(GetEntryName(i).Text()));
    // Moves the buttons right, clear of the widest text.
    mControlArea.OffsetHorizontal(RoundUpTo4(widest + 4));
}

// With the texts to the left of the buttons.
void SwitchView::LayoutUnionArea() { mUnionArea = {0, 0, mControlArea.right, mControlArea.bottom}; }

// ---- Drawing

int32_t SwitchView::GetTextOffset() const {
    const ZA::PVX::Font* font = GetEntryFont();
    // Centres the text beside a user's button: a height of 30 and a font height of 12 give 9. The
    // minimum of 3 also covers a font taller than the button.
    return mRecord.GetPictureId() && font ? std::max(3, (mButtonHeight - font->GetHeight()) / 2) : 3;
}

void SwitchView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    if (mRecord.GetStyle() == kButtons && !mControlArea.IsEmpty()) DrawButtons(painter);
}

void SwitchView::DrawButtons(ViewPainter& painter) {
    for (int32_t i = 0; HasTexts() && i < mRowCount; ++i) {
        const TPoint point = {mUnionArea.left, mUnionArea.top + GetTextOffset() + i * mButtonHeight};
        painter.DrawTextLeft(point, {}, GetEntryFont(), {}, GetEntryName(i));
    }
    if (!mSkin) return;
    const int32_t position = mpModule->GetValuePosition();
    for (int32_t row = 0; row < mRowCount; ++row) {
        const int32_t top = mControlArea.top + row * mButtonHeight;
        // With 4 rows, position 4 lights row 0 and position 1 lights row 3. A lone button is lit
        // from position 1 on, but one that stands for several entries only above 1, since 1 is its
        // unlit end.
        const bool isLit = mRowCount > 1 ? row == mRowCount - position : position > 1 || (position == 1 && !mOneToggle);
        // In a column the pressed look follows the lit row, as OnLeftDown() sets the position
        // before it asks for a repaint.
        const bool isPressed = mPressed && (isLit || mRowCount == 1);
        // Frame 0 is unlit, 1 lit, 2 unlit and pressed, 3 lit and pressed.
        painter.DrawPictureInRect({mControlArea.left, top, mControlArea.left + mButtonWidth, top + mButtonHeight},
                                  *mSkin.Get(), isLit + 2 * isPressed);
    }
}

// ---- The column of buttons under the mouse

bool SwitchView::HitTest(int32_t part, TPoint point, bool isLocal) const {
    // The mask drops the sign bit, so -1 goes to the base class just as INT32_MAX does.
    if (mRecord.GetStyle() != kButtons || (part & INT32_MAX) == INT32_MAX)
        return SkinableCtrlView::HitTest(part, point, isLocal);
    if (!isLocal) point = point - mRect.GetTopLeft();
    if (part & kEditParts && (mUnionArea.Contains(point) || mLabelArea.Contains(point))) return true;
    // The edit parts have been answered; the base class judges what remains, with the point
    // already local.
    part &= ~kEditParts;
    return part && SkinableCtrlView::HitTest(part, point, true);
}

int32_t SwitchView::GetPressPosition(int32_t y) const {
    const int32_t position = mpModule->GetValuePosition(), shown = GetEntryCount();
    if (mRowCount == 1) {  // toggles between the ends
        // A single entry flips between 0 and 1. With 5 entries, position 1 goes to 5, and 2 or
        // more goes back to 1.
        if (shown < 2) return position == 0;
        return position > 1 ? 1 : shown;
    }
    // With 4 rows of 12, a press 30 below the top hits row 2, which is position 2.
    const int32_t pressed = mRowCount - (y - mControlArea.top) / mButtonHeight;
    if (pressed != position) return pressed;
    // A press on the lit row turns it off if there is an off; -1 tells OnLeftDown() to leave the
    // position alone.
    return HasOff() ? 0 : -1;
}

bool SwitchView::OnLeftDown(MouseButtonEventData& mouse) {
    const bool handled = SkinableCtrlView::OnLeftDown(mouse);
    // The union area takes in the texts, so a press on a text counts too.
    if (!IsProtected() || mRecord.GetStyle() != kButtons || !mUnionArea.Contains({mouse.x, mouse.y})) return handled;
    SetFocus();
    mPressed = true;
    const int32_t position = GetPressPosition(mouse.y);
    if (position >= 0) mpModule->SetControlPosition(position, true, false);
    // Needed even if the position stays, to show the button pressed.
    Update(CtrlViewData::kValue);
    return true;
}

bool SwitchView::OnLeftUp(MouseButtonEventData& mouse) {
    const bool handled = SkinableCtrlView::OnLeftUp(mouse);
    if (mRecord.GetStyle() != kButtons) return handled;
    if (HasFocus()) ReleaseFocus();
    // Clears the pressed look the same way as a lost capture; once mPressed is false, a further
    // call repaints nothing.
    OnCaptureLost();
    return true;
}

bool SwitchView::OnCaptureLost() {
    if (mPressed) {
        mPressed = false;
        Update(CtrlViewData::kValue);
    }
    return SkinableCtrlView::OnCaptureLost();
}

bool SwitchView::OnLeftDouble(MouseButtonEventData& mouse) {
    mEditRow = -1;
    if (mRecord.GetStyle() != kButtons || !mUnionArea.Contains({mouse.x, mouse.y}))
        return SkinableCtrlView::OnLeftDouble(mouse);
    if (IsProtected()) return OnLeftDown(mouse);  // no fast second click is lost
    const bool isOnText = mouse.x < mControlArea.left - 2;
    const ZA::PVX::Font* font = GetEntryFont();
    if (mpModule->mType != ModuleType::kSwitch || !HasTexts() || !isOnText || !font)
        return SkinableCtrlView::OnLeftDouble(mouse);
    const int32_t row = (mouse.y - mUnionArea.top) / mButtonHeight;
    const int32_t top = mUnionArea.top + GetTextOffset() + row * mButtonHeight;
    // With rows of 12, an offset of 3 and a font height of 8, the text of row 1 starts at 15, and
    // clicks from 14 to 23 open it. The gaps between texts go to the base class.
    if (row >= mRowCount || mouse.y < top - 1 || mouse.y > top + font->GetHeight())
        return SkinableCtrlView::OnLeftDouble(mouse);
    EditEntry(row);
    return true;
}
