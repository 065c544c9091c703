// What a player and an editor do at the same time, in any order: notes, snapshots, banks, morphs, voices, copies, undo.
#include <gtest/gtest.h>

#include <cstdlib>
#include <sstream>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/files/EnsembleFile.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/SettingCommands.h"
#include "model/instruments/VoiceCommands.h"
#include "model/parameters/TSrcVar.h"
#include "support/MessageBoxes.h"
#include "support/sound/RandomEditor.h"
#include "tools/MemoryFile.h"

namespace {

// Goes depth first, a parent before its children. It appends to both lists, so a caller that uses
// them again has to empty them first.
void CollectModules(TSModul* module, std::vector<TSModul*>& modules, std::vector<TInstr*>& instruments) {
    modules.push_back(module);
    if (module->mType == ModuleType::kInstrument) instruments.push_back(module->mpInstr);
    for (int32_t i = 0; i < module->mNumChildren; ++i) CollectModules(module->mppChild[i], modules, instruments);
}

// Both the editor and the choices made here start from the one seed, so a failing run can be
// repeated by its number.
struct RandomUse {
    explicit RandomUse(uint32_t seed) : editor(doc, seed), random(seed) {}

    // Gives 0 to count - 1. The count must not be 0, as it is the divisor.
    int Pick(int count) { return static_cast<int>(random() % count); }
    // 101 outcomes, so that both 0 and 1 can come up, in steps of 0.01.
    float PickValue() { return static_cast<float>(Pick(101)) / 100; }

    void Collect() {
        modules.clear();
        instruments.clear();
        CollectModules(doc.Root(), modules, instruments);
    }

    void Step() {
        // The step before may have deleted or added modules, so the raw pointers are gathered anew
        // before one is picked.
        Collect();
        TInstr& instrument = *instruments[Pick(static_cast<int>(instruments.size()))];
        TSModul* module = modules[Pick(static_cast<int>(modules.size()))];
        CommandManager& manager = *doc.ensemble.mCommandManager;
        switch (Pick(6)) {
            case 0: UseSnapshots(instrument); break;
            case 1: SetVoices(instrument); break;
            case 2:
                doc.ensemble.DispatchMidiIn(0, Pick(7), Pick(16), Pick(128), Pick(128), kGuiContext);
                if (module->mpParamX) module->mpParamX->SetNormalizedValue(PickValue(), TSrcVar::kToAll, kGuiContext);
                doc.Play(1 + Pick(100));
                break;
            case 3:
                // Three times in four this undoes if it can. The redo branch is also reached when
                // there is nothing to undo.
                if (Pick(4) && manager.CanUndo())
                    doc.Undo();
                else if (manager.CanRedo())
                    doc.Redo();
                break;
            case 4:
                // A copy can nearly double the document, so copying stops at 200 modules. The
                // count is taken before the copy, which may therefore still pass that number.
                if (modules.size() < 200) Copy(module);
                break;
            default: editor.Edit();
        }
    }

    int32_t CountNotes() {
        Collect();
        int32_t count = 0;
        // A free voice has a negative note. Voices are counted, not keys, so a note played in
        // unison by three voices counts as three.
        for (const TInstr* instrument : instruments)
            for (int32_t v = 0; v < instrument->GetVoices(); ++v) count += instrument->GetVoiceNote(v) >= 0;
        return count;
    }

