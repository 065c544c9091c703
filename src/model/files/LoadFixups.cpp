/*
 * Brings the tree of an old document into today's shape once its wires stand. ApplyLoadFixups
 * first lays out panels and numbers snapshots as the version demands, then works through the fixup
 * lists that the record readers filled. Each fixup adds a module next to an old one, hands wires
 * over to it and places its box; where the structure is full it adds nothing and leaves the wires
 * alone. JoinChannelLists is a separate walk for the end of a load, when the instruments may hear
 * MIDI.
 */
#include "model/files/LoadFixups.h"

#include <algorithm>
#include <utility>

#include "model/files/OldControlPlaces.h"
#include "model/files/OldModuleRecord.h"
#include "model/files/StructureEdit.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/records/BoxLayout.h"
#include "model/records/ModViewData.h"
#include "resources/MessageIds.h"
#include "tools/Scopes.h"
#include "tools/TMessageText.h"

namespace {

// Null when the structure is full.
TSModul* AddBeside(TSModul* module, int32_t type, bool mono) {
    TSModul* added = StructureEdit(module->mpParent, false).Add(type);
    if (added && mono) added->SetMono();
    return added;
}

// The new module takes over what the other one fed.
TSModul* AddBehind(TSModul* module, int32_t type, TPoint shift) {
    // Without an output there is nothing to take over, and the first output used below would not
    // exist.
    if (!module->mNumOutPorts) return nullptr;
    TSModul* added = AddBeside(module, type, module->IsForcedMono());
    if (!added) return nullptr;
    // The old wires move before the new one is made. The other way round, the wire into the new
    // module would be moved along with them, and the module would feed itself.
    StructureEdit(module->mpParent, false).MoveWires(module->mppOutPort[0], added->mppOutPort[0]);
    added->mppInPort[0]->Connect(module->mppOutPort[0], false);
    const TRect& box = module->mpStructView->mRect;
    MoveBoxTo(added, TPoint{box.right, box.top} + shift);
    return added;
}

int32_t HeightOf(const TSModul* module) { return module->mpStructView->mRect.bottom - module->mpStructView->mRect.top; }

// The numbers come from the file, so both are checked against the tree. An open input's -1 gives
// null, like a number that is too high.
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
    // The wire itself if it stands, else the child and output numbers that the record left in the
    // port.
    return input.mpSource ? input.mpSource : FindOutput(structure, input.mSourceChild, input.mSourceOutput);
}

// Merges in a row pass on only what changes.
TOutPort* BehindStepFilter(TOutPort* source) {
    if (source->mpModule->mType != ModuleType::kMerge) return source;
    // Looking at the first wire is enough: AddBehind moves all of a Merge's wires to its filter,
    // so a Merge with a filter feeds that first. Finding it here keeps a Merge that feeds several
    // others from getting a second filter.
    TSModul* filter = source->mNumWires ? source->mppDest[0]->mpModule : nullptr;
    if (!filter || filter->mType != ModuleType::kStepFilter)
        filter = AddBehind(source->mpModule, ModuleType::kStepFilter, {4, 0});
    // In a full structure there is no filter, and the Merge is connected directly.
    return filter ? filter->mppOutPort[0] : source;
}

// Inputs with several sources join the list of those that need a Merge.
void ResolveMasterFixup(const TEnsemble::MasterFixup& fixup) {
    // Gives an old Audio Out the Master that now holds its tuning and level inputs. An input
    // without sources stays open, one with a single source is wired at once, and one with more is
    // left to the merge fixups.
    TSModul* audioOut = fixup.mAudioOut;
    TSModul* master = AddBeside(audioOut, ModuleType::kMaster, false);
    if (!master) return;
    master->mAlwaysActive = true;
    MoveBoxTo(master, audioOut->mpStructView->mRect.GetTopLeft() - TPoint{0, 32});
    for (int32_t i = 0; i < 2; ++i) {
        const auto& sources = fixup.mSources[i];
        // This is why the Masters are resolved before ApplyLoadFixups takes the merge list out of
        // the ensemble: an entry made here later would not be worked off in the same load.
        if (sources.size() > 1) master->mpEnsemble->mMergeFixups.push_back({master->mppInPort[i], sources});
        if (sources.size() != 1) continue;
        TOutPort* source = FindSource(master->mpParent, sources[0].first, sources[0].second);
        if (source) master->mppInPort[i]->Connect(source, false);
    }
}

}  // namespace

