#pragma once

#include <atomic>
#include <map>
#include <string>
#include <vector>

#include "model/Forward.h"
#include "model/graph/OrderedModArray.h"
#include "model/instruments/VoiceAllocator.h"
#include "model/snapshots/SnapshotSlots.h"
#include "tools/TShared.h"
#include "tools/TStr.h"

// What an instrument has beyond its module: voices, MIDI, snapshots, automation, colours. The ensemble's root has one
// too.
class TInstr {
public:
    explicit TInstr(TSModul* module);
    virtual ~TInstr();
    TInstr(const TInstr&) = delete;
    TInstr& operator=(const TInstr&) = delete;

    // ---- Identity
    TEnsemble* mEnsemble;
    TSModul* mModule;
    enum StreamMode : int32_t { kIdle, kReading, kWriting };
    StreamMode mStreamMode = kIdle;
    TShared mNotifier;
    uint8_t mProtected = 1;
    PointerArray<TInstr> mChildInstruments;
    uint32_t mRandomSeed = 0xAFAA5505;  // also steps the Slow Random modules

    void Read(TInOut& stream);
    void Write(TInOut& stream);
    bool KeepsReadSnapshots() const;
    TShared& GetNotifier() { return mNotifier; }
    void NotifyClients();
    void SetProtected(bool on);
    bool IsProtected() const { return mProtected; }
    void SelectAllControls();

    // ---- Voices
    VoiceAllocator mVoiceAllocator{this};
    InstrVoicesSlave* mVoicesSlave = nullptr;
    int32_t mLoadedPackedVoices = 0, mLoadedVoices = 0, mLoadedUnison = 0, mLoadedMinUnison = 0;
    int32_t mMasterId = 0, mMasterSerial = 0;  // the voice master as it was read
    int32_t mLockVoices = 0;

    int32_t GetVoices() const { return mVoiceAllocator.mNumVoices; }
    // A voice slave follows its master by itself, and refuses what its master hasn't.
    bool SetVoices(int32_t n);  // true when it changed
    void SetUnisonVoices(int32_t n, EventContext ctx);
    void SetMinUnisonVoices(int32_t n, EventContext ctx);
    void SetAssignMode(int32_t mode);
    void ApplyLoadedVoiceCounts();
    int32_t GetDisplayVoice() const;
    const VoiceAllocator& GetMasterVoices() const;  // its own, or those of its voice master
    int32_t GetVoiceNote(int32_t voice) const { return mVoiceAllocator.mNote[voice]; }
    int32_t TransposeNote(int32_t note, bool transpose) const;  // limited to 0..127; without transpose as it is
    void StartVoice(int32_t voice, float velocity, EventContext ctx);
    void StopVoice(int32_t voice, float velocity, EventContext ctx);
    void EndAllNotes(EventContext ctx);           // whatever holds them
    void ReleasePressed(EventContext ctx);        // what nothing holds any more
    void LeavePressed(const TSModul* module);     // it goes, and is up until it comes back
    void ComeBackPressed(const TSModul* module);  // if what has pressed it is still down
    // A control may be held by keys, by controllers, and by these. It comes up with the last of them.
    enum Holder { kMouse = -1, kNetwork = -2, kFirstController = -3, kFirstPressure = -131 };  // others follow below
    bool Hold(TSrcVar* parameter, Holder holder, bool down, EventContext ctx);  // true while anything holds it
    void LetGo(TSrcVar* parameter, Holder holder, EventContext ctx);            // it won't do so itself any more
    static bool IsPressed(const TSrcVar* parameter);
    void SetLockVoices(int32_t on);

    // ---- Notes and tuning
    int32_t mLowerNoteLimit = 0, mUpperNoteLimit = 127;
    int32_t mTranspose = 0;
    float mUnisonSpread = 0.05f;  // semitones
    float mTuning = 0;            // with the tuning of the instruments around it
    float mOwnTuning = 0;

    void SetLowerNoteLimit(int32_t note, EventContext ctx);
    void SetUpperNoteLimit(int32_t note, EventContext ctx);
    void SetTranspose(int32_t semitones, EventContext ctx);
    float GetUnisonSpread() const { return mUnisonSpread; }
    void SetUnisonSpread(float semitones, EventContext ctx);
    float GetTuning() const { return mTuning; }
    void SetTuning(float tuning, bool recompute, EventContext ctx);
    float GetMasterLevel() const;  // decibels, the engine's
    void SetMasterLevel(float decibels, EventContext ctx);
    void NotifyTuningModules(EventContext ctx);
    void NotifyMidiChannelModules(EventContext ctx);
    void NotifyNoteRangeModules(EventContext ctx);
    void NotifyVoiceInfoModules(EventContext ctx);
    void NotifyMasterModules(EventContext ctx);

