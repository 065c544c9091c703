/*
 * Builds a disk image in one growing string of 8192-byte blocks. AddPartition, AddVolume and Add
 * must be called in that order, because each leaves behind the place (partition, numBlocks,
 * directory) where the next one writes. Add lays out a sample or program as bytes and hands them
 * to AddFile, which takes blocks from Allocate and records them in the volume's directory. A table
 * in the partition's header gives for each block the one that follows it, and 0 there means free.
 */
#pragma once
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <string>
#include <vector>

// The disk of a sampler, written as one does it: files take the first blocks that are free, and what is deleted stays
// where it was until something else needs its place.
//
//     AkaiImage image;
//     image.AddPartition().AddVolume("DRUMS").Add(AkaiImage::Sample{"KICK"}).Add(AkaiImage::Program{"KIT", {...}});
//     folder.Write("drums.img", image.bytes);
struct AkaiImage {
    static constexpr size_t kBlock = 8192;
    static constexpr size_t kVolumes = 202, kNextBlocks = 1802;  // in the partition's header
    static constexpr size_t kVolumeEntry = 16, kFileEntry = 24;  // sizes
    // Both end a chain, because Free stops at a number that is not below numBlocks. So a partition
    // must not have more than 0x4000 blocks.
    static constexpr uint16_t kSystemBlock = 0x4000, kFileEnd = 0xC000;

    struct Loop {
        uint32_t position;  // of its last word
        double length;
        uint16_t time = 9999;
    };
    struct Sample {
        std::string name = {};
        std::vector<int16_t> words = std::vector<int16_t>(2000, 1000);
        uint8_t key = 60;
        uint32_t start = 0;
        std::vector<Loop> loops = {};
        uint32_t rate = 44100;
        double tuning = 0;     // semitones
        uint8_t playMode = 0;  // loops in the release too, until it, no loop, to the end
    };
    struct Zone {
        std::string sample = {};
        uint8_t lowVelocity = 0, highVelocity = 127;
        int8_t pan = 0;
        uint8_t playMode = 0;  // as the sample says, else its number and one
        bool constantPitch = false;
        double tuning = 0;
    };
    struct KeyGroup {
        uint8_t lowKey, highKey;
        std::vector<Zone> zones;
    };
    struct Program {
        std::string name;
        std::vector<KeyGroup> groups;
    };

    // With a period of 4 words this gives 0, 16000, 0, -16000. The level must fit into 16 bits.
    static std::vector<int16_t> Sine(double periodInWords, size_t count, double level = 16000) {
        std::vector<int16_t> words(count);
        for (size_t i = 0; i < count; ++i)
            words[i] = int16_t(level * std::sin(2 * std::numbers::pi * i / periodInWords));
        return words;
    }

