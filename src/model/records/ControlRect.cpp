/*
 * Tells how much room a control takes on a panel. A measured rectangle wins; next comes the size
 * from the other panel if both records agree; last an estimate from the kind of view and the
 * record. Estimating a macro asks GetControlRect for its children, so it can go down through the
 * whole tree.
 */
#include "model/records/ControlRect.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/records/CtrlViewData.h"
#include "model/records/ICtrlData.h"

static TPoint EstimateFrameSize(const TSModul& macro, int32_t panel) {
    constexpr TPoint kFrame = {16, 28};
    TRect all;
    for (int32_t i = 0; i < macro.mNumChildren; ++i) {
        const TSModul& child = *macro.mppChild[i];
        // Instruments don't count towards the frame, nor does anything hidden on this panel.
        if (child.mType != ModuleType::kInstrument && child.IsShownOnPanel(panel))
            all.Unite(GetControlRect(child, panel));
    }
    return TPoint{all.GetWidth(), all.GetHeight()} + kFrame;
}

static TPoint EstimateControlSize(const TSModul& module, int32_t panel) {
    constexpr int32_t kWidth = 56, kTexts = 40, kBar = 92, kRow = 16, kEdges = 8;
    const CtrlViewData& record = *module.mpCtrlData->GetViewData(panel);
    // A record width of 0 gives a length of 92 + 40 = 132: 188 by 40 when horizontal, 56 by 132
    // when vertical.
    const int32_t length = std::max(record.mCtrlWidth, kBar) + kTexts;
    const TPoint bar = record.GetHorizontal() ? TPoint{length + kWidth, kTexts} : TPoint{kWidth, length};
    const TPoint display = {std::max(record.mCtrlWidth + kEdges, kWidth), record.mCtrlHeight + kTexts};
    switch (module.mpDescriptor->mPanelViewKind) {
        case kMeterView: return bar;
        case kFaderView: return record.GetStyle() ? bar : TPoint{kWidth, kTexts + 2 * kRow};
        // One row for each input: three make 40 + 48 = 88 high.
        case kSwitchView: return {kWidth + kRow, kTexts + module.mNumInPorts * kRow};
        case kMacroView:  // a stack has a size of its own, whatever is on its pages
            return module.mType == ModuleType::kStackedMacro ? display + TPoint{kEdges, 0}
                                                             : EstimateFrameSize(module, panel);
        default: return module.Has(kHasTable) ? display + TPoint{kRow, kRow} : display;  // scroll bars
    }
}

// Most controls look the same on both panels, of which one may never have been shown.
static TPoint GetSizeOnOtherPanel(const TSModul& module, int32_t panel) {
    const CtrlViewData &record = *module.mpCtrlData->GetViewData(panel),
                       &other = *module.mpCtrlData->GetViewData(3 - panel);
    const bool isAlike = record.mFlags == other.mFlags && record.mCtrlWidth == other.mCtrlWidth &&
                         record.mCtrlHeight == other.mCtrlHeight;
    return isAlike ? TPoint{other.mRect.GetWidth(), other.mRect.GetHeight()} : TPoint{};
}

TRect GetControlRect(const TSModul& module, int32_t panel) {
    const TRect& rect = module.mpCtrlData->GetViewData(panel)->mRect;
    if (!rect.IsEmpty()) return rect;
    TPoint size = GetSizeOnOtherPanel(module, panel);
    // A zero size means that the records differ or that the other panel has no measured size
    // either.
    if (size == TPoint{}) size = EstimateControlSize(module, panel);
    return {rect.left, rect.top, rect.left + size.x, rect.top + size.y};
}
