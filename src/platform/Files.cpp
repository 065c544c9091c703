#include "platform/Files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <future>
#include <map>
#include <mutex>
#include <string_view>
#include <thread>

#include "platform/Drives.h"
#include "platform/Text.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

bool Exists(const std::string& native) {
    struct stat info;
    return lstat(native.c_str(), &info) == 0;
}

// One element of a path; false for what can't be a name.
bool NameToNative(const std::string& name, std::string& native) {
    if (name.find_first_of("*?") != std::string::npos) return false;
    native = ToUtf8(name);
    return native.find_first_of(std::string("/\0", 2)) == std::string::npos;
}

// Letters that would mean something else inside a path are escaped, so that every file can be opened.
std::string NameFromNative(const std::string& native) {
    std::string name;
    for (const char letter : FromUtf8(native)) {
        const bool hasMeaning = letter == '\\' || letter == '*' || letter == '?';
        name += hasMeaning ? EscapeCharacter(static_cast<uint8_t>(letter)) : std::string(1, letter);
    }
    return name;
}

// The entry of the folder that differs from the name only in the case of its letters.
std::string FindNoCase(const std::string& folder, const std::string& name) {
    std::string found;
    DIR* entries = opendir(folder.empty() ? "." : folder.c_str());
    if (!entries) return found;
    const std::string wanted = FromUtf8(name);
    while (const dirent* entry = readdir(entries)) {
        if (CompareNoCase(FromUtf8(entry->d_name), wanted) == 0 && (found.empty() || entry->d_name < found)) {
            found = entry->d_name;
        }
    }
    closedir(entries);
    return found;
}

std::vector<std::string> SplitPath(const std::string& path, size_t start) {
    std::vector<std::string> names;
    while (start < path.size()) {
        const size_t end = std::min(path.find_first_of("\\/", start), path.size());
        if (end > start) names.push_back(path.substr(start, end - start));
        start = end + 1;
    }
    return names;
}

// A share whose server is gone keeps whoever looks there waiting for minutes or without end. So a thread of its own
// looks first, and while that waits the share can't be reached. Nobody waits that long for it twice.
bool IsLostShare(const std::string& root) {
    using std::chrono::steady_clock, std::chrono::seconds;
    static constexpr seconds kFresh{1}, kPatience{10};  // the disks of a server may sleep
    static constexpr seconds kShortPatience{1};         // one that was lost may be back
    struct Look {
        steady_clock::time_point begin;
        seconds patience;
        std::shared_future<bool> isLost;
    };
    static std::mutex lock;
    static std::vector<std::string> shares;
    static steady_clock::time_point listed;
    static std::map<std::string, Look> looks;
    const auto now = steady_clock::now();
    Look look;
    {
        const std::lock_guard guard(lock);
        if (now > listed + kFresh) {
            shares = GetShares();
            listed = now;
        }
        if (std::find(shares.begin(), shares.end(), root) == shares.end()) return false;
        Look& last = looks[root];
        const bool isFirst = !last.isLost.valid();
        if (isFirst || (now > last.begin + kFresh && last.isLost.wait_for(seconds(0)) == std::future_status::ready)) {
            std::packaged_task<bool()> ask([root, now] {
                struct statvfs info;
                return statvfs(root.c_str(), &info) != 0 && steady_clock::now() > now + kPatience;
            });
            last = {now, isFirst || !last.isLost.get() ? kPatience : kShortPatience, ask.get_future()};
            std::thread(std::move(ask)).detach();
        }
        look = last;
    }
    return look.isLost.wait_until(look.begin + look.patience) != std::future_status::ready || look.isLost.get();
}

struct NativePath {
    std::string folder;  // as it is on the disk; empty or ending in a slash
    std::string name;    // as it was asked for
    std::string match;   // as it is on the disk; equals name when there is nothing like it
    bool valid = false;
    bool isLost = false;  // with its share: the folder lies below kNowhere
};

// A file. Whoever looks for something below it learns at once that there is nothing.
constexpr std::string_view kNowhere = "/dev/null";

enum class Found { kNothing, kSomething, kLostShare };  // also where a link leads

Found LookFor(const std::string& native, int32_t links = 8) {
    struct stat info;
    if (IsLostShare(native)) return Found::kLostShare;
    if (lstat(native.c_str(), &info) != 0) return Found::kNothing;
    if (!S_ISLNK(info.st_mode) || links == 0) return Found::kSomething;
    std::error_code error;
    fs::path place = fs::path(native).parent_path();
    for (const fs::path& name : fs::read_symlink(native, error)) {
        place = (place / name).lexically_normal();
        if (LookFor(place.string(), links - 1) == Found::kLostShare) return Found::kLostShare;
    }
    return Found::kSomething;
}

