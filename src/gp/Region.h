#pragma once
#include <cstdint>

struct TRect;

namespace ZA::GP {

// An area made of rectangles, kept in horizontal bands; right and bottom edges are outside. A region that is a single
// rectangle may have no nodes, only bounds. The nodes come from a shared pool: AcquireRegionPool first.
class Region {
public:
    struct RectNode {
        RectNode* previous;
        RectNode* next;
        int32_t left, top, right, bottom;
    };

    Region() = default;
    explicit Region(const TRect& rect);
    Region(const Region& other) { Copy(other, *this); }
    Region& operator=(const Region& other) { return Copy(other, *this), *this; }
    ~Region() { Clear(); }

    // The destination may be one of the operands.
    static void Union(Region& destination, const Region& a, const Region& b);
    static void Intersect(Region& destination, const Region& a, const Region& b);
    static void Subtract(Region& destination, const Region& a, const Region& b);
    static void Copy(const Region& source, Region& destination);
    static void TakeOver(Region& destination, Region& source);  // leaves the source empty

    void SetRect(const TRect& rect);
    void Offset(int32_t dx, int32_t dy);
    bool ContainsPoint(int32_t x, int32_t y) const;
    enum Test : int32_t { kInside = 0, kOutside = 1, kPartly = 2 };
    int32_t TestRect(const TRect& rect) const;
    void UpdateBounds();
    void FreeNodes();  // keeps the bounds
    void Clear();      // the same, and the count is 0

    bool IsEmpty() const { return mLeft >= mRight || mTop >= mBottom; }
    TRect GetBounds() const;

    // Calls visit (const TRect&) for every rectangle, from top to bottom and left to right.
    template <class Visit>
    void ForEachRect(Visit visit) const;

    RectNode* mpFirst = nullptr;
    RectNode* mpLast = nullptr;
    int32_t mCount = 0;
    int32_t mLeft = 0, mTop = 0, mRight = 0, mBottom = 0;
};

}  // namespace ZA::GP

void AcquireRegionPool();
void ReleaseRegionPool();
