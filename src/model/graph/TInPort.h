#pragma once

#include <span>

#include "model/Forward.h"
#include "model/graph/EventQueue.h"
#include "model/graph/PointerArray.h"
#include "model/graph/Port.h"

// What feeds an input says so much now: one value for all voices, or one for each.
struct SourceValues {
    std::span<const float> values;  // none: no wire, or its source doesn't run
    int32_t settled = 0;            // the others are new, and will be told

    int32_t PlaceOf(int32_t voice) const { return values.size() == 1 ? 0 : voice; }
};

class TInPort : public Port {
public:
    enum Flags : int32_t {
        kVoiceMismatch = 8,      // in legacy mode: fed by more voices than it takes, or from another instrument
        kInactive = 0x10,        // switched off by its module
        kUnselected = 0x20,      // a Switch's input that isn't chosen
        kRebind = 0x40,          // to be bound again at the next compile
        kImplicitDelay = 0x100,  // its source is computed later and arrives one sample late
        kUnfed = kMuted | kVoiceMismatch | kInactive,
        kRunState = kVoiceMismatch | kInactive | kRebind | kImplicitDelay,  // found anew in every run, never stored
    };

    using Port::Port;
    ~TInPort() override;

    InPortView* mpView = nullptr;
    Wire* mpWire = nullptr;
    TOutPort* mpSource = nullptr;
    int32_t mSourceChild = -1;  // the source as files name it: child of the same structure, its output
    int32_t mSourceOutput = -1;
    int32_t mHandlerId = -1;  // event input: its handler; audio input: its place among the input pointers
    EventHandler mpHandler = nullptr;
    bool mHearsGates = false;                    // of a module that asks for it, since the last update
    FeedingWireConnection* mpFeeding = nullptr;  // the connection in use
    EventQueue* mpEventQueue = nullptr;          // event kinds only

    // Set-up
    int32_t GetIndex() const;
    const IPDefinition* GetDefinition() const;
    const InputPortEntry* GetDescriptorEntry() const;
    const InputPortEntry& GetTraits() const;  // the same, or what ports are like that the catalogue doesn't know
    void InitFromDescriptor(const InputPortEntry& entry);
    void ReapplyDescriptor(const InputPortEntry& entry);
    void SetKind(int32_t kind);  // makes the queue that events need
    void SetHandlerId(int32_t id) { mHandlerId = id; }
    bool SetDefaultLabel();
    void EnsureQueueSize(int32_t voices);
    void SetInactive(bool on);  // and bound again

    // Wires
    bool CanConnectFrom(TOutPort* source);
    bool Connect(TOutPort* source, bool undo);  // in a command group of its own
    bool ConnectNoGroup(TOutPort* source, bool undo);
    void Disconnect();
    void Read(TInOut& stream);
    void Write(TInOut& stream);
    void RestoreOldWire();  // until version 405 inputs named their sources

    // In records before version 309 an input could have several sources.
    void ReadAnyVersion(TInOut& stream);
    void ReadOld(TInOut& stream);
    static void ReadMergeInput(TSModul* merge, TInOut& stream);  // one input for each source

    // Feeding: the real output behind wires, macros, sends and switches
    TOutPort* FindFeedingOutput(TInPort* target, FeedingWireConnection** connection, bool skipUnreached);
    TOutPort* GetFeedingOutput() const;
    void CollectRealInputs(PointerArray<TInPort>& list);
    void CollectRealOutputsOfSource(PointerArray<TOutPort>& list);
    void UpdateFeedingConnections(CommandManager* manager);
    void DropFeedingConnection();
    void ReachSource();
    bool HasReachedSource(int32_t pass);
    void MarkWireForRebind();
    void RefreshFeedingFlags();
    void RelinkOrMark();
    void UpdateVoiceMismatch();

    // Run time
    EventHandler PickHandler() const;  // never null
    void BindHandler() { mpHandler = PickHandler(); }
    void ConnectEventToFeeder();
    bool IsBlocked() const;  // whatever its wire says; the structure shows a cross
    bool IsFed() const;
    SourceValues ReadSource() const;
    bool HearsGates(bool surely = false) const;
    bool ResetUnfedInput(EventHandler handler, EventContext ctx);  // true when unfed or blocked
    int32_t CountHeardVoices() const;                              // that know what this wire, or none, says
    void PrepareReplay();  // what is new to a voice waits in the queue, the rest is known
    void FinishReplay();
    void ReplayQueue(EventHandler handler, EventContext ctx);
    void ReplayWithOwnHandler(EventContext ctx);
    void Unregister();
    void RemoveEventConnectionsFromFeeders();
    void BindAudioInput();
    void MarkIfMoved();  // an audio input needs binding only when it is to read elsewhere
    void BindAudioOutInput();

private:
    void RebindWires() override { MarkWireForRebind(); }
    const PDefinition* FindDefinition() const override;
};
