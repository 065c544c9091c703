/*
 * Draws a macro's frame and name, tells which points belong to the frame and, for a stacked macro,
 * exchanges the one macro view it shows. Layout settles the skin and the stack's choice, fits the
 * frame and then works out mLabelArea, which the drawing and update code read. DoCommand stores a
 * stack's choice in its data; SelectShownMacro compares that with the view that is there, on
 * layout and on timer events. Whether the skin is opaque and includes the frame decides what is
 * painted and what is reported as covered.
 */
#include "views/panel/MacroView.h"

#include <algorithm>

#include "gp/Region.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "views/Command.h"
#include "views/panel/PanelViews.h"
#include "views/pictures/SharedFonts.h"

static PanelViewMaker<MacroViewData, MacroView> gMacroMaker;

constexpr int32_t kTitleHeight = 12;

MacroView::MacroView(MacroViewData& record) : KalvoroViewContainerControl(record.mpModule), mRecord(record) {
    constexpr uint32_t kLayer = 2;
    SetLayer(kLayer);
    mLaidOutLate = true;
}

// ---- Layout

void MacroView::Layout() {
    // Raised for the whole pass; an early return added below would leave the depth too high.
    ++mLayoutDepth;
    mSkin.SetUser(mRecord.GetPictureId(), GetPictures());
    mAutoLayout = true;
    // Comes before the loop so that a view created for a new choice is laid out in the same pass.
    if (IsStack()) SelectShownMacro();
    // The cast to a reference throws for a view of another class, so nothing but a MacroView may
    // be immovable in here.
    for (KalvoroViewControl* view : mViews)
        if (!view->IsMovable()) dynamic_cast<MacroView&>(*view).Layout();  // as large as the stack is now
    // The label area has to wait for this, because a 3D title takes the width of the fitted frame.
    Relayout();
    mLabelArea = {};
    if (!mRecord.GetLabelHidden()) LayoutLabelArea();
    if (mSubForm) mSubForm->SetRedrawMode(IsProtected() ? ZA::PVX::kSkipCovered : ZA::PVX::kSkipBackground);
    --mLayoutDepth;
}

void MacroView::LayoutLabelArea() {
    if (FillsStack(*mpModule)) return;
    const ZA::PVX::Font* font = GetSharedFont(FontId::kSection);
    const int32_t textWidth = font ? font->GetTextWidth(mpModule->mName.Text()) : 0;
    // A text 40 wide gives {5, 0, 52, 12}: drawn 4 from the left edge it ends at 49, with 3 to
    // spare. Without a font or a name the area stays empty.
    if (mRecord.GetStyle() == kLineFrame && textWidth > 0) mLabelArea = {5, 0, textWidth + 12, kTitleHeight};
    if (mRecord.GetStyle() == k3DFrame) mLabelArea = {1, 1, mRect.GetWidth() - 2, kTitleHeight};
}

void MacroView::Relayout() {
    if (IsLayoutSuspended() || !mAutoLayout) return;
    // A call that comes back while FitFrame changes sizes ends at the test above.
    const LayoutSuspension suspended(*this);
    FitFrame(*mpModule, mRecord.mPanel);
}

void MacroView::SetPlace(const TRect& rect) {
    SkinableCtrlView::SetPlace(rect);
    // The 3D title spans the frame, so its right edge follows: width 100 gives 98.
    if (mRecord.GetStyle() == k3DFrame && !mLabelArea.IsEmpty()) mLabelArea.right = mRect.GetWidth() - 2;
}

// ---- Stacked macros

bool MacroView::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kTimer && IsStack()) SelectShownMacro();
    return KalvoroViewContainerControl::HandleEvent(event, data);
}

// A stack has at most one view of this type, as SelectShownMacro removes the old one before it
// makes another. Null means that none is shown.
MacroView* MacroView::FindShownMacroView() const {
    for (KalvoroViewControl* view : mViews)
        if (view->GetModule()->mType == ModuleType::kMacro) return dynamic_cast<MacroView*>(view);
    return nullptr;
}

void MacroView::RemoveShownMacroView() {
    if (MacroView* shown = FindShownMacroView()) RemoveView(shown, false);
}