    AkaiImage& AddPartition(size_t blocks = 40) {
        partition = bytes.size();
        numBlocks = blocks;
        bytes.resize(partition + blocks * kBlock);
        // Two bytes keep the remainder: from i = 17 on the sum passes 65535, and 66660 is stored
        // as 1124.
        for (size_t i = 0; i < 64; ++i) Put(partition + 8 + 2 * i, 9999 + 3333 * i, 2);
        for (size_t block = 0; block < 3; ++block) SetNext(block, kSystemBlock);
        // Counted from the start of the disk, not of the partition: byte 17664 holds the number of
        // partitions, and their sizes follow. The second size goes to 17664 + 2 + 2 = 17668.
        const size_t table = 2 * kBlock + 1280;
        Put(table + 2 + 2 * bytes[table]++, blocks, 2);
        return *this;
    }
    // Of the first generation: one block of 126 files and the settings behind them. Of the second: 510 in two blocks.
    AkaiImage& AddVolume(const std::string& name) {
        size_t at = partition + kVolumes;
        while (bytes[at + 12] != 0) at += kVolumeEntry;
        // The entries end where the next blocks begin: 202 + 100 * 16 = 1802.
        if (at >= partition + kNextBlocks) throw std::logic_error("the partition has 100 volumes");
        directory = Allocate(isS3000 ? 2 : 1, kSystemBlock);
        PutName(at, name);
        Put(at + 12, isS3000 ? 3 : 1, 1);
        Put(at + 14, directory[0], 2);
        // The blocks may still hold what was deleted, and AddFile would take any old type byte
        // that is not 0 for a file.
        for (const size_t block : directory) bytes.replace(partition + block * kBlock, kBlock, kBlock, '\0');
        if (!isS3000) Put(partition + directory[0] * kBlock + 126 * kFileEntry + 16, 's', 1);  // a setting, no type
        return *this;
    }
    // Takes the first entry whose type is 0, so that of a deleted file is used again. The content
    // needs at least one byte, as the record stores blocks[0].
    AkaiImage& AddFile(const std::string& name, uint8_t type, std::string content) {
        size_t index = 0;
        while (bytes[EntryByte(index, 16)] != 0) ++index;
        if (index >= (directory.size() > 1 ? 510 : 126)) throw std::logic_error("the volume is full");
        // Rounds up: 8192 bytes take one block, 8193 take two. The check above comes first, so a
        // full volume costs no blocks.
        const std::vector<size_t> blocks = Allocate((content.size() + kBlock - 1) / kBlock, kFileEnd);
        std::string record(kFileEntry, '\0');
        PutName(record, 0, name);
        Put(record, 16, type, 1);
        Put(record, 17, content.size(), 3);
        Put(record, 20, blocks[0], 2);
        for (size_t i = 0; i < kFileEntry; ++i) bytes[EntryByte(index, i)] = record[i];
        entry = EntryByte(index, 0);
        file = partition + blocks[0] * kBlock;
        // The record keeps the true size; the rest of the last block gets a filler that differs
        // from zeros.
        content.resize(blocks.size() * kBlock, '\x55');
        for (size_t i = 0; i < blocks.size(); ++i)
            bytes.replace(partition + blocks[i] * kBlock, kBlock, content, i * kBlock, kBlock);
        return *this;
    }
    AkaiImage& Add(const Sample& sample) {
        const size_t header = isS3000 ? 192 : 150, count = sample.words.size();
        std::string content(header, '\0');
        content[0] = 3;
        content[1] = 1;  // plays at 44100 Hz
        content[2] = char(sample.key);
        PutName(content, 3, sample.name);
        content[16] = char(sample.loops.size());
        content[19] = char(sample.playMode);
        PutTuning(content, 20, sample.tuning);
        Put(content, 26, count, 4);
        Put(content, 30, sample.start, 4);
        Put(content, 34, count - 1, 4);
        // Eight loops fit before the rate at 138, since 38 + 8 * 12 = 134.
        for (size_t slot = 38; const Loop& loop : sample.loops) {
            Put(content, slot, loop.position, 4);
            // A length of 100.5 becomes 0x648000: the fraction 0x8000 in two bytes, then 100 in
            // four.
            Put(content, slot + 4, uint64_t(loop.length * 0x10000), 6);  // a binary fraction, then the whole words
            Put(content, slot + 10, loop.time, 2);
            slot += 12;
        }
        Put(content, 138, sample.rate, 2);
        // Copied in the byte order of the machine, which agrees with that of Put only where the
        // low byte comes first.
        content.append(reinterpret_cast<const char*>(sample.words.data()), 2 * count);
        return AddFile(sample.name, isS3000 ? 0xF3 : 0x73, content);
    }
    AkaiImage& Add(const Program& program) {
        const size_t size = isS3000 ? 192 : 150;
        std::string content(size * (1 + program.groups.size()), '\0');
        content[0] = 1;
        PutName(content, 3, program.name);
        content[42] = char(program.groups.size());
        for (size_t record = size; const KeyGroup& group : program.groups) {
            content[record] = 2;
            content[record + 3] = char(group.lowKey);
            content[record + 4] = char(group.highKey);
            // A key group has four zones on the disk: missing ones are written with a blank name
            // and the defaults, and any beyond the fourth are left out.
            for (size_t z = 0; z < 4; ++z) {
                const Zone zone = z < group.zones.size() ? group.zones[z] : Zone{};
                const size_t at = record + 34 + 24 * z;
                PutName(content, at, zone.sample);
                content[at + 12] = char(zone.lowVelocity);
                content[at + 13] = char(zone.highVelocity);
                PutTuning(content, at + 14, zone.tuning);
                content[at + 18] = char(zone.pan);
                content[at + 19] = char(zone.playMode);
                content[record + 132 + z] = char(zone.constantPitch);
            }
            record += size;
        }
        return AddFile(program.name, isS3000 ? 0xF0 : 0x70, content);
    }

