#pragma once

#include <atomic>
#include <span>
#include <string>
#include <vector>

#include "engine/SongPlace.h"
#include "gp/FileName.h"
#include "model/Forward.h"
#include "model/RefreshFlags.h"
#include "model/catalogue/ModuleDefinition.h"
#include "tools/TPoint.h"
#include "tools/TStr.h"

// The settings of Grain Cloud and Cloud Delay, with the window tables made from them.
struct GrainSettings {
    int32_t mAttackShape = 0;
    int32_t mDecayShape = 0;
    int32_t mMaxGrains = 0;
    int32_t mGainCorrection = 0;
    int32_t mPJStatic = 0;
    float mAttackTable[4096];
    float mDecayTable[4096];
};

// A module's place among the ensemble's sinks.
struct SinkSlot {
    TSModul* mpModule = nullptr;
    int32_t mPosition = -1;
};
struct SinkEntry {
    TSModul* mpModule = nullptr;
    SinkSlot* mpSlot = nullptr;  // only for types that can be a sink
};

// Which modules of a structure are written, and under which numbers others find them.
struct SelectionRecord {
    TSModul* mpStructure = nullptr;
    int32_t mNumWritten = 0;
    int32_t mTermPosition[kMaxChildren];
    int32_t mWrittenIndex[kMaxChildren];  // -1: not written
    SelectionRecord();
};

// Every built-in module, every macro, every instrument and the ensemble's root.
// Its operations lie in one source file per group below (TSModulPorts.cpp, TSModulFiles.cpp, ...).
class TSModul {
public:
    enum StateBits : uint8_t {
        kMuted = 1,
        kDefaultName = 2,
        kDefaultInfo = 4,
        kOff = 8,           // not in the engine; events pass it by
        kUnreached = 0x10,  // nothing that is heard or shown depends on it
        kRemote = 0x20,     // bits 6 and 7: remote type
        // Found anew in every run, never stored.
        kRunState = kOff | kUnreached,
    };
    enum OptionBits : uint8_t {
        kModeMask = 3,
        kOptionFlag = 4,
        kStoreSamples = 0x20,
        kOscillatorMode = 0x40,
        kPanelToMidi = 0x80
    };
    enum FlagBits : uint8_t {
        kIncremental = 1,
        kRemoteToMidi = 2,
        kVoiceReduction = 4,
        kSolo = 8,
        kForcedMono = 0x10,
        kEventKind = 0x20,
        kHoldsReached = 0x40,
    };
    enum ButtonMode : int32_t { kTriggerMode = 1, kGateMode, kToggleMode };
    enum RemoteType : int32_t { kControllerRemote, kPressureRemote, kNoteRemote };
    enum SignalMode : int32_t { kOpen, kEvent, kAudio, kResolving };
    enum FindKinds : int32_t { kAnyKind = 0, kStructures = 1, kCoreCells = 2, kInstruments = 4, kSamplers = 8 };

    // ---- Identity and life
    TSModul(TEnsemble* ensemble, TSModul* parent);
    virtual ~TSModul();
    TSModul(const TSModul&) = delete;
    TSModul& operator=(const TSModul&) = delete;

    void SetType(int32_t type);
    void SetName(const TStr& text);
    void SetInfo(const TStr& text);
    TStr GetTypeName() const;
    bool IsStructureHolder() const;
    bool IsMacro() const;
    bool IsCoreCell() const;
    bool Has(uint32_t traits) const;  // any of these ModuleTrait bits in its catalogue row
    bool IsSampler() const;
    bool IsPanelControl() const;
    bool HasParamX() const;
    bool HasParamY() const;
    bool HasSnapshotValue() const;
    bool IsMidiListenerType() const;
    bool CarriesControlValue() const;
    bool IsEnsembleRoot() const { return !mpParent; }
    bool IsInEdit() const;  // an update, in which nothing starts by itself
    bool IsAtEnsembleLevel() const;
    void InitEnsembleRoot();
    void CreateArraySlot();
    void ReleaseArraySlot();

