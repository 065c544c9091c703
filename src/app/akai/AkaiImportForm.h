#pragma once

#include "akai/TAkaiDevice.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Dialog.h"

namespace ZA::PVX {
class ListControl;
}

// What the user has chosen in the lists.
struct AkaiImportSelection {
    TAkaiDevice device;
    int32_t partition = 0;
    int32_t volume = 0;
    int32_t program = 0;
    int32_t sample = 0;
};

// The dialog that browses a sampler's disk from left to right, and makes one of its programs a sampler's map.
class AkaiImportForm : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    enum ControlId : int32_t {
        kMuteSwitch = 2,
        kDiskName = 5,
        kDriveList = 7,
        kPartitionList = 8,
        kVolumeList = 9,
        kProgramList = 10,
        kSampleList = 11,
        kMuteLabel = 13,
        kCloseSwitch = 15,
        kStatusLabel = 16,
        kVolumeToMapSwitch = 27,
        kSaveProgramSwitch = 28,
        kReloadSwitch = 29,
        kLoadSwitch = 32,
        kDiskToMapSwitch = 33,
    };

    AkaiImportForm(TAudioFileMap& map, ZA::PVX::ResourceManager* resources);  // the map is a module's
    ~AkaiImportForm() override;

    void Run(ZA::UIA::WindowBase* owner);  // returns when the user closes the dialog

    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    void ReloadDrives();
    void SelectDrive(int32_t drive);
    void SelectPartition(int32_t partition);
    void SelectVolume(int32_t volume);
    void FillPartitions();
    void FillVolumes();
    void FillProgramsAndSamples();
    void LoadProgramAsMap();
    void Import(TAkaiProgram& program);
    void ReportReadError(const std::exception& error);

    TAkaiBank* GetChosenVolume();  // null when there is none
    ZA::PVX::ListControl& GetList(ControlId id) const;
    void Fill(ControlId id, int32_t count, int32_t chosen, const std::function<std::string(int32_t)>& text);
    void SetStatus(const std::string& text);
    void ShowProgress(const std::string& text);  // at once

    TAudioFileMap& mMap;
    AkaiImportSelection mSelection;
    ZA::PVX::Dialog mDialog;
    bool mHasScanned = false;
};
