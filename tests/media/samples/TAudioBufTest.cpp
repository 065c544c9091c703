/*
 * Checks how TAudioBuf stores samples of several widths, guards its margins and travels through a
 * stream, and how TSampleBlock limits its channels. Frames out of range are ignored or read as 0,
 * while damaged headers and too many channels throw.
 */
#include "media/samples/TAudioBuf.h"

#include <gtest/gtest.h>

#include <cstring>
#include <stdexcept>

#include "media/samples/TSampleBlock.h"
#include "tools/MemoryFile.h"

namespace {

TEST(TAudioBuf, ReadsAndWritesSamplesOfEveryWidth) {
    const struct {
        int bits;
        // Integers are cut off, not rounded: 0.5 * 127 = 63.5 is kept as 63. Values beyond 1 are
        // clipped, and a width of 24 stores nothing.
        float value, stored;
    } cases[] = {{8, 0.5f, 63 / 127.0f},
                 {16, 0.5f, 16383 / 32767.0f},
                 {16, -1, -1},
                 {16, 7, 1},
                 {24, 0.5f, 0},
                 {32, 1, 1},
                 {32, -1, -1}};
    for (const auto& c : cases) {
        TAudioBuf buffer(false, false, c.bits, 2, 44100, 100, 2);
        buffer.SetSample(5, c.value, 1);
        EXPECT_FLOAT_EQ(buffer.GetSample(5, 1), c.stored) << c.bits;
        EXPECT_EQ(buffer.GetSample(5, 0), 0);
    }
}

TEST(TAudioBuf, KeepsToItsMargins) {
    TAudioBuf buffer(true, false, 32, 2, 44100, 100, 2);
    // With 100 frames and a margin of 2, frames -2 to 101 exist. Channel -1 writes to both
    // channels.
    for (const int frame : {-3, -2, 101, 102}) buffer.SetSample(frame, 1, -1);
    EXPECT_EQ(buffer.GetSample(-2, 0), 1);
    EXPECT_EQ(buffer.GetSample(101, 1), 1);
    EXPECT_EQ(buffer.GetSample(-3, 0), 0);
    EXPECT_EQ(buffer.GetSample(102, 0), 0);
    buffer.ClearMargins();
    EXPECT_EQ(buffer.GetSample(-2, 0), 0);

    const TAudioBuf interleaved(false, true, 16, 2, 44100, 10, 1);
    // In bytes: one margin frame of two 2-byte samples, then channel 0 of frame 0, so 4 + 2 = 6.
    EXPECT_EQ(interleaved.SampleAddress(0, 1) - interleaved.channelData[0], 6);
}

TEST(TAudioBuf, ComesBackFromAStream) {
    for (const int bits : {8, 16, 32}) {
        // back starts with another shape. Read replaces it but keeps the margin, which must come
        // back silent.
        TAudioBuf buffer(bits == 32, false, bits, 2, 48000, 50, 0), back(true, false, 32, 1, 1, 1, 3);
        for (int i = 0; i < 50; ++i) buffer.SetSample(i, static_cast<float>(i) / 50, i % 2);
        MemoryFile file;
        file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
        file.SetByteOrder(bits == 8);
        buffer.Write(file);
        EXPECT_EQ(file.Tell(), buffer.GetStoredSize());
        file.Seek(0);
        back.Read(file);
        EXPECT_EQ(back.sampleRate, 48000);
        EXPECT_EQ(back.margin, 3);
        for (int i = -3; i < 53; ++i) EXPECT_EQ(back.GetSample(i, 1), buffer.GetSample(i, 1));
    }
}

TEST(TAudioBuf, RefusesDamagedStreams) {
    const int32_t good[] = {2, 1, 44100, 0, 16, 0, 0};
    const std::pair<int, int32_t> damages[] = {{0, -1}, {0, 0}, {0, 3}, {0, 0x40000000}, {1, 0},  {1, 3},
                                               {2, 0},  {3, 1}, {4, 0}, {4, 24},         {4, 33}, {5, 1}};
    for (const auto& [field, value] : damages) {
        int32_t words[7];
        // A fresh copy for each case, so only the one changed word can be the reason to refuse.
        std::memcpy(words, good, sizeof good);
        words[field] = value;
        MemoryFile file;
        file.Attach(ZA::GP::IStorage::kRead, words, sizeof words);
        TAudioBuf buffer;
        EXPECT_THROW(buffer.Read(file), std::logic_error) << field << " = " << value;
        EXPECT_FALSE(buffer.HasData());
    }
}

TEST(TSampleBlock, RefusesMoreChannelsThanItHasSlots) {
    TSampleBlock block;
    block.Init(2, 2, 44100, 193);
    EXPECT_THROW(block.Init(3, 2, 44100, 1), std::length_error);
    // As many slots as channels do not help here, because 17 is above the block's own limit.
    EXPECT_THROW(block.Init(17, 17, 44100, 1), std::length_error);
}

}  // namespace