    // Of the volume that was added last.
    AkaiImage& DeleteFile(size_t index) {
        // Only the chain and the type are cleared. Name, size, first block and content stay, and
        // the other files keep their index.
        Free(Get(EntryByte(index, 20), 2));
        bytes[EntryByte(index, 16)] = 0;
        return *this;
    }
    // The index counts entries of the partition added last. Only the chain of the directory itself
    // is freed, and the member directory is not changed, so add a volume before adding files
    // again.
    AkaiImage& DeleteVolume(size_t index) {
        const size_t at = partition + kVolumes + index * kVolumeEntry;
        Free(Get(at + 14, 2));
        bytes[at + 12] = 0;
        return *this;
    }

    // Low byte first, at most 8 bytes wide: 0x4000 in two bytes is 00 40. Writing past the end
    // throws, as at() checks the place.
    static void Put(std::string& to, size_t at, uint64_t number, size_t width) {
        for (size_t i = 0; i < width; ++i) to.at(at + i) = char(number >> 8 * i);
    }
    // In steps of 1/256 semitone, negative ones as two's complement: -0.5 becomes -128, stored as
    // 80 FF.
    static void PutTuning(std::string& to, size_t at, double semitones) {
        Put(to, at, uint64_t(std::lround(semitones * 256)), 2);
    }
    // Each letter is stored as its place in the list, cut or padded to 12: KICK gives 21 19 13 21
    // and eight times 10. A letter not in the list, such as a lowercase one, becomes 0xFF.
    static void PutName(std::string& to, size_t at, std::string name) {
        const std::string characters = "0123456789 ABCDEFGHIJKLMNOPQRSTUVWXYZ#+-.";
        name.resize(12, ' ');
        for (const char letter : name) to.at(at++) = char(characters.find(letter));
    }
    void Put(size_t at, uint64_t number, size_t width) { Put(bytes, at, number, width); }
    void PutName(size_t at, const std::string& name) { PutName(bytes, at, name); }
    size_t Get(size_t at, size_t width) const {
        size_t number = 0;
        while (width-- > 0) number = number << 8 | uint8_t(bytes.at(at + width));
        return number;
    }

    void SetNext(size_t block, size_t next) { Put(partition + kNextBlocks + 2 * block, next, 2); }
    size_t GetNext(size_t block) const { return Get(partition + kNextBlocks + 2 * block, 2); }
    // Takes the lowest free blocks, which need not be neighbours: if 3 and 5 are free, 3 leads to
    // 5 and 5 holds the end mark. Blocks 0 to 2 belong to the system.
    std::vector<size_t> Allocate(size_t count, uint16_t end) {
        std::vector<size_t> blocks;
        for (size_t block = 3; blocks.size() < count; ++block) {
            if (block == numBlocks) throw std::logic_error("the partition is full");
            if (GetNext(block) != 0) continue;
            if (!blocks.empty()) SetNext(blocks.back(), block);
            SetNext(block, end);
            blocks.push_back(block);
        }
        return blocks;
    }
    // The next block has to be read before the entry is set to 0, or the rest of the chain would
    // be lost.
    void Free(size_t block) {
        while (block < numBlocks) {
            const size_t next = GetNext(block);
            SetNext(block, 0);
            block = next;
        }
    }
    // Where a byte of a directory entry lies, which may begin in one block and end in the other.
    size_t EntryByte(size_t index, size_t byte) const {
        // Entry 341 starts at 341 * 24 = 8184, so its first 8 bytes end one block and its type,
        // byte 16, is byte 8 of the other.
        const size_t at = index * kFileEntry + byte;
        return partition + directory.at(at / kBlock) * kBlock + at % kBlock;
    }

    std::string bytes;
    // Set it before AddVolume, which chooses the size of the directory by it.
    bool isS3000 = false;        // what is added is of the second generation
    size_t entry = 0, file = 0;  // where the last file's directory entry and its first byte lie
    size_t partition = 0, numBlocks = 0;
    std::vector<size_t> directory;  // the blocks of the last volume's
};
