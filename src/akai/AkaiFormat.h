#pragma once

#include <optional>
#include <span>

#include "akai/AkaiRecords.h"

// How the bytes of a sampler's disk are laid out. Numbers are little-endian; none of them is trusted.
namespace AkaiFormat {

using Bytes = std::span<const uint8_t>;

constexpr int32_t kBlockSize = 8192;
constexpr int32_t kPartitionTableBlock = 2;
constexpr int32_t kHeaderBlocks = 3;  // at the start of a partition: its volumes, and which block follows which

struct VolumeEntry {
    std::string name;
    bool isExtended;         // of the later generation of samplers, whose directories and records are longer
    int32_t directoryBlock;  // block numbers count from the partition's start

    int32_t GetDirectorySize() const { return (isExtended ? 510 : 126) * 24; }
};

struct AkaiDirEntry {
    std::string name;
    bool isSample;  // else a program
    bool isExtended;
    int32_t size;
    int32_t startBlock;

    int32_t GetRecordSize() const { return isExtended ? 192 : 150; }  // of a program, a keygroup, a sample's header
};

// Takes the whole block.
std::vector<int32_t> ParsePartitionSizes(Bytes block);
// These take the header of a partition. The second tells for each block which one goes on with its file.
std::vector<VolumeEntry> ParseVolumes(Bytes header);
std::vector<int32_t> ParseNextBlocks(Bytes header);
// As many entries as are there.
std::vector<AkaiDirEntry> ParseDirectory(Bytes directory);
// Takes the first block of the file or more. Start and end come out inside the file.
AkaiResult ParseSampleHeader(Bytes block, const AkaiDirEntry& entry, AkaiSampleHeader& header);

// Takes all blocks of the file, one at least.
AkaiResult ParseProgram(Bytes blocks, const AkaiDirEntry& entry, AkaiProgramHeader& header,
                        std::vector<AkaiKeyGroupRecord>& keyGroups);

}  // namespace AkaiFormat
