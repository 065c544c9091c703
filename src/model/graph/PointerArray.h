/*
 * A thin layer over a vector of raw pointers, which are searched for by address from the front.
 * Inserting and removing shift what follows, so an index holds only until the next change.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

// Pointers in a meaningful order; what they point to belongs to others. Commands insert and remove by index.
template <class T>
class PointerArray {
public:
    virtual ~PointerArray() = default;

    int32_t Count() const { return static_cast<int32_t>(mItems.size()); }
    T* operator[](int32_t i) const { return mItems[i]; }
    // The caller keeps index between 0 and Count(), where Count() appends.
    void InsertAt(T* item, int32_t index) { mItems.insert(mItems.begin() + index, item); }
    void Append(T* item) { mItems.push_back(item); }
    T* RemoveAt(int32_t index) {
        T* item = mItems[index];
        mItems.erase(mItems.begin() + index);
        return item;
    }
    // Gives -1 if the item is absent, and the first place if it is there twice.
    int32_t Find(const T* item) const {
        auto it = std::find(mItems.begin(), mItems.end(), item);
        return it == mItems.end() ? -1 : static_cast<int32_t>(it - mItems.begin());
    }
    bool Contains(const T* item) const { return Find(item) >= 0; }
    bool Remove(const T* item) {
        // One occurrence goes at a time: A, B, A without A leaves B, A.
        int32_t i = Find(item);
        if (i >= 0) RemoveAt(i);
        return i >= 0;
    }
    void Clear() { mItems.clear(); }
    void Reserve(int32_t n) { mItems.reserve(n); }
    auto begin() const { return mItems.begin(); }
    auto end() const { return mItems.end(); }

private:
    std::vector<T*> mItems;
};
