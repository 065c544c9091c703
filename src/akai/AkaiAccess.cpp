#include "akai/AkaiAccess.h"

#include <algorithm>
#include <memory>

#include "akai/AkaiDiskAccess.h"
#include "akai/AkaiFormat.h"

using AkaiFormat::AkaiDirEntry;
using AkaiFormat::kBlockSize;

class AkaiAccess {
public:
    struct Extent {  // of a partition, in blocks
        int32_t start;
        int32_t size;
    };
    struct Volume : AkaiFormat::VolumeEntry {
        Extent partition;
        std::vector<AkaiDirEntry> samples, programs;
    };
    using Files = std::vector<AkaiDirEntry> Volume::*;

    // Offsets count from the partition's start; what lies beyond its end can't be read.
    bool Read(Extent partition, int64_t offset, void* data, int64_t size) {
        return offset + size <= int64_t{partition.size} * kBlockSize &&
               disk.ReadBytes(data, size, int64_t{partition.start} * kBlockSize + offset);
    }
    bool AppendBlock(Extent partition, int32_t block, std::vector<uint8_t>& bytes) {
        bytes.resize(bytes.size() + kBlockSize);
        return Read(partition, int64_t{block} * kBlockSize, &bytes[bytes.size() - kBlockSize], kBlockSize);
    }

    AkaiResult ScanPartitions();
    void ReadDirectory(Volume& volume);
    bool ReadProgramBlocks(const Volume& volume, const AkaiDirEntry& entry, std::vector<uint8_t>& bytes);

    AkaiDiskAccess disk;
    std::string scannedDrive;
    std::vector<std::vector<Volume>> partitions;
};

AkaiResult AkaiAccess::ScanPartitions() {
    if (disk.GetSelectedPath().empty()) return kAkaiNoDrive;
    if (scannedDrive != disk.GetSelectedPath()) partitions.clear();
    scannedDrive = disk.GetSelectedPath();
    if (!partitions.empty()) return kAkaiOk;
    std::vector<uint8_t> table;
    if (!AppendBlock({0, INT32_MAX}, AkaiFormat::kPartitionTableBlock, table)) return kAkaiNoPartitionTable;
    Extent extent = {0, 0};
    for (const int32_t size : AkaiFormat::ParsePartitionSizes(table)) {
        extent = {extent.start + extent.size, size};
        std::vector<uint8_t> block;
        if (!AppendBlock(extent, 0, block)) continue;
        partitions.emplace_back();
        for (const auto& entry : AkaiFormat::ParseVolumes(block)) partitions.back().push_back({entry, extent, {}, {}});
    }
    return kAkaiOk;
}

void AkaiAccess::ReadDirectory(Volume& volume) {
    std::vector<uint8_t> block;
    if (!volume.samples.empty() || !volume.programs.empty()) return;
    if (!AppendBlock(volume.partition, volume.directoryBlock, block)) return;
    for (const AkaiDirEntry& entry : AkaiFormat::ParseDirectory(block))
        (entry.isSample ? volume.samples : volume.programs).push_back(entry);
}

// A program that grew after it was first saved runs into another file, and goes on in the next block that is free.
bool AkaiAccess::ReadProgramBlocks(const Volume& volume, const AkaiDirEntry& entry, std::vector<uint8_t>& bytes) {
    const auto anyFile = [&](auto test) {
        return std::ranges::any_of(volume.samples, test) || std::ranges::any_of(volume.programs, test);
    };
    int32_t block = entry.startBlock;
    const auto beginsThere = [&](const AkaiDirEntry& file) { return file.startBlock == block; };
    const auto liesThere = [&](const AkaiDirEntry& file) {
        return file.startBlock <= block && block < file.GetEndBlock();
    };
    for (int32_t i = 0; i < AkaiFormat::CountBlocks(entry.size); ++i, ++block) {
        if (i > 0 && anyFile(beginsThere)) {
            while (block < volume.partition.size && anyFile(liesThere)) ++block;
        }
        if (!AppendBlock(volume.partition, block, bytes)) return false;
    }
    return !bytes.empty();
}

