/*
 * Records where each module of a document stands and later works out what has moved since, so that
 * it can be put back. The DocumentPlaces constructor walks the tree into a list sorted by module
 * id, and FindMoved compares two such lists into a MovedModules, which keeps the places before and
 * after for each module that differs. PutBack then walks the tree again and applies the places
 * before. Modules that the step removed must be in the tree again by then, as PutBack handles only
 * what it finds there.
 */
#include "model/records/DocumentPlaces.h"

#include <algorithm>
#include <set>
#include <utility>

#include "model/graph/ForEachModule.h"
#include "model/instruments/TInstr.h"
#include "model/records/InstrData.h"
#include "model/records/ModViewData.h"

static bool IsInstrument(const TSModul& module) { return module.mType == ModuleType::kInstrument; }

// What a module lacks keeps its default here, so it compares as equal for as long as it is
// missing.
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

DocumentPlaces::DocumentPlaces(const TSModul& root, DrivenSettings settings)
    : mPanelShift(GetPlaces(root).panelShift), mSettings(std::move(settings)), mSelection(root) {
    size_t count = 0;
    ForEachModule(root, [&](const TSModul&) { ++count; });
    mEntries.reserve(count);  // growing takes longer than all the rest
    ForEachModule(root, [this](const TSModul& module) { mEntries.push_back({module.mId, GetPlaces(module)}); });
    // FindMoved goes through two of these lists side by side, which works only in the order of the
    // ids.
    std::ranges::sort(mEntries, {}, &Entry::moduleId);
}

// Settings take longer, and the sound may be waiting.
MovedModules DocumentPlaces::FindMoved(const TSModul& root) const { return FindMoved(DocumentPlaces(root, {})); }

MovedModules DocumentPlaces::FindMoved(const DocumentPlaces& now) const {
    MovedModules moved;
    moved.mShiftBefore = mPanelShift;
    moved.mShiftAfter = now.mPanelShift;
    bool hasNewRows = false;
    auto before = mEntries.begin(), after = now.mEntries.begin();
    // With equal ids both sides are next and advance together; otherwise only the smaller id does.
    // Ids 3, 5 before and 3, 7 after give 3 on both sides, then 5 as removed, then 7 as new.
    const auto isNext = [](auto entry, auto end, auto other, auto otherEnd) {
        return entry != end && (other == otherEnd || entry->moduleId <= other->moduleId);
    };
    while (before != mEntries.end() || after != now.mEntries.end()) {
        const bool was = isNext(before, mEntries.end(), after, now.mEntries.end());
        const bool is = isNext(after, now.mEntries.end(), before, mEntries.end());
        MovedModules::Move move = {was ? before->moduleId : after->moduleId, {}, {}};
        if (was) move.before = (before++)->places;
        if (is) move.after = (after++)->places;
        if (was && is && move.after->cell.y >= 0) moved.mCells.emplace_back(move.moduleId, move.after->cell);
        hasNewRows |= (was ? move.before->cell : kNoCell) != (is ? move.after->cell : kNoCell);
        // Pushed in the order of the ids, which the binary search in FindMove relies on.
        if (move.before != move.after) moved.mMoves.push_back(move);
    }
    // Without a changed cell the list stays empty, and IsRearranged answers false at once.
    if (!hasNewRows) moved.mCells = {};
    if (now.mSelection != mSelection) moved.mSelection = mSelection;
    return moved;
}

MovedModules DocumentPlaces::FindChanges(const TSModul& root) const {
    const DocumentPlaces now(root);
    MovedModules changes = FindMoved(now);
    changes.mSettings = mSettings.FindChanges(now.mSettings);
    return changes;
}

// ---- Putting back

// Only a window measures a control: its size is put back where no view knows it.
static void PutRecord(CtrlViewData& record, const TRect& from, const TRect& to) {
    // Only what differs between the two places is touched, so a control that the step left alone
    // keeps what it has got since.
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
    // The difference is added instead of the old value, so scrolling since the step survives: 10
    // before, 30 after and 35 now give 15.
    if (from.structureShift != to.structureShift)
        module.GetStructViewData()->mContentShift += to.structureShift - from.structureShift;
    for (int32_t panel = 0; module.mpCtrlData && !IsInstrument(module) && panel < 2; ++panel)
        PutRecord(*module.mpCtrlData->GetViewData(panel + 1), from.panels[panel], to.panels[panel]);
}

