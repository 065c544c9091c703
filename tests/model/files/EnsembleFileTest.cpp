/*
 * Sends documents and parts of them through their stored form and checks what comes back. Write
 * and Read carry a whole ensemble through memory, the tests of Copies go through the clipboard or
 * duplicate in place, and the last one uses a file on disk. Equality is mostly judged by
 * TestDocument::Describe: a text taken before a step has to come back after its undo. Damaged
 * input may be refused with an exception, but a refused document must not leave ports behind.
 */
#include <gmock/gmock.h>

#include <fstream>
#include <set>

#include "gp/FileKind.h"
#include "gp/FileName.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/files/EnsembleFile.h"
#include "model/instruments/PanelsetStore.h"
#include "model/records/ControlRect.h"
#include "model/records/ICtrlData.h"
#include "support/MessageBoxes.h"
#include "support/ProjectFiles.h"
#include "support/TestFolder.h"
#include "support/sound/RandomEditor.h"
#include "tools/MemoryFile.h"

// The length is the current position, not the size of the buffer, so the stream must stand at the
// end of what was written. The string is a copy and outlives the stream.
static std::string Bytes(MemoryFile& stream) {
    return {reinterpret_cast<const char*>(stream.GetBuffer()), static_cast<size_t>(stream.Tell())};
}

static std::string Write(TestDocument& doc) {
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 16, 1.0f);
    WriteEnsemble(doc.ensemble, stream);
    return Bytes(stream);
}

static void Read(TestDocument& doc, const std::string& bytes) {
    MemoryFile stream;
    // The stream gets the string's own memory, so bytes has to live until the reading is done. It
    // is opened for reading only, which is why the const can be cast away.
    stream.Attach(MemoryFile::kRead, const_cast<char*>(bytes.data()), static_cast<int64_t>(bytes.size()));
    // Clearing first makes the file replace the document instead of adding to it. If ReadEnsemble
    // throws, the update after it is skipped and the exception reaches the test.
    doc.ensemble.Clear();
    ReadEnsemble(doc.ensemble, stream);
    doc.ensemble.UpdateModulesFull();
}

TEST(EnsembleFile, KeepsEverything) {
    for (uint32_t seed = 1; seed <= 5; ++seed) {
        TestDocument doc, copy;
        MessageBoxes boxes;
        // The seed decides the edits, so the seed in a failure message is enough to repeat them.
        RandomEditor editor(doc, seed);
        for (int i = 0; i < 400; ++i) editor.Edit();
        const std::string bytes = Write(doc);
        Read(copy, bytes);
        EXPECT_EQ(copy.Describe(), doc.Describe()) << "seed " << seed;
        const std::string rewritten = Write(copy);  // connections have been numbered without gaps
        Read(copy, rewritten);
        // The first bytes can differ from the second in the numbers of connections, so they aren't
        // compared. From the second writing on, another round trip has to give the same bytes.
        EXPECT_TRUE(Write(copy) == rewritten) << "seed " << seed;
    }
}

// One module of every type that a user can have, in macros.
static void AddEveryType(TestDocument& doc) {
    // The last two types are converted on loading, so their description could not come back
    // unchanged.
    const std::set<int32_t> leftOut = {ModuleType::kAudioOut, ModuleType::kVoiceSpreader, ModuleType::kComment,
                                       ModuleType::kDeco,     ModuleType::kOldQuantize,   ModuleType::kSwitch2x2};
    TSModul* macro = nullptr;
    for (int32_t type = 1; type < kNumModuleTypes; ++type) {
        if (!GetModuleDescriptor(type) || leftOut.count(type)) continue;
        // Starts a macro for the first module and another whenever the current one holds 64.
        if (!macro || macro->mNumChildren == 64) macro = doc.Add("Macro");
        TSModul* const module = doc.Add(type, macro);
        if (!module->mpGrainSettings) continue;
        module->SetGrainAttack(5);
        module->SetGrainDecay(-10);
    }
}

TEST(EnsembleFile, KeepsEveryType) {
    TestDocument doc, copy;
    AddEveryType(doc);
    const std::string bytes = Write(doc);
    Read(copy, bytes);
    EXPECT_EQ(copy.Describe(), doc.Describe());
}

