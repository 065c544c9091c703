/*
 * Keeps the factory library, the user's library and the last folder of each kind as state shared
 * by the functions here. LoadLibraryFolders fills it from the settings and has to run before the
 * getters are of use; SaveLibraryFolders writes the last folders and the editor's path back. The
 * roots determine the folders of all kinds. Core macros have a second copy of their folders in
 * GetMacroFolders, which the library setters update and from which saving takes the last one back.
 */
#include "app/Folders.h"

#include "gp/Settings.h"
#include "platform/Files.h"
#include "sde/Init_SDE.h"

using ZA::GP::FileName;

namespace {

struct Kind {
    const char* folder;
    const char* setting;
};
// Indexed by LibraryKind, so the rows must stay in the order of that enum. The first text is a
// folder below a library's root, the second the setting that holds the last folder.
constexpr Kind kKinds[kNumLibraryKinds] = {
    {"Ensembles", "EnsWorkDir"},       {"Instruments", "InstrWorkDir"},     {"Macros", "MacroWorkDir"},
    {"Core Cells", "CoreCellWorkDir"}, {"Core Macros", "CoreMacroWorkDir"}, {"Audio Files", "AudioWorkDir"},
    {"Imported Files", "AKAIWorkDir"}, {"Tables", "ArrayWorkDir"},          {"Snapshots", "SnapshotWorkDir"},
    {"Pictures", "ImageWorkDir"},
};

constexpr char kRecordingSetting[] = "RecordingDir";
constexpr char kUserLibrarySetting[] = "UserContentDir";

struct Library {
    FileName root;
    FileName folders[kNumLibraryKinds];

    void SetRoot(const FileName& folder) {
        root.Clear();
        root.SetFolder(folder.GetFolder());
        for (int32_t i = 0; i < kNumLibraryKinds; ++i) folders[i].SetPath(root.GetFolder() + kKinds[i].folder + "\\");
    }
};
Library sFactory, sUser;
FileName sLastFolders[kNumLibraryKinds];
FileName sEditorPath;

// What the settings name, or else a folder below another.
FileName ReadFolder(const char* setting, const FileName& base, const char* below) {
    const std::string usual = base.GetFolder() + below;
    std::string folder;
    GlobalSettings().ReadString(setting, usual.c_str(), folder);
    // A setting that is there but empty counts as not set; SetRecordingFolder relies on this.
    if (folder.empty()) folder = usual;
    if (!folder.empty() && folder.back() != '\\') folder += '\\';
    return FileName(folder);
}

}  // namespace

void LoadLibraryFolders() {
    // The order matters, as each step gives a later one its default: the install folder serves the
    // factory library, and the user's library serves the last folders.
    const FileName install = ReadFolder("InstallDir", FileName(platform::GetProgramPath()), "");
    SetSystemLibraryFolder(ReadFolder("SystemContentDir", install, "Library\\"));
    FileName documents;
    documents.SetDocumentsFolder("");
    SetUserLibraryFolder(ReadFolder(kUserLibrarySetting, documents, "Kalvoro\\"));
    for (int32_t i = 0; i < kNumLibraryKinds; ++i)
        sLastFolders[i] = ReadFolder(kKinds[i].setting, GetUserFolder(i), "");
    ZA::SDE::GetMacroFolders().lastUsed = sLastFolders[kCoreMacroFolder];
    std::string editor;
    if (GlobalSettings().ReadString("EditorPath", "", editor)) sEditorPath.SetPathChecked(editor);
}

void SaveLibraryFolders() {
    // The macro folders keep a last folder of their own, which may have changed since loading. It
    // must be taken over before the loop writes the settings.
    if (const FileName& last = ZA::SDE::GetMacroFolders().lastUsed; !last.GetPath().empty())
        RememberLastFolder(kCoreMacroFolder, last);
    for (int32_t i = 0; i < kNumLibraryKinds; ++i)
        GlobalSettings().WriteString(kKinds[i].setting, sLastFolders[i].GetFolder());
    GlobalSettings().WriteString("EditorPath", sEditorPath.GetPath());
}

void SetSystemLibraryFolder(const FileName& folder) {
    sFactory.SetRoot(folder);
    ZA::SDE::GetMacroFolders().library = sFactory.folders[kCoreMacroFolder];
}

