/*
 * Keeps the links between control parameters that have no wire, each link standing once in the
 * peers of its sender and once in those of its receiver. The methods of an end change its own list
 * only, so callers who want a whole link use ConnectParams and DisconnectParams.
 */
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "model/Forward.h"

// One end of a connection without wires between two control parameters.
class SrcVarConnection {
public:
    explicit SrcVarConnection(TSrcVar* owner) : owner(owner) {}
    virtual ~SrcVarConnection() = default;
    // Written at the head of each record; Read expects an id of the end after it when it is above
    // 1.
    virtual int32_t GetVersion() const { return 2; }

    void AddPeer(SrcVarConnection* peer, bool undo);
    void RemovePeer(SrcVarConnection* peer, bool undo);
    void ResetPeers(bool undo);
    void ResolvePeers(const std::vector<SrcVarConnection*>& ends, bool undo);
    void Read(TInOut& stream);
    void Write(TInOut& stream) const;
    void AddPeerId(int32_t peerId);  // once each

    TSrcVar* owner;
    int32_t id = -1;  // in a written tree
    // Not owned: an end that goes must first be taken out of the lists of its peers.
    std::vector<SrcVarConnection*> peers;
    std::vector<int32_t> peerIds;  // as read, until the connections are rebuilt
    int32_t recordVersion = 0;
};

class SenderSrcVarConnection : public SrcVarConnection {
public:
    using SrcVarConnection::SrcVarConnection;
};
class ReceiverSrcVarConnection : public SrcVarConnection {
public:
    using SrcVarConnection::SrcVarConnection;
};

class ConnectionEntryList {
public:
    // Both pointers are borrowed, and the list doesn't follow later changes of the connections.
    struct Entry {
        TSrcVar* sender;
        TSrcVar* receiver;
        std::string label;
    };
    void Clear() { entries.clear(); }
    std::vector<Entry> entries;
};

void ConnectParams(TSrcVar* sender, TSrcVar* receiver, bool undo);
void DisconnectParams(TSrcVar* sender, TSrcVar* receiver, bool undo);
void DisconnectInstrumentControllers(TSModul* module, bool undo);
void NumberInternalConnections(TSModul* module);
void CollectInstrumentsTree(TSModul* module, std::vector<TSModul*>& list);
