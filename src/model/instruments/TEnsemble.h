#pragma once

#include <atomic>
#include <list>
#include <string>
#include <vector>

#include "gp/CriticalSection.h"
#include "media/files/SharedFiles.h"
#include "media/samples/SampleList.h"
#include "model/Forward.h"
#include "model/graph/OrderedModArray.h"
#include "model/graph/StructureProxy.h"
#include "model/instruments/HeldKeys.h"
#include "model/instruments/RequestList.h"
#include "model/instruments/SentNotes.h"
#include "model/instruments/WindowLayouts.h"
#include "tools/TStr.h"
#include "uia/EventTarget.h"

namespace ZA::UIA {
struct KeyEventData;
}

// A run-time record that waits to exchange its contents with a module's; afterwards it holds the old ones.
struct RetiredRuntimeRecord {
    RetiredRuntimeRecord(ModuleRuntimeRecord* record, TSModul* module, TDelayBuffer* delay)
        : mpRecord(record), mpModule(module), mpDelay(delay) {}
    ~RetiredRuntimeRecord();
    RetiredRuntimeRecord(const RetiredRuntimeRecord&) = delete;

    ModuleRuntimeRecord* mpRecord;
    TSModul* mpModule;
    TDelayBuffer* mpDelay;  // goes with the record; null for modules without
    bool mReleased = false;
    void TransferRuntimeState();
};

// The document: the tree of modules, its engine, its history, and everything that is saved with them.
class TEnsemble : public ZA::UIA::EventTarget {
public:
    explicit TEnsemble(DocumentHost* app);
    ~TEnsemble() override;

    // ---- Life
    DocumentHost* mApp;
    TSModul* mRoot = nullptr;
    AudioEngine* mAudioEngine = nullptr;
    CommandManager* mCommandManager = nullptr;
    TEnsCom* mEnsCom = nullptr;
    PanelsetStore* mPanelsetStore = nullptr;
    THeap* mHeap = nullptr;
    uint8_t mClearing = 0;
    int32_t mTimerId = 0, mIdleTicks = 0;

    void Release(const TSModul& module);  // its keys, gates and buttons, whoever holds them; with all that is in it
    void ReleaseAll();
    void Clear();  // for the next document
    bool HandleEvent(int event, void* data) override;
    void StartIdleTimer(int32_t ms);
    void StopIdleTimer();
    bool OnIdle();
    // Modules and ports that are about to go; every pointer kept here to them goes too.
    void ForgetModule(TSModul* module);
    void ForgetPort(TInPort* port);

    // ---- Settings and state
    int32_t mSampleRate = 44100;
    int32_t mProtected = 0, mAutomaticLayout = 1;
    int32_t mSwitchReceiveSources = 0;  // Switch and Receive keep all their sources running
    int32_t mLegacyModeOff = 0;         // 1 means that legacy mode is off
    bool mHasMovedSamples = false;      // found elsewhere while the document was read
    std::atomic<bool> mModifiedOutsideHistory{false}, mModifiedUnannounced{false};  // also by the sound's own events
    float mStoredValues[kNumSnapSlots];
    int32_t mTempoBySnapshot = 0;  // "Set BPM by Snapshot"
    uint8_t mOldSpacebarBehaviour = 0;

    void SetSampleRate(int32_t rate, bool apply);
    void ApplySampleRate();
    bool IsProtected() const { return mProtected; }
    void SetProtected(bool on);
    bool IsAutomaticLayout() const { return mAutomaticLayout; }
    void SetAutomaticLayout(int32_t on) { mAutomaticLayout = on; }
    void OfferLegacyModeOff(const TStr& reason);
    void MarkChanged();                // by whoever sets what files hold; a command that runs has its step for that
    void MarkMoved(EventContext ctx);  // the same for controls, which also MIDI and the network move
    void MarkPlayed();                 // by somebody, who presses or lets go
    void MarkRecorded();               // a table, by notes and buttons; the song's own clock marks nothing
    std::atomic<bool> mIsPlayed{false}, mIsRecorded{false};  // since the song was opened or saved
    std::atomic<uint32_t> mNumMarks{0};  // of all threads: what the sound sets marks nothing, unless somebody began it
    void SetModifiedOutsideHistory(bool changed, bool announce);
    bool IsUnmodified() const;
    void SetModified(bool onlyMark);
    void SetOldSpacebarBehaviour(bool on) { mOldSpacebarBehaviour = on; }

    // ---- Undo
    int32_t mUndoRedoActive = 0;
    int32_t mSoundSteps = 0;  // that have begun, one inside another
    void Undo();
    void Redo();
    bool CanUndo() const;
    bool CanRedo() const;
    bool IsUndoRedoActive() const { return mUndoRedoActive; }
    bool IsEdit(EventContext ctx) const { return mIsEdit || (ctx == kGuiContext && mUndoRedoActive); }
    int32_t GetHistoryLimit() const;
    void SetHistoryLimit(int32_t n);
    void SetSelectedToDefault();