// Another one may have been chosen, or the one that was shown may be gone.
void MacroView::SelectShownMacro() {
    const auto* stack = dynamic_cast<const StackedMacroData*>(mpModule->mpCtrlData);
    if (!stack || mSelecting || mSuspended > 0) return;
    const TSModul* selected = stack->GetSelectedMacro();
    CtrlViewData* record =
        selected && selected->mpCtrlData ? selected->mpCtrlData->GetViewData(mRecord.mPanel) : nullptr;
    if (record && !record->IsVisible()) record = nullptr;
    const MacroView* shown = FindShownMacroView();
    // Nothing to show and nothing shown are equal here as well, so the timer causes no layout
    // while the choice stands.
    if ((shown ? shown->GetViewData() : nullptr) == record) return;
    mSelecting = true;
    RemoveShownMacroView();
    if (record) record->CreateViewIn(this, mRecord.mPanel);
    Relayout();
    mSelecting = false;
}

bool MacroView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    auto* stack = dynamic_cast<StackedMacroData*>(mpModule->mpCtrlData);
    const bool isChoice =
        IsStack() && stack && command >= Command::kFirstStackedMacro && command <= Command::kLastStackedMacro;
    if (!isChoice) return SkinableCtrlView::DoCommand(command, phase, result);
    const int32_t index = command - Command::kFirstStackedMacro;
    if (phase == kExecute) stack->Choose(index);
    result = phase == kIsEnabled || (phase == kIsChecked && stack->mSelected == index);
    return true;
}

// ---- What lies beneath

bool MacroView::HasOpaqueSkin() const { return IsProtected() && mSkin && !mSkin->alpha; }

bool MacroView::IsTransparent() const {
    return !HasOpaqueSkin() || (mRecord.GetStyle() == k3DFrame && !mRecord.mIncludesFrame);
}

// Where a 3D macro's skin does not include the frame, the title strip is left out: a view with its
// top at 100 reports from 112 down.
bool MacroView::GetOpaqueRegion(ZA::GP::Region& region) {
    if (!HasOpaqueSkin()) return SkinableCtrlView::GetOpaqueRegion(region);
    const bool isWhole = !IsTransparent();
    region.SetRect({mRect.left, mRect.top + (isWhole ? 0 : kTitleHeight), mRect.right, mRect.bottom});
    return !region.IsEmpty();
}

bool MacroView::GetUpdateRegion(ZA::GP::Region& region, uint32_t flags) {
    constexpr uint32_t kSelectionFlag = 0x100;
    // One row more than the title's 12, because the outline's lower line lies at y = 12.
    const TRect titleWithOutline = {0, 0, mRect.GetWidth(), kTitleHeight + 1};
    if (flags == 0) return false;
    // The name alone changes its looks with the selection; anything else may change everything.
    if (flags != kSelectionFlag)
        region.SetRect(mRect);
    else if (!mLabelArea.IsEmpty())
        region = ToForm(mRecord.GetStyle() == k3DFrame ? titleWithOutline : mLabelArea);
    return !region.IsEmpty();
}

// ---- Drawing

void MacroView::Draw(ViewPainter& painter, const TRect& /*dirty*/) {
    const int32_t width = mRect.GetWidth(), height = mRect.GetHeight(), style = mRecord.GetStyle();
    if (mSkin) {
        // At 100 x 60 a skin without the frame fills {1, 14, 98, 58}, within the lines at x = 0, y
        // = 13, x = 98 and y = 58 that are drawn over it afterwards.
        const bool isInside = style == k3DFrame && !mRecord.mIncludesFrame;
        const TRect area = isInside ? TRect{1, 14, width - 2, height - 2} : TRect{0, 0, width, height};
        painter.DrawBackground(area, *mSkin.Get(), mRecord.mPictureIndex);
    }
    if (FillsStack(*mpModule)) return;
    if (style == k3DFrame) Draw3DFrame(painter, width, height);
    if (style == kLineFrame) DrawLineFrame(painter, width, height);
}

