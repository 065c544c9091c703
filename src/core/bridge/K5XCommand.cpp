/*
 * Puts a core cell's gesture into the ensemble's history by replaying its undo group, then telling
 * the cell that new code will come.
 */
#include "core/bridge/K5XCommand.h"

#include <utility>

#include "core/model/Instrument.h"
#include "model/graph/K5XData.h"
#include "model/graph/TSModul.h"

K5XCommand::K5XCommand(TSModul* cell, ZA::SD::UndoGroup* group, const std::string& name)
    : mpCellModule(cell), mCoreUndoGroup(group) {
    SetName(name);
}

void K5XCommand::Do() {
    // The first Do finds the gesture already made; only later ones redo it.
    if (std::exchange(mDoneOnce, true))
        Apply(false);
    else
        TellCell();
}

void K5XCommand::Apply(bool undo) {
    if (ZA::SD::UndoGroup* group = mCoreUndoGroup.Get()) {
        // Held only while the structure changes, and released before TellCell.
        const ZA::SD::CompileLock lock(group->mBuffer.mInstrument);
        group->Apply(undo);
    }
    TellCell();
}

void K5XCommand::TellCell() {
    if (mpCellModule->mpK5XData->IsWaiting()) mpCellModule->RelinkPorts();
    mpCellModule->mpK5XData->ExpectCode();
}

void K5XCommand::Discard() {
    if (mCoreUndoGroup) mCoreUndoGroup.Get()->Remove();
}