    // ---- Module updates
    void UpdateModulesFull();
    void UpdateModules();
    // After edits of wires alone.
    struct WireEdit {
        TInPort* input;
        TOutPort* output;
    };
    std::vector<WireEdit> mWireEdits;       // since the last update
    std::vector<TSModul*> mRewiredModules;  // all that the next update has to take over; empty: everything
    bool mRewiredEvents = false;            // their new listeners have to hear the present values
    void ApplyRewiring(EventContext ctx);
    void UpdateAfterWires();
    bool UpdateLocally(const std::vector<WireEdit>& edits);  // false: it takes a whole update
    bool CanUpdateLocally(const std::vector<WireEdit>& edits) const;
    void RebuildAndRestartAudio();
    void RequestModuleUpdate();
    void ApplyModuleUpdate(EventContext ctx);
    void ApplyRecordExchanges(EventContext ctx);
    void PurgeRetiredRecords();

    std::atomic<int32_t> mModuleUpdateRequested{0};
    std::list<RetiredRuntimeRecord> mRetiredRecords;
    OrderedModArray mSinkModules;
    OrderedModArray mReachedModules, mReachedDisplays;
    OrderedModArray mReachedTellers;      // those that hear or tell events; the others only compute sound
    OrderedModArray mReachedTriggers;     // those that look for triggers in a signal
    std::vector<TInPort*> mPendingPorts;  // inputs whose queues wait
    int32_t mReplayDepth = 0;             // triggers are ignored meanwhile
    bool mIsEdit = false;                 // during an update: nothing starts by itself but what was opened
    std::atomic<int32_t> mNumReplays{0};  // that all modules have heard
    std::atomic<TSModul*> mEventLoopModule{nullptr};
    int32_t mNestedDeliveries[kNumEventContexts] = {};        // running ones that found their destination busy
    std::atomic<int64_t> mLastTimes[kNumEventContexts] = {};  // that each thread has taken
    int64_t TakeNextTime(EventContext ctx) {                  // for what is said now (TOutPort::mSpokenAt)
        int64_t next = 1;
        for (const auto& last : mLastTimes) next = std::max(next, last.load(std::memory_order_relaxed) + 1);
        mLastTimes[ctx].store(next, std::memory_order_relaxed);
        return next;
    }
    TOutPort* mSoloSource[2] = {};
    TSModul* mAudioInModule = nullptr;
    TSModul* mAudioOutModule = nullptr;

    // ---- Lock. The audio thread holds it for its whole block; others for single calls, and give it up when it waits.
    // For a call that must not be interrupted there is EnsembleLock.
    enum LockState : int32_t { kNotInvolved, kWaiting, kHolding, kHoldingFirmly };
    ZA::GP::CriticalSection mLock;
    std::atomic<uint8_t> mLockHeld[kNumEventContexts] = {};
    std::atomic<int32_t> mLockState[kNumEventContexts] = {};

    // ---- Files
    int32_t mModuleStreamState = 0;
    enum LoadState : int32_t { kNotLoading, kLoading, kLoaded };  // an update is due then
    LoadState mLoadState = kNotLoading;
    void Tell(const TStr& text);  // at once; what is read tells all that it misses together, when it stands
    std::vector<std::string> mReadErrors;
    int32_t mNextModuleId = 0, mCopyCounter = 0;
    int32_t mParamIdCounter[2] = {};
    // Inputs of old files with several sources, each a child of the input's structure and its output.
    struct MergeFixup {
        TInPort* mPort;
        std::vector<std::pair<int32_t, int32_t>> mSources;
    };
    std::vector<MergeFixup> mMergeFixups;
    // The same of an old Audio Out's inputs for tuning and level.
    struct MasterFixup {
        TSModul* mAudioOut;
        std::vector<std::pair<int32_t, int32_t>> mSources[2];
    };
    std::vector<MasterFixup> mMasterFixups;

    static uint32_t ReadVersionWord(TInOut& stream);  // where the record starts; throws unless it can be read here
    void ReadEnsembleRecord(TInOut& stream);
    void WriteEnsembleRecord(TInOut& stream);
    std::vector<TSModul*> mStepFilterFixups, mValueFixups;  // see model/files/LoadFixups.h
    void DropLoadFixups();
    bool ConfirmSampleMapStorage(TSModul* module);
    void BeginModuleStream() {
        mModuleStreamState = 1;
        mStreamedSamples.clear();
        mStreamedTables.clear();
    }
    void MarkModuleRecordDone() { mModuleStreamState = 2; }
    void ResetModuleStream() { mModuleStreamState = 0; }
    bool IsModuleStreamBegun() const { return mModuleStreamState >= 1; }
    bool IsPastFirstModuleRecord() const { return mModuleStreamState >= 2; }
    int32_t TakeNextModuleId() { return mNextModuleId++; }
    void RaiseNextModuleId(int32_t n);
    void SetCopyCounter(int32_t n) { mCopyCounter = n; }
    void IncrementCopyCounter(bool on) { mCopyCounter += on; }
    void ResetParameterIdCounters();

