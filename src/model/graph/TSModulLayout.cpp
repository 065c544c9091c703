// Automatic layout of panels and structures.

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/CtrlViewDataCommands.h"
#include "model/records/InstrData.h"
#include "model/records/ModViewData.h"

// Puts instrument panels into a grid, moves the boxes of a structure up to its corner and fills an
// empty panel from the other one. The grid pass walks the tree from this module, reads each
// instrument's stored place and writes the resulting row and column into its record. Structure
// boxes are shifted as a group, level by level down the tree. The panel copy works on one
// instrument or macro and does not descend by itself.
void TSModul::CollectShownInstruments(std::vector<TSModul*>& list) {
    if (mType == ModuleType::kInstrument && IsShownOnPanel(1)) list.push_back(this);
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->CollectShownInstruments(list);
}

// Panels of instruments stand in rows: what lies within 40 pixels of a row's top belongs to it, from left to right.
void TSModul::GridOrderInstrumentPanels() {
    if (!mpEnsemble->IsAutomaticLayout()) return;
    std::vector<TSModul*> instruments;
    CollectShownInstruments(instruments);
    // Old documents keep an instrument's place in the ensemble in its second record.
    const auto place = [](const TSModul* module) { return module->mpCtrlData->GetViewData(2)->mRect.GetTopLeft(); };

    struct Row {
        int32_t top;
        std::vector<TSModul*> members;
    };
    constexpr int32_t kReach = 40;
    // Rows stay sorted by top, and a row keeps the top of its first member. With a top of 100, a
    // panel at 60 joins, while 59 opens a row before it and 140 one after it. Where two rows reach
    // a panel, the upper one takes it.
    std::vector<Row> rows;
    for (TSModul* module : instruments) {
        const TPoint at = place(module);
        auto row = std::find_if(rows.begin(), rows.end(),
                                [&](const Row& r) { return at.y >= r.top - kReach && at.y < r.top + kReach; });
        if (row == rows.end()) {
            const auto below =
                std::find_if(rows.begin(), rows.end(), [&](const Row& r) { return r.top > at.y + kReach; });
            rows.insert(below, Row{at.y, {module}});
            continue;
        }
        // On equal x the newcomer goes before the member already there.
        const auto right = std::find_if(row->members.begin(), row->members.end(),
                                        [&](const TSModul* m) { return place(m).x >= at.x; });
        row->members.insert(right, module);
    }
    for (size_t r = 0; r < rows.size(); ++r) {
        for (size_t c = 0; c < rows[r].members.size(); ++c) {
            auto* data = static_cast<InstrData*>(rows[r].members[c]->mpCtrlData);
            data->mColumn = static_cast<int32_t>(c);
            data->mRow = static_cast<int32_t>(r);
        }
    }
}

void TSModul::NormalizeStructurePositions() {
    if (!IsStructureHolder()) return;
    // The two minima may come from different boxes. Lefts 100 and 250 with tops 40 and 20 give the
    // corner (100, 20), so everything moves by (-92, -12). Without a visible box the extreme
    // values stay, but then nothing is moved either.
    TPoint corner{INT32_MAX, INT32_MAX};
    const auto forBoxes = [&](const auto& operation) {
        for (int32_t i = 0; i < mNumChildren; ++i)
            if (mppChild[i]->mpStructView && mppChild[i]->mpStructView->mVisible) operation(*mppChild[i]->mpStructView);
    };
    forBoxes([&](const ModViewData& box) {
        corner = {std::min(corner.x, box.mRect.left), std::min(corner.y, box.mRect.top)};
    });
    forBoxes([&](ModViewData& box) {
        TRect rect = box.mRect;
        rect.Offset(TPoint{8, 8} - corner);
        box.SetRect(rect, true);
    });
    for (int32_t i = 0; i < mNumChildren; ++i) mppChild[i]->NormalizeStructurePositions();
}

// What has its controls on one panel only gets them on the other too.
void TSModul::MirrorOneSidedPanels() {
    if (!mpCtrlData || (mType != ModuleType::kInstrument && mType != ModuleType::kMacro)) return;
    bool has[3] = {};
    for (int32_t panel = 1; panel <= 2; ++panel)
        for (int32_t i = 0; i < mNumChildren && !has[panel]; ++i) has[panel] = mppChild[i]->HasControlOnPanel(panel);
    if (has[1] == has[2]) return;
    const int32_t from = has[1] ? 1 : 2, to = 3 - from;
    // An instrument's own records stay untouched here: the second one holds the place that the
    // grid pass reads.
    if (mType == ModuleType::kMacro) CopyViewData(*mpCtrlData->GetViewData(to), *mpCtrlData->GetViewData(from), true);
    CopyChildPanelLayouts(this, from, to, false);
}
