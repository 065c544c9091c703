#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/MidiRecord.h"
#include "model/Forward.h"
#include "model/RefreshFlags.h"
#include "tools/TStr.h"

// What the program is reading or writing. Readers and writers treat ids and paths by it.
enum FileOperation : int32_t {
    kNoFileOperation = 0,
    kReadingEnsemble = 1,
    kWritingEnsemble = 2,
    kReadingInstrument = 3,
    kReadingMacro = 5,
    kReadingCoreCell = 7,
};

// Everything that the document and the engine ask of the application. TKalvoro implements it; a host
// without windows and devices starts from EmptyDocumentHost.
class DocumentHost {
public:
    virtual ~DocumentHost() = default;

    // Audio. Suspending is counted: it runs again after as many resumes. Any thread may ask whether it runs.
    virtual void SuspendAudio() = 0;
    virtual bool ResumeAudio() = 0;
    virtual bool IsAudioRunning() const = 0;
    virtual bool CheckOverload(bool overload) = 0;
    virtual float GetDeviceLoad() const = 0;
    // The next message due at this sample of the block; next becomes the sample of the one after it, -1 when there is
    // none.
    virtual bool NextMidiEvent(int32_t sample, MidiRecord& event, int32_t& next) = 0;
    virtual void SendMidiToDevice(const MidiRecord& event) = 0;
    virtual void SetDeviceSampleRate(int32_t rate) = 0;
    virtual void NotifyParameterToBridge(int32_t id, float value) = 0;
    virtual void SetInputChannelUsed(int32_t channel, bool used) = 0;
    virtual void SetOutputChannelUsed(int32_t channel, bool used) = 0;
    virtual bool IsInputChannelActive(int32_t slot) const = 0;
    virtual bool IsOutputChannelActive(int32_t slot) const = 0;
    virtual std::string GetMidiInPortName(int32_t port) const = 0;
    virtual std::string GetMidiOutPortName(int32_t port) const = 0;

    virtual bool IsOptimizationOn() const = 0;
    virtual bool IsEventLoopDisabled() const = 0;  // everywhere, whatever structures allow
    virtual bool IsMutedDuringCompilation() const = 0;
    virtual bool ShowsProblemMergers() const = 0;
    // What the boxes of structures show in place of their names.
    virtual bool ShowsModuleSorting() const = 0;
    virtual bool ShowsEventOrder() const = 0;
    virtual bool ShowsRelativeLoad() const = 0;  // as a share of their structure's

    virtual bool IsBusy() const = 0;  // loading: updates wait

    // Selection and refreshes
    // Which of the selected modules the windows show, or which structure while nothing is selected. `show` opens the
    // properties window.
    virtual void SelectModule(TSModul* module, bool show) = 0;
    virtual void OnSelectionChanged(TSModul* module) = 0;  // it is selected now, or no longer
    virtual TSModul* GetSelectedModule() const = 0;        // the one in the properties window
    virtual void RefreshProperties(TSModul* module = nullptr) = 0;
    virtual TSModul* GetMapEditorModule() const = 0;  // null while the sample map editor is closed
    virtual void SetMapEditorModule(TSModul* module) = 0;
    virtual void UpdateSnapshotWindow() = 0;
    virtual void MarkSnapshotWindowDirty(TInstr* instrument, uint32_t flags) = 0;
    virtual void UpdateToolbar() = 0;  // off the GUI thread only a flag
    virtual TInstr* GetCurrentInstrument() const = 0;
    virtual void SetCurrentInstrument(TInstr* instrument) = 0;
    virtual TInstr* GetTargetInstrument() const = 0;
    virtual void SetSnapMasterInstrument(TInstr* instrument) = 0;
    virtual void OnModuleNameChanged(TSModul* module) = 0;
    virtual void OnInstrumentRemoved(TSModul* module) = 0;
    virtual void OnModuleDeleted(TSModul* module) = 0;
    virtual void OnEnsembleClearing() = 0;  // all modules are about to go, and the root's instrument
    virtual void QueueMapEntryForEditor(TAudioFileMapEntry* entry) = 0;
    virtual void ShowMapEntryInEditor(TAudioFileMapEntry* entry) = 0;
    virtual void OpenProperties(TSModul* module) = 0;
    virtual void OpenStructureWindow(TSModul* module, void* window) = 0;
    virtual void CloseStructureWindowsOf(TSModul* module, bool children) = 0;
    virtual void CloseAllStructureWindows() = 0;
    virtual void ShowAudioMidiSettings() = 0;
    virtual void ClosePanelWindow() = 0;
    virtual void UpdateMainWindowTitle(bool onlyModifiedMark) = 0;
    virtual void RefreshPanelsets() = 0;   // the lists of the panel window
    virtual void ApplyWindowLayout() = 0;  // the ensemble's, after it was read
    virtual void StoreWindowLayout() = 0;  // before it is written

    // Files and messages
    enum Library : int32_t { kInstrumentLibrary, kMacroLibrary, kCoreCellLibrary };
    virtual bool BuildLibraryMenu(Library library, ZA::UIA::HMenu& menu) = 0;  // true: there are entries
    virtual int32_t GetFileOperation() const = 0;
    virtual void SetFileOperation(int32_t operation) = 0;
    // The name comes in as the start and goes out as the user's choice. The filter may be null: all files.
    virtual bool RunOpenFileDialog(const std::string& title, ZA::GP::FileName& file, ZA::GP::FileKindGroup* filter) = 0;
    virtual bool RunSaveFileDialog(const std::string& title, ZA::GP::FileName& file, ZA::GP::FileKindGroup* filter) = 0;
    virtual bool IsQuiet() const = 0;  // nobody answers questions: what is to be said goes to the log
    virtual void MarkWarningsLogged() = 0;
    virtual void WriteLog(const std::string& text) = 0;
    virtual ZA::GP::FileKindGroup* GetTableFileFilter() const = 0;  // what a table can be read from
    enum FolderSlot : int32_t { kSampleFolder = 5, kTableFolder = 7 };
    virtual std::string GetLastFolder(int32_t slot) const = 0;
    virtual void RememberLastFolder(const ZA::GP::FileName& file, int32_t slot) = 0;
    virtual std::string GetDocumentFolder() const = 0;    // where the ensemble was saved
    virtual std::string GetAudioFilesFolder() const = 0;  // of the preferences
    virtual void MakeAudioFilesFolder() = 0;              // when the first recording goes there
    virtual std::string GetSampleEditor() const = 0;      // the program that the user edits samples with
    virtual void SetSampleEditor(const std::string& path) = 0;

    // For a host that embeds the program
    virtual void NotifyHostParametersChanged() = 0;
    virtual void NotifyHostParameterValue(int32_t id, float value) = 0;
    virtual void NotifyHostProgramChanged() = 0;
    virtual void NotifyHostProgramsChanged() = 0;
    virtual void NotifyHostAllChanged() = 0;

    // The structures of core cells are read and written between a begin and its end, which bracket a whole stream.
    // Outside of them, and for a damaged structure, std::logic_error is thrown.
    void BeginCoreRead(bool keepsIds);
    void ReadCoreStructure(TInOut& stream, const ZA::SDI::Instrument& instrument);
    void EndCoreRead() { mpCoreReader.reset(); }
    void BeginCoreWrite(bool compresses);  // a copy within the program needn't be small
    bool WriteCoreStructure(TInOut& stream, const ZA::SDI::Instrument& instrument);
    void EndCoreWrite() { mpCoreWriter.reset(); }

private:
    std::shared_ptr<ZA::SD::CoreFileContext> mpCoreReader, mpCoreWriter;
};
