/*
 * Holds the ensemble's links between parameters: connection ends read from a file, OSC records,
 * learn mode and the instruments that morph. Ends are registered while reading, then matched by
 * RebuildConnections, which empties the lists. Learn mode gathers parameters through undoable
 * commands until ConnectLearned joins them with one more parameter. The lists hold plain pointers,
 * so ForgetParameter and ForgetModule have to run before their objects go.
 */
#include "model/instruments/TEnsCom.h"

#include <algorithm>
#include <mutex>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/ListCommands.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "tools/TMessageText.h"

// ---- Commands of learn mode

class TEnsCom::EnsComBaseCommand : public BaseCommand {
protected:
    EnsComBaseCommand(TEnsCom* links, const char* name) : BaseCommand(name), mLinks(links) {}
    TEnsCom* mLinks;
};

class TEnsCom::SetLearnModusCommand : public EnsComBaseCommand {
public:
    // The old mode is taken at construction, so the command must be made right before it runs,
    // after any other that changes the mode.
    SetLearnModusCommand(TEnsCom* links, int32_t mode, const char* name = "Set Learn Modus")
        : EnsComBaseCommand(links, name), mNewMode(mode), mOldMode(links->learnMode) {}
    void Do() override { mLinks->learnMode = mNewMode; }
    void Undo() override { mLinks->learnMode = mOldMode; }

protected:
    int32_t mNewMode, mOldMode;
};

class TEnsCom::ResetLearningCommand : public SetLearnModusCommand {
public:
    // Keeps a copy of the whole list, since Do empties it and Undo has to restore both list and
    // mode.
    explicit ResetLearningCommand(TEnsCom* links)
        : SetLearnModusCommand(links, kNotLearning, "Reset Learning"), mOldList(links->learnList) {}
    void Do() override {
        SetLearnModusCommand::Do();
        mLinks->learnList.clear();
    }
    void Undo() override {
        SetLearnModusCommand::Undo();
        mLinks->learnList = mOldList;
    }

private:
    std::vector<TSrcVar*> mOldList;
};

class TEnsCom::AddLearningCommand : public EnsComBaseCommand {
public:
    // The entry's position is the list's size at construction, so Do appends the parameter.
    AddLearningCommand(TEnsCom* links, TSrcVar* parameter, const char* name = "Add Learning")
        : EnsComBaseCommand(links, name), mEntry{&links->learnList, parameter, links->learnList.size()} {}
    void Do() override { mEntry.Insert(); }
    void Undo() override { mEntry.Remove(); }

protected:
    ListedItem<TSrcVar> mEntry;
};

// Reuses the entry of AddLearningCommand the other way round: Do removes and Undo inserts.
class TEnsCom::RemoveLearningCommand : public AddLearningCommand {
public:
    RemoveLearningCommand(TEnsCom* links, TSrcVar* parameter)
        : AddLearningCommand(links, parameter, "Remove Learning") {}
    void Do() override {
        // The constructor left the entry pointing past the end. This finds the parameter's real
        // position, which is also where Undo puts it back.
        mEntry.PointAtFirst();
        mRemoved = mEntry.Remove();
    }
    void Undo() override {
        // If the parameter wasn't in the list, Do removed nothing and Undo must not add it.
        if (mRemoved) mEntry.Insert();
    }

private:
    bool mRemoved = false;
};

// ---- Life

TEnsCom::TEnsCom(TEnsemble* ensemble) : ensemble(ensemble) {}

// The OSC records belong to this object, unlike the connection ends and modules in the other
// lists.
TEnsCom::~TEnsCom() {
    for (OscConnection* record : oscRecords) delete record;
}

// ---- Connections that were read

void TEnsCom::RegisterSender(TSrcVar* parameter) {
    (parameter->module->mType == ModuleType::kInstrument ? instrumentSenderList : senderList)
        .push_back(parameter->sender);
}

// Instruments have lists of their own, so their ends are matched only with those of other
// instruments and not with ordinary parameters.
void TEnsCom::RegisterReceiver(TSrcVar* parameter) {
    (parameter->module->mType == ModuleType::kInstrument ? instrumentReceiverList : receiverList)
        .push_back(parameter->receiver);
}

// Needs all ends to be registered first, since a peer that is missing from the lists can't be
// found.
void TEnsCom::RebuildConnections(bool undo) {
    // Resolves both ways: each sender looks among the receivers and each receiver among the
    // senders.
    const auto resolve = [undo](std::vector<SrcVarConnection*>& senders, std::vector<SrcVarConnection*>& receivers) {
        for (SrcVarConnection* end : senders) end->ResolvePeers(receivers, undo);
        for (SrcVarConnection* end : receivers) end->ResolvePeers(senders, undo);
    };
    resolve(senderList, receiverList);
    resolve(instrumentSenderList, instrumentReceiverList);
    ConnectReadOscSources(undo);
    // The pointers serve this one pass; kept longer, they would join in the next one.
    ClearConnectionLists();
}

void TEnsCom::ClearConnectionLists() {
    for (auto* list : {&senderList, &instrumentSenderList, &receiverList, &instrumentReceiverList}) list->clear();
    readOscSources.clear();
}

void TEnsCom::ForgetParameter(const TSrcVar* parameter) {
    learnList.erase(std::remove(learnList.begin(), learnList.end(), parameter), learnList.end());
    for (auto* list : {&senderList, &instrumentSenderList, &receiverList, &instrumentReceiverList}) {
        // An end is recognised by its owner, so the sender and receiver of the parameter both go.
        const auto isIts = [parameter](const SrcVarConnection* end) { return end->owner == parameter; };
        list->erase(std::remove_if(list->begin(), list->end(), isIts), list->end());
    }
}

