#pragma once
#include <memory>

#include "uia/display/Display.h"

namespace platform {

// The user's desktop. Throws std::runtime_error, with a text for the user, when there is none.
std::unique_ptr<Display> MakeSdlDisplay();

}  // namespace platform
