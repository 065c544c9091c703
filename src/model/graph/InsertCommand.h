#pragma once

#include <cstdint>

// The commands of the insert menu, which the document builds itself. The views know them as Command.
namespace InsertCommand {

constexpr int32_t kOpenMacro = 1325, kOpenInstrument = 1326, kOpenCoreCell = 1330;
constexpr int32_t kFirstModule = 5000;  // plus the type

}  // namespace InsertCommand
