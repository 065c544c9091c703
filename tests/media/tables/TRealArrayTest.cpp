/*
 * Tests tables of numbers that the modules of a document share: reading between cells, editing
 * regions, streaming, loading from files and undoing. Table() puts hand-written cells straight
 * into the document, while LoadForModule takes them from a file in the test's folder and attaches
 * the table to a module. Edits become undoable through a TableStep, which finishes its step when
 * it is destroyed, so it has to be gone before Undo is called. The later tests combine these paths
 * and check which cells win when file, document and history disagree.
 */
#include "media/tables/TRealArray.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>

#include "media/files/TAudioFile.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TableStep.h"
#include "model/instruments/CommandManager.h"
#include "model/parameters/TSrcVar.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"
#include "tools/TFile.h"

namespace {

// GoogleTest builds a new fixture for each test, so folder, document and file kinds start afresh.
// The kinds are registered globally, which is why the destructor has to take them back.
struct SharedTable : testing::Test {
    SharedTable() {
        RegisterStandardFileKinds();
        const auto scope = BeginFileKindScope();
        RegisterFileKind("Table File", "Table Files", "ztf");
        RegisterFileKind("Text File", "Text Files", "txt");
        EndFileKindScope(scope);
    }
    ~SharedTable() override { UnregisterFileKinds(); }

    // The number of cells must be a multiple of rows, since the width is their quotient. Resize
    // sets the dimensions first, then the cells are replaced whole, row after row. The tests never
    // delete the result.
    TRealArray* Table(std::vector<float> cells, int32_t rows = 1) {
        auto* table = new TRealArray(&doc.ensemble);
        table->Resize(static_cast<int32_t>(cells.size()) / rows, rows);
        table->data = std::move(cells);
        return table;
    }
    ZA::GP::FileName Name(const std::string& name) const {
        ZA::GP::FileName result(folder.Path(name));
        // The extension comes with its dot, but kinds are registered without one, so the lookup
        // starts one character later.
        result.SetKind(FindFileKindByExtension(result.GetExtension().c_str() + 1));
        return result;
    }
    // Changes the first cell only. The step lives until the function returns, so the caller can
    // undo the drawing at once.
    static void Draw(TRealArray& table, float value) {
        const TableStep step(table, "Draw Table");
        table.Fill(value, 0, 1, 0, 1);
    }