    // ---- MIDI
    int32_t mReceiveChannel = 0;  // -1 all
    int32_t mSendChannel = 0;
    int32_t mSustainCtrl = 64, mHoldCtrl = 66, mMorphCtrl = -1;
    int32_t mMidiInActive = 1, mMidiOutActive = 1, mAllMidiInPorts = 1, mAllMidiOutPorts = 1;
    int32_t mMidiInPort = -1, mMidiOutPort = -1;
    // What was heard last, for modules that begin to listen later. Below 0: nothing yet.
    float mLastPitchBend = -1, mLastChannelPressure = -1, mLastControllers[128], mLastPolyPressures[128];
    int32_t mLegacySendFlag = 0;  // set by old records: their MIDI output becomes connections

    void SetReceiveChannel(int32_t channel, EventContext ctx);  // 0 all, 1..16; as the voices, also these:
    void SetMidiInActive(int32_t on);
    void SetSustainController(int32_t cc, EventContext ctx);
    void SetHoldController(int32_t cc, EventContext ctx);
    void SetSendChannel(int32_t channel, EventContext ctx);  // 1..16
    int32_t GetSendChannel() const { return mSendChannel; }
    bool ListensToMidiInPort(int32_t port) const;
    bool IsPedal(int32_t cc) const { return cc == mSustainCtrl || cc == mHoldCtrl; }
    bool IsHeld(int32_t kind, int32_t number) const;  // a key, a pedal, or what presses a button
    int32_t GetMidiOutPort() const;                   // -1 all, -2 none
    void GetMidiInPortName(std::string& name) const;
    void GetMidiOutPortName(std::string& name) const;
    void HandleMidiMessage(int32_t kind, int32_t d1, int32_t d2, EventContext ctx);
    int32_t HandleChannelMessage(int32_t kind, int32_t channel, int32_t d1, int32_t d2, EventContext ctx);
    // From the instrument that sends it over a connection, or by OSC without one.
    void HandleInternalMidi(int32_t kind, int32_t d1, float value, const TInstr* sender, EventContext ctx);
    void ReleaseKeysFrom(const TInstr* sender, EventContext ctx);  // it won't do so itself any more
    void NoteOn(int32_t note, float velocity, bool transpose, EventContext ctx);
    void NoteOff(int32_t note, float velocity, bool transpose, EventContext ctx);
    void SustainOn();
    void SustainOff(EventContext ctx);
    void HoldOn();
    void HoldOff(EventContext ctx);
    void DispatchPitchBend(float value, EventContext ctx);
    void DispatchChannelPressure(float value, EventContext ctx);
    void DispatchProgramChange(int32_t program, EventContext ctx);
    void DispatchController(int32_t cc, float value, EventContext ctx);
    void DispatchPolyPressure(int32_t note, float value, EventContext ctx);
    void HandleInstrumentController(int32_t cc, int32_t value, EventContext ctx);
    void SendToChannelMessageModules(int32_t kind, int32_t channel, int32_t d1, float value, EventContext ctx);

    struct ListenerList {
        static constexpr size_t kMax = 128;
        struct Listener {
            TSModul* module;
            MidiListener handler;  // null where all have the same
        };
        std::vector<Listener> listeners;
        bool overflowReported = false;

        ListenerList() { listeners.reserve(kMax); }
        bool IsFull() const { return listeners.size() == kMax; }
    };
    ListenerList mNoteOnList, mNoteOffList, mPolyPressureList, mControllerList;
    ListenerList mPitchBendList, mChannelPressureList, mProgramChangeList, mChannelMessageList;
    PointerArray<TSModul> mControls;  // every control, those kept out of snapshots too
    PointerArray<TSModul> mTuningModules, mNoteRangeModules, mMidiChannelModules, mVoiceInfoModules;
    PointerArray<TSModul> mMasterModules;  // at the root only, as what follows
    int32_t mNumWiredMasters[2] = {};      // by input, at the last update
    void FollowMasters(EventContext ctx);
    void RegisterMidiModule(TSModul* module);
    void RemoveMidiListener(TSModul* module);
    bool AddRemoteListener(TSModul* module);  // false: too many controls hear controllers already
    void AddControl(TSModul* module);

    int32_t mIncremental = 0, mPanelToMidi = 0, mRemoteToMidi = 0, mSoftTakeover = 0;
    void SetIncrementalAll(bool on);
    void SetPanelToMidiAll(bool on);
    void SetRemoteToMidiAll(bool on);
    void SetSoftTakeoverAll(bool on);
    void SetMidiInActiveAll(bool on);
    bool LearnController(bool incremental, int32_t cc);
    bool LearnPolyPressure(int32_t note);
    bool LearnNote(int32_t note);

