#pragma once

#include <memory_resource>

namespace platform {

// Memory for short-lived work on many megabytes. Large blocks lie in large pages where the system has them: touching
// thousands of small ones for the first time can cost more than the work.
std::pmr::memory_resource* GetLargePageMemory();

}  // namespace platform
