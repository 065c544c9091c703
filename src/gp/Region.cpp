/*
 * Combines, moves and tests areas stored as lists of rectangles, ordered in bands from top to
 * bottom and from left to right within a band. Union, Intersect and Subtract settle simple cases
 * by the bounds, then give Sweep a function that works out the rows both operands share. Sweep
 * collects the outcome through Bands in a region of its own and moves it to the destination with
 * TakeOver. The nodes of all regions come from one pool, used under its guard.
 */
#include "gp/Region.h"

#include <algorithm>
#include <mutex>
#include <new>

#include "gp/BlockPool.h"

namespace ZA::GP {
namespace {

using RectNode = Region::RectNode;

int32_t sPoolUsers = 0;

LockedBlockPool& RegionPool() {
    static LockedBlockPool& pool = *new LockedBlockPool;  // outlives static regions
    return pool;
}

RectNode* AllocateNode(const TRect& rect) {
    const std::lock_guard guard(RegionPool().Guard());
    RegionPool().Init(sizeof(RectNode), 8192, 0, 0);
    return new (RegionPool().Allocate()) RectNode{nullptr, nullptr, rect};
}

void FreeRectNode(RectNode* node) {
    const std::lock_guard guard(RegionPool().Guard());
    RegionPool().Free(node);
}

// The first node of the next band: the rectangles of a band have one top.
const RectNode* EndOfBand(const RectNode* band) {
    const RectNode* node = band;
    while (node && node->rect.top == band->rect.top) node = node->next;
    return node;
}

// For a region of several rectangles false only means unknown, as they may still cover rect
// together.
bool Holds(const Region& region, const TRect& rect) {
    const TRect& own = region.GetBounds();
    return region.IsSingleRect() && own.left <= rect.left && own.top <= rect.top && own.right >= rect.right &&
           own.bottom >= rect.bottom;
}

}  // namespace

// Appends bands to a region and joins each with the one above when they differ in nothing but their height.
class Region::Bands {
public:
    explicit Bands(Region& region) : mRegion(region) {}

    void Append(int32_t left, int32_t top, int32_t right, int32_t bottom) {
        mRegion.Append({left, top, right, bottom});
    }

    // Writes one band of an operand, cut to the rows from top to bottom; an empty range adds
    // nothing.
    void AppendBand(const RectNode* band, int32_t top, int32_t bottom) {
        if (top >= bottom) return;
        for (const RectNode* end = EndOfBand(band); band != end; band = band->next) {
            Append(band->rect.left, top, band->rect.right, bottom);
        }
        Finish();
    }

    // Call it once a band is complete. A band with the same sides as the one above that also
    // touches it is folded into it: rows 0 to 10 and 10 to 15 become 0 to 15. Otherwise the new
    // band is the one to compare with next.
    void Finish() {
        // The first node added since the last call; there is none when an operation left the band
        // empty.
        RectNode* band = mpEnd ? mpEnd->next : mRegion.mpFirst;
        if (!band) return;
        if (mpPrevious && LooksLike(mpPrevious, band)) {
            for (RectNode* node = mpPrevious; node != band; node = node->next) node->rect.bottom = band->rect.bottom;
            while (mRegion.mpLast != mpEnd) mRegion.RemoveLast();
        } else {
            mpPrevious = band;
        }
        mpEnd = mRegion.mpLast;
    }

private:
    static bool LooksLike(const RectNode* upper, const RectNode* lower) {
        if (upper->rect.bottom != lower->rect.top) return false;
        const RectNode* end = lower;
        for (; upper != end && lower; upper = upper->next, lower = lower->next) {
            if (upper->rect.left != lower->rect.left || upper->rect.right != lower->rect.right) return false;
        }
        // Both must run out together, or one band has more rectangles.
        return upper == end && !lower;
    }

