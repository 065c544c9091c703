/*
 * Reads volumes, samples and programs from disks in the Akai format, with one AkaiAccess object
 * behind the AL functions. CreateAkaiAccess has to come first, then ALSelectDrive. The first query
 * after that scans the partitions, and the first look into a volume reads its directory; both are
 * kept until a query finds another drive selected or ALReleasePartitions drops them. Files are
 * found by partition, volume and name, and their blocks are followed through a table of
 * successors.
 */
#include "akai/AkaiAccess.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "akai/AkaiDiskAccess.h"
#include "akai/AkaiFormat.h"

using AkaiFormat::AkaiDirEntry;
using AkaiFormat::kBlockSize;

class AkaiAccess {
public:
    struct Volume : AkaiFormat::VolumeEntry {
        std::vector<AkaiDirEntry> samples, programs;
    };
    using Files = std::vector<AkaiDirEntry> Volume::*;
    struct Partition {
        int32_t start;  // on the disk, in blocks
        // For each block its successor in the file. Both count from the start of the partition,
        // not of the disk.
        std::vector<int32_t> nextBlocks;
        std::vector<Volume> volumes;
    };

    bool AppendBlocks(int32_t start, int32_t count, std::vector<uint8_t>& bytes);
    bool ReadFile(int32_t partition, int32_t start, int32_t size, std::vector<uint8_t>& bytes);
    AkaiResult ScanPartitions();
    void ReadDirectory(int32_t partition, Volume& volume);

    AkaiDiskAccess disk;
    std::string scannedDrive;
    std::vector<Partition> partitions;
};

bool AkaiAccess::AppendBlocks(int32_t start, int32_t count, std::vector<uint8_t>& bytes) {
    const size_t size = size_t{kBlockSize} * count;
    bytes.resize(bytes.size() + size);
    // Widened before multiplying, as a byte position on the disk may exceed 32 bits.
    return disk.ReadBytes(&bytes[bytes.size() - size], size, int64_t{start} * kBlockSize);
}

// Files lie scattered where others were deleted. Reads whole blocks, and fails where the chain is broken; what lies in
// front of that has been read.
bool AkaiAccess::ReadFile(int32_t partition, int32_t start, int32_t size, std::vector<uint8_t>& bytes) {
    const Partition& in = partitions[partition];
    std::vector<bool> seen(in.nextBlocks.size());
    // The size alone ends the walk: one byte more than kBlockSize takes two blocks, and the
    // successor of the last one is never tested. A size of 0 reads nothing and succeeds.
    for (int32_t block = start; size > 0; block = in.nextBlocks[block], size -= kBlockSize) {
        // A block seen before means a chain that runs in a circle; one in the header or past the
        // table can't belong to a file.
        if (block < AkaiFormat::kHeaderBlocks || block >= std::ssize(seen) || seen[block]) return false;
        if (!AppendBlocks(in.start + block, 1, bytes)) return false;
        seen[block] = true;
    }
    return true;
}

AkaiResult AkaiAccess::ScanPartitions() {
    if (disk.GetSelectedPath().empty()) return kAkaiNoDrive;
    if (scannedDrive != disk.GetSelectedPath()) partitions.clear();
    scannedDrive = disk.GetSelectedPath();
    if (!partitions.empty()) return kAkaiOk;
    std::vector<uint8_t> table;
    // No partitions are kept in this case, so the next call tries again.
    if (!AppendBlocks(AkaiFormat::kPartitionTableBlock, 1, table)) return kAkaiNoPartitionTable;
    // Partitions lie one behind the other: sizes 1000 and 500 put the second at block 1000 and a
    // third at 1500.
    int32_t start = 0;
    for (const int32_t size : AkaiFormat::ParsePartitionSizes(table)) {
        std::vector<uint8_t> header;
        if (size >= AkaiFormat::kHeaderBlocks && AppendBlocks(start, AkaiFormat::kHeaderBlocks, header)) {
            // A partition that can't be read gets no entry, so indices count the readable ones and
            // need not match the table.
            Partition& partition = partitions.emplace_back();
            partition.start = start;
            partition.nextBlocks = AkaiFormat::ParseNextBlocks(header);
            // Cuts the table to a small partition, so that ReadFile refuses blocks that lie behind
            // its end.
            if (size < std::ssize(partition.nextBlocks)) partition.nextBlocks.resize(size);
            for (const auto& entry : AkaiFormat::ParseVolumes(header)) partition.volumes.push_back({entry, {}, {}});
        }
        // Also for a partition that was skipped, or all behind it would be read from the wrong
        // place.
        start += size;
    }
    return kAkaiOk;
}

