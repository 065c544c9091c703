#pragma once

#include <atomic>

#include "model/Forward.h"

// A module's control parameter: the value that a fader, list, switch, MIDI source or snapshot value keeps and
// sends. Normalized to 0..1, except for the types that keep any value (464, 529, 530).
class TSrcVar {
public:
    enum Distribution : int32_t {  // where a new value goes
        kToEngine = 1,
        kToConnections = 2,
        kToOsc = 4,
        kToHost = 8,
        kToMidiOut = 16,
        kToAll = 31,
        kToAllButHost = 23,
        kAsSetting = 32,  // and stays: nobody holds it, not even a button
        kAsHeld = 64,     // and goes with the key that plays it
    };
    struct LevelRecord {
        float a = 1;
        int32_t b = 0, c = 1, d = 1;
    };

    explicit TSrcVar(TSModul* module);
    ~TSrcVar();
    TSrcVar(const TSrcVar&) = delete;
    TSrcVar& operator=(const TSrcVar&) = delete;

    TSModul* module;
    int32_t midiNumber = 0;
    int32_t automationId = -1;
    int32_t sendId = -1;
    // Where the knob that moves it stands, once it has been touched.
    static constexpr float kNoRemoteValue = -1, kNoValueYet = -2;  // a new parameter has no value of its own either
    float lastRemoteValue = kNoValueYet;
    float defaultValue = 0.5f;
    float value = 0;
    std::atomic<float> lastSent = 0;       // by an IC Send, also what controls have left unheard
    std::atomic<int64_t> lastSentTurn{0};  // later for what was sent later
    bool isHeld = false;                   // by a finger, a key or a foot; the value goes when that does
    int32_t pressHeardBy = 0;              // a distribution
    int32_t stepCursor = -1;
    double step = 1 / 127.0f;
    SenderSrcVarConnection* sender = nullptr;
    ReceiverSrcVarConnection* receiver = nullptr;
    OscTargetList* oscRecord = nullptr;
    int32_t snapIsolate = 0;
    int32_t softTakeover = 0;
    int32_t snapOption = 0;
    int32_t disableMidiOut = 0;
    int32_t automationDisabled = 0;
    int32_t positionMin = 0;
    int32_t resolution = 127;  // never below 1
    float rangeMin = 0;
    float rangeMax = 1;  // may lie below rangeMin
    LevelRecord* levelRecord = nullptr;
    int32_t continuous = 0;
    int32_t switchOffEnabled = 0;
    uint8_t noICSendMenuEntry = 0;
    int32_t perSecondValue = 1000;
    int32_t perSecondOn = 0;
    int32_t alwaysUseInstrumentSendChannel = 0;
    int32_t snapValueOption = 0;  // of snapshot values: events don't pass through
    ISnapArray* snapStorage = nullptr;
    int32_t clippingBehavior = 1;  // 0 none, 1 clip, 2 wrap

    // A Snap Value's own switches. Files keep them in words that mean something else for other modules.
    bool IsValueClipping() const { return disableMidiOut; }  // what is stored is held to the range
    void SetValueClipping(bool on) { disableMidiOut = on; }
    bool SendsEventAtStore() const { return continuous; }
    void SetEventAtStore(bool on) { continuous = on; }

    // Values. SetValue is the one funnel; true when the module's routing changed.
    bool SetValue(EventContext ctx, float normalized, int32_t distribution, bool force = false);
    void SetNormalizedValue(float x, int32_t distribution, EventContext ctx);
    void Follow(float x, int32_t distribution, EventContext ctx);  // another control, the network or the host
    void FollowEnd(float x, EventContext ctx);                     // of an IC Send that says nothing more
    void Distribute(int32_t distribution, EventContext ctx);
    bool CanDistribute() const;
    void SendToEngine(EventContext ctx);
    void SendToConnections(float x, EventContext ctx);
    void SendToMidiOut(int32_t midiValue, EventContext ctx);
    void SendToHostAutomation(float x);

