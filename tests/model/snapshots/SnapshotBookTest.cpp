// Random use of snapshots in nested instruments, against a book of what was stored: a recalled sound is as the book has
// it, whatever was stored, moved, copied, undone, saved and opened in between.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <optional>
#include <random>

#include "model/files/EnsembleFile.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/EntryCommands.h"
#include "model/snapshots/InstrSnapBank.h"
#include "model/snapshots/SoundStep.h"
#include "support/MessageBoxes.h"
#include "support/sound/DocumentBytes.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"

namespace {

using Values = std::map<std::pair<int32_t, bool>, float>;  // by module, and whether it's the second of an XY

// A snapshot as the book knows it. Values holds only the controls that sit directly in the
// instrument; those of instruments inside are reached by name through inner, keyed by module id.
// So a sound that is replaced inside changes one string here and no values.
struct Sound {
    Values values;
    std::map<int32_t, std::string> inner;  // the names of the sounds that belong to it in the instruments inside
};

// Every sound has a name of its own within its instrument, so it is found wherever it went.
using Book = std::map<std::pair<int32_t, std::string>, Sound>;

// What a control says. A List's entries have values of their own, so it says the same wherever its entry goes.
float Read(const TSrcVar& parameter) {
    return parameter.module->mType == ModuleType::kList ? parameter.GetCurrentOutputValue() : parameter.value;
}

// Plays random steps on a document and keeps a book beside it. A step begins with Look(), changes
// the document and, where sounds are stored, moved or removed, the book, and pushes the new book
// to past if the document's history grew. A mismatch sets failed, and the log then tells the whole
// way there.
struct BookKeeper {
    explicit BookKeeper(uint32_t seed) : random(seed) {
        doc = std::make_unique<TestDocument>();
        TSModul* structure = doc->Root();
        // Builds three levels, each inside the first instrument of the one above. Pick(2) gives 0
        // or 1, so a level gets one or two instruments and mChildInstruments[0] is there to go
        // down into.
        for (int32_t depth = 0; depth < 3; ++depth) {
            for (int32_t i = Pick(2); i >= 0; --i) AddInstrument(structure);
            structure = structure->mpInstr->mChildInstruments[0]->mModule;
        }
        Restart();
    }

    // Gives 0 to count - 1. Count must be above zero, as a remainder by zero is undefined. The
    // numbers come straight from the generator, whose sequence for a seed is fixed by the C++
    // standard, unlike that of the standard distributions.
    int32_t Pick(int32_t count) { return static_cast<int32_t>(random() % static_cast<uint32_t>(count)); }
    template <class T>
    auto PickFrom(const T& list) {
        // Returns a copy of the element, not a reference. The list must not be empty, or Pick()
        // would divide by zero.
        return list[Pick(static_cast<int32_t>(list.size()))];
    }
    CommandManager& History() { return *doc->ensemble.mCommandManager; }
    // Makes the present book the ground below which Travel() doesn't undo: past holds just this
    // entry and nothing can be redone. The limit is set each time because Reopen() brings a new
    // document with a command manager of its own.
    void Restart() {
        History().SetHistoryLimit(100000);
        past = {book};
        future.clear();
    }

    // ---- The document