namespace {

using Volume = AkaiAccess::Volume;

std::unique_ptr<AkaiAccess> sAccess;

bool IsIndexOf(const auto& list, int32_t index) { return index >= 0 && index < std::ssize(list); }

AkaiResult NeedDrive() { return sAccess ? sAccess->ScanPartitions() : kAkaiNoDrive; }

// Runs an operation on a volume whose directory is read.
AkaiResult WithVolume(const AkaiLocation& at, auto operation) {
    if (const AkaiResult result = NeedDrive()) return result;
    auto& partitions = sAccess->partitions;
    if (!IsIndexOf(partitions, at.partition) || !IsIndexOf(partitions[at.partition], at.volume)) return kAkaiOutOfRange;
    Volume& volume = partitions[at.partition][at.volume];
    sAccess->ReadDirectory(volume);
    return operation(volume);
}

const AkaiDirEntry* FindFile(const std::vector<AkaiDirEntry>& files, const std::string& name) {
    const auto found = std::ranges::find(files, name, &AkaiDirEntry::name);
    return found == files.end() ? nullptr : &*found;
}

AkaiResult GetFileName(const AkaiLocation& location, AkaiAccess::Files files, int32_t index, std::string& name) {
    return WithVolume(location, [&](const Volume& volume) {
        if (!IsIndexOf(volume.*files, index)) return kAkaiOutOfRange;
        name = (volume.*files)[index].name;
        return kAkaiOk;
    });
}

AkaiResult ReadSample(const AkaiLocation& location, const std::string& name, AkaiSampleHeader& header,
                      std::vector<int16_t>* words) {
    return WithVolume(location, [&](const Volume& volume) {
        const AkaiDirEntry* entry = FindFile(volume.samples, name);
        if (!entry) return volume.samples.empty() && volume.programs.empty() ? kAkaiBadSample : kAkaiNotFound;
        std::vector<uint8_t> block;
        if (!sAccess->AppendBlock(volume.partition, entry->startBlock, block)) return kAkaiBadSample;
        if (const AkaiResult result = AkaiFormat::ParseSampleHeader(block, *entry, header)) return result;
        static_cast<AkaiLocation&>(header) = location;
        if (!words) return kAkaiOk;
        words->resize(header.length);
        const int64_t offset =
            int64_t{entry->startBlock} * kBlockSize + entry->GetSampleHeaderSize() + 2 * header.start;
        return sAccess->Read(volume.partition, offset, words->data(), 2 * header.length) ? kAkaiOk : kAkaiBadSample;
    });
}

}  // namespace

AkaiAccess* CreateAkaiAccess() {
    if (!sAccess) sAccess = std::make_unique<AkaiAccess>();
    return sAccess.get();
}

void DestroyAkaiAccess() { sAccess.reset(); }

AkaiResult ALGetDriveCount(int32_t& count) {
    count = 0;
    if (!sAccess) return kAkaiNoDrive;
    sAccess->disk.ScanDrives();
    count = static_cast<int32_t>(sAccess->disk.GetDrives().size());
    return kAkaiOk;
}

AkaiResult ALGetDriveInfo(int32_t index, AkaiDriveInfo& info) {
    if (!sAccess) return kAkaiNoDrive;
    if (!IsIndexOf(sAccess->disk.GetDrives(), index)) return kAkaiOutOfRange;
    info = sAccess->disk.GetDrives()[index];
    return kAkaiOk;
}

AkaiResult ALSelectDrive(int32_t index) {
    if (!sAccess) return kAkaiNoDrive;
    if (!IsIndexOf(sAccess->disk.GetDrives(), index)) return kAkaiOutOfRange;
    sAccess->disk.Select(index);
    return kAkaiOk;
}