    TEnsemble* mpEnsemble;
    TInstr* mpInstr = nullptr;             // an Instrument's own, else its parent's
    TSModul* mpParent;                     // null for the root
    ModuleRuntimeRecord* mpMem = nullptr;  // the engine's; null before the first compile
    ModuleRuntimeRecord* GetRunningRecord() const { return mStateBits & kOff ? nullptr : mpMem; }
    SongPlace mSongPlace;  // of its first voice, when it was switched off
    int32_t mType = ModuleType::kMacro;
    int32_t mId;              // unique in the ensemble
    int32_t mSaveNumber = 0;  // inside one stream, then 0
    int32_t mSnapId = -1;     // the number shown, plus 10000
    int32_t mFileVersion = 0;
    int32_t mMode = 0;  // by type, as ButtonMode
    TStr mName, mInfo;
    ZA::GP::FileName mFileName;                  // last loaded from or saved to
    std::string mSendName;                       // the Send that a Receive hears
    std::atomic<uint8_t> mStateBits{kRunState};  // event delivery reads kOff on any thread
    uint8_t mOptionBits = 1 | kOptionFlag;
    uint8_t mFlags = 0;
    uint8_t mSpareFlags = 0;
    bool mSelected = false, mAlwaysActive = false;
    bool mIsOpened = false;  // with a file or a copy, and hasn't run yet: what lies at its triggers starts it
    const ModuleDescriptor* mpDescriptor = nullptr;
    const ModuleDefinition* mpDefinition = nullptr;
    SinkEntry* mpSinkEntry = nullptr;

    static bool GetCreateBackups();
    static void SetCreateBackups(bool on);
    static bool GetReloadLastEnsemble();
    static void SetReloadLastEnsemble(bool on);

    // ---- Tree
    TSModul** mppChild = nullptr;  // structure holders only, 128 slots
    int32_t mNumChildren = 0;
    TSModul* mpPendingChild = nullptr;

    static constexpr int32_t kMaxDepth = 200;  // below the root; files with more are refused
    static constexpr const char* kTooDeepText = "Structures can't be nested any deeper.";
    int32_t GetDepth() const;
    bool HasDepthFor(int32_t childType) const;  // a new structure needs a level for its own modules too
    TSModul* FindById(int32_t id, int32_t kinds);
    TSModul* FindBySaveNumber(int32_t number);
    TSModul* FindBySnapId(int32_t id);  // not into child instruments
    TSModul* FindByType(int32_t type);
    bool CollectNamePath(std::vector<TStr>& names, const TSModul* target) const;
    void NumberTree();
    void ClearNumbers();
    TSModul* CreateChild(int32_t type);  // not yet in the array; null when 128 are there
    TSModul* CreateChildFromFile(const ZA::GP::FileName& file);
    void PrepareChild(TSModul* child);
    TSModul* InsertPendingChild(int32_t index);
    void InsertExistingChild(TSModul* child, int32_t index);
    TSModul* InsertNewChild(int32_t type, int32_t placement);
    void DeleteWithViews(TSModul* child);              // at once, no undo
    void RemoveChild(TSModul* child);                  // out of the array, not deleted
    int32_t IndexOfChild(const TSModul* child) const;  // -1 absent
    // Null: inside the document. A deleted module lives on in the history and still names its parent, but it isn't.
    bool LiesInside(const TSModul* ancestor) const;
    TSModul* FindNextVoiceReductionInstrument(TSModul*& after);
    void CollectChildInstruments();
    void CollectSnapshotModules();
    static void RebuildChildInstrumentLists(TSModul* module);
    void AddToOrderedArray(OrderedModArray& array, TSModul* module, bool undo);
    void AddToOrderedArrayTree(OrderedModArray& array, TSModul* module, bool undo);

