/*
 * Gives free places to old controls that have none, on both panels. It works from the innermost
 * structures outwards, since a macro's size depends on what stands inside it. Within a structure,
 * whatever has a place is noted as taken before the first of the others is fitted in.
 */
#include "model/files/OldControlPlaces.h"

#include <algorithm>
#include <vector>

#include "model/graph/TSModul.h"
#include "model/records/BoxLayout.h"
#include "model/records/ControlRect.h"
#include "model/records/ICtrlData.h"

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
            // A macro lacks a place as soon as one control shown in it does. A display has nothing
            // inside, so the answer for it is no.
            return std::ranges::any_of(ListShown(module, panel), [&](TSModul* m) { return LacksPlace(*m, panel); });
    }
}

void PlaceOnPanel(const TSModul& structure, int32_t panel) {
    constexpr int32_t kRowWidth = 640;
    const TPoint origin = structure.mpCtrlData->GetViewData(panel)->GetMargins().GetTopLeft();
    std::vector<TRect> taken;
    std::vector<TSModul*> waiting;
    for (TSModul* child : ListShown(structure, panel))
        LacksPlace(*child, panel) ? waiting.push_back(child) : taken.push_back(GetControlRect(*child, panel));
    for (const TSModul* child : waiting) {
        TRect rect = GetControlRect(*child, panel);
        // The search starts from the panel's top left corner, inside the margins.
        rect.Offset(origin - rect.GetTopLeft());
        child->mpCtrlData->GetViewData(panel)->SetPosition(FindFreePlace(rect, taken, kRowWidth), false);
        // Asked for again, since the control has moved: the next one must keep clear of its new
        // place.
        taken.push_back(GetControlRect(*child, panel));
    }
}

}  // namespace

void PlaceOldControls(TSModul& structure) {
    if (!structure.IsStructureHolder()) return;
    for (int32_t i = 0; i < structure.mNumChildren; ++i) PlaceOldControls(*structure.mppChild[i]);
    for (const int32_t panel : {1, 2}) PlaceOnPanel(structure, panel);
}
