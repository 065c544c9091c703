/*
 * Moves modules to their old or new places for undo and redo, in the structure or on a panel. Each
 * entry holds both positions, and one common offset tells how far the whole view was shifted
 * during the move. Apply first undoes or repeats that shift for everything in the holder and then
 * places the moved modules absolutely, so the shift does not count twice for them.
 */
#include "model/graph/ModulMoveCommand.h"

#include "model/graph/TSModul.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"

void ModulMoveCommand::AddModule(TSModul* module, ViewKind kind, int32_t panel, const TPoint& oldPosition) {
    mEntries.push_back({module, oldPosition, {}, kind, panel, false});
}

// Only the first entry of a module gets the position, and a module that was not added is ignored.
void ModulMoveCommand::SetNewPosition(TSModul* module, const TPoint& position) {
    for (Entry& entry : mEntries) {
        if (entry.mpModule != module) continue;
        entry.mNew = position;
        entry.mNewIsSet = true;
        return;
    }
}

void ModulMoveCommand::AddOffset(int32_t x, int32_t y) { mOffset += {x, y}; }

// Everything else in the view goes back, or forward, by what the view was shifted.
static void ShiftContents(TSModul* holder, ModulMoveCommand::ViewKind kind, int32_t panel, const TPoint& by) {
    if (kind == ModulMoveCommand::kPanelView) {
        OffsetChildPanelPositions(holder, panel, by);
        if (!holder->IsMacro() || !holder->mpCtrlData) return;
        CtrlViewData* frame = holder->mpCtrlData->GetViewData(panel);
        // The frame goes against its contents: if they move by +10, its corner moves by -10.
        frame->SetPosition(frame->mRect.GetTopLeft() - by, true);
        return;
    }
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        if (!holder->mppChild[i]->mpStructView) continue;
        TRect box = holder->mppChild[i]->mpStructView->mRect;
        box.Offset(by);
        holder->mppChild[i]->mpStructView->SetRect(box, true);
    }
}

void ModulMoveCommand::Apply(bool useOldPositions) {
    // After a recorded offset of (10, 0), an undo shifts the contents by +10 and a redo by -10.
    const TPoint shift = useOldPositions ? mOffset : TPoint{} - mOffset;
    bool shifted = shift == TPoint{};
    for (const Entry& entry : mEntries) {
        TSModul* holder = entry.mpModule->mpParent;
        if (!shifted && holder) ShiftContents(holder, entry.mKind, entry.mPanel, shift);
        // The shift is applied once, through the holder of the first entry, so all entries are
        // expected to share one view.
        shifted = true;
        const TPoint position = useOldPositions ? entry.mOld : entry.mNew;
        if (entry.mKind == kPanelView) {
            if (entry.mpModule->mpCtrlData)
                entry.mpModule->mpCtrlData->GetViewData(entry.mPanel)->SetPosition(position, true);
        } else if (ModViewData* view = entry.mpModule->mpStructView) {
            TRect box = view->mRect;
            // Moves by the difference to the present corner, which keeps the size: from 30 to 50
            // the box shifts by 20.
            box.Offset(position - box.GetTopLeft());
            view->SetRect(box, true);
        }
    }
}

// Takes over entries and offset, so the redo needs nothing more from the move it was made from.
ModulMoveRedoCommand::ModulMoveRedoCommand(const ModulMoveCommand& move) {
    mEntries = move.GetEntries();
    mOffset = move.GetOffset();
}
