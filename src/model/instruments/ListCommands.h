#pragma once

#include <algorithm>
#include <vector>

// A pointer that a command puts into a list or takes out of it. Undo finds the place again, also when the same
// pointer is in the list more than once.
template <class T>
struct ListedItem {
    std::vector<T*>* list;
    T* item;
    size_t index;

    void Insert() { list->insert(list->begin() + std::min(index, list->size()), item); }
    // False when it isn't there; then there is nothing to put back either.
    bool Remove() {
        if (index >= list->size() || (*list)[index] != item)
            index = std::find(list->begin(), list->end(), item) - list->begin();
        if (index == list->size()) return false;
        list->erase(list->begin() + index);
        return true;
    }
    void PointAtFirst() { index = std::find(list->begin(), list->end(), item) - list->begin(); }
};