bool ALIsAkaiMedia() { return sAccess && sAccess->disk.IsAkaiMedia(); }

void ALReleasePartitions() {
    if (!sAccess) return;
    sAccess->partitions.clear();
    sAccess->disk.Close();
}

AkaiResult ALGetPartitionCount(int32_t& count) {
    if (const AkaiResult result = NeedDrive()) return result;
    count = static_cast<int32_t>(sAccess->partitions.size());
    return kAkaiOk;
}

AkaiResult ALGetVolumeCount(int32_t partition, int32_t& count) {
    if (const AkaiResult result = NeedDrive()) return result;
    if (!IsIndexOf(sAccess->partitions, partition)) return kAkaiOutOfRange;
    count = static_cast<int32_t>(sAccess->partitions[partition].size());
    return kAkaiOk;
}

AkaiResult ALGetVolumeInfo(int32_t partition, int32_t volume, AkaiVolumeInfo& info) {
    const AkaiLocation location = {partition, volume};
    return WithVolume(location, [&](const Volume& found) {
        info = {location, found.name, static_cast<int32_t>(found.samples.size()),
                static_cast<int32_t>(found.programs.size())};
        for (const auto* files : {&found.samples, &found.programs}) {
            for (const AkaiDirEntry& file : *files) info.totalSize += file.size;
        }
        return kAkaiOk;
    });
}

AkaiResult ALGetSampleName(const AkaiLocation& location, int32_t index, std::string& name) {
    return GetFileName(location, &Volume::samples, index, name);
}

AkaiResult ALFindSample(const AkaiLocation& location, const std::string& name, int32_t& index) {
    return WithVolume(location, [&](const Volume& volume) {
        const AkaiDirEntry* entry = FindFile(volume.samples, name);
        if (!entry) return kAkaiNotFound;
        index = static_cast<int32_t>(entry - volume.samples.data());
        return kAkaiOk;
    });
}

AkaiResult ALGetSample(const AkaiLocation& location, const std::string& name, AkaiSampleHeader& header) {
    return ReadSample(location, name, header, nullptr);
}

AkaiResult ALLoadSample(const AkaiSampleHeader& header, std::vector<int16_t>& words) {
    try {
        AkaiSampleHeader present;
        return ReadSample(header, header.name, present, &words);
    } catch (const std::bad_alloc&) {
        return kAkaiNoMemory;
    }
}

AkaiResult ALGetStereoPartner(const AkaiLocation& location, const std::string& name, std::string& base,
                              std::string& partner) {
    base.clear();
    partner.clear();
    if (name.size() < 3 || !(name.ends_with("-L") || name.ends_with("-R"))) return kAkaiOk;
    return WithVolume(location, [&](const Volume& volume) {
        const std::string stem = name.substr(0, name.size() - 2);
        const std::string other = stem + (name.back() == 'L' ? "-R" : "-L");
        if (FindFile(volume.samples, name) && FindFile(volume.samples, other) && !FindFile(volume.samples, stem)) {
            base = stem;
            partner = other;
        }
        return kAkaiOk;
    });
}

AkaiResult ALGetProgramName(const AkaiLocation& location, int32_t index, std::string& name) {
    return GetFileName(location, &Volume::programs, index, name);
}

AkaiResult ALGetProgramWKeyGroups(const AkaiLocation& location, const std::string& name, AkaiProgramHeader& header,
                                  std::vector<AkaiKeyGroupRecord>& keyGroups) {
    return WithVolume(location, [&](const Volume& volume) {
        const AkaiDirEntry* entry = FindFile(volume.programs, name);
        std::vector<uint8_t> blocks;
        if (!entry || !sAccess->ReadProgramBlocks(volume, *entry, blocks)) return kAkaiBadProgram;
        static_cast<AkaiLocation&>(header) = location;
        return AkaiFormat::ParseProgram(blocks, *entry, header, keyGroups);
    });
}