    // ---- Clipboard and paste
    MemoryFile* mClipboardFile = nullptr;
    uint8_t mClipboardValid = 0;       // only instruments in it
    bool mIsClipboardForeign = false;  // copied in a document that is closed: its numbers mean other modules here
    TSModul* mPasteTarget = nullptr;
    bool mPasteSameInstrument = false;
    int32_t mPasteCount = 0, mCopying = 0;

    MemoryFile* GetClipboardFile() const { return mClipboardFile; }
    void SetClipboardValid(bool on) { mClipboardValid = on; }
    bool IsClipboardValid() const { return mClipboardValid; }
    void ClearClipboard();
    void CloseClipboard();
    void PasteFromClipboard(TSModul* structure, bool trim);

    // ---- MIDI
    struct MidiMessage {
        int32_t d1 = -1, d2 = -1, channel = -1;
    };
    int32_t mMidiOutPorts[32];  // -1 free
    int32_t mNumMidiOutPorts = 0;
    std::atomic<uint8_t> mMidiInActivity{0}, mMidiOutActivity{0};
    MidiMessage mLastInMessage, mLastInternalController;
    static constexpr size_t kMostPerChannel = 31;  // instruments; further ones hear nothing
    std::vector<TInstr*> mChannelInstr[16];        // that hear it
    std::atomic<int32_t> mMidiLearn{0};
    struct LearnRequest {  // what the audio thread has heard; the next idle tick assigns it
        TInstr* instrument = nullptr;
        int32_t kind = 0, number = 0;
        bool relative = false;
        // One for each instrument that heard something: any of them may have the selected control.
        bool operator==(const LearnRequest& other) const { return instrument == other.instrument; }
    };
    RequestList<LearnRequest> mLearnRequests;
    // A snapshot that an event on the audio thread wants to be stored. The next idle tick does it.
    struct StoreRequest {
        TInstr* instrument = nullptr;
        int32_t bank = 0, slot = 0;
        bool operator==(const StoreRequest&) const = default;
    };
    RequestList<StoreRequest> mStoreRequests;
    void ForgetRequests(const TInstr* instrument);
    void ApplyStore(const StoreRequest& request);
    int32_t mQwertyMidi = 0;    // 0 off, 1-16 a channel, 17 all
    int16_t mQwertyNotes[256];  // per key the note that it started, -1 none
    TMFPlayer* mMidiFilePlayer = nullptr;

    int32_t mPortProgramChanges = 0;  // that are being served: a recall that they cause sends none back
    HeldKeys mHeldKeys;
    std::vector<PressedControl> mPressed;  // also deleted ones that may come back
    int32_t mNumNotes = 0;                 // that voices have begun
    SentNotes mSentNotes{*this};

    void DispatchMidiIn(int32_t port, int32_t kind, int32_t channel, int32_t d1, int32_t d2, EventContext ctx);
    bool IsMidiHeard(int32_t port, int32_t channel) const;  // by any instrument
    void ReleaseMidiPort(int32_t port, EventContext ctx);   // what is held there comes up
    void HandleSystemMessage(int32_t subtype, int32_t d1, int32_t d2, EventContext ctx);
    void SendMidiMessage(int32_t port, int32_t kind, int32_t channel, int32_t d1, int32_t d2);  // port -1: all
    void SendMidiRealtime(int32_t port, int32_t status);
    void SendMidiSongPosition(int32_t port, float clocks);
    void SendMidiNoteOff(int32_t port, int32_t channel, int32_t note, int32_t velocity);
    void SendMidiNoteOn(int32_t port, int32_t channel, int32_t note, int32_t velocity);
    void SendMidiPolyPressure(int32_t port, int32_t channel, int32_t note, int32_t value);
    void SendMidiController(int32_t port, int32_t channel, int32_t cc, int32_t value);
    void SendMidiProgramChange(int32_t port, int32_t channel, int32_t program);
    void SendMidiChannelPressure(int32_t port, int32_t channel, int32_t value);
    void SendMidiPitchBend(int32_t port, int32_t channel, int32_t lsb, int32_t msb);
    enum MidiInLamp : uint8_t { kToolbarLamp = 1, kHeaderLamp = 2 };  // each takes its own bit
    bool TakeMidiInActivity(MidiInLamp lamp = kToolbarLamp) { return mMidiInActivity.fetch_and(uint8_t(~lamp)) & lamp; }
    bool TakeMidiOutActivity() { return mMidiOutActivity.exchange(0); }
    void JoinChannelLists(TInstr* instrument);  // of its receive channel, and no other
    void LeaveChannelLists(TInstr* instrument);
    bool IsMidiLearnOn() const { return mMidiLearn; }
    void SetMidiLearn(int32_t on) { mMidiLearn = on; }
    bool CaptureMidiLearn(TInstr* instrument, int32_t kind, int32_t port, int32_t d1, int32_t value);
    bool CaptureMidiLearnExternal(TInstr* instrument, int32_t kind, int32_t channel, int32_t d1, int32_t d2);
    int32_t GetQwertyMidi() const { return mQwertyMidi; }
    void SetQwertyMidi(int32_t mode);
    bool HandleQwertyKey(const ZA::UIA::KeyEventData& key, bool down);  // true when it was a note
    void DispatchQwertyMidi(int32_t note, int32_t velocity);
    void ReleaseQwertyNotes();  // the window lost the focus

