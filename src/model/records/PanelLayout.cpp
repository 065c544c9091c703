/*
 * Keeps the contents of instruments and macros against their margins and sizes macro frames around
 * them. Bounds are measured over the shown records, the controls are moved by their distance from
 * the inner corner, and only then is a frame's size taken, because it depends on the moved
 * positions. Stacks have a size of their own, which their pages take over. The pass over a whole
 * tree works from the innermost holders outwards and skips panels in sight. A scoped object
 * carries a stack's contents along when its margins change.
 */
#include "model/records/PanelLayout.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/records/ControlRect.h"
#include "model/records/CtrlViewDataCommands.h"
#include "model/records/MacroData.h"

template <class Operation>
static void ForControlRecords(const TSModul& holder, int32_t panel, const Operation& operation) {
    for (int32_t i = 0; i < holder.mNumChildren; ++i) {
        const TSModul& child = *holder.mppChild[i];
        // Child instruments are passed over, so they neither count towards the bounds nor move
        // with the controls.
        if (child.mType != ModuleType::kInstrument && child.mpCtrlData) operation(GetPanelRecord(child, panel));
    }
}

// An instrument shows one of its panels.
static bool IsInSight(const TSModul& holder, int32_t panel) {
    const bool isInstrument = holder.mType == ModuleType::kInstrument;
    // An instrument is asked through record 1 whichever panel is meant, as that record's mPanel
    // tells which panel it shows. Other holders are asked through the record of the panel itself.
    const CtrlViewData& record = GetPanelRecord(holder, isInstrument ? 1 : panel);
    return record.mpView && (!isInstrument || record.mPanel == panel);
}

// Those that a window shows, or would show. Of the macros in a stack that is one.
template <class Operation>
static void ForShownRecords(const TSModul& holder, int32_t panel, const Operation& operation) {
    const bool isInSight = IsInSight(holder, panel);
    const auto* const stack = dynamic_cast<const StackedMacroData*>(holder.mpCtrlData);
    const TSModul* const page = stack ? stack->GetSelectedMacro() : nullptr;
    ForControlRecords(holder, panel, [&](CtrlViewData& record) {
        const bool isHiddenPage = stack && record.mpModule->mType == ModuleType::kMacro && record.mpModule != page;
        // In sight, having a view decides. Out of sight IsVisible does, and a stack's unselected
        // macros drop out, while its other controls still count.
        if (isInSight ? record.mpView != nullptr : record.IsVisible() && !isHiddenPage) operation(record);
    });
}

constexpr int32_t kLeastSize = 5;  // of any view

TRect GetContentBounds(const TSModul& holder, int32_t panel) {
    const bool isInSight = IsInSight(holder, panel);
    TRect bounds;
    ForShownRecords(holder, panel, [&](const CtrlViewData& record) {
        TRect rect = isInSight ? record.mRect : GetControlRect(*record.mpModule, panel);
        // A control of 0 by 12 counts as 5 by 12, so a collapsed one still takes up room.
        rect.SetWidth(std::max(rect.GetWidth(), kLeastSize));
        rect.SetHeight(std::max(rect.GetHeight(), kLeastSize));
        bounds.Unite(rect);
    });
    return bounds;
}

// Where its contents begin: on the grid, though a file may hold any borders.
static TPoint GetInnerCorner(const CtrlViewData& frame) { return frame.SnapPoint(frame.GetMargins().GetTopLeft()); }

TPoint MoveToMargins(const TSModul& holder, int32_t panel) {
    const TRect bounds = GetContentBounds(holder, panel);
    const CtrlViewData& frame = GetPanelRecord(holder, panel);
    // With bounds from (20, 12) and an inner corner at (8, 8) the shift is (12, 4): the controls
    // go by (-12, -4), and a holder moved by (12, 4) leaves them where they were on the screen.
    const TPoint shift = bounds.IsEmpty() ? TPoint{} : bounds.GetTopLeft() - GetInnerCorner(frame);
    if (shift != TPoint{})
        ForControlRecords(holder, panel, [&](CtrlViewData& record) {
            record.SetPosition(frame.SnapPoint(record.mRect.GetTopLeft() - shift), true);
        });
    return shift;
}

