#pragma once

#include <cstdint>

inline constexpr uint32_t kDspLibraryVersion = 0x70002;
inline constexpr uint32_t kDspLibraryConfiguration = 0x60031;

// Ends the process when the caller was compiled against another library, or when the library runs already.
bool InitDspLibrary(uint32_t version = kDspLibraryVersion, uint32_t configuration = kDspLibraryConfiguration);
void ShutdownDspLibrary();
void CheckDspLibraryVersion(uint32_t version, uint32_t configuration);
