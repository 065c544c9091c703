#include "support/sound/RandomEditor.h"

#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/VoiceCommands.h"
#include "tools/MemoryFile.h"

static void Collect(TSModul* module, std::vector<TSModul*>& all) {
    all.push_back(module);
    for (int32_t i = 0; i < module->mNumChildren; ++i) Collect(module->mppChild[i], all);
}

void RandomEditor::Edit() {
    std::vector<TSModul*> all;
    Collect(mDoc.Root(), all);
    TSModul* module = all[Pick(all.size())];
    TSModul* structure = module;
    while (!structure->IsStructureHolder()) structure = structure->mpParent;
    switch (Pick(10)) {
        case 0:
        case 1:
        case 2:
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
            if (module->mNumInPorts) mDoc.Unwire(module, static_cast<int32_t>(Pick(module->mNumInPorts)));
            break;
        default: Wire(structure);
    }
}

void RandomEditor::Insert(TSModul* structure) {
    static constexpr int32_t kTypes[] = {4,   4,   7,   9,   5,   5,   6,   6,   20,  22,  24,  25,  27,  30,
                                         35,  36,  50,  52,  57,  100, 110, 111, 154, 155, 156, 158, 170, 175,
                                         183, 225, 240, 260, 271, 303, 344, 417, 461, 464, 526, 528};
    const int32_t type = kTypes[Pick(std::size(kTypes))];
    if (structure == mDoc.Root() && (type == TSModul::kIn || type == TSModul::kOut)) return;
    mDoc.Add(type, structure);
}

// Some modules of a structure, beside themselves or into another.
void RandomEditor::Copy(TSModul* structure, TSModul* target) {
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
    structure->CopySelectionToStream(*mDoc.ensemble.GetClipboardFile());
    mDoc.ensemble.PasteFromClipboard(target, true);
}

// Snapshots and voices.
void RandomEditor::Adjust(TInstr& instrument) {
    CommandManager& manager = *mDoc.ensemble.mCommandManager;
    const int32_t bank = instrument.GetCurrentBankNumber(), slot = static_cast<int32_t>(Pick(4)),
                  voices = static_cast<int32_t>(Pick(4)) + 1;
    switch (Pick(5)) {
        case 0:
        case 1: instrument.StoreSnapshot(slot, "Sound", true, 0, kGuiContext); break;
        case 2: instrument.CopySnapshot(bank, slot, bank, static_cast<int32_t>(Pick(4))); break;
        case 3: instrument.DeleteSnapshot(bank, slot); break;
        default:
            if (voices == instrument.GetVoices() || instrument.mVoicesSlave->mpMaster) return;
            manager.BeginGroup("Voice Number");
            manager.Execute(new SetNumVoicesUndoCmd(&instrument, instrument.GetVoices(), voices));
            instrument.mModule->ApplyVoiceCount(true);
            instrument.mVoicesSlave->CopyVoiceSettings();
            manager.EndGroup();
    }
}

void RandomEditor::Wire(const TSModul* structure) {
    if (structure->mNumChildren < 2) return;
    TSModul* from = structure->mppChild[Pick(structure->mNumChildren)];
    TSModul* to = structure->mppChild[Pick(structure->mNumChildren)];
    if (from->mNumOutPorts && to->mNumInPorts)
        mDoc.Wire(from, static_cast<int32_t>(Pick(from->mNumOutPorts)), to,
                  static_cast<int32_t>(Pick(to->mNumInPorts)));
}