    // ---- Ports
    TInPort** mppInPort = nullptr;
    TOutPort** mppOutPort = nullptr;
    int32_t mNumInPorts = 0;
    int32_t mNumOutPorts = 0;
    int32_t mInCapacity = 0;  // slots behind the two arrays
    int32_t mOutCapacity = 0;
    int32_t mBlockCount = 0;     // least number of growing blocks
    int32_t mTerminalIndex = 0;  // the holder's port that an In or Out stands for
    TInPort* mpTerminalInPort = nullptr;
    TOutPort* mpTerminalOutPort = nullptr;
    int32_t mAdaptState = kOpen;
    bool mIsThrough = false;  // macros, terminals, Send, Receive, Switch

    void AllocatePortArrays();
    void FreePortArrays();
    void SetupFromDescriptor(const ModuleDescriptor& descriptor);     // a new module
    void CompleteFromDescriptor(const ModuleDescriptor& descriptor);  // one that was read
    void CreateTypeData(const ModuleDescriptor& descriptor);
    void ResolveAdaptivePortsTree();
    void ResolveInputsAs(bool audio);
    void ResolveOutputsAs(bool audio);
    void AdaptModulePorts();
    bool HasAdaptivePorts() const;
    bool HasGrowingInputs() const;
    bool HasGrowingOutputs() const;
    bool AddPortBlock(int32_t inPosition, const IPBlockDefinition* inputs, int32_t outPosition,
                      const OPBlockDefinition* outputs);
    TSModul* AddInTerminal(int32_t position, bool undo);
    TSModul* AddOutTerminal(int32_t position, bool undo);
    void BindInTerminal(TSModul* terminal, TInPort* port);
    void BindOutTerminal(TSModul* terminal, TOutPort* port);
    bool InsertInPorts(TInPort** ports, int32_t count, int32_t position);
    bool InsertOutPorts(TOutPort** ports, int32_t count, int32_t position);
    bool RemoveInPorts(TInPort** ports, int32_t count, int32_t position);
    bool RemoveOutPorts(TOutPort** ports, int32_t count, int32_t position);
    bool RemovePortBlock(int32_t index, bool undo, bool inputSide);
    bool KeepsUnwiredPorts() const;  // others drop a block that nobody uses any more
    bool OnInputUnwired(TInPort* port, bool undo);
    bool OnOutputUnwired(TOutPort* port, bool undo);
    void SetGrowMin(int32_t blocks);
    void ApplyGrowMin();
    void TrimGrowingPorts();
    void UpdateInPortType(int32_t index);
    void UpdateOutPortType(int32_t index);
    void UpdateAllInPortTypes();
    void UpdateAllOutPortTypes();
    void ApplyDefinitionOption(int32_t option);  // 0 mode, 1 flag
    bool AddReceiveEntry(TSModul* send, int32_t index, int32_t sendId);
    bool RemoveReceiveEntry(TSModul* send);
    void ShiftSwitchPosition(int32_t old, int32_t index, int32_t count, bool inserted, bool apply);
    void FollowChoice();  // routes a Switch or Receive as its position says; on the GUI thread only
    void FollowChoicesTree();
    void RelinkPorts();
    void SetVoiceMode(int32_t kind);
    void UpdateAudioInChannels();
    void UpdateAudioOutChannels();

    // ---- Parameters. A name with Y is the second parameter's.
    TSrcVar* mpParamX = nullptr;
    TSrcVar* mpParamY = nullptr;

