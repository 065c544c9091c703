#pragma once

#include <array>
#include <limits>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "model/Forward.h"
#include "model/instruments/BaseCommand.h"
#include "model/snapshots/SnapSlots.h"

// The snapshot values of one parameter: up to 16 banks of 130 slots. An ordinary control stores one number; a Snap
// Value one per voice; a Snap Value [] one per element and parameter. Commands keep the parameter, never its storage.
// Banks are 0 to 15 and snaps 0 to 129; an operation on a missing bank or an empty slot does nothing.
class ISnapArray {
public:
    ISnapArray(TSrcVar* owner, SnapShape shape);
    virtual ~ISnapArray() = default;
    ISnapArray(const ISnapArray&) = delete;
    ISnapArray& operator=(const ISnapArray&) = delete;

    TSrcVar* owner;
    int32_t selfIteration = 1;  // a Snap Value [] sends its elements by itself

    // Which operations on the instrument's snapshots the parameter takes part in.
    struct Participation {
        bool store = false, recall = false, randomize = false, randomizeAB = false, morph = false;
        bool recallBackup = false, recallDefault = false, recallAB = false, compare = false;
    } flags;
    void UpdateParamFlags();
    bool KeepsAnyValue() const;  // unlike controls, which stay within 0..1

    int32_t entryCount;  // voices of a Snap Value, elements of a Snap Value []
    int32_t parameterCount;
    SnapShape GetShape() const { return {entryCount, parameterCount}; }

    // Banks
    bool HasArray(int32_t bank) const { return mBanks[bank] != nullptr; }
    void CreateArray(int32_t bank);  // empty
    void FreeArray(int32_t bank) { mBanks[bank].reset(); }
    int32_t GetCurrentArray() const;  // the bank that the instrument has selected
    bool HasCurrentArray() const { return HasArray(GetCurrentArray()); }
    float* GetValues(int32_t bank);  // the 130 stored numbers; null without the bank or when values are longer
    const float* GetStored(int32_t bank, int32_t snap) const;  // null: empty
    SnapValues CopyStored(int32_t bank, int32_t snap) const;

    // From slots to the control. changed becomes true when a wire's path changed with the value.
    void Recall(int32_t bank, int32_t snap, bool* changed, EventContext ctx);
    void RecallFromCurrentArray(int32_t snap, bool* changed, EventContext ctx) {
        Recall(GetCurrentArray(), snap, changed, ctx);
    }
    // After other controls were recalled, which may have moved this one: silently toward those.
    void RecallAgain(int32_t bank, int32_t snap, bool* changed, EventContext ctx);
    void RecallDefault(bool* changed, EventContext ctx);
    void Randomize(bool* changed, EventContext ctx);
    void RandomizeBetween(int32_t bankA, int32_t snapA, int32_t bankB, int32_t snapB, bool* changed, EventContext ctx);
    void RandomizeTowardDefault(int32_t bank, int32_t snap, bool* changed, EventContext ctx);
    void Morph(int32_t bankA, int32_t snapA, int32_t bankB, int32_t snapB, EventContext ctx);
    void MorphTowardDefault(int32_t bank, int32_t snap, EventContext ctx) { MorphDefault(bank, snap, false, ctx); }
    void MorphFromDefault(int32_t bank, int32_t snap, EventContext ctx) { MorphDefault(bank, snap, true, ctx); }
    bool DiffersFromCurrent(int32_t bank, int32_t snap) const;
    SnapValues CopyCurrent() const;
    void PutCurrent(const SnapValues& values, bool* changed, EventContext ctx);

    // From the control to slots: at once, or as commands
    void StoreInCurrentArray(int32_t snap);
    void CarrySnap(int32_t fromBank, int32_t toBank, int32_t snap) { CarrySnap(fromBank, snap, toBank, snap); }
    void CarrySnap(int32_t fromBank, int32_t fromSnap, int32_t toBank, int32_t toSnap);
    void SwapStored(int32_t bank, int32_t snap, SnapValues& values);  // none: empty
    void StoreSnap(int32_t bank, int32_t snap);
    void RegisterStored(int32_t bank, int32_t snap, SnapValues before);  // it has the new value already
    void DeleteSnap(int32_t bank, int32_t snap);
    void CopySnap(int32_t fromBank, int32_t fromSnap, int32_t toBank, int32_t toSnap);
    void AddSnapArray(int32_t bank);
    void DeleteSnapArray(int32_t bank);

    struct Definition {
        float defaultValue = 0, min = 0, max = 1, clipping = 0;
    };
    // What a parameter of a Snap Value [] is; with one parameter the TSrcVar's own range and default.
    float GetDefault(int32_t parameter) const { return GetDefinition(parameter).defaultValue; }
    float GetMin(int32_t parameter) const { return GetDefinition(parameter).min; }
    float GetMax(int32_t parameter) const { return GetDefinition(parameter).max; }
    float GetClipping(int32_t parameter) const { return GetDefinition(parameter).clipping; }

    // Files. load false reads past the record.
    void Read(TInOut& stream, int32_t version, bool load);
    void ReadOld(TInOut& stream, bool dense, bool load);
    void Write(TInOut& stream) const;
    void WriteSnapshotRange(TInOut& stream, int32_t first, int32_t end) const;
    void ReadSnapshotRange(TInOut& stream, int32_t first, int32_t count, SnapShape shape);
    static constexpr int32_t kVersion = 6;

