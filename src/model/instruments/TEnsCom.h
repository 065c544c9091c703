#pragma once

#include <atomic>
#include <map>
#include <string>
#include <vector>

#include "model/Forward.h"
#include "model/instruments/BaseCommand.h"
#include "model/instruments/OscConnections.h"
#include "osc/OscRing.h"

namespace ZA::PVX {
class ButtonMenuControl;
namespace DETAIL {
class ListData;
}
}  // namespace ZA::PVX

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
    void RemoveMorphInstrument(const TSModul* module);
    void ClearMorphInstruments();

    // OSC addresses (OscConnections.cpp). Edits go through OscLinkCommands.h. The audio thread reads them in a block:
    // every change holds the ensemble's lock.
    OscConnection* GetOrCreateOscEntry(int32_t kind, const std::string& address);  // null when there are too many
    bool AddOscSource(TSModul* module, const std::string& address);                // false: nothing has changed
    bool RemoveOscSource(TSModul* module, const std::string& address);
    void FindOscConnectionsOfModule(const TSModul* module, std::vector<OscConnection*>& list) const;
    void RegisterOscSource(TSModul* module, OscConnection* record);    // as read: RebuildConnections links them
    void ClearOscConnections();                                        // for the next document
    void NoteHeardOscAddress(int32_t kind, std::string_view address);  // audio thread
    void LearnHeardOscAddresses();
    void SetOscSending(bool on);
    void ReleaseOscKeys();  // no message will
    OscTarget* FindOscTarget(const std::string& identifier) const;

    // For the connection pages (app/osc/TEnsComOscPages.cpp)
    static constexpr intptr_t kOscTargetRow = -1, kOscSourceRow = -2;  // the data of a row; column 1 names the link
    bool FillOscLinkList(const TSModul* module, ZA::PVX::DETAIL::ListData& list) const;
    int32_t FillOscTargetMenu(ZA::PVX::ButtonMenuControl& menu) const;  // ids are OscTarget*; the last index, or -1

    TEnsemble* ensemble;
    TSModul* morphInstruments[kMaxMorphInstruments] = {};
    int32_t numMorphInstruments = 0;
    OscConnection* oscRecords[kMaxOscRecords] = {};
    int32_t numOscRecords = 0;
    std::vector<SrcVarConnection*> senderList, instrumentSenderList, receiverList, instrumentReceiverList;
    std::map<std::string, OscConnection*, std::less<>> oscAddressMap;
    const TSrcVar* toldParameter = nullptr;  // by the message that the audio thread delivers at present
    int32_t learnMode = kNotLearning;
    std::vector<TSrcVar*> learnList;

private:
    struct HeardOscAddress {
        int32_t kind;
        OscText<255> address;
    };
    OscConnection* CreateOscRecord(int32_t kind, const std::string& address);
    bool ForgetOldestOscAddress();
    void ConnectReadOscSources(bool undo);

    std::vector<std::pair<TSModul*, OscConnection*>> readOscSources;
    OscRing<HeardOscAddress> heardOscAddresses{128};

    class EnsComBaseCommand;
    class SetLearnModusCommand;
    class ResetLearningCommand;
    class AddLearningCommand;
    class RemoveLearningCommand;
};

void ConnectInstrumentSends(TEnsemble* ensemble);