    float GetRangeMin() const;
    float GetRangeMinY() const;
    void SetRangeMin(float x);
    void SetRangeMinY(float x);
    float GetRangeMax() const;
    float GetRangeMaxY() const;
    void SetRangeMax(float x);
    void SetRangeMaxY(float x);
    float GetStepSize() const;
    float GetStepSizeY() const;
    void SetStepSize(float x);
    void SetStepSizeY(float x);
    int32_t GetStepCount() const;
    int32_t GetStepCountY() const;
    void SetStepCount(int32_t n);
    void SetStepCountY(int32_t n);
    int32_t GetMouseResolution() const;
    int32_t GetMouseResolutionY() const;
    void SetMouseResolution(int32_t n);
    void SetMouseResolutionY(int32_t n);
    int32_t GetLowerLimit() const;
    void SetLowerLimit(int32_t n);
    int32_t GetUpperLimit() const;
    void SetUpperLimit(int32_t n);
    float GetDefaultValue() const;
    float GetDefaultValueY() const;
    void SetDefaultValue(float x);
    void SetDefaultValueY(float x);
    int32_t GetDefaultIndex() const;
    void SetDefaultIndex(int32_t index);
    bool IsButtonOn() const;
    void SetButtonValue(bool on);
    int32_t GetMode() const { return mMode; }
    void SetMode(int32_t mode);
    void SetControlPosition(int32_t position, bool update, bool force);
    void SetControlPositionY(int32_t position);
    void SetNormalizedX(float x);  // in the control's own units
    void SetNormalizedY(float x);
    int32_t GetValuePosition() const;
    int32_t GetValuePositionY() const;
    int32_t StepPosition(int32_t delta);
    int32_t StepPositionY(int32_t delta);
    float GetDisplayValue() const;
    float GetValueY() const;
    void SendPanelValue(int32_t output, int32_t stateWord, float value);
    void TakeValuesAsDefault();
    bool StoreSnapshotFlags();
    bool AnySnapshotFlagsInTree();
    int32_t GetSnapIsolate() const;
    void SetSnapIsolate(int32_t on);
    int32_t GetMorphIsolate() const;
    void SetRandomIsolate(int32_t on);
    int32_t GetAutomationId(bool second = false) const;
    void SetAutomationId(int32_t id, bool second);
    bool IsAutomationDisabled() const;
    void SetAutomationDisabled(bool on);
    int32_t GetSnapArraySize() const;
    void ResizeSnapArray(int32_t n);
    int32_t GetPerSecond() const;
    void SetPerSecond(int32_t n);
    bool IsPerSecondOn() const;
    void SetLimitSpeed(bool on);
    int32_t GetSnapshotNumber() const { return mSnapId - 10000; }
    void SetSnapId(int32_t shownNumber);  // refuses one that is taken
    void RenumberSnapIds();
    int32_t GetSoftTakeover() const;
    void SetSoftTakeover(int32_t on);
    int32_t GetNoteNumber() const;
    int32_t GetNoteNumberY() const;
    void SetNoteNumber(int32_t n);
    void SetNoteNumberY(int32_t n);
    bool IsSwitchOffEnabled() const;
    void SetSwitchOffEnabled(bool on);
    bool IsContinuous() const;
    void SetContinuous(bool on);
    bool GetMidiOutDisabled() const;
    void SetMidiOutDisabled(bool on);
    bool GetUseInstrSendChannel() const;
    void SetUseInstrSendChannel(bool on);

    // ---- MIDI
    bool SetMidiRemote(bool on);
    void SetRemoteType(int32_t type);  // 0 controller, 1 poly pressure, 2 note
    int32_t GetRemoteType() const { return mStateBits >> 6; }
    void SetRelativeRemote(bool on);
    void SetRemoteToMidi(bool on);
    void SetPanelToMidi(bool on);
    static void HandleRemoteValue(TSModul* module, int32_t number, float value, int32_t voice, int32_t unison,
                                  EventContext ctx);
    void RegisterWithInstrument();
    void UnregisterFromInstrument();

    // ---- Mute, solo, mono
    void SetMute(bool on);
    void MuteTree();
    void UnmuteTree();
    void SetSolo(bool on);
    void SoloInstrument();
    void UnsoloTree();
    void LeaveSolo();         // before it is taken out of its structure
    void ReachSoloSources();  // of the root, at every update: the wires inside the solo instrument may be others
    void ForceMonoTree();
    void ClearMonoTree();
    void SetMono();
    void ClearMono();
    bool IsForcedMono() const { return mFlags & kForcedMono; }
    bool HasMonoSwitch() const;
    int32_t NumVoices() const;  // 1 when forced mono or mono by type, else the instrument's
    void ApplyVoiceCount();     // to what keeps something for each voice
    void ApplyVoiceCountsRecursive();
    void SetAutoVoiceReduction(bool on);

