/*
 * Checks how module records of the old format become current types, ports and wires. One test maps
 * pairs of category and code to module types. The other writes old input records into a memory
 * stream, lets ports read them, and then has the stored child and output numbers looked up among
 * the children of the document.
 */
#include <gtest/gtest.h>

#include "model/files/ModuleStream.h"
#include "model/files/OldModuleRecord.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"

namespace {

struct OldInput {
    // The record holds two numbers, the count of sources, a child and output pair for each, and
    // the label flags. The final seek puts the stream back at the start, where a reader has to
    // begin.
    OldInput(std::initializer_list<std::pair<int32_t, int32_t>> sources) {
        stream.Create(MemoryFile::kReadWrite, 1024, 1);
        WriteRecordStart(stream, "KInPort");
        stream.WriteInt32(3).WriteInt32(5).WriteInt32(static_cast<int32_t>(sources.size()));
        for (const auto& [child, output] : sources) stream.WriteInt32(child).WriteInt32(output);
        stream.WriteInt32(TInPort::kDefaultLabel | TInPort::kDefaultInfo);
        WriteRecordEnd(stream);
        stream.Seek(0);
    }
    MemoryFile stream;
};

}  // namespace

TEST(OldRecords, TypesAreFoundByCategoryAndCode) {
    const struct {
        int32_t category, code, type;
    } cases[] = {{0, 0, ModuleType::kAdd},     {0, 196, ModuleType::kAdd},
                 {0, 129, ModuleType::kNone},  {0, 251, ModuleType::kPolyAftertouchOut},
                 {0, 252, ModuleType::kNone},  {0, -1, ModuleType::kNone},
                 {1, 1, ModuleType::kFader},   {1, 36, ModuleType::kTuning},
                 {3, 5, ModuleType::kNone},    {7, 14, ModuleType::kSwitch2x2},
                 {7, 13, ModuleType::kSwitch}, {9, 0, ModuleType::kInstrument},
                 {10, 0, ModuleType::kDeco}};
    uint32_t flags = 0;
    for (const auto& c : cases)
        EXPECT_EQ(ConvertOldType(c.category, c.code, flags), c.type) << c.category << " " << c.code;
    EXPECT_EQ(flags, 0u);
    EXPECT_EQ(ConvertOldType(1, 2, flags), ModuleType::kGate);
    EXPECT_EQ(flags, 1u << 30);
}

TEST(OldRecords, InputsNamedTheirSources) {
    TestDocument doc;
    TSModul* from = doc.Add("Fader");
    TSModul* to = doc.Add("Lamp");
    TInPort* input = to->mppInPort[0];
    to->mFileVersion = 300;
    // Reading only notes the numbers; the port gets its source from RestoreOldWire, once the
    // children exist.
    OldInput one{{from->mpParent->IndexOfChild(from), 0}};
    input->ReadOld(one.stream);
    EXPECT_EQ(input->mHandlerId, 0);
    input->RestoreOldWire();
    EXPECT_EQ(input->mpSource, from->mppOutPort[0]);

    // One port cannot take three sources, so they go to mMergeFixups as a single entry.
    OldInput several{{7, 0}, {8, 1}, {9, 0}};
    TSModul* other = doc.Add("Lamp");
    other->mFileVersion = 300;
    other->mppInPort[0]->ReadOld(several.stream);
    ASSERT_EQ(doc.ensemble.mMergeFixups.size(), 1u);
    EXPECT_EQ(doc.ensemble.mMergeFixups[0].mSources.size(), 3u);
    other->mppInPort[0]->RestoreOldWire();  // there is no such child
    EXPECT_EQ(other->mppInPort[0]->mpSource, nullptr);

    TSModul merge(&doc.ensemble, doc.Root());
    merge.SetType(ModuleType::kMerge);
    merge.mFileVersion = 300;
    merge.AllocatePortArrays();
    // ReadOld has moved the stream on, so it is rewound. The three pairs now become three ports,
    // and the last keeps child 9.
    several.stream.Seek(0);
    TInPort::ReadMergeInput(&merge, several.stream);
    ASSERT_EQ(merge.mNumInPorts, 3);
    EXPECT_EQ(merge.mppInPort[2]->mSourceChild, 9);
}