    TestFolder folder;
    TestDocument doc;
};

using Cells = std::vector<float>;

TEST_F(SharedTable, ReadBetweenTheCellsAndRoundTheEdges) {
    const TRealArray& table = *Table({10, 20, 30, 40});
    // Without clipping, positions wrap after rounding down: -4.5 becomes -5, which is cell 3.
    // Interpolation 1 blends along X, also across the edge: -0.25 lies three quarters of the way
    // from cell 3 to cell 0, so 40 * 0.25 + 10 * 0.75 = 17.5. Clipping holds positions at the end
    // cells and sends a NaN to the first.
    const struct {
        float x;
        int interpolation;
        bool clip;
        float value;
    } cases[] = {
        {4, 0, false, 10},    {-0.5f, 0, false, 40}, {-1, 0, false, 40},           {-4.5f, 0, false, 40},
        {3.5f, 1, false, 25}, {-1, 1, false, 40},    {-0.25f, 1, false, 17.5f},    {1.25f, 1, true, 22.5f},
        {-3, 1, true, 10},    {9, 1, true, 40},      {std::nanf(""), 0, true, 10}, {1e30f, 0, true, 40},
        {2.9f, 0, true, 30},  {2.9f, 2, true, 30},
    };
    for (const auto& c : cases) EXPECT_EQ(table.ReadValue(c.x, 0, c.interpolation, c.clip), c.value) << c.x;
    const TRealArray& square = *Table({0, 1, 2, 3}, 2);
    // Interpolation 3 blends along both axes, here the mean of all four cells. At 1.5 the
    // neighbours are found by wrapping, and the mean is the same.
    EXPECT_EQ(square.ReadValue(0.5f, 0.5f, 3, true), 1.5f);
    EXPECT_EQ(square.ReadValue(1.5f, 1.5f, 3, false), 1.5f);
}

TEST_F(SharedTable, MapPositionsAndColours) {
    TRealArray& table = *Table({0, 0.3f, 1.9999999f, std::nanf("")});
    TArrayModParams params(nullptr);
    // Four cells wrap the index: 5.5 becomes 5 and then 1. Only with interpolation along X is the
    // fraction kept, so that -0.5 gives 3.5 instead of 3.
    for (const auto& [position, mapped] : {std::pair{5.5f, 1.0f}, {-0.5f, 3.0f}, {-4.0f, 0.0f}}) {
        EXPECT_EQ(table.MapIndexX(position, params), mapped);
    }
    params.interpolType = TArrayModParams::kAlongX;
    EXPECT_EQ(table.MapIndexX(-0.5f, params), 3.5f);

    table.stepSize = 0.25f;
    // Rounds to the nearest step, not down: 0.38 / 0.25 is 1.52, which makes two steps.
    EXPECT_EQ(table.Quantize(0.3f), 0.25f);
    EXPECT_EQ(table.Quantize(0.38f), 0.5f);

    int32_t palette[514];
    // Each entry holds its own index, so the colour returned tells which entry was chosen. Entry
    // 512 is the top of the value range and 513 stands apart for empty cells, including x = 4
    // beyond the last one.
    for (int i = 0; i < 514; ++i) palette[i] = i;
    table.minValue = -1;
    table.maxValue = 2;
    EXPECT_EQ(table.ColourIndex(0, 0, palette), 513) << "the default value is shown as empty";
    EXPECT_EQ(table.ColourIndex(2, 0, palette), 512);
    EXPECT_EQ(table.ColourIndex(3, 0, palette), 513) << "so is what is no number";
    EXPECT_EQ(table.ColourIndex(4, 0, palette), 513);
}

TEST_F(SharedTable, AreEditedInRegions) {
    TRealArray& table = *Table({1, 2, 3, 4});
    EXPECT_TRUE(table.Rotate(0, 4, 1, 0, 1, 0));
    EXPECT_EQ(table.data, (Cells{4, 1, 2, 3}));
    // Turned back before the step begins, so the undo below has to arrive at 1, 2, 3, 4.
    table.Rotate(0, 4, -1, 0, 1, 0);
    auto step = std::make_unique<TableStep>(table, "Edit");
    // The factor runs from 0 to 1 over the three cells from x = 1: 2 * 0, 3 * 0.5 and 4 * 1.
    EXPECT_TRUE(table.ScaleRamp(0, 1, 1, 3, 0, 1));
    EXPECT_EQ(table.data, (Cells{1, 0, 1.5f, 4}));
    // Four cells from x = 1 would pass the end, and Fill then refuses the whole region. ReverseX
    // instead cuts its oversized region down to the table.
    EXPECT_FALSE(table.Fill(9, 1, 4, 0, 1));
    EXPECT_TRUE(table.ReverseX(0, 9, 0, 9));
    EXPECT_EQ(table.data, (Cells{4, 1.5f, 0, 1}));
    EXPECT_TRUE(table.Crop(1, 2, 0, 1));
    EXPECT_EQ(table.data, (Cells{1.5f, 0}));
    // Ends the step, so that scaling, reversing and cropping are undone together. Undoing after
    // MarkSaved leaves the saved state and must count as a modification.
    step = nullptr;
    doc.ensemble.mCommandManager->MarkSaved();
    doc.Undo();
    EXPECT_FALSE(doc.ensemble.IsUnmodified());
    EXPECT_EQ(table.data, (Cells{1, 2, 3, 4}));
    doc.Redo();
    EXPECT_EQ(table.data, (Cells{1.5f, 0}));

    TRealArray& rows = *Table({1, 2, 3, 4}, 4);
    rows.defaultValue = 9;
    EXPECT_TRUE(rows.DeleteRows(1, 1));
    EXPECT_TRUE(rows.InsertRows(1, 2));
    // Deleting the row with the 2 leaves 1, 3, 4, and the two rows inserted before the 3 take the
    // default value.
    EXPECT_EQ(rows.data, (Cells{1, 9, 9, 3, 4}));
    EXPECT_FALSE(rows.DeleteRows(0, 99));

    TRealArray& line = *Table({0, 0, 0, 0});
    // The line runs from value 0 at x = 1 to value 1 at x = -1. It passes x = 0 at 0.5, and its
    // last point wraps to cell 3.
    line.DrawLine(1, 0, -1, 1, 0, false);
    EXPECT_EQ(line.data, (Cells{0.5f, 0, 0, 1}));
    // The last two pairs would slip past a check of the 32-bit product alone: -1 * -1 is 1, and
    // 0x10001 * 0x10000 wraps to 0x10000. A refused size must leave the table as it was.
    for (const auto& [x, y] : {std::pair{0, 5}, {-1, -1}, {0x10001, 0x10000}}) EXPECT_FALSE(line.Resize(x, y));
    EXPECT_EQ(line.sizeX, 4);
}

TEST_F(SharedTable, ComeBackFromBothByteOrders) {
    TRealArray& table = *Table({1, 2, 3, 4, 5, 6}, 2);
    table.maxValue = 6;
    table.unitsX.SetTempo(90);
    for (const int order : {0, 1}) {
        MemoryFile file;
        file.Create(ZA::GP::IStorage::kReadWrite, 200, 0);
        file.SetByteOrder(order);
        table.WriteStream(file);
        // A header of 124 bytes, then six floats of four bytes.
        EXPECT_EQ(file.Tell(), 124 + 24);
        // The stream begins with its byte order as an integer. In order 1 the low byte comes last,
        // so the 1 is found at offset 3.
        EXPECT_EQ(file.GetBuffer()[order ? 3 : 0], order);
        file.Seek(0);
        // The reader is set to order 0 on purpose: ReadStream has to find the real order in the
        // data and put the file's setting back afterwards.
        file.SetByteOrder(0);
        TRealArray& back = *Table({0});
        back.ReadStream(file);
        EXPECT_EQ(back.data, table.data);
        EXPECT_EQ(back.sizeX, 3);
        EXPECT_EQ(back.unitsX.GetTempo(), 90);
        EXPECT_EQ(file.GetByteOrder(), 0);
    }
}

TEST_F(SharedTable, AreLoadedOncePerDocument) {
    folder.Write("numbers.txt", "0.5 2\n-1 x 7");
    TSModul* first = doc.Add(ModuleType::kAudioTable);
    TSModul* second = doc.Add(ModuleType::kAudioTable);
    TRealArray* table = TRealArray::LoadForModule(Name("numbers.txt"), first);
    ASSERT_TRUE(table);
    // Line breaks only separate numbers, and reading stops at the first word that is none, so the
    // 7 is not reached. The range is taken from the cells.
    EXPECT_EQ(table->data, (Cells{0.5f, 2, -1}));
    EXPECT_EQ(table->minValue, -1);
    EXPECT_EQ(table->maxValue, 2);
    EXPECT_EQ(TRealArray::LoadForModule(Name("numbers.txt"), second), table);
    EXPECT_EQ(second->mpTable, table);
    first->mpArrayParams->ReleaseTable();
    EXPECT_EQ(first->mpTable, nullptr);
    EXPECT_EQ(doc.ensemble.tables.size(), 1u);
    second->mpArrayParams->ReleaseTable();
    // The history can still bring a released table back and so keeps it alive. Only when the steps
    // are gone may the document drop it.
    doc.ensemble.mCommandManager->ClearHistory();
    EXPECT_TRUE(doc.ensemble.tables.empty());

    EXPECT_EQ(TRealArray::OpenForModule(first), nullptr);  // cancelled
    doc.host.chosenFile = Name("numbers.txt");
    table = TRealArray::OpenForModule(first);
    ASSERT_TRUE(table);
    EXPECT_TRUE(table->OpenIntoRegion(1, 2, 0, 1));
    // The file's 0.5 and 2 go into cells 1 and 2 unstretched, and its third number finds no room.
    EXPECT_EQ(table->data, (Cells{0.5f, 0.5f, 2}));

    const MessageBoxes boxes;
    EXPECT_EQ(TRealArray::LoadForModule(Name("missing.ztf"), first), nullptr);
    EXPECT_EQ(boxes.LastText(), "Cannot open " + folder.native + "/missing.ztf !");
}

TEST_F(SharedTable, TakeSoundFilesAndRows) {
    TAudioBuf sound(true, false, 32, 2, 48000, 5, 0);
    for (int i = 0; i < 5; ++i) sound.SetSample(i, 0.5f, 0);
    TAudioFile::Save(Name("a.wav"), sound);
    TSModul* module = doc.Add(ModuleType::kAudioTable);
    TRealArray* table = TRealArray::LoadForModule(Name("a.wav"), module);
    ASSERT_TRUE(table);
    EXPECT_EQ(table->sizeX, 5);
    EXPECT_EQ(table->unitsX.GetUnitLength(), 48000);
    // Only the first of the two channels has a signal, and the table takes their mean: (0.5 + 0) /
    // 2.
    EXPECT_NEAR(table->data[4], 0.25f, 1e-4);

    TRealArray& square = *Table(Cells(16), 4);
    EXPECT_TRUE(square.LoadIntoRegion(Name("a.wav"), 1, 2, 0, 3));
    // The five samples fill the region of two by three row by row. The fifth lands at (1, 2), and
    // the sixth place keeps its zero.
    EXPECT_NE(square.Cell(1, 2), 0);
    EXPECT_EQ(square.Cell(2, 2), 0);

    Table({7, 8, 9}, 1)->SaveToFile(Name("row.ztf"));
    EXPECT_TRUE(square.AppendRows(Name("row.ztf")));
    // The row of three cells does not narrow the table: the width stays 4 and only the height
    // grows.
    EXPECT_EQ(std::pair(square.sizeX, square.sizeY), std::pair(4, 5));
    EXPECT_EQ(square.Cell(2, 4), 9);
}

TEST_F(SharedTable, TravelWithTheFirstModuleThatIsSaved) {
    TSModul* first = doc.Add(ModuleType::kAudioTable);
    TSModul* second = doc.Add(ModuleType::kAudioTable);
    TRealArray* table = Table({1, 2, 3});
    table->SetFileName(folder.Path("t.ztf"));
    for (TSModul* module : {first, second}) table->AttachTo(module);
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 1000, 0);
    // Must come before a round of writing: the first module then writes the cells and marks the
    // table, and the second only refers to it. Reading has to follow the same order.
    TRealArray::ClearWrittenFlags(doc.ensemble);
    first->mpArrayParams->Write(file);
    second->mpArrayParams->Write(file);

