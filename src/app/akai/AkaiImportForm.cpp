/*
 * Browses a sampler disk through a chain of lists (drive, partition, volume, then programs and
 * samples) and turns the chosen program into the map of a module. A choice in one list resets the
 * choices to its right and refills those lists, all from the one device in mSelection. Read errors
 * travel as exceptions up to OnControlEvent, which reports them and rescans if the disk has gone.
 * Loading fills a separate map first and exchanges it with the user's in a single edit.
 */
#include "app/akai/AkaiImportForm.h"

#include <stdexcept>
#include <utility>

#include "akai/AkaiDiskAccess.h"
#include "akai/TSampleFilter.h"
#include "app/Folders.h"
#include "media/samples/TAudioFileMap.h"
#include "model/AudioPause.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Text.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/lists/ListControl.h"
#include "resources/FormIds.h"
#include "tools/TMessageText.h"
#include "uia/Cursors.h"
#include "uia/Events.h"

using namespace ZA::PVX;

namespace {

// Index 0 gives "A" and 25 gives "Z"; from 26 on the label is a number counted from one, so 26
// gives "27".
std::string GetPartitionLabel(int32_t index) {
    return index <= 'Z' - 'A' ? std::string(1, static_cast<char>('A' + index)) : std::to_string(index + 1);
}

}  // namespace

AkaiImportForm::AkaiImportForm(TAudioFileMap& map, ResourceManager* resources) : mMap(map) {
    SetResourceManager(resources);
    mDialog.SetResourceManager(resources);
    mDialog.GetFormManager()->LoadAndAddForm(this, FormId::kAkaiImport, true);
    for (const ControlId id : {kDriveList, kPartitionList, kVolumeList, kProgramList, kSampleList}) {
        ListControl& list = GetList(id);
        list.SetHeaderHidden(true);
        list.SetSelectionMode(ListControl::kSingleRow);
        list.columns[0].width = list.GetRect().GetWidth() - 22;  // room for the scroll bar
        list.AddListener(this);
    }
    for (const ControlId id : {kCloseSwitch, kReloadSwitch, kLoadSwitch}) GetControl(id)->AddListener(this);
    GetControlAs<SwitchControl>(kMuteSwitch)->SetValue(1);
    // These controls stay on the form but can't be used here.
    for (const ControlId id :
         {kMuteSwitch, kMuteLabel, kDiskName, kVolumeToMapSwitch, kSaveProgramSwitch, kDiskToMapSwitch})
        GetControl(id)->SetEnabled(false);
}

// The dialog is a member, so it is destroyed after this body but before the Form base. The form
// has to leave its manager while both are still whole.
AkaiImportForm::~AkaiImportForm() { mDialog.GetFormManager()->RemoveForm(this); }

void AkaiImportForm::Run(ZA::UIA::WindowBase* owner) {
    ZA::UIA::WindowParams params;
    params.SetTitle("AKAI Import");
    params.parent = owner;
    if (owner) params.flags |= ZA::UIA::WindowParams::kParent;
    params.options = ZA::UIA::WindowParams::kSystemMenu;
    mDialog.Create(params, Dialog::kModal);
}

// The drives are read once the window is up: a disc takes seconds to spin, and messages belong in front of it.
bool AkaiImportForm::HandleEvent(int event, void* data) {
    // The flag is set before the scan starts, so that a timer event arriving during the scan or
    // one of its messages can't start a second one.
    if (event == ZA::UIA::kTimer && !std::exchange(mHasScanned, true)) ReloadDrives();
    return Form::HandleEvent(event, data);
}

bool AkaiImportForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged && event != kRowSelected) return false;
    // Only row events carry ListControlEventData. For the switches the row is -1 and isn't used.
    const int32_t row = event == kRowSelected ? static_cast<ListControlEventData*>(data)->row : -1;
    try {
        switch (controlId) {
            case kDriveList: SelectDrive(row); break;
            case kPartitionList: SelectPartition(row); break;
            case kVolumeList: SelectVolume(row); break;
            case kProgramList: mSelection.program = row; break;
            case kSampleList: mSelection.sample = row; break;
            case kReloadSwitch: ReloadDrives(); break;
            case kLoadSwitch: LoadProgramAsMap(); break;
            case kCloseSwitch: mDialog.CloseOk(); break;
        }
    } catch (const std::runtime_error& error) {
        ReportReadError(error);
    }
    return true;
}

