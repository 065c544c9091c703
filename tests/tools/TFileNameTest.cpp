/*
 * Writes a sample reference as folder, full name and extension index, then reads it through
 * TFileName and checks the parts that come back. A second test splits paths without a stream and
 * turns one into a reference and back.
 */
#include "tools/TFileName.h"

#include <gtest/gtest.h>

#include "tools/MemoryFile.h"

namespace {

TEST(TFileName, ComesBackAsItWasStored) {
    MemoryFile file;
    const auto rewind = [&file] { file.Seek(0); };
    const struct {
        const char* fullName;
        int32_t index;
        const char* name;
        int32_t expected;
    } cases[] = {{"Piano.Map", 7, "Piano", 7}, {"Piano.old", 0, "Piano.old", 0}, {"a.b.wav", 4, "a.b", 4},
                 {"Loop", 4, "Loop", 4},       {"Loop", 20, "Loop", 0},          {"Pad.sd2", 6, "Pad", 6}};
    for (const auto& c : cases) {
        file.Create(ZA::GP::IStorage::kReadWrite, 100, 1.0f);
        file.WriteStr("C:\\Samples\\").WriteStr(c.fullName).WriteInt32(c.index);
        // Round one reads the hand-made bytes, round two what Write put over them, so both must
        // give the same parts. Without the rewinds each call would go on where the last one
        // stopped.
        for (int round = 0; round < 2; ++round) {
            rewind();
            TFileName name;
            name.Read(file);
            EXPECT_EQ(name.GetFolder(), "C:\\Samples");
            EXPECT_EQ(name.GetName(), c.name);
            EXPECT_EQ(name.GetExtensionIndex(), c.expected);
            rewind();
            name.Write(file);
        }
    }
}

TEST(TFileName, TakesPathsApartAndKeepsUnknownExtensions) {
    TStr folder, name;
    int32_t extension;
    TFileName::SplitPath("C:\\Kits\\Snare.wav", folder, name, extension);
    EXPECT_EQ(folder + "|" + name, "C:\\Kits|Snare");
    TFileName::SplitPath("C:\\Kits\\Snare", folder, name, extension);
    // Without an extension the last part counts as a folder, so the name is empty.
    EXPECT_EQ(folder + "|" + name, "C:\\Kits\\Snare|");
    TFileName::SplitPath("C:x.wav", folder, name, extension);
    EXPECT_EQ(folder + "|" + name, "C:|x");

    TFileName reference;
    reference.FromFileName("C:\\Loops\\Beat.aiff");
    EXPECT_EQ(reference.GetFullPath(), "C:\\Loops\\Beat.aiff");
    EXPECT_EQ(reference.ToFileName().GetPath(), "C:\\Loops\\Beat.aiff");
}

}  // namespace
