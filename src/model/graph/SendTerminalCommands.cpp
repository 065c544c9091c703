/*
 * Undoable commands that keep the entry lists of Receives in step with the Sends of their
 * instrument, and two more for the panel layout and the snapshot master. Enqueue and dequeue share
 * one pair of add and remove steps. The dequeue command also leans on its base class, which saves
 * the Receive's value and snapshots so that they can be put back with the entry.
 */
#include "model/graph/SendTerminalCommands.h"

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/DocumentViews.h"
#include "model/records/ReceiveTerminalCtrlData.h"

EnQueueSendTerminalCommand::EnQueueSendTerminalCommand(TSModul* receive, TSModul* send, int32_t index, int32_t use)
    : SnapShotHelperCommand(receive, "EnQueue Send Terminal"), mpSend(send), mEntryIndex(index), mEntryUse(use) {}

void EnQueueSendTerminalCommand::Add() { mpModule->AddReceiveEntry(mpSend, mEntryIndex, mEntryUse); }
void EnQueueSendTerminalCommand::Remove() { mpModule->RemoveReceiveEntry(mpSend); }

void ConnectSendsAndReceives(TSModul* module) {
    TInstr& instrument = *module->mpInstr;
    if (module->mType == ModuleType::kSend) {
        // AddSend has to come first, because the index passed below is the count less one: when
        // the count has become 3, each Receive gets the entry with index 2.
        instrument.AddSend(module);
        for (TSModul* receive : instrument.mReceives)
            module->mpEnsemble->mCommandManager->Execute(
                new EnQueueSendTerminalCommand(receive, module, instrument.CountSends() - 1, true));
    } else if (module->mType == ModuleType::kReceive) {
        instrument.AddReceive(module);
        instrument.OfferSendsToReceive(module);
    }
}

// Index and use are read while the entry still exists, so that Undo can put it back as it was. If
// the Receive has no list or no entry of that name, the index stays -1 and both Do and Undo do
// nothing.
DeQueueSendTerminalCommand::DeQueueSendTerminalCommand(TSModul* receive, TSModul* send)
    : EnQueueSendTerminalCommand(receive, send, -1, 1) {
    mName = "DeQueue Send Terminal";
    const ReceiveTerminalCtrlData* data = EntriesOf(receive);
    if (!data || !data->HasEntryNamed(send->mName)) return;
    mEntryIndex = data->FindEntryByName(send->mName);
    mEntryUse = data->GetEntryUse(mEntryIndex);
}

void DeQueueSendTerminalCommand::Do() {
    if (mEntryIndex >= 0) Remove();
}

void DeQueueSendTerminalCommand::Undo() {
    if (mEntryIndex < 0) return;
    // The entry must be back before Restore runs, since the saved position refers to the list that
    // contains it.
    Add();
    Restore();
}

// The old label and a copy of the list of Receives are taken here, so Do and Undo walk the same
// modules.
RenameSendTerminalLabelCommand::RenameSendTerminalLabelCommand(TSModul* send, const TStr& label)
    : BaseCommand("Rename send-label"),
      mOldLabel(send->mName),
      mNewLabel(label),
      mpSend(send),
      mReceives(send->mpInstr->mReceives) {}

// Entries are found by the label they still carry, so Undo passes the two labels swapped. A
// Receive's chosen name is stored apart from its list and is compared separately.
void RenameSendTerminalLabelCommand::Rename(const TStr& from, const TStr& to) {
    for (TSModul* receive : mReceives) {
        ReceiveTerminalCtrlData* data = EntriesOf(receive);
        if (data && data->HasEntryNamed(from)) data->SetEntryName(data->FindEntryByName(from), to);
        if (receive->mSendName == from.Text()) receive->mSendName = to.Text();
    }
    mpSend->mName = to;
    mpSend->RefreshStructView(kRefreshAll);
    mpSend->mpInstr->RefreshReceiveViews();
}

AutomaticLayoutCommand::AutomaticLayoutCommand(TEnsemble* ensemble, bool on)
    : BaseCommand("Automatic Layout"), mpEnsemble(ensemble), mOn(on) {}

void AutomaticLayoutCommand::Set(bool on) {
    mpEnsemble->SetAutomaticLayout(on);
    mpEnsemble->MarkChanged();
    GetDocumentViews().RebuildPanelLayout(*mpEnsemble, mScroll);
    mpEnsemble->mApp->RefreshPanelsets();
    mpEnsemble->mApp->RefreshProperties();
}

SnapMasterCommand::SnapMasterCommand(TInstr* instrument)
    : BaseCommand("Set Snapshot Master"),
      mpInstrument(instrument),
      mpPrevious(instrument->mEnsemble->mApp->GetTargetInstrument()),
      mpApp(instrument->mEnsemble->mApp) {}

void SnapMasterCommand::Set(TInstr* instrument) {
    // Nothing changes here when the target is already right, and the host isn't notified.
    if (mpApp->GetTargetInstrument() == instrument) return;
    mpApp->SetSnapMasterInstrument(instrument);
    mpApp->NotifyHostProgramsChanged();
}
