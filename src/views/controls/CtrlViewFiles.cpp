// Files that are dropped on the controls of tables, samplers and tapes.
#include <algorithm>

#include "media/samples/TAudioFileMap.h"
#include "media/tables/TRealArray.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "uia/DragDrop.h"
#include "views/FileKinds.h"
#include "views/controls/CtrlView.h"

using ZA::GP::FileKind;
using ZA::GP::FileName;

static std::vector<FileKind*> GetDroppedKinds(const TSModul& module) {
    if (!module.Has(kHasTable) && !module.IsSampler() && !module.mpRecBuffer) return {};
    std::vector<FileKind*> kinds = {GetStandardFileKind(ZA::GP::kWavKind), GetStandardFileKind(ZA::GP::kAiffKind),
                                    GetStandardFileKind(ZA::GP::kSd2Kind)};
    if (module.Has(kHasTable))
        kinds.insert(kinds.end(), {GetProgramFileKind(kTableKind), GetProgramFileKind(kTextKind)});
    else if (module.IsSampler() && module.mType != ModuleType::kSampleLookup)
        kinds.push_back(GetProgramFileKind(kSampleMapKind));
    return kinds;
}

// Empty unless the module takes every one of them.
static std::vector<FileName> GetDroppedFiles(const ZA::UIA::DragEventData& drag, const TSModul& module) {
    if (drag.type != ZA::UIA::DragDropData::kFileNames) return {};
    const auto& dragged = *static_cast<const ZA::UIA::DragDropFileNameData*>(drag.payload);
    const std::vector<FileKind*> kinds = GetDroppedKinds(module);
    std::vector<FileName> files;
    FileName file;
    for (int32_t position = 0; dragged.NextOfAnyKind(kinds, position, file);) files.push_back(file);
    if (files.size() != dragged.size()) files.clear();
    return files;
}

// A sound becomes one more row; tables and texts take the place of what is there.
static bool LoadIntoTable(TSModul& module, const FileName& file) {
    const bool isSound =
        file.GetKind() != GetProgramFileKind(kTableKind) && file.GetKind() != GetProgramFileKind(kTextKind);
    return isSound && module.mpTable ? module.mpTable->AppendRows(file)
                                     : TRealArray::LoadForModule(file, &module) != nullptr;
}

static bool LoadIntoSampler(TSModul& module, const FileName& file, bool add) {
    if (!module.mpSampleMap || module.mType == ModuleType::kSampleLookup) return module.SamplerLoadMap(file, false);
    TAudioFileMapEntry* const replaced = add ? nullptr : module.mpSampleMap->FindToReplace();
    return replaced ? module.SamplerReplaceSample(file, replaced) : module.SamplerAddSample(file);
}

bool CtrlView::OnDragOver(DragEventData& drag) {
    if (GetDroppedFiles(drag, *mpModule).empty()) return false;
    drag.target = this;
    return true;
}

bool CtrlView::OnDrop(DragEventData& drag) {
    const std::vector<FileName> files = GetDroppedFiles(drag, *mpModule);
    TSModul& module = *mpModule;
    if (module.mpSampleMap) module.mpSampleMap->ForgetAnswers();
    bool isLoaded = false;
    bool adds = drag.modifiers & ZA::UIA::kShift;
    for (const FileName& file : files) {
        const bool isMap = file.GetKind() == GetProgramFileKind(kSampleMapKind);
        if (module.Has(kHasTable))
            isLoaded |= LoadIntoTable(module, file);
        else if (module.mpRecBuffer)
            isLoaded |= module.TapedeckLoadAudioFile(file);
        else
            isLoaded |= isMap ? module.SamplerLoadMap(file, false) : LoadIntoSampler(module, file, adds);
        adds |= isLoaded;  // only the first takes the place of what is there
        if (isMap || module.mpRecBuffer || module.mType == ModuleType::kSampleLookup) break;  // there is room for one
    }
    if (isLoaded) {
        module.mpEnsemble->MarkChanged();
        module.RefreshPanelViews(kRefreshAll);
    }
    return !files.empty();
}
