#include "model/files/OldControlPlaces.h"

#include <algorithm>
#include <vector>

#include "model/graph/TSModul.h"
#include "model/records/BoxLayout.h"
#include "model/records/ICtrlData.h"
#include "model/records/MacroData.h"

namespace {

std::vector<TSModul*> ListShown(const TSModul& structure, int32_t panel) {
    std::vector<TSModul*> shown(structure.mppChild, structure.mppChild + structure.mNumChildren);
    std::erase_if(shown, [&](TSModul* m) { return m->mType == ModuleType::kInstrument || !m->IsShownOnPanel(panel); });
    return shown;
}

bool LacksPlace(const TSModul& module, int32_t panel) {
    switch (module.mpDescriptor->mPanelViewKind) {
        case kFaderView:
        case kButtonView:
        case kSwitchView:
        case kLampView:
        case kMeterView: return true;
        default:
            return std::ranges::any_of(ListShown(module, panel), [&](TSModul* m) { return LacksPlace(*m, panel); });
    }
}

// With its texts, and generously: no window has measured it yet.
TRect EstimateRect(const TSModul& module, int32_t panel) {
    constexpr int32_t kWidth = 56, kTexts = 40, kBar = 92, kRow = 16, kFrame = 8;
    const CtrlViewData& record = *module.mpCtrlData->GetViewData(panel);
    const int32_t view = module.mpDescriptor->mPanelViewKind;
    TPoint size = {std::max(record.mCtrlWidth + kFrame, kWidth), record.mCtrlHeight + kTexts};
    if (view == kMeterView || (view == kFaderView && record.GetStyle())) {
        const int32_t length = std::max(record.mCtrlWidth, kBar) + kTexts;
        size = record.GetHorizontal() ? TPoint{length + kWidth, kTexts} : TPoint{kWidth, length};
    } else if (view == kFaderView) {
        size = {kWidth, kTexts + 2 * kRow};
    } else if (view == kSwitchView) {
        size = {kWidth + kRow, kTexts + module.mNumInPorts * kRow};
    } else if (view == kMacroView) {
        size = {};
        for (const TSModul* child : ListShown(module, panel)) {
            const TRect inner = EstimateRect(*child, panel);
            size = {std::max(size.x, inner.right + kFrame), std::max(size.y, inner.bottom + kFrame)};
        }
    }
    const TPoint corner = record.mRect.GetTopLeft();
    return {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}

void PlaceOnPanel(const TSModul& structure, int32_t panel) {
    constexpr int32_t kRowWidth = 640;
    const auto* frame = dynamic_cast<const MacroViewData*>(structure.mpCtrlData->GetViewData(panel));
    const TPoint origin = frame ? frame->GetFrameInset() : TPoint{8, 27};  // below an instrument's header
    std::vector<TRect> taken;
    std::vector<TSModul*> waiting;
    for (TSModul* child : ListShown(structure, panel))
        LacksPlace(*child, panel) ? waiting.push_back(child) : taken.push_back(EstimateRect(*child, panel));
    for (const TSModul* child : waiting) {
        TRect rect = EstimateRect(*child, panel);
        rect.Offset(origin - rect.GetTopLeft());
        child->mpCtrlData->GetViewData(panel)->SetPosition(FindFreePlace(rect, taken, kRowWidth), false);
        taken.push_back(EstimateRect(*child, panel));
    }
}

}  // namespace

void PlaceOldControls(TSModul& structure) {
    if (!structure.IsStructureHolder()) return;
    for (int32_t i = 0; i < structure.mNumChildren; ++i) PlaceOldControls(*structure.mppChild[i]);
    for (const int32_t panel : {1, 2}) PlaceOnPanel(structure, panel);
}
