#pragma once

#include <optional>
#include <span>

#include "akai/AkaiRecords.h"

// How the bytes of a sampler's disk are laid out. Numbers are little-endian; none of them is trusted.
namespace AkaiFormat {

using Bytes = std::span<const uint8_t>;

constexpr int32_t kBlockSize = 8192;
constexpr int32_t kPartitionTableBlock = 2;

constexpr int32_t CountBlocks(int32_t bytes) { return (bytes + kBlockSize - 1) / kBlockSize; }

struct VolumeEntry {
    std::string name;
    int32_t directoryBlock;  // block numbers count from the partition's start
};

struct AkaiDirEntry {
    std::string name;
    bool isSample;    // else a program
    bool isExtended;  // of the later generation of samplers, whose records are longer
    int32_t size;
    int32_t startBlock;

    int32_t GetEndBlock() const { return startBlock + CountBlocks(size); }
    int32_t GetSampleHeaderSize() const { return isExtended ? 180 : 150; }
};

// Each of these takes one whole block.
std::vector<int32_t> ParsePartitionSizes(Bytes block);
std::vector<VolumeEntry> ParseVolumes(Bytes block);
std::vector<AkaiDirEntry> ParseDirectory(Bytes block);
// Start and end come out inside the file.
AkaiResult ParseSampleHeader(Bytes block, const AkaiDirEntry& entry, AkaiSampleHeader& header);

// Takes all blocks of the file, one at least.
AkaiResult ParseProgram(Bytes blocks, const AkaiDirEntry& entry, AkaiProgramHeader& header,
                        std::vector<AkaiKeyGroupRecord>& keyGroups);

}  // namespace AkaiFormat
