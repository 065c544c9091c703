#pragma once

// What the window layer hands out. The framework keeps these pointers and never looks inside.
namespace platform {
class SystemWindow;
class SystemMenu;
struct Cursor;
}  // namespace platform

namespace ZA::UIA {

using WindowHandle = platform::SystemWindow*;
using MenuHandle = platform::SystemMenu*;
using CursorHandle = const platform::Cursor*;

}  // namespace ZA::UIA
