/*
 * Answers each request of a view at once, with null, false or an empty list, or by ignoring it, so
 * that views needn't test whether an application is there. It keeps no state, and ViewHost.cpp
 * uses one instance whenever no other host is installed. A pure virtual method added to ViewHost
 * needs an answer here too, or that instance can't be created.
 */
#pragma once

#include "views/ViewHost.h"

// Stands in while there is no program: it does nothing that views ask for.
class EmptyViewHost : public ViewHost {
public:
    ZA::PVX::ResourceManager* GetResourceManager() override { return nullptr; }
    // False means that the command wasn't recognised, so the caller may offer it elsewhere.
    bool InsertModule(int32_t, TSModul*, int32_t) override { return false; }
    bool OpenLibraryEntry(int32_t, TSModul*, int32_t) override { return false; }
    TSModul* OpenIntoStructure(const ZA::GP::FileName&, TSModul*, int32_t) override { return nullptr; }
    void OpenFileIntoStructure(int32_t, TSModul*, int32_t) override {}
    bool OpenStructure(const StructureProxy&, void*) override { return false; }
    void ShowEnsemblePanel() override {}
    void OpenFile(const ZA::GP::FileName&) override {}
    void SaveModuleAs(TSModul*) override {}
    void ImportFromAkaiDisk(TAudioFileMap&) override {}
    void ToggleAutomaticLayout() override {}
    void ToggleMidiLearn() override {}
    void ToggleRelativeLoad() override {}
    // Of the yes-or-no answers, only this one and GetSnapshotWindowFollows are true.
    bool AreHintsShown() const override { return true; }
    std::vector<int32_t> GetSampleRates() const override { return {}; }
    void SetRateFactor(int32_t) override {}
    void SetControlRate(int32_t) override {}
    void ToggleExternalSync() override {}
    // The lists belong to the caller and may hold earlier ports, so they are emptied rather than
    // left alone.
    void GetMidiPortLists(std::vector<MidiPort>& inputs, std::vector<MidiPort>& outputs) const override {
        inputs.clear();
        outputs.clear();
    }
    void ShowProperties() override {}
    void ShowCoreItemProperties(const ZA::SDI::PropertySet&, bool) override {}
    void SetPropertiesFallbackControl(ZA::UIA::Dialog*) override {}
    void NotifyPictureChanged(int32_t) override {}
    void ShowMapEditor(TSModul*) override {}
    void ToggleMapEditor() override {}
    void ShowSnapshots() override {}
    void ShowInstrumentInSnapshotWindow(TInstr*, bool) override {}
    bool GetSnapshotWindowFollows() const override { return true; }
    void ShowBrowser() override {}
};
