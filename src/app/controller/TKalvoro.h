#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "ab/IInstrument.h"
#include "app/ToolWindow.h"
#include "gp/FileName.h"
#include "model/DocumentHost.h"
#include "model/instruments/WindowLayouts.h"
#include "platform/Files.h"
#include "uia/EventTarget.h"
#include "uia/HMenu.h"
#include "views/KalvoroCmdHandler.h"
#include "views/ViewHost.h"

class InstrumentMenuNode;
class KalvoroAudioBridge;
class PanelViews;
class PanelWindow;
class RecentFileList;
class StructureWindow;
class ToolboxForm;
struct StructureWindowStateRecord;
struct WindowStateRecord;

namespace ZA::UIA {
class WindowBase;
}

// The program's one document controller: owns the ensemble, knows the windows, takes the commands of the main menu, and
// is what documents, engine and views see of the application. Its operations lie in one source file per group below
// (TKalvoroFiles.cpp, TKalvoroAudio.cpp, ...). GUI thread only, unless said.
class TKalvoro : public ZA::UIA::EventTarget,
                 public KalvoroCmdHandler,
                 public DocumentHost,
                 public ViewHost,
                 public ZA::AB::IInstrument {
public:
    // ---- Life (TKalvoro.cpp)
    TKalvoro();
    ~TKalvoro() override;
    TKalvoro(const TKalvoro&) = delete;
    TKalvoro& operator=(const TKalvoro&) = delete;

    bool CreateEnsemble();
    void SetAudioBridge(KalvoroAudioBridge* bridge) { mpAudioBridge = bridge; }
    void SetMainWindow(ZA::UIA::WindowBase* window) { mpMainWindow = window; }
    ZA::UIA::WindowBase* GetMainWindow() const { return mpMainWindow; }
    void SetResourceManager(ZA::PVX::ResourceManager* manager) { mpResourceManager = manager; }
    ZA::PVX::ResourceManager* GetResourceManager() override { return mpResourceManager; }
    TEnsemble* GetEnsemble() const { return mpEnsemble; }

    KalvoroAudioBridge* mpAudioBridge = nullptr;  // owns this
    TEnsemble* mpEnsemble = nullptr;              // refilled for every document, never replaced
    ZA::UIA::WindowBase* mpMainWindow = nullptr;
    ZA::PVX::ResourceManager* mpResourceManager = nullptr;

    // ---- Start and end (TKalvoroStart.cpp)
    bool StartUp();       // false without an ensemble
    bool SaveSettings();  // also deletes the tool windows and the ensemble
    void SetMenuBar(const ZA::UIA::HMenu& menu) { mMainMenu = menu; }
    ZA::UIA::WindowBase* GetDialogOwner() const;  // the properties window when it is open, else the main window

    ZA::UIA::HMenu mMainMenu;
    std::unique_ptr<RecentFileList> mRecentFiles;

    // ---- Documents (TKalvoroFiles.cpp)
    int32_t NewEnsemble();
    void LoadTemplateOrDefault();
    void BuildDefaultDocument();
    void ResetAfterLoad();
    void OpenStartupEnsemble();
    void SetStartupFile(const std::string& file) { mStartupFile = file; }
    int32_t OpenDocument(const ZA::GP::FileName& file);  // 0 without an ensemble or when the user keeps the present one
    void OpenFile(const ZA::GP::FileName& file) override { OpenDocument(file); }
    bool LoadFile(const ZA::GP::FileName& file);
    void OpenEnsembleDialog();
    // An instrument's or macro's file becomes a module of the structure; null when it doesn't.
    TSModul* OpenIntoStructure(const ZA::GP::FileName& file, TSModul* structure, int32_t placement) override;
    void OpenFileIntoStructure(int32_t command, TSModul* structure, int32_t placement) override;
    bool SaveEnsemble();  // asks for a path when there is none; false when cancelled or failed
    bool SaveEnsembleAs();
    bool ConfirmDiscard();  // false: the user wants to keep the document as it is
    int32_t UpdateLastEnsembleValid();
    std::string GetDocumentTitle() const { return mDocumentName.GetBaseName(); }

    ZA::GP::FileName mDocumentName;
    platform::FileInfo mDocumentFile;  // as it was when the document was read or saved
    std::string mStartupFile;
    int32_t mFileOperation = 0;

    int32_t GetFileOperation() const override { return mFileOperation; }
    void SetFileOperation(int32_t operation) override { mFileOperation = operation; }
    bool IsBusy() const override { return mFileOperation == kReadingEnsemble; }
    bool IsQuiet() const override { return false; }  // there is always a user to tell, so no log is kept
    void MarkWarningsLogged() override {}
    void WriteLog(const std::string&) override {}
    bool RunOpenFileDialog(const std::string& title, ZA::GP::FileName& file, ZA::GP::FileKindGroup* filter) override;
    bool RunSaveFileDialog(const std::string& title, ZA::GP::FileName& file, ZA::GP::FileKindGroup* filter) override;
    ZA::GP::FileKindGroup* GetTableFileFilter() const override;
    void SaveModuleAs(TSModul* module) override;
    void ImportFromAkaiDisk(TAudioFileMap& map) override;
    std::string GetLastFolder(int32_t slot) const override;
    void RememberLastFolder(const ZA::GP::FileName& file, int32_t slot) override;
    std::string GetAudioFilesFolder() const override;
    void MakeAudioFilesFolder() override;
    std::string GetSampleEditor() const override;
    void SetSampleEditor(const std::string& path) override;

    // ---- Modules and selection (TKalvoroModules.cpp)
    bool InsertModule(int32_t command, TSModul* structure, int32_t placement) override;
    void SelectModule(TSModul* module, bool show) override;
    void OnSelectionChanged(TSModul* module) override;
    TSModul* GetSelectedModule() const override;
    void FollowSelection();  // on every tick, and before a click or key in a window that shows it
    TInstr* GetCurrentInstrument() const override { return mpCurrentInstrument; }
    void SetCurrentInstrument(TInstr* instrument) override;
    TInstr* GetTargetInstrument() const override;  // the snap master, else the root's
    void SetSnapMasterInstrument(TInstr* instrument) override { mpSnapMaster = instrument; }
    void RefreshSnapshotsAfterLoad();
    void OnModuleNameChanged(TSModul* module) override;
    void OnModuleDeleted(TSModul* module) override;
    void OnEnsembleClearing() override;
    void NotifyPictureChanged(int32_t picture) override;
    void UpdateToolbar() override { mToolbarDirty = true; }  // any thread; the tool bars follow on the next timer tick

    TSModul* mpSelectedModule = nullptr;  // the one that the windows show
    bool mSelectionChanged = false;       // since they were told
    TInstr* mpCurrentInstrument = nullptr;
    TInstr* mpSnapMaster = nullptr;

    // ---- Audio and clock (TKalvoroAudio.cpp)
    void SuspendAudio() override;
    bool ResumeAudio() override;
    bool IsAudioRunning() const override;
    void ToggleAudio();
    void ProcessAudio(float* const* inputs, float* const* outputs, int32_t numInputs, int32_t numOutputs,
                      int32_t frames);
    bool CheckOverload(bool overload) override;  // audio thread
    void OnMainWindowTimer();
    void SetDeviceMessage(const std::string& text);  // what is wrong with the sound device; stands in the title
    float GetDeviceLoad() const override;
    bool NextMidiEvent(int32_t sample, MidiRecord& event, int32_t& next) override;
    void SendMidiToDevice(const MidiRecord& event) override;
    std::string GetMidiInPortName(int32_t port) const override;
    std::string GetMidiOutPortName(int32_t port) const override;
    void GetMidiPortLists(std::vector<MidiPort>& inputs, std::vector<MidiPort>& outputs) const override;
    void CollectActiveOutputChannels();  // the open MIDI ports, which "all ports" stands for; while audio is suspended
    void SetInputChannelUsed(int32_t channel, bool used) override;
    void SetOutputChannelUsed(int32_t channel, bool used) override;
    bool IsInputChannelActive(int32_t slot) const override;
    bool IsOutputChannelActive(int32_t slot) const override;
    void ClockStart();
    void ClockStop();
    void SetTempo(float bpm);  // above 0, at most 500; others are ignored
    void TempoUp();
    void TempoDown();
    void SetControlRate(int32_t hz) override;
    void UpdateSampleRateMenu(float engineRate);
    void SelectEngineRate(int32_t rate);
    void SetDeviceSampleRate(int32_t rate) override { SelectEngineRate(rate); }
    std::vector<int32_t> GetSampleRates() const override { return mSampleRates; }
    void SetRateFactor(int32_t index) override;
    bool IsRateFactor(int32_t index) const;  // whether the ensemble runs at it

    static constexpr int32_t kNumRateFactors = 11;
    std::vector<int32_t> mSampleRates;  // what the device allows, one per factor
    int32_t mOverloadCount = 0;
    std::atomic<bool> mOverloadPending{false};
    std::string mDeviceMessage;

    // ---- Switches that the settings keep (TKalvoroSwitches.cpp)
    void ReadSwitches();
    void ToggleHints();
    void ToggleProblemMergers() { SetShowProblemMergers(!mShowProblemMergers); }
    void SetShowProblemMergers(bool on);
    void SetMuteDuringCompilation(bool on);
    void SetGlobalEventLoopDisabled(bool on);
    bool IsOptimizationAvailable() const;  // the processor's features, unless the settings say otherwise
    void ToggleOptimization();
    bool AreHintsShown() const override { return mShowHints; }
    bool IsEventLoopDisabled() const override { return mGlobalEventLoopDisabled; }
    bool IsMutedDuringCompilation() const override { return mMuteDuringCompilation; }
    bool ShowsProblemMergers() const override { return mShowProblemMergers; }
    bool IsOptimizationOn() const override { return mOptimizationAvailable && mOptimizationOn; }

    bool mShowHints = false, mGlobalEventLoopDisabled = false, mMuteDuringCompilation = false,
         mShowProblemMergers = false;
    bool mOptimizationAvailable = true, mOptimizationOn = true;

    // ---- Windows (TKalvoroWindows.cpp)
    void CreateWindows();
    void LoadToolWindowLayout();
    void SaveToolWindowLayout();
    void SaveMainWindowPlacement();
    void ToggleToolbar();
    bool IsToolboxVisible() const;
    void ShowEnsemblePanel() override;
    void ApplyWindowLayout() override;
    void StoreWindowLayout() override;
    void ClosePanelWindow() override;
    void RefreshPanelsets() override;
    void UpdateMainWindowTitle(bool onlyModifiedMark) override;

    std::unique_ptr<ToolboxForm> mToolbox;
    std::unique_ptr<PanelViews> mPanelViews;
    std::unique_ptr<PanelWindow> mPanelWindow;

    // ---- What all tool windows share (TKalvoroToolWindows.cpp)
    void CreateToolWindows();
    void DeleteToolWindows();
    template <class Window>
    void AddToolWindow(std::unique_ptr<Window> window) {
        mToolWindows[Window::kKind] = std::move(window);
    }
    // Null before the start-up and after the end.
    ToolWindow* GetToolWindow(ToolWindow::Kind kind) const { return mToolWindows[kind].get(); }
    template <class Window>
    Window* GetToolWindow() const {
        return static_cast<Window*>(GetToolWindow(Window::kKind));
    }
    bool IsToolWindowOpen(ToolWindow::Kind kind) const { return mToolWindows[kind] && mToolWindows[kind]->IsOpen(); }
    bool IsToolWindowInSight(ToolWindow::Kind kind) const {
        return mToolWindows[kind] && mToolWindows[kind]->IsInSight();
    }
    template <class Member, class... Arguments>
    void TellToolWindows(Member member, Arguments&&... arguments) const {
        for (const std::unique_ptr<ToolWindow>& window : mToolWindows)
            if (window) (window.get()->*member)(arguments...);
    }
    bool RestoresToolsFromEnsemble() const;  // else their places are stored in the settings
    void SetRestoreToolsFromEns(bool on);
    bool IsBrowserSnapOnTop() const;  // the two float; else they lie among the document windows
    void SetBrowserSnapOnTop(bool on);
    void LoadToolLayouts();
    WindowLayoutSet GetStoredToolLayouts() const;
    void SetStoredToolLayouts(const WindowLayoutSet& layouts);
    WindowLayoutSet GetToolLayouts() const;  // as the windows stand now
    void ApplyToolLayouts(const WindowLayoutSet& layouts);
    void NoteToolsInFront(const WindowLayoutSet& layouts);
    void BringToolsToFront();
    void ResetToolWindowPositions();
    // Gives one that was never placed its home. False when it has a place.
    bool PlaceFirstTime(ToolWindow::Kind kind, WindowStateRecord& place) const;

    std::array<std::unique_ptr<ToolWindow>, ToolWindow::kNumKinds> mToolWindows;
    WindowLayoutSet mToolLayouts;                 // as this program has read or stored them last
    std::vector<ToolWindow::Kind> mToolsInFront;  // of the last document's windows, the lowest first

    // ---- Structure windows (TKalvoroStructures.cpp)
    bool OpenStructure(const StructureProxy& structure, void* window) override;
    void OpenStructureWindow(TSModul* module, void* window) override;
    bool OpenStructureWindowFromRecord(const StructureWindowStateRecord& record);  // a new one
    void ShowStructureWindow();                                                    // the first one, or the ensemble's
    void CloseStructureWindowsOf(TSModul* module, bool children) override;
    void CloseAllStructureWindows() override;
    void OnStructureWindowClosed(StructureWindow* window);
    void StoreStructureWindows();
    void UpdateStructureWindowTitles();
    bool MeasuresCpu() const;
    void ToggleCpuMeasure();
    void ToggleShowModuleSorting();
    void ToggleShowEventOrder();
    void ToggleRelativeLoad() override { mShowRelativeLoad = !mShowRelativeLoad; }
    bool ShowsModuleSorting() const override { return mShowModuleSorting; }
    bool ShowsEventOrder() const override { return mShowEventOrder; }
    bool ShowsRelativeLoad() const override { return mShowRelativeLoad; }

    std::vector<StructureWindow*> mStructureWindows;  // oldest first; each deletes itself when it is closed
    bool mShowModuleSorting = false, mShowEventOrder = false, mShowRelativeLoad = false;

    // ---- Properties window (TKalvoroProperties.cpp)
    void CreatePropertiesWindow();
    void ShowProperties() override;
    void ToggleProperties();
    void OpenProperties(TSModul* module) override;
    void RefreshProperties(TSModul* module = nullptr) override;
    void ShowCoreItemProperties(const ZA::SDI::PropertySet& item, bool show) override;
    void SetPropertiesFallbackControl(ZA::UIA::Dialog* dialog) override;

    // ---- Sample map editor (TKalvoroMapEditor.cpp)
    void CreateMapEditor();
    void ShowMapEditor(TSModul* sampler) override;
    void ToggleMapEditor() override;
    TSModul* GetMapEditorModule() const override;
    void SetMapEditorModule(TSModul* module) override;
    void QueueMapEntryForEditor(TAudioFileMapEntry* entry) override;
    void ShowMapEntryInEditor(TAudioFileMapEntry* entry) override;

    // ---- Snapshot window (TKalvoroSnapshots.cpp)
    void CreateSnapshotWindow();
    void ShowSnapshots() override;
    void ToggleSnapshots();
    void ShowInstrumentInSnapshotWindow(TInstr* instrument, bool bringUp) override;
    void UpdateSnapshotWindow() override;
    void MarkSnapshotWindowDirty(TInstr* instrument, uint32_t flags) override;  // also on the audio thread
    void OnInstrumentRemoved(TSModul* module) override;
    void SnapBankFileCommand(TInstr* instrument, bool save);  // loads or saves its current bank
    bool GetSnapshotWindowFollows() const override { return mSnapshotWindowFollows; }
    void SetSnapshotWindowFollows(bool on) { mSnapshotWindowFollows = on; }

    bool mSnapshotWindowFollows = true;  // the current instrument

    // ---- Browser (TKalvoroBrowser.cpp)
    void CreateBrowser();
    void ShowBrowser() override;
    void ToggleBrowser();
    void RefreshBrowser();

    // ---- Menus of the libraries (TKalvoroLibraries.cpp)
    void RescanLibraries();  // also refreshes the browser
    bool BuildLibraryMenu(Library library, ZA::UIA::HMenu& menu) override;
    bool OpenLibraryEntry(int32_t command, TSModul* structure, int32_t placement) override;

    std::unique_ptr<InstrumentMenuNode> mLibraryTrees[3][2];  // by Library: the factory's and the user's

    // ---- Player, recorder and MIDI file (TKalvoroDecks.cpp)
    void CreateDeckWindows();
    void TogglePlayer();
    void ToggleRecorder();
    void ImportMidiFile();
    void LoadMidiFile(const ZA::GP::FileName& file);  // and plays it from its start
    void LoadMidiFileBeside(const ZA::GP::FileName& ensemble);
    void CloseMidiFile();
    void PlayMidiFile();
    void ToggleMidiFileLoop();
    void ToggleMidiFileTempo();
    std::string GetDocumentFolder() const override { return mDocumentName.GetFolder(); }

    bool mMidiFileLoaded = false;

    // ---- Dialogs of the settings (TKalvoroDialogs.cpp)
    void ShowAudioMidiSettings() override;
    void ShowPreferences();
    void ShowAbout();

    // ---- For a host (TKalvoroHost.cpp): programs are the snap master's snapshots, parameters the automation ids
    void GetInputPinName(int32_t pin, PinProperties& properties) override;
    void GetOutputPinName(int32_t pin, PinProperties& properties) override { GetInputPinName(pin, properties); }
    int32_t GetProgram(int32_t channel) override;
    int32_t SetProgram(int32_t channel, int32_t program) override;
    std::string GetProgramName(int32_t channel, int32_t program, int32_t size) override;
    void SetProgramName(int32_t channel, int32_t program, const std::string& name) override;
    int32_t GetNumParameters(int32_t channel) override;
    bool GetParameterProperties(int32_t number, ParameterProperties& properties) override;
    std::string GetParameterValueText(int32_t number, int32_t channel) override;
    std::string GetParameterDisplay(int32_t number, float value) override;
    bool ParseParameterText(int32_t number, const std::string& text, float& value) override;
    float GetParameterValue(int32_t number, int32_t channel) override;
    void SetParameterValue(int32_t number, float value, int32_t channel, int32_t frame) override;
    std::string GetParameterName(int32_t number, int32_t maxLength) override;
    void SplitParameterNumber(int32_t hostNumber, int32_t& parameter, int32_t& channel) override;
    void NotifyParameterToBridge(int32_t id, float value) override { NotifyHostParameterValue(id, value); }
    void NotifyHostParameterValue(int32_t id, float value) override;
    void NotifyHostParametersChanged() override;
    void NotifyHostProgramChanged() override;
    void NotifyHostProgramsChanged() override;
    void NotifyHostAllChanged() override;

    bool mAutomationNaming = true;  // else parameters are only numbered

    // ---- OSC (TKalvoroOsc.cpp)
    void RestoreOsc();  // starts it when it ran at the last exit
    void ShowOscSettings();

    // ---- Events and commands of the main menu (TKalvoroCommands.cpp)
    bool HandleEvent(int event, void* data) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;
    bool HandleMainWindowDrop(int event, void* data);
    void OpenRecentFile(int32_t index);
    void ToggleMidiLearn() override;
    void ToggleProtection();
    void ToggleAutomaticLayout() override;
    void ToggleExternalSync() override;
    void ToggleMidiClockOut();
    void ToggleEventOption();
    void StorePanelset(int32_t index);
    void RecallPanelset(int32_t index);

private:
    bool HasPath() const { return !mDocumentName.GetFolder().empty(); }  // a new document has none
    bool HasOwnFile() const;
    Host* GetListeningHost() const;  // none while a document comes or goes
    void ClearDocument();
    bool ReplaceDocument(const ZA::GP::FileName& file);
    void FinishDocument();
    void StoreLastEnsemble();
    bool ConfirmOverwrite() const;
    bool WriteDocument(const ZA::GP::FileName& file);
    TSModul* InsertWithoutHistory(int32_t type, int32_t placement);

    std::atomic<bool> mToolbarDirty{false};
};

// Asks whether legacy mode shall go off, when what was added holds core cells.
void WarnOfCoreCells(TSModul& added, const char* what);