    // ---- Kernel and options

    void SetInterpolation(int32_t mode);
    void SetXFadeCurve(int32_t curve, bool apply);
    void SetOptionFlag(bool on, bool apply);
    bool GetOptionFlag() const { return mOptionBits & kOptionFlag; }
    void SetWrapMode(int32_t mode);
    int32_t GetWrapMode() const;
    void SetQualityType(int32_t type);
    void SetFilterDistorted(bool on);
    void SetOscillatorMode(bool on);

    // ---- Events
    int32_t mEventBusy[kNumEventContexts] = {};  // a delivery runs in that context
    uint8_t mNoEventLoops = 0;                   // cuts loops; core cells always do
    uint8_t mLooped = 0;
    uint8_t mNeedsEnsembleLock = 0;
    bool mInitPending = false;  // while all values are told again: its turn is still to come
    uint8_t mSendsValues = 0;
    uint8_t mHasDerivedOutputs = 0;

    void SetBreakEventLoopsTree(bool on);
    void SendOutputValues(EventContext ctx);
    void SendDerivedOutputs(EventContext ctx);
    void ResendValuesRecursive(EventContext ctx);
    void RemoveEventTargetTree(TInPort* input);
    void RemoveEventConnectionsFromFeeders();

    // ---- Engine
    int32_t mEngineIndex = -1;  // place in the order of processing
    int32_t mSortVisited = 0;
    int32_t mReachPass = 0;
    int32_t mTreePlace = 0;    // of all modules, at the last whole update
    int32_t mFanOutCount = 0;  // outputs that feed more voices, and the most voices among them
    int32_t mFanOutVoices = 0;
    float mCpuLoad = 0;

    float UpdateCpuUsage(bool measure);
    void ReachTree();
    void ResetReachTree(int32_t& place);
    void Reach();
    void ReachPanelControlsTree();
    bool HasReachedSource(int32_t pass);
    bool ReachIfFed(int32_t pass);
    bool IsForcedRoot() const;
    bool IsOutputEndpoint() const;
    void BuildFeedingConnectionsTree(bool undo);
    void RebuildFeedingConnectionsTree(bool undo);
    void RefreshFeedingFlagsTree();
    void RefreshInputFeedingFlags();
    void RefreshOutputFeedingFlags();
    void CreateRuntimeRecord();
    ModuleRuntimeRecord* BuildRuntimeRecord();
    void UpdateRuntimeRecordsTree();
    bool EventOutputCountChanged() const;
    bool FirstRecordCountChanged() const;
    bool SecondRecordCountChanged() const;
    void CountEventOutputNeeds();
    bool NeedsNewRecord() const;
    void LinkPortsToRecord();
    void ResetRuntimeStateTree();
    void PrepareSwitchOnTree();
    void PrepareSwitchOn();
    void SwitchTree();
    void ReleaseForSwitchOff();
    void RemoveFromAudioTree();
    void UpdateVoiceMismatchTree();
    void ReleaseRuntime();
    void ApplySampleRate();
    void UpdateRateConstant();
    void UpdateRateConstantsRecursive();
    void ResetRuntimeState();
    void ReinitSampleState();