NativePath Resolve(const std::string& path) {
    NativePath result;
    size_t start = 0;
    if (path.size() >= 2 && path[1] == ':') {
        const char letter = ToUpper(path[0]);
        if (letter != 'C') {
            const std::vector<Drive> drives = GetDrives();
            const auto drive =
                std::find_if(drives.begin(), drives.end(), [&](const Drive& d) { return d.letter == letter; });
            if (drive == drives.end() || drive->root.empty()) return result;
            result.folder = drive->root;
            result.isLost = LookFor(drive->root) == Found::kLostShare;
        }
        result.folder += '/';
        start = 2;
    } else if (path.size() >= 2 && path.find_first_not_of("\\/") >= 2) {
        return result;  // a network path: shares are reached where they are mounted
    } else if (!path.empty() && (path[0] == '\\' || path[0] == '/')) {
        result.folder = "/";
    }
    const std::vector<std::string> names = SplitPath(path, start);
    for (size_t i = 0; i < names.size(); ++i) {
        if (!NameToNative(names[i], result.name)) return result;
        result.match = result.name;
        Found found = result.isLost ? Found::kLostShare : LookFor(result.folder + result.name);
        if (found == Found::kNothing) {
            const std::string like = FindNoCase(result.folder, result.name);
            if (!like.empty()) found = LookFor(result.folder + (result.match = like));
        }
        result.isLost = found == Found::kLostShare;
        if (i + 1 < names.size()) result.folder += result.match + '/';
    }
    result.valid = !path.empty();
    if (result.isLost) result.folder.insert(0, kNowhere);
    return result;
}

void SyncFolder(const std::string& nativeFile) {
    const std::string folder = fs::path(nativeFile).parent_path().string();
    const int handle = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0) return;
    fsync(handle);
    close(handle);
}

// Copies into a new file beside the target, whole and on the disk.
bool CopyBeside(const std::string& from, const std::string& to, std::string& copy) {
    copy = to + ".XXXXXX";
    const int handle = mkstemp(copy.data());
    if (handle < 0) return false;
    FILE* target = fdopen(handle, "wb");
    FILE* source = std::fopen(from.c_str(), "rbe");
    struct stat info;
    bool good = source && fstat(fileno(source), &info) == 0 && S_ISREG(info.st_mode);
    if (good) fchmod(handle, info.st_mode & 0777);
    std::vector<char> buffer(1 << 20);
    while (good) {
        const size_t count = std::fread(buffer.data(), 1, buffer.size(), source);
        if (count == 0) break;
        good = std::fwrite(buffer.data(), 1, count, target) == count;
    }
    good = good && !std::ferror(source) && SyncFile(target);
    if (source) std::fclose(source);
    good = std::fclose(target) == 0 && good;
    if (!good) unlink(copy.c_str());
    return good;
}

bool RenameToNew(const std::string& from, const std::string& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
    if (errno != EINVAL && errno != ENOSYS) return false;
    if (Exists(to)) {  // a file system that can't do both in one step
        errno = EEXIST;
        return false;
    }
    return std::rename(from.c_str(), to.c_str()) == 0;
}

// Where a path really leads, when it is a link; also to a file that isn't there yet.
std::string FollowLink(const std::string& native) {
    constexpr int kMostLinks = 40;  // they may lead in a circle
    fs::path path = native;
    for (int i = 0; i < kMostLinks; ++i) {
        std::error_code error;
        const fs::path next = fs::read_symlink(path, error);
        if (error) break;
        path = path.parent_path() / next;
    }
    return path.string();
}

// As far as this user may give a file away.
void CopyOwnerAndMode(const struct stat& from, const std::string& to) {
    for (const uid_t owner : {from.st_uid, static_cast<uid_t>(-1)})
        if (chown(to.c_str(), owner, from.st_gid) == 0) break;
    chmod(to.c_str(), from.st_mode & 07777);
}

}  // namespace

std::string ToNative(const std::string& path) {
    const NativePath native = Resolve(path);
    return native.valid ? native.folder + native.match : "";
}

// Where it is, or will be again.
static std::string GetPlace(const std::string& path) {
    const NativePath native = Resolve(path);
    return native.valid ? (native.folder + native.match).substr(native.isLost ? kNowhere.size() : 0) : "";
}

std::string ToShown(const std::string& path) { return FromUtf8(GetPlace(path)); }

std::string AsOnDisk(const std::string& path) { return FromNative(GetPlace(path)); }

std::string FromNative(const std::string& nativePath) {
    std::string path = !nativePath.empty() && nativePath[0] == '/' ? "C:\\" : "";
    size_t start = path.empty() ? 0 : 1;
    while (start < nativePath.size()) {
        const size_t end = std::min(nativePath.find('/', start), nativePath.size());
        path += NameFromNative(nativePath.substr(start, end - start));
        if (end < nativePath.size()) path += '\\';
        start = end + 1;
    }
    return path;
}

FileInfo GetFileInfo(const std::string& path) {
    struct stat info;
    const std::string native = ToNative(path);
    if (native.empty() || stat(native.c_str(), &info) != 0) return {};
    const int64_t modified = info.st_mtim.tv_sec * 1'000'000'000 + info.st_mtim.tv_nsec;
    return {true, S_ISDIR(info.st_mode), info.st_size, modified, info.st_ino};
}

