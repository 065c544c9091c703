#pragma once
#include "gp/FileName.h"
#include "uia/Clipboard.h"

namespace ZA::SDE {

inline constexpr uint32_t kEditorVersion = 0x00010000;

// Starts the editor of core structures, once. Numbers of another build end the process.
bool InitStructureEditorLibrary(uint32_t version, uint32_t configuration);
void ShutdownStructureEditorLibrary();
void CheckStructureEditorVersion(uint32_t version, uint32_t configuration);

GP::FileKind* GetCoreMacroKind();
UIA::ClipboardFormat GetCoreModulesFormat();
int32_t GetConnectionDragType();  // carries ConnectionDragData

// The application fills them in; the editor's file dialogs keep the last.
struct MacroFolders {
    GP::FileName library, user, lastUsed;
};
MacroFolders& GetMacroFolders();

}  // namespace ZA::SDE