    // ---- Samples, delays, tables
    TAudioFileMap* mpSampleMap = nullptr;
    TAudioFileMapEntry* mpCurEntry = nullptr;
    TDelayBuffer* mpDelay = nullptr;
    TRecordBuffer* mpRecBuffer = nullptr;
    TSampleBlock* mpPlayBlock = nullptr;
    TSampleBlock* mpRecBlock = nullptr;
    THDStreaming* mpStreaming = nullptr;
    TRealArray* mpTable = nullptr;
    TArrayModParams* mpArrayParams = nullptr;
    TArrayViewParams* mpArrayViewParams = nullptr;
    TCtrlViewParams* mpCtrlViewParams = nullptr;
    TBitmapCtrlViewParams* mpBitmapParams = nullptr;
    int64_t* mpRampTable = nullptr;  // 1024 entries of a Ramp Osc
    float mRampScale = 0;
    int32_t mSyncA = 12;  // a Sync Pls.'s rate and length in clocks
    int32_t mSyncB = 6;
    GrainSettings* mpGrainSettings = nullptr;
    std::atomic<bool> mIsWatched = false;      // a panel shows this Scope
    std::atomic<bool> mRedrawPending = false;  // and hasn't seen its last trace yet: no new one starts
    K5XData* mpK5XData = nullptr;              // a core cell's structure and code

    void AllocateGrainBuffers();
    void BuildGrainAttackTable(int32_t shape);
    void BuildGrainDecayTable(int32_t shape);
    int32_t GetGrainAttack() const;
    void SetGrainAttack(int32_t shape);
    int32_t GetGrainDecay() const;
    void SetGrainDecay(int32_t shape);
    int32_t GetGrainCount() const;
    void SetGrainCount(int32_t n);
    void SetupRampOscTable();
    void ApplyTableParams(bool repick);
    void RecomputeTableSizes();
    void ResizeDelayState(bool repick);
    void SampleMapChanged(bool repick);
    void NotifySampleChanged(bool onlyRefresh, EventContext ctx);
    int32_t GetDelayLengthMs() const;
    void SetDelayLengthMs(int32_t ms);
    int32_t GetEventDelayLength() const;
    void SetEventDelayLength(int32_t n);
    float GetPlayPosition() const;    // -1 when idle
    float GetRecordPosition() const;  // frames of a tape: 0 unless it records, -1 without a running deck
    // The loop of a sampler, or where a cloud's grains end; far below 0 for what there isn't.
    void GetPlayPositions(float& first, float& second) const;
    float GetTapePosition() const;
    float GetScopeLevel() const;  // where its panel shows 0, from -1 to 1
    void ResetTapeDeck();         // ends a recording and rewinds; its file is closed a little later
    void StopTapeDeck();          // the same, and the file is whole and closed afterwards
    bool NeedsSampleAnalysis() const;
    bool HasSampleSource() const;
    bool CanUseSampleSource() const;
    bool IsStereoAsMono() const;
    void SetStereoAsMono(bool on);
    bool SaveTapeToFile();
    int32_t GetSelectedVoice() const;
    void SetSelectedVoice(int32_t voice);

    // What the user asks for. They say what went wrong; true: the module has changed.
    bool SamplerOpenMapFile();
    bool SamplerLoadMap(const ZA::GP::FileName& file, bool ignoreRootKey);  // a map, or a sound file alone
    bool SamplerAddOrReplaceSample(bool replace);                           // also for tape decks
    bool SamplerAddSample(const ZA::GP::FileName& file);
    bool SamplerAddSamples(std::span<const ZA::GP::FileName> files);  // shown once
    bool SamplerReplaceSample(const ZA::GP::FileName& file, TAudioFileMapEntry* entry);
    void SamplerReload();
    bool TapedeckLoadAudioFile(const ZA::GP::FileName& file);
    bool SamplerSaveAudioFile();  // of a tape deck
    void CloudDelaySaveBuffer();

