#pragma once

#include "gp/FileName.h"

// Where the program finds and keeps things. Every kind of file has a folder in the factory library and one in the
// user's, and remembers where the user was last.
enum LibraryKind : int32_t {
    kEnsembleFolder,
    kInstrumentFolder,
    kMacroFolder,
    kCoreCellFolder,
    kCoreMacroFolder,
    kAudioFolder,
    kImportFolder,
    kTableFolder,
    kSnapshotFolder,
    kPictureFolder,
    kNumLibraryKinds
};

void LoadLibraryFolders();  // from the settings; without one the library lies beside the program
void SaveLibraryFolders();
void SetSystemLibraryFolder(const ZA::GP::FileName& folder);
void SetUserLibraryFolder(const ZA::GP::FileName& folder);
// The user has chosen it: file dialogs start there, except for what the preferences name by itself.
void MoveUserLibrary(const ZA::GP::FileName& folder);
const ZA::GP::FileName& GetSystemLibraryFolder();
const ZA::GP::FileName& GetUserLibraryFolder();
ZA::GP::FileName GetTemplateEnsemble();  // what a new document begins with
const ZA::GP::FileName& GetFactoryFolder(int32_t kind);
const ZA::GP::FileName& GetUserFolder(int32_t kind);
const ZA::GP::FileName& GetLastFolder(int32_t kind);   // where file dialogs start
const ZA::GP::FileName& MakeUserFolder(int32_t kind);  // it exists afterwards, unless it can't
// Where recordings go, and where player and tapes look first.
ZA::GP::FileName GetRecordingFolder();
void SetRecordingFolder(const ZA::GP::FileName& folder);
void MakeRecordingFolder();  // unless its disk is away
// Where a save dialog starts: the last folder, but never the factory's.
const ZA::GP::FileName& PrepareSaveFolder(int32_t kind);
bool IsInFactoryLibrary(const ZA::GP::FileName& file);
void RememberLastFolder(int32_t kind, const ZA::GP::FileName& file);
const ZA::GP::FileName& GetEditorPath();  // the program that edits samples
void SetEditorPath(const ZA::GP::FileName& program);