    std::atomic<uint8_t> mMidiInActivity{0}, mMidiOutActivity{0}, mIntMidiInActivity{0}, mIntMidiOutActivity{0};
    void SetMidiOutActivity() { mMidiOutActivity = 1; }
    void SetInternalMidiActivity() { mIntMidiInActivity = 1; }
    void SetInternalMidiOutActivity() { mIntMidiOutActivity = 1; }
    bool TakeMidiInActivity();
    bool TakeMidiOutActivity();
    bool TakeInternalMidiInActivity();
    bool TakeInternalMidiOutActivity();
    bool HasInternalMidiTargets() const;

    // ---- Sends and receives
    std::map<int32_t, TSModul*> mSendMap;
    int32_t mLastSendId = 0;
    std::vector<TSModul*> mReceives;

    void AddSend(TSModul* send);
    void RemoveSend(TSModul* send);
    bool IsSendRegistered(const TSModul* send) const;
    int32_t CountSends() const { return static_cast<int32_t>(mSendMap.size()); }
    // Found at once where it comes next after the given one, as the entries of a Receive mostly do.
    TSModul* FindSendByName(const std::string& name, const TSModul* after = nullptr) const;
    bool SendNameExists(const std::string& name) const;
    std::string NewSendName(const std::string& base) const;
    void AddReceive(TSModul* receive);
    void RemoveReceive(TSModul* receive);
    bool IsReceiveRegistered(const TSModul* receive) const;
    void RegisterSendsBelow(TSModul* module);
    void RegisterReceivesBelow(TSModul* module);
    void RebuildSendList();
    void RebuildReceiveList();
    void OfferSendsToReceive(TSModul* receive);
    void RefreshReceiveViews();

    // ---- Host automation
    struct AutomationEntry {
        int32_t id;
        TSModul* module;
        bool mSecond;
    };
    std::map<int32_t, AutomationEntry> mAutomationMap;
    static constexpr int32_t kHighestAutomationId = 1 << 24;  // that a file may bring
    int32_t mMaxAutomationId = 100, mAutomationBase = -1, mLastAutomationId = 0;
    uint8_t mHideNameInAutomation = 1;

    void AddAutomationControl(TSModul* module);
    void RemoveAutomationControl(TSModul* module);
    void SetAutomationId(TSModul* module, int32_t id, bool second);
    int32_t GetHighestMappedId() const;
    bool SetMaxAutomationId(int32_t n);
    TSrcVar* FindAutomationParam(int32_t localId) const;
    float GetAutomationValue(int32_t localId) const;
    void SetAutomationValue(int32_t localId, float value);
    void GetAutomationName(int32_t localId, char* name, int32_t size) const;
    bool GetAutomationInfo(int32_t localId, struct AutomationInfo& info) const;
    void CompressAutomationIds();
    void SortAndCompressAutomationIds();
    void SetAutomationBase(int32_t id);
    void ResetLastAutomationId();
    void SetHideNameInAutomation(bool on);

    // ---- Colours: 9 that the user chooses, 23 derived. Views keep the cells' addresses; write into them.
    uint32_t* mColors[32] = {};
    ZA::UIA::Picture* mPanelPicture = nullptr;  // 64 x 64, tiled behind the controls
    void AllocatePanelColors();
    void ReleaseColors();
    void DerivePanelColors();

    // ---- Snapshot state
    InstrSnapBank* mBanks[kNumSnapBanks] = {};
    InstrSnapBank* mCurrentBank = nullptr;
    int32_t mNumBanks = 1;
    int32_t* mParentRecalls[kNumSnapBanks] = {};  // 128 codes each: what to recall with the parent's snapshots
    TStr mSnapshotName;
    std::atomic<int32_t> mSelectedBank{0}, mSelectedSnapshot{0};  // by the user, or by MIDI
    int32_t mSnapshotA = -1, mSnapshotB = -1;                     // codes of a SnapPlace
    enum RecallSide : int32_t { kNoSide, kAtA, kLeftA, kAtB, kLeftB };
    int32_t mRecallSide = kNoSide;  // the end of the morph that was recalled last
    float mMorphPosition = 0, mMorphTarget = 0, mMorphStep = 0, mMorphTime = 1;
    float mRandomAmount = 0.5f;
    int32_t mRecallByMidi = 0, mRecallByParent = 0, mStoreByParent = 0;
    int32_t mSnapChanged = 0;  // store only what changed
    int32_t mFullBankPolicy = 3;
    int32_t mSnapshotDepth = 0;
    int32_t mBackupTaken = 0, mCompareOn = 0, mSnapshotModified = 0;
    uint8_t mMorphOnNextRecall = 0;
    int32_t mNextSnapId = 10000;
    std::vector<std::pair<int32_t, int32_t>> mSnapIdRemap;  // old, new
    OrderedModArray* mSnapModules = nullptr;
    OrderedSnapShotModArray* mSnapshotModules = nullptr;

