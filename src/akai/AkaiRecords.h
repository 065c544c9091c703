#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What the disk reader hands out. Names are converted from the sampler's character set and have no trailing blanks.

enum AkaiResult : int32_t {
    kAkaiNoMedia = -2,
    kAkaiOk = 0,
    kAkaiOutOfRange = 5,
    kAkaiNotFound = 6,
    kAkaiMissingKeyGroup = 7,
    kAkaiNoDrive = 8,
    kAkaiNoPartitionTable = 9,
    kAkaiBadSample = 13,
    kAkaiBadProgram = 14,
    kAkaiNoMemory = 15,
};

struct AkaiDriveInfo {
    std::string vendor, product, revision;
    bool isHardDisk = false;
    bool isForbidden = false;  // the user has no permission to read it
    char letter = 0;
    std::string path;  // native
};

struct AkaiLocation {
    int32_t partition = 0;
    int32_t volume = 0;
};

struct AkaiVolumeInfo : AkaiLocation {
    std::string name;
    int32_t numSamples = 0;
    int32_t numPrograms = 0;
    int64_t totalSize = 0;  // of those, in bytes
};

enum class AkaiPlayMode : uint8_t { kAsSample, kLoopInRelease, kLoopUntilRelease, kNoLoop, kPlayToEnd };

struct AkaiSampleHeader : AkaiLocation {
    std::string name;  // in the directory
    uint8_t recordedKey = 60;
    int32_t length = 0;  // words from start to end, at least one
    int32_t start = 0;
    int32_t end = 0;
    AkaiPlayMode playMode = AkaiPlayMode::kAsSample;  // which says nothing here
    uint32_t loopStart = 0;                           // counted from the start
    uint32_t loopLength = 0;
    uint32_t sampleRate = 0;
    uint32_t nominalRate = 44100;  // at which the sampler plays it; the tuning makes up for the difference
    double tuning = 0;             // in semitones, as all tunings
};

struct AkaiZoneRecord {
    std::string sampleName;
    uint8_t lowVelocity = 0;
    uint8_t highVelocity = 0;  // 0: the zone is switched off
    double tuning = 0;
    int8_t pan = 0;  // -50 to 50
    AkaiPlayMode playMode = AkaiPlayMode::kAsSample;
    bool hasConstantPitch = false;
};

struct AkaiKeyGroupRecord {
    static constexpr size_t kMaxZones = 4;

    uint8_t lowKey = 0;
    uint8_t highKey = 0;
    double tuning = 0;
    std::vector<AkaiZoneRecord> zones;  // those that name a sample
};

struct AkaiProgramHeader : AkaiLocation {
    std::string name;
    int32_t numKeyGroups = 0;
};
