/*
 * Writes cells, macros and selections to memory, reads them back and compares text descriptions,
 * flattened forms or single properties. Copy and Paste carry a selection through a chunk stream,
 * and Memory stands for the file at both ends. The other half of the checks feeds in data that is
 * cut short, altered or nested very deeply, and expects an error that leaves the cell as it was.
 */
#include <gtest/gtest.h>

#include "core/model/CoreFileContext.h"
#include "core/model/CoreFileFormat.h"
#include "core/model/Flatten.h"
#include "core/model/Instrument.h"
#include "gp/MemoryStorage.h"
#include "support/sound/CoreStructures.h"
#include "uia/Picture.h"

namespace CoreFileTests {

using namespace TestCore;
using namespace ZA::SD::IM;
using Context = SD::CoreFileContext;

struct Memory : GP::MemoryStorage {
    Memory() { Create(kReadWrite, 256, 1); }
    // The content is moved into the member first and attached afterwards, because the storage
    // reads straight from these bytes and they have to live as long as it does.
    explicit Memory(std::string content) : bytes(std::move(content)) { Attach(kRead, bytes.data(), bytes.size()); }
    // The length is the current position, so this gives the whole content only while the position
    // stands at the end of what was written.
    std::string Written() { return {reinterpret_cast<const char*>(GetBuffer()), size_t(Tell())}; }