void ResolveMergeFixup(const TEnsemble::MergeFixup& fixup) {
    TInPort* port = fixup.mPort;
    TSModul* module = port->mpModule;
    std::vector<TOutPort*> sources;
    // Gathered from the last to the first, so the last source of the record arrives at the Merge's
    // first input. Sources that can't be found are left out, and if none remains the input stays
    // open.
    for (auto pair = fixup.mSources.rbegin(); pair != fixup.mSources.rend(); ++pair)
        if (TOutPort* source = FindSource(module->mpParent, pair->first, pair->second)) sources.push_back(source);
    if (sources.empty()) return;

    // An even kind counts as mono. One mono source, or a mono module or port at the receiving end,
    // makes the whole Merge mono.
    const auto isMono = [](const TOutPort* source) { return source->mpModule->IsForcedMono() || !(source->mKind & 1); };
    const bool mono =
        module->IsForcedMono() || !(port->mKind & 1) || std::any_of(sources.begin(), sources.end(), isMono);
    TSModul* merge = AddBeside(module, ModuleType::kMerge, mono);
    if (!merge) return;
    port->Connect(merge->mppOutPort[0], false);
    for (size_t i = 0; i < sources.size(); ++i) {
        // Past the limit the user is told once, and the sources already connected stay.
        if (static_cast<int32_t>(i) == kMaxGrowingPorts) {
            ShowResourceString(MessageId::kTooManyInTerminals);
            break;
        }
        // The index goes up by one each time, so a single new input is enough to reach it.
        if (static_cast<int32_t>(i) == merge->mNumInPorts) AppendInput(merge);
        merge->mppInPort[i]->Connect(BehindStepFilter(sources[i]), false);
    }
    merge->UpdateAllInPortTypes();
    const TRect& box = module->mpStructView->mRect;
    // Level with the port it feeds: for input 2 it stands two port heights below the top of the
    // box, and 32 to the left of it.
    MoveBoxTo(merge, {box.left - 32, box.top + port->GetIndex() * BoxLayout::kPortHeight});
}

// The shift puts the filter's corner 32 to the right of the module and level with its bottom. A
// box with its right edge at 100, top at 50 and bottom at 90 gets its filter at 132, 90.
void ApplyStepFilterFixup(TSModul* module) { AddBehind(module, ModuleType::kStepFilter, {32, HeightOf(module)}); }

// AddBehind has already given the Value all that the module fed. With exactly one input the module
// can then go: its source is wired straight to the Value, which moves to its place. With any other
// number of inputs the module stays and feeds the Value.
void InsertValueModuleFixup(TSModul* module) {
    TSModul* value = AddBehind(module, ModuleType::kValue, {32, HeightOf(module)});
    if (!value || module->mNumInPorts != 1) return;
    TOutPort* source = module->mppInPort[0]->mpSource;
    MoveBoxTo(value, module->mpStructView->mRect.GetTopLeft());
    // Before the deletion, so that the Value no longer depends on the module that goes.
    if (source) value->mppInPort[0]->Connect(source, false);
    module->mpParent->DeleteWithViews(module);
}

// A Receive did not yet keep a list of the Sends that it can choose from.
static void ListSendsTree(TSModul* module) {
    if (module->mType == ModuleType::kReceive) module->mpInstr->OfferSendsToReceive(module);
    for (int32_t i = 0; i < module->mNumChildren; ++i) ListSendsTree(module->mppChild[i]);
}

void ApplyLoadFixups(TEnsemble& ensemble, TSModul* top) {
    if (top->mFileVersion < kFirstWithViewRecords) {
        // The panels come first, because PlaceOldControls works with their margins and with the
        // places of the displays.
        top->LayoutPanels(top->IsEnsembleRoot(), false);
        PlaceOldControls(*top);
    }
    if (top->mFileVersion < 336) ListSendsTree(top);
    if (top->mFileVersion <= 341) top->RenumberSnapIds();
    // std::exchange leaves the ensemble's list empty, so that the next load doesn't resolve these
    // entries again.
    for (const TEnsemble::MasterFixup& fixup : std::exchange(ensemble.mMasterFixups, {})) ResolveMasterFixup(fixup);
    const auto filters = std::exchange(ensemble.mStepFilterFixups, {});
    const auto merges = std::exchange(ensemble.mMergeFixups, {});
    const auto values = std::exchange(ensemble.mValueFixups, {});
    // Filters go before Merges. BehindStepFilter then finds the filter of an old Merge; in the
    // other order it would add one of its own and this loop a second.
    for (TSModul* module : filters)
        if (module != top) ApplyStepFilterFixup(module);
    for (const TEnsemble::MergeFixup& fixup : merges)
        if (fixup.mPort->mpModule != top) ResolveMergeFixup(fixup);
    for (TSModul* module : values)
        if (module != top) InsertValueModuleFixup(module);
}

void JoinChannelLists(TSModul* module) {
    TEnsemble& ensemble = *module->mpEnsemble;
    // ReadEnsemble still holds the state at loading around this call. It is lifted while the
    // instruments join and put back when the walk returns.
    const ChangeScope read(ensemble.mLoadState, TEnsemble::kNotLoading);
    if (module->mType == ModuleType::kInstrument) ensemble.JoinChannelLists(module->mpInstr);
    for (int32_t i = 0; i < module->mNumChildren; ++i) JoinChannelLists(module->mppChild[i]);
}