FILE* OpenFile(const std::string& path, const char* mode) {
    const std::string native = ToNative(path);
    if (native.empty()) return nullptr;
    struct stat info;
    const bool exists = stat(native.c_str(), &info) == 0;
    // A pipe would keep the program waiting for somebody at its other end.
    if (exists && (S_ISDIR(info.st_mode) || S_ISFIFO(info.st_mode))) return nullptr;
    return std::fopen(native.c_str(), (std::string(mode) + "e").c_str());
}

bool RemoveFile(const std::string& path) {
    const std::string native = ToNative(path);
    return !native.empty() && unlink(native.c_str()) == 0;
}

bool MakeFolder(const std::string& path) {
    const std::string native = ToNative(path);
    std::error_code error;
    if (native.empty()) return false;
    fs::create_directories(native, error);
    return fs::is_directory(native, error);
}

bool MoveFile(const std::string& from, const std::string& to) {
    const NativePath source = Resolve(from), target = Resolve(to);
    if (!source.valid || !target.valid) return false;
    const std::string old = source.folder + source.match;
    const std::string existing = target.folder + target.match;
    if (old == existing) {  // the same file: at most its letters' case changes
        return Exists(old) && std::rename(old.c_str(), (target.folder + target.name).c_str()) == 0;
    }
    if (RenameToNew(old, existing)) return true;
    std::string copy;
    if (errno != EXDEV || !CopyBeside(old, existing, copy)) return false;
    if (RenameToNew(copy, existing)) return unlink(old.c_str()) == 0;
    unlink(copy.c_str());
    return false;
}

bool CopyFile(const std::string& from, const std::string& to) {
    const std::string source = ToNative(from), target = FollowLink(ToNative(to));
    std::string copy;
    if (source.empty() || target.empty() || !CopyBeside(source, target, copy)) return false;
    if (std::rename(copy.c_str(), target.c_str()) == 0) return true;
    unlink(copy.c_str());
    return false;
}

bool ReplaceFile(const std::string& from, const std::string& to, bool sync) {
    const std::string source = ToNative(from), target = FollowLink(ToNative(to));
    if (source.empty() || target.empty()) return false;
    struct stat info;
    if (stat(target.c_str(), &info) == 0) CopyOwnerAndMode(info, source);
    if (std::rename(source.c_str(), target.c_str()) != 0) {
        if (errno != EXDEV || !CopyFile(from, to)) return false;
        unlink(source.c_str());
    }
    if (sync) SyncFolder(target);  // the new file is in place, whatever comes of this
    return true;
}

std::string FollowLinks(const std::string& path) {
    const std::string real = FollowLink(ToNative(path));
    std::error_code error;
    const fs::path plain = fs::weakly_canonical(real, error);
    return FromNative(error ? real : plain.string());
}

bool IsProtected(const std::string& path) {
    const std::string native = ToNative(path);
    struct stat info;
    if (stat(native.c_str(), &info) != 0) return false;
    return !(info.st_mode & 0222) || access(native.c_str(), W_OK) != 0;  // the administrator may write anything
}

bool SyncFile(FILE* file) {
    if (std::fflush(file) != 0) return false;
    return fsync(fileno(file)) == 0 || errno == EINVAL || errno == ENOTSUP || errno == EROFS;  // pipes and devices
}

std::string GetTempFolder() {
    std::error_code error;
    const fs::path folder = fs::temp_directory_path(error);
    std::string path = FromNative(error ? "/tmp" : folder.string());
    if (path.back() != '\\') path += '\\';
    return path;
}

std::string GetProgramPath() {
    std::error_code error;
    return FromNative(fs::read_symlink("/proc/self/exe", error).string()) + ".exe";
}

FolderReader::FolderReader(const std::string& folder) {
    const std::string native = ToNative(folder);
    DIR* entries = native.empty() ? nullptr : opendir(native.c_str());
    if (!entries) return;
    while (const dirent* entry = readdir(entries)) {
        if (std::strcmp(entry->d_name, ".") == 0 || std::strcmp(entry->d_name, "..") == 0) continue;
        struct stat info;
        const bool isLink = entry->d_type == DT_LNK;
        bool isFolder = entry->d_type == DT_DIR;
        if (isLink && LookFor(native + '/' + entry->d_name) == Found::kLostShare) continue;
        if (isLink || entry->d_type == DT_UNKNOWN) {
            if (fstatat(dirfd(entries), entry->d_name, &info, 0) != 0) continue;  // a link to nowhere
            isFolder = S_ISDIR(info.st_mode);
        }
        mEntries.push_back({NameFromNative(entry->d_name), isFolder, isLink});
    }
    closedir(entries);
    std::sort(mEntries.begin(), mEntries.end(), [](const Entry& a, const Entry& b) {
        const int32_t order = CompareNoCase(a.name, b.name);
        return order != 0 ? order < 0 : a.name < b.name;
    });
}

bool FolderReader::Next(Entry& entry) {
    if (mNext == mEntries.size()) return false;
    entry = mEntries[mNext++];
    return true;
}

}  // namespace platform
