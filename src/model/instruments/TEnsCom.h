#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "model/Forward.h"
#include "model/instruments/BaseCommand.h"
#include "tools/TStr.h"

class OscTarget;

// The modules whose first parameter follows one OSC address. TEnsCom::oscLock guards it.
class OscConnection {
public:
    static constexpr int32_t kMaxModules = 16;

    OscConnection(int32_t kind, std::string address) : mKind(kind), mAddress(std::move(address)) {}
    bool AddModule(TSModul* module);  // false when 16 follow it already
    void RemoveModule(const TSModul* module);
    bool HasModule(const TSModul* module) const;
    const std::string& GetAddress() const { return mAddress; }

    int32_t mKind;  // number of arguments
    TSModul* mModules[kMaxModules] = {};
    int32_t mCount = 0;
    std::string mAddress;
};

// The OSC peers that one parameter's values go to.
class OscTargetList {
public:
    static constexpr int32_t kMaxTargets = 16;

    explicit OscTargetList(TSrcVar* parameter) : mParameter(parameter) {}
    void Add(OscTarget* target);
    void Remove(const OscTarget* target);
    bool HasTarget(const OscTarget* target) const;
    void Read(TInOut& stream);
    void Write(TInOut& stream) const;

    TSrcVar* mParameter;
    bool mActive = false;
    std::vector<TStr> mPending;  // names of targets that OSC doesn't know yet
    OscTarget* mTargets[kMaxTargets] = {};
    int32_t mCount = 0;
};

// Where OSC keeps its peers. OSC networking sets it; without one, lists keep the names that files hold.
struct OscTargetSource {
    OscTarget* (*find)(TEnsemble* ensemble, const TStr& identifier) = nullptr;  // made when it isn't there
    TStr (*identifier)(const OscTarget* target) = nullptr;
    void (*send)(OscTarget* target, const TSrcVar& parameter, const float* values, int32_t count,
                 EventContext ctx) = nullptr;
};
extern OscTargetSource gOscTargets;

// Links between the ensemble's parameters, learn mode, morphing instruments, OSC addresses.
class TEnsCom {
public:
    static constexpr int32_t kMaxOscRecords = 128, kMaxMorphInstruments = 32;
    enum LearnMode : int32_t { kNotLearning, kLearnSources, kLearnTargets };

    explicit TEnsCom(TEnsemble* ensemble);
    ~TEnsCom();

    void RegisterSender(TSrcVar* parameter);
    void RegisterReceiver(TSrcVar* parameter);
    void RebuildConnections(bool undo);
    void ClearConnectionLists();
    void ForgetParameter(const TSrcVar* parameter);  // it is about to go
    void ForgetModule(const TSModul* module);

    void StartLearning(TSrcVar* parameter, bool asSource, bool undo);
    void RemoveLearning(TSrcVar* parameter, bool undo);
    void ResetLearning(bool undo);
    bool IsLearnSource(const TSrcVar* parameter) const;
    bool IsLearnTarget(const TSrcVar* parameter) const;
    bool ConnectLearned(TSrcVar* parameter);

    bool AddMorphInstrument(TSModul* module);  // false when 32 glide already
    void RemoveMorphInstrument(TSModul* module);
    void ClearMorphInstruments();

    OscConnection* CreateOscRecord(int32_t kind, const std::string& address);
    OscConnection* GetOrCreateOscEntry(int32_t kind, const std::string& address);
    void AddOscSource(TSModul* module, const std::string& address);
    bool FollowOscAddress(TSModul* module, int32_t kind, const std::string& address);
    void RemoveOscSource(TSModul* module, const std::string& address);
    void FindOscConnectionsOfModule(const TSModul* module, std::vector<OscConnection*>& list) const;
    void SetOscSending(bool on);

    TEnsemble* ensemble;
    TSModul* morphInstruments[kMaxMorphInstruments] = {};
    int32_t numMorphInstruments = 0;
    OscConnection* oscRecords[kMaxOscRecords] = {};
    int32_t numOscRecords = 0;
    std::vector<SrcVarConnection*> senderList, instrumentSenderList, receiverList, instrumentReceiverList;
    std::map<std::string, OscConnection*> oscAddressMap;
    std::mutex oscLock;  // around the records and the map; the audio thread only tries it
    int32_t learnMode = kNotLearning;
    std::vector<TSrcVar*> learnList;

private:
    OscConnection* FindOrCreateOscRecord(int32_t kind, const std::string& address);

    class EnsComBaseCommand;
    class SetLearnModusCommand;
    class ResetLearningCommand;
    class AddLearningCommand;
    class RemoveLearningCommand;
};

void ConnectInstrumentSends(TEnsemble* ensemble);