void TEnsCom::ForgetModule(const TSModul* module) {
    std::erase_if(readOscSources, [module](const auto& source) { return source.first == module; });
    if (module->mType == ModuleType::kInstrument) RemoveMorphInstrument(module);  // its controls go next
    if (!numOscRecords) return;
    // The records are changed under the lock that the audio thread also uses.
    std::lock_guard lock(ensemble->mLock);
    for (int32_t i = 0; i < numOscRecords; ++i) oscRecords[i]->RemoveModule(module);
}

// Old files name the channel that an instrument sends on; today that is a connection to every instrument that listens.
void ConnectInstrumentSends(TEnsemble* ensemble) {
    std::vector<TSModul*> modules;
    CollectInstrumentsTree(ensemble->mRoot, modules);
    for (TSModul* from : modules) {
        if (!from->mpInstr->mLegacySendFlag) continue;
        // The connections made below replace the channel. With send channel 3, the instrument is
        // connected to those that receive on 3.
        from->mpInstr->mMidiOutActive = 0;
        for (TSModul* to : modules)
            if (to->mpInstr->mReceiveChannel == from->mpInstr->mSendChannel)
                ConnectParams(from->mpParamX, to->mpParamX, false);
    }
    // Cleared only after all connections are made. A second call then finds no flag and adds
    // nothing.
    for (TSModul* module : modules) module->mpInstr->mLegacySendFlag = 0;
}

// ---- Learn mode

void TEnsCom::StartLearning(TSrcVar* parameter, bool asSource, bool undo) {
    // Without a manager the commands run but can't be undone.
    CommandManager* manager = undo ? ensemble->mCommandManager : nullptr;
    const int32_t mode = asSource ? kLearnSources : kLearnTargets;
    // Sources and targets are never gathered together: a change of direction drops what was
    // learned, while the same direction adds to it. This must precede the next command, which
    // takes the current mode as its old one.
    if (learnMode != kNotLearning && learnMode != mode) ResetLearning(undo);
    RunCommand(std::make_unique<SetLearnModusCommand>(this, mode), manager);
    RunCommand(std::make_unique<AddLearningCommand>(this, parameter), manager);
}

void TEnsCom::RemoveLearning(TSrcVar* parameter, bool undo) {
    CommandManager* manager = undo ? ensemble->mCommandManager : nullptr;
    RunCommand(std::make_unique<RemoveLearningCommand>(this, parameter), manager);
    // Removing the last parameter also leaves learn mode, as a second command.
    if (learnList.empty()) RunCommand(std::make_unique<SetLearnModusCommand>(this, kNotLearning), manager);
}

void TEnsCom::ResetLearning(bool undo) {
    RunCommand(std::make_unique<ResetLearningCommand>(this), undo ? ensemble->mCommandManager : nullptr);
}

// Being in the list is not enough: the same list serves both directions, and the mode tells which
// one is meant.
bool TEnsCom::IsLearnSource(const TSrcVar* parameter) const {
    return learnMode == kLearnSources && std::find(learnList.begin(), learnList.end(), parameter) != learnList.end();
}

bool TEnsCom::IsLearnTarget(const TSrcVar* parameter) const {
    return learnMode == kLearnTargets && std::find(learnList.begin(), learnList.end(), parameter) != learnList.end();
}

bool TEnsCom::ConnectLearned(TSrcVar* parameter) {
    // A learned parameter can't be its own partner. The list and the mode stay, so another one can
    // be chosen.
    if (IsLearnSource(parameter) || IsLearnTarget(parameter)) {
        ShowTextMessageOk("illegal Connection");
        return false;
    }
    RunGroup(*ensemble->mCommandManager, "Connect", [&] {
        // Walks a copy, so that nothing done while connecting can disturb the loop.
        const std::vector<TSrcVar*> learned = learnList;
        const bool targets = learnMode == kLearnTargets;
        // With A and B learned as targets, choosing P connects P to A and P to B; learned as
        // sources, A to P and B to P.
        for (TSrcVar* other : learned) ConnectParams(targets ? parameter : other, targets ? other : parameter, true);
        // Inside the group, so that one undo removes the connections and brings the learned list
        // back.
        ResetLearning(true);
    });
    return true;
}

// ---- Instruments that glide from one snapshot to another. The audio thread walks the list inside the ensemble's lock.

bool TEnsCom::AddMorphInstrument(TSModul* module) {
    std::lock_guard lock(ensemble->mLock);
    TSModul** end = morphInstruments + numMorphInstruments;
    // Checked before the room, so a module that is already in gets true even if the list is full.
    // False means that it was not added.
    if (std::find(morphInstruments, end, module) != end) return true;
    if (numMorphInstruments == kMaxMorphInstruments) return false;
    morphInstruments[numMorphInstruments++] = module;
    return true;
}

void TEnsCom::RemoveMorphInstrument(const TSModul* module) {
    std::lock_guard lock(ensemble->mLock);
    // Closes the gap and keeps the order of the rest. For a module that isn't in the list the
    // count stays the same.
    TSModul** end = std::remove(morphInstruments, morphInstruments + numMorphInstruments, module);
    numMorphInstruments = static_cast<int32_t>(end - morphInstruments);
}

void TEnsCom::ClearMorphInstruments() {
    std::lock_guard lock(ensemble->mLock);
    // The count alone decides what is in the list; old pointers behind it are not read.
    numMorphInstruments = 0;
}
