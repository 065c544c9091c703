#include "model/files/LoadFixups.h"

#include <algorithm>
#include <utility>

#include "gp/Messages.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/records/ModViewData.h"
#include "resources/MessageIds.h"
#include "tools/TMessageText.h"

namespace {

constexpr int32_t kPortHeight = 16;  // in the structure

// Null when the structure is full.
TSModul* AddBeside(TSModul* module, int32_t type, bool mono) {
    TSModul* added = module->mpParent->InsertNewChild(type, 0);
    if (!added) return nullptr;
    RunCommand(std::make_unique<ModulCreateCommand>(added), nullptr);
    RunCommand(std::make_unique<ShowInVisibleViewsCommand>(added, false, true), nullptr);
    added->AddToOrderedArray(added->mpEnsemble->mSinkModules, added, false);
    if (mono) added->SetMono();
    return added;
}

void MoveBoxTo(TSModul* module, TPoint place) {
    TRect box = module->mpStructView->mRect;
    box.Offset(place - box.GetTopLeft());
    module->mpStructView->SetRect(box, false);
}

void MoveWires(TOutPort* from, TOutPort* to) {
    for (int32_t i = from->mNumWires - 1; i >= 0; --i) from->mppDest[i]->Connect(to, false);
}

// The new module takes over what the other one fed.
TSModul* AddBehind(TSModul* module, int32_t type, TPoint shift) {
    if (!module->mNumOutPorts) return nullptr;
    TSModul* added = AddBeside(module, type, module->IsForcedMono());
    if (!added) return nullptr;
    MoveWires(module->mppOutPort[0], added->mppOutPort[0]);
    added->mppInPort[0]->Connect(module->mppOutPort[0], false);
    const TRect& box = module->mpStructView->mRect;
    MoveBoxTo(added, TPoint{box.right, box.top} + shift);
    return added;
}

int32_t HeightOf(const TSModul* module) { return module->mpStructView->mRect.bottom - module->mpStructView->mRect.top; }

TOutPort* FindOutput(const TSModul* structure, int32_t child, int32_t output) {
    if (child < 0 || child >= structure->mNumChildren) return nullptr;
    const TSModul* module = structure->mppChild[child];
    return output >= 0 && output < module->mNumOutPorts ? module->mppOutPort[output] : nullptr;
}

// Voice Spreaders go after a load: what feeds them is the source.
TOutPort* FindSource(const TSModul* structure, int32_t child, int32_t output) {
    TOutPort* source = FindOutput(structure, child, output);
    if (!source || source->mpModule->mType != ModuleType::kVoiceSpreader) return source;
    if (!source->mpModule->mNumInPorts) return nullptr;
    const TInPort& input = *source->mpModule->mppInPort[0];
    return input.mpSource ? input.mpSource : FindOutput(structure, input.mSourceChild, input.mSourceOutput);
}

// Merges in a row pass on only what changes.
TOutPort* BehindStepFilter(TOutPort* source) {
    if (source->mpModule->mType != ModuleType::kMerge) return source;
    TSModul* filter = source->mNumWires ? source->mppDest[0]->mpModule : nullptr;
    if (!filter || filter->mType != ModuleType::kStepFilter)
        filter = AddBehind(source->mpModule, ModuleType::kStepFilter, {4, 0});
    return filter ? filter->mppOutPort[0] : source;
}

}  // namespace

void ResolveMergeFixup(const TEnsemble::MergeFixup& fixup) {
    TInPort* port = fixup.mPort;
    TSModul* module = port->mpModule;
    std::vector<TOutPort*> sources;
    for (auto pair = fixup.mSources.rbegin(); pair != fixup.mSources.rend(); ++pair)
        if (TOutPort* source = FindSource(module->mpParent, pair->first, pair->second)) sources.push_back(source);
    if (sources.empty()) return;

    const auto isMono = [](const TOutPort* source) { return source->mpModule->IsForcedMono() || !(source->mKind & 1); };
    const bool mono =
        module->IsForcedMono() || !(port->mKind & 1) || std::any_of(sources.begin(), sources.end(), isMono);
    TSModul* merge = AddBeside(module, ModuleType::kMerge, mono);
    if (!merge) return;
    port->Connect(merge->mppOutPort[0], false);
    for (size_t i = 0; i < sources.size(); ++i) {
        if (static_cast<int32_t>(i) == kMaxGrowingPorts) {
            ShowResourceString(MessageId::kTooManyInTerminals);
            break;
        }
        if (static_cast<int32_t>(i) == merge->mNumInPorts)
            RunCommand(std::make_unique<PortBlockCreateCommand>(merge, merge->mNumInPorts, 1, 0, 0), nullptr);
        merge->mppInPort[i]->Connect(BehindStepFilter(sources[i]), false);
    }
    merge->UpdateAllInPortTypes();
    const TRect& box = module->mpStructView->mRect;
    MoveBoxTo(merge, {box.left - 32, box.top + port->GetIndex() * kPortHeight});
}

void ApplyStepFilterFixup(TSModul* module) { AddBehind(module, ModuleType::kStepFilter, {32, HeightOf(module)}); }

void InsertValueModuleFixup(TSModul* module) {
    TSModul* value = AddBehind(module, ModuleType::kValue, {32, HeightOf(module)});
    if (!value || module->mNumInPorts != 1) return;
    TOutPort* source = module->mppInPort[0]->mpSource;
    MoveBoxTo(value, module->mpStructView->mRect.GetTopLeft());
    if (source) value->mppInPort[0]->Connect(source, false);
    module->mpParent->DeleteWithViews(module);
}

void ApplyLoadFixups(TEnsemble& ensemble, const TSModul* top) {
    const auto filters = std::exchange(ensemble.mStepFilterFixups, {});
    const auto merges = std::exchange(ensemble.mMergeFixups, {});
    const auto values = std::exchange(ensemble.mValueFixups, {});
    for (TSModul* module : filters)
        if (module != top) ApplyStepFilterFixup(module);
    for (const TEnsemble::MergeFixup& fixup : merges)
        if (fixup.mPort->mpModule != top) ResolveMergeFixup(fixup);
    for (TSModul* module : values)
        if (module != top) InsertValueModuleFixup(module);
}