const MovedModules::Move* MovedModules::FindMove(const TSModul& module) const {
    const auto move = std::ranges::lower_bound(mMoves, module.mId, {}, &Move::moduleId);
    return move != mMoves.end() && move->moduleId == module.mId ? &*move : nullptr;
}

// Compares the cells of now with those that the step left. Instruments that the step removed are
// not counted, though they may be back already. Both lists must be in the order of the ids to
// compare as equal.
bool MovedModules::IsRearranged(const TSModul& root) const {
    if (mCells.empty()) return false;
    Cells cells;
    ForEachModule(root, [&](const TSModul& module) {
        const Move* const move = FindMove(module);
        const TPoint cell = GetPlaces(module).cell;
        if (cell.y >= 0 && (!move || move->after)) cells.emplace_back(module.mId, cell);
    });
    std::ranges::sort(cells, {}, &Cells::value_type::first);
    return cells != mCells;
}

// Instruments that have been rearranged since the step make room for rows that come back whole.
void MovedModules::InsertRows(const TSModul& root) const {
    // The rows whose first instrument the step removed, numbered as before the step.
    std::set<int32_t> rows;
    for (const Move& move : mMoves)
        if (move.before && !move.after && move.before->cell.x == 0) rows.insert(move.before->cell.y);
    for (const Move& move : mMoves)
        if (move.before && move.after) rows.erase(move.before->cell.y);  // what stays behind has moved up in its row
    // Ascending order matters, as each row counts on those above it being there again. If rows 1
    // and 3 of five went, the others now have 0, 1, 2; inserting 1 and then 3 gives 0, 2, 4. The
    // other way round, the last one would end in row 3.
    for (const int32_t row : rows)
        ForEachModule(root, [&](const TSModul& module) {
            if (!IsInstrument(module)) return;
            const Move* const move = FindMove(module);
            auto& data = static_cast<InstrData&>(*module.mpCtrlData);
            if (data.mRow >= row && (!move || move->after)) ++data.mRow;
        });
}

// One that the user has dragged since the step stays where it is, and so do all in their rows.
void MovedModules::PutInstrument(const TSModul& module, const Move& move, TPoint shifted, bool isRearranged) const {
    auto& data = static_cast<InstrData&>(*module.mpCtrlData);
    const ModulePlaces& to = *move.before;
    const TPoint corner = data.mRecords[0].mRect.GetTopLeft();
    // Untouched means standing where the step left it, moved only by the panel's shift since then.
    // With a panel shift of 0 before, 20 after and 25 now, shifted is 5: one that the step moved
    // from 100 to 120 is expected at 125 and goes to 105, while one dragged to 200 goes to 180 and
    // so keeps its place relative to the others.
    const bool isDragged = move.after && corner != move.after->panels[0].GetTopLeft() + shifted;
    data.mRecords[0].SetPosition(isDragged ? corner + mShiftBefore - mShiftAfter : to.panels[0].GetTopLeft() + shifted,
                                 true);
    // One that comes back gets its old cell in any case. Others get theirs only if the step
    // changed it and the rows are still as the step left them.
    if (!move.after || (move.after->cell != to.cell && !isRearranged)) {
        data.mColumn = to.cell.x;
        data.mRow = to.cell.y;
    }
    if (move.after) data.mContentShift += to.panelShift - move.after->panelShift;
    module.mpInstr->mLastAutomationId = to.lastAutomationId;
    module.mpInstr->mLastSendId = to.lastSendId;
}

void MovedModules::PutBack(const TSModul& root) const {
    if (mMoves.empty()) return;
    // Read before the walk, because PutInstrument changes mContentShift.
    const TPoint shifted = GetPlaces(root).panelShift - mShiftAfter;
    const bool isRearranged = IsRearranged(root);
    if (isRearranged) InsertRows(root);
    ForEachModule(root, [&](const TSModul& module) {
        const Move* const move = FindMove(module);
        // Modules that the step did not touch, or that it created, have nothing to go back to.
        if (!move || !move->before) return;
        Put(module, move->after.value_or(GetPlaces(module)), *move->before);
        if (module.mpCtrlData && IsInstrument(module)) PutInstrument(module, *move, shifted, isRearranged);
    });
}