    void AddInstrument(TSModul* structure) {
        TSModul* module = doc->Add("Instrument", structure);
        TInstr& instrument = *module->mpInstr;
        // Three in four are stored with their parent and five in six recalled with it. The two are
        // drawn apart, so a child may have one without the other, and Note() and Expand() have to
        // tell them apart.
        instrument.mStoreByParent = Pick(4) != 0;
        instrument.mRecallByParent = Pick(6) != 0;
        instrument.mSnapChanged = Pick(2);
        // The order matters: the indices 0, 2 and 3 below count on the Snap Value being the third
        // child and the fader that feeds it the fourth.
        for (const char* type : {"Fader", "List", "Snap Value", "Fader"}) AddControl(type, module);
        TSModul* const* controls = module->mppChild;
        doc->Wire(controls[3], 0, controls[2], 0);  // the value is recalled before the fader that feeds it
        doc->Wire(controls[2], 0, doc->Add("Lamp", module), 0);
        if (Pick(2))
            RunGroup(History(), "Connect", [&] { ConnectParams(controls[3]->mpParamX, controls[0]->mpParamX, true); });
    }
    void AddControl(const char* type, TSModul* structure) {
        TSModul* control = doc->Add(type, structure);
        if (control->mType == ModuleType::kList)
            History().Execute(new ListCommand("Fill", control, [this](ListCtrlData& list) {
                list.SetEntryCount(4);
                // The counter runs on from list to list, so the first gets 1 to 4 and the next 5
                // to 8. Within a list no number comes twice, so the value alone tells which entry
                // is chosen.
                for (int32_t i = 0; i < 4; ++i) list.SetEntryValue(i, static_cast<float>(++entries));
            }));
    }
    // Walks the tree depth first, a module before what is in it. An XY gives two controls, its X
    // and then its Y.
    static void Collect(TSModul* module, std::vector<TInstr*>& instruments, std::vector<TSrcVar*>& controls) {
        if (module->mType == ModuleType::kInstrument) instruments.push_back(module->mpInstr);
        if (module->HasSnapshotValue()) {
            controls.push_back(module->mpParamX);
            if (module->mType == ModuleType::kXY) controls.push_back(module->mpParamY);
        }
        for (int32_t i = 0; i < module->mNumChildren; ++i) Collect(module->mppChild[i], instruments, controls);
    }
    // The pointers hold only until modules go or the document is replaced, so each Step() starts
    // here, and Reopen() calls it again for the new document.
    void Look() {
        instruments.clear();
        controls.clear();
        Collect(doc->Root(), instruments, controls);
    }
    // Ids and not pointers, because Reopen() builds all modules anew while the book goes on. The
    // flag is true just for a second parameter; EditList() counts on false for a List.
    static std::pair<int32_t, bool> KeyOf(const TSrcVar* control) {
        return {control->module->mId, control == control->module->mpParamY};
    }
    Values ReadAll() {
        Values values;
        for (const TSrcVar* control : controls) values[KeyOf(control)] = Read(*control);
        return values;
    }

    // ---- The book

    static std::string NameAt(const TInstr& instrument, int32_t bank, int32_t slot) {
        // A bank that doesn't exist and an unused slot both give an empty name, and the callers
        // take that to mean that nothing is stored there.
        const InstrSnapBank* record = instrument.mBanks[bank];
        return record && record->mUsed[slot] ? record->mNames[slot].Text() : "";
    }
    static std::string SelectedName(const TInstr& instrument) {
        return NameAt(instrument, instrument.mSelectedBank, instrument.mSelectedSnapshot);
    }
    // Searches bank by bank and stops at the first match. It must not be asked for an empty name,
    // since NameAt() gives that for a free slot and the search would end there.
    static std::optional<std::pair<int32_t, int32_t>> Find(const TInstr& instrument, const std::string& name) {
        for (int32_t bank = 0; bank < kNumSnapBanks; ++bank)
            for (int32_t slot = 0; slot < kNumSnapshots; ++slot)
                if (NameAt(instrument, bank, slot) == name) return std::pair(bank, slot);
        return std::nullopt;
    }

