#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace platform {

enum class DriveType : int32_t {
    kUnknown = 0,
    kNoRoot = 1,
    kRemovable = 2,
    kFixed = 3,
    kRemote = 4,
    kCdRom = 5,
    kRamDisk = 6
};

struct Drive {
    char letter;
    DriveType type;
    std::string root;    // native path of what the letter stands for; empty while no disc is mounted
    std::string device;  // native path of the device, to read raw discs
    bool operator==(const Drive&) const = default;
};

std::vector<Drive> GetDrives();
std::vector<std::string> GetShares();                     // native paths of what other machines serve
std::vector<Drive> ReadMounts(const std::string& table);  // from lines as in /proc/mounts

// What came or went since the last call, one drive at a time; the window layer asks now and then.
struct DriveChange {
    bool removed;
    char letter;
};
bool NextDriveChange(DriveChange& change);

}  // namespace platform