    file.Seek(0);
    TestDocument other;
    TSModul* one = other.Add(ModuleType::kAudioTable);
    TSModul* two = other.Add(ModuleType::kAudioTable);
    one->mpArrayParams->Read(file);
    two->mpArrayParams->Read(file);
    ASSERT_TRUE(one->mpTable);
    EXPECT_EQ(one->mpTable, two->mpTable);
    EXPECT_EQ(one->mpTable->data, table->data);
    EXPECT_EQ(one->mpTable->clients.size(), 2u);
}

TEST_F(SharedTable, ADocumentGoesOnNamingAFileThatIsMissing) {
    TSModul* module = doc.Add(ModuleType::kAudioTable);
    folder.Write("a.txt", "1 2");
    TRealArray::LoadForModule(Name("a.txt"), module);
    module->mpArrayParams->backupData = false;
    const MessageBoxes boxes;
    // Both documents outlive the loop, because the second round writes the module that was read
    // into the first.
    TestDocument others[2];
    for (TestDocument& other : others) {
        MemoryFile file;
        file.Create(ZA::GP::IStorage::kReadWrite, 1000, 0);
        // In the first round the module has a table and only its file is named. In the second it
        // has none, just the name of the missing file, which must still be written for the cells
        // 3, 4 to be found.
        module->mpArrayParams->Write(file);
        file.Seek(0);
        if (&other == others)
            Name("a.txt").Delete();
        else
            folder.Write("a.txt", "3 4");
        module = other.Add(ModuleType::kAudioTable);
        module->mpArrayParams->Read(file);
        EXPECT_EQ(boxes.shown.size(), 1u);
        if (module->mpTable) continue;
        // Loading another file or releasing the table gives up the missing name. Each undo has to
        // bring it back, or the next round would have nothing to write.
        folder.Write("b.txt", "5");
        TRealArray::LoadForModule(Name("b.txt"), module);
        other.Undo();
        module->mpArrayParams->ReleaseTable();
        EXPECT_EQ(module->mpArrayParams->missingFile, "");
        other.Undo();
    }
    EXPECT_EQ(module->mpTable->data, Cells({3, 4}));
}

