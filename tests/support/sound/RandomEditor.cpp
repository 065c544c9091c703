/*
 * Makes one random edit per call of Edit, which picks a module from the whole tree, climbs to the
 * structure around it and hands over to one of the helpers. Every choice comes from Pick on one
 * generator, so a run repeats with the same seed and the same starting document. The edits go
 * through TestDocument, the model's own methods or the command manager. A draw that doesn't fit
 * the document is dropped, not repeated, so a call may change nothing.
 */
#include "support/sound/RandomEditor.h"

#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "tools/MemoryFile.h"

// Parents come before their children, so the root is first and the list is never empty, as Pick
// needs. The pointers hold only until an edit removes a module, which is why Edit collects them
// anew.
static void Collect(TSModul* module, std::vector<TSModul*>& all) {
    all.push_back(module);
    for (int32_t i = 0; i < module->mNumChildren; ++i) Collect(module->mppChild[i], all);
}

void RandomEditor::Edit() {
    std::vector<TSModul*> all;
    Collect(mDoc.Root(), all);
    TSModul* module = all[Pick(all.size())];
    // A module that holds a structure is its own answer; any other climbs to the nearest parent
    // that does. The root has to be a holder, or the climb would run off the top.
    TSModul* structure = module;
    while (!structure->IsStructureHolder()) structure = structure->mpParent;
    switch (Pick(10)) {
        case 0:
        case 1:
        case 2:
            // A copy can bring in whole subtrees, so it is left out from 150 modules on. Single
            // inserts still go on, so this is no upper limit.
            if (all.size() < 150 && Pick(6) == 0)
                Copy(structure, all[Pick(all.size())]);
            else if (Pick(6) == 0)
                Adjust(*structure->mpInstr);
            else
                Insert(structure);
            break;
        case 3:
            if (module != mDoc.Root() && Pick(3) == 0) mDoc.Delete(module);
            break;
        case 4:
            // Pick divides by its argument, so a module without inputs has to be left out first.
            if (module->mNumInPorts) mDoc.Unwire(module, static_cast<int32_t>(Pick(module->mNumInPorts)));
            break;
        case 5: Link(*module, *all[Pick(all.size())]); break;
        default: Wire(structure);
    }
}

void RandomEditor::Insert(TSModul* structure) {
    // A type listed twice is twice as likely: macros and ports make up 6 of the 44 entries, and
    // give Wire and Copy more to work with.
    static constexpr int32_t kTypes[] = {
        ModuleType::kMacro,       ModuleType::kMacro,      ModuleType::kStackedMacro, ModuleType::kInstrument,
        ModuleType::kIn,          ModuleType::kIn,         ModuleType::kOut,          ModuleType::kOut,
        ModuleType::kFader,       ModuleType::kButton,     ModuleType::kSwitch,       ModuleType::kXY,
        ModuleType::kLamp,        ModuleType::kMeter,      ModuleType::kText,         ModuleType::kMultiText,
        ModuleType::kNotePitch,   ModuleType::kGate,       ModuleType::kController,   ModuleType::kConstant,
        ModuleType::kAdd,         ModuleType::kMultiply,   ModuleType::kSelector,     ModuleType::kDistributor,
        ModuleType::kMixer,       ModuleType::kCrossfade,  ModuleType::kSawtooth,     ModuleType::kTriangle,
        ModuleType::kSine,        ModuleType::kGrainCloud, ModuleType::kSyncPulse,    ModuleType::kLFO,
        ModuleType::kEnvelopeADR, ModuleType::kTwoPole,    ModuleType::kCloudDelay,   ModuleType::kMerge,
        ModuleType::kSnapshot,    ModuleType::kSnapValue,  ModuleType::kMouseArea,    ModuleType::kMultiDisplay,
        ModuleType::kSend,        ModuleType::kReceive,    ModuleType::kSampler,      ModuleType::kEventTable,
    };
    const int32_t type = kTypes[Pick(std::size(kTypes))];
    if (structure == mDoc.Root() && (type == ModuleType::kIn || type == ModuleType::kOut)) return;
    mDoc.Add(type, structure);
}