    void UseSnapshots(TInstr& instrument) {
        // With only 8 slots to choose from, the actions often meet a slot that an earlier step has
        // filled, emptied or overwritten.
        const int32_t bank = instrument.GetCurrentBankNumber(), slot = Pick(8);
        CommandManager& manager = *doc.ensemble.mCommandManager;
        // Draws 10 and 11 both end in the default branch, so storing comes up twice as often as
        // any other action.
        switch (Pick(12)) {
            case 0: instrument.RecallSnapshot(slot, kGuiContext); break;
            case 1: RunGroup(manager, "Delete", [&] { instrument.DeleteSnapshot(bank, slot); }); break;
            // The target is drawn apart from the source and may be the same slot, so a snapshot
            // can also be copied onto itself.
            case 2: RunGroup(manager, "Copy", [&] { instrument.CopySnapshot(bank, slot, bank, Pick(8)); }); break;
            case 3: instrument.InsertSnapshot(slot, "Inserted", kGuiContext); break;
            case 4: instrument.CompressSnapshots(); break;
            case 5: instrument.CloneSnapBank(); break;
            case 6:
                // Keeps the last bank: deletion needs at least two.
                if (instrument.mNumBanks > 1) instrument.DeleteSnapBank(instrument.mCurrentBank);
                break;
            case 7:
                Pick(2) ? instrument.SetSnapshotA(bank, slot, true, kGuiContext)
                        : instrument.SetSnapshotB(bank, slot, true, kGuiContext);
                break;
            case 8: instrument.SetMorph(PickValue(), false, kGuiContext); break;
            case 9:
                Pick(2) ? instrument.Randomize(false, kGuiContext) : instrument.RandomizeAB(false, kGuiContext);
                break;
            default: instrument.StoreSnapshot(slot, "Stored", true, Pick(3), kGuiContext);
        }
    }

    // Half of the calls change the number of voices, a quarter the unison and a quarter try to
    // make the instrument a slave. The commands take the old value before the new one, which gives
    // undo its way back. An instrument is not made a slave of itself or of one that already
    // follows it, directly or through others, as that would close a circle.
    void SetVoices(TInstr& instrument) {
        CommandManager& manager = *doc.ensemble.mCommandManager;
        TInstr* master = instruments[Pick(static_cast<int>(instruments.size()))];
        if (Pick(2))
            manager.Execute(new SetNumVoicesUndoCmd(&instrument, instrument.GetVoices(), 1 + Pick(12)));
        else if (Pick(2))
            manager.Execute(new SetNumUnisonUndoCmd(&instrument, instrument.mVoiceAllocator.mNumUnison, 1 + Pick(4)));
        else if (master != &instrument && !IsMasterOf(&instrument, master))
            instrument.mVoicesSlave->SetMaster(master, true);
    }

    // Selects about half of the direct children, possibly none, then either duplicates them in
    // place or takes them through the clipboard into the root, wherever they came from.
    void Copy(TSModul* structure) {
        for (int32_t i = 0; i < structure->mNumChildren; ++i)
            if (Pick(2)) structure->mppChild[i]->Select();
        if (Pick(2)) {
            structure->DuplicateSelected(nullptr);
        } else {
            // Emptied before writing, so that the paste brings this selection and not an earlier
            // one.
            doc.ensemble.ClearClipboard();
            structure->CopySelectionToStream(*doc.ensemble.GetClipboardFile());
            doc.ensemble.PasteFromClipboard(doc.Root(), true);
        }
        // Selecting above only adds to what is selected, so anything left over would slip into a
        // later copy. Starting at the root also reaches modules that were just pasted there.
        doc.Root()->DeselectTree();
    }