// Saved when documents could first be saved: it opens for ever. One module of every type, and an instrument that plays.
TEST(EnsembleFile, TheFirstDocumentStillOpens) {
    std::ifstream file(SourceFile("tests/data/first.ens"), std::ios::binary);
    TestDocument doc;
    // These iterators deliver the raw bytes; formatted reading would skip white space. The empty
    // braces are the end of the file.
    Read(doc, {std::istreambuf_iterator<char>(file), {}});
    std::set<int32_t> types;
    // The modules sit one level below the root, in its children. The set counts a type once,
    // however often it occurs.
    for (int32_t i = 0; i < doc.Root()->mNumChildren; ++i)
        for (int32_t k = 0; k < doc.Root()->mppChild[i]->mNumChildren; ++k)
            types.insert(doc.Root()->mppChild[i]->mppChild[k]->mType);
    EXPECT_EQ(types.size(), 260u);  // the old Quantize and the Sw. 2x2 have been converted
    ASSERT_TRUE(doc.ensemble.mPanelsetStore->GetPanelset(0));
    EXPECT_EQ(doc.ensemble.mPanelsetStore->GetPanelset(0)->name, "Stage");

    TSModul* lead = doc.Root()->mppChild[0];
    ASSERT_EQ(lead->mName.Text(), "Lead");
    for (const auto& [slot, name, pitch] : {std::tuple{0, "Low", 440}, {5, "High", 880}}) {
        EXPECT_EQ(lead->mpInstr->GetSnapshotName(slot).Text(), name);
        lead->mpInstr->RecallSnapshot(slot, kGuiContext);
        const std::vector<float> sound = doc.Play(44100);
        int rising = 0;
        // Counts the steps from below zero to zero or above, one for each period. Taking 44100
        // samples as one second, 440 Hz gives 440 of them, or one more or less depending on where
        // in its period the sound starts.
        for (size_t i = 1; i < sound.size(); ++i) rising += sound[i - 1] < 0 && sound[i] >= 0;
        EXPECT_NEAR(rising, pitch, 1);
    }
}

// Ports of the ensemble itself: no program writes them, and they were never taken away again.
TEST(EnsembleFile, ARefusedOneLeavesNoPorts) {
    TestDocument damaged, doc;
    // An In directly in the ensemble gives the ensemble itself an input port.
    for (int i = 0; i < 30; ++i) damaged.Add(ModuleType::kIn);
    ASSERT_EQ(damaged.Root()->mNumInPorts, 30);
    const std::string bytes = Write(damaged);
    // Cuts the file after one to nine tenths: of 1000 bytes the first 100, 200 and so on up to 900
    // remain. The same document reads them all, so ports left by one refusal would still be there
    // in the next round.
    for (size_t part = 1; part < 10; ++part) {
        EXPECT_THROW(Read(doc, bytes.substr(0, bytes.size() * part / 10)), std::logic_error);
        EXPECT_EQ(doc.Root()->mNumInPorts, 0) << part;
    }
}

TEST(EnsembleFile, DamagedFilesAreRefusedOrRead) {
    TestDocument doc;
    MessageBoxes boxes;
    RandomEditor editor(doc, 7);
    for (int i = 0; i < 120; ++i) editor.Edit();
    const std::string good = Write(doc);
    // The fixed seed makes the damage the same in each run.
    std::mt19937 random(1);
    int refused = 0;
    for (int i = 0; i < 300; ++i) {
        std::string bytes = good;
        // The remainder is smaller than the size, so at least one byte is cut off. This happens in
        // 100 of the 300 rounds; the others overwrite up to three bytes and keep the length.
        if (i % 3 == 0)
            bytes.resize(random() % bytes.size());
        else
            for (int n = 0; n < 3; ++n) bytes[random() % bytes.size()] = static_cast<char>(random());
        TestDocument damaged;
        // Both results are accepted here, a document or an exception derived from std::exception.
        try {
            Read(damaged, bytes);
        } catch (const std::exception&) {
            ++refused;
        }
    }
    // The 100 shortened files alone can't reach this, so some with overwritten bytes have to be
    // refused as well.
    EXPECT_GT(refused, 100);
}

