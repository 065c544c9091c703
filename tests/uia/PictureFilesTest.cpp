/*
 * Builds small TGA, BMP and record files byte by byte, has them read through a BinaryStream over
 * memory, and compares the resulting pixels and fields with words written out by hand. Damaged
 * variants must be refused. A round trip writes a picture both as TGA plus its record and as
 * chunks, then reads each form back in the order it was written.
 */
#include <gtest/gtest.h>

#include <vector>

#include "gp/BinaryStream.h"
#include "gp/ChunkStream.h"
#include "gp/MemoryStorage.h"
#include "uia/Picture.h"
#include "uia/WindowStateRecord.h"

using ZA::GP::BinaryStream;
using ZA::GP::IStorage;
using ZA::GP::MemoryStorage;
using ZA::UIA::Picture;

namespace {

// Keeps a file's bytes together with the stream that reads them. Members are built in this order
// and destroyed in reverse, so the stream goes before its storage and the storage before the
// bytes. The stream holds the address of its own storage, so an object must not be moved or
// copied.
struct Bytes {
    std::vector<uint8_t> data;
    MemoryStorage storage;
    BinaryStream stream{&storage};

    explicit Bytes(std::vector<uint8_t> bytes) : data(std::move(bytes)) {
        storage.Attach(IStorage::kRead, data.data(), int64_t(data.size()));
    }
};

// Puts an 18-byte header before the pixels. Width and height fill just the low byte of their
// 16-bit fields, which limits them to 255.
std::vector<uint8_t> Tga(uint8_t type, uint8_t width, uint8_t height, uint8_t depth, uint8_t descriptor,
                         const std::vector<uint8_t>& pixels) {
    std::vector<uint8_t> file{0, 0, type, 0, 0, 0, 0, 0, 0, 0, 0, 0, width, 0, height, 0, depth, descriptor};
    file.insert(file.end(), pixels.begin(), pixels.end());
    return file;
}

// Pointers do not convert to uint32_t, so the braces select the iterator range constructor, not a
// list of two values.
std::vector<uint32_t> Pixels(const Picture& picture) {
    return {picture.pixels, picture.pixels + picture.width * picture.height};
}

TEST(PictureFiles, ReadsTgaOfEveryKind) {
    struct Case {
        const char* name;
        std::vector<uint8_t> file;
        std::vector<uint32_t> pixels;
        bool alpha;
    };
    // File bytes run blue, green, red, alpha, so 1, 2, 3 becomes 0xff030201. In the packed data
    // 0x81 repeats one pixel (0x81 & 0x7f) + 1 = 2 times and 0x00 announces a single literal
    // pixel. The run 0xff asks for 128 pixels where one is left, and is cut at the end of the
    // picture.
    const Case cases[] = {
        {"24 bits", Tga(2, 2, 1, 24, 0, {1, 2, 3, 4, 5, 6}), {0xff030201, 0xff060504}, false},
        {"16 bits", Tga(2, 2, 1, 16, 0, {0xff, 0x7f, 0, 0}), {0xfff8f8f8, 0}, true},
        {"32 bits, bottom row first",
         Tga(2, 1, 2, 32, 0, {1, 0, 0, 255, 2, 0, 0, 255}),
         {0xff000002, 0xff000001},
         false},
        {"32 bits, top row first",
         Tga(2, 1, 2, 32, 0x20, {1, 0, 0, 255, 2, 0, 0, 254}),
         {0xff000001, 0xfe000002},
         true},
        {"packed",
         Tga(10, 4, 1, 32, 0, {0x81, 1, 2, 3, 255, 0x00, 4, 5, 6, 255, 0xff, 7, 8, 9, 255}),
         {0xff030201, 0xff030201, 0xff060504, 0xff090807},
         false},
        {"packed 24 bits",
         Tga(10, 3, 1, 24, 0, {0x81, 1, 2, 3, 0x00, 4, 5, 6}),
         {0xff030201, 0xff030201, 0xff060504},
         false},
    };
    for (const Case& c : cases) {
        Bytes file(c.file);
        Picture picture;
        // Starting from the opposite value shows that reading sets the flag itself.
        picture.SetAlpha(!c.alpha);
        ASSERT_TRUE(picture.ReadTga(file.stream, true)) << c.name;
        EXPECT_EQ(Pixels(picture), c.pixels) << c.name;
        EXPECT_EQ(picture.alpha, c.alpha) << c.name;
    }
}

TEST(PictureFiles, RefusesDamagedFiles) {
    // In turn: 3 of 64 pixel bytes, a literal packet of 6 pixels where 2 are left, an 8-bit depth,
    // a type with a colour map, and a header cut after 3 bytes.
    const std::vector<uint8_t> files[] = {
        Tga(2, 4, 4, 32, 0, {1, 2, 3}),
        Tga(10, 4, 1, 32, 0, {0x81, 1, 2, 3, 255, 0x05, 1}),
        Tga(2, 1, 1, 8, 0, {1}),
        Tga(1, 1, 1, 32, 0, {1, 2, 3, 4}),
        {0, 0, 2},
    };
    for (const std::vector<uint8_t>& data : files) {
        Bytes file(data);
        Picture picture;
        EXPECT_FALSE(picture.ReadTga(file.stream, true));
        EXPECT_EQ(picture.width, 0);
    }
}

// The pixels begin at offset, which must be at least 30, as the header is copied over the front of
// that many zero bytes. The height is sign-extended from its low byte, so -256 to 255 can be
// expressed.
std::vector<uint8_t> Bmp(uint8_t offset, uint8_t width, int32_t height, uint8_t bits,
                         const std::vector<uint8_t>& pixels) {
    std::vector<uint8_t> file(offset, 0);
    const uint8_t high = height < 0 ? 0xff : 0;
    const std::vector<uint8_t> header{'B',  'M',  0,  0, 0,    0, 0,     0, 0, 0, offset,          0,
                                      0,    0,    40, 0, 0,    0, width, 0, 0, 0, uint8_t(height), high,
                                      high, high, 1,  0, bits, 0};
    std::copy(header.begin(), header.end(), file.begin());
    file.insert(file.end(), pixels.begin(), pixels.end());
    return file;
}

TEST(PictureFiles, ReadsBmp) {
    Picture picture;
    // A row of one 24-bit pixel takes 3 bytes and is padded to 4. The bottom row comes first in
    // the file.
    Bytes padded(Bmp(54, 1, 2, 24, {1, 2, 3, 0, 4, 5, 6, 0}));
    ASSERT_TRUE(picture.ReadBmp(padded.stream));
    EXPECT_EQ(Pixels(picture), (std::vector<uint32_t>{0xff060504, 0xff030201}));
    Bytes masks(Bmp(66, 1, 2, 32, {1, 2, 3, 4, 5, 6, 7, 8}));  // channel masks behind the header
    ASSERT_TRUE(picture.ReadBmp(masks.stream));
    EXPECT_EQ(Pixels(picture), (std::vector<uint32_t>{0x08070605, 0x04030201}));
    auto redFirst = Bmp(66, 1, 1, 32, {1, 2, 3, 4});
    // Compression 3 makes the masks count. They start at bytes 54, 58 and 62, so the three 0xff
    // bytes give red 0x000000ff, green 0x0000ff00 and blue 0x00ff0000, and the file word
    // 0x04030201 turns into 0x04010203.
    redFirst[30] = 3;
    redFirst[54] = redFirst[59] = redFirst[64] = 0xff;
    Bytes otherOrder(redFirst);
    ASSERT_TRUE(picture.ReadBmp(otherOrder.stream));
    EXPECT_EQ(Pixels(picture), (std::vector<uint32_t>{0x04010203}));
    auto tooHigh = Bmp(54, 1, 0, 24, std::vector<uint8_t>(4 << 16));  // documents count rows with 16 bits
    // Byte 24 is the third byte of the height, which makes it 65536. The pixel data is complete
    // for that many rows of 4 bytes, so the height alone is the reason to refuse.
    tooHigh[24] = 1;
    Bytes high(tooHigh);
    EXPECT_FALSE(picture.ReadBmp(high.stream));
    // An 8-bit depth, a negative height, and 1 byte where 9 padded rows of 28 are due.
    for (const auto& data :
         {Bmp(54, 1, 1, 8, {1, 2, 3, 4}), Bmp(54, 1, -1, 24, {1, 2, 3, 0}), Bmp(54, 9, 9, 24, {1})}) {
        Bytes file(data);
        EXPECT_FALSE(picture.ReadBmp(file.stream));
    }
}

TEST(PictureFiles, WhatIsWrittenIsRead) {
    Picture picture;
    picture.Resize(3, 2, true);
    for (int i = 0; i < 6; ++i) picture.pixels[i] = 0x11223300 + i;
    picture.SetAlpha(true);
    picture.SetFrameCount(2);
    picture.SetHorizontalResize(true);
    picture.SetBorderLeft(1);
    picture.SetBorderBottom(4);

    MemoryStorage storage;
    ASSERT_TRUE(storage.CreateStepped(IStorage::kReadWrite, 256, 256));
    BinaryStream stream(&storage);
    // The header and 6 unpacked pixels of 4 bytes. The record written next takes 33 bytes and
    // starts right behind them.
    EXPECT_EQ(picture.WriteTga(stream), 18u + 24u);
    picture.Write(stream);
    EXPECT_EQ(storage.Tell(), 42 + 33);
    storage.Seek(0);
    Picture copy;
    ASSERT_TRUE(copy.ReadTga(stream, false));
    EXPECT_EQ(Pixels(copy), Pixels(picture));
    // Continues where ReadTga stopped, so the two reads must keep the order of the two writes.
    copy.Read(stream);
    EXPECT_EQ(copy.options, picture.options);
    EXPECT_EQ(copy.borderBottom, 4);

    // The chunk form stands alone: pixels, alpha flag and borders all come back from ReadChunks.
    MemoryStorage chunks;
    ASSERT_TRUE(chunks.CreateStepped(IStorage::kReadWrite, 1024, 256));
    ZA::GP::ChunkStream writer;
    writer.OpenWrite(&chunks);
    picture.WriteChunks(writer);
    writer.CloseWrite();
    EXPECT_FALSE(writer.Failed());
    chunks.Seek(0);
    Picture fromChunks;
    ZA::GP::ChunkStream reader;
    reader.OpenRead(&chunks);
    fromChunks.ReadChunks(reader);
    EXPECT_FALSE(reader.Failed());
    EXPECT_EQ(Pixels(fromChunks), Pixels(picture));
    EXPECT_TRUE(fromChunks.alpha);
    EXPECT_EQ(fromChunks.borderLeft, 1);
}

TEST(WindowStateRecord, ReadsOneVersionWhole) {
    std::vector<uint8_t> data(40, 0);
    data[0] = 1;
    data[4] = 3;
    // 0xfffffff6 in little-endian order, which is -10.
    data[8] = 0xf6;
    data[9] = data[10] = data[11] = 0xff;
    WindowStateRecord record;
    Bytes whole(data);
    EXPECT_TRUE(record.ReadFields(whole.stream));
    EXPECT_EQ(record.state, WindowStateRecord::kMaximized);
    EXPECT_EQ(record.left, -10);
    Bytes cut(std::vector<uint8_t>(data.begin(), data.begin() + 24));
    EXPECT_FALSE(record.ReadFields(cut.stream));
    data[0] = 2;
    Bytes other(data);
    // Clears what the earlier reads left, so that the comparison shows that a refused version
    // changes nothing.
    record.Reset();
    EXPECT_FALSE(record.ReadFields(other.stream));
    EXPECT_EQ(record, WindowStateRecord());
}

}  // namespace
