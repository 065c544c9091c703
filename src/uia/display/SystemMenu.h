#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace platform {

// The items of a menu bar or a menu. A submenu belongs to its item.
class SystemMenu {
public:
    struct Item {
        std::string text;  // "&Save\tCtrl+S": mnemonic, then the shortcut behind a tab
        int32_t id = 0;
        uint32_t data = 0;
        bool disabled = false;
        bool checked = false;
        bool newColumn = false;
        bool separator = false;
        bool listsDocument = false;  // put there by the layer
        std::unique_ptr<SystemMenu> submenu;

        bool IsCommand() const { return !separator && !submenu; }
    };

    // Its own items first, then submenus in their order.
    Item* Find(int32_t id) {
        for (Item& item : items) {
            if (item.IsCommand() && item.id == id) return &item;
        }
        for (Item& item : items) {
            if (item.submenu) {
                if (Item* found = item.submenu->Find(id)) return found;
            }
        }
        return nullptr;
    }

    std::vector<Item> items;
};

}  // namespace platform