// A stack has a size of its own, and a page fills it. While they are edited, they show all that exceeds it.
static TPoint GetFrameSize(const TSModul& macro, int32_t panel) {
    const CtrlViewData& frame = GetPanelRecord(macro, panel);
    const TRect margins = frame.GetMargins(), content = GetContentBounds(macro, panel);
    const TPoint around = margins.GetTopLeft() + margins.GetBottomRight();
    const bool isPage = FillsStack(macro);
    // Content of 101 by 50 with margins of 8 on each side gives 16 + 104 = 120 by 16 + 52 = 68.
    if (macro.mType != ModuleType::kStackedMacro && !isPage)
        return around + TPoint{RoundUpTo4(content.GetWidth()), RoundUpTo4(content.GetHeight())};
    const CtrlViewData& stack = isPage ? GetPanelRecord(*macro.mpParent, panel) : frame;
    const TPoint own = TPoint{stack.mCtrlWidth, stack.mCtrlHeight} + (isPage ? TPoint{} : around);
    if (macro.mpInstr->IsProtected()) return own;
    // The bottom right corner is measured from the frame's origin, so the left and top margins are
    // in it already.
    const TPoint all = content.GetBottomRight() + margins.GetBottomRight();
    return {std::max(own.x, all.x), std::max(own.y, all.y)};
}

// The macro needs a parent, whose record supplies the grid that the frame is snapped to.
void FitFrame(const TSModul& macro, int32_t panel) {
    CtrlViewData& frame = GetPanelRecord(macro, panel);
    const CtrlViewData& around = GetPanelRecord(*macro.mpParent, panel);
    TPoint moved;
    if (macro.mType == ModuleType::kStackedMacro) {  // it stays, and what is dragged over its edge comes back alone
        const TPoint corner = frame.GetMargins().GetTopLeft();
        ForShownRecords(macro, panel, [&frame, corner](CtrlViewData& record) {
            const TRect& rect = record.mRect;
            record.SetPosition(frame.SnapPoint({std::max(rect.left, corner.x), std::max(rect.top, corner.y)}), true);
        });
    } else {
        moved = MoveToMargins(macro, panel);
    }
    TRect rect = frame.mRect;
    // A page sits at the stack's inner corner, so this replaces the shift that its contents called
    // for.
    if (FillsStack(macro)) moved = GetInnerCorner(around) - rect.GetTopLeft();
    if (moved != TPoint{}) rect.Offset(around.SnapPoint(rect.GetTopLeft() + moved) - rect.GetTopLeft());
    const TPoint size = GetFrameSize(macro, panel);
    rect.SetWidth(std::max(size.x, kLeastSize));
    rect.SetHeight(std::max(size.y, kLeastSize));
    if (rect != frame.mRect) frame.SetRect(rect, true);
}

static void LayOutInstrument(const TSModul& module, int32_t panel) {
    if (module.IsEnsembleRoot()) return;
    const TPoint shift = MoveToMargins(module, panel);
    CtrlViewData& instrument = GetPanelRecord(module, 1);
    if (instrument.mPanel == panel) instrument.SetPosition(instrument.mRect.GetTopLeft() + shift, false);
}

void LayOutHiddenPanels(const TSModul& tree) {
    // Children come first, since the size of an inner frame enters the bounds of its holder.
    for (int32_t i = 0; i < tree.mNumChildren; ++i) LayOutHiddenPanels(*tree.mppChild[i]);
    if (!tree.mpCtrlData) return;
    const int32_t kind = tree.mpDescriptor->mPanelViewKind;
    for (const int32_t panel : {1, 2}) {
        if (IsInSight(tree, panel)) continue;
        if (kind == kInstrumentView) LayOutInstrument(tree, panel);
        if (kind == kMacroView || kind == kCoreCellView) FitFrame(tree, panel);
    }
}

MarginsChange::MarginsChange(const CtrlViewData& frame) : mFrame(frame), mBefore(frame.GetMargins().GetTopLeft()) {}

// Its view follows when it is laid out.
MarginsChange::~MarginsChange() {
    // A left margin that goes from 4 to 10 gives 6, and the stack's controls move right by that
    // much. The frame must outlive this object, which refers to it until here.
    const TPoint by = mFrame.GetMargins().GetTopLeft() - mBefore;
    if (by == TPoint{} || mFrame.mpModule->mType != ModuleType::kStackedMacro) return;
    ForControlRecords(*mFrame.mpModule, mFrame.mPanel,
                      [by](CtrlViewData& record) { record.SetPosition(record.mRect.GetTopLeft() + by, false); });
}