    // ---- OSC (TEnsembleOsc.cpp)
    TOSCPortManager* mOscManager = nullptr;  // from the start of the program to its end, also while OSC is off

    void CreateOscManager();  // both while audio is suspended
    void ShutDownOsc();
    void AttachOscManager(TOSCPortManager* manager);
    void SendRealtimeMessage(int32_t status, EventContext ctx);  // to the peers, when this machine leads them

    // ---- Host automation: the instruments in the order of their ids
    struct AutomationRange {
        int32_t base;
        TInstr* instrument;
    };
    std::vector<AutomationRange> mAutomationList;
    int32_t mAutomationIdCount = -1;

    int32_t GetAutomationIdCount();
    void AddToAutomationOrder(TInstr* instrument);
    void RemoveFromAutomationOrder(TInstr* instrument);
    void RepackAutomationIdsAfter(TInstr* instrument, bool takeItsBase);
    void SwapAutomationOrder(TInstr* a, TInstr* b);
    void MoveAutomationInstrumentUp(TInstr* instrument);
    void MoveAutomationInstrumentDown(TInstr* instrument);
    TInstr* FindAutomationInstrument(int32_t& id) const;  // id becomes the instrument's own
    TSrcVar* FindAutomationParam(int32_t id) const;
    float GetAutomationValue(int32_t id) const;
    void SetAutomationValue(int32_t id, float value);
    void GetAutomationName(int32_t id, char* name, int32_t size) const;
    bool GetAutomationInfo(int32_t id, struct AutomationInfo& info) const;

    // ---- Snapshots, overload
    TSModul* mVoiceReductionCursor = nullptr;
    void StepMorphs();
    void ReduceVoicesAfterOverload();

    // ---- Windows
    StructureProxy mCurrentStructure, mSecondStructure;
    WindowLayoutSet mWindowLayouts;

    void WriteWindowLayouts(TInOut& stream) const;
    void ReadWindowLayouts(TInOut& stream, int32_t version);
    bool ReadWindowLayoutSet(ZA::GP::BinaryStream& stream);
    void StorePanelWindowLayout(const ToolWindowLayout& layout);
    void AddStructureWindowLayout(TSModul* module, const WindowStateRecord& placement);

    // ---- Decks, tables, core cells
    TPlayDeck* mPlayDeck = nullptr;
    TRecordDeck* mRecordDeck = nullptr;
    TPreviewPlayDeck* mPreviewDeck = nullptr;
    SampleList mSampleBuffers;  // one for each sound file that its samplers use
    std::vector<TRealArray*> tables;
    StreamedFiles mStreamedSamples, mStreamedTables;
    TRealArray* mEditTable = nullptr;
    TStr mCoreCompileError;
    ZA::SD::Studio* mCoreStudio = nullptr;
    bool mLastCompiling = false;
    bool mIsMutedForCompiling = false;
    float mCompileProgress = 0;

    TRecordDeck* GetRecordDeck() const { return mRecordDeck; }
    void SetEditTable(TRealArray* table);
    ZA::SDI::Structure FindCoreInstrument(int32_t id) const;
    void NotifyCoreCellState(TSModul* cell, ZA::SEC::CellState* state);  // for Debug Mode; null before it is freed

private:
    void TakeCompileResults();
    bool LeaveUpdateForLater();
    bool CaptureLearn(const LearnRequest& request);
    bool ApplyLearn(const LearnRequest& request);
    void ApplyRequests();
    void ReportEventLoop(TSModul* module);
    void ResetSettings();
    void ReadDeckSettings(TInOut& stream);
    void ReadOldInstruments(TInOut& stream, int32_t version, int32_t count);
    void ReadLegacyWindowLayouts(TInOut& stream, int32_t version);
    void SendToMidiPorts(int32_t port, int32_t status, int32_t d1, int32_t d2);
};