TEST_F(SharedTable, ADocumentNamesTheFileOnlyWhileThatHasTheCells) {
    TSModul* module = doc.Add(ModuleType::kAudioTable);
    folder.Write("a.txt", "1 2");
    TRealArray::LoadForModule(Name("a.txt"), module);
    module->mpArrayParams->backupData = false;
    // The cases build on each other. At first the file is as it was loaded, so only its name is
    // written and the later 3, 4 are read. Then the file is renamed, the cells are drawn in, and
    // finally undo returns a table whose file another table has overwritten. In these three the
    // cells must be written although backupData is false.
    const std::pair<std::function<void()>, Cells> cases[] = {
        {[] {}, {3, 4}},
        {[&] { std::filesystem::rename(folder.native + "/a.txt", folder.native + "/A.txt"); }, {1, 2}},
        {[&] { module->mpTable->Fill(1.5f, 0, 2, 0, 1); }, {1.5f, 1.5f}},
        {[&] {
             module->mpTable->SaveToFile(Name("a.ztf"));
             module->mpArrayParams->ReleaseTable();
             Table({9})->SaveToFile(Name("a.ztf"));
             doc.Undo();
         },
         {1.5f, 1.5f}},
    };
    for (const auto& [happen, cells] : cases) {
        happen();
        MemoryFile file;
        file.Create(ZA::GP::IStorage::kReadWrite, 1000, 0);
        TRealArray::ClearWrittenFlags(doc.ensemble);
        module->mpArrayParams->Write(file);
        file.Seek(0);
        folder.Write("a.txt", "3 4");
        TestDocument other;
        TSModul* opened = other.Add(ModuleType::kAudioTable);
        opened->mpArrayParams->Read(file);
        EXPECT_EQ(opened->mpTable->data, cells);
        EXPECT_FALSE(opened->mpArrayParams->backupData);
    }
}

