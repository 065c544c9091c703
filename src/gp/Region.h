#pragma once
#include <cstdint>

#include "tools/TRect.h"

namespace ZA::GP {

// An area made of rectangles, kept in horizontal bands; right and bottom edges are outside. A region that is a single
// rectangle may have no nodes, only bounds.
class Region {
public:
    struct RectNode {
        RectNode* previous;
        RectNode* next;
        TRect rect;
    };

    Region() = default;
    explicit Region(const TRect& rect) : mBounds(rect) {}
    Region(const Region& other) { Copy(other, *this); }
    Region& operator=(const Region& other) {
        Copy(other, *this);
        return *this;
    }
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
    void FreeNodes();  // neither this nor Clear changes the bounds
    void Clear();
    void SetEmpty() { SetRect({}); }

    bool IsEmpty() const { return mBounds.IsEmpty(); }
    bool IsSingleRect() const { return !IsEmpty() && mpFirst == mpLast; }
    const TRect& GetBounds() const { return mBounds; }

    // Calls visit (const TRect&) for every rectangle, from top to bottom and left to right.
    template <class Visit>
    void ForEachRect(Visit visit) const {
        if (IsSingleRect()) visit(mBounds);
        if (IsEmpty() || IsSingleRect()) return;
        for (const RectNode* node = mpFirst; node; node = node->next) visit(node->rect);
    }

    RectNode* mpFirst = nullptr;
    RectNode* mpLast = nullptr;
    int32_t mCount = 0;
    TRect mBounds;

private:
    class Bands;
    using BandOperation = void (*)(Bands& result, const RectNode* a, const RectNode* b, int32_t top, int32_t bottom);
    static void Sweep(Region& destination, const Region& a, const Region& b, BandOperation operation, bool keepA,
                      bool keepB);
    void Append(const TRect& rect);
    void RemoveLast();
};

}  // namespace ZA::GP

// The pool of rectangles that all regions share; counted.
void AcquireRegionPool();
void ReleaseRegionPool();
