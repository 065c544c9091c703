/*
 * Adds, removes and wires modules in one structure through commands, with mRecord deciding for the
 * whole object whether they enter the ensemble's history. Without it GetHistory gives null and the
 * same commands run unrecorded.
 */
#include "model/files/StructureEdit.h"

#include "model/graph/ModulCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ModViewData.h"

CommandManager* StructureEdit::GetHistory() const {
    return mRecord ? mStructure->mpEnsemble->mCommandManager : nullptr;
}

bool StructureEdit::HasRoomFor(int32_t modules) const { return mStructure->mNumChildren + modules <= kMaxChildren; }

TSModul* StructureEdit::Add(int32_t type, int32_t leastInputs) const {
    TSModul* added = mStructure->InsertNewChild(type, 0);
    if (!added) return nullptr;
    while (added->mNumInPorts < leastInputs) AppendInput(added);
    // The inputs are appended before this command and without a record, so the history sees one
    // new module with its ports complete.
    RunCommand(std::make_unique<ModulCreateCommand>(added), GetHistory());
    RunCommand(std::make_unique<ShowInVisibleViewsCommand>(added), GetHistory());
    added->AddToOrderedArray(added->mpEnsemble->mSinkModules, added, mRecord);
    return added;
}

void StructureEdit::Remove(TSModul* module) const {
    // The views let go of the module before it is deleted, the reverse of the order in Add.
    RunCommand(std::make_unique<RemoveFromVisibleViewsCommand>(module), GetHistory());
    ModulDeleteCommand::doDelete(module->mpEnsemble, module, mRecord);
}

void StructureEdit::Wire(TOutPort* from, TInPort* to) const {
    if (from) to->Connect(from, mRecord);
}

void StructureEdit::MoveWires(TOutPort* from, TOutPort* to) const {
    // Connecting an input elsewhere takes its wire out of this list, so the loop runs from the
    // end.
    for (int32_t i = from->mNumWires - 1; i >= 0; --i) Wire(to, from->mppDest[i]);
}

void AppendInput(TSModul* module) {
    RunCommand(std::make_unique<PortBlockCreateCommand>(module, module->mNumInPorts, 1, 0, 0), nullptr);
}

void MoveBoxTo(TSModul* module, TPoint place) {
    // Only the corner moves: a box at 10, 20 sent to 50, 60 is shifted by 40, 40 and keeps its
    // size.
    TRect box = module->mpStructView->mRect;
    box.Offset(place - box.GetTopLeft());
    module->mpStructView->SetRect(box, false);
}
