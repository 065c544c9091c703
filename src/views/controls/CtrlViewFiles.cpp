// Files that are dropped on the controls of tables, samplers and tapes.
#include <algorithm>
#include <span>

#include "media/samples/TAudioFileMap.h"
#include "media/tables/TRealArray.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "uia/DragDrop.h"
#include "views/FileKinds.h"
#include "views/controls/CtrlView.h"

using ZA::GP::FileKind;
using ZA::GP::FileName;

// An empty list means the module takes no files at all, and GetDroppedFiles then comes out empty
// too. Tables, samplers and modules with a record buffer share the three sound kinds.
static std::vector<FileKind*> GetDroppedKinds(const TSModul& module) {
    if (!module.Has(kHasTable) && !module.IsSampler() && !module.mpRecBuffer) return {};
    std::vector<FileKind*> kinds = {GetStandardFileKind(ZA::GP::kWavKind), GetStandardFileKind(ZA::GP::kAiffKind),
                                    GetStandardFileKind(ZA::GP::kSd2Kind)};
    // The table test comes first here and in OnDrop, so a module with a table is never handled as
    // a sampler. One that only has a record buffer keeps to the sounds.
    if (module.Has(kHasTable))
        kinds.insert(kinds.end(), {GetProgramFileKind(kTableKind), GetProgramFileKind(kTextKind)});
    else if (module.IsSampler() && module.mType != ModuleType::kSampleLookup)
        kinds.push_back(GetProgramFileKind(kSampleMapKind));
    return kinds;
}

// Empty unless the module takes every one of them.
static std::vector<FileName> GetDroppedFiles(const ZA::UIA::DragEventData& drag, const TSModul& module) {
    // The type has to be tested before the payload is cast, because the cast itself checks
    // nothing.
    if (drag.type != ZA::UIA::DragDropData::kFileNames) return {};
    const auto& dragged = *static_cast<const ZA::UIA::DragDropFileNameData*>(drag.payload);
    const std::vector<FileKind*> kinds = GetDroppedKinds(module);
    std::vector<FileName> files;
    FileName file;
    for (int32_t position = 0; dragged.NextOfAnyKind(kinds, position, file);) files.push_back(file);
    // Three dragged files of which two fit give 2 against 3, and the whole drop is refused.
    if (files.size() != dragged.size()) files.clear();
    return files;
}

// A sound becomes one more row; tables and texts take the place of what is there.
static bool LoadIntoTable(TSModul& module, const FileName& file) {
    // Sounds are found by exclusion, which holds only while GetDroppedKinds lets no other kinds
    // through for tables.
    const bool isSound =
        file.GetKind() != GetProgramFileKind(kTableKind) && file.GetKind() != GetProgramFileKind(kTextKind);
    return isSound && module.mpTable ? module.mpTable->AppendRows(file)
                                     : TRealArray::LoadForModule(file, &module) != nullptr;
}

// A map takes the place of everything; of sounds the first replaces one unless they are to be added.
static bool LoadIntoSampler(TSModul& module, std::span<const FileName> files, bool add) {
    // A map counts wherever it stands in the list, and the other files are then ignored.
    const auto map = std::ranges::find(files, GetProgramFileKind(kSampleMapKind), &FileName::GetKind);
    if (map != files.end()) return module.SamplerLoadMap(*map, false);
    // With no map to add to, or for a lookup, only the first file is used.
    if (!module.mpSampleMap || module.mType == ModuleType::kSampleLookup)
        return module.SamplerLoadMap(files.front(), false);
    TAudioFileMapEntry* const replaced = add ? nullptr : module.mpSampleMap->FindToReplace();
    bool isLoaded = false;
    // Each try uses up a file, even one that fails. If the first of three sounds fails and the
    // second loads, the second replaces the entry and only the third is added below.
    for (; replaced && !isLoaded && !files.empty(); files = files.subspan(1))
        isLoaded = module.SamplerReplaceSample(files.front(), replaced);
    // The call stands before isLoaded so that a successful replacement does not skip adding the
    // rest.
    return module.SamplerAddSamples(files) || isLoaded;
}

bool CtrlView::OnDragOver(DragEventData& drag) {
    if (GetDroppedFiles(drag, *mpModule).empty()) return false;
    drag.target = this;
    return true;
}

bool CtrlView::OnDrop(DragEventData& drag) {
    const std::vector<FileName> files = GetDroppedFiles(drag, *mpModule);
    if (files.empty()) return false;
    TSModul& module = *mpModule;
    if (module.mpSampleMap) module.mpSampleMap->ForgetAnswers();
    bool isLoaded = false;
    RunGroup(*module.mpEnsemble->mCommandManager, "", [&] {
        // The |= still calls LoadIntoTable after an earlier success, so every file gets its turn
        // in list order.
        if (module.Has(kHasTable))
            for (const FileName& file : files) isLoaded |= LoadIntoTable(module, file);
        else if (module.mpRecBuffer)
            isLoaded = module.TapedeckLoadAudioFile(files.front());
        else
            isLoaded = LoadIntoSampler(module, files, drag.modifiers & ZA::UIA::kShift);
    });
    if (isLoaded) module.RefreshPanelViews(kRefreshAll);
    // The drop counts as handled even when no file could be loaded; only the refresh depends on
    // success.
    return true;
}