TEST_F(SharedTable, EachEditIsAStepUnlessItChangesNothing) {
    TSModul* const module = doc.Add(ModuleType::kAudioTable);
    TRealArray& table = *Table(Cells(1000));
    table.AttachTo(module);
    // Each edit changes something the first time and nothing when repeated. The third cuts off the
    // cells drawn before, and the last touches no cell at all.
    const std::function<void()> edits[] = {
        [&] { table.Fill(1, 500, 2, 0, 1); },
        [&] { table.Fill(-0.0f, 500, 1, 0, 1); },
        [&] { table.ResizeKeep(500, 3); },
        [&] { table.ResizeKeep(100, 3), table.Fill(2, 99, 1, 2, 1), table.maxValue = 2; },
        [&] { table.unitsX.SetTempo(90); },
    };
    const auto describe = [&] {
        MemoryFile file;
        // A thousand cells take 124 + 4000 bytes, so the file has to grow. Comparing whole streams
        // covers size, range and units as well as cells, and tells -0.0 from 0.
        file.Create(ZA::GP::IStorage::kReadWrite, 1000, 1);
        table.WriteStream(file);
        return std::string(reinterpret_cast<const char*>(file.GetBuffer()), file.GetSize());
    };
    const CommandManager& history = *doc.ensemble.mCommandManager;
    std::vector<std::string> states = {describe()};
    for (const auto& edit : edits) {
        for (const bool isNew : {true, false}) {
            const int32_t last = history.GetLastNumber();
            {
                const TableStep step(table, "Edit");
                edit();
            }
            EXPECT_EQ(history.GetLastNumber() != last, isNew);
        }
        states.push_back(describe());
    }
    // The tempo changed no cells, so its step must not hold a copy of them.
    EXPECT_EQ(history.mUndoList.back()->GetSize(), 0);
    // states[i] is the table before edit i, so undoing the last edit, i = 4, must give states[4].
    for (size_t i = std::size(edits); i-- > 0;) {
        doc.Undo();
        EXPECT_EQ(describe(), states[i]) << i;
    }
    for (size_t i = 1; i < states.size(); ++i) {
        doc.Redo();
        EXPECT_EQ(describe(), states[i]) << i;
    }
}