void SetUserLibraryFolder(const FileName& folder) {
    sUser.SetRoot(folder);
    ZA::SDE::GetMacroFolders().user = sUser.folders[kCoreMacroFolder];
}

void MoveUserLibrary(const FileName& folder) {
    // A copy, because SetUserLibraryFolder overwrites sUser and the loop still compares with the
    // old folders.
    const Library before = sUser;
    SetUserLibraryFolder(folder);
    for (int32_t i = 0; i < kNumLibraryKinds; ++i) {
        const bool isChosenByItself = i == kAudioFolder || i == kImportFolder || i == kTableFolder;
        if (!isChosenByItself || sLastFolders[i] == before.folders[i]) sLastFolders[i] = sUser.folders[i];
    }
    ZA::SDE::GetMacroFolders().lastUsed = sLastFolders[kCoreMacroFolder];
    GlobalSettings().WriteString(kUserLibrarySetting, folder.GetFolder());
}

const FileName& GetSystemLibraryFolder() { return sFactory.root; }
const FileName& GetUserLibraryFolder() { return sUser.root; }
const FileName& GetFactoryFolder(int32_t kind) { return sFactory.folders[kind]; }
const FileName& GetUserFolder(int32_t kind) { return sUser.folders[kind]; }
const FileName& GetLastFolder(int32_t kind) { return sLastFolders[kind]; }
void RememberLastFolder(int32_t kind, const FileName& file) { sLastFolders[kind].SetFolder(file.GetFolder()); }
const FileName& GetEditorPath() { return sEditorPath; }
void SetEditorPath(const FileName& program) { sEditorPath = program; }

// Prefers the factory library's file and turns to the install folder only if that one is missing
// and InstallDir is set. The file that is returned needn't exist.
FileName GetTemplateEnsemble() {
    const FileName inLibrary(sFactory.root.GetFolder() + "New.ens");
    const std::string install = ReadFolder("InstallDir", FileName(), "").GetFolder();
    return install.empty() || inLibrary.Exists() ? inLibrary : FileName(install + "New.ens");
}

const FileName& MakeUserFolder(int32_t kind) {
    platform::MakeFolder(GetUserFolder(kind).GetFolder());
    return GetUserFolder(kind);
}

// Until the user chooses one it follows the user's library.
FileName GetRecordingFolder() { return ReadFolder(kRecordingSetting, GetUserFolder(kAudioFolder), ""); }

void SetRecordingFolder(const FileName& folder) {
    const bool isUsual = folder.GetFolder() == GetUserFolder(kAudioFolder).GetFolder();
    // The usual folder is stored as an empty text rather than as its path, so that recordings keep
    // following the user's library when it moves later.
    GlobalSettings().WriteString(kRecordingSetting, isUsual ? "" : folder.GetFolder());
}

// What the user has chosen was there then. Made anew, it would lie in the place of the disk and be hidden by it later.
void MakeRecordingFolder() {
    for (const char* setting : {kUserLibrarySetting, kRecordingSetting}) {
        std::string chosen;
        GlobalSettings().ReadString(setting, "", chosen);
        if (!chosen.empty() && !platform::GetFileInfo(chosen).isFolder) return;
    }
    platform::MakeFolder(GetRecordingFolder().GetFolder());
}

const FileName& PrepareSaveFolder(int32_t kind) {
    const FileName& last = GetLastFolder(kind);
    // A last folder that has gone, or that lies in the factory library, gives way to the user's
    // own, which is made if need be.
    return last.IsFolder() && !IsInFactoryLibrary(last) ? last : MakeUserFolder(kind);
}

static bool LiesIn(const FileName& file, const FileName& folder) {
    // Links are followed on both sides, so that two ways to the same folder compare equal. The
    // backslash at the end keeps C:\Library2 from counting as a part of C:\Library.
    const auto real = [](const FileName& name) { return platform::FollowLinks(name.GetFolder()) + '\\'; };
    return !folder.GetFolder().empty() && real(file).starts_with(real(folder));
}

// Either library may lie inside the other.
bool IsInFactoryLibrary(const FileName& file) {
    // When the user's library lies inside the factory's, a file in it lies in both and counts as
    // the user's. The other way round isOwn stays false, and files of the inner factory library
    // remain the factory's.
    const bool isOwn = LiesIn(sUser.root, sFactory.root) && LiesIn(file, sUser.root);
    return !isOwn && LiesIn(file, sFactory.root);
}
