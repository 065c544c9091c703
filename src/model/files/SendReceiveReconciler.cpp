/*
 * Makes the names and lists of Sends and Receives agree after modules were inserted into a
 * structure. CollectInserted gathers the new terminals, Choose separates them from the existing
 * ones and settles which Sends the new Receives follow, Reconcile drops, renames and adds entries,
 * and ConnectExistingSends brings the feeding connections up to date. The calls need this order,
 * because each works on the lists and the decision that the earlier ones left behind.
 */
#include "model/files/SendReceiveReconciler.h"

#include <algorithm>

#include "gp/Messages.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "tools/TMessageText.h"

static bool HasNamed(const std::vector<TSModul*>& sends, const std::string& name) {
    return std::any_of(sends.begin(), sends.end(), [&](const TSModul* send) { return send->mName.Text() == name; });
}

void SendReceiveReconciler::CollectInserted(TSModul* module, int32_t firstChild) {
    // Children before firstChild were there already. Deeper levels start at 0, since everything
    // inside an inserted macro is new.
    for (int32_t i = firstChild; i < module->mNumChildren; ++i) {
        TSModul* child = module->mppChild[i];
        if (child->mType == ModuleType::kReceive) mInsertedReceives.push_back(child);
        if (child->mType == ModuleType::kSend) mInsertedSends.push_back(child);
        if (child->mType != ModuleType::kInstrument) CollectInserted(child, 0);
    }
}

void SendReceiveReconciler::Choose() {
    if (mInsertedReceives.empty() && mInsertedSends.empty()) return;
    TInstr* instrument = mpStructure->mpInstr;
    const auto isNew = [](const std::vector<TSModul*>& list, TSModul* m) {
        return std::find(list.begin(), list.end(), m) != list.end();
    };
    // The instrument's lists can hold the inserted terminals already, so those are left out here.
    for (TSModul* receive : instrument->mReceives)
        if (!isNew(mInsertedReceives, receive)) mExistingReceives.push_back(receive);
    for (const auto& [id, send] : instrument->mSendMap)
        if (!isNew(mInsertedSends, send)) mExistingSends.push_back(send);

    if (!mInsertedReceives.empty()) {
        // Without inserted Sends the new Receives can follow only existing ones. If there are
        // inserted Sends but no existing ones, the flag stays false and nobody is asked.
        mAdaptToExisting = mInsertedSends.empty();
        if (!mInsertedSends.empty() && !mExistingSends.empty()) {
            const TStr text = TStr::ConstructFormatted(
                "The Modules inserted by this %s command contain %d Receive- and %d Send-Terminal(s).\n"
                "If the Receive-Terminal(s) should be adapted to the inserted Send-Terminal(s), choose \"Yes\".\n"
                "Otherwise, they will be adapted to the Send-Terminal(s) which existed before your command.",
                mpStructure->mpEnsemble->mPasteTarget ? "Paste" : "Read Macro",
                static_cast<int>(mInsertedReceives.size()), static_cast<int>(mInsertedSends.size()));
            mAdaptToExisting = ShowTextMessage(text, kButtonsYesNo) == kButtonNo;
        }
    }
}

void SendReceiveReconciler::Reconcile() {
    if (mInsertedReceives.empty() && mInsertedSends.empty()) return;
    TInstr* instrument = mpStructure->mpInstr;
    // Entries are matched by name, so pruning comes while the inserted Sends still have the names
    // their Receives know. OfferSends comes after the renaming, so that new entries carry the
    // final names.
    PruneReceiveEntries();
    RenameClashingSends();
    OfferSends();
    if (!mInsertedSends.empty()) instrument->RebuildSendList();
    if (!mInsertedReceives.empty()) instrument->RebuildReceiveList();
}

// Feeding connections start at outputs, and those behind the old Sends know nothing of the new inputs yet.
void SendReceiveReconciler::ConnectExistingSends() {
    const TEnsemble& ensemble = *mpStructure->mpEnsemble;
    // Needed only where new Receives follow old Sends. The walk starts at the output of the
    // Receive, finds the real outputs behind it and lets them list the new inputs.
    if (!ensemble.mLegacyModeOff || !mAdaptToExisting) return;
    for (TSModul* receive : mInsertedReceives)
        receive->mppOutPort[0]->UpdateFeedingConnections(ensemble.mCommandManager);
}

void SendReceiveReconciler::PruneReceiveEntries() {
    const std::vector<TSModul*>& chosen = mAdaptToExisting ? mExistingSends : mInsertedSends;
    for (TSModul* receive : mInsertedReceives) {
        ReceiveTerminalCtrlData& entries = *EntriesOf(receive);
        // Goes backwards, because removing an entry moves the later ones down.
        for (int32_t i = entries.CountSends() - 1; i >= 0; --i) {
            if (HasNamed(chosen, entries.GetSendName(i).Text())) continue;
            // Position and rank must be taken while the entry still exists; the count handed on
            // below is the one after its removal.
            const int32_t position = receive->GetValuePosition();
            int32_t rank = 0;
            const bool active = entries.GetActiveRank(i, rank);
            entries.RemoveEntry(i);
            if (active) receive->ShiftSwitchPosition(position, rank, entries.CountActiveEntries(), false, false);
        }
    }
}

void SendReceiveReconciler::RenameClashingSends() {
    const TInstr* instrument = mpStructure->mpInstr;
    for (TSModul* send : mInsertedSends) {
        const std::string old = send->mName.Text();
        if (!HasNamed(mExistingSends, old)) continue;
        // The new name must be free in both lists. If NewSendName gives "Bus 2" and another
        // inserted Send has that name, it becomes "Bus 2 1".
        std::string name = instrument->NewSendName(old);
        while (HasNamed(mInsertedSends, name) || HasNamed(mExistingSends, name)) name += " 1";
        for (TSModul* receive : mInsertedReceives) {
            ReceiveTerminalCtrlData& entries = *EntriesOf(receive);
            // Receives that follow the existing Sends mean the existing one by the old name, so
            // their entries must keep it.
            if (mAdaptToExisting) break;
            if (entries.HasEntryNamed(old)) entries.SetEntryName(entries.FindEntryByName(old), name);
            if (receive->mSendName == old) receive->mSendName = name;
        }
        send->mName = name;
    }
}

// Every Receive lists every Send; those new to it are not in use yet.
void SendReceiveReconciler::OfferSends() {
    // Receives that were there before are changed by commands, so the history can take it back.
    // The inserted ones below are edited directly.
    CommandManager& manager = *mpStructure->mpEnsemble->mCommandManager;
    for (TSModul* send : mInsertedSends)
        for (TSModul* receive : mExistingReceives)
            if (!EntriesOf(receive)->HasEntryNamed(send->mName))
                manager.Execute(new EnQueueSendTerminalCommand(receive, send, EntriesOf(receive)->CountSends(), 0));
    for (TSModul* receive : mInsertedReceives) {
        ReceiveTerminalCtrlData& entries = *EntriesOf(receive);
        for (TSModul* send : mExistingSends) {
            if (entries.HasEntryNamed(send->mName)) continue;
            entries.InsertEntry(entries.CountSends(), 0, send->mName);
            // Pruning may have removed this Send's entry while the Receive still names it as its
            // choice. The new entry isn't in use, so the choice is reset.
            if (receive->mSendName == send->mName.Text()) receive->mSendName = "Off";
        }
        for (TSModul* send : mInsertedSends) entries.InsertEntry(entries.CountSends(), 0, send->mName);
    }
}