// A title bar above a sunken body.
void MacroView::Draw3DFrame(ViewPainter& painter, int32_t width, int32_t height) {
    // Only a skin that includes the frame replaces these lines; the name is drawn either way.
    const bool drawsFrame = !(mSkin && mRecord.mIncludesFrame);
    const uint32_t light = GetColour(kLightShade), deep = GetColour(kDeepShade);
    if (drawsFrame) {
        painter.MoveTo(0, 13);
        painter.LineTo(0, height - 2, light);
        painter.LineTo(width - 2, height - 2, deep);
        painter.LineTo(width - 2, 12, deep);
        painter.MoveTo(width - 3, 13);
        painter.LineTo(0, 13, light);
    }
    if (mLabelArea.IsEmpty()) return;
    const bool isSelected = IsSelected();
    if (drawsFrame) painter.FillRect(mLabelArea, GetColour(isSelected ? kSelectedTitle : kTitle));
    const TRect text = {mLabelArea.left + 6, mLabelArea.top + 1, mLabelArea.right, mLabelArea.bottom};
    painter.DrawTextLeft(text.GetTopLeft(), text, GetSharedFont(FontId::kSectionLight), {}, mpModule->mName);
    if (!drawsFrame) return;
    const uint32_t titleLight = GetColour(isSelected ? kSelectedTitleLight : kTitleLight);
    const uint32_t titleDark = GetColour(isSelected ? kSelectedTitleDark : kTitleDark);
    painter.MoveTo(0, 0);
    painter.LineTo(0, mLabelArea.bottom, titleLight);
    painter.LineTo(width - 2, mLabelArea.bottom, titleDark);
    painter.LineTo(width - 2, 0, titleDark);
    painter.LineTo(0, 0, titleLight);
}

// An engraved line with a gap for the name.
void MacroView::DrawLineFrame(ViewPainter& painter, int32_t width, int32_t height) {
    const bool hasLabel = !mLabelArea.IsEmpty();
    if (!(mSkin && mRecord.mIncludesFrame)) {
        const uint32_t dark = GetColour(kDarkShade), light = GetColour(kLightShade);
        // Without a label both ends are 1, so the two parts of the top line meet; with {5, 0, 52,
        // 12} the line breaks from 5 to 52.
        const int32_t gapLeft = hasLabel ? mLabelArea.left : 1, gapRight = hasLabel ? mLabelArea.right : 1;
        painter.MoveTo(0, 5);
        painter.LineTo(0, height - 2, dark);
        painter.LineTo(width - 2, height - 2, dark);
        painter.LineTo(width - 2, 5, dark);
        painter.MoveTo(0, 5);
        painter.LineTo(gapLeft, 5, dark);
        painter.MoveTo(gapRight, 5);
        painter.LineTo(width - 1, 5, dark);
        painter.MoveTo(1, 6);
        painter.LineTo(1, height - 2, light);
        painter.MoveTo(1, height - 1);
        painter.LineTo(width - 1, height - 1, light);
        painter.LineTo(width - 1, 5, light);
        painter.MoveTo(1, 6);
        painter.LineTo(gapLeft, 6, light);
        painter.MoveTo(gapRight, 6);
        painter.LineTo(width - 2, 6, light);
    }
    if (hasLabel)
        painter.DrawTextLeft({mLabelArea.left + 4, mLabelArea.top}, {},
                             GetSharedFont(IsSelected() ? FontId::kSectionPicked : FontId::kSection), {},
                             mpModule->mName);
}

// ---- The mouse

// The frame selects and moves a macro; inside are its controls.
bool MacroView::HitTest(int32_t part, TPoint point, bool isLocal) const {
    // All 31 low bits set stands for any part; the base class then gets the point as it came,
    // before it is made local.
    if ((part & INT32_MAX) == INT32_MAX) return SkinableCtrlView::HitTest(part, point, isLocal);
    if (!isLocal) point = point - mRect.GetTopLeft();
    const bool hasFrame = mRecord.GetStyle() == kLineFrame || mRecord.GetStyle() == k3DFrame;
    const TRect margins = mRecord.GetMargins();
    const TRect inside = {margins.left, margins.top, mRect.GetWidth() - margins.right,
                          mRect.GetHeight() - margins.bottom};
    // With margins 4, 14, 4, 4 in a view of 100 x 60, inside is {4, 14, 96, 56}: an edit part is
    // hit at (2, 30) but not at (50, 30).
    if (part & kEditParts && hasFrame && !inside.Contains(point)) return true;
    // Away from the frame the edit parts are dropped, so a click among the controls does not take
    // hold of the macro.
    part &= ~kEditParts;
    return part && SkinableCtrlView::HitTest(part, point, true);
}

// Without a frame a macro cannot be caught by a rectangle.
bool MacroView::IntersectsRect(const TRect& rect) const {
    return mRecord.GetStyle() != kNoFrame && SkinableCtrlView::IntersectsRect(rect);
}

bool MacroView::OnLeftDouble(MouseButtonEventData& mouse) {
    return mRecord.GetStyle() != kNoFrame && HitTest(kSelectPart, {mouse.x, mouse.y}, true) &&
           SkinableCtrlView::OnLeftDouble(mouse);
}