TEST_F(SharedTable, UndoBringsBackWhatAModuleHadBefore) {
    TSModul *module = doc.Add(ModuleType::kAudioTable), *other = doc.Add(ModuleType::kAudioTable);
    folder.Write("a.txt", "1 2");
    folder.Write("b.txt", "3");
    TRealArray* const own = TRealArray::LoadForModule(Name("a.txt"), module);
    Draw(*own, 7);
    TRealArray* const shared = TRealArray::LoadForModule(Name("b.txt"), other);
    EXPECT_EQ(TRealArray::LoadForModule(Name("b.txt"), module), shared);
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(module->mpArrayParams->HasUndo());
        // A module's own undo swaps its present and former table, so the second call works as a
        // redo. The cells drawn into the former table stay, and the other module keeps its table.
        module->mpArrayParams->Undo();
        EXPECT_EQ(module->mpTable, own);
        EXPECT_EQ(own->data, (Cells{7, 2}));
        EXPECT_EQ(other->mpTable, shared);
        module->mpArrayParams->Undo();
        EXPECT_EQ(module->mpTable, shared);
    }
    EXPECT_FALSE(other->mpArrayParams->HasUndo());
    module->mpArrayParams->ReleaseTable();
    EXPECT_EQ(module->mpTable, nullptr);
    doc.Delete(module);
    // Takes back the deletion, the release, both loads of b.txt and the drawing. The swaps above
    // have added no steps of their own.
    for (int32_t i = 0; i < 5; ++i) doc.Undo();
    EXPECT_EQ(module->mpTable, own);
    EXPECT_EQ(own->data, (Cells{1, 2}));
    EXPECT_EQ(doc.ensemble.mCommandManager->GetRedoName(), "Draw Table");
}

