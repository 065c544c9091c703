/*
 * Registers the program's file kinds, dialog filters, drag types and drag cursors, and keeps the
 * results in static variables that the getters read. Each registration has to run before its
 * getters are of use. File kinds and cursors also have a counterpart that gives them back, by
 * means of the scope or number kept from the registration.
 */
#include "views/FileKinds.h"

#include <algorithm>
#include <string_view>

#include "resources/IconIds.h"
#include "uia/Cursors.h"
#include "uia/DragDrop.h"

using ZA::GP::FileKind;
using ZA::GP::FileKindGroup;

namespace {

// Indexed by ProgramFileKind and ProgramFileGroup; null before registration and again after
// UnregisterProgramFileKinds.
FileKind* sKinds[kNumProgramKinds];
FileKindGroup* sGroups[kNumProgramGroups];
ZA::GP::FileKindScope sKindScope;
// Both are 0 until RegisterDragTypes has run.
int32_t sWireType, sModuleType;
// Negative while no cursors are registered.
int32_t sCursors = -1;

}  // namespace

void RegisterProgramFileKinds() {
    struct Entry {
        const char *singular, *plural, *extension, *code, *second;
    };
    // The rows must stand in the order of ProgramFileKind, because the index of a row is the kind:
    // row 3, "map", is kSampleMapKind. The compiler doesn't notice swapped rows.
    static const Entry kKinds[kNumProgramKinds] = {
        {"Ensemble", "Ensembles", "ens", "ZaEn", nullptr},
        {"Instrument", "Instruments", "ism", "ZaIs", nullptr},
        {"Macro", "Macros", "mdl", "ZaMd", nullptr},
        {"Audiofile Map", "AudioFile Maps", "map", "ZaMp", nullptr},
        {"Snapshot File", "Snapshot Files", "ssf", "ZaSs", nullptr},
        {"Zorvane Table File", "Zorvane Table Files", "ztf", "ZaTf", nullptr},
        {"TGA Image File", "TGA Image Files", "tga", "ZaTa", nullptr},
        {"Text File", "Text Files", "txt", "TEXT", "asc"},
        {"Web document", "Web documents", "htm", "HTML", "html"},
        {"Kalvoro Core Cell", "Kalvoro Core Cells", "kcc", "ZaCC", "k5x"},
    };
    sKindScope = BeginFileKindScope();
    for (int32_t i = 0; i < kNumProgramKinds; ++i) {
        const Entry& kind = kKinds[i];
        sKinds[i] = RegisterFileKind(kind.singular, kind.plural, kind.extension, kind.code);
        AddExtensionToKind(kind.second, sKinds[i]);
    }
    const auto standard = [](ZA::GP::StandardKind kind) { return GetStandardFileKind(kind); };
    // Stores by the group's own value, so the order of the calls below is free. The kinds must be
    // registered already, since their pointers are copied into the member lists.
    const auto add = [](ProgramFileGroup group, const char* singular, const char* plural,
                        std::vector<FileKind*> members) {
        sGroups[group] = RegisterFileKindGroup(singular, plural);
        for (FileKind* kind : members) AddKindToGroup(kind, sGroups[group]);
    };
    FileKind* const wav = standard(ZA::GP::kWavKind);
    FileKind* const aiff = standard(ZA::GP::kAiffKind);
    add(kEnsembleGroup, "Kalvoro Ensemble", "Kalvoro Ensembles", {sKinds[kEnsembleKind]});
    add(kSampleMapGroup, "Kalvoro Sample-Map", "Kalvoro Sample-Maps", {sKinds[kSampleMapKind]});
    add(kAiffGroup, "AIFF Audio File", "AIFF Audio Files", {aiff});
    add(kWaveGroup, "WAVE Audio File", "WAVE Audio Files", {wav});
    add(kSampleSaveGroup, "AIFF Audio File", "AIFF Audio Files", {aiff, wav});
    add(kFolderGroup, "Folder", "Folders", {standard(ZA::GP::kDirectoryKind)});
    add(kApplicationGroup, "Application", "Applications", {standard(ZA::GP::kExecutableKind)});
    add(kImageGroup, "Image", "Images", {sKinds[kTgaKind], standard(ZA::GP::kBitmapKind)});
    add(kTableGroup, "Table File", "Table Files", {wav, aiff, sKinds[kTextKind], sKinds[kTableKind]});
    EndFileKindScope(sKindScope);
}

void UnregisterProgramFileKinds() {
    RollbackFileKindScope(sKindScope);
    sKindScope = {};
    // Otherwise the getters would go on handing out pointers from before the rollback.
    for (FileKind*& kind : sKinds) kind = nullptr;
    for (FileKindGroup*& group : sGroups) group = nullptr;
}

FileKind* GetProgramFileKind(ProgramFileKind kind) { return sKinds[kind]; }
FileKindGroup* GetProgramFileGroup(ProgramFileGroup group) { return sGroups[group]; }

std::string MakeFileName(std::string title) {
    constexpr std::string_view kForbidden = "\\/:*?\"<>|";
    std::ranges::replace_if(
        title, [&](char letter) { return kForbidden.find(letter) != std::string::npos; }, '_');
    return title.empty() ? "Untitled" : title;
}

void RegisterDragTypes() {
    using ZA::UIA::DragDropData;
    DragDropData::ReserveType(DragDropData::kFileNames);
    sWireType = DragDropData::RegisterType("Kalvoro::Wire");
    sModuleType = DragDropData::RegisterType("Kalvoro::Module");
}

int32_t GetWireDragType() { return sWireType; }
int32_t GetModuleDragType() { return sModuleType; }

void LoadProgramCursors() {
    // There is room for one registration, so ReleaseProgramCursors must come before a second load.
    sCursors = ZA::UIA::BeginCursorRegistration();
    ZA::UIA::SetDragCursors(ZA::UIA::LoadAppCursor(CursorId::kAccept), ZA::UIA::LoadAppCursor(CursorId::kRefuse));
    ZA::UIA::EndCursorRegistration();
}

void ReleaseProgramCursors() {
    if (sCursors >= 0) ZA::UIA::ReleaseRegisteredCursors(sCursors);
    // Makes a second release do nothing.
    sCursors = -1;
}