    // What was stored under the name, here and inside. An instrument that has stored nothing belongs with its
    // selection.
    void Note(const TInstr& instrument, const std::string& name, const std::map<const TInstr*, std::string>& selected) {
        Sound sound;
        // A control's mpInstr is the instrument it sits in, so this leaves out the controls of
        // instruments inside, which get entries of their own below.
        for (const TSrcVar* control : controls)
            if (control->module->mpInstr == &instrument) sound.values[KeyOf(control)] = Read(*control);
        for (const TInstr* child : instrument.mChildInstruments) {
            if (!child->mStoreByParent && !child->mRecallByParent) continue;
            // If the child has a sound of this name, the store went through to it, and that sound
            // is noted by recursion. If not, the new sound belongs with what the child had
            // selected before the store.
            const bool isStored = Find(*child, name).has_value();
            const std::string& own = isStored ? name : selected.at(child);
            if (isStored) Note(*child, name, selected);
            if (own.empty()) continue;
            sound.inner[child->mModule->mId] = own;
            // The child was to be stored and wasn't, which is right only if it sounds as its
            // selected sound does. That is checked against the older entry the book has for it.
            if (child->mStoreByParent && !isStored) ExpectHeard(*child, own);
        }
        book[{instrument.mModule->mId, name}] = sound;
    }
    // Sounds that name this one follow its slot: if it was overwritten they get the new name, if
    // it was deleted (by is empty) the link ends. The entry under the old name isn't erased from
    // the book.
    void Replace(const TInstr& instrument, const std::string& name, const std::string& by) {
        if (name.empty()) return;
        for (auto& [key, sound] : book) {
            const auto entry = sound.inner.find(instrument.mModule->mId);
            if (entry == sound.inner.end() || entry->second != name) continue;
            if (by.empty())
                sound.inner.erase(entry);
            else
                entry->second = by;
        }
    }
    // Collects what a sound should set, its own values and those of the instruments inside as far
    // as the flags let them through. With asStored it goes by mStoreByParent, otherwise by
    // mRecallByParent, so a child that is stored but not recalled with its parent counts in
    // ExpectHeard() and not in Recall().
    void Expand(const TInstr& instrument, const std::string& name, bool asStored, Values& values) {
        const auto sound = book.find({instrument.mModule->mId, name});
        if (sound == book.end()) return Fail("an unknown sound " + name);
        values.insert(sound->second.values.begin(), sound->second.values.end());
        for (const TInstr* child : instrument.mChildInstruments) {
            const auto own = sound->second.inner.find(child->mModule->mId);
            if (own != sound->second.inner.end() && (asStored ? child->mStoreByParent : child->mRecallByParent))
                Expand(*child, own->second, asStored, values);
        }
    }
    // Skips what can't be judged: controls that are not in the document now, and NAN, which marks
    // a List entry that was removed. All else must be exactly equal, without a tolerance.
    void Compare(const Values& expected, const std::string& what) {
        const Values now = ReadAll();
        for (const auto& [key, value] : expected)
            if (const auto it = now.find(key); it != now.end() && !std::isnan(value) && it->second != value)
                Fail(what + ": module " + std::to_string(key.first) + " is " + std::to_string(it->second) + ", not " +
                     std::to_string(value));
    }
    // "Only if changed" may leave a sound as it is when it is what sounds.
    void ExpectHeard(const TInstr& instrument, const std::string& name) {
        Values values;
        Expand(instrument, name, true, values);
        Compare(values, "not stored again, " + name);
    }
    // ADD_FAILURE() lets the code run on, so Compare() can report several controls. The flag then
    // ends the loop over the steps.
    void Fail(const std::string& text) {
        ADD_FAILURE() << text << "\n" << log;
        failed = true;
    }

    // ---- What the user does

    void Step() {
        Look();
        TInstr& instrument = *PickFrom(instruments);
        log += "\n" + std::to_string(instrument.mModule->mId) + ": ";
        const int32_t before = History().mGroupCount;
        bool travels = false;
        // Of 16 parts, turning gets four, storing and recalling three each, travelling two and the
        // others one. Within case 13 one in eight is a Reopen(), which makes 1 in 128 steps, or
        // about two in the 300 of a seed.
        switch (Pick(16)) {
            case 0:
            case 1:
            case 2:
            case 3: Turn(); break;
            case 4:
            case 5:
            case 6: Store(instrument); break;
            case 7:
            case 8:
            case 9: ChangeSound(&BookKeeper::Recall, instrument); break;
            case 10: Order(instrument); break;
            case 11: ChangeBanks(instrument); break;
            case 12: Edit(instrument); break;
            case 13:
                // The two returns skip the bookkeeping at the end: both methods call Restart(),
                // which has already made the new book the only one in past.
                if (Pick(8) == 0) return Reopen();
                if (Pick(3) == 0) return StoreByModule(instrument);
                Pick(2) ? ChangeSound(&BookKeeper::Morph, instrument) : CompareTwice(instrument);
                break;
            default: travels = true; Travel();
        }
        // Travel() has moved past and future itself. An action that found nothing to do leaves the
        // count as it was, and then past has to stay too, or it would no longer match the history.
        if (travels || History().mGroupCount == before) return;
        // past has one book per undo step, so an action that made two would put the undos after it
        // out of line with the book.
        if (History().mGroupCount != before + 1) Fail("more than a step");
        past.push_back(book);
        future.clear();
    }

    // Where it is a step, the last sound and the next one come back to the last byte.
    void ChangeSound(void (BookKeeper::*change)(TInstr&), TInstr& instrument) {
        const auto differs = [this](const std::string& bytes) {
            const std::string now = GetDocumentBytes(doc->ensemble);
            return now.size() == bytes.size() && now != bytes;  // else a bank has got room for further values
        };
        const std::string before = GetDocumentBytes(doc->ensemble);
        const int32_t steps = History().mGroupCount;
        (this->*change)(instrument);
        // Without a step of its own there is nothing of this change to undo, and Undo() would take
        // back the step before it.
        if (History().mGroupCount == steps) return;
        const std::string after = GetDocumentBytes(doc->ensemble);
        // The undo and the redo together leave the history where the change had put it, so Step()
        // still finds one step more.
        doc->Undo();
        if (differs(before)) Fail("undone, it is another sound than before");
        doc->Redo();
        if (differs(after)) Fail("redone, it is another sound");
    }

