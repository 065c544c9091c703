#pragma once

#include <atomic>
#include <vector>

#include "model/Forward.h"
#include "model/graph/PointerArray.h"
#include "model/graph/Port.h"

class TOutPort : public Port {
public:
    enum Flags : int32_t {
        kInactive = 8,            // switched off by its module
        kFeedsMoreVoices = 0x10,  // its value is needed once per voice
        kRebuildLists = 0x20,     // its event connections are built again at the next compile
    };

    using Port::Port;
    ~TOutPort() override;

    OutPortView* mpView = nullptr;
    std::vector<int32_t> mpPendingChild, mpPendingInput;  // wires that were read and are not yet made
    int32_t NumPending() const { return static_cast<int32_t>(mpPendingChild.size()); }
    Wire* mppWire[kMaxWires] = {};     // in the order of connection
    TInPort* mppDest[kMaxWires] = {};  // beside them
    int32_t mNumWires = 0;
    int32_t mSlot = -1;  // audio: state word; event: connection list; always the catalogue's
    int32_t mMaxDestVoices = 0;

    // When each voice has spoken last: later for what has said something later, 0: nothing yet. An output that says the
    // same to all voices has the first one's.
    std::vector<std::atomic<int64_t>> mSpokenAt = std::vector<std::atomic<int64_t>>(1);
    std::atomic<int64_t>& SpokenAt(int32_t voice);  // as a module that hears it counts its voices
    void RepeatInEdit(int32_t voice);               // what is said there is as old as what the module hears
    void MakeTimes(int32_t voices);

    // Set-up
    int32_t GetIndex() const;
    const OPDefinition* GetDefinition() const;
    const OutputPortEntry* GetDescriptorEntry() const;
    const OutputPortEntry& GetTraits() const;  // the same, or what ports are like that the catalogue doesn't know
    void InitFromDescriptor(const OutputPortEntry& entry);
    void ReapplyDescriptor(const OutputPortEntry& entry);
    bool SetDefaultLabel();
    bool FeedsEventOnlyInput() const;
    void SetInactive(bool on);

    // Wires
    bool AddWire(TInPort* destination, Wire* wire, int32_t index);  // false when all 40 are taken
    void RemoveWireTo(TInPort* destination);
    void Read(TInOut& stream);
    void Write(TInOut& stream, const SelectionRecord* selection);
    void RestoreWires();  // those that were read

    // Feeding
    void CollectRealOutputs(PointerArray<TOutPort>& list);
    void CollectRealInputs(PointerArray<TInPort>& list);
    void UpdateFeedingConnections(CommandManager* manager);
    FeedingWireConnection* FindConnectionTo(TInPort* input) const;
    bool HasReachedSource(int32_t pass);
    void Reach();
    void UpdateWires();
    void RefreshFeedingFlags();
    void UpdateMaxDestVoices();

    // Run time
    int32_t GetConnectionListIndex() const;
    int32_t GetConnectionListIndex(const ModuleRuntimeRecord* record) const;  // in one that doesn't run yet
    bool AddEventConnection(TInPort* input);
    void RebuildEventConnections();

private:
    void RebindWires() override { UpdateWires(); }
    const PDefinition* FindDefinition() const override;
};
