/*
 * Pairs each tree item with a record of its piece of the file path, so that items can be turned
 * into paths and paths back into items. Histories hold paths instead of items, which lets them
 * outlast items that are deleted and filled again; going back or forward looks the path up anew
 * and has listeners fill what is still closed. The records are kept by the item's address, so
 * entries have to be removed through the deleting methods here, or a record would outlive its
 * item.
 */
#include "app/browser/BrowserTreeControl.h"

#include <algorithm>

#include "pvx/base/ControlEvents.h"

using ZA::PVX::TreeItem;

// ---- Items

static BrowserIcon GetTreeIcon(BrowserTreeItemData::Kind kind) {
    switch (kind) {
        case BrowserTreeItemData::kFixedDrive: return kFixedDriveIcon;
        case BrowserTreeItemData::kRemovableDrive: return kRemovableDriveIcon;
        case BrowserTreeItemData::kNetworkDrive: return kNetworkDriveIcon;
        case BrowserTreeItemData::kCdDrive: return kCdDriveIcon;
        case BrowserTreeItemData::kSnapshotFile: return kSnapshotIcon;
        default: return kFolderIcon;
    }
}

TreeItem* BrowserTreeControl::AddEntry(Item* parent, const std::string& text, const BrowserTreeItemData& data,
                                       bool sorted) {
    Item* const item = AddItem(parent, text, nullptr, sorted);
    mData[item] = data;
    item->frame = GetTreeIcon(data.kind);
    // Only folders have a second picture for being open.
    item->openFrame = item->frame == kFolderIcon ? kOpenFolderIcon : item->frame;
    return item;
}

void BrowserTreeControl::ForgetData(const Item& item) {
    mData.erase(&item);
    for (const auto& child : item.children) ForgetData(*child);
}

void BrowserTreeControl::DeleteChildren(Item* item) {
    // The records go first, while the children can still be walked.
    for (const auto& child : item->children) ForgetData(*child);
    TreeControl::DeleteChildren(item);
}

void BrowserTreeControl::DeleteEntry(Item* item) {
    DeleteChildren(item);
    mData.erase(item);
    // The base class would otherwise keep pointers to the deleted item.
    if (mCurrentItem == item) mCurrentItem = nullptr;
    if (mDropTarget == item) mDropTarget = nullptr;
    // The parent owns the item, so this frees it and the item can't be used afterwards. The root
    // has no parent and mustn't come here.
    std::erase_if(item->parent->children, [item](const auto& child) { return child.get() == item; });
    Invalidate();
}

std::string BrowserTreeControl::GetFilePath(const Item* item) const {
    if (IsRoot(item)) return {};
    const BrowserTreeItemData& data = GetData(item);
    // Built from the top down: "C:", "Music" and a snapshot file "a" give "C:\Music\a", with no
    // backslash after the file.
    return GetFilePath(item->parent) + data.name + (data.IsFolderLike() ? "\\" : "");
}

const std::string& BrowserTreeControl::GetPathElement(const Item* item) const {
    return GetData(item).IsDrive() ? GetData(item).name : item->text;
}

BrowserTreeControl::Path BrowserTreeControl::GetPath(const Item* item) const {
    Path path;
    for (; !IsRoot(item); item = item->parent) path.insert(path.begin(), GetPathElement(item));
    return path;
}

TreeItem* BrowserTreeControl::FindItemByPath(const Path& path) {
    Item* item = GetRoot();
    for (const std::string& element : path) {
        if (!item->isExpanded) {
            ZA::PVX::TreeEventData record;
            record.item = item;
            // The listeners add the children during this call, so the search below already finds
            // them.
            Notify(ZA::PVX::kItemExpanded, &record);
            item->isExpanded = true;
        }
        const auto child = std::ranges::find_if(
            item->children, [&](const auto& candidate) { return GetPathElement(candidate.get()) == element; });
        // Stops at the last item found: if "Loops" is gone from "C:", "Music", "Loops", the answer
        // is "Music".
        if (child == item->children.end()) break;
        item = child->get();
    }
    return IsRoot(item) ? nullptr : item;
}

void BrowserTreeControl::EnsureVisible(Item* item, bool withChildren) {
    Invalidate();  // lays it out
    Item* const last = withChildren && !item->children.empty() ? item->children.back().get() : item;
    const int32_t hiddenRoot = GetLineHeight();
    // Item positions count the line of the hidden root, which the view doesn't show, so it is
    // subtracted.
    const int32_t top = GetItemRect(item).top - hiddenRoot, bottom = GetItemRect(last).bottom - hiddenRoot;
    if (top < 0 || bottom > GetViewRect().GetHeight()) ShowItem(item, false);
}

// ---- Histories

void BrowserTreeControl::PushHistory(const std::string& root, const Path& path) {
    constexpr size_t kMostOlder = 50;
    History& history = mHistories[root];
    // A new place cuts off those ahead: with A, B, C and the position at B, adding D leaves A, B,
    // D.
    if (!history.paths.empty()) history.paths.resize(history.position + 1);
    // At most 50 older places stay beside the new one, 51 in all; the oldest goes first.
    if (history.paths.size() > kMostOlder) history.paths.erase(history.paths.begin());
    history.paths.push_back(path);
    history.position = history.paths.size() - 1;
}

BrowserTreeControl::Path BrowserTreeControl::GetCurrentPath(const std::string& root) const {
    const auto found = mHistories.find(root);
    // A history can exist without paths, since asking for its position creates it.
    if (found == mHistories.end() || found->second.paths.empty()) return {};
    return found->second.paths[found->second.position];
}

TreeItem* BrowserTreeControl::GoBack() {
    // Also covers an empty history, and keeps the unsigned position from going below zero.
    if (IsAtOldest()) return nullptr;
    --mHistories[mSlot].position;
    return GoCurrent();
}

TreeItem* BrowserTreeControl::GoForward() {
    if (IsAtNewest()) return nullptr;
    ++mHistories[mSlot].position;
    return GoCurrent();
}
