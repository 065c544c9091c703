#pragma once

#include <compare>
#include <vector>

#include "model/Forward.h"

// What is selected in structures and on panels, the module that the properties window shows, and the current
// instrument. The history notes this before every step: undo selects again what the step has deselected, and redo
// likewise.
class DocumentSelection {
public:
    explicit DocumentSelection(const TSModul& root);
    void SelectAgain(TSModul& root) const;
    bool operator==(const DocumentSelection& other) const { return mItems == other.mItems; }

private:
    struct Item {
        int32_t moduleId, input;  // the wire there, or kModule
        auto operator<=>(const Item&) const = default;
    };
    static constexpr int32_t kModule = -1;
    void SelectItems(TSModul& root) const;

    std::vector<Item> mItems;  // in order
    int32_t mShownModuleId, mInstrumentId;
};
