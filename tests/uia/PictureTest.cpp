/*
 * Draws on small pictures in memory and compares the exact set of changed pixels, or single pixel
 * words, with the expected ones. The tests cover resizing, clipping, origin, blending, copying,
 * frames and recolouring. Many use extreme coordinates, where 32-bit sums would overflow, or
 * shapes that cross an edge, where a pixel could be lost or painted twice.
 */
#include "uia/Picture.h"

#include <gtest/gtest.h>

#include <set>
#include <vector>

using ZA::UIA::Picture;

namespace {

// Opaque and different from the zero ground, so a drawn pixel always shows up in Drawn().
constexpr uint32_t kInk = 0xff102030;

// Clears after resizing, so that Drawn() can compare against a known ground.
struct TestPicture : Picture {
    TestPicture(int32_t w, int32_t h, uint32_t value = 0) {
        Resize(w, h, true);
        Clear(value);
    }
    // The changed pixels as x, y pairs.
    std::set<std::pair<int, int>> Drawn(uint32_t ground = 0) const {
        std::set<std::pair<int, int>> drawn;
        // Walks the buffer from its corner. The positions found do not depend on the origin, which
        // is why callers that set one subtract it.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (GetPixel(x, y) != ground) drawn.insert({x, y});
        return drawn;
    }
};

TEST(Picture, ResizeKeepsOrShrinksAndRefusesTheImpossible) {
    Picture picture;
    EXPECT_EQ(picture.GetFrameWidth(), 0);
    ASSERT_TRUE(picture.Resize(10, 10, false));
    picture.SetOrigin({3, 3});
    picture.SetClipRect({0, 0, 2, 2});
    const uint32_t* before = picture.pixels;
    // A smaller size reuses the buffer, but origin and clip belong to the old size and are reset.
    ASSERT_TRUE(picture.Resize(4, 3, false));
    EXPECT_EQ(picture.pixels, before);
    EXPECT_EQ(picture.origin, TPoint());
    EXPECT_FALSE(picture.clipOn);
    // 32768 * 32768 pixels of 4 bytes are 2^32 bytes, and 65536 * 65536 is already 2^32 pixels:
    // both products wrap to 0 in 32 bits. A refused size leaves the picture empty instead of
    // keeping the old one.
    for (const auto& [w, h] : std::vector<std::pair<int, int>>{{32768, 32768}, {-1, 5}, {5, -1}, {65536, 65536}}) {
        EXPECT_FALSE(picture.Resize(w, h, true)) << w;
        EXPECT_EQ(picture.width, 0);
        EXPECT_EQ(picture.pixels, nullptr);
    }
}

// Joined lines thus paint their common point once, and a line that ends where it starts paints
// nothing.
TEST(Picture, LinesLeaveTheirEndOut) {
    TestPicture picture(4, 4);
    picture.DrawLine(0, 0, 3, 0, kInk);
    picture.DrawLine(2, 2, 2, 2, kInk);
    EXPECT_EQ(picture.Drawn(), (std::set<std::pair<int, int>>{{0, 0}, {1, 0}, {2, 0}}));
    picture.Clear(0);
    picture.DrawLine(0, 0, 2, 2, kInk);
    EXPECT_EQ(picture.Drawn(), (std::set<std::pair<int, int>>{{0, 0}, {1, 1}}));
}

// Whatever the clip, exactly the pixels of the whole line that lie inside are drawn.
TEST(Picture, ClippedLinesAreParts) {
    const TRect clip{13, 9, 31, 24};
    for (int32_t x0 = -20; x0 <= 60; x0 += 7)
        for (int32_t y0 = -20; y0 <= 60; y0 += 11)
            for (const TPoint end : {TPoint{20, 15}, {47, 3}, {-11, 39}, {13, 60}}) {
                // With its origin at 25 the large picture covers -25 to 74, which holds each start
                // and end used here, so its line is never cut and can serve as the reference.
                TestPicture whole(100, 100), part(50, 50);
                whole.SetOrigin({25, 25});
                whole.DrawLine(x0, y0, end.x, end.y, kInk);
                part.SetClipRect(clip);
                part.DrawLine(x0, y0, end.x, end.y, kInk);
                std::set<std::pair<int, int>> expected;
                // Drawn() returns buffer positions; taking off the origin of 25 gives the
                // coordinates of the line. A clipped line that began afresh at the clip edge would
                // round its steps differently and fail here.
                for (const auto& [x, y] : whole.Drawn())
                    if (clip.Contains({x - 25, y - 25})) expected.insert({x - 25, y - 25});
                ASSERT_EQ(part.Drawn(), expected) << x0 << ',' << y0 << " to " << end.x << ',' << end.y;
            }
    TestPicture picture(10, 10);
    // The length, 2^32 - 1, does not fit in a signed 32-bit integer.
    picture.DrawLine(INT32_MIN, 5, INT32_MAX, 5, kInk);
    EXPECT_EQ(picture.Drawn().size(), 10u);
}

TEST(Picture, OutlinesUnderClip) {
    TestPicture picture(12, 12);
    picture.SetClipRect({3, 3, 12, 12});
    picture.DrawRect(1, 1, 8, 8, kInk);  // only the right and the bottom edge are inside
    std::set<std::pair<int, int>> expected;
    for (int i = 3; i <= 8; ++i) expected.insert({{8, i}, {i, 8}});
    EXPECT_EQ(picture.Drawn(), expected);
    picture.ResetClip();
    picture.Clear(0);
    for (int32_t y = 0; y < 12; ++y) {  // row by row, as a window is repainted in strips
        picture.SetClipRect({3, y, 12, y + 1});
        picture.DrawRect(1, 1, 8, 8, kInk);
    }
    // The strips add what the first clip hid: the top edge at y = 1 and the right edge at y = 2.
    // The left edge at x = 1 stays outside.
    for (int i = 3; i <= 8; ++i) expected.insert({i, 1});
    expected.insert({8, 2});
    EXPECT_EQ(picture.Drawn(), expected);
    picture.ResetClip();
    picture.Clear(0xff000000);
    // The last two arguments are width and height. The top row is blended once, 255 * 128 / 256 =
    // 127 = 0x7f. The rows below get both sides on the same pixel: 127 + (255 - 127) / 2 = 191 =
    // 0xbf.
    picture.DrawRect(2, 2, 1, 5, 0x80ff0000);  // both sides on one column
    EXPECT_EQ(picture.GetPixel(2, 2), 0x007f0000u);
    EXPECT_EQ(picture.GetPixel(2, 3), 0x00bf0000u);
}

TEST(Picture, BlendsColoursAndPictures) {
    TestPicture picture(9, 1, 0xff000000);
    picture.FillRect(0, 0, 9, 1, 0x80ff0000);  // vector part and rest
    // With the expected colour as ground, an empty set means that all nine pixels have it.
    EXPECT_EQ(picture.Drawn(0x007f0000).size(), 0u);
    picture.Clear(0xffffffff);
    picture.FillRect(0, 0, 9, 1, 0x00123456);
    EXPECT_EQ(picture.Drawn(0xffffffff).size(), 0u);

    TestPicture source(3, 1);
    source.pixels[0] = 0x80ff0000;
    source.pixels[1] = 0x00ffffff;
    source.pixels[2] = 0xff000001;
    picture.Blit(0, 0, 3, 1, source, 0, 0);
    EXPECT_EQ(picture.pixels[1], 0x00ffffffu);  // raw words while the source's alpha is off
    picture.Clear(0xffffffff);
    source.SetAlpha(true);
    picture.Blit(0, 0, 3, 1, source, 0, 0);
    // Over white, red comes to (255 * 128 + 255 * 127) / 256 = 254 and green to 255 * 127 / 256 =
    // 126. The blended word has a zero top byte, while the opaque pixel below keeps its 0xff.
    EXPECT_EQ(picture.pixels[0], 0x00fe7e7eu);
    EXPECT_EQ(picture.pixels[1], 0xffffffffu);
    EXPECT_EQ(picture.pixels[2], 0xff000001u);
}

TEST(Picture, NothingIsDrawnOutside) {
    TestPicture picture(8, 8), source(4, 4, kInk);
    picture.FillRect(-5, -5, 100, 7, kInk);
    // Of the 7 rows from y = -5 just rows 0 and 1 are inside, with 8 pixels each.
    EXPECT_EQ(picture.Drawn().size(), 16u);
    picture.Clear(0);
    picture.Blit(6, 6, 50, 50, source, 0, 0);
    picture.Blit(0, 0, 3, 3, source, -2, -2);
    // The first copy leaves 2 x 2 pixels inside the target. The second starts at -2 in the source,
    // so just its last pixel meets source pixel (0, 0).
    EXPECT_EQ(picture.Drawn().size(), 4u + 1u);
    // Position plus size exceeds 32 bits in both calls; a wrapped sum could pass for a valid edge.
    picture.FillRect(INT32_MAX - 2, 0, INT32_MAX, 9, kInk);
    picture.Blit(INT32_MIN, 0, INT32_MAX, 9, source, INT32_MAX, 0);
    EXPECT_EQ(picture.Drawn().size(), 5u);
}

TEST(Picture, ClipStaysOnItsPixels) {
    TestPicture picture(20, 20);
    picture.SetClipRect({4, 4, 10, 10});
    picture.SetOrigin({6, 2});
    // The clip is kept relative to the origin: {4 - 6, 4 - 2, 10 - 6, 10 - 2} is {-2, 2, 4, 8},
    // and the left side is cut to 0. The part cut off does not return with ResetOrigin.
    EXPECT_EQ(picture.clipRect, (TRect{0, 2, 4, 8}));  // nothing left of the new origin
    picture.ResetOrigin();
    EXPECT_EQ(picture.clipRect, (TRect{6, 4, 10, 10}));
    // A clip wholly outside must block drawing, not count as no clip.
    picture.SetClipRect({50, 50, 60, 60});
    picture.FillRect(0, 0, 20, 20, kInk);
    EXPECT_TRUE(picture.Drawn().empty());
}

TEST(Picture, Frames) {
    TestPicture strip(2, 8);
    strip.SetFrameCount(4);
    // Four frames of two rows lie below each other, each filled with its own number. The numbers 7
    // and -1 lie outside the strip and both end at frame 3.
    for (int y = 0; y < 8; ++y) strip.DrawHLine(0, y, 2, 0xff000000 + y / 2);
    for (const auto& [frame, expected] : std::vector<std::pair<int, uint32_t>>{{0, 0}, {2, 2}, {7, 3}, {-1, 3}}) {
        TestPicture picture(4, 4);
        picture.DrawFrame(1, 1, strip, frame);
        EXPECT_EQ(picture.Drawn().size(), 4u);
        EXPECT_EQ(picture.GetPixel(1, 1), 0xff000000 + expected);
    }
}

TEST(Picture, StretchedFramesRepeatTheirMiddle) {
    TestPicture source(5, 3);
    for (int i = 0; i < 15; ++i) source.pixels[i] = 0xff000001 + i;
    source.SetHorizontalResize(true);
    source.SetBorderLeft(1);
    source.SetBorderRight(2);
    // Draws from x = 1 and returns the low bytes of the top row, where the source columns are
    // numbered 1 to 5.
    const auto row = [&](int32_t length) {
        TestPicture picture(12, 3);
        picture.DrawFrameInRect({1, 0, 1 + length, 3}, source, 0);
        std::vector<uint32_t> pixels;
        for (int x = 0; x < 12; ++x) pixels.push_back(picture.pixels[x] & 0xff);
        return pixels;
    };
    EXPECT_EQ(row(5), (std::vector<uint32_t>{0, 1, 2, 3, 4, 5, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(row(6), (std::vector<uint32_t>{0, 1, 2, 3, 2, 4, 5, 0, 0, 0, 0, 0}));
    // The borders take 1 + 2 columns, so 6 remain for the middle pair 2, 3, which is repeated
    // three times. At length 6 the second repeat is cut after one column.
    EXPECT_EQ(row(9), (std::vector<uint32_t>{0, 1, 2, 3, 2, 3, 2, 3, 4, 5, 0, 0}));
    // Too short for both borders: the left one is drawn and the right one is cut at the end of the
    // rectangle.
    EXPECT_EQ(row(2), (std::vector<uint32_t>{0, 1, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
    // Borders of 1 + 4 use up all five columns and leave no middle to repeat, so nothing is drawn.
    source.SetBorderRight(4);
    EXPECT_EQ(row(5), std::vector<uint32_t>(12, 0));
    source.SetBorderRight(-9);  // as a damaged file may say
    EXPECT_EQ(row(5), std::vector<uint32_t>(12, 0));
}

TEST(Picture, Colorize) {
    TestPicture picture(4, 1);
    picture.SetAlpha(true);
    picture.pixels[0] = 0xff00ff00;
    picture.pixels[1] = 0x80ff0000;
    picture.pixels[2] = 0x0000ff00;
    picture.pixels[3] = 0xff1000ff;
    // Blue weighs the first colour, green the second, and red adds white. For 0xff1000ff that is
    // 0x0a0b0c plus 0x10 in each channel, 0x1a1b1c. Alpha is kept, and a fully transparent pixel
    // stays as it is.
    picture.Colorize(0xff0a0b0c, 0xff102030);
    EXPECT_EQ(picture.pixels[0], 0xff102030u);
    EXPECT_EQ(picture.pixels[1], 0x80ffffffu);
    EXPECT_EQ(picture.pixels[2], 0x0000ff00u);
    EXPECT_EQ(picture.pixels[3], 0xff1a1b1cu);
}

}  // namespace
