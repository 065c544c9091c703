#pragma once
#include <cstdint>
#include <string>

inline constexpr uint32_t kLibraryBuild = 0x01040002;
inline constexpr uint32_t kLibraryConfiguration = 0x00060031;

// False when a step fails; what was done is undone then.
bool InitGeneralLibrary(uint32_t build = kLibraryBuild, uint32_t configuration = kLibraryConfiguration);
bool ShutdownGeneralLibrary();

// Every library calls it first, with the numbers that it was compiled against. Doesn't return when they differ.
void CheckLibraryBuild(uint32_t build, uint32_t configuration);

void ReserveEmergencyMemory(int32_t kilobytes);  // to live through one failed allocation
int32_t ReleaseEmergencyMemory();                // 1 when there was a reserve

struct SystemInfo {
    int32_t mSystemClass = 0;
    int32_t mMajorVersion = 0;
    int32_t mMinorVersion = 0;
    int32_t mLanguage = 5;  // 0 English, 1 French, 2 German, 3 Japanese, 4 Spanish, 5 any other
    int32_t mProcessorClass = 0;
    int32_t mProcessorRevision = 0;
    int32_t mNumProcessors = 0;
    uint32_t mFeatures = 0;      // CpuFeature
    uint32_t mMoreFeatures = 0;  // MoreCpuFeature
    std::string mProcessorName;
};
enum CpuFeature : uint32_t { kMmx = 1, kSse = 2, k3DNow = 4, kSse2 = 8, kSse3 = 16 };
enum MoreCpuFeature : uint32_t { kHyperThreading = 1, k64Bit = 2, kNoExecute = 4 };

bool ReadSystemInfo();
const SystemInfo& GetSystemInfo();
void ReadCpuFeatures(uint32_t& features, uint32_t& moreFeatures, std::string& name);
void BeepDefault();
inline void SystemBeep() { BeepDefault(); }