    // Nothing is stored here, so the book stays as it is; the turned value gets into it with the
    // next Note().
    void Turn() {
        TSrcVar* control = PickFrom(controls);
        control->SetNormalizedValue(static_cast<float>(Pick(100)) / 100, TSrcVar::kToAll, kGuiContext);
        log += "turn " + std::to_string(control->module->mId);
    }

    void Store(TInstr& instrument) {
        const std::string name = "Sound " + std::to_string(++stored);
        std::map<const TInstr*, std::string> selected;
        // Taken before the store, which changes the selection. Note() needs what the instruments
        // inside had selected until then.
        for (const TInstr* each : instruments) selected[each] = SelectedName(*each);
        const int32_t slot = Pick(5);
        const std::string old = NameAt(instrument, instrument.GetCurrentBankNumber(), slot);
        // About a third each are inserted, appended and written over an old sound; where the slot
        // is empty, an append takes the place of the last. Only overwriting needs Replace(): an
        // insertion moves sounds to other slots, but the book finds them by name.
        if (Pick(3) == 0) {
            log += "insert " + name + " at " + std::to_string(slot);
            int32_t free = instrument.mCurrentBank->FindFreeSnapshot(slot);
            instrument.FindFreeSnapshot(free, true);
            instrument.InsertSnapshot(slot, name.c_str(), kGuiContext);
        } else if (Pick(2) || old.empty()) {
            log += "append " + name;
            int32_t free = instrument.FirstFreeSnapshot();
            instrument.FindFreeSnapshot(free, false);
            instrument.AppendSnapshot(free, name.c_str(), kGuiContext);
        } else {
            log += "overwrite " + old + " with " + name;
            instrument.StoreSnapshot(slot, name.c_str(), true, 0, kGuiContext);
            Replace(instrument, old, name);
        }
        Note(instrument, name, selected);
    }

    // A Snapshot module stores at once, and in its own instrument only.
    void StoreByModule(TInstr& instrument) {
        const int32_t bank = instrument.GetCurrentBankNumber(), slot = Pick(6);
        const std::string old = NameAt(instrument, bank, slot), name = "Module's " + std::to_string(++stored);
        log += "overwrite " + old + " by a module with " + name;
        doc->ensemble.ApplyStore({&instrument, bank, slot});
        // The book needs a name that occurs once, so the slot is renamed right after the store.
        instrument.RenameSnapshot(slot, name.c_str());
        Sound& sound = book[{instrument.mModule->mId, name}];
        // The store doesn't reach the instruments inside, so the slot keeps its links to their
        // sounds while its values are replaced. An empty slot has no links to keep.
        if (!old.empty()) sound.inner = book.at({instrument.mModule->mId, old}).inner;
        for (const TSrcVar* control : controls)
            if (control->module->mpInstr == &instrument) sound.values[KeyOf(control)] = Read(*control);
        Replace(instrument, old, name);
        // This store gets no book of its own in past, so a fresh start keeps Travel() from undoing
        // across it.
        Restart();
    }

    // Switching on and off again must bring back the edited sound. Only the instrument's own
    // controls are compared, and the book isn't touched.
    void CompareTwice(TInstr& instrument) {
        log += "compare";
        Values edited;
        for (const TSrcVar* control : controls)
            if (control->module->mpInstr == &instrument) edited[KeyOf(control)] = Read(*control);
        instrument.SetCompare(true);
        instrument.SetCompare(false);
        Compare(edited, "compared");
    }

