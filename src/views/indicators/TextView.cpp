/*
 * Shows text in an edit control that lives in the form inside, while the view itself paints the
 * label, the ground and the frame. CloseEditors() creates, styles or removes that control
 * according to the record. OnValueChanged() fills it, either from the module's info or from the
 * entry that the input picks. OnTick() watches only that input, and other changes arrive through
 * Invalidate().
 */
#include "views/indicators/TextView.h"

#include "model/graph/TSModul.h"
#include "model/records/ICtrlData.h"
#include "resources/FontIds.h"
#include "views/controls/PanelWidgets.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<TextViewData, TextView> gTextMaker;

TextView::TextView(TextViewData& record) : CtrlView(record.mpModule), mRecord(record) {
    mHasValue = false;
    mLaidOutLate = true;  // its text needs the form inside
}

int32_t TextView::GetFrameWidth() const {
    // The comparison with kFramed yields 1 or 0, so a framed text has a line of one pixel and a
    // transparent one has none.
    return mRecord.GetFrameStyle() == kFlat ? kSunkenFrame : mRecord.GetFrameStyle() == kFramed;
}

void TextView::LayoutControlArea() {
    CtrlView::LayoutControlArea();
    // Makes room for the frame at left and top; LayoutUnionArea() adds the same at right and
    // bottom. With a frame of 1, a text 50 wide at 0 moves to 1..51 and the union is 0..52.
    mControlArea.Offset({GetFrameWidth(), GetFrameWidth()});
}

void TextView::LayoutUnionArea() {
    mUnionArea = {};
    if (!mControlArea.IsEmpty())
        mUnionArea = {0, 0, mControlArea.right + GetFrameWidth(), mControlArea.bottom + GetFrameWidth()};
}

void TextView::CloseEditors() {
    constexpr int32_t kTextId = 1, kOneLine = 13;
    CtrlView::CloseEditors();
    if (!mSubForm) return;
    // A hidden or empty text has no control at all. The pointer is cleared with it, since the
    // other methods take a null mText as "no text".
    if (mRecord.GetValueHidden() || mControlArea.IsEmpty()) {
        if (mText) mSubForm->DeleteControl(kTextId);
        mText = nullptr;
        return;
    }
    // Made once and then kept by the form; the settings below are applied on every call, as the
    // record may have changed.
    if (!mText) mSubForm->AddControl(mText = new KalvoroPanelTextEdit(this, kTextId));
    const int32_t style = mRecord.GetFrameStyle();
    const bool isLow = mControlArea.GetHeight() <= kOneLine;  // margins would push the line out
    mText->SetFont(style == kFramed ? FontId::kValue : FontId::kName);
    // The alignment is in the upper 16 bits of the style: 0x10000 gives 1, and larger numbers are
    // held at 2.
    mText->SetHorizontalAlign(std::min(mRecord.GetStyle() >> 16, 2));
    mText->SetMarginTop(isLow ? 1 : 2);
    mText->SetMarginBottom(isLow || style == kTransparent ? 0 : 2);
    mText->SetMarginRight(style == kTransparent ? 0 : isLow ? 1 : 2);
    mText->SetRect(mControlArea);
    // The text can be used only while the panel is protected.
    mText->SetEnabled(IsProtected());
}

int32_t TextView::ReadIndex() const {
    const float input = mpModule->GetInputValue(0, 0),
                last = static_cast<float>(mpModule->mpCtrlData->GetEntryCount() - 1);
    // Limited before the conversion, because a float too large for an integer has no defined
    // result. Of 3 entries, an input of 1.9 picks 1 and 7.9 picks 2. Without entries last is -1
    // and wins over 0.
    return static_cast<int32_t>(std::min(input > 0 ? input : 0, last));
}

void TextView::OnTick() {
    // Compares indices, so the text isn't set again on each tick.
    if (mpModule->mType == ModuleType::kMultiText && ReadIndex() != mShownIndex) OnValueChanged();
}

void TextView::OnValueChanged() {
    const bool isMulti = mpModule->mType == ModuleType::kMultiText;
    // Recorded even without a text control, or OnTick() would find a difference on every tick.
    if (isMulti) mShownIndex = ReadIndex();
    if (mText) mText->SetText((isMulti ? mpModule->mpCtrlData->GetEntryName(mShownIndex) : mpModule->mInfo).Text());
}

void TextView::Invalidate(uint32_t flags) {
    if (flags) OnValueChanged();  // whatever has changed, it may be the text
    CtrlView::Invalidate(flags);
}

void TextView::Draw(ViewPainter& painter, const TRect& dirty) {
    DrawLabel(painter, dirty);
    // Without the text control there is no ground or frame either, only the label.
    if (!mText) return;
    if (mRecord.GetFrameStyle() == kFlat) {  // dark letters
        painter.FillRect(mControlArea, GetColour(kLightShade));
        DrawSunkenFrame(painter, mControlArea);
    } else if (mRecord.GetFrameStyle() == kFramed) {  // white ones
        painter.FillRect(mControlArea, GetColour(kSlotShade));
        DrawFrame3D(painter, mControlArea, 1, GetColour(kDeepGrey), GetColour(kLightShade));
    }
}
