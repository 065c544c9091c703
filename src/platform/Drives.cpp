/*
 * Turns the system's mount table into drives with letters. GetDrives reads the table, adds a line
 * for a disc drive that has no disc mounted, and has ReadMounts sort the mounts by kind and find
 * their letters, which are kept in the user's settings. The result is cached until the text of the
 * table changes. NextDriveChange compares that list with what it has reported so far and hands out
 * one difference per call. Both the cache and the reported list are guarded by sDrivesLock.
 */
#include "platform/Drives.h"

#include <sys/stat.h>

#include <algorithm>
#include <fstream>
#include <mutex>
#include <sstream>

#include "platform/SettingsFile.h"
#include "platform/Text.h"

namespace platform {
namespace {

// Blanks and the like stand in the mount table as "\040".
std::string Unescape(const std::string& field) {
    std::string text;
    for (size_t i = 0; i < field.size(); ++i) {
        // Three digits must follow the backslash: "\040" is octal 40, so character 32, a blank.
        if (field[i] == '\\' && i + 3 < field.size()) {
            text += static_cast<char>(std::stoi(field.substr(i + 1, 3), nullptr, 8));
            i += 3;
        } else {
            text += field[i];
        }
    }
    return text;
}

bool StartsWith(const std::string& text, const char* start) { return text.rfind(start, 0) == 0; }

// What of a mount's kind is a drive to the user; kNoRoot for the system's own mounts.
DriveType Classify(const std::string& device, const std::string& root, const std::string& fileSystem) {
    if (StartsWith(device, "/dev/sr")) return DriveType::kCdRom;
    if (StartsWith(device, "/dev/fd")) return DriveType::kRemovable;
    // Tested before the "/dev/" check, because a network device such as "server:/music" doesn't
    // begin that way and would be dropped there.
    for (const char* network : {"nfs", "cifs", "smb3", "fuse.sshfs", "fuse.rclone", "davfs"}) {
        if (StartsWith(fileSystem, network)) return DriveType::kRemote;
    }
    if (!StartsWith(device, "/dev/")) return DriveType::kNoRoot;
    if (StartsWith(root, "/media/") || StartsWith(root, "/run/media/")) return DriveType::kRemovable;
    return StartsWith(root, "/mnt") ? DriveType::kFixed : DriveType::kNoRoot;
}

std::string ReadAll(const char* path) {
    std::ifstream file(path);
    std::stringstream text;
    text << file.rdbuf();
    return text.str();
}

// A volume keeps its letter for good, since documents hold paths that begin with it.
char FindLetter(const std::string& volume, bool isFloppy, const std::string& taken) {
    if (isFloppy) return taken.find('A') == std::string::npos ? 'A' : 'B';
    SettingsFile settings(UserSettingsPath());
    const std::string section = "Drives";
    std::string known;
    for (char letter = 'D'; letter <= 'Z'; ++letter) {
        const auto value = settings.Read(section, std::string(1, letter));
        if (!value) continue;
        // Texts are written below with a null byte at the end, so the comparison needs it too.
        if (value->bytes == FromUtf8(volume) + '\0' && taken.find(letter) == std::string::npos) return letter;
        known += letter;
    }
    // The first round spares letters that the settings hold for absent volumes: with D known and C
    // taken, a new volume gets E. The second overwrites such an entry. If D to Z are all taken,
    // the result is 0 and ReadMounts leaves the volume out.
    for (const std::string& avoided :
         {known + taken, taken}) {  // when all are known, an absent volume loses its letter
        for (char letter = 'D'; letter <= 'Z'; ++letter) {
            if (avoided.find(letter) != std::string::npos) continue;
            settings.Write(section, std::string(1, letter), {SettingsFile::Value::kText, FromUtf8(volume) + '\0'});
            return letter;
        }
    }
    return 0;
}

std::mutex sDrivesLock;
std::vector<Drive> sReported;
bool sReportedAny = false;

}  // namespace

std::vector<Drive> ReadMounts(const std::string& table) {
    std::vector<Drive> drives{{'C', DriveType::kFixed, "", ""}};
    std::string taken = "C";
    std::istringstream lines(table);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream fields(line);
        std::string device, root, fileSystem;
        if (!(fields >> device >> root >> fileSystem)) continue;
        device = Unescape(device);
        root = Unescape(root);
        const DriveType type = Classify(device, root, fileSystem);
        if (type == DriveType::kNoRoot) continue;
        const bool isDisc = type == DriveType::kCdRom;
        // A disc drive is remembered by its device, since its root differs with and without a
        // disc.
        const char letter = FindLetter(isDisc ? device : root, StartsWith(device, "/dev/fd"), taken);
        if (!letter) continue;
        taken += letter;
        drives.push_back({letter, type, root == "-" ? "" : root, device});
    }
    std::sort(drives.begin(), drives.end(), [](const Drive& a, const Drive& b) { return a.letter < b.letter; });
    return drives;
}

std::vector<std::string> GetShares() {
    std::vector<std::string> shares;
    std::istringstream lines(ReadAll("/proc/self/mounts"));
    // The rest of each line is dropped only after the body has run, so the next device is read
    // from a line's start.
    for (std::string device, root, fileSystem, rest; lines >> device >> root >> fileSystem; std::getline(lines, rest))
        if (Classify(device, root, fileSystem) == DriveType::kRemote) shares.push_back(Unescape(root));
    return shares;
}

std::vector<Drive> GetDrives() {
    static std::string sTable;
    static std::vector<Drive> sDrives;
    std::string table = ReadAll("/proc/self/mounts");
    for (int i = 0; i < 8; ++i) {  // disc drives are there without a disc
        const std::string device = "/dev/sr" + std::to_string(i);
        struct stat info;
        // The blank keeps "/dev/sr1" from being found in "/dev/sr10".
        if (table.find(device + " ") == std::string::npos && stat(device.c_str(), &info) == 0) {
            table += device + " - none\n";
        }
    }
    const std::lock_guard guard(sDrivesLock);
    if (table != sTable) {
        sDrives = ReadMounts(table);
        sTable = std::move(table);
    }
    return sDrives;
}

bool NextDriveChange(DriveChange& change) {
    std::vector<Drive> drives = GetDrives();
    // Without its empty drive in the list, a disc counts as come when mounted and as gone when
    // unmounted.
    std::erase_if(drives, [](const Drive& d) { return d.type == DriveType::kCdRom && d.root.empty(); });
    // Taken only after GetDrives has returned, which locks the same non-recursive mutex.
    const std::lock_guard guard(sDrivesLock);
    if (!sReportedAny) {
        sReported = drives;
        sReportedAny = true;
    }
    const auto missing = [](const std::vector<Drive>& from, const std::vector<Drive>& in) {
        return std::find_if(from.begin(), from.end(),
                            [&](const Drive& d) { return std::find(in.begin(), in.end(), d) == in.end(); });
    };
    // Drives are compared in all their fields, so one that keeps its letter but changes its device
    // is reported twice: first as removed, on the next call as come.
    if (const auto gone = missing(sReported, drives); gone != sReported.end()) {
        change = {true, gone->letter};
        sReported.erase(gone);
        return true;
    }
    if (const auto come = missing(drives, sReported); come != drives.end()) {
        change = {false, come->letter};
        sReported.push_back(*come);
        return true;
    }
    return false;
}

}  // namespace platform