    // A Snap Value keeps what was recalled, set or saved until its source says something else than before. For that it
    // notes what it has heard, for each voice. The history gives that back with the values, and copies have it too.
    static constexpr float kNothing = std::numeric_limits<float>::infinity(), kAnything = -kNothing;
    std::optional<float> Hear(float value, int32_t voice, bool isRepeating);  // none: it is news
    std::vector<float> CopyHeard() const;
    void PutHeard(const float* heard);
    void LetStand();                             // what is there, whatever its source says when it starts
    std::vector<float> GetValuesToKeep() const;  // as they are when all keys are up

    // What only some modules do
    virtual void CaptureInput(int32_t /*snap*/, EventContext) {}  // stores what is at the input
    virtual void SendCurrentValue(EventContext) {}
    virtual std::vector<float> CopySaid() const { return {}; }  // where that may be older than what stands there
    virtual void SayAgain(const std::vector<float>& /*said*/, EventContext) {}
    virtual void SendEntryCount(EventContext) {}
    virtual void WriteElement(float /*value*/, int32_t /*entry*/, int32_t /*parameter*/, EventContext) {}
    virtual void ReadElement(int32_t /*entry*/, EventContext) {}

    class ParamDefChanges;
    class SetSelfIteratingCommand;

protected:
    friend class StoreSnapCommand;
    friend class SnapArrayBankCommand;
    friend class ReshapeCommand;

    // Everything that has the storage's shape.
    struct Contents {
        SnapShape shape;
        std::vector<Definition> definitions;
        std::vector<float> current;
        float single = 0;  // the TSrcVar's value, which several numbers leave alone
        std::array<std::unique_ptr<SnapSlots>, kNumSnapBanks> banks;
    };

    // Makes the values the module's, and sends them on. True when a wire's path changed.
    virtual bool Apply(const float* values, EventContext ctx) = 0;
    virtual bool ApplyAgain(const float* values, EventContext ctx) { return Apply(values, ctx); }

    void MorphDefault(int32_t bank, int32_t snap, bool from, EventContext ctx);
    const float* Current() const;
    float* Current();
    Definition GetDefinition(int32_t parameter) const;
    void SetDefinition(int32_t parameter, const Definition& definition);
    std::unique_ptr<SnapSlots> NewSlots() const;
    void ApplyTo(bool* changed, EventContext ctx, const float* values);
    // Values in another shape. columns says from which parameter each new one comes, -1 none; what has no source
    // comes from fill, which has the new shape, or is the default.
    Contents CopyContents() const;
    void Reshape(SnapShape shape, const std::vector<int32_t>& columns, const Contents* fill, const Definition& added);
    void ResizeForAudio();
    void ReadValue(TInOut& stream, std::vector<float>& values, int32_t count) const;
    void ReadCurrent(TInOut& stream);
    void ReadBanks(TInOut& stream, bool dense, bool load);

    float mClipping = 0;
    std::vector<Definition> mDefinitions;  // several parameters only
    std::vector<float> mCurrent;           // several numbers only; else the TSrcVar's value
    struct Heard {
        float last = kNothing;
        // In one edit a source may say several things until it has heard all of its own inputs.
        int32_t edit = -1;
        float before = kNothing, kept = 0;
    };
    std::vector<Heard> mHeard;    // by a Snap Value, for each voice
    std::vector<float> mScratch;  // the audio thread morphs without asking for memory
    std::array<std::unique_ptr<SnapSlots>, kNumSnapBanks> mBanks;
};

// The storage for the parameter's module type; null when the type keeps no snapshots of that shape.
ISnapArray* CreateSnapArray(TSrcVar* parameter, int32_t entries, int32_t parameters);
// Replaces the parameter's storage by the one in the stream.
void ReadSnapArray(TSrcVar* parameter, TInOut& stream, bool load);
void ReadBankFileValues(TSrcVar* parameter, TInOut& stream, int32_t first, int32_t count);

void InsertSnapValueParam(TSrcVar* parameter, int32_t index, float defaultValue, float min, float max, float clipping,
                          bool undo);
void DeleteSnapValueParam(TSrcVar* parameter, int32_t index, bool undo);
void ResizeSnapValueArray(TSrcVar* parameter, int32_t entries, bool undo);
// As a part of the command that runs.
void SetSnapEntryCount(TSrcVar* parameter, int32_t entries);

// Changes one number of a parameter's definition; the group around it has the name.
class ISnapArray::ParamDefChanges : public BaseCommand {
public:
    ParamDefChanges(TSrcVar* parameter, float Definition::*field, float value, int32_t index);
    void Do() override;
    void Undo() override { Do(); }

private:
    TSrcVar* mParameter;
    float Definition::*mField;
    float mValue;  // that the field hasn't now
    int32_t mIndex;
};

class ISnapArray::SetSelfIteratingCommand : public BaseCommand {
public:
    SetSelfIteratingCommand(TSrcVar* parameter, bool on)
        : BaseCommand(std::string("Set Self-Iteration ") + (on ? "on" : "off"), kUpdateProperties | kUpdateModules),
          mParameter(parameter),
          mOn(on) {}
    void Do() override { Apply(mOn); }
    void Undo() override { Apply(!mOn); }

private:
    void Apply(bool on);

    TSrcVar* mParameter;
    bool mOn;
};