TEST_F(SharedTable, AChangedFileIsReadAgainButDrawnCellsStay) {
    TSModul *module = doc.Add(ModuleType::kAudioTable), *other = doc.Add(ModuleType::kAudioTable);
    folder.Write("a.txt", "1 2");
    TRealArray* const table = TRealArray::LoadForModule(Name("a.txt"), other);
    folder.Write("a.txt", "3 4 5");
    EXPECT_EQ(TRealArray::LoadForModule(Name("a.txt"), module), table);
    EXPECT_EQ(table->data, (Cells{3, 4, 5}));
    EXPECT_TRUE(other->mpArrayParams->HasUndo());
    // Loading into this module also reread the cells for the other one, so its undo takes back
    // both.
    module->mpArrayParams->Undo();
    EXPECT_EQ(module->mpTable, nullptr);
    EXPECT_EQ(module->mpParamX->rangeMax, 1) << "as before it had a table";
    EXPECT_EQ(table->data, (Cells{1, 2})) << "drawn, so to say";
    EXPECT_EQ(table->maxValue, 2) << "the file has replaced it too";

    folder.Write("a.txt", "6");
    // The table's cells no longer come from the file, so they are not overwritten for the other
    // module. The file gets a new table, and the old one gives up the name.
    EXPECT_EQ(TRealArray::LoadForModule(Name("a.txt"), module)->data, (Cells{6}));
    EXPECT_EQ(table->data, (Cells{1, 2}));
    EXPECT_EQ(table->fileName.GetFileName(), "a_2.txt");

    TRealArray& own = *module->mpTable;
    for (const bool isWhole : {true, false}) {
        // Here the drawn table is the module's own, so loading replaces its cells, whole or by
        // region, in one step that can be undone.
        own.Fill(8, 0, 1, 0, 1);
        EXPECT_TRUE(isWhole ? TRealArray::LoadForModule(Name("a.txt"), module) == &own
                            : own.LoadIntoRegion(Name("a.txt"), 0, 1, 0, 1));
        EXPECT_EQ(own.data, (Cells{6})) << "chosen for the table that was drawn in";
        doc.Undo();
        EXPECT_EQ(own.data, (Cells{8}));
    }

    // Two tables of a document do not share a name: the one saved as a.txt takes it, and the other
    // moves to a_2.txt.
    table->SaveToFile(Name("a.txt"));
    EXPECT_EQ(module->mpTable->fileName.GetFileName(), "a_2.txt") << "its own file is gone";

    // This format stores the range too, so Reload has a 9 to read, and undo must restore the 5
    // along with the cells.
    table->maxValue = 9;
    table->SaveToFile(Name("a.ztf"));
    table->maxValue = 5;
    ASSERT_TRUE(table->Reload(other));
    doc.Undo();
    EXPECT_EQ(table->maxValue, 5);
}

TEST_F(SharedTable, OfOneNameStayTwoWhenTheyAreReadAgain) {
    TSModul* modules[] = {doc.Add(ModuleType::kAudioTable), doc.Add(ModuleType::kAudioTable),
                          doc.Add(ModuleType::kAudioTable)};
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 1000, 0);
    for (const float value : {1.0f, 2.0f}) {
        folder.Write("a.txt", std::to_string(value));
        // Marking the table as unsaved makes Write store the cells, and clearing the flags lets it
        // do so twice. The stream then holds two tables of one name with different cells.
        TRealArray::LoadForModule(Name("a.txt"), modules[0])->unsaved = true;
        TRealArray::ClearWrittenFlags(doc.ensemble);
        modules[0]->mpArrayParams->Write(file);
        EXPECT_TRUE(modules[0]->mpTable->unsaved) << "its own file is still old";
    }
    modules[0]->mpArrayParams->Write(file);  // without data: the last one's
    for (TSModul* module : modules) module->mpArrayParams->ReleaseTable();
    file.Seek(0);
    // The first table keeps the name a.txt, the second is renamed, and the third entry must find
    // the second, not the first table that was called a.txt.
    for (TSModul* module : modules) module->mpArrayParams->Read(file);
    EXPECT_EQ(modules[0]->mpTable->data, (Cells{1}));
    EXPECT_EQ(modules[1]->mpTable->data, (Cells{2}));
    EXPECT_EQ(modules[1]->mpTable, modules[2]->mpTable);
    EXPECT_EQ(modules[1]->mpTable->fileName.GetFileName(), "a_2.txt");
    EXPECT_TRUE(modules[0]->mpTable->unsaved) << "its file may be older";
    // The file on disk holds the 2 written last, so only an explicit Reload replaces the 1 that
    // came from the document.
    EXPECT_TRUE(modules[0]->mpTable->Reload(modules[0]));
    EXPECT_EQ(modules[0]->mpTable->data, (Cells{2}));
}

}  // namespace