    // The book can't foretell these sounds, so nothing is compared here; ChangeSound() checks that
    // undo and redo bring them back. A third are Randomize(), two ninths RecallDefaults(), and the
    // rest are morphs to 0, 0.25, 0.5, 0.75 or 1.
    void Morph(TInstr& instrument) {
        log += "morph or chance";
        if (Pick(3) == 0) return static_cast<void>(instrument.Randomize(false, kGuiContext));
        if (Pick(3) == 0) return static_cast<void>(instrument.RecallDefaults(false));
        const int32_t bank = instrument.GetCurrentBankNumber();
        // Lives to the end of the method, around the three calls below, which together may make
        // one step at most, or Step() reports a failure.
        const SoundStep step(instrument, "Morph", kGuiContext, SoundStep::kRecall);
        instrument.SetSnapshotA(bank, Pick(5), Pick(2), kGuiContext);
        instrument.SetSnapshotB(bank, Pick(5), Pick(2), kGuiContext);
        instrument.SetMorph(static_cast<float>(Pick(5)) / 4, false, kGuiContext);
    }

    void Recall(TInstr& instrument) {
        const int32_t slot = Pick(6);
        const std::string name = NameAt(instrument, instrument.GetCurrentBankNumber(), slot);
        if (name.empty()) return;
        log += "recall " + name;
        Values expected;
        // Both halves are worked out before the recall: from the book what it should set, and from
        // the controls as they are now what it should leave.
        Expand(instrument, name, false, expected);
        for (const TSrcVar* control : controls)  // the others stay, unless a control drives them
            if (!expected.count(KeyOf(control)) && control->receiver && control->receiver->peers.empty())
                expected[KeyOf(control)] = Read(*control);
        if (Pick(5) == 0) instrument.RequestRecallFromWindow();  // by a morph, which jumps while the sound rests
        instrument.RecallSnapshot(slot, kGuiContext);
        Compare(expected, "recalled " + name);
    }

    void Order(TInstr& instrument) {
        const int32_t slot = Pick(6), bank = instrument.GetCurrentBankNumber();
        const std::string selected = SelectedName(instrument);
        if (Pick(2)) {
            // Renumbering moves sounds to other slots but leaves the book alone, which knows no
            // slots. The selection has to move along with its sound.
            log += "renumber";
            instrument.CompressSnapshots();
            EXPECT_EQ(SelectedName(instrument), selected);
        } else {
            const std::string name = NameAt(instrument, bank, slot);
            log += "delete " + name;
            instrument.DeleteSnapshot(bank, slot);
            // For an empty slot the name is empty too, and Replace() returns at once.
            Replace(instrument, name, "");
        }
    }

    void ChangeBanks(TInstr& instrument) {
        const int32_t bank = instrument.GetCurrentBankNumber();
        switch (Pick(7)) {
            case 6: LoadBank(instrument); break;
            case 0:
                // Once there are four banks, neither this case nor the next makes another. The
                // default case picks among the first three, of which some may not exist.
                if (instrument.mNumBanks > 3) return;
                log += "new bank";
                instrument.CreateNewSnapBank(kGuiContext);
                break;
            case 1:
                if (instrument.mNumBanks > 3) return;
                log += "clone bank";
                // A clone has the names of the original, but Find() and the book need a name to
                // occur once. NameCopies() works on the current bank, so the clone must be that by
                // then. The group makes cloning and renaming one step.
                RunGroup(History(), "Clone", [&] {
                    instrument.CloneSnapBank();
                    NameCopies(instrument, 0, true);
                });
                break;
            case 2:
                if (instrument.mNumBanks < 2) return;
                log += "delete bank";
                // The names have to be read while the bank is still there.
                for (int32_t slot = 0; slot < kNumSnapshots; ++slot)
                    Replace(instrument, NameAt(instrument, bank, slot), "");
                instrument.DeleteSnapBank(instrument.mCurrentBank);
                break;
            default:
                InstrSnapBank* other = instrument.mBanks[Pick(3)];
                const bool byMidi = Pick(2);
                if (!other || other == instrument.mCurrentBank) return;
                log += "bank " + std::to_string(other->mNumber) + (byMidi ? " by MIDI" : "");
                instrument.SelectSnapBank(other, !byMidi, kGuiContext);
        }
    }