void AkaiImportForm::ReportReadError(const std::exception& error) {
    std::string reason = error.what();
    // If the disk was changed or removed, the lists no longer match it and are read anew before
    // the message appears. The selection is kept when the device is still valid.
    if (!mSelection.device.IsStillValid()) {
        reason = "Device not ready or changed!";
        ReloadDrives();
    }
    ShowTextMessageOk("Error while reading from AKAI-Disk:\n" + reason);
}

// ---- Browsing

void AkaiImportForm::ReloadDrives() {
    TAkaiDevice& device = mSelection.device;
    ShowProgress("Looking for disks ...");
    // The drive selected so far is passed in, and the selection is read back afterwards, as the
    // scan may have changed it.
    device.Scan(device.GetSelectedDrive());
    const int32_t count = static_cast<int32_t>(device.GetDrives().size());
    Fill(kDriveList, count, device.GetSelectedDrive(), [&](int32_t i) { return device.GetDriveName(i); });
    if (device.GetSelectedDrive() >= 0) {
        try {
            SelectDrive(device.GetSelectedDrive());
        } catch (const std::runtime_error& error) {  // not reported in the usual way, which may reload again
            ShowTextMessageOk("Error while reading from AKAI-Disk:\n" + std::string(error.what()));
        }
        return;
    }
    FillPartitions();
    SetStatus(count > 0 ? "Choose a drive."
                        : "There is no CD drive, and the setting \"" + std::string(AkaiDiskAccess::kImagesSetting) +
                              "\" names no disk image.");
}

void AkaiImportForm::SelectDrive(int32_t drive) {
    TAkaiDevice& device = mSelection.device;
    // Cleared before the device switches, so that no index chosen on the old disk is applied to
    // the new one. The drive has to be an index into GetDrives().
    mSelection.partition = mSelection.volume = mSelection.program = mSelection.sample = 0;
    device.SelectDrive(drive);
    const AkaiDriveInfo& info = device.GetDrives()[drive];
    const char* problem = info.isForbidden ? "No permission to read " : "No AKAI disk in ";
    SetStatus(device.IsValid() ? "" : problem + platform::FromUtf8(info.path));
    FillPartitions();
    // Comes last, when the status and the lists behind the message already show the new state.
    if (!device.IsValid()) ShowTextMessageOk("Error - Can not access AKAI CD!");
}

void AkaiImportForm::SelectPartition(int32_t partition) {
    // Choosing the same row again keeps the choices further right and reads nothing from the disk.
    if (partition == mSelection.partition) return;
    mSelection.partition = partition;
    mSelection.volume = mSelection.program = mSelection.sample = 0;
    FillVolumes();
}

void AkaiImportForm::SelectVolume(int32_t volume) {
    if (volume == mSelection.volume) return;
    mSelection.volume = volume;
    // The new volume may have fewer programs and samples, so both choices start again at the
    // first.
    mSelection.program = mSelection.sample = 0;
    FillProgramsAndSamples();
}

void AkaiImportForm::FillPartitions() {
    Fill(kPartitionList, mSelection.device.GetPartitionCount(), mSelection.partition, GetPartitionLabel);
    FillVolumes();
}

void AkaiImportForm::FillVolumes() {
    TAkaiPartition* partition = mSelection.device.GetPartition(mSelection.partition);
    // Without a partition the count is 0, so the lambda, which uses the pointer unchecked, isn't
    // called.
    Fill(kVolumeList, partition ? partition->GetVolumeCount() : 0, mSelection.volume,
         [&](int32_t i) { return partition->GetBank(i)->GetInfo().name; });
    FillProgramsAndSamples();
}

void AkaiImportForm::FillProgramsAndSamples() {
    // Emptied before anything can return or throw, so that no names from another volume are left
    // standing.
    for (const ControlId id : {kProgramList, kSampleList}) GetList(id).RemoveAllRows();
    TAkaiBank* bank = GetChosenVolume();
    if (!bank) return;
    // Thrown before any names are read. OnControlEvent catches it, or ReloadDrives does when the
    // drives are being read.
    if (!mSelection.device.IsStillValid()) throw std::runtime_error("Couldn't access device!");
    const AkaiVolumeInfo& info = bank->GetInfo();
    Fill(kProgramList, info.numPrograms, mSelection.program, [&](int32_t i) { return bank->GetProgram(i)->GetName(); });
    Fill(kSampleList, info.numSamples, mSelection.sample,
         [&](int32_t i) { return bank->GetSample(i)->GetDisplayName(); });
}

