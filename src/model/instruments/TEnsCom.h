#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "model/Forward.h"
#include "model/instruments/BaseCommand.h"

// Modules that listen to one OSC address.
class OscConnection {
public:
    OscConnection(int32_t kind, std::string address) : mKind(kind), mAddress(std::move(address)) {}
    bool AddModule(TSModul* module);
    void RemoveModule(TSModul* module);
    bool HasModule(const TSModul* module) const;
    const std::string& GetAddress() const { return mAddress; }
    bool IsBusy() const { return mBusy; }

    bool mBusy = false;
    int32_t mKind;
    TSModul* mModules[16] = {};
    int32_t mCount = 0;
    std::string mAddress;
};

// The OSC peers that one parameter's values go to.
class OscTargetList {
public:
    explicit OscTargetList(TSrcVar* parameter) : mParameter(parameter) {}
    void Add(class OscTarget* target);
    void Remove(class OscTarget* target);
    bool HasTarget(const class OscTarget* target) const;

    TSrcVar* mParameter;
    bool mActive = false, mPending = false;
    class OscTarget* mTargets[16] = {};
    int32_t mCount = 0;
};

// Links between the ensemble's parameters, learn mode, morphing instruments, OSC addresses.
class TEnsCom {
public:
    enum LearnMode : int32_t { kNotLearning, kLearnSources, kLearnTargets };

    explicit TEnsCom(TEnsemble* ensemble);
    ~TEnsCom();

    void RegisterSender(TSrcVar* parameter);
    void RegisterReceiver(TSrcVar* parameter);
    void RebuildConnections(bool undo);
    void ClearConnectionLists();

    void StartLearning(TSrcVar* parameter, bool asSource, bool undo);
    void RemoveLearning(TSrcVar* parameter, bool undo);
    void ResetLearning(bool undo);
    bool IsLearnSource(const TSrcVar* parameter) const;
    bool IsLearnTarget(const TSrcVar* parameter) const;
    bool ConnectLearned(TSrcVar* parameter);

    void AddMorphInstrument(TSModul* module);
    void RemoveMorphInstrument(TSModul* module);
    void ClearMorphInstruments();

    OscConnection* CreateOscRecord(int32_t kind, const std::string& address);
    OscConnection* GetOrCreateOscEntry(int32_t kind, const std::string& address);
    void AddOscSource(TSModul* module, const std::string& address);
    void RemoveOscSource(TSModul* module, const std::string& address);
    void FindOscConnectionsOfModule(const TSModul* module, std::vector<OscConnection*>& list) const;
    void SetOscSending(bool on);

    TEnsemble* ensemble;
    TSModul* morphInstruments[32] = {};
    int32_t numMorphInstruments = 0;
    std::mutex morphLock;    // short; the audio thread walks the list under it
    OscConnection* oscRecords[128] = {};
    int32_t numOscRecords = 0;
    std::vector<SrcVarConnection*> senderList, instrumentSenderList, receiverList, instrumentReceiverList;
    std::map<std::string, OscConnection*> oscAddressMap;
    int32_t learnMode = kNotLearning;
    std::vector<TSrcVar*> learnList;

    class EnsComBaseCommand;
    class SetLearnModusCommand;
    class ResetLearningCommand;
    class AddLearningCommand;
    class RemoveLearningCommand;
};

void ConnectInstrumentSends(TEnsemble* ensemble);