    void AddSnapIdRemap(int32_t oldId, int32_t newId);
    void SetNextSnapId(int32_t id) { mNextSnapId = id; }
    int32_t NextSnapId(bool take);
    int32_t LastUsedSnapshot() const;
    int32_t CountUsedSnapshots(int32_t bank) const;  // -1 no such bank
    void SetSnapChanged(int32_t on);
    void SetRecallByParent(int32_t on);
    int32_t GetCurrentBankNumber() const;
    const TStr& GetCurrentBankName() const;
    int32_t GetSelectedSnapshot() const { return mSelectedSnapshot; }
    float GetMorphTime() const { return mMorphTime; }
    bool HasNoParentRecalls(int32_t bank) const;
    int32_t CountParentRecallTables() const;
    void RequestRecallFromWindow() { mMorphOnNextRecall = 1; }

    // ---- Snapshot banks
    int32_t CreateSnapBank();  // its number, -1 when all 16 are there
    bool CreateNewSnapBank(EventContext ctx);
    bool CloneSnapBank();
    bool DeleteSnapBank(InstrSnapBank* bank);
    void SelectSnapBank(InstrSnapBank* bank, bool undo, EventContext ctx);
    void SetBankName(const TStr& name, InstrSnapBank* bank);

    // ---- Snapshots
    int32_t StoreSnapshot(int32_t slot, const TStr& name, bool undo, int32_t childMode, EventContext ctx);
    void StoreSnapshotAt(int32_t slot);
    int32_t InsertSnapshot(int32_t slot, const TStr& name, EventContext ctx);
    int32_t AppendSnapshot(int32_t slot, const TStr& name, EventContext ctx);
    bool FindFreeSnapshot(int32_t& slot, bool insert);
    bool CompressSnapshots();
    void InitSnapshots();
    void DeleteSnapshot(int32_t bank, int32_t slot);
    void CopySnapshot(int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot);
    void MoveSnapshot(int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot);
    bool RenameSnapshot(int32_t slot, const TStr& name);
    SnapPlace DecodePlace(int32_t code) const;  // none when the bank is gone
    void StoreChildSnapshots(int32_t bank, int32_t slot, const TStr& name, int32_t mode, EventContext ctx);
    void CopyChildRecalls(int32_t fromBank, int32_t fromSlot, int32_t toBank, int32_t toSlot);
    void DeleteChildRecalls(int32_t bank, int32_t slot);
    void StoreBackupSnapshot();  // the first time since the last recall
    void MarkSnapshotChanged(EventContext ctx);
    void RefreshSnapshotLists(EventContext ctx);  // of the Snapshot modules here and inside
    TStr NextSnapshotName() const;
    TStr GetSnapshotName(int32_t slot) const;
    TStr GetSnapshotLabel(int32_t bank, int32_t slot) const;
    // The used snapshots of the current bank, and which of them is the selected one (-1 none).
    std::vector<TStr> ListSnapshots(int32_t& selected) const;
    int32_t FirstFreeSnapshot() const;  // 129 none
    int32_t FindFreeSlotInAnyBank() const;
    InstrSnapBank* FindBankWithFreeSlot() const;
    int32_t SnapshotListPosition(int32_t slot) const;
    int32_t SnapshotListPositionInBank(int32_t bank, int32_t slot) const;
    int32_t SnapshotAtListPosition(int32_t bank, int32_t n) const;  // -1 no such bank

