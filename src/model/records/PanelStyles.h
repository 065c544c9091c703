#pragma once

#include <cstdint>

// What CtrlViewData::GetStyle means for each kind of control. Files hold these numbers.

namespace FaderStyle {
enum Id : int32_t { kKnob = 0, kFader = 0x10000 };
}

// Of switches, lists, Receives and snapshot menus.
namespace SwitchStyle {
enum Id : int32_t { kButtons = 0, kMenu = 0x10000, kList = 0x20000, kSpin = 0x40000 };
}

// Of macros and core cells.
namespace FrameStyle {
enum Id : int32_t { kLineFrame = 0, kNoFrame = 0x10000, k3DFrame = 0x20000 };
}

namespace TextStyle {
enum Id : int32_t { kLeft = 0, kCentred = 0x10000, kRight = 0x20000 };
}
