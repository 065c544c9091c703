#include "model/records/DocumentPlaces.h"

#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/records/DocumentViews.h"
#include "model/records/InstrData.h"
#include "model/records/ModViewData.h"

template <class Operation>
static void ForEachModule(const TSModul& module, const Operation& operation) {
    operation(module);
    for (int32_t i = 0; i < module.mNumChildren; ++i) ForEachModule(*module.mppChild[i], operation);
}

static bool IsInstrument(const TSModul& module) { return module.mType == ModuleType::kInstrument; }

static ModulePlaces GetPlaces(const TSModul& module) {
    ModulePlaces places;
    if (module.mpStructView) places.box = module.mpStructView->mRect.GetTopLeft();
    if (const auto* structure = module.GetStructViewData()) places.structureShift = structure->mContentShift;
    if (!module.mpCtrlData) return places;
    for (int32_t panel = 0; panel < (IsInstrument(module) ? 1 : 2); ++panel)
        places.panels[panel] = module.mpCtrlData->GetViewData(panel + 1)->mRect;
    if (IsInstrument(module)) {
        const auto& data = static_cast<const InstrData&>(*module.mpCtrlData);
        places.cell = {data.mColumn, data.mRow};
        places.panelShift = data.mContentShift;
        places.lastAutomationId = module.mpInstr->mLastAutomationId;
        places.lastSendId = module.mpInstr->mLastSendId;
    }
    return places;
}

DocumentPlaces::DocumentPlaces(const TSModul& root) : mSettings(root) {
    size_t count = 0;
    ForEachModule(root, [&](const TSModul&) { ++count; });
    mEntries.reserve(count);  // growing takes longer than all the rest
    ForEachModule(root, [this](const TSModul& module) { mEntries.push_back({module.mId, GetPlaces(module)}); });
    std::ranges::sort(mEntries, {}, &Entry::moduleId);
}

MovedModules DocumentPlaces::FindMoved(const TSModul& root) const {
    const DocumentPlaces now(root);
    MovedModules moved;
    auto before = mEntries.begin(), after = now.mEntries.begin();
    const auto isNext = [](auto entry, auto end, auto other, auto otherEnd) {
        return entry != end && (other == otherEnd || entry->moduleId <= other->moduleId);
    };
    while (before != mEntries.end() || after != now.mEntries.end()) {
        const bool was = isNext(before, mEntries.end(), after, now.mEntries.end());
        const bool is = isNext(after, now.mEntries.end(), before, mEntries.end());
        MovedModules::Move move = {was ? before->moduleId : after->moduleId, {}, {}};
        if (was) move.before = (before++)->places;
        if (is) move.after = (after++)->places;
        if (move.before != move.after) moved.mMoves.push_back(move);
    }
    return moved;
}

MovedModules DocumentPlaces::FindChanges(const TSModul& root) const {
    MovedModules changes = FindMoved(root);
    changes.mReplaced = mSettings.FindReplaced(root);
    return changes;
}

// ---- Putting back

// Only a window measures a control: its size is put back where no view knows it.
static void PutRecord(CtrlViewData& record, const TRect& from, const TRect& to) {
    if (!record.mpView && from.GetWidth() != to.GetWidth()) record.mRect.SetWidth(to.GetWidth());
    if (!record.mpView && from.GetHeight() != to.GetHeight()) record.mRect.SetHeight(to.GetHeight());
    if (from.GetTopLeft() != to.GetTopLeft()) record.SetPosition(to.GetTopLeft(), true);
}

static void Put(const TSModul& module, const ModulePlaces& from, const ModulePlaces& to) {
    if (module.mpStructView && from.box != to.box) {
        TRect box = module.mpStructView->mRect;
        box.Offset(to.box - box.GetTopLeft());
        module.mpStructView->SetRect(box, true);
    }
    if (from.structureShift != to.structureShift)
        module.GetStructViewData()->mContentShift += to.structureShift - from.structureShift;
    if (!module.mpCtrlData) return;
    if (!IsInstrument(module)) {
        for (int32_t panel = 0; panel < 2; ++panel)
            PutRecord(*module.mpCtrlData->GetViewData(panel + 1), from.panels[panel], to.panels[panel]);
        return;
    }
    // Dragging an instrument is no step: it goes only as far as the step has moved it.
    auto& data = static_cast<InstrData&>(*module.mpCtrlData);
    const TPoint corner = data.mRecords[0].mRect.GetTopLeft();
    data.mRecords[0].SetPosition(corner + to.panels[0].GetTopLeft() - from.panels[0].GetTopLeft(), true);
    data.mContentShift += to.panelShift - from.panelShift;
    module.mpInstr->mLastAutomationId = to.lastAutomationId;
    module.mpInstr->mLastSendId = to.lastSendId;
    if (from.cell == to.cell) return;
    data.mColumn = to.cell.x;
    data.mRow = to.cell.y;
}

void MovedModules::PutBack(const TSModul& root) const {
    mReplaced.GiveBack();
    if (mMoves.empty()) return;
    ForEachModule(root, [&](const TSModul& module) {
        const auto move = std::ranges::lower_bound(mMoves, module.mId, {}, &Move::moduleId);
        if (move == mMoves.end() || move->moduleId != module.mId) return;
        if (move->before) Put(module, move->after.value_or(GetPlaces(module)), *move->before);
    });
}