    // ---- Recall and morph
    void RecallSnapshot(int32_t slot, EventContext ctx);
    bool RecallSnapshotValues(int32_t slot, bool byParent, EventContext ctx);
    bool MorphToSnapshot(int32_t slot, bool byParent, EventContext ctx);
    void RecallChildSnapshots(int32_t bank, int32_t slot, bool* changed, EventContext ctx);
    bool RecallSnapshotAB(bool byParent, bool useA, EventContext ctx);
    void RecallChildrenAB(bool useA, bool* changed, EventContext ctx);
    bool SetSnapshotA(int32_t bank, int32_t slot, bool recall, EventContext ctx);
    bool SetSnapshotB(int32_t bank, int32_t slot, bool recall, EventContext ctx);
    void SetChildMorphSources(bool isA, int32_t bank, int32_t slot, bool recall, bool* changed, EventContext ctx);
    void SetMorph(float position, bool onlyPosition, EventContext ctx);
    void MoveMorph(float position, bool onlyPosition, EventContext ctx);  // here, as SetMorph does it also inside
    void SetChildMorphs(float position, bool onlyPosition, EventContext ctx);
    void StepMorph(bool advance, EventContext ctx);
    bool SetMorphTime(float seconds, EventContext ctx);  // true when it was another
    bool Randomize(bool byParent, EventContext ctx);
    bool RandomizeAB(bool byParent, EventContext ctx);
    void SetRandomAmount(int32_t percent, bool byParent, EventContext ctx);
    bool RecallDefaults(bool byParent);
    void SetDefaultsFromCurrent();
    bool SetCompare(bool on);
    bool RecallReservedSlot(int32_t slot);
    bool DiffersFromSnapshot(int32_t bank, int32_t slot) const;
    bool DiffersInside(SnapPlace place) const;
    int32_t LoadSnapBankFile(TInOut& stream, int32_t slot,
                             bool header);         // how many came into the current or a new bank
    void WriteSnapBankFile(TInOut& stream) const;  // behind the file's header

private:
    template <class Owner>
    bool ChangeVoiceSetting(int32_t Owner::*setting, int32_t value);
    void SetNoteLimit(int32_t TInstr::*limit, int32_t note, EventContext ctx);
    void WriteVoiceMaster(TInOut& stream) const;
    void ReadOldPanelPicture(TInOut& stream);
    void ReadSettings(TInOut& stream, int32_t version);
    void ReadBanks(TInOut& stream);
    void ReadParentRecalls(TInOut& stream);
    static bool HasVoice(const TSModul* module, int32_t voice);
    void HandlePedalsAndPanic(int32_t cc, int32_t value, bool pressed, EventContext ctx);
    template <class InstrCommand, class ControlCommand, class IsOn>
    void SetForAllControls(const char* label, int32_t own, bool on, bool alsoOwn, const IsOn& isOn);
    bool Learn(int32_t remoteType, int32_t number, bool incremental);
    void StoreUndoable(int32_t slot, const TStr& name, int32_t childMode, EventContext ctx);
    void FinishStore(int32_t slot, EventContext ctx);
    bool MakeRoomAt(int32_t slot);
    void ReadBankUndoable(TInOut& stream, int32_t version, int32_t first, int32_t count);
    int32_t FindSlotForParent(int32_t parentBank, int32_t parentSlot, bool append) const;
    SnapPlace FindUsed(int32_t code) const;
    SnapPlace GetSelectedPlace() const;
    void TakeBackup();
    SnapPlace GetPlaceFor(int32_t parentBank, int32_t parentSlot) const;  // what the parent's snapshot recalls here
    int32_t GetParentRecall(int32_t parentBank, int32_t parentSlot) const;
    void SettleRecall(SnapPlace place, bool values, bool* changed, EventContext ctx);
    void SettleChildren(SnapPlace place, bool values, bool* changed, EventContext ctx);
    void TakeSide(int32_t slot, bool* changed, EventContext ctx);
    bool SelectForRecall(int32_t slot);
    void RecallSettings(int32_t slot, EventContext ctx);
    void RecallTempo(int32_t slot, EventContext ctx);
    void FinishRecall(int32_t slot, bool* changed, EventContext ctx);
    bool RecallSide(bool useA, EventContext ctx);
    bool SetMorphSource(bool isA, int32_t bank, int32_t slot, bool recall, EventContext ctx);
    void RenumberAutomationIds(const char* name, bool sorted);
    void RenumberAutomationIdsBelow(TSModul* structure, bool sorted, int32_t& next);
    void AddListener(ListenerList& list, TSModul* module, MidiListener handler = nullptr, bool first = false);
    void CallVoiceListeners(const ListenerList& list, int32_t voice, float velocity, EventContext ctx);
    void ForgetAllNotes(EventContext ctx);
    void NotePressed(const TSModul& module, int32_t note, int32_t key);
    void Press(TSrcVar* parameter, int32_t key);
};

float NextRandomUnit(TInstr& instrument);  // 0..1, from the instrument's own sequence

// Files and settings keep a colour with red in its lowest byte.
constexpr uint32_t SwapRedAndBlue(uint32_t c) { return (c & 0xFF00FF00) | (c & 0xFF) << 16 | (c >> 16 & 0xFF); }