    float QuantizeValue(float units) const;
    int32_t ValueToPosition(float normalized) const;
    float PositionToValue(int32_t position) const;
    bool ClampPosition(int32_t& position) const;  // true when it was legal
    float GetOutputValue(float normalized) const;
    float GetCurrentOutputValue() const { return GetOutputValue(value); }
    bool IsTrigger() const;        // a button that sends only when it is pressed
    bool IsToggle() const;         // a button that stays as the last touch has left it
    float GetValueToKeep() const;  // in files, snapshots and copies, where nobody holds it
    bool IsHeldDown() const { return GetValueToKeep() != value; }
    float GetConnectionValue(float normalized) const;
    float ConnectionValueToValue(float x) const;
    float RangeToConnection(float x) const;  // as an IC Send tells it
    int32_t ValueToMidi(float normalized) const;
    bool IsSamePosition(float normalized) const;
    bool IsAtPosition(int32_t position) const;
    float GetDefaultValue() const;  // in range units
    void SetDefault(float units);
    int32_t GetDefaultPosition() const;
    void SetDefaultPosition(int32_t position);
    void SetRangeMin(float x);
    void SetRangeMax(float x);
    void SetStepSize(float size);
    void SetStepCount(int32_t count);
    int32_t GetStepCount() const;
    float NormalizedToRange(float normalized) const;
    float QuantizeToStep(float fraction) const;
    int32_t StepPosition(int32_t delta) const;
    int32_t OffsetPosition(int32_t offset);
    void AdvancePosition();
    float RandomValue(float low, float high);
    float RandomizeValue();
    int32_t GetEntryCount() const;
    bool HasSingleEntry() const;
    bool CanSend() const;
    bool CanReceive() const;
    float MapMidiValue(int32_t midiValue) const;
    float MapMidiValueStepped(float x) const;  // 0..1, taken as a MIDI value
    float MapUnitValue(float x) const;
    float MapBipolar(float x) const;
    float MapLinear(float x) const;

    // Links
    void DisconnectSender(bool undo);
    void DisconnectReceiver(bool undo);
    void DisconnectAll(bool undo);
    void ListConnections(ConnectionEntryList& list, bool senderSide) const;
    bool IsSenderInList(const ConnectionEntryList& list) const;
    bool IsReceiverInList(const ConnectionEntryList& list) const;
    void AssignConnectionIds();
    void SetSenderId(int32_t id);
    void SetReceiverId(int32_t id);
    void SendToOscTargets(float value, EventContext ctx);
    void SendTripleToOscTargets(float a, float b, float c, EventContext ctx);
    void SendListToOscTargets(int32_t count, const float* values, EventContext ctx);

    // Files
    void Read(TInOut& stream);
    void Write(TInOut& stream);
    float LegacyValueToValue(int32_t old) const;
    void AlignStoredValues();
    float AlignToStep(float x) const;
    void AlignSnapshotValue(int32_t index);

    // Snapshots
    void CreateSnapStorage();
    void UpdateSnapshotEntry();  // slots for the instrument's present bank
    void CopySnapshotValues(TSrcVar* other);
    void ResetForeignSnapshots();

    // What a command on this parameter is run through: the ensemble's history, or none without undo.
    CommandManager* GetCommandManager(bool undo) const;

private:
    int32_t TopPosition() const;
    void SetRangeBound(float& bound, float other, float x);
    void RecallNeighbour(int32_t offset);
    void ReadSender(TInOut& stream, uint32_t idOffset);
    void ReadReceiver(TInOut& stream, uint32_t idOffset);
    void ReadEnd(SrcVarConnection& end, TInOut& stream, uint32_t idOffset);
    void ReadOldSender(TInOut& stream, uint32_t idOffset);
    void ReadOldReceiver(TInOut& stream, int32_t version, uint32_t idOffset);
    void ReadSnapshots(TInOut& stream, bool keep);
    void ReadOldSnapshots(TInOut& stream, int32_t version, bool keep);
    void ReadOldestValues(TInOut& stream);
    void LimitReadValues();
};
