#pragma once
#include <cstdint>

namespace ZA::SDE {

// What the board and its menus can be told.
struct EditorCommand {
    enum : int32_t {
        kFirstOwn = 14000,
        kProperties,
        kOwnerProperties,
        kParent,
        kParentWindow,
        kStructure,
        kStructureWindow,
        kLoadModule,
        kSaveAs,
        kCompactBoard,
        kConnectToClock = 14011,
        kConnectToRate,
        kDebugMode,
        kNewQuickConst = 14020,
        kNewQuickBus,
        kFirstQuickBus,
        kFirstInserted = 14200,  // the module types in the order of the menu, then the macro files
        kLastOwn = 15999,

        kCut = 30103,
        kCopy,
        kPaste,
        kDelete,
        kSelectAll,
    };
};

}  // namespace ZA::SDE
