#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "gp/FileKind.h"
#include "uia/DragDrop.h"

// The program's own sorts of files, the filters that its dialogs use, what can be dragged, and the cursors.
enum ProgramFileKind : int32_t {
    kEnsembleKind,
    kInstrumentKind,
    kMacroKind,
    kSampleMapKind,
    kSnapshotKind,
    kTableKind,
    kTgaKind,
    kTextKind,
    kWebKind,
    kCoreCellKind,
    kNumProgramKinds
};
enum ProgramFileGroup : int32_t {
    kEnsembleGroup,
    kSampleMapGroup,
    kAiffGroup,
    kWaveGroup,
    kSampleSaveGroup,
    kFolderGroup,
    kApplicationGroup,
    kImageGroup,
    kTableGroup,
    kNumProgramGroups
};

void RegisterProgramFileKinds();
void UnregisterProgramFileKinds();
ZA::GP::FileKind* GetProgramFileKind(ProgramFileKind kind);
ZA::GP::FileKindGroup* GetProgramFileGroup(ProgramFileGroup group);

std::string MakeFileName(std::string title);  // for what is saved under its own name

// Drag types. Files from the desktop or the browser: ZA::UIA::DragDropData::kFileNames.
void RegisterDragTypes();
int32_t GetWireDragType();
int32_t GetModuleDragType();

struct DragDropModuleData : ZA::UIA::DragDropData {
    std::vector<int32_t> commands;  // of the insert menus
};

void LoadProgramCursors();  // and takes two of them for dragging
void ReleaseProgramCursors();