// Some modules of a structure, beside themselves or into another.
void RandomEditor::Copy(TSModul* structure, TSModul* target) {
    // What an earlier edit left selected would otherwise be copied as well.
    structure->DeselectChildren();
    for (int32_t i = 0; i < structure->mNumChildren; ++i)
        if (Pick(2) == 0) structure->mppChild[i]->Select();
    if (Pick(2) == 0) {
        structure->DuplicateSelected(nullptr);
        return;
    }
    while (!target->IsStructureHolder()) target = target->mpParent;
    if (target == mDoc.Root()) return;  // it has no ports
    mDoc.ensemble.ClearClipboard();
    // The whole selection is written before the paste begins, so the target may be this same
    // structure or lie inside a copied module.
    structure->CopySelectionToStream(*mDoc.ensemble.GetClipboardFile());
    mDoc.ensemble.PasteFromClipboard(target, true);
}

// Snapshots and voices.
void RandomEditor::Adjust(TInstr& instrument) {
    CommandManager& manager = *mDoc.ensemble.mCommandManager;
    // Only slots 0 to 3 and 1 to 4 voices occur, so that later edits often meet a slot that is
    // already filled. A copy may also have the same slot as source and target.
    const int32_t bank = instrument.GetCurrentBankNumber(), slot = static_cast<int32_t>(Pick(4)),
                  voices = static_cast<int32_t>(Pick(4)) + 1;
    switch (Pick(5)) {
        case 0:
        case 1: instrument.StoreSnapshot(slot, "Sound", true, 0, kGuiContext); break;
        case 2: instrument.CopySnapshot(bank, slot, bank, static_cast<int32_t>(Pick(4))); break;
        case 3: instrument.DeleteSnapshot(bank, slot); break;
        default:
            // The same number of voices would be a step without a change, and an instrument that
            // follows a master is left as it is.
            if (voices == instrument.GetVoices() || instrument.mVoicesSlave->mpMaster) return;
            manager.Execute(new SetNumVoicesUndoCmd(&instrument, instrument.GetVoices(), voices));
    }
}

// What holds modules together without a wire: internal connections, and the voices of a master.
void RandomEditor::Link(TSModul& from, TSModul& to) {
    CommandManager& manager = *mDoc.ensemble.mCommandManager;
    TInstr *master = from.mpInstr, *slave = to.mpInstr;
    const bool areControls = from.IsPanelControl() && to.IsPanelControl() && &from != &to;
    if (areControls && from.mpParamX->sender && to.mpParamX->receiver) {
        // A pair that is already connected is left alone, so no peer is entered twice.
        if (std::count(from.mpParamX->sender->peers.begin(), from.mpParamX->sender->peers.end(), to.mpParamX->receiver))
            return;
        RunGroup(manager, "Connect", [&] { ConnectParams(from.mpParamX, to.mpParamX, true); });
    } else if (master != slave && !IsMasterOf(slave, master) && master->mModule != mDoc.Root() &&
               slave->mModule != mDoc.Root()) {
        // The condition above keeps two instruments from following each other and leaves out the
        // root at both ends. Controls that lack a sender or receiver also come this way.
        slave->mVoicesSlave->SetMaster(master, true);
    }
}

void RandomEditor::Wire(const TSModul* structure) {
    // Both ends are children of the same structure, since a wire stays on one level. They may turn
    // out to be the same module, which wires it to itself.
    if (structure->mNumChildren < 2) return;
    TSModul* from = structure->mppChild[Pick(structure->mNumChildren)];
    TSModul* to = structure->mppChild[Pick(structure->mNumChildren)];
    if (from->mNumOutPorts && to->mNumInPorts)
        mDoc.Wire(from, static_cast<int32_t>(Pick(from->mNumOutPorts)), to,
                  static_cast<int32_t>(Pick(to->mNumInPorts)));
}
