/*
 * Fills the preference pages from the program's settings and writes each change back as its event
 * arrives. Refresh goes from settings to controls, OnControlEvent the other way. Most options go
 * straight to the application, the ensemble or TSModul, but the on-top switch is just remembered
 * in the page. The directories page is driven by a table of field and button pairs, and both typed
 * and chosen paths end in SetPath.
 */
#include "app/preferences/PrefPages.h"

#include "app/Folders.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "gp/Init_GP.h"
#include "gp/Settings.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Files.h"
#include "platform/Text.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/FormContainer.h"
#include "pvx/forms/ManagerContainer.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "uia/FileDialog.h"
#include "uia/display/dialogs/Dialogs.h"

using namespace ZA::PVX;
using ZA::GP::FileName;

// ---- CPU usage

void PrefCpuForm::Refresh() {
    GetControlAs<ValueEditControl>(kMaxUsage)->SetValue(
        ControlValue::FromInt(mApp.GetEnsemble()->mAudioEngine->mMaxUsage));
    std::string text = "Number of Processors: " + std::to_string(GetSystemInfo().mNumProcessors) + "\n";
    for (const auto& [feature, name] : {std::pair{kMmx, "MMX"}, {kSse, "ISSE"}, {k3DNow, "3DNow"}, {kSse2, "ISSE-2"}})
        if (GetSystemInfo().mFeatures & feature) text += name + std::string(" Support present\n");
    GetControlAs<TextEditControl>(kSystemInfo)->SetText(text);
}

bool PrefCpuForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (controlId != kMaxUsage || event != kChanged) return false;
    mApp.GetEnsemble()->mAudioEngine->SetMaxUsage(static_cast<ValueEventData*>(data)->value.AsInt());
    return true;
}

// ---- Options

PrefOptionsForm::PrefOptionsForm(TKalvoro& app) : PrefPage(app), mOnTop(app.IsBrowserSnapOnTop()) {}

void PrefOptionsForm::Refresh() {
    const TEnsemble& ensemble = *mApp.GetEnsemble();
    // Each value is read from its owner except kOnTop: that one isn't applied while the page is in
    // use, so the page's own copy is shown.
    const std::pair<ControlId, bool> switches[] = {
        {kBackups, TSModul::GetCreateBackups()},           {kReloadLast, TSModul::GetReloadLastEnsemble()},
        {kRestoreTools, mApp.RestoresToolsFromEnsemble()}, {kOnTop, mOnTop},
        {kNoEventLoops, mApp.IsEventLoopDisabled()},       {kMuteCompilation, mApp.IsMutedDuringCompilation()},
        {kOldStartStop, ensemble.mOldSpacebarBehaviour}};
    for (const auto& [id, on] : switches) GetControlAs<SwitchControl>(id)->SetValue(on);
    GetControlAs<ValueEditControl>(kUndos)->SetValue(ControlValue::FromInt(ensemble.GetHistoryLimit()));
    GetControlAs<ButtonMenuControl>(kKeyboardChannel)->SetSelectedIndex(ensemble.GetQwertyMidi());
}

bool PrefOptionsForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged) return false;
    TEnsemble& ensemble = *mApp.GetEnsemble();
    // This control has to be handled before the cast below, since its event data is a
    // ValueEventData and not a SwitchEventData.
    if (controlId == kUndos) {
        const auto& edit = *static_cast<ValueEventData*>(data);
        // Values on the way to the final one are accepted but not applied, so the history limit
        // doesn't follow a half-finished edit.
        if (edit.final) ensemble.SetHistoryLimit(edit.value.AsInt());
        return true;
    }
    // For switches this is 0 or not 0; for the keyboard channel menu it is the selected index, the
    // same number that Refresh sets.
    const int32_t value = static_cast<SwitchEventData*>(data)->value;
    switch (controlId) {
        case kBackups: TSModul::SetCreateBackups(value); break;
        case kReloadLast: TSModul::SetReloadLastEnsemble(value); break;
        case kRestoreTools: mApp.SetRestoreToolsFromEns(value); break;
        // Kept for the caller, who fetches it with WantsOnTop.
        case kOnTop: mOnTop = value; break;
        case kNoEventLoops: mApp.SetGlobalEventLoopDisabled(value); break;
        case kMuteCompilation: mApp.SetMuteDuringCompilation(value); break;
        case kOldStartStop: ensemble.SetOldSpacebarBehaviour(value); break;
        case kKeyboardChannel: ensemble.SetQwertyMidi(value); break;
        default: return false;
    }
    return true;
}

// ---- Directories