    // ---- Files
    // Reading throws std::logic_error. What was read enters the history as a whole, with the command that inserts it.
    void ReadRecord(TInOut& stream);
    void WriteRecord(TInOut& stream, const SelectionRecord* selection);
    void ReadStructure(TInOut& stream, int32_t inOffset = 0, int32_t outOffset = 0);
    TSModul* ReadChild(TInOut& stream, int32_t inOffset = 0, int32_t outOffset = 0);  // behind the others
    void WriteStructure(TInOut& stream, const SelectionRecord* selection);
    void WriteToStream(TInOut& stream, int32_t mode,
                       const std::vector<TSModul*>* list);  // 0 tree, 1 selected, 3 listed
    void SaveToFile(const ZA::GP::FileName& file);          // asks nothing: see TEnsemble::ConfirmSampleMapStorage
    TSModul* InsertFromFile(const ZA::GP::FileName& file, int32_t placement);
    void RestoreWiresTree(bool trim);
    void CopySelectionToStream(TInOut& stream);
    void CopyListToStream(TInOut& stream, const std::vector<TSModul*>& list);
    void PasteFromStream(TInOut& stream, bool trim);
    void DuplicateSelected(const std::vector<TSModul*>* list);
    void RemoveSpreadersAndDecosTree();
    void DefaultRecordViewFlags(uint32_t& word) const;  // the flag word of records up to version 312
    void UnpackOldRecordFlags(uint32_t word);
    void ConvertOldModules(bool record);  // once a file's links are restored: those of the next three that it needs
    void ConvertSwitch2x2Tree(bool record);
    void ConvertPre410Tree(bool record);
    void ConvertPre420Tree(bool record);
    int32_t mNumInPortsRead = 0, mNumOutPortsRead = 0, mNumChildrenRead = 0;  // that follow the record

    // ---- Views
    ModViewData* mpStructView = nullptr;
    ICtrlData* mpCtrlData = nullptr;  // null for types without a panel presence

    ModViewWithStructureData* GetStructViewData() const;
    void RefreshPanelViews(uint32_t flags);  // off the GUI thread this only marks
    void RefreshStructView(uint32_t flags);
    void RedrawViews();
    void ResetPanelViews();
    void ShowInParentViews();
    void HideInParentViews();
    bool IsShownOnPanel(int32_t panel) const;
    void SetPanelVisible(int32_t mask, bool on);
    void SetControlVisibility(bool visible, int32_t mask, bool skipInstruments);
    void Select();
    void SelectAlone();  // and nothing else
    void Deselect();
    void DeselectChildren();
    void DeselectTree();
    TSModul* FindSelected();  // the first
    void OpenProperties();
    void RefreshProperties();
    void OpenStructureWindow(void* window);
    void SetProtectedTree(bool on);
    void NotifySampleMapEdited();
    enum Placement : int32_t { kAtInsertPoint = 1, kAtPanelPoint, kAmongOutputs, kAmongInputs };
    void PlaceNewView(int32_t kind);                       // where the place is taken, at the next free one
    void PlaceNewControls(int32_t first);                  // of the children that have come together, from this one on
    void LayoutPanels(bool onlyInstruments, bool nested);  // of old documents
    void ControlInset(TPoint& position, int32_t panel) const;
    void GridOrderInstrumentPanels();
    void NormalizeStructurePositions();
    void CollectShownInstruments(std::vector<TSModul*>& list);
    void BuildInsertMenu(ZA::UIA::HMenu* menu, bool instruments);
    void BuildPanelControlMenu(ZA::UIA::HMenu* menu);
    bool HasControlOnPanel(int32_t panel) const;
    void MirrorOneSidedPanels();
    float GetInputValue(int32_t voice, int32_t port) const;  // of an audio input; 0 while the module is off
    float GetOutputValue(int32_t voice, int32_t port) const;
    float TakeMeterValue();
};

ModuleKernel ChooseModuleKernel(TSModul* module, bool second);
ModuleKernel UnitDelayStoreKernel(const TSModul* module);  // the half of a Unit Delay that takes its input
void MarkModuleLooped(TSModul* module);
void MarkTreeForAudioStart(TSModul* module);  // while no block runs: every module starts anew with the next update
void ReplayValues(TEnsemble& ensemble, EventContext ctx);  // after an update
int32_t GetStartPosition(const TSModul& module);           // among those that send their values at the start; -1: none
void UpdateModuleSortingAll(AudioEngine* engine);
TSModul* FindSoloInstrument(TSModul* module);  // itself or below; null when none plays solo
void ResolveVoiceMasters(TSModul* module, bool undo);
