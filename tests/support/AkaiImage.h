#pragma once
#include <cmath>
#include <numbers>
#include <string>
#include <vector>

// The image of a sampler's disk:
//
//     AkaiImage image;
//     image.AddPartition().AddVolume("DRUMS").Add(AkaiImage::Sample{"KICK"}).Add(AkaiImage::Program{"KIT", {...}});
//     folder.Write("drums.img", image.bytes);
struct AkaiImage {
    static constexpr size_t kBlock = 8192;

    struct Loop {
        uint32_t position, length, activity = 1;
    };
    struct Sample {
        std::string name;
        std::vector<int16_t> words = std::vector<int16_t>(2000, 1000);
        uint8_t key = 60;
        uint32_t start = 0;
        std::vector<Loop> loops = {};
        uint32_t rate = 44100;
        int8_t semitones = 0;
        uint8_t cents = 0;
    };
    struct Zone {
        std::string sample;
        uint8_t lowVelocity = 0, highVelocity = 127;
        int8_t pan = 0;
        uint8_t playMode = 0;
        bool tracksKeys = true;
    };
    struct KeyGroup {
        uint8_t lowKey, highKey;
        std::vector<Zone> zones;
    };
    struct Program {
        std::string name;
        std::vector<KeyGroup> groups;
    };

    static std::vector<int16_t> Sine(double periodInWords, size_t count, double level = 16000) {
        std::vector<int16_t> words(count);
        for (size_t i = 0; i < count; ++i)
            words[i] = int16_t(level * std::sin(2 * std::numbers::pi * i / periodInWords));
        return words;
    }

    AkaiImage& AddPartition(size_t blocks = 40) {
        partition = bytes.size();
        bytes.resize(partition + blocks * kBlock);
        for (size_t i = 0; i < 64; ++i) Put(partition + 8 + 2 * i, 9999 + 3333 * i, 2);
        const size_t table = 2 * kBlock + 1280;
        Put(table + 2 + 2 * bytes[table]++, blocks, 2);
        volumeEntry = partition + 202;
        freeBlock = 3;
        return *this;
    }
    AkaiImage& AddVolume(const std::string& name) {
        PutName(volumeEntry, name);
        Put(volumeEntry + 12, 1, 2);
        Put(volumeEntry + 14, freeBlock, 2);
        volumeEntry += 16;
        nextEntry = partition + freeBlock++ * kBlock;
        return *this;
    }
    AkaiImage& AddFile(const std::string& name, char type, size_t size) {
        entry = nextEntry;
        nextEntry += 24;
        file = partition + freeBlock * kBlock;
        PutName(entry, name);
        Put(entry + 16, type | (extended ? 0x80 : 0), 1);
        Put(entry + 17, size, 3);
        Put(entry + 20, freeBlock, 2);
        Put(entry + 22, 1, 2);
        freeBlock += (size + kBlock - 1) / kBlock;
        PutName(file + 3, name);
        return *this;
    }
    AkaiImage& Add(const Sample& sample) {
        const size_t header = extended ? 180 : 150, count = sample.words.size();
        AddFile(sample.name, 's', header + 2 * count);
        Put(file + 1, 1 | sample.key << 8, 2);
        Put(file + 16, sample.loops.size(), 1);
        Put(file + 20, sample.cents | uint8_t(sample.semitones) << 8, 2);
        Put(file + 26, count, 4);
        Put(file + 30, sample.start, 4);
        Put(file + 34, count - 1, 4);
        for (size_t slot = file + 38; const Loop& loop : sample.loops) {
            Put(slot, loop.position, 4);
            Put(slot + 6, loop.length, 4);
            Put(slot + 10, loop.activity, 2);
            slot += 12;
        }
        Put(file + 138, sample.rate, 2);
        bytes.replace(file + header, 2 * count, reinterpret_cast<const char*>(sample.words.data()), 2 * count);
        return *this;
    }
    AkaiImage& Add(const Program& program) {
        const size_t size = extended ? 192 : 150;
        AddFile(program.name, 'p', size * (1 + program.groups.size()));
        Put(file + 42, program.groups.size(), 1);
        for (size_t record = file + size; const KeyGroup& group : program.groups) {
            Put(record, 2, 1);
            Put(record + 3, group.lowKey | group.highKey << 8, 2);
            for (size_t z = 0; z < 4; ++z) {
                const Zone zone = z < group.zones.size() ? group.zones[z] : Zone{};
                const size_t at = record + 34 + 24 * z;
                PutName(at, zone.sample);
                Put(at + 12, zone.lowVelocity | zone.highVelocity << 8, 2);
                Put(at + 18, uint8_t(zone.pan) | zone.playMode << 8, 2);
                Put(record + 132 + z, zone.tracksKeys, 1);
            }
            record += size;
        }
        return *this;
    }

    void Put(size_t at, uint64_t number, size_t width) {
        for (size_t i = 0; i < width; ++i) bytes.at(at + i) = char(number >> 8 * i);
    }
    void PutName(size_t at, std::string name) {
        const std::string characters = "0123456789 ABCDEFGHIJKLMNOPQRSTUVWXYZ#+-.";
        name.resize(12, ' ');
        for (const char letter : name) Put(at++, characters.find(letter), 1);
    }

    std::string bytes;
    bool extended = false;       // what is added is of the later generation
    size_t entry = 0, file = 0;  // where the last file's directory entry and its first byte lie
    size_t partition = 0, volumeEntry = 0, nextEntry = 0, freeBlock = 0;
};
