/*
 * Supplies defaults for what the document asks of the application: calls are ignored, and
 * questions get false, null, zero or empty text, with few exceptions. Suspending, resuming and
 * querying audio stay abstract, so a derived host must define those three before it can be
 * created. Setters store nothing, so a getter answers the same after its setter was called; a host
 * that needs such a pair overrides both. The begin and end calls for core structures are not
 * virtual and work as in the base.
 */
#pragma once

#include "model/DocumentHost.h"

// Does nothing and answers "nothing": the base of hosts without windows and devices. They still say how audio stands.
class EmptyDocumentHost : public DocumentHost {
public:
    bool CheckOverload(bool) override { return false; }
    float GetDeviceLoad() const override { return 0; }
    bool NextMidiEvent(int32_t, MidiRecord&, int32_t& next) override {
        // -1 tells the caller that no further message is due; next has to be set even though there
        // is no event to return.
        next = -1;
        return false;
    }
    void SendMidiToDevice(const MidiRecord&) override {}
    void SetDeviceSampleRate(int32_t) override {}
    void NotifyParameterToBridge(int32_t, float) override {}
    void SetInputChannelUsed(int32_t, bool) override {}
    void SetOutputChannelUsed(int32_t, bool) override {}
    // Slots 0 and 1 count as active, slot 2 and above do not; the outputs follow the same rule.
    bool IsInputChannelActive(int32_t slot) const override { return slot < 2; }
    bool IsOutputChannelActive(int32_t slot) const override { return slot < 2; }
    std::string GetMidiInPortName(int32_t) const override { return {}; }
    std::string GetMidiOutPortName(int32_t) const override { return {}; }
    // On, unlike the other switches here, which are off.
    bool IsOptimizationOn() const override { return true; }
    bool IsEventLoopDisabled() const override { return false; }
    bool IsMutedDuringCompilation() const override { return false; }
    bool ShowsProblemMergers() const override { return false; }
    bool ShowsModuleSorting() const override { return false; }
    bool ShowsEventOrder() const override { return false; }
    bool ShowsRelativeLoad() const override { return false; }
    bool IsBusy() const override { return false; }
    void SelectModule(TSModul*, bool) override {}
    void OnSelectionChanged(TSModul*) override {}
    TSModul* GetSelectedModule() const override { return nullptr; }
    void RefreshProperties(TSModul* = nullptr) override {}
    TSModul* GetMapEditorModule() const override { return nullptr; }
    void SetMapEditorModule(TSModul*) override {}
    void UpdateSnapshotWindow() override {}
    void MarkSnapshotWindowDirty(TInstr*, uint32_t) override {}
    void UpdateToolbar() override {}
    TInstr* GetCurrentInstrument() const override { return nullptr; }
    void SetCurrentInstrument(TInstr*) override {}
    TInstr* GetTargetInstrument() const override { return nullptr; }
    void SetSnapMasterInstrument(TInstr*) override {}
    void OnModuleNameChanged(TSModul*) override {}
    void OnInstrumentRemoved(TSModul*) override {}
    void OnModuleDeleted(TSModul*) override {}
    void OnEnsembleClearing() override {}
    void QueueMapEntryForEditor(TAudioFileMapEntry*) override {}
    void ShowMapEntryInEditor(TAudioFileMapEntry*) override {}
    void OpenProperties(TSModul*) override {}
    void OpenStructureWindow(TSModul*, void*) override {}
    void CloseStructureWindowsOf(TSModul*, bool) override {}
    void CloseAllStructureWindows() override {}
    void ShowAudioMidiSettings() override {}
    void ClosePanelWindow() override {}
    void UpdateMainWindowTitle(bool) override {}
    void RefreshPanelsets() override {}
    void ApplyWindowLayout() override {}
    void StoreWindowLayout() override {}
    bool BuildLibraryMenu(Library, ZA::UIA::HMenu&) override { return false; }
    // Readers and writers treat ids and paths by this value, so a host that loads or saves
    // documents has to keep what SetFileOperation gives it.
    int32_t GetFileOperation() const override { return kNoFileOperation; }
    void SetFileOperation(int32_t) override {}
    // False reads as a cancelled dialog: AskForFile stops there, and OpenForModule returns null.
    bool RunOpenFileDialog(const std::string&, ZA::GP::FileName&, ZA::GP::FileKindGroup*) override { return false; }
    bool RunSaveFileDialog(const std::string&, ZA::GP::FileName&, ZA::GP::FileKindGroup*) override { return false; }
    // A host where nobody answers questions overrides this together with WriteLog, which drops its
    // text here.
    bool IsQuiet() const override { return false; }
    void MarkWarningsLogged() override {}
    void WriteLog(const std::string&) override {}
    // Null is a valid answer, which the file dialogs take as all files.
    ZA::GP::FileKindGroup* GetTableFileFilter() const override { return nullptr; }
    std::string GetLastFolder(int32_t) const override { return {}; }
    void RememberLastFolder(const ZA::GP::FileName&, int32_t) override {}
    std::string GetDocumentFolder() const override { return {}; }
    std::string GetAudioFilesFolder() const override { return {}; }
    void MakeAudioFilesFolder() override {}
    std::string GetSampleEditor() const override { return {}; }
    void SetSampleEditor(const std::string&) override {}
    void NotifyHostParametersChanged() override {}
    void NotifyHostParameterValue(int32_t, float) override {}
    void NotifyHostProgramChanged() override {}
    void NotifyHostProgramsChanged() override {}
    void NotifyHostAllChanged() override {}
};
