#pragma once
#include <string>

namespace platform {

// Starts a program with a file to open and doesn't wait for it. Both are paths as the program names them. False when
// it can't be started.
bool StartProgram(const std::string& program, const std::string& file);

// A folder for this process alone, gone at its end; as the program names it, with its backslash. Empty when there is
// none to be had.
const std::string& GetPrivateTempFolder();

}  // namespace platform
