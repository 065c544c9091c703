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

// Everything that the document and the engine ask of the application. TKalvoro implements it; tests use TestHost.
// A function that a host doesn't know answers "nothing".
class DocumentHost {
public:
    virtual ~DocumentHost() = default;

    // Audio. Suspending is counted: it runs again after as many resumes. Any thread may ask whether it runs.
    virtual void SuspendAudio() = 0;
    virtual bool ResumeAudio() = 0;
    virtual bool IsAudioRunning() const = 0;
    virtual bool CheckOverload(bool /*overload*/) { return false; }
    virtual float GetDeviceLoad() const { return 0; }
    // The next message due at this sample of the block; next becomes the sample of the one after it, -1 when there is
    // none.
    virtual bool NextMidiEvent(int32_t /*sample*/, MidiRecord& /*event*/, int32_t& next) {
        next = -1;
        return false;
    }
    virtual void SendMidiToDevice(const MidiRecord& /*event*/) {}
    virtual void SetDeviceSampleRate(int32_t /*rate*/) {}
    virtual void NotifyParameterToBridge(int32_t /*id*/, float /*value*/) {}
    virtual void SetInputChannelUsed(int32_t /*channel*/, bool /*used*/) {}
    virtual void SetOutputChannelUsed(int32_t /*channel*/, bool /*used*/) {}
    virtual bool IsInputChannelActive(int32_t slot) const { return slot < 2; }
    virtual bool IsOutputChannelActive(int32_t slot) const { return slot < 2; }
    virtual std::string GetMidiInPortName(int32_t /*port*/) const { return {}; }
    virtual std::string GetMidiOutPortName(int32_t /*port*/) const { return {}; }

    virtual bool IsOptimizationOn() const { return true; }
    virtual bool IsEventLoopDisabled() const { return false; }  // everywhere, whatever structures allow
    virtual bool IsMutedDuringCompilation() const { return false; }
    virtual bool ShowsProblemMergers() const { return false; }
    // What the boxes of structures show in place of their names.
    virtual bool ShowsModuleSorting() const { return false; }
    virtual bool ShowsEventOrder() const { return false; }
    virtual bool ShowsRelativeLoad() const { return false; }  // as a share of their structure's

    virtual bool IsBusy() const { return false; }  // loading: updates wait

    // Selection and refreshes
    virtual void SelectModule(TSModul* /*module*/, bool /*show*/) {}
    virtual TSModul* GetSelectedModule() const { return nullptr; }  // the one in the properties window
    virtual void RefreshProperties(TSModul* /*module*/ = nullptr) {}
    virtual void SetMapEditorModule(TSModul* /*module*/) {}
    virtual void UpdateSnapshotWindow() {}
    virtual void MarkSnapshotWindowDirty(TInstr* /*instrument*/, uint32_t /*flags*/) {}
    virtual void UpdateToolbar() {}  // off the GUI thread only a flag
    virtual TInstr* GetCurrentInstrument() const { return nullptr; }
    virtual void SetCurrentInstrument(TInstr* /*instrument*/) {}
    virtual TInstr* GetTargetInstrument() const { return nullptr; }
    virtual void SetSnapMasterInstrument(TInstr* /*instrument*/) {}
    virtual void OnModuleNameChanged(TSModul* /*module*/) {}
    virtual void OnInstrumentRemoved(TSModul* /*module*/) {}
    virtual void OnModuleDeleted(TSModul* /*module*/) {}
    virtual void OnEnsembleClearing() {}  // all modules are about to go, and the root's instrument
    virtual void QueueMapEntryForEditor(TAudioFileMapEntry* /*entry*/) {}
    virtual void ShowMapEntryInEditor(TAudioFileMapEntry* /*entry*/) {}
    virtual void OpenProperties(TSModul* /*module*/, bool /*flag*/) {}
    virtual void OpenStructureWindow(TSModul* /*module*/, void* /*window*/) {}
    virtual void CloseStructureWindowsOf(TSModul* /*module*/, bool /*children*/) {}
    virtual void CloseAllStructureWindows() {}
    virtual void ShowAudioMidiSettings() {}
    virtual void ClosePanelWindow() {}
    virtual void UpdateMainWindowTitle(bool /*onlyModifiedMark*/) {}
    virtual void UpdatePanelsetResizer() {}
    virtual void RefreshPanelsets(bool /*compact*/) {}  // the lists of the panel window
    virtual void ApplyWindowLayout() {}                 // the ensemble's, after it was read
    virtual void StoreWindowLayout() {}                 // before it is written

    // Files and messages
    enum Library : int32_t { kInstrumentLibrary, kMacroLibrary, kCoreCellLibrary };
    virtual bool BuildLibraryMenu(Library, ZA::UIA::HMenu& /*menu*/, int32_t& /*counter*/) {
        return false;
    }  // true: there are entries
    virtual int32_t GetFileOperation() const { return kNoFileOperation; }
    virtual void SetFileOperation(int32_t /*operation*/) {}
    // The name comes in as the start and goes out as the user's choice. The filter may be null: all files.
    virtual bool RunOpenFileDialog(const std::string& /*title*/, ZA::GP::FileName&, ZA::GP::FileKindGroup* /*filter*/) {
        return false;
    }
    virtual bool RunSaveFileDialog(const std::string& /*title*/, ZA::GP::FileName&, ZA::GP::FileKindGroup* /*filter*/) {
        return false;
    }
    virtual bool IsQuiet() const { return false; }  // nobody answers questions: what is to be said goes to the log
    virtual void MarkWarningsLogged() {}
    virtual void WriteLog(const std::string& /*text*/) {}
    virtual ZA::GP::FileKindGroup* GetTableFileFilter() const { return nullptr; }  // what a table can be read from
    enum FolderSlot : int32_t { kSampleFolder = 5, kTableFolder = 7 };
    virtual std::string GetLastFolder(int32_t /*slot*/) const { return {}; }
    virtual void RememberLastFolder(const ZA::GP::FileName& /*file*/, int32_t /*slot*/) {}
    virtual std::string GetDocumentFolder() const { return {}; }    // where the ensemble was saved
    virtual std::string GetAudioFilesFolder() const { return {}; }  // of the preferences
    virtual std::string GetSampleEditor() const { return {}; }      // the program that the user edits samples with
    virtual void SetSampleEditor(const std::string& /*path*/) {}

    // Host interface: nothing outside this program listens.
    virtual void NotifyHostParametersChanged() {}
    virtual void NotifyHostParameterValue(int32_t /*id*/, float /*value*/) {}
    virtual void NotifyHostProgramChanged() {}
    virtual void NotifyHostProgramsChanged() {}
    virtual void NotifyHostAllChanged() {}

    // The structures of core cells are read and written between a begin and its end, which bracket a whole stream.
    // Outside of them, and for a damaged structure, std::logic_error is thrown.
    void BeginCoreRead(bool keepsIds);
    void ReadCoreStructure(TInOut& stream, const ZA::SDI::Instrument& instrument);
    void EndCoreRead() { mpCoreReader.reset(); }
    void BeginCoreWrite();
    bool WriteCoreStructure(TInOut& stream, const ZA::SDI::Instrument& instrument);
    void EndCoreWrite() { mpCoreWriter.reset(); }

private:
    std::shared_ptr<ZA::SD::CoreFileContext> mpCoreReader, mpCoreWriter;
};
