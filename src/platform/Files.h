#pragma once
#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

// Files by the program's own paths: drive letter, backslashes, Windows-1252 ("C:\home\ada\Kick.wav"). "C:" is the
// root of the file system, further letters are mounted volumes. Names match whatever their letters' case when there
// is no exact match. Names with * or ? don't exist and can't be made.
namespace platform {

// The one pair of functions that translates paths. ToNative gives an empty text for what can't be a path.
std::string ToNative(const std::string& path);
std::string FromNative(const std::string& nativePath);
std::string ToShown(const std::string& path);   // the native path as a text of the program
std::string AsOnDisk(const std::string& path);  // with the letters' case of the file that is there

struct FileInfo {
    bool exists = false;
    bool isFolder = false;
    int64_t size = 0;
    int64_t modified = 0;  // nanoseconds since 1970
    uint64_t id = 0;       // another one when the file was replaced

    bool operator==(const FileInfo&) const = default;
};
FileInfo GetFileInfo(const std::string& path);

FILE* OpenFile(const std::string& path, const char* mode);  // modes of fopen; null when it can't be opened
bool SyncFile(FILE* file);                                  // flushed and on the disk
bool RemoveFile(const std::string& path);
bool MakeFolder(const std::string& path);                       // with its parents; true when it is there
bool MoveFile(const std::string& from, const std::string& to);  // fails when the target exists
bool CopyFile(const std::string& from, const std::string& to);  // replaces the target
// Renames over the target, which is the old file or the new one, whole, even after a power cut.
bool ReplaceFile(const std::string& from, const std::string& to, bool sync = true);
std::string FollowLinks(const std::string& path);  // without any links, there or not; a folder's has no last backslash
bool IsProtected(const std::string& path);         // it is there, and not for this user to change
std::string GetTempFolder();                       // ends in a backslash
std::string GetProgramPath();                      // of the running program; ends in ".exe"

// The entries of one folder by name, "." and ".." left out.
class FolderReader {
public:
    struct Entry {
        std::string name;
        bool isFolder = false;
        bool isLink = false;
    };
    explicit FolderReader(const std::string& folder);
    bool Next(Entry& entry);

private:
    std::vector<Entry> mEntries;
    size_t mNext = 0;
};

}  // namespace platform