    std::string bytes;
};

std::string Copy(const SDI::Structure& structure) {
    Memory memory;
    GP::ChunkStream stream;
    stream.OpenWrite(&memory);
    EXPECT_TRUE(Context().WriteSelectedModules(stream, structure));
    stream.CloseWrite();
    return memory.Written();
}

// The old selection is cleared first, so that what is selected afterwards is what was pasted. The
// context is returned for its error and its pin warning, which callers ask for.
Context Paste(const std::string& bytes, const SDI::Structure& structure, TPoint by = {}) {
    Memory memory(bytes);
    GP::ChunkStream stream;
    Context context;
    stream.OpenRead(&memory);
    structure.ClearSelection();
    context.ReadSelectedModules(stream, structure, by);
    return context;
}

void Fill(LoneCell& cell, uint32_t seed, int32_t edits) {
    cell.Do([&] {
        while (edits--) EditAtRandom(cell.root, seed);
    });
}

TEST(CoreFileThreads, ACellIsReadAsItWasAndCompilesToTheSame) {
    for (uint32_t seed = 1; seed <= 20; ++seed) {
        LoneCell cell, other;
        Fill(cell, seed, 400);
        Memory written;
        ASSERT_TRUE(Context().WriteInstrument(written, cell.instrument));
        // The extra text shows that reading stops at the instrument's own end: the positions
        // compared below would differ if the reader ran on to the end of the storage.
        Memory memory(written.Written() + "what follows");
        const SDI::Instrument copy = other.studio.CreateInstrument(true);
        ASSERT_TRUE(Context().ReadInstrument(memory, copy));
        EXPECT_EQ(memory.Tell(), written.Tell());
        EXPECT_EQ(Describe(copy.GetRootStructure()), Describe(cell.root));
        EXPECT_TRUE(SD::Flatten(*copy.Get()) == SD::Flatten(*cell.instrument.Get()));
    }
}

TEST(CoreFileThreads, AMacroFileKeepsTableIconAndLockAndIsRefusedWhenItIsCutOrOfAnotherKind) {
    LoneCell cell;
    const SDI::Module macro = AddModule(cell.root, kMacro, "Wave");
    SD::ArrayValue table(100'000, SD::kDoubleSignal);
    double value = 0.1;
    // Only the last of the 100'000 elements is set, so a table that came back shorter or shifted
    // would not give 0.1 there.
    table.WriteElement(99'999, &value, 8);
    AddModule(macro.GetInnerStructure(), kArray).GetProperties().Find(SD::kTableProperty).SetArray(table);
    auto icon = std::make_shared<UIA::Picture>();
    icon->Resize(3, 2);
    icon->Clear(0x80FF0000);
    icon->SetAlpha(true);
    macro.GetProperties().Find(SD::kIconProperty).SetPicture(icon);
    macro.GetInnerStructure().Get()->mIsLocked = true;
    Memory written;
    ASSERT_TRUE(Context().WriteModule(written, macro));
    std::string bytes = written.Written();

    Context context;
    const auto read = [&](const std::string& content) {
        Memory memory(content);
        return context.ReadModule(memory, cell.root);
    };
    const SDI::Module copy = read(bytes);
    ASSERT_TRUE(copy.Attach());
    EXPECT_TRUE(copy.GetInnerStructure().IsLocked());
    EXPECT_NE(copy.GetInnerStructure().GetId(), macro.GetInnerStructure().GetId());
    // Pixel (2, 1) is the last one of a picture 3 wide and 2 high.
    EXPECT_TRUE(copy.GetIconPicture()->alpha && copy.GetIconPicture()->GetPixel(2, 1) == 0x80FF0000);
    const SDI::Module array = copy.GetInnerStructure().GetModules(SD::kOrdinary)[0];
    // The variable is set to 0 within the call, so the 0.1 expected next can only come from the
    // table that was read.
    array.GetProperties().Find(SD::kTableProperty).GetArray().ReadElement(99'999, &(value = 0), 8);
    EXPECT_EQ(value, 0.1);

    // Every proper beginning of the file is tried, from one byte to all but the last.
    for (size_t length = 1; length < bytes.size(); ++length) ASSERT_FALSE(read(bytes.substr(0, length))) << length;
    constexpr size_t kFormAt = 20, kVersionAt = 24;
    bytes[kFormAt] = 1;
    EXPECT_FALSE(read(bytes));
    EXPECT_EQ(context.GetError(), Context::kBadFormat);
    // The form byte is still wrong here, so getting the other error shows that a newer version is
    // reported ahead of a bad form.
    bytes[kVersionAt] = 2;
    EXPECT_FALSE(read(bytes));
    EXPECT_EQ(context.GetError(), Context::kNewerVersion);

    // The macro needs far more than 40 bytes, so the write runs out of room and has to report it.
    char room[40];
    GP::MemoryStorage full;
    full.Attach(GP::IStorage::kWrite, room, sizeof room);
    EXPECT_FALSE(context.WriteModule(full, macro));
}

TEST(CoreFileThreads, ASelectionBringsWhatFeedsItAndSharesQuickBuses) {
    LoneCell cell;
    SDI::Module select, bus, macro;
    cell.Do([&] {
        select = AddModule(cell.root, kSelect);
        macro = AddModule(cell.root, kMacro);
        Connect(AddModule(cell.root, kConst), 0, bus = cell.root.CreateQuickBus("Level", SD::kFloatSignal), 0);
        Connect(bus, 0, select, 0);
        Connect(cell.root.CreateBusPickup().CreateMemberPickup(0, SD::kRateMember), 0, select, 1);
        Connect(cell.root.CreateQuickConst(SD::kIntegerSignal), 0, select, 2);
    });
    // The constant, the bus and the pickup are not selected; they have to come along because they
    // feed the selected module.
    cell.root.SelectOnlyModule(select);
    const std::string bytes = Copy(cell.root), before = Describe(cell.root);
    const auto terminals = [](const SDI::Structure& structure) {
        const SDI::Module pasted = structure.GetModules(SD::kOrdinary).back();
        std::string text;
        for (int32_t i = 0; i < 3; ++i)
            text += pasted.GetInputPin(i).GetConnection().GetSourcePin().GetModule().GetShortText() + ";";
        return text;
    };
    cell.Do([&] { Paste(bytes, cell.root, {8, INT32_MAX}); });
    EXPECT_EQ(terminals(cell.root), "Level;SR.R;0;");
    // The shift down by INT32_MAX ends at the limit of 100'000 instead of overflowing, while the
    // shift of 8 to the right is kept in full.
    EXPECT_EQ(cell.root.GetSelectionBounds(), (TRect{8, 100'000, 8, 100'000}));
    cell.history.Undo();
    EXPECT_EQ(Describe(cell.root), before);
    cell.Do([&] { Paste(bytes, macro.GetInnerStructure()); });
    // A macro's structure takes no bus pickup, so the second input arrives unconnected and its
    // text is empty.
    EXPECT_EQ(terminals(macro.GetInnerStructure()), "Level;;0;");

    for (int32_t i = 0; i < 25; ++i) AddModule(cell.root, kOut).SetSelected(true);
    // 25 outputs are there and 25 more are pasted; only 15 fit below the limit of 40.
    EXPECT_TRUE(Paste(Copy(cell.root), cell.root).HadTooManyPins());
    EXPECT_EQ(cell.root.GetModules(SD::kOutputPin).size(), 40u);
}

TEST(CoreFileThreads, ADamagedSelectionIsPastedWholeOrNotAtAll) {
    LoneCell source, cell;
    Fill(source, 5, 60);
    source.root.SelectAll();
    const std::string bytes = Copy(source.root), empty = Describe(cell.root);
    for (size_t at = 0; at < bytes.size(); ++at) {
        std::string damaged = bytes;
        // Flips exactly one bit per round: the top bit where the position divides by 3, otherwise
        // bit at % 7. Position 3 gets 0x80, position 8 gets 1 << 1 = 2.
        damaged[at] ^= char(at % 3 ? 1 << at % 7 : 0x80);
        cell.history.BeginTransaction();
        // Some damage still reads as a valid selection, so success is allowed; an error must leave
        // nothing behind even before the undo.
        if (Paste(damaged, cell.root).GetError()) {
            ASSERT_EQ(Describe(cell.root), empty) << at;
        }
        cell.history.CommitTransaction("Paste");
        if (at % 8 == 0) cell.Compile();
        cell.history.Undo();
        ASSERT_EQ(Describe(cell.root), empty) << at;
    }
}

TEST(CoreFileThreads, MacrosNestedWithoutEndAreRefused) {
    using namespace SD::CoreFile;
    Memory memory;
    GP::ChunkStream stream;
    const auto put = [&](uint32_t tag, const auto& value) {
        stream.BeginWriteChunk(tag), stream.WriteData(&value, sizeof value), stream.EndWriteChunk();
    };
    constexpr int32_t kDepth = 50'000;
    stream.OpenWrite(&memory);
    // Each level opens two chunks, a structure and its one module, and leaves both open so that
    // the next level lands inside. The loop after it closes all 2 * kDepth of them.
    for (int32_t i = 0; i < kDepth; ++i) {
        stream.BeginWriteChunk(i ? kStructureTag : kSelectionTag);
        put(kStructureHeadTag, StructureHead{.numModules = 1});
        stream.BeginWriteChunk(kModuleTag);
        put(kModuleHeadTag, ModuleHead{kMacro, 0, 0});
        put(kPropertiesTag, int32_t{0});
    }
    for (int32_t i = 0; i < 2 * kDepth; ++i) stream.EndWriteChunk();
    stream.CloseWrite();
    LoneCell cell;
    EXPECT_EQ(Paste(memory.Written(), cell.root).GetError(), Context::kBadFormat);
}

}  // namespace CoreFileTests