    void LoadBank(TInstr& instrument) {
        log += "load the bank's file";
        MemoryFile file;
        file.Create(MemoryFile::kReadWrite, 1 << 16, 1);
        instrument.WriteSnapBankFile(file);
        file.Seek(0);
        // Loads the sounds behind those they were written from: with slots 0 and 2 in use, first
        // is 3. A first of 0 means an empty bank, with nothing to copy.
        const int32_t first = instrument.LastUsedSnapshot() + 1;
        if (first == 0 || first > 60) return;
        RunGroup(History(), "Load", [&] {
            instrument.LoadSnapBankFile(file, first, false);
            NameCopies(instrument, first, false);
        });
    }
    // Gives the sounds from first on new names, and each a book entry copied from the one under
    // its old name. A clone keeps its links to the sounds of instruments inside; sounds from a
    // bank file come without them, hence withInner.
    void NameCopies(TInstr& instrument, int32_t first, bool withInner) {
        for (int32_t slot = first; slot < kNumSnapshots; ++slot) {
            const std::string name = NameAt(instrument, instrument.GetCurrentBankNumber(), slot);
            if (name.empty()) continue;
            const std::string copy = "Copy " + std::to_string(++stored);
            instrument.RenameSnapshot(slot, copy.c_str());
            Sound sound = book[{instrument.mModule->mId, name}];
            if (!withInner) sound.inner.clear();
            book[{instrument.mModule->mId, copy}] = sound;
        }
    }

    void Edit(TInstr& instrument) {
        static constexpr const char* kTypes[] = {"Fader", "Button", "XY", "List", "Snap Value"};
        TSModul* module = PickFrom(controls)->module;
        // Cases 4 and 5 both go to the lists, if the control picked is one. Older sounds know
        // nothing of an added control, so Recall() expects it to stay as it is unless something
        // drives it. A deleted control keeps its values in the book, for when undo brings it back.
        switch (Pick(6)) {
            case 0:
                log += "add a control";
                RunGroup(History(), "Add", [&] { AddControl(kTypes[Pick(5)], instrument.mModule); });
                break;
            case 1:
                if (Pick(2)) return;
                log += "delete " + std::to_string(module->mId);
                doc->Delete(module);
                break;
            case 2:
                // The target may be the instrument itself or one inside it, which Match() has to
                // cope with. An instrument without a parent isn't copied.
                if (instruments.size() < 8 && instrument.mModule->mpParent)
                    CopyInstrument(instrument, Pick(2) ? instrument.mModule->mpParent : PickFrom(instruments)->mModule);
                break;
            case 3: Connect(); break;
            default:
                if (module->mType == ModuleType::kList) EditList(module);
        }
    }

    void Connect() {
        TSrcVar *const from = PickFrom(controls), *const to = PickFrom(controls);
        // Passes over a control joined with itself, one that can't send or can't receive, and a
        // target that is driven already.
        if (from == to || !from->sender || !to->receiver || !to->receiver->peers.empty()) return;
        log += "connect " + std::to_string(from->module->mId) + " with " + std::to_string(to->module->mId);
        RunGroup(History(), "Connect", [&] { ConnectParams(from, to, true); });
    }

    void EditList(TSModul* module) {
        // One more than there are entries, so that an insertion may also go to the end.
        const int32_t index = Pick(module->mpCtrlData->GetEntryCount() + 1);
        const float value = module->mpCtrlData->GetEntryValue(index);
        log += "edit the entries of " + std::to_string(module->mId) + " at " + std::to_string(index);
        if (Pick(2)) {
            // The number is drawn once, when the command is made, so the edit gives the same entry
            // however often it is run.
            History().Execute(
                new ListCommand("Insert", module, [=, number = static_cast<float>(++entries)](ListCtrlData& list) {
                    list.InsertEntry(index);
                    list.SetEntryValue(index, number);
                }));
        } else if (index < module->mpCtrlData->GetEntryCount() && index > 0) {
            History().Execute(new ListCommand("Remove", module, [=](ListCtrlData& list) { list.RemoveEntry(index); }));
            // A sound that had chosen the removed entry can't bring its value any more. With the
            // entries 5, 6, 7, 8 and index 1 removed, each 6 stored for this List becomes NAN, and
            // Compare() passes over it.
            for (auto& [key, sound] : book)
                if (const auto it = sound.values.find({module->mId, false});
                    it != sound.values.end() && it->second == value)
                    it->second = NAN;  // it gets a neighbour
        }
    }

