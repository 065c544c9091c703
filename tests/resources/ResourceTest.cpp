/*
 * Checks the resources built into the program: texts, forms, icons and cursors are found by type
 * and number, and the maps of pictures and fonts agree with the data they refer to. The tests walk
 * the raw bytes of the maps, look up each entry's resource and compare its size and contents with
 * what the entry says.
 */
#include "platform/Resources.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "resources/FormIds.h"
#include "resources/MessageIds.h"

namespace {

using platform::FindResource;

// Copies the bytes because entries of 37 bytes leave most words unaligned. A word that would reach
// past the end reads as 0.
uint32_t Word(std::span<const uint8_t> bytes, size_t at) {
    uint32_t value = 0;
    if (at + sizeof value <= bytes.size()) std::memcpy(&value, &bytes[at], sizeof value);
    return value;
}

TEST(Resources, AreFoundByTypeAndNumber) {
    EXPECT_STREQ(platform::GetText(MessageId::kNotAValidFile), "Not a valid $1 file !");
    EXPECT_STREQ(platform::GetText(MessageId::kEnsemble), "Ensemble");
    EXPECT_STREQ(platform::GetText(1), "");
    EXPECT_FALSE(FindResource("FRM", FormId::kToolbar).empty());
    EXPECT_TRUE(FindResource("FRM", 99999).empty());
    // The type has to match as a whole; "FRMX" must not find a resource of type "FRM".
    EXPECT_TRUE(FindResource("FRMX", 1).empty());
    for (const uint32_t icon : {7000, 7101, 7102, 7103, 7104}) EXPECT_FALSE(FindResource("ICON", icon).empty()) << icon;
    for (const uint32_t cursor : {1000, 1001, 1002}) EXPECT_FALSE(FindResource("CURSOR", cursor).empty()) << cursor;
}

// Every picture of the map is there, and its frames divide it evenly.
TEST(Resources, PictureMapDescribesEveryPicture) {
    for (const uint32_t id : {1, 1000, 1100, 9100, 10000}) ASSERT_FALSE(FindResource("PM", id).empty()) << id;
    const auto map = FindResource("PM", 1);
    ASSERT_EQ(Word(map, 0), 3u);
    const uint32_t count = Word(map, 4);
    // Eight bytes of head, then 37 for each picture: a map of two pictures has 82 bytes.
    ASSERT_EQ(map.size(), 8 + count * 37);
    for (size_t at = 8; at < map.size(); at += 37) {
        const uint32_t id = Word(map, at), orientation = Word(map, at + 9), frames = Word(map, at + 13);
        const auto picture = FindResource("PICTURE", id);
        ASSERT_GT(picture.size(), 18u) << id;
        // Both sizes are stored with the low byte first: 0x2C, 0x01 means 300.
        const uint32_t width = picture[12] | picture[13] << 8, height = picture[14] | picture[15] << 8;
        EXPECT_EQ(picture.size(), 18 + 4 * width * height) << id;
        // With orientation 2 the frames lie side by side and divide the width, otherwise they
        // divide the height.
        EXPECT_EQ((orientation == 2 ? width : height) % frames, 0u) << id;
    }
}

// A glyph picture marks the start of exactly 256 glyphs in its first row; with any other number the font would
// silently become one of fixed width.
TEST(Resources, FontsAreProportional) {
    const auto map = FindResource("FM", 1);
    ASSERT_EQ(Word(map, 0), 3u);
    for (const uint32_t needed : {8, 9, 10, 11, 12, 13, 14, 15, 17, 18, 19, 21, 25, 26, 27, 28, 30, 31, 32, 33})
        EXPECT_FALSE(FindResource("FNT", needed).empty()) << needed;
    for (size_t at = 8; at < map.size(); at += 8) {
        const auto font = FindResource("FNT", Word(map, at));
        ASSERT_EQ(font.size(), 40u);
        for (const size_t field : {12, 20}) {
            // A zero in one of these fields means that there is no such picture.
            if (!Word(font, field)) continue;
            const auto picture = FindResource("PICTURE", Word(font, field));
            ASSERT_FALSE(picture.empty());
            // Rows are stored from the bottom up, so the first row is the last in the file: at a
            // width of 300 it is the last 1200 bytes.
            const size_t width = picture[12] | picture[13] << 8, top = picture.size() - 4 * width;
            int marks = 0;
            for (size_t x = 0; x < width; ++x) marks += Word(picture, top + 4 * x) != 0;
            EXPECT_EQ(marks, 256) << Word(map, at);
        }
    }
}

}  // namespace
