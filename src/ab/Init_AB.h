#pragma once
#include <cstdint>

inline constexpr uint32_t kAudioBridgeVersion = 0x01030002;

// Doesn't return when the versions differ; false when the signal library doesn't start.
bool InitAudioBridgeLibrary(uint32_t version, uint32_t configuration);
void ShutdownAudioBridgeLibrary();
