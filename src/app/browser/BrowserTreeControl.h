#pragma once

#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "app/browser/BrowserTreeItemData.h"
#include "pvx/lists/TreeControl.h"

// The browser's tree. It finds items by their path, and remembers for each root where the user has been. Its listeners
// fill an item when they hear kItemExpanded; that comes without a mouse event when a path leads through the item.
class BrowserTreeControl : public ZA::PVX::TreeControl {
public:
    using Item = ZA::PVX::TreeItem;
    using Path = std::vector<std::string>;  // the texts from a top-level item down; a drive goes by its letter

    // ---- Items
    Item* AddEntry(Item* parent, const std::string& text, const BrowserTreeItemData& data, bool sorted);
    void DeleteChildren(Item* item) override;
    void DeleteEntry(Item* item);
    void ClearTree() { DeleteChildren(GetRoot()); }
    bool IsRoot(const Item* item) const { return !item->parent; }
    const BrowserTreeItemData& GetData(const Item* item) const { return mData.at(item); }
    std::string GetFilePath(const Item* item) const;  // that of a folder ends in a backslash
    Path GetPath(const Item* item) const;
    Item* FindItemByPath(const Path& path);  // or the deepest on its way that is still there; null when none is
    void EnsureVisible(Item* item, bool withChildren);

    // ---- Histories, each under the name of its root
    void SetHistorySlot(const std::string& root) { mSlot = root; }
    void RemoveHistorySlot(const std::string& root) { mHistories.erase(root); }
    void PushHistory(const std::string& root, const Path& path);
    Path GetCurrentPath(const std::string& root) const;  // empty while it has no history
    void RecordItem(const Item* item) { PushHistory(mSlot, GetPath(item)); }
    bool IsAtOldest() { return mHistories[mSlot].position == 0; }
    bool IsAtNewest() { return mHistories[mSlot].position + 1 >= mHistories[mSlot].paths.size(); }
    void GoOldest(const std::string& root) { mHistories[root].position = 0; }
    // These answer the item that they lead to, or null.
    Item* GoCurrent() { return FindItemByPath(GetCurrentPath(mSlot)); }
    Item* GoBack();
    Item* GoForward();

private:
    struct History {
        std::vector<Path> paths;  // oldest first
        size_t position = 0;
    };

    const std::string& GetPathElement(const Item* item) const;
    void ForgetData(const Item& item);

    std::unordered_map<const Item*, BrowserTreeItemData> mData;
    std::map<std::string, History> mHistories;
    std::string mSlot;
};