    // The copy has the same sounds. Its old parent's belong to those, another's don't.
    void CopyInstrument(TInstr& instrument, TSModul* structure) {
        // Keeps copies of an instrument into itself from nesting ever deeper.
        if (structure->GetDepth() > 3) return;
        log += "copy it into " + std::to_string(structure->mId);
        TSModul* const module = instrument.mModule;
        const std::vector<TSModul*> list{module};
        const bool isSibling = structure == module->mpParent;
        if (isSibling) {
            structure->DuplicateSelected(&list);
        } else {
            doc->ensemble.ClearClipboard();
            module->mpParent->CopyListToStream(*doc->ensemble.GetClipboardFile(), list);
            doc->ensemble.PasteFromClipboard(structure, false);
        }
        std::map<int32_t, int32_t> copies;
        // Pairs the ids of the instrument and of all in it with those of the copy, which is now
        // the last child of the structure.
        Match(module, structure->mppChild[structure->mNumChildren - 1], copies);
        // The loop reads from a second book, since entries added to the one it walks through could
        // be visited as well.
        const Book old = book;
        for (const auto& [key, sound] : old) {
            // Where a sound of the shared parent names the instrument, it names the twin too: if
            // the copy of module 7 is 12, an inner of {7: Sound 3} also gets {12: Sound 3}.
            if (isSibling && sound.inner.count(module->mId))
                book[key].inner[copies.at(module->mId)] = sound.inner.at(module->mId);
            if (!copies.count(key.first)) continue;
            Sound copy;
            // Values of modules that were deleted before the copy was made have no partner and are
            // left out.
            for (const auto& [place, value] : sound.values)
                if (copies.count(place.first)) copy.values[{copies.at(place.first), place.second}] = value;
            for (const auto& [inside, name] : sound.inner)
                if (copies.count(inside)) copy.inner[copies.at(inside)] = name;
            book[{copies.at(key.first), key.second}] = copy;
        }
    }
    // Pairs children by position. When the instrument went into itself, the original has the copy
    // as one more child at the end, say six against five, and the smaller count leaves it out.
    static void Match(const TSModul* module, const TSModul* copy, std::map<int32_t, int32_t>& copies) {
        copies[module->mId] = copy->mId;
        for (int32_t i = 0; i < std::min(module->mNumChildren, copy->mNumChildren); ++i)
            Match(module->mppChild[i], copy->mppChild[i], copies);
    }

    void Travel() {
        const bool back = Pick(3) != 0;
        // past holds the ground and one book per step, so undo needs two entries there, while redo
        // needs one in future.
        if (back ? past.size() < 2 : future.empty()) return;
        log += back ? "undo " + History().GetUndoName() : "redo " + History().GetRedoName();
        if (back) {
            doc->Undo();
            // past {A, B} becomes past {A} and future {B}, and the book is A again. Redo moves B
            // back.
            future.push_back(past.back());
            past.pop_back();
        } else {
            doc->Redo();
            past.push_back(future.back());
            future.pop_back();
        }
        book = past.back();
    }

    void Reopen() {
        log += "save and open";
        MemoryFile file;
        file.Create(MemoryFile::kReadWrite, 1 << 16, 1);
        WriteEnsemble(doc->ensemble, file);
        file.Seek(0);
        // The old document is destroyed here, and the pointers in instruments and controls with
        // it, so nothing may use them before Look().
        doc = std::make_unique<TestDocument>();
        doc->ensemble.Clear();
        ReadEnsemble(doc->ensemble, file);
        doc->ensemble.UpdateModulesFull();
        Look();
        const Values known = ReadAll();  // the numbers of deleted modules are given again
        // After opening, no undo brings deleted modules back, and a new module that got one of
        // their ids would be held to their values.
        for (auto& [key, sound] : book)
            std::erase_if(sound.values, [&](auto& value) { return !known.count(value.first); });
        Restart();
    }

    std::unique_ptr<TestDocument> doc;
    std::mt19937 random;
    std::vector<TInstr*> instruments;
    std::vector<TSrcVar*> controls;
    Book book;
    // past.back() is the book after the latest step and past.front() the one at the last
    // Restart(); future.back() is the next to redo.
    std::vector<Book> past, future;
    // Both only grow, also across undo and opening, so no name is given out twice and no two new
    // entries get the same number.
    int32_t stored = 0, entries = 0;
    std::string log;
    bool failed = false;
};

}  // namespace

// Twenty documents with up to 300 steps each. The first seed that fails ends the test; with its
// number the same steps can be run again.
TEST(SnapshotBook, EverySoundComesBack) {
    const MessageBoxes boxes;
    for (uint32_t seed = 1; seed <= 20; ++seed) {
        BookKeeper keeper(seed);
        for (int i = 0; i < 300 && !keeper.failed; ++i) keeper.Step();
        ASSERT_FALSE(keeper.failed) << "seed " << seed;
    }
}