TEST(Copies, PasteBringsModulesWithTheWiresBetweenThem) {
    TestDocument doc;
    TSModul* macro = doc.Add("Macro");
    TSModul* in = doc.Add("In", macro);
    TSModul* saw = doc.Add(ModuleType::kSawtooth, macro);
    TSModul* sine = doc.Add(ModuleType::kSine, macro);
    TSModul* left = doc.Add(ModuleType::kSawtooth, macro);
    doc.Wire(in, 0, saw, 1);
    doc.Wire(saw, 0, sine, 1);
    doc.Wire(left, 0, saw, 0);
    // The second sawtooth, left, stays out of the selection although it feeds saw, so one wire
    // crosses the border of the copy.
    for (TSModul* module : {in, saw, sine}) module->Select();
    doc.ensemble.ClearClipboard();
    macro->CopySelectionToStream(*doc.ensemble.GetClipboardFile());

    const std::string before = doc.Describe();
    TSModul* target = doc.Add("Macro");
    const std::string empty = doc.Describe();
    doc.ensemble.PasteFromClipboard(target, true);
    ASSERT_EQ(target->mNumChildren, 3);
    ASSERT_EQ(target->mNumInPorts, 1);
    // The pasted In is child 0 and brings the macro its input port, then follow saw and sine in
    // their old order.
    EXPECT_EQ(target->mppInPort[0]->mpInnerTerminal, target->mppChild[0]);
    EXPECT_EQ(target->mppChild[1]->mppInPort[1]->mpSource, target->mppChild[0]->mppOutPort[0]);
    EXPECT_EQ(target->mppChild[2]->mppInPort[1]->mpSource, target->mppChild[1]->mppOutPort[0]);
    // This input was fed by left, which wasn't copied, so it stays open.
    EXPECT_EQ(target->mppChild[1]->mppInPort[0]->mpSource, nullptr);
    const std::string pasted = doc.Describe();
    doc.Undo();
    EXPECT_EQ(doc.Describe(), empty);
    doc.Redo();
    EXPECT_EQ(doc.Describe(), pasted);
    // The redo has put the paste back, so it takes two steps: one for the paste and one for the
    // empty macro.
    doc.Undo();
    doc.Undo();
    EXPECT_EQ(doc.Describe(), before);
}

TEST(Copies, ADuplicateIsFedLikeItsOriginal) {
    TestDocument doc;
    TSModul* source = doc.Add(ModuleType::kSawtooth);
    TSModul* module = doc.Add(ModuleType::kSawtooth);
    doc.Wire(source, 0, module, 1);
    const std::string before = doc.Describe();
    module->Select();
    doc.Root()->DuplicateSelected(nullptr);
    ASSERT_EQ(doc.Root()->mNumChildren, 3);
    // Unlike the paste above, a duplicate keeps the wire from a source that wasn't selected.
    EXPECT_EQ(doc.Root()->mppChild[2]->mppInPort[1]->mpSource, source->mppOutPort[0]);
    doc.Undo();
    EXPECT_EQ(doc.Describe(), before);
}

// Controls inside a macro come and go with it, also in the list that snapshots are stored from.
TEST(Copies, UndoneDuplicatesLeaveNoControlsBehind) {
    TestDocument doc;
    TSModul* instrument = doc.Add("Instrument");
    TSModul* macro = doc.Add("Macro", instrument);
    doc.Add("Fader", macro);
    const std::vector<TSModul*> list = {macro};
    const auto count = [&] { return instrument->mpInstr->mSnapModules->Count(); };
    for (int i = 0; i < 2; ++i) {
        macro->Select();
        instrument->DuplicateSelected(&list);  // what else is selected by now stays alone
    }
    // The original fader and one from each duplicate. Had the second round copied the first
    // duplicate too, there would be 4.
    EXPECT_EQ(count(), 3);
    for (int32_t left : {2, 1}) {
        doc.Undo();
        EXPECT_EQ(count(), left);
    }
    for (int32_t more : {2, 3}) {
        doc.Redo();
        EXPECT_EQ(count(), more);
    }
}