    // The editor is built with a reference to the document, so the document has to be declared
    // before it.
    TestDocument doc;
    MessageBoxes boxes;
    RandomEditor editor;
    std::mt19937 random;
    std::vector<TSModul*> modules;
    std::vector<TInstr*> instruments;
};

// What every output gives when all modules run, start anew and hear a note: the same for a document that was worked on,
// whatever was done and undone, as for its file.
std::string PlayAnew(TestDocument& doc) {
    std::vector<TSModul*> modules;
    std::vector<TInstr*> instruments;
    CollectModules(doc.Root(), modules, instruments);
    std::erase_if(modules, [](const TSModul* module) { return module->mIsThrough; });
    OrderedModArray& sinks = doc.ensemble.mSinkModules;
    // The flags are set in one group, so that the single undo at the end takes them all back.
    RunGroup(*doc.ensemble.mCommandManager, "Always Active", [&] {
        const auto set = [](TSModul& module, bool on) { module.mAlwaysActive = on; };
        for (TSModul* module : modules) {
            module->CreateArraySlot();
            // Find gives a negative index for a module that is not among the sinks. Without the
            // test, one that is already there would be added twice.
            if (sinks.Find(module) < 0) module->AddToOrderedArray(sinks, module, true);
            doc.ensemble.mCommandManager->Execute(
                new Cmd<bool>("Always Active", module, &TSModul::mAlwaysActive, set, true));
        }
    });
    std::vector<TSModul*> heard = modules;
    // The mute bit is flipped below, not set. A module that was muted to begin with would be
    // switched on by the first pass, so it is left out.
    std::erase_if(heard, [](const TSModul* module) { return module->mStateBits & TSModul::kMuted; });
    const auto isGrains = [](const TSModul* module) { return module->mpGrainSettings; };  // they play by chance
    // The first pass mutes every module in the list, and the second unmutes those without grains.
    // The update after each pass lets the ensemble take in the change, so the modules really stop
    // and start again.
    for (const bool off : {true, false}) {
        for (TSModul* module : heard)
            if (off || !isGrains(module)) module->mStateBits ^= TSModul::kMuted;
        for (TInstr* instrument : instruments) {
            // Held voices and remembered controllers belong to the earlier work and are not what
            // is compared, so both documents begin without them.
            instrument->mVoiceAllocator.Reset();
            std::ranges::fill(instrument->mLastControllers, -1.0f);
        }
        // Both documents start the control count from the same point, however long each has played
        // before.
        doc.ensemble.mAudioEngine->mControlCountdown = 0;
        doc.ensemble.UpdateModulesFull();
    }
    doc.ensemble.DispatchMidiIn(0, kMidiNoteOn, 0, 60, 100, kGuiContext);
    doc.Play(300);
    std::ostringstream out;
    // Hexadecimal floats are exact, so equal text means equal values: 0.1f is written as
    // 0x1.99999ap-4, with nothing rounded away.
    out << std::hexfloat;
    for (const TSModul* module : heard) {
        out << module->mId << " " << module->GetTypeName().c_str() << ":";
        const ModuleRuntimeRecord* const record = module->mpMem;
        // A module without a record or state gives just its id and type name. A port whose slot is
        // negative or beyond the state words is skipped, as there is no word to read.
        for (int32_t i = 0; record && record->mpState && i < module->mNumOutPorts; ++i) {
            const int32_t slot = module->mppOutPort[i]->mSlot;
            for (int32_t v = 0; slot >= 0 && slot < record->mNumStateWords && v < record->mNumVoices; ++v)
                out << " " << record->Word(slot)[v];
        }
        out << "\n";
    }
    doc.ensemble.ReleaseMidiPort(0, kGuiContext);
    // Modules with grains were flipped once above and are still muted. This second flip gives them
    // back their own state.
    for (TSModul* module : heard)
        if (isGrains(module)) module->mStateBits ^= TSModul::kMuted;
    doc.Undo();
    return out.str();
}

}  // namespace

TEST(RandomUse, LeavesADocumentThatUndoesAndSaves) {
    // With SEED set, that one seed runs alone; otherwise seeds 1 to 8 run.
    const char* const only = std::getenv("SEED");
    const uint32_t first = only ? std::atoi(only) : 1;
    for (uint32_t seed = first; seed < first + (only ? 1 : 8); ++seed) {
        RandomUse use(seed);
        for (int i = 0; i < 500; ++i) use.Step();
        TestDocument& doc = use.doc;
        doc.ensemble.ReleaseMidiPort(0, kGuiContext);
        EXPECT_EQ(use.CountNotes(), 0) << "when all keys and pedals have come up, seed " << seed;
        doc.ensemble.OnIdle();  // a snapshot may have chosen another Send
        // Described before anything else touches the document, as the playing further down changes
        // flags and voices for a while.
        const std::string now = doc.Describe();
        MemoryFile file;
        file.Create(MemoryFile::kReadWrite, 1 << 16, 1);
        WriteEnsemble(doc.ensemble, file);
        // Writing leaves the position at the end of the data, and reading starts from the
        // position.
        file.Seek(0);
        TestDocument copy;
        copy.ensemble.Clear();
        ReadEnsemble(copy.ensemble, file);
        copy.ensemble.UpdateModulesFull();
        EXPECT_EQ(copy.Describe(), now) << "seed " << seed;
        // Each call works on its own document and takes back its own group, so the undo and redo
        // loops below run through the history of the random steps.
        EXPECT_EQ(PlayAnew(doc), PlayAnew(copy)) << "seed " << seed;
        while (doc.ensemble.mCommandManager->CanUndo()) doc.Undo();
        while (doc.ensemble.mCommandManager->CanRedo()) doc.Redo();
    }
}