TAkaiBank* AkaiImportForm::GetChosenVolume() {
    TAkaiPartition* partition = mSelection.device.GetPartition(mSelection.partition);
    return partition ? partition->GetBank(mSelection.volume) : nullptr;
}

// ---- Loading

void AkaiImportForm::LoadProgramAsMap() {
    // A volume without programs ends here too, since index 0 would then name no program.
    TAkaiBank* bank = mSelection.device.IsValid() ? GetChosenVolume() : nullptr;
    if (!bank || bank->GetInfo().numPrograms == 0) return;
    TAkaiProgram& program = *bank->GetProgram(mSelection.program);
    // Done before the question below: if this throws, the user hasn't yet been asked to give up
    // the map.
    program.EnsureKeyGroups();
    if (!mMap.ConfirmDiscard()) return;
    // Its destructor puts the cursor back on each way out, including the rethrow below.
    struct Busy {
        ~Busy() { form.ResetCursor(); }
        AkaiImportForm& form;
    } busy{*this};
    SetCursor(GetControl(kLoadSwitch), ZA::UIA::GetSystemCursor(ZA::UIA::SystemCursor::kWait));
    try {
        Import(program);
    } catch (const std::exception&) {
        SetStatus("The map is unchanged.");
        // Passed on so that OnControlEvent can report a read error; the status line keeps the text
        // set here.
        throw;
    }
}

// The zones are gathered beside the user's map, which gives way only to a program that has arrived.
void AkaiImportForm::Import(TAkaiProgram& program) {
    DocumentHost* app = mMap.GetEnsemble()->mApp;
    // Held until the function returns, so the pause covers both the loading and the exchange.
    const AudioPause pause(app);
    TAudioFileMap gathered(mMap.owner, mMap.AlignsPhasesByDefault());
    const auto progress = [&](int32_t done, int32_t all) {
        // Whole percents, rounded down: 3 of 8 gives 37 %. The total must not be 0.
        ShowProgress("Loading " + program.GetName() + " ... " + std::to_string(100 * done / all) + " %");
    };
    const std::string folder = GetLastFolder(kImportFolder).GetFolder();
    // A failed import and one without zones both end before BeginEdit, so neither leaves an edit
    // behind.
    if (!program.ImportIntoMap(gathered, folder, TSampleFilter(), progress) || gathered.IsEmpty()) {
        SetStatus("Nothing was loaded. The map is unchanged.");
        return;
    }
    gathered.SetMono(mMap.IsMono());
    // The exchange lies between BeginEdit and EndEdit, which makes the whole import one named
    // edit.
    mMap.BeginEdit();
    mMap.Exchange(gathered);
    mMap.EndEdit("Import Akai Program");
    app->SetMapEditorModule(mMap.owner);
    app->RefreshProperties(mMap.owner);
    // Counted after the exchange, so these are the zones of the new map.
    const int32_t count = mMap.GetCount();
    SetStatus(program.GetName() + " is loaded: " + std::to_string(count) + (count == 1 ? " zone." : " zones."));
}

// ---- Controls

ListControl& AkaiImportForm::GetList(ControlId id) const { return *GetControlAs<ListControl>(id); }

// Replaces all rows of a list, asking for the text of each index from 0 to count - 1. A chosen
// index outside that range selects nothing.
void AkaiImportForm::Fill(ControlId id, int32_t count, int32_t chosen,
                          const std::function<std::string(int32_t)>& text) {
    ListControl& list = GetList(id);
    list.RemoveAllRows();
    for (int32_t i = 0; i < count; ++i) {
        // Fetched before the row is added: reading a name may throw, and would otherwise leave a
        // blank row.
        const std::string name = text(i);
        list.SetCellText(list.AddRow(), 0, name);
    }
    if (chosen >= 0 && chosen < count) list.SelectRow(chosen, true, false);
}

void AkaiImportForm::SetStatus(const std::string& text) { GetControlAs<LabelControl>(kStatusLabel)->SetText(text); }

void AkaiImportForm::ShowProgress(const std::string& text) {
    SetStatus(text);
    // Scanning and loading keep this thread busy, so the text is painted here without waiting for
    // the event loop.
    mDialog.GetFormManager()->Paint(true);
    mDialog.GetFormManager()->GetWindow()->Update();
}
