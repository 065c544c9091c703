/*
 * Starts and stops the editor library and keeps what it registers in one shared record. The start
 * first compares build numbers, then registers the drag types, the macro file kind and a clipboard
 * format; a standard exception on the way leads to the shutdown and yields false. The getters read
 * the same record, so they have something to give only between start and shutdown.
 */
#include "sde/Init_SDE.h"

#include <exception>

#include "gp/FileKind.h"
#include "gp/Init_GP.h"
#include "gp/Messages.h"
#include "pvx/base/Init_PVX.h"
#include "uia/DragDrop.h"

namespace ZA::SDE {

namespace {

struct Registrations {
    bool isStarted = false;
    GP::FileKindScope scope;
    GP::FileKind* macroKind = nullptr;
    UIA::ClipboardFormat modulesFormat;
    int32_t connectionDragType = 0;
} gRegistered;

void RegisterDragDropKinds() {
    UIA::DragDropData::ReserveType(UIA::DragDropData::kFileNames);
    // Only this id is kept, because ConnectionDragData::From compares the type of a drag with it.
    gRegistered.connectionDragType = UIA::DragDropData::RegisterType("ZA::SDI::CreateConnection");
    UIA::DragDropData::RegisterType("ZA::SDI::CreateModules");
    UIA::DragDropData::RegisterType("ZA::SDI::Modules");
}

}  // namespace

void CheckStructureEditorVersion(uint32_t version, uint32_t configuration) {
    if (version != kEditorVersion || configuration != PVX::kConfiguration) FatalError(__FILE__, __LINE__);
}

bool InitStructureEditorLibrary(uint32_t version, uint32_t configuration) {
    constexpr uint32_t kGeneralBuild = 0x01040002;
    constexpr uint32_t kTypeCode = 'Z' << 24 | 'a' << 16 | 'C' << 8 | 'M';
    if (gRegistered.isStarted) FatalError(__FILE__, __LINE__);
    CheckLibraryBuild(kGeneralBuild, PVX::kConfiguration);
    PVX::CheckVersion(PVX::kVersion, PVX::kConfiguration);
    CheckStructureEditorVersion(version, configuration);
    try {
        RegisterDragDropKinds();
        gRegistered.scope = BeginFileKindScope();
        gRegistered.macroKind = RegisterFileKind("Kalvoro Core Macro File", "Kalvoro Core Macro Files", "kcm", "ZaCM");
        AddExtensionToKind("kxm", gRegistered.macroKind);
        EndFileKindScope(gRegistered.scope);
        gRegistered.modulesFormat = UIA::ClipboardFormat::Register("Zorvane Audio::Kalvoro::Core Modules", kTypeCode);
    } catch (const std::exception&) {
        // This clears the whole record, so the start can be tried again after a failure.
        ShutdownStructureEditorLibrary();
        return false;
    }
    return gRegistered.isStarted = true;
}

void ShutdownStructureEditorLibrary() {
    // The scope stays in the record after a successful start too, so this also takes back the
    // macro kind at a normal end.
    if (gRegistered.scope.mId >= 0) RollbackFileKindScope(gRegistered.scope);
    UIA::DragDropData::ResetTypes();
    gRegistered = {};
}

GP::FileKind* GetCoreMacroKind() { return gRegistered.macroKind; }
UIA::ClipboardFormat GetCoreModulesFormat() { return gRegistered.modulesFormat; }
int32_t GetConnectionDragType() { return gRegistered.connectionDragType; }

MacroFolders& GetMacroFolders() {
    // Built on the first call and left alone by the shutdown, unlike the record above.
    static MacroFolders folders;
    return folders;
}

}  // namespace ZA::SDE