namespace {

using Directories = PrefDirectoriesForm;

// One row ties a path field to its button and the title of its dialog. Refresh and OnControlEvent
// both walk this table, so a field missing here would be neither filled nor heard.
constexpr struct {
    Directories::ControlId field, button;
    const char* title;
} kDirectoryRows[] = {
    {Directories::kFactory, Directories::kChooseFactory, "Locate the Kalvoro Library Folder..."},
    {Directories::kUser, Directories::kChooseUser, "Choose your private Library Folder..."},
    {Directories::kAudio, Directories::kChooseAudio, "Choose your Audio Files Folder..."},
    {Directories::kImported, Directories::kChooseImported, "Choose your Imported AKAI Files Folder..."},
    {Directories::kTables, Directories::kChooseTables, "Choose your Table Files Folder..."},
    {Directories::kEditor, Directories::kChooseEditor, "Select Audio File Editor..."},
};

// Whatever is neither audio nor tables counts as the import folder. The factory, user and editor
// fields must not get here; the switches in GetPath and SetPath deal with them first.
LibraryKind GetKindOfField(Directories::ControlId field) {
    return field == Directories::kAudio ? kAudioFolder : field == Directories::kTables ? kTableFolder : kImportFolder;
}

}  // namespace

FileName PrefDirectoriesForm::GetPath(ControlId field) {
    switch (field) {
        case kFactory: return GetSystemLibraryFolder();
        case kUser: return GetUserLibraryFolder();
        // Audio shows the recording folder, not the last folder used for samples, though SetPath
        // sets both.
        case kAudio: return GetRecordingFolder();
        case kEditor: return GetEditorPath();
        default: return GetLastFolder(GetKindOfField(field));
    }
}

// A library that the user never moved isn't stored: it goes on following the program and the home folder.
void PrefDirectoriesForm::SetPath(ControlId field, const FileName& path) {
    // Confirming an unchanged path must not write a setting or set mLibraryChanged, which leads to
    // a rescan after the dialog.
    if (path == GetPath(field)) return;
    switch (field) {
        case kFactory:
            SetSystemLibraryFolder(path);
            // The new place is set for the running program and, with the next line, written to the
            // settings.
            platform::SetProgramPlace("Library", path.GetFolder());
            GlobalSettings().WriteString("SystemContentDir", path.GetFolder());
            mLibraryChanged = true;
            break;
        case kUser:
            MoveUserLibrary(path);
            mLibraryChanged = true;
            break;
        case kEditor: SetEditorPath(path); break;
        case kAudio:
            SetRecordingFolder(path);
            [[fallthrough]];  // samples are looked for there too, until one is opened elsewhere
        default: RememberLastFolder(GetKindOfField(field), path);
    }
}

void PrefDirectoriesForm::Refresh() {
    for (const auto& row : kDirectoryRows)
        GetControlAs<TextEditControl>(row.field)->SetText(GetPath(row.field).GetShownPath());
}

void PrefDirectoriesForm::TakeTyped(ControlId field, const std::string& text) {
    // Only absolute paths are taken. Empty or relative text is dropped, and the Refresh that
    // follows in OnControlEvent puts the old path back.
    if (!text.starts_with('/')) return;
    const bool isFolder = field != kEditor;
    // A folder gets its closing slash, so "/music/tables" becomes "/music/tables/"; without it the
    // last part would read as a file name. The editor's path is left as typed.
    const FileName path(platform::FromNative(platform::ToUtf8(text) + (isFolder && !text.ends_with('/') ? "/" : "")));
    // A folder is accepted without a look at whether it exists. The editor must be an existing
    // file, and since a folder typed without a slash looks like a file, the path is also tried as
    // a folder.
    if (isFolder || (path.GetType() == FileName::kFile && path.Exists() && !FileName(path.GetPath() + "\\").IsFolder()))
        SetPath(field, path);
}

void PrefDirectoriesForm::Choose(ControlId field, const char* title) {
    using ZA::UIA::FileDialog;
    FileDialog dialog;
    dialog.SetTitle(title);
    // The dialog opens at the present path of the field.
    dialog.SetPath(GetPath(field));
    // Programs have no extension here.
    if (field == kEditor) dialog.AddFilter(GetStandardFileKindGroup(ZA::GP::kAllFilesGroup));
    // The editor is picked as a file, everything else as a folder. After a cancelled dialog the
    // path stays as it is.
    if (dialog.Run(field == kEditor ? FileDialog::kOpen : FileDialog::kFolder,
                   GetHost()->GetManagerContainer()->GetWindow()))
        SetPath(field, dialog.result);
}

bool PrefDirectoriesForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged) return false;
    for (const auto& row : kDirectoryRows) {
        // The data is cast only once the id has matched a text field, since the buttons send other
        // data.
        if (controlId == row.field) TakeTyped(row.field, static_cast<TextEventData*>(data)->text);
        if (controlId == row.button) Choose(row.field, row.title);
    }
    // Shows the path in the form in which it was accepted, or the former one when the input was
    // refused.
    Refresh();
    return true;
}
