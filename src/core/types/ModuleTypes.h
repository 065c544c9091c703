#pragma once
#include <span>
#include <vector>

#include "core/types/Properties.h"

namespace ZA::SD {

enum PinRole : int32_t { kOrdinary, kInputPin, kOutputPin };  // also the three areas of a board

// What isn't kShown has no box: it appears as a text at the pins that it is wired to.
enum ModuleKind : int32_t { kShown, kQuickBusKind, kPickupKind, kQuickConstKind };

namespace IM {

// Files hold these numbers. Those that compute are their operations' too.
enum TypeId : int32_t {
    kConst = 1,
    kAdd,
    kSubtract,
    kMultiply,
    kDivide,
    kModulo,
    kNegate,
    kAbsolute,
    kMinimum,
    kMaximum,
    kSquareRoot,
    kExp,
    kLog,
    kAnd,
    kOr,
    kXor,
    kNot,
    kShiftLeft,
    kShiftRight,
    kCompare,
    kSelect,
    kRouter,
    kMerge,
    kLatch,
    kUnitDelay,
    kArray,
    kRead,
    kWrite,
    kMacro,
    kIn,
    kOut,
    kArrayIn,
    kArrayOut,
    kQuickBus,
    kQuickConst,
    kBusPickup,
    kMemberPickup,
};

enum Icon : int32_t {
    kNoIcon,
    kSelectIcon,
    kRouterIcon,
    kMergeIcon,
    kLatchIcon,
    kUnitDelayIcon,
    kArrayIcon,
    kReadIcon,
    kWriteIcon,
    kInIcon,
    kOutIcon,
    kArrayInIcon,
    kArrayOutIcon,
};

struct PinType {
    enum Signal { kOwn, kInteger, kFloat, kAnyArray, kTable, kBus };  // kOwn: as the module's properties say

    const char* name;
    const char* info;
    Signal signal = kOwn;
};

struct ModuleType {
    TypeId id;
    const char* name;
    const char* group = nullptr;  // its submenu
    const char* text = "";        // on the box, when it has no icon
    Icon icon = kNoIcon;
    const char* info = "";
    std::vector<PinType> inputs = {};
    std::vector<PinType> outputs = {};
    PropertyMask properties = 0;
    PropertyMask fixedProperties = 0;  // stored, and not shown: they are settled when the module is made
    PinRole role = kOrdinary;
    ModuleKind kind = kShown;
};

std::span<const ModuleType> GetModuleTypes();  // in the order of the menus
const ModuleType* FindModuleType(int32_t id);

}  // namespace IM
}  // namespace ZA::SD
