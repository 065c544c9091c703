/*
 * Changes the peer lists of connection ends through commands that can be undone, and rebuilds
 * those lists from the ids of a tree that was read. A link stands in the lists of both its ends,
 * and a command touches one of them, so ConnectParams and DisconnectParams run two. For writing,
 * NumberInternalConnections has to number the ends before Write stores the ids of the peers. For
 * reading, Read only collects ids, and ResolvePeers turns them into pointers once the other ends
 * are there.
 */
#include "model/parameters/SrcVarConnection.h"

#include "model/graph/MidiSources.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/ListCommands.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "tools/TInOut.h"

// Values travel along the connections on the audio thread too: every change of a list holds the ensemble's lock.

namespace {

// Keeps a plain pointer to the end, which must exist for as long as the command can be done or
// undone.
class ConnectionBaseCommand : public BaseCommand {
protected:
    ConnectionBaseCommand(SrcVarConnection* end, const char* name) : BaseCommand(name), mEnd(end) {}
    // Callers keep the result in a local variable, so that the lock covers the change of the list
    // and the release of keys after it.
    EnsembleLock Lock() const { return {*mEnd->owner->module->mpEnsemble, kGuiContext}; }
    // Who has been left by a sender doesn't hear its keys, pedals and buttons come up.
    void ReleaseKeysOf(const SrcVarConnection& sender) const {
        TSrcVar& owner = *mEnd->owner;
        TInstr* const instrument = owner.module->mpInstr;
        // Only a receiving end has anything to let go. When both ends of a link are removed, the
        // command on the sending side therefore stops here and the release happens once.
        if (owner.receiver != mEnd) return;
        if (owner.module->mType == ModuleType::kInstrument)
            instrument->ReleaseKeysFrom(sender.owner->module->mpInstr, kGuiContext);
        else if (owner.module->mType == ModuleType::kButton && owner.IsHeldDown() && !TInstr::IsPressed(&owner))
            ReleaseControl(owner, kGuiContext);
        else if (const auto end = owner.module->mpEnsemble->mSentNotes.FindEnd(*sender.owner->module))
            owner.FollowEnd(*end, kGuiContext);
    }

    SrcVarConnection* mEnd;
};

class AddConnectionCommand : public ConnectionBaseCommand {
public:
    AddConnectionCommand(SrcVarConnection* end, SrcVarConnection* peer)
        : AddConnectionCommand(end, peer, "Add Connection") {}
    void Do() override {
        EnsembleLock lock = Lock();
        mPeer.Insert();
    }
    void Undo() override {
        EnsembleLock lock = Lock();
        mPeer.Remove();
        ReleaseKeysOf(*mPeer.item);
    }

protected:
    // The position noted is the length of the list, so a new peer goes to the end: with two peers
    // it gets index 2.
    AddConnectionCommand(SrcVarConnection* end, SrcVarConnection* peer, const char* name)
        : ConnectionBaseCommand(end, name), mPeer{&end->peers, peer, end->peers.size()} {}

    ListedItem<SrcVarConnection> mPeer;
};

class RemoveConnectionCommand : public AddConnectionCommand {
public:
    RemoveConnectionCommand(SrcVarConnection* end, SrcVarConnection* peer)
        : AddConnectionCommand(end, peer, "Remove Connection") {}
    void Do() override {
        EnsembleLock lock = Lock();
        // The inherited constructor noted the end of the list, which isn't where an existing peer
        // stands. Its real place must be found before the removal, and Undo then puts it back
        // there.
        mPeer.PointAtFirst();
        // Remembers whether the peer was listed at all; otherwise Undo would create a link that
        // never existed.
        mRemoved = mPeer.Remove();
        ReleaseKeysOf(*mPeer.item);
    }
    void Undo() override {
        // Takes no lock here because the Do of the base class takes it.
        if (mRemoved) AddConnectionCommand::Do();
    }

private:
    bool mRemoved = false;
};

// Empties the list of one end and leaves the lists of its peers alone, so these have to drop the
// end by commands of their own.
class ResetConnectionCommand : public ConnectionBaseCommand {
public:
    explicit ResetConnectionCommand(SrcVarConnection* end)
        : ConnectionBaseCommand(end, "Reset Connection"), mPeers(end->peers) {}
    void Do() override {
        EnsembleLock lock = Lock();
        mEnd->peers.clear();
        mEnd->peerIds.clear();
        // Runs over the copy made at construction, as the list itself is empty by now.
        for (const SrcVarConnection* peer : mPeers) ReleaseKeysOf(*peer);
    }
    void Undo() override {
        EnsembleLock lock = Lock();
        mEnd->peers = mPeers;
    }

private:
    std::vector<SrcVarConnection*> mPeers;
};

}  // namespace

void SrcVarConnection::AddPeer(SrcVarConnection* peer, bool undo) {
    RunCommand(std::make_unique<AddConnectionCommand>(this, peer), owner->GetCommandManager(undo));
}

void SrcVarConnection::RemovePeer(SrcVarConnection* peer, bool undo) {
    RunCommand(std::make_unique<RemoveConnectionCommand>(this, peer), owner->GetCommandManager(undo));
}

void SrcVarConnection::ResetPeers(bool undo) {
    RunCommand(std::make_unique<ResetConnectionCommand>(this), owner->GetCommandManager(undo));
}

