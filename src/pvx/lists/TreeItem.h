#pragma once
#include <memory>
#include <string>
#include <vector>

namespace ZA::PVX {

// An entry of a tree; its parent owns it.
class TreeItem {
public:
    TreeItem(const std::string& itemText, void* data, TreeItem* itemParent)
        : text(itemText), userData(data), parent(itemParent), depth(itemParent ? itemParent->depth + 1 : 0) {}
    TreeItem(const TreeItem&) = delete;
    TreeItem& operator=(const TreeItem&) = delete;

    std::string text;
    void* userData;  // not owned
    TreeItem* parent;
    int32_t depth;
    int32_t frame = -1;      // of the icon picture; -1 shows a "+"
    int32_t openFrame = -1;  // while its children show
    std::vector<std::unique_ptr<TreeItem>> children;
    bool isExpanded = false;
    bool isSelected = false;
    bool isMarked = false;
    bool opensWhenSelected = false;
};

}  // namespace ZA::PVX