TEST(Copies, ControlsStandTogetherOnFreeGroundOfAnotherPanel) {
    constexpr TPoint kWay = {80, 120};
    TestDocument doc;
    doc.ensemble.SetAutomaticLayout(0);
    TSModul *from = doc.Add("Instrument"), *to = doc.Add("Instrument");
    // The elements of a braced list are evaluated from left to right, so the fader is child 0 and
    // the macro child 1, and they are copied in this order.
    const std::vector<TSModul*> both{doc.Add("Fader", from), doc.Add("Macro", from)}, instruments{from};
    doc.Add("Fader", both[1]);
    for (int i = 0; i < 3; ++i) doc.Add("Fader", to);
    // Places the macro at a fixed distance from the fader on both panels: with the fader at (10,
    // 20) it stands at (90, 140). The pasted pairs have to keep this distance.
    for (const int32_t panel : {1, 2})
        both[1]->mpCtrlData->GetViewData(panel)->SetPosition(GetControlRect(*both[0], panel).GetTopLeft() + kWay,
                                                             false);
    const auto copy = [&](TSModul* structure, const std::vector<TSModul*>& modules) {
        doc.ensemble.ClearClipboard();
        structure->CopyListToStream(*doc.ensemble.GetClipboardFile(), modules);
    };
    // Compares each pair of children once, since k stays below i.
    const auto expectApart = [](const TSModul& structure, int32_t panel) {
        for (int32_t i = 0; i < structure.mNumChildren; ++i)
            for (int32_t k = 0; k < i; ++k)
                EXPECT_FALSE(GetControlRect(*structure.mppChild[i], panel)
                                 .Intersects(GetControlRect(*structure.mppChild[k], panel)))
                    << i << " on " << k;
    };
    copy(from, both);
    // The second paste must also avoid the controls of the first. The three faders are children 0
    // to 2, so the pasted pairs are 3 with 4 and 5 with 6.
    for (int i = 0; i < 2; ++i) doc.ensemble.PasteFromClipboard(to, true);
    for (const int32_t panel : {1, 2}) {
        expectApart(*to, panel);
        for (const int32_t pasted : {3, 5})
            EXPECT_EQ(GetControlRect(*to->mppChild[pasted + 1], panel).GetTopLeft(),
                      GetControlRect(*to->mppChild[pasted], panel).GetTopLeft() + kWay);
    }
    copy(doc.Root(), instruments);
    // The bytes are complete before Read clears the same document. The clipboard keeps the copied
    // instrument meanwhile, but from, to and both belong to the cleared document and aren't used
    // from here on.
    Read(doc, Write(doc));
    doc.ensemble.PasteFromClipboard(doc.Root(), true);
    ASSERT_EQ(doc.Root()->mNumChildren, 3);
    expectApart(*doc.Root(), 1);
}

TEST(ModuleFiles, AMacroComesBackWithoutItsOldSurroundings) {
    RegisterStandardFileKinds();
    TestFolder folder;
    TestDocument doc;
    TSModul* source = doc.Add(ModuleType::kSawtooth);
    TSModul* macro = doc.Add("Macro");
    TSModul* in = doc.Add("In", macro);
    TSModul* inside = doc.Add(ModuleType::kSawtooth, macro);
    // One wire comes from outside the macro and the next lies inside it. Only the inner one may be
    // in the file.
    doc.Wire(source, 0, macro, 0);
    doc.Wire(in, 0, inside, 1);
    ZA::GP::FileName file(folder.Path("Macro.mdl"));
    // The standard kinds have to be registered before one can be looked up, and the file needs its
    // kind before it is saved.
    file.SetKind(GetStandardFileKind(ZA::GP::kUnknownKind));
    macro->SaveToFile(file);

    TestDocument other;
    const std::string empty = other.Describe();
    TSModul* read = other.Root()->InsertFromFile(file, 1);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->mppInPort[0]->mpWire, nullptr);
    ASSERT_EQ(read->mNumChildren, 2);
    EXPECT_EQ(read->mppChild[1]->mppInPort[1]->mpSource, read->mppChild[0]->mppOutPort[0]);
    // The insertion with all its contents is a single step for undo.
    other.Undo();
    EXPECT_EQ(other.Describe(), empty);

    MessageBoxes boxes;
    folder.Write("Broken.mdl", "no module");
    // A file that isn't a module gives null and a message, and the document stays as it was.
    EXPECT_EQ(other.Root()->InsertFromFile(ZA::GP::FileName(folder.Path("Broken.mdl")), 1), nullptr);
    EXPECT_THAT(boxes.LastText(), testing::HasSubstr("Not a valid"));
    EXPECT_EQ(other.Describe(), empty);
    UnregisterFileKinds();
}
