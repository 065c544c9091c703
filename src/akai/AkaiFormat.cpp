/*
 * Turns raw blocks into records and never reads the disk itself. The way leads from the partition
 * sizes to a partition's volumes and block chain, then through a volume's directory to an entry,
 * and with that entry to a sample's header or a program's keygroups. The entry tells the record
 * size, so it must belong to the bytes passed with it. Fields are read at fixed offsets without a
 * check of the span, so callers must pass as many bytes as the layout needs. A list skips entries
 * with unreadable names, while a bad header yields an error.
 */
#include "akai/AkaiFormat.h"

#include <algorithm>
#include <string_view>

namespace AkaiFormat {
namespace {

// Goes from the last byte to the first, so that the last becomes the highest: 0x10 0x27 gives
// 0x2710, or 10000. The width is at most 4.
uint32_t Number(Bytes bytes, size_t offset, size_t width) {
    uint32_t number = 0;
    while (width-- > 0) number = number << 8 | bytes[offset + width];
    return number;
}

// Nothing when a byte is none of the sampler's characters.
std::optional<std::string> Name(Bytes bytes, size_t offset) {
    constexpr std::string_view kCharacters = "0123456789 ABCDEFGHIJKLMNOPQRSTUVWXYZ#+-.";
    std::string name;
    // A code is an index into the characters: 10 is a blank and 11 is "A". A name of twelve blanks
    // is valid and comes out empty.
    for (const uint8_t code : bytes.subspan(offset, 12)) {
        if (code >= kCharacters.size()) return std::nullopt;
        name += kCharacters[code];
    }
    name.erase(name.find_last_not_of(' ') + 1);
    return name;
}

// A signed count of 1/256 semitones: 0xFF80 is -128 and gives -0.5.
double Tuning(Bytes bytes, size_t offset) { return static_cast<int16_t>(Number(bytes, offset, 2)) / 256.0; }

// A number beyond the last mode falls back to kAsSample, so the cast can't make a mode that
// doesn't exist.
AkaiPlayMode PlayMode(int32_t number) {
    return number <= static_cast<int32_t>(AkaiPlayMode::kPlayToEnd) ? static_cast<AkaiPlayMode>(number)
                                                                    : AkaiPlayMode::kAsSample;
}

// Of the loops that are switched on, the one that begins first. A slot tells the last frame of its loop.
void ChooseLoop(Bytes block, AkaiSampleHeader& header) {
    enum : size_t { kNumLoops = 16, kSlots = 38, kSlotSize = 12, kMaxSlots = 8 };
    enum : size_t { kPosition = 0, kFraction = 4, kLength = 6, kActivity = 10 };
    // One more than the length, so that a loop is taken only if it begins no later than the end of
    // the sample.
    uint32_t earliest = header.length + 1;
    header.loopStart = header.loopLength = 0;
    for (size_t k = 0; k < std::min<size_t>(block[kNumLoops], kMaxSlots); ++k) {
        const Bytes slot = block.subspan(kSlots + k * kSlotSize, kSlotSize);
        const uint32_t position = Number(slot, kPosition, 4);
        // The first slot whose loop ends at or before the sample's start ends the search, and what
        // was chosen so far stays. It also keeps the subtraction below from wrapping.
        if (position <= static_cast<uint32_t>(header.start)) return;
        // With start 100, position 1099 and length 500, the end is 1000 and the loop starts at
        // 500, both counted from the sample's start.
        const uint32_t end = position + 1 - header.start;
        // The fraction rounds the length: half a frame or more adds one.
        const uint32_t length = Number(slot, kLength, 4) + (Number(slot, kFraction, 2) >= 0x8000);
        // A loop longer than what lies before its end makes the unsigned difference wrap to a huge
        // number, which this comparison rejects too. Of two loops with the same start the earlier
        // slot wins.
        if (Number(slot, kActivity, 2) == 0 || end - length >= earliest) continue;
        header.loopStart = earliest = end - length;
        header.loopLength = length;
    }
}

AkaiKeyGroupRecord ParseKeyGroup(Bytes record) {
    enum : size_t { kLowKey = 3, kHighKey = 4, kTuning = 5, kZones = 34, kZoneSize = 24, kConstantPitch = 132 };
    enum : size_t { kLowVelocity = 12, kHighVelocity = 13, kZoneTuning = 14, kPan = 18, kPlayMode = 19 };
    AkaiKeyGroupRecord group = {record[kLowKey], record[kHighKey], Tuning(record, kTuning), {}};
    for (size_t z = 0; z < AkaiKeyGroupRecord::kMaxZones; ++z) {
        const Bytes zone = record.subspan(kZones + z * kZoneSize, kZoneSize);
        const std::string name = Name(zone, 0).value_or("");
        // Unnamed zones are left out, so an index into the zones need not be the slot on the disk.
        // The constant pitch flag is therefore taken by slot, here and not later.
        if (name.empty()) continue;
        group.zones.push_back({name, zone[kLowVelocity], zone[kHighVelocity], Tuning(zone, kZoneTuning),
                               static_cast<int8_t>(zone[kPan]), PlayMode(zone[kPlayMode]),
                               record[kConstantPitch + z] != 0});
    }
    return group;
}

}  // namespace

std::vector<int32_t> ParsePartitionSizes(Bytes block) {
    enum : size_t { kTable = 1280, kMaxPartitions = 63 };
    // The count comes from the disk, so it is capped to keep the reads inside the table.
    std::vector<int32_t> sizes(std::min<size_t>(block[kTable], kMaxPartitions));
    for (size_t i = 0; i < sizes.size(); ++i) sizes[i] = Number(block, kTable + 2 + 2 * i, 2);
    return sizes;
}

std::vector<VolumeEntry> ParseVolumes(Bytes header) {
    enum : size_t { kList = 202, kEntrySize = 16, kMaxVolumes = 100, kType = 12, kDirectory = 14 };
    enum : uint8_t { kFree = 0, kFirstGeneration = 1 };
    std::vector<VolumeEntry> volumes;
    for (size_t k = 0; k < kMaxVolumes; ++k) {
        const Bytes entry = header.subspan(kList + k * kEntrySize, kEntrySize);
        const auto name = Name(entry, 0);
        // Positions in the result are not slot numbers, because free and unreadable entries leave
        // no gap.
        if (entry[kType] == kFree || !name) continue;
        volumes.push_back(
            {*name, entry[kType] != kFirstGeneration, static_cast<int32_t>(Number(entry, kDirectory, 2))});
    }
    return volumes;
}

std::vector<int32_t> ParseNextBlocks(Bytes header) {
    enum : size_t { kTable = 1802, kMaxBlocks = 7680 };
    std::vector<int32_t> next(kMaxBlocks);
    for (size_t i = 0; i < kMaxBlocks; ++i) next[i] = Number(header, kTable + 2 * i, 2);
    return next;
}

std::vector<AkaiDirEntry> ParseDirectory(Bytes directory) {
    enum : size_t { kEntrySize = 24, kType = 16, kSize = 17, kStart = 20 };
    constexpr uint8_t kExtended = 0x80;
    std::vector<AkaiDirEntry> entries;
    for (Bytes entry = directory; entry.size() >= kEntrySize; entry = entry.subspan(kEntrySize)) {
        // The top bit marks the later generation and the rest is a letter, so 0xF3 is an extended
        // "s".
        const uint8_t type = entry[kType] & ~kExtended;
        const auto name = Name(entry, 0);
        if ((type != 'p' && type != 's') || !name) continue;  // free, or an effect, a multi and the like
        entries.push_back({*name, type == 's', (entry[kType] & kExtended) != 0,
                           static_cast<int32_t>(Number(entry, kSize, 3)),
                           static_cast<int32_t>(Number(entry, kStart, 2))});
    }
    return entries;
}

AkaiResult ParseSampleHeader(Bytes block, const AkaiDirEntry& entry, AkaiSampleHeader& header) {
    enum : size_t { kRateClass = 1, kKey = 2, kName = 3, kPlayMode = 19, kTuning = 20 };
    enum : size_t { kNumWords = 26, kStart = 30, kEnd = 34, kRate = 138 };
    // Sizes are in bytes and include the header: a file of 20150 bytes with a record of 150 holds
    // 10000 words. A file shorter than its header counts as empty.
    const uint32_t words = std::max(entry.size - entry.GetRecordSize(), 0) / 2;
    const uint32_t start = Number(block, kStart, 4), end = Number(block, kEnd, 4);
    // A start below the word count means that there is at least one word, so words - 1 can't wrap
    // below, and the length comes out as one or more.
    if (Number(block, kNumWords, 4) == 0 || !Name(block, kName) || start >= words || end < start) return kAkaiBadSample;
    header.name = entry.name;
    header.recordedKey = block[kKey];
    header.start = start;
    header.end = std::min(end, words - 1);
    header.length = header.end - header.start + 1;
    // A sample's modes are numbered from the first real one, as it has no "as sample". Adding one
    // brings them in line with those of a zone.
    header.playMode = PlayMode(block[kPlayMode] + 1);
    header.sampleRate = Number(block, kRate, 2);
    header.nominalRate = block[kRateClass] ? 44100 : 22050;
    header.tuning = Tuning(block, kTuning);
    // Needs the start and length set above.
    ChooseLoop(block, header);
    return kAkaiOk;
}

AkaiResult ParseProgram(Bytes blocks, const AkaiDirEntry& entry, AkaiProgramHeader& header,
                        std::vector<AkaiKeyGroupRecord>& keyGroups) {
    enum : size_t { kName = 3, kNumKeyGroups = 42 };
    constexpr uint8_t kKeyGroupMark = 2;
    const size_t recordSize = entry.GetRecordSize();
    const auto name = Name(blocks, kName);
    if (!name || blocks[kNumKeyGroups] == 0) return kAkaiBadProgram;
    header.name = *name;
    header.numKeyGroups = blocks[kNumKeyGroups];
    keyGroups.clear();
    for (int32_t k = 0; k < header.numKeyGroups; ++k) {
        // Record 0 is the program itself, so keygroup k is record k + 1 and ends at (k + 2) *
        // recordSize. With records of 150 bytes, one block of 8192 has room for 53 keygroups. On
        // this error the keygroups parsed so far stay in the list.
        if ((k + 2) * recordSize > blocks.size()) return kAkaiMissingKeyGroup;
        const Bytes record = blocks.subspan((k + 1) * recordSize, recordSize);
        // A record without the mark ends the list early, and the count is corrected to match. The
        // first keygroup is taken without the mark, so success means at least one.
        if (k > 0 && record[0] != kKeyGroupMark) {
            header.numKeyGroups = k;
            break;
        }
        keyGroups.push_back(ParseKeyGroup(record));
    }
    return kAkaiOk;
}

}  // namespace AkaiFormat