// Old records keep both sides of a connection at one of its ends. In others it counts only when each end names the
// other: an end that its peer doesn't know of would not be told when that one goes.
void SrcVarConnection::ResolvePeers(const std::vector<SrcVarConnection*>& ends, bool undo) {
    // Example: this end has id 7 and names 4. In a newer record the end numbered 4 must name 7 as
    // well, and then only this side is added; the other side follows when that end resolves its
    // own ids. In an old record ConnectParams adds both sides at once, with the end that was found
    // as the sender.
    for (const int32_t peerId : peerIds) {
        for (SrcVarConnection* end : ends) {
            if (end->id != peerId) continue;
            if (recordVersion <= 1)
                ConnectParams(end->owner, owner, undo);
            else if (end->recordVersion > 1 && std::count(end->peerIds.begin(), end->peerIds.end(), id))
                AddPeer(end, undo);
        }
    }
}

void SrcVarConnection::Read(TInOut& stream) {
    peers.clear();
    peerIds.clear();
    recordVersion = 0;
    stream.ReadInt32(recordVersion);
    // A version of 0 or less stands for a record without further fields, and the end stays without
    // peers.
    if (recordVersion <= 0) return;
    // Records of version 1 hold no id of their own, so the id keeps the value it had.
    if (recordVersion > 1) stream.ReadInt32(id);
    const int32_t count = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
    for (int32_t i = 0; i < count; ++i) {
        int32_t peerId = 0;
        stream.ReadInt32(peerId);
        AddPeerId(peerId);
    }
}

// Keeps the order of first appearance: 3, 5, 3 becomes 3, 5. A doubled id would otherwise be
// resolved twice and link the same pair twice.
void SrcVarConnection::AddPeerId(int32_t peerId) {
    if (std::find(peerIds.begin(), peerIds.end(), peerId) == peerIds.end()) peerIds.push_back(peerId);
}

// The peers' ids are taken from the peers as they are now, so the whole tree must be numbered
// beforehand; an end that never got a number is written as -1.
void SrcVarConnection::Write(TInOut& stream) const {
    stream.WriteInt32(GetVersion()).WriteInt32(id).WriteInt32(static_cast<int32_t>(peers.size()));
    for (const SrcVarConnection* peer : peers) stream.WriteInt32(peer->id);
}

void ConnectParams(TSrcVar* sender, TSrcVar* receiver, bool undo) {
    // Both ends are checked before either list is touched, so no link is made on one side only.
    if (!sender->sender || !receiver->receiver) return;
    sender->sender->AddPeer(receiver->receiver, undo);
    receiver->receiver->AddPeer(sender->sender, undo);
}

void DisconnectParams(TSrcVar* sender, TSrcVar* receiver, bool undo) {
    if (!sender->sender || !receiver->receiver) return;
    // Must look at the sender's module, since only the links an instrument sends carry its
    // controllers' links with them. The nested call comes back here with controller modules as
    // senders, so it goes no deeper.
    if (sender->module->mType == ModuleType::kInstrument) DisconnectInstrumentControllers(sender->module, undo);
    sender->sender->RemovePeer(receiver->receiver, undo);
    receiver->receiver->RemovePeer(sender->sender, undo);
}

// The controller modules that send MIDI to other instruments lose their targets with their instrument.
void DisconnectInstrumentControllers(TSModul* module, bool undo) {
    for (int32_t i = 0; i < module->mNumChildren; ++i) {
        TSModul* child = module->mppChild[i];
        if (child->IsMacro()) DisconnectInstrumentControllers(child, undo);
        if (child->mType != ModuleType::kControllerOut || !child->mpParamX) continue;
        ConnectionEntryList list;
        // The entries are a copy of the links, so DisconnectParams can shorten the peer list while
        // the loop runs.
        child->mpParamX->ListConnections(list, true);
        for (const ConnectionEntryList::Entry& entry : list.entries)
            DisconnectParams(entry.sender, entry.receiver, undo);
    }
}

// Numbers a tree from the top down, a module before its children. The root's ends both get 0 and
// the counters start anew there; a call that begins at a lower module goes on from the numbers
// last given.
void NumberInternalConnections(TSModul* module) {
    if (module->IsEnsembleRoot()) {
        if (module->mpParamX) {
            module->mpParamX->SetSenderId(0);
            module->mpParamX->SetReceiverId(0);
        }
        module->mpEnsemble->ResetParameterIdCounters();
    } else {
        for (TSrcVar* parameter : {module->mpParamX, module->mpParamY})
            if (parameter) parameter->AssignConnectionIds();
    }
    for (int32_t i = 0; i < module->mNumChildren; ++i) NumberInternalConnections(module->mppChild[i]);
}

// Lists an instrument before those nested in it. Macros are searched but not listed, and other
// modules end the search on their branch.
void CollectInstrumentsTree(TSModul* module, std::vector<TSModul*>& list) {
    const bool isInstrument = module->mType == ModuleType::kInstrument && module->mpInstr;
    if (isInstrument) list.push_back(module);
    if (!isInstrument && !module->IsMacro()) return;
    for (int32_t i = 0; i < module->mNumChildren; ++i) CollectInstrumentsTree(module->mppChild[i], list);
}
