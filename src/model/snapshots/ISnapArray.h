#pragma once

#include "model/Forward.h"

// The snapshot values of one parameter: up to 16 banks of 130 slots. Commands keep the parameter, never its storage.
class ISnapArray {
public:
    explicit ISnapArray(TSrcVar* owner) : owner(owner) {}
    virtual ~ISnapArray() = default;

    int32_t recordVersion = -1;
    TSrcVar* owner;
    int32_t parameterCount = 1;
    int32_t entryCount = 1;
    int32_t selfIteration = 1;
    // Which operations on the instrument's snapshots the parameter takes part in.
    struct Participation {
        bool store = false, recall = false, randomize = false, randomizeAB = false, morph = false;
        bool recallBackup = false, recallDefault = false, recallAB = false, compare = false;
    } flags;
    void UpdateParamFlags();

    virtual void Init() = 0;
    virtual void Clear() = 0;
    virtual void ReadOld(TInOut& stream, bool dense, bool load) = 0;
    virtual void Read(TInOut& stream, bool load) = 0;
    virtual void Write(TInOut& stream) = 0;
    virtual void WriteSnapshotRange(TInOut& stream, int32_t first, int32_t end) = 0;
    virtual void Recall(int32_t bank, int32_t snap, bool* changed, EventContext ctx) = 0;
    virtual void RecallFromCurrentArray(int32_t snap, bool* changed, EventContext ctx) = 0;
    virtual void Randomize(bool* changed, EventContext ctx) = 0;
    virtual void RandomizeBetween(int32_t bankA, int32_t snapA, int32_t bankB, int32_t snapB, bool* changed,
                                  EventContext ctx) = 0;
    virtual void RandomizeTowardDefault(int32_t bank, int32_t snap, bool* changed, EventContext ctx) = 0;
    virtual void Morph(int32_t bankA, int32_t snapA, int32_t bankB, int32_t snapB, EventContext ctx) = 0;
    virtual void MorphTowardDefault(int32_t bank, int32_t snap, EventContext ctx) = 0;
    virtual bool DiffersFromCurrent(int32_t bank, int32_t snap) = 0;
    virtual void RecallDefault(bool* changed, EventContext ctx) = 0;
    virtual void SetCurrentArray(int32_t bank) = 0;
    virtual bool HasCurrentArray() const = 0;
    virtual bool HasArray(int32_t bank) const = 0;
    virtual void ResetArray(int32_t bank) = 0;
    virtual void CreateArray(int32_t bank) = 0;
    virtual void FreeArray(int32_t bank) = 0;
    virtual void StoreInCurrentArray(int32_t snap) = 0;
    virtual void StoreSnap(int32_t bank, int32_t snap) = 0;
    virtual void DeleteSnap(int32_t bank, int32_t snap) = 0;
    virtual void CopySnap(int32_t fromBank, int32_t fromSnap, int32_t toBank, int32_t toSnap) = 0;
    virtual void AddSnapArray(int32_t bank) = 0;
    virtual void DeleteSnapArray(int32_t bank) = 0;
    virtual void SelectSnapArray(int32_t bank) = 0;
    virtual float GetDefault(int32_t parameter) const = 0;
    virtual void SetDefault(float value, int32_t parameter) = 0;
    virtual float GetMin(int32_t parameter) const = 0;
    virtual void SetMin(float value, int32_t parameter) = 0;
    virtual float GetMax(int32_t parameter) const = 0;
    virtual void SetMax(float value, int32_t parameter) = 0;
    virtual float GetClipping(int32_t parameter) const = 0;
    virtual void SetClipping(float value, int32_t parameter) = 0;
    virtual float* GetValues(int32_t /*bank*/) { return nullptr; }    // all slots of a storage of single values
    virtual void CaptureInput(int32_t /*snap*/, EventContext) {}
    virtual void SendCurrentValue(EventContext) {}
    virtual void SendEntryCount(EventContext) {}
    virtual int32_t GetVersion() const { return 6; }
};

// The storage for the parameter's module type; null when the type keeps no snapshots of that shape.
ISnapArray* CreateSnapArray(TSrcVar* parameter, int32_t entries, int32_t parameters);
void ReadSnapArray(TSrcVar* parameter, TInOut& stream, bool keep);
void InsertSnapValueParam(TSrcVar* parameter, int32_t index, bool undo);
void DeleteSnapValueParam(TSrcVar* parameter, int32_t index, bool undo);
void ResizeSnapValueArray(TSrcVar* parameter, int32_t entries, bool undo);
void SetSnapEntryCount(TSrcVar* parameter, int32_t entries, bool undo);