void AkaiAccess::ReadDirectory(int32_t partition, Volume& volume) {
    // Read already. A volume without files is read anew each time.
    if (!volume.samples.empty() || !volume.programs.empty()) return;
    std::vector<uint8_t> directory;
    // A broken chain is no error here: entries in front of the break are still listed.
    ReadFile(partition, volume.directoryBlock, volume.GetDirectorySize(), directory);
    // ReadFile gives whole blocks, and what follows the directory in the last one must not be
    // taken for entries.
    directory.resize(std::min<size_t>(directory.size(), volume.GetDirectorySize()));
    for (const AkaiDirEntry& entry : AkaiFormat::ParseDirectory(directory))
        (entry.isSample ? volume.samples : volume.programs).push_back(entry);
}

namespace {

using Volume = AkaiAccess::Volume;

// Owns the one instance. The pointer that CreateAkaiAccess hands out is dead after
// DestroyAkaiAccess.
std::unique_ptr<AkaiAccess> sAccess;

bool IsIndexOf(const auto& list, int32_t index) { return index >= 0 && index < std::ssize(list); }

AkaiResult NeedDrive() { return sAccess ? sAccess->ScanPartitions() : kAkaiNoDrive; }

// Runs an operation on a volume whose directory is read.
AkaiResult WithVolume(const AkaiLocation& at, auto operation) {
    if (const AkaiResult result = NeedDrive()) return result;
    if (!IsIndexOf(sAccess->partitions, at.partition)) return kAkaiOutOfRange;
    std::vector<Volume>& volumes = sAccess->partitions[at.partition].volumes;
    if (!IsIndexOf(volumes, at.volume)) return kAkaiOutOfRange;
    Volume& volume = volumes[at.volume];
    sAccess->ReadDirectory(at.partition, volume);
    return operation(volume);
}

const AkaiDirEntry* FindFile(const std::vector<AkaiDirEntry>& files, const std::string& name) {
    // Takes the first of equal names. The pointer goes stale when the list changes.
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

// Of the file's bytes, the first block will do for the header.
AkaiResult ReadSample(const AkaiLocation& location, const std::string& name, AkaiSampleHeader& header,
                      std::vector<int16_t>* words) {
    return WithVolume(location, [&](const Volume& volume) {
        const AkaiDirEntry* entry = FindFile(volume.samples, name);
        // In a volume without any files the answer is a bad sample, not a missing name.
        if (!entry) return volume.samples.empty() && volume.programs.empty() ? kAkaiBadSample : kAkaiNotFound;
        std::vector<uint8_t> bytes;
        // Without words, a size of 1 fetches just the first block. A file of size 0 gets one block
        // as well, so there is something to parse.
        const int32_t size = words ? std::max(entry->size, 1) : 1;
        if (!sAccess->ReadFile(location.partition, entry->startBlock, size, bytes)) return kAkaiBadSample;
        if (const AkaiResult result = AkaiFormat::ParseSampleHeader(bytes, *entry, header)) return result;
        static_cast<AkaiLocation&>(header) = location;
        if (!words) return kAkaiOk;
        words->resize(header.length);
        // start and length count words of 16 bits: a start of 100 skips 200 bytes behind the
        // file's record.
        std::memcpy(words->data(), &bytes[entry->GetRecordSize() + 2 * header.start], 2 * words->size());
        return kAkaiOk;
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
    // Looks for drives anew, so an index from an earlier count may now mean another drive.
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
    // The old partitions stay until ScanPartitions sees that the path is another.
    sAccess->disk.Select(index);
    return kAkaiOk;
}

bool ALIsAkaiMedia() { return sAccess && sAccess->disk.IsAkaiMedia(); }

void ALReleasePartitions() {
    if (!sAccess) return;
    // An empty list is what makes the next query scan again on the same drive, as is needed after
    // a change of disk.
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
    count = static_cast<int32_t>(sAccess->partitions[partition].volumes.size());
    return kAkaiOk;
}

AkaiResult ALGetVolumeInfo(int32_t partition, int32_t volume, AkaiVolumeInfo& info) {
    const AkaiLocation location = {partition, volume};
    return WithVolume(location, [&](const Volume& found) {
        // Replaces the whole record, so totalSize starts anew before the sizes are added.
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

AkaiResult ALGetSample(const AkaiLocation& location, const std::string& name, AkaiSampleHeader& header) {
    return ReadSample(location, name, header, nullptr);
}

AkaiResult ALLoadSample(const AkaiSampleHeader& header, std::vector<int16_t>& words) {
    try {
        // Only the place and name in the caller's header count; the rest is parsed afresh from the
        // disk into this one.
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
        // PIANO-L gives the base PIANO and the partner PIANO-R, but only if both halves exist and
        // no sample is called PIANO already. Otherwise both texts stay empty, and the result is
        // kAkaiOk all the same.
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
        // Size 0 has to be caught here, as ReadFile would succeed without giving a byte.
        if (!entry || entry->size == 0) return kAkaiBadProgram;
        if (!sAccess->ReadFile(location.partition, entry->startBlock, entry->size, blocks)) return kAkaiBadProgram;
        static_cast<AkaiLocation&>(header) = location;
        return AkaiFormat::ParseProgram(blocks, *entry, header, keyGroups);
    });
}
