/*
 * Tests the union, intersection and difference of regions built from rectangles. One test compares
 * the exact rectangles, because their number and order matter. The other runs random operations
 * and compares the outcome with plain sets of pixels, a slow model that is easy to trust. Right
 * and bottom edges don't belong to a rectangle, and both helpers and expectations depend on that.
 */
#include "gp/Region.h"

#include <gtest/gtest.h>

#include <random>
#include <set>
#include <utility>
#include <vector>

namespace ZA::GP {
namespace {

constexpr int kSide = 12;
using Pixels = std::set<std::pair<int, int>>;

// Collects the covered pixels. A pixel that can't be added a second time reveals two rectangles
// that overlap, so each use of this helper checks that rule too.
Pixels PixelsOf(const Region& region) {
    Pixels pixels;
    region.ForEachRect([&](const TRect& r) {
        for (int y = r.top; y < r.bottom; ++y) {
            for (int x = r.left; x < r.right; ++x) EXPECT_TRUE(pixels.emplace(x, y).second) << "rectangles overlap";
        }
    });
    return pixels;
}

std::vector<TRect> RectsOf(const Region& region) {
    std::vector<TRect> rects;
    region.ForEachRect([&](const TRect& r) { rects.push_back(r); });
    return rects;
}

TEST(Region, KeepsAsFewBandsAsPossible) {
    Region region;
    Region::Union(region, Region({0, 0, 10, 10}), Region({10, 0, 20, 10}));
    EXPECT_EQ(RectsOf(region), (std::vector<TRect>{{0, 0, 20, 10}}));
    // The region is operand and result at once. Two bands with the same span from 0 to 20 that
    // touch at y = 10 become one.
    Region::Union(region, region, Region({0, 10, 20, 20}));
    EXPECT_EQ(RectsOf(region), (std::vector<TRect>{{0, 0, 20, 20}}));
    Region::Subtract(region, Region({0, 0, 10, 10}), Region({3, 3, 6, 6}));
    // The hole splits the square into three bands, listed from top to bottom and from left to
    // right. The middle one has two pieces, 0 to 3 and 6 to 10.
    EXPECT_EQ(RectsOf(region), (std::vector<TRect>{{0, 0, 10, 3}, {0, 3, 3, 6}, {6, 3, 10, 6}, {0, 6, 10, 10}}));
    // The squares share the edge x = 10 but no pixel, so the result is empty and its bounds are
    // all zero.
    Region::Intersect(region, Region({0, 0, 10, 10}), Region({10, 0, 20, 10}));
    EXPECT_EQ(region.GetBounds(), TRect());
}

TEST(Region, AgreesWithItsPixels) {
    // The fixed seed makes a failing round repeatable.
    std::mt19937 random(1);
    const auto upTo = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    const auto anyRect = [&] {
        const int left = upTo(kSide), top = upTo(kSide);
        // The + 1 lets a rectangle reach the far side of the grid. A width or height of 0 can come
        // up as well, which tests empty rectangles.
        return TRect{left, top, left + upTo(kSide - left + 1), top + upTo(kSide - top + 1)};
    };
    Region regions[3];
    for (int round = 0; round < 5000; ++round) {
        // The three picks may name the same region, so results also land in their own operands.
        Region& a = regions[upTo(3)];
        Region& b = regions[upTo(3)];
        Region& result = regions[upTo(3)];
        if (upTo(3) == 0) b.SetRect(anyRect());
        // Taken before the operation, which may overwrite a or b.
        const Pixels inA = PixelsOf(a), inB = PixelsOf(b);
        const int operation = upTo(3);
        (operation == 0 ? Region::Union : operation == 1 ? Region::Intersect : Region::Subtract)(result, a, b);

        const Pixels got = PixelsOf(result);
        const TRect tested = anyRect();
        int inside = 0, area = 0;
        for (int y = 0; y < kSide; ++y) {
            for (int x = 0; x < kSide; ++x) {
                const bool wasA = inA.contains({x, y}), wasB = inB.contains({x, y});
                const bool wanted = operation == 0 ? wasA || wasB : operation == 1 ? wasA && wasB : wasA && !wasB;
                ASSERT_EQ(got.contains({x, y}), wanted) << "round " << round;
                ASSERT_EQ(result.ContainsPoint(x, y), wanted) << "round " << round;
                area += tested.Contains({x, y});
                inside += tested.Contains({x, y}) && wanted;
            }
        }
        // The test for 0 has to come first: with an empty rectangle inside and area are both 0,
        // and that counts as outside.
        const int32_t expected = inside == 0 ? Region::kOutside : inside == area ? Region::kInside : Region::kPartly;
        ASSERT_EQ(result.TestRect(tested), expected) << "round " << round;
        ASSERT_EQ(result.IsEmpty(), got.empty());
    }
    regions[0].SetRect({0, 0, 5, 5});
    Region::Subtract(regions[1], regions[0], Region({1, 1, 2, 2}));
    regions[1].Offset(3, -1);
    EXPECT_EQ(regions[1].GetBounds(), (TRect{3, -1, 8, 4}));
    // The hole at (1, 1) has moved by (3, -1) to (4, 0).
    EXPECT_FALSE(regions[1].ContainsPoint(4, 0));
    Region empty;
    // Moving an empty region must not give it bounds away from the origin.
    empty.Offset(3, 3);
    EXPECT_EQ(empty.GetBounds(), TRect());
}

}  // namespace
}  // namespace ZA::GP