    Region& mRegion;
    RectNode* mpPrevious = nullptr;  // the first node of the last whole band
    RectNode* mpEnd = nullptr;       // the last node of it
};

// Leaves mBounds alone; whoever adds nodes has to set the bounds afterwards.
void Region::Append(const TRect& rect) {
    RectNode* node = AllocateNode(rect);
    node->previous = mpLast;
    (mpLast ? mpLast->next : mpFirst) = node;
    mpLast = node;
    ++mCount;
}

void Region::RemoveLast() {
    RectNode* node = mpLast;
    mpLast = node->previous;
    (mpLast ? mpLast->next : mpFirst) = nullptr;
    --mCount;
    FreeRectNode(node);
}

void Region::FreeNodes() {
    while (mpLast) RemoveLast();
}

void Region::Clear() {
    FreeNodes();
    mCount = 0;
}

// One rectangle is kept in mBounds alone, without nodes; an empty one of whatever shape becomes
// TRect{}.
void Region::SetRect(const TRect& rect) {
    Clear();
    mBounds = rect.IsEmpty() ? TRect{} : rect;
}

void Region::Copy(const Region& source, Region& destination) {
    if (&source == &destination) return;
    if (source.IsSingleRect() || source.IsEmpty()) return destination.SetRect(source.mBounds);
    // Overwrites the nodes that destination has, adds what is lacking and drops the surplus, which
    // spares trips to the pool.
    RectNode* own = destination.mpFirst;
    for (const RectNode* node = source.mpFirst; node; node = node->next) {
        if (own) {
            own->rect = node->rect;
            own = own->next;
        } else {
            destination.Append(node->rect);
        }
    }
    while (destination.mCount > source.mCount) destination.RemoveLast();
    destination.mBounds = source.mBounds;
}

void Region::TakeOver(Region& destination, Region& source) {
    if (&source == &destination) return;
    if (source.IsSingleRect() || source.IsEmpty()) {
        destination.SetRect(source.mBounds);
    } else {
        // Clear leaves destination without nodes, so after the swaps source has none and emptying
        // it can't free the moved ones.
        destination.Clear();
        std::swap(destination.mpFirst, source.mpFirst);
        std::swap(destination.mpLast, source.mpLast);
        std::swap(destination.mCount, source.mCount);
        destination.mBounds = source.mBounds;
    }
    source.SetEmpty();
}

void Region::UpdateBounds() {
    if (!mpFirst) {
        if (mBounds.IsEmpty()) mBounds = {};
        return;
    }
    mBounds = mpFirst->rect;
    for (const RectNode* node = mpFirst; node; node = node->next) mBounds.Unite(node->rect);
}

// Walks both lists from top to bottom. Rows covered by one operand only are copied if its keep
// flag is set; rows covered by both go to operation. With a over rows 0 to 10, b over 5 to 15 and
// both flags set, the loop copies a for 0 to 5 and calls operation for 5 to 10, then the last loop
// copies b for 10 to 15.
void Region::Sweep(Region& destination, const Region& a, const Region& b, BandOperation operation, bool keepA,
                   bool keepB) {
    // Built apart, so that destination may be a or b.
    Region result;
    Bands bands(result);
    // Nodes on the stack give a lone rectangle the form of a list with one band.
    const RectNode onlyA{nullptr, nullptr, a.mBounds}, onlyB{nullptr, nullptr, b.mBounds};
    const RectNode* bandA = a.IsSingleRect() ? &onlyA : a.mpFirst;
    const RectNode* bandB = b.IsSingleRect() ? &onlyB : b.mpFirst;
    // Needs a band in both operands.
    int32_t bottom = std::min(bandA->rect.top, bandB->rect.top);  // of what is done

    while (bandA && bandB) {
        const TRect &ra = bandA->rect, &rb = bandB->rect;
        if (keepA && ra.top < rb.top) bands.AppendBand(bandA, std::max(ra.top, bottom), std::min(ra.bottom, rb.top));
        if (keepB && rb.top < ra.top) bands.AppendBand(bandB, std::max(rb.top, bottom), std::min(rb.bottom, ra.top));
        const int32_t top = std::max(ra.top, rb.top);
        bottom = std::min(ra.bottom, rb.bottom);
        if (top < bottom) {
            operation(bands, bandA, bandB, top, bottom);
            bands.Finish();
        }
        // A band that reaches further down stays current, and bottom keeps its finished rows from
        // being copied again.
        const bool endsA = ra.bottom == bottom, endsB = rb.bottom == bottom;
        if (endsA) bandA = EndOfBand(bandA);
        if (endsB) bandB = EndOfBand(bandB);
    }
    for (const RectNode* rest : {keepA ? bandA : nullptr, keepB ? bandB : nullptr}) {
        for (; rest; rest = EndOfBand(rest))
            bands.AppendBand(rest, std::max(rest->rect.top, bottom), rest->rect.bottom);
    }
    result.UpdateBounds();
    TakeOver(destination, result);
}

void Region::Union(Region& destination, const Region& a, const Region& b) {
    if (&a == &b || b.IsEmpty() || Holds(a, b.mBounds)) return Copy(a, destination);
    if (a.IsEmpty() || Holds(b, a.mBounds)) return Copy(b, destination);
    const auto unite = [](Bands& result, const RectNode* a, const RectNode* b, int32_t top, int32_t bottom) {
        const RectNode *endA = EndOfBand(a), *endB = EndOfBand(b);
        const auto takeNext = [&] {
            // A reference to the chosen pointer, so that taking a rectangle advances the right
            // list. The smaller left side goes first.
            const RectNode*& from = b == endB || (a != endA && a->rect.left < b->rect.left) ? a : b;
            const TRect& next = from->rect;
            from = from->next;
            return next;
        };
        TRect open = takeNext();
        while (a != endA || b != endB) {
            const TRect next = takeNext();
            // Rectangles that touch or overlap become one: 0 to 10, 10 to 20 and 25 to 30 give 0
            // to 20 and 25 to 30.
            if (next.left > open.right) {
                result.Append(open.left, top, open.right, bottom);
                open = next;
            }
            open.right = std::max(open.right, next.right);
        }
        result.Append(open.left, top, open.right, bottom);
    };
    Sweep(destination, a, b, unite, true, true);
}

void Region::Intersect(Region& destination, const Region& a, const Region& b) {
    if (!a.mBounds.Intersects(b.mBounds)) return destination.SetEmpty();
    if (&a == &b || Holds(b, a.mBounds)) return Copy(a, destination);
    if (Holds(a, b.mBounds)) return Copy(b, destination);
    const auto intersect = [](Bands& result, const RectNode* a, const RectNode* b, int32_t top, int32_t bottom) {
        const RectNode *endA = EndOfBand(a), *endB = EndOfBand(b);
        while (a != endA && b != endB) {
            const int32_t left = std::max(a->rect.left, b->rect.left);
            const int32_t right = std::min(a->rect.right, b->rect.right);
            if (left < right) result.Append(left, top, right, bottom);
            // The rectangle that ends first can meet nothing more. 0 to 10 and 5 to 20 give 5 to
            // 10, and the second stays to meet what follows.
            const bool endsA = a->rect.right == right, endsB = b->rect.right == right;
            if (endsA) a = a->next;
            if (endsB) b = b->next;
        }
    };
    Sweep(destination, a, b, intersect, false, false);
}

void Region::Subtract(Region& destination, const Region& a, const Region& b) {
    if (!a.mBounds.Intersects(b.mBounds)) return Copy(a, destination);
    const auto subtract = [](Bands& result, const RectNode* a, const RectNode* b, int32_t top, int32_t bottom) {
        const RectNode *endA = EndOfBand(a), *endB = EndOfBand(b);
        for (; a != endA; a = a->next) {
            int32_t left = a->rect.left;
            while (b != endB && b->rect.right <= left) b = b->next;
            // cut runs ahead while b stays, since a wide rectangle can reach into the next one of
            // a as well. Taking 5 to 8 and 12 to 30 from 0 to 20 leaves 0 to 5 and 8 to 12.
            for (const RectNode* cut = b; cut != endB && cut->rect.left < a->rect.right; cut = cut->next) {
                if (cut->rect.left > left) result.Append(left, top, cut->rect.left, bottom);
                left = cut->rect.right;
            }
            if (left < a->rect.right) result.Append(left, top, a->rect.right, bottom);
        }
    };
    Sweep(destination, a, b, subtract, true, false);
}

void Region::Offset(int32_t dx, int32_t dy) {
    if (IsEmpty()) return;
    mBounds.Offset({dx, dy});
    for (RectNode* node = mpFirst; node; node = node->next) node->rect.Offset({dx, dy});
}

bool Region::ContainsPoint(int32_t x, int32_t y) const {
    if (!mBounds.Contains({x, y})) return false;
    if (IsSingleRect()) return true;
    // Bands are sorted by top, so nothing after the first one that starts below y can hold the
    // point.
    for (const RectNode* node = mpFirst; node && node->rect.top <= y; node = node->next) {
        if (node->rect.Contains({x, y})) return true;
    }
    return false;
}

int32_t Region::TestRect(const TRect& rect) const {
    if (!mBounds.Intersects(rect)) return kOutside;
    if (Holds(*this, rect)) return kInside;
    if (IsSingleRect()) return kPartly;
    bool partIn = false, partOut = false;
    int32_t y = rect.top;  // the rectangle is covered down to here
    for (const RectNode* node = mpFirst; node && y < rect.bottom; node = node->next) {
        const TRect& own = node->rect;
        if (own.bottom <= y) continue;
        if (own.top > y) {
            if (partIn || own.top >= rect.bottom) break;
            partOut = true;
            y = own.top;
        }
        if (own.right <= rect.left) continue;
        if (own.left > rect.left) {
            if (partIn) break;
            partOut = true;
        }
        if (own.left < rect.right) {
            partIn = true;
            if (partOut) break;
        }
        // Rectangles in a band don't touch, so the rows here have a gap to the right of this one,
        // and the answer is kPartly.
        if (own.right < rect.right) break;
        y = own.bottom;
    }
    if (!partIn) return kOutside;
    // The loop stops as soon as a covered and an uncovered part are known, so y gets to the bottom
    // with partIn set only when rect is covered.
    return y < rect.bottom ? kPartly : kInside;
}

}  // namespace ZA::GP

void AcquireRegionPool() {
    const std::lock_guard guard(ZA::GP::RegionPool().Guard());
    ++ZA::GP::sPoolUsers;
}

void ReleaseRegionPool() {
    ZA::GP::LockedBlockPool& pool = ZA::GP::RegionPool();
    const std::lock_guard guard(pool.Guard());
    // Regions that still hold nodes keep the pool's memory alive, because FreeRectNode must give
    // them back to it.
    if (--ZA::GP::sPoolUsers == 0 && pool.CountUsedBlocks() == 0) pool.ReleaseAll();
}
